// Random designs under random events, with actions that do to their machine whatever an action can do to one. By hand,
// for longer or with another beginning:
//     TARNWICK_SOAK_SEED=7000 TARNWICK_SOAK_SECONDS=600 ./test soak
// Each world has the next seed. To see a failure again, begin with the seed that stands before it.

#include "support/callables.hpp"
#include "support/designs.hpp"
#include "support/long_run.hpp"
#include "support/reports.hpp"
#include "support/scripts.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/templates/local_vector.hpp>

#include <cstdio>
#include <map>
#include <random>
#include <set>

using namespace godot;

namespace {

// Builds worlds of random designs and machines from a seed, plays them frame by frame, and
// compares what the machines say of themselves with a record of its own. A scripted action reports
// each enter, update and exit to the current `Soak`, which notes it under a ticket and then may
// play a prank: stop, move, free or change a machine in the middle of its work. After each frame
// the open tickets must match the live rows of every machine that is left. Calm frames without
// pranks come in between, where updates can be counted exactly.
const char *const event_names[] = { "a", "b", "c", "d", "FINISHED" };
const char *const variable_names[] = { "x", "y", "z" };

// One world. It keeps its nodes by instance id and not by pointer, because nearly every call into
// a machine can free it or another one. An id has to go through `node` again after each such call.
class Soak {
public:
	// The one that the script below reports to.
	static inline Soak *now = nullptr;

	// The pointer is set before any body exists, since a machine can run actions as soon as it is
	// in the tree and these report through `now`. Designs come before bodies, which draw from
	// them.
	explicit Soak(uint64_t p_seed) : random(p_seed) {
		now = this;
		for (int i = 0; i < 4; i++) {
			add_design();
		}
		for (int i = 0; i < 12; i++) {
			add_body();
		}
	}
	// Calm first, as freeing a machine can make its actions report their exit, and a prank then
	// would disturb bodies that are being freed. Bodies are freed and not machines, because a body
	// can outlive its machine.
	~Soak() {
		is_calm = true;
		for (const uint64_t id : bodies) {
			if (Node *body = node(id)) {
				memdelete(body);
			}
		}
	}

	void play_frame() {
		for (int i = 0; i < 8; i++) {
			// Drawn again for each event, since the event before may have freed any machine.
			if (Node *machine = some_machine()) {
				send(machine);
			}
		}
		// Else more and more of them would only stand there.
		if (Node *machine = some_machine()) {
			// Undoes the prank that disables processing. The next line then continues a running
			// machine or starts one that stands.
			machine->set_process_mode(Node::PROCESS_MODE_INHERIT);
			bool(machine->call("is_running")) ? machine->call("set_paused", false) : machine->call("start");
		}
		// The list is taken out whole, because a machine that is freed can play pranks that doom
		// others. Those go into the new, empty list and wait for the next frame.
		for (const uint64_t id : std::exchange(doomed, {})) {
			if (Node *machine = node(id)) {
				change_tree([&]() { memdelete(machine); });
			}
		}
		// Counts ids, and those of freed machines are dropped in `advance`. A machine freed in
		// this frame is therefore replaced in the next one.
		while (machines.size() < 12) {
			add_body();
		}
		advance();
	}

	// With nobody to disturb them, the actions that run are updated once in each of their frames, and no others.
	void play_calm_frames() {
		is_calm = true;
		// This one ends all rests.
		advance();
		// Taken after the frame that ends the rests and before the one that is measured, so it
		// holds the actions that could be updated from its beginning.
		const std::set<int64_t> ran_before = running_tickets();
		for (auto &[ticket, action] : open) {
			action.updates = 0;
		}
		// Actions entered during the measured frame have higher tickets and are left out, since
		// they may or may not get an update in it.
		const int64_t newest = last_ticket;
		// One played frame can hold any number of physics steps, so the expected count is measured
		// and not assumed.
		const uint64_t physics_before = Engine::get_singleton()->get_physics_frames();
		advance();
		const int64_t physics_frames = Engine::get_singleton()->get_physics_frames() - physics_before;
		const std::set<int64_t> runs_still = running_tickets();
		for (const auto &[ticket, action] : open) {
			Node *machine = node(action.machine);
			const bool stands = bool(machine->call("is_paused")) || !machine->can_process();
			// No update for an action whose machine is paused or cannot process, nor for one that
			// was not running when the frame began.
			if (ticket <= newest && (stands || !ran_before.count(ticket))) {
				// An action that ended within the frame is not judged, nor is one with an
				// interval: at 0.05 seconds and frames of 0.02 it is not due in each.
				CHECK_EQ(action.updates, 0);
			} else if (ticket <= newest && runs_still.count(ticket) && !action.has_interval) {
				CHECK_EQ(action.updates, action.in_physics ? physics_frames : 1);
			}
		}
		is_calm = false;
	}

