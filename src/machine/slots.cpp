#include "base/late_call.hpp"
#include "base/name.hpp"
#include "base/physics_frame.hpp"
#include "base/values.hpp"
#include "design/kind_record.hpp"
#include "interpreter.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <cmath>

using namespace godot;
using namespace godot::running;

// What actions ask about their own slot, and how a slot ends: at once, by a finisher, after a time, with a tween.

Run *Interpreter::asked_run() const {
	Run *run = current;
	if (!run) {
		each_run(root, [&](Run &innermost) { run = &innermost; });
	}
	return run;
}

Run *Interpreter::find_run(int64_t p_serial) const {
	Run *found = nullptr;
	each_run(root, [&](Run &run) { found = run.serial == p_serial ? &run : found; });
	return found;
}

static SlotMemory *memory_in(Run *p_run, int32_t p_slot) {
	ActionSlot *slot = p_run ? p_run->slot(p_slot) : nullptr;
	return slot ? &slot->memory : nullptr;
}

SlotMemory *TWMachineBase::find_memory(int32_t index) const {
	return memory_in(interpreter->asked_run(), index);
}

SlotMemory *TWMachineBase::lend_memory(int32_t index, int64_t serial, std::shared_ptr<void> &r_lease) {
	if (interpreter->work_depth == 0) {
		r_lease = std::make_shared<AtWork>(*interpreter);
	}
	return serial ? memory_in(interpreter->find_run(serial), index) : find_memory(index);
}

Dictionary TWMachineBase::slot(int32_t index) {
	SlotMemory *memory = find_memory(index);
	return memory ? memory->get<Dictionary>() : Dictionary();
}

int64_t TWMachineBase::_core_serial() const {
	const Run *run = interpreter->asked_run();
	return run ? run->serial : -1;
}

bool TWMachineBase::_core_is_live(int64_t serial) const {
	return interpreter->find_run(serial) != nullptr;
}

Dictionary TWMachineBase::_core_root_slot(int32_t index) const {
	const SlotMemory *memory = memory_in(interpreter->root, index);
	const Dictionary *made = memory ? memory->find<Dictionary>() : nullptr;
	return made ? *made : Dictionary();
}

Run *Interpreter::run_in(const Resource *p_state) const {
	Run *found = nullptr;
	each_run(root, [&](Run &run) { found = !found && run.state.ptr() == p_state ? &run : found; });
	return found;
}

// Finishing.

void TWMachineBase::finish(int32_t index) {
	if (interpreter->current) {
		interpreter->mark_finished(*interpreter->current, index);
		return;
	}
	// Most likely a script's action has awaited something. Which one isn't told, so it is taken for the innermost.
	Run *waiting = nullptr;
	each_run(interpreter->root, [&](Run &run) {
		const ActionSlot *slot = run.slot(index);
		if (!slot || !slot->entered || slot->finished) {
			return;
		}
		const bool is_scripted = !run.actions->slots[index].kind;
		if (!waiting || is_scripted) {
			waiting = &run;
		}
	});
	if (waiting) {
		AtWork(*interpreter)->finish_late(waiting->serial, index);
	}
}

// In the middle of an action, whoever called it sees to what follows, unless the slot is another's.
void Interpreter::mark_finished(Run &p_run, int32_t p_slot) {
	if (ActionSlot *slot = p_run.slot(p_slot)) {
		slot->finished = true;
		finished_unchecked = finished_unchecked || &p_run != current || p_slot != current_slot;
		visits_are_stale = true;
	}
}

void Interpreter::finish_late(int64_t p_serial, int32_t p_slot) {
	Run *run = find_run(p_serial);
	ActionSlot *slot = run ? run->slot(p_slot) : nullptr;
	if (!slot || slot->finished) {
		return;
	}
	if (is_on_hold() || p_serial <= newest_when_frozen) {
		ended_meanwhile.push_back({ p_serial, p_slot });
		finished_unchecked = true;
		return;
	}
	Measure measure;
	CurrentRun now(*this, run);
	slot->finished = true;
	after_finish(*run, p_slot, frame_now());
}

