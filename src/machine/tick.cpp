#include "base/name.hpp"
#include "base/physics_frame.hpp"
#include "design/action.hpp"
#include "design/kind_record.hpp"
#include "interpreter.hpp"
#include "prefetch.hpp"

using namespace godot;
using namespace godot::running;

// A frame: every slot that wants it is visited once, in the order of the states and, within a state, of its actions.
// Slots that want nothing are not in the lists, and a machine without any gets no frames.

static Prefetch<5, 1, 4, 2> upcoming[2];
// What every frame reads has to lie in those lines.
#pragma GCC diagnostic ignored "-Winvalid-offsetof"
static_assert(offsetof(Interpreter, run_store) <= 5 * line_of_memory, "A machine's frame reads down to its variables.");
static_assert(sizeof(Node) + 4 * sizeof(void *) <= line_of_memory, "Of the node it reads the machine's first fields.");
static_assert(offsetof(Run, state) <= 4 * line_of_memory, "Of a run it reads down to the slots.");

std::array<const void *, 2> TWMachineBase::read_each_frame() const {
	return { interpreter, interpreter->values.row() };
}

void Interpreter::tick(Frame p_frame, double p_delta) {
	upcoming[p_frame].come_to({ this, machine, root, values.row() });
	if (!running || paused) {
		return;
	}
	if (!has_visits[p_frame]) {
		if (!has_visits[!p_frame]) {
			ask_for_frames();
		}
		return;
	}
	Measure measure(p_frame);
	if (p_frame == own_frame()) {
		clock.advance(p_delta);
	}
	step(p_frame, p_delta);
}

void Interpreter::step(Frame p_frame, double p_delta) {
	// The list stays as it is until the machine's work is done, whatever the actions do.
	for (uint32_t i = 0; i < visits.size(); i++) {
		const Visit next = visits[i];
		if (next.frame == p_frame && next.run->live) {
			visit(next, p_delta);
		}
	}
}

void Interpreter::visit(const Visit &p_visit, double p_delta) {
	Run &run = *p_visit.run;
	const CompiledAction &action = run.actions->slots[p_visit.slot];
	ActionSlot &slot = run.slots[p_visit.slot];
	const bool was_finished = slot.finished;

	CurrentRun now(*this, &run);
	if (!p_visit.entered) {
		// Another visit may have come to it first: then its updates begin with the next frame.
		if (!slot.entered) {
			enter_if_ready(run, p_visit.slot);
		}
	} else {
		if ((slot.finished && !action.works_after_finishing) || action.is_disabled() || run.is_resting(p_visit.slot)) {
			return;
		}
		// Whoever moves bodies is told what the engine moves them by: until the next process frame that is the old
		// speed.
		double delta = action.wants_physics && GameClock::has_new_speed() ? GameClock::told(true) : p_delta;
		const double interval = action.update_interval();
		if (interval > 0.0) {
			slot.since_update += delta;
			if (slot.since_update < interval - rounding_of_time &&
					!(slot.heard_player_at && slot.heard_player_at < player_acted.number())) {
				return;
			}
			// What a slow frame has missed isn't made up for.
			delta = slot.since_update - slot.left_over;
			slot.left_over = float(CLAMP(slot.since_update - interval, 0.0, interval));
			slot.since_update = slot.left_over;
		}
		since_last_update = delta;
		update_slot(run, p_visit.slot, delta);
		if (slot.heard_player_at) {
			slot.heard_player_at = Moment::now().number();
		}
	}
	if (slot.finished != was_finished || slot.entered != p_visit.entered) {
		slot.was_waited_for |= p_visit.entered;
		after_finish(run, p_visit.slot, p_visit.frame);
	}
	over_for = since_last_update = 0.0;
}

// The three ways into an action: its compiled implementation, its class with the script's hooks, or whatever else
// answers the same names.

