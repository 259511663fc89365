/*
 * Answers what an action asks about its own slot and brings slots to their end. A question goes to
 * the run at work or, with none at work, to the innermost one. Timers, finishers and tweens come
 * back later with only a run's serial and a slot index, so a run that was left in the meantime is
 * not found. Their ends meet in finish_late(), which puts them aside while the machine is held and
 * else hands them to after_finish(). An end from inside an action only sets marks that are looked
 * at once the action returns. Interpreter::over_for carries how late an end is to the waits that
 * follow from it.
 */
#include "base/late_call.hpp"
#include "base/name.hpp"
#include "base/physics_frame.hpp"
#include "base/values.hpp"
#include "design/kind_record.hpp"
#include "interpreter.hpp"

#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <cmath>

using namespace godot;
using namespace godot::running;

// What actions ask about their own slot, and how a slot ends: at once, by a finisher, after a time, with a tween.

Run *Interpreter::asked_run() const {
	// Outside an action the walk overwrites its pointer at each run, so the last one visited
	// stays. With no run to visit the result is null, and callers have to test for it.
	Run *run = current;
	if (!run) {
		each_run(root, [&](Run &innermost) { run = &innermost; });
	}
	return run;
}

// Serials only grow and are not given twice, so one kept for later can't hit another run by
// mistake. A run that is being left is unlinked only after its exit actions, so during these it is
// still found, with live already false.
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

// The lease holds an AtWork for as long as the caller keeps it, and is only made when no work is
// open yet. A serial of 0 asks for the run that asked_run() picks.
SlotMemory *TWMachineBase::lend_memory(int32_t index, int64_t serial, std::shared_ptr<void> &r_lease) {
	if (interpreter->work_depth == 0) {
		r_lease = std::make_shared<AtWork>(*interpreter);
	}
	return serial ? memory_in(interpreter->find_run(serial), index) : find_memory(index);
}

// A Dictionary shares its content when copied, so what the caller writes into it stays in the
// slot's memory. Without such a slot the caller gets a loose one that nobody else sees.
Dictionary TWMachineBase::slot(int32_t index) {
	SlotMemory *memory = find_memory(index);
	return memory ? memory->get<Dictionary>() : Dictionary();
}

// Without a run this is -1 and not 0, which lend_memory() would take for the asked run.
int64_t TWMachineBase::_core_serial() const {
	const Run *run = interpreter->asked_run();
	return run ? run->serial : -1;
}

bool TWMachineBase::_core_is_live(int64_t serial) const {
	return interpreter->find_run(serial) != nullptr;
}

// Looks with find() where slot() uses get(), so asking from outside doesn't make a Dictionary in
// the slot.
Dictionary TWMachineBase::_core_root_slot(int32_t index) const {
	const SlotMemory *memory = memory_in(interpreter->root, index);
	const Dictionary *made = memory ? memory->find<Dictionary>() : nullptr;
	return made ? *made : Dictionary();
}

// The first match of the walk counts, unlike in asked_run(), where the last does. restart_state()
// takes null to mean that the state isn't active and has to be entered.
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
	// The first slot still at work is taken, and a later one replaces it only if it has no kind,
	// which marks a script's action. With a script outside and a built-in action inside, the outer
	// one is finished; with two scripts, the inner one.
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
		// The temporary AtWork lives until the end of the statement, so work stays open during the
		// whole of finish_late().
		AtWork(*interpreter)->finish_late(waiting->serial, index);
	}
}

// In the middle of an action, whoever called it sees to what follows, unless the slot is another's.
void Interpreter::mark_finished(Run &p_run, int32_t p_slot) {
	// An action in slot 1 that finishes slot 1 of its own run leaves finished_unchecked as it was.
	// If it finishes slot 2, or a slot of another run, the flag is set so that somebody looks at
	// that slot later.
	if (ActionSlot *slot = p_run.slot(p_slot)) {
		slot->finished = true;
		finished_unchecked = finished_unchecked || &p_run != current || p_slot != current_slot;
		visits_are_stale = true;
	}
}

