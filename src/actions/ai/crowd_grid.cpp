/*
 * Sorts a group's members into hashed square cells, so that a search by distance needn't test
 * everybody. of keeps one grid per group and has fill build it again when the physics frame, the
 * tree or the size of the group has changed. fill is a counting sort by bucket, and find_near
 * walks the buckets around a point and leaves its results in gathered for found to read.
 */
#include "crowd_grid.hpp"

#include "base/cache.hpp"
#include "base/physics_frame.hpp"
#include "base/values.hpp"
#include "toolbox/nodes/groups.hpp"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

#include <cmath>
#include <memory>
#include <numeric>

using namespace godot;

static Cache<StringName, std::shared_ptr<CrowdGrid>> crowd_grids;

const CrowdGrid &CrowdGrid::of(SceneTree &p_tree, const StringName &p_group, double p_cell_size) {
	CrowdGrid &grid = *crowd_grids.get(p_group, [](const StringName &) { return std::make_shared<CrowdGrid>(); });
	const uint64_t frame = physics_frame();
	const uint64_t tree = p_tree.get_instance_id();
	const int32_t count = p_tree.get_node_count_in_group(p_group);
	if (grid.frame != frame || grid.tree != tree || grid.count != count) {
		grid.frame = frame;
		grid.tree = tree;
		grid.count = count;
		// A size of zero or less becomes 0.001, as cell_at and find_near divide by it.
		grid.cell_size = CLAMP(p_cell_size, 0.001, 1e30);
		grid.fill(p_tree, p_group);
	}
	return grid;
}

// r_point is left untouched when the answer is false.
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
	// The smallest power of two that is at least twice the count: 5 members give 16 buckets, none
	// give 1. bucket_of masks with it, which works for powers of two only.
	bucket_count = 1;
	while (bucket_count < size_t(count) * 2) {
		bucket_count *= 2;
	}
	starts.assign(bucket_count + 1, 0);
	std::vector<std::pair<Member, size_t>> unsorted;
	unsorted.reserve(count);
	each_in_play(&p_tree, p_group, [&](const Node *node) {
		Vector2 at;
		if (find_ground_point(node, at)) {
			const int64_t column = cell_at(at.x);
			unsorted.push_back({ { node->get_instance_id(), at, column }, bucket_of(column, cell_at(at.y)) });
			starts[unsorted.back().second]++;
		}
	});
	// Turns counts into ends, which the loop below moves back to beginnings: counts of 2, 0, 1, 0
	// and the spare 0 become 2, 2, 3, 3, 3, and then 0, 2, 2, 3, 3.
	std::partial_sum(starts.begin(), starts.end(), starts.begin());
	members.resize(unsorted.size());
	// find_near writes an entry before it knows whether it counts, so it may write one more after
	// everybody was found.
	gathered.resize(unsorted.size() + 1);
	// Each bucket is filled from its end, and keeps the order of the group.
	for (auto entry = unsorted.rbegin(); entry != unsorted.rend(); ++entry) {
		members[--starts[entry->second]] = entry->first;
	}
}

// Who is near can't be guessed, and a processor's wrong guesses were most of a crowd's time. So everybody is written
// down, and only who counts is kept.
size_t CrowdGrid::find_near(const Vector2 &p_point, double p_distance) const {
	size_t found = 0;
	const auto look_through = [&](size_t from_bucket, size_t to_bucket, auto is_meant) {
		for (uint32_t i = starts[from_bucket]; i < starts[to_bucket]; i++) {
			const bool is_near = p_point.distance_squared_to(members[i].at) <= p_distance * p_distance;
			gathered[found] = i;
			found += size_t(is_near) & size_t(is_meant(members[i]));
		}
	};
	const double cells = MAX(std::ceil(p_distance / cell_size), 1.0);
	// A distance of 5 with cells of 2 gives 3 cells each way, 49 in all, so up to 49 members are
	// simply all tested. An infinite distance ends here too, before it would be made an integer.
	if (!((2 * cells + 1) * (2 * cells + 1) < double(members.size()))) {
		look_through(0, bucket_count, [](const Member &) { return true; });
		return found;
	}
	const int64_t reach = int64_t(cells);
	const int64_t own_column = cell_at(p_point.x);
	const int64_t top_row = cell_at(p_point.y) - reach;
	for (int64_t column = own_column - reach; column <= own_column + reach; column++) {
		// Columns can share buckets. Without this test a member could be found once for its own
		// column and again for another.
		const auto is_in_column = [=](const Member &member) { return member.column == column; };
		const size_t first = bucket_of(column, top_row);
		const size_t end = first + 2 * reach + 1;
		look_through(first, MIN(end, bucket_count), is_in_column);
		// The rows run on past the last bucket and go round to the first. There are more buckets
		// than rows here, so none is visited twice for one column.
		if (end > bucket_count) {
			look_through(0, end - bucket_count, is_in_column);
		}
	}
	return found;
}

int64_t CrowdGrid::cell_at(double p_coordinate) const {
	// There must be cells to both sides of it.
	constexpr int64_t furthest = INT64_MAX / 2;
	return CLAMP(to_whole(std::floor(p_coordinate / cell_size)), -furthest, furthest);
}