void Interpreter::enter_slot(Run &p_run, uint32_t p_slot) {
	const CompiledAction &action = p_run.actions->slots[p_slot];
	p_run.slots[p_slot].entered = true;
	visits_are_stale = true;
	const SlotAtWork now(*this, p_slot);
	if (!read_variables(action.ours)) {
		return;
	}
	if (action.kind) {
		do_work(action.kind->enter, machine, action.action, p_slot);
	} else if (action.ours) {
		action.ours->enter(machine->as_machine_node(), p_slot);
	} else {
		action.action->call(TW_NAME("enter"), machine, p_slot);
	}
	// What it has gone on with may last on.
	p_run.slots[p_slot].was_waited_for = false;
}

void Interpreter::update_slot(Run &p_run, uint32_t p_slot, double p_delta) {
	const CompiledAction &action = p_run.actions->slots[p_slot];
	const SlotAtWork now(*this, p_slot);
	if (action.reads_variables()) {
		action.ours->read_variables_again(machine->as_machine_node());
		if (!machine) {
			return;
		}
	}
	if (action.kind) {
		do_work(action.kind->update, machine, action.action, p_slot, p_delta);
	} else if (action.ours) {
		action.ours->update(machine->as_machine_node(), p_slot, p_delta);
	} else {
		action.action->call(TW_NAME("update"), machine, p_slot, p_delta);
	}
}

void Interpreter::exit_slot(Run &p_run, uint32_t p_slot) {
	const CompiledAction &action = p_run.actions->slots[p_slot];
	if (!read_variables(action.ours)) {
		return;
	}
	if (action.kind) {
		do_work(action.kind->exit, machine, action.action, p_slot);
	} else if (action.ours) {
		action.ours->exit(machine->as_machine_node(), p_slot);
	} else {
		action.action->call(TW_NAME("exit"), machine, p_slot);
	}
}

// An action that waits for the previous one starts when that has finished, any other when those above it have begun.
// Disabled ones are passed over.
bool Interpreter::is_ready(const Run &p_run, uint32_t p_slot) const {
	const CompiledAction &wanted = p_run.actions->slots[p_slot];
	if (!wanted.action || p_run.slots[p_slot].entered || p_run.slots[p_slot].finished || p_run.is_held_back) {
		return false;
	}
	const bool waits = wanted.waits_for_previous();
	for (uint32_t before = p_slot; before-- > 0;) {
		const CompiledAction &action = p_run.actions->slots[before];
		if (action.action && !action.is_disabled() && (waits || !action.waits_for_previous())) {
			return p_run.slots[before].finished || (!waits && p_run.slots[before].entered);
		}
	}
	return true;
}

void Interpreter::enter_if_ready(Run &p_run, uint32_t p_slot) {
	const CompiledAction &action = p_run.actions->slots[p_slot];
	if (!action.action || action.is_disabled()) {
		p_run.slots[p_slot].finished = true;
	} else if (!is_ready(p_run, p_slot)) {
		return;
	} else if (action.wants_physics && !can_ask_physics() && machine->is_inside_tree()) {
		hold_back(p_run);
		in_next_physics_frame(machine, machine->tree, "TWMachine: go on",
				[](TWMachineBase *later) { AtWork(*later->interpreter)->let_held_back_go_on(); });
	} else {
		enter_slot(p_run, p_slot);
	}
}

// Whoever waited for the slot to finish or to begin starts, and then the state itself may be done. One that belongs to
// the other kind of frame is left for that.
void Interpreter::after_finish(Run &p_run, uint32_t p_slot, Frame p_frame) {
	visits_are_stale = true;
	for (uint32_t next = p_slot + 1; next < p_run.slots.size() && p_run.live; next++) {
		if (is_ready(p_run, next) && frame_of(p_run.actions->slots[next]) == p_frame) {
			enter_if_ready(p_run, next);
		}
	}
	check_finished(&p_run);
}

