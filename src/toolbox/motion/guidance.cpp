#include "guidance.hpp"

#include "walking.hpp"

#include "base/beside.hpp"
#include "machine/game_clock.hpp"
#include "toolbox/nodes/claims.hpp"
#include "toolbox/physics/casting.hpp"

#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>
#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/navigation_server3d.hpp>
#include <godot_cpp/core/math.hpp>

using namespace godot;

namespace {

int64_t iteration_of(const RID &map, bool in_2d) {
	if (!map.is_valid()) {
		return 0;
	}
	return in_2d ? NavigationServer2D::get_singleton()->map_get_iteration_id(map)
				 : NavigationServer3D::get_singleton()->map_get_iteration_id(map);
}

struct Aim {
	// In which it was aimed last.
	std::optional<int64_t> frame;
	Vector3 place;
	// Where the place stands on the ground, in 3D.
	std::optional<Vector3> foot;
	int64_t map_iteration = 0;
	bool is_measured = false;
	Claim lift;
};

Beside<Aim> aims;

// Heights. An agent in 3D counts them, and would never come to a point of a path that lies far below its body's origin.
// So the path and the goal are raised by as much, unless the game maker has seen to it.

const Node3D *body_to_measure(const Node &agent) {
	const Node3D *body = Object::cast_to<Node3D>(agent.get_parent());
	const bool is_ours = agent.has_meta(TW_NAME("tarnwick_height")) ||
			Math::is_zero_approx(double(agent.get(TW_NAME("path_height_offset"))));
	return body && body->is_inside_tree() && is_ours ? body : nullptr;
}

bool is_in_the_air(const Node3D &body) {
	const CharacterBody3D *character = Object::cast_to<CharacterBody3D>(&body);
	return character && !character->is_on_floor();
}

// False as long as there is no ground to measure from.
bool measure_height(Node &agent, const Node3D &body, KnownMap &known) {
	const RID map = agent.call(TW_NAME("get_navigation_map"));
	if (state_of_map(map, false, known) != MapState::ANSWERS) {
		return false;
	}
	const Vector3 here = body.get_global_position();
	const double height =
			MAX(here.y - NavigationServer3D::get_singleton()->map_get_closest_point(map, here).y, real_t(0));
	Claim &lift = aims.of(&agent).lift;
	if (!lift.is_in_force()) {
		lift = Claim(&agent, TW_NAME("path_height_offset"), -height, Claim::FIRM);
	}
	lift.show(-height);
	agent.set_meta(TW_NAME("tarnwick_height"), height);
	return true;
}

// Agents.

// An agent that has ended its way takes no notice any more: not of its body being pushed off, nor of a gate that opens.
template <typename Agent, typename Vector>
bool has_to_look_again(Agent &agent, const Vector &here) {
	const real_t furthest = agent.get_path_desired_distance() + agent.get_target_desired_distance();
	return walked(agent.get_final_position() - here).length() > furthest ||
			aims.of(&agent).map_iteration !=
			iteration_of(agent.get_navigation_map(), std::is_same_v<Agent, NavigationAgent2D>);
}

// What is high above the ground that the way leads to may stand on something else there, as on a wall.
bool is_on_that_ground(NavigationAgent3D &agent, const Vector3 &place) {
	constexpr real_t higher_than_anybody = 1.5;
	constexpr real_t knee_high = 0.5;
	const std::optional<Vector3> foot = aims.of(&agent).foot;
	const Node3D *body = Object::cast_to<Node3D>(agent.get_parent());
	if (!foot || place.y - foot->y < higher_than_anybody || !body) {
		return true;
	}
	const Dictionary met = first_met(*body, place, *foot + Vector3(0, knee_high, 0), UINT32_MAX);
	return met.is_empty() || Object::cast_to<CharacterBody3D>(object_in(met[TW_NAME("collider")]));
}

bool is_on_that_ground(NavigationAgent2D &, const Vector2 &) {
	return true;
}

template <typename Agent, typename N>
void ask(Guidance &way, Agent &agent, const N &body, const VectorOf<N> &place, KnownMap &known) {
	const HeldNode held(&agent);
	const auto has_ended = [&] { return held.get() && agent.is_navigation_finished(); };
	way.has_ended = has_ended();
	if (way.has_ended && held.get() && has_to_look_again(agent, body.get_global_position())) {
		aim_agent(&agent, place, is_flat<N>, known, true);
		way.has_ended = has_ended();
	}
	if (!held.get()) {
		return;
	}
	way.is_reachable = agent.is_target_reachable() && is_on_that_ground(agent, place);
	if (!way.has_ended) {
		const VectorOf<N> next = agent.get_next_path_position();
		// Without a path it names the place where the body is.
		way.next = next == body.get_global_position() ? Variant() : Variant(next);
	} else if (way.is_reachable) {
		way.next = place;
	} else {
		const VectorOf<N> end = agent.get_final_position();
		way.next = walked(end - body.get_global_position()).length() > a_little<N> ? Variant(end) : Variant();
	}
}

// A node that has an agent's methods.
void ask_script(Guidance &way, Node *agent) {
	const HeldNode held(agent);
	way.ground = MapState::ANSWERS;
	way.near_enough = as_number(agent->get(TW_NAME("target_desired_distance")));
	way.is_reachable = agent->call(TW_NAME("is_target_reachable")).booleanize();
	way.has_ended = held.get() && agent->call(TW_NAME("is_navigation_finished")).booleanize();
	if (!way.has_ended && held.get()) {
		way.next = agent->call(TW_NAME("get_next_path_position"));
	}
}

} // namespace

