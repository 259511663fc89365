/*
 * Asks a condition, stores the answer and sends an event for yes or no, then looks for a way to
 * stop asking until the answer could change. start and go_on both lead to ask, which stores the
 * answer before tell sends its event. In every-frame mode rest comes next, and either hands a
 * plain distance question to the fast lane or waits for signals the condition names. Memory
 * carries the last answer, the frame count and the condition in use between these calls.
 */
#include "check.hpp"

#include "conditions/distance.hpp"
#include "toolbox/input/input.hpp"
#include "toolbox/motion/fast_lane.hpp"
#include "toolbox/motion/lane_settings.hpp"

using namespace godot;

// Appends the names that aren't there yet and keeps their order: a, b joined with b, c gives a, b,
// c. names is a copy, so the caller's list stays as it was.
static PackedStringArray joined(PackedStringArray names, const PackedStringArray &more) {
	for (const String &name : more) {
		if (!names.has(name)) {
			names.push_back(name);
		}
	}
	return names;
}

String TWCheckAction::question() const {
	return condition.is_valid() ? condition->shown_summary() : String("nothing yet");
}

String TWCheckAction::summary_default() const {
	if (!true_event.is_empty()) {
		return false_event.is_empty() ? vformat(U"%s → %s", question(), true_event)
									  : vformat(U"%s → %s, else %s", question(), true_event, false_event);
	}
	if (!false_event.is_empty()) {
		return vformat(U"%s → no: %s", question(), false_event);
	}
	return store_in.is_empty() ? vformat("Check %s", question()) : vformat("%s = %s", store_in, question());
}

// Decides between two ways of being run: when true, the action gives up its tick and names the
// condition's variables to watch instead. A condition that waits for the other actions is ruled
// out, because those can finish without a variable changing, and then nothing would prompt the
// question.
bool TWCheckAction::follows_variables() const {
	return repeats() && only_when_it_changes && condition.is_valid() && condition->depends_only_on_variables() &&
			!condition->get_wait_for_actions();
}

bool TWCheckAction::needs_every_tick_default() const {
	return !follows_variables();
}

PackedStringArray TWCheckAction::variables_to_watch_default() const {
	return follows_variables() ? condition->variables_read() : PackedStringArray();
}

// The condition's variables count as the action's own, so whoever asks this action also learns
// what the question reads.
PackedStringArray TWCheckAction::variables_read_default() const {
	const PackedStringArray own = TWMachineAction::variables_read_default();
	return condition.is_valid() ? joined(own, condition->variables_read()) : own;
}

PackedStringArray TWCheckAction::variables_written_default() const {
	const PackedStringArray own = TWMachineAction::variables_written_default();
	return condition.is_valid() ? joined(own, condition->variables_written()) : own;
}

TypedArray<StringName> TWCheckAction::optional_names_default() const {
	return { StringName("true_event"), StringName("false_event"), StringName("store_in") };
}

void TWCheckAction::suit_2d_default() {
	TWMachineAction::suit_2d_default();
	if (condition.is_valid()) {
		suit_settings_2d(condition.ptr());
	}
}

void TWCheckAction::_warn_no_question(TWMachineBase *m, int32_t index) const {
	report_warning(
			"Check on {machine} has no question picked, so it has nothing to ask and sends nothing. Pick one beside Condition.",
			m, index);
}

// Sends the event for an answer that is_to_be_told lets through. Setting frames_awake to 0 makes
// the rest that follows in go_on look for a way to rest at once, as the answer is fresh.
static void tell(const Work<TWCheckAction> &work, TWCheckAction::Memory &own, bool answer) {
	if (work.is_to_be_told(own.last_answer, answer)) {
		own.frames_awake = 0;
		const StringName &event = answer ? work->true_event : work->false_event;
		if (answer) {
			use_press_behind_answer(work.machine, work.index, event);
		}
		work.send(event);
	}
}

