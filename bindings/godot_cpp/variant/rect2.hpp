/*
 * Adds approximate comparison, a finiteness check and conversions to the shared rectangle code,
 * for real numbers.
 */
#pragma once

#include <godot_cpp/variant/rect_base.hpp>
#include <godot_cpp/variant/vector2.hpp>

namespace godot {

class String;
struct Rect2i;
struct Transform2D;

struct Rect2 : RectBase<Rect2, Vector2, real_t> {
	using RectBase::RectBase;

	using RectBase::intersects;
	bool is_equal_approx(const Rect2 &p_rect) const {
		return position.is_equal_approx(p_rect.position) && size.is_equal_approx(p_rect.size);
	}
	bool is_finite() const { return position.is_finite() && size.is_finite(); }

	operator String() const;
	// Only declared, because Rect2i is still an incomplete type at this point.
	operator Rect2i() const;
};

} // namespace godot
