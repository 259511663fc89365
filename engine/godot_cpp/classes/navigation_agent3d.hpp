#pragma once

#include <navigation/agent.hpp>

namespace godot {

class NavigationAgent3D : public navigation::Agent<navigation::In3D> {
	GDCLASS(NavigationAgent3D, Node)

protected:
	static void _bind_methods();
};

} // namespace godot
