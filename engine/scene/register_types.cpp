#include "register_types.hpp"

#include <scene/frame_loop.hpp>

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/color_rect.hpp>
#include <godot_cpp/classes/container.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/engine_debugger.hpp>
#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/file_dialog.hpp>
#include <godot_cpp/classes/h_box_container.hpp>
#include <godot_cpp/classes/h_slider.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_action.hpp>
#include <godot_cpp/classes/input_event_joypad_button.hpp>
#include <godot_cpp/classes/input_event_joypad_motion.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/input_event_screen_drag.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/instance_placeholder.hpp>
#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/option_button.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/panel_container.hpp>
#include <godot_cpp/classes/progress_bar.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/reference_rect.hpp>
#include <godot_cpp/classes/rich_text_label.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scroll_container.hpp>
#include <godot_cpp/classes/text_edit.hpp>
#include <godot_cpp/classes/texture_button.hpp>
#include <godot_cpp/classes/texture_rect.hpp>
#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/classes/timer.hpp>
#include <godot_cpp/classes/v_box_container.hpp>
#include <godot_cpp/classes/viewport_texture.hpp>
#include <godot_cpp/classes/window.hpp>

namespace godot {

void register_scene_types() {
	GDREGISTER_CLASS(MainLoop);
	GDREGISTER_CLASS(SceneTree);
	GDREGISTER_CLASS(SceneTreeTimer);

	GDREGISTER_CLASS(Tween);
	GDREGISTER_ABSTRACT_CLASS(Tweener);
	GDREGISTER_CLASS(PropertyTweener);
	GDREGISTER_CLASS(IntervalTweener);
	GDREGISTER_CLASS(CallbackTweener);
	GDREGISTER_CLASS(MethodTweener);

	GDREGISTER_ABSTRACT_CLASS(InputEvent);
	GDREGISTER_ABSTRACT_CLASS(InputEventFromWindow);
	GDREGISTER_ABSTRACT_CLASS(InputEventWithModifiers);
	GDREGISTER_CLASS(InputEventKey);
	GDREGISTER_ABSTRACT_CLASS(InputEventMouse);
	GDREGISTER_CLASS(InputEventMouseButton);
	GDREGISTER_CLASS(InputEventMouseMotion);
	GDREGISTER_CLASS(InputEventJoypadButton);
	GDREGISTER_CLASS(InputEventJoypadMotion);
	GDREGISTER_CLASS(InputEventScreenTouch);
	GDREGISTER_CLASS(InputEventScreenDrag);
	GDREGISTER_CLASS(InputEventAction);

	GDREGISTER_ABSTRACT_CLASS(Material);
	GDREGISTER_CLASS(Environment);
	GDREGISTER_ABSTRACT_CLASS(Texture2D);
	GDREGISTER_CLASS(ViewportTexture);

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
	GDREGISTER_CLASS(Control);
	GDREGISTER_CLASS(Container);
	GDREGISTER_CLASS(BoxContainer);
	GDREGISTER_CLASS(HBoxContainer);
	GDREGISTER_CLASS(VBoxContainer);
	GDREGISTER_CLASS(PanelContainer);
	GDREGISTER_CLASS(ScrollContainer);
	GDREGISTER_ABSTRACT_CLASS(TextServer);
	GDREGISTER_CLASS(Label);
	GDREGISTER_CLASS(RichTextLabel);
	GDREGISTER_CLASS(LineEdit);
	GDREGISTER_CLASS(TextEdit);
	GDREGISTER_ABSTRACT_CLASS(BaseButton);
	GDREGISTER_CLASS(Button);
	GDREGISTER_CLASS(TextureButton);
	GDREGISTER_CLASS(OptionButton);
	GDREGISTER_ABSTRACT_CLASS(Range);
	GDREGISTER_CLASS(HSlider);
	GDREGISTER_CLASS(ProgressBar);
	GDREGISTER_CLASS(ColorRect);
	GDREGISTER_CLASS(ReferenceRect);
	GDREGISTER_CLASS(TextureRect);
	GDREGISTER_CLASS(AcceptDialog);
	GDREGISTER_CLASS(FileDialog);
}

template <typename T>
static void make_singleton() {
	GDREGISTER_ABSTRACT_CLASS(T);
	Engine::get_singleton()->register_singleton(T::get_class_static(), memnew(T));
}

template <typename T>
static void free_singleton() {
	Engine::get_singleton()->unregister_singleton(T::get_class_static());
	memdelete(T::get_singleton());
}

void start_engine() {
	GDREGISTER_ABSTRACT_CLASS(Engine);
	memnew(Engine);
	Engine::get_singleton()->register_singleton("Engine", Engine::get_singleton());
	make_singleton<Time>();
	make_singleton<OS>();
	make_singleton<EngineDebugger>();
}

void end_engine() {
	free_singleton<EngineDebugger>();
	free_singleton<OS>();
	free_singleton<Time>();
	memdelete(Engine::get_singleton());
}

void start_scene() {
	make_singleton<DisplayServer>();
	make_singleton<InputMap>();
	make_singleton<Input>();
	new FrameLoop;

	const ProjectSettings *settings = ProjectSettings::get_singleton();
	Engine *engine = Engine::get_singleton();
	engine->set_physics_ticks_per_second(settings->get_setting("physics/common/physics_ticks_per_second"));
	engine->set_max_physics_steps_per_frame(settings->get_setting("physics/common/max_physics_steps_per_frame"));
	engine->set_max_fps(settings->get_setting("application/run/max_fps"));
}

void end_scene() {
	delete FrameLoop::get_singleton();
	free_singleton<Input>();
	free_singleton<InputMap>();
	free_singleton<DisplayServer>();
}

void start_main_loop() {
	SceneTree *tree = memnew(SceneTree);
	Engine::get_singleton()->set_main_loop(tree);
	tree->_initialize();
}

void end_main_loop() {
	MainLoop *main_loop = Engine::get_singleton()->get_main_loop();
	main_loop->_finalize();
	Engine::get_singleton()->set_main_loop(nullptr);
	memdelete(main_loop);
}

} // namespace godot
