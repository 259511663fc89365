#pragma once

#include "callables.hpp"
#include "designs.hpp"
#include "reports.hpp"
#include "test.hpp"

#include <memory>
#include <vector>

namespace test {

// A machine that does nothing but ask. The event "rest" has it stop, and "ask" begin a new visit.
class Asker {
public:
	Asker(godot::Node *p_self, const godot::Ref<godot::Resource> &p_condition, bool p_every_frame,
			const godot::Array &p_variables = godot::Array(), const char *p_name = "Asker") {
		const godot::Ref<godot::Resource> check = resource("TWCheckAction",
				{ { "condition", p_condition }, { "true_event", "yes" }, { "false_event", "no" },
						{ "run_mode", p_every_frame } });
		const godot::Array states = godot::Array::make(
				state("Asking", { { "rest", "Resting" } }, { { "actions", godot::Array::make(check) } }),
				state("Resting", { { "ask", "Asking" } }));
		machine = test::machine(design(states, { { "variables", p_variables } }), p_name);
		machine->connect("event_sent", callable([heard = heard](const godot::Array &event) {
			const godot::String name = event[0];
			if (name == "yes" || name == "no") {
				*heard = name;
			}
			return godot::Variant();
		}));
		in_tree(machine, p_self);
	}

	godot::Node *machine;

	// "yes" or "no", as it was told last.
	const godot::String &answer() const { return *heard; }
	bool says(const char *p_answer) const { return *heard == p_answer; }
	godot::String ask_anew() const {
		*heard = "";
		machine->call("restart_state", machine->get("current_state"));
		return *heard;
	}

	void set_value(const char *p_variable, const godot::Variant &p_value) const {
		machine->call("set_value", p_variable, p_value);
	}

private:
	std::shared_ptr<godot::String> heard = std::make_shared<godot::String>();
};

// A question that is asked in every way there is: once a visit and every frame, as it is and turned round. The machines
// that ask work on the node.
class Question {
public:
	Question(godot::Node *p_self, const char *p_condition, const Properties &p_settings = {},
			const godot::Array &p_variables = godot::Array()) :
			kind(p_condition) {
		for (const bool invert : { false, true }) {
			for (const bool every_frame : { false, true }) {
				const godot::Ref<godot::Resource> condition = resource(p_condition, p_settings);
				condition->set("invert", invert);
				askers.emplace_back(p_self, condition, every_frame, p_variables);
			}
		}
	}

	// "yes", "no", or what was heard when the four don't agree.
	godot::String answer() const {
		// Something may have moved after the machines had their turn, and areas notice a step later.
		play(2);
		const godot::String once = askers[0].ask_anew();
		const godot::String &always = askers[1].answer();
		const godot::String once_not = askers[2].ask_anew();
		const godot::String &always_not = askers[3].answer();
		const bool agree = once == always && once_not == always_not && once != once_not && !once_not.is_empty();
		return agree ? once : godot::vformat("%s %s, not: %s %s", once, always, once_not, always_not);
	}
	void expect(const char *p_answer, const godot::String &p_when, const char *p_file = __builtin_FILE(),
			int p_line = __builtin_LINE()) const {
		const godot::String what = godot::vformat("the answer of %s when %s", kind, p_when);
		check_equal(answer(), godot::String(p_answer), what.utf8().get_data(), p_file, p_line);
	}

	// What the machine that asks every frame has in a variable.
	godot::Variant value(const char *p_variable) const { return machine_at_work()->call("get_value", p_variable); }
	void set_value(const char *p_variable, const godot::Variant &p_value) const {
		for (const Asker &asker : askers) {
			asker.set_value(p_variable, p_value);
		}
	}
	godot::Node *machine_at_work() const { return askers[1].machine; }

private:
	const char *kind;
	std::vector<Asker> askers;
};

// Asked every frame for a while by a machine called Machine, the answer is no, and the reason is told a single time.
inline void expect_warning(godot::Node *p_self, const char *p_condition, const Properties &p_settings,
		const godot::String &p_text, const godot::Array &p_variables = godot::Array(),
		const char *p_file = __builtin_FILE(), int p_line = __builtin_LINE()) {
	Reports reports;
	const Asker asker(p_self, resource(p_condition, p_settings), true, p_variables, "Machine");
	play(4);
	check_equal(reports.take(), p_text, "what was told", p_file, p_line);
	check_equal(asker.answer(), godot::String("no"), "the answer", p_file, p_line);
	memdelete(asker.machine);
}

} // namespace test
