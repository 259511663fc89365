// Machines that talk to each other, next to a few lines that work out who must have heard what.

#include "support/callables.hpp"
#include "support/designs.hpp"
#include "support/test.hpp"

#include <array>
#include <map>
#include <random>
#include <vector>

using namespace godot;

namespace {

// Plays random talk on thirty state machines and on a plain model of them, then compares the
// counts. Each Neighbour holds its settings, the counts the model expects and those its machine
// really gave. From the same settings, design() builds the machine while Street's hear(), speak()
// and reaches() work out the expected counts. An order must reach both sides in the same beat, or
// the counts drift apart. A second test checks when a delayed event goes out and with what value.
const int count = 30;
const char *const words[] = { "Alarm", "Gossip", "Whisper" };
enum Reach { THIS_MACHINE, A_GROUP, EVERY_MACHINE, A_NODE };

Ref<Resource> region(const Array &states) {
	return test::resource("TWMachineParallelState", { { "states", states } });
}

// Passes on what it hears while its desk is open, sends its word a while after it was told to speak, calls that off
// when it is told to hush, and counts the words that it acts on.
struct Neighbour {
	String word;
	Reach reach = THIS_MACHINE;
	int to = 0;
	std::map<String, bool> acts_on;
	std::map<String, bool> passes_on;
	bool keeps_quiet = false;
	String hushes;

	// What must come of it.
	bool is_open = true;
	bool is_passing_on = false;
	int spoke_at = -1;
	std::map<String, int> heard;
	int acted = 0;

	Node *machine = nullptr;
	std::map<String, int> really_heard;

	Ref<Resource> design(int number) const {
		// The orders stand in the kept list from the start, because a machine that names what it
		// keeps would otherwise hand Speak or Close on to its neighbour.
		TypedArray<StringName> kept = { "Speak", "Hush", "Open", "Close" };
		TypedArray<StringName> passed;
		for (const auto &[one, passes] : passes_on) {
			(passes ? passed : kept).push_back(one);
		}
		const bool names_those_kept = number % 2;
		const NodePath other = vformat("/root/Neighbour%d", to);
		const auto state = [](const char *name, std::initializer_list<test::Way> ways, const char *kind = nullptr,
								   const test::Properties &settings = {}) {
			const Ref<Resource> action = kind ? test::resource(kind, settings) : Ref<Resource>();
			return test::state(name, ways, { { "actions", kind ? Array::make(action) : Array() } });
		};
		const Ref<Resource> ear = state("Listening", {}, "TWSetVariableAction",
				{ { "variable_name", "acted" }, { "operation", 1 }, { "value", 1 } });
		Array transitions;
		for (const auto &[one, acts] : acts_on) {
			if (acts) {
				transitions.push_back(
						test::resource("TWMachineTransition", { { "event", one }, { "to_state", "Listening" } }));
			}
		}
		ear->set("transitions", transitions);

		// Four regions run side by side, so a machine can pass on, wait to speak, hush and listen
		// at once. Speaking leads back to itself, so a second Speak starts the wait of 0.75
		// seconds afresh.
		const Array regions = Array::make(
				region(Array::make(state("Desk", { { "Close", "Closed" } }, "TWForwardEventsAction",
										   { { "machine_path", other }, { "which", names_those_kept ? 2 : 1 },
												   { "events", names_those_kept ? kept : passed },
												   { "set_as_handled", keeps_quiet } }),
						state("Closed", { { "Open", "Desk" } }))),
				region(Array::make(state("Silent", { { "Speak", "Speaking" } }),
						state("Speaking", { { "Speak", "Speaking" } }, "TWSendEventAction",
								{ { "event_name", word }, { "reach", reach }, { "to_group", "choir" },
										{ "to_node_path", other }, { "delay", 0.75 } }))),
				region(Array::make(state("Still", { { "Hush", "Hushing" } }),
						state("Hushing", { { "FINISHED", "Still" } }, "TWCancelDelayedEventsAction",
								{ { "which", !hushes.is_empty() }, { "event_name", hushes } }))),
				region(Array::make(ear)));
		const Ref<Resource> main = test::state("Main", {}, { { "parallel_states", regions } });
		const Ref<Resource> alarm =
				test::resource("TWMachineEvent", { { "event_name", "Alarm" }, { "is_global", true } });
		// Listening is its region's only state, and entering it at the start already adds one, so
		// the count begins at -1 to stand at 0 before the first word.
		return test::design(Array::make(main),
				{ { "variables", Array::make(test::variable("acted", -1)) }, { "events", Array::make(alarm) } });
	}
};

struct Street {
	std::array<Neighbour, count> all;

