#include "base/cause.hpp"
#include "base/late_call.hpp"
#include "base/name.hpp"
#include "base/physics_frame.hpp"
#include "base/stack.hpp"
#include "debugger.hpp"
#include "interpreter.hpp"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;
using namespace godot::running;

// A change of state, from its cause to its end: go_to_state(), restart_state() or a transition ask whether it may be,
// replace() leaves the old runs, makes the new ones and enters them.

void Interpreter::go_to_state(const HeldState &p_state) {
	if (!p_state || p_state == current_state || !may_change_to(p_state)) {
		return;
	}
	last_event = TakenEvent();
	change_to(p_state);
}

void Interpreter::restart_state(const HeldState &p_state) {
	Run *run = run_in(p_state.ptr());
	if (!run) {
		go_to_state(p_state);
	} else if (may_change_to(p_state)) {
		last_event = TakenEvent();
		restart(*run);
	}
}

bool Interpreter::may_change_to(const HeldState &p_state) {
	if (!running || leaving > 0) {
		return false;
	}
	const bool is_allowed = guard.allows_another();
	if (is_allowed && stack_used() <= stack_for_changes) {
		return true;
	}
	stop_runaway_states(p_state, !is_allowed);
	return false;
}

void Interpreter::stop_runaway_states(const HeldState &p_next, bool p_by_guard) {
	if (p_by_guard) {
		UtilityFunctions::push_error(vformat(
				"Machine on %s entered %d states in one frame, which means its states lead straight back to one another, so it has stopped. The last was %s. Look for states whose FINISHED or events lead back round with nothing to wait for. A Wait or a Next Frame Event in one of them breaks the circle. A template that really does pass through that many states in one frame can raise Loop Increment Limit on its template.",
				machine->get_name(), guard.reached(), p_next->name()));
	} else {
		UtilityFunctions::push_error(vformat(
				"Machine on %s has stopped before it entered %s: events have led from one state straight to the next for so long that the game would crash. A Wait or a Next Frame Event in one of them breaks the chain.",
				machine->get_name(), p_next->name()));
	}
	stop();
}

// From the outermost state down, to where the way to the new state parts from the active ones.
void Interpreter::change_to(const HeldState &p_state) {
	const HeldState &outermost = states->outermost_around(p_state);
	if (!root || root->state != outermost) {
		replace(root, nullptr, 0, outermost, { &p_state, 1 });
		return;
	}
	Run *run = root;
	while (run->state != p_state) {
		const StateMap::Step step = states->step_toward(run->state, p_state);
		if (step.region < 0 || uint32_t(step.region) >= run->inner.size()) {
			return;
		}
		Run *inner = run->inner[step.region];
		if (!inner || inner->state != step.state) {
			replace(inner, run, step.region, step.state, { &p_state, 1 });
			return;
		}
		run = inner;
	}
}

void Interpreter::restart(Run &p_run) {
	replace(&p_run, p_run.outer, p_run.region, p_run.state, {});
}

void Interpreter::replace(
		Run *p_old, Run *p_outer, uint32_t p_region, const HeldState &p_state, const Leaves &p_leaves) {
	ChainLink link(*this);
	const HeldState previous = p_old && p_old->is_in_side_region() ? p_old->leaf()->state : current_state;
	const bool goes_on = p_old && (p_old->is_beginning || is_same(last_event.name.get(), finished_event().name()));
	const HeldState waited_in = goes_on ? p_old->leaf()->waited_in : previous;
	if (p_old) {
		leave(*p_old);
		if (carry_out_request()) {
			return;
		}
	}
	RunWalk made;
	make_run(p_state, p_outer, p_region, p_leaves, made);
	if (p_old && p_old->state == p_state) {
		for (uint32_t i = 0; i < MIN(p_old->slots.size(), made[0].slots.size()); i++) {
			made[0].slots[i].memory.take_over_on_restart(p_old->slots[i].memory);
		}
	}
	announce(made, previous, waited_in);
	for (uint32_t i = 0; i < made.size() && machine && p_leaves.saved; i++) {
		resume_run(made[i], *p_leaves.saved);
	}
	if (p_old && p_old->is_beginning && stack_used() > stack_for_loops) {
		put_off(*p_old, made[0]);
	} else {
		begin_runs(made);
		begin_successors(made[0].successor);
	}
}

