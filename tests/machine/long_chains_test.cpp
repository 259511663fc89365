// Events that lead to one another within a frame, for as long as the stack allows and beyond.

#include "support/designs.hpp"
#include "support/reports.hpp"
#include "support/test.hpp"

#include <pthread.h>

#include <functional>

using namespace godot;

namespace {

// Sets off chains in which each event causes the next before its sender goes on, so that calls
// nest deeper and deeper. The builders at the top make two kinds of design: a counted loop that
// changes state in each round, and a listener that answers an event with another and stays where
// it is. The first kind must finish without losing an event, even on a small stack. The second
// must stop its machine with a single report.
Ref<Resource> send(const char *p_event) {
	return test::resource("TWSendEventAction", { { "event_name", p_event } });
}

// Operation 1 adds the value to the variable; if it replaced it, the count would stay at 1.
Ref<Resource> count(const char *p_variable) {
	return test::resource(
			"TWSetVariableAction", { { "variable_name", p_variable }, { "operation", 1 }, { "value", 1 } });
}

Ref<Resource> doing(const char *p_name, const Array &p_actions, std::initializer_list<test::Way> p_ways = {}) {
	return test::state(p_name, p_ways, { { "actions", p_actions } });
}

Ref<Resource> group(const Array &p_states) {
	return test::resource("TWMachineParallelState", { { "states", p_states } });
}

// On Go, a loop sends Hit twice in each round to a part beside it, which counts them. The state around both sends Go
// and then notes how many were counted.
Ref<Resource> counted_hits(int64_t p_rounds) {
	// Go leads from Ready to Repeat. Repeat answers Again while rounds are left, which leads
	// through Work and back, and Done after the last, which leads to End.
	const Array loop = Array::make(test::state("Ready", { { "Go", "Repeat" } }),
			doing("Repeat", Array::make(test::resource("TWRepeatAction", { { "times", p_rounds } })),
					{ { "Again", "Work" }, { "Done", "End" } }),
			doing("Work", Array::make(send("Hit"), send("Hit")), { { "FINISHED", "Repeat" } }), test::state("End"));
	// A Hit counts only while this part is in Idle. The second Hit of a round is therefore lost
	// unless the first has been carried through Hurt and back before its sender goes on.
	const Array counter = Array::make(test::state("Idle", { { "Hit", "Hurt" } }),
			doing("Hurt", Array::make(count("hits")), { { "FINISHED", "Idle" } }));
	// Copies hits into noted right after Go was sent. Had Go returned before the loop was over,
	// noted would be less than twice the rounds.
	const Ref<Resource> note = test::resource(
			"TWSetVariableAction", { { "variable_name", "noted" }, { "value", 0 }, { "value_variable", "hits" } });
	const Ref<Resource> around = doing("Around", Array::make(send("Go"), note));
	around->set("parallel_states", Array::make(group(loop), group(counter)));
	return test::design(Array::make(around),
			{ { "variables", Array::make(test::variable("hits", 0), test::variable("noted", 0)) } });
}

// It sends an event whenever the machine at the path has one.
Ref<Resource> echo(const char *p_path, int p_times = 1) {
	// Each echo is itself an event that the machine at the path sends, so a machine listening to
	// itself never runs out. Listening has no way for it, so the state doesn't change either.
	Array actions;
	for (int i = 0; i < p_times; i++) {
		actions.push_back(test::resource("TWEventOnSignalAction",
				{ { "node_path", NodePath(p_path) }, { "signal_name", "event_sent" }, { "event_name", "echo" } }));
	}
	return test::design(Array::make(doing("Listening", actions)));
}

// A new thread is used because its stack size can be chosen. The join also keeps p_work alive for
// as long as the thread uses it.
void with_stack_of(size_t p_bytes, std::function<void()> p_work) {
	pthread_attr_t attributes;
	pthread_attr_init(&attributes);
	pthread_attr_setstacksize(&attributes, p_bytes);
	// The lambda captures nothing, since only then does it convert to the plain function pointer
	// that pthread_create takes. The work comes in through the void pointer.
	const auto run = [](void *work) -> void * {
		(*static_cast<std::function<void()> *>(work))();
		return nullptr;
	};
	pthread_t thread;
	CHECK_EQ(pthread_create(&thread, &attributes, run, &p_work), 0);
	pthread_join(thread, nullptr);
	pthread_attr_destroy(&attributes);
}

// Reports are separated by line breaks, so text without one holds a single report.
bool is_one_report(const String &p_reports, const char *p_words) {
	return p_reports.contains(p_words) && !p_reports.contains("\n");
}

} // namespace

