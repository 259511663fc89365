/*
 * Converts colors to packed integers, hex text and hue, saturation and value, and back from the
 * last of these.
 */
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/color.hpp>
#include <godot_cpp/variant/string.hpp>

namespace godot {

namespace {

// The test comes first because a negative or NaN value can't be converted to an unsigned number;
// both give 0. Values above 1 stop at p_most, and 0.5 of 255 is 127.5, which rounds to 128.
uint32_t channel(float p_value, uint32_t p_most) {
	return p_value > 0 ? uint32_t(MIN(Math::round(p_value * float(p_most)), float(p_most))) : 0;
}

uint32_t pack8(float p_1, float p_2, float p_3, float p_4) {
	return channel(p_1, 255) << 24 | channel(p_2, 255) << 16 | channel(p_3, 255) << 8 | channel(p_4, 255);
}

} // namespace

uint32_t Color::to_rgba32() const {
	return pack8(r, g, b, a);
}

String Color::to_html(bool p_alpha) const {
	// Padding keeps leading zero channels: opaque blue is 0x0000FFFF, just four digits without it,
	// and left(6) would then cut the wrong ones.
	const String digits = String::num_uint64(to_rgba32(), 16).lpad(8, "0");
	return p_alpha ? digits : digits.left(6);
}

float Color::get_h() const {
	const float low = MIN(r, MIN(g, b));
	const float high = MAX(r, MAX(g, b));
	const float spread = high - low;
	if (spread == 0.0f) {
		return 0.0f;
	}
	// The strongest channel picks a third of the circle, in sixths: blue gives 4 / 6. Red with
	// some blue, (1, 0, 0.5), gives -0.5 / 6, which wraps to about 0.917.
	float h = r == high ? (g - b) / spread : (g == high ? 2 + (b - r) / spread : 4 + (r - g) / spread);
	h /= 6.0f;
	return h < 0.0f ? h + 1.0f : h;
}
float Color::get_s() const {
	const float low = MIN(r, MIN(g, b));
	const float high = MAX(r, MAX(g, b));
	return high != 0.0f ? (high - low) / high : 0.0f;
}
float Color::get_v() const {
	return MAX(r, MAX(g, b));
}

void Color::set_hsv(float p_h, float p_s, float p_v, float p_alpha) {
	a = p_alpha;
	if (p_s == 0.0f) {
		r = g = b = p_v;
		return;
	}
	// Hue 1 wraps to 0. Hue 0.5 gives sector 3 with f = 0, so at full saturation and value the row
	// { p, q, p_v } is (0, 1, 1).
	const float h = Math::fmod(p_h * 6.0f, 6.0f);
	const float sector = Math::floor(h);
	const float f = h - sector;
	const float p = p_v * (1.0f - p_s);
	const float q = p_v * (1.0f - p_s * f);
	const float t = p_v * (1.0f - p_s * (1.0f - f));
	const float sectors[6][3] = { { p_v, t, p }, { q, p_v, p }, { p, p_v, t }, { p, q, p_v }, { t, p, p_v },
		{ p_v, p, q } };
	// A hue below 0 counts in the last one, where it starts from the other end.
	const float *rgb = sectors[sector >= 0 && sector < 5 ? int(sector) : 5];
	r = rgb[0];
	g = rgb[1];
	b = rgb[2];
}

Color Color::from_hsv(float p_h, float p_s, float p_v, float p_alpha) {
	Color color;
	color.set_hsv(p_h, p_s, p_v, p_alpha);
	return color;
}

} // namespace godot
