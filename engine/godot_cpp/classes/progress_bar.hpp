/*
 * A Range under its own class name, with nothing added.
 */
#pragma once

#include <godot_cpp/classes/range.hpp>

namespace godot {

class ProgressBar : public Range {
	GDCLASS(ProgressBar, Range)

protected:
	static void _bind_methods() {}
};

} // namespace godot
