/*
 * Checks when timed changes to the variable `speed` run out: when given again, made lasting,
 * paused or forgotten. runner() builds a machine with a state for each change, and a test sends it
 * an event, plays some frames and reads the number with speed_of(). ask_about() reaches the static
 * functions of TWModifyStatAction, which list or drop the timers of one machine.
 */
#include "items.hpp"

using namespace godot;
using namespace test;

namespace {

// Its speed starts at 10, and each event makes the change of that name.
Node *runner(Node *p_parent = nullptr) {
	// Ways and `changes` go by the same index, and the loop below counts to 4, so all three have
	// to grow together. Each state has all the ways, its own included, so `boost` can be sent
	// twice in a row.
	const std::initializer_list<Way> ways = { { "boost", "boost" }, { "keep", "keep" }, { "double", "double" },
		{ "remove", "remove" } };
	const Properties changes[] = {
		{ { "amount", 5 }, { "for_seconds", 1 }, { "source", "potion" } },
		{ { "amount", 5 }, { "source", "potion" } },
		{ { "change", 1 }, { "amount", 2 }, { "source", "boots" }, { "stack", true } },
		{ { "change", 2 }, { "source", "potion" }, { "for_seconds", 1 } },
	};
	Array states = Array::make(state("Idle", ways));
	for (int i = 0; i < 4; i++) {
		const Ref<Resource> action = resource("TWModifyStatAction", changes[i]);
		action->set("variable_name", "speed");
		states.push_back(state(ways.begin()[i].to_state, ways, { { "actions", Array::make(action) } }));
	}
	return in_tree(machine(design(states, { { "variables", Array::make(variable("speed", 10)) } })), p_parent);
}

int speed_of(Node *p_runner) {
	return value_in(p_runner, "speed");
}

Variant ask_about(Node *p_runner, const char *p_function) {
	return ClassDBSingleton::get_singleton()->class_call_static("TWModifyStatAction", p_function, p_runner);
}

} // namespace

TEST("A change to a stat runs out by the time that its source was given last") {
	const struct {
		// Half a second after a boost of one second.
		const char *then;
		// 15 is 10 + 5, and 30 is (10 + 5) * 2, which falls to 20 when only the boost has run out.
		// A second `boost` stays at 15, since both come from `potion`. `nothing` is an event that
		// no state answers.
		int at_once, after_first_second, at_last;
	} cases[] = {
		{ "nothing", 15, 10, 10 },
		{ "boost", 15, 15, 10 },
		{ "keep", 15, 15, 15 },
		{ "double", 30, 20, 20 },
		{ "remove", 10, 10, 10 },
	};
	// All at the same time, since one machine's changes are nothing to another.
	std::vector<Node *> runners;
	for (size_t i = 0; i < std::size(cases); i++) {
		runners.push_back(runner());
		runners[i]->call("send_event", "boost");
	}
	play(30);
	for (size_t i = 0; i < runners.size(); i++) {
		runners[i]->call("send_event", cases[i].then);
		CHECK_EQ(speed_of(runners[i]), cases[i].at_once);
	}
	// Now 75 frames after the first boost, past its 60, but only 45 after the second, which lasts
	// until frame 90.
	play(45);
	for (size_t i = 0; i < runners.size(); i++) {
		CHECK_EQ(speed_of(runners[i]), cases[i].after_first_second);
	}
	play(30);
	for (size_t i = 0; i < runners.size(); i++) {
		CHECK_EQ(speed_of(runners[i]), cases[i].at_last);
		CHECK(Array(ask_about(runners[i], "running_out")).is_empty());
	}
}

TEST("A change that its own watcher makes lasting doesn't run out") {
	const auto adding = [](double seconds) {
		return resource("TWModifyStatAction",
				{ { "variable_name", "speed" }, { "amount", 5 }, { "source", "potion" }, { "for_seconds", seconds } });
	};
	const Ref<Resource> is_fast =
			resource("TWVariableCondition", { { "variable_name", "speed" }, { "test", 2 }, { "value", 10 } });
	// Speed goes from 10 to 15 as the state Drinking is entered, and `fast` leads straight to
	// Keeping, where the same source gives the same change without a time. The 15 frames played
	// later are well past the 0.1 seconds.
	const Ref<Resource> watch =
			resource("TWCheckAction", { { "condition", is_fast }, { "true_event", "fast" }, { "run_mode", 1 } });
	const Array states = Array::make(
			state("Drinking", { { "fast", "Keeping" } }, { { "actions", Array::make(watch, adding(0.1)) } }),
			state("Keeping", {}, { { "actions", Array::make(adding(0)) } }));
	Node *drinker = in_tree(machine(design(states, { { "variables", Array::make(variable("speed", 10)) } })));
	CHECK_EQ(state_of(drinker), "Keeping");
	play(15);
	CHECK_EQ(speed_of(drinker), 15);
}

TEST("The time of a change stands while its machine is paused, and can be saved and forgotten") {
	Node *paused = runner();
	// The machine inherits the mode of its parent, so its time runs on through the pause.
	Node *menu = runner(in_tree(node("Node", "Menu", { { "process_mode", Node::PROCESS_MODE_ALWAYS } })));
	Node *forgetful = runner();
	Node *gone = runner();
	for (Node *each : { paused, menu, forgetful, gone }) {
		each->call("send_event", "boost");
	}
	ask_about(forgetful, "forget_timers");
	// Freed with its time still running, so the frames below have to get by without it.
	memdelete(gone);

	tree()->set_pause(true);
	play(70);
	CHECK_EQ(speed_of(menu), 10);
	// Stat, source and seconds left: no frame was played between the boost and the pause, so the
	// whole second remains.
	CHECK_EQ(ask_about(paused, "running_out").stringify(), "[[&\"speed\", \"potion\", 1.0]]");
	tree()->set_pause(false);
	play(70);
	CHECK_EQ(speed_of(paused), 10);
	// Forgetting drops the timer and not the change, so the 5 stays for good.
	CHECK_EQ(speed_of(forgetful), 15);
}
