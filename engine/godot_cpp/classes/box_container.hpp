/*
 * Lays out children in a row, or in a column when vertical, with a gap between them.
 */
#pragma once

#include <godot_cpp/classes/container.hpp>

namespace godot {

class BoxContainer : public Container {
	GDCLASS(BoxContainer, Container)

	bool vertical = false;

	real_t get_separation() const;

protected:
	static void _bind_methods();
	void sort_children() override;

	// Protected, so that derived classes can choose the direction; the public constructor starts
	// horizontal.
	explicit BoxContainer(bool p_vertical) : vertical(p_vertical) {}

public:
	void set_vertical(bool p_vertical);
	bool is_vertical() const { return vertical; }
	Vector2 get_minimum_size() const override;

	BoxContainer() = default;
};

} // namespace godot
