#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/class_db.hpp>

namespace godot {

// Dresses a generated terrain with trees and rocks, for the add-on's scripts: there are too many of them for a script
// to count through.
//
// A list of things has six numbers for each: x, y, z, scale, yaw, and a pick from 0 to 1 for its variant and colour.
class TWTerrainWork : public Object {
	GDCLASS(TWTerrainWork, Object)

public:
	// Scatters things over side × side heights that lie `step` apart, row by row, around the origin. None comes nearer
	// to the origin than `keep`. The same seed gives the same things.
	static PackedFloat32Array place_things(const PackedFloat32Array &ground, int64_t side, double step, double per_m2,
			int64_t seed, double keep, double lowest, double steepest, bool clustered);
	// A multi-mesh buffer of transforms and colours for each square of the size `piece` that has things in it. The
	// palette gives the colours when `dimmest` is below 0.
	static Dictionary pack_things(const PackedFloat32Array &places, double scale_by, double sink, const Color &colour,
			double dimmest, double spread, const PackedColorArray &palette, double piece);
	// The corners of triangles to collide with: trunks, or boulders when there is no trunk radius.
	static PackedVector3Array solid_faces(
			const PackedFloat32Array &places, double trunk_radius, double trunk_height, double boulder_size);

protected:
	static void _bind_methods();
};

} // namespace godot