Callable TWMachineBase::finisher(int32_t index) {
	const int64_t serial = _core_serial();
	return late_call(this, "TWMachine run call",
			[=](TWMachineBase *machine, const LateArguments &) { machine->_core_finish_serial(serial, index); });
}

void TWMachineBase::_core_finish_serial(int64_t serial, int32_t index) {
	AtWork(*interpreter)->finish_late(serial, index);
}

// Waits.

void TWMachineBase::finish_after(int32_t index, double seconds, const Callable &then, bool real_time) {
	Run *run = interpreter->asked_run();
	if (!run || !run->slot(index)) {
		return;
	}
	AtWork work(*interpreter);
	run->drop_timeout(index);
	if (seconds > 0.0) {
		work->wait(*run, { uint32_t(index), seconds, real_time, then, Ref<Tween>() });
		return;
	}
	const int64_t serial = run->serial;
	if (then.is_valid()) {
		then.call();
	}
	if (work->current) {
		work->mark_finished(*run, index);
	} else {
		work->finish_late(serial, index);
	}
}

void Interpreter::wait(Run &p_run, const Timeout &p_timeout) {
	if (!p_run.live) {
		return;
	}
	p_run.timeouts.push_back(p_timeout);
	start_timer(p_run, p_run.timeouts[p_run.timeouts.size() - 1]);
}

// Outside the tree there is nothing to count the time. The wait begins when the machine is back.
void Interpreter::start_timer(Run &p_run, Timeout &r_timeout) {
	if (!machine->is_inside_tree()) {
		const Callable when_back = callable_mp(machine, &TWMachineBase::_core_restart_timeouts);
		if (!machine->is_connected(TW_NAME("tree_entered"), when_back)) {
			machine->connect(TW_NAME("tree_entered"), when_back, Object::CONNECT_ONE_SHOT);
		}
		return;
	}
	if (!r_timeout.real_time && is_physics_frame() && GameClock::has_new_speed()) {
		return at_new_speed([](TWMachineBase *later) { later->_core_restart_timeouts(); });
	}
	const int64_t serial = p_run.serial;
	const uint32_t slot = r_timeout.slot;
	// The engine has real time go by process frames, whatever the tween's own mode.
	r_timeout.seconds =
			time_left_of(r_timeout.seconds, r_timeout.real_time ? PROCESS_FRAME : own_frame(), r_timeout.real_time);
	r_timeout.timer = machine->create_tween();
	r_timeout.timer->tween_interval(r_timeout.seconds);
	r_timeout.timer->set_ignore_time_scale(r_timeout.real_time);
	r_timeout.timer->connect(TW_NAME("finished"),
			late_call(machine, "TWMachine run call",
					[=, then = r_timeout.then](TWMachineBase *machine, const LateArguments &) {
						machine->_core_time_up(serial, slot, then);
					}));
	tie_to_machine(r_timeout.timer, r_timeout.real_time);
}

// Up to the next process frame all goes by the old speed, which can be longer than all that begins now.
void Interpreter::at_new_speed(void (*p_then)(TWMachineBase *)) const {
	machine->tree->connect(TW_NAME("process_frame"),
			late_call(machine, "TWMachine: at the new speed",
					[=, late = late_by, since = physics_frame()](TWMachineBase *later, const LateArguments &) {
						const FrameAtWork now(PROCESS_FRAME);
						const double steps = double(physics_frame() - since);
						const AtWork work(*later->interpreter);
						const LateBy late_by(*later->interpreter,
								late + steps / Engine::get_singleton()->get_physics_ticks_per_second());
						p_then(later);
					}),
			Object::CONNECT_ONE_SHOT);
}

void TWMachineBase::_core_restart_timeouts() {
	if (!is_inside_tree()) {
		return;
	}
	each_run(interpreter->root, [&](Run &run) {
		for (Timeout &timeout : run.timeouts) {
			if (timeout.timer.is_null()) {
				interpreter->start_timer(run, timeout);
			}
		}
	});
}

