/*
 * Turns values into JSON text and back, and converts engine types into a JSON-friendly form that
 * keeps their types. Writing walks a value recursively and tracks the containers it is inside,
 * which gives both the indentation and the guard against cycles. Reading is a recursive descent
 * over one text with a shared position; the first error is kept and the failure passes up as
 * false. The native conversion is a separate step that yields values, not text, so its result
 * still goes through the writer.
 */
#include <godot_cpp/classes/json.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <core/containers.hpp>
#include <core/letters.hpp>
#include <core/merge_sort.hpp>
#include <core/number_text.hpp>

#include <algorithm>
#include <cmath>

namespace godot {

namespace {

class Writer {
	const String indent;
	const bool sorted;
	const bool full_precision;
	// The lists and dictionaries that the value lies in.
	std::vector<const void *> around;

	String line(int p_depth) const { return indent.is_empty() ? String() : "\n" + indent.repeat(p_depth); }

	String number(double p_number) const {
		if (std::isnan(p_number)) {
			return "null";
		}
		if (std::isinf(p_number)) {
			return p_number < 0 ? "-1e99999" : "1e99999"; // JSON knows none, but reads this as one.
		}
		// Zero is caught here because its logarithm below would be minus infinity. Negative zero
		// compares equal and so loses its sign.
		if (p_number == 0) {
			return "0.0";
		}
		if (full_precision) {
			// The added ".0" keeps a whole number recognisable as a float: "3" becomes "3.0".
			const String text = shortest_text(p_number);
			return text.is_valid_int() ? text + String(".0") : text;
		}
		// Aims at 15 significant digits by choosing the decimals: for 123.456 the logarithm's
		// floor is 2, which leaves 12; for 0.05 it is -2, which gives 16. Large numbers such as
		// 1e20 still ask for one.
		return String::num(p_number, MAX(1, 14 - int(std::floor(std::log10(std::fabs(p_number))))));
	}

	// Writes a container around the items that p_item makes; p_signs holds its opening and closing
	// sign. An empty one returns before the cycle check, as nothing in it can lead back.
	template <typename F>
	String enclosed(const void *p_id, const char *p_signs, int64_t p_size, F p_item) {
		const String open = String::chr(p_signs[0]);
		const String close = String::chr(p_signs[1]);
		if (p_size == 0) {
			return open + close;
		}
		// Only containers still open count, so the same list may appear twice side by side. A list
		// that holds itself yields the string "[...]" at the inner spot, and the text around it
		// goes on.
		ERR_FAIL_COND_V_MSG(std::find(around.begin(), around.end(), p_id) != around.end(),
				"\"" + open + "..." + close + "\"", "Converting circular structure to JSON.");
		around.push_back(p_id);
		String text = open;
		for (int64_t i = 0; i < p_size; i++) {
			// The stack's size is the depth: items sit one level in, and after the pop the closing
			// sign lines up with the container.
			text += (i > 0 ? "," : "") + line(int(around.size())) + p_item(i);
		}
		around.pop_back();
		return text + line(int(around.size())) + close;
	}

public:
	Writer(const String &p_indent, bool p_sorted, bool p_full_precision) :
			indent(p_indent), sorted(p_sorted), full_precision(p_full_precision) {}

	String write(const Variant &p_value) {
		switch (p_value.get_type()) {
			case Variant::NIL:
				return "null";
			case Variant::BOOL:
			case Variant::INT:
				return p_value.stringify();
			case Variant::FLOAT:
				return number(p_value);
			case Variant::ARRAY:
			case Variant::PACKED_INT32_ARRAY:
			case Variant::PACKED_INT64_ARRAY:
			case Variant::PACKED_FLOAT32_ARRAY:
			case Variant::PACKED_FLOAT64_ARRAY:
			case Variant::PACKED_STRING_ARRAY: {
				const Array array = p_value;
				return enclosed(array.id(), "[]", array.size(), [&](int64_t i) { return write(array[i]); });
			}
			case Variant::DICTIONARY: {
				const Dictionary dictionary = p_value;
				std::vector<Variant> keys;
				for (const KeyValue<Variant, Variant> &entry : dictionary.entries()) {
					keys.push_back(entry.key);
				}
				if (sorted) {
					merge_sort(keys, [](const Variant &p_a, const Variant &p_b) {
						return p_a.is_string() && p_b.is_string() ? String(p_a) < String(p_b) : p_a < p_b;
					});
				}
				return enclosed(dictionary.id(), "{}", int64_t(keys.size()), [&](int64_t i) {
					const Variant &key = keys[size_t(i)];
					// JSON allows only text as a key, so key 1 is written as "1". The lookup still
					// uses the original key, since its text would be a different one.
					return write(String(key)) + (indent.is_empty() ? ":" : ": ") + write(dictionary[key]);
				});
			}
			default:
				// Strings land here, as do types that JSON has no form for: a vector is written as
				// its quoted text and reads back as a string.
				return "\"" + p_value.stringify().json_escape() + "\"";
		}
	}
};

// Keeps a reference to the text, so the caller's string must outlive it. It serves a single pass,
// as position, line and error aren't reset.
class Reader {
	// Bounds the recursion, since each nested value takes native stack. 512 levels pass and the
	// next one fails.
	static constexpr int DEEPEST = 512;

