/*
 * Fills values into text in two ways. String::format swaps named or numbered placeholders for the
 * values of an Array or Dictionary, by plain search and replace. The percent style goes through
 * fill_placeholders, which walks the text once, gathers width, flags and decimals in a
 * Placeholder, and lets that Placeholder write the value when the kind's letter comes. The first
 * mistake ends the walk and comes back as a message, which the callers put in place of the text.
 * So vformatp and the percent operators give no separate sign of failure; only format_text also
 * returns a bool.
 */
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <core/containers.hpp>
#include <core/variant_internal.hpp>

#include <cmath>

namespace godot {

// Values are filled in one after another, each into the result of the one before. A value that
// itself contains a later placeholder is therefore filled in as well, and the order of the values
// matters.
String String::format(const Variant &p_values, const String &p_placeholder) const {
	String text = *this;
	const auto fill = [&](const String &p_key, const Variant &p_value) {
		// Every underscore in the placeholder gives way to the key: "{_}" with the key "0" looks
		// for "{0}" and replaces it wherever it stands.
		text = text.replace(p_placeholder.replace("_", p_key), p_value.stringify());
	};
	if (p_values.get_type() == Variant::ARRAY) {
		const Array values = p_values;
		for (int64_t i = 0; i < values.size(); i++) {
			if (values[i].get_type() == Variant::ARRAY) {
				const Array pair = values[i];
				// An inner Array is read as key and value even among plain values, so an Array
				// can't be filled in by its position here.
				if (pair.size() == 2) {
					fill(pair[0], pair[1]);
				} else {
					ERR_PRINT("Invalid format: the inner Array at index " + itos(i) +
							" needs to contain only 2 elements, as a key-value pair.");
				}
			} else if (p_placeholder.contains("_")) {
				fill(itos(i), values[i]);
			} else {
				const int64_t at = text.find(p_placeholder); // Without a key, one place for each value.
				if (at != -1) {
					text = text.left(at) + values[i].stringify() + text.substr(at + p_placeholder.length());
				}
			}
		}
	} else if (p_values.get_type() == Variant::DICTIONARY) {
		const Dictionary values = p_values;
		for (const KeyValue<Variant, Variant> &pair : values.entries()) {
			fill(pair.key, pair.value);
		}
	} else {
		ERR_PRINT("Invalid type: use Array or Dictionary.");
	}
	return text;
}

namespace {

// What stands between the percent sign and the letter.
struct Placeholder {
	int64_t width = 0;
	// Six decimals hold unless a point is met, which sets them to 0 before its digits are read:
	// "%.f" shows none.
	int64_t decimals = 6;
	bool in_decimals = false;
	bool zeros = false;
	bool to_the_left = false;
	bool sign = false;
	bool is_unsigned = false;

	String padded(const String &p_text, int64_t p_width, bool p_zeros) const {
		const char *with = p_zeros ? "0" : " ";
		return to_the_left ? p_text.rpad(p_width, with) : p_text.lpad(p_width, with);
	}

	// The sign stands before the zeros, but after the blanks.
	String number(const String &p_digits, bool p_negative, bool p_sign, bool p_zeros) const {
		// The sign takes one place of the width. "%+05d" with 42 pads to "0042" and puts the sign
		// at 0, giving "+0042"; "%+5d" pads to four places with blanks and puts it at 2, right
		// before the digits, giving "  +42".
		const bool signs = p_negative || p_sign;
		const String text = padded(p_digits, signs ? width - 1 : width, p_zeros);
		const int64_t at = to_the_left || p_zeros ? 0 : text.length() - p_digits.length();
		return signs ? text.insert(at, p_negative ? "-" : "+") : text;
	}

	String whole(int64_t p_value, char32_t p_kind) const {
		const int base = p_kind == 'd' ? 10 : p_kind == 'o' ? 8 : 16;
		const bool negative = p_value < 0 && !is_unsigned;
		// Negated as unsigned, since the lowest int64_t has no positive counterpart of its own
		// type.
		uint64_t size = negative ? 0 - uint64_t(p_value) : uint64_t(p_value);
		// With the unsigned flag, -1 in base 16 gives "ffffffff". Numbers below INT32_MIN keep all
		// 64 bits, and so do all negative ones in the other bases.
		if (is_unsigned && base == 16 && p_value < 0 && p_value >= INT32_MIN) {
			size &= 0xffffffff; // As a 32-bit number would look.
		}
		return number(String::num_uint64(size, base, p_kind == 'X'), negative, sign, zeros);
	}

