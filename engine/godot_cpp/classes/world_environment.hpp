#pragma once

#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/node.hpp>

namespace godot {

class WorldEnvironment : public Node {
	GDCLASS(WorldEnvironment, Node)

	Ref<Environment> environment;

protected:
	static void _bind_methods();

public:
	void set_environment(const Ref<Environment> &p_env) { environment = p_env; }
	Ref<Environment> get_environment() const { return environment; }
};

} // namespace godot
