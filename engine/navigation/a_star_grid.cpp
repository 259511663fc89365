/*
 * Finds shortest paths over a rectangular grid of cells, some of them solid, with an A* search.
 * Changing the region marks the grid dirty, and until update() has rebuilt the cells, reading or
 * setting points and searching fail with an error. get_id_path() spreads out from the start
 * through a priority queue and asks may_step() whether each move is allowed under the diagonal
 * mode.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/a_star_grid2d.hpp>

#include <cmath>
#include <queue>

namespace godot {

static const char *const not_updated = "Grid is not initialized. Call the update method.";

void AStarGrid2D::set_region(const Rect2i &p_region) {
	ERR_FAIL_COND(p_region.size.x < 0 || p_region.size.y < 0);
	// Once dirty it stays so until update(), even if the old region is set again. Setting an equal
	// region on an up-to-date grid costs nothing and keeps the solid points.
	dirty = dirty || p_region != region;
	region = p_region;
}

void AStarGrid2D::set_diagonal_mode(DiagonalMode p_mode) {
	ERR_FAIL_INDEX(int(p_mode), int(DIAGONAL_MODE_MAX));
	// No update() is needed after this, as may_step() reads the mode during the search.
	diagonal_mode = p_mode;
}

void AStarGrid2D::update() {
	if (!dirty) {
		return;
	}
	// Widened before multiplying, so a large region can't overflow 32 bits. The limit below comes
	// to 93368854 cells: 9662 x 9662 passes, 9663 x 9663 crashes.
	const int64_t cells = int64_t(region.size.x) * region.size.y;
	constexpr int64_t bytes_a_cell = 92;
	CRASH_COND_MSG(cells > (int64_t(8) << 30) / bytes_a_cell, "The engine runs out of memory for a grid so large.");
	// All solid points are forgotten here, so they have to be set again after a change of region.
	solid.assign(size_t(cells), false);
	dirty = false;
}

// Row by row from the region's corner: with position (2, 3) and width 10, the cell (4, 4) is 1 *
// 10 + 2 = 12. The id must be in bounds, since a negative difference would wrap round to a huge
// index.
size_t AStarGrid2D::index_of(const Vector2i &p_id) const {
	return size_t(p_id.y - region.position.y) * size_t(region.size.x) + size_t(p_id.x - region.position.x);
}

void AStarGrid2D::set_point_solid(const Vector2i &p_id, bool p_solid) {
	// While dirty, the region may no longer match the size of solid, so this check comes before
	// any indexing.
	ERR_FAIL_COND_MSG(dirty, not_updated);
	ERR_FAIL_COND_MSG(
			!is_in_boundsv(p_id), vformat("Can't set if point is disabled. Point %s out of bounds %s.", p_id, region));
	solid[index_of(p_id)] = p_solid;
}

bool AStarGrid2D::is_point_solid(const Vector2i &p_id) const {
	ERR_FAIL_COND_V_MSG(dirty, false, not_updated);
	ERR_FAIL_COND_V_MSG(!is_in_boundsv(p_id), false,
			vformat("Can't get if point is disabled. Point %s out of bounds %s.", p_id, region));
	return solid[index_of(p_id)];
}

bool AStarGrid2D::may_step(const Vector2i &p_from, const Vector2i &p_step) const {
	if (!is_walkable(p_from + p_step)) {
		return false;
	}
	if (p_step.x == 0 || p_step.y == 0 || diagonal_mode == DIAGONAL_MODE_ALWAYS) {
		return true;
	}
	if (diagonal_mode == DIAGONAL_MODE_NEVER) {
		return false;
	}
	// The two cells that a diagonal step passes between. From (3, 3) by (1, -1) they are (4, 3)
	// and (3, 2); one mode wants at least one of them walkable, the other both.
	const int free_sides = is_walkable(p_from + Vector2i(p_step.x, 0)) + is_walkable(p_from + Vector2i(0, p_step.y));
	return free_sides >= (diagonal_mode == DIAGONAL_MODE_AT_LEAST_ONE_WALKABLE ? 1 : 2);
}

namespace {

struct Lead {
	Vector2i cell;
	float walked;
	float in_all;

	// Of two that promise the same, the one that has come further is tried first.
	bool operator<(const Lead &p_other) const {
		// priority_queue puts the greatest on top, so the comparison is turned round: a total of 5
		// counts as greater than one of 7 and comes out first.
		return in_all != p_other.in_all ? in_all > p_other.in_all : walked < p_other.walked;
	}
};

} // namespace

TypedArray<Vector2i> AStarGrid2D::get_id_path(const Vector2i &p_from_id, const Vector2i &p_to_id) {
	TypedArray<Vector2i> path;
	ERR_FAIL_COND_V_MSG(dirty, path, not_updated);
	for (const Vector2i &end : { p_from_id, p_to_id }) {
		ERR_FAIL_COND_V_MSG(
				!is_in_boundsv(end), path, vformat("Can't get id path. Point %s out of bounds %s.", end, region));
	}
	if (!is_walkable(p_from_id) || !is_walkable(p_to_id)) {
		return path;
	}
	static const Vector2i steps[] = { { 0, -1 }, { 1, 0 }, { 0, 1 }, { -1, 0 }, { -1, -1 }, { 1, -1 }, { 1, 1 },
		{ -1, 1 } };
	std::vector<float> shortest(solid.size(), INFINITY);
	std::vector<Vector2i> before(solid.size());
	std::priority_queue<Lead> leads;
	leads.push({ p_from_id, 0, 0 });
	shortest[index_of(p_from_id)] = 0;
	// The straight-line estimate is never more than what is left to walk, so once the goal is on
	// top no other lead can be shorter. If start and goal are the same, the loop is skipped and
	// the path is that one cell.
	while (!leads.empty() && leads.top().cell != p_to_id) {
		const Lead lead = leads.top();
		leads.pop();
		// A cell is pushed again when a shorter way to it turns up. The older, longer lead stays
		// in the queue and is dropped here.
		if (lead.walked > shortest[index_of(lead.cell)]) {
			continue;
		}
		for (const Vector2i &step : steps) {
			const Vector2i cell = lead.cell + step;
			const float walked = lead.walked + float(step.length());
			// may_step() has to be asked first: it relies on is_walkable() to refuse cells outside
			// the region, for which index_of() has no valid answer.
			if (may_step(lead.cell, step) && walked < shortest[index_of(cell)]) {
				shortest[index_of(cell)] = walked;
				before[index_of(cell)] = lead.cell;
				// From (0, 0) to (2, 1), with diagonals allowed, (1, 0) and (1, 1) both promise
				// 2.414. (1, 1) has walked 1.414 against 1, so it is tried first and reaches the
				// goal.
				leads.push({ cell, walked, walked + float((p_to_id - cell).length()) });
			}
		}
	}
	// The queue ran dry before the goal came up, so there is no way through and the path stays
	// empty.
	if (leads.empty()) {
		return path;
	}
	// Follows the predecessors back from the goal, hence the reverse() at the end. The start's
	// distance of 0 can't be beaten, so its own predecessor is never set and the walk stops there.
	for (Vector2i cell = p_to_id; cell != p_from_id; cell = before[index_of(cell)]) {
		path.push_back(cell);
	}
	path.push_back(p_from_id);
	path.reverse();
	return path;
}

void AStarGrid2D::_bind_methods() {
	Binder<AStarGrid2D> bind;
	bind.property("region", &AStarGrid2D::set_region, &AStarGrid2D::get_region);
	bind.property("diagonal_mode", &AStarGrid2D::set_diagonal_mode, &AStarGrid2D::get_diagonal_mode);
	bind.method(D_METHOD("update"), &AStarGrid2D::update);
	bind.method(D_METHOD("is_in_boundsv", "id"), &AStarGrid2D::is_in_boundsv);
	// Scripts may leave out the second argument to make a point solid.
	bind.method(D_METHOD("set_point_solid", "id", "solid"), &AStarGrid2D::set_point_solid, DEFVAL(true));
	bind.method(D_METHOD("is_point_solid", "id"), &AStarGrid2D::is_point_solid);
	bind.method(D_METHOD("get_id_path", "from_id", "to_id"), &AStarGrid2D::get_id_path);

	BIND_ENUM_CONSTANT(DIAGONAL_MODE_ALWAYS);
	BIND_ENUM_CONSTANT(DIAGONAL_MODE_NEVER);
	BIND_ENUM_CONSTANT(DIAGONAL_MODE_AT_LEAST_ONE_WALKABLE);
	BIND_ENUM_CONSTANT(DIAGONAL_MODE_ONLY_IF_NO_OBSTACLES);
	BIND_ENUM_CONSTANT(DIAGONAL_MODE_MAX);
}

} // namespace godot
