/*
 * Builds what a 2D or 3D world owns: a physics space, a navigation map and the object through
 * which scripts query the space. The space and the map take their values from the project
 * settings, where the dimension is part of the name. The query object is made from the space, so
 * the space has to be there first and has to go last.
 */
#include <core/bind.hpp>
#include <navigation/map.hpp>
#include <physics/convert.hpp>
#include <physics/kernel/space.hpp>

#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

namespace godot {

// Gravity and damping as the project has them.
template <class D>
static std::unique_ptr<physics::Space> make_space() {
	// In 2D this gives physics/2d/default_, so gravity is read from physics/2d/default_gravity.
	const String start = vformat("physics/%dd/default_", D::DIMENSIONS);
	const auto setting = [&](const char *name, const Variant &fallback) {
		return ProjectSettings::get_singleton()->get_setting(start + name, fallback);
	};
	const double gravity = setting("gravity", 9.8 / D::METRES);
	const typename D::Vector direction = setting("gravity_vector", D::up() * -1);
	std::unique_ptr<physics::Space> space = std::make_unique<physics::Space>(D::DIMENSIONS == 2);
	// Only the direction goes through to_metres. Converting the strength as well would scale the
	// product twice.
	space->set_defaults(physics::to_metres(direction) * gravity, setting("linear_damp", 0.1),
			setting("angular_damp", D::DIMENSIONS == 2 ? 1.0 : 0.1));
	return space;
}

static std::unique_ptr<navigation::Map> make_ground(const char *p_dimension) {
	const String start = vformat("navigation/%s/default_", p_dimension);
	// Unlike the physics settings, these two are read without a fallback.
	const ProjectSettings *settings = ProjectSettings::get_singleton();
	return std::make_unique<navigation::Map>(
			settings->get_setting(start + "cell_size"), settings->get_setting(start + "edge_connection_margin"));
}

World2D::World2D() :
		space(make_space<physics::In2D>()),
		navigation_map(make_ground("2d")),
		direct_space_state(memnew(PhysicsDirectSpaceState2D(*space))) {}

World2D::~World2D() {
	// The members are destroyed after this body has run, so the query object is gone before the
	// space it was made from.
	memdelete(direct_space_state);
}

RID World2D::get_navigation_map() const {
	return navigation_map->get_rid();
}

void World2D::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_direct_space_state"), &World2D::get_direct_space_state);
	ClassDB::bind_method(D_METHOD("get_navigation_map"), &World2D::get_navigation_map);
}

World3D::World3D() :
		space(make_space<physics::In3D>()),
		navigation_map(make_ground("3d")),
		direct_space_state(memnew(PhysicsDirectSpaceState3D(*space))) {}

World3D::~World3D() {
	memdelete(direct_space_state);
}

RID World3D::get_navigation_map() const {
	return navigation_map->get_rid();
}

void World3D::set_environment(const Ref<Environment> &p_environment) {
	// The signal goes out even if the same environment is set again.
	environment = p_environment;
	emit_changed();
}

Ref<Environment> World3D::get_environment() const {
	return environment;
}

void World3D::set_fallback_environment(const Ref<Environment> &p_environment) {
	fallback_environment = p_environment;
	emit_changed();
}

Ref<Environment> World3D::get_fallback_environment() const {
	return fallback_environment;
}

void World3D::_bind_methods() {
	Binder<World3D> bind;
	bind.property("environment", &World3D::set_environment, &World3D::get_environment);
	bind.property("fallback_environment", &World3D::set_fallback_environment, &World3D::get_fallback_environment);
	ClassDB::bind_method(D_METHOD("get_direct_space_state"), &World3D::get_direct_space_state);
	ClassDB::bind_method(D_METHOD("get_navigation_map"), &World3D::get_navigation_map);
}

} // namespace godot
