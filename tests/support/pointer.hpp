#pragma once

#include "designs.hpp"
#include "test.hpp"

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event.hpp>

namespace test {

// The event comes, and a frame is played.
inline void input(const char *p_class, const Properties &p_properties) {
	godot::Input::get_singleton()->parse_input_event(resource(p_class, p_properties));
	play();
}

inline void point_at(const godot::Vector2 &p_on_screen) {
	input("InputEventMouseMotion", { { "position", p_on_screen }, { "global_position", p_on_screen } });
}

} // namespace test