	String real(double p_value, bool p_sign) const {
		const bool finite = std::isfinite(p_value);
		// String::num drops trailing zeros and pad_decimals brings them back: 1.5 with three
		// decimals goes from "1.5" to "1.500". An infinity has no decimals to pad, and is filled
		// up with blanks instead of zeros.
		const String digits = String::num(std::fabs(p_value), decimals);
		return number(finite ? digits.pad_decimals(decimals) : digits, std::signbit(p_value), p_sign, zeros && finite);
	}
};

int vector_size(Variant::Type p_type) {
	switch (p_type) {
		case Variant::VECTOR2:
		case Variant::VECTOR2I:
			return 2;
		case Variant::VECTOR3:
		case Variant::VECTOR3I:
			return 3;
		case Variant::VECTOR4:
		case Variant::VECTOR4I:
			return 4;
		default:
			return 0;
	}
}

// Null when all went well, else what was wrong.
const char *fill_placeholders(const String &p_text, const Variant *const *p_values, int64_t p_count, String &r_text) {
	// Describes the placeholder being read. It is made anew at each opening percent sign, so no
	// flag leaks into the next one.
	Placeholder now;
	bool inside = false;
	int64_t used = 0;
	for (int64_t i = 0; i < p_text.length(); i++) {
		const char32_t c = p_text[i];
		if (!inside) {
			if (c == '%') {
				inside = true;
				now = Placeholder();
			} else {
				r_text += c;
			}
			continue;
		}
		switch (c) {
			case '%':
				r_text += c;
				inside = false;
				continue;
			case '-':
				now.to_the_left = true;
				continue;
			case '+':
				now.sign = true;
				continue;
			// Only a flag here, not a kind: a letter such as d or x must still follow.
			case 'u':
				now.is_unsigned = true;
				continue;
			case '.':
				if (now.in_decimals) {
					return "too many decimal points in format";
				}
				now.in_decimals = true;
				now.decimals = 0;
				continue;
			default:
				break;
		}
		if (c >= '0' && c <= '9') {
			int64_t &number = now.in_decimals ? now.decimals : now.width;
			// A zero before any width is a flag, a later one is a digit: "%05d" sets zeros and
			// width 5, while "%10d" has width 1 when its zero comes and makes it 10. After a minus
			// the flag is ignored, since zeros behind a number would change it.
			if (c == '0' && !now.in_decimals && now.width == 0) {
				now.zeros = !now.to_the_left;
			} else {
				// The limit keeps a long row of digits from overflowing and bounds the padding
				// that a format can ask for.
				number = MIN(number * 10 + int64_t(c - '0'), int64_t(1000000));
			}
			continue;
		}
		static const String KINDS = "doxXfvsc*";
		// Checked before a value is taken, so an unknown letter is reported as such even when the
		// values have run out.
		if (KINDS.find(String::chr(c)) == -1) {
			return "unsupported format character";
		}
		if (used >= p_count) {
			return "not enough arguments for format string";
		}
		const Variant &value = *p_values[used++];
		switch (c) {
			case 'd':
			case 'o':
			case 'x':
			case 'X':
				if (!value.is_num()) {
					return "a number is required";
				}
				r_text += now.whole(value, c);
				break;
			case 'f':
				if (!value.is_num()) {
					return "a number is required";
				}
				r_text += now.real(value, now.sign);
				break;
			case 'v': {
				const int size = vector_size(value.get_type());
				if (size == 0) {
					return "%v requires a vector type (Vector2/3/4/2i/3i/4i)";
				}
				const Vector4 vector = value;
				for (int axis = 0; axis < size; axis++) {
					r_text += axis == 0 ? "(" : ", ";
					// Width and decimals apply to each axis, not to the whole: "%5.1v" with (1, 2)
					// gives "(  1.0,   2.0)". The plus flag is left out, but a minus still shows.
					r_text += now.real(vector[axis], false);
				}
				r_text += ")";
			} break;
			case 's':
				r_text += now.padded(value.stringify(), now.width, false);
				break;
			case 'c': {
				const int64_t code = value.is_num() ? int64_t(value) : 0;
				// Surrogates, 0xd800 to 0xdfff, are no characters of their own, and nothing lies
				// above 0x10ffff.
				if (value.is_num() && (code < 0 || code > 0x10ffff || (code >= 0xd800 && code <= 0xdfff))) {
					return "unsigned integer is invalid Unicode character";
				}
				const String letter = value.is_num() ? String::chr(code) : value.stringify();
				if (!(value.is_num() || value.is_string()) || letter.length() != 1) {
					return "%c requires number or single-character string";
				}
				r_text += now.padded(letter, now.width, false);
			} break;
			case '*':
				if (!value.is_num()) {
					return "* wants number or vector";
				}
				(now.in_decimals ? now.decimals : now.width) = CLAMP(int64_t(value), int64_t(0), int64_t(1000000));
				// The placeholder stays open, as its kind is still to come: "%*d" with 5 and 42
				// uses both values and gives "   42".
				continue;
			default:
				break;
		}
		inside = false;
	}
	if (inside) {
		return "incomplete format";
	}
	return used == p_count ? nullptr : "not all arguments converted during string formatting";
}

} // namespace

String vformatp(const String &p_text, const Variant **p_args, int p_argcount) {
	String text;
	const char *wrong = fill_placeholders(p_text, p_args, p_argcount, text);
	return wrong ? String(wrong) : text;
}

bool format_text(const String &p_text, const Variant &p_values, String &r_text) {
	// Anything but an Array counts as a single value. The result is appended to r_text, so it
	// should come in empty; on failure the message replaces whatever was written.
	const Array values = p_values.get_type() == Variant::ARRAY ? Array(p_values) : Array::make(p_values);
	std::vector<const Variant *> pointers;
	for (const Variant &value : values) {
		pointers.push_back(&value);
	}
	const char *wrong = fill_placeholders(p_text, pointers.data(), int64_t(pointers.size()), r_text);
	r_text = wrong ? String(wrong) : r_text;
	return !wrong;
}

String String::filled_with(const Array &p_values) const {
	String text;
	format_text(*this, p_values, text);
	return text;
}

String String::operator%(const Variant &p_value) const {
	// Being wrapped, an Array given here is one value for one placeholder, not a list of values.
	return filled_with(Array::make(p_value));
}

String StringName::operator%(const Variant &p_values) const {
	return String(*this) % p_values;
}

} // namespace godot
