#include "kind/kind.hpp"
#include "kind/readers.hpp"
#include "kind/warning.hpp"
#include "kind/wording.hpp"
#include "toolbox/nodes/signals.hpp"

namespace godot {

class TWEventOnSignalAction : public TWMachineAction {
	TW_KIND(TWEventOnSignalAction, TWMachineAction)

public:
	NodePath node_path;
	StringName signal_name;
	StringName event_name;
	StringName store_argument_in;
	int64_t argument = 1;

	String summary_default() const override;

	void _warn_signal(Node *m, int32_t index, int32_t which, Node *node) const;
};

String TWEventOnSignalAction::summary_default() const {
	if (signal_name.is_empty()) {
		return "Pick a signal to listen for";
	}
	const String place = name_in_line(node_path, "");
	const String heard =
			place.is_empty() || place == "." ? String(signal_name) : vformat("%s's %s", place, signal_name);
	if (event_name.is_empty() && !store_argument_in.is_empty()) {
		return vformat("%s goes into %s", heard, store_argument_in);
	}
	return vformat("%s sends %s", heard, event_name.is_empty() ? not_picked() : String(event_name));
}

void TWEventOnSignalAction::_warn_signal(Node *m, int32_t index, int32_t which, Node *node) const {
	static constexpr Warning no_node = {
		"Event On Signal on {machine}: {path} points at nothing, so there is nothing to listen to. Pick the node under Node."
	};
	static constexpr Warning no_signal = {
		"Event On Signal on {machine}: {node} has no signal called \"{signal}\", so nothing is heard. Pick one from the list beside Signal Name."
	};
	if (which == 0) {
		report_warning(no_node, m, index, { { "path", name_in_line(node_path) } });
	} else if (node) {
		report_warning(no_signal, m, index, { { "node", node }, { "signal", signal_name } });
	}
}

static void hear(Work<TWEventOnSignalAction> &listener, const LateArguments &arguments) {
	const int64_t wanted = CLAMP(listener->argument, 1, 8);
	const Variant value = arguments[int(wanted - 1)];
	if (!listener->store_argument_in.is_empty()) {
		listener.machine->set_value(listener->store_argument_in, value);
	}
	if (!listener->event_name.is_empty() && listener.machine_exists()) {
		listener.machine->send_event_from_signal(listener->event_name, value);
	}
}

static void start(Work<TWEventOnSignalAction> &listener) {
	Node *node = node_of(listener.machine, listener->node_path);
	const StringName signal = listener->signal_name;
	if (!node || !node->has_signal(signal)) {
		TW_WARN(listener, _warn_signal, node ? 1 : 0, node);
	} else {
		listen(listener, node, signal, "Event On Signal", hear);
	}
}

TW_DESCRIBE(TWEventOnSignalAction) {
	kind.category("input");
	kind.help(
			"Listen to any node's signal while this state runs and send an event when it fires, such as a button pressed, a body entering an area or a timer finishing.");
	kind.does_once<start>();
	kind.exit<stop_listening>();

	TW_SETTING(node_path).help("Node whose signal to listen to. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(signal_name).help("The signal's name, for example \"body_entered\" or \"pressed\".");
	TW_SETTING(event_name)
			.help("The event sent when it fires. Empty sends none, for a signal only kept in a variable below, such as a slider's value.");
	TW_SETTING(store_argument_in).help("Store what the signal hands over in this variable. Empty stores nothing.");
	TW_SETTING(argument)
			.range("1,10,1,or_greater,hide_slider")
			.help("Which of the things the signal hands over is stored and sent with the event, where 1 is the first. A 3D body's input event hands over the camera first and the click second.");

	ClassDB::bind_method(D_METHOD("_warn_signal", "m", "index", "which", "node"), &TWEventOnSignalAction::_warn_signal);
}

} // namespace godot
