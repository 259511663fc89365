#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/vector2.hpp>

namespace godot {

class String;
struct Rect2i;
struct Transform2D;

struct Rect2 {
	Point2 position;
	Size2 size;

	constexpr Rect2() = default;
	constexpr Rect2(real_t p_x, real_t p_y, real_t p_width, real_t p_height) :
			position(Point2(p_x, p_y)), size(Size2(p_width, p_height)) {}
	constexpr Rect2(const Point2 &p_pos, const Size2 &p_size) : position(p_pos), size(p_size) {}

	const Vector2 &get_position() const { return position; }
	void set_position(const Vector2 &p_pos) { position = p_pos; }
	const Vector2 &get_size() const { return size; }
	void set_size(const Vector2 &p_size) { size = p_size; }
	Vector2 get_center() const { return position + (size * 0.5f); }
	void set_end(const Vector2 &p_end) { size = p_end - position; }
	Vector2 get_end() const { return position + size; }

	real_t get_area() const { return size.width * size.height; }
	bool has_area() const { return size.x > 0.0f && size.y > 0.0f; }

	bool intersects(const Rect2 &p_rect, bool p_include_borders = false) const;
	bool encloses(const Rect2 &p_rect) const;
	Rect2 intersection(const Rect2 &p_rect) const;
	Rect2 merge(const Rect2 &p_rect) const;
	// Without the right and the lower edge.
	bool has_point(const Point2 &p_point) const {
		return p_point.x >= position.x && p_point.y >= position.y && p_point.x < position.x + size.x &&
				p_point.y < position.y + size.y;
	}

	bool is_equal_approx(const Rect2 &p_rect) const {
		return position.is_equal_approx(p_rect.position) && size.is_equal_approx(p_rect.size);
	}
	bool is_finite() const { return position.is_finite() && size.is_finite(); }

	Rect2 grow(real_t p_amount) const { return grow_individual(p_amount, p_amount, p_amount, p_amount); }
	Rect2 grow_side(Side p_side, real_t p_amount) const;
	Rect2 grow_individual(real_t p_left, real_t p_top, real_t p_right, real_t p_bottom) const {
		return Rect2(position.x - p_left, position.y - p_top, size.x + p_left + p_right, size.y + p_top + p_bottom);
	}
	Rect2 expand(const Vector2 &p_vector) const {
		Rect2 r = *this;
		r.expand_to(p_vector);
		return r;
	}
	void expand_to(const Vector2 &p_vector);
	Rect2 abs() const { return Rect2(position + size.minf(0), size.abs()); }
	Vector2 get_support(const Vector2 &p_direction) const;

	bool operator==(const Rect2 &p_rect) const { return position == p_rect.position && size == p_rect.size; }
	bool operator!=(const Rect2 &p_rect) const { return !(*this == p_rect); }

	operator String() const;
	operator Rect2i() const;
};

} // namespace godot
