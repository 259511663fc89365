#pragma once

#include "kind/work.hpp"

#include <cmath>

namespace godot {

// For a kind that does its work on entering, finishes, and does it again every `every_seconds` while its state lasts.
//     kind.does_once<first_time<T, fire>>();
//     kind.update<again_when_due<T, fire>>();

// In seconds since the state began.
struct NextTime {
	double at = 0;
};

// Asked once for all machines, before any has read its variables.
template <typename T>
bool may_come_again(const T &action) {
	return action.every_seconds > 0 || !action.is_typed_in("every_seconds");
}

template <typename T, void (*F)(Work<T> &)>
void first_time(Work<T> &work) {
	const double interval = work->every_seconds;
	const double now = work.machine->state_time();
	const bool goes_on = work.machine->goes_on_from_a_save();
	const double since_last = goes_on && interval > 0 ? std::fmod(now, interval) : 0.0;
	work.template remembered<NextTime>().at = now - since_last + interval;
	if (!goes_on) {
		F(work);
	}
}

// What a slow frame has missed isn't made up for.
template <typename T, void (*F)(Work<T> &)>
void again_when_due(Work<T> &work, double) {
	const double interval = work->every_seconds;
	if (!(interval > 0)) {
		return;
	}
	double &next = work.template remembered<NextTime>().at;
	const double now = work.machine->state_time();
	if (!(next > now)) {
		next = MAX(next + interval, now);
		F(work);
	}
}

} // namespace godot
