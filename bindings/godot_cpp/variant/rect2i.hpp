#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/rect2.hpp>
#include <godot_cpp/variant/vector2i.hpp>

namespace godot {

struct Rect2i {
	Point2i position;
	Size2i size;

	constexpr Rect2i() = default;
	constexpr Rect2i(int32_t p_x, int32_t p_y, int32_t p_width, int32_t p_height) :
			position(Point2i(p_x, p_y)), size(Size2i(p_width, p_height)) {}
	constexpr Rect2i(const Point2i &p_pos, const Size2i &p_size) : position(p_pos), size(p_size) {}

	const Vector2i &get_position() const { return position; }
	void set_position(const Vector2i &p_position) { position = p_position; }
	const Vector2i &get_size() const { return size; }
	void set_size(const Vector2i &p_size) { size = p_size; }
	Vector2i get_center() const { return position + (size / 2); }
	void set_end(const Vector2i &p_end) { size = p_end - position; }
	Vector2i get_end() const { return position + size; }

	int get_area() const { return size.width * size.height; }
	bool has_area() const { return size.x > 0 && size.y > 0; }

	bool intersects(const Rect2i &p_rect) const;
	bool encloses(const Rect2i &p_rect) const;
	Rect2i intersection(const Rect2i &p_rect) const;
	Rect2i merge(const Rect2i &p_rect) const;
	bool has_point(const Point2i &p_point) const {
		return p_point.x >= position.x && p_point.y >= position.y && p_point.x < position.x + size.x &&
				p_point.y < position.y + size.y;
	}

	Rect2i grow(int p_amount) const { return grow_individual(p_amount, p_amount, p_amount, p_amount); }
	Rect2i grow_side(Side p_side, int p_amount) const;
	Rect2i grow_individual(int p_left, int p_top, int p_right, int p_bottom) const {
		return Rect2i(position.x - p_left, position.y - p_top, size.x + p_left + p_right, size.y + p_top + p_bottom);
	}
	Rect2i expand(const Vector2i &p_vector) const;
	void expand_to(const Point2i &p_vector) { *this = expand(p_vector); }
	Rect2i abs() const { return Rect2i(position + size.mini(0), size.abs()); }

	bool operator==(const Rect2i &p_rect) const { return position == p_rect.position && size == p_rect.size; }
	bool operator!=(const Rect2i &p_rect) const { return !(*this == p_rect); }

	operator String() const;
	operator Rect2() const { return Rect2(position, size); }
};

} // namespace godot
