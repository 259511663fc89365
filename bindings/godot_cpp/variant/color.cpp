#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/color.hpp>
#include <godot_cpp/variant/string.hpp>

#include <string_view>

namespace godot {

namespace {

struct NamedColor {
	std::string_view name;
	uint32_t rgb;
};

const NamedColor NAMED_COLORS[] = {
	{ "aliceblue", 0xf0f8ff },
	{ "antiquewhite", 0xfaebd7 },
	{ "aqua", 0x00ffff },
	{ "aquamarine", 0x7fffd4 },
	{ "azure", 0xf0ffff },
	{ "beige", 0xf5f5dc },
	{ "bisque", 0xffe4c4 },
	{ "black", 0x000000 },
	{ "blanchedalmond", 0xffebcd },
	{ "blue", 0x0000ff },
	{ "blueviolet", 0x8a2be2 },
	{ "brown", 0xa52a2a },
	{ "burlywood", 0xdeb887 },
	{ "cadetblue", 0x5f9ea0 },
	{ "chartreuse", 0x7fff00 },
	{ "chocolate", 0xd2691e },
	{ "coral", 0xff7f50 },
	{ "cornflowerblue", 0x6495ed },
	{ "cornsilk", 0xfff8dc },
	{ "crimson", 0xdc143c },
	{ "cyan", 0x00ffff },
	{ "darkblue", 0x00008b },
	{ "darkcyan", 0x008b8b },
	{ "darkgoldenrod", 0xb8860b },
	{ "darkgray", 0xa9a9a9 },
	{ "darkgreen", 0x006400 },
	{ "darkkhaki", 0xbdb76b },
	{ "darkmagenta", 0x8b008b },
	{ "darkolivegreen", 0x556b2f },
	{ "darkorange", 0xff8c00 },
	{ "darkorchid", 0x9932cc },
	{ "darkred", 0x8b0000 },
	{ "darksalmon", 0xe9967a },
	{ "darkseagreen", 0x8fbc8f },
	{ "darkslateblue", 0x483d8b },
	{ "darkslategray", 0x2f4f4f },
	{ "darkturquoise", 0x00ced1 },
	{ "darkviolet", 0x9400d3 },
	{ "deeppink", 0xff1493 },
	{ "deepskyblue", 0x00bfff },
	{ "dimgray", 0x696969 },
	{ "dodgerblue", 0x1e90ff },
	{ "firebrick", 0xb22222 },
	{ "floralwhite", 0xfffaf0 },
	{ "forestgreen", 0x228b22 },
	{ "fuchsia", 0xff00ff },
	{ "gainsboro", 0xdcdcdc },
	{ "ghostwhite", 0xf8f8ff },
	{ "gold", 0xffd700 },
	{ "goldenrod", 0xdaa520 },
	{ "gray", 0xbebebe },
	{ "green", 0x00ff00 },
	{ "greenyellow", 0xadff2f },
	{ "honeydew", 0xf0fff0 },
	{ "hotpink", 0xff69b4 },
	{ "indianred", 0xcd5c5c },
	{ "indigo", 0x4b0082 },
	{ "ivory", 0xfffff0 },
	{ "khaki", 0xf0e68c },
	{ "lavender", 0xe6e6fa },
	{ "lavenderblush", 0xfff0f5 },
	{ "lawngreen", 0x7cfc00 },
	{ "lemonchiffon", 0xfffacd },
	{ "lightblue", 0xadd8e6 },
	{ "lightcoral", 0xf08080 },
	{ "lightcyan", 0xe0ffff },
	{ "lightgoldenrod", 0xfafad2 },
	{ "lightgray", 0xd3d3d3 },
	{ "lightgreen", 0x90ee90 },
	{ "lightpink", 0xffb6c1 },
	{ "lightsalmon", 0xffa07a },
	{ "lightseagreen", 0x20b2aa },
	{ "lightskyblue", 0x87cefa },
	{ "lightslategray", 0x778899 },
	{ "lightsteelblue", 0xb0c4de },
	{ "lightyellow", 0xffffe0 },
	{ "lime", 0x00ff00 },
	{ "limegreen", 0x32cd32 },
	{ "linen", 0xfaf0e6 },
	{ "magenta", 0xff00ff },
	{ "maroon", 0xb03060 },
	{ "mediumaquamarine", 0x66cdaa },
	{ "mediumblue", 0x0000cd },
	{ "mediumorchid", 0xba55d3 },
	{ "mediumpurple", 0x9370db },
	{ "mediumseagreen", 0x3cb371 },
	{ "mediumslateblue", 0x7b68ee },
	{ "mediumspringgreen", 0x00fa9a },
	{ "mediumturquoise", 0x48d1cc },
	{ "mediumvioletred", 0xc71585 },
	{ "midnightblue", 0x191970 },
	{ "mintcream", 0xf5fffa },
	{ "mistyrose", 0xffe4e1 },
	{ "moccasin", 0xffe4b5 },
	{ "navajowhite", 0xffdead },
	{ "navyblue", 0x000080 },
	{ "oldlace", 0xfdf5e6 },
	{ "olive", 0x808000 },
	{ "olivedrab", 0x6b8e23 },
	{ "orange", 0xffa500 },
	{ "orangered", 0xff4500 },
	{ "orchid", 0xda70d6 },
	{ "palegoldenrod", 0xeee8aa },
	{ "palegreen", 0x98fb98 },
	{ "paleturquoise", 0xafeeee },
	{ "palevioletred", 0xdb7093 },
	{ "papayawhip", 0xffefd5 },
	{ "peachpuff", 0xffdab9 },
	{ "peru", 0xcd853f },
	{ "pink", 0xffc0cb },
	{ "plum", 0xdda0dd },
	{ "powderblue", 0xb0e0e6 },
	{ "purple", 0xa020f0 },
	{ "rebeccapurple", 0x663399 },
	{ "red", 0xff0000 },
	{ "rosybrown", 0xbc8f8f },
	{ "royalblue", 0x4169e1 },
	{ "saddlebrown", 0x8b4513 },
	{ "salmon", 0xfa8072 },
	{ "sandybrown", 0xf4a460 },
	{ "seagreen", 0x2e8b57 },
	{ "seashell", 0xfff5ee },
	{ "sienna", 0xa0522d },
	{ "silver", 0xc0c0c0 },
	{ "skyblue", 0x87ceeb },
	{ "slateblue", 0x6a5acd },
	{ "slategray", 0x708090 },
	{ "snow", 0xfffafa },
	{ "springgreen", 0x00ff7f },
	{ "steelblue", 0x4682b4 },
	{ "tan", 0xd2b48c },
	{ "teal", 0x008080 },
	{ "thistle", 0xd8bfd8 },
	{ "tomato", 0xff6347 },
	{ "transparent", 0xffffff },
	{ "turquoise", 0x40e0d0 },
	{ "violet", 0xee82ee },
	{ "webgray", 0x808080 },
	{ "webgreen", 0x008000 },
	{ "webmaroon", 0x800000 },
	{ "webpurple", 0x800080 },
	{ "wheat", 0xf5deb3 },
	{ "white", 0xffffff },
	{ "whitesmoke", 0xf5f5f5 },
	{ "yellow", 0xffff00 },
	{ "yellowgreen", 0x9acd32 },
};

uint32_t channel(float p_value, uint32_t p_most) {
	return p_value > 0 ? uint32_t(MIN(Math::round(p_value * float(p_most)), float(p_most))) : 0;
}

uint32_t pack8(float p_1, float p_2, float p_3, float p_4) {
	return channel(p_1, 255) << 24 | channel(p_2, 255) << 16 | channel(p_3, 255) << 8 | channel(p_4, 255);
}

uint64_t pack16(float p_1, float p_2, float p_3, float p_4) {
	return uint64_t(channel(p_1, 65535)) << 48 | uint64_t(channel(p_2, 65535)) << 32 |
			uint64_t(channel(p_3, 65535)) << 16 | uint64_t(channel(p_4, 65535));
}

const NamedColor *find_named(const String &p_name) {
	std::string plain;
	const CharString name = p_name.utf8();
	for (const char c : std::string_view(name.get_data())) {
		if (c != ' ' && c != '-' && c != '_' && c != '\'' && c != '.') {
			plain += char(c >= 'A' && c <= 'Z' ? c + 32 : c);
		}
	}
	for (const NamedColor &color : NAMED_COLORS) {
		if (color.name == plain) {
			return &color;
		}
	}
	return nullptr;
}

// Three, four, six or eight hexadecimal digits, with or without a number sign.
bool read_html(const String &p_text, Color &r_color) {
	const String digits = p_text.trim_prefix("#");
	const int64_t length = digits.length();
	if ((length != 3 && length != 4 && length != 6 && length != 8) || !digits.is_valid_hex_number()) {
		return false;
	}
	const char32_t first = digits[0];
	if (first == '-' || first == '+') {
		return false;
	}
	const int width = length < 6 ? 1 : 2;
	const float most = length < 6 ? 15.0f : 255.0f;
	r_color = Color();
	for (int i = 0; i * width < length; i++) {
		r_color[i] = float(digits.substr(i * width, width).hex_to_int()) / most;
	}
	return true;
}

} // namespace

Color::Color(const String &p_code) : Color() {
	ERR_FAIL_COND_MSG(!html_is_valid(p_code) && !find_named(p_code), "Invalid color name: " + p_code + ".");
	*this = from_string(p_code, Color());
}

uint32_t Color::to_rgba32() const {
	return pack8(r, g, b, a);
}
uint32_t Color::to_argb32() const {
	return pack8(a, r, g, b);
}
uint32_t Color::to_abgr32() const {
	return pack8(a, b, g, r);
}
uint64_t Color::to_rgba64() const {
	return pack16(r, g, b, a);
}
uint64_t Color::to_argb64() const {
	return pack16(a, r, g, b);
}
uint64_t Color::to_abgr64() const {
	return pack16(a, b, g, r);
}

String Color::to_html(bool p_alpha) const {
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

bool Color::operator<(const Color &p_color) const {
	for (int i = 0; i < 4; i++) {
		if (components[i] != p_color[i]) {
			return components[i] < p_color[i];
		}
	}
	return false;
}

Color Color::clamp(const Color &p_min, const Color &p_max) const {
	return Color(CLAMP(r, p_min.r, p_max.r), CLAMP(g, p_min.g, p_max.g), CLAMP(b, p_min.b, p_max.b),
			CLAMP(a, p_min.a, p_max.a));
}

Color Color::blend(const Color &p_over) const {
	const float under = 1.0f - p_over.a;
	const float alpha = a * under + p_over.a;
	if (alpha == 0) {
		return Color(0, 0, 0, 0);
	}
	return Color((r * a * under + p_over.r * p_over.a) / alpha, (g * a * under + p_over.g * p_over.a) / alpha,
			(b * a * under + p_over.b * p_over.a) / alpha, alpha);
}

static float linear_channel(float p_c) {
	return p_c < 0.04045f ? p_c * (1.0f / 12.92f) : Math::pow((p_c + 0.055f) * float(1.0 / (1.0 + 0.055)), 2.4f);
}
static float srgb_channel(float p_c) {
	return p_c < 0.0031308f ? 12.92f * p_c : (1.0f + 0.055f) * Math::pow(p_c, 1.0f / 2.4f) - 0.055f;
}
Color Color::srgb_to_linear() const {
	return Color(linear_channel(r), linear_channel(g), linear_channel(b), a);
}
Color Color::linear_to_srgb() const {
	return Color(srgb_channel(r), srgb_channel(g), srgb_channel(b), a);
}

Color Color::hex(uint32_t p_hex) {
	return Color(((p_hex >> 24) & 0xFF) / 255.0f, ((p_hex >> 16) & 0xFF) / 255.0f, ((p_hex >> 8) & 0xFF) / 255.0f,
			(p_hex & 0xFF) / 255.0f);
}
Color Color::html(const String &p_rgba) {
	Color color;
	ERR_FAIL_COND_V_MSG(!read_html(p_rgba, color), Color(), "Invalid color code: " + p_rgba + ".");
	return color;
}
bool Color::html_is_valid(const String &p_color) {
	Color color;
	return read_html(p_color, color);
}
Color Color::from_string(const String &p_string, const Color &p_default) {
	Color color;
	if (read_html(p_string, color)) {
		return color;
	}
	const NamedColor *named = find_named(p_string);
	return named ? hex(named->rgb << 8 | (named->name == "transparent" ? 0 : 0xFF)) : p_default;
}
Color Color::from_hsv(float p_h, float p_s, float p_v, float p_alpha) {
	Color color;
	color.set_hsv(p_h, p_s, p_v, p_alpha);
	return color;
}

} // namespace godot
