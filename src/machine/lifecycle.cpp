#include "base/late_call.hpp"
#include "debugger.hpp"
#include "design/kind_record.hpp"
#include "interpreter.hpp"

#include <godot_cpp/classes/engine.hpp>

#include <optional>
#include <utility>

using namespace godot;
using namespace godot::running;

// Also of a state that is just being left: a machine that goes in the middle of that comes back where it was.
static void collect_leaves(const Run *p_run, Array &r_leaves) {
	bool is_leaf = true;
	for (const Run *inner : p_run->inner) {
		if (inner) {
			is_leaf = false;
			collect_leaves(inner, r_leaves);
		}
	}
	if (is_leaf) {
		r_leaves.push_back(p_run->state.resource());
	}
}

static void give_back_tree(Run *p_run, RunStore &r_store) {
	if (p_run) {
		for (Run *inner : p_run->inner) {
			give_back_tree(inner, r_store);
		}
		r_store.give_back(p_run);
	}
}

void Interpreter::begin(const std::shared_ptr<const StateMap> &p_states, const Dictionary &p_values) {
	paused = whole.get() && whole.get()->is_paused();
	last_event = TakenEvent();
	states = p_states;
	fill_values(p_values);
	machine->_core_count_game_time();
	DebuggerLink::refresh();
	running = true;
	note_standstill(false); // That is when it joined, though it may stand still at once.
	note_standstill(paused || is_frozen);
}

void Interpreter::stop() {
	if (leaving > 0) {
		when_left = TWMachineBase::STOP;
		return;
	}
	machine->_core_on_stopped();
	queue.clear();
	held_writes.clear();
	if (root) {
		leave(*root);
	}
	forget_resume_states();
	resume_when_left = false;
	const bool starts_again = when_left == TWMachineBase::START;
	when_left = TWMachineBase::NOTHING;
	current_state = HeldState();
	running = false;
	note_standstill(true);
	newest_when_frozen = 0;
	ended_meanwhile.clear();
	visits_are_stale = true;
	if (starts_again && machine) {
		machine->start();
	}
}

Array Interpreter::let_go() {
	Array leaves;
	if (running && root) {
		collect_leaves(root, leaves);
		stop();
		// An exit action may have started the machine again.
		if (running && leaving == 0) {
			forget_resume_states();
		} else {
			resume_states = leaves;
		}
	}
	return leaves;
}

void Interpreter::resume(const Array &p_leaves) {
	forget_resume_states();
	if (!states) {
		// A script has it go on in a state before it ever began.
		states = std::make_shared<StateMap>(machine->all_states());
	}
	running = true;
	note_standstill(paused || is_frozen);
	visits_are_stale = true;
	machine->_connect_system_events();

	LocalVector<HeldState> leaves;
	for (const Variant &listed : p_leaves) {
		const Ref<Resource> leaf = listed.get_type() == Variant::ARRAY ? Array(listed).front() : listed;
		if (leaf.is_valid()) {
			leaves.push_back(HeldState(leaf.ptr()));
		}
	}
	if (leaves.is_empty() || !may_change_to(leaves[0])) {
		return;
	}
	const bool was_resuming = std::exchange(resuming, true);
	replace(root, nullptr, 0, states->outermost_around(leaves[0]), { leaves.ptr(), leaves.size(), &p_leaves });
	resuming = was_resuming;
}

// For how long a wait or a change over time has been going on, if the slot has one. One without an end begins anew.
static std::optional<double> time_passed(const Run &p_run, uint32_t p_slot) {
	std::optional<double> passed;
	p_run.each_tween([&](Tween *tween, uint32_t slot) {
		if (slot == p_slot) {
			passed = tween->get_loops_left() > 0 ? tween->get_total_elapsed_time() : 0.0;
		}
	});
	return passed;
}

