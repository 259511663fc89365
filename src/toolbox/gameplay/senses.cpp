#include "senses.hpp"

#include "base/addon_script.hpp"
#include "base/name.hpp"
#include "base/values.hpp"

using namespace godot;

static AddonScript senses_script("res://addons/tarnwick/runtime/senses.gd");

Node *godot::perception_of(const Node *character) {
	return senses_script.child_of(character);
}

Node *godot::noticed_by(const Node *perception) {
	return perception ? Object::cast_to<Node>(object_in(perception->get(TW_NAME("target")))) : nullptr;
}
