#pragma once

#include "machine/machine_base.hpp"

#include <optional>

namespace godot {

// A value on its way from where it started to a goal. It is a number, a place or a colour, as its start was, and one
// that started as an int stays one.
class Journey {
public:
	// From where it is now. One that a saved game goes on with has come a share of its way by then.
	void begin(const Variant &p_now, const Variant &p_goal, double p_share);
	// How much of its seconds has passed, from 0 to 1. Nothing for one that wasn't begun.
	std::optional<double> time_share(TWMachineBase &r_machine, double p_passed, double p_seconds) const;
	// Exactly the start at 0 and the goal at 1, and past them beyond.
	Variant value_at(double p_share) const;

private:
	Variant from;
	Variant goal;
	bool is_whole = false;
};

} // namespace godot
