#include "collision_masks.hpp"

#include "toolbox/nodes/dimensions.hpp"
#include "toolbox/nodes/groups.hpp"

#include "base/lasting.hpp"
#include "base/late_call.hpp"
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

// A mask that missed nobody of a group, and the frame.
using Complete = std::pair<uint32_t, uint64_t>;
static Lasting<NameMap<Complete>> complete_masks;

void godot::keep_noticing_group(Node *noticing, const StringName &group) {
	with_2d_or_3d<CollisionObject2D, CollisionObject3D>(noticing, [&](auto &object) {
		const Complete now = { object.get_collision_mask(), running::GameClock::frame() };
		if (is_empty(group) || !object.is_inside_tree() || !is_ours(noticing, now.first) ||
				complete_masks.get()[group] == now) {
			return;
		}
		if (misses_one_of(now.first, object.get_tree(), group)) {
			ask_script(noticing, group);
		} else {
			complete_masks.get()[group] = now;
		}
	});
}

// Those who wait for a group are in this one, and name it in metadata of the same name.
static const StringName &waiting() {
	return TW_NAME("_tarnwick_waits_for");
}

// Nobody tells of a new member, but most of them join the tree then. At the end of the frame they have their groups and
// layers, also those who get them by code.
static void watch_for_newcomers(SceneTree *tree) {
	static uint64_t watched = 0;
	static bool has_newcomers = false;
	if (std::exchange(watched, tree->get_instance_id()) == tree->get_instance_id()) {
		return;
	}
	has_newcomers = false;
	const Callable look = late_call(tree, "Notice newcomers", [](SceneTree *same_tree, const LateArguments &) {
		has_newcomers = false;
		complete_masks.get().clear();
		each_in_group(same_tree, waiting(), [](Node *noticing) {
			for (const Variant &group : Array(noticing->get_meta(waiting(), Array()))) {
				keep_noticing_group(noticing, group);
			}
		});
	});
	tree->connect(
			TW_NAME("node_added"), late_call(tree, "Notice newcomers", [look](SceneTree *, const LateArguments &) {
				if (!std::exchange(has_newcomers, true)) {
					look.call_deferred();
				}
			}));
}

static void wait_for(Node *noticing, const StringName &group) {
	const Array groups = noticing->get_meta(waiting(), Array());
	if (!groups.has(group)) {
		// A copy of the node has the same list.
		noticing->set_meta(waiting(), groups + Array::make(group));
		noticing->add_to_group(waiting());
		watch_for_newcomers(noticing->get_tree());
	}
}

void godot::notice_group(Node *noticing, const StringName &group) {
	with_2d_or_3d<CollisionObject2D, CollisionObject3D>(noticing, [&](auto &object) {
		const uint32_t mask = object.get_collision_mask();
		if (!object.is_inside_tree() || !is_ours(noticing, mask)) {
			return;
		}
		// On the default mask it is asked in any case: it may have other ways to know who is meant, or will be.
		if (mask == default_mask || misses_one_of(mask, object.get_tree(), group)) {
			ask_script(noticing, group);
		}
		if (!is_empty(group)) {
			wait_for(noticing, group);
		}
	});
}
