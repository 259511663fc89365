#pragma once

#include "base/values.hpp"

#include <godot_cpp/classes/gradient.hpp>

#include <cmath>

namespace godot {

// A variable is given a colour when it holds one, or nothing yet.
inline bool takes_colour(const Variant &held) {
	return held.get_type() == Variant::COLOR || holds_nothing(held);
}

// 0 for what is no number.
inline float within_one(double part) {
	return float(std::fmin(std::fmax(part, 0.0), 1.0));
}

// The hue goes on round the wheel either way, and a value above 1 is brighter than white.
inline Color colour_on_wheel(double hue, double saturation, double value, float alpha) {
	return Color::from_hsv(
			within_one(hue - std::floor(hue)), within_one(saturation), float(std::fmax(value, 0.0)), alpha);
}

inline Ref<Gradient> gradient_of(const PackedFloat32Array &offsets, const PackedColorArray &colours) {
	Ref<Gradient> gradient;
	gradient.instantiate();
	gradient->set_offsets(offsets);
	gradient->set_colors(colours);
	return gradient;
}

inline bool has_colours(const Ref<Gradient> &gradient) {
	return gradient.is_valid() && gradient->get_point_count() > 0;
}

} // namespace godot
