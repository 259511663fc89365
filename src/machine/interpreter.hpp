#pragma once

#include "base/name.hpp"
#include "game_clock.hpp"
#include "machine_base.hpp"
#include "run.hpp"
#include "state_map.hpp"
#include "variable_table.hpp"

#include <godot_cpp/templates/hash_set.hpp>
#include <godot_cpp/templates/list.hpp>
#include <godot_cpp/templates/vector.hpp>

#include <tuple>

namespace godot {

namespace running {

enum Frame : uint8_t { PROCESS_FRAME, PHYSICS_FRAME };

// Process and physics frames never share a number.
uint64_t frame_number();
Frame frame_now();

struct Event {
	// What all machines know of it, its name too: a copy of that would take a call into the engine.
	const EventBoard::Listeners *known = nullptr;
	Variant data;
	// Who was noted as its sender when it was sent.
	uint64_t sender = 0;
	// A variable of the machine it was sent to, which holds the data when a transition takes the event.
	LastingName kept_in;

	Event() = default;
	explicit Event(const StringName &p_name, const Variant &p_data = Variant()) :
			known(&machine_events.of(p_name)), data(p_data), sender(known->sender) {}
	const StringName &name() const { return known->event; }
};

// The last event that changed a state.
struct TakenEvent {
	LastingName name;
	Variant data;
	uint64_t sender = 0;
};

// Events are delivered at once, so a loop that goes through its states within a frame uses more of the stack with every
// round. These are the shares of it from which on states are begun in turn (see Interpreter::begin_runs), and from
// which on a change of state and an event stop their machine. The rest is for whatever an action calls.
constexpr double stack_for_loops = 0.8;
constexpr double stack_for_changes = 0.85;
constexpr double stack_for_events = 0.9;

// Designs whose states lead straight back to one another would run for ever within one frame.
//
// Loops that go round on purpose are forgiven as many passes as they have. One that lies in another is forgiven as many
// again whenever that has made another pass. Which lies in which isn't known beforehand: one that has used up its
// passes lies in any other that has made one since, but for those that lie in it. So no two can keep each other going.
// One that lies in none, but is walked through again, counts as one change of state each time.
//
// A list may grow as it is walked through, as when water spreads over a map, and nothing tells whether that will end.
// So it may get longer by 400 times the limit, and then counts as any other circle of states.
struct LoopGuard {
	int32_t limit = 50;
	// Changes of state since the last event from outside, and since the frame began.
	int64_t chain = 0;
	int64_t in_frame = 0;
	// Events put off to the end of the physics frame by one that had been put off itself.
	int64_t echoes = 0;
	uint64_t frame = UINT64_MAX;
	struct Loop {
		int64_t passes = 0;
		// How many it was to have at its first.
		int64_t length = 0;
		// Of all passes that were forgiven, which were its own.
		int64_t first_pass = 0;
		int64_t last_pass = 0;
		uint64_t lies_in = 0;
	};
	// Those that went round in this frame.
	HashMap<uint64_t, Loop> loops;
	int64_t forgiven = 0;
	// Since the last event from outside.
	int64_t walked_again = 0;

	void hear_from_outside() { chain = walked_again = 0; }

	bool allows_another();
	bool allows_echo();
	// The count that went over its limit.
	int64_t reached() const { return chain > limit ? chain - 1 : in_frame - 1; }
	void forgive(const Object *p_walker, int64_t p_most);

private:
	void note_frame();
	bool lies_in(uint64_t p_inner, uint64_t p_outer) const;
};

// What runs a design: the heart of the machine.
//
// An action may do anything to the machine that calls it: send events, change its state, stop it, free it. Three rules
// make that safe, so that no caller has to think of it:
//
// - The interpreter lives on while any of its functions is at work, even if the machine is freed meanwhile. Then all
//   runs are dead, `running` is false and `machine` is null. So whatever may call out of the machine is a function of
//   the interpreter; what only looks or takes a note is answered by TWMachineBase itself.
// - A run that is left stays whole, only no longer live, until the outermost work is done (AtWork).
// - What has to follow a change is done once, when the outermost work is done: see settle().
//
// What a frame touches comes first and lies together, down to the runs: of ten thousand machines none is still in the
// processor's cache when its next frame comes, and every other place in memory would be another wait.
struct Interpreter {
	// Null once the machine was freed.
	TWMachineBase *machine;
	// The outermost active state.
	Run *root = nullptr;