// Inner states before outer ones.
void Interpreter::leave(Run &p_run) {
	leaving++;
	for (Run *inner : p_run.inner) {
		if (inner) {
			leave(*inner);
		}
	}
	p_run.live = false;
	p_run.is_held_back = false;
	visits_are_stale = true;
	watching_runs -= !p_run.actions->watched.is_empty();
	p_run.release_held();

	CurrentRun now(*this, &p_run);
	for (uint32_t i = 0; i < p_run.slots.size() && machine; i++) {
		// What was entered is left, even if it was disabled since: it may hold something.
		if (p_run.actions->slots[i].has_exit && p_run.slots[i].entered) {
			exit_slot(p_run, i);
		}
	}
	(p_run.outer ? p_run.outer->inner[p_run.region] : root) = nullptr;
	p_run.next = left_runs;
	left_runs = &p_run;
	leaving--;
}

// A stop or start that an exit action asked for waited until its state was left. Now it takes the place of the change
// that left the state.
bool Interpreter::carry_out_request() {
	if (!machine) {
		return true;
	}
	if (when_left == TWMachineBase::NOTHING && !resume_when_left) {
		return false;
	}
	const bool starts = when_left == TWMachineBase::START;
	const bool resumes = resume_when_left;
	const Array leaves = resume_states;
	when_left = TWMachineBase::NOTHING;
	stop();
	resume_states = leaves;
	if (machine && starts) {
		machine->start();
	} else if (machine && resumes && machine->is_inside_tree() && !leaves.is_empty()) {
		resume(leaves);
	}
	return true;
}

// The state's run and those of the states it starts with, outer before inner.
void Interpreter::make_run(
		const HeldState &p_state, Run *p_outer, uint32_t p_region, const Leaves &p_leaves, RunWalk &r_made) {
	Run *run = run_store.take();
	run->state = p_state;
	run->actions = p_state->actions();
	for (uint32_t i = 0; i < run->actions->slots.size(); i++) {
		run->slots.add();
	}
	run->serial = last_serial = ++Run::newest_serial;
	run->entered_at = clock.now();
	run->live = true;
	run->outer = p_outer;
	run->region = p_region;
	(p_outer ? p_outer->inner[p_region] : root) = run;
	visits_are_stale = true;
	watching_runs += !run->actions->watched.is_empty();
	follow_watched(*run);
	r_made.push_back(run);

	for (uint32_t i = 0, regions = p_state->region_count(); i < regions; i++) {
		run->inner.add();
	}
	for (uint32_t region = 0; region < run->inner.size(); region++) {
		const HeldState start = start_toward(*run, region, p_leaves);
		// A state that lies inside itself would never end.
		if (start && !run->stands_in(start)) {
			make_run(start, run, region, p_leaves, r_made);
		}
	}
}

// Where a region starts: on the way to a state that must be reached, else where the design says.
HeldState Interpreter::start_toward(const Run &p_run, uint32_t p_region, const Leaves &p_leaves) const {
	for (uint32_t i = 0; i < p_leaves.count; i++) {
		const StateMap::Step step = states->step_toward(p_run.state, p_leaves.states[i]);
		if (step.region == int32_t(p_region)) {
			return step.state;
		}
	}
	return p_run.state->start_of_region(p_region);
}

void Interpreter::announce(const RunWalk &p_made, const HeldState &p_previous, const HeldState &p_waited_in) {
	current_state = root->leaf()->state;
	for (uint32_t i = 0; i < p_made.size(); i++) {
		p_made[i].previous_state = p_previous;
		p_made[i].waited_in = p_waited_in;
		p_made[i].entered_by = last_event.name;
	}
	if (debug_log || DebuggerLink::is_active() || machine->has_connections(TW_NAME("state_changed"))) {
		tell_state_changed(p_made[0], p_previous);
	}
}