void godot::aim_agent(Node *agent, const Variant &place, bool in_2d, KnownMap &known, bool force) {
	Aim &aim = aims.of(agent);
	const Vector3 desired = as_vector3(place);
	const bool was_kept_up = aim.frame && frames_lived_since(*aim.frame, agent) <= 1;
	aim.frame = physics_frame();
	const Node3D *measured = in_2d ? nullptr : body_to_measure(*agent);
	if (!force && was_kept_up) {
		const double moved = aim.place.distance_to(desired);
		const bool stays = moved <= 0.001 || moved <= double(agent->get(TW_NAME("path_desired_distance"))) / 4;
		// Who sets out in mid-air is as high as he seems only once he has landed.
		if (stays && (!measured || aim.is_measured || is_in_the_air(*measured))) {
			return;
		}
	}
	aim.place = desired;
	Variant target = in_2d ? Variant(as_vector2(place)) : Variant(desired);
	if (measured) {
		const bool has_ground = measure_height(*agent, *measured, known);
		if (!has_ground) {
			// Somebody who flies would never be measured otherwise.
			aim.frame.reset();
		}
		const real_t lift = agent->get_meta(TW_NAME("tarnwick_height"), 0.0);
		aim.is_measured = has_ground && !is_in_the_air(*measured);
		aim.foot = has_ground ? foot_of(agent->call(TW_NAME("get_navigation_map")), desired) : desired;
		target = *aim.foot + Vector3(0, lift, 0);
	}
	aim.map_iteration = 0;
	with_2d_or_3d<NavigationAgent2D, NavigationAgent3D>(
			agent, [&](auto &own) { aim.map_iteration = iteration_of(own.get_navigation_map(), in_2d); });
	agent->set(TW_NAME("target_position"), target);
}

Guidance godot::ask_the_way(Node *agent, const Variant &place, bool in_2d, KnownMap &known) {
	Guidance way;
	const auto ask_agent = [&](auto &own, const auto *body) {
		way.near_enough = own.get_target_desired_distance();
		way.ground = state_of_map(own.get_navigation_map(), is_flat<std::decay_t<decltype(*body)>>, known);
		if (body && way.ground == MapState::ANSWERS) {
			aim_agent(agent, place, in_2d, known);
			ask(way, own, *body, as_vector_of(*body, place), known);
		}
	};
	if (NavigationAgent2D *flat = Object::cast_to<NavigationAgent2D>(agent)) {
		ask_agent(*flat, Object::cast_to<Node2D>(agent->get_parent()));
	} else if (NavigationAgent3D *solid = Object::cast_to<NavigationAgent3D>(agent)) {
		ask_agent(*solid, Object::cast_to<Node3D>(agent->get_parent()));
	} else {
		aim_agent(agent, place, in_2d, known);
		ask_script(way, agent);
	}
	return way;
}

std::optional<EndOfWay> godot::end_of_way(Node *agent, const Variant &place) {
	std::optional<EndOfWay> found;
	const auto ask_server = [&](auto &server, const auto &own, const auto &from, const auto &to) {
		const RID map = own.get_navigation_map();
		const auto way = server.map_get_path(map, from, to, true, own.get_navigation_layers());
		if (!way.is_empty()) {
			const auto end = way[way.size() - 1];
			found = { end.distance_to(to), end.distance_to(server.map_get_closest_point(map, to)) };
		}
	};
	const Variant from = position_of(agent->get_parent());
	if (const NavigationAgent2D *flat = Object::cast_to<NavigationAgent2D>(agent)) {
		ask_server(*NavigationServer2D::get_singleton(), *flat, as_vector2(from), as_vector2(place));
	} else if (const NavigationAgent3D *solid = Object::cast_to<NavigationAgent3D>(agent)) {
		ask_server(*NavigationServer3D::get_singleton(), *solid, as_vector3(from),
				foot_of(solid->get_navigation_map(), as_vector3(place)));
	}
	return found;
}

Variant godot::corner_cut_by(Node *agent) {
	Variant cut;
	with_2d_or_3d<NavigationAgent2D, NavigationAgent3D>(agent, [&](auto &own) {
		const int64_t next = own.get_current_navigation_path_index();
		if (next < 2) {
			return;
		}
		const auto path = own.get_current_navigation_path();
		const std::decay_t<decltype(path[0])> here = position_of(own.get_parent());
		// The body is on the part of the way that is nearest to it. One that it has left behind may come as near.
		const real_t left_behind = 2 * own.get_path_desired_distance();
		real_t nearest = Math::INF;
		for (int64_t i = MIN(next, path.size() - 1);
				i > 0 && (i == next || walked(path[i] - here).length() < left_behind); i--) {
			const auto part = walked(path[i] - path[i - 1]);
			const auto gone = walked(here - path[i - 1]);
			const real_t share = gone.dot(part) / MAX(part.length_squared(), real_t(CMP_EPSILON));
			const real_t off = (gone - part * CLAMP(share, real_t(0), real_t(1))).length();
			if (off < nearest) {
				nearest = off;
				cut = i < next ? Variant(path[i]) : Variant();
			}
		}
	});
	return cut;
}
