#include "arrival.hpp"

#include "body.hpp"
#include "ledge.hpp"
#include "walking.hpp"

#include "toolbox/nodes/find_node.hpp"

using namespace godot;

// A goal may be a part of what stands there, or hold it.
static bool is_goal(Object *met, Node *goal) {
	Node *node = Object::cast_to<Node>(met);
	return node &&
			(is_or_holds(goal, node) || node == first_above<PhysicsBody2D>(goal) ||
					node == first_above<PhysicsBody3D>(goal));
}

double Encounter::reach(Node *p_body, Node *p_goal, double p_distance, double p_told) {
	const uint64_t id = p_goal ? uint64_t(p_goal->get_instance_id()) : 0;
	if (goal != id) {
		goal = id;
		met_at = 0;
	}
	with_character(p_body, [&](auto &body) {
		for (int32_t i = 0; p_goal && body.is_on_wall() && i < body.get_slide_collision_count(); i++) {
			if (is_goal(body.get_slide_collision(i)->get_collider(), p_goal)) {
				met_at = p_distance;
			}
		}
	});
	return MAX(p_told, met_at);
}

bool Encounter::look_ahead(Node *p_body, Node *p_goal, double p_distance, double p_told) {
	bool is_met = false;
	with_character(p_body, [&](auto &body) {
		const auto way = walked(as_vector_of(body, position_of(p_goal)) - body.get_global_position());
		const auto met = met_ahead(body, way.limit_length(real_t(p_told)));
		is_met = met.is_valid() && is_goal(met->get_collider(), p_goal);
	});
	met_at = is_met ? p_distance : met_at;
	return is_met;
}
