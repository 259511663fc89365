#include "marks.hpp"

#include "base/late_call.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

using namespace godot;

const LookAtCopies *LookAtCopies::first = nullptr;

void LookAtCopies::begin() {
	SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
	if (!tree || Engine::get_singleton()->is_editor_hint()) {
		return;
	}
	tree->connect(
			TW_NAME("node_added"), late_call(tree, "Look at a copy", [](SceneTree *, const LateArguments &joined) {
				const HeldNode held(as_node(joined[0]));
				for (const LookAtCopies *one = first; one; one = one->next) {
					Node *node = held.get();
					if (node && node->has_meta(one->metadata.get())) {
						one->look(node);
					}
				}
			}));
}
