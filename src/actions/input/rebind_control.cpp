/*
 * Binds a control to the next input the player presses, shows the name of the key it is on, or
 * puts the defaults back. The last two finish as they start. Waiting makes a catcher node from the
 * add-on, listens to its caught and gave_up signals and adds it under the machine a little later.
 * The answer arrives in bind or give_up, which send their event and finish the state, and leaving
 * the state drops the signals and frees the catcher.
 */
#include "kind/kind.hpp"
#include "toolbox/input/input.hpp"
#include "toolbox/nodes/add_child.hpp"
#include "toolbox/nodes/marks.hpp"
#include "toolbox/nodes/signals.hpp"

#include <godot_cpp/classes/input_event.hpp>
#include <godot_cpp/classes/script.hpp>

using namespace godot;

// These index the table in _warn_rebind, so the order here and there has to match.
enum { NO_CONTROL, UNKNOWN_CONTROL };

class TWRebindInputAction : public TWMachineAction {
	TW_KIND(TWRebindInputAction, TWMachineAction,
			"Let the player choose their own keys, the way a Controls page in an Options menu does. The state waits for the next key, mouse button or gamepad input pressed and binds it to a control. The choice is kept and comes back the next time the game runs. It can also only show which key a control is on, for the label beside it, or put every control back as it was.")

	TW_ENUM(Change, WAIT_FOR_A_NEW_KEY, ONLY_SHOW_THE_KEY, PUT_BACK_EVERY_DEFAULT)
	// The add-on's scripts count the same way.
	TW_ENUM(Inputs, EITHER, KEYBOARD_AND_MOUSE, GAMEPAD)

	Change change = WAIT_FOR_A_NEW_KEY;
	StringName input_action;
	// Handed to the add-on as a plain integer, both for the catcher and for looking up a key's
	// name.
	Inputs which_inputs = EITHER;
	StringName store_key_name_in;
	StringName bound_event;
	StringName cancelled_event;
	bool keep_the_old_keys = false;

	struct Memory {
		// Held so that stop can free the catcher, however the state is left.
		HeldNode catcher;
	};

	String summary_default() const override {
		switch (change) {
			case ONLY_SHOW_THE_KEY:
				return vformat("%s = the key for %s", store_key_name_in, input_action);
			case PUT_BACK_EVERY_DEFAULT:
				return "Put every control back";
			default:
				return vformat(which_inputs == GAMEPAD				 ? "Wait for a new gamepad button for %s"
								: which_inputs == KEYBOARD_AND_MOUSE ? "Wait for a new key for %s"
																	 : "Wait for a new key or button for %s",
						input_action);
		}
	}
	// Waiting is the one change that outlasts start.
	bool finishes_as_it_starts_default() const override { return change != WAIT_FOR_A_NEW_KEY; }

	TW_WARNING(_warn_rebind, TWMachineBase *m, int32_t index, int32_t which) {
		static constexpr Warning warnings[] = {
			"Rebind Input on {machine} has no control picked, so there is nothing to {verb}. Pick one under Input Action.",
			"Rebind Input on {machine}: {control} is not a key, a button or an input action in Project Settings, so there is nothing to {verb}. Pick one from the list under Input Action.",
		};
		// Any value but NO_CONTROL picks the second text, so the index cannot run past the table.
		report_warning(warnings[which == NO_CONTROL ? NO_CONTROL : UNKNOWN_CONTROL], m, index,
				{ { "control", input_action }, { "verb", change == ONLY_SHOW_THE_KEY ? "show" : "change" } });
	}

	// Null when what the add-on loaded is not a Script.
	TW_BOUND(static Ref<Script>, key_catcher) { return Object::cast_to<Script>(addon::key_catcher.loaded()); }
};

static bool knows_control(const Work<TWRebindInputAction> &work) {
	// Two cases end here, each with its own warning: the setting is empty, or it holds a name that
	// leads to no input.
	if (is_empty(input_action_for(work->input_action))) {
		TW_WARN(work, _warn_rebind, is_empty(work->input_action) ? NO_CONTROL : UNKNOWN_CONTROL);
		return false;
	}
	return true;
}

// The key that was caught, or without one the key that the control is on. False once that has ended the state.
static bool show_key(const Work<TWRebindInputAction> &work, const StringName &control, InputEvent *caught = nullptr) {
	// No variable to fill counts as success, so bind still sends its event and finishes.
	if (is_empty(work->store_key_name_in)) {
		return true;
	}
	return work.store(work->store_key_name_in,
			caught ? addon::input.call(TW_NAME("name_of"), caught)
				   : addon::input.call(TW_NAME("key_name"), control, int64_t(work->which_inputs)));
}

static void bind(Work<TWRebindInputAction> &work, const StringName &control, bool keeps, const Variant &event) {
	// Binding comes first, so that the name stored next and whatever bound_event leads to find the
	// new key in place. If the event is no InputEvent, show_key gets null and asks for the
	// control's key, which by now is the new one.
	addon::input.call(TW_NAME("bind"), control, event, keeps);
	// False means that storing the name has already ended the state, so there is nothing left to
	// send or finish.
	if (show_key(work, control, Object::cast_to<InputEvent>(object_in(event)))) {
		work.send(work->bound_event);
		work.finish();
	}
}

