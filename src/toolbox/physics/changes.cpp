#include "changes.hpp"

#include "collision_shapes.hpp"
#include "toolbox/gameplay/tile_cells.hpp"
#include "toolbox/nodes/dimensions.hpp"
#include "waking.hpp"

#include "base/nodes.hpp"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/circle_shape2d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/physics_server2d.hpp>
#include <godot_cpp/classes/physics_server3d.hpp>

#include <set>

using namespace godot;

// What was changed since the last question, by instance id. The next physics step makes it good by itself.
static std::set<uint64_t> changed;
static uint64_t step_to_come = 0;

static void note(const Node *node) {
	const uint64_t step = Engine::get_singleton()->get_physics_frames();
	if (std::exchange(step_to_come, step) != step) {
		changed.clear();
	}
	changed.insert(node->get_instance_id());
}

void godot::about_to_leave(Node *node, double seconds) {
	wake_what_rests_on(ground_in(node), seconds);
	if (!(seconds > 0)) {
		note(node);
	}
}

void godot::about_to_change(TileMapLayer &layer, const Rect2i &cells) {
	wake_what_rests_in(layer, box_around(layer, cells));
	note(&layer);
}

void godot::about_to_change(GridMap &grid, const Vector3i &cell) {
	wake_what_rests_in(grid, box_around(grid, cell));
}

// A character is moved by its next step only, and has then come all that way in it, through whatever lies between. As a
// static body it is there at once.
template <typename Server, typename Body>
static void put_there(const Body &body) {
	Server *server = Server::get_singleton();
	const RID rid = body.get_rid();
	if (server->body_get_mode(rid) == Server::BODY_MODE_KINEMATIC) {
		server->body_set_mode(rid, Server::BODY_MODE_STATIC);
		server->body_set_state(rid, Server::BODY_STATE_TRANSFORM, body.get_global_transform());
		server->body_set_mode(rid, Server::BODY_MODE_KINEMATIC);
	}
}

static void catch_up_with(Node *node) {
	with_2d_or_3d<CollisionObject2D, CollisionObject3D>(node, [](auto &object) { object.force_update_transform(); });
	if (const CharacterBody2D *flat = Object::cast_to<CharacterBody2D>(node)) {
		put_there<PhysicsServer2D>(*flat);
	} else if (const CharacterBody3D *solid = Object::cast_to<CharacterBody3D>(node)) {
		put_there<PhysicsServer3D>(*solid);
	} else if (TileMapLayer *layer = Object::cast_to<TileMapLayer>(node)) {
		layer->update_internals();
	}
	for (int32_t i = 0; i < node->get_child_count(true); i++) {
		catch_up_with(node->get_child(i, true));
	}
}

void godot::catch_up_with_changes() {
	if (changed.empty()) {
		return;
	}
	const std::set<uint64_t> late = std::exchange(changed, {});
	if (step_to_come != Engine::get_singleton()->get_physics_frames()) {
		return;
	}
	for (const uint64_t id : late) {
		Node *node = node_by_id(id);
		if (node && node->is_inside_tree()) {
			catch_up_with(node);
		}
	}
	// New shapes can be met once the engine lets go of any other.
	Ref<CircleShape2D>().instantiate();
}
