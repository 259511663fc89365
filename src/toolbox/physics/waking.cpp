/*
 * Wakes the rigid bodies that touch a piece of ground, and keeps them awake for a while. Ground
 * becomes a shape or a box around it, the world is asked what touches that, and keep_awake() gives
 * each rigid body found a number of wakings. These are kept by instance id and spent one per
 * physics frame by go_on_waking(), which calls itself again until none are left.
 */
#include "waking.hpp"

#include "casting.hpp"
#include "toolbox/gameplay/tile_cells.hpp"

#include <godot_cpp/classes/collision_polygon2d.hpp>
#include <godot_cpp/classes/collision_polygon3d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/csg_shape3d.hpp>
#include <godot_cpp/classes/engine.hpp>

#include <map>

using namespace godot;

// How often each body may still be woken.
static std::map<uint64_t, int32_t> kept_awake;

// As many as there are physics steps in a second, and at least one.
static int32_t most_wakings() {
	return MAX(Engine::get_singleton()->get_physics_ticks_per_second(), 1);
}

// A body reads as awake from being told to wake until a step has passed. One that has begun to fall needs no more of
// it.
static bool wakes_once_more(Node *body, int32_t &r_left) {
	bool wakes = false;
	with_2d_or_3d<RigidBody2D, RigidBody3D>(body, [&](auto &resting) {
		constexpr real_t falling = is_flat<std::decay_t<decltype(resting)>> ? 50 : 1;
		if (resting.get_linear_velocity().length() > falling) {
			r_left = MIN(r_left, most_wakings() - 1);
		}
		// At 60 steps a second, 180 wakings left are spent unasked down to 60. From 59 on it goes
		// on only if the body has fallen asleep again, and is dropped otherwise. A freed body is
		// dropped too, as `wakes` stays false.
		wakes = r_left >= most_wakings() || (r_left > 0 && resting.is_sleeping());
		if (wakes) {
			resting.set_sleeping(false);
		}
	});
	r_left--;
	return wakes;
}

static void go_on_waking(SceneTree *tree) {
	// In a paused tree nothing is spent, but the next call is still arranged.
	for (auto at = kept_awake.begin(); at != kept_awake.end() && !tree->is_paused();) {
		Node *body = node_by_id(at->first);
		at = wakes_once_more(body, at->second) ? std::next(at) : kept_awake.erase(at);
	}
	if (!kept_awake.empty()) {
		in_next_physics_frame(tree, tree, "Keep awake", go_on_waking);
	}
}

void godot::keep_awake(Node *node, double seconds) {
	// Some ask for an endless time, which wouldn't fit the count. At 60 steps a second this makes
	// 216060 at most.
	constexpr double longest = 3600;
	with_2d_or_3d<RigidBody2D, RigidBody3D>(node, [=](auto &body) {
		body.set_sleeping(false);
		if (!body.is_inside_tree()) {
			return;
		}
		// To be read before the next line adds an entry. If there are others, a call is already on
		// its way, and a second would spend the wakings twice as fast.
		const bool goes_on = !kept_awake.empty();
		int32_t &left = kept_awake[body.get_instance_id()];
		// A longer time that was asked for before isn't cut short.
		left = MAX(left, int32_t(most_wakings() * (1 + (seconds > 0 ? MIN(seconds, longest) : 0))));
		if (!goes_on) {
			in_next_physics_frame(body.get_tree(), body.get_tree(), "Keep awake", go_on_waking);
		}
	});
}

// By the time that the world can be asked the ground may be gone.
template <typename F>
static void once_it_can_be_asked(SceneTree *tree, F wake) {
	if (can_ask_physics()) {
		wake(tree);
	} else {
		in_next_physics_frame(tree, tree, "Wake what rests here", wake);
	}
}

