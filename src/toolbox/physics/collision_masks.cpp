#include "collision_masks.hpp"

#include "toolbox/nodes/dimensions.hpp"
#include "toolbox/nodes/groups.hpp"

#include "base/lasting.hpp"
#include "base/name.hpp"
#include "base/values.hpp"
#include "machine/game_clock.hpp"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>

#include <utility>

using namespace godot;

static bool is_ours(const Node *noticing, uint32_t mask) {
	return mask == default_mask || noticing->get_meta(TW_NAME("tarnwick_mask"), 0) == Variant(mask);
}

// Whatever has some: a grid or a CSG shape is neither an area nor a body.
static uint32_t layers_of(Node *node) {
	uint32_t layers = 0;
	if (!with_2d_or_3d<CollisionObject2D, CollisionObject3D>(
				node, [&](auto &object) { layers = object.get_collision_layer(); })) {
		layers = uint32_t(whole_part(node->get(TW_NAME("collision_layer"))));
	}
	return layers;
}

void godot::notice_body(Node *noticing, Node *body) {
	with_2d_or_3d<CollisionObject2D, CollisionObject3D>(noticing, [&](auto &object) {
		const uint32_t mask = object.get_collision_mask();
		const uint32_t layers = layers_of(body);
		if (!(mask & layers) && is_ours(noticing, mask)) {
			object.set_collision_mask(mask | layers);
			noticing->set_meta(TW_NAME("tarnwick_mask"), mask | layers);
		}
	});
}

bool godot::may_yet_notice(Node *noticing) {
	bool answer = false;
	with_2d_or_3d<CollisionObject2D, CollisionObject3D>(
			noticing, [&](auto &object) { answer = is_ours(noticing, object.get_collision_mask()); });
	return answer;
}

static bool misses_one_of(uint32_t mask, SceneTree *tree, const StringName &group) {
	bool misses = false;
	each_in_group(tree, group, [&](Node *member) { misses = misses || layers_of(member) & ~mask; });
	return misses;
}

static void ask_script(Node *noticing, const StringName &group) {
	addon::layers.call(TW_NAME("notice"), noticing, group);
	with_2d_or_3d<CollisionObject2D, CollisionObject3D>(noticing, [&](auto &object) {
		if (object.get_collision_mask() != default_mask) {
			noticing->set_meta(TW_NAME("tarnwick_mask"), object.get_collision_mask());
		}
	});
}

void godot::notice_group(Node *noticing, const StringName &group) {
	with_2d_or_3d<CollisionObject2D, CollisionObject3D>(noticing, [&](auto &object) {
		const uint32_t mask = object.get_collision_mask();
		// On the default mask it is asked in any case: it may have other ways to know who is meant, or will be.
		if (object.is_inside_tree() &&
				(mask == default_mask || (is_ours(noticing, mask) && misses_one_of(mask, object.get_tree(), group)))) {
			ask_script(noticing, group);
		}
	});
}

void godot::keep_noticing_group(Node *noticing, const StringName &group) {
	if (is_empty(group) || !noticing->is_inside_tree() || !may_yet_notice(noticing)) {
		return;
	}
	// The frame, and a mask that missed nobody in it.
	using Complete = std::pair<uint64_t, uint32_t>;
	static Lasting<NameMap<Complete>> known;
	with_2d_or_3d<CollisionObject2D, CollisionObject3D>(noticing, [&](auto &object) {
		const Complete now = { running::GameClock::frame(), object.get_collision_mask() };
		if (known.get()[group] == now) {
			return;
		}
		if (misses_one_of(now.second, object.get_tree(), group)) {
			ask_script(noticing, group);
		} else {
			known.get()[group] = now;
		}
	});
}