void Interpreter::finish_late(int64_t p_serial, int32_t p_slot) {
	Run *run = find_run(p_serial);
	ActionSlot *slot = run ? run->slot(p_slot) : nullptr;
	// A slot ends once. A finisher called twice, or a timer that comes after another end, stops
	// here, as does a call for a run that is gone.
	if (!slot || slot->finished) {
		return;
	}
	// Serials grow with each run made, so this also catches the runs that were there at the
	// freeze: with newest_when_frozen at 12, the end of run 12 is put aside and that of run 13
	// goes through. The entry holds a serial and no pointer, as the run may be gone when its turn
	// comes.
	if (is_on_hold() || p_serial <= newest_when_frozen) {
		ended_meanwhile.push_back({ p_serial, p_slot });
		finished_unchecked = true;
		return;
	}
	Measure measure;
	// after_finish() works with this run as the current one, and the slot has to be marked before
	// it looks.
	CurrentRun now(*this, run);
	slot->finished = true;
	slot->was_waited_for = true;
	after_finish(*run, p_slot, frame_now());
}

// The serial is taken now and not when the finisher is called. If the state is left and entered
// again in between, the new run has another serial and the old finisher does nothing to it.
Callable TWMachineBase::finisher(int32_t index) {
	const int64_t serial = _core_serial();
	return late_call(this, "TWMachine run call",
			[=](TWMachineBase *machine, const LateArguments &) { machine->_core_finish_serial(serial, index); });
}

void TWMachineBase::_core_finish_serial(int64_t serial, int32_t index) {
	AtWork(*interpreter)->finish_late(serial, index);
}

// Only an action in the middle of its own call gets a true answer, since it takes a current slot.
bool TWMachineBase::goes_on_from_a_save() const {
	const Run *run = interpreter->current;
	return run && interpreter->current_slot >= 0 && run->slots[interpreter->current_slot].was_waited_for;
}

// What was at work has only its rest left. A later wait of the same slot takes its whole time.
static void go_on_from_a_save(ActionSlot &r_slot, const Ref<Tween> &p_tween, double p_seconds, bool p_finishes = true) {
	// A wait of 5 seconds with 3 saved is moved ahead by 3 and has 2 left. The step stops just
	// short of the end, even if more was saved than the wait is long, so the end comes with a
	// later frame and not inside this call. Setting so_far to 0 gives the slot's next wait its
	// whole time.
	Progress *saved = r_slot.memory.find<Progress>();
	if (saved && saved->so_far > 0.0) {
		p_tween->custom_step(MIN(saved->so_far, p_seconds - 2 * rounding_of_time));
		saved->so_far = p_finishes ? 0.0 : saved->so_far;
	}
}

// Waits.

