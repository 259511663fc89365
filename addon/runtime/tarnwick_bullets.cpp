/*
 * Fires bullets and flies them, and plays their shot sounds. fire() hangs a hidden child with this
 * script under a new bullet and gives it a dictionary of data; the child's _ready puts the bullet
 * in place, and each physics step then runs fly(). That deals with contacts through meet(), steers
 * through homed() and moves the bullet. The dictionary is shared by reference all along this path,
 * so what one step writes, such as the way or the remaining pierces, is there for the next.
 */
#include "hurt_box.hpp"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/physics_direct_space_state2d.hpp>
#include <godot_cpp/classes/physics_direct_space_state3d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters2d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>
#include <script/cpp_script.hpp>

#include <memory>

using namespace godot;

namespace {

const char *path = "res://addons/tarnwick/runtime/tarnwick_bullets.gd";

// Bullets fly in a plane: the world in 2D, the ground in 3D.
Vector2 flat(const Variant &p_vector) {
	// Height is dropped in 3D: (3, 1, -2) becomes (3, -2).
	return p_vector.get_type() == Variant::VECTOR2 ? Vector2(p_vector)
												   : Vector2(Vector3(p_vector).x, Vector3(p_vector).z);
}

// The unnamed first argument only picks the overload, so that templates can use one call for 2D
// and 3D.
Vector2 in_world(const Node2D *, const Vector2 &p_way) {
	return p_way;
}

Vector3 in_world(const Node3D *, const Vector2 &p_way) {
	return Vector3(p_way.x, 0, p_way.y);
}

void point(Node2D *p_bullet, const Vector2 &p_way) {
	p_bullet->set_global_rotation(p_way.angle());
}

void point(Node3D *p_bullet, const Vector2 &p_way) {
	// A node faces -Z when its yaw is 0. For the way (1, 0) this gives -90 degrees, which turns -Z
	// to +X.
	p_bullet->set_global_rotation(Vector3(0, std::atan2(-p_way.x, -p_way.y), 0));
}

Dictionary cast_ray(Node2D *p_bullet, const Vector2 &p_from, const Vector2 &p_to) {
	return p_bullet->get_world_2d()->get_direct_space_state()->intersect_ray(
			PhysicsRayQueryParameters2D::create(p_from, p_to, p_bullet->get("collision_mask")));
}

Dictionary cast_ray(Node3D *p_bullet, const Vector3 &p_from, const Vector3 &p_to) {
	return p_bullet->get_world_3d()->get_direct_space_state()->intersect_ray(
			PhysicsRayQueryParameters3D::create(p_from, p_to, p_bullet->get("collision_mask")));
}

// Starts with the node itself and climbs, so touching a part of a character counts as touching the
// character. Null when nothing up to the root is in the group.
Node *member_around(Node *p_node, const StringName &p_group) {
	while (p_node && !p_node->is_in_group(p_group)) {
		p_node = p_node->get_parent();
	}
	return p_node;
}

void strike(Node *p_victim, const Dictionary &p_data) {
	if (Node *hurt_box = hurt_box_of(p_victim)) {
		// The shooter may have been freed while the bullet flew; get_validated_object() then gives
		// null instead of a dangling pointer.
		hurt_box->call("take_hit", p_data["damage"], p_data["shooter"].get_validated_object());
	} else if (Object *machine = machine_around(p_victim); machine && !StringName(p_data["event"]).is_empty()) {
		machine->call("send_event", p_data["event"], p_data["damage"]);
	}
}

// False when there is none left.
bool use_up(Dictionary &r_data, const char *p_what) {
	const int64_t left = r_data[p_what];
	// Stops at 0. With pierce at 2 the calls give true, true and false, so the bullet strikes
	// three victims and ends at the third.
	r_data[p_what] = MAX(left, int64_t(1)) - 1;
	return left > 0;
}

template <typename Bullet>
Vector2 bounced(Bullet *p_bullet, const Vector2 &p_way, double p_step) {
	// An area tells of a wall some steps after it has touched it.
	const auto step = in_world(p_bullet, p_way * p_step);
	// The ray starts three steps back because the bullet may already be inside the wall, where a
	// ray wouldn't find its surface. With a step of 10 it runs from 30 behind to 600 ahead.
	const Dictionary hit =
			cast_ray(p_bullet, p_bullet->get_global_position() - step * 3, p_bullet->get_global_position() + step * 60);
	const Vector2 normal = hit.is_empty() ? Vector2() : flat(hit["normal"]);
	// Without a hit, or with a normal that points straight up and flattens to zero, the bullet
	// turns back the way it came.
	return normal.is_zero_approx() ? -p_way : p_way.bounce(normal.normalized());
}

// Deals with what the bullet has newly touched. False when that is its end.
template <typename Bullet>
bool meet(Bullet *p_bullet, Dictionary &r_data, double p_step) {
	// Only areas have this method, and they can't be asked for overlaps while monitoring is off.
	// Any other bullet flies on without touching anything here.
	if (!p_bullet->has_method("get_overlapping_areas") || !p_bullet->get("monitoring")) {
		return true;
	}
	// A Variant remembers the object's id, so it can still tell whether the bullet exists after
	// strike() has run code that may free it.
	const Variant bullet = p_bullet;
	const Array bodies = p_bullet->call("get_overlapping_bodies");
	Array touched;
	touched.append_array(bodies);
	touched.append_array(p_bullet->call("get_overlapping_areas"));
	// What was already touched in the last step is skipped below, so a contact counts when it
	// begins and not in each step that it lasts.
	const Array before = r_data["touched"];
	r_data["touched"] = touched;
	// An Array is a reference: pushing to this one also changes the one in r_data.
	Array struck = r_data["struck"];
	for (const Variant &entry : touched) {
		Node *other = Object::cast_to<Node>(entry.get_validated_object());
		Node *shooter = Object::cast_to<Node>(r_data["shooter"].get_validated_object());
		if (!other || before.has(entry) || other == shooter) {
			continue;
		}
		// Victims are remembered by id for the whole flight, so one with several bodies or areas
		// is struck once.
		if (Node *victim = member_around(other, r_data["group"])) {
			if (victim == shooter || struck.has(victim->get_instance_id())) {
				continue;
			}
			struck.push_back(victim->get_instance_id());
			strike(victim, r_data);
			// The order matters: the bullet must be known to exist before it is asked anything,
			// and a pierce is used up only if it can fly on.
			if (!bullet.get_validated_object() || !p_bullet->is_inside_tree() || !use_up(r_data, "pierce")) {
				return false;
			}
		} else if (bodies.has(entry)) {
			// Only a body outside the group is a wall; an area outside it is flown through. The
			// new way is stored before a bounce is used up.
			r_data["way"] = bounced(p_bullet, r_data["way"], p_step);
			return use_up(r_data, "bounces");
		}
	}
	return true;
}

Vector2 homed(const Node *p_bullet, const Dictionary &p_data, double p_delta) {
	const Vector2 way = p_data["way"];
	// The most it may turn in this step, in radians: homing 3 at 60 steps a second allows 0.05.
	const double most = double(p_data["homing"]) * p_delta;
	if (!(most > 0)) {
		return way;
	}
	const Vector2 here = flat(p_bullet->get("global_position"));
	// An offset from the bullet, not a place. Zero stands for nothing found yet.
	Vector2 nearest;
	for (const Variant &entry : p_bullet->get_tree()->get_nodes_in_group(p_data["group"])) {
		const Variant place = entry.get_validated_object()->get("global_position");
		if (place.get_type() != Variant::NIL &&
				(nearest == Vector2() || here.distance_to(flat(place)) < nearest.length())) {
			nearest = flat(place) - here;
		}
	}
	// The clamp keeps the sign, so it turns towards the target by the shorter side, and no further
	// than the target's direction.
	return nearest == Vector2() ? way : way.rotated(CLAMP(double(way.angle_to(nearest)), -most, most));
}

// Contacts come first, so that homing starts from a way that has already bounced, and the move
// uses the result of both. The bullet ends when meet() says so or its seconds run out.
template <typename Bullet>
void fly(Node *p_node, Dictionary p_data, double p_delta) {
	Bullet *bullet = Object::cast_to<Bullet>(p_node);
	if (!bullet || bullet->is_queued_for_deletion()) {
		return;
	}
	const Variant held = bullet;
	const double step = double(p_data["speed"]) * p_delta;
	p_data["seconds"] = double(p_data["seconds"]) - p_delta;
	if (!meet(bullet, p_data, step) || !(double(p_data["seconds"]) > 0)) {
		// meet() can return false because the bullet is already gone, and it must not be freed
		// twice.
		if (held.get_validated_object()) {
			bullet->queue_free();
		}
		return;
	}
	const Vector2 way = homed(bullet, p_data, p_delta);
	p_data["way"] = way;
	bullet->set_global_position(bullet->get_global_position() + in_world(bullet, way * step));
	point(bullet, way);
}

// A scene that starts, or comes back into the tree, takes no children until the end of the frame.
void join(Node *p_parent, Node *p_node) {
	// The ids are taken first because add_child() runs scripts that may free the node.
	const uint64_t parent = p_parent->get_instance_id();
	const uint64_t node = p_node->get_instance_id();
	if (p_parent->is_node_ready()) {
		p_parent->add_child(p_node);
	}
	if (ObjectDB::get_instance(node) && !p_node->get_parent()) {
		// Goes by ids, as either node may be freed before the deferred call comes.
		Scripts::load(path)->call_deferred("_join", parent, node);
	}
}

// A global position needs the tree, so the start waits in the data until _ready. That calls this
// for both kinds, and the one that doesn't fit does nothing.
template <typename Bullet>
void take_off(Node *p_node, const Dictionary &p_data) {
	if (Bullet *bullet = Object::cast_to<Bullet>(p_node)) {
		bullet->set_global_position(p_data["from"]);
		point(bullet, p_data["way"]);
	}
}

Node *fire(PackedScene *p_scene, Node *p_parent, const Variant &p_position, double p_angle, const Dictionary &p_data) {
	Node *bullet = p_scene->instantiate();
	// Only a 2D or 3D root can fly. Another one is freed here, as nobody else holds it, and the
	// caller gets null.
	if (!Object::cast_to<Node2D>(bullet) && !Object::cast_to<Node3D>(bullet)) {
		if (bullet) {
			memdelete(bullet);
		}
		return nullptr;
	}
	// Each bullet counts down its own pierces, bounces and seconds, so it can't share the caller's
	// dictionary.
	Dictionary data = p_data.duplicate();
	data["from"] = p_position;
	data["way"] = Vector2(std::cos(p_angle), std::sin(p_angle));
	data["touched"] = Array();
	data["struck"] = Array();
	Node *flight = memnew(Node);
	flight->set_script(Scripts::load(path));
	flight->set("data", data);
	// The data must be set by now, since _ready reads it once join() brings both into the tree. As
	// an internal child, the flight is left out of get_children() by default.
	bullet->add_child(flight, false, Node::INTERNAL_MODE_BACK);
	join(p_parent, bullet);
	return bullet;
}

// By the ids of their players.
using Sounds = std::vector<uint64_t>;

// At most three players of the same stream sound together; a fourth shot is silent. Ids of players
// that have finished and been freed are dropped at each call.
void play_shot_sound(Sounds &r_sounds, SceneTree *p_tree, const Variant &p_stream, const StringName &p_bus) {
	constexpr int most_together = 3;
	Sounds playing;
	int copies = 0;
	for (const uint64_t id : r_sounds) {
		if (const Object *player = ObjectDB::get_instance(id)) {
			playing.push_back(id);
			copies += player->get("stream") == p_stream;
		}
	}
	r_sounds = playing;
	if (copies >= most_together) {
		return;
	}
	Node *player = Object::cast_to<Node>(ClassDB::instantiate("AudioStreamPlayer"));
	player->set("stream", p_stream);
	player->set("bus", p_bus);
	// Joining may be deferred, so the player starts by itself when it enters the tree.
	player->set("autoplay", true);
	player->connect("finished", Callable(player, "queue_free"));
	r_sounds.push_back(player->get_instance_id());
	join(p_tree->get_root(), player);
}

} // namespace

