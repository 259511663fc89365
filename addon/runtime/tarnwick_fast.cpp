#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

// One lane serves every machine of the game. It stays when the scene changes, and goes on in a paused game for the
// machines that do.
static const ScriptFile file("res://addons/tarnwick/runtime/tarnwick_fast.gd", "", [](ScriptBuilder &script) {
	const auto lane_id = std::make_shared<uint64_t>(0);

	script.static_method(D_METHOD("lane_for", "node"), [lane_id](Node *node) {
		Object *lane = ObjectDB::get_instance(*lane_id);
		if (!lane && node->is_inside_tree()) {
			lane = ClassDBSingleton::get_singleton()->instantiate("TWFastLane");
			*lane_id = lane->get_instance_id();
			lane->set("name", "TarnwickFastLane");
			lane->set("process_mode", Node::PROCESS_MODE_ALWAYS);
			// The root may be setting up its children.
			node->get_tree()->get_root()->call_deferred("add_child", lane);
		}
		return lane;
	});
	script.static_method(D_METHOD("note_moved_by_position", "body"),
			[](Node *body) { body->set_meta("tarnwick_moved_by_position", true); });
});
