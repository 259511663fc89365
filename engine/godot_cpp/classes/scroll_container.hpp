/*
 * A container that shows part of its children, moved by a whole-number offset for each axis. Both
 * axes share one vector.
 */
#pragma once

#include <godot_cpp/classes/container.hpp>

namespace godot {

class ScrollContainer : public Container {
	GDCLASS(ScrollContainer, Container)

	Vector2i scroll;
	// As it was when the children were last sorted.
	Vector2i furthest;

	Vector2i get_furthest_scroll() const;

protected:
	static void _bind_methods();
	void sort_children() override;

public:
	void set_h_scroll(int32_t p_value);
	int32_t get_h_scroll() const { return scroll.x; }
	void set_v_scroll(int32_t p_value);
	int32_t get_v_scroll() const { return scroll.y; }
	void ensure_control_visible(Control *p_control);

	// Without clipping, children scrolled out of the area would still be drawn.
	ScrollContainer() { set_clip_contents(true); }
};

} // namespace godot
