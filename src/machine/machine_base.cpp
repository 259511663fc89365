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
	interpreter->machine_is_gone();
	// Last: until the destructor has ended, the engine would tell a handle that the machine is there.
	machines_freed.fetch_add(1, std::memory_order_relaxed);
}

void TWMachineBase::_notification(int what) {
	switch (what) {
		case NOTIFICATION_PROCESS:
			AtWork(*interpreter)->tick(PROCESS_FRAME, GameClock::delta(false));
			break;
		case NOTIFICATION_PHYSICS_PROCESS:
			AtWork(*interpreter)->tick(PHYSICS_FRAME, GameClock::delta(true));
			break;
		case NOTIFICATION_READY:
			// The engine has just switched on what a script of the node's own wants.
			interpreter->script_wants[PROCESS_FRAME] = is_processing() && has_method(TW_NAME("_process"));
			interpreter->script_wants[PHYSICS_FRAME] =
					is_physics_processing() && has_method(TW_NAME("_physics_process"));
			break;
		case NOTIFICATION_PREDELETE:
			events.forget();
			break;
		case NOTIFICATION_ENTER_TREE:
			tree = get_tree();
			process_mode_changed();
			// It runs on when it is moved, and may come to where others are stopped.
			if (interpreter->running) {
				interpreter->note_stop(!can_process());
			}
			break;
		case NOTIFICATION_PAUSED:
		case NOTIFICATION_UNPAUSED:
			interpreter->note_stop(what == NOTIFICATION_PAUSED);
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
	interpreter->physics_tick = physics_tick;
	interpreter->debug_log = debug_log;
	interpreter->guard.limit = loop_limit;
	AtWork(*interpreter)->begin(design, values);
}

void TWMachineBase::_core_setting(const StringName &name, const Variant &value) {
	if (name == TW_NAME("physics_tick")) {
		interpreter->physics_tick = value;
		process_mode_changed();
	} else if (name == TW_NAME("debug_log")) {
		interpreter->debug_log = value;
	} else if (name == TW_NAME("values")) {
		interpreter->values_before_begin = unmoved(value);
		if (interpreter->has_value_table) {
			interpreter->fill_values(value);
		}
	}
}

void TWMachineBase::stop() {
	AtWork(*interpreter)->stop();
}

bool TWMachineBase::stop_and_stay() {
	AtWork work(*interpreter);
	work->stop();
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
	if (!interpreter->running) {
		return;
	}
	AtWork work(*interpreter);
	work->clock.lend(nullptr);
	work->visits_are_stale = true;
	work->share_process_mode();
}

bool TWMachineBase::ticks_in_physics() const {
	return interpreter->physics_tick;
}

void TWMachineBase::_core_want_start() {
	interpreter->when_left = START;
}

bool TWMachineBase::_core_leaving() const {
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
	const Array leaves = interpreter->resume_states;
	_core_resume(leaves);
}

bool TWMachineBase::is_resuming() const {
	return interpreter->resuming;
}

void TWMachineBase::_core_set_resume_when_left(bool on) {
	interpreter->resume_when_left = on;
}

void TWMachineBase::_core_count_game_time() {
	if (is_inside_tree()) {
		GameClock::follow(get_tree());
	}
}

// States.

Ref<Resource> TWMachineBase::get_current_state() const {
	return interpreter->current_state.resource();
}

void TWMachineBase::set_current_state(const Ref<Resource> &state) {
	interpreter->current_state = HeldState(state.ptr());
}

Ref<Resource> TWMachineBase::find_state(const StringName &state_name) {
	if (!interpreter->states) {
		return StateMap::of(all_states())->named(state_name, HeldState()).resource();
	}
	// An action means the state that a transition from its own would lead to.
	const Run *seeker = interpreter->current;
	return interpreter->states->named(state_name, seeker ? seeker->state : HeldState()).resource();
}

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

int64_t TWMachineBase::_core_live_runs() const {
	int64_t count = 0;
	each_run(interpreter->root, [&](Run &) { count++; });
	return count;
}

bool TWMachineBase::is_in_state(const Ref<Resource> &state) const {
	return interpreter->run_in(state.ptr());
}

bool TWMachineBase::is_in_one_named(const StringName &state_name) const {
	bool found = false;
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
	return state.is_valid();
}

void TWMachineBase::progress_made(Object *walker, int64_t most) {
	if (walker) {
		interpreter->guard.forgive(walker, most);
	}
}

Array TWMachineBase::live_rows() {
	AtWork work(*interpreter);
	Array rows;
	const RunWalk runs(work->root);
	for (uint32_t i = 0; i < runs.size(); i++) {
		const Run &run = runs[i];
		for (uint32_t slot = 0; slot < run.slots.size() && run.live; slot++) {
			const CompiledAction &action = run.actions->slots[slot];
			if (!action.action) {
				continue;
			}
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
bool Measure::running = false;
int64_t Measure::usec = 0;
int64_t Measure::physics_usec = 0;

Measure::Measure(Frame p_frame) : frame(p_frame) {
	if (on && !running) {
		running = true;
		started = Time::get_singleton()->get_ticks_usec();
	}
}

Measure::~Measure() {
	if (started) {
		const int64_t taken = Time::get_singleton()->get_ticks_usec() - started;
		usec += taken;
		physics_usec += frame == PHYSICS_FRAME ? taken : 0;
		running = false;
	}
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
	return engine->is_in_physics_frame() ? engine->get_physics_frames() * 2 + 1 : engine->get_process_frames() * 2;
}

Frame running::frame_now() {
	return Engine::get_singleton()->is_in_physics_frame() ? PHYSICS_FRAME : PROCESS_FRAME;
}

// The caller's table holds the global values from now on. Who shares them is known without the second one.
static void bind_globals(const Dictionary &global_values, const Dictionary &sharing) {
	SceneRegistry::get().global_values = global_values;
}

// Scripts know most of the questions as plain methods, and the engine goes by the type of the pointer.
#define NOT_CONST(m_method) without_const<&TWMachineBase::m_method>(&TWMachineBase::m_method)

// The names that scripts call, in the order in which the editor lists them.
void TWMachineBase::_bind_methods() {
	ClassDB::bind_method(D_METHOD("_core_begin", "design", "physics_tick", "debug_log", "loop_limit", "values"),
			&TWMachineBase::_core_begin);
	ClassDB::bind_method(D_METHOD("_core_want_start"), &TWMachineBase::_core_want_start);
	ClassDB::bind_method(D_METHOD("stop"), &TWMachineBase::stop);
	ClassDB::bind_method(D_METHOD("is_running"), &TWMachineBase::is_running);
	ClassDB::bind_method(D_METHOD("_core_setting", "name", "value"), &TWMachineBase::_core_setting);
	ClassDB::bind_method(D_METHOD("_core_let_go"), &TWMachineBase::_core_let_go);
	ClassDB::bind_method(D_METHOD("_core_resume", "leaves"), &TWMachineBase::_core_resume);
	ClassDB::bind_method(D_METHOD("_core_leaving"), &TWMachineBase::_core_leaving);
	ClassDB::bind_method(D_METHOD("_core_has_resume_states"), &TWMachineBase::_core_has_resume_states);
	ClassDB::bind_method(D_METHOD("_core_clear_resume_states"), &TWMachineBase::_core_clear_resume_states);
	ClassDB::bind_method(D_METHOD("_core_resume_now"), &TWMachineBase::_core_resume_now);
	ClassDB::bind_method(D_METHOD("_core_set_resume_when_left", "on"), &TWMachineBase::_core_set_resume_when_left);
	ClassDB::bind_method(
			D_METHOD("_core_register_globals", "design", "global_names"), &TWMachineBase::_core_register_globals);
	ClassDB::bind_method(D_METHOD("_core_forget_globals"), &TWMachineBase::_core_forget_globals);
	ClassDB::bind_method(D_METHOD("_core_listening_for"), &TWMachineBase::_core_listening_for);
	ClassDB::bind_method(D_METHOD("get_current_state"), &TWMachineBase::get_current_state);
	ClassDB::bind_method(D_METHOD("set_current_state", "state"), &TWMachineBase::set_current_state);
	ClassDB::bind_method(D_METHOD("find_state", "state_name"), &TWMachineBase::find_state);
	ClassDB::bind_method(D_METHOD("active_chain"), NOT_CONST(active_chain));
	ClassDB::bind_method(D_METHOD("active_states"), NOT_CONST(active_states));
	ClassDB::bind_method(D_METHOD("is_in_state", "state"), NOT_CONST(is_in_state));
	ClassDB::bind_method(D_METHOD("go_to_state", "state"), &TWMachineBase::go_to_state);
	ClassDB::bind_method(D_METHOD("restart_state", "state"), &TWMachineBase::restart_state);
	ClassDB::bind_method(D_METHOD("go_to", "state_name"), &TWMachineBase::go_to);
	ClassDB::bind_method(D_METHOD("running_state"), NOT_CONST(running_state));
	ClassDB::bind_method(D_METHOD("still_here"), &TWMachineBase::still_here);
	ClassDB::bind_method(D_METHOD("live_rows"), &TWMachineBase::live_rows);
	ClassDB::bind_method(D_METHOD("slot", "index"), &TWMachineBase::slot);
	ClassDB::bind_method(D_METHOD("condition_slot", "index"), &TWMachineBase::condition_slot);
	ClassDB::bind_method(
			D_METHOD("ask", "condition", "action_index", "record"), &TWMachineBase::ask_with, DEFVAL(Variant()));
	ClassDB::bind_method(D_METHOD("ask_compiled", "condition", "index"), &TWMachineBase::ask_compiled);
	ClassDB::bind_method(D_METHOD("finish", "index"), &TWMachineBase::finish);
	ClassDB::bind_method(D_METHOD("finisher", "index"), &TWMachineBase::finisher);
	ClassDB::bind_method(D_METHOD("finish_after", "index", "seconds", "then", "real_time"),
			&TWMachineBase::finish_after, DEFVAL(Callable()), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("finish_with_tween", "index", "tween"), &TWMachineBase::finish_with_tween);
	ClassDB::bind_method(D_METHOD("keep_tween", "index", "tween"), &TWMachineBase::keep_tween);
	ClassDB::bind_method(D_METHOD("cancel_timeouts", "which"), &TWMachineBase::cancel_timeouts);
	ClassDB::bind_method(D_METHOD("is_finished", "index"), NOT_CONST(is_finished));
	ClassDB::bind_method(D_METHOD("actions_done"), NOT_CONST(actions_done));
	ClassDB::bind_method(D_METHOD("actions_done_except", "index"), NOT_CONST(actions_done_except));
	ClassDB::bind_method(D_METHOD("state_time"), NOT_CONST(state_time));
	ClassDB::bind_method(D_METHOD("sub_state_finished"), NOT_CONST(sub_state_finished));
	ClassDB::bind_method(D_METHOD("rest_until", "index", "wakers"), &TWMachineBase::rest_until);
	ClassDB::bind_method(D_METHOD("rest_in_lane", "index", "lane", "job"), &TWMachineBase::rest_in_lane);
	ClassDB::bind_method(D_METHOD("is_resting", "index"), NOT_CONST(is_resting));
	ClassDB::bind_method(D_METHOD("press_already_used", "named"), NOT_CONST(press_already_used));
	ClassDB::bind_method(D_METHOD("use_press", "named"), &TWMachineBase::use_press);
	ClassDB::bind_method(D_METHOD("progress_made", "walker", "most"), &TWMachineBase::progress_made);
	ClassDB::bind_method(D_METHOD("send_event", "event_name", "data"), &TWMachineBase::send_event, DEFVAL(Variant()));
	ClassDB::bind_method(D_METHOD("send_event_from_signal", "event_name", "data"),
			&TWMachineBase::send_event_from_signal, DEFVAL(Variant()));
	ClassDB::bind_method(D_METHOD("_core_system_event", "event_name", "data"), &TWMachineBase::_core_system_event);
	ClassDB::bind_method(
			D_METHOD("_core_take_event_deferred", "event_name", "data"), &TWMachineBase::_core_take_event_deferred);
	ClassDB::bind_method(D_METHOD("broadcast_everywhere", "event_name", "data"), &TWMachineBase::broadcast_everywhere,
			DEFVAL(Variant()));
	ClassDB::bind_static_method(
			get_class_static(), D_METHOD("core_is_global_event", "event_name"), &TWMachineBase::core_is_global_event);
	ClassDB::bind_static_method(
			get_class_static(), D_METHOD("set_quest_events", "events"), &TWMachineBase::set_quest_events);
	ClassDB::bind_method(D_METHOD("last_event_sender"), &TWMachineBase::last_event_sender);
	ClassDB::bind_method(D_METHOD("event_data", "event_name"), &TWMachineBase::event_data);
	ClassDB::bind_method(D_METHOD("last_event_data"), &TWMachineBase::last_event_data);
	ClassDB::bind_method(D_METHOD("last_event"), NOT_CONST(last_event));
	ClassDB::bind_method(D_METHOD("previous_state"), NOT_CONST(previous_state));
	ClassDB::bind_method(D_METHOD("add_forwarder", "forwarder"), &TWMachineBase::add_forwarder);
	ClassDB::bind_method(D_METHOD("remove_forwarder", "forwarder"), &TWMachineBase::remove_forwarder);
	ClassDB::bind_method(D_METHOD("_core_last_event_name"), &TWMachineBase::_core_last_event_name);
	ClassDB::bind_method(D_METHOD("set_paused", "on"), &TWMachineBase::set_paused);
	ClassDB::bind_method(D_METHOD("is_paused"), &TWMachineBase::is_paused);
	ClassDB::bind_method(D_METHOD("step_once"), &TWMachineBase::step_once);
	ClassDB::bind_method(D_METHOD("process_mode_changed"), &TWMachineBase::process_mode_changed);
	ClassDB::bind_method(D_METHOD("_core_watches", "variable"), &TWMachineBase::_core_watches);
	ClassDB::bind_method(D_METHOD("_core_holding_writes"), &TWMachineBase::_core_holding_writes);
	ClassDB::bind_method(D_METHOD("_core_hold_write", "variable"), &TWMachineBase::_core_hold_write);
	ClassDB::bind_method(D_METHOD("_tell_watchers", "variable"), &TWMachineBase::_tell_watchers);
	ClassDB::bind_method(D_METHOD("_tell_every_watcher"), &TWMachineBase::_tell_every_watcher);
	ClassDB::bind_method(D_METHOD("_tell_pending_watchers"), &TWMachineBase::_tell_pending_watchers);
	ClassDB::bind_method(D_METHOD("_core_wake_resting", "serial", "index"), &TWMachineBase::_core_wake_resting);
	ClassDB::bind_method(D_METHOD("_core_time_up", "serial", "index", "then"), &TWMachineBase::_core_time_up);
	ClassDB::bind_method(D_METHOD("_core_tween_done", "serial", "index"), &TWMachineBase::_core_tween_done);
	ClassDB::bind_method(D_METHOD("_core_finish_serial", "serial", "index"), &TWMachineBase::_core_finish_serial);
	ClassDB::bind_method(D_METHOD("_core_restart_timeouts"), &TWMachineBase::_core_restart_timeouts);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("set_measuring", "on"), &TWMachineBase::set_measuring);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("get_measuring"), &TWMachineBase::get_measuring);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("get_measured_usec"), &TWMachineBase::get_measured_usec);
	ClassDB::bind_static_method(
			get_class_static(), D_METHOD("set_measured_usec", "usec"), &TWMachineBase::set_measured_usec);
	ClassDB::bind_static_method(
			get_class_static(), D_METHOD("get_measured_physics_usec"), &TWMachineBase::get_measured_physics_usec);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("set_measured_physics_usec", "usec"),
			&TWMachineBase::set_measured_physics_usec);
	ClassDB::bind_method(D_METHOD("_core_live_runs"), NOT_CONST(_core_live_runs));
	ClassDB::bind_method(D_METHOD("move_character", "body", "falls", "gravity", "delta", "fastest_fall"),
			&TWMachineBase::move_character, DEFVAL(0.0));
	ClassDB::bind_static_method(get_class_static(), D_METHOD("core_smooth_moved_in_physics", "node"),
			&TWMachineBase::core_smooth_moved_in_physics);
	ClassDB::bind_static_method(
			get_class_static(), D_METHOD("core_smoothing_switched_on"), &TWMachineBase::core_smoothing_switched_on);
	ClassDB::bind_static_method(
			get_class_static(), D_METHOD("core_note_step", "body", "frame"), &TWMachineBase::core_note_step);
	ClassDB::bind_method(D_METHOD("get_value", "variable_name", "fallback"), NOT_CONST(get_value), DEFVAL(Variant()));
	ClassDB::bind_method(D_METHOD("has_value", "variable_name"), NOT_CONST(has_value));
	ClassDB::bind_method(D_METHOD("set_value", "variable_name", "value"), &TWMachineBase::set_value);
	ClassDB::bind_method(
			D_METHOD("_write", "variable_name", "value", "limited"), &TWMachineBase::_write, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("_share", "variable_name", "value"), &TWMachineBase::_share);
	ClassDB::bind_method(D_METHOD("_within_limits", "variable_name", "value"), NOT_CONST(_within_limits));
	ClassDB::bind_method(D_METHOD("limits_of", "variable_name"), NOT_CONST(limits_of));
	ClassDB::bind_method(D_METHOD("_limit_value", "bound"), NOT_CONST(_limit_value));
	ClassDB::bind_method(D_METHOD("_send_changed_values"), &TWMachineBase::_send_changed_values);
	ClassDB::bind_method(D_METHOD("_core_mark_values_changed"), &TWMachineBase::_core_mark_values_changed);
	ClassDB::bind_static_method(
			get_class_static(), D_METHOD("_core_bind_globals", "global_values", "sharing"), &bind_globals);
	ClassDB::bind_method(D_METHOD("_core_count_game_time"), &TWMachineBase::_core_count_game_time);
	ClassDB::bind_method(D_METHOD("_core_root_slot", "index"), NOT_CONST(_core_root_slot));
	ClassDB::bind_method(D_METHOD("_is_running_now"), &TWMachineBase::is_running);
	ClassDB::bind_method(D_METHOD("_core_is_watching"), &TWMachineBase::_core_is_watching);
	ClassDB::bind_static_method(
			get_class_static(), D_METHOD("note_sender", "sent", "from"), &TWMachineBase::note_sender);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("input_swallowed"), &look_for_held_back_input);
	ClassDB::bind_static_method(
			get_class_static(), D_METHOD("native_helper", "name", "arguments"), &NativeHelperEntry::call);
	ClassDB::bind_static_method(get_class_static(),
			D_METHOD("native_action", "name", "what", "action", "machine", "index", "delta"),
			&TWMachineBase::native_action, DEFVAL(0.0));
	ClassDB::bind_static_method(get_class_static(), D_METHOD("sender_of", "sent"), &TWMachineBase::sender_of);

	const uint32_t hidden = PROPERTY_USAGE_NONE;
	ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "current_state", PROPERTY_HINT_RESOURCE_TYPE, "Resource", hidden),
			"set_current_state", "get_current_state");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "_running", PROPERTY_HINT_NONE, "", hidden), "", "_is_running_now");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "_paused", PROPERTY_HINT_NONE, "", hidden), "", "is_paused");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "_watching", PROPERTY_HINT_NONE, "", hidden), "", "_core_is_watching");
	ADD_PROPERTY(PropertyInfo(Variant::STRING_NAME, "_last_event", PROPERTY_HINT_NONE, "", hidden), "",
			"_core_last_event_name");

	BIND_ENUM_CONSTANT(NOTHING);
	BIND_ENUM_CONSTANT(STOP);
	BIND_ENUM_CONSTANT(START);
}
