#include "steering.hpp"

#include "facing.hpp"
#include "heading.hpp"
#include "navigation_map.hpp"
#include "placing.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>
#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/navigation_server3d.hpp>
#include <godot_cpp/classes/physics_direct_space_state3d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters3d.hpp>
#include <godot_cpp/classes/world3d.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

namespace {

template <typename N>
using CharacterOf = std::conditional_t<is_flat<N>, CharacterBody2D, CharacterBody3D>;

// The part of a way or a velocity that is walked. The rest is gravity's.
Vector2 walked(const Vector2 &way, bool sideways) {
	return sideways ? Vector2(way.x, 0) : way;
}

Vector3 walked(const Vector3 &way, bool) {
	return Vector3(way.x, 0, way.z);
}

template <typename Body>
void set_walked_velocity(Body &body, const VectorOf<Body> &velocity, bool sideways) {
	const VectorOf<Body> own = finite_or_zero(body.get_velocity());
	body.set_velocity(own - walked(own, sideways) + finite_or_zero(velocity));
}

// What is kept on a node from frame to frame, to be changed in place. One of another length is made anew.
Array record_on(Node &node, const StringName &key, int64_t size) {
	const Variant held = node.get_meta(key, false);
	if (held.get_type() == Variant::ARRAY && Array(held).size() == size) {
		return held;
	}
	Array record;
	record.resize(size);
	node.set_meta(key, record);
	return record;
}

int64_t physics_frame() {
	return Engine::get_singleton()->get_physics_frames();
}

// Ledges. It looks half a metre ahead, and a step that it can walk down is none.

bool ledge_ahead(CharacterBody2D &body, const Vector2 &place) {
	constexpr real_t ahead = 16;
	constexpr real_t step_down = 24;
	const real_t side = SIGN(place.x - body.get_global_position().x);
	const Vector2 up = body.get_up_direction().normalized();
	const Vector2 forward = (up == Vector2() ? Vector2(1, 0) : Vector2(-up.y, up.x)) * side;
	return side != 0 && !body.test_move(body.get_global_transform().translated(forward * ahead), up * -step_down);
}

bool ledge_ahead(CharacterBody3D &body, const Vector3 &place) {
	constexpr real_t ahead = 0.5;
	constexpr real_t step_down = 0.75;
	constexpr real_t raised = 0.3;
	constexpr real_t deepest = 50;
	const Vector3 up = body.get_up_direction();
	const Vector3 here = body.get_global_position();
	const Vector3 way = place - here - up * (place - here).dot(up);
	PhysicsDirectSpaceState3D *space = body.get_world_3d()->get_direct_space_state();
	if (!space || way.length() < real_t(0.001)) {
		return false;
	}
	TypedArray<RID> itself;
	itself.push_back(body.get_rid());
	const auto look_down = [&](const Vector3 &from, real_t depth) {
		return space->intersect_ray(
				PhysicsRayQueryParameters3D::create(from, from - up * depth, body.get_collision_mask(), itself));
	};
	// Its origin may be at its feet, or anywhere above them.
	const Dictionary floor = look_down(here + up * raised, deepest);
	const real_t height = floor.is_empty() ? 0 : (here - Vector3(floor[TW_NAME("position")])).dot(up);
	return look_down(here + up * raised + unit_along(way) * ahead, raised + MAX(height, real_t(0)) + step_down)
			.is_empty();
}

// Agents. One in 3D counts height, and would never come to a point of a path that lies far below its body's origin. So
// the path and the goal are raised by as much, unless the game maker has seen to it.

const Node3D *body_to_measure(const Node &agent) {
	const Node3D *body = Object::cast_to<Node3D>(agent.get_parent());
	const bool is_ours = agent.has_meta(TW_NAME("tarnwick_height")) ||
			Math::is_zero_approx(double(agent.get(TW_NAME("path_height_offset"))));
	return body && body->is_inside_tree() && is_ours ? body : nullptr;
}

// False as long as there is no ground to measure from.
bool measure_height(Node &agent, const Node3D &body) {
	const RID map = agent.call(TW_NAME("get_navigation_map"));
	if (state_of_map(map, false, Dictionary()) != MapState::ANSWERS) {
		return false;
	}
	const Vector3 here = body.get_global_position();
	const double height =
			MAX(here.y - NavigationServer3D::get_singleton()->map_get_closest_point(map, here).y, real_t(0));
	agent.set(TW_NAME("path_height_offset"), -height);
	agent.set_meta(TW_NAME("tarnwick_height"), height);
	return true;
}

double lift_of(Node &agent) {
	const Node3D *body = body_to_measure(agent);
	if (!body) {
		return 0;
	}
	measure_height(agent, *body);
	return agent.get_meta(TW_NAME("tarnwick_height"), 0.0);
}

// A scene's first walks begin before its map is made.
bool has_just_found_ground(Node &agent) {
	const Node3D *body = agent.has_meta(TW_NAME("tarnwick_height")) ? nullptr : body_to_measure(agent);
	return body && measure_height(agent, *body);
}

} // namespace

