/*
 * Instantiates the shared rectangle code for whole numbers, and widens to Rect2 without being
 * asked.
 */
#pragma once

#include <godot_cpp/variant/rect2.hpp>
#include <godot_cpp/variant/vector2i.hpp>

namespace godot {

struct Rect2i : RectBase<Rect2i, Vector2i, int32_t> {
	using RectBase::RectBase;

	operator String() const;
	operator Rect2() const { return Rect2(position, size); }
};

} // namespace godot
