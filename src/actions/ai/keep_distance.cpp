/*
 * Holds a character inside a band of distances from its target. On entry, start draws a random
 * extra and keeps it in Memory; every update then adds it to both limits, measures how far the
 * character is outside them, and drives it forwards, backwards or not at all along the line to the
 * target. Coming to rest inside the band sends the settled event.
 */
#include "base/dice.hpp"
#include "dealt_with.hpp"

using namespace godot;

class TWKeepDistanceAction : public DealingAction {
	TW_KIND(TWKeepDistanceAction, TWMachineAction,
			"Hold a sensible distance. Close in when too far, back off when too near, and stand still in between. Without this, several enemies all walk into the same spot and end up inside each other and inside you. It never holds a state up, so put it beside whatever else the state does, such as circling, watching or waiting for an opening.")

	TWKeepDistanceAction() : DealingAction(3.0) {}

	double no_closer_than = 2.0;
	double no_further_than = 3.5;
	double spread = 0.5;
	StringName settled_event = "InPosition";

	struct Memory {
		// Within the spread, so that several don't stand on one ring.
		double further = 0;
	};

	String summary_default() const override {
		return vformat("Keep %s to %s away", number(no_closer_than), number(no_further_than));
	}
};

static void start(Work<TWKeepDistanceAction> &work) {
	// Drawn once on entry and not in the update, or the band would jump about under the
	// character's feet.
	work.own().further = roll_up_to(work->spread);
}

static void keep_distance(Work<TWKeepDistanceAction> &work, double delta) {
	Node *body = work.node(work->body_path);
	Node *target = dealt_with_in_the_world(work, body);
	if (!body) {
		return;
	}
	// Made before the target is tested, as a character with nobody to keep away from still has to
	// be brought to a stand.
	const Walker walker(work, body, delta);
	if (!target) {
		return walker.stand_still();
	}
	if (!walker.is_character()) {
		return TW_WARN(work, _warn_not_character, body);
	}
	const Vector3 place = Place::of(target).at;
	const double further = work.own().further;
	const double too_far_by = walker.out_of_reach_by(place, work->no_further_than + further, target);
	// The extra shifts the whole band and leaves its width alone. With an extra of 0.3 the near
	// limit is 2.3, so at a distance of 2.0 this is 0.3 and the character backs off.
	const double too_near_by = work->no_closer_than + further - walker.distance_to(place);

	const Vector3 toward = walker.direction_to(place);
	const double speed = speed_of(work);
	// A negative speed walks it backwards along the same direction that it is turned to face
	// below. Should the limits be set the wrong way round, closing in wins over backing off.
	walker.drive_along(toward, too_far_by > 0 ? speed : too_near_by > 0 ? -speed : 0);
	walker.move();
	walker.face(toward);
	// The larger of the two is above zero on either side of the band and zero or less within it,
	// so one test serves for arriving from both sides.
	if (walker.has_just_come(MAX(too_far_by, too_near_by), speed)) {
		work.send(work->settled_event, target);
	}
}

TW_DESCRIBE(TWKeepDistanceAction) {
	kind.does_once<start>();
	kind.update<keep_distance>();

	TW_SETTING(body_path, "The character. Leave empty for Self, the node this Machine works on.");
	declare_target(kind, "Keep away from whatever is in this variable instead of what the Perception node found.");
	TW_SETTING(no_closer_than, "Any closer than this and it backs off. Measured along the floor, as it walks.")
			.metres();
	TW_SETTING(no_further_than, "Any further than this and it closes in. Between the two it stands its ground.")
			.metres();
	TW_SETTING(spread,
			"Vary the distance a little from one character to the next, so a group does not all stand on the same ring and shove each other. Each one picks its own amount within this when the state is entered. Zero puts them all at the same distance.")
			.metres();
	declare_speed(kind, "How fast it moves either way.");
	TW_SETTING(settled_event, "Event sent the first time it settles into the gap, often the cue to attack.");
	declare_turning_and_falling(
			kind, "Turn it to face what it is keeping away from, even while walking backwards.", falls_help);

	TW_METHOD(_warn_not_character, "m", "index", "body");
}
