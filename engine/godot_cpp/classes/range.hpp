/*
 * Keeps a number between two bounds, along with its step and page size, for controls that show or
 * change such a number. The getters hand back the stored fields. The two allow flags are plain
 * switches.
 */
#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

class Range : public Control {
	GDCLASS(Range, Control)

	double minimum = 0.0;
	// With these defaults the value starts at the lower bound, 0 of 0 to 100, and the step is a
	// hundredth.
	double maximum = 100.0;
	double step = 0.01;
	double page = 0.0;
	double value = 0.0;
	bool allow_greater = false;
	bool allow_lesser = false;

protected:
	static void _bind_methods();

public:
	void set_min(double p_minimum);
	double get_min() const { return minimum; }
	void set_max(double p_maximum);
	double get_max() const { return maximum; }
	void set_step(double p_step);
	double get_step() const { return step; }
	void set_page(double p_pagesize);
	double get_page() const { return page; }
	void set_value(double p_value);
	double get_value() const { return value; }
	void set_as_ratio(double p_value);
	double get_as_ratio() const;
	// Stores the flag alone: a value that is already past the bound stays as it is until something
	// else sets it.
	void set_allow_greater(bool p_allow) { allow_greater = p_allow; }
	bool is_greater_allowed() const { return allow_greater; }
	void set_allow_lesser(bool p_allow) { allow_lesser = p_allow; }
	bool is_lesser_allowed() const { return allow_lesser; }
};

} // namespace godot
