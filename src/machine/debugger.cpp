/*
 * Carries messages between the running machines and the editor's debugger. What happens in a
 * machine goes out through the tell functions, which send without asking whether a debugger is
 * there and leave that check to their caller. Requests come in through on_editor_message(), once
 * listen() has registered it. A watch request stores a path and an instance id in the shared
 * Editor record and starts a timer that reports the actions of whatever machine stands at that
 * path. Values are filtered by the id instead, which machine_ready() keeps in step with the path.
 */
#include "debugger.hpp"

#include "base/lasting.hpp"
#include "base/name.hpp"
#include "machine.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/engine_debugger.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/timer.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

namespace {

constexpr double seconds_between_reports = 0.2;

// The path is what the editor asked for and outlasts the machine, for instance when a scene is
// loaded again. The id says which instance stands there now, 0 for none.
struct Editor {
	bool is_heard = false;
	String watched_path;
	uint64_t watched_id = 0;
	uint64_t timer_id = 0;

	~Editor() {
		if (is_heard) {
			EngineDebugger::get_singleton()->unregister_message_capture("tarnwick_control");
		}
	}
};

Editor &editor() {
	static Lasting<Editor> one;
	return one.get();
}

void tell(const char *p_message, const Array &p_payload) {
	EngineDebugger::get_singleton()->send_message(p_message, p_payload);
}

// A machine also runs outside the tree, where asking for its path is an error.
String path_of(const Node *p_machine) {
	return p_machine->is_inside_tree() ? String(p_machine->get_path()) : String();
}

// A null state becomes an empty name, so the message keeps its length and order.
String name_of(const Ref<Resource> &p_state) {
	return p_state.is_valid() ? String(p_state->get(TW_NAME("state_name"))) : String();
}

// A machine is told apart by whom it drives.
String log_name(const Node *p_machine) {
	const Node *parent = p_machine->get_parent();
	return parent ? parent->get_name() : p_machine->get_name();
}

SceneTree *scene_tree() {
	return Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
}

// Only absolute paths are looked up. path_of() gives "" for a machine outside the tree, and a
// relative path would be resolved from the root window. Also null when the node there is no
// TWMachine.
TWMachine *machine_at(const String &p_path) {
	SceneTree *tree = scene_tree();
	if (!tree || !p_path.begins_with("/")) {
		return nullptr;
	}
	return Object::cast_to<TWMachine>(tree->get_root()->get_node_or_null(p_path));
}

} // namespace

bool DebuggerLink::active = false;

void DebuggerLink::refresh() {
	active = EngineDebugger::get_singleton()->is_active();
}

void DebuggerLink::tell_state(const Node *p_machine, const Ref<Resource> &p_current, const Ref<Resource> &p_previous) {
	tell("tarnwick:state", Array::make(path_of(p_machine), name_of(p_current), name_of(p_previous)));
}

void DebuggerLink::tell_paused(const Node *p_machine, const Ref<Resource> &p_entered) {
	tell("tarnwick:paused", Array::make(path_of(p_machine), name_of(p_entered)));
}

void DebuggerLink::tell_event(const Node *p_machine, const StringName &p_event, const Variant &p_data, bool p_global) {
	// Nil goes as an empty text, not as the word that stringify() would make of it.
	const String data = p_data.get_type() == Variant::NIL ? String() : p_data.stringify();
	tell("tarnwick:events", Array::make(path_of(p_machine), String(p_event), data, p_global));
}

void DebuggerLink::log_state(const Node *p_machine, const Ref<Resource> &p_entered, const Ref<Resource> &p_previous) {
	UtilityFunctions::print(p_previous.is_valid()
					? vformat("[Machine] %s: %s -> %s", log_name(p_machine), p_previous, p_entered)
					: vformat("[Machine] %s: starts in %s", log_name(p_machine), p_entered));
}

void DebuggerLink::log_event(const Node *p_machine, const StringName &p_event, bool p_global) {
	UtilityFunctions::print(
			vformat("[Machine] %s: event %s%s", log_name(p_machine), p_event, p_global ? " (global)" : ""));
}

