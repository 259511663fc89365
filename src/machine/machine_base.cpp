/*
 * Gives the node its interpreter and stands between it and the engine and scripts. Notifications
 * become ticks, freezes and changes of the process mode; calls that change a run go through an
 * AtWork, while simple questions read the interpreter directly. What can't be done while a state
 * is being left is written down in the interpreter for later. The rest reports on the live runs,
 * measures the time spent, numbers the frames and binds the names that scripts call.
 */
#include "machine_base.hpp"

#include "base/name.hpp"
#include "base/native_helper.hpp"
#include "base/values.hpp"
#include "design/state.hpp"
#include "interpreter.hpp"
#include "scene_registry.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/time.hpp>

using namespace godot;
using namespace godot::running;

namespace godot {
// Stands in the toolbox, as the motion step does.
void look_for_held_back_input();
} // namespace godot

TWMachineBase::TWMachineBase() : interpreter(memnew(Interpreter(this))), events(machine_events, this) {}

TWMachineBase::~TWMachineBase() {
	// The interpreter is told, not deleted here: a call further up may still be working with it,
	// and finds its machine gone.
	interpreter->machine_is_gone();
	// Last: until the destructor has ended, the engine would tell a handle that the machine is there.
	machines_freed.fetch_add(1, std::memory_order_relaxed);
}

void TWMachineBase::_notification(int what) {
	switch (what) {
		case NOTIFICATION_PROCESS:
			// The two kinds of frame tick separately, each with its own delta from the game clock.
			AtWork(*interpreter)->tick(PROCESS_FRAME, GameClock::delta(false));
			break;
		case NOTIFICATION_PHYSICS_PROCESS:
			AtWork(*interpreter)->tick(PHYSICS_FRAME, GameClock::delta(true));
			break;
		case NOTIFICATION_READY:
			// The engine has just switched on what a script of the node's own wants.
			interpreter->script_wants[PROCESS_FRAME] = is_processing() && has_method(TW_NAME("_process"));
			// Both halves are needed: processing may also be on for the machine's own sake, and a
			// script may have the method but have switched processing off.
			interpreter->script_wants[PHYSICS_FRAME] =
					is_physics_processing() && has_method(TW_NAME("_physics_process"));
			break;
		case NOTIFICATION_PREDELETE:
			events.forget();
			break;
		case NOTIFICATION_ENTER_TREE:
			// Kept up to date at each entry, as the node may come into another tree.
			tree = get_tree();
			// A node that inherits its process mode may get another one from its new parent.
			process_mode_changed();
			interpreter->is_frozen = !can_process();
			// Two separate reasons to stand still: being paused by set_paused(), and being frozen
			// with the tree. Either one is enough.
			interpreter->note_standstill(interpreter->paused || interpreter->is_frozen);
			// It runs on when it is moved, and may come to where others are frozen.
			if (interpreter->running) {
				interpreter->note_freeze(interpreter->is_frozen);
			}
			break;
		case NOTIFICATION_EXIT_TREE:
			// Outside the tree nothing is frozen, but nothing moves on either, so the standstill
			// is noted as true regardless.
			interpreter->is_frozen = false;
			interpreter->note_standstill(true);
			break;
		case NOTIFICATION_PAUSED:
		case NOTIFICATION_UNPAUSED:
			interpreter->is_frozen = what == NOTIFICATION_PAUSED;
			interpreter->note_freeze(what == NOTIFICATION_PAUSED);
			// When the tree runs on, a machine that was itself paused still stands still: paused
			// true and frozen false give true.
			interpreter->note_standstill(interpreter->paused || interpreter->is_frozen);
			break;
		case NOTIFICATION_ENABLED:
		case NOTIFICATION_DISABLED:
			process_mode_changed();
			break;
	}
}

// Life.

void TWMachineBase::_core_begin(
		const Array &design, bool physics_tick, bool debug_log, int32_t loop_limit, const Dictionary &values) {
	// Scripts hand over a plain list, so a map is made for this one machine. Callers of begin()
	// can share a map between machines instead.
	begin(std::make_shared<StateMap>(design), physics_tick, debug_log, loop_limit, values);
}

