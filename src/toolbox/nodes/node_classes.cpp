/*
 * Turns a text that somebody typed into the name of a class, and tells whether a class is a kind
 * of node. look_up() searches the engine's classes and the project's script classes; class_named()
 * and node_class_named() keep its answers in caches, but only outside the editor. is_node_class()
 * follows script classes down to the engine class they rest on.
 */
#include "node_classes.hpp"

#include "base/cache.hpp"

#include "base/name.hpp"
#include "kind/helper_of.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;

// What the project knows of a script's class. Empty for a class that no script has.
static Dictionary script_class(const StringName &class_name) {
	for (const Variant &entry : ProjectSettings::get_singleton()->get_global_class_list()) {
		const Dictionary script = entry;
		if (StringName(script["class"]) == class_name) {
			return script;
		}
	}
	return Dictionary();
}

// Names as typed come first, then without spaces, then with "TW" in front. Only when these fail is
// case ignored: "hurt box" becomes "hurtbox", and "tw" before it matches a script class TWHurtBox.
static StringName look_up(const String &typed) {
	const ClassDBSingleton *classes = ClassDBSingleton::get_singleton();
	const String joined = typed.replace(" ", "");
	for (const String &name : { typed, joined, "TW" + joined }) {
		if (classes->class_exists(name) || !script_class(name).is_empty()) {
			return name;
		}
	}
	const String wanted = joined.to_lower();
	StringName found;
	for (const String &name : classes->get_inheriters_from_class("Node")) {
		if (name.to_lower() == wanted) {
			found = name;
		}
	}
	for (const Variant &entry : ProjectSettings::get_singleton()->get_global_class_list()) {
		const String name = Dictionary(entry)["class"];
		if (name.to_lower() == wanted || name.to_lower() == "tw" + wanted) {
			// The search goes on after a match, so the last one counts, and a script class wins
			// over an engine class found above.
			found = name;
		}
	}
	return found;
}

StringName godot::class_named(const String &typed) {
	static Cache<String, StringName> known;
	const String text = typed.strip_edges();
	if (text.is_empty()) {
		return StringName();
	}
	// In the editor classes come and go.
	return Engine::get_singleton()->is_editor_hint() ? look_up(text) : known.get(text, look_up);
}

bool godot::is_node_class(const StringName &class_name) {
	const ClassDBSingleton *classes = ClassDBSingleton::get_singleton();
	StringName engine_class = class_name;
	// Scripts of an editor's project may be broken, so that they extend each other.
	for (int step = 0; step < 33 && !engine_class.is_empty() && !classes->class_exists(engine_class); step++) {
		// A script that extends a script that extends Area2D takes two steps. A name that nobody
		// knows turns empty here, which ends the loop.
		engine_class = script_class(engine_class).get("base", StringName());
	}
	return classes->class_exists(engine_class) && classes->is_parent_class(engine_class, "Node");
}

StringName godot::node_class_named(const StringName &typed) {
	static Cache<StringName, StringName> known;
	const auto find = [](const String &text) {
		const StringName named = class_named(text);
		return is_node_class(named) ? named : StringName();
	};
	return Engine::get_singleton()->is_editor_hint() ? find(typed) : known.get(typed, find);
}

Ref<Script> godot::script_of_class(const StringName &class_name) {
	const String path = script_class(class_name).get("path", String());
	return path.is_empty() ? Ref<Script>() : Ref<Script>(ResourceLoader::get_singleton()->load(path));
}

static const NativeHelperEntry class_named_entry("add_node_class_named", helper_of<&class_named>);
static const NativeHelperEntry is_a_node_entry("add_node_is_a_node", helper_of<&is_node_class>);
