/*
 * Listens to one signal of a chosen node while the state runs, and turns each firing into a stored
 * argument and an event. start checks that the node and the signal exist, then connects one of two
 * handlers, and both end in hear. Leaving the state runs stop_listening.
 */
#include "base/heard_from_above.hpp"
#include "kind/kind.hpp"
#include "toolbox/nodes/signals.hpp"

using namespace godot;

// These are positions in the warnings array of _warn_signal, so both must keep the same order.
enum { NO_NODE, NO_SIGNAL };

class TWEventOnSignalAction : public TWMachineAction {
	TW_KIND(TWEventOnSignalAction, TWMachineAction,
			"Listen to any node's signal while this state runs and send an event when it fires, such as a button pressed, a body entering an area or a timer finishing.")

	NodePath node_path;
	StringName signal_name;
	StringName event_name;
	StringName store_argument_in;
	int64_t argument = 1;

	String summary_default() const override {
		if (signal_name.is_empty()) {
			return "Pick a signal to listen for";
		}
		const String place = name_in_line(node_path, "");
		// An empty place or "." is the machine's own node, so the signal's name stands alone.
		const String heard =
				place.is_empty() || place == "." ? String(signal_name) : vformat("%s's %s", place, signal_name);
		if (event_name.is_empty() && !store_argument_in.is_empty()) {
			return vformat("%s goes into %s", heard, store_argument_in);
		}
		return vformat("%s sends %s", heard, name_or(event_name));
	}

	TW_WARNING(_warn_signal, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Event On Signal on {machine}: {path} points at nothing, so there is nothing to listen to. Pick the node under Node.",
			"Event On Signal on {machine}: {node} has no signal called \"{signal}\", so nothing is heard. Pick one from the list beside Signal Name.",
		};
		// Whatever isn't NO_NODE is taken as NO_SIGNAL, which keeps the index within the two
		// warnings.
		report_warning(warnings, which == NO_NODE ? NO_NODE : NO_SIGNAL, m, index,
				{ { "path", name_in_line(node_path) }, { "node", node }, { "signal", signal_name } });
	}
};

static void hear(Work<TWEventOnSignalAction> &work, const LateArguments &arguments) {
	// The setting counts from 1 and the arguments from 0, so 2 reads arguments[1]. The clamp keeps
	// the index from 0 to 7: a setting of 0 reads the first, and 12 reads the eighth.
	work.keep_and_send_from_signal(
			work->store_argument_in, work->event_name, arguments[int(CLAMP(work->argument, 1, 8)) - 1]);
}

static void hear_what_may_come_from_above(Work<TWEventOnSignalAction> &work, const LateArguments &arguments) {
	// Never read, but it must have a name: it lives until the end of the function and so covers
	// all that hear stores and sends.
	const HeardFromAbove news(work.node(work->node_path));
	hear(work, arguments);
}

static void start(Work<TWEventOnSignalAction> &work) {
	Node *node = work.node(work->node_path);
	if (!node || !node->has_signal(work->signal_name)) {
		return TW_WARN(work, _warn_signal, node ? NO_SIGNAL : NO_NODE, node);
	}
	// Godot also emits these two on a node when a parent is hidden, so they get the handler that
	// allows for it.
	const bool may_come_from_above =
			is_same(work->signal_name, TW_NAME("visibility_changed")) || is_same(work->signal_name, TW_NAME("hidden"));
	listen(work, node, work->signal_name, "Event On Signal",
			may_come_from_above ? hear_what_may_come_from_above : hear);
}

TW_DESCRIBE(TWEventOnSignalAction) {
	kind.does_once<start>();
	kind.exit<stop_listening>();

	TW_SETTING(node_path, "Node whose signal to listen to. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(signal_name, "The signal's name, for example \"body_entered\" or \"pressed\".");
	TW_SETTING(event_name,
			"The event sent when it fires. Empty sends none, for a signal only kept in a variable below, such as a slider's value.");
	TW_SETTING(store_argument_in, "Store what the signal hands over in this variable. Empty stores nothing.");
	TW_SETTING(argument,
			"Which of the things the signal hands over is stored and sent with the event, where 1 is the first. A 3D body's input event hands over the camera first and the click second.")
			.range("1,10,1,or_greater,hide_slider");
}