void TWMachineBase::begin(const std::shared_ptr<const StateMap> &states, bool physics_tick, bool debug_log,
		int32_t loop_limit, const Dictionary &values) {
	// The settings are in place before the interpreter begins, since beginning can already run
	// code that depends on them.
	interpreter->physics_tick = physics_tick;
	interpreter->debug_log = debug_log;
	interpreter->guard.limit = loop_limit;
	AtWork(*interpreter)->begin(states, values);
}

// Changes one setting during a run. A name that isn't among the three is passed over without a
// word.
void TWMachineBase::_core_setting(const StringName &name, const Variant &value) {
	if (name == TW_NAME("physics_tick")) {
		interpreter->physics_tick = value;
		// A running machine has to change over to the other kind of frame at once.
		process_mode_changed();
	} else if (name == TW_NAME("debug_log")) {
		interpreter->debug_log = value;
	} else if (name == TW_NAME("values")) {
		// Kept even while no table exists, so that values set before the start aren't lost. With a
		// table, they are also filled into it.
		interpreter->values_before_begin = unmoved(value);
		if (interpreter->has_value_table) {
			interpreter->fill_values(value);
		}
	}
}

void TWMachineBase::stop() {
	AtWork(*interpreter)->stop();
}

// Tells whether the caller may go on with the machine. Stopping can free it or lead to a new
// start, and both give false.
bool TWMachineBase::stop_and_stay() {
	AtWork work(*interpreter);
	work->stop();
	// Asked through the local work, not through the member: if the machine is gone, its members
	// are gone with it.
	return work->machine && !work->running;
}

bool TWMachineBase::is_running() const {
	return interpreter->running;
}

void TWMachineBase::set_paused(bool on) {
	AtWork(*interpreter)->set_paused(on);
}

bool TWMachineBase::is_paused() const {
	return interpreter->paused;
}

void TWMachineBase::step_once() {
	AtWork(*interpreter)->step_once();
}

void TWMachineBase::process_mode_changed() {
	// An idle machine has no clock to change; it gets the right one when it starts.
	if (!interpreter->running) {
		return;
	}
	AtWork work(*interpreter);
	// The clock in use was chosen for the old mode, so it is given up before the new mode is
	// shared out.
	work->clock.lend(nullptr);
	work->visits_are_stale = true;
	work->share_process_mode();
}

bool TWMachineBase::ticks_in_physics() const {
	return interpreter->physics_tick;
}

void TWMachineBase::_core_want_start() {
	// Only notes the wish. There is room for one, so a later wish replaces an earlier one.
	interpreter->when_left = START;
}

bool TWMachineBase::_core_leaving() const {
	// A count, not a flag: one state can be left while another is, and it is over only when all of
	// them are.
	return interpreter->leaving > 0;
}

Array TWMachineBase::_core_let_go() {
	return AtWork(*interpreter)->let_go();
}

void TWMachineBase::_core_resume(const Array &leaves) {
	AtWork(*interpreter)->resume(leaves);
}

bool TWMachineBase::_core_has_resume_states() const {
	return !interpreter->resume_states.is_empty();
}

void TWMachineBase::_core_clear_resume_states() {
	interpreter->forget_resume_states();
}

void TWMachineBase::_core_resume_now() {
	// A reference of its own to the list, because resume() takes it by reference and the member
	// may be replaced meanwhile.
	const Array leaves = interpreter->resume_states;
	_core_resume(leaves);
}

bool TWMachineBase::is_resuming() const {
	return interpreter->resuming;
}

Array TWMachineBase::_core_progress() const {
	return interpreter->progress();
}

void TWMachineBase::_core_set_resume_when_left(bool on) {
	interpreter->resume_when_left = on;
}

void TWMachineBase::_core_count_game_time() {
	// Outside the tree there is no tree to follow, so the call does nothing; become_ready() makes
	// it again at each entry.
	if (is_inside_tree()) {
		GameClock::follow(get_tree());
	}
}

// States.

Ref<Resource> TWMachineBase::get_current_state() const {
	return interpreter->current_state.resource();
}

void TWMachineBase::set_current_state(const Ref<Resource> &state) {
	// Only writes the field. Nothing is left or entered; that is what go_to_state() does.
	interpreter->current_state = HeldState(state.ptr());
}

