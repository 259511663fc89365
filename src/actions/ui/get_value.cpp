/*
 * Stores the value of a Range at the start and again on each change while the state runs. After
 * its checks, start listens to value_changed and then stores the first value. From then on
 * hear_change stores each new value and sends the event, until stop_listening ends it on exit.
 * Both ways of storing go through store_value, so they treat the variable alike.
 */
#include "controls.hpp"

#include "kind/kind.hpp"

#include <godot_cpp/classes/range.hpp>

using namespace godot;

// Indexes into the warnings of _warn_get_value, in the order of its sentences.
enum { NO_NODE, NO_RANGE, GOES_NOWHERE, UNFIT_VARIABLE };

class TWGetValueAction : public ActionThatEnds {
	TW_KIND(TWGetValueAction, TWMachineAction,
			"Store the value of a slider, a SpinBox or another Range in a variable, such as the volume in a settings menu. While the state runs, every change is stored too and can send an event.")

	NodePath node_path;
	StringName store_in;
	StringName value_changed_event;

	String summary_default() const override {
		const String who = name_in_line(node_path);
		const String stores = vformat("%s = %s's value", store_in, who);
		if (value_changed_event.is_empty()) {
			return stores;
		}
		return store_in.is_empty() ? vformat("A change to %s sends %s", who, value_changed_event)
								   : vformat("%s, a change sends %s", stores, value_changed_event);
	}
	TypedArray<StringName> optional_names_default() const override { return Array::make("value_changed_event"); }

	TW_WARNING(_warn_get_value, TWMachineBase *m, int32_t index, int32_t which, Node *node, const Variant &now) {
		static constexpr Warning warnings[] = {
			"Get Value on {machine}: there is no node at {path} to read. Pick a slider, a spin box or a progress bar under Node.",
			"Get Value on {machine}: {node} has no value to read. It wants a ProgressBar, a Slider, a SpinBox or another Range.",
			"Get Value on {machine}: Store In and Value Changed Event are both empty, so the value of {node} goes nowhere. Pick a variable under Store In.",
			"Get Value on {machine}: {variable} holds {held}, and the value is a number, so {variable} is left as it was. Store it in a float variable.",
		};
		report_warning(warnings, which, m, index,
				{ { "path", name_in_line(node_path) }, { "node", node }, { "variable", store_in },
						{ "held", kind_in_words(now) } });
	}
};

static void store_value(Work<TWGetValueAction> &work, double value) {
	// The value comes as a double, even from a slider that moves in whole steps. An int variable
	// therefore takes the path for numbers, and doesn't reach the warning about an unfit variable.
	if (work.type_of(work->store_in) == Variant::INT) {
		work.store_number(work->store_in, value);
	} else if (!work.store_fitted(work->store_in, value)) {
		TW_WARN(work, _warn_get_value, UNFIT_VARIABLE, nullptr, work.variable(work->store_in));
	}
}

static void hear_change(Work<TWGetValueAction> &work, const LateArguments &arguments) {
	const double value = arguments[0];
	// Stored before the event is sent, so that whatever the event sets going already finds the new
	// value in the variable.
	store_value(work, value);
	work.send_from_signal(work->value_changed_event, value);
}

static void start(Work<TWGetValueAction> &work) {
	Node *node = work.node(work->node_path);
	Range *range = Object::cast_to<Range>(node);
	// The cast gives null both for a missing node and for one that isn't a Range. The node itself
	// tells which warning fits.
	if (!range) {
		return TW_WARN(work, _warn_get_value, node ? NO_RANGE : NO_NODE, node);
	}
	// One of the two is enough: a slot may store without sending, or send without storing.
	if (is_empty(work->store_in) && is_empty(work->value_changed_event)) {
		return TW_WARN(work, _warn_get_value, GOES_NOWHERE, node);
	}
	// Listening has to come before storing. If the store made the state end first, the listener
	// would be added after the exit that should have removed it, and would go on hearing changes.
	listen_to_control(work, range, TW_NAME("value_changed"), hear_change);
	// The signal only tells of changes, so the value the Range has already is stored here. No
	// event is sent for it.
	store_value(work, range->get_value());
}

TW_DESCRIBE(TWGetValueAction) {
	kind.does_once<start>();
	kind.exit<stop_listening>();

	TW_SETTING(node_path, "The slider, box or bar to read. Leave empty for Self, the node this Machine works on.")
			.hint(PROPERTY_HINT_NODE_PATH_VALID_TYPES, "Range");
	TW_SETTING(store_in, "The variable the value goes into.");
	TW_SETTING(value_changed_event, "Sent with the new value each time it changes. Empty sends nothing.");
}
