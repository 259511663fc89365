#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/dictionary.hpp>
#include <godot_cpp/variant/string.hpp>

namespace godot {

class Time : public Object {
	GDCLASS(Time, Object)

	friend class FrameLoop;

	static Time *singleton;

	// The clock moves with the frames when they are stepped by hand, else with the computer's.
	uint64_t start_usec = 0;
	uint64_t stepped_usec = 0;
	double stepped_rest = 0.0;
	bool stepped = false;
	// Seconds since 1970 that a test has set, at the tick when it did.
	double set_unix_time = -1.0;
	uint64_t set_at_usec = 0;
	int32_t set_zone_minutes = 0;

	void step(double p_delta);

protected:
	static void _bind_methods();

public:

	static Time *get_singleton() { return singleton; }

	uint64_t get_ticks_msec() const { return get_ticks_usec() / 1000; }
	uint64_t get_ticks_usec() const;
	double get_unix_time_from_system() const;
	Dictionary get_time_zone_from_system() const;
	Dictionary get_datetime_dict_from_system(bool p_utc = false) const;
	Dictionary get_date_dict_from_system(bool p_utc = false) const;
	Dictionary get_time_dict_from_system(bool p_utc = false) const;
	String get_datetime_string_from_system(bool p_utc = false, bool p_use_space = false) const;
	String get_date_string_from_system(bool p_utc = false) const;
	String get_time_string_from_system(bool p_utc = false) const;
	Dictionary get_datetime_dict_from_unix_time(int64_t p_unix_time_val) const;
	String get_datetime_string_from_unix_time(int64_t p_unix_time_val, bool p_use_space = false) const;

	// For the player and for tests: frames move the clock, and the date can be chosen.
	void follow_frames(bool p_enable);
	void set_system_time(double p_unix_time, int32_t p_zone_minutes = 0);

	Time();
	~Time() override;
};

} // namespace godot