TEST("Every event of a long loop is delivered whole before its sender goes on") {
	test::Reports reports;
	Node *machine = test::in_tree(test::machine(counted_hits(1000)));
	// 1000 rounds with two hits each make 2000.
	CHECK_EQ(test::value_in(machine, "noted"), Variant(2000));
	CHECK_EQ(reports.take(), "");
}

TEST("A loop that is too long for the stack, whatever its size, comes to its end and says so") {
	test::Reports reports;
	Node *machine = test::machine(counted_hits(4000));
	// Without this the machine would start on entering the tree, on the main thread's stack
	// instead of the small one.
	machine->set("autostart", false);
	test::in_tree(machine);
	with_stack_of(1 << 20, [&] { machine->call("start"); });
	// The report doesn't mean that events were dropped: 4000 rounds still count 8000 hits.
	CHECK_EQ(test::value_in(machine, "noted"), Variant(8000));
	CHECK_EQ(test::state_of(machine), "End");
	CHECK(is_one_report(reports.take(), "a loop has gone round so often"));
}

TEST("Events that echo without a change of state stop their machine") {
	test::Reports reports;
	const char *stopped = "has stopped: one event has led straight to the next";
	// With one listener each event leads to one more; with two the number doubles at each turn.
	for (const int listeners : { 1, 2 }) {
		Node *machine = test::in_tree(test::machine(echo(".", listeners)));
		machine->call("send_event", "first");
		CHECK(!bool(machine->call("is_running")));
		CHECK(is_one_report(reports.take(), stopped));

		// In a physics frame each waits for the one before, and the frame would never end.
		machine->call("start");
		// One shot, so the signal sends just the first event and whatever follows is the machine's
		// own echo.
		test::tree()->connect("physics_frame", Callable(machine, "send_event").bind("first"), Object::CONNECT_ONE_SHOT);
		test::play(2);
		CHECK(!bool(machine->call("is_running")));
		CHECK(is_one_report(reports.take(), stopped));
	}

	Node *one = test::machine(echo("../Other"), "One");
	Node *other = test::machine(echo("../One"), "Other");
	Node *both = test::node("Node", "Both");
	both->add_child(one);
	both->add_child(other);
	test::in_tree(both);
	one->call("send_event", "first");
	// Either of the two may be the one that stops. One is enough to break the ring.
	CHECK(!bool(one->call("is_running")) || !bool(other->call("is_running")));
	CHECK(is_one_report(reports.take(), stopped));

	// Scripts go on listening to a machine that has stopped, and two of them double the events at every turn.
	Node *heard = test::in_tree(test::machine(test::design(Array::make(test::state("Only")))));
	heard->connect("event_sent", Callable(heard, "send_event"));
	heard->connect("event_sent", Callable(heard, "send_event_from_signal"));
	heard->call("send_event", "first");
	CHECK(is_one_report(reports.take(), stopped));
}

TEST("A loop of more rounds than 32 bits can count is forgiven like any other") {
	Node *machine = test::in_tree(test::machine(test::design(Array::make(test::state("A"), test::state("B")))));
	for (int i = 0; i < 100; i++) {
		// The shift needs 64 bits, as 2147483648 is one more than a signed 32-bit number holds,
		// and two such calls add up to more than an unsigned one holds.
		machine->call("progress_made", machine, int64_t(1) << 31);
		// The machine starts in A and i begins at 0, so the targets B, A, B and so on are a change
		// of state each time.
		machine->call("go_to", i % 2 ? "A" : "B");
	}
	CHECK(bool(machine->call("is_running")));
}