	// How the design is run.
	bool running = false;
	bool paused = false;
	// By the game's pause or a disabled node, as the engine tells. Outside the tree nothing is.
	bool is_frozen = false;
	bool stepping = false;
	bool physics_tick = false;
	bool debug_log = false;
	// Once it has begun, the variables lie in `values`.
	bool has_value_table = false;
	bool values_changed = false;

	// What settle() has to see to.
	bool visits_are_stale = false;
	bool finished_unchecked = false;
	// Stopped for events that led on without end. It takes no more until all that is under way has returned.
	bool ran_away = false;
	uint32_t work_depth = 0;
	// How many calls are to come that let what is held back go on.
	uint32_t held_back = 0;
	Run *left_runs = nullptr;
	struct Queued {
		Event event;
		int64_t sent_by_run = 0;
	};
	// Events that came while the machine was paused, or too soon.
	List<Queued> queue;

	MachineClock clock;
	// The run being worked on, and null between works.
	Run *current = nullptr;
	// The slot of it whose action is at work, or -1.
	int32_t current_slot = -1;
	// While an action is updated: how long ago it was the last time.
	double since_last_update = 0.0;

	// While the end of something timed is worked on: for how long it has been over. See TWMachineBase::late_by().
	static inline double over_for = 0.0;

	// The slots that want frames, in the order of the runs.
	struct Visit {
		Run *run;
		uint32_t slot;
		bool entered;
		Frame frame;
	};
	using Visits = FewList<Visit, 3>;
	Visits visits;
	// By the kind of frame: whether there are any.
	bool has_visits[2] = {};
	// When there last were any at all.
	double had_visits_at = 0.0;
	// Whether the machine runs, and has visits of either kind, as it was when the engine was last asked for frames.
	using FramesWanted = std::tuple<bool, bool, bool>;
	FramesWanted frames_wanted = {};
	// The node has a script with frames of its own, which go on when the machine has none.
	bool script_wants[2] = {};

	// Live runs with actions that watch variables, and, unless the visits are stale, which those are.
	uint32_t watching_runs = 0;
	FewList<Run *, 2> watching;
	// Variables, once the machine has begun.
	VariableTable values;

	RunStore run_store;

	// The innermost active state that is reached through the first regions.
	HeldState current_state;
	int64_t last_serial = 0;
	std::shared_ptr<const StateMap> states;

	// See TWMachineBase::add_part().
	struct Part {
		MachineHandle machine;
		// The one that it was given. It may have got another since.
		Node::ProcessMode mode;
		Callable give_back;
	};
	LocalVector<Part> parts;
	MachineHandle whole;
	// Of a part: what it was lent, and has set to nothing else since, and the event by which it says that it is done.
	std::unique_ptr<Dictionary> lent;
	LastingName done_event;

	// Events.
	TakenEvent last_event;
	// A copy of this list costs nothing until one of the two is changed.
	Vector<Callable> forwarders;
	// Above 0 while an event or a change of state is being worked on: what it causes belongs to the same chain.
	uint32_t chain_depth = 0;
	bool told_of_long_loop = false;
	LoopGuard guard;

	// While states are left nothing else may change them, and what is asked for has to wait.
	uint32_t leaving = 0;
	TWMachineBase::WhenLeft when_left = TWMachineBase::NOTHING;
	bool resume_when_left = false;
	bool resuming = false;
	Array resume_states;

	// Variables.
	Dictionary values_before_begin;
	// What scripts have written by then.
	NameMap<Variant> written_before_begin;
	// A copy of what scripts were given by then. They may have put something in a list.
	std::unique_ptr<Dictionary> given_before_begin;
	uint32_t limit_depth = 0;
	LocalVector<StringName> held_writes;
	// The nodes in watched variables whose end is awaited, by their ids.
	struct AwaitedNode {
		StringName variable;
		uint64_t node;