// Each bullet has a hidden child with this script, which flies it.
static const ScriptFile file(path, "", [](ScriptBuilder &script) {
	// Shared, so that the list outlives this builder and stays the same one between calls.
	const auto sounds = std::make_shared<Sounds>();

	script.extends("Node").variable("data");
	script.method(D_METHOD("_ready"), [](Node *self) {
		take_off<Node2D>(self->get_parent(), self->get("data"));
		take_off<Node3D>(self->get_parent(), self->get("data"));
	});
	script.method(D_METHOD("_physics_process", "delta"), [](Node *self, double delta) {
		Node *bullet = self->get_parent();
		(Object::cast_to<Node2D>(bullet) ? fly<Node2D> : fly<Node3D>)(bullet, self->get("data"), delta);
	});

	script.static_method(D_METHOD("fire", "scene", "parent", "position", "angle", "data"),
			[](PackedScene *scene, Node *parent, const Variant &position, double angle, const Dictionary &data) {
				return fire(scene, parent, position, angle, data);
			});
	script.static_method(D_METHOD("remove", "bullet"), [](Node *bullet) { bullet->queue_free(); });
	script.static_method(D_METHOD("play_shot_sound", "tree", "stream", "bus"),
			[sounds](SceneTree *tree, const Variant &stream, const StringName &bus) {
				play_shot_sound(*sounds, tree, stream, bus);
			});
	script.static_method(
			D_METHOD("_hurt_box_of", "node"), [](Node *node) { return node ? hurt_box_of(node) : nullptr; });
	script.static_method(D_METHOD("_join", "parent_id", "node_id"), [](uint64_t parent_id, uint64_t node_id) {
		Node *parent = Object::cast_to<Node>(ObjectDB::get_instance(parent_id));
		Node *node = Object::cast_to<Node>(ObjectDB::get_instance(node_id));
		if (parent && node) {
			parent->add_child(node);
		} else if (node) {
			// With its parent gone nobody would own the node, and it would leak.
			node->queue_free();
		}
	});
});