// From the run outwards, every state that has just finished says so, until one of them moves the machine on.
void Interpreter::check_finished(Run *p_run) {
	if (!can_move_on()) {
		finished_unchecked = true;
		return;
	}
	for (Run *run = p_run; run && run->live; run = run->outer) {
		if (run->told_finished || !run->actions_done() || !run->all_inner_at_end()) {
			continue;
		}
		run->told_finished = true;
		if (machine->has_connections(TW_NAME("state_finished"))) {
			CurrentRun nobody(*this, nullptr);
			machine->emit_signal(TW_NAME("state_finished"), run->state.resource());
		}
		if (!run->live || offer(*run, finished_event())) {
			return;
		}
	}
}

// What finished while the machine was on hold, or by the hand of another slot's action.
void Interpreter::check_unchecked() {
	if (!finished_unchecked || !can_move_on()) {
		return;
	}
	finished_unchecked = false;
	end_slots_late();
	const RunWalk runs(root);
	for (uint32_t i = runs.size(); i-- > 0;) {
		check_finished(&runs[i]);
	}
}

// What ended while the machine didn't go on.
void Interpreter::end_slots_late() {
	while (!ended_meanwhile.is_empty() && newest_when_frozen == 0 && can_move_on()) {
		const EndedSlot first = ended_meanwhile[0];
		ended_meanwhile.remove_at(0);
		finish_late(first.serial, first.slot);
	}
}

void Interpreter::list_visits() {
	visits_are_stale = false;
	if (!visits.is_empty()) {
		had_visits_at = clock.now();
	}
	visits.clear();
	watching.clear();
	has_visits[PROCESS_FRAME] = has_visits[PHYSICS_FRAME] = false;
	if (!machine) {
		return;
	}
	each_run(root, [&](Run &run) {
		if (!run.actions->watched.is_empty()) {
			watching.push_back(&run);
		}
		for (uint32_t i = 0; i < run.slots.size() && !run.is_held_back; i++) {
			const CompiledAction &action = run.actions->slots[i];
			const ActionSlot &slot = run.slots[i];
			const bool wants_frames = slot.entered
					? action.wants_updates && (!slot.finished || action.works_after_finishing) && !run.is_resting(i)
					: is_ready(run, i);
			if (wants_frames) {
				const Frame frame = slot.in_physics ? PHYSICS_FRAME : frame_of(action);
				visits.push_back({ &run, i, slot.entered, frame });
				has_visits[frame] = true;
			}
		}
	});
	const FramesWanted wanted = { running && !paused, has_visits[PROCESS_FRAME], has_visits[PHYSICS_FRAME] };
	if (std::exchange(frames_wanted, wanted) != wanted) {
		ask_for_frames();
	}

	const bool sleeps = running && !paused && !has_visits[own_frame()];
	if (!sleeps) {
		clock.lend(nullptr);
	} else if (!clock.is_lent()) {
		clock.lend(GameClock::for_node(machine, physics_tick));
	}
}

// A node that asks for frames anew, or gives up only one kind, has the engine sort all that get them. So a machine
// keeps what it gets for as long as it works in either kind, and for a while longer, as it may soon have something to
// do again.
void Interpreter::ask_for_frames() {
	constexpr double seconds_to_linger = 0.5;
	const bool goes_on = running && !paused;
	const bool keeps_frames = goes_on && (!visits.is_empty() || clock.now() - had_visits_at < seconds_to_linger);
	const auto wants = [&](Frame frame, bool gets_them) {
		return script_wants[frame] || (goes_on && has_visits[frame]) || (gets_them && keeps_frames);
	};
	const bool gets_process = machine->is_processing();
	if (wants(PROCESS_FRAME, gets_process) != gets_process) {
		machine->set_process(!gets_process);
	}
	const bool gets_physics = machine->is_physics_processing();
	if (wants(PHYSICS_FRAME, gets_physics) != gets_physics) {
		machine->set_physics_process(!gets_physics);
	}
}
