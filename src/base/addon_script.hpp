#pragma once

#include "lasting.hpp"

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/resource.hpp>

namespace godot {

class Node;

// One of the add-on's own scripts, whose static functions are called by name. It is loaded when it is
// first needed; a call to a script that isn't there answers nil without a word.
class AddonScript : LastingBase {
public:
	explicit AddonScript(const char *p_path) : path(p_path) {}

	Object *loaded();

	template <typename... Args>
	Variant call(const StringName &p_function, const Args &...p_args) {
		Object *script_object = loaded();
		return script_object ? script_object->call(p_function, p_args...) : Variant();
	}

	// The object runs this script, or one that extends it.
	bool runs_on(const Object *p_object);
	// The first of the node's children that it runs on. Null for no node as well.
	Node *child_of(const Node *p_node);

	// Nil when there is none.
	Variant constant(const StringName &p_name);

private:
	const char *path;
	Ref<Resource> script;
	Lasting<Dictionary> constants;

	void release() override { script.unref(); }
};

// The reporter that tells a game maker of each cause once, in the add-on's own way.
void warn_once_for(Object *p_machine, const String &p_key, const String &p_text);
void warn_once(Object *p_machine, int64_t p_slot, const String &p_text);
void warn(const String &p_text);

} // namespace godot