Ref<Resource> TWMachineBase::find_state(const StringName &state_name) {
	// Without a map of its own, the machine makes one from all its states for this single
	// question. That is costly for large designs, and no state can be given to search from.
	if (!interpreter->states) {
		return StateMap(all_states()).named(state_name, HeldState()).resource();
	}
	// An action means the state that a transition from its own would lead to.
	const Run *seeker = interpreter->current;
	// The state of the current run is passed along, so the same name can lead to different states
	// depending on who asks.
	return interpreter->states->named(state_name, seeker ? seeker->state : HeldState()).resource();
}

// Follows the first inner run at each level, from the root down. If Root holds A and B, and A
// holds C, the chain is Root, A, C; active_states() also has B. Without a run it is empty.
Array TWMachineBase::active_chain() const {
	TypedArray<TWMachineState> chain;
	for (const Run *run = interpreter->root; run; run = run->inner.is_empty() ? nullptr : run->inner[0]) {
		chain.push_back(run->state.resource());
	}
	return chain;
}

Array TWMachineBase::active_states() const {
	TypedArray<TWMachineState> states;
	each_run(interpreter->root, [&](Run &run) { states.push_back(run.state.resource()); });
	return states;
}

// Counts nested and parallel runs alike. Zero tells start() that nothing has been entered or
// resumed yet.
int64_t TWMachineBase::_core_live_runs() const {
	int64_t count = 0;
	each_run(interpreter->root, [&](Run &) { count++; });
	return count;
}

bool TWMachineBase::is_in_state(const Ref<Resource> &state) const {
	// A pointer to the run, or null, which turns into the answer.
	return interpreter->run_in(state.ptr());
}

bool TWMachineBase::is_in_one_named(const StringName &state_name) const {
	bool found = false;
	// The walk can't be broken off, but once one is found the names of the others are no longer
	// compared.
	each_run(interpreter->root, [&](Run &run) { found = found || run.state->is_named(state_name); });
	return found;
}

void TWMachineBase::go_to_state(const Ref<Resource> &state) {
	AtWork(*interpreter)->go_to_state(HeldState(state.ptr()));
}

void TWMachineBase::restart_state(const Ref<Resource> &state) {
	AtWork(*interpreter)->restart_state(HeldState(state.ptr()));
}

bool TWMachineBase::go_to(const StringName &state_name) {
	const Ref<Resource> state = find_state(state_name);
	if (state.is_valid()) {
		go_to_state(state);
	}
	// Says whether the name was found, not whether the machine is in that state now. It reads only
	// the local reference, so it holds even if the change has freed the machine.
	return state.is_valid();
}

void TWMachineBase::progress_made(Object *walker, int64_t most) {
	if (walker) {
		// Lets off a walker that got somewhere, so that its steps aren't taken for an endless
		// loop.
		interpreter->guard.forgive(walker, most);
	}
}

// Makes one row for each action of each live run: the state's name, the slot, a status and the
// action's own words.
Array TWMachineBase::live_rows() {
	AtWork work(*interpreter);
	Array rows;
	// The runs are taken down before the first script is called, and live_words is a script call
	// that could end some of them.
	const RunWalk runs(work->root);
	for (uint32_t i = 0; i < runs.size(); i++) {
		const Run &run = runs[i];
		// Whether the run is live is asked again at every slot, so the rows of a run that has just
		// ended break off there.
		for (uint32_t slot = 0; slot < run.slots.size() && run.live; slot++) {
			const CompiledAction &action = run.actions->slots[slot];
			if (!action.action) {
				// Empty slots get no row, but keep their number: with slot 1 empty, the rows say 0
				// and 2.
				continue;
			}
			// The order decides: a disabled action is off whatever else it did, and one that was
			// never entered is waiting. Only an entered action can be done or running.
			const char *status = action.is_disabled() ? "off"
					: !run.slots[slot].entered		  ? "waiting"
					: run.slots[slot].finished		  ? "done"
													  : "running";
			rows.push_back(Array::make(
					String(run.state->name()), slot, status, action.action->call(TW_NAME("live_words"), this)));
		}
	}
	return rows;
}

// The process.