void DebuggerLink::listen() {
	// Without a debugger nothing is noted, so a later call can still register. After that, further
	// calls do nothing.
	if (editor().is_heard || !EngineDebugger::get_singleton()->is_active()) {
		return;
	}
	editor().is_heard = true;
	EngineDebugger::get_singleton()->register_message_capture(
			"tarnwick_control", callable_mp_static(&DebuggerLink::on_editor_message));
}

bool DebuggerLink::on_editor_message(const String &p_message, const Array &p_data) {
	if (p_data.is_empty()) {
		return false;
	}
	const String path = p_data[0];
	TWMachine *machine = machine_at(path);

	if (p_message == "watch") {
		// The path is kept even if no machine stands there yet; machine_ready() fills in the id
		// later. Watching the same instance again doesn't send its values a second time.
		const uint64_t before = editor().watched_id;
		editor().watched_path = path;
		editor().watched_id = machine ? machine->get_instance_id() : 0;
		if (machine && editor().watched_id != before) {
			machine->_report_values();
		}
		start_reporting();
		return true;
	}
	// Unlike watching, pausing and stepping need a machine that is there now.
	if (!machine) {
		return false;
	}
	if (p_message == "pause") {
		// A path alone pauses; a path followed by false lets the machine run on.
		machine->set_paused(p_data.size() < 2 || p_data[1].booleanize());
	} else if (p_message == "step") {
		machine->step_once();
	}
	return true;
}

void DebuggerLink::start_reporting() {
	SceneTree *tree = scene_tree();
	// Looked up by id, so a timer that has been freed counts as missing and is replaced, while a
	// living one is never doubled.
	if (!tree || ObjectDB::get_instance(editor().timer_id)) {
		return;
	}
	Timer *timer = memnew(Timer);
	editor().timer_id = timer->get_instance_id();
	timer->set_wait_time(seconds_between_reports);
	// The timer isn't in the tree yet, where it couldn't be started. It starts by itself on
	// entering.
	timer->set_autostart(true);
	// A paused game is when the editor's user looks most closely.
	timer->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	timer->connect(TW_NAME("timeout"), callable_mp_static(&DebuggerLink::report_watched));
	// The root may be in the middle of setting up its children.
	tree->get_root()->call_deferred(TW_NAME("add_child"), timer);
}

void DebuggerLink::report_watched() {
	if (!EngineDebugger::get_singleton()->is_active()) {
		return;
	}
	// Found anew by its path each time, so no pointer is kept to a machine that may be freed
	// between two reports.
	if (TWMachine *machine = machine_at(editor().watched_path)) {
		machine->_report_actions();
	}
}

// A machine at the watched path takes over the id. One that held the id but now stands elsewhere
// gives it up, and others change nothing. While a path is set and the id is 0, no machine reports
// values.
void DebuggerLink::machine_ready(const TWMachine *p_machine) {
	if (!editor().watched_path.is_empty() && path_of(p_machine) == editor().watched_path) {
		editor().watched_id = p_machine->get_instance_id();
	} else if (editor().watched_id == p_machine->get_instance_id()) {
		editor().watched_id = 0;
	}
}

void TWMachine::_report_actions() {
	// The rows come from the actions' scripts, which may do anything to the machine.
	const String path = path_of(this);
	tell("tarnwick:actions", Array::make(path, live_rows()));
}

void TWMachine::_report_values() {
	// While the editor watches one machine, only that one tells its values.
	if (!EngineDebugger::get_singleton()->is_active() ||
			(!editor().watched_path.is_empty() && editor().watched_id != get_instance_id())) {
		return;
	}
	const Dictionary now = get_values();
	// Names and values both go as text: a speed of 3 arrives as "3" under "speed".
	TypedDictionary<String, String> texts;
	for (const StringName name : now.keys()) {
		texts[String(name)] = now[name].stringify();
	}
	tell("tarnwick:values", Array::make(path_of(this), texts));
}