static void give_up(Work<TWRebindInputAction> &work, const LateArguments &) {
	work.send(work->cancelled_event);
	work.finish();
}

// False when there is nothing to wait with.
static bool wait_for_a_key(Work<TWRebindInputAction> &work) {
	const StringName control = work->input_action;
	// The checks run from left to right, so an unknown control warns before anything is stored.
	// The last one puts the present key into the variable, which a label can show during the wait.
	if (!knows_control(work) || !work.tree() || !show_key(work, control)) {
		return false;
	}
	Node *catcher = as_node(addon::key_catcher.call(TW_NAME("new")));
	if (!catcher) {
		return false;
	}
	// Both properties are set before the catcher enters the tree, so it never listens without
	// knowing what it may take.
	catcher->set(TW_NAME("kind"), int64_t(work->which_inputs));
	catcher->set(TW_NAME("sticks_allowed"), as_truth(addon::input.call(TW_NAME("takes_a_stick"), control)));
	// The player was asked about this control, whatever its variable holds by the time of the answer.
	listen(work, catcher, TW_NAME("caught"), "Rebind Input: caught",
			[control, keeps = work->keep_the_old_keys](Work<TWRebindInputAction> &later, const LateArguments &caught) {
				// The signal's first argument is the input event. The choice to keep the old keys
				// is, like the control, the one from when the wait began.
				bind(later, control, keeps, caught[0]);
			});
	// Both signals are connected before the node is added, so no answer can come too early to be
	// heard.
	listen(work, catcher, TW_NAME("gave_up"), "Rebind Input: gave up", give_up);
	// Held before the late add, so that a state left in between can still free a node that has no
	// parent yet.
	work.own().catcher = HeldNode(catcher);
	// Not at once, or it could catch the very press that led to this state.
	add_child_later(work.machine, catcher, keep_out_of_copies);
	return true;
}

static void start(Work<TWRebindInputAction> &work) {
	// Every path but a wait that has begun reaches the finish at the end. A wait that could not
	// begin finishes too, or the state would stay with nothing to end it.
	if (work->change == TWRebindInputAction::PUT_BACK_EVERY_DEFAULT) {
		addon::input.call(TW_NAME("put_back_defaults"));
	} else if (work->change == TWRebindInputAction::ONLY_SHOW_THE_KEY) {
		if (knows_control(work)) {
			show_key(work, work->input_action);
		}
	} else if (wait_for_a_key(work)) {
		return;
	}
	work.finish();
}

static void stop(Work<TWRebindInputAction> &work) {
	// The catcher lives to the end of the frame, and another key may come before that.
	stop_listening(work);
	// Empty when no catcher was made, as for the other two changes, or when it is gone already.
	if (Node *catcher = work.own().catcher.get()) {
		catcher->queue_free();
	}
}

TW_DESCRIBE(TWRebindInputAction) {
	kind.script("rebind_control");
	kind.enter<start>();
	kind.exit<stop>();

	TW_SETTING(change, "What to do.");
	TW_SETTING(input_action,
			"The control to bind. Pick a named control from the list, such as Jump, and every action that names Jump follows the player's new key, while the name stays true. A key picked on its own, such as Key: Space, can be changed too, but every action naming it then still says Space while it answers to the new key.")
			.hidden_for<&self_type::change, PUT_BACK_EVERY_DEFAULT>();
	TW_SETTING(which_inputs,
			"Which kind of input to wait for and show. A new input only ever replaces inputs of the same kind, so changing a control's key keeps its gamepad button. A control on a pad button never takes a stick push, so a thumb resting on the stick cannot put Dash on walking left. Walking, on a stick or on keys alone, takes one. While it waits for one kind, a press of the other kind does nothing at all, so a gamepad's right button cannot close the menu behind a keyboard box. The one exception is a gamepad's Select / Back, which gives up as Escape does.")
			.hidden_for<&self_type::change, PUT_BACK_EVERY_DEFAULT>();
	TW_SETTING(store_key_name_in,
			"The variable the key's name goes into, for a label in the menu, such as W, Space, Mouse Right Button or Pad A. Empty stores nothing.")
			.hidden_for<&self_type::change, PUT_BACK_EVERY_DEFAULT>();
	TW_SETTING(bound_event, "Sent once a new key has been bound.").shown_for<&self_type::change, WAIT_FOR_A_NEW_KEY>();
	TW_SETTING(cancelled_event,
			"Sent when the player gives up, leaving the control as it was, by pressing Escape, or a gamepad's Select / Back when Which Inputs is Keyboard And Mouse or Gamepad.")
			.shown_for<&self_type::change, WAIT_FOR_A_NEW_KEY>();
	TW_SETTING(
			keep_the_old_keys, "Keep the keys it was already on and add the new one. Off, the new key replaces them.")
			.shown_for<&self_type::change, WAIT_FOR_A_NEW_KEY>();
}