bool Measure::on = false;
// One set of numbers for all machines, so the times are sums over the whole game.
bool Measure::running = false;
int64_t Measure::usec = 0;
int64_t Measure::physics_usec = 0;

void Measure::start() {
	running = true;
	started = Time::get_singleton()->get_ticks_usec();
}

void Measure::stop() {
	// Both readings come from the engine's clock in microseconds, so this is real time and takes
	// no notice of the game's time scale.
	const int64_t taken = Time::get_singleton()->get_ticks_usec() - started;
	usec += taken;
	// Physics time is counted in both sums. After 40 in a process frame and 60 in a physics frame,
	// usec has grown by 100 and physics_usec by 60.
	physics_usec += frame == PHYSICS_FRAME ? taken : 0;
	running = false;
}

void TWMachineBase::set_measuring(bool on) {
	Measure::on = on;
}

bool TWMachineBase::get_measuring() {
	return Measure::on;
}

int64_t TWMachineBase::get_measured_usec() {
	return Measure::usec;
}

void TWMachineBase::set_measured_usec(int64_t usec) {
	// Mostly of use for setting the sum back to zero before a new measurement; the physics sum has
	// to be set back by itself.
	Measure::usec = usec;
}

int64_t TWMachineBase::get_measured_physics_usec() {
	return Measure::physics_usec;
}

void TWMachineBase::set_measured_physics_usec(int64_t usec) {
	Measure::physics_usec = usec;
}

uint64_t running::frame_number() {
	const Engine *engine = Engine::get_singleton();
	// Physics frames get odd numbers and process frames even ones, so two frames of different
	// kinds never share one: physics frame 7 is 15, process frame 7 is 14. The numbers are good
	// for telling frames apart, not for ordering them.
	return engine->is_in_physics_frame() ? engine->get_physics_frames() * 2 + 1 : engine->get_process_frames() * 2;
}

Frame running::frame_now() {
	return Engine::get_singleton()->is_in_physics_frame() ? PHYSICS_FRAME : PROCESS_FRAME;
}

// The caller's table holds the global values from now on. Who shares them is known without the second one.
static void bind_globals(const Dictionary &global_values, const Dictionary &sharing) {
	// A dictionary is assigned by reference, so what either side writes later is seen by the
	// other.
	SceneRegistry::get().global_values = global_values;
}

// Scripts know most of the questions as plain methods, and the engine goes by the type of the pointer.
#define NOT_CONST(m_method) without_const<&TWMachineBase::m_method>(&TWMachineBase::m_method)

