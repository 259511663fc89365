#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/dictionary.hpp>
#include <godot_cpp/variant/string.hpp>

#include <ctime>

namespace godot {

class Time : public Object {
	GDCLASS(Time, Object)

	friend class FrameLoop;

	static Time *singleton;

	uint64_t start_usec = 0;
	double frames_usec = 0.0;
	bool follows_frames = false;

	struct {
		bool is_set = false;
		double unix_time_at_start = 0.0;
		int32_t zone_minutes = 0;
	} chosen;

	void step(double p_delta);
	int32_t zone_minutes() const;
	tm system_now(bool p_utc) const;

protected:
	static void _bind_methods();

public:
	static Time *get_singleton() { return singleton; }

	uint64_t get_ticks_msec() const { return get_ticks_usec() / 1000; }
	uint64_t get_ticks_usec() const;
	double get_unix_time_from_system() const;
	Dictionary get_datetime_dict_from_system(bool p_utc = false) const;
	Dictionary get_time_dict_from_system(bool p_utc = false) const;
	String get_datetime_string_from_system(bool p_utc = false, bool p_use_space = false) const;
	String get_date_string_from_system(bool p_utc = false) const;
	String get_time_string_from_system(bool p_utc = false) const;

	// For the player and for tests. Without these the clock is the computer's.
	// The clock moves with the frames and stands still between them.
	void follow_frames(bool p_enable);
	// The date and the local time's lead over UTC, from now on.
	void set_system_time(double p_unix_time, int32_t p_zone_minutes = 0);

	Time();
	~Time() override;
};

} // namespace godot