void TWMachineBase::_core_time_up(int64_t serial, int32_t index, const Callable &then) {
	AtWork work(*interpreter);
	Run *run = work->find_run(serial);
	if (!run) {
		return;
	}
	const LateBy late(*interpreter, MAX(run->drop_timeout(index), 0.0));
	if (then.is_valid()) {
		CurrentRun now(*interpreter, run);
		then.call();
	}
	work->finish_late(serial, index);
}

int64_t TWMachineBase::cancel_timeouts(const Callable &which) {
	struct Match {
		int64_t serial;
		uint32_t slot;
	};
	LocalVector<Match> matches;
	AtWork work(*interpreter);
	const RunWalk runs(work->root);
	for (uint32_t i = 0; i < runs.size(); i++) {
		for (const Timeout &timeout : LocalVector<Timeout>(runs[i].timeouts)) {
			if (runs[i].live && which.call(runs[i].actions->slots[timeout.slot].action).booleanize()) {
				matches.push_back({ runs[i].serial, timeout.slot });
			}
		}
	}
	for (const Match &match : matches) {
		if (Run *run = work->find_run(match.serial)) {
			run->drop_timeout(match.slot);
			work->finish_late(match.serial, match.slot);
		}
	}
	return matches.size();
}

// Tweens.

void Interpreter::tie_to_machine(const Ref<Tween> &p_tween, bool p_real_time) const {
	if (physics_tick && !p_real_time) {
		p_tween->set_process_mode(Tween::TWEEN_PROCESS_PHYSICS);
	}
	if (paused) {
		p_tween->pause();
	}
}

// How much of its time something that begins now has behind it: for how long it has been due, less what its first frame
// will still tell of the time before.
double Interpreter::time_behind(Frame p_frame, bool p_real_time) const {
	const double speed = p_real_time ? 1.0 : Engine::get_singleton()->get_time_scale();
	// A process frame is as fast as the physics frames before it.
	const double speed_of_next = p_frame == PHYSICS_FRAME || p_real_time ? speed : GameClock::speed();
	return late_by * speed - GameClock::passed_of_next(p_frame) * speed_of_next;
}

// Of a wait or a change that begins now. While the nodes have their frame, tweens have yet to hear of the whole of it.
double Interpreter::time_left_of(double p_seconds, Frame p_frame, bool p_real_time) const {
	const double frame = FrameAtWork::is(p_frame) ? GameClock::delta(p_frame) : 0.0;
	const double told_again = p_real_time ? GameClock::real_seconds(frame) : frame;
	return MAX(p_seconds - time_behind(p_frame, p_real_time) + told_again - rounding_of_time, 0.0);
}

// A tween that belongs to no slot would go on when nobody wants it any more, so it ends at once.
KeptTween *Interpreter::keep_tween(int32_t p_slot, const Ref<Tween> &p_tween) {
	if (p_tween.is_null()) {
		return nullptr;
	}
	Run *run = asked_run();
	if (!run || !run->live || !run->slot(p_slot)) {
		p_tween->kill();
		return nullptr;
	}
	tie_to_machine(p_tween);
	return &run->keep(p_slot, p_tween);
}

void TWMachineBase::keep_tween(int32_t index, const Ref<Tween> &tween) {
	interpreter->keep_tween(index, tween);
}

void TWMachineBase::finish_with_tween(int32_t index, const Ref<Tween> &tween) {
	finish_with_change(index, tween, 0.0, false);
}

