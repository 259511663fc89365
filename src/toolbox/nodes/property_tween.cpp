#include "property_tween.hpp"

#include "marks.hpp"

#include "base/name.hpp"
#include "base/values.hpp"
#include "kind/wording.hpp"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/method_tweener.hpp>

using namespace godot;

String godot::over_seconds(double seconds) {
	return seconds > 0 ? vformat(" over %s s", number(seconds)) : String();
}

StringName godot::change_of(const NodePath &property) {
	// Metadata takes plain letters only.
	return vformat("tarnwick_change_%d", String(property).hash());
}

void godot::keep_change(Object *object, const StringName &name, const Ref<Tween> &tween) {
	mark_for(object, tween.ptr(), TW_NAME("tarnwick_changes"));
	object->set_meta(name, tween);
	// What is over must not be saved with the scene.
	tween->connect(TW_NAME("finished"),
			late_call(object, "Change over",
					[name, id = tween->get_instance_id()](Object *changed, const LateArguments &) {
						const Object *kept = object_in(changed->get_meta(name, false));
						if (kept && kept->get_instance_id() == id) {
							changed->remove_meta(name);
						}
					}));
}

Ref<Tween> godot::cancel_change(Object *object, const StringName &name) {
	if (!object->has_meta(name)) {
		return Ref<Tween>();
	}
	const Ref<Tween> kept = object->get_meta(name);
	object->remove_meta(name);
	// What the add-on's scripts began has no mark.
	const StringName &mark = TW_NAME("tarnwick_changes");
	if (kept.is_valid() && kept->is_valid() && (!kept->has_meta(mark) || is_marked_for(object, kept.ptr(), mark))) {
		kept->kill();
		return kept;
	}
	return Ref<Tween>();
}

EndedChange::EndedChange(Object *object, const StringName &name) : tween(cancel_change(object, name)) {}

EndedChange::~EndedChange() {
	if (tween.is_valid()) {
		tween->emit_signal(TW_NAME("finished"));
	}
}

Ref<Tween> godot::tween_for(TWMachineBase *machine, Node *node, const Pace &pace) {
	Node *bound = pace.wait_for_end ? machine : node;
	if (!bound->is_inside_tree()) {
		return Ref<Tween>();
	}
	const Ref<Tween> tween = bound->create_tween();
	// A menu's machine works while the game is paused, and so does what it began.
	if (pace.while_paused || (bound != machine && machine->get_process_mode() == Node::PROCESS_MODE_ALWAYS)) {
		tween->set_pause_mode(Tween::TWEEN_PAUSE_PROCESS);
	}
	// Bodies move in steps with what they touch.
	if (!pace.is_a_look && (Object::cast_to<CollisionObject2D>(node) || Object::cast_to<CollisionObject3D>(node))) {
		tween->set_process_mode(Tween::TWEEN_PROCESS_PHYSICS);
		TWMachineBase::core_smooth_moved_in_physics(node);
	}
	tween->set_trans(tween_curves[CLAMP(pace.curve, 0, 7)]);
	tween->set_ease(tween_easings[CLAMP(pace.easing, 0, 3)]);
	return tween;
}

bool godot::ease_property(
		const Ref<Tween> &tween, Object *object, const NodePath &property, const Variant &goal, double seconds) {
	if (!Placing::is_needed_for(object)) {
		return tween->tween_property(object, property, goal, seconds).is_valid();
	}
	const Callable put = late_call(object, "Change: step",
			[property](Object *body, const LateArguments &now) { put_on(body, property, now[0]); });
	return tween->tween_method(put, object->get_indexed(property), goal, seconds).is_valid();
}