	// An event that everybody is told of anyway isn't passed on to those who wait for it.
	void hear(int i, const String &word) {
		Neighbour &one = all[i];
		one.heard[word]++;
		bool is_kept = false;
		// A machine that meets a word again while passing it on doesn't pass it on twice, which
		// ends rings. If 3 and 8 pass to each other with open desks, a word other than Alarm goes
		// 3, 8, 3 and stops: 3 has heard it twice, 8 once. The second time it isn't kept from 3
		// either.
		if (one.is_open && one.passes_on[word] && !one.is_passing_on) {
			one.is_passing_on = true;
			if (word != "Alarm" || !all[one.to].acts_on[word]) {
				hear(one.to, word);
			}
			one.is_passing_on = false;
			is_kept = one.keeps_quiet;
		}
		one.acted += !is_kept && one.acts_on[word];
	}
	void speak(int i) {
		for (int j = 0; j < count; j++) {
			if (reaches(i, j)) {
				hear(j, all[i].word);
			}
		}
	}
	bool reaches(int i, int j) {
		const Neighbour &one = all[i];
		// Alarm is declared global in design(), so it goes everywhere whatever reach was drawn,
		// but only machines with a transition for the word are told.
		if (one.reach == EVERY_MACHINE || one.word == "Alarm") {
			return all[j].acts_on[one.word];
		}
		// The test puts every fifth body into the choir, and j % 5 must match that.
		return one.reach == A_GROUP ? j % 5 == 0 : j == (one.reach == A_NODE ? one.to : i);
	}
};

} // namespace

TEST("In a minute of talk among thirty machines, each event is heard as often as it should be") {
	std::mt19937 random(7);
	const auto chance = [&](int percent) { return int(random() % 100) < percent; };
	Street street;
	for (int i = 0; i < count; i++) {
		Neighbour &one = street.all[i];
		one.word = words[i % 3];
		one.reach = Reach(random() % 4);
		// Adds 1 to 29 before wrapping, so nobody is its own neighbour: for 29 the sum runs from
		// 30 to 58, which gives 0 to 28.
		one.to = (i + 1 + random() % (count - 1)) % count;
		one.keeps_quiet = chance(30);
		one.hushes = chance(50) ? words[random() % 3] : "";
		for (const char *word : words) {
			one.acts_on[word] = chance(60);
			one.passes_on[word] = chance(70);
		}
	}
	for (int i = 0; i < count; i++) {
		Neighbour &one = street.all[i];
		Node *body = test::node("Node", ("Neighbour" + std::to_string(i)).c_str());
		if (i % 5 == 0) {
			body->add_to_group("choir");
		}
		one.machine = test::machine(one.design(i));
		one.machine->connect("event_sent", test::callable([&one](const Array &event) {
			one.really_heard[event[0]]++;
			return Variant();
		}));
		body->add_child(one.machine);
		test::in_tree(body);
	}

	// Every half second some are told to do something. A word comes out three quarters of a second later.
	for (int beat = 0; beat < 122; beat++) {
		// The last two beats give no orders, so a word asked for in beat 119 still comes out, in
		// beat 120.
		for (int i = 0; i < count && beat < 120; i++) {
			Neighbour &one = street.all[i];
			const int order = random() % 8;
			if (order == 0) {
				// A second Speak replaces the first: asked for in beats 4 and 5, the word comes
				// out once, in beat 6.
				one.spoke_at = beat;
				one.machine->call("send_event", "Speak");
			} else if (order == 1) {
				one.spoke_at = one.hushes.is_empty() || one.hushes == one.word ? -1 : one.spoke_at;
				one.machine->call("send_event", "Hush");
			} else if (order == 2) {
				one.is_open = !one.is_open;
				one.machine->call("send_event", one.is_open ? "Open" : "Close");
			}
		}
		for (int i = 0; i < count; i++) {
			// A Speak in beat 4 is given at 2 seconds and due at 2.75, inside beat 5. So this must
			// follow beat 5's orders, which may still hush the word or close a desk.
			if (street.all[i].spoke_at >= 0 && street.all[i].spoke_at == beat - 1) {
				street.speak(i);
			}
		}
		test::play(30);
	}

	int64_t total = 0;
	for (Neighbour &one : street.all) {
		for (const char *word : words) {
			CHECK_EQ(one.really_heard[word], one.heard[word]);
			total += one.heard[word];
		}
		CHECK_EQ(one.machine->call("get_value", "acted"), Variant(one.acted));
	}
	printf("%lld words heard\n", (long long)total);
}

TEST("An event waits for its delay, and carries what its variable holds when it goes out") {
	// Five frames of 1/60 second are played, and 0.05 seconds are three of them. Without a delay
	// the first event goes out before the variable turns from 1 to 2. With one, the sends of the
	// start and of frames 1 and 2 come out in frames 3, 4 and 5, hence three 2s.
	const struct {
		bool every_frame;
		double delay;
		const char *wanted;
	} cases[] = {
		{ false, 0, "1 " },
		{ false, 0.05, "2 " },
		{ true, 0, "1 2 2 2 2 2 " },
		{ true, 0.05, "2 2 2 " },
	};
	for (const auto &row : cases) {
		const Ref<Resource> action = test::resource("TWSendEventAction",
				{ { "event_name", "Word" }, { "data_variable", "it" }, { "delay", row.delay },
						{ "run_mode", row.every_frame } });
		Node *machine =
				test::machine(test::design(Array::make(test::state("Only", {}, { { "actions", Array::make(action) } })),
						{ { "variables", Array::make(test::variable("it", 1)) } }));
		String heard;
		machine->connect("event_sent", test::callable([&](const Array &event) {
			heard += String::num_int64(event[1]) + " ";
			return Variant();
		}));
		test::in_tree(machine);
		machine->call("set_value", "it", 2);
		test::play(5);
		CHECK_EQ(heard, row.wanted);
		memdelete(machine);
	}
}
