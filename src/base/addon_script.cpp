/*
 * Loads an add-on script on first use and answers questions about it: which objects run it and
 * what constants it has. The warn functions hand their text to the warnings script by function
 * name.
 */
#include "addon_script.hpp"

#include "addon_scripts.hpp"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>

using namespace godot;

Object *AddonScript::loaded() {
	// A missing script leaves this null, so the next call looks for it again.
	if (script.is_null() && ResourceLoader::get_singleton()->exists(path)) {
		script = ResourceLoader::get_singleton()->load(path);
	}
	return script.ptr();
}

bool AddonScript::runs_on(const Object *p_object) {
	const Object *own = p_object ? loaded() : nullptr;
	if (!own) {
		return false;
	}
	// Walks from the object's own script up through those it extends. If C extends B and B extends
	// this one, the third step matches.
	for (Ref<Script> at = p_object->get_script(); at.is_valid(); at = at->get_base_script()) {
		if (at.ptr() == own) {
			return true;
		}
	}
	return false;
}

Node *AddonScript::child_of(const Node *p_node) {
	const int32_t count = p_node ? p_node->get_child_count() : 0;
	for (int32_t i = 0; i < count; i++) {
		if (runs_on(p_node->get_child(i))) {
			return p_node->get_child(i);
		}
	}
	return nullptr;
}

Variant AddonScript::constant(const StringName &p_name) {
	Dictionary &known = constants.get();
	// The constants are copied once and then reused. An empty copy is filled again at the next
	// call.
	if (Script *with_them = known.is_empty() ? Object::cast_to<Script>(loaded()) : nullptr) {
		known.merge(with_them->get_script_constant_map());
	}
	return known.get(p_name, Variant());
}

void godot::warn_once_for(Object *p_machine, const String &p_key, const String &p_text) {
	// The script takes a machine node or nothing.
	Object *machine_node = p_machine && p_machine->is_class("TWMachine") ? p_machine : nullptr;
	addon::warnings.call("once_for", machine_node, p_key, p_text);
}

void godot::warn_once(Object *p_machine, int64_t p_slot, const String &p_text) {
	addon::warnings.call("once", p_machine, p_slot, p_text);
}

void godot::warn(const String &p_text) {
	addon::warnings.call("say", p_text);
}