// How far the active states are, for resume(): each with its actions, whether it has said that it is finished, for how
// long it has been active, which state and event led to it, and in which its region last waited for an event. Of an
// action whether it is over, or a number if it has begun and isn't.
Array Interpreter::progress() const {
	Array states_now;
	each_run(root, [&](const Run &run) {
		Array actions_now;
		for (uint32_t i = 0; i < run.slots.size(); i++) {
			const CompiledAction &action = run.actions->slots[i];
			const ActionSlot &slot = run.slots[i];
			const std::optional<double> passed = time_passed(run, i);
			const Progress *counted = slot.memory.find<Progress>();
			// What has ended as it began may still get updates, or hold something that its exit ends. What the state
			// had to wait for is over, and so is what is done at once and has just led somebody to save.
			const bool lasts = (action.wants_updates && action.works_after_finishing) ||
					(action.has_exit && (!slot.finished || slot.memory.holds_any())) || passed;
			const bool is_done = slot.finished || (!counted && action.ours && action.ours->finishes_as_it_starts());
			const bool is_over =
					is_done && (slot.was_waited_for || !lasts) && !(action.ours && action.ours->begins_anew(machine));
			// Of what this one has begun something isn't there yet.
			const bool is_awaited = run.is_held_back && (i + 1 == run.slots.size() || !run.slots[i + 1].entered);
			if (!slot.entered || is_awaited || is_over) {
				actions_now.push_back(slot.entered && !is_awaited);
			} else {
				actions_now.push_back(passed ? Variant(*passed)
								: counted	 ? counted->saved()
											 : Variant(slot.since_update));
			}
		}
		states_now.push_back(
				Array::make(run.state.resource(), actions_now, run.told_finished, clock.now() - run.entered_at,
						run.previous_state.resource(), run.entered_by.get(), run.waited_in.resource()));
	});
	return states_now;
}

void Interpreter::resume_run(Run &r_run, const Array &p_saved) {
	for (const Variant &listed : p_saved) {
		const Array state_then = listed.get_type() == Variant::ARRAY ? Array(listed) : Array();
		if (state_then.size() < 6 || object_in(state_then[0]) != r_run.state.ptr()) {
			continue;
		}
		const Array actions_then = state_then[1];
		for (uint32_t i = 0; i < r_run.slots.size() && i < actions_then.size(); i++) {
			const CompiledAction &action = r_run.actions->slots[i];
			ActionSlot &slot = r_run.slots[i];
			const bool was_at_work = actions_then[i].get_type() != Variant::BOOL;
			// In its updates it does what it did as it was entered.
			const bool does_the_same_again =
					action.kind && action.kind->ends == KindRecord::BY_RUN_MODE && !action.has_exit;
			slot.finished = !was_at_work && actions_then[i].booleanize();
			slot.entered = slot.finished || (was_at_work && does_the_same_again);
			slot.was_waited_for = slot.finished || was_at_work;
			if (slot.entered && was_at_work) {
				slot.since_update = actions_then[i];
			} else if (was_at_work) {
				slot.memory.get<Progress>() = Progress::from(actions_then[i]);
			}
		}
		r_run.told_finished = state_then[2];
		r_run.entered_at -= double(state_then[3]);
		r_run.previous_state = HeldState(Ref<Resource>(state_then[4]).ptr());
		r_run.entered_by = LastingName(StringName(state_then[5]));
	}
}

// Not emptied: whoever let the machine go holds the same list.
void Interpreter::forget_resume_states() {
	if (!resume_states.is_empty()) {
		resume_states = Array();
	}
}

void Interpreter::set_paused(bool p_on) {
	if (paused == p_on) {
		return;
	}
	paused = p_on;
	note_standstill(paused || is_frozen);
	visits_are_stale = true;
	each_run(root,
			[&](Run &run) { run.each_tween([&](Tween *tween, uint32_t) { p_on ? tween->pause() : tween->play(); }); });
	each_part([&](TWMachineBase *part) { part->set_paused(p_on); });
	if (!p_on) {
		catch_up();
		held_writes.clear();
		tell_every_watcher();
	}
}

void Interpreter::note_freeze(bool p_is_frozen) {
	if (p_is_frozen) {
		newest_when_frozen = last_serial;
	} else if (ended_meanwhile.is_empty()) {
		newest_when_frozen = 0;
	} else {
		// The nodes above are still being told, and take no child until then.
		late_call(machine, "TWMachine: goes on", [](TWMachineBase *p_machine, const LateArguments &) {
			if (p_machine->is_inside_tree() && p_machine->can_process()) {
				AtWork(*p_machine->interpreter)->thaw();
			}
		}).call_deferred();
	}
}

void Interpreter::note_standstill(bool p_stands_still) {
	if ((p_stands_still || !running) == (turns.size() % 2 == 0)) {
		return;
	}
	constexpr uint32_t many = 64;
	if (turns.size() == many) {
		// The longest ago are taken for none.
		turns.remove_at(1);
		turns.remove_at(1);
	}
	turns.push_back(Moment::now().frame);
}

