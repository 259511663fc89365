/*
 * Turns floating-point numbers into text in two ways: exactly, by laying out the shortest digits
 * that still read back the same, or for display, with a fixed number of digits. Both are
 * templates, since single and double precision differ in how many digits they can carry.
 */
#include <core/number_text.hpp>

#include <charconv>
#include <cmath>
#include <limits>
#include <string>

namespace godot {

template <typename T>
static String shortest(T p_number) {
	if (std::isnan(p_number)) {
		return "nan";
	}
	if (std::isinf(p_number)) {
		return p_number < 0 ? "-inf" : "inf";
	}
	if (p_number == 0) {
		return std::signbit(p_number) ? "-0" : "0";
	}
	char buffer[64] = {};
	// Without a precision, to_chars writes the fewest digits that read back as the same T, so a
	// float must not be widened first.
	const std::to_chars_result end =
			std::to_chars(buffer, buffer + sizeof(buffer), p_number, std::chars_format::scientific);
	const std::string_view written(buffer, size_t(end.ptr - buffer));
	const size_t exponent_at = written.find('e');
	std::string text = p_number < 0 ? "-" : "";
	std::string digits;
	for (const char c : written.substr(0, exponent_at)) {
		if (c >= '0' && c <= '9') {
			digits += c;
		}
	}
	// Where the point stands, counted from the first digit.
	const int point = atoi(written.data() + exponent_at + 1) + 1;
	const int count = int(digits.size());
	// For a double, 1e15 has point 16, above 15, and becomes 1e+15, while 1e14 is written out. At
	// the small end 0.0001 has point -3 and stays, but 0.00001 has -4 and becomes 1e-05.
	if (point > std::numeric_limits<T>::digits10 || point <= -4) {
		text += digits.substr(0, 1);
		if (count > 1) {
			text += "." + digits.substr(1);
		}
		const int exponent = std::abs(point - 1);
		text += point < 1 ? "e-" : "e+";
		text += exponent < 10 ? "0" : "";
		text += std::to_string(exponent);
	} else if (point <= 0) {
		text += "0." + std::string(size_t(-point), '0') + digits;
	} else if (count <= point) {
		text += digits + std::string(size_t(point - count), '0');
	} else {
		text += digits.substr(0, size_t(point)) + "." + digits.substr(size_t(point));
	}
	return text.c_str();
}

String shortest_text(double p_number) {
	return shortest(p_number);
}
String shortest_text(float p_number) {
	return shortest(p_number);
}

template <typename T>
static String shown(T p_number, int p_digits) {
	if (p_number == std::floor(p_number) && std::isfinite(p_number)) {
		// Below this bound a whole number fits int64_t.
		return std::fabs(p_number) < T(9.2e18) ? String::num_int64(int64_t(p_number)) + ".0" : String::num(p_number, 1);
	}
	const T size = std::fabs(p_number);
	const bool shifts = size > 10 && std::isfinite(size);
	// Digits before the point use up decimals: 123.456 as a double has log10 rounded down to 2, so
	// 14 - 2 = 12 decimals are asked for.
	return String::num(double(p_number), shifts ? std::max(p_digits - int(std::floor(std::log10(size))), 0) : p_digits);
}

String shown_text(double p_number) {
	return shown(p_number, 14);
}
String shown_text(float p_number) {
	return shown(p_number, 6);
}

} // namespace godot
