#pragma once

#include "base/addon_scripts.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/values.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

namespace godot {

// The node through which one of the add-on's scripts hears input. Reading its properties is cheaper than a call to the
// script. Null until it stands in this tree: ask the script then, which also makes it.
inline const Node *watcher_of(AddonScript &script, const SceneTree *tree) {
	const Object *loaded = script.loaded();
	const Node *watcher = loaded ? as_node(loaded->get(TW_NAME("_known"))) : nullptr;
	return watcher && watcher->is_inside_tree() && watcher->get_tree() == tree ? watcher : nullptr;
}

// A watcher gathers for frames and for physics steps apart, so that each is told of everything once.
inline Variant gathered_by(const Node *watcher, const StringName &for_the_frame, const StringName &for_the_step) {
	return watcher->get(Engine::get_singleton()->is_in_physics_frame() ? for_the_step : for_the_frame);
}

} // namespace godot