void TWMachineBase::finish_with_change(int32_t index, const Ref<Tween> &tween, double seconds, bool in_physics) {
	KeptTween *kept = interpreter->keep_tween(index, tween);
	if (!kept) {
		return;
	}
	// A slot has one tween that finishes it: the last it was given.
	interpreter->asked_run()->forget_finishing_tween(index);
	const double time_left = interpreter->time_left_of(seconds, in_physics ? PHYSICS_FRAME : interpreter->own_frame());
	// A body hands its speed on to what it hits, so it keeps to that. What comes next makes up for the difference.
	const double takes = in_physics ? seconds - rounding_of_time : time_left;
	const float speed = seconds > 0.0 && takes > 0.0 ? float(seconds / takes) : 1.0f;
	if (speed != 1.0f) {
		tween->set_speed_scale(speed);
	}
	// What it began late by and its own last step. Else several bodies' changes in a row would add up, and what comes
	// next would be over before it begins.
	const double step = GameClock::delta(true);
	const double most_late = MAX(MAX(interpreter->since_last_update, GameClock::delta(false)), step) + step;
	const int64_t serial = _core_serial();
	const uint64_t tween_id = tween->get_instance_id();
	kept->on_finished = late_call(this, "TWMachine run call", [=](TWMachineBase *machine, const LateArguments &) {
		const Tween *ended = Object::cast_to<Tween>(ObjectDB::get_instance(tween_id));
		const double late =
				seconds > 0.0 && ended ? MIN(ended->get_total_elapsed_time() / speed - time_left, most_late) : 0.0;
		AtWork work(*machine->interpreter);
		const LateBy late_by(*machine->interpreter, GameClock::real_seconds(late));
		work->finish_late(serial, index);
	});
	tween->connect(TW_NAME("finished"), kept->on_finished);
}

void TWMachineBase::_core_tween_done(int64_t serial, int32_t index) {
	_core_finish_serial(serial, index);
}

// Rests.

void TWMachineBase::rest_until(int32_t index, const Array &wakers) {
	Run *run = interpreter->current;
	if (!run || !run->live || !run->slot(index) || run->is_resting(index)) {
		return;
	}
	const int64_t serial = run->serial;
	for (int64_t i = 0; i < wakers.size(); i++) {
		const Array waker = wakers[i];
		Object *source = waker.size() < 2 ? nullptr : object_in(waker[0]);
		if (!source) {
			continue;
		}
		const Callable wake = late_call(this, "TWMachine run call",
				[=](TWMachineBase *machine, const LateArguments &) { machine->_core_wake_resting(serial, index); });
		if (source->connect(waker[1], wake) == OK) {
			run->wakers.push_back({ uint32_t(index), source->get_instance_id(), waker[1], wake, 0 });
		}
	}
	interpreter->visits_are_stale = true;
}

void TWMachineBase::rest_in_lane(int32_t index, Object *lane, int32_t job) {
	Run *run = interpreter->current;
	if (job < 0 || !run || !run->live || !run->slot(index) || run->is_resting(index)) {
		return;
	}
	run->wakers.push_back({ uint32_t(index), lane ? lane->get_instance_id() : 0, StringName(), Callable(), job });
	interpreter->visits_are_stale = true;
}

bool TWMachineBase::is_resting(int32_t index) const {
	const Run *run = interpreter->asked_run();
	return run && run->is_resting(index);
}

bool TWMachineBase::gets_updates(int32_t index) const {
	Run *run = interpreter->asked_run();
	return run && run->slot(index) && run->actions->slots[index].wants_updates;
}

void TWMachineBase::_core_wake_resting(int64_t serial, int32_t index) {
	AtWork work(*interpreter);
	if (Run *run = work->find_run(serial)) {
		run->end_rest(index);
		work->visits_are_stale = true;
	}
}

void TWMachineBase::update_in_physics(int32_t index) {
	ActionSlot *slot = interpreter->current ? interpreter->current->slot(index) : nullptr;
	if (slot && !std::exchange(slot->in_physics, true)) {
		interpreter->visits_are_stale = true;
	}
}

// The state around a slot.

bool TWMachineBase::is_finished(int32_t index) const {
	Run *run = interpreter->asked_run();
	const ActionSlot *slot = run ? run->slot(index) : nullptr;
	return slot && slot->finished;
}

