#include <physics/collision_shape.hpp>

#include <algorithm>

namespace godot::physics {

using Ring = std::vector<Vector2>;

// Above zero when the three turn left.
static double turn(const Vector2 &p_a, const Vector2 &p_b, const Vector2 &p_c) {
	return double(p_b.x - p_a.x) * (p_c.y - p_a.y) - double(p_b.y - p_a.y) * (p_c.x - p_a.x);
}

// A corner that can be cut off, with nothing else of the ring in it. One that lies on a straight line always can.
static bool is_ear(const Ring &p_ring, size_t p_at) {
	const size_t count = p_ring.size();
	const Vector2 &before = p_ring[(p_at + count - 1) % count];
	const Vector2 &tip = p_ring[p_at];
	const Vector2 &after = p_ring[(p_at + 1) % count];
	const double bend = turn(before, tip, after);
	if (bend <= 0) {
		return bend == 0;
	}
	return std::none_of(p_ring.begin(), p_ring.end(), [&](const Vector2 &point) {
		return point != before && point != tip && point != after && turn(before, tip, point) >= 0 &&
				turn(tip, after, point) >= 0 && turn(after, before, point) >= 0;
	});
}

static bool is_convex(const Ring &p_ring) {
	for (size_t i = 0; i < p_ring.size(); i++) {
		if (turn(p_ring[i], p_ring[(i + 1) % p_ring.size()], p_ring[(i + 2) % p_ring.size()]) < 0) {
			return false;
		}
	}
	return true;
}

// Joins two rings along an edge they share, unless the outcome would have a dent.
static bool join(Ring &r_ring, const Ring &p_other) {
	for (size_t i = 0; i < r_ring.size(); i++) {
		const Vector2 &from = r_ring[i];
		const Vector2 &to = r_ring[(i + 1) % r_ring.size()];
		for (size_t j = 0; j < p_other.size(); j++) {
			if (p_other[j] != to || p_other[(j + 1) % p_other.size()] != from) {
				continue;
			}
			Ring joined(r_ring.begin(), r_ring.begin() + i + 1);
			for (size_t k = 2; k < p_other.size(); k++) {
				joined.push_back(p_other[(j + k) % p_other.size()]);
			}
			joined.insert(joined.end(), r_ring.begin() + i + 1, r_ring.end());
			if (is_convex(joined)) {
				r_ring = joined;
				return true;
			}
		}
	}
	return false;
}

std::vector<Ring> split_polygon(const Ring &p_polygon) {
	Ring ring = p_polygon;
	if (ring.size() < 3) {
		return {};
	}
	double area = 0;
	for (size_t i = 0; i < ring.size(); i++) {
		area += turn(Vector2(), ring[i], ring[(i + 1) % ring.size()]);
	}
	if (area < 0) {
		std::reverse(ring.begin(), ring.end());
	}
	std::vector<Ring> pieces;
	if (is_convex(ring)) {
		pieces.push_back(ring);
		return pieces;
	}
	while (ring.size() >= 3) {
		size_t ear = 0;
		while (ear < ring.size() && !is_ear(ring, ear)) {
			ear++;
		}
		if (ear == ring.size()) {
			// What is left crosses itself or has no width.
			break;
		}
		const size_t count = ring.size();
		const Ring corner = { ring[(ear + count - 1) % count], ring[ear], ring[(ear + 1) % count] };
		if (turn(corner[0], corner[1], corner[2]) > 0) {
			pieces.push_back(corner);
		}
		ring.erase(ring.begin() + ear);
	}
	for (size_t i = 0; i < pieces.size(); i++) {
		for (size_t j = i + 1; j < pieces.size();) {
			if (join(pieces[i], pieces[j])) {
				pieces.erase(pieces.begin() + j);
				j = i + 1;
			} else {
				j++;
			}
		}
	}
	return pieces;
}

} // namespace godot::physics