void TWMachineBase::finish_after(int32_t index, double seconds, const Callable &then, bool real_time) {
	Run *run = interpreter->asked_run();
	if (!run || !run->slot(index)) {
		return;
	}
	AtWork work(*interpreter);
	// A slot has one timeout at most, so a new wait takes the place of the old one.
	run->drop_timeout(index);
	if (seconds > 0.0) {
		work->wait(*run, { uint32_t(index), seconds, real_time, then, Ref<Tween>() });
		return;
	}
	// The callback may leave the state, so the serial is read before it. Inside an action a mark
	// is enough, as its caller sees to the rest; outside, finish_late() looks the run up again.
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

// A run that is being left can't wait any more, so an exit action that asks for it gets no timer.
void Interpreter::wait(Run &p_run, const Timeout &p_timeout) {
	if (!p_run.live) {
		return;
	}
	// The timeout is stored first, because start_timer() writes the tween and the adjusted length
	// into the stored entry. That reference holds only until the list changes.
	p_run.timeouts.push_back(p_timeout);
	start_timer(p_run, p_run.timeouts[p_run.timeouts.size() - 1]);
}

// Outside the tree there is nothing to count the time. The wait begins when the machine is back.
void Interpreter::start_timer(Run &p_run, Timeout &r_timeout) {
	// The timer stays null, and by that _core_restart_timeouts() knows which waits to begin.
	// Several waits may get here before the machine is back, so the signal is connected only once.
	if (!machine->is_inside_tree()) {
		const Callable when_back = callable_mp(machine, &TWMachineBase::_core_restart_timeouts);
		if (!machine->is_connected(TW_NAME("tree_entered"), when_back)) {
			machine->connect(TW_NAME("tree_entered"), when_back, Object::CONNECT_ONE_SHOT);
		}
		return;
	}
	// The callback gets copies of serial, slot and then, since the entry behind r_timeout may have
	// moved or gone by the time it is called.
	const int64_t serial = p_run.serial;
	const uint32_t slot = r_timeout.slot;
	r_timeout.timer = machine->create_tween();
	r_timeout.seconds = add_wait(r_timeout.timer, r_timeout.seconds, r_timeout.real_time);
	r_timeout.timer->connect(TW_NAME("finished"),
			late_call(machine, "TWMachine run call",
					[=, then = r_timeout.then](TWMachineBase *machine, const LateArguments &) {
						machine->_core_time_up(serial, slot, then);
					}));
	if (paused) {
		r_timeout.timer->pause();
	}
	// This has to follow add_wait(), for before that the tween has no interval to be moved
	// through.
	go_on_from_a_save(p_run.slots[slot], r_timeout.timer, r_timeout.seconds);
}

// A wait counts the frames that come after it has begun, and what led to it was late by. Tells how long the tween is
// that does so.
double Interpreter::add_wait(const Ref<Tween> &p_tween, double p_seconds, bool p_real_time) const {
	// The engine has real time go by process frames, whatever the tween's own mode. The physics frames that are left
	// before the next of those go at the old speed.
	const bool in_physics = physics_tick && !p_real_time && !GameClock::has_new_speed();
	// In real time the share already told is divided by the old speed: 0.02 told at double speed
	// is 0.01 of real time. At speed 0 nothing is added, which also avoids the division.
	const double speed = p_real_time ? GameClock::speed_before : 1.0;
	const double told = speed > 0.0 ? GameClock::told_at_once(in_physics) / speed : 0.0;
	// A wait of 1.0 with 0.016 told at once, begun by something 0.004 late, is 1.012 long. The
	// tween gets a trifle less, so that frame times whose sum falls just short of the length don't
	// cost another frame, but the caller is told the full length.
	const double length = MAX(p_seconds + told - machine->late_by(), 0.0);
	p_tween->tween_interval(MAX(length - rounding_of_time, 0.0));
	p_tween->set_ignore_time_scale(p_real_time);
	p_tween->set_process_mode(in_physics ? Tween::TWEEN_PROCESS_PHYSICS : Tween::TWEEN_PROCESS_IDLE);
	return length;
}

// Waits that have a timer are passed over, as starting them again would give them their time
// twice.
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
	GameClock::tweens_are_told();
	// How late the wait was, at most one frame, is noted before the callback and the finish, so
	// that waits begun by either are shorter by it. It goes back to 0 at the end, else unrelated
	// waits would be cut as well.
	Interpreter::over_for = MIN(run->drop_timeout(index), frame_seconds());
	if (then.is_valid()) {
		// The callback sees this run as the current one. If it finishes the slot itself,
		// finish_late() finds it finished and does nothing more.
		CurrentRun now(*interpreter, run);
		then.call();
	}
	work->finish_late(serial, index);
	Interpreter::over_for = 0.0;
}

int64_t TWMachineBase::cancel_timeouts(const Callable &which) {
	struct Match {
		int64_t serial;
		uint32_t slot;
	};
	// Matches are gathered first and finished afterwards. The callable may do anything, hence the
	// copy of the timeouts and the test of live at each step, and a finish can change the very
	// runs that are being walked.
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
		// The finish of an earlier match may have left this run, so it is looked up anew. The
		// returned number still counts it.
		if (Run *run = work->find_run(match.serial)) {
			run->drop_timeout(match.slot);
			work->finish_late(match.serial, match.slot);
		}
	}
	return matches.size();
}

// Tweens.

