#pragma once

#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <functional>
#include <vector>

namespace godot {

struct ContainerType;

// The engine's text form of values, as scenes, resources and settings files hold it.

// What a text may name that only its reader knows. Each gives OK and the value, or an error and why.
struct VariantTextReferences {
	typedef std::function<Error(const String &p_id, Variant &r_value, String &r_error)> Find;
	Find ext_resource; // ExtResource("id")
	Find sub_resource; // SubResource("id")
};

class VariantTextReader {
public:
	// [name field=value ...]
	struct Tag {
		String name;
		HashMap<String, Variant> fields;
	};

	// The references must outlive the reader.
	explicit VariantTextReader(const String &p_text, const VariantTextReferences *p_references = nullptr);

	// One value, wherever the reader stands.
	Error read_value(Variant &r_value);
	// Whatever comes next: a tag, r_assign left empty, or an assignment `r_assign = r_value`, the tag left as it was.
	// ERR_FILE_EOF after the last. A simple tag is a name alone, taken as it stands: [any text].
	Error read_next(Tag &r_tag, String &r_assign, Variant &r_value, bool p_simple_tag = false);
	// Whether only blanks and comments are left.
	bool at_end();

	// The line that was read last, from 1, and what was wrong with it.
	int get_line() const { return line; }
	const String &get_error() const { return error; }

private:
	enum TokenType {
		TK_END,
		TK_WORD,
		TK_STRING,
		TK_STRING_NAME,
		TK_NUMBER,
		TK_COLOR,
		TK_SIGN,
		TK_WRONG,
	};
	struct Token {
		TokenType type = TK_END;
		char32_t sign = 0;
		Variant value;
		bool is(char32_t p_sign) const { return type == TK_SIGN && sign == p_sign; }
	};

	const String text;
	int64_t at = 0;
	int line = 1;
	String error;
	const VariantTextReferences *references;
	int depth = 0;

	char32_t look(int64_t p_further = 0) const { return at + p_further < text.length() ? text[at + p_further] : 0; }
	void skip_blanks();
	Token next();
	Token next_string(TokenType p_type);
	Token next_number();
	Error fail(const String &p_error);
	Error expect(char32_t p_sign);
	Error read_value(const Token &p_token, Variant &r_value);
	Error read_word(const String &p_word, Variant &r_value);
	template <typename F>
	Error read_list(F p_read_item);
	Error read_numbers(std::vector<double> &r_numbers, int p_count);
	Error read_array(Array &r_array);
	Error read_dictionary(Dictionary &r_dictionary);
	Error read_element_type(ContainerType &r_type);
	Error read_typed_array(Variant &r_value);
	Error read_typed_dictionary(Variant &r_value);
	Error read_packed_bytes(Variant &r_value);
	Error read_reference(const String &p_word, Variant &r_value);
	Error read_resource_path(Variant &r_value);
	Error read_object(Variant &r_value);
	Error read_tag(Tag &r_tag, bool p_simple_tag);
};

// The text that stands for an object, such as ExtResource("1_ab3"). Empty when there is none: the object is then
// written by its path, or with all its properties.
typedef std::function<String(Object *p_object)> VariantTextObjectWriter;

String variant_to_text(const Variant &p_value, const VariantTextObjectWriter &p_object_writer = nullptr);

} // namespace godot
