/*
 * Cuts a formula into tokens without losing a character. A reader with one moving position takes
 * the blanks and then one token per step, and the constructor collects these in order until the
 * text ends. Joining each token's blanks and text therefore gives the formula back. Questions
 * about a token are answered from its neighbours in the list.
 */
#include "formula_tokens.hpp"

using namespace godot;

namespace {

bool is_digit(char32_t p_char) {
	return p_char >= '0' && p_char <= '9';
}

// The engine knows the letters of all languages. What else there is beyond ASCII it refuses in any case.
bool is_word_char(char32_t p_char) {
	return is_digit(p_char) || (p_char >= 'a' && p_char <= 'z') || (p_char >= 'A' && p_char <= 'Z') || p_char == '_' ||
			p_char > 127;
}

class Reader {
public:
	explicit Reader(const String &p_text) : text(p_text) {}

	bool is_at_end() const { return at >= text.length(); }

	FormulaToken read() {
		const String blanks = taken([&] { skip_while([](char32_t c) { return c <= ' '; }); });
		FormulaToken::Kind kind = FormulaToken::SIGN;
		// After trailing blanks nothing is left to take, so those blanks come with a SIGN whose
		// text is empty.
		const String token = taken([&] { kind = skip_token(); });
		return { kind, blanks, token };
	}

private:
	const String text;
	int64_t at = 0;

	// 0 beyond the end.
	char32_t look(int64_t p_further = 0) const { return at + p_further < text.length() ? text[at + p_further] : 0; }

	template <typename F>
	String taken(F p_skip) {
		const int64_t from = at;
		p_skip();
		return text.substr(from, at - from);
	}
	template <typename F>
	void skip_while(F p_belongs) {
		while (!is_at_end() && p_belongs(look())) {
			at++;
		}
	}

	FormulaToken::Kind skip_token() {
		// Has to come before the word test, which accepts digits too.
		if (is_digit(look()) || (look() == '.' && is_digit(look(1)))) {
			skip_number();
			return FormulaToken::VALUE;
		}
		if (is_word_char(look())) {
			skip_while(is_word_char);
			return FormulaToken::WORD;
		}
		if (look() == '"' || look() == '\'') {
			skip_text(look());
			return FormulaToken::VALUE;
		}
		if (look() == '{' && skip_braces()) {
			return FormulaToken::IN_BRACES;
		}
		// Moves on by one character unless at the end, so the reader can't stall on a character
		// that starts nothing else.
		at += !is_at_end();
		return FormulaToken::SIGN;
	}

	void skip_number() {
		const char32_t letter = look(1) | 0x20;
		if (look() == '0' && (letter == 'x' || letter == 'b')) {
			skip_while(is_word_char);
			return;
		}
		skip_while(is_digit);
		if (look() == '.') {
			at++;
			skip_while(is_digit);
		}
		if ((look() | 0x20) == 'e') {
			at += look(1) == '+' || look(1) == '-' ? 2 : 1;
			skip_while(is_digit);
		}
	}

	void skip_text(char32_t p_quote) {
		for (at++; !is_at_end() && look() != p_quote; at++) {
			// Steps onto the escaped character, which the loop's own step then passes, so an
			// escaped quote doesn't end the text.
			at += look() == '\\';
		}
		at = MIN(at + 1, text.length());
	}

	// A pair with something between that holds no brace.
	bool skip_braces() {
		const int64_t opens = text.find("{", at + 1);
		const int64_t closes = text.find("}", at + 1);
		// A missing closing brace gives -1 and fails here as well. In {a{b} the first brace
		// becomes a sign and {b} one token.
		if (closes <= at + 1 || (opens >= 0 && opens < closes)) {
			return false;
		}
		at = closes + 1;
		return true;
	}
};

} // namespace

FormulaTokens::FormulaTokens(const String &p_formula) {
	for (Reader reader(p_formula); !reader.is_at_end();) {
		tokens.push_back(reader.read());
	}
}

bool FormulaTokens::follows_operand(uint32_t p_index) const {
	if (p_index == 0) {
		return false;
	}
	const FormulaToken &before = tokens[p_index - 1];
	if (before.kind == FormulaToken::SIGN) {
		return before.is(")") || before.is("]");
	}
	// In x[1] the bracket follows an operand, while in x in [1] it starts a list.
	return !(before.is("and") || before.is("or") || before.is("not") || before.is("in"));
}