// A tween that belongs to no slot would go on when nobody wants it any more, so it ends at once.
KeptTween *Interpreter::keep_tween(int32_t p_slot, const Ref<Tween> &p_tween) {
	if (p_tween.is_null()) {
		return nullptr;
	}
	Run *run = asked_run();
	// A run that is being left counts as none here, so a tween handed over by an exit action is
	// killed. Callers that get a result can rely on the asked run having this slot.
	if (!run || !run->live || !run->slot(p_slot)) {
		p_tween->kill();
		return nullptr;
	}
	if (physics_tick && !GameClock::has_new_speed()) {
		p_tween->set_process_mode(Tween::TWEEN_PROCESS_PHYSICS);
	}
	if (paused) {
		p_tween->pause();
	}
	return &run->keep(p_slot, p_tween);
}

// No length is known, so the tween is moved ahead by all that was saved. The progress isn't
// cleared, so further tweens of the slot are moved by it too.
void TWMachineBase::keep_tween(int32_t index, const Ref<Tween> &tween) {
	if (interpreter->keep_tween(index, tween)) {
		go_on_from_a_save(*interpreter->asked_run()->slot(index), tween, INFINITY, false);
	}
}

// INFINITY stands for a length nobody told. The lateness then comes out as minus infinity, which
// late_by() turns into 0.
void TWMachineBase::finish_with_tween(int32_t index, const Ref<Tween> &tween) {
	finish_with_change(index, tween, INFINITY);
}

void TWMachineBase::finish_with_change(int32_t index, const Ref<Tween> &tween, double seconds) {
	KeptTween *kept = interpreter->keep_tween(index, tween);
	if (!kept) {
		return;
	}
	// A slot has one tween that finishes it: the last it was given.
	interpreter->asked_run()->forget_finishing_tween(index);
	// Else 15 sixtieths of a second would be a little less than a quarter, and it would take a frame more.
	if (std::isfinite(seconds)) {
		tween->set_speed_scale(1.00001);
	}
	const int64_t serial = _core_serial();
	// The callback keeps the id and no Ref, since a tween whose own signal held a reference to it
	// would keep itself alive.
	const uint64_t tween_id = tween->get_instance_id();
	kept->on_finished = late_call(this, "TWMachine run call", [=](TWMachineBase *machine, const LateArguments &) {
		Tween *ended = Object::cast_to<Tween>(ObjectDB::get_instance(tween_id));
		AtWork work(*machine->interpreter);
		// Else another change has taken its place.
		if (ended && ended->is_valid()) {
			GameClock::tweens_are_told();
			// A change of 0.5 seconds that ended at 0.504 was 0.004 late, and the next wait is
			// shorter by that. Only the lateness depends on the tween still being valid; the slot
			// is finished either way.
			Interpreter::over_for = ended->get_total_elapsed_time() - seconds;
		}
		work->finish_late(serial, index);
		Interpreter::over_for = 0.0;
	});
	// Connected before the tween is moved ahead: with no length given, that step may run it to its
	// end, which has to be heard.
	tween->connect(TW_NAME("finished"), kept->on_finished);
	go_on_from_a_save(*interpreter->asked_run()->slot(index), tween, seconds);
}

void TWMachineBase::_core_tween_done(int64_t serial, int32_t index) {
	_core_finish_serial(serial, index);
}

// Rests.

