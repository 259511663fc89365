/*
 * On entry this fetches one remembered position from the Perception node and holds on to it. Each
 * update then walks the character there, has it stand and swing its gaze to both sides, and at the
 * end sends the give-up event and finishes. The kept value of the work switches between the two
 * phases: while it is empty the character is still walking, and once it holds the heading and side
 * it arrived with, the character looks around. Without a body or a place, the first update gives
 * up at once.
 */
#include "headway.hpp"
#include "toolbox/gameplay/senses.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/motion/placing.hpp"

using namespace godot;

// Tells _warn_search which of its two texts to report, so start() need only say whether the node
// or its memory was missing.
enum { NO_PERCEPTION, NOTHING_SEEN };

class TWSearchLastKnownAction : public WalkingAction {
	TW_KIND(TWSearchLastKnownAction, TWMachineAction,
			"Go and look where it last saw the thing it was chasing. This is the action that makes an enemy feel like it is thinking. It does not know where you are, it knows where you *were*, and it goes there to find out. The place comes from the Perception node's memory. If it sees its target again on the way, Look For Target in the same state says so and the template can turn back into a chase.")

	TWSearchLastKnownAction() : WalkingAction(3.0) {}

	double arrive_within = 1.0;
	double look_around_for = 2.0;
	StringName gave_up_event = "GaveUp";
	StringName arrived_event;

	struct Memory {
		// Nil when there is nothing to look for, which search() takes as the sign to give up.
		Variant place;
	};

	String summary_default() const override { return "Search where it was last seen"; }
	bool works_after_finishing_default() const override { return false; }

	TW_WARNING(_warn_search, TWMachineBase *m, int32_t index, int32_t which) {
		static constexpr Warning no_perception = {
			"Search Last Known on {machine} has no Perception node under the character, so there is no last known place to search and it gives up at once.",
			Told::EVERY_TIME
		};
		static constexpr Warning nothing_seen = {
			"Search Last Known on {machine}: its Perception has never seen anything, so there is no last known place to search and it gives up at once."
		};
		report_warning(which == NO_PERCEPTION ? no_perception : nothing_seen, m, index);
	}
};

// The last known position goes first, and the place where the target was lost only stands in when
// the first holds nothing.
static Variant last_place_of(const Node &perception) {
	const Variant known = perception.get(TW_NAME("last_known_position"));
	return holds_nothing(known) ? perception.get(TW_NAME("last_lost_position")) : known;
}

// The place is read only here, so whatever Perception learns during the walk doesn't shift the
// goal. An empty place is stored and warned about, but the giving up itself is left to the first
// update.
static void start(Work<TWSearchLastKnownAction> &work) {
	const Node *body = work.node(work->body_path);
	const Node *perception = perception_of(body);
	const Variant place = perception ? last_place_of(*perception) : Variant();
	work.own().place = place;
	if (holds_nothing(place)) {
		TW_WARN(work, _warn_search, perception ? NOTHING_SEEN : NO_PERCEPTION);
	}
}

static void give_up(const Work<TWSearchLastKnownAction> &work) {
	work.send(work->gave_up_event);
	work.finish();
}

// In radians: the heading in 2D, the global turn about the y axis in 3D, and 0 for a body that is
// neither.
static double facing_of(const Node *body) {
	if (const Node2D *flat = Object::cast_to<Node2D>(body)) {
		return heading_2d(*flat);
	}
	const Node3D *solid = Object::cast_to<Node3D>(body);
	return solid ? solid->get_global_rotation().y : 0.0;
}

