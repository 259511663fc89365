#pragma once

#include "event_board.hpp"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>

namespace godot {

// Runs only the top states of a design and the transitions between them, from tables: no actions, no variables, and
// nothing to do in a frame.
class TWMachineCore : public Node {
	GDCLASS(TWMachineCore, Node)

public:
	void set_design(const Ref<Resource> &p_design);
	Ref<Resource> get_design() const { return design; }

	void send_event(const StringName &p_event);
	// Sends the event to every table machine in the tree, this one among them.
	void broadcast_everywhere(const StringName &p_event);
	StringName get_current_state() const;
	uint64_t get_changes() const { return changes; }

	// Nanoseconds that one read or one call by name takes.
	static double time_gets(Object *p_object, const StringName &p_property, int64_t p_times);
	static double time_calls(Object *p_object, const StringName &p_method, int64_t p_times);

protected:
	static void _bind_methods();
	void _notification(int p_what);

private:
	struct State {
		StringName name;
		HashMap<StringName, int32_t> moves;
	};

	static constexpr int32_t NONE = -1;

	Ref<Resource> design;
	LocalVector<State> states;
	int32_t current = NONE;
	int32_t initial = NONE;
	uint64_t changes = 0;
	LocalVector<StringName> listened;
	EventSubscription subscription;

	void compile();

public:
	TWMachineCore();
};

} // namespace godot
