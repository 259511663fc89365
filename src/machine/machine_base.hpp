#pragma once

#include "design_facts.hpp"
#include "event_board.hpp"
#include "slot_memory.hpp"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>

#include <array>
#include <atomic>
#include <memory>

namespace godot {

class TWMachine;
struct Moment;

class MachineHandle;
using Machines = LocalVector<MachineHandle>;

namespace running {
struct Interpreter;
}

// A running machine, as actions, conditions and scripts see it.
//
// Every active state has its own run, and every action of a run its own slot, told by the action's place in the
// state's list. "The current run" is the one whose actions or transitions are being worked on; between frames it is
// the innermost. Nothing here needs to be asked whether the state is still there: a late call about a state that was
// left does nothing.
//
// Whatever an action calls may move the machine on, or free it. The verbs of `Work` look for themselves.
class TWMachineBase : public Node {
	GDCLASS(TWMachineBase, Node)

	friend running::Interpreter;
	friend class MachineHandle;

	// Every frame asks for these, so they come first: beside what the engine looks at.
	// Outlives the node while there is still a call of its own to return to.
	running::Interpreter *interpreter;
	const uint64_t own_id = get_instance_id();
	// The one that it entered last.
	SceneTree *tree = nullptr;

protected:
	// The node that it works on while that is the parent, as it mostly is: a node lets go of its children before it
	// ends.
	Node *parent_target = nullptr;

public:
	// Where else in memory each frame looks, to be fetched ahead: at what is running, and at the variables.
	std::array<const void *, 2> read_each_frame() const;

	// The tree that a node is in, which is the machine's own; null outside it. The engine's get_tree() takes a lock.
	SceneTree *tree_around(const Node *node) const { return node->is_inside_tree() ? tree : nullptr; }

	enum WhenLeft : int64_t { NOTHING, STOP, START };

	// An action's slot.

	// What a script's action remembers until its state is left. Writes to the Dictionary stay.
	Dictionary slot(int32_t index);
	// All that the slot remembers, that Dictionary with it. Null for a slot that isn't there.
	SlotMemory *find_memory(int32_t index) const;
	// The same for who may come from outside the machine's work, and may mean the run with the serial. It is there for
	// as long as the lease, even if the state is left meanwhile.
	SlotMemory *lend_memory(int32_t index, int64_t serial, std::shared_ptr<void> &r_lease);
	// From the action's own enter, update or exit, the machine sees to what follows once that returns. From anywhere
	// else use a finisher: by then the number may belong to another state's action.
	void finish(int32_t index);
	// Finishes the slot whenever it is called, with any arguments, and does nothing once the state was left.
	Callable finisher(int32_t index);
	// Calls `then` first. A second wait of the same slot takes the place of the first.
	void finish_after(int32_t index, double seconds, const Callable &then = Callable(), bool real_time = false);
	void finish_with_tween(int32_t index, const Ref<Tween> &tween);
	// The same for one that takes so many seconds, so that a Wait that follows counts from when it was due.
	void finish_with_change(int32_t index, const Ref<Tween> &tween, double seconds);
	// The tween is paused with the machine and ends with the state.
	void keep_tween(int32_t index, const Ref<Tween> &tween);
	// Ends at once, without their `then`, the waits of all actions that `which` says yes to. Tells how many.
	int64_t cancel_timeouts(const Callable &which);
	bool is_finished(int32_t index) const;
	bool actions_done() const;
	bool actions_done_except(int32_t index) const;
	// No updates until one of the wakers, each [object, signal], is emitted.
	void rest_until(int32_t index, const Array &wakers);
	// No updates while the lane's job works for the slot; leaving the state removes the job.
	void rest_in_lane(int32_t index, Object *lane, int32_t job);
	bool is_resting(int32_t index) const;
	// Whether the action will be updated. That was settled when the first machine came to its state, whatever its
	// settings say by now.
	bool gets_updates(int32_t index) const;
	// For an action at work: its updates come in physics frames from now on, whatever its kind wants.
	void update_in_physics(int32_t index);
	// For an action whose work is only done at the end of the frame, as a node joins a busy parent. Those listed after
	// it wait for that, and so do the state's end and the events that would leave it. Calls `then` first, as a part of
	// the action.
	void hold_back_until_frame_ends(const Callable &then = Callable());
	// For an action that comes too early, while others of its kind are still to come: it is entered again once all that
	// join at the end of the frame have begun.
	void begin_after_frame();
	// For one that can't begin yet, and nobody knows when: it is entered again in the next frame. Only those listed
	// after it wait.
	void begin_in_next_frame();

	// The state around it.