// Headway is the least progress that still counts as walking. At a speed of 3 and an arrive_within
// of 1 it is max(0.75, 0.1) = 0.75. The second term keeps it above zero for a character whose
// speed is 0.
static void go_there(const Work<TWSearchLastKnownAction> &work, Node *body, const Walker &walker, const Variant &place,
		double delta) {
	// Somebody may be standing on the spot.
	const double headway = MAX(speed_of(work) / 4, work->arrive_within / 10);
	if (!is_over(walk_as_far_as_possible(work, body, walker, place, AtEdge::STEPS_OFF, headway, delta))) {
		return;
	}
	// As it came.
	work.kept() = Array::make(facing_of(body), faces_left(body));
	// The kept array was filled just before, so the next update goes to look_around() and the
	// event isn't sent a second time.
	work.send(work->arrived_event);
}

// To one side of how it faced when it came, by a swing of -1 to 1.
static void look_aside(const Array &came, Node *body, const Walker &walker, double swing) {
	constexpr double furthest = Math::PI / 3;
	// Measured from the heading on arrival and not from the present one, or the swings would add
	// up step by step. A swing of 0.5 looks 30 degrees aside, a full one 60.
	const double angle = double(came.front()) + swing * furthest;
	Node2D *flat = Object::cast_to<Node2D>(body);
	const Placing placing(body);
	// A side-on character can't be rotated to look aside, so it flips instead. One that came
	// facing right looks left while the swing is negative and right otherwise; one that came
	// facing left does the opposite.
	if (flat && (walker.goes_sideways() || is_side_on(flat))) {
		set_faces_left(flat, (swing < 0) != bool(came.back()));
	} else if (flat) {
		flat->set_rotation(real_t(rotation_for_heading_2d(*flat, angle)));
	} else if (Node3D *solid = Object::cast_to<Node3D>(body)) {
		// Only the turn about the y axis is replaced; the tilt on the other two axes stays as it
		// was.
		const Vector3 rotation = solid->get_global_rotation();
		solid->set_global_rotation(Vector3(rotation.x, real_t(angle), rotation.z));
	}
}

static void look_around(const Work<TWSearchLastKnownAction> &work, Node *body, const Walker &walker, double delta) {
	const double waited = work.progress() += delta;
	walker.stand_still();
	if (work->turn_to_face) {
		// One whole sine wave fits into the time. With 2 seconds it is furthest to one side at
		// 0.5, ahead again at 1, furthest to the other side at 1.5 and back ahead at 2. The lower
		// bound of 0.01 avoids dividing by zero when the time is set to 0.
		look_aside(work.kept(), body, walker, Math::sin(waited / MAX(work->look_around_for, 0.01) * Math::TAU));
	}
	if (work.is_over(waited, work->look_around_for)) {
		give_up(work);
	}
}

static void search(Work<TWSearchLastKnownAction> &work, double delta) {
	Node *body = work.node(work->body_path);
	const Variant place = work.own().place;
	if (!body || holds_nothing(place)) {
		return give_up(work);
	}
	// A body outside the tree has no global position to steer from, so the step is skipped and the
	// search waits without finishing.
	if (!body->is_inside_tree()) {
		return;
	}
	const Walker walker(work, body, delta);
	if (!holds_nothing(work.kept())) {
		look_around(work, body, walker, delta);
	} else {
		go_there(work, body, walker, place, delta);
	}
}

TW_DESCRIBE(TWSearchLastKnownAction) {
	kind.enter<start>();
	kind.update<search>();

	TW_SETTING(body_path, "The character doing the searching. Leave empty for Self, the node this Machine works on.");
	declare_speed(kind, "How fast it searches, usually slower than a chase.");
	TW_SETTING(arrive_within, "How close to the remembered place counts as having got there.").metres();
	TW_SETTING(look_around_for,
			"Seconds to stand and look around after arriving, turning one way and the other, before giving up. Hardly moving for a second, because somebody is standing on the spot or something is in the way, counts as arriving.")
			.seconds();
	TW_SETTING(gave_up_event,
			"Event sent once, when it has arrived and looked around and found nothing, or has nowhere to look.");
	TW_SETTING(arrived_event, "Event sent the moment it reaches the place, before it looks around.");
	declare_turning_and_falling(
			kind, "Turn it to face the way it is going, and look one way and the other once it gets there.");
}
