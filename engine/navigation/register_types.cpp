/*
 * Makes the navigation classes known to the engine, then creates the two servers and ties the maps
 * to the physics frame. The end takes the servers down again in the opposite order.
 */
#include "register_types.hpp"

#include <navigation/map.hpp>
#include <scene/frame_loop.hpp>

#include <godot_cpp/classes/a_star_grid2d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>
#include <godot_cpp/classes/navigation_region2d.hpp>
#include <godot_cpp/classes/navigation_region3d.hpp>
#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/navigation_server3d.hpp>

namespace godot {

void register_navigation_types() {
	GDREGISTER_CLASS(AStarGrid2D);
	GDREGISTER_CLASS(NavigationPolygon);
	GDREGISTER_CLASS(NavigationMesh);
	GDREGISTER_CLASS(NavigationRegion2D);
	GDREGISTER_CLASS(NavigationRegion3D);
	GDREGISTER_CLASS(NavigationAgent2D);
	GDREGISTER_CLASS(NavigationAgent3D);
	// Abstract, so scripts cannot create a server of their own; start_navigation() makes the one
	// of each kind.
	GDREGISTER_ABSTRACT_CLASS(NavigationServer2D);
	GDREGISTER_ABSTRACT_CLASS(NavigationServer3D);
}

void start_navigation() {
	Engine *engine = Engine::get_singleton();
	engine->register_singleton("NavigationServer2D", memnew(NavigationServer2D));
	engine->register_singleton("NavigationServer3D", memnew(NavigationServer3D));
	// Each call appends one more step, so a single start keeps the maps at one step per physics
	// frame.
	FrameLoop::get_singleton()->physics_step.push_back([](double delta) { navigation::Map::step_all(float(delta)); });
}

void end_navigation() {
	Engine *engine = Engine::get_singleton();
	// The engine keeps plain pointers, so the names go before the objects are deleted; otherwise a
	// lookup could return a deleted server.
	engine->unregister_singleton("NavigationServer3D");
	engine->unregister_singleton("NavigationServer2D");
	memdelete(NavigationServer3D::get_singleton());
	memdelete(NavigationServer2D::get_singleton());
}

} // namespace godot
