#include "holds.hpp"

#include "fingers.hpp"
#include "input.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

using namespace godot;

// The inputs with the frames in which they were noted. They lie there only while one of them is held.
static const StringName &key() {
	return TW_NAME("tarnwick_holds");
}

static Dictionary noted(const SceneTree *tree) {
	return tree->get_meta(key(), Dictionary());
}

static Variant frame_now() {
	return int64_t(Engine::get_singleton()->get_process_frames());
}

static void watch(SceneTree *tree) {
	const auto forget_those_let_go = [](SceneTree *tree, const LateArguments &) {
		Dictionary holds = noted(tree);
		for (const Variant &held : holds.keys()) {
			const StringName input = held;
			const bool is_pressed_anew = input_just_pressed(tree->get_root(), input) && holds[held] != frame_now();
			if (is_pressed_anew || !input_held(input)) {
				holds.erase(held);
			}
		}
		if (holds.is_empty()) {
			tree->remove_meta(key());
		} else {
			watch(tree);
		}
	};
	tree->connect(TW_NAME("process_frame"), late_call(tree, "Let go of an input", forget_those_let_go),
			Object::CONNECT_ONE_SHOT);
}

void godot::note_hold(SceneTree *tree, const StringName &input) {
	if (!tree) {
		return;
	}
	if (!tree->has_meta(key())) {
		tree->set_meta(key(), Dictionary());
		watch(tree);
	}
	noted(tree)[input] = frame_now();
	note_fingers_led_on(tree);
}

void godot::forget_hold(SceneTree *tree, const StringName &input) {
	if (tree) {
		noted(tree).erase(input);
	}
}

bool godot::has_hold_led_here(SceneTree *tree, const StringName &input) {
	return tree && noted(tree).has(input);
}
