/*
 * Handles input events for a Range, with a flag that outlives the single event so that a drag can
 * span several.
 */
#pragma once

#include <godot_cpp/classes/range.hpp>

namespace godot {

class HSlider : public Range {
	GDCLASS(HSlider, Range)

	bool dragged = false;

protected:
	static void _bind_methods() {}
	void gui_input(const Ref<InputEvent> &p_event) override;

public:
	Vector2 get_minimum_size() const override { return Vector2(16, 16); }

	HSlider();
};

} // namespace godot