// The names that scripts call, in the order in which the editor lists them.
void TWMachineBase::_bind_methods() {
	// The names in quotes are what scripts and deferred calls use, and the arguments follow the
	// order of the method. Renaming either side alone breaks the callers at run time, not at
	// compile time.
	TW_BIND(_core_begin, "design", "physics_tick", "debug_log", "loop_limit", "values");
	TW_BIND(_core_want_start);
	TW_BIND(stop);
	TW_BIND(is_running);
	TW_BIND(_core_setting, "name", "value");
	TW_BIND(_core_let_go);
	TW_BIND(_core_resume, "leaves");
	ClassDB::bind_method(D_METHOD("_core_progress"), NOT_CONST(_core_progress));
	TW_BIND(_core_leaving);
	TW_BIND(_core_has_resume_states);
	TW_BIND(_core_clear_resume_states);
	TW_BIND(_core_resume_now);
	TW_BIND(_core_set_resume_when_left, "on");
	TW_BIND(_core_register_globals, "design", "global_names");
	TW_BIND(_core_forget_globals);
	TW_BIND(_core_listening_for);
	TW_BIND(get_current_state);
	TW_BIND(set_current_state, "state");
	TW_BIND(find_state, "state_name");
	ClassDB::bind_method(D_METHOD("active_chain"), NOT_CONST(active_chain));
	ClassDB::bind_method(D_METHOD("active_states"), NOT_CONST(active_states));
	ClassDB::bind_method(D_METHOD("is_in_state", "state"), NOT_CONST(is_in_state));
	TW_BIND(go_to_state, "state");
	TW_BIND(restart_state, "state");
	TW_BIND(go_to, "state_name");
	ClassDB::bind_method(D_METHOD("running_state"), NOT_CONST(running_state));
	TW_BIND(still_here);
	TW_BIND(live_rows);
	TW_BIND(slot, "index");
	TW_BIND(condition_slot, "index");
	// Scripts call it ask, while the method behind it is ask_with, which also takes a record. Left
	// out, the record is null.
	ClassDB::bind_method(
			D_METHOD("ask", "condition", "action_index", "record"), &TWMachineBase::ask_with, DEFVAL(Variant()));
	TW_BIND(ask_compiled, "condition", "index");
	TW_BIND(finish, "index");
	// The defaults belong to the last arguments: without them, nothing is called afterwards and
	// the wait follows game time, not real time.
	TW_BIND(finisher, "index");
	ClassDB::bind_method(D_METHOD("finish_after", "index", "seconds", "then", "real_time"),
			&TWMachineBase::finish_after, DEFVAL(Callable()), DEFVAL(false));
	TW_BIND(finish_with_tween, "index", "tween");
	TW_BIND(keep_tween, "index", "tween");
	TW_BIND(cancel_timeouts, "which");
	ClassDB::bind_method(D_METHOD("is_finished", "index"), NOT_CONST(is_finished));
	ClassDB::bind_method(D_METHOD("actions_done"), NOT_CONST(actions_done));
	ClassDB::bind_method(D_METHOD("actions_done_except", "index"), NOT_CONST(actions_done_except));
	ClassDB::bind_method(D_METHOD("state_time"), NOT_CONST(state_time));
	ClassDB::bind_method(D_METHOD("sub_state_finished"), NOT_CONST(sub_state_finished));
	TW_BIND(rest_until, "index", "wakers");
	TW_BIND(rest_in_lane, "index", "lane", "job");
	ClassDB::bind_method(D_METHOD("is_resting", "index"), NOT_CONST(is_resting));
	ClassDB::bind_method(D_METHOD("press_already_used", "named"), NOT_CONST(press_already_used));
	TW_BIND(use_press, "named");
	TW_BIND(progress_made, "walker", "most");
	ClassDB::bind_method(D_METHOD("send_event", "event_name", "data"), &TWMachineBase::send_event, DEFVAL(Variant()));
	ClassDB::bind_method(D_METHOD("send_event_from_signal", "event_name", "data"),
			&TWMachineBase::send_event_from_signal, DEFVAL(Variant()));
	TW_BIND(_core_system_event, "event_name", "data");
	TW_BIND(_core_take_event_deferred, "event_name", "data");
	ClassDB::bind_method(D_METHOD("broadcast_everywhere", "event_name", "data"), &TWMachineBase::broadcast_everywhere,
			DEFVAL(Variant()));
	TW_BIND_STATIC(core_is_global_event, "event_name");
	TW_BIND_STATIC(set_quest_events, "events");
	TW_BIND(last_event_sender);
	TW_BIND(event_data, "event_name");
	TW_BIND(last_event_data);
	ClassDB::bind_method(D_METHOD("last_event"), NOT_CONST(last_event));
	ClassDB::bind_method(D_METHOD("previous_state"), NOT_CONST(previous_state));
	TW_BIND(add_forwarder, "forwarder");
	TW_BIND(remove_forwarder, "forwarder");
	TW_BIND(_core_last_event_name);
	TW_BIND(set_paused, "on");
	TW_BIND(have_parts_give_back);
	TW_BIND(is_paused);
	TW_BIND(step_once);
	TW_BIND(process_mode_changed);
	ClassDB::bind_method(D_METHOD("_core_is_part"), &TWMachineBase::is_part);
	TW_BIND(_core_watches, "variable");
	TW_BIND(_core_holding_writes);
	TW_BIND(_core_hold_write, "variable");
	TW_BIND(_tell_watchers, "variable");
	TW_BIND(_tell_every_watcher);
	TW_BIND(_tell_pending_watchers);
	TW_BIND(_core_wake_resting, "serial", "index");
	TW_BIND(_core_time_up, "serial", "index", "then");
	TW_BIND(_core_tween_done, "serial", "index");
	TW_BIND(_core_finish_serial, "serial", "index");
	TW_BIND(_core_restart_timeouts);
	TW_BIND_STATIC(set_measuring, "on");
	TW_BIND_STATIC(get_measuring);
	TW_BIND_STATIC(get_measured_usec);
	TW_BIND_STATIC(set_measured_usec, "usec");
	TW_BIND_STATIC(get_measured_physics_usec);
	TW_BIND_STATIC(set_measured_physics_usec, "usec");
	ClassDB::bind_method(D_METHOD("_core_live_runs"), NOT_CONST(_core_live_runs));
	ClassDB::bind_method(D_METHOD("move_character", "body", "falls", "gravity", "delta", "fastest_fall"),
			&TWMachineBase::move_character, DEFVAL(0.0));
	TW_BIND_STATIC(core_smooth_moved_in_physics, "node");
	TW_BIND_STATIC(core_smoothing_switched_on);
	TW_BIND_STATIC(core_note_step, "body", "frame");
	ClassDB::bind_method(D_METHOD("get_value", "variable_name", "fallback"), NOT_CONST(get_value), DEFVAL(Variant()));
	ClassDB::bind_method(D_METHOD("has_value", "variable_name"), NOT_CONST(has_value));
	TW_BIND(set_value, "variable_name", "value");
	ClassDB::bind_method(
			D_METHOD("_write", "variable_name", "value", "limited"), &TWMachineBase::_write, DEFVAL(false));
	TW_BIND(_share, "variable_name", "value");
	ClassDB::bind_method(D_METHOD("_within_limits", "variable_name", "value"), NOT_CONST(_within_limits));
	ClassDB::bind_method(D_METHOD("limits_of", "variable_name"), NOT_CONST(limits_of));
	ClassDB::bind_method(D_METHOD("_limit_value", "bound"), NOT_CONST(_limit_value));
	TW_BIND(_send_changed_values);
	TW_BIND(_core_mark_values_changed);
	// Bound on the class but implemented by a plain function, so no machine is needed to call it.
	// The others bound this way work alike.
	ClassDB::bind_static_method(
			get_class_static(), D_METHOD("_core_bind_globals", "global_values", "sharing"), &bind_globals);
	TW_BIND(_core_count_game_time);
	ClassDB::bind_method(D_METHOD("_core_root_slot", "index"), NOT_CONST(_core_root_slot));
	// The same method as is_running under a second name, which the read-only property _running
	// further down uses as its getter.
	ClassDB::bind_method(D_METHOD("_is_running_now"), &TWMachineBase::is_running);
	TW_BIND(_core_is_watching);
	TW_BIND_STATIC(note_sender, "sent", "from");
	ClassDB::bind_static_method(get_class_static(), D_METHOD("input_swallowed"), &look_for_held_back_input);
	ClassDB::bind_static_method(
			get_class_static(), D_METHOD("native_helper", "name", "arguments"), &NativeHelperEntry::call);
	ClassDB::bind_static_method(get_class_static(),
			D_METHOD("native_action", "name", "what", "action", "machine", "index", "delta"),
			&TWMachineBase::native_action, DEFVAL(0.0));
	TW_BIND_STATIC(sender_of, "sent");

	// Keeps these properties out of the saved scene and the inspector; they describe a run, which
	// a scene file shouldn't hold.
	const uint32_t hidden = PROPERTY_USAGE_NONE;
	ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "current_state", PROPERTY_HINT_RESOURCE_TYPE, "Resource", hidden),
			"set_current_state", "get_current_state");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "_running", PROPERTY_HINT_NONE, "", hidden), "", "_is_running_now");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "_paused", PROPERTY_HINT_NONE, "", hidden), "", "is_paused");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "_watching", PROPERTY_HINT_NONE, "", hidden), "", "_core_is_watching");
	ADD_PROPERTY(PropertyInfo(Variant::STRING_NAME, "_last_event", PROPERTY_HINT_NONE, "", hidden), "",
			"_core_last_event_name");

	// The wishes for when a state has been left, by name, so that scripts needn't write bare
	// numbers.
	BIND_ENUM_CONSTANT(NOTHING);
	BIND_ENUM_CONSTANT(STOP);
	BIND_ENUM_CONSTANT(START);
}
