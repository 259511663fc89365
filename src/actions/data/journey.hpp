#pragma once

#include "kind/work.hpp"

namespace godot {

// A value on its way from where it started to a goal. It is a number, a place or a colour, as its start was, and one
// that started as an int stays one.
class Journey {
public:
	void begin(const Variant &p_start, const Variant &p_goal);
	bool has_begun() const { return from.get_type() != Variant::NIL; }
	// Exactly the start at 0 and the goal at 1, and past them beyond.
	Variant value_at(double p_share) const;

private:
	Variant from;
	Variant goal;
	bool is_whole = false;
};

// For a kind that takes its variable on such a journey. Its height_at() tells where that is after a share of its time.
template <typename T>
void go_on_journey(Work<T> &work, double delta) {
	if (!(work->seconds > 0) || !work.own().has_begun()) {
		return work.finish();
	}
	const double passed = work.progress() += delta;
	const bool is_over = work.is_over(passed, work->seconds);
	work.store(work->variable_name, work.own().value_at(work->height_at(is_over ? 1 : passed / work->seconds)));
	if (is_over) {
		work.finish();
	}
}

template <typename T>
void begin_journey(Work<T> &work, const Variant &goal) {
	Variant &from = work.kept();
	from = holds_nothing(from) ? work.variable(work->variable_name) : from;
	work.own().begin(from, goal);
	if (!(work->seconds > 0)) {
		work.store(work->variable_name, work.own().value_at(work->height_at(1)));
		work.finish();
	}
}

} // namespace godot
