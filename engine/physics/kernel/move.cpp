#include <physics/kernel/space.hpp>

#include <algorithm>

namespace godot::physics {

namespace {

// A moved body stops this far from what it meets, so that rounding doesn't leave it inside.
constexpr double SKIN = 1e-5;
// Who is this close to the margin has room enough. Without some slack a body at rest would be pushed in every frame.
constexpr double ENOUGH = 0.95;
// How deep a body may be in a one-way shape and still be lifted onto it.
constexpr double ONE_WAY_DEPTH = 0.01;
constexpr int MOST_PUSHES = 8;

// A one-way shape bars only what comes from its top.
bool is_from_top(const Collider &p_collider, const Collider::Piece &p_piece, const btVector3 &p_normal) {
	return (p_collider.get_place().getBasis() * p_piece.down).dot(p_normal) < -SIMDSQRT12;
}

} // namespace

void Space::measure_meetings() {
	for (Meeting &meeting : meetings) {
		meeting.gap = gap_between(*meeting.own, meeting.other.piece->placed);
	}
}

void Space::find_meetings(Collider &p_body, const btVector3 &p_motion, double p_margin, const Filter &p_filter) {
	btVector3 from(SIMD_INFINITY, SIMD_INFINITY, SIMD_INFINITY);
	btVector3 to = -from;
	for (const Placed &piece : own) {
		btVector3 piece_from, piece_to;
		piece.get_bounds(piece_from, piece_to);
		from.setMin(piece_from);
		to.setMax(piece_to);
	}
	btVector3 way_from = from + p_motion;
	btVector3 way_to = to + p_motion;
	way_from.setMin(from);
	way_to.setMax(to);
	const btVector3 margin(p_margin, p_margin, p_margin);
	find_near(way_from - margin, way_to + margin, p_filter);
	meetings.clear();
	for (const Near &other : near) {
		for (size_t i = 0; i < own.size(); i++) {
			meetings.push_back({ &own[i], p_body.pieces[i].shape, other, Gap() });
		}
	}
	measure_meetings();
}

Arrival Space::move(Collider &p_body, const Course &p_course) {
	Arrival arrival;
	own.clear();
	for (const Collider::Piece &piece : p_body.get_pieces()) {
		own.emplace_back(*piece.convex, p_course.from * piece.local);
	}
	if (own.empty()) {
		return arrival;
	}
	find_meetings(p_body, p_course.motion, p_course.margin, p_course.filter);
	if (meetings.empty()) {
		return arrival;
	}

	// First out of what it overlaps, the deepest first: that is what it stands on rather than what it brushes.
	const Meeting *pusher = nullptr;
	Meeting first_pusher;
	for (int i = 0; i <= MOST_PUSHES; i++) {
		const Meeting *deepest = nullptr;
		for (const Meeting &meeting : meetings) {
			if (meeting.gap.distance >= p_course.margin * ENOUGH ||
					(deepest && deepest->gap.distance <= meeting.gap.distance)) {
				continue;
			}
			if (meeting.other.piece->one_way &&
					(meeting.gap.distance < -ONE_WAY_DEPTH ||
							!is_from_top(*meeting.other.collider, *meeting.other.piece, meeting.gap.normal))) {
				continue;
			}
			deepest = &meeting;
		}
		if (!deepest || i == MOST_PUSHES) {
			break;
		}
		if (!pusher) {
			first_pusher = *deepest;
			pusher = &first_pusher;
		}
		const btVector3 push = deepest->gap.normal * (p_course.margin - deepest->gap.distance);
		arrival.push += push;
		for (Placed &piece : own) {
			piece.move(push);
		}
		if (push.length() > 2 * p_course.margin) {
			// It left the neighbourhood that was looked at.
			find_meetings(p_body, p_course.motion, p_course.margin, p_course.filter);
		} else {
			measure_meetings();
		}
	}

	// Then along the motion to the first that bars it.
	const Meeting *barrier = nullptr;
	Gap barrier_gap;
	double first_time = 1;
	for (const Meeting &meeting : meetings) {
		const Gap &gap = meeting.gap;
		const bool one_way = meeting.other.piece->one_way;
		Gap touch = gap;
		double time = 0;
		if (gap.distance < 0) {
			// Still inside: it may leave, but not go deeper.
			if (one_way || p_course.motion.dot(gap.normal) >= 0) {
				continue;
			}
		} else {
			time = time_of_touch(*meeting.own, p_course.motion, meeting.other.piece->placed, gap, touch);
		}
		if (time > first_time || (barrier && time == first_time)) {
			continue;
		}
		if (one_way && !is_from_top(*meeting.other.collider, *meeting.other.piece, touch.normal)) {
			continue;
		}
		barrier = &meeting;
		barrier_gap = touch;
		first_time = time;
	}

	const auto tell = [&](const Meeting &meeting, const Gap &gap) {
		Arrival::Hit hit;
		hit.found = { meeting.other.collider, meeting.other.piece->shape, gap };
		hit.own_shape = meeting.own_shape;
		hit.depth = std::max(0.0, p_course.margin - gap.distance);
		arrival.hits.push_back(hit);
	};
	if (barrier) {
		arrival.share = std::max(0.0, first_time - SKIN / -p_course.motion.dot(barrier_gap.normal));
		barrier_gap.distance = 0;
		tell(*barrier, barrier_gap);
	} else if (pusher && p_course.tells_pushes) {
		tell(*pusher, pusher->gap);
	}
	// What else it touches where it ended.
	if (!arrival.hits.empty() && p_course.most_hits > 1) {
		for (Placed &piece : own) {
			piece.move(p_course.motion * arrival.share);
		}
		measure_meetings();
		for (const Meeting &meeting : meetings) {
			const bool is_told = std::any_of(arrival.hits.begin(), arrival.hits.end(),
					[&](const Arrival::Hit &hit) { return hit.found.gap.normal.dot(meeting.gap.normal) > 0.99; });
			if (meeting.gap.distance <= p_course.margin && !is_told && !meeting.other.piece->one_way &&
					arrival.hits.size() < p_course.most_hits) {
				tell(meeting, meeting.gap);
			}
		}
	}
	return arrival;
}

} // namespace godot::physics
