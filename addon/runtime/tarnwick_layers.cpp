#include <godot_cpp/classes/scene_tree.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

// Game makers put the player on a layer of its own and forget the mask of the door that is to notice it. No group is
// anybody.
static const ScriptFile file("res://addons/tarnwick/runtime/tarnwick_layers.gd", "", [](ScriptBuilder &script) {
	script.static_method(D_METHOD("notice", "node", "who"), [](Node *node, const String &who) {
		if (!node->is_inside_tree()) {
			return;
		}
		const Array members = who.is_empty() ? Array() : Array(node->get_tree()->get_nodes_in_group(who));
		int64_t mask = who.is_empty() ? int64_t(UINT32_MAX) : int64_t(node->get("collision_mask"));
		for (int64_t i = 0; i < members.size(); i++) {
			const Variant layers = Object::cast_to<Node>(members[i])->get("collision_layer");
			mask |= layers.get_type() == Variant::INT ? int64_t(layers) : 0;
		}
		node->set("collision_mask", mask);
	});
});
