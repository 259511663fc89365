/*
 * Gives a character sight and the memory of one target. Each physics step adds to unseen_for and
 * then calls look(), which asks nearest_in_sight() for something to hold on to. A sighting goes
 * through deal_with(), which renews the memory, while a failed look drops a target that is too old
 * or freed. All state lives in the script's variables on the node, read and written by name.
 * Position, facing and physics world come from the parent, so under a parent that is neither 2D
 * nor 3D nothing is seen.
 */
#include "forward.hpp"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/physics_direct_space_state2d.hpp>
#include <godot_cpp/classes/physics_direct_space_state3d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters2d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

namespace {

// The ground that both stand on isn't in the way.
Vector3 eyes_of(const Node3D *p_node) {
	return p_node->get_global_position() + Vector3(0, 1, 0);
}
Vector2 eyes_of(const Node2D *p_node) {
	return p_node->get_global_position();
}

// Of both ends only the far one may have a body there: what is looked at.
bool line_is_clear(const Node *p_spot, const Variant &p_from, const Variant &p_to, const Object *p_thing,
		uint32_t p_walls, const TypedArray<RID> &p_through) {
	// A spot that is neither 2D nor 3D casts no ray, so this stays empty and the line counts as
	// clear.
	Dictionary hit;
	if (const Node2D *flat = Object::cast_to<Node2D>(p_spot)) {
		hit = flat->get_world_2d()->get_direct_space_state()->intersect_ray(
				PhysicsRayQueryParameters2D::create(p_from, p_to, p_walls, p_through));
	} else if (const Node3D *solid = Object::cast_to<Node3D>(p_spot)) {
		hit = solid->get_world_3d()->get_direct_space_state()->intersect_ray(
				PhysicsRayQueryParameters3D::create(p_from, p_to, p_walls, p_through));
	}
	return hit.is_empty() || hit["collider"] == Variant(p_thing);
}

// How far away it is, and infinitely far when it can't be seen.
template <typename Place, typename Collider>
double sight_of(Object *p_senses, const Place *p_body, const Place *p_thing) {
	const auto way = p_thing->get_global_position() - p_body->get_global_position();
	// view_angle is the whole cone: 120 degrees allows 60 to either side of forward.
	const double half_cone = Math::deg_to_rad(double(p_senses->get("view_angle")) / 2);
	const double distance = way.length();
	// At distance 0 there is no direction to measure, so the angle is left out. The 0.0001 keeps
	// rounding from hiding a thing at the very edge, such as one straight behind when view_angle
	// is 360. In 2D angle_to() has a sign, hence the abs().
	if (distance > double(p_senses->get("sight_range")) ||
			(distance > 0 && std::abs(forward_of(p_body).angle_to(way)) > half_cone + 0.0001)) {
		return Math::INF;
	}
	// The ray starts at the character itself, whose own body could otherwise block its view.
	TypedArray<RID> through;
	if (const Collider *own = Object::cast_to<Collider>(p_body)) {
		through.push_back(own->get_rid());
	}
	const uint32_t walls = uint32_t(int64_t(p_senses->get("walls")));
	return line_is_clear(p_body, eyes_of(p_body), eyes_of(p_thing), p_thing, walls, through) ? distance : Math::INF;
}

double sight_of(Node *p_senses, Node *p_thing) {
	if (!p_thing->is_inside_tree()) {
		return Math::INF;
	}
	Node *body = p_senses->get_parent();
	const Node2D *flat = Object::cast_to<Node2D>(body);
	const Node2D *flat_thing = Object::cast_to<Node2D>(p_thing);
	// Both must have the same dimension: a 3D character never sees a 2D thing.
	if (flat && flat_thing) {
		return sight_of<Node2D, CollisionObject2D>(p_senses, flat, flat_thing);
	}
	const Node3D *solid = Object::cast_to<Node3D>(body);
	const Node3D *solid_thing = Object::cast_to<Node3D>(p_thing);
	return solid && solid_thing ? sight_of<Node3D, CollisionObject3D>(p_senses, solid, solid_thing) : Math::INF;
}

// Goes by the instance id, so a freed target gives null although the variable still isn't Nil.
// look() tells a freed target from no target by that difference.
Node *target_of(Object *p_senses) {
	return Object::cast_to<Node>(ObjectDB::get_instance(p_senses->get("target").operator ObjectID()));
}

// It stays with what it has noticed for as long as it sees it.
Node *nearest_in_sight(Node *p_senses) {
	Node *nearest = target_of(p_senses);
	if (nearest && sight_of(p_senses, nearest) < Math::INF) {
		return nearest;
	}
	nearest = nullptr;
	double distance = Math::INF;
	const Array watched = p_senses->get_tree()->get_nodes_in_group(p_senses->get("watch_group"));
	for (int64_t i = 0; i < watched.size(); i++) {
		Node *thing = Object::cast_to<Node>(watched[i]);
		// The character may be in the group that it watches, and would then find itself at
		// distance 0.
		const double sight = thing == p_senses->get_parent() ? Math::INF : sight_of(p_senses, thing);
		// Unseen things are at INF, which is not less than INF, so the answer stays null when
		// nothing is in sight. Of two at the same distance the first in the group's order wins.
		if (sight < distance) {
			nearest = thing;
			distance = sight;
		}
	}
	return nearest;
}

// It sees the thing, or somebody told it.
void deal_with(Node *p_senses, Node *p_thing, bool p_sees) {
	// Both are worked out before the variables below are overwritten, or no change could be told.
	const bool is_new = target_of(p_senses) != p_thing;
	const bool is_back = p_sees && !p_senses->get("can_see_target").booleanize();
	p_senses->set("target", p_thing);
	p_senses->set("can_see_target", p_sees);
	p_senses->set("unseen_for", 0.0);
	p_senses->set("last_known_position", p_thing->get("global_position"));
	p_senses->set("last_lost_position", Variant());
	// Sent last, so that listeners find the new state. A target that notice() made known has sent
	// "spotted" with can_see_target false, so its first real sighting sends "seen_again".
	if (is_new || is_back) {
		p_senses->emit_signal(is_new ? "spotted" : "seen_again", p_thing);
	}
}

void look(Node *p_senses) {
	if (Node *seen = nearest_in_sight(p_senses)) {
		deal_with(p_senses, seen, true);
		return;
	}
	p_senses->set("can_see_target", false);
	const double remember_for = p_senses->get("remember_for");
	const bool forgets = remember_for > 0 && double(p_senses->get("unseen_for")) >= remember_for;
	// The Nil test makes "lost" go out once for each target; without it every look with nobody in
	// sight would send it again. A freed target is lost at once, whatever remember_for says.
	if (p_senses->get("target").get_type() != Variant::NIL && (forgets || !target_of(p_senses))) {
		p_senses->set("target", Variant());
		p_senses->set("last_lost_position", p_senses->get("last_known_position"));
		p_senses->set("last_known_position", Variant());
		p_senses->emit_signal("lost");
	}
}

} // namespace

