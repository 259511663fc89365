#pragma once

#include "side_stage.hpp"

#include "support/callables.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/input.hpp>

#include <cmath>

namespace side_stage {

// A body's machine, which stands idle until it is told what to do, and what it has sent.
class Mover {
public:
	// The machine has these variables, all 0.
	Mover(Node *p_body, std::initializer_list<const char *> p_variables = {}) : body(p_body) {
		for (const char *name : p_variables) {
			variables.push_back(test::variable(name, 0.0));
		}
	}
	~Mover() { stop(); }

	// Leaves the state it is in for one with these actions.
	template <typename... Actions>
	void does(const Actions &...p_actions) {
		stop();
		const Ref<Resource> state = test::state("Only", {}, { { "actions", Array::make(p_actions...) } });
		Node *made = test::machine(test::design(Array::make(state), { { "variables", variables } }));
		made->connect("event_sent", test::callable([this](const Array &event) {
			sent.push_back(event[0]);
			return Variant();
		}));
		running = test::in_tree(made, body);
	}
	void stop() {
		if (Node *left = machine()) {
			left->call("stop");
			memdelete(left);
		}
	}

	Node *machine() const { return Object::cast_to<Node>(running.get_validated_object()); }
	bool is_finished(int p_slot = 0) const { return machine()->call("is_finished", p_slot); }
	double value(const char *p_variable) const { return test::value_in(machine(), p_variable); }
	// Since the last time, with blanks between them.
	String events() {
		const String all = String(" ").join(sent);
		sent.clear();
		return all;
	}

private:
	Node *body;
	Array variables;
	Variant running;
	PackedStringArray sent;
};

inline void hold(const char *p_input, bool p_held = true) {
	if (p_held) {
		Input::get_singleton()->action_press(p_input);
	} else {
		Input::get_singleton()->action_release(p_input);
	}
}

inline void check_near(
		double p_is, double p_wanted, double p_within, const char *p_text, const char *p_file, int p_line) {
	if (!(std::abs(p_is - p_wanted) <= p_within)) {
		test::fail(p_file, p_line, vformat("%s is %s, not %s", p_text, p_is, p_wanted));
	}
}
#define CHECK_NEAR(m_is, m_wanted, m_within) side_stage::check_near(m_is, m_wanted, m_within, #m_is, __FILE__, __LINE__)

} // namespace side_stage