bool godot::is_in_the_world(const Node *node) {
	return has_a_place(node) && node->is_inside_tree();
}

void godot::aim_agent(Node *agent, const Variant &place, bool in_2d, bool force) {
	enum { FRAME, PLACE, SIZE };
	Array aim = record_on(*agent, TW_NAME("tarnwick_aim"), SIZE);
	const Variant desired = in_2d ? Variant(as_vector2(place)) : Variant(as_vector3(place));
	const int64_t frame = physics_frame();
	const bool was_kept_up = aim[FRAME].get_type() == Variant::INT && int64_t(aim[FRAME]) >= frame - 1;
	aim[FRAME] = frame;
	if (!force && was_kept_up) {
		const double moved = as_vector3(aim[PLACE]).distance_to(as_vector3(desired));
		const bool stays = moved <= 0.001 || moved <= double(agent->get(TW_NAME("path_desired_distance"))) / 4;
		if (stays && (in_2d || !has_just_found_ground(*agent))) {
			return;
		}
	}
	aim[PLACE] = desired;
	agent->set(TW_NAME("target_position"),
			in_2d ? desired : Variant(Vector3(desired) + Vector3(0, real_t(lift_of(*agent)), 0)));
}

bool godot::may_be_asked(const NavigationAgent2D &agent) {
	const RID map = agent.get_navigation_map();
	return map.is_valid() && NavigationServer2D::get_singleton()->map_get_iteration_id(map) != 0;
}

bool godot::may_be_asked(const NavigationAgent3D &agent) {
	const RID map = agent.get_navigation_map();
	return map.is_valid() && NavigationServer3D::get_singleton()->map_get_iteration_id(map) != 0;
}

void godot::note_moved_by_position(Node *body) {
	if (!body->has_meta(TW_NAME("tarnwick_moved_by_position"))) {
		addon::fast.call(TW_NAME("note_moved_by_position"), body);
	}
}

Vector3 godot::any_direction(bool in_2d) {
	if (in_2d) {
		const Vector2 direction = Vector2(1, 0).rotated(real_t(UtilityFunctions::randf_range(0, Math::TAU)));
		return Vector3(direction.x, direction.y, 0);
	}
	const real_t x = real_t(UtilityFunctions::randf_range(-1, 1));
	return Vector3(x, 0, real_t(UtilityFunctions::randf_range(-1, 1))).normalized();
}

Walker::Walker(
		TWMachineBase *p_machine, Node *p_body, bool p_falls, bool p_turns, double p_turn_speed, double p_delta) :
		machine(p_machine), falls(p_falls), turns(p_turns), delta(p_delta) {
	if (p_body && p_body->is_inside_tree()) {
		flat = Object::cast_to<Node2D>(p_body);
		solid = flat ? nullptr : Object::cast_to<Node3D>(p_body);
	}
	character = with_character(p_body, [](auto &) {});
	const double weight = p_turn_speed * p_delta;
	turn_weight = weight > 0 ? MIN(weight, 1.0) : 0.0;
}

template <typename F>
void Walker::with_body(F p_then) const {
	if (flat) {
		p_then(*flat);
	} else if (solid) {
		p_then(*solid);
	}
}

template <typename F>
void Walker::with_character_body(F p_then) const {
	if (character) {
		with_body([&](auto &node) { p_then(static_cast<CharacterOf<std::decay_t<decltype(node)>> &>(node)); });
	}
}

double Walker::distance_to(const Variant &p_place) const {
	double distance = Math::INF;
	with_body([&](auto &node) {
		distance = walked(as_vector_of(node, p_place) - node.get_global_position(), goes_sideways()).length();
	});
	return distance;
}

Variant Walker::direction_to(const Variant &p_place) const {
	Variant direction;
	with_body([&](auto &node) {
		direction = unit_along(walked(as_vector_of(node, p_place) - node.get_global_position(), false));
	});
	return direction;
}