	// What the script below reports.

	void entered(Object *p_action, Object *p_machine, int64_t p_index) {
		Dictionary memory = p_machine->call("slot", p_index);
		CHECK(memory.is_empty());
		memory["ticket"] = ++last_ticket;
		const Ref<Resource> state = p_machine->call("running_state");
		open[last_ticket] = { p_machine->get_instance_id(), state->get("state_name"), p_index,
			bool(p_action->get("in_physics")) || bool(p_machine->get("physics_tick")),
			double(p_action->get("update_interval")) > 0.0 };
		// A state that is entered again may say once more that it has finished.
		finished[p_machine->get_instance_id()].erase(state);
		// Comes last, after the record is complete: the prank can leave the state at once, and the
		// exit that follows looks for the ticket.
		play_a_prank(p_machine, p_index);
	}
	// An update without an open ticket means that the action was not entered or was already left.
	// The count goes up before the prank, which can erase the record that the iterator points to.
	void updated(Object *p_machine, int64_t p_index) {
		const auto action = open.find(ticket(p_machine, p_index));
		REQUIRE(action != open.end());
		action->second.updates++;
		play_a_prank(p_machine, p_index);
	}
	// Exactly one record must go. A second exit, or one without an enter, erases none and fails
	// here.
	void exited(Object *p_machine, int64_t p_index) {
		CHECK(open.erase(ticket(p_machine, p_index)) == 1);
		play_a_prank(p_machine, p_index);
	}

	// These counts are added up by the test and printed at the end, to show how much a run has
	// covered.
	int64_t events = 0;
	int64_t pranks = 0;
	int64_t machines_made = 0;
	// Every action that is entered gets the next one.
	int64_t last_ticket = 0;

private:
	std::mt19937_64 random;
	// Machines share these, so a prank that changes a state's actions or transitions changes them
	// for each machine with the same design.
	LocalVector<Ref<Resource>> designs;
	// Names from all designs of the world. A transition can thus name a state of another design,
	// which its own machine does not have.
	LocalVector<String> state_names;
	std::vector<uint64_t> bodies;
	// Ids can stay here after the node is freed, until `advance` sweeps them out.
	std::set<uint64_t> machines;
	// Machines that end between two frames.
	std::vector<uint64_t> doomed;
	struct Entered {
		uint64_t machine;
		String state;
		int64_t index;
		bool in_physics;
		bool has_interval;
		int64_t updates = 0;
	};
	// Every action that was entered and not left, by its ticket.
	std::map<int64_t, Entered> open;
	// The states that a machine said had finished, since they were last entered.
	std::map<uint64_t, std::set<Variant>> finished;
	// No node may be taken out of the tree while others come or go.
	int tree_changes = 0;
	// Pranks stop while this is set, but reports are still recorded and checked.
	bool is_calm = false;

	// Gives 0 up to one less than the limit, which must be above zero. The draws share one
	// generator, so one draw more or less changes everything that follows for the same seed.
	int64_t below(int64_t p_limit) { return int64_t(random() % uint64_t(p_limit)); }
	bool chance(int p_percent) { return below(100) < p_percent; }
	String some_event() { return event_names[below(std::size(event_names))]; }
	String some_variable() { return variable_names[below(std::size(variable_names))]; }
	String some_state() { return chance(5) ? String("nowhere") : state_names[below(state_names.size())]; }

