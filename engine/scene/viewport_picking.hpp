#pragma once

#include <godot_cpp/classes/input_event.hpp>

#include <vector>

namespace godot {

class Viewport;

// Gives bodies and areas the mouse and touch events that nobody else took, once a physics frame.
class ViewportPicking {
	Viewport &viewport;
	std::vector<Ref<InputEvent>> waiting;
	std::vector<ObjectID> under_mouse_2d;
	ObjectID under_mouse_3d;

	void pick_2d(const Ref<InputEvent> &p_event, const Vector2 &p_point, bool p_is_mouse);
	void pick_3d(const Ref<InputEvent> &p_event, const Vector2 &p_point, bool p_is_mouse);

public:
	explicit ViewportPicking(Viewport &p_viewport) : viewport(p_viewport) {}

	void queue(const Ref<InputEvent> &p_event) { waiting.push_back(p_event); }
	void deliver();
};

} // namespace godot
