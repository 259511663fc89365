#pragma once

#include <godot_cpp/variant/aabb.hpp>
#include <godot_cpp/variant/packed_vector2_array.hpp>
#include <godot_cpp/variant/packed_vector3_array.hpp>
#include <godot_cpp/variant/rect2.hpp>
#include <godot_cpp/variant/vector2.hpp>
#include <godot_cpp/variant/vector3.hpp>

namespace godot {

class NavigationMesh;
class NavigationPolygon;
class NavigationServer2D;
class NavigationServer3D;
class Node2D;
class Node3D;

} // namespace godot

// What 2D and 3D share is written once, as a template over one of these two. A map's ground is always solid, with y
// going up; a flat one lies at the height 0.
namespace godot::navigation {

struct In2D {
	using Vector = Vector2;
	using Points = PackedVector2Array;
	using Bounds = Rect2;
	using Node = Node2D;
	using Mesh = NavigationPolygon;
	using Server = NavigationServer2D;

	static constexpr int DIMENSIONS = 2;
	static Vector3 to_ground(const Vector2 &p_point) { return Vector3(p_point.x, 0, p_point.y); }
	static Vector2 from_ground(const Vector3 &p_point) { return Vector2(p_point.x, p_point.z); }
	static Rect2 from_ground(const AABB &p_box) { return Rect2(from_ground(p_box.position), from_ground(p_box.size)); }
};

struct In3D {
	using Vector = Vector3;
	using Points = PackedVector3Array;
	using Bounds = AABB;
	using Node = Node3D;
	using Mesh = NavigationMesh;
	using Server = NavigationServer3D;

	static constexpr int DIMENSIONS = 3;
	static Vector3 to_ground(const Vector3 &p_point) { return p_point; }
	static Vector3 from_ground(const Vector3 &p_point) { return p_point; }
	static AABB from_ground(const AABB &p_box) { return p_box; }
};

} // namespace godot::navigation
