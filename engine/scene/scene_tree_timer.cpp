/*
 * Gives scripts the `time_left` and the `timeout` signal of a timer that
 * SceneTree::process_timers() counts down and fires.
 */
#include <godot_cpp/classes/scene_tree_timer.hpp>

namespace godot {

void SceneTreeTimer::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_time_left", "time"), &SceneTreeTimer::set_time_left);
	ClassDB::bind_method(D_METHOD("get_time_left"), &SceneTreeTimer::get_time_left);
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "time_left"), "set_time_left", "get_time_left");
	ADD_SIGNAL(MethodInfo("timeout"));
}

} // namespace godot
