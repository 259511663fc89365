/*
 * Moves a place through a clip and records the one or two stretches it covered, so that the passed
 * keys can be handed out afterwards. jump and advance overwrite the record, and each_key reads it,
 * so keys have to be fetched before the next move. The clip must be set before any of this.
 */
#include "playhead.hpp"

#include <godot_cpp/core/math.hpp>

#include <cmath>

namespace godot {

void Playhead::jump(double p_place, bool p_sought) {
	place = CLAMP(p_place, 0.0, clip->get_length());
	passed_count = 0;
	sought = p_sought;
}

bool Playhead::advance(double p_delta) {
	const double length = clip->get_length();
	const double from = place;
	// signbit keeps the direction even without movement: a p_delta of 0 at speed -1 gives -0,
	// which counts as backwards.
	const bool backwards = std::signbit(p_delta * speed);
	const double end = backwards ? 0 : length;
	place += p_delta * speed;
	const Animation::LoopMode loop = clip->get_loop_mode();
	// Sixty sixtieths of a second are a whole one, whatever the last digits say.
	const double slack = loop == Animation::LOOP_NONE ? CMP_EPSILON : 0;
	const bool passes_end = backwards ? place <= slack : place >= length - slack;

	passed_count = 1;
	passed[0] = { from, passes_end ? end : place };
	if (!passes_end || place == from) {
		return passes_end && loop == Animation::LOOP_NONE;
	}
	if (loop == Animation::LOOP_NONE) {
		place = end;
		return true;
	}
	passed_count = 2;
	// With length 2, going from 1.9 to 2.2 leaves the stretches 1.9 to 2 and -1 to 0.2.
	if (loop == Animation::LOOP_LINEAR) {
		place = Math::fposmod(place, length);
		// The key at the very start hasn't been passed yet.
		passed[1] = { backwards ? length + 1 : -1, place };
	} else {
		// Here 2.3 becomes 1.7, and the second stretch starts at the end, whose key the first one
		// has used already.
		place = Math::pingpong(place, length);
		speed = -speed;
		passed[1] = { end, place };
	}
	return false;
}

double Playhead::get_time_left() const {
	return clip->get_loop_mode() == Animation::LOOP_NONE ? clip->get_length() - place : INFINITY;
}

void Playhead::each_key(
		const Animation::Track &p_track, const std::function<void(const Animation::Key &)> &p_use) const {
	if (passed_count == 0) {
		const int key = p_track.find_key(place);
		if (key >= 0 && (sought || Math::is_equal_approx(p_track.keys[size_t(key)].time, place))) {
			p_use(p_track.keys[size_t(key)]);
		}
		return;
	}
	for (int i = 0; i < passed_count; i++) {
		const Stretch &way = passed[i];
		if (way.to >= way.from) {
			for (int key = p_track.find_key(way.from) + 1; key <= p_track.find_key(way.to); key++) {
				p_use(p_track.keys[size_t(key)]);
			}
		} else {
			// Looking slightly earlier leaves out a key at the start of the stretch and takes in
			// one at its goal.
			const int last = p_track.find_key(way.from - 2 * CMP_EPSILON);
			for (int key = last; key > p_track.find_key(way.to - 2 * CMP_EPSILON); key--) {
				p_use(p_track.keys[size_t(key)]);
			}
		}
	}
}

} // namespace godot
