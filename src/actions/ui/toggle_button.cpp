/*
 * Reads, sets or flips a button in Toggle Mode as the state starts, then follows it for as long as
 * something wants to know. start finds the button, changes it without a signal, connects
 * hear_toggle and stores the present value, in that order. hear_toggle answers later changes by
 * storing the new value and sending the event that fits. Both store through store_state, which
 * warns when the variable can't take a bool.
 */
#include "controls.hpp"

#include "kind/kind.hpp"

#include <godot_cpp/classes/base_button.hpp>

using namespace godot;

// Each value is the index of its text in _warn_toggle, so the two lists must keep the same order.
enum { NO_NODE, NO_BUTTON, SPRINGS_BACK, GOES_NOWHERE, UNFIT_VARIABLE };

class TWToggleButtonAction : public ActionThatEnds {
	TW_KIND(TWToggleButtonAction, TWMachineAction,
			"Read, set or flip a CheckBox, a CheckButton or another button in Toggle Mode, such as Fullscreen in a settings menu. While the state runs, each change the player makes is stored and can send an event.")

	TW_ENUM(Mode, GET, SET, TOGGLE)

	NodePath node_path;
	Mode mode = GET;
	bool button_pressed = true;
	StringName store_in;
	StringName toggled_on_event;
	StringName toggled_off_event;

	// Decides in every mode whether start listens at all. One name out of the three is enough, so
	// Set with just a Toggled Off Event goes on listening after it has turned the button on.
	bool wants_changes() const {
		return !is_empty(store_in) || !is_empty(toggled_on_event) || !is_empty(toggled_off_event);
	}

	String summary_default() const override;
	TypedArray<StringName> optional_names_default() const override {
		return Array::make(StringName("store_in"), StringName("toggled_on_event"), StringName("toggled_off_event"));
	}

	TW_WARNING(_warn_toggle, TWMachineBase *m, int32_t index, int32_t which, Node *node, const Variant &now) {
		static constexpr Warning warnings[] = {
			"Toggle Button on {machine}: there is no node at {path}. Pick a CheckBox, a CheckButton or another button under Node.",
			"Toggle Button on {machine}: {node} is not a button, so it is never on or off. Pick a CheckBox or a CheckButton under Node.",
			"Toggle Button on {machine}: {node} springs back when it is let go, so it is never on or off. Use a CheckBox or a CheckButton, or tick Toggle Mode on {node}.",
			"Toggle Button on {machine}: Get has nowhere to put whether {node} is on. Pick a bool variable under Store In, or a Toggled On or Toggled Off Event.",
			"Toggle Button on {machine}: {variable} holds {held}, and whether a button is on is a bool, so {variable} is left as it was. Store it in a bool variable.",
		};
		report_warning(warnings, which, m, index,
				{ { "path", name_in_line(node_path) }, { "node", node }, { "variable", store_in },
						{ "held", kind_in_words(now) } });
	}
};

String TWToggleButtonAction::summary_default() const {
	const String button = name_in_line(node_path);
	String line;
	switch (mode) {
		case GET:
			if (!wants_changes()) {
				return vformat("Pick a variable for whether %s is on or off", button);
			}
			// With store_in "muted" and a Toggled On Event "Hush", the line reads "muted = whether
			// ... is on or off, on sends Hush". Without a variable it begins with "Listen to".
			line = store_in.is_empty() ? vformat("Listen to %s", button)
									   : vformat("%s = whether %s is on or off", store_in, button);
			break;
		case SET:
			line = vformat("Turn %s %s", button_pressed ? "on" : "off", button);
			break;
		case TOGGLE:
			line = vformat("Turn %s on or off", button);
			break;
	}
	if (!toggled_on_event.is_empty()) {
		line += vformat(", on sends %s", toggled_on_event);
	}
	if (!toggled_off_event.is_empty()) {
		line += vformat(", off sends %s", toggled_off_event);
	}
	return line;
}

// Nobody is told, and so the engine doesn't release the other radio buttons of its group by itself.
static void turn_quietly(BaseButton *button, bool on) {
	const Ref<Resource> group = button->get(TW_NAME("button_group"));
	// Just turning on concerns the group. Turning off, or having no group, leaves the list empty.
	const Array others = on && group.is_valid() ? Array(group->call(TW_NAME("get_buttons"))) : Array();
	for (int64_t i = 0; i < others.size(); i++) {
		if (BaseButton *other = Object::cast_to<BaseButton>(object_in(others[i]))) {
			other->set_pressed_no_signal(false);
		}
	}
	// This has to come last: the group's list holds this button too, so the loop has just turned
	// it off.
	button->set_pressed_no_signal(on);
}

static void store_state(Work<TWToggleButtonAction> &work, bool on) {
	// Also reached with an empty store_in, when only an event is set.
	if (!work.store_fitted(work->store_in, on)) {
		TW_WARN(work, _warn_toggle, UNFIT_VARIABLE, nullptr, work.variable(work->store_in));
	}
}

static void hear_toggle(Work<TWToggleButtonAction> &work, const LateArguments &arguments) {
	const bool on = arguments[0];
	// Stored before the event is sent, so whatever answers the event already finds the new value
	// in the variable.
	store_state(work, on);
	work.send_from_signal(on ? work->toggled_on_event : work->toggled_off_event, on);
}

static void start(Work<TWToggleButtonAction> &work) {
	Node *node = work.node(work->node_path);
	BaseButton *button = Object::cast_to<BaseButton>(node);
	// A failed cast leaves button null, and node tells the two causes apart: no node gives
	// NO_NODE, a node of another class NO_BUTTON. A button without Toggle Mode gives SPRINGS_BACK.
	// Nothing is connected in these cases.
	if (!button || !button->is_toggle_mode()) {
		return TW_WARN(work, _warn_toggle, button ? SPRINGS_BACK : node ? NO_BUTTON : NO_NODE, node);
	}
	if (work->mode == TWToggleButtonAction::SET) {
		turn_quietly(button, work->button_pressed);
	} else if (work->mode == TWToggleButtonAction::TOGGLE) {
		turn_quietly(button, !button->is_pressed());
	}
	if (work->wants_changes()) {
		listen_to_control(work, button, TW_NAME("toggled"), hear_toggle);
		// The variable is right from the start, before the player touches anything. The value is
		// read back from the button, so it holds for Get, Set and Toggle alike.
		store_state(work, button->is_pressed());
	} else if (work->mode == TWToggleButtonAction::GET) {
		// Set and Toggle without any names have still done their work, so only Get has something
		// to complain of.
		TW_WARN(work, _warn_toggle, GOES_NOWHERE, node);
	}
}

TW_DESCRIBE(TWToggleButtonAction) {
	kind.does_once<start>();
	kind.exit<stop_listening>();

	TW_SETTING(node_path, "The button. Leave empty for Self, the node this Machine works on.")
			.hint(PROPERTY_HINT_NODE_PATH_VALID_TYPES, "BaseButton");
	TW_SETTING(mode,
			"Get leaves the button as it is, Set turns it on or off, and Toggle flips it. What this action changes sends no event.");
	TW_SETTING(button_pressed, "Whether to turn it on. The others of its Button Group go off then.")
			.shown_for<&self_type::mode, SET>();
	TW_SETTING(store_in, "The bool variable that is told whether it is on. Empty stores nothing.");
	TW_SETTING(toggled_on_event, "Sent when the player turns it on. Empty sends nothing.");
	TW_SETTING(toggled_off_event, "Sent when the player turns it off. Empty sends nothing.");
}