void Interpreter::thaw() {
	newest_when_frozen = 0;
	finished_unchecked = true;
}

// What had to wait: states that finished, then events.
void Interpreter::catch_up() {
	check_unchecked();
	deliver_queue();
}

void Interpreter::step_once() {
	if (!running) {
		return;
	}
	// An action may call for this in the middle of a frame, which then goes on with its own list.
	const Visits visits_before = visits;
	stepping = true;
	LocalVector<Ref<Tween>> tweens;
	each_run(root, [&](Run &run) { run.each_tween([&](Tween *tween, uint32_t) { tweens.push_back(tween); }); });

	catch_up();
	tell_held_writes();
	const double delta = 1.0 / MAX(1, Engine::get_singleton()->get_physics_ticks_per_second());
	for (const Ref<Tween> &tween : tweens) {
		if (tween->is_valid()) {
			tween->custom_step(delta);
		}
	}
	if (running) {
		clock.advance(delta);
		list_visits();
		step(own_frame(), delta);
		if (!physics_tick) {
			list_visits();
			step(PHYSICS_FRAME, delta);
		}
		if (running) {
			machine->_core_after_step(delta);
		}
	}
	stepping = false;
	visits = visits_before;
	visits_are_stale = true;
}

void Interpreter::settle() {
	catch_up();
	give_back_left_runs();
	if (visits_are_stale) {
		list_visits();
	}
}

// What a run held may have something to say as it goes.
void Interpreter::give_back_left_runs(int64_t p_newer_than) {
	while (left_runs && left_runs->serial > p_newer_than) {
		run_store.give_back(std::exchange(left_runs, left_runs->next));
	}
}

void Interpreter::machine_is_gone() {
	each_run(root, [&](Run &run) {
		run.release_held();
		run.live = false;
	});
	running = false;
	current_state = HeldState();
	machine = nullptr;
	if (work_depth == 0) {
		memdelete(this);
	}
}

// Parts.

void TWMachineBase::add_part(
		TWMachineBase *part, const Callable &give_back, const Dictionary &lent, const StringName &done_event) {
	interpreter->parts.push_back({ MachineHandle(part), part->get_process_mode(), give_back });
	part->interpreter->whole = MachineHandle(this);
	part->interpreter->lent = std::make_unique<Dictionary>(lent);
	part->interpreter->done_event = LastingName(done_event);
	interpreter->share_process_mode();
}

void TWMachineBase::remove_part(TWMachineBase *part) {
	LocalVector<Interpreter::Part> &parts = interpreter->parts;
	for (uint32_t i = parts.size(); i-- > 0;) {
		if (!parts[i].machine.get() || parts[i].machine.get() == part) {
			parts.remove_at(i);
		}
	}
	part->interpreter->whole = MachineHandle();
}

void TWMachineBase::have_parts_give_back() {
	for (const Interpreter::Part &part : LocalVector<Interpreter::Part>(interpreter->parts)) {
		part.give_back.call();
	}
}

bool TWMachineBase::is_part() const {
	return interpreter->whole.get();
}

TWMachineBase *godot::whole_around(TWMachineBase *machine) {
	while (TWMachineBase *whole = Interpreter::of(machine).whole.get()) {
		machine = whole;
	}
	return machine;
}

static const LocalVector<int64_t> &turns_of(const TWMachineBase *p_machine) {
	return Interpreter::of(whole_around(const_cast<TWMachineBase *>(p_machine))).turns;
}

bool godot::stood_still_at(const TWMachineBase *machine, const Moment &moment) {
	bool stood_still = true;
	for (const int64_t turn : turns_of(machine)) {
		stood_still ^= turn < moment.frame;
	}
	return stood_still;
}

bool godot::has_begun_since(const TWMachineBase *machine, const Moment &moment) {
	const LocalVector<int64_t> &turns = turns_of(machine);
	return !turns.is_empty() && turns[0] >= moment.frame;
}

void Interpreter::share_process_mode() {
	for (Part &part : parts) {
		TWMachineBase *inner = part.machine.get();
		if (inner && inner->get_process_mode() == part.mode) {
			part.mode = machine->get_process_mode();
			inner->set_process_mode(part.mode);
			inner->process_mode_changed();
		}
	}
}

Interpreter::~Interpreter() {
	give_back_tree(root, run_store);
}
