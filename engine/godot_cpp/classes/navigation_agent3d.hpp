/*
 * Binds the shared navigation agent to 3D, passes notifications on, and adds a getter for the
 * path's height offset.
 */
#pragma once

#include <navigation/agent.hpp>

namespace godot {

class NavigationAgent3D : public navigation::Agent<navigation::In3D> {
	GDCLASS(NavigationAgent3D, Node)

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }

public:
	float get_path_height_offset() const { return path_height_offset; }
};

} // namespace godot
