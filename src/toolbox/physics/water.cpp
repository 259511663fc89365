/*
 * Finds the water that somebody may be in and measures how deep he is in it, in 2D and 3D alike.
 * Water::find() turns a setting into a list of monitoring areas, or into a trouble and the node to
 * blame, which words_for() puts into words. find_dip() takes one area, lets is_in() decide who is
 * inside and fill in both bounds, and measures from the top of the water's bounds.
 */
#include "water.hpp"

#include "bounds.hpp"
#include "collision_masks.hpp"
#include "occupants.hpp"
#include "toolbox/nodes/dimensions.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/nodes/groups.hpp"

#include "base/name.hpp"
#include "kind/readers.hpp"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/physics_body2d.hpp>
#include <godot_cpp/classes/physics_body3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

using namespace godot;

static bool is_area(Node *node) {
	return with_2d_or_3d<Area2D, Area3D>(node, [](auto &) {});
}

static bool is_monitoring(Node *node) {
	bool answer = false;
	with_2d_or_3d<Area2D, Area3D>(node, [&](auto &area) { answer = area.is_monitoring(); });
	return answer;
}

Node *godot::water_area_of(Node *node) {
	if (!node || is_area(node)) {
		return node;
	}
	return first_child(
			node, [](Node *child) { return is_area(child) && child->is_in_group(TW_NAME("water")); }, true);
}

// Such a level may get its water yet.
static bool is_in_unready_level(const Node *node) {
	const Node *level = node->is_inside_tree() ? node->get_tree()->get_current_scene() : nullptr;
	return level && !level->is_node_ready();
}

Water Water::find(TWMachineBase *machine, Node *who, const NodePath &water_path) {
	const auto none = [who](Trouble trouble, Node *named) {
		Water water;
		// Leans on the order of the enum: NONE_THERE and NO_WATER may pass once the level is
		// ready, so until then they count as no trouble, with no areas. NOT_MONITORING and
		// NO_PLACE are told at once.
		water.trouble = trouble <= NO_WATER && is_in_unready_level(who) ? NO_TROUBLE : trouble;
		water.named = named;
		return water;
	};
	if (!as_class<Node2D>(who) && !as_class<Node3D>(who)) {
		return none(NO_PLACE, who);
	}
	Water found;
	if (water_path.is_empty()) {
		each_in_group(machine->tree_around(machine), TW_NAME("water"), [&](Node *area) {
			// Areas that don't monitor are passed over in silence here, so a level with no others
			// ends as NONE_THERE, not as NOT_MONITORING.
			if (is_monitoring(area)) {
				found.areas.push_back(area);
			}
		});
		return found.areas.is_empty() ? none(NONE_THERE, nullptr) : found;
	}
	Node *named = node_of(machine, water_path);
	Node *area = water_area_of(named);
	// Null passes through water_area_of(), so a path to nothing ends here too, with `named` null.
	if (!area) {
		return none(NO_WATER, named);
	}
	if (!is_monitoring(area)) {
		return none(NOT_MONITORING, area);
	}
	found.areas.push_back(area);
	return found;
}

String Water::words_for(int32_t trouble, const Node *node) {
	switch (trouble) {
		case NONE_THERE:
			return "there is no water in the level. Water is an Area2D or Area3D in the group water, as a Terrain's lake or sea is. Put your own water's Area in the group water, or pick it under Water.";
		case NO_WATER:
			return vformat(
					"%s is not water and holds none. Pick an Area2D or Area3D under Water, or a Terrain with a lake or sea.",
					node ? String(node->get_name()) : String("Water points at nothing, so it"));
		case NOT_MONITORING:
			return vformat("%s has Monitoring off, so it cannot tell who is in it. Tick Monitoring on it.",
					node ? String(node->get_name()) : String("the water"));
		case NO_PLACE:
			return vformat("%s, so it is never in the water. Pick a 2D or 3D node under Who.",
					node ? vformat("%s has no place in the world", node->get_name()) : String("Who points at nothing"));
		default:
			return String();
	}
}

// The answer has the bounds of both.
template <typename N, typename CollisionObject, typename Body, typename Area, typename Box>
static bool is_in(Node *who, Area &water, Box &r_who, Box &r_water) {
	CollisionObject *object = as_class<CollisionObject>(who);
	if (!object) {
		// Without a collision object just the position counts. The box keeps its size of 0, so
		// feet and head come out equally deep.
		const N *placed = as_class<N>(who);
		if (placed) {
			r_who.position = placed->get_global_position();
		}
		return placed && find_bounds(water, r_water) && r_water.has_point(r_who.position);
	}
	// An area reports just those bodies whose layer its mask covers, so a body that it would miss
	// goes to notice_body() before is_in_area() is asked.
	if (!(water.get_collision_mask() & object->get_collision_layer()) && as_class<Body>(object)) {
		notice_body(&water, object);
	}
	// Measuring is dear, and nearly everybody is on dry land.
	if (!is_in_area(water, object)) {
		return false;
	}
	r_who.position = object->get_global_position();
	find_bounds(*object, r_who);
	return find_bounds(water, r_water);
}

bool godot::find_dip(Node *who, Node *water, Dip &r_dip) {
	if (Area2D *flat = as_class<Area2D>(water)) {
		Rect2 body, lake;
		if (!is_in<Node2D, CollisionObject2D, PhysicsBody2D>(who, *flat, body, lake)) {
			return false;
		}
		const double surface = lake.position.y;
		// With the surface at y 100, a body from 90 to 130 has its feet at 30 and its head at -10.
		r_dip = { body.get_end().y - surface, body.position.y - surface };
		return true;
	}
	Area3D *solid = as_class<Area3D>(water);
	AABB body, lake;
	if (!solid || !is_in<Node3D, CollisionObject3D, PhysicsBody3D>(who, *solid, body, lake)) {
		return false;
	}
	const double surface = lake.get_end().y;
	// Here y grows upwards: with the surface at 4, a body from 3 to 5 has its feet at 1 and its
	// head at -1.
	r_dip = { surface - body.position.y, surface - body.get_end().y };
	return true;
}
