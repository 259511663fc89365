#include "waking.hpp"

#include "toolbox/nodes/claims.hpp"

#include "base/beside.hpp"
#include "base/physics_frame.hpp"
#include "base/values.hpp"

using namespace godot;

// Whether a rigid body is frozen and a shape is disabled can be claimed like any other property. While the physics
// won't hear of either it is written a little later, and reads as it will be.

static Beside<bool> to_come;

static Variant read(const Object *object, const StringName &property) {
	const bool *is_on = to_come.find(object);
	return is_on ? Variant(*is_on) : object->get(property);
}

static void write(Object *object, const StringName &property, bool is_on) {
	to_come.forget(object);
	if (!is_physics_telling()) {
		return object->set(property, is_on);
	}
	to_come.of(object) = is_on;
	late_call(object, "Physics: switch", [property](Object *late, const LateArguments &) {
		if (const bool *is_wanted = to_come.find(late)) {
			write(late, property, *is_wanted);
		}
	}).call_deferred();
}

static void freeze(Object *body, const Variant &frozen) {
	write(body, TW_NAME("freeze"), as_truth(frozen));
	if (!as_truth(frozen)) {
		keep_awake(Object::cast_to<Node>(body));
	}
}

static void disable(Object *shape, const Variant &disabled) {
	if (as_truth(disabled)) {
		wake_what_rests_on(Array::make(shape));
	}
	write(shape, TW_NAME("disabled"), as_truth(disabled));
}

static const ClaimedQuality freeze_switch(
		"freeze", [](const Object *body) { return read(body, TW_NAME("freeze")); }, &freeze);
static const ClaimedQuality disabled_switch(
		"disabled", [](const Object *shape) { return read(shape, TW_NAME("disabled")); }, &disable);
