/*
 * Binds the shared navigation region to 2D, with Node2D named as its parent class, and passes
 * notifications on.
 */
#pragma once

#include <navigation/region.hpp>

#include <godot_cpp/classes/navigation_polygon.hpp>
#include <godot_cpp/classes/node2d.hpp>

namespace godot {

class NavigationRegion2D : public navigation::RegionNode<navigation::In2D> {
	GDCLASS(NavigationRegion2D, Node2D)

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }
};

} // namespace godot
