#include "changes.hpp"

#include "casting.hpp"
#include "collision_shapes.hpp"

#include "kind/helper_of.hpp"
#include "machine/game_clock.hpp"
#include "toolbox/gameplay/tile_cells.hpp"
#include "toolbox/motion/placing.hpp"
#include "toolbox/nodes/properties.hpp"
#include "waking.hpp"

#include <godot_cpp/classes/physics_body2d.hpp>
#include <godot_cpp/classes/physics_body3d.hpp>
#include <godot_cpp/classes/physics_server2d.hpp>
#include <godot_cpp/classes/physics_server3d.hpp>

#include <algorithm>
#include <map>
#include <set>

using namespace godot;

// What was changed since the last question, by instance id, and the physics step that will make it good by itself.
static std::set<uint64_t> changed;
static int64_t made_good_by = 0;

static bool is_made_good() {
	return frames_lived_since(made_good_by - 1) > is_physics_frame();
}

void godot::expect_changes_in(Node *node) {
	if (is_made_good()) {
		changed.clear();
	}
	made_good_by = physics_frame() + !is_physics_frame();
	changed.insert(node->get_instance_id());
}

void godot::about_to_leave(Node *node, double seconds) {
	wake_what_rests_on(ground_in(node), seconds);
	if (!(seconds > 0)) {
		expect_changes_in(node);
	}
}

void godot::about_to_travel(Node *node) {
	if (Object::cast_to<StaticBody2D>(node) || Object::cast_to<StaticBody3D>(node)) {
		about_to_leave(node, Math::INF);
	}
}

bool godot::concerns_physics(const StringName &property) {
	constexpr const char *of_concern[] = { "position", "global_position", "rotation", "rotation_degrees",
		"global_rotation", "global_rotation_degrees", "scale", "transform", "global_transform", "disabled", "shape",
		"polygon", "process_mode", "collision_layer", "collision_enabled", "use_collision" };
	const String name = property_named(property)->whole;
	return std::any_of(std::begin(of_concern), std::end(of_concern), [&](const char *other) { return name == other; });
}

void godot::about_to_set(Node *node, const StringName &property, double seconds) {
	if (concerns_physics(property)) {
		about_to_leave(node, seconds);
	}
}

// The parts of maps that were changed since the last physics frame, as the maps measure them. A machine may lay
// thousands of tiles in a frame, so they are looked at together.
static std::map<uint64_t, AABB> changed_parts;

static void note_part(Node &map, const AABB &part) {
	if (changed_parts.empty()) {
		in_next_physics_frame(map.get_tree(), map.get_tree(), "Wake what rested on tiles", [](SceneTree *) {
			for (const auto &[id, whole] : std::exchange(changed_parts, {})) {
				if (Node *changed_map = node_by_id(id)) {
					wake_what_rests_in(changed_map, whole);
				}
			}
		});
	}
	AABB &whole = changed_parts.try_emplace(map.get_instance_id(), part).first->second;
	whole = whole.merge(part);
}

void godot::about_to_change(TileMapLayer &layer, const Rect2i &cells) {
	note_part(layer, box_around(layer, cells));
	expect_changes_in(&layer);
}

void godot::about_to_change(GridMap &grid, const Vector3i &cell) {
	note_part(grid, box_around(grid, cell));
	expect_changes_in(&grid);
}

