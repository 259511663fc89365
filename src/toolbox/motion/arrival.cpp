/*
 * Measures how far a body still is from its goal, and counts touching a solid goal as a way to
 * arrive, since its middle may never be reached. out_of_reach_by remembers between calls that the
 * goal was met, and is_news turns such distances into a single report for each arrival.
 */
#include "arrival.hpp"

#include "body.hpp"
#include "ledge.hpp"
#include "walking.hpp"

#include "base/nodes.hpp"
#include "toolbox/physics/casting.hpp"

using namespace godot;

// All walls of a room may be one body, and the way out a marker in it: then it depends on which of them was met.
template <typename Body, typename Met>
static bool is_shape_near(const Body &body, const Met &met, const VectorOf<Body> &place, double within) {
	auto *space = Casting<Body>::space_of(body);
	if (!space || !place.is_finite()) {
		return false;
	}
	constexpr double least = 0.01;
	Ref<typename Casting<Body>::ShapeQuery> query;
	query.instantiate();
	// A ball needs some size, even when the caller allows no distance at all.
	query->set_shape(ball_of_radius<Body>(real_t(MAX(within, least))));
	query->set_transform(decltype(query->get_transform())().translated(place));
	const TypedArray<Dictionary> shapes = space->intersect_shape(query, 256);
	for (int64_t i = 0; i < shapes.size(); i++) {
		const Dictionary shape = shapes[i];
		// The body alone isn't enough: each of its shapes is a hit of its own, so the index has to
		// match, too.
		if (shape[TW_NAME("rid")] == Variant(met.get_collider_rid()) &&
				shape[TW_NAME("shape")] == Variant(met.get_collider_shape_index())) {
			return true;
		}
	}
	return false;
}

// What was met is the goal, a part of it, or holds it.
static bool belongs_to(Object *met, Node *goal) {
	Node *node = Object::cast_to<Node>(met);
	return node && (is_or_holds(node, goal) || is_or_holds(goal, node));
}

double Arrival::out_of_reach_by(Node *p_body, Node *p_goal, double p_distance, double p_within) {
	double out_of_reach_by = p_distance - p_within;
	const uint64_t id = p_goal ? uint64_t(p_goal->get_instance_id()) : 0;
	// A touch counts for one goal only. Another goal, or none, forgets it.
	has_met = has_met && goal == id;
	goal = id;
	if (out_of_reach_by <= 0 || !p_goal) {
		return out_of_reach_by;
	}
	with_character(p_body, [&](auto &body) {
		// A first touch has to come from a slide along a wall. Merely standing on a body that
		// holds the goal is no arrival.
		for (int32_t i = 0; !has_met && body.is_on_wall() && i < body.get_slide_collision_count(); i++) {
			has_met = belongs_to(body.get_slide_collision(i)->get_collider(), p_goal);
		}
		if (!has_met) {
			return;
		}
		constexpr double touches = a_little<std::decay_t<decltype(body)>>;
		constexpr double a_step = 16 * touches;
		const double near_enough = MAX(p_within, touches);
		const auto place = as_vector_of(body, position_of(p_goal));
		const auto way = walked(place - body.get_global_position());
		// Looks only a little further than needed. If touches were 0.01 and p_within 0.5, it would
		// look 0.66 ahead at most, and a goal met after 0.6 would leave 0.1 to go.
		const auto met = met_ahead(body, way.limit_length(real_t(near_enough + a_step)));
		// Decided anew each time, so a body that was pushed away or turned from the goal forgets
		// the touch and is measured by plain distance again.
		has_met = met.is_valid() && belongs_to(met->get_collider(), p_goal) &&
				(met->get_collider() == p_goal || is_shape_near(body, **met, place, p_within));
		if (has_met) {
			out_of_reach_by = met->get_travel().length() - near_enough;
		}
	});
	return out_of_reach_by;
}

bool Arrival::is_news(double p_out_of_reach_by, double p_speed, double p_delta) {
	constexpr double seconds = 0.1;
	// Once there, it takes more than a tremble to leave: at speed 5 and 60 ticks a second the
	// leeway is 5 * 0.1 = 0.5. Without it, a body that jitters at the edge would arrive again and
	// again. Long ticks widen it to two of them.
	const double leeway = is_there ? Math::abs(p_speed) * MAX(seconds, 2 * p_delta) : 0;
	const bool was_there = std::exchange(is_there, p_out_of_reach_by <= leeway);
	return is_there && !was_there;
}
