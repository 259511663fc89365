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
// script.
class Watcher {
public:
	explicit Watcher(AddonScript &p_script) : script(p_script) {}

	// Null until it stands in this tree: ask the script then, which also makes it.
	const Node *in(const SceneTree *p_tree) {
		const Node *watcher = known.get();
		if (watcher && p_tree == tree && watcher->is_inside_tree()) {
			return watcher;
		}
		const Object *loaded = script.loaded();
		watcher = loaded ? as_node(loaded->get(TW_NAME("_known"))) : nullptr;
		if (!watcher || !watcher->is_inside_tree() || watcher->get_tree() != p_tree) {
			return nullptr;
		}
		known = HeldNode(watcher);
		tree = p_tree;
		return watcher;
	}

private:
	AddonScript &script;
	HeldNode known;
	const SceneTree *tree = nullptr;
};

// A watcher gathers for frames and for physics steps apart, so that each is told of everything once.
inline Variant gathered_by(const Node *watcher, const StringName &for_the_frame, const StringName &for_the_step) {
	return watcher->get(Engine::get_singleton()->is_in_physics_frame() ? for_the_step : for_the_frame);
}

} // namespace godot