	static Node *node(uint64_t p_id) { return Object::cast_to<Node>(ObjectDB::get_instance(p_id)); }
	// Without a ticket in the slot it gives -1, which matches no record, as tickets begin at 1.
	int64_t ticket(Object *p_machine, int64_t p_index) {
		return Dictionary(p_machine->call("slot", p_index)).get("ticket", -1);
	}

	// Designs.

	Ref<Resource> some_action() {
		if (chance(5)) {
			return Ref<Resource>();
		}
		const Ref<Resource> action = test::resource("TWMachineAction");
		action->set_script(ResourceLoader::get_singleton()->load("res://soak/action.gd"));
		action->set("wait_for_previous", chance(30));
		action->set("disabled", chance(10));
		action->set("in_physics", chance(20));
		action->set("update_interval", chance(20) ? 0.05 : 0.0);
		return action;
	}
	Ref<Resource> some_transition() {
		return test::resource("TWMachineTransition",
				{ { "event", some_event() }, { "to_state", some_state() },
						{ "store_data_in", chance(30) ? some_variable() : "" } });
	}
	// The name is the number of states made so far, so it is unique in the whole world, and rows
	// can be told apart by name. The depth goes down by one with each level and ends the nesting
	// at 0.
	Ref<Resource> some_state(int p_depth) {
		const Ref<Resource> state = test::state(("S" + std::to_string(state_names.size())).c_str());
		state_names.push_back(state->get("state_name"));
		Array actions;
		// Goes on with a chance of 60 in 100, so a state has one and a half actions on average and
		// often none.
		while (chance(60)) {
			actions.push_back(some_action());
		}
		state->set("actions", actions);
		state->set("is_end_state", chance(40));
		if (p_depth > 0 && chance(30)) {
			Array groups;
			for (int64_t i = 0, count = 1 + below(3); i < count; i++) {
				// A group may get no states at all, while plain sub states below number at least
				// one.
				groups.push_back(
						test::resource("TWMachineParallelState", { { "states", some_states(p_depth - 1, below(3)) } }));
			}
			state->set("parallel_states", groups);
		} else if (p_depth > 0 && chance(40)) {
			state->set("sub_states", some_states(p_depth - 1, 1 + below(3)));
		}
		return state;
	}
	Array some_states(int p_depth, int64_t p_count) {
		Array states;
		for (int64_t i = 0; i < p_count; i++) {
			states.push_back(some_state(p_depth));
		}
		return states;
	}
	void add_design() {
		const Ref<Resource> design = test::design(some_states(3, 4),
				{ { "variables",
						  Array::make(test::variable("x", 5, { { "never_above", "y" } }), test::variable("y", 7.5),
								  test::variable("z", 1, { { "is_global", true } })) },
						{ "events",
								Array::make(test::resource(
										"TWMachineEvent", { { "event_name", "d" }, { "is_global", true } })) } });
		// Some chains get so deep that the machine puts work off.
		design->set("loop_increment_limit", chance(25) ? 300 : 50);
		// Transitions come after all states are made, so that they can lead to any of them, also
		// to later and to inner ones. There are three to a state on average.
		const Array states = design->call("all_states");
		for (int64_t i = 0; i < states.size(); i++) {
			Array transitions;
			while (chance(75)) {
				transitions.push_back(some_transition());
			}
			Ref<Resource>(states[i])->set("transitions", transitions);
		}
		designs.push_back(design);
	}

	// Machines, each driving a body of its own.