	// False once what the action called has moved the machine on.
	bool still_here() const;
	// The opposite, but for a call from outside a frame, which stands in no state that it could have left.
	bool has_moved_on() const;
	// Seconds since the state was entered.
	double state_time() const;
	// Whether a time is over of which so many seconds have passed. A Wait or Timer that begins because of it counts
	// from when it was due.
	bool is_over(double passed, double seconds);
	// How many physics frames the action at work has until its next update.
	int32_t frames_to_next_update() const;
	// What ends in time does so a part of a frame too late. A Wait or Timer that begins because of that counts so much
	// more, and forty of them, of 0.25 seconds each, take ten.
	double late_by() const;
	// Has a tween that begins now end when a Wait of so many seconds does.
	void add_wait(const Ref<Tween> &tween, double seconds) const;
	bool sub_state_finished() const;
	Ref<Resource> running_state() const;
	Ref<Resource> previous_state() const;
	// The event that led here.
	StringName last_event() const;

	// Conditions. All put `invert` and memory right for each other: ask() is for whoever holds a condition,
	// ask_compiled() for the condition itself.
	bool ask(Object *condition, int32_t action_index);
	// Nil stands for the slot's own memory. Anything else but a Dictionary is none.
	bool ask_with(Object *condition, int32_t action_index, const Variant &record);
	bool ask_compiled(Object *condition, int32_t index);
	Dictionary condition_slot(int32_t index = 0);
	// What the condition that is being asked remembers, good until it has answered. Null while none is.
	SlotMemory *find_condition_memory() const;
	// The slot that the condition is asked for, or -1 when it has a memory of its own.
	int32_t asking_slot() const;
	// True the first time for each cause, or the first time of all for a condition that is being asked.
	bool should_warn(Object *object, int32_t which);

	// Character bodies.

	// Ends the frame of every action that moves one, which has set the velocity by then: the body falls, is pushed and
	// slides. Does so once in a physics frame, whichever of the machine's actions comes first, and says whether it did.
	// Gravity 0 is the project's, a fastest fall of 0 is none.
	bool move_character(Node *body, bool falls, double gravity, double delta, double fastest_fall = 0.0);
	// Has a node that moves in physics frames drawn smoothly between them.
	static void core_smooth_moved_in_physics(Node *node);
	static bool core_smoothing_switched_on();
	// The add-on's movement script knows from this which bodies are walked, where to, and when they stood on a floor.
	static void core_note_step(Node *body, int64_t frame);

	// Variables.

	Variant get_value(const StringName &variable_name, const Variant &fallback = Variant()) const;
	bool has_value(const StringName &variable_name) const;
	// False until the machine starts, or is about to.
	bool has_variables() const;
	// Without a copy: to be looked at before anything is written or called. Null for one that the machine doesn't have.
	const Variant *find_value(const StringName &variable_name) const;
	void set_value(const StringName &variable_name, const Variant &value);
	// The same with a value that has nothing to do with what it held before, as a sum has.
	void replace_value(const StringName &variable_name, const Variant &value);
	// To a variable that holds a fraction and concerns nothing else. False, with nothing done, for any other.
	bool add_to(const StringName &variable_name, double added);
	// [lowest, highest], nil where there is no limit.
	Array limits_of(const StringName &variable_name) const;

	// Events.

	// From elsewhere: its parts hear it too.
	void send_event(const StringName &event_name, const Variant &data = Variant());
	// From one of its own actions.
	void send_own_event(const StringName &event_name, const Variant &data = Variant());
	// Whether it, or one of its parts, has a state that the event would lead out of.
	bool reacts_to(const StringName &event_name) const;
	// Whether one that it sends itself leads it on, or is the last that is wanted of it as a part.
	bool goes_on_by(const StringName &own_event) const;
	// For whoever hears a signal: the event then belongs to no run, and waits for the end of a physics frame.
	void send_event_from_signal(const StringName &event_name, const Variant &data = Variant());
	// The same for a signal's value that is also kept in a variable. It is written again when a transition takes the
	// event: by then the signal may have come several times.
	void keep_and_send_from_signal(const StringName &variable_name, const StringName &event_name, const Variant &value);
	// To several machines at once; a global event goes to all that listen.
	void send_event_to(const Machines &listeners, const StringName &event_name, const Variant &data);
	void broadcast_everywhere(const StringName &event_name, const Variant &data = Variant());
	// Gives this machine an event that another one heard. A global event that it listens for reaches it anyway.
	void take_forwarded_event(const StringName &event_name, const Variant &data);
	static bool core_is_global_event(const StringName &event_name);
	static void set_quest_events(const Array &events);
	// Who sent an event is told before it is sent, and read when it changes a state.
	static void note_sender(const StringName &sent, Object *from);
	static Object *sender_of(const StringName &sent);

