#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>

namespace godot {

class TWMachine;

// What machines tell the editor that runs the game, what it may ask of them, and the lines of their debug log.
// The editor's plugin relies on the names of the messages and on the order of what they carry.
class DebuggerLink {
public:
	// As of the last process frame: asking the engine would cost more than most frames of a machine.
	static bool is_active() { return active; }
	static void refresh();

	// Both states may be null.
	static void tell_state(const Node *machine, const Ref<Resource> &current, const Ref<Resource> &previous);
	static void tell_paused(const Node *machine, const Ref<Resource> &entered);
	static void tell_event(const Node *machine, const StringName &event, const Variant &data, bool global);

	static void log_state(const Node *machine, const Ref<Resource> &entered, const Ref<Resource> &previous);
	static void log_event(const Node *machine, const StringName &event, bool global);

	// The editor's part: it may watch one machine, pause machines and step them.
	static void listen();
	static bool on_editor_message(const String &message, const Array &data);
	static void start_reporting();
	static void report_watched();
	// Says whether the machine stands where the editor is looking.
	static void machine_ready(const TWMachine *machine);

private:
	static bool active;
};

} // namespace godot