	template <typename F>
	void change_tree(F p_change) {
		tree_changes++;
		p_change();
		tree_changes--;
	}
	// The machine is listed and listened to before its body enters the tree, where it may start,
	// send signals and be hit by pranks right away.
	void add_body() {
		Node *machine = test::machine(designs[below(designs.size())]);
		machine->set("physics_tick", chance(30));
		Node *body = test::node("Node", "Body");
		body->add_child(machine);
		bodies.push_back(body->get_instance_id());
		machines.insert(machine->get_instance_id());
		machines_made++;
		listen(machine);
		change_tree([&]() { test::tree()->get_root()->add_child(body); });
	}
	// Gives null when there is no machine or when the drawn one was freed since the last sweep, so
	// callers have to check.
	Node *some_machine() {
		if (machines.empty()) {
			return nullptr;
		}
		return node(*std::next(machines.begin(), below(machines.size())));
	}
	void listen(Node *p_machine) {
		const uint64_t id = p_machine->get_instance_id();
		const Callable prank = some_prank(id);
		for (const char *signal : { "state_changed", "event_sent" }) {
			if (chance(30)) {
				p_machine->connect(signal, prank);
			}
		}
		if (chance(20)) {
			p_machine->call("add_forwarder", prank);
		}
		p_machine->connect("state_finished", test::callable([=](const Array &arguments) {
			// States without a done action are not noted. The note is taken back when one of the
			// state's actions is entered, so without any it would stay, and the next finish would
			// look like a second one.
			if (count_slots(node(id), arguments[0], "done") > 0) {
				CHECK(finished[id].insert(arguments[0]).second);
			}
			return prank.callv(Array());
		}));
	}
	void send(Object *p_machine) {
		events++;
		p_machine->call(chance(10) ? "broadcast_everywhere" : "send_event", some_event(),
				chance(50) ? Variant(below(20)) : Variant());
	}

	// Wherever a machine calls out of itself.
	Callable some_prank(uint64_t p_id) {
		return test::callable([=](const Array &) {
			if (Node *machine = node(p_id)) {
				play_a_prank(machine, below(3));
			}
			return Variant(chance(20));
		});
	}
	void play_a_prank(Object *p_machine, int64_t p_index) {
		if (is_calm) {
			return;
		}
		const uint64_t id = p_machine->get_instance_id();
		if (chance(50)) {
			// One in ten finishes any slot from 0 to 3, whether or not there is such an action.
			p_machine->call("finish", chance(90) ? p_index : below(4));
		}
		// The finish can end in the machine being freed, so the id is asked before `p_machine` is
		// used again. About three in ten calls get past this line.
		if (chance(70) || !node(id)) {
			return;
		}
		pranks++;
		Node *victim = chance(70) ? node(id) : some_machine();
		if (!victim) {
			return;
		}
		// Numbers 18 to 22 fall to the default, so 5 in 23 pranks send another event from inside
		// the one that is being worked on.
		switch (below(23)) {
			case 0:
				return void(victim->call("go_to", some_state()));
			case 1:
				return void(victim->call("restart_state", victim->get("current_state")));
			case 2:
				return void(victim->call("stop"));
			case 3:
				return void(victim->call("start"));
			case 4:
				return void(victim->call("set_paused", chance(50)));
			case 5:
				return void(victim->call("step_once"));
			case 6:
				return void(victim->call("set_value", some_variable(), below(10)));
			case 7:
				// Waits from 0 to 0.04 seconds, so at 0.02 a frame it can be due at once or about
				// two frames later, when the action may be long gone.
				return void(p_machine->call("finish_after", p_index, 0.01 * below(5), some_prank(id)));
			case 8:
				return void(p_machine->call(
						"rest_until", p_index, Array::make(Array::make(test::tree(), "process_frame"))));
			case 9:
			case 10: {
				// Made by the tree and not by the machine, so it can outlive the machine it is
				// handed to.
				const Ref<Tween> tween = test::tree()->create_tween();
				tween->tween_interval(0.01 + 0.01 * below(5));
				return void(p_machine->call(chance(50) ? "keep_tween" : "finish_with_tween", p_index, tween));
			}
			case 11: {
				const Ref<Resource> state = p_machine->call("running_state");
				Array actions = state.is_valid() ? Array(state->get("actions")) : Array();
				// Up to two actions get one more and longer lists lose one, so the list neither
				// dries up nor grows without end. It happens while the state may be running from
				// that list.
				if (actions.size() > 2) {
					actions.remove_at(below(actions.size()));
				} else {
					actions.push_back(some_action());
				}
				return;
			}
			case 12: {
				const Ref<Resource> state = p_machine->call("running_state");
				if (state.is_valid()) {
					state->set("transitions", Array::make(some_transition(), some_transition()));
				}
				return;
			}
			case 13:
				return move(victim);
			case 14:
				return end(victim);
			case 15:
				return void(victim->call("cancel_timeouts", some_prank(victim->get_instance_id())));
			case 16:
				return victim->set_process_mode(chance(50) ? Node::PROCESS_MODE_INHERIT : Node::PROCESS_MODE_DISABLED);
			case 17: {
				// Letting go can run actions that free the machine, so it is looked up again
				// before it is resumed.
				const uint64_t victim_id = victim->get_instance_id();
				victim->call("_core_let_go");
				if (Node *resumed = node(victim_id)) {
					resumed->call("_core_resume_now");
				}
				return;
			}
			default:
				return send(victim);
		}
	}
	// With its body or without.
	void move(Node *p_machine) {
		Node *moved = chance(50) ? p_machine : p_machine->get_parent();
		if (tree_changes > 0 || !moved || !moved->is_inside_tree()) {
			return;
		}
		change_tree([&]() {
			// Kept before the removal, after which the node no longer knows its parent.
			Node *parent = moved->get_parent();
			parent->remove_child(moved);
			parent->add_child(moved);
		});
	}
	void end(Node *p_machine) {
		if (!chance(20)) {
			return;
		}
		if (chance(50)) {
			return doomed.push_back(p_machine->get_instance_id());
		}
		// At once it would be the engine that crashes, which goes on with a node that it works on.
		Node *ended = chance(50) ? p_machine : p_machine->get_parent();
		const uint64_t id = (ended ? ended : p_machine)->get_instance_id();
		// The node may be gone when its turn comes, hence the id. The call also needs this `Soak`
		// to be alive: a world ends with calm frames, which run what was still put off and add
		// nothing new.
		test::callable([this, id](const Array &) {
			if (Node *still_there = node(id)) {
				change_tree([&]() { memdelete(still_there); });
			}
			return Variant();
		}).call_deferred();
	}