	const String &text;
	int64_t at = 0;
	int depth = 0;

	char32_t look() const { return at < text.length() ? text[at] : 0; }
	bool fail(const String &p_error) {
		error = error.is_empty() ? p_error : error;
		return false;
	}
	void skip_blanks() {
		// The length check is needed because look gives 0 at the end, which would count as a blank
		// forever.
		for (; at < text.length() && look() <= 32; at++) {
			line += look() == '\n';
		}
	}
	// Skips blanks even when the sign doesn't match, so that look then gives the next character
	// that isn't blank. read_items relies on this.
	bool take(char32_t p_sign) {
		skip_blanks();
		if (look() != p_sign) {
			return false;
		}
		at++;
		return true;
	}

	bool read_code(char32_t &r_code) {
		r_code = 0;
		for (int i = 0; i < 4; i++) {
			const int digit = hex_digit_value(look());
			if (digit < 0) {
				return fail("Malformed hex constant in string");
			}
			r_code = r_code << 4 | char32_t(digit);
			at++;
		}
		return true;
	}

	// Starts just after the opening quote and ends just after the closing one. Raw line breaks
	// inside are kept and counted.
	bool read_string(String &r_string) {
		for (; look() != '"'; at++) {
			if (at >= text.length()) {
				return fail("Unterminated string");
			}
			char32_t c = look();
			line += c == '\n';
			if (c != '\\') {
				r_string += c;
				continue;
			}
			at++;
			c = look();
			// The two strings run in parallel: 'n' has index 2 in the first, and index 2 of the
			// second is the newline.
			static const String LETTERS = "btnfr\"\\/";
			static const String MEANT = "\b\t\n\f\r\"\\/";
			const int64_t letter = LETTERS.find(String::chr(c));
			if (letter >= 0) {
				r_string += MEANT[letter];
			} else if (c == 'u') {
				at++;
				char32_t code = 0;
				if (!read_code(code)) {
					return false;
				}
				if (code >= 0xD800 && code < 0xDC00) {
					// Two halves of one character.
					char32_t low = 0;
					if (look() != '\\' || at + 1 >= text.length() || text[at + 1] != 'u') {
						return fail("Invalid UTF-16 sequence in string, unpaired lead surrogate");
					}
					at += 2;
					if (!read_code(low)) {
						return false;
					}
					if (low < 0xDC00 || low > 0xDFFF) {
						return fail("Invalid UTF-16 sequence in string, unpaired lead surrogate");
					}
					// Each half carries 10 bits: D83D and DE00 give 0x3D << 10 = 0xF400 plus
					// 0x200, and with 0x10000 that makes 0x1F600.
					code = 0x10000 + ((code - 0xD800) << 10) + (low - 0xDC00);
				} else if (code >= 0xDC00 && code < 0xE000) {
					return fail("Invalid UTF-16 sequence in string, unpaired trail surrogate");
				}
				r_string += code;
				// read_code already stands after the last digit, so this step back cancels the
				// loop's own at++.
				at--;
			} else {
				return fail("Invalid escape sequence");
			}
		}
		at++;
		return true;
	}

	// Calls p_read for each item until the closing sign comes. That sign is tested again after a
	// comma, so "[1,]" is accepted as one item, while "[1 2]" fails for want of a comma.
	template <typename F>
	bool read_items(char32_t p_close, F p_read) {
		while (!take(p_close)) {
			if (!p_read()) {
				return false;
			}
			if (!take(',') && look() != p_close) {
				return fail(at >= text.length() ? String("Expected '") + String::chr(p_close) + "'"
												: String("Expected ','"));
			}
		}
		return true;
	}

public:
	int line = 0;
	String error;

