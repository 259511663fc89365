/*
 * Moves a body for one physics frame: toward a place, along a direction, or not at all. steer_to()
 * measures the way, asks the navigation agent where there is one, and hands the next point to
 * walk_toward(), which gives a character a velocity and shifts any other node by its position.
 * move() then has the machine move the character; drive_along() leaves that call to its user. The
 * body's place is kept in `here` from the first question until move(), and the count of who drives
 * a character lies in its KnownBody, so that several walkers can share it.
 */
#include "steering.hpp"

#include "facing.hpp"
#include "guidance.hpp"
#include "known_body.hpp"
#include "ledge.hpp"
#include "placing.hpp"
#include "walking.hpp"

#include "base/carried.hpp"
#include "base/nodes.hpp"
#include "base/physics_frame.hpp"

#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

template <typename N>
using CharacterOf = std::conditional_t<is_flat<N>, CharacterBody2D, CharacterBody3D>;

// steer_to() comes here every frame it walks such a body, so one that has the mark already is
// passed over.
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
	// Drawn in a statement of its own, since C++ doesn't fix the order in which arguments are
	// evaluated, and x has to be drawn before z.
	const real_t x = real_t(UtilityFunctions::randf_range(-1, 1));
	return Vector3(x, 0, real_t(UtilityFunctions::randf_range(-1, 1))).normalized();
}

Vector3 godot::place_to_stroll_to(const Vector3 &home, double radius, bool in_2d, bool keeps_level) {
	// Returns before any draw, so a radius of 0 takes no number from the random sequence.
	if (radius == 0) {
		return home;
	}
	if (keeps_level) {
		return home + Vector3(real_t(UtilityFunctions::randf_range(-radius, radius)), 0, 0);
	}
	// The order of the draws is part of what a seed stands for.
	const Vector3 direction = any_direction(in_2d);
	// The distance is drawn evenly, so places gather near home: half of them lie within half the
	// radius, which is a quarter of the circle.
	return home + direction * real_t(UtilityFunctions::randf_range(0, radius));
}

