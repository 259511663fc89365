/*
 * Walks a character round a list of markers with a wait at each. Every update looks up the list
 * and the marker whose turn it is, then either counts down the wait or walks on; head_for_next
 * moves the turn along when the wait is over or the way is blocked. The turn, the direction and
 * the marker last reached are kept in the machine's variables, with the first two also in Memory
 * for when no variable is named. That lets start take up a round that was broken off, even in the
 * middle of a wait.
 */
#include "headway.hpp"

using namespace godot;

enum { NO_ROUND, MISSING_MARKER };

class TWPatrolAction : public WalkingAction {
	TW_KIND(TWPatrolAction, TWMachineAction,
			"Walk a round from one marker to the next, waiting at each, for ever. Put empty nodes in the level where you want it to go and list them here. A walker that falls turns back at the edge of its floor. The place it has got to is kept in a variable, not in the action. A guard that breaks off to chase somebody picks the round up again at the point it left.")

	TWPatrolAction() : WalkingAction(2.5) {}

	TW_ENUM(Order, LOOP, PING_PONG, ONCE)

	TypedArray<NodePath> points;
	StringName route_group;
	StringName route_group_variable;
	Order order = LOOP;
	double arrive_within = 1.0;
	double wait_at_each = 1.0;
	StringName progress_variable = "patrol point";
	StringName reached_event;
	StringName finished_event = "PatrolDone";

	struct Memory {
		// The route name as last read, and the group made from it. It is optional so that the
		// first reading counts as news whatever it holds, and the text is made into a name again
		// when the value changes.
		std::optional<Variant> named_group;
		StringName group;
		// How far it has got is kept in variables, which outlast the state. With none named, these have to do.
		int64_t progress = 0;
		int64_t step = 1;
		// True while it waits at the marker. The seconds waited are in work.progress(), which is a
		// different thing from the progress above, the marker's index.
		bool is_there = false;
	};

	String summary_default() const override {
		if (points.is_empty()) {
			if (!route_group_variable.is_empty()) {
				return vformat("Patrol the markers in [%s]", route_group_variable);
			}
			return route_group.is_empty() ? String("No markers to patrol yet")
										  : vformat("Patrol the %s markers", route_group);
		}
		String markers = name_in_line(points[0], not_picked());
		for (int64_t i = 1; i < points.size(); i++) {
			markers = vformat(
					i + 1 < points.size() ? "%s, %s" : "%s and %s", markers, name_in_line(points[i], not_picked()));
		}
		return vformat(order == ONCE		 ? "Patrol %s once"
						: order == PING_PONG ? "Patrol %s and back"
											 : "Patrol %s",
				markers);
	}
	bool works_after_finishing_default() const override { return false; }
	String holds_its_state_default() const override {
		return order == ONCE ? "" : "Set Order to Once, move on with an event sent after a Delay";
	}
	PackedStringArray variables_written_default() const override {
		return those_set({ progress_variable, step_variable() });
	}
	PackedStringArray events_sent_default() const override {
		// The finished event is sent in a Once round alone, and is left out when it has the same
		// name as the other so that it isn't listed twice.
		const bool sends_both = order == ONCE && finished_event != reached_event;
		return those_set({ reached_event, sends_both ? finished_event : StringName() });
	}

	TW_WARNING(_warn_patrol, TWMachineBase *m, int32_t index, int32_t which, int64_t marker) {
		report_warning(which == NO_ROUND
						? "Patrol on {machine} has no round to walk. Name the markers in Points, or put them in a group and name that group."
						: "Patrol on {machine}: marker {marker} of its round is missing, so the patrol stops here. A marker that was renamed or deleted has to be picked again.",
				m, index, { { "marker", marker } });
	}

	// Holds which way along the list it goes, 1 or -1.
	StringName step_variable() const { return beside_progress("_step"); }
	// Holds the marker whose event was sent, until it sets out for the next.
	StringName reached_variable() const { return beside_progress("_reached"); }

	// With the default name these are "patrol point_step" and "patrol point_reached". An empty
	// name gives empty names here as well, so none of the three is kept in a variable.
	StringName beside_progress(const char *p_ending) const {
		return progress_variable.is_empty() ? StringName() : StringName(String(progress_variable) + p_ending);
	}
};

