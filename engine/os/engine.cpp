/*
 * Holds the engine-wide state that scripts can ask for: a table of singletons by name, the limits
 * for physics steps and frames, and the version. The editor flag and the version come from the
 * session's options at each call, so nothing of them is kept here. Parts of the engine register
 * their singletons when they start and must unregister them before deleting them, because the
 * table holds plain pointers and owns nothing.
 */
#include <godot_cpp/classes/engine.hpp>

#include <main/session.hpp>

#include <godot_cpp/classes/main_loop.hpp>
#include <godot_cpp/variant/dictionary.hpp>

namespace godot {

Engine *Engine::singleton = nullptr;

Engine::Engine() {
	singleton = this;
}

Engine::~Engine() {
	singleton = nullptr;
}

bool Engine::is_editor_hint() const {
	// Read afresh from the session, so the answer follows its options.
	return Session::get_options().editor_hint;
}

void Engine::register_singleton(const StringName &p_name, Object *p_instance) {
	// The first one registered under a name keeps it. To replace it, unregister the name first.
	ERR_FAIL_COND_MSG(singletons.has(p_name), vformat("Can't register singleton that already exists: '%s'.", p_name));
	singletons.insert(p_name, p_instance);
}

void Engine::unregister_singleton(const StringName &p_name) {
	ERR_FAIL_COND_MSG(!singletons.has(p_name), vformat("Attempt to remove unregistered singleton: '%s'.", p_name));
	// Only the entry goes; the object lives on and its owner still has to delete it.
	singletons.erase(p_name);
}

bool Engine::has_singleton(const StringName &p_name) const {
	return singletons.has(p_name);
}

Object *Engine::get_singleton(const StringName &p_name) const {
	// A pointer to the stored pointer, so that a missing name differs from an entry that holds
	// null: only the missing name is an error. Callers that are unsure can ask has_singleton()
	// first, which reports nothing.
	Object *const *found = singletons.getptr(p_name);
	ERR_FAIL_NULL_V_MSG(found, nullptr, vformat("Failed to retrieve non-existent singleton '%s'.", p_name));
	return *found;
}

PackedStringArray Engine::get_singleton_list() const {
	PackedStringArray names;
	for (const KeyValue<StringName, Object *> &entry : singletons) {
		names.push_back(entry.key);
	}
	return names;
}

Dictionary Engine::get_version_info() const {
	// Points to at least three numbers: major, minor and patch.
	const uint32_t *version = Session::get_options().version;
	Dictionary info;
	info["major"] = version[0];
	info["minor"] = version[1];
	info["patch"] = version[2];
	// One byte each for minor and patch, with major above them: 4.2.1 gives 0x040201, which is
	// 262657. Versions then compare as plain numbers, as long as minor and patch stay below 256.
	info["hex"] = version[0] << 16 | version[1] << 8 | version[2];
	info["status"] = "stable";
	info["string"] = vformat("%d.%d.%d-stable", version[0], version[1], version[2]);
	return info;
}

void Engine::set_physics_ticks_per_second(int32_t p_physics_ticks_per_second) {
	// Zero or less is refused with an error, and the former rate stays in force.
	ERR_FAIL_COND_MSG(p_physics_ticks_per_second <= 0, "Engine iterations per second must be greater than 0.");
	physics_ticks_per_second = p_physics_ticks_per_second;
}

void Engine::set_max_physics_steps_per_frame(int32_t p_max_physics_steps) {
	// At least one step must be allowed; a refused value leaves the former limit.
	ERR_FAIL_COND_MSG(p_max_physics_steps <= 0, "Maximum number of physics steps per frame must be greater than 0.");
	max_physics_steps_per_frame = p_max_physics_steps;
}

double Engine::get_frames_per_second() const {
	// Derived from the length of a single frame, so it is not smoothed: 0.02 seconds give 50.
	// While no positive length is known, the answer is 0 instead of a division by zero.
	return real_delta > 0.0 ? 1.0 / real_delta : 0.0;
}

void Engine::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_main_loop"), &Engine::get_main_loop);
	ClassDB::bind_method(D_METHOD("is_editor_hint"), &Engine::is_editor_hint);
	ClassDB::bind_method(D_METHOD("is_embedded_in_editor"), &Engine::is_embedded_in_editor);
	ClassDB::bind_method(D_METHOD("get_version_info"), &Engine::get_version_info);
	ClassDB::bind_method(D_METHOD("register_singleton", "name", "instance"), &Engine::register_singleton);
	ClassDB::bind_method(D_METHOD("unregister_singleton", "name"), &Engine::unregister_singleton);
	ClassDB::bind_method(D_METHOD("has_singleton", "name"), &Engine::has_singleton);
	// The name is overloaded with the static getter of the engine itself, so the cast picks the
	// lookup by name.
	ClassDB::bind_method(D_METHOD("get_singleton", "name"),
			static_cast<Object *(Engine::*)(const StringName &) const>(&Engine::get_singleton));
	ClassDB::bind_method(D_METHOD("get_singleton_list"), &Engine::get_singleton_list);
	ClassDB::bind_method(D_METHOD("get_process_frames"), &Engine::get_process_frames);
	ClassDB::bind_method(D_METHOD("get_physics_frames"), &Engine::get_physics_frames);
	ClassDB::bind_method(D_METHOD("get_frames_drawn"), &Engine::get_frames_drawn);
	ClassDB::bind_method(D_METHOD("get_frames_per_second"), &Engine::get_frames_per_second);
	ClassDB::bind_method(D_METHOD("is_in_physics_frame"), &Engine::is_in_physics_frame);
	ClassDB::bind_method(D_METHOD("get_physics_interpolation_fraction"), &Engine::get_physics_interpolation_fraction);
	ClassDB::bind_method(D_METHOD("set_physics_ticks_per_second", "physics_ticks_per_second"),
			&Engine::set_physics_ticks_per_second);
	ClassDB::bind_method(D_METHOD("get_physics_ticks_per_second"), &Engine::get_physics_ticks_per_second);
	ClassDB::bind_method(
			D_METHOD("set_max_physics_steps_per_frame", "max_physics_steps"), &Engine::set_max_physics_steps_per_frame);
	ClassDB::bind_method(D_METHOD("get_max_physics_steps_per_frame"), &Engine::get_max_physics_steps_per_frame);
	ClassDB::bind_method(D_METHOD("set_max_fps", "max_fps"), &Engine::set_max_fps);
	ClassDB::bind_method(D_METHOD("get_max_fps"), &Engine::get_max_fps);
	ClassDB::bind_method(D_METHOD("set_time_scale", "time_scale"), &Engine::set_time_scale);
	ClassDB::bind_method(D_METHOD("get_time_scale"), &Engine::get_time_scale);

	// Properties name their setter and getter as strings, so those methods have to be bound above
	// before the properties are added.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "physics_ticks_per_second"), "set_physics_ticks_per_second",
			"get_physics_ticks_per_second");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "max_physics_steps_per_frame"), "set_max_physics_steps_per_frame",
			"get_max_physics_steps_per_frame");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "max_fps"), "set_max_fps", "get_max_fps");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "time_scale"), "set_time_scale", "get_time_scale");
}

} // namespace godot
