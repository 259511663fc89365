/*
 * Keeps a character moving towards a target, in one of two ways. On entering, start hands the
 * whole chase to the fast lane if a Target Variable is named and the lane suits the body and the
 * settings. Otherwise chase does the work in each update: it looks the target up again, steers
 * towards it or stands still, and sends reached_event on arrival. The static methods lend the same
 * search and warning to actions written as scripts.
 */
#include "dealt_with.hpp"

using namespace godot;

class TWChaseAction : public DealingAction {
	TW_KIND(TWChaseAction, TWMachineAction,
			"Go after whatever the Perception node is dealing with, keeping after it as it moves. It walks along the navigation mesh when the character has a NavigationAgent under it, and in a straight line when it has not, so the same action suits a maze and an open field. It stops a little short of its target and sends an event when it gets there, often the cue for an attack.")

	TWChaseAction() : DealingAction(4.0) {}

	double stop_within = 1.5;
	StringName reached_event = "Reached";
	bool finish_on_arrival = false;

	String summary_default() const override {
		return vformat("Chase %s, stopping %s short", name_or(target_variable, "what it senses"), number(stop_within));
	}
	// Without Finish On Arrival, coming close doesn't finish the action, so the answer is advice
	// on how to leave the state.
	String holds_its_state_default() const override {
		return finish_on_arrival ? "" : "Tick Finish On Arrival, move on with an event sent after a Delay";
	}

	// For actions that are scripts, to find what they deal with as ours do.
	TW_BOUND(static void, warn_dealing_with, TWMachineBase *m, int32_t index, Node *body, const StringName &variable,
			const String &action_name) {
		warn_of_nothing_to_deal_with(m, index, body, variable, action_name);
	}
	TW_BOUND(static Node *, dealing_with, TWMachineBase *m, int32_t index, Node *body, const StringName &variable,
			const String &action_name) {
		ERR_FAIL_NULL_V(m, nullptr);
		warn_dealing_with(m, index, body, variable, action_name);
		return as_node(addon::move.call(TW_NAME("dealing_with"), m, body, variable));
	}
};

// finish_on_arrival isn't among them: the callback given to the lane sends the event and finishes
// nothing.
static LaneSettings known_to_lane{ "body_path", "target_variable", "speed", "stop_within", "reached_event",
	"turn_to_face", "turn_speed", "falls" };

static void start(Work<TWChaseAction> &work) {
	Node *body = work.node(work->body_path);
	// The lane is given the name of a variable to follow, so a target that comes from the senses
	// stays with chase.
	if (is_empty(work->target_variable) || !suits_the_lane(work, body, known_to_lane)) {
		return;
	}
	// The lane has no words for a variable that can't hold a node.
	dealt_with(work, body);
	const Callable say_so = work.later("Chase: there",
			[](Work<TWChaseAction> &late, const LateArguments &there) { late.send(late->reached_event, there[0]); });
	hand_to_the_lane(work, body, fast_lane::Chase{ work->target_variable, work->speed, work->stop_within, say_so, {} });
}

static void chase(Work<TWChaseAction> &work, double delta) {
	Node *body = work.node(work->body_path);
	// With no body there is nobody to move, so it finishes even when Finish On Arrival is off.
	if (!body) {
		return work.finish();
	}
	const Walker walker(work, body, delta);
	Node *target = dealt_with_in_the_world(work, body);
	const HeldNode held(target);
	const double speed = speed_of(work);
	// Stays infinite while there is no target, so that having lost it doesn't pass for having
	// arrived.
	double out_of_reach_by = Math::INF;
	if (target) {
		const Vector3 place = Place::of(target).at;
		out_of_reach_by = walker.out_of_reach_by(place, work->stop_within, target);
		walker.steer_to(place, speed, out_of_reach_by);
	} else {
		walker.stand_still();
	}
	// The order matters: the event goes out on arrival, with the target looked up again after the
	// move, and finishing follows only if send returned true.
	if (walker.has_just_come(out_of_reach_by, speed) && work.send(work->reached_event, held.get()) &&
			work->finish_on_arrival) {
		work.finish();
	}
}

TW_DESCRIBE(TWChaseAction) {
	kind.enter<start>();
	kind.update<chase>();

	TW_SETTING(body_path, "The character doing the chasing. Leave empty for Self, the node this Machine works on.");
	declare_target(kind,
			"Chase whatever is in this variable instead of what the Perception node found. Leave it empty to use the senses.");
	declare_speed(kind, "How fast it goes, in metres per second in 3D or pixels per second in 2D.");
	TW_SETTING(stop_within, "Stop this far short of it, so it does not push into what it is chasing.").metres();
	TW_SETTING(reached_event, "Event sent when it gets that close. Empty sends nothing.");
	TW_SETTING(finish_on_arrival,
			"Finish once it has arrived, so a transition on FINISHED carries on. Off keeps chasing until the state is left. Losing what it chases never finishes it, and it stands and waits.");
	declare_turning_and_falling(kind, "Turn it to face what it is chasing as it goes.");
}
