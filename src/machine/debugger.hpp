#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>

namespace godot {

// What a machine tells the editor that runs the game, and what it prints when its debug log is on.
// The editor's plugin relies on the names of the messages and on the order of what they carry.
class DebuggerLink {
public:
	// As of the last process frame: asking the engine costs more than most frames of a machine.
	static bool is_active() { return active; }
	static void refresh();

	// Both states may be null.
	static void tell_state(const Node *machine, const Ref<Resource> &current, const Ref<Resource> &previous);
	static void tell_paused(const Node *machine, const Ref<Resource> &entered);
	static void tell_event(const Node *machine, const StringName &event, const Variant &data, bool global);

	static void log_state(const Node *machine, const Ref<Resource> &entered, const Ref<Resource> &previous);
	static void log_event(const Node *machine, const StringName &event, bool global);

private:
	static bool active;
};

} // namespace godot
