/*
 * A node that keeps a counted reference to an Environment; update_world takes an optional node,
 * null unless the caller names one that is leaving.
 */
#pragma once

#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/node.hpp>

namespace godot {

class WorldEnvironment : public Node {
	GDCLASS(WorldEnvironment, Node)

	Ref<Environment> environment;

	void update_world(const Node *p_leaving = nullptr);

protected:
	static void _bind_methods();
	void _notification(int p_what);

public:
	void set_environment(const Ref<Environment> &p_env);
	Ref<Environment> get_environment() const { return environment; }
};

} // namespace godot
