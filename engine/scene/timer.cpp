/*
 * Counts down inside a node's internal process or physics notifications and emits `timeout` when
 * the time is up, once or round after round. start(), stop(), the pause and the choice of callback
 * change the state and then call update_processing(), which turns the matching notification on or
 * off. An idle timer therefore costs nothing per frame.
 */
#include <godot_cpp/classes/timer.hpp>

#include <godot_cpp/classes/engine.hpp>

namespace godot {

void Timer::_notification(int p_what) {
	switch (p_what) {
		case NOTIFICATION_READY:
			if (autostart) {
				// start() refuses to work outside the tree, so autostart waits for ready. It is
				// spent here and does not start the timer again on a later ready.
				start();
				autostart = false;
			}
			break;
		case NOTIFICATION_INTERNAL_PROCESS:
			advance(get_process_delta_time());
			break;
		case NOTIFICATION_INTERNAL_PHYSICS_PROCESS:
			advance(get_physics_process_delta_time());
			break;
	}
}

void Timer::advance(double p_delta) {
	time_left -= ignore_time_scale ? Engine::get_singleton()->get_real_delta() : p_delta;
	// Zero is not yet over; it takes a value below it.
	if (time_left < 0) {
		if (one_shot) {
			// Stopped before the signal, so a handler may call start() again without having it
			// undone.
			stop();
		} else {
			// What was too much counts for the next round.
			time_left += wait_time;
		}
		emit_signal(SNAME("timeout"));
	}
}

void Timer::update_processing() {
	// At most one of the two notifications is on, so no frame time is counted twice.
	const bool runs = running && !paused;
	set_process_internal(runs && process_callback == TIMER_PROCESS_IDLE);
	set_physics_process_internal(runs && process_callback == TIMER_PROCESS_PHYSICS);
}

void Timer::set_wait_time(double p_time_sec) {
	ERR_FAIL_COND_MSG(p_time_sec <= 0, "Time should be greater than zero.");
	// The running round keeps its `time_left`; the new length counts from the next round or
	// start().
	wait_time = p_time_sec;
}

void Timer::start(double p_time_sec) {
	ERR_FAIL_COND_MSG(!is_inside_tree(),
			"Unable to start the timer because it's not inside the scene tree. Either add it or set autostart to true.");
	// A time above zero also replaces `wait_time` for later rounds. The default of -1 leaves it as
	// it is.
	if (p_time_sec > 0) {
		set_wait_time(p_time_sec);
	}
	time_left = wait_time;
	running = true;
	update_processing();
}

void Timer::stop() {
	time_left = -1;
	running = false;
	// Stopping before ready also calls off a pending autostart.
	autostart = false;
	update_processing();
}

void Timer::set_paused(bool p_paused) {
	// `time_left` is left alone, so the count goes on from there afterwards.
	paused = p_paused;
	update_processing();
}

void Timer::set_timer_process_callback(TimerProcessCallback p_callback) {
	process_callback = p_callback;
	update_processing();
}

void Timer::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_wait_time", "time_sec"), &Timer::set_wait_time);
	ClassDB::bind_method(D_METHOD("get_wait_time"), &Timer::get_wait_time);
	ClassDB::bind_method(D_METHOD("set_one_shot", "enable"), &Timer::set_one_shot);
	ClassDB::bind_method(D_METHOD("is_one_shot"), &Timer::is_one_shot);
	ClassDB::bind_method(D_METHOD("set_autostart", "enable"), &Timer::set_autostart);
	ClassDB::bind_method(D_METHOD("has_autostart"), &Timer::has_autostart);
	ClassDB::bind_method(D_METHOD("start", "time_sec"), &Timer::start, DEFVAL(-1));
	ClassDB::bind_method(D_METHOD("stop"), &Timer::stop);
	ClassDB::bind_method(D_METHOD("set_paused", "paused"), &Timer::set_paused);
	ClassDB::bind_method(D_METHOD("is_paused"), &Timer::is_paused);
	ClassDB::bind_method(D_METHOD("set_ignore_time_scale", "ignore"), &Timer::set_ignore_time_scale);
	ClassDB::bind_method(D_METHOD("is_ignoring_time_scale"), &Timer::is_ignoring_time_scale);
	ClassDB::bind_method(D_METHOD("is_stopped"), &Timer::is_stopped);
	ClassDB::bind_method(D_METHOD("get_time_left"), &Timer::get_time_left);
	ClassDB::bind_method(D_METHOD("set_timer_process_callback", "callback"), &Timer::set_timer_process_callback);
	ClassDB::bind_method(D_METHOD("get_timer_process_callback"), &Timer::get_timer_process_callback);

	ADD_PROPERTY(PropertyInfo(Variant::INT, "process_callback", PROPERTY_HINT_ENUM, "Physics,Idle"),
			"set_timer_process_callback", "get_timer_process_callback");
	ADD_PROPERTY(
			PropertyInfo(Variant::FLOAT, "wait_time", PROPERTY_HINT_RANGE, "0.001,4096,0.001,or_greater,exp,suffix:s"),
			"set_wait_time", "get_wait_time");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "one_shot"), "set_one_shot", "is_one_shot");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "autostart"), "set_autostart", "has_autostart");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "ignore_time_scale"), "set_ignore_time_scale", "is_ignoring_time_scale");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "paused", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE), "set_paused",
			"is_paused");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "time_left", PROPERTY_HINT_NONE, "suffix:s", PROPERTY_USAGE_NONE), "",
			"get_time_left");

	ADD_SIGNAL(MethodInfo("timeout"));

	BIND_ENUM_CONSTANT(TIMER_PROCESS_PHYSICS);
	BIND_ENUM_CONSTANT(TIMER_PROCESS_IDLE);
}

} // namespace godot
