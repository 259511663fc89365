/*
 * Four whole numbers with the shared integer arithmetic, convertible to Vector4.
 */
#pragma once

#include <godot_cpp/variant/vector4.hpp>

namespace godot {

struct Vector4i : WholeVector<Vector4i, 4> {
	using WholeVector::WholeVector;

	operator String() const;
	operator Vector4() const { return Vector4(x, y, z, w); }
};

} // namespace godot
