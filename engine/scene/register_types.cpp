/*
 * Registers the scene classes and starts and ends the two objects that drive a run, the frame loop
 * and the main loop. start_scene() needs ProjectSettings, and start_main_loop() builds a
 * SceneTree, which reads them too. Each start has an end that frees what it made, found again
 * through a singleton.
 */
#include "register_types.hpp"

#include <scene/frame_loop.hpp>

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/instance_placeholder.hpp>
#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/main_loop.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>
#include <godot_cpp/classes/timer.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/classes/tweener.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/classes/window.hpp>

namespace godot {

void register_scene_types() {
	// A base class is registered before those that extend it, so new entries have to go below
	// their parent: Viewport before Window, CanvasItem before Node2D, Node2D before Camera2D.
	GDREGISTER_CLASS(SceneTree);
	GDREGISTER_CLASS(SceneTreeTimer);
	GDREGISTER_CLASS(Tween);
	GDREGISTER_ABSTRACT_CLASS(Tweener);
	GDREGISTER_CLASS(PropertyTweener);
	GDREGISTER_CLASS(IntervalTweener);
	GDREGISTER_CLASS(CallbackTweener);
	GDREGISTER_CLASS(MethodTweener);

	GDREGISTER_CLASS(Node);
	GDREGISTER_CLASS(InstancePlaceholder);
	GDREGISTER_CLASS(Timer);
	GDREGISTER_ABSTRACT_CLASS(Viewport);
	GDREGISTER_CLASS(Window);
	GDREGISTER_CLASS(CanvasLayer);
	GDREGISTER_ABSTRACT_CLASS(CanvasItem);
	GDREGISTER_CLASS(Node2D);
	GDREGISTER_CLASS(Camera2D);
	GDREGISTER_CLASS(Node3D);
	GDREGISTER_CLASS(Camera3D);
}

void start_scene() {
	// The pointer is not kept here; end_scene() gets the object back from get_singleton().
	new FrameLoop;

	const ProjectSettings *settings = ProjectSettings::get_singleton();
	Engine *engine = Engine::get_singleton();
	engine->set_physics_ticks_per_second(settings->get_setting("physics/common/physics_ticks_per_second"));
	engine->set_max_physics_steps_per_frame(settings->get_setting("physics/common/max_physics_steps_per_frame"));
	engine->set_max_fps(settings->get_setting("application/run/max_fps"));
}

void end_scene() {
	delete FrameLoop::get_singleton();
}

void start_main_loop() {
	SceneTree *tree = memnew(SceneTree);
	// Set before _initialize(), because SceneTree::get_singleton() asks the engine for its main
	// loop and nodes may need it while they enter.
	Engine::get_singleton()->set_main_loop(tree);
	tree->_initialize();
}

void end_main_loop() {
	MainLoop *main_loop = Engine::get_singleton()->get_main_loop();
	// Finalized while the engine still knows it, so that leaving nodes can reach the tree. The
	// engine lets go of the pointer before the object is freed.
	main_loop->_finalize();
	Engine::get_singleton()->set_main_loop(nullptr);
	memdelete(main_loop);
}

} // namespace godot