static StringName group_to_walk(const Work<TWPatrolAction> &work) {
	if (is_empty(work->route_group_variable)) {
		return work->route_group;
	}
	const Variant named = work.value(work->route_group, work->route_group_variable);
	auto &own = work.own();
	if (is_news(own.named_group, named)) {
		own.group = StringName(UtilityFunctions::str(named));
	}
	return own.group;
}

// Paths or nodes. Markers may come and go at any time.
static Array round_of(const Work<TWPatrolAction> &work) {
	// Points win over a group when both are set. Without points, a tree or a group the list is
	// empty, which patrol reports as having no round.
	if (!work->points.is_empty()) {
		return work->points;
	}
	const StringName group = group_to_walk(work);
	SceneTree *tree = work.tree();
	return tree && !is_empty(group) ? Array(tree->get_nodes_in_group(group)) : Array();
}

static Node *marker_at(const Work<TWPatrolAction> &work, const Variant &entry) {
	if (entry.get_type() != Variant::NODE_PATH) {
		return as_node(entry);
	}
	const NodePath path = entry;
	// An empty path would otherwise mean Self, and the character would be its own marker.
	return path.is_empty() ? nullptr : work.node(path);
}

static int64_t recall(const Work<TWPatrolAction> &work, const StringName &variable, int64_t kept) {
	// The variable can be set to anything from outside. Held to 32 bits, the turn and the step can
	// be added in 64 bits without overflowing.
	return CLAMP(whole_part(work.variable(variable, kept)), int64_t(INT32_MIN), int64_t(INT32_MAX));
}

// Memory is written first, as storing the variable may run other code that ends the state. False
// tells the caller to stop there.
static bool keep(const Work<TWPatrolAction> &work, const StringName &variable, int64_t &kept, int64_t number) {
	kept = number;
	return work.store(variable, double(number));
}

static int64_t progress_of(const Work<TWPatrolAction> &work) {
	return recall(work, work->progress_variable, work.own().progress);
}

// The list must not be empty, which both callers test beforehand. A turn past the end, as when
// markers were removed, means the last one: 7 in a list of 3 gives index 2.
static Node *marker_in_turn(const Work<TWPatrolAction> &work, const Array &round) {
	return marker_at(work, round[CLAMP(progress_of(work), int64_t(0), round.size() - 1)]);
}

static void head_for_next(const Work<TWPatrolAction> &work, int64_t count) {
	// The marker is no longer the one reached once it sets out for another, or start would take it
	// for still waiting there.
	if (!work.store(work->reached_variable(), Variant())) {
		return;
	}
	const bool turns_back = work->order == TWPatrolAction::PING_PONG;
	const StringName step_variable = work->step_variable();
	const int64_t step = turns_back ? recall(work, step_variable, work.own().step) : 1;
	const int64_t progress = progress_of(work);
	int64_t next = progress + step;
	// Going back and forth over 3 markers, from index 2 with step 1, next would be 3. It becomes
	// 1, and the step is stored as -1.
	if (turns_back && (next < 0 || next >= count)) {
		next = progress - step;
		if (!keep(work, step_variable, work.own().step, -step)) {
			return;
		}
	} else if (next >= count) {
		// The turn is left on the last marker when a Once round ends; a Loop starts again from 0.
		if (work->order == TWPatrolAction::ONCE) {
			work.send(work->finished_event);
			return work.finish();
		}
		next = 0;
	}
	// With a single marker, turning back gives -1, which this brings to 0, so it stays with that
	// marker.
	keep(work, work->progress_variable, work.own().progress, CLAMP(next, int64_t(0), count - 1));
}

static Vector3 place_of(const Work<TWPatrolAction> &work, const Node *body, Node *marker) {
	const Vector3 now = Place::of(marker).at;
	if (!is_or_holds(body, marker)) {
		return now;
	}
	// Under the body itself, as in a scene of its own, it would run away with it. So it counts as it lay then.
	Dictionary lay = work.kept();
	// The place is noted the first time the marker is asked about and used from then on, however
	// far the body has carried it since.
	if (!lay.has(marker)) {
		lay[marker] = now;
		work.kept() = lay;
	}
	return lay[marker];
}

