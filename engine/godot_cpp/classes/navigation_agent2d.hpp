/*
 * Binds the shared navigation agent to 2D and passes the node's notifications on to it.
 */
#pragma once

#include <navigation/agent.hpp>

namespace godot {

class NavigationAgent2D : public navigation::Agent<navigation::In2D> {
	GDCLASS(NavigationAgent2D, Node)

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }
};

} // namespace godot
