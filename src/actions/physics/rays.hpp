#pragma once

#include "casts.hpp"
#include "layer_names.hpp"

#include "base/nodes.hpp"

namespace godot {

// Which way and how far a ray goes that isn't aimed at a node.
struct RayAim {
	Variant direction;
	bool local_space;
	double distance;
	// In degrees.
	double spread;

	template <typename Action>
	static RayAim of(const Action &action) {
		return { action.direction, action.local_space, action.distance, action.spread };
	}

	// From its start to its end. Each call scatters it anew.
	Vector2 drawn_from(const Node2D &node) const;
	Vector3 drawn_from(const Node3D &node) const;

	// For captions: "ahead 5, spread 2°", "5 along (0, -1, 0)".
	String in_line() const;
};

struct RayHit {
	Variant collider;
	Variant point;
	Variant normal;
	double distance = 0;
};

// Kept from one look to the next: a new question takes longer than its answer, and so do the names of 32 layers.
template <typename N>
struct RayTools {
	std::optional<uint32_t> pickup_layers;
	Ref<typename Casting<N>::RayQuery> query;

	RayTools() { query.instantiate(); }
};

// Goes along one line from a node, and tells what lies on it, nearest first and each thing once.
template <typename N>
class Ray {
public:
	using Space = typename Casting<N>::Space;

	// It ends before `toward`, which may be null. Areas that are no pickups are passed through, so many at the most.
	Ray(N &from, Space &p_space, const VectorOf<N> &end, Node *p_toward, int64_t layers, RayTools<N> &tools,
			int32_t most_passed) :
			space(p_space),
			start(from.get_global_position()),
			toward(p_toward),
			pickups(uint32_t(layers) & pickups_in(tools)),
			passes_left(most_passed),
			left_out(own_body_of(from)),
			query(tools.query),
			leads_somewhere(start.is_finite() && end.is_finite()) {
		if (leads_somewhere) {
			query->set_from(start);
			query->set_to(end);
			query->set_collision_mask(uint32_t(layers));
			query->set_exclude(left_out);
			query->set_collide_with_areas(pickups != 0);
		}
	}

	// False when there is nothing more.
	bool find_next(RayHit &r_hit) {
		while (leads_somewhere) {
			if (last.is_valid()) {
				left_out.push_back(last);
				query->set_exclude(left_out);
			}
			const Dictionary found = space.intersect_ray(query);
			if (found.is_empty()) {
				return false;
			}
			last = found[TW_NAME("rid")];
			const Variant collider = found[TW_NAME("collider")];
			Object *object = object_in(collider);
			if (passes_left > 0 && is_passed(object)) {
				passes_left--;
				continue;
			}
			if (is_the_goal(Object::cast_to<Node>(object))) {
				return false;
			}
			const VectorOf<N> point = found[TW_NAME("position")];
			r_hit = { collider, point, found[TW_NAME("normal")], start.distance_to(point) };
			return true;
		}
		return false;
	}

private:
	Space &space;
	const VectorOf<N> start;
	Node *const toward;
	const uint32_t pickups;
	int32_t passes_left;
	TypedArray<RID> left_out;
	RID last;
	const Ref<typename Casting<N>::RayQuery> &query;
	const bool leads_somewhere;

	static uint32_t pickups_in(RayTools<N> &tools) {
		if (!tools.pickup_layers) {
			tools.pickup_layers = pickup_layers(is_flat<N>);
		}
		return *tools.pickup_layers;
	}
	bool is_passed(Object *object) const {
		const auto *area = Object::cast_to<typename Casting<N>::Area>(object);
		return area && !(area->get_collision_layer() & pickups);
	}
	bool is_the_goal(Node *node) const { return toward && node && is_or_holds(toward, node); }
};

} // namespace godot
