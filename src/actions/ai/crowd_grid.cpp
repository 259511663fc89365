#include "crowd_grid.hpp"

#include "base/cache.hpp"
#include "base/values.hpp"
#include "toolbox/nodes/groups.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

#include <memory>

using namespace godot;

static Cache<StringName, std::shared_ptr<CrowdGrid>> crowd_grids;

const CrowdGrid &CrowdGrid::of(SceneTree &p_tree, const StringName &p_group, double p_cell_size) {
	CrowdGrid &grid = *crowd_grids.get(p_group, [](const StringName &) { return std::make_shared<CrowdGrid>(); });
	const uint64_t frame = Engine::get_singleton()->get_physics_frames();
	const uint64_t tree = p_tree.get_instance_id();
	const int32_t count = p_tree.get_node_count_in_group(p_group);
	if (grid.frame != frame || grid.tree != tree || grid.count != count) {
		grid.frame = frame;
		grid.tree = tree;
		grid.count = count;
		grid.cell_size = CLAMP(p_cell_size, 0.001, 1e30);
		grid.fill(p_tree, p_group);
	}
	return grid;
}

bool CrowdGrid::find_ground_point(const Node *p_node, Vector2 &r_point) {
	if (const Node2D *flat = Object::cast_to<Node2D>(p_node)) {
		r_point = flat->get_global_position();
		return true;
	}
	const Node3D *solid = Object::cast_to<Node3D>(p_node);
	if (solid) {
		const Vector3 at = solid->get_global_position();
		r_point = Vector2(at.x, at.z);
	}
	return solid;
}

void CrowdGrid::fill(SceneTree &p_tree, const StringName &p_group) {
	members.clear();
	each_in_group(&p_tree, p_group, [&](const Node *node) {
		Vector2 at;
		if (find_ground_point(node, at)) {
			members.push_back({ node->get_instance_id(), at, cell_at(at.x), cell_at(at.y), none });
		}
	});
	size_t bucket_count = 1;
	while (bucket_count < members.size() * 2) {
		bucket_count *= 2;
	}
	buckets.assign(bucket_count, none);
	// From the last, so that each cell has its members in the order of the group.
	for (int32_t i = int32_t(members.size()) - 1; i >= 0; i--) {
		int32_t &first = buckets[bucket_of(members[i].column, members[i].row)];
		members[i].next = first;
		first = i;
	}
}

int64_t CrowdGrid::cell_at(double p_coordinate) const {
	// There must be cells to both sides of it.
	constexpr int64_t furthest = INT64_MAX / 2;
	return CLAMP(to_whole(std::floor(p_coordinate / cell_size)), -furthest, furthest);
}
