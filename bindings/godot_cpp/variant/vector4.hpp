/*
 * Four real numbers with the shared arithmetic, but without the geometry of SpatialVector.
 */
#pragma once

#include <godot_cpp/variant/vector_base.hpp>

namespace godot {

class String;
struct Vector4i;

struct Vector4 : RealVector<Vector4, 4> {
	using RealVector::RealVector;

	// An axis of zero gives infinity.
	Vector4 inverse() const { return Vector4(1.0f / x, 1.0f / y, 1.0f / z, 1.0f / w); }

	operator String() const;
	operator Vector4i() const;
};

} // namespace godot