// The senses of the character that it is a child of.
static const ScriptFile file("res://addons/tarnwick/runtime/senses.gd", "", [](ScriptBuilder &script) {
	script.extends("Node")
			.exported(PropertyInfo(Variant::STRING_NAME, "watch_group"), StringName("player"))
			// In metres in 3D, in pixels in 2D.
			.exported(PropertyInfo(Variant::FLOAT, "sight_range"), 10.0)
			.exported(PropertyInfo(Variant::FLOAT, "view_angle", PROPERTY_HINT_RANGE, "0,360,1,degrees"), 120.0)
			// What it can't see through.
			.exported(PropertyInfo(Variant::INT, "walls", PROPERTY_HINT_LAYERS_3D_PHYSICS), 1)
			// Seconds. 0 never forgets.
			.exported(PropertyInfo(Variant::FLOAT, "remember_for"), 3.0)
			// 0 is deaf.
			.exported(PropertyInfo(Variant::FLOAT, "hearing_range"), 15.0);
	script.variable("target")
			.variable("can_see_target", false)
			.variable("unseen_for", 0.0)
			// Nil once it has given up.
			.variable("last_known_position")
			.variable("last_lost_position")
			.variable("last_heard_position");
	script.signal(MethodInfo("spotted", PropertyInfo(Variant::OBJECT, "seen")))
			.signal(MethodInfo("seen_again", PropertyInfo(Variant::OBJECT, "seen")))
			.signal(MethodInfo("lost"));

	script.method(D_METHOD("has_a_target"), [](Object *self) { return target_of(self) != nullptr; });
	// look() drops the target once unseen_for reaches remember_for, so seconds should stay below a
	// remember_for that isn't 0.
	script.method(D_METHOD("has_lost_it", "seconds"), [](Object *self, double seconds) {
		return target_of(self) && !self->get("can_see_target").booleanize() &&
				double(self->get("unseen_for")) >= seconds;
	});
	script.method(D_METHOD("look_now"), [](Node *self) { look(self); });
	script.method(D_METHOD("notice", "target"), [](Node *self, Node *target) {
		// A target that it already has is left alone, as deal_with() would mark it as unseen and
		// restart its memory.
		if (target && target != target_of(self)) {
			deal_with(self, target, false);
		}
	});
	// Who has nobody to deal with goes to look, as if it had lost somebody there.
	script.method(D_METHOD("hear", "position"), [](Node *self, const Variant &position) {
		self->set("last_heard_position", position);
		if (!target_of(self)) {
			self->set("last_lost_position", position);
		}
	});
	script.static_method(
			D_METHOD("line_is_clear", "spot", "from", "to", "danger", "mask", "exclude"),
			[](Node *spot, const Variant &from, const Variant &to, Object *danger, int64_t mask, const Array &exclude) {
				return line_is_clear(spot, from, to, danger, uint32_t(mask), TypedArray<RID>(exclude));
			},
			Array());

	script.method(D_METHOD("_ready"), [](Node *self) { self->add_to_group("tarnwick_hearing"); });
	script.method(D_METHOD("_physics_process", "delta"), [](Node *self, double delta) {
		// Time is added before the look, so that a sighting can put it back to 0 within the same
		// step.
		self->set("unseen_for", double(self->get("unseen_for")) + delta);
		look(self);
	});
});