	explicit Reader(const String &p_text) : text(p_text) {}

	// Reads one value, recursing through read_items for lists and dictionaries. On failure r_value
	// may hold the part read so far, so callers must drop it unless true comes back.
	bool read(Variant &r_value) {
		skip_blanks();
		const char32_t c = look();
		// Both checks return before depth is raised. Below them there is a single exit, which
		// keeps raising and lowering paired.
		if (depth >= DEEPEST) {
			return fail("JSON structure is too deep");
		}
		if (at >= text.length()) {
			return fail("Unexpected end of file");
		}
		depth++;
		bool good = true;
		if (take('"')) {
			String string;
			good = read_string(string);
			r_value = string;
		} else if (take('[')) {
			Array array;
			good = read_items(']', [&] {
				Variant item;
				const bool read_well = read(item);
				array.push_back(item);
				return read_well;
			});
			r_value = array;
		} else if (take('{')) {
			Dictionary dictionary;
			good = read_items('}', [&] {
				String key;
				Variant value;
				if (!take('"')) {
					return fail("Expected key");
				}
				if (!read_string(key)) {
					return false;
				}
				if (!take(':')) {
					return fail("Expected ':'");
				}
				const bool read_well = read(value);
				// A repeated key overwrites the earlier value.
				dictionary[key] = value;
				return read_well;
			});
			r_value = dictionary;
		} else if (c == '-' || is_digit_char(c)) {
			// Takes a run of number characters without judging their order; is_valid_float then
			// refuses text such as "1-2". The result is a float even for "1".
			const int64_t from = at;
			while (is_digit_char(look()) || String("+-.eE").contains(String::chr(look()))) {
				at++;
			}
			const String number = text.substr(from, at - from);
			good = number.to_lower().is_valid_float() || fail("Malformed number");
			r_value = number.to_float();
		} else {
			const int64_t from = at;
			while (is_word_char(look())) {
				at++;
			}
			const String word = text.substr(from, at - from);
			r_value = word == "null" ? Variant() : Variant(word == "true");
			good = word == "null" || word == "true" || word == "false" ||
					fail(word.is_empty() ? String("Unexpected character")
										 : "Expected 'true', 'false', or 'null', got '" + word + "'");
		}
		depth--;
		return good;
	}

