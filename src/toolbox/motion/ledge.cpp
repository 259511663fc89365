#include "ledge.hpp"

#include "walking.hpp"

#include "toolbox/physics/casting.hpp"

#include <godot_cpp/core/math.hpp>

using namespace godot;

// It looks half a metre ahead. The ground there may have risen or sunk by so much.
template <class Body>
static real_t slope_walked(const Body &body, real_t ahead) {
	return ahead * std::tan(MIN(real_t(body.get_floor_max_angle()), real_t(Math::deg_to_rad(75.0))));
}

static bool ledge_ahead(CharacterBody2D &body, const Vector2 &place) {
	constexpr real_t ahead = 16;
	constexpr real_t step_down = 24;
	const real_t side = SIGN(place.x - body.get_global_position().x);
	const Vector2 up = body.get_up_direction().normalized();
	const Vector2 forward = (up == Vector2() ? Vector2(1, 0) : Vector2(-up.y, up.x)) * side;
	const real_t depth = MAX(step_down, slope_walked(body, ahead));
	return side != 0 && !body.test_move(body.get_global_transform().translated(forward * ahead), up * -depth);
}

static bool ledge_ahead(CharacterBody3D &body, const Vector3 &place) {
	constexpr real_t ahead = 0.5;
	constexpr real_t step_down = 0.75;
	constexpr real_t least_raised = 0.3;
	constexpr real_t deepest = 50;
	const Vector3 up = body.get_up_direction();
	const Vector3 here = body.get_global_position();
	const Vector3 way = (place - here).slide(up);
	PhysicsDirectSpaceState3D *space = Casting<Node3D>::space_of(body);
	if (!space || way.length() < real_t(0.001)) {
		return false;
	}
	const auto look_down = [&](const Vector3 &from, real_t depth) {
		Beam<Node3D> &beam = Beam<Node3D>::between(from, from - up * depth, body.get_collision_mask());
		beam.pass_itself(body);
		return beam.meet(*space);
	};
	// A ray that began inside it would find nothing.
	const real_t slope = slope_walked(body, ahead);
	const real_t raised = least_raised + slope;
	// The body's origin may be at its feet, or anywhere above them.
	const Dictionary floor = look_down(here + up * least_raised, deepest);
	const real_t height = floor.is_empty() ? 0 : (here - Vector3(floor[TW_NAME("position")])).dot(up);
	const real_t depth = raised + MAX(height, real_t(0)) + MAX(step_down, slope);
	return look_down(here + up * raised + unit_along(way) * ahead, depth).is_empty();
}

template <class Body>
static bool wall_ahead(Body &body, const VectorOf<Body> &way) {
	const auto met = met_ahead(body, way);
	return met.is_valid() && !Object::cast_to<Body>(met->get_collider()) && !is_floor_to(body, met->get_normal());
}

bool godot::is_at_wall(Node *body, const Variant &on_the_way_to) {
	bool is_at_it = false;
	with_character(body, [&](auto &own) {
		is_at_it = wall_ahead(own, walked(as_vector_of(own, on_the_way_to) - own.get_global_position()));
	});
	return is_at_it;
}

bool godot::is_at_ledge(Node *body, const Variant &on_the_way_to) {
	bool is_at_it = false;
	with_character(body, [&](auto &own) {
		// One that was taken out of the scene still says that it is on the floor.
		is_at_it = own.is_on_floor() && own.is_inside_tree() && can_ask_physics() &&
				ledge_ahead(own, as_vector_of(own, on_the_way_to));
	});
	return is_at_it;
}
