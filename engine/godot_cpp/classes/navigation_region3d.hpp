/*
 * Binds the shared navigation region to 3D, with Node3D named as its parent class, and passes
 * notifications on.
 */
#pragma once

#include <navigation/region.hpp>

#include <godot_cpp/classes/navigation_mesh.hpp>
#include <godot_cpp/classes/node3d.hpp>

namespace godot {

class NavigationRegion3D : public navigation::RegionNode<navigation::In3D> {
	GDCLASS(NavigationRegion3D, Node3D)

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }
};

} // namespace godot
