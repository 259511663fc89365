#pragma once

#include <godot_cpp/classes/scene_tree.hpp>

#include <cmath>
#include <vector>

namespace godot {

// Where the members of a group stand on the ground, sorted into square cells so that each finds its neighbours without
// looking at all the others.
class CrowdGrid {
public:
	struct Member {
		uint64_t id;
		Vector2 at;
		int64_t column;
		int64_t row;
		// In the same bucket.
		int32_t next;
	};

	// The first to ask about a group in a physics frame has it made, with cells of its own size. All others share it.
	static const CrowdGrid &of(SceneTree &p_tree, const StringName &p_group, double p_cell_size);
	// (x, z) in 3D. False for what is no 2D or 3D node.
	static bool find_ground_point(const Node *p_node, Vector2 &r_point);

	// Gives the function every member within the distance, and some beyond it.
	template <typename F>
	void each_near(const Vector2 &p_point, double p_distance, F p_visit) const {
		const double cells = MAX(std::ceil(p_distance / cell_size), 1.0);
		if (!((2 * cells + 1) * (2 * cells + 1) < double(members.size()))) {
			for (const Member &member : members) {
				p_visit(member);
			}
			return;
		}
		const int64_t reach = int64_t(cells);
		const int64_t own_column = cell_at(p_point.x);
		const int64_t own_row = cell_at(p_point.y);
		for (int64_t column = own_column - reach; column <= own_column + reach; column++) {
			for (int64_t row = own_row - reach; row <= own_row + reach; row++) {
				for (int32_t i = buckets[bucket_of(column, row)]; i != none; i = members[i].next) {
					if (members[i].column == column && members[i].row == row) {
						p_visit(members[i]);
					}
				}
			}
		}
	}

private:
	static constexpr int32_t none = -1;

	uint64_t frame = UINT64_MAX;
	uint64_t tree = 0;
	// Of the group, with those that have no place.
	int32_t count = 0;
	double cell_size = 1;
	std::vector<Member> members;
	// The first member of each. Cells that are far apart may share one. As many as a power of two.
	std::vector<int32_t> buckets;

	void fill(SceneTree &p_tree, const StringName &p_group);
	int64_t cell_at(double p_coordinate) const;
	size_t bucket_of(int64_t p_column, int64_t p_row) const {
		return (uint64_t(p_column) * 1000003 + uint64_t(p_row)) & (buckets.size() - 1);
	}
};

} // namespace godot
