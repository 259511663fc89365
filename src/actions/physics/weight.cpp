#include "weight.hpp"

#include "base/name.hpp"

#include <godot_cpp/core/math.hpp>

using namespace godot;

static const StringName &pull_key() {
	return TW_NAME("tarnwick_gravity_scale");
}

const StringName &godot::weight_out_of_water_key() {
	return TW_NAME("tarnwick_weight_out_of_water");
}

static bool is_afloat(const Node &body) {
	return body.has_meta(weight_out_of_water_key());
}

static const StringName &weight_key(const Node &body) {
	return is_afloat(body) ? weight_out_of_water_key() : pull_key();
}

double godot::weight_of(const Node &body) {
	return body.get_meta(weight_key(body), 1.0);
}

void godot::set_weight(Node &body, double weight) {
	body.set_meta(weight_key(body), weight);
}

void godot::restore_weight(Node &body, double weight) {
	if (Math::is_equal_approx(weight, 1.0) && !is_afloat(body)) {
		body.remove_meta(pull_key());
	} else {
		set_weight(body, weight);
	}
}

void godot::set_afloat(Node &body, bool afloat) {
	if (afloat) {
		body.set_meta(weight_out_of_water_key(), weight_of(body));
		body.set_meta(pull_key(), 0.0);
	} else if (is_afloat(body)) {
		body.set_meta(pull_key(), weight_of(body));
		body.remove_meta(weight_out_of_water_key());
	}
}
