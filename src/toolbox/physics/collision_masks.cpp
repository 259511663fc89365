#include "collision_masks.hpp"

#include "toolbox/nodes/dimensions.hpp"
#include "toolbox/nodes/groups.hpp"

#include "base/lasting.hpp"
#include "base/name.hpp"
#include "machine/game_clock.hpp"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>

#include <utility>

using namespace godot;

static constexpr uint32_t default_mask = 1;

static bool is_ours(const Node *noticing, uint32_t mask) {
	return mask == default_mask || noticing->get_meta(TW_NAME("tarnwick_mask"), 0) == Variant(mask);
}

static Array groups_noticed_by(const Node *noticing) {
	const StringName &key = TW_NAME("tarnwick_noticed");
	return noticing->has_meta(key) ? Array(noticing->get_meta(key)) : Array();
}

void godot::notice_body(Node *noticing, Node *body) {
	uint32_t layers = 0;
	with_2d_or_3d<CollisionObject2D, CollisionObject3D>(
			body, [&](auto &object) { layers = object.get_collision_layer(); });
	with_2d_or_3d<CollisionObject2D, CollisionObject3D>(noticing, [&](auto &object) {
		const uint32_t mask = object.get_collision_mask();
		if (!(mask & layers) && is_ours(noticing, mask)) {
			object.set_collision_mask(mask | layers);
			noticing->set_meta(TW_NAME("tarnwick_mask"), mask | layers);
		}
	});
}

bool godot::may_yet_notice(Node *noticing, const StringName &group) {
	bool answer = false;
	with_2d_or_3d<CollisionObject2D, CollisionObject3D>(noticing, [&](auto &object) {
		const uint32_t mask = object.get_collision_mask();
		answer = mask == default_mask || (is_ours(noticing, mask) && !groups_noticed_by(noticing).has(group));
	});
	return answer;
}

// It takes the script much longer to find out. Whatever else than a body or an area is in the group is for it to judge.
static bool covers_group(uint32_t mask, SceneTree *tree, const StringName &group) {
	bool covers = true;
	each_in_group(tree, group, [&](Node *member) {
		const bool is_known = with_2d_or_3d<CollisionObject2D, CollisionObject3D>(
				member, [&](auto &object) { covers &= !(object.get_collision_layer() & ~mask); });
		covers &= is_known;
	});
	return covers;
}

void godot::notice_group(Node *noticing, const StringName &group) {
	if (!noticing->is_inside_tree() || !may_yet_notice(noticing, group)) {
		return;
	}
	with_2d_or_3d<CollisionObject2D, CollisionObject3D>(noticing, [&](auto &object) {
		if (!covers_group(object.get_collision_mask(), object.get_tree(), group)) {
			addon::layers.call(TW_NAME("notice"), noticing, group);
		}
		if (object.get_collision_mask() == default_mask) {
			return;
		}
		noticing->set_meta(TW_NAME("tarnwick_mask"), object.get_collision_mask());
		// Nobody knows the layers of a group whose first member is still to come.
		if (group.is_empty() || noticing->get_tree()->get_node_count_in_group(group) > 0) {
			Array noticed = groups_noticed_by(noticing);
			noticed.push_back(group);
			noticing->set_meta(TW_NAME("tarnwick_noticed"), noticed);
		}
	});
}

void godot::keep_noticing_group(Node *noticing, const StringName &group) {
	if (!noticing->is_inside_tree() || !may_yet_notice(noticing, group)) {
		return;
	}
	// The frame, and a mask that had all their layers in it.
	using Complete = std::pair<uint64_t, uint32_t>;
	static Lasting<NameMap<Complete>> known;
	const uint64_t frame = running::GameClock::frame();
	with_2d_or_3d<CollisionObject2D, CollisionObject3D>(noticing, [&](auto &object) {
		Complete &last = known.get()[group];
		if (last != Complete(frame, object.get_collision_mask())) {
			notice_group(noticing, group);
			last = { frame, object.get_collision_mask() };
		}
	});
}