// In a loop each state is left by its own actions, so the next one begins inside this call, and so on. When the stack
// is nearly full, the one that was left only gets a successor, which is begun once this call has returned: the loop
// goes on without growing deeper, and has still ended before any state that stays goes on.
void Interpreter::begin_runs(const RunWalk &p_made) {
	p_made[0].is_beginning = true;
	for (uint32_t i = 0; i < p_made.size(); i++) {
		const Run *before = i > 0 ? &p_made[i - 1] : p_made[i].outer;
		p_made[i].is_held_back = before && before->is_held_back;
		enter_actions(p_made[i]);
	}
	for (uint32_t i = p_made.size(); i-- > 0;) {
		check_finished(&p_made[i]);
	}
	p_made[0].is_beginning = false;
}

void Interpreter::begin_successors(int64_t p_serial) {
	const int64_t newest = last_serial;
	while (Run *run = p_serial ? find_run(p_serial) : nullptr) {
		begin_runs(RunWalk(run));
		p_serial = run->successor;
		// No caller knows the runs of these rounds, and there may be millions.
		give_back_left_runs(newest);
	}
}

void Interpreter::put_off(Run &p_old, Run &p_new) {
	p_old.successor = p_new.serial;
	// Other machines that the loop sends events to are just as deep. One word is enough for all of them.
	static uint64_t told_in_frame = UINT64_MAX;
	if (!machine || std::exchange(told_of_long_loop, true) ||
			std::exchange(told_in_frame, frame_number()) == frame_number()) {
		return;
	}
	UtilityFunctions::push_warning(vformat(
			"Machine on %s: a loop has gone round so often within one frame that the game would crash. It goes on, but from %s on a state begins only when the action that led to it has ended, so whatever else hears the same event may now come first. A Wait or a Next Frame Event in the loop keeps the usual order.",
			machine->get_name(), p_new.state->name()));
}

void Interpreter::tell_state_changed(const Run &p_entered, const HeldState &p_previous) {
	// The machine's current state is that of the first regions. Elsewhere a region tells of its own.
	const bool is_elsewhere = p_entered.is_in_side_region();
	const HeldState entered = is_elsewhere ? p_entered.leaf()->state : current_state;
	{
		CurrentRun nobody(*this, nullptr);
		machine->emit_signal(TW_NAME("state_changed"), p_previous.resource(), entered.resource());
	}
	if (machine && DebuggerLink::is_active()) {
		DebuggerLink::tell_state(
				machine, current_state.resource(), (is_elsewhere ? current_state : p_previous).resource());
		if (!paused && entered->pauses_here()) {
			set_paused(true);
			DebuggerLink::tell_paused(machine, entered.resource());
		}
		machine->_report_values();
	}
	if (machine && debug_log) {
		DebuggerLink::log_state(machine, entered.resource(), p_previous.resource());
	}
}

void Interpreter::enter_actions(Run &p_run) {
	CurrentRun now(*this, &p_run);
	for (uint32_t i = 0; i < p_run.slots.size() && p_run.live && !p_run.is_held_back; i++) {
		enter_if_ready(p_run, i);
	}
}

// One of the state's actions can't begin yet, or what it has begun isn't there yet. Until let_held_back_go_on(), no
// other of them begins or gets frames, the state doesn't end, and no event leaves it. One that has begun and watches a
// variable still hears of it.
void Interpreter::hold_back(Run &p_run) {
	p_run.is_held_back = true;
	held_back++;
	visits_are_stale = true;
}

void Interpreter::let_held_back_go_on() {
	if (--held_back > 0) {
		return;
	}
	ChainLink link(*this);
	deliver_sent_while_held_back();
	// What that led to may be held back in its turn.
	if (held_back > 0) {
		return;
	}
	visits_are_stale = true;
	RunWalk runs;
	each_run(root, [&](Run &run) {
		if (std::exchange(run.is_held_back, false)) {
			runs.push_back(&run);
		}
	});
	if (runs.size() > 0) {
		begin_runs(runs);
		begin_successors(runs[0].successor);
	}
}