bool TWMachineBase::actions_done() const {
	const Run *run = interpreter->asked_run();
	return run && run->actions_done();
}

bool TWMachineBase::actions_done_except(int32_t index) const {
	const Run *run = interpreter->asked_run();
	return run && run->actions_done(index);
}

bool TWMachineBase::still_here() const {
	return interpreter->current && interpreter->current->live && interpreter->running;
}

bool TWMachineBase::has_moved_on() const {
	return interpreter->current && !still_here();
}

double TWMachineBase::state_time() const {
	Run *run = interpreter->asked_run();
	const double now = interpreter->clock.now();
	if (run && now > run->entered_at) {
		run->entered_at -= std::exchange(run->entered_late_by, 0.0) * GameClock::speed();
	}
	return run ? MAX(now - run->entered_at, 0.0) : 0.0;
}

bool TWMachineBase::is_over(double passed, double seconds) {
	const double over_for = passed - seconds;
	if (over_for > 0.0 && is_time_over(interpreter->since_last_update, over_for)) {
		interpreter->late_by = GameClock::real_seconds(over_for);
	}
	return is_time_over(passed, seconds);
}

int32_t TWMachineBase::frames_to_next_update() const {
	Run *run = interpreter->current;
	const ActionSlot *slot = run ? run->slot(interpreter->current_slot) : nullptr;
	const double frame = GameClock::delta(true);
	if (!slot || !(frame > 0.0)) {
		return 1;
	}
	const CompiledAction &action = run->actions->slots[interpreter->current_slot];
	const double interval = action.update_interval();
	const bool in_physics = interpreter->frame_of(action) == PHYSICS_FRAME;
	if (in_physics && interval <= 0.0) {
		// Nearly all, and thousands of walkers ask.
		return 1;
	}
	const double seconds = MAX(interval - slot->since_update, GameClock::delta(in_physics));
	constexpr double most = 36000.0;
	return int32_t(CLAMP(std::ceil((seconds - rounding_of_time) / frame), 1.0, most));
}

double TWMachineBase::late_by() const {
	return interpreter->time_behind(interpreter->own_frame());
}

double TWMachineBase::time_left_of(double seconds) const {
	return interpreter->time_left_of(seconds, interpreter->own_frame());
}

bool TWMachineBase::sub_state_finished() const {
	const Run *run = interpreter->asked_run();
	return run && !run->inner.is_empty() && run->all_inner_at_end();
}

Ref<Resource> TWMachineBase::running_state() const {
	const Run *run = interpreter->asked_run();
	return run ? run->state.resource() : Ref<Resource>();
}

Ref<Resource> TWMachineBase::previous_state() const {
	const Run *run = interpreter->asked_run();
	return run ? run->previous_state.resource() : Ref<Resource>();
}

StringName TWMachineBase::last_event() const {
	const Run *run = interpreter->asked_run();
	return run ? run->entered_by.get() : StringName();
}

// Presses. A state that a press led to must not take the same press for its own.

void TWMachineBase::use_press(const StringName &named) {
	interpreter->presses[named] = { frame_number(), interpreter->last_serial };
}

bool TWMachineBase::press_already_used(const StringName &named) const {
	const Interpreter::Press *press = interpreter->presses.getptr(named);
	const Run *run = interpreter->asked_run();
	return press && run && press->frame == frame_number() && run->serial > press->serial;
}

void TWMachineBase::native_action(
		const StringName &name, int32_t what, Object *action, Object *machine, int32_t index, double delta) {
	TWMachineBase *base = Object::cast_to<TWMachineBase>(machine);
	const KindRecord *kind = base && action ? record_of_key(name) : nullptr;
	if (!kind) {
		return;
	}
	switch (what) {
		case 0:
			do_work(kind->enter, base, action, index);
			break;
		case 1:
			do_work(kind->update, base, action, index, delta);
			break;
		case 2:
			do_work(kind->exit, base, action, index);
			break;
		default:
			do_work(kind->other, base, action, index, what);
	}
}
