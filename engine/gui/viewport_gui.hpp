#pragma once

#include <scene/node_list.hpp>

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/classes/input_event.hpp>

#include <vector>

namespace godot {

class CanvasItem;
class Control;
class Viewport;

// Which of a viewport's controls has the focus, is under the pointer, was pressed: and so gets an event.
class ViewportGui {
	Viewport &viewport;
	// Controls that stand in no other, the topmost last.
	NodeList roots;
	ObjectID focus;
	// The control under the pointer first, then those around it that are touched as well.
	std::vector<ObjectID> hovered;
	// Gets all of the mouse until every button is up again.
	ObjectID pressed;
	uint32_t buttons = 0;

	static bool is_below(const Node *p_a, const Node *p_b);
	Control *find_in(CanvasItem *p_item, const Vector2 &p_point, const Transform2D &p_above) const;
	void hover(Control *p_control);
	void focus_pressed(Control *p_control);
	bool send(Control *p_control, const Ref<InputEvent> &p_event);
	void mouse_button(const Ref<InputEvent> &p_event);
	void move_focus(const Ref<InputEvent> &p_event);
	Control *next_in_order(bool p_backwards) const;
	Control *next_towards(const Vector2 &p_direction) const;

public:
	explicit ViewportGui(Viewport &p_viewport);

	void add_root(Control *p_control);
	void control_left(Control *p_control);

	Control *get_focus_owner() const;
	void set_focus_owner(Control *p_control);
	Control *get_hovered() const;
	Control *find_at(const Vector2 &p_point);

	void input(const Ref<InputEvent> &p_event);
};

} // namespace godot
