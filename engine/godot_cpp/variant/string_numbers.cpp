/*
 * Turns numbers into text and text into numbers. Integers are written from their unsigned size
 * with the sign put in front, and read back through add_digit, which refuses a digit before the
 * number can overflow. Fractions are written by snprintf and then trimmed, and read by copying the
 * part that looks like a number for from_chars. The readers differ in strictness: to_int skips
 * strange characters, the hex and binary ones give 0 for them, and to_float stops there. The
 * is_valid checks stand apart and are not called by the readers.
 */
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/string.hpp>

#include <core/letters.hpp>
#include <core/number_text.hpp>

#include <charconv>
#include <string>

namespace godot {

String String::num_uint64(uint64_t p_number, int64_t p_base, bool p_capitalize_hex) {
	ERR_FAIL_COND_V(p_base < 2 || p_base > 36, String());
	// Base 2 needs the most room, 64 digits. They are written from the end backwards, as the
	// lowest one comes first.
	char digits[65];
	char *at = digits + sizeof(digits);
	// Runs at least once, so that 0 gives "0" and not an empty text.
	do {
		const char digit = char(p_number % uint64_t(p_base));
		*--at = char(digit < 10 ? '0' + digit : (p_capitalize_hex ? 'A' : 'a') + digit - 10);
		p_number /= uint64_t(p_base);
	} while (p_number);
	String text;
	text.append_latin1(at, digits + sizeof(digits) - at);
	return text;
}
String String::num_int64(int64_t p_number, int64_t p_base, bool p_capitalize_hex) {
	// Negating as unsigned makes INT64_MIN work, whose size of 2^63 fits only there.
	const String size =
			num_uint64(p_number < 0 ? 0 - uint64_t(p_number) : uint64_t(p_number), p_base, p_capitalize_hex);
	return p_number < 0 ? "-" + size : size;
}

// Digits that say something, counted from the first one, for numbers that are shown to people.
static int shown_decimals(double p_number, int p_digits) {
	const double size = std::fabs(p_number);
	// 1234.5 has a logarithm of about 3.09, so 14 digits leave 11 decimals. Huge numbers go below
	// zero, which num raises to 0.
	return size > 10 ? p_digits - int(std::floor(std::log10(size))) : p_digits;
}

String String::num(double p_number, int64_t p_decimals) {
	if (std::isnan(p_number)) {
		return "nan";
	}
	if (std::isinf(p_number)) {
		return p_number < 0 ? "-inf" : "inf";
	}
	const int decimals = p_decimals < 0 ? shown_decimals(p_number, 14) : int(MIN(p_decimals, int64_t(32)));
	char buffer[384]; // The largest number has 309 digits before its point.
	std::string text(buffer, size_t(snprintf(buffer, sizeof(buffer), "%.*f", MAX(decimals, 0), p_number)));
	// Only a text with a point is trimmed, else "100" would lose its zeros. "2.500" becomes "2.5",
	// and "2.000" becomes "2." and then "2.0".
	if (text.find('.') != std::string::npos) {
		text.erase(text.find_last_not_of('0') + 1);
		text += text.back() == '.' ? "0" : ""; // One stays, to show that it is no whole number.
	}
	return text.c_str();
}

bool String::is_valid_int() const {
	// The bool serves as the index to start from. A lone sign isn't skipped, and so fails as a
	// character that is no digit.
	const int64_t from = length() > 1 && (ptr()[0] == '+' || ptr()[0] == '-');
	for (int64_t i = from; i < length(); i++) {
		if (!is_digit_char(ptr()[i])) {
			return false;
		}
	}
	return !is_empty();
}

bool String::is_valid_float() const {
	bool digits = false;
	bool point = false;
	bool exponent = false;
	bool exponent_sign = false;
	bool exponent_digits = false;
	for (int64_t i = !is_empty() && (ptr()[0] == '+' || ptr()[0] == '-'); i < length(); i++) {
		const char32_t c = ptr()[i];
		if (is_digit_char(c)) {
			(exponent ? exponent_digits : digits) = true;
		} else if ((c == 'e' || c == 'E') && digits && !exponent) {
			exponent = true;
		} else if (c == '.' && !point && !exponent) {
			point = true;
		} else if ((c == '-' || c == '+') && exponent && !exponent_digits && !exponent_sign) {
			exponent_sign = true;
		} else {
			return false;
		}
	}
	return digits;
}

bool String::is_valid_hex_number(bool p_with_prefix) const {
	int64_t from = length() > 1 && (ptr()[0] == '+' || ptr()[0] == '-');
	if (p_with_prefix) {
		// The prefix must have a small x and at least one character behind it, so "0x" alone
		// fails.
		if (length() < from + 3 || ptr()[from] != '0' || ptr()[from + 1] != 'x') {
			return false;
		}
		from += 2;
	}
	for (int64_t i = from; i < length(); i++) {
		if (hex_digit_value(ptr()[i]) < 0) {
			return false;
		}
	}
	return !is_empty();
}

// Adds a digit; false when the number would grow out of its type.
static bool add_digit(uint64_t &r_number, int p_base, int p_digit, bool p_negative) {
	// A negative number may go one further, to 2^63, the size of INT64_MIN. The test divides
	// instead of multiplying, so it can't overflow itself: after 922337203685477580 a positive
	// number takes a 7 but not an 8.
	const uint64_t most = uint64_t(INT64_MAX) + p_negative;
	if (r_number > (most - uint64_t(p_digit)) / uint64_t(p_base)) {
		return false;
	}
	r_number = r_number * uint64_t(p_base) + uint64_t(p_digit);
	return true;
}

static int64_t signed_number(uint64_t p_size, bool p_negative) {
	return int64_t(p_negative ? 0 - p_size : p_size);
}

// Whatever isn't a digit is passed over, up to the first point.
int64_t String::to_int() const {
	uint64_t number = 0;
	bool negative = false;
	for (int64_t i = 0; i < length() && ptr()[i] != '.'; i++) {
		const char32_t c = ptr()[i];
		if (is_digit_char(c)) {
			ERR_FAIL_COND_V_MSG(!add_digit(number, 10, int(c - '0'), negative), negative ? INT64_MIN : INT64_MAX,
					"Cannot represent " + *this + " as a 64-bit signed integer, since the value is " +
							(negative ? "too small." : "too large."));
		} else if (c == '-' && number == 0) {
			// Each minus before the first digit that isn't 0 turns the sign, so "--5" gives 5.
			// Later ones are passed over: "1-2" gives 12.
			negative = !negative;
		}
	}
	return signed_number(number, negative);
}

static int64_t prefixed_to_int(const String &p_text, int p_base, char32_t p_prefix) {
	int64_t at = p_text.begins_with("-");
	const bool negative = at == 1;
	// Setting the bit 0x20 makes a capital letter small, so "0X1F" is read like "0x1F". The prefix
	// may also be absent.
	if (p_text.length() > at + 1 && p_text[at] == '0' && (p_text[at + 1] | 0x20) == p_prefix) {
		at += 2;
	}
	uint64_t number = 0;
	for (; at < p_text.length(); at++) {
		const int digit = hex_digit_value(p_text[at]);
		// One wrong character makes the whole result 0, whatever was read before it.
		if (digit < 0 || digit >= p_base) {
			return 0;
		}
		ERR_FAIL_COND_V_MSG(!add_digit(number, p_base, digit, negative), negative ? INT64_MIN : INT64_MAX,
				"Cannot represent " + p_text + " as a 64-bit signed integer.");
	}
	return signed_number(number, negative);
}
int64_t String::hex_to_int() const {
	return prefixed_to_int(*this, 16, 'x');
}
int64_t String::bin_to_int() const {
	return prefixed_to_int(*this, 2, 'b');
}

// The number that the text starts with, blanks before it aside.
double String::to_float() const {
	// The loops have no count and rely on the zero that ends the text.
	const char32_t *at = ptr();
	while (*at == ' ' || (*at >= '\t' && *at <= '\r')) {
		at++;
	}
	std::string number;
	// A plus is dropped, because from_chars doesn't accept one.
	if (*at == '+' || *at == '-') {
		if (*at == '-') {
			number += '-';
		}
		at++;
	}
	while (is_digit_char(*at) || *at == '.') {
		if (*at == '.' && number.find('.') != std::string::npos) {
			break;
		}
		number += char(*at++);
	}
	if ((*at | 0x20) == 'e') {
		const int sign = at[1] == '+' || at[1] == '-';
		// Without a digit the letter belongs to whatever follows the number: "2em" gives 2.
		if (is_digit_char(at[1 + sign])) {
			number += 'e';
			number += at[1] == '-' ? "-" : "";
			for (at += 1 + sign; is_digit_char(*at); at++) {
				number += char(*at);
			}
		}
	}
	// Stays 0 when no number was found, as from_chars then leaves it alone.
	double value = 0;
	const std::from_chars_result read = std::from_chars(number.data(), number.data() + number.size(), value);
	if (read.ec == std::errc::result_out_of_range) {
		return strtod(number.c_str(), nullptr); // Nearest: an infinity or zero.
	}
	return value;
}

// Cuts without rounding: "1.259" to two digits gives "1.25", while "1.5" to three gives "1.500".
// Zero digits take the point away too.
String String::pad_decimals(int64_t p_digits) const {
	const int64_t point = find(".");
	if (point == -1) {
		return p_digits <= 0 ? *this : *this + "." + String("0").repeat(p_digits);
	}
	if (p_digits <= 0) {
		return substr(0, point);
	}
	return substr(0, point + 1 + p_digits).rpad(point + 1 + p_digits, "0");
}

String String::pad_zeros(int64_t p_digits) const {
	const int64_t point = find(".");
	const int64_t end = point == -1 ? length() : point;
	int64_t begin = 0;
	while (begin < end && !is_digit_char(ptr()[begin])) {
		begin++;
	}
	// Zeros go between the sign and the first digit: "-7.5" with 3 becomes "-007.5". Text without
	// a digit before its point stays as it is.
	return begin >= end ? *this : insert(begin, String("0").repeat(MAX(p_digits - (end - begin), int64_t(0))));
}

String itos(int64_t p_val) {
	return String::num_int64(p_val);
}

} // namespace godot