bool Walker::is_at_ledge_toward(const Variant &p_place) const {
	bool is_at_ledge = false;
	with_character_body([&](auto &own) {
		is_at_ledge = falls && own.is_on_floor() && ledge_ahead(own, as_vector_of(own, p_place));
	});
	return is_at_ledge;
}

bool Walker::steer_to(const Variant &p_place, double p_speed, double p_stop_within) const {
	const double distance = distance_to(p_place);
	if (!Math::is_finite(distance) || distance <= p_stop_within) {
		stand_still();
		return Math::is_finite(distance);
	}
	Variant next = p_place;
	if (Node *agent = nav_agent_of(body())) {
		aim_agent(agent, p_place, flat);
		with_2d_or_3d<NavigationAgent2D, NavigationAgent3D>(agent, [&](auto &guide) {
			if (!may_be_asked(guide)) {
				next = position_of(body());
			} else if (!guide.is_navigation_finished()) {
				next = guide.get_next_path_position();
			}
		});
	}
	walk_toward(next, p_speed, distance);
	if (!character) {
		note_moved_by_position(body());
	}
	return false;
}

void Walker::walk_toward(const Variant &p_point, double p_speed, double p_distance_left) const {
	constexpr double shortest_frame = 0.0001;
	const double fastest = p_distance_left / MAX(delta, shortest_frame);
	const real_t speed = real_t(p_speed > fastest ? fastest : p_speed);
	with_body([&](auto &node) {
		using N = std::decay_t<decltype(node)>;
		const Placing placing(&node);
		const VectorOf<N> here = node.get_global_position();
		const VectorOf<N> direction = unit_along(walked(as_vector_of(node, p_point) - here, goes_sideways()));
		if (character) {
			set_walked_velocity(static_cast<CharacterOf<N> &>(node), direction * speed, goes_sideways());
		} else {
			TWMachineBase::core_smooth_moved_in_physics(&node);
			node.set_global_position(here + finite_or_zero(direction * speed * real_t(delta)));
		}
		if (goes_sideways()) {
			mark_side_on(&node);
		}
		if (turns) {
			turn_toward(&node, direction, turn_weight);
		}
	});
	move();
}

void Walker::stand_still() const {
	with_character_body([&](auto &own) { set_walked_velocity(own, {}, goes_sideways()); });
	move();
}

// The body keeps count of who drives it. With one driver, what that one left of its last direction is dropped, or a
// circling body would drift outward. With more, it is another's share.
void Walker::drive_along(const Variant &p_direction, double p_speed) const {
	with_character_body([&](auto &own) {
		using Vector = VectorOf<std::decay_t<decltype(own)>>;
		constexpr real_t next_to_nothing = 0.001;
		const Vector way = walked(unit_along(as_vector_of(own, p_direction)), goes_sideways());
		const Vector along = way.length() > next_to_nothing ? way.normalized() : Vector();
		if (solid && along == Vector()) {
			return;
		}

		enum { FRAME, DRIVES, DRIVES_BEFORE, VELOCITY, SIZE };
		Array record = record_on(own, TW_NAME("tarnwick_drive"), SIZE);
		const int64_t frame = physics_frame();
		const int64_t last_frame = record[FRAME];
		const int64_t drives = last_frame == frame ? int64_t(record[DRIVES]) : 0;
		if (drives == 0) {
			record[DRIVES_BEFORE] = last_frame == frame - 1 ? int64_t(record[DRIVES]) : 0;
		}
		const int64_t drives_before = record[DRIVES_BEFORE];

		Vector velocity = walked(own.get_velocity(), goes_sideways());
		const bool is_alone = drives == 0 && drives_before <= 1;
		const bool is_left_over = drives_before == 1 && velocity.is_equal_approx(as_vector_of(own, record[VELOCITY]));
		if (is_alone && (is_left_over || goes_sideways())) {
			velocity = along * velocity.dot(along);
		}
		velocity += along * (real_t(p_speed) - velocity.dot(along));
		set_walked_velocity(own, velocity, goes_sideways());

		record[FRAME] = frame;
		record[DRIVES] = drives + 1;
		record[VELOCITY] = velocity;
	});
}

void Walker::move() const {
	// Whoever listens to the agent may have freed it.
	TWMachineBase *driver = machine.get();
	if (character && driver) {
		driver->move_character(body(), falls, 0, delta);
	}
}

void Walker::face(const Variant &p_direction) const {
	if (turns) {
		with_body([&](auto &node) {
			const Placing placing(&node);
			turn_toward(&node, as_vector_of(node, p_direction), turn_weight);
		});
	}
}