	bool read_all(Variant &r_value) {
		if (!read(r_value)) {
			return false;
		}
		skip_blanks();
		// Only blanks may follow the value, so "1 2" fails.
		return at >= text.length() || fail("Expected 'EOF'");
	}
};

} // namespace

String JSON::stringify(const Variant &p_data, const String &p_indent, bool p_sort_keys, bool p_full_precision) {
	return Writer(p_indent, p_sort_keys, p_full_precision).write(p_data);
}

Error JSON::parse(const String &p_json_text, bool p_keep_text) {
	const bool is_json = Reader(p_json_text).read_all(data);
	// A failed read may have left a partial value in data, so it is cleared.
	if (!is_json) {
		data = Variant();
	}
	return is_json ? OK : ERR_PARSE_ERROR;
}

Variant JSON::parse_string(const String &p_json_string) {
	Reader reader(p_json_string);
	Variant value;
	ERR_FAIL_COND_V_MSG(!reader.read_all(value), Variant(),
			vformat("Parse JSON failed. Error at line %d: %s", reader.line, reader.error));
	return value;
}

namespace {

// The numbers that a value of several consists of, in the order of its constructor; empty for others.
template <typename Number, typename T>
Array numbers_of(const T &p_value) {
	// Reads the value's memory as a run of numbers, so T must consist of Numbers and nothing else:
	// a Vector3 gives three items.
	const Number *numbers = reinterpret_cast<const Number *>(&p_value);
	Array array;
	for (size_t i = 0; i < sizeof(T) / sizeof(Number); i++) {
		array.push_back(numbers[i]);
	}
	return array;
}
template <typename Number, typename T>
Variant from_numbers(const Array &p_numbers) {
	T value;
	Number *numbers = reinterpret_cast<Number *>(&value);
	// The count must fit exactly: a Vector2 takes two numbers, and one or three give null with an
	// error.
	ERR_FAIL_COND_V(size_t(p_numbers.size()) != sizeof(T) / sizeof(Number), Variant());
	for (int64_t i = 0; i < p_numbers.size(); i++) {
		numbers[i] = p_numbers[i];
	}
	return value;
}

struct Shape {
	Variant::Type type;
	Array (*to_numbers)(const Variant &p_value);
	Variant (*from_numbers)(const Array &p_numbers);
};

template <typename Number, typename T>
Shape shape(Variant::Type p_type) {
	return { p_type, [](const Variant &p_value) { return numbers_of<Number>(T(p_value)); }, from_numbers<Number, T> };
}

// Returns null for types that aren't in the table, which callers use as their test. The pointer
// stays valid because the table is static.
const Shape *shape_of(Variant::Type p_type) {
	// A basis is told by its axes, which are its columns.
	static const Shape SHAPES[] = {
		shape<real_t, Vector2>(Variant::VECTOR2),
		shape<int32_t, Vector2i>(Variant::VECTOR2I),
		shape<real_t, Rect2>(Variant::RECT2),
		shape<int32_t, Rect2i>(Variant::RECT2I),
		shape<real_t, Vector3>(Variant::VECTOR3),
		shape<int32_t, Vector3i>(Variant::VECTOR3I),
		shape<real_t, Vector4>(Variant::VECTOR4),
		shape<int32_t, Vector4i>(Variant::VECTOR4I),
		shape<real_t, Transform2D>(Variant::TRANSFORM2D),
		shape<real_t, Plane>(Variant::PLANE),
		shape<real_t, Quaternion>(Variant::QUATERNION),
		shape<real_t, AABB>(Variant::AABB),
		{ Variant::BASIS, [](const Variant &p_value) { return numbers_of<real_t>(Basis(p_value).transposed()); },
				[](const Array &p_numbers) -> Variant {
					// A Basis keeps its rows in memory, so transposing puts each axis together for
					// writing, and transposing again here undoes it.
					return Basis(from_numbers<real_t, Basis>(p_numbers)).transposed();
				} },
		{ Variant::TRANSFORM3D,
				[](const Variant &p_value) {
					const Transform3D transform = p_value;
					return numbers_of<real_t>(Transform3D(transform.basis.transposed(), transform.origin));
				},
				[](const Array &p_numbers) -> Variant {
					const Transform3D transform = from_numbers<real_t, Transform3D>(p_numbers);
					return Transform3D(transform.basis.transposed(), transform.origin);
				} },
		shape<real_t, Projection>(Variant::PROJECTION),
		shape<real_t, Color>(Variant::COLOR),
	};
	for (const Shape &shape : SHAPES) {
		if (shape.type == p_type) {
			return &shape;
		}
	}
	return nullptr;
}

// The letters before the colon tell a text's type.
struct Prefix {
	Variant::Type type;
	const char *text;
};
// No prefix is the start of another ("sn:" doesn't begin with "s:"), so their order doesn't matter
// when reading. An added one has to keep to that.
const Prefix PREFIXES[] = {
	{ Variant::INT, "i:" },
	{ Variant::FLOAT, "f:" },
	{ Variant::STRING, "s:" },
	{ Variant::STRING_NAME, "sn:" },
	{ Variant::NODE_PATH, "np:" },
};

Dictionary typed(const String &p_type, const Array &p_args) {
	Dictionary record;
	record["type"] = p_type;
	record["args"] = p_args;
	return record;
}

String type_word(const ContainerType &p_type) {
	return p_type.class_name.is_empty() ? Variant::get_type_name(p_type.type) : String(p_type.class_name);
}
// Reverses type_word. Built-in types are tried first, then classes; an unknown word gives an
// untyped container and no error.
ContainerType type_from(const Variant &p_word) {
	const String word = p_word;
	const Variant::Type type = Variant::get_type_by_name(word);
	if (type != Variant::VARIANT_MAX) {
		return { type, StringName(), Variant() };
	}
	return ClassDB::find(word) ? ContainerType{ Variant::OBJECT, word, Variant() } : ContainerType();
}

// Even an empty list of these can't be written.
bool takes_objects(const ContainerType &p_type) {
	return p_type.type == Variant::OBJECT;
}

constexpr int DEEPEST = 512;

// Reports what it can't convert and returns null for it. Inside a container that null takes the
// item's place and the rest goes on.
Variant from_native_within(const Variant &p_value, int p_depth) {
	ERR_FAIL_COND_V_MSG(p_depth > DEEPEST, Variant(), "Variant is too deep. Bailing.");
	const Variant::Type type = p_value.get_type();
	const String name = Variant::get_type_name(type);
	// Numbers become text such as "i:5" because the reader returns JSON numbers as floats, which
	// would lose the type of an int.
	for (const Prefix &prefix : PREFIXES) {
		if (prefix.type == type) {
			return prefix.text + p_value.stringify();
		}
	}
	if (type == Variant::NIL || type == Variant::BOOL) {
		return p_value;
	}
	ERR_FAIL_COND_V_MSG(type == Variant::OBJECT, Variant(), "An object can't be converted without full objects.");
	if (const Shape *shape = shape_of(type)) {
		return typed(name, shape->to_numbers(p_value));
	}
	Array args;
	if (type == Variant::DICTIONARY) {
		const Dictionary dictionary = p_value;
		ERR_FAIL_COND_V(takes_objects(dictionary.key_type()) || takes_objects(dictionary.value_type()), Variant());
		// Keys and values alternate in one list, so keys needn't be strings: {"a": 1} gives
		// ["s:a", "i:1"].
		for (const KeyValue<Variant, Variant> &entry : dictionary.entries()) {
			args.push_back(from_native_within(entry.key, p_depth + 1));
			args.push_back(from_native_within(entry.value, p_depth + 1));
		}
		Dictionary record = typed(name, args);
		if (dictionary.is_typed_key()) {
			record["key_type"] = type_word(dictionary.key_type());
		}
		if (dictionary.is_typed_value()) {
			record["value_type"] = type_word(dictionary.value_type());
		}
		return record;
	}
	if (type == Variant::ARRAY) {
		const Array array = p_value;
		ERR_FAIL_COND_V(takes_objects(array.element_type()), Variant());
		for (const Variant &item : array) {
			args.push_back(from_native_within(item, p_depth + 1));
		}
		// An untyped array needs no record, since a bare list reads back as one.
		if (!array.is_typed()) {
			return args;
		}
		Dictionary record = typed(name, args);
		record["elem_type"] = type_word(array.element_type());
		return record;
	}
	// Packed arrays are handled here. Their type fixes that of the items, so numbers and strings
	// go in without prefixes, and vectors are flattened: (1, 2) and (3, 4) give 1, 2, 3, 4.
	if (p_value.is_array()) {
		const Array items = p_value;
		for (const Variant &item : items) {
			const Shape *shape = shape_of(item.get_type());
			if (shape) {
				args.append_array(shape->to_numbers(item));
			} else {
				args.push_back(item);
			}
		}
		return typed(name, args);
	}
	return Dictionary({ { "type", name } }); // What doesn't outlive the run: its type alone.
}

Variant to_native_within(const Variant &p_json, int p_depth);

Variant to_packed(Variant::Type p_type, const Array &p_args) {
	const Variant::Type item_type = p_type == Variant::PACKED_VECTOR2_ARRAY ? Variant::VECTOR2
			: p_type == Variant::PACKED_VECTOR3_ARRAY						? Variant::VECTOR3
			: p_type == Variant::PACKED_VECTOR4_ARRAY						? Variant::VECTOR4
			: p_type == Variant::PACKED_COLOR_ARRAY							? Variant::COLOR
																			: Variant::NIL;
	Array items = p_args;
	if (const Shape *shape = shape_of(item_type)) {
		items = Array();
		// The flat list is regrouped by the item's width, 4 for both Vector4 and Color. A rest too
		// short for an item is dropped: five numbers give two Vector2.
		const int64_t width = item_type == Variant::VECTOR2 ? 2 : item_type == Variant::VECTOR3 ? 3 : 4;
		for (int64_t i = 0; i + width <= p_args.size(); i += width) {
			items.push_back(shape->from_numbers(p_args.slice(i, i + width)));
		}
	}
	const Variant source = items;
	const Variant *argument = &source;
	Variant packed;
	GDExtensionCallError error = {};
	Variant::construct(p_type, packed, &argument, 1, error);
	return packed;
}

Variant from_record(const Dictionary &p_record, int p_depth) {
	ERR_FAIL_COND_V(!p_record.has("type"), Variant());
	const String name = p_record["type"];
	const Variant::Type type = Variant::get_type_by_name(name);
	// These three are written without args, so they must be handled before args is asked for. What
	// comes back is a blank value of the type.
	if (type == Variant::RID || type == Variant::CALLABLE || type == Variant::SIGNAL) {
		Variant blank;
		GDExtensionCallError error = {};
		Variant::construct(type, blank, nullptr, 0, error);
		return blank;
	}
	ERR_FAIL_COND_V(!p_record.has("args"), Variant());
	const Array args = p_record["args"];
	if (const Shape *shape = shape_of(type)) {
		return shape->from_numbers(args);
	}
	if (type == Variant::DICTIONARY) {
		Dictionary dictionary;
		ERR_FAIL_COND_V(args.size() % 2 != 0, Variant());
		for (int64_t i = 0; i < args.size(); i += 2) {
			dictionary[to_native_within(args[i], p_depth + 1)] = to_native_within(args[i + 1], p_depth + 1);
		}
		const ContainerType key = type_from(p_record.get("key_type", "Nil"));
		const ContainerType value = type_from(p_record.get("value_type", "Nil"));
		return key.is_typed() || value.is_typed()
				? Dictionary(dictionary, key.type, key.class_name, Variant(), value.type, value.class_name, Variant())
				: dictionary;
	}
	if (type == Variant::ARRAY) {
		const ContainerType element = type_from(p_record.get("elem_type", "Nil"));
		const Array items = to_native_within(args, p_depth + 1);
		return element.is_typed() ? Array(items, element.type, element.class_name, Variant()) : items;
	}
	// Relies on the enum's order: the packed arrays follow ARRAY. A type below it that got this
	// far, such as int, has no record form, and VARIANT_MAX means an unknown name.
	ERR_FAIL_COND_V_MSG(type < Variant::ARRAY || type == Variant::VARIANT_MAX, Variant(),
			"Unable to convert \"" + name + "\" from JSON.");
	return to_packed(type, args);
}

Variant to_native_within(const Variant &p_json, int p_depth) {
	ERR_FAIL_COND_V_MSG(p_depth > DEEPEST, Variant(), "JSON structure is too deep. Bailing.");
	switch (p_json.get_type()) {
		case Variant::STRING: {
			const String text = p_json;
			if (text == "f:inf" || text == "f:-inf" || text == "f:nan") {
				return text == "f:inf" ? Math::INF : text == "f:-inf" ? -Math::INF : Math::NaN;
			}
			for (const Prefix &prefix : PREFIXES) {
				if (text.begins_with(prefix.text)) {
					// Only the first prefix goes, so "s:i:5" gives the string "i:5".
					const Variant rest = text.trim_prefix(prefix.text);
					const Variant *argument = &rest;
					Variant value;
					GDExtensionCallError error = {};
					Variant::construct(prefix.type, value, &argument, 1, error);
					return value;
				}
			}
			ERR_PRINT("Unable to convert \"" + text + "\" from JSON: it doesn't say its type.");
			return Variant();
		}
		case Variant::DICTIONARY:
			return from_record(p_json, p_depth);
		case Variant::ARRAY: {
			const Array json = p_json;
			Array items;
			for (const Variant &item : json) {
				items.push_back(to_native_within(item, p_depth + 1));
			}
			return items;
		}
		case Variant::NIL:
		case Variant::BOOL:
			return p_json;
		// A bare number ends here too. Numbers are accepted in the args of vectors and packed
		// arrays, which from_record reads without coming back to this function.
		default:
			ERR_FAIL_V_MSG(Variant(),
					vformat("Variant type \"%s\" is not JSON-compliant.", Variant::get_type_name(p_json.get_type())));
	}
}

} // namespace

Variant JSON::from_native(const Variant &p_variant) {
	return from_native_within(p_variant, 0);
}
Variant JSON::to_native(const Variant &p_json) {
	return to_native_within(p_json, 0);
}

void JSON::_bind_methods() {
	ClassDB::bind_static_method("JSON", D_METHOD("stringify", "data", "indent", "sort_keys", "full_precision"),
			&JSON::stringify, DEFVAL(""), DEFVAL(true), DEFVAL(false));
	ClassDB::bind_static_method("JSON", D_METHOD("parse_string", "json_string"), &JSON::parse_string);
	ClassDB::bind_method(D_METHOD("parse", "json_text", "keep_text"), &JSON::parse, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_data"), &JSON::get_data);
	ClassDB::bind_static_method("JSON", D_METHOD("from_native", "variant"), &JSON::from_native);
	ClassDB::bind_static_method("JSON", D_METHOD("to_native", "json"), &JSON::to_native);
}

} // namespace godot
