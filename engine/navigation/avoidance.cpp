/*
 * Finds for each mover the velocity nearest to its wish that keeps it clear of its neighbours.
 * line_past turns a neighbour into a line with the allowed velocities on its left, solve looks for
 * the best one within all lines and the top speed, and solve_crowd takes over from the line where
 * that fails. avoid_each_other runs this for one list of movers: note the places, work out the
 * answers, store them, then tell them. Storing has to wait until all are worked out, since
 * line_past reads the velocities of both movers.
 */
#include "avoidance.hpp"

#include <godot_cpp/core/math.hpp>
#include <godot_cpp/core/object.hpp>

#include <algorithm>
#include <cmath>

namespace godot::navigation {

namespace {

// What lies to the left of a line is allowed.
struct Line {
	Vector2 point;
	// Of length 1, so that miss gives a distance and not just a sign.
	Vector2 direction;

	// Above 0 when the velocity lies on the wrong side.
	float miss(const Vector2 &p_velocity) const { return direction.cross(point - p_velocity); }
};

// The best velocity on one line that suits the lines before it. False when there is none.
bool solve_on_line(const std::vector<Line> &p_lines, size_t p_index, float p_speed, const Vector2 &p_wish,
		bool p_only_direction, Vector2 &r_velocity) {
	const Line &line = p_lines[p_index];
	const float along = line.point.dot(line.direction);
	// Below 0 the line passes outside the circle of top speed. For a line through (0, 3) along (1,
	// 0) and a speed of 5, room is 25 - 9 = 16, and the stretch within the circle runs from -4 to
	// 4.
	const float room = along * along + p_speed * p_speed - line.point.length_squared();
	if (room < 0) {
		return false;
	}
	float from = -along - std::sqrt(room);
	float to = -along + std::sqrt(room);
	for (size_t i = 0; i < p_index; i++) {
		const float slant = line.direction.cross(p_lines[i].direction);
		const float offset = p_lines[i].direction.cross(line.point - p_lines[i].point);
		// Parallel lines don't cross: the other one allows either all of this line or nothing of
		// it.
		if (std::abs(slant) <= CMP_EPSILON) {
			if (offset < 0) {
				return false;
			}
			continue;
		}
		if (slant > 0) {
			to = std::min(to, offset / slant);
		} else {
			from = std::max(from, offset / slant);
		}
		if (from > to) {
			return false;
		}
	}
	// With just a direction to follow, the best is one end of the stretch; otherwise it is the
	// point nearest to the wish.
	const float share = p_only_direction ? (p_wish.dot(line.direction) > 0 ? to : from)
										 : CLAMP(line.direction.dot(p_wish - line.point), from, to);
	r_velocity = line.point + line.direction * share;
	return true;
}

// How many lines could be kept to.
size_t solve(const std::vector<Line> &p_lines, float p_speed, const Vector2 &p_wish, bool p_only_direction,
		Vector2 &r_velocity) {
	// When only the direction counts, p_wish must have length 1, or the start would not be at top
	// speed.
	r_velocity = p_only_direction ? p_wish * p_speed : p_wish.limit_length(p_speed);
	for (size_t i = 0; i < p_lines.size(); i++) {
		// A line that is kept already changes nothing. Where it is broken, the new best lies on
		// the line itself, so a search along it is enough.
		if (p_lines[i].miss(r_velocity) > 0) {
			const Vector2 before = r_velocity;
			if (!solve_on_line(p_lines, i, p_speed, p_wish, p_only_direction, r_velocity)) {
				r_velocity = before;
				return i;
			}
		}
	}
	return p_lines.size();
}

// In a crowd nothing suits everybody: the least harm, then.
void solve_crowd(const std::vector<Line> &p_lines, size_t p_from, float p_speed, Vector2 &r_velocity) {
	float harm = 0;
	for (size_t i = p_from; i < p_lines.size(); i++) {
		const Line &line = p_lines[i];
		// Broken no worse than what has been accepted so far, so it may stay as it is.
		if (line.miss(r_velocity) <= harm) {
			continue;
		}
		// Each of these bounds the velocities that break line i at least as much as an earlier
		// line. Within them, getting line i less broken lowers the worst harm.
		std::vector<Line> between;
		for (size_t k = 0; k < i; k++) {
			const Line &other = p_lines[k];
			const float slant = line.direction.cross(other.direction);
			Line middle;
			if (std::abs(slant) > CMP_EPSILON) {
				middle.point = line.point + line.direction * (other.direction.cross(line.point - other.point) / slant);
			} else if (line.direction.dot(other.direction) > 0) {
				// With the same direction the two misses differ by the same amount everywhere, so
				// there is no boundary.
				continue;
			} else {
				middle.point = (line.point + other.point) / 2;
			}
			middle.direction = (other.direction - line.direction).normalized();
			between.push_back(middle);
		}
		const Vector2 before = r_velocity;
		// orthogonal gives (y, -x), so the minus turns it to the left, where line i allows
		// velocities.
		if (solve(between, p_speed, line.direction.orthogonal() * -1, true, r_velocity) < between.size()) {
			r_velocity = before;
		}
		harm = line.miss(r_velocity);
	}
}

// Velocities that lead past the other, which does its half as well.
Line line_past(const Mover &p_own, const Mover &p_other, float p_delta) {
	const Vector2 apart = p_other.place - p_own.place;
	const Vector2 closing = p_own.velocity - p_other.velocity;
	const float reach = p_own.radius + p_other.radius;
	const float distance = apart.length_squared();
	const bool overlap = distance <= reach * reach;
	// Two that overlap already are to be apart after a single step.
	const float time = overlap ? p_delta : p_own.time_horizon;
	// Measured from the middle of the circle of closing velocities that end in a touch after that
	// time. With 10 between them, reach 2, one second and closing at 9, this is -1 and the change
	// is -1: closing at 8 leaves just 2.
	const Vector2 from_end = closing - apart / time;
	Line line;
	Vector2 change;
	if (overlap ||
			(from_end.dot(apart) < 0 &&
					Math::pow(from_end.dot(apart), 2) > reach * reach * from_end.length_squared())) {
		const float length = from_end.length();
		// Two in one place part somehow.
		const Vector2 away = length > 0 ? from_end / length : Vector2(p_own.get_id() < p_other.get_id() ? 1 : -1, 0);
		line.direction = Vector2(away.y, -away.x);
		change = away * (reach / time - length);
	} else {
		// Here the shorter way out is sideways, over a tangent from the origin to that circle. For
		// apart (5, 0) and reach 3, leg is 4 and the direction is (0.8, 0.6) on one side and
		// (-0.8, 0.6) on the other.
		const float leg = std::sqrt(distance - reach * reach);
		const float side = apart.cross(from_end) > 0 ? 1 : -1;
		line.direction = Vector2(apart.x * leg - apart.y * reach * side, apart.x * reach * side + apart.y * leg) *
				(side / distance);
		change = line.direction * closing.dot(line.direction) - closing;
	}
	line.point = p_own.velocity + change / 2;
	return line;
}

} // namespace

Vector2 Mover::find_safe_velocity(const std::vector<Mover *> &p_all, float p_delta) const {
	std::vector<const Mover *> near;
	for (const Mover *other : p_all) {
		// Heights have to overlap as well: movers on floors 0 and 3, both of height 1, ignore each
		// other.
		if (other != this && place.distance_to(other->place) < neighbor_distance && other->floor <= floor + height &&
				floor <= other->floor + other->height) {
			near.push_back(other);
		}
	}
	std::sort(near.begin(), near.end(), [this](const Mover *a, const Mover *b) {
		return place.distance_squared_to(a->place) < place.distance_squared_to(b->place);
	});
	// Sorted beforehand, so the cut drops the farthest. A negative max_neighbors counts as 0.
	near.resize(std::min(near.size(), size_t(std::max(max_neighbors, 0))));
	std::vector<Line> lines;
	for (const Mover *other : near) {
		lines.push_back(line_past(*this, *other, p_delta));
	}
	Vector2 safe;
	const size_t kept = solve(lines, max_speed, wish, false, safe);
	if (kept < lines.size()) {
		solve_crowd(lines, kept, max_speed, safe);
	}
	return safe;
}

void avoid_each_other(const std::vector<Mover *> &p_all, float p_delta) {
	std::vector<Mover *> present;
	for (Mover *mover : p_all) {
		if (mover->note_place()) {
			present.push_back(mover);
		}
	}
	// The ids are taken while everybody is still there. Once the telling starts, a pointer alone
	// can't show that its mover is gone.
	std::vector<std::pair<ObjectID, Vector2>> answers;
	for (const Mover *mover : present) {
		answers.emplace_back(mover->get_id(), mover->find_safe_velocity(present, p_delta));
	}
	// In the next frame the others reckon with these answers, not with how the bodies really
	// moved.
	for (size_t i = 0; i < present.size(); i++) {
		present[i]->velocity = answers[i].second;
	}
	for (size_t i = 0; i < present.size(); i++) {
		if (ObjectDB::get_instance(answers[i].first)) {
			present[i]->tell_velocity();
		}
	}
}

} // namespace godot::navigation
