/*
 * Holds the frame counters, the timing settings and the register of named singletons. The frame
 * state has getters but no public setters; FrameLoop is a friend and so can write it directly.
 * Code elsewhere changes only the settings, the main loop and the register.
 */
#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>

namespace godot {

class MainLoop;

class Engine : public Object {
	GDCLASS(Engine, Object)

	friend class FrameLoop;

	static Engine *singleton;

	// Plain pointers don't keep an object alive, so it has to be unregistered before it is freed.
	HashMap<StringName, Object *> singletons;
	MainLoop *main_loop = nullptr;
	uint64_t process_frames = 0;
	uint64_t physics_frames = 0;
	int32_t physics_ticks_per_second = 60;
	// Limits the catching up after a slow frame: at 60 ticks a second, 8 steps make up for about
	// 0.133 seconds.
	int32_t max_physics_steps_per_frame = 8;
	int32_t max_fps = 0;
	double time_scale = 1.0;
	double physics_interpolation_fraction = 0.0;
	// Real seconds from the last frame to this one.
	double real_delta = 0.0;
	bool in_physics_frame = false;

protected:
	static void _bind_methods();

public:
	static Engine *get_singleton() { return singleton; }

	MainLoop *get_main_loop() const { return main_loop; }
	void set_main_loop(MainLoop *p_main_loop) { main_loop = p_main_loop; }
	bool is_editor_hint() const;
	bool is_embedded_in_editor() const { return false; }
	Dictionary get_version_info() const;

	void register_singleton(const StringName &p_name, Object *p_instance);
	void unregister_singleton(const StringName &p_name);
	bool has_singleton(const StringName &p_name) const;
	// Looks up a registered object, while the static one without arguments gives the Engine
	// itself.
	Object *get_singleton(const StringName &p_name) const;
	PackedStringArray get_singleton_list() const;

	uint64_t get_process_frames() const { return process_frames; }
	uint64_t get_physics_frames() const { return physics_frames; }
	int32_t get_frames_drawn() const { return int32_t(process_frames); }
	double get_frames_per_second() const;
	bool is_in_physics_frame() const { return in_physics_frame; }
	double get_physics_interpolation_fraction() const { return physics_interpolation_fraction; }
	double get_real_delta() const { return real_delta; }

	void set_physics_ticks_per_second(int32_t p_physics_ticks_per_second);
	int32_t get_physics_ticks_per_second() const { return physics_ticks_per_second; }
	void set_max_physics_steps_per_frame(int32_t p_max_physics_steps);
	int32_t get_max_physics_steps_per_frame() const { return max_physics_steps_per_frame; }
	// Zero means no limit, and negative input ends up there too: -5 is stored as 0, 30 as 30.
	void set_max_fps(int32_t p_max_fps) { max_fps = p_max_fps > 0 ? p_max_fps : 0; }
	int32_t get_max_fps() const { return max_fps; }
	void set_time_scale(double p_time_scale) { time_scale = p_time_scale; }
	double get_time_scale() { return time_scale; }

	Engine();
	~Engine() override;
};

} // namespace godot
