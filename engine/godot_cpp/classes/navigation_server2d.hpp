/*
 * Binds the shared navigation server to 2D and gives access to its one instance; get_singleton
 * returns the pointer without creating anything.
 */
#pragma once

#include <navigation/server.hpp>

namespace godot {

class NavigationServer2D : public navigation::Server<navigation::In2D> {
	GDCLASS(NavigationServer2D, Object)

	static NavigationServer2D *singleton;

protected:
	static void _bind_methods();

public:
	static NavigationServer2D *get_singleton() { return singleton; }

	NavigationServer2D();
	~NavigationServer2D() override;
};

} // namespace godot
