/*
 * Implements rectangle arithmetic once for real and whole numbers. Only position and size are
 * stored; the end is computed from them, so moving the position moves the whole rectangle.
 * Operations that join or cut work on the two corners and turn them back into position and size
 * through between(). Tests and combinations expect sizes that aren't negative, which abs()
 * provides.
 */
#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/core/math.hpp>

namespace godot {

// What a rectangle is, whatever its numbers.
template <typename R, typename V, typename T>
struct RectBase {
	V position;
	V size;

	constexpr RectBase() = default;
	constexpr RectBase(T p_x, T p_y, T p_width, T p_height) : position(p_x, p_y), size(p_width, p_height) {}
	constexpr RectBase(const V &p_pos, const V &p_size) : position(p_pos), size(p_size) {}

	const V &get_position() const { return position; }
	void set_position(const V &p_pos) { position = p_pos; }
	const V &get_size() const { return size; }
	void set_size(const V &p_size) { size = p_size; }
	V get_center() const { return position + size / 2; }
	V get_end() const { return position + size; }
	// Keeps the position and changes the size, unlike set_position, which moves the end too.
	void set_end(const V &p_end) { size = p_end - position; }
	T get_area() const { return size.x * size.y; }
	// Checks each side, as two negative sides would still multiply to a positive area.
	bool has_area() const { return size.x > 0 && size.y > 0; }

	bool intersects(const R &p_rect) const {
		const V end = get_end();
		const V other = p_rect.get_end();
		// Strict comparisons, so rectangles that merely touch don't intersect: one ending at x =
		// 10 misses one that starts at 10.
		return position.x < other.x && end.x > p_rect.position.x && position.y < other.y && end.y > p_rect.position.y;
	}
	bool encloses(const R &p_rect) const {
		const V end = get_end();
		const V other = p_rect.get_end();
		return p_rect.position.x >= position.x && p_rect.position.y >= position.y && other.x <= end.x &&
				other.y <= end.y;
	}
	// Without the right and the lower edge.
	bool has_point(const V &p_point) const {
		const V end = get_end();
		return p_point.x >= position.x && p_point.y >= position.y && p_point.x < end.x && p_point.y < end.y;
	}

	// Takes the larger begin and the smaller end. (0, 0, 10, 10) and (5, 5, 10, 10) give (5, 5, 5,
	// 5). Without the test, separate rectangles would give a negative size.
	R intersection(const R &p_rect) const {
		return intersects(p_rect) ? between(position.max(p_rect.position), get_end().min(p_rect.get_end())) : R();
	}
	R merge(const R &p_rect) const { return between(position.min(p_rect.position), get_end().max(p_rect.get_end())); }
	R expand(const V &p_vector) const { return between(position.min(p_vector), get_end().max(p_vector)); }
	void expand_to(const V &p_vector) { static_cast<R &>(*this) = expand(p_vector); }
	R grow(T p_amount) const { return grow_individual(p_amount, p_amount, p_amount, p_amount); }
	R grow_side(Side p_side, T p_amount) const {
		return grow_individual(p_side == SIDE_LEFT ? p_amount : 0, p_side == SIDE_TOP ? p_amount : 0,
				p_side == SIDE_RIGHT ? p_amount : 0, p_side == SIDE_BOTTOM ? p_amount : 0);
	}
	// The size grows by both sides because the begin moves outward as well: growing (0, 0, 10, 10)
	// by 2 gives (-2, -2, 14, 14). Negative amounts shrink.
	R grow_individual(T p_left, T p_top, T p_right, T p_bottom) const {
		return R(position.x - p_left, position.y - p_top, size.x + p_left + p_right, size.y + p_top + p_bottom);
	}
	// A negative side moves the position back by its length, so x = 10 with width -4 becomes x = 6
	// with width 4.
	R abs() const { return R(position + size.min(V()), size.abs()); }

	bool operator==(const R &p_rect) const { return position == p_rect.position && size == p_rect.size; }
	bool operator!=(const R &p_rect) const { return !(*this == p_rect); }

private:
	static R between(const V &p_begin, const V &p_end) { return R(p_begin, p_end - p_begin); }
};

} // namespace godot