Walker::Walker(TWMachineBase *p_machine, Underway &p_known, Node *p_body, bool p_falls, bool p_turns,
		double p_turn_speed, double p_delta) :
		machine(p_machine), known(p_known), falls(p_falls), turns(p_turns), delta(p_delta) {
	// Whoever fails this has neither `flat` nor `solid`. body() is null then, distance_to() gives
	// infinity, and steer_to() waits.
	if (p_body && p_body->is_inside_tree() && !is_carried(p_body)) {
		flat = Object::cast_to<Node2D>(p_body);
		solid = flat ? nullptr : Object::cast_to<Node3D>(p_body);
	}
	character = with_character(p_body, [](auto &) {});
	const double weight = p_turn_speed * p_delta;
	// At 60 frames a second a turn speed of 6 gives a weight of 0.1, and one of 90 would give 1.5
	// and is cut to 1. A negative speed counts as 0.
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

Vector3 Walker::way_to(const Vector3 &p_place, bool p_sideways) const {
	if (here.kind == Place::NOWHERE) {
		here = Place::of(body());
	}
	return way_to_walk(here, p_place, p_sideways);
}

double Walker::distance_to(const Vector3 &p_place) const {
	return body() ? way_to(p_place, goes_sideways()).length() : Math::INF;
}

Walk Walker::steer_to(const Vector3 &p_place, double p_speed, double p_out_of_reach_by, AtEdge p_at_edge) const {
	const double distance = distance_to(p_place);
	const auto stand = [this](Walk walk) {
		stand_still();
		return walk;
	};
	// Besides a missing body, this catches a place with an infinite or NaN coordinate, before it
	// can get into the velocity.
	if (!Math::is_finite(distance)) {
		return stand(Walk::WAITS);
	}
	if (p_out_of_reach_by <= 0) {
		return stand(Walk::IS_THERE);
	}
	Vector3 next = p_place;
	double left = distance;
	Node *agent = nav_agent_of(body());
	if (agent) {
		// Held because asking the way can run code that frees the body. If that happens, even
		// stand_still() would touch a freed node, so it returns without it.
		const HeldNode held(body());
		const Guidance way = ask_the_way(agent, p_place, flat, known.map);
		if (!held.get()) {
			return Walk::WAITS;
		}
		if (way.ground == MapState::NOT_YET) {
			return stand(Walk::WAITS);
		}
		if (way.next.get_type() != Variant::NIL) {
			next = clear_of_edges(agent, way.next, p_speed);
			// The next point may be nearer than the goal. Walking is limited by the shorter of the
			// two, so that a fast body doesn't shoot past a bend.
			left = MIN(distance, distance_to(next));
		} else if (way.has_ended) {
			known.arrival.note_end_of_way();
			return stand(Walk::ENDS_SHORT);
		} else {
			// With neither a next point nor an end of the way, the body goes straight to the
			// place, and the ledge check below applies to it as to one without an agent.
			agent = nullptr;
		}
	}
	if (!agent && p_at_edge == AtEdge::STOPS && falls && is_at_ledge(body(), p_place)) {
		return stand(Walk::ENDS_SHORT);
	}
	walk_toward(next, p_speed, left);
	if (!character) {
		note_moved_by_position(body());
	}
	return Walk::GOES_ON;
}

Vector3 Walker::clear_of_edges(Node *p_agent, const Vector3 &p_next, double p_speed) const {
	const Variant corner = character ? corner_cut_by(p_agent) : Variant();
	// A corner that is within one frame's step counts as reached. At a speed of 6 and 60 frames a
	// second that is 0.1. Otherwise the body would keep turning back to it.
	const bool is_cut = corner.get_type() != Variant::NIL && distance_to(corner) > p_speed * delta;
	return is_cut && (is_at_wall(body(), p_next) || (falls && is_at_ledge(body(), p_next))) ? Vector3(corner) : p_next;
}

void Walker::walk_toward(const Vector3 &p_point, double p_speed, double p_distance_left) const {
	constexpr double shortest_frame = 0.0001;
	// The speed that covers just what is left in this frame: with 0.05 to go at 60 frames a second
	// it is 3, so a speed of 5 is lowered to 3. The shortest frame keeps a delta of 0 from
	// dividing by zero.
	const double fastest = p_distance_left / MAX(delta, shortest_frame);
	const real_t speed = real_t(p_speed > fastest ? fastest : p_speed);
	with_body([&](auto &node) {
		using N = std::decay_t<decltype(node)>;
		const Placing placing(character ? nullptr : &node);
		const VectorOf<N> direction = in_world_of(node, unit_along(way_to(p_point, goes_sideways())));
		if (character) {
			set_walked_velocity(static_cast<CharacterOf<N> &>(node), direction * speed, goes_sideways());
		} else {
			step_by(&node, in_3d(direction * speed * real_t(delta)));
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
	with_character(body(), [&](auto &own) { set_walked_velocity(own, {}, goes_sideways()); });
	move();
}

// The body keeps count of who drives it. With one driver, what that one left of its last direction is dropped, or a
// circling body would drift outward. With more, it is another's share.
void Walker::drive_along(const Vector3 &p_direction, double p_speed) const {
	const bool sideways = goes_sideways();
	const TWMachineBase *driver = machine.get();
	with_character(driver ? body() : nullptr, [&](auto &own) {
		using Vector = VectorOf<std::decay_t<decltype(own)>>;
		constexpr real_t next_to_nothing = 0.001;
		const Vector way = walked(unit_along(in_world_of(own, p_direction)), sideways);
		const Vector along = way.length() > next_to_nothing ? way.normalized() : Vector();
		// In 3D a direction straight up or down has no level part, and who gives it isn't counted
		// as a driver. In 2D it goes on with a zero direction, so that a lone driver's leftover
		// velocity is still cleared.
		if (!is_flat<std::decay_t<decltype(own)>> && along == Vector()) {
			return;
		}

		KnownBody::Drivers &drivers = KnownBody::of(own).drivers;
		// The first driver in a new physics frame moves the old count to `count_before` and starts
		// again from 0. Those after it in the same frame find the count raised and so know that
		// they aren't alone.
		if (const int64_t frame = physics_frame(); drivers.turn.frame != frame) {
			drivers.count_before = drivers.turn.lasts(own) ? drivers.count : 0;
			drivers.count = 0;
			drivers.turn = { frame, driver->frames_to_next_update() };
		}

		Vector velocity = walked(own.get_velocity(), sideways);
		const bool is_alone = drivers.count == 0 && drivers.count_before <= 1;
		// If the velocity is no longer what the last driver left, something else has changed it,
		// and that change is kept.
		const bool is_left_over = drivers.count_before == 1 && in_3d(velocity).is_equal_approx(drivers.velocity);
		if (is_alone && (is_left_over || sideways)) {
			// Say the last frame left (3, 0) and the direction is now (0, 1) at a speed of 3. This
			// drops the 3 in x, and the result is (0, 3) instead of (3, 3).
			velocity = along * velocity.dot(along);
		}
		// Replaces only the part along the direction: (2, 5) driven along (1, 0) at 4 becomes (4,
		// 5).
		velocity += along * (real_t(p_speed) - velocity.dot(along));
		set_walked_velocity(own, velocity, sideways);

		drivers.count++;
		drivers.velocity = in_3d(velocity);
	});
}

void Walker::move() const {
	here = Place();
	// Whoever listens to the agent may have freed it.
	TWMachineBase *driver = machine.get();
	if (character && driver) {
		driver->move_character(body(), falls, 0, delta);
	}
}

void Walker::face(const Vector3 &p_direction) const {
	if (turns) {
		with_body([&](auto &node) {
			const Placing placing(character ? nullptr : &node);
			turn_toward(&node, in_world_of(node, p_direction), turn_weight);
		});
	}
}