	// What must be true between two frames.

	void advance() {
		test::play(1, 0.02);
		for (auto next = machines.begin(); next != machines.end();) {
			next = node(*next) ? std::next(next) : machines.erase(next);
		}
		std::map<uint64_t, int64_t> open_in;
		for (auto next = open.begin(); next != open.end();) {
			const bool is_alive = node(next->second.machine);
			open_in[next->second.machine] += is_alive;
			next = is_alive ? std::next(next) : open.erase(next);
		}
		for (const uint64_t id : machines) {
			check_machine(node(id), open_in[id]);
		}
	}
	void check_machine(Node *p_machine, int64_t p_open) {
		const Array states = p_machine->call("active_states");
		if (!bool(p_machine->call("is_running"))) {
			CHECK_EQ(states.size(), 0);
		}
		// Every action that runs was entered and not left, and no other.
		int64_t entered = 0;
		const Array rows = p_machine->call("live_rows");
		for (int64_t i = 0; i < rows.size(); i++) {
			// Running and done actions have both been entered and not yet left. A waiting one has
			// not been entered, so it has no ticket.
			entered += Array(rows[i])[2] == Variant("running") || Array(rows[i])[2] == Variant("done");
		}
		CHECK_EQ(p_open, entered);
		if (!states.is_empty()) {
			int64_t checked = 0;
			check_states(states, checked);
			// The walk through the regions must use up the whole list. A state left over would be
			// active without belonging to any region.
			CHECK_EQ(checked, states.size());
			CHECK_EQ(Array(p_machine->call("active_chain"))[0], states[0]);
		}
		if (bool(p_machine->call("is_paused"))) {
			CHECK(!p_machine->is_processing() && !p_machine->is_physics_processing());
			return;
		}
		// A state that has nothing left to do has said so.
		for (int64_t i = 0; i < states.size(); i++) {
			// At least one action is done and none is running or waiting. States with inner ones
			// are left out below, as their own actions do not tell the whole story.
			const bool is_done = count_slots(p_machine, states[i], "done") > 0 &&
					count_slots(p_machine, states[i], "running") + count_slots(p_machine, states[i], "waiting") == 0;
			if (is_done && Array(Ref<Resource>(states[i])->call("inner_starts")).is_empty()) {
				CHECK(finished[p_machine->get_instance_id()].count(states[i]) == 1);
			}
		}
	}
	std::set<int64_t> running_tickets() const {
		std::set<int64_t> tickets;
		for (const auto &[ticket, action] : open) {
			const Array rows = node(action.machine)->call("live_rows");
			// Compares the whole row, so an action counts only if it is running and the last
			// column is empty.
			if (rows.has(Array::make(action.state, action.index, "running", ""))) {
				tickets.insert(ticket);
			}
		}
		return tickets;
	}
	static int64_t count_slots(Object *p_machine, const Ref<Resource> &p_state, const char *p_status) {
		const Array rows = p_machine->call("live_rows");
		int64_t count = 0;
		for (int64_t i = 0; i < rows.size(); i++) {
			const Array row = rows[i];
			count += row[0] == p_state->get("state_name") && row[2] == Variant(p_status);
		}
		return count;
	}
	// One state of each region, outer before inner.
	void check_states(const Array &p_states, int64_t &r_next) {
		const Ref<Resource> state = p_states[r_next++];
		const Array starts = state->call("inner_starts");
		for (int64_t region = 0; region < starts.size(); region++) {
			// A region without a start has no active state, so it takes nothing from the list.
			if (starts[region].get_type() == Variant::NIL ||
					starts[region] == Variant(static_cast<Object *>(nullptr))) {
				continue;
			}
			REQUIRE(r_next < p_states.size());
			CHECK_EQ(state->call("inner_slot_of", p_states[r_next]), Variant(region));
			check_states(p_states, r_next);
		}
	}
};

// Made before any world exists, so its callbacks cannot hold one and go through `Soak::now` at the
// time of the call. The order of arguments in the script has to match the order in which they are
// read here.
const test::Script action("res://soak/action.gd", R"(
	extends TWMachineAction
	@export var in_physics := false
	func _wants_physics():
		return in_physics
	func _enter(m, index):
		entered.call(self, m, index)
	func _update(m, index, _delta):
		updated.call(m, index)
	func _exit(m, index):
		exited.call(m, index)
	func _variables_to_watch():
		return PackedStringArray(["x"])
)",
		{ { "entered",
				  [](const Array &told) {
					  Soak::now->entered(told[0], told[1], told[2]);
					  return Variant();
				  } },
				{ "updated",
						[](const Array &told) {
							Soak::now->updated(told[0], told[1]);
							return Variant();
						} },
				{ "exited", [](const Array &told) {
					 Soak::now->exited(told[0], told[1]);
					 return Variant();
				 } } });

} // namespace

TEST("Machines survive whatever their actions do to them") {
	const test::LongRun run;
	uint64_t seed = run.first_seed;
	test::Reports reports;
	long long events = 0;
	long long pranks = 0;
	long long entries = 0;
	long long machines = 0;
	// So many worlds in every run, and then as many as the time allows.
	for (int world = 0; world < 20 || run.goes_on(); world++, seed++) {
		// Printed before the world is built, so that even a crash while building leaves the seed
		// behind.
		fprintf(stderr, "Seed %llu\n", (unsigned long long)seed);
		Soak soaking(seed);
		for (int frame = 1; frame <= 50; frame++) {
			soaking.play_frame();
			// Every tenth frame, and so also after the fiftieth, which is the last of a world.
			if (frame % 10 == 0) {
				soaking.play_calm_frames();
			}
		}
		// Random designs do lead round in circles. There is nothing else to complain of.
		for (const String &report : reports.take().split("\n", false)) {
			CHECK(report.contains("lead straight back to one another"));
		}
		events += soaking.events;
		pranks += soaking.pranks;
		entries += soaking.last_ticket;
		machines += soaking.machines_made;
	}
	printf("%lld events, %lld pranks and %lld actions entered in %lld machines\n", events, pranks, entries, machines);
}