// False when it has to be asked again later.
static bool ask(Work<TWCheckAction> &work, TWCheckAction::Memory &own) {
	if (own.asked != work->condition) {
		own.asked = work->condition;
	}
	// While it is asked a script may give the action another one, so the slot holds it.
	TWMachineCondition *condition = own.asked.ptr();
	if (!condition) {
		TW_WARN(work, _warn_no_question);
		return true;
	}
	// False leaves a check that runs once unfinished, so go_on asks again on a later update.
	if (work->must_wait(work.machine, work.index)) {
		return false;
	}
	const bool answer = work.machine->ask(condition, work.index);
	// An undecided answer is dropped, neither stored nor sent. An every-frame check is asked again
	// anyway, while one that runs once has to request the next frame.
	if (condition->take_undecided()) {
		if (!work.every_frame()) {
			work.machine->begin_in_next_frame();
		}
		return false;
	}
	// Asking can run a script that leaves the state, hence still_here before anything is written.
	// The store comes before tell, so whatever the event sets off can already read the answer.
	if (work.still_here() && work.store(work->store_in, answer)) {
		tell(work, own, answer);
	}
	return true;
}

// The settings a check may use and still go to the lane. store_in isn't among them, because the
// lane's callback calls tell alone, which stores nothing.
static LaneSettings known_to_lane{ "condition", "true_event", "false_event", "only_when_it_changes" };
static LaneSettings distance_known_to_lane{ "to_node_path", "group", "distance", "ignore_height" };

// The lane measures for thousands at once. It can do nothing else.
static const TWDistanceCondition *plain_distance_of(const TWCheckAction &check) {
	// Needs a condition that isn't null, as it is dereferenced below. rest makes sure of that
	// before it calls.
	if (check.get_update_interval() > 0 || !known_to_lane.say_all_of(check)) {
		return nullptr;
	}
	// Asked in every frame, so without the engine.
	const TWMachineCondition &condition = *check.condition.ptr();
	// The exact class is compared, since a cast would let a subclass through that may answer in
	// its own way. A script on the condition could do the same, so that is turned down below.
	if (typeid(condition) != typeid(TWDistanceCondition)) {
		return nullptr;
	}
	const TWDistanceCondition &distance = static_cast<const TWDistanceCondition &>(condition);
	const bool is_plain =
			distance_known_to_lane.say_all_of(distance) && Variant(distance.get_script()).get_type() == Variant::NIL;
	return is_plain ? &distance : nullptr;
}

static void rest_in_lane(Work<TWCheckAction> &work, const TWDistanceCondition &distance, bool last) {
	Node *body = work.target();
	// The body has to be a Node2D or a Node3D, and a node it is measured against has to be of the
	// same sort. On any mismatch the function returns without resting, and the check goes on being
	// asked every frame.
	const bool in_2d = Object::cast_to<Node2D>(body);
	if (!in_2d && !Object::cast_to<Node3D>(body)) {
		return;
	}
	if (!distance.to_node_path.is_empty()) {
		const Node *to_node = work.node(distance.to_node_path);
		if (!to_node || in_2d != bool(Object::cast_to<Node2D>(to_node))) {
			return;
		}
	}
	if (TWFastLane *lane = TWFastLane::of(work.machine)) {
		// The lane knows near and far. For a question that is turned round, far is a yes.
		const bool inverted = distance.get_invert();
		// The lane reports near or far, and != inverted turns that into the answer: near with an
		// inverted question gives false. tell then treats it like an answer from ask.
		const Callable told =
				work.later("Check: answer", [inverted](Work<TWCheckAction> &late, const LateArguments &near) {
					tell(late, late.own(), bool(near[0]) != inverted);
				});
		// The last argument goes the other way, from answer back to near. With an inverted
		// question, a last answer of true means far, so the lane starts from false.
		const int32_t job = lane->add(work->wants_physics() || work.machine->ticks_in_physics(), work.machine, body,
				fast_lane::DistanceCheck{ distance.to_node_path, 0, distance.group, real_t(distance.distance),
						distance.ignore_height, told, last != inverted });
		work.machine->rest_in_lane(work.index, lane, job);
	}
}

