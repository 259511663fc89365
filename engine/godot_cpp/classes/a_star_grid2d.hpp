#pragma once

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/variant/rect2i.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <vector>

namespace godot {

// Finds the shortest way across a rectangle of cells.
class AStarGrid2D : public RefCounted {
	GDCLASS(AStarGrid2D, RefCounted)

public:
	enum DiagonalMode : int {
		DIAGONAL_MODE_ALWAYS = 0,
		DIAGONAL_MODE_NEVER = 1,
		DIAGONAL_MODE_AT_LEAST_ONE_WALKABLE = 2,
		DIAGONAL_MODE_ONLY_IF_NO_OBSTACLES = 3,
		DIAGONAL_MODE_MAX = 4,
	};

private:
	Rect2i region;
	DiagonalMode diagonal_mode = DIAGONAL_MODE_ALWAYS;
	bool dirty = false;
	std::vector<bool> solid;

	size_t index_of(const Vector2i &p_id) const;
	bool is_walkable(const Vector2i &p_id) const { return is_in_boundsv(p_id) && !solid[index_of(p_id)]; }
	bool may_step(const Vector2i &p_from, const Vector2i &p_step) const;

protected:
	static void _bind_methods();

public:
	void set_region(const Rect2i &p_region);
	Rect2i get_region() const { return region; }
	void set_diagonal_mode(DiagonalMode p_mode);
	DiagonalMode get_diagonal_mode() const { return diagonal_mode; }
	// After a change of the region. No cell is solid then.
	void update();

	bool is_in_boundsv(const Vector2i &p_id) const { return region.has_point(p_id); }
	void set_point_solid(const Vector2i &p_id, bool p_solid = true);
	bool is_point_solid(const Vector2i &p_id) const;
	// Empty without a way, and from or to a solid cell.
	TypedArray<Vector2i> get_id_path(const Vector2i &p_from_id, const Vector2i &p_to_id);
};

} // namespace godot

VARIANT_ENUM_CAST(AStarGrid2D::DiagonalMode);
