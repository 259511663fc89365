#pragma once

#include <godot_cpp/classes/scene_tree.hpp>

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
	};

	// The first to ask about a group in a physics frame has it made, with cells of its own size. All others share it.
	static const CrowdGrid &of(SceneTree &p_tree, const StringName &p_group, double p_cell_size);
	// (x, z) in 3D. False for what is no 2D or 3D node.
	static bool find_ground_point(const Node *p_node, Vector2 &r_point);

	// How many members are within the distance, in the order of the group. They are good until the next question.
	size_t find_near(const Vector2 &p_point, double p_distance) const;
	const Member &found(size_t p_index) const { return members[gathered[p_index]]; }

private:
	uint64_t frame = UINT64_MAX;
	uint64_t tree = 0;
	// Of the group, with those that have no place.
	int32_t count = 0;
	double cell_size = 1;
	// By their buckets, so that the cells of one column lie side by side.
	std::vector<Member> members;
	// Cells that are far apart may share one. A power of two.
	size_t bucket_count = 1;
	// Where each begins among the members, and where the last one ends.
	std::vector<uint32_t> starts;
	// The places of those that the last question found.
	mutable std::vector<uint32_t> gathered;

	void fill(SceneTree &p_tree, const StringName &p_group);
	int64_t cell_at(double p_coordinate) const;
	size_t bucket_of(int64_t p_column, int64_t p_row) const {
		return (uint64_t(p_column) * 1000003 + uint64_t(p_row)) & (bucket_count - 1);
	}
};

} // namespace godot