// Whoever would say that it is time to ask may go, and another take its place.
static Array with_departures(const Array &wakers) {
	// Arrays are shared by reference, so without the copy the additions would end up in the
	// caller's list too.
	Array all = wakers.duplicate();
	for (const Array waker : wakers) {
		if (Node *source = waker.is_empty() ? nullptr : as_node(waker[0])) {
			all.push_back(Array::make(source, "tree_exited"));
		}
	}
	return all;
}

// A question that needn't be asked every frame to notice when its answer changes is left alone until then.
static void rest(Work<TWCheckAction> &work, TWCheckAction::Memory &own) {
	// The count goes up on each call, but just one call in 16 looks further: with the count at 0,
	// 16, 32 and so on. Finding a way to rest costs more than a plain check of the count. The
	// increment stands first so that the later tests can't hold it back.
	if (own.frames_awake++ % 16 != 0 || !work.still_here() || work->condition.is_null() ||
			work->condition->get_wait_for_actions() || !work->only_when_it_changes) {
		return;
	}
	const bool can_rest = work->condition->get_can_rest();
	// The lane is tried for a condition that can't rest by itself. One that can is left to its own
	// signals.
	const TWDistanceCondition *distance = can_rest ? nullptr : plain_distance_of(*work);
	if (!can_rest && !distance) {
		return;
	}
	// Without an earlier answer there is nothing to compare a change with, so the check stays
	// awake.
	if (!own.last_answer) {
		return;
	}
	if (distance) {
		rest_in_lane(work, *distance, *own.last_answer);
	} else if (!*own.last_answer) {
		// Signals are used while the last answer is no. After a yes this branch isn't taken and
		// the question is still asked every frame. The Ref keeps the condition alive during the
		// call, even if the action is given another one.
		const Ref<TWMachineCondition> condition = work->condition;
		const Array wakers = condition->rest_signals(work.machine->as_machine_node(), work.index);
		if (!wakers.is_empty()) {
			// Lets the first frame after waking try to rest again at once. Left at 1, the count
			// would need 15 more frames to reach 16.
			own.frames_awake = 0;
			work.machine->rest_until(work.index, with_departures(wakers));
		}
	}
}

// In every-frame mode the question is asked on each update and may then rest. Otherwise it is
// asked until ask returns true, which ends the action, and is_finished keeps a finished one from
// asking again.
static void go_on(Work<TWCheckAction> &work, double) {
	TWCheckAction::Memory &own = work.own();
	if (work.every_frame()) {
		ask(work, own);
		rest(work, own);
	} else if (!work.machine->is_finished(work.index) && ask(work, own)) {
		work.finish();
	}
}

static void start(Work<TWCheckAction> &work) {
	// Memory is kept when the state begins anew, so the count is cleared by hand. last_answer is
	// left alone, so that an unchanged answer isn't told twice.
	work.own().frames_awake = 0;
	go_on(work, 0);
}

TW_DESCRIBE(TWCheckAction) {
	kind.ends_by_run_mode();
	kind.enter<start>();
	kind.update<go_on>();

	// The editor shows the question's own settings in its place.
	TW_SETTING(condition, "The question to ask. Pick any condition and its own settings appear underneath it.")
			.shown_when([](const TWCheckAction &) { return false; });
	TW_SETTING(store_in, "The variable the answer goes into, as true or false. Empty stores nothing.");
	TW_SETTING(true_event, "Event sent when the answer is true. Empty sends nothing.");
	TW_SETTING(false_event, "Event sent when the answer is false. Empty sends nothing.");
	TW_SETTING(only_when_it_changes, "While this is asked every frame, send an event only when the answer changes.")
			.shown_when([](const TWCheckAction &check) { return check.repeats(); });
}