void TWMachineBase::hold_back_until_frame_ends(const Callable &then) {
	if (interpreter->current_slot >= 0 && interpreter->current->live) {
		interpreter->hold_back(*interpreter->current);
		late_call(this, "TWMachine: go on",
				[then, cause = Cause::get(), serial = interpreter->current->serial](
						TWMachineBase *later, const LateArguments &) {
					const Cause same(cause);
					AtWork work(*later->interpreter);
					if (then.is_valid()) {
						const CurrentRun now(*later->interpreter, work->find_run(serial));
						then.call();
					}
					work->let_held_back_go_on();
				})
				.call_deferred();
	} else if (then.is_valid()) {
		then.call_deferred();
	}
}

void TWMachineBase::begin_after_frame() {
	if (interpreter->current_slot >= 0 && interpreter->current->live) {
		interpreter->current->slots[interpreter->current_slot].entered = false;
		interpreter->hold_back(*interpreter->current);
		// As a scene begins, its tweens of the frame are told before that.
		tree->create_tween()->tween_callback(callable_mp_static(&GameClock::tweens_are_told));
		interpreter->go_on_after_others(-1);
	}
}

void TWMachineBase::begin_in_next_frame() {
	if (interpreter->current_slot >= 0) {
		interpreter->current->slots[interpreter->current_slot].entered = false;
	}
}

// Nodes join at the end of the frame, and those who wait for them may add more.
void Interpreter::go_on_after_others(int32_t p_nodes) {
	late_call(machine, "TWMachine: go on", [=](TWMachineBase *later, const LateArguments &) {
		AtWork work(*later->interpreter);
		const int32_t nodes = later->is_inside_tree() ? later->tree->get_node_count() : p_nodes;
		if (nodes != p_nodes) {
			work->go_on_after_others(nodes);
		} else {
			work->let_held_back_go_on();
		}
	}).call_deferred();
}

void LoopGuard::note_frame() {
	// The clock is there to save the engine the question, but it knows no frames outside a running game.
	const uint64_t counted = GameClock::frame();
	const uint64_t now = counted ? counted : frame_number();
	if (frame != now) {
		frame = now;
		hear_from_outside();
		in_frame = 0;
		echoes = 0;
		loops.clear();
		forgiven = 0;
	}
}

bool LoopGuard::allows_another() {
	note_frame();
	const bool allowed = chain < limit && in_frame < 100 * int64_t(limit);
	chain++;
	in_frame++;
	return allowed;
}

bool LoopGuard::allows_echo() {
	note_frame();
	return echoes++ < 100 * int64_t(limit);
}

void LoopGuard::forgive(const Object *p_walker, int64_t p_most) {
	note_frame();
	const uint64_t id = p_walker->get_instance_id();
	Loop &loop = loops[id];
	if (++loop.passes > p_most && p_most > 0) {
		uint64_t around = 0;
		for (const KeyValue<uint64_t, Loop> &other : loops) {
			if (other.value.last_pass > loop.first_pass && !lies_in(other.key, id)) {
				around = other.key;
				break;
			}
		}
		if (around || (walked_again++ < 20 * int64_t(limit) && forgiven < 20000 * int64_t(limit))) {
			loop = Loop{ 1, 0, 0, 0, around };
		}
	}
	if (loop.passes <= p_most) {
		loop.last_pass = ++forgiven;
		loop.first_pass = loop.passes == 1 ? forgiven : loop.first_pass;
		loop.length = loop.passes == 1 ? p_most : loop.length;
		if (p_most - loop.length <= 400 * int64_t(limit)) {
			in_frame = MAX(in_frame - chain, int64_t(0));
		}
		chain = 0;
	}
}

bool LoopGuard::lies_in(uint64_t p_inner, uint64_t p_outer) const {
	while (p_inner && p_inner != p_outer) {
		p_inner = loops[p_inner].lies_in;
	}
	return p_inner;
}
