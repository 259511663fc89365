/*
 * Gives each claimable quality its pair of functions, one to read it from a body and one to write
 * it. A rigid body holds its weight and its way up together in gravity_scale, as size and sign,
 * while a character has its weight in metadata and its way up in up_direction. In the water a
 * character's usual weight reads 0 and the real one waits under a second key, whose presence is
 * also what marks it as swimming.
 */
#include "weight.hpp"

#include "base/name.hpp"
#include "base/values.hpp"
#include "toolbox/physics/rigid_bodies.hpp"
#include "toolbox/physics/waking.hpp"

#include <cmath>

using namespace godot;

// A rigid body falls by the engine's scale, and upward when that is below 0. The sign stays also with a 0.
static double scale_of(const Object *body) {
	return body->get(TW_NAME("gravity_scale"));
}

static void set_scale(Object *body, double strength, double up) {
	// A strength of 2 with up at -1 gives -2. A strength of 0 becomes -0.0, so the way up can
	// still be read back.
	body->set(TW_NAME("gravity_scale"), std::copysign(strength, up));
	keep_awake(Object::cast_to<Node>(body));
}

const StringName &godot::weight_out_of_water_key() {
	return TW_NAME("tarnwick_weight_out_of_water");
}

static Variant swims(const Object *body) {
	return body->has_meta(weight_out_of_water_key());
}

static const StringName &weight_key(const Object *body) {
	return swims(body) ? weight_out_of_water_key() : TW_NAME("tarnwick_gravity_scale");
}

static Variant weight_of(const Object *body) {
	return is_rigid_body(body) ? std::abs(scale_of(body)) : as_number(body->get_meta(weight_key(body), 1.0));
}

static void set_weight(Object *body, const Variant &weight) {
	if (is_rigid_body(body)) {
		return set_scale(body, weight, scale_of(body));
	}
	// Setting metadata to nil removes it, so a usual weight of 1 leaves nothing behind. In the
	// water it must stay even at 1, or the body would stop counting as swimming.
	const bool leaves_a_trace = swims(body) || !Math::is_equal_approx(double(weight), 1.0);
	body->set_meta(weight_key(body), leaves_a_trace ? weight : Variant());
}

static void set_swimming(Object *body, const Variant &is_swimming) {
	if (as_truth(is_swimming) == as_truth(swims(body))) {
		return;
	}
	// Read before either key changes, because weight_of picks its key by whether the body swims.
	const Variant weight = weight_of(body);
	body->set_meta(weight_out_of_water_key(), as_truth(is_swimming) ? weight : Variant());
	body->set_meta(TW_NAME("tarnwick_gravity_scale"), as_truth(is_swimming) ? Variant(0.0) : weight);
}

static Variant way_up_of(const Object *body) {
	return is_rigid_body(body) ? Variant(std::copysign(1.0, scale_of(body))) : body->get(TW_NAME("up_direction"));
}

static void turn(Object *body, const Variant &up) {
	if (is_rigid_body(body)) {
		set_scale(body, std::abs(scale_of(body)), up);
	} else {
		body->set(TW_NAME("up_direction"), up);
	}
}

// The scale can't tell: a mirrored body's has other signs after its next move.
static Variant is_picture_turned(const Object *body) {
	return body->has_meta(TW_NAME("tarnwick_picture_turned"));
}

static void turn_picture(Object *body, const Variant &turned) {
	Node2D *flat = Object::cast_to<Node2D>(body);
	if (flat && as_truth(turned) != as_truth(is_picture_turned(body))) {
		const NudgesOff bare(flat);
		// Mirroring is its own reverse, so the same line turns the picture over and back.
		flat->set_scale(flat->get_scale() * Vector2(1, -1));
		flat->set_meta(TW_NAME("tarnwick_picture_turned"), as_truth(turned) ? turned : Variant());
	}
}

const ClaimedQuality godot::its_weight("its weight", &weight_of, &set_weight);
const ClaimedQuality godot::its_way_up("its way up", &way_up_of, &turn);
const ClaimedQuality godot::its_picture("its picture", &is_picture_turned, &turn_picture);
const ClaimedQuality godot::its_swimming("its swimming", &swims, &set_swimming);