	// Of the last event that changed a state.
	StringName _core_last_event_name() const;
	Variant last_event_data() const;
	Variant event_data(const StringName &event_name) const;
	Node *last_event_sender() const;

	// Forwarders hear every event before the states do, and keep it from them by answering true.
	void add_forwarder(const Callable &forwarder);
	void remove_forwarder(const Callable &forwarder);

	// For an action that waits for the player. From now on whatever he does updates it at once, and its interval begins
	// anew.
	void hear_player();
	// By an update since then. The player may have acted while it stood still.
	bool has_heard_player_since(const Moment &moment) const;
	// A press is used by one state only, though it may change states several times in its frame.
	bool press_already_used(const StringName &named) const;
	void use_press(const StringName &named);

	// States.

	Ref<Resource> get_current_state() const;
	void set_current_state(const Ref<Resource> &state);
	Ref<Resource> find_state(const StringName &state_name);
	Array active_chain() const;
	Array active_states() const;
	bool is_in_state(const Ref<Resource> &state) const;
	// States in different places may have the same name, and any of them counts.
	bool is_in_one_named(const StringName &state_name) const;
	void go_to_state(const Ref<Resource> &state);
	void restart_state(const Ref<Resource> &state);
	// False only when no state has the name.
	bool go_to(const StringName &state_name);
	// A loop that goes round on purpose says so, up to `most` times a frame, lest it be taken for a runaway.
	void progress_made(Object *walker, int64_t most);

	// Life.

	virtual void start() {}
	void stop();
	// Stops the machine and tells whether it is there to be started again: an exit action may have ended it.
	bool stop_and_stay();
	bool is_running() const;
	// It starts as soon as the engine comes to it, later in this frame. Its variables have their values already.
	virtual bool is_about_to_start() const { return false; }
	// Calls `then` now, or, when it is about to start, as soon as it has.
	virtual void once_started(const Callable &then) { then.call(); }
	void set_paused(bool on);
	bool is_paused() const;
	// One frame's work for a paused machine.
	void step_once();
	// The machine sees by itself when it is moved, disabled or enabled, but not when it learns to ignore the game's
	// pause.
	void process_mode_changed();
	// Another machine that runs a template for one of this one's states. It is paused and works in the game's pause as
	// this one does, and hears what others send to this one. `give_back` is called when the values that it shares with
	// this one are wanted before it ends. A variable that the part sets is taken out of `lent`.
	void add_part(TWMachineBase *part, const Callable &give_back, const Dictionary &lent, const StringName &done_event);
	void have_parts_give_back();
	void remove_part(TWMachineBase *part);
	bool is_part() const;
	bool ticks_in_physics() const;

	// Between the machine and its node.

	// The machine runs from here on, though it is in no state yet. `values` stays the node's until the next begin.
	void _core_begin(
			const Array &design, bool physics_tick, bool debug_log, int32_t loop_limit, const Dictionary &values);
	void begin(const std::shared_ptr<const running::StateMap> &states, bool physics_tick, bool debug_log,
			int32_t loop_limit, const Dictionary &values);
	// "physics_tick", "debug_log" or "values" of a machine that may be running.
	void _core_setting(const StringName &name, const Variant &value);
	void _core_want_start();
	bool _core_leaving() const;
	// Stops, and keeps the innermost states to resume in.
	Array _core_let_go();
	void _core_resume(const Array &leaves);
	bool _core_has_resume_states() const;
	void _core_clear_resume_states();
	void _core_resume_now();
	// While it enters the states again that it was in when it left the tree.
	bool is_resuming() const;
	// How far the states are. _core_resume() takes it, too.
	Array _core_progress() const;
	// Asked by an action as it begins: whether it was at work when the game was saved.
	bool goes_on_from_a_save() const;
	void _core_set_resume_when_left(bool on);
	static LocalVector<StringName> events_heard_in(const Array &design);
	void _core_register_globals(const Array &design, const Array &global_names);
	void _core_forget_globals();
	Array _core_listening_for() const;
	void _core_system_event(const StringName &event_name, const Variant &data);
	void _core_take_event_deferred(const StringName &event_name, const Variant &data);
	Array live_rows();
	int64_t _core_live_runs() const;
	Dictionary _core_root_slot(int32_t index) const;
	void _core_restart_timeouts();
	void _core_count_game_time();

