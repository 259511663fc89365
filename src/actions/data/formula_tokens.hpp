#pragma once

#include <godot_cpp/templates/local_vector.hpp>
#include <godot_cpp/variant/string.hpp>

namespace godot {

struct FormulaToken {
	// A value is a number or a text in quotes, a sign any other character.
	enum Kind { WORD, VALUE, IN_BRACES, SIGN };

	Kind kind;
	String blanks_before;
	String text;

	bool is(const char *p_text) const { return kind != VALUE && text == p_text; }
};

// A formula, cut where the engine's Expression cuts it, so that both see the same words.
class FormulaTokens {
public:
	explicit FormulaTokens(const String &p_formula);

	uint32_t size() const { return tokens.size(); }
	const FormulaToken &operator[](uint32_t p_index) const { return tokens[p_index]; }

	bool is_member(uint32_t p_index) const { return p_index > 0 && tokens[p_index - 1].is("."); }
	bool is_called(uint32_t p_index) const { return p_index + 1 < size() && tokens[p_index + 1].is("("); }
	// A word that stands for a value.
	bool is_name(uint32_t p_index) const {
		return tokens[p_index].kind == FormulaToken::WORD && !is_member(p_index) && !is_called(p_index);
	}
	bool is_method_call(uint32_t p_point) const {
		return tokens[p_point].is(".") && is_called(p_point + 1) && tokens[p_point + 1].kind == FormulaToken::WORD;
	}
	// A bracket there calls what stands before it, or takes an entry out of it.
	bool follows_operand(uint32_t p_index) const;

private:
	LocalVector<FormulaToken> tokens;
};

} // namespace godot
