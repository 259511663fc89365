#include "check.hpp"

#include "design/editor.hpp"
#include "design/name.hpp"
#include "design/warning.hpp"

namespace godot {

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

void TWCheckAction::_warn_no_question(Node *m, int32_t index) const {
	static constexpr Warning no_question = {
		"Check on {machine} has no question picked, so it has nothing to ask and sends nothing. Pick one beside Condition."
	};
	tell(no_question, m, index);
}

static bool must_wait(const Work<TWCheckAction> &check) {
	const Ref<TWMachineCondition> condition = check->condition;
	return condition.is_valid() && condition->get_wait_for_actions() &&
			!check.machine->actions_done_except(check.index);
}

static void ask(Work<TWCheckAction> &check) {
	const Ref<TWMachineCondition> condition = check->condition;
	if (condition.is_null()) {
		check->_warn_no_question(check.machine, check.index);
		return;
	}
	if (must_wait(check)) {
		return;
	}
	Dictionary memory = check.memory();
	const bool answer = check.machine->ask(condition.ptr(), check.index, memory);
	if (!check.still_here()) {
		return;
	}
	if (!check->store_in.is_empty()) {
		check.machine->set_value(check->store_in, answer);
		if (!check.still_here()) {
			return;
		}
	}
	const Variant last = memory.get("check_last", Variant());
	const bool is_new = last.get_type() == Variant::NIL || bool(last) != answer;
	memory["check_last"] = answer;
	if (is_new || !check.every_frame() || !check->only_when_it_changes) {
		check.machine->send_event(answer ? check->true_event : check->false_event);
	}
}

// After a no, a question that knows what could change its answer is left alone until that happens.
static void rest(Work<TWCheckAction> &check) {
	if (!check.still_here()) {
		return;
	}
	const Ref<TWMachineCondition> condition = check->condition;
	if (condition.is_null() || !condition->get_can_rest() || condition->get_wait_for_actions() ||
			!check->only_when_it_changes) {
		return;
	}
	const Variant last = check.memory().get("check_last", Variant());
	if (last.get_type() != Variant::BOOL || bool(last)) {
		return;
	}
	const Array wakers = condition->rest_signals(check.machine->as_machine_node(), check.index);
	if (!wakers.is_empty()) {
		check.machine->rest_until(check.index, wakers);
	}
}

static void go_on(Work<TWCheckAction> &check, double) {
	if (check.every_frame()) {
		ask(check);
		rest(check);
	} else if (!check.machine->is_finished(check.index) && !must_wait(check)) {
		ask(check);
		check.finish();
	}
}

static void start(Work<TWCheckAction> &check) {
	go_on(check, 0);
}

TW_DESCRIBE(TWCheckAction) {
	kind.category("logic");
	kind.help(
			"Ask one of Tarnwick's questions here in the state instead of on a transition, and do something with the answer. It can keep it in a variable and send one event when it is true and another when it is false. Any condition fits, such as is a variable above a number, is something within reach, is the player touching me, is a property set. Put the question in Condition below and it is asked the same way a transition asks it.");
	kind.enter<start>();
	kind.update<go_on>();

	// The editor shows the question's own settings in its place.
	TW_SETTING(condition)
			.shown_when([](const TWCheckAction &) { return false; })
			.help("The question to ask. Pick any condition and its own settings appear underneath it.");
	TW_SETTING(store_in).help("The variable the answer goes into, as true or false. Empty stores nothing.");
	TW_SETTING(true_event).help("Event sent when the answer is true. Empty sends nothing.");
	TW_SETTING(false_event).help("Event sent when the answer is false. Empty sends nothing.");
	TW_SETTING(only_when_it_changes)
			.shown_when([](const TWCheckAction &check) { return check.repeats(); })
			.help("While this is asked every frame, send an event only when the answer changes.");

	ClassDB::bind_method(D_METHOD("_warn_no_question", "m", "index"), &TWCheckAction::_warn_no_question);
}

} // namespace godot