		bool operator==(const AwaitedNode &p_other) const {
			return node == p_other.node && is_same(variable, p_other.variable);
		}
	};
	LocalVector<AwaitedNode> awaited_nodes;
	uint32_t tell_depth = 0;
	// Variables that nobody can write until the first telling has ended.
	LocalVector<StringName> settled;

	// Conditions. Null and -1 while none is asked.
	SlotMemory *condition_memory = nullptr;
	int32_t asking_index = -1;
	HashSet<uint64_t> warned;

	// The newest run from before the game's pause or a disabled node froze the machine; 0 while it goes on. What ends
	// for that run or an older one waits here. What came since, led by an event, ends as usual.
	int64_t newest_when_frozen = 0;
	struct EndedSlot {
		int64_t serial;
		int32_t slot;
	};
	LocalVector<EndedSlot> ended_meanwhile;
	// The process frames in which the machine went on and came to stand still again, by turns.
	LocalVector<int64_t> turns;

	struct Press {
		uint64_t frame;
		int64_t serial;
	};
	NameMap<Press> presses;

	explicit Interpreter(TWMachineBase *p_machine) : machine(p_machine) {}
	~Interpreter();
	static const Interpreter &of(const TWMachineBase *p_machine) { return *p_machine->interpreter; }

	// lifecycle.cpp
	void begin(const std::shared_ptr<const StateMap> &p_states, const Dictionary &p_values);
	void stop();
	Array let_go();
	void resume(const Array &p_leaves);
	Array progress() const;
	void resume_run(Run &r_run, const Array &p_saved);
	void forget_resume_states();
	void set_paused(bool p_on);
	void catch_up();
	void note_freeze(bool p_is_frozen);
	void thaw();
	void note_standstill(bool p_stands_still);
	void step_once();
	void settle();
	// Those that were made after the run with this serial.
	void give_back_left_runs(int64_t p_newer_than = 0);
	void machine_is_gone();
	template <typename F>
	void each_part(F p_visit) const;
	void share_process_mode();

	// state_change.cpp
	void go_to_state(const HeldState &p_state);
	void restart_state(const HeldState &p_state);
	bool may_change_to(const HeldState &p_state);
	void stop_runaway_states(const HeldState &p_next, bool p_by_guard);
	void change_to(const HeldState &p_state);
	void restart(Run &p_run);
	// Deeper states that have to be reached, where their regions would start in others.
	struct Leaves {
		const HeldState *states = nullptr;
		uint32_t count = 0;
		// What progress() told of them and those around them.
		const Array *saved = nullptr;
	};
	void replace(Run *p_old, Run *p_outer, uint32_t p_region, const HeldState &p_state, const Leaves &p_leaves);
	void leave(Run &p_run);
	bool carry_out_request();
	void make_run(const HeldState &p_state, Run *p_outer, uint32_t p_region, const Leaves &p_leaves, RunWalk &r_made);
	HeldState start_toward(const Run &p_run, uint32_t p_region, const Leaves &p_leaves) const;
	void announce(const RunWalk &p_made, const HeldState &p_previous, const HeldState &p_waited_in);
	void begin_runs(const RunWalk &p_made);
	void begin_successors(int64_t p_serial);
	void put_off(Run &p_old, Run &p_new);
	void enter_actions(Run &p_run);
	void hold_back(Run &p_run);
	void let_held_back_go_on();
	void go_on_after_others(int32_t p_nodes);
	void tell_state_changed(const Run &p_entered, const HeldState &p_previous);

	// tick.cpp
	void tick(Frame p_frame, double p_delta);
	void step(Frame p_frame, double p_delta);
	void visit(const Visit &p_visit, double p_delta);
	void enter_slot(Run &p_run, uint32_t p_slot);
	void update_slot(Run &p_run, uint32_t p_slot, double p_delta);
	void exit_slot(Run &p_run, uint32_t p_slot);
	// Before an action or a condition does anything. False when a script that has its say in this ended the machine.
	template <typename T>
	bool read_variables(T *p_ours) {
		if (p_ours && p_ours->reads_variables()) {
			p_ours->read_variables(machine->as_machine_node());
		}
		return machine;
	}
	bool is_ready(const Run &p_run, uint32_t p_slot) const;
	void enter_if_ready(Run &p_run, uint32_t p_slot);
	void after_finish(Run &p_run, uint32_t p_slot, Frame p_frame);
	void check_finished(Run *p_run);
	void check_unchecked();
	void end_slots_late();
	void list_visits();
	void ask_for_frames();
	Frame own_frame() const { return physics_tick ? PHYSICS_FRAME : PROCESS_FRAME; }
	Frame frame_of(const CompiledAction &p_action) const {
		return p_action.wants_physics ? PHYSICS_FRAME : own_frame();
	}

