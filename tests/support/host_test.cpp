// The host itself: a case and the engine take turns, frame by frame.

#include "test.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

using namespace godot;

TEST("A case lets the engine go on, frame by frame, and takes up again where it was") {
	Engine *engine = Engine::get_singleton();
	const auto tree = Object::cast_to<SceneTree>(engine->get_main_loop());
	CHECK_EQ(tree->get_root()->get_child_count(), 0);
	Node *node = memnew(Node);
	node->set_process(true);
	tree->get_root()->add_child(node);
	for (const int frames : { 1, 2, 60 }) {
		// Both counters also hold the frames from before this point, so only their growth is
		// compared.
		const uint64_t processed = engine->get_process_frames();
		const uint64_t stepped = engine->get_physics_frames();
		test::play(frames);
		CHECK_EQ(engine->get_process_frames() - processed, uint64_t(frames));
		CHECK_EQ(engine->get_physics_frames() - stepped, uint64_t(frames));
		// With --fixed-fps 60 a frame's delta doesn't depend on how long it really took, so the
		// two doubles can be compared exactly.
		CHECK_EQ(node->get_process_delta_time(), 1.0 / 60.0);
	}
}
