#pragma once

#include "machine/machine_base.hpp"

#include <optional>

namespace godot {

// A value on its way from where it started to a goal. It is a number, a place or a colour, as its start was, and one
// that started as an int stays one.
class Journey {
public:
	void begin(const Variant &p_start, const Variant &p_goal);
	// How much of its time has passed afterwards, from 0 to 1. Nothing for one that wasn't begun.
	std::optional<double> advance(TWMachineBase &r_machine, double p_delta, double p_seconds);
	// Exactly the start at 0 and the goal at 1, and past them beyond.
	Variant value_at(double p_share) const;

private:
	Variant from;
	Variant goal;
	bool is_whole = false;
	// None until it begins.
	std::optional<double> time;
};

} // namespace godot
