/*
 * Finds the child of a character that runs the senses script, and reads from it whom it has
 * noticed.
 */
#include "senses.hpp"

#include "design/addon_script.hpp"
#include "design/name.hpp"
#include "design/values.hpp"

#include <godot_cpp/classes/script.hpp>

using namespace godot;

static AddonScript senses_script("res://addons/tarnwick/runtime/senses.gd");

static bool runs_on(const Object *object) {
	const Object *own = senses_script.loaded();
	// Goes up through the base scripts, so a script that extends senses.gd counts too. Until that
	// one is loaded, nothing matches.
	for (Ref<Script> at = object->get_script(); own && at.is_valid(); at = at->get_base_script()) {
		if (at.ptr() == own) {
			return true;
		}
	}
	return false;
}

Node *godot::perception_of(const Node *character) {
	const int32_t count = character ? character->get_child_count() : 0;
	for (int32_t i = 0; i < count; i++) {
		Node *child = character->get_child(i);
		if (runs_on(child)) {
			return child;
		}
	}
	return nullptr;
}

Node *godot::noticed_by(const Node *perception) {
	return perception ? Object::cast_to<Node>(object_in(perception->get(TW_NAME("target")))) : nullptr;
}
