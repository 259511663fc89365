/*
 * Keeps two clocks: ticks since the start and the time of day. Ticks come either from the
 * machine's steady clock or from the frame steps added by step, and follow_frames switches between
 * the two. The time of day is the system's until set_system_time chooses another, which from then
 * on advances with the ticks. The date and time getters split the result of system_now into parts.
 */
#include <godot_cpp/classes/time.hpp>

#include <chrono>
#include <cmath>
#include <ctime>

namespace godot {

Time *Time::singleton = nullptr;

static uint64_t monotonic_usec() {
	using namespace std::chrono;
	return uint64_t(duration_cast<microseconds>(steady_clock::now().time_since_epoch()).count());
}

Time::Time() : start_usec(monotonic_usec()) {
	singleton = this;
}

Time::~Time() {
	singleton = nullptr;
}

void Time::follow_frames(bool p_enable) {
	if (follows_frames == p_enable) {
		return;
	}
	// The clock never jumps back.
	frames_usec = double(get_ticks_usec());
	// Sets the start back so that the steady clock goes on from the present count: at 5,000,000
	// ticks the start lies five seconds ago. The ticks must be read before follows_frames changes,
	// as they depend on it.
	start_usec = monotonic_usec() - uint64_t(frames_usec);
	follows_frames = p_enable;
}

void Time::step(double p_delta) {
	// Seconds to microseconds. The sum is kept as a double, so the fraction of a 1/60 step,
	// 16666.67, is not lost at each frame.
	frames_usec += p_delta * 1e6;
}

uint64_t Time::get_ticks_usec() const {
	return follows_frames ? uint64_t(std::llround(frames_usec)) : monotonic_usec() - start_usec;
}

void Time::set_system_time(double p_unix_time, int32_t p_zone_minutes) {
	// Stored as the time at tick zero. Choosing 1000 when four seconds have passed stores 996, and
	// two seconds later the clock reads 1002.
	chosen = { true, p_unix_time - double(get_ticks_usec()) / 1e6, p_zone_minutes };
}

double Time::get_unix_time_from_system() const {
	if (chosen.is_set) {
		return chosen.unix_time_at_start + double(get_ticks_usec()) / 1e6;
	}
	using namespace std::chrono;
	return duration<double>(system_clock::now().time_since_epoch()).count();
}

int32_t Time::zone_minutes() const {
	if (chosen.is_set) {
		return chosen.zone_minutes;
	}
	const time_t now = time_t(get_unix_time_from_system());
	tm local;
	localtime_r(&now, &local);
	// tm_gmtoff is in seconds east of UTC, so 3600 gives 60 and a zone to the west gives a
	// negative number.
	return int32_t(local.tm_gmtoff / 60);
}

tm Time::system_now(bool p_utc) const {
	// The zone is added by hand and the sum split as if it were UTC, so a chosen zone works as the
	// machine's own does. floor keeps times before 1970 in the right second: -0.5 belongs to -1,
	// not to 0.
	const time_t seconds = time_t(std::floor(get_unix_time_from_system())) + (p_utc ? 0 : zone_minutes() * 60);
	tm parts;
	gmtime_r(&seconds, &parts);
	return parts;
}

Dictionary Time::get_datetime_dict_from_system(bool p_utc) const {
	const tm now = system_now(p_utc);
	Dictionary parts;
	// tm counts years from 1900 and months from 0.
	parts["year"] = now.tm_year + 1900;
	parts["month"] = now.tm_mon + 1;
	parts["day"] = now.tm_mday;
	parts["weekday"] = now.tm_wday;
	parts["hour"] = now.tm_hour;
	parts["minute"] = now.tm_min;
	parts["second"] = now.tm_sec;
	parts["dst"] = now.tm_isdst > 0;
	return parts;
}

Dictionary Time::get_time_dict_from_system(bool p_utc) const {
	const tm now = system_now(p_utc);
	Dictionary parts;
	parts["hour"] = now.tm_hour;
	parts["minute"] = now.tm_min;
	parts["second"] = now.tm_sec;
	return parts;
}

String Time::get_date_string_from_system(bool p_utc) const {
	const tm now = system_now(p_utc);
	return vformat("%04d-%02d-%02d", now.tm_year + 1900, now.tm_mon + 1, now.tm_mday);
}

String Time::get_time_string_from_system(bool p_utc) const {
	const tm now = system_now(p_utc);
	return vformat("%02d:%02d:%02d", now.tm_hour, now.tm_min, now.tm_sec);
}

String Time::get_datetime_string_from_system(bool p_utc, bool p_use_space) const {
	return get_date_string_from_system(p_utc) + (p_use_space ? " " : "T") + get_time_string_from_system(p_utc);
}

void Time::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_ticks_msec"), &Time::get_ticks_msec);
	ClassDB::bind_method(D_METHOD("get_ticks_usec"), &Time::get_ticks_usec);
	ClassDB::bind_method(D_METHOD("get_unix_time_from_system"), &Time::get_unix_time_from_system);
	ClassDB::bind_method(
			D_METHOD("get_datetime_dict_from_system", "utc"), &Time::get_datetime_dict_from_system, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_time_dict_from_system", "utc"), &Time::get_time_dict_from_system, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_datetime_string_from_system", "utc", "use_space"),
			&Time::get_datetime_string_from_system, DEFVAL(false), DEFVAL(false));
	ClassDB::bind_method(
			D_METHOD("get_date_string_from_system", "utc"), &Time::get_date_string_from_system, DEFVAL(false));
	ClassDB::bind_method(
			D_METHOD("get_time_string_from_system", "utc"), &Time::get_time_string_from_system, DEFVAL(false));
}

} // namespace godot
