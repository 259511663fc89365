/*
 * Binds the shared navigation server to 3D and gives access to its one instance; get_singleton
 * returns the pointer without creating anything.
 */
#pragma once

#include <navigation/server.hpp>

namespace godot {

class NavigationServer3D : public navigation::Server<navigation::In3D> {
	GDCLASS(NavigationServer3D, Object)

	static NavigationServer3D *singleton;

protected:
	static void _bind_methods();

public:
	static NavigationServer3D *get_singleton() { return singleton; }

	NavigationServer3D();
	~NavigationServer3D() override;
};

} // namespace godot
