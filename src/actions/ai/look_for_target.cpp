/*
 * Ties a Perception node's signals to a state machine's events and to a variable holding the
 * target. On entry, start tells the node which group to watch, may have it look at once, stores
 * what it noticed and begins to listen. Whatever was already true by then waits in Memory until
 * announce sends it in the first update. Later signals go through pass_on, which stores the target
 * and sends the event, until the state's exit stops the listening.
 */
#include "base/physics_frame.hpp"
#include "kind/kind.hpp"
#include "toolbox/gameplay/senses.hpp"
#include "toolbox/nodes/signals.hpp"

using namespace godot;

class TWLookForTargetAction : public ActionThatEnds {
	TW_KIND(TWLookForTargetAction, TWMachineAction,
			"Keep watch. While this state runs, the character looks for what Look For names (the player, say), and this sends an event when it turns up, or when what it was watching is given up on. Put it in a state that is doing something else as well, as a guard patrols *and* watches. The Perception node under the character holds the range, the view cone and the memory, and is added for you when you pick what to look for.")

	NodePath body_path;
	StringName look_for = "player";
	StringName spotted_event = "Spotted";
	StringName lost_event = "Lost";
	StringName store_target_in = "target";
	bool look_at_once = true;

	// What was so already when the state began is announced in its first update, once all its actions have been
	// entered. What the Perception node says before that takes its place.
	struct Memory {
		bool is_seen = false;
		bool is_lost = false;
	};

	String summary_default() const override {
		const String thing = name_or(String(look_for).capitalize(), "something");
		return spotted_event.is_empty() ? vformat("Look for %s", thing)
										: vformat("Look for %s, %s when found", thing, spotted_event);
	}
	bool begins_anew(TWMachineBase *) const override { return true; }
	bool wants_physics_default() const override { return look_at_once && physics_runs_apart(); }

	TW_BOUND(void, _warn_look, TWMachineBase *m) const {
		report_warning(
				{ "Look For Target on {machine} has no Perception node under the character.", Told::EVERY_TIME }, m);
	}
};

// Memory is emptied first, so a signal that arrives before the first update replaces the waiting
// announcement and the two aren't both sent. The variable is stored before the event goes out, so
// whoever answers the event reads the new target.
static void pass_on(const Work<TWLookForTargetAction> &work, const StringName &event, const Variant &target) {
	if (work.machine->is_running()) {
		work.own() = {};
		work.store(work->store_target_in, target);
		work.send_from_signal(event, target);
	}
}

static void hear_spotted(Work<TWLookForTargetAction> &work, const LateArguments &arguments) {
	pass_on(work, StringName(work->spotted_event), arguments[0]);
}

static void hear_lost(Work<TWLookForTargetAction> &work, const LateArguments &) {
	pass_on(work, StringName(work->lost_event), Variant());
}

static void start(Work<TWLookForTargetAction> &work) {
	Node *perception = perception_of(work.node(work->body_path));
	// Without the node there is nothing to listen to, so the action ends here with a warning and
	// its Memory stays empty.
	if (!perception) {
		TW_CALL(work, _warn_look, work.machine);
		return work.finish();
	}
	if (!is_empty(work->look_for)) {
		perception->set(TW_NAME("watch_group"), work->look_for);
	}
	// Read before the look below, which may change what is noticed. Comparing the two is how a
	// loss is found: if the variable holds the player and the fresh look finds nobody, the lost
	// event is due.
	const Variant remembered =
			is_empty(work->store_target_in) ? noticed_by(perception) : work.node_in(work->store_target_in);

	// Others listen to it too, and to the variable. They may end the state, or the Perception node.
	const uint64_t id = perception->get_instance_id();
	if (work->look_at_once && perception->is_inside_tree()) {
		perception->call(TW_NAME("look_now"));
	}
	// The node is looked up by its id, as the pointer may be left dangling once other code has
	// run.
	if (!work.still_here() || !ObjectDB::get_instance(id)) {
		return work.finish();
	}
	Node *target = noticed_by(perception);
	const bool has_lost = !target && !holds_nothing(remembered);
	// A target that is remembered but out of sight sets neither flag: it is stored in the
	// variable, and no event is sent for it.
	const bool sees = target && perception->get(TW_NAME("can_see_target")).booleanize();
	// Storing can run other code as well, so the same checks are needed again before the node is
	// used.
	if (!work.store(work->store_target_in, target ? Variant(target) : Variant()) || !ObjectDB::get_instance(id)) {
		return work.finish();
	}

	// Set before listening starts, so that a signal heard afterwards can clear it. The two flags
	// can't both be true, as one needs a target and the other needs none.
	work.own() = { sees, has_lost };
	listen(work, perception, TW_NAME("spotted"), "Look For Target (spotted)", hear_spotted);
	// Coming back into view shares the handler of a first sighting, and so sends the same event.
	listen(work, perception, TW_NAME("seen_again"), "Look For Target (spotted)", hear_spotted);
	listen(work, perception, TW_NAME("lost"), "Look For Target (lost)", hear_lost);
	// With nothing to announce the action is finished already. The listening set up above goes on
	// until the state is left.
	if (!sees && !has_lost) {
		work.finish();
	}
}

static void announce(Work<TWLookForTargetAction> &work, double) {
	// Emptied before anything is sent, so an event that leads back here can't be announced twice.
	// The target is asked for afresh, and if it has gone since the state was entered, no spotted
	// event is sent.
	const auto [sees, has_lost] = std::exchange(work.own(), {});
	if (has_lost) {
		work.send(work->lost_event);
	} else if (Node *target = sees ? noticed_by(perception_of(work.node(work->body_path))) : nullptr) {
		work.send(work->spotted_event, target);
	}
	work.finish();
}

TW_DESCRIBE(TWLookForTargetAction) {
	kind.enter<start>();
	kind.update<announce>();
	kind.exit<stop_listening>();

	TW_SETTING(body_path, "The character doing the looking. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(look_for, "What it looks for. Pick it in the scene, such as the player, or every copy of an enemy.");
	TW_SETTING(spotted_event,
			"Event sent when something comes into view, or an ally passes it on, or what it was dealing with comes back into view. Something it only remembers, out of sight, is not spotted again.");
	TW_SETTING(lost_event,
			"Event sent when what it was watching has been out of sight long enough to give up on. The Perception node's Remember For sets how long.");
	TW_SETTING(store_target_in, "Store what it noticed in this variable, so the rest of the template can act on it.");
	TW_SETTING(look_at_once,
			"Look once as the state is entered, without waiting for the Perception node's next look. Off is fine, but on makes a state react without a tick's delay.");
}
