#pragma once

#include "saved_notes.hpp"

namespace godot {

class TWMachineBase;

// What happens to a node after some seconds of the game, whatever has become of the state and the machine by then. A
// saved scene keeps it, with what is left of them.
//     static const InSeconds leaves("goes after", [](Node *due, const Variant &) { due->queue_free(); });
//     leaves.begin(node, work->delay, runs_through_pause(work.machine));
class InSeconds : public SavedNote {
public:
	using Happen = void (*)(Node *p_node, const Variant &p_what);

	InSeconds(const char *p_name, Happen p_happen);

	void begin(Node *p_node, double p_seconds, bool p_through_pause, const Variant &p_what = Variant(),
			const Variant &p_value = Variant()) const;

	// None for a property that has a value until then.
	const Happen happen;
};

// For a setting that says how many seconds of the node's own time a change lasts: it stands still while the node does,
// and ends with a Wait of the same length. 0 is for good.
void change_for(
		double p_seconds, TWMachineBase *p_machine, Node *p_node, const StringName &p_property, const Variant &p_value);

} // namespace godot