	// Late calls, by the run's serial: what is asked about a state that was left has no effect.
	int64_t _core_serial() const;
	bool _core_is_live(int64_t serial) const;
	void _core_finish_serial(int64_t serial, int32_t index);
	void _core_wake_resting(int64_t serial, int32_t index);
	void _core_tween_done(int64_t serial, int32_t index);
	void _core_time_up(int64_t serial, int32_t index, const Callable &then);

	// Before a machine begins its variables are in this Dictionary, afterwards in a table of its own.
	void _core_reset_values(const Dictionary &values);
	// What was written since the machine is about to start, once its values were made anew. A list that has changed
	// since it was given counts as written.
	void _core_write_again();
	void _core_note_given();
	void _core_note_changed_lists();
	bool _core_has_value_table() const;
	Dictionary _core_values_snapshot() const;
	// As set_value() with a value that is within its limits, only that the watchers of the variable aren't told. Says
	// whether they should be.
	bool _core_store_value(const StringName &variable_name, const Variant &value);
	void _write(const StringName &variable_name, const Variant &value, bool limited = false);
	void _share(const StringName &variable_name, const Variant &value);
	Variant _within_limits(const StringName &variable_name, const Variant &value) const;
	Variant _limit_value(const Variant &bound) const;
	void _send_changed_values();
	void _core_mark_values_changed();

	// Actions that watch a variable are updated when it changes.
	bool _core_is_watching() const;
	bool _core_watches(const StringName &variable) const;
	bool _core_holding_writes() const;
	void _core_hold_write(const StringName &variable);
	void _tell_watchers(const StringName &variable);
	void _tell_every_watcher();
	void _tell_pending_watchers();

	// Scripts run a compiled action's slot: `what` is 0 to enter, 1 to update, 2 to exit, else the kind's own.
	static void native_action(
			const StringName &name, int32_t what, Object *action, Object *machine, int32_t index, double delta = 0.0);

	// Time spent in machines, while somebody measures it.
	static void set_measuring(bool on);
	static bool get_measuring();
	static int64_t get_measured_usec();
	static void set_measured_usec(int64_t usec);
	static int64_t get_measured_physics_usec();
	static void set_measured_physics_usec(int64_t usec);

	TWMachineBase();
	~TWMachineBase() override;

	// get_instance_id(), without asking the engine.
	uint64_t id() const { return own_id; }

	// What the node adds. Scripts reach these by the same names, which the node binds.

	virtual TWMachine *as_machine_node() { return nullptr; }
	virtual Array all_states() { return Array(); }
	virtual void _connect_system_events() {}
	virtual void _report_values() {}
	// Before it starts.
	virtual void give_first_values() {}
	virtual void _core_on_stopped() {}
	virtual void _core_after_step(double step) {}
	virtual void _core_quest_heard(const StringName &event_name) {}
	// Fits the data to what the variable holds and stores it; tells whether the value changed.
	virtual bool _core_store_event_data(const StringName &stored, const Variant &data) { return false; }

protected:
	static void _bind_methods();
	void _notification(int what);

	// What tells the limits of the variables, once the machine has started, and which it shares, while it does.
	std::shared_ptr<const DesignFacts> limits_from;
	std::shared_ptr<const DesignFacts> shares_from;
	// After either was replaced.
	void rules_have_changed();

	EventSubscription events;

private:
	// For binding a constant method as a plain one.
	template <auto Method, typename R, typename... Params>
	R call_const(Params... p_arguments) {
		return (this->*Method)(p_arguments...);
	}
	template <auto Method, typename R, typename... Params>
	static auto without_const(R (TWMachineBase::*)(Params...) const) {
		return &TWMachineBase::call_const<Method, R, Params...>;
	}

	// Scenes are also made and freed on worker threads.
	static inline std::atomic<uint64_t> machines_freed = 0;
};

// A machine that may be freed at any time. The engine is only asked about it after some machine was.
class MachineHandle {
public:
	MachineHandle() = default;
	explicit MachineHandle(TWMachineBase *p_machine) : machine(p_machine), id(p_machine ? p_machine->id() : 0) {}

	// Null once it is gone.
	TWMachineBase *get() const {
		if (unlikely(freed_then != freed_now())) {
			freed_then = freed_now();
			machine = ObjectDB::get_instance(id) ? machine : nullptr;
		}
		return machine;
	}
	uint64_t get_id() const { return id; }

private:
	static uint64_t freed_now() { return TWMachineBase::machines_freed.load(std::memory_order_relaxed); }

	mutable TWMachineBase *machine = nullptr;
	uint64_t id = 0;
	mutable uint64_t freed_then = freed_now();
};

} // namespace godot

VARIANT_ENUM_CAST(TWMachineBase::WhenLeft);
