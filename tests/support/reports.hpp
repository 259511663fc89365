#pragma once

#include "engine/core/error_handler.hpp"

#include <godot_cpp/variant/packed_string_array.hpp>
#include <godot_cpp/variant/variant.hpp>

namespace test {

// Hears warnings and errors in place of standard error.
class Reports {
public:
	// Those since the last time, each on a line.
	godot::String take() {
		const godot::String taken = godot::String("\n").join(told);
		told.clear();
		return taken;
	}

private:
	godot::PackedStringArray told;
	godot::ErrorHandler handler{ [this](const godot::ErrorReport &report) { told.push_back(report.text); }, true };
};

} // namespace test
