/*
 * Emits a picked signal on a node with none, one or two typed values, once the node, the name and
 * the count have passed their checks. The first check that fails gives a warning and nothing is
 * sent. The count is compared with what the node's signal list declares, and a call that fits is
 * remembered in the action's own memory, so the list needn't be searched each time.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/calls.hpp"

using namespace godot;

// In the order of the warnings in _warn_emit, where the number is used as the index as it stands.
enum { NO_NODE, NO_SIGNAL, NO_SUCH_SIGNAL, TOO_MANY, WRONG_COUNT };

class TWEmitSignalAction : public TWMachineAction {
	TW_KIND(TWEmitSignalAction, TWMachineAction,
			"Make a node send one of its signals, with up to two values, as though the node had sent it itself. Send a button's pressed and whatever listens to the button acts as if it were clicked. It also works for a timer's timeout, or a signal from your own script such as died or opened, heard by plain scripts and other plugins connected to it. Event On Signal is the other half. It listens for a signal and sends the machine an event. Send Event talks to machines, but this talks to anything connected to the node's signal.")

	NodePath node_path;
	StringName signal_name;
	// Decides how many of the two arguments are handed over, whatever they hold. An argument that
	// is counted but empty still goes along.
	int64_t argument_count = 0;
	Variant argument_1;
	Variant argument_2;

	using Memory = CheckedCall;

	String summary_default() const override {
		if (signal_name.is_empty()) {
			return vformat("Pick a signal for %s to emit", name_in_line(node_path));
		}
		PackedStringArray values;
		for (const Variant *value : { &argument_1, &argument_2 }) {
			// The list's own size is the counter. With a count of 1 the first value is added as 0
			// < 1, and the second is not as 1 < 1 fails. A negative count adds none, and a count
			// of 5 adds just the two there are.
			if (values.size() < argument_count) {
				values.push_back(holds_nothing(*value) ? String("nothing") : said(*value));
			}
		}
		const String handed = values.is_empty() ? String() : vformat(" with %s", String(", ").join(values));
		return vformat("%s emits %s", name_in_line(node_path), signal_name) + handed;
	}

	// How many values the signal hands over, or -1 when the node doesn't say.
	TW_BOUND(static int64_t, values_of, Node *node, const StringName &called) {
		// Without a node the record is empty too, so the answer is -1 and not 0, which would mean
		// a signal that hands over nothing.
		const Dictionary record = node ? record_named(node->get_signal_list(), called) : Dictionary();
		return record.is_empty() ? -1 : Array(record.get("args", Array())).size();
	}

	TW_WARNING(_warn_emit, TWMachineBase *m, int32_t index, int32_t which, Node *node, int64_t takes) {
		static constexpr Warning warnings[] = {
			"Emit Signal on {machine}: there is no node here to send a signal from. Pick one under Node.",
			"Emit Signal on {machine} has no signal picked, so nothing is sent. Pick one from the list beside Signal Name.",
			"Emit Signal on {machine}: {node} has no signal called {signal}, so nothing is sent. Pick one from the list beside Signal Name.",
			"Emit Signal on {machine}: Argument Count is {count}, and a signal can hand over 0, 1 or 2 values here, so nothing is sent. Set it to one of those.",
			"Emit Signal on {machine}: {node}'s {signal} hands over {takes} {values}, and Argument Count is {count}, so nothing is sent. Set Argument Count to {takes}.",
		};
		report_warning(warnings, which, m, index,
				{ { "node", node }, { "signal", signal_name }, { "count", argument_count }, { "takes", takes },
						{ "values", takes == 1 ? "value" : "values" } });
	}
};

static void emit(Work<TWEmitSignalAction> &work) {
	Node *node = work.node(work->node_path);
	if (!node || is_empty(work->signal_name)) {
		return TW_WARN(work, _warn_emit, node ? NO_SIGNAL : NO_NODE, node);
	}
	// A copy, since whatever is connected runs during the emission and may change the action's
	// settings.
	const StringName signal = work->signal_name;
	if (!node->has_signal(signal)) {
		return TW_WARN(work, _warn_emit, NO_SUCH_SIGNAL, node);
	}
	const int64_t count = work->argument_count;
	// The editor keeps to this range, but a script can set any number.
	if (count < 0 || count > most_arguments) {
		return TW_WARN(work, _warn_emit, TOO_MANY, node);
	}
	// A reference to the memory, so that the assignment below lasts until the next run. A count
	// that doesn't fit never gets that far and is looked up anew each time.
	if (CheckedCall &known = work.own(); !known.is_of(node, signal, count)) {
		const int64_t declared = TWEmitSignalAction::values_of(node, signal);
		// With 1 declared and a count of 2 this warns and stops. A declared -1 means the node
		// tells nothing of its values, and then any count is let through.
		if (declared >= 0 && declared != count) {
			return TW_WARN(work, _warn_emit, WRONG_COUNT, node, declared);
		}
		known = CheckedCall::of(node, signal, count);
	}
	// The function takes any number of values, so this one line serves none, one and two.
	Arguments(*work, count).handed_to([&](const auto &...values) { return node->emit_signal(signal, values...); });
}

TW_DESCRIBE(TWEmitSignalAction) {
	kind.does<emit>();

	TW_SETTING(node_path, "The node that sends the signal. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(signal_name, "The signal to send, picked from the ones the node has, such as pressed or timeout.");
	TW_SETTING(argument_count,
			"How many values the signal hands over, from 0 to 2. It must match the number of values the signal declares.")
			.range("0,2,1,hide_slider");
	TW_SETTING(argument_1, "First value handed over with the signal.").shown_when(hands_over<self_type, 1>);
	TW_SETTING(argument_2, "Second value handed over with the signal.").shown_when(hands_over<self_type, 2>);

	// Lets scripts read the same limit that emit checks against.
	ClassDB::bind_integer_constant(get_class_static(), StringName(), "MOST_ARGUMENTS", most_arguments);
}