	// events.cpp
	enum Sender { ITSELF, OTHERS };
	void send_event(Event p_event, Sender p_sender = ITSELF);
	void hear(const Event &p_event);
	void send_from_signal(const Event &p_event);
	void take_event(const Event &p_event, bool p_global);
	void announce(const Event &p_event, bool p_global);
	void stop_runaway_events(const StringName &p_last);
	bool comes_too_soon(const Event &p_event) const;
	bool reacts_to(const Event &p_event) const;
	void queue_event(const Event &p_event);
	void deliver_queue();
	void deliver_sent_while_held_back();
	void deliver(const Event &p_event);
	void offer_finished(const Event &p_event);
	static const Event &finished_event();
	bool offer_forwarders(const Event &p_event);
	bool offer_inward(Run &p_run, const Event &p_event, int64_t p_newest);
	bool offer(Run &p_run, const Event &p_event);
	struct Way {
		// Null for none.
		const CompiledTransition *transition = nullptr;
		HeldState target;
	};
	Way way_out(const Run &p_run, const Event &p_event) const;
	void take_transition(
			Run &p_run, const HeldState &p_target, const CompiledTransition &p_transition, const Event &p_event);

	// slots.cpp
	// The run that a question is about.
	Run *asked_run() const;
	Run *find_run(int64_t p_serial) const;
	Run *run_in(const Resource *p_state) const;
	void mark_finished(Run &p_run, int32_t p_slot);
	void finish_late(int64_t p_serial, int32_t p_slot);
	void wait(Run &p_run, const Timeout &p_timeout);
	void start_timer(Run &p_run, Timeout &r_timeout);
	double add_wait(const Ref<Tween> &p_tween, double p_seconds, bool p_real_time = false) const;
	KeptTween *keep_tween(int32_t p_slot, const Ref<Tween> &p_tween);

	// conditions.cpp
	class Asking;
	bool ask(Object *p_condition, int32_t p_slot, SlotMemory *p_memory);
	bool ask_compiled(Object *p_condition, int32_t p_slot);

	// variables.cpp
	void fill_values(const Dictionary &p_values);
	Dictionary &early_values();
	VariableTable::Rules rules_of(const StringName &p_name);
	VariableTable::Rules rules_of(const StringName &p_name, VariableTable::Variable *p_variable) const;
	const Variant &value_in(const StringName &p_name, VariableTable::Variable &r_variable);
	VariableTable::Variable *find_own(const StringName &p_name);
	void note_written(const StringName &p_name, bool p_is_news);
	bool write_in_place(const StringName &p_name, const Variant &p_value);
	bool holds(const StringName &p_name, const Variant &p_value) const;
	void write(const StringName &p_name, const Variant &p_value, Watchers p_watchers = TELL_WATCHERS);
	void write_and_share(const StringName &p_name, const Variant &p_value, Watchers p_watchers = TELL_WATCHERS);
	void take_up_dependents(const StringName &p_name);
	void limit_dependents(const StringName &p_name, bool p_has_changed);
	void share_values();
	void stop_sharing();
	void follow(const StringName &p_name);
	void follow_watched(const Run &p_run);
	void follow_node_in(const StringName &p_name);
	void look_after(const AwaitedNode &p_awaited);
	bool follows(const StringName &p_name);
	// A global variable has been written.
	void hear_of(const StringName &p_name, Watchers p_watchers = TELL_WATCHERS);
	void note_values_changed();
	// The runs whose actions watch variables, in their order. p_visit must not change the machine.
	template <typename F>
	void each_watching(F &&p_visit) const;
	// Null unless an action that runs watches the variable.
	const CompiledActions::Watched *find_watched(const StringName &p_name) const;
	// Runs with a greater serial are not told.
	void tell_watchers(const StringName &p_name, int64_t p_newest = INT64_MAX);
	void tell_every_watcher();
	// At once, or when the machine is no longer on hold.
	void tell_of_write(const StringName &p_name);
	void hold_write(const StringName &p_name);
	void tell_held_writes();

