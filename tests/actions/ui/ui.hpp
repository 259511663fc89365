/*
 * Runs a single action on a node and lets a test watch it from outside. Building a Screen wraps
 * the action in a two-state machine, starts logging its events and only then puts it under the
 * owner. A test then changes variables or sends events through it, and reads back what was stored
 * and sent. The free functions read texts and names from nodes and press an input action.
 */
#pragma once

#include "support/callables.hpp"
#include "support/kind_tables.hpp"
#include "support/pointer.hpp"

namespace test {

// A machine whose first state does one thing. "leave" takes it to "Away", and "back" to the first again.
struct Screen {
	godot::Node *machine;

	Screen(godot::Node *p_owner, const godot::Ref<godot::Resource> &p_action, const Properties &p_variables = {}) {
		using godot::Array;
		Array variables;
		for (const auto &[name, value] : p_variables) {
			variables.push_back(variable(name, value));
		}
		const Array states =
				Array::make(state("Here", { { "leave", "Away" } }, { { "actions", Array::make(p_action) } }),
						state("Away", { { "back", "Here" } }));
		machine = test::machine(design(states, { { "variables", variables } }));
		// Connected before the machine enters the tree, so events sent as it starts are logged
		// too.
		machine->connect("event_sent", callable([log = sent](const Array &arguments) mutable {
			log.push_back(arguments[0]);
			return godot::Variant();
		}));
		in_tree(machine, p_owner);
	}
	Screen(godot::Node *p_owner, const char *p_kind, const Properties &p_settings, const Properties &p_variables = {}) :
			Screen(p_owner, resource(p_kind, p_settings), p_variables) {}

	godot::Variant operator[](const char *p_variable) const { return value_in(machine, p_variable); }
	void set(const char *p_variable, const godot::Variant &p_value) const {
		machine->call("set_value", p_variable, p_value);
	}
	void send(const char *p_event) const { machine->call("send_event", p_event); }
	bool is_finished() const { return machine->call("is_finished", 0); }
	// Those since the last time, but for the machine's own.
	godot::String events() {
		// Takes out one match, so a call allows for one finish since the last.
		sent.erase(godot::StringName("FINISHED"));
		const godot::String all = godot::String(" ").join(godot::PackedStringArray(sent));
		sent.clear();
		return all;
	}

private:
	// Copies of an Array share their contents, so the callable writes into this same log. Empty it
	// in place; assigning a new Array would cut the link.
	godot::Array sent;
};

// The path has to lead to a node, since the result is used unchecked.
inline godot::String text_in(const godot::Node *p_node, const char *p_path = ".") {
	return p_node->get_node_or_null(p_path)->get("text");
}

inline godot::String names_under(const godot::Node *p_node) {
	godot::PackedStringArray names;
	for (int32_t i = 0; i < p_node->get_child_count(); i++) {
		names.push_back(p_node->get_child(i)->get_name());
	}
	return godot::String(" ").join(names);
}

// Press and release come without a frame between them.
inline void tap(const char *p_action) {
	input("InputEventAction", { { "action", p_action }, { "pressed", true } });
	input("InputEventAction", { { "action", p_action }, { "pressed", false } });
}

} // namespace test