template <typename N, typename Transform>
static void wake_around(const N &node, const Ref<Resource> &shape, const Transform &place, double seconds) {
	if (shape.is_null()) {
		return;
	}
	Ref<typename Casting<N>::ShapeQuery> query;
	query.instantiate();
	query->set_shape(shape);
	query->set_transform(place);
	// What rests on a shape may touch it without reaching into it.
	query->set_margin(a_little<N>);
	// This may run a frame later, when the node is gone, so it takes the world along and not the
	// node.
	once_it_can_be_asked(node.get_tree(), [=, world = Casting<N>::world_of(node)](SceneTree *) {
		const Array touching = nodes_overlapped(*world->get_direct_space_state(), query);
		for (int64_t i = 0; i < touching.size(); i++) {
			keep_awake(as_node(touching[i]), seconds);
		}
	});
}

void godot::wake_what_rests_in(Node *node, const AABB &box, double seconds) {
	// One side longer than zero is enough, so the flat box of a 2D polygon counts and an empty one
	// doesn't.
	if (node->is_inside_tree() && box.has_surface()) {
		with_2d_or_3d<Node2D, Node3D>(node, [&](auto &holder) {
			Ref<typename Casting<std::decay_t<decltype(holder)>>::Box> shape;
			shape.instantiate();
			shape->set_size(as_vector_of(holder, box.size));
			make_known(shape);
			// A box shape lies around its own middle. One from (0, 0, 0) with a size of (4, 2, 4)
			// goes to (2, 1, 2), in the space of the node.
			const auto middle = as_vector_of(holder, box.get_center());
			wake_around(holder, shape, holder.get_global_transform().translated_local(middle), seconds);
		});
	}
}

// Whatever is no one shape that could be asked about has the box around it stand for it.

template <typename Polygon>
static AABB box_around_points(const Polygon &polygon, real_t depth) {
	AABB box;
	const PackedVector2Array points = polygon.get_polygon();
	for (int64_t i = 0; i < points.size(); i++) {
		const AABB point(Vector3(points[i].x, points[i].y, -depth / 2), Vector3(0, 0, depth));
		// Merged with the empty box, the first point would stretch it to the origin.
		box = i == 0 ? point : box.merge(point);
	}
	return box;
}

static AABB box_of(const CollisionPolygon2D &polygon) {
	return box_around_points(polygon, 0);
}

static AABB box_of(const CollisionPolygon3D &polygon) {
	return box_around_points(polygon, real_t(polygon.get_depth()));
}

static AABB box_of(const TileMapLayer &layer) {
	const Rect2i cells = layer.get_used_rect();
	return cells.has_area() ? box_around(layer, cells) : AABB();
}

static AABB box_of(const GridMap &grid) {
	AABB box;
	const TypedArray<Vector3i> cells = grid.get_used_cells();
	for (int64_t i = 0; i < cells.size(); i++) {
		const AABB cell = box_around(grid, cells[i]);
		box = i == 0 ? cell : box.merge(cell);
	}
	return box;
}

static AABB box_of(const CSGShape3D &shape) {
	return shape.get_aabb();
}

// Tries each class in turn, and box_of() is picked by the one that fits.
template <typename... Grounds>
static void wake_around_box(Node *node, double seconds) {
	const auto wake = [&](const auto *ground) {
		if (ground) {
			wake_what_rests_in(node, box_of(*ground), seconds);
		}
	};
	(wake(Object::cast_to<Grounds>(node)), ...);
}

void godot::wake_what_rests_on(const Array &ground, double seconds) {
	for (int64_t i = 0; i < ground.size(); i++) {
		Node *node = as_node(ground[i]);
		// A disabled shape carries nothing. So whoever disables one has to call this first.
		if (!node || !node->is_inside_tree() || as_truth(node->get(TW_NAME("disabled")))) {
			continue;
		}
		const bool is_shape = with_2d_or_3d<CollisionShape2D, CollisionShape3D>(node,
				[&](auto &shape) { wake_around(shape, shape.get_shape(), shape.get_global_transform(), seconds); });
		// A shape node without a shape counts as one as well, and wakes nothing.
		if (!is_shape) {
			wake_around_box<CollisionPolygon2D, CollisionPolygon3D, TileMapLayer, GridMap, CSGShape3D>(node, seconds);
		}
	}
}