// A grid map takes its pieces out of the world at the end of the frame, and nobody can hurry it. So the shapes of those
// that have gone are switched off until then.
static void take_out_pieces(const GridMap &grid) {
	const auto part = changed_parts.find(grid.get_instance_id());
	if (part == changed_parts.end() || is_physics_telling()) {
		return;
	}
	constexpr int32_t most_shapes = 4096;
	Ref<BoxShape3D> box;
	box.instantiate();
	box->set_size(part->second.size);
	make_known(box);
	Ref<PhysicsShapeQueryParameters3D> query;
	query.instantiate();
	query->set_shape(box);
	query->set_transform(grid.get_global_transform() * Transform3D(Basis(), part->second.get_center()));
	PhysicsServer3D *server = PhysicsServer3D::get_singleton();
	for (const Variant &found : grid.get_world_3d()->get_direct_space_state()->intersect_shape(query, most_shapes)) {
		const Dictionary met = found;
		const Variant body = met[TW_NAME("rid")], shape = met[TW_NAME("shape")];
		if (object_in(met[TW_NAME("collider")]) == &grid) {
			const Transform3D place = server->call(TW_NAME("body_get_shape_transform"), body, shape);
			if (grid.get_cell_item(grid.local_to_map(place.origin)) == GridMap::INVALID_CELL_ITEM) {
				server->call(TW_NAME("body_set_shape_disabled"), body, shape, true);
			}
		}
	}
}

template <typename N, typename Server, typename Body>
static void catch_up_with(typename Casting<N>::CollisionObject &object, bool is_being_freed) {
	Server *server = Server::get_singleton();
	const RID rid = object.get_rid();
	object.force_update_transform();
	if (is_being_freed) {
		// It goes at the end of the frame, and is met no more.
		if (Object::cast_to<typename Casting<N>::Area>(&object)) {
			server->area_set_collision_layer(rid, 0);
		} else {
			server->body_set_collision_layer(rid, 0);
		}
	} else if (Object::cast_to<Body>(&object) && server->body_get_mode(rid) == Server::BODY_MODE_KINEMATIC) {
		// By itself it goes there in its next step, through whatever lies between. A static body is there at once.
		const Placing placing(&object);
		server->body_set_mode(rid, Server::BODY_MODE_STATIC);
		server->body_set_state(rid, Server::BODY_STATE_TRANSFORM, object.get_global_transform());
		server->body_set_mode(rid, Server::BODY_MODE_KINEMATIC);
	}
}

static void catch_up_with(Node *node, bool is_being_freed) {
	if (CollisionObject2D *flat = Object::cast_to<CollisionObject2D>(node)) {
		catch_up_with<Node2D, PhysicsServer2D, PhysicsBody2D>(*flat, is_being_freed);
	} else if (CollisionObject3D *solid = Object::cast_to<CollisionObject3D>(node)) {
		catch_up_with<Node3D, PhysicsServer3D, PhysicsBody3D>(*solid, is_being_freed);
	} else if (TileMapLayer *layer = Object::cast_to<TileMapLayer>(node)) {
		layer->update_internals();
	} else if (const GridMap *grid = Object::cast_to<GridMap>(node)) {
		take_out_pieces(*grid);
	}
	for (int32_t i = 0; i < node->get_child_count(true); i++) {
		catch_up_with(node->get_child(i, true), is_being_freed);
	}
}

void godot::make_known(const Ref<Resource> &shape) {
	if (!physics_runs_apart() || !is_physics_frame()) {
		return;
	}
	// It answers only once it has heard all that came before.
	Object *server = PhysicsServer3D::get_singleton();
	if (Object::cast_to<Shape2D>(shape.ptr())) {
		server = PhysicsServer2D::get_singleton();
	}
	server->call(TW_NAME("shape_get_data"), shape->get_rid());
}

void godot::catch_up_with_changes() {
	if (changed.empty()) {
		return;
	}
	const std::set<uint64_t> late = std::exchange(changed, {});
	if (is_made_good()) {
		return;
	}
	for (const uint64_t id : late) {
		Node *node = node_by_id(id);
		if (node && node->is_inside_tree()) {
			catch_up_with(node, node->is_queued_for_deletion());
		}
	}
	// New shapes can be met once the engine lets go of any other. And by the time that these are known, so is all else.
	Ref<CircleShape2D> flat;
	flat.instantiate();
	make_known(flat);
	Ref<SphereShape3D> solid;
	solid.instantiate();
	make_known(solid);
}

// A loaded scene is another at once.
static void catch_up_with_all(Node *scene) {
	expect_changes_in(scene);
	catch_up_with_changes();
}

static const NativeHelperEntry catch_up_entry("catch_up_with_changes", helper_of<&catch_up_with_all>);
