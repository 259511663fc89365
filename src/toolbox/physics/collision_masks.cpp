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
	return mask == default_mask || noticing->get_meta(TW_NAME("tarnwick_mask"), -1) == Variant(mask);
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
	each_in_group(tree, group, [&](Node *member) {
		// On one layer that is looked at he is noticed, on none he never is. But the default one is looked at for
		// nobody in particular, and he may leave it for a while.
		const uint32_t layers = layers_of(member);
		misses = misses || (layers && !(layers & mask)) || (mask == default_mask && (layers & ~mask));
	});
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

namespace {

// What is known of a group that is asked for.
struct Awaited {
	// The layers that all who wait for it look at: whoever is on one of them is missed by nobody.
	uint32_t common_mask = UINT32_MAX;
	int32_t members = 0;
	// A mask that missed nobody, and the frame.
	std::pair<uint32_t, uint64_t> complete;
};

} // namespace

static Lasting<NameMap<Awaited>> awaited;

void godot::keep_noticing_group(Node *noticing, const StringName &group) {
	with_2d_or_3d<CollisionObject2D, CollisionObject3D>(noticing, [&](auto &object) {
		const std::pair now = { object.get_collision_mask(), running::GameClock::frame() };
		if (is_empty(group) || !object.is_inside_tree() || !is_ours(noticing, now.first)) {
			return;
		}
		Awaited &known = awaited.get()[group];
		if (known.complete == now) {
			return;
		}
		if (misses_one_of(now.first, object.get_tree(), group)) {
			ask_script(noticing, group);
		} else {
			known.complete = now;
		}
		known.common_mask &= object.get_collision_mask();
	});
}

// Those who wait for a group are in this one, and name it in metadata of the same name.
static const StringName &waiting() {
	return TW_NAME("_tarnwick_waits_for");
}

static Array awaited_by(const Node *noticing) {
	return noticing->get_meta(waiting(), Array());
}

static void look_again(SceneTree *tree, const StringName &group, Awaited &known) {
	known.complete = {};
	if (misses_one_of(known.common_mask, tree, group)) {
		known.common_mask = UINT32_MAX;
		each_in_group(tree, waiting(), [&](Node *noticing) {
			if (awaited_by(noticing).has(group)) {
				keep_noticing_group(noticing, group);
			}
		});
	}
}

// Nobody tells of a new member. But he joins the tree then, or makes the group larger. By the next physics frame he has
// his groups and layers, also if he gets them by code.
static void watch_for_newcomers(SceneTree *tree) {
	static uint64_t watched = 0;
	static bool has_newcomers = false;
	if (std::exchange(watched, tree->get_instance_id()) == tree->get_instance_id()) {
		return;
	}
	tree->connect(
			TW_NAME("node_added"), late_call(tree, "Notice newcomers", [](SceneTree *, const LateArguments &arguments) {
				has_newcomers = true;
				// One who waits may have been elsewhere while others came.
				const Node *added = as_node(arguments[0]);
				if (added->has_meta(waiting())) {
					late_call(added, "Notice newcomers", [](Node *noticing, const LateArguments &) {
						for (const Variant &group : awaited_by(noticing)) {
							keep_noticing_group(noticing, group);
						}
					}).call_deferred();
				}
			}));
	tree->connect(TW_NAME("physics_frame"),
			late_call(tree, "Notice newcomers", [](SceneTree *same_tree, const LateArguments &) {
				const bool looks_at_all = std::exchange(has_newcomers, false);
				for (KeyValue<StringName, Awaited> &group : awaited.get()) {
					const int32_t members = same_tree->get_node_count_in_group(group.key);
					if (std::exchange(group.value.members, members) != members || looks_at_all) {
						look_again(same_tree, group.key, group.value);
					}
				}
			}));
}

static void wait_for(Node *noticing, const StringName &group) {
	const Array groups = awaited_by(noticing);
	if (!groups.has(group)) {
		// A copy of the node has the same list.
		noticing->set_meta(waiting(), groups + Array::make(group));
	}
	// A packed scene keeps the list, but not this.
	noticing->add_to_group(waiting());
	watch_for_newcomers(noticing->get_tree());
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
			awaited.get()[group].common_mask &= object.get_collision_mask();
		}
	});
}
