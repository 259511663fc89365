#pragma once

#include <navigation/agent.hpp>

namespace godot {

class NavigationAgent2D : public navigation::Agent<navigation::In2D> {
	GDCLASS(NavigationAgent2D, Node)

protected:
	static void _bind_methods();
};

} // namespace godot