void TWMachineBase::rest_until(int32_t index, const Array &wakers) {
	// Only an action at work can put its slot to rest, and a second call while it rests is
	// ignored, so the first wakers stand.
	Run *run = interpreter->current;
	if (!run || !run->live || !run->slot(index) || run->is_resting(index)) {
		return;
	}
	const int64_t serial = run->serial;
	for (const Array waker : wakers) {
		// A waker is a pair of object and signal. One that is too short or has no object is
		// skipped, and the others still count.
		Object *source = waker.size() < 2 ? nullptr : object_in(waker[0]);
		if (!source) {
			continue;
		}
		const Callable wake = late_call(this, "TWMachine run call",
				[=](TWMachineBase *machine, const LateArguments &) { machine->_core_wake_resting(serial, index); });
		// Only a connection that worked is kept, as a waker that can't call would never end the
		// rest. The source is noted by id, so resting doesn't keep it alive.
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
	// This waker has no signal and no callable, so nothing is connected here, and the rest ends
	// only when somebody who knows the job ends it.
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

// Any one waker ends the slot's whole rest. If the run was left before the signal came, nothing
// happens.
void TWMachineBase::_core_wake_resting(int64_t serial, int32_t index) {
	AtWork work(*interpreter);
	if (Run *run = work->find_run(serial)) {
		run->end_rest(index);
		work->visits_are_stale = true;
	}
}

void TWMachineBase::update_in_physics(int32_t index) {
	ActionSlot *slot = interpreter->current ? interpreter->current->slot(index) : nullptr;
	// The visits become stale only at the first call, so an action may call this at each update
	// without having them worked out again.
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

// Not simply the opposite of still_here(): outside an action both are false.
bool TWMachineBase::has_moved_on() const {
	return interpreter->current && !still_here();
}

double TWMachineBase::state_time() const {
	const Run *run = interpreter->asked_run();
	return run ? MAX(interpreter->clock.now() - run->entered_at, 0.0) : 0.0;
}

// With 1.0 to wait, 1.02 passed and 0.03 since the last update, it stood at 0.99 then, so it is
// 0.02 late now. With 0.015 since then it was over already, and over_for is left alone.
bool TWMachineBase::is_over(double passed, double seconds) {
	// What was over at the last update already isn't late.
	if (passed > seconds && !is_time_over(passed - interpreter->since_last_update, seconds)) {
		Interpreter::over_for = passed - seconds;
	}
	return is_time_over(passed, seconds);
}

int32_t TWMachineBase::frames_to_next_update() const {
	Run *run = interpreter->current;
	const ActionSlot *slot = run ? run->slot(interpreter->current_slot) : nullptr;
	// The answer counts physics frames, whichever frames the action itself gets. Without a slot or
	// a frame length it is 1, which also avoids a division by zero.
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
	// With an interval of 0.5, 0.1 of it passed and 60 physics frames a second, 0.4 is left, which
	// makes 24. The rounding is taken off first, else a hair over 24 would become 25. The upper
	// bound keeps a huge interval within what the cast can hold.
	const double seconds = MAX(interval - slot->since_update, GameClock::delta(in_physics));
	constexpr double most = 36000.0;
	return int32_t(CLAMP(std::ceil((seconds - rounding_of_time) / frame), 1.0, most));
}

// A frame in which the game has changed its speed leaves nothing.
double TWMachineBase::late_by() const {
	return GameClock::has_new_speed() ? 0.0 : MAX(Interpreter::over_for, 0.0);
}

void TWMachineBase::add_wait(const Ref<Tween> &tween, double seconds) const {
	interpreter->add_wait(tween, seconds);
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

void TWMachineBase::hear_player() {
	if (interpreter->current && interpreter->current_slot >= 0) {
		// The first call counts and later ones don't move the moment. 0 means that the slot has
		// not listened yet.
		int64_t &heard_at = interpreter->current->slots[interpreter->current_slot].heard_player_at;
		heard_at = heard_at ? heard_at : Moment::now().number();
	}
}

bool TWMachineBase::has_heard_player_since(const Moment &moment) const {
	const int32_t slot = interpreter->current_slot;
	const int64_t heard_at = interpreter->current && slot >= 0 ? interpreter->current->slots[slot].heard_player_at : 0;
	return heard_at == 0 || heard_at >= moment.number(); // Whoever doesn't wait for him has nothing to catch up on.
}

void TWMachineBase::use_press(const StringName &named) {
	interpreter->presses[named] = { frame_number(), interpreter->last_serial };
}

bool TWMachineBase::press_already_used(const StringName &named) const {
	const Interpreter::Press *press = interpreter->presses.getptr(named);
	const Run *run = interpreter->asked_run();
	// A press used when the newest serial was 7 counts as used for run 8, which it may have led
	// to, but not for run 7 or older ones. In the next frame it counts for nobody.
	return press && run && press->frame == frame_number() && run->serial > press->serial;
}

void TWMachineBase::native_action(
		const StringName &name, int32_t what, Object *action, Object *machine, int32_t index, double delta) {
	TWMachineBase *base = Object::cast_to<TWMachineBase>(machine);
	// A wrong machine, a missing action or an unknown name does nothing. A number other than 0, 1
	// and 2 is handed on to the kind's own function.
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