	// Events and finished states have to wait while the machine is paused.
	bool is_on_hold() const { return paused && !stepping; }
	bool can_deliver_queue() const {
		return !queue.is_empty() && running && leaving == 0 && !is_on_hold() &&
				!(held_back > 0 && comes_too_soon(queue.front()->get().event));
	}
	bool can_move_on() const { return leaving == 0 && !is_on_hold(); }
	// Most frames leave nothing for settle().
	bool is_unsettled() const {
		return visits_are_stale || left_runs || (finished_unchecked && can_move_on()) || can_deliver_queue();
	}
};

template <typename F>
void Interpreter::each_watching(F &&p_visit) const {
	if (watching_runs == 0) {
		return;
	}
	if (visits_are_stale) {
		each_run(root, p_visit);
	} else {
		for (Run *run : watching) {
			p_visit(*run);
		}
	}
}

// Each may end others, or the machine.
template <typename F>
void Interpreter::each_part(F p_visit) const {
	if (parts.is_empty()) {
		return;
	}
	for (const Part &part : LocalVector<Part>(parts)) {
		if (TWMachineBase *inner = part.machine.get()) {
			p_visit(inner);
		}
	}
}

// One piece of work of a machine, opened by every call from outside that may change it or call out of it:
//     AtWork(*interpreter)->stop();
// The outermost one settles what the others left behind.
class AtWork {
public:
	explicit AtWork(Interpreter &p_interpreter) : interpreter(p_interpreter) { interpreter.work_depth++; }
	~AtWork() {
		if (interpreter.work_depth == 1) {
			interpreter.ran_away = false;
			while (interpreter.is_unsettled()) {
				interpreter.settle();
			}
		}
		if (--interpreter.work_depth == 0 && !interpreter.machine) {
			memdelete(&interpreter);
		}
	}
	Interpreter *operator->() const { return &interpreter; }

private:
	Interpreter &interpreter;
};

// For as long as one of the current run's actions is at work. Whoever called it sees to what follows when it finishes.
class SlotAtWork {
public:
	SlotAtWork(Interpreter &p_interpreter, int32_t p_slot) :
			interpreter(p_interpreter), before(std::exchange(p_interpreter.current_slot, p_slot)) {}
	~SlotAtWork() { interpreter.current_slot = before; }

private:
	Interpreter &interpreter;
	const int32_t before;
};

// For as long as a run is worked on, or, with none, while others hear of the machine.
class CurrentRun {
public:
	CurrentRun(Interpreter &p_interpreter, Run *p_run) :
			interpreter(p_interpreter),
			before(std::exchange(p_interpreter.current, p_run)),
			no_slot_yet(p_interpreter, -1) {}
	~CurrentRun() { interpreter.current = before; }

private:
	Interpreter &interpreter;
	Run *const before;
	const SlotAtWork no_slot_yet;
};

// What happens meanwhile is a consequence, and counts towards the loop guard's limit.
class ChainLink {
public:
	explicit ChainLink(Interpreter &p_interpreter) : interpreter(p_interpreter) { interpreter.chain_depth++; }
	~ChainLink() { interpreter.chain_depth--; }

private:
	Interpreter &interpreter;
};

// Adds up the time that machines take, counting work within work once.
class Measure {
public:
	explicit Measure(Frame p_frame = PROCESS_FRAME) : frame(p_frame) {
		if (unlikely(on && !running)) {
			start();
		}
	}
	~Measure() {
		if (unlikely(started)) {
			stop();
		}
	}

	static bool on;
	static int64_t usec;
	static int64_t physics_usec;

private:
	Frame frame;
	// 0 when nothing is measured.
	uint64_t started = 0;
	static bool running;

	void start();
	void stop();
};

} // namespace running

} // namespace godot
