/*
 * Widens the collision mask of a body or an area so that it meets a given body or group. The
 * resulting mask is noted as metadata, by which is_ours() knows it again when a later call wants
 * to widen it further.
 */
#include "noticing.hpp"

#include "either.hpp"

#include "design/addon_script.hpp"
#include "design/name.hpp"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>

using namespace godot;

static AddonScript layers_script("res://addons/tarnwick/runtime/tarnwick_layers.gd");

static constexpr uint32_t default_mask = 1;

static bool is_ours(const Node *noticing, uint32_t mask) {
	return mask == default_mask || noticing->get_meta(TW_NAME("tarnwick_mask"), 0) == Variant(mask);
}

void godot::notice_body(Node *noticing, Node *body) {
	uint32_t layers = 0;
	with_either<CollisionObject2D, CollisionObject3D>(
			body, [&](auto &object) { layers = object.get_collision_layer(); });
	with_either<CollisionObject2D, CollisionObject3D>(noticing, [&](auto &object) {
		const uint32_t mask = object.get_collision_mask();
		// With mask 1 and layers 4 nothing is shared, so 5 is set and noted; layers 2 then make it
		// 7. One shared layer is enough to leave the mask alone.
		if (!(mask & layers) && is_ours(noticing, mask)) {
			object.set_collision_mask(mask | layers);
			noticing->set_meta(TW_NAME("tarnwick_mask"), mask | layers);
		}
	});
}

void godot::notice_group(Node *noticing, const StringName &group) {
	with_either<CollisionObject2D, CollisionObject3D>(noticing, [&](auto &object) {
		const uint32_t mask = object.get_collision_mask();
		Array noticed = noticing->get_meta(TW_NAME("tarnwick_noticed"), Array());
		// A group noted before goes to the script again only when the mask is back at 1.
		if (!noticing->is_inside_tree() || !is_ours(noticing, mask) || (mask != default_mask && noticed.has(group))) {
			return;
		}
		layers_script.call(TW_NAME("notice"), noticing, group);
		// While the mask is still 1 the group isn't noted, so the next call asks the script again.
		if (object.get_collision_mask() != default_mask) {
			noticed.push_back(group);
			noticing->set_meta(TW_NAME("tarnwick_noticed"), noticed);
			noticing->set_meta(TW_NAME("tarnwick_mask"), object.get_collision_mask());
		}
	});
}
