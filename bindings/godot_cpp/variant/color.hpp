/*
 * Stores a color as four floats and does arithmetic, blending and conversion on them. Channels
 * aren't limited to 0 to 1 by the operators, so sums can go beyond; the 8-bit accessors do clamp.
 * The hue, saturation and value setters read the other two parts from the current channels and
 * rebuild the color through set_hsv(), keeping alpha.
 */
#pragma once

#include <godot_cpp/core/math.hpp>

namespace godot {

class String;

struct Color {
	// Names and indices share the same memory, so the order of the fields must match components:
	// index 0 is r and 3 is a.
	union {
		struct {
			float r;
			float g;
			float b;
			float a;
		};
		float components[4] = { 0, 0, 0, 1.0 };
	};

	// Opaque black, not all zeros.
	constexpr Color() : components{ 0, 0, 0, 1 } {}
	constexpr Color(float p_r, float p_g, float p_b, float p_a = 1.0) : components{ p_r, p_g, p_b, p_a } {}
	constexpr Color(const Color &p_c, float p_a) : components{ p_c.r, p_c.g, p_c.b, p_a } {}

	uint32_t to_rgba32() const;
	String to_html(bool p_alpha = true) const;

	float get_h() const;
	float get_s() const;
	float get_v() const;
	// A grey has no saturation, so setting its hue changes nothing.
	void set_h(float p_h) { set_hsv(p_h, get_s(), get_v(), a); }
	// A grey reads as hue 0 and so turns red: 0.5 grey set to saturation 1 becomes (0.5, 0, 0).
	void set_s(float p_s) { set_hsv(get_h(), p_s, get_v(), a); }
	// Black has neither hue nor saturation left to read, so raising its value gives a grey.
	void set_v(float p_v) { set_hsv(get_h(), get_s(), p_v, a); }
	void set_hsv(float p_h, float p_s, float p_v, float p_alpha = 1.0f);

	float &operator[](int p_idx) { return components[p_idx]; }
	const float &operator[](int p_idx) const { return components[p_idx]; }

	bool operator==(const Color &p_color) const {
		return r == p_color.r && g == p_color.g && b == p_color.b && a == p_color.a;
	}
	bool operator!=(const Color &p_color) const { return !(*this == p_color); }

	Color operator+(const Color &p_c) const { return Color(r + p_c.r, g + p_c.g, b + p_c.b, a + p_c.a); }
	void operator+=(const Color &p_c) { *this = *this + p_c; }
	// Alpha is turned round as well, so an opaque color becomes fully transparent; inverted()
	// keeps it.
	Color operator-() const { return Color(1.0f - r, 1.0f - g, 1.0f - b, 1.0f - a); }
	Color operator-(const Color &p_c) const { return Color(r - p_c.r, g - p_c.g, b - p_c.b, a - p_c.a); }
	void operator-=(const Color &p_c) { *this = *this - p_c; }
	Color operator*(const Color &p_c) const { return Color(r * p_c.r, g * p_c.g, b * p_c.b, a * p_c.a); }
	// Scales alpha too: an opaque color times 0.5 is half transparent. darkened() leaves alpha
	// alone.
	Color operator*(float p_s) const { return Color(r * p_s, g * p_s, b * p_s, a * p_s); }
	void operator*=(const Color &p_c) { *this = *this * p_c; }
	void operator*=(float p_s) { *this = *this * p_s; }
	Color operator/(const Color &p_c) const { return Color(r / p_c.r, g / p_c.g, b / p_c.b, a / p_c.a); }
	Color operator/(float p_s) const { return Color(r / p_s, g / p_s, b / p_s, a / p_s); }
	void operator/=(const Color &p_c) { *this = *this / p_c; }
	void operator/=(float p_s) { *this = *this / p_s; }

	bool is_equal_approx(const Color &p_color) const {
		return Math::is_equal_approx(r, p_color.r) && Math::is_equal_approx(g, p_color.g) &&
				Math::is_equal_approx(b, p_color.b) && Math::is_equal_approx(a, p_color.a);
	}

	void invert() { *this = inverted(); }
	Color inverted() const { return Color(1.0f - r, 1.0f - g, 1.0f - b, a); }
	// The weights add up to 1, so white gives 1 and a grey gives its own level.
	float get_luminance() const { return 0.2126f * r + 0.7152f * g + 0.0722f * b; }
	// Weight 0 gives this color and 1 gives p_to, alpha included.
	Color lerp(const Color &p_to, float p_weight) const {
		return Color(Math::lerp(r, p_to.r, p_weight), Math::lerp(g, p_to.g, p_weight), Math::lerp(b, p_to.b, p_weight),
				Math::lerp(a, p_to.a, p_weight));
	}
	// Takes away a share of each channel: 0.8 darkened by 0.25 is 0.6.
	Color darkened(float p_amount) const {
		return Color(r * (1 - p_amount), g * (1 - p_amount), b * (1 - p_amount), a);
	}
	// Closes a share of the gap to 1: 0.8 lightened by 0.25 is 0.85.
	Color lightened(float p_amount) const {
		return Color(r + (1 - r) * p_amount, g + (1 - g) * p_amount, b + (1 - b) * p_amount, a);
	}

	static Color from_hsv(float p_h, float p_s, float p_v, float p_alpha = 1.0f);

	// Rounding instead of cutting off lets a value from set_r8() come back unchanged. Channels
	// above 1 read as 255.
	int32_t get_r8() const { return int32_t(CLAMP(Math::round(r * 255.0f), 0.0f, 255.0f)); }
	int32_t get_g8() const { return int32_t(CLAMP(Math::round(g * 255.0f), 0.0f, 255.0f)); }
	int32_t get_b8() const { return int32_t(CLAMP(Math::round(b * 255.0f), 0.0f, 255.0f)); }
	int32_t get_a8() const { return int32_t(CLAMP(Math::round(a * 255.0f), 0.0f, 255.0f)); }
	// Clamped as an integer and then divided as a float: 51 gives 0.2 and 300 gives 1.
	void set_r8(int32_t p_r8) { r = CLAMP(p_r8, 0, 255) / 255.0f; }
	void set_g8(int32_t p_g8) { g = CLAMP(p_g8, 0, 255) / 255.0f; }
	void set_b8(int32_t p_b8) { b = CLAMP(p_b8, 0, 255) / 255.0f; }
	void set_a8(int32_t p_a8) { a = CLAMP(p_a8, 0, 255) / 255.0f; }

	operator String() const;

private: // The binding layer that games ship with lacks it.
	bool is_same(const Color &p_color) const {
		return Math::is_same(r, p_color.r) && Math::is_same(g, p_color.g) && Math::is_same(b, p_color.b) &&
				Math::is_same(a, p_color.a);
	}
};

// A member can't have a float on its left, so this free function swaps the two sides.
inline Color operator*(float p_scalar, const Color &p_color) {
	return p_color * p_scalar;
}

} // namespace godot
