#include "waking.hpp"

#include "casting.hpp"
#include "toolbox/nodes/dimensions.hpp"

#include <godot_cpp/classes/collision_polygon2d.hpp>
#include <godot_cpp/classes/collision_polygon3d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/engine.hpp>

#include <map>

using namespace godot;

// How often each body may still be woken.
static std::map<uint64_t, int32_t> kept_awake;

static int32_t most_wakings() {
	return MAX(Engine::get_singleton()->get_physics_ticks_per_second(), 1);
}

// A body reads as awake from being told to wake until a step has passed.
static bool wakes_once_more(Node *body, int32_t left) {
	bool wakes = false;
	with_2d_or_3d<RigidBody2D, RigidBody3D>(body, [&](auto &resting) {
		wakes = left > 0 && (left == most_wakings() || resting.is_sleeping());
		if (wakes) {
			resting.set_sleeping(false);
		}
	});
	return wakes;
}

static void go_on_waking(SceneTree *tree) {
	for (auto at = kept_awake.begin(); at != kept_awake.end();) {
		Node *body = Object::cast_to<Node>(ObjectDB::get_instance(at->first));
		at = wakes_once_more(body, at->second--) ? std::next(at) : kept_awake.erase(at);
	}
	if (!kept_awake.empty()) {
		in_next_physics_frame(tree, tree, "Keep awake", go_on_waking);
	}
}

void godot::keep_awake(Node *node) {
	with_2d_or_3d<RigidBody2D, RigidBody3D>(node, [](auto &body) {
		body.set_sleeping(false);
		if (!body.is_inside_tree()) {
			return;
		}
		const bool goes_on = !kept_awake.empty();
		kept_awake[body.get_instance_id()] = most_wakings();
		if (!goes_on) {
			in_next_physics_frame(body.get_tree(), body.get_tree(), "Keep awake", go_on_waking);
		}
	});
}

template <typename Query, typename World, typename Transform>
static void wake_within(const Ref<World> &world, const Ref<Resource> &shape, const Transform &place, float margin) {
	Ref<Query> query;
	query.instantiate();
	query->set_shape(shape);
	query->set_transform(place);
	query->set_margin(margin);
	const Array touching = nodes_overlapped(*world->get_direct_space_state(), query);
	for (int64_t i = 0; i < touching.size(); i++) {
		keep_awake(as_node(touching[i]));
	}
}

// By the time that the world can be asked the shape may be gone.
template <typename F>
static void once_it_can_be_asked(SceneTree *tree, F wake) {
	if (can_ask_physics()) {
		wake(tree);
	} else {
		in_next_physics_frame(tree, tree, "Wake what rests here", wake);
	}
}

static void wake_around(const Node2D &node, const Ref<Resource> &shape, const Vector2 &middle = Vector2()) {
	if (shape.is_null()) {
		return;
	}
	const Transform2D place = node.get_global_transform() * Transform2D(0, middle);
	once_it_can_be_asked(node.get_tree(), [=, world = node.get_world_2d()](SceneTree *) {
		wake_within<PhysicsShapeQueryParameters2D>(world, shape, place, 1);
	});
}

static void wake_around(const Node3D &node, const Ref<Resource> &shape, const Vector2 &middle = Vector2()) {
	if (shape.is_null()) {
		return;
	}
	const Transform3D place = node.get_global_transform() * Transform3D(Basis(), Vector3(middle.x, middle.y, 0));
	once_it_can_be_asked(node.get_tree(), [=, world = node.get_world_3d()](SceneTree *) {
		wake_within<PhysicsShapeQueryParameters3D>(world, shape, place, 0.05);
	});
}

static Ref<Resource> box_of(const CollisionPolygon2D &, const Vector2 &size) {
	Ref<RectangleShape2D> box;
	box.instantiate();
	box->set_size(size);
	return box;
}

static Ref<Resource> box_of(const CollisionPolygon3D &polygon, const Vector2 &size) {
	Ref<BoxShape3D> box;
	box.instantiate();
	box->set_size(Vector3(size.x, size.y, polygon.get_depth()));
	return box;
}

// A polygon is no one shape that could be asked about, so the box around it stands for it.
template <typename Polygon>
static void wake_around_polygon(const Polygon &polygon) {
	const PackedVector2Array points = polygon.get_polygon();
	if (points.is_empty()) {
		return;
	}
	Rect2 outline(points[0], Vector2());
	for (const Vector2 &point : points) {
		outline.expand_to(point);
	}
	wake_around(polygon, box_of(polygon, outline.size), outline.get_center());
}

void godot::wake_what_rests_on(const Array &shapes) {
	for (int64_t i = 0; i < shapes.size(); i++) {
		Node *node = as_node(shapes[i]);
		if (!node || !node->is_inside_tree() || bool(node->get(TW_NAME("disabled")))) {
			continue;
		}
		with_2d_or_3d<CollisionShape2D, CollisionShape3D>(
				node, [](auto &shape) { wake_around(shape, shape.get_shape()); });
		with_2d_or_3d<CollisionPolygon2D, CollisionPolygon3D>(
				node, [](auto &polygon) { wake_around_polygon(polygon); });
	}
}