static void start(Work<TWPatrolAction> &work) {
	const Node *body = work.node(work->body_path);
	const Array round = body ? round_of(work) : Array();
	// Called for what it notes, not for what it returns. Markers under the body have to be noted
	// before its first step; if the second were noted on the way, it would already have moved
	// along with the body.
	for (int64_t i = 0; i < round.size(); i++) {
		if (Node *marker = marker_at(work, round[i])) {
			(void)place_of(work, body, marker);
		}
	}
	const Node *reached = work.node_in(work->reached_variable());
	// The marker reached must still be the one whose turn it is. If the turn or the list was
	// changed in the meantime, it walks there as usual.
	if (reached && !round.is_empty() && reached == marker_in_turn(work, round)) {
		work.own().is_there = true;
		// With the wait counted as served, the first update moves on to the next marker. When
		// going on from a save the time is left as it stands.
		if (!work.machine->goes_on_from_a_save()) {
			// Whoever left at a marker, to do something there, has waited for long enough.
			work.progress() = work->wait_at_each;
		}
	}
}

static void patrol(Work<TWPatrolAction> &work, double delta) {
	Node *body = work.node(work->body_path);
	if (!body) {
		return work.finish();
	}
	const Array round = round_of(work);
	if (round.is_empty()) {
		return TW_GIVE_UP(work, _warn_patrol, NO_ROUND);
	}
	Node *marker = marker_in_turn(work, round);
	if (!marker) {
		// People count markers from 1, so index 0 is reported as marker 1. The limits match those
		// in marker_in_turn, so the number names the marker that was looked for.
		return TW_GIVE_UP(work, _warn_patrol, MISSING_MARKER, CLAMP(progress_of(work) + 1, int64_t(1), round.size()));
	}

	const Walker walker(work, body, delta);
	auto &own = work.own();
	if (own.is_there) {
		if (!work.is_over(work.progress() += delta, work->wait_at_each)) {
			return walker.stand_still();
		}
		// Cleared before the turn moves on, so the next update walks. Even a wait of 0 takes one
		// update at the marker.
		own.is_there = false;
		return head_for_next(work, round.size());
	}
	// Walking can run other code that frees the marker, so it is held here and asked for again
	// below in place of the bare pointer.
	const HeldNode held(marker);
	const Walk walk = walk_as_far_as_possible(
			work, body, walker, place_of(work, body, marker), AtEdge::STOPS, speed_of(work) / 4, delta, marker);
	if (!is_over(walk)) {
		return;
	}
	// A blocked way skips both the wait and the reached event, so the patrol goes on with the next
	// marker and doesn't push against the obstacle.
	if (walk == Walk::IS_HELD_UP) {
		// By somebody else than the marker, so it wasn't there.
		return head_for_next(work, round.size());
	}
	own.is_there = true;
	work.progress() = 0;
	// Stored before the event is sent, because the event may well leave this state. When the
	// patrol is entered again, start finds the marker here and knows that it was reached.
	if (work.store(work->reached_variable(), held.get())) {
		work.send(work->reached_event, held.get());
	}
}

TW_DESCRIBE(TWPatrolAction) {
	kind.enter<start>();
	kind.update<patrol>();

	TW_SETTING(body_path, "The character walking the round. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(points,
			"The markers to walk between, in order. Any node will do, such as an empty Node3D or Node2D placed where you want it to go.");
	TW_SETTING(route_group,
			"Or walk past everything picked here, in the order they come in the scene. Pick a route's markers, such as Everything under Route.");
	TW_SETTING(route_group_variable,
			"Read the route's group from this String variable instead, so guards sharing one template each walk their own route, set under their Machine's Starting Values.");
	TW_SETTING(order, "What to do at the end of the list.");
	declare_speed(kind, "How fast it walks.");
	TW_SETTING(arrive_within, "How close to a marker counts as having reached it.").metres();
	TW_SETTING(wait_at_each, "Seconds to wait at each marker before moving on.").seconds();
	TW_SETTING(progress_variable,
			"The variable that remembers which marker it is heading for, so it picks up where it left off after chasing somebody.");
	TW_SETTING(reached_event, "Event sent each time it reaches a marker. Empty sends nothing.");
	TW_SETTING(finished_event, "Event sent when a Once round is finished.");
	declare_turning_and_falling(kind, "Turn it to face the way it is walking.");
}
