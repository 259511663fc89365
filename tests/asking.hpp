#pragma once

#include "callables.hpp"
#include "designs.hpp"
#include "test.hpp"

#include <array>
#include <memory>

namespace test {

// A question that is asked in every way there is: once a visit and every frame, as it is and turned round. The machines
// that ask work on the node.
class Question {
public:
	Question(godot::Node *p_self, const char *p_condition, const Properties &p_settings = {},
			const godot::Array &p_variables = godot::Array()) {
		for (int i = 0; i < 4; i++) {
			const bool every_frame = i & 1;
			const godot::Ref<godot::Resource> condition = resource(p_condition, p_settings);
			condition->set("invert", bool(i & 2));
			const godot::Ref<godot::Resource> check = resource("TWCheckAction",
					{ { "condition", condition }, { "true_event", "yes" }, { "false_event", "no" },
							{ "run_mode", every_frame ? 1 : 0 } });
			godot::Node *asker =
					machine(design(godot::Array::make(state("Asks", {}, { { "actions", godot::Array::make(check) } })),
									{ { "variables", p_variables } }),
							"Asker");
			asker->connect("event_sent", callable([heard = heard, i](const godot::Array &event) {
				(*heard)[i] = event[0];
				return godot::Variant();
			}));
			machines[i] = in_tree(asker, p_self);
		}
	}

	// "yes", "no", or what was heard when the four don't agree.
	godot::String answer() const {
		play(2);
		for (int i : { 0, 2 }) {
			(*heard)[i] = "";
			machines[i]->call("restart_state", machines[i]->get("current_state"));
		}
		play(2);
		const auto &[once, always, once_not, always_not] = *heard;
		const bool agree = once == always && once_not == always_not && once != once_not && !once_not.is_empty();
		return agree ? once : godot::vformat("%s %s, not: %s %s", once, always, once_not, always_not);
	}

	// What the machine that asks every frame has in a variable.
	godot::Variant value(const char *p_variable) const { return machines[1]->call("get_value", p_variable); }
	void set_value(const char *p_variable, const godot::Variant &p_value) const {
		for (godot::Node *machine : machines) {
			machine->call("set_value", p_variable, p_value);
		}
	}
	godot::Node *machine_at_work() const { return machines[1]; }

private:
	std::array<godot::Node *, 4> machines;
	std::shared_ptr<std::array<godot::String, 4>> heard = std::make_shared<std::array<godot::String, 4>>();
};

} // namespace test
