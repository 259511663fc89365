#include "marks.hpp"

#include "base/late_call.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

using namespace godot;

void godot::look_at_copies(const StringName &key, void (*look)(Node *joined)) {
	SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
	if (!tree || tree->has_meta(key)) {
		return;
	}
	tree->set_meta(key, true);
	tree->connect(TW_NAME("node_added"),
			late_call(tree, "Look at a copy", [key, look](SceneTree *, const LateArguments &joined) {
				Node *node = as_node(joined[0]);
				if (node && node->has_meta(key)) {
					look(node);
				}
			}));
}
