/*
 * Counts down the seconds left, in physics or idle frames, with switches for running once,
 * starting by itself and pausing. Whether it is stopped is read from the time left, not from the
 * running flag.
 */
#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

class Timer : public Node {
	GDCLASS(Timer, Node)

public:
	enum TimerProcessCallback : int {
		TIMER_PROCESS_PHYSICS = 0,
		TIMER_PROCESS_IDLE = 1,
	};

private:
	double wait_time = 1.0;
	// Below 0 while nothing is counted. The getter shows that as 0, so callers never see the -1.
	double time_left = -1.0;
	bool one_shot = false;
	bool autostart = false;
	bool paused = false;
	bool ignore_time_scale = false;
	bool running = false;
	TimerProcessCallback process_callback = TIMER_PROCESS_IDLE;

	void update_processing();
	void advance(double p_delta);

protected:
	static void _bind_methods();
	void _notification(int p_what);

public:
	void set_wait_time(double p_time_sec);
	double get_wait_time() const { return wait_time; }
	void set_one_shot(bool p_enable) { one_shot = p_enable; }
	bool is_one_shot() const { return one_shot; }
	void set_autostart(bool p_enable) { autostart = p_enable; }
	bool has_autostart() const { return autostart; }
	void start(double p_time_sec = -1);
	void stop();
	void set_paused(bool p_paused);
	bool is_paused() const { return paused; }
	void set_ignore_time_scale(bool p_ignore) { ignore_time_scale = p_ignore; }
	bool is_ignoring_time_scale() const { return ignore_time_scale; }
	// A timer paused with 0.4 seconds left is therefore not stopped, and one that was never
	// started is.
	bool is_stopped() const { return get_time_left() <= 0; }
	double get_time_left() const { return time_left > 0 ? time_left : 0; }
	void set_timer_process_callback(TimerProcessCallback p_callback);
	TimerProcessCallback get_timer_process_callback() const { return process_callback; }
};

} // namespace godot

VARIANT_ENUM_CAST(Timer::TimerProcessCallback);
