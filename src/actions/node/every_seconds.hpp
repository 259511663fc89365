#pragma once

#include "kind/work.hpp"

namespace godot {

// For a kind that does its work on entering, finishes, and does it again every `every_seconds` while its state lasts.
//     kind.does_once<first_time<T, fire>>();
//     kind.update<again_when_due<T, fire>>();
// Its progress tells when it is due next, in seconds since the state began.

// Asked once for all machines, before any has read its variables.
template <typename T>
bool may_come_again(const T &action) {
	return action.every_seconds > 0 || !action.is_typed_in("every_seconds");
}

template <typename T, void (*F)(Work<T> &)>
void first_time(Work<T> &work) {
	if (!work.machine->goes_on_from_a_save()) {
		work.progress() = work.machine->state_time() + work->every_seconds;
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
	double &next = work.progress();
	const double now = work.machine->state_time();
	if (!(next > now)) {
		next = MAX(next + interval, now);
		F(work);
	}
}

} // namespace godot
