/*
 * A container with its own placing of children and its own minimum size.
 */
#pragma once

#include <godot_cpp/classes/container.hpp>

namespace godot {

class PanelContainer : public Container {
	GDCLASS(PanelContainer, Container)

protected:
	static void _bind_methods() {}
	void sort_children() override;

public:
	Vector2 get_minimum_size() const override;
};

} // namespace godot
