#include <physics/kernel/space.hpp>

#include <algorithm>

namespace godot::physics {

namespace {

// Who is this close to the margin has room enough. Without some slack a body at rest would be pushed in every frame.
constexpr double ENOUGH = 0.95;
// Who is no further off than this many margins still touches.
constexpr double TOUCHING = 2 - ENOUGH;
// A body that starts deeper in something gets out only bit by bit, and goes nowhere else meanwhile.
constexpr double STUCK_IN_2D = 0.006;
constexpr double STUCK_IN_3D = 0.25;
// How deep a body may be in a one-way shape and still be lifted onto it.
constexpr double ONE_WAY_DEPTH = 0.008;
constexpr int MOST_PUSHES = 8;

} // namespace

// A one-way shape bars only what comes from its top.
bool Space::is_from_top(const Near &p_one_way, const btVector3 &p_normal) {
	return (p_one_way.collider->place.getBasis() * p_one_way.piece->down).dot(p_normal) < -SIMDSQRT12;
}

bool Space::is_on_top(const Meeting &p_meeting) {
	return p_meeting.gap.distance > -ONE_WAY_DEPTH && is_from_top(p_meeting.other, p_meeting.gap.normal);
}

void Space::measure_meetings() {
	for (Meeting &meeting : meetings) {
		meeting.gap = gap_between(*meeting.own, meeting.other.piece->placed);
		meeting.closest = std::min(meeting.closest, meeting.gap.distance);
	}
}

// Adds whoever among `near` the pieces could meet from where they are now.
void Space::add_meetings(const Collider &p_body, const Course &p_course) {
	const size_t known = meetings.size();
	btVector3 from, to;
	bounds_of(own, from, to);
	include_way(from, to, p_course.motion, p_course.margin * TOUCHING);
	for (const Near &other : near) {
		if (!TestAabbAgainstAabb2(from, to, other.collider->bounds_from, other.collider->bounds_to) ||
				std::any_of(meetings.begin(), meetings.begin() + known,
						[&](const Meeting &meeting) { return meeting.other.piece == other.piece; })) {
			continue;
		}
		for (size_t i = 0; i < own.size(); i++) {
			meetings.push_back({ &own[i], p_body.pieces[i].shape, other, Gap(), SIMD_INFINITY });
		}
	}
	measure_meetings();
}

// Out of what the body overlaps, the deepest first: that is what it stands on rather than what it brushes.
btVector3 Space::push_out(const Collider &p_body, const Course &p_course) {
	btVector3 way(0, 0, 0);
	for (int i = 0; i < MOST_PUSHES; i++) {
		const Meeting *deepest = nullptr;
		for (const Meeting &meeting : meetings) {
			if (meeting.gap.distance < (deepest ? deepest->gap.distance : p_course.margin * ENOUGH) &&
					(!meeting.other.piece->one_way || is_on_top(meeting))) {
				deepest = &meeting;
			}
		}
		if (!deepest) {
			break;
		}
		const btVector3 push = deepest->gap.normal * (p_course.margin - deepest->gap.distance);
		way += push;
		for (Placed &piece : own) {
			piece.move(push);
		}
		if (push.length() > 2 * p_course.margin) {
			// It left the neighbourhood that was looked at.
			btVector3 from, to;
			bounds_of(own, from, to);
			include_way(from, to, p_course.motion, p_course.margin * TOUCHING);
			find_near(from, to, p_course.filter);
			add_meetings(p_body, p_course);
		} else {
			measure_meetings();
		}
	}
	return way;
}

// What the body started too deep in, or couldn't be pushed out of.
const Space::Meeting *Space::find_trap(double p_margin) const {
	const auto trap = std::find_if(meetings.begin(), meetings.end(), [&](const Meeting &meeting) {
		return !meeting.other.piece->one_way &&
				(meeting.closest < -(flat ? STUCK_IN_2D : STUCK_IN_3D) || meeting.gap.distance < -4 * p_margin);
	});
	return trap == meetings.end() ? nullptr : &*trap;
}

// The first that bars the way, with the gap where they meet and the share of the motion until then.
const Space::Meeting *Space::find_barrier(const btVector3 &p_motion, Gap &r_gap, double &r_time) const {
	const Meeting *barrier = nullptr;
	r_time = 1;
	for (const Meeting &meeting : meetings) {
		const bool one_way = meeting.other.piece->one_way;
		Gap gap = meeting.gap;
		double time = 0;
		if (gap.distance >= 0) {
			time = time_of_touch(*meeting.own, p_motion, meeting.other.piece->placed, gap, gap);
		} else if (one_way || p_motion.dot(gap.normal) >= 0) {
			// Still inside: it may leave, but not go deeper.
			continue;
		}
		if (time > r_time || (barrier && time == r_time) || (one_way && !is_from_top(meeting.other, gap.normal))) {
			continue;
		}
		barrier = &meeting;
		r_gap = gap;
		r_time = time;
	}
	return barrier;
}

const Arrival &Space::move(Collider &p_body, const Course &p_course) {
	arrival.push.setZero();
	arrival.share = 1;
	arrival.hits.clear();
	if (p_body.get_pieces().empty()) {
		return arrival;
	}
	// Most bodies have nothing around them, so they are asked for before the body is looked at closely.
	const btVector3 reach(p_body.reach, p_body.reach, p_body.reach);
	btVector3 from = p_course.from.getOrigin() - reach;
	btVector3 to = p_course.from.getOrigin() + reach;
	include_way(from, to, p_course.motion, p_course.margin * TOUCHING);
	find_near(from, to, p_course.filter);
	if (near.empty()) {
		return arrival;
	}
	own.clear();
	for (const Collider::Piece &piece : p_body.pieces) {
		own.emplace_back(*piece.convex, p_course.from * piece.local);
	}
	meetings.clear();
	add_meetings(p_body, p_course);
	if (meetings.empty()) {
		return arrival;
	}

	arrival.push = push_out(p_body, p_course);
	Gap gap;
	double time;
	if (const Meeting *trap = find_trap(p_course.margin)) {
		arrival.share = 0;
		arrival.hits.push_back(
				{ { trap->other.collider, trap->other.piece->shape, trap->gap }, trap->own_shape, -trap->closest });
	} else if (const Meeting *barrier = find_barrier(p_course.motion, gap, time)) {
		arrival.share = last_free_share(time);
		arrival.hits.push_back(
				{ { barrier->other.collider, barrier->other.piece->shape, gap }, barrier->own_shape, p_course.margin });
	} else if (!p_course.tells_pushes) {
		return arrival;
	}
	if (arrival.hits.size() == p_course.most_hits) {
		return arrival;
	}

	// What else it touched and hasn't left, the deepest first.
	for (Placed &piece : own) {
		piece.move(p_course.motion * arrival.share);
	}
	measure_meetings();
	std::sort(
			meetings.begin(), meetings.end(), [](const Meeting &a, const Meeting &b) { return a.closest < b.closest; });
	for (const Meeting &meeting : meetings) {
		if (meeting.closest > p_course.margin * TOUCHING || arrival.hits.size() == p_course.most_hits) {
			break;
		}
		const bool is_told = std::any_of(arrival.hits.begin(), arrival.hits.end(),
				[&](const Arrival::Hit &hit) { return hit.found.gap.normal.dot(meeting.gap.normal) > 0.99; });
		if (is_told || meeting.gap.distance > p_course.margin * TOUCHING ||
				(meeting.other.piece->one_way && !is_on_top(meeting))) {
			continue;
		}
		arrival.hits.push_back({ { meeting.other.collider, meeting.other.piece->shape, meeting.gap }, meeting.own_shape,
				std::max(0.0, p_course.margin - meeting.gap.distance) });
	}
	return arrival;
}

} // namespace godot::physics
