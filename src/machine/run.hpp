#pragma once

#include "compiled_state.hpp"
#include "slot_memory.hpp"

#include "base/few_list.hpp"

#include <godot_cpp/classes/tween.hpp>

namespace godot {

namespace running {

// What a running action owns: one for each action of an active state.
struct ActionSlot {
	SlotMemory memory;
	// The number of the moment at which it last did so; 0 for one that doesn't. See TWMachineBase::hear_player().
	int64_t heard_player_at = 0;
	// Towards the update interval, and how much of it the last update was told of already.
	double since_update = 0.0;
	float left_over = 0.0f;
	bool entered = false;
	bool finished = false;
	// See TWMachineBase::update_in_physics().
	bool in_physics = false;
	// It ended later than it began, or was at work when the game was saved.
	bool was_waited_for = false;
};

// A wait that ends its slot.
struct Timeout {
	uint32_t slot;
	double seconds;
	bool real_time;
	Callable then;
	// Null while the machine is outside the tree.
	Ref<Tween> timer;
};

struct KeptTween {
	uint32_t slot;
	Ref<Tween> tween;
	// Finishes the slot. Null when the tween only goes along with it.
	Callable on_finished;

	// One that has come to its end stays valid for the rest of the frame, but can't be played again.
	bool is_under_way() const { return tween->is_valid() && tween->get_loops_left() != 0; }
};

// What ends a slot's rest: a signal, or, with no name, a job of a fast lane that works until the state is left.
struct Waker {
	uint32_t slot;
	uint64_t source;
	StringName signal;
	Callable callable;
	int32_t job;
};

// One active state. Runs form a tree that mirrors the active part of the design: a run holds one inner run for each
// region of its state. What every frame asks for comes first.
struct Run {
	// Until the state is left.
	bool live = false;
	// A run finishes once in its life.
	bool told_finished = false;
	// See Interpreter::hold_back().
	bool is_held_back = false;
	// While Interpreter::begin_runs() is at it, which can then begin the run that takes its place as well.
	bool is_beginning = false;
	// The region of the outer run that it stands in.
	uint32_t region = 0;
	// As they were when the state was entered, however the state is edited since.
	Held<const CompiledActions> actions;
	LocalVector<Waker> wakers;
	// Most states have no more than these.
	FewList<ActionSlot, 6> slots;

	HeldState state;
	Run *outer = nullptr;
	// Null in a region that has no state.
	FewList<Run *, 1> inner;

	// What happens later knows the run by this number, which no other run ever gets, in whichever machine: a greater
	// one came later.
	int64_t serial = 0;
	static inline int64_t newest_serial = 0;
	// That of the run that takes its place, if this one is to begin it; else 0.
	int64_t successor = 0;
	double entered_at = 0.0;
	HeldState previous_state;
	// Where its region last waited for an event, other than FINISHED.
	HeldState waited_in;
	LastingName entered_by;

	LocalVector<Timeout> timeouts;
	LocalVector<KeptTween> tweens;

	// In a list of runs that were left, or of free ones.
	Run *next = nullptr;

	ActionSlot *slot(int32_t p_index) {
		return p_index >= 0 && uint32_t(p_index) < slots.size() ? &slots[p_index] : nullptr;
	}
	bool actions_done(int32_t p_except = -1) const;
	// Every region stands in a state that may be its last and has nothing left to do.
	bool all_inner_at_end() const;
	bool has_live_inner() const;
	// The innermost state that is reached through the first regions.
	const Run *leaf() const;
	// Whether the run or one around it stands in a region other than the first.
	bool is_in_side_region() const;
	// The run or one around it stands in the state.
	bool stands_in(const HeldState &p_state) const;

	// Tells for how many seconds it has been over.
	double drop_timeout(uint32_t p_slot);
	KeptTween &keep(uint32_t p_slot, const Ref<Tween> &p_tween);
	void forget_finishing_tween(uint32_t p_slot);
	bool is_resting(uint32_t p_slot) const {
		for (const Waker &waker : wakers) {
			if (waker.slot == p_slot) {
				return true;
			}
		}
		return false;
	}
	void end_rest(uint32_t p_slot);
	// Everything that would go on without the run.
	void release_held();

	// With its slot.
	template <typename F>
	void each_tween(F p_visit) const {
		for (const Timeout &timeout : timeouts) {
			if (timeout.timer.is_valid() && timeout.timer->is_valid()) {
				p_visit(timeout.timer.ptr(), timeout.slot);
			}
		}
		for (const KeptTween &kept : tweens) {
			if (kept.is_under_way()) {
				p_visit(kept.tween.ptr(), kept.slot);
			}
		}
	}
};

// Where a machine gets its runs, which are used again with the memory they grew. A machine that is in one state at a
// time never looks further than its own two: the one that it leaves and the one that it enters. Whoever needs more
// shares them with all machines.
class RunStore {
public:
	Run *take();
	void give_back(Run *p_run);

private:
	Run own[2];
	Run *free = chain_own();

	Run *chain_own();
};

// The run and the live ones inside it, outer before inner. p_visit must not change the machine.
template <typename F>
void each_run(Run *p_run, F &&p_visit) {
	if (p_run && p_run->live) {
		p_visit(*p_run);
		for (Run *inner : p_run->inner) {
			each_run(inner, p_visit);
		}
	}
}

// The runs of the moment, for a walk during which they may be left or others come. No run ends while a machine is at
// work, but who walks has to ask each whether it is still live.
//
// All walks share one stack of memory, so one may only grow while no other began after it.
class RunWalk {
public:
	RunWalk() : first(memory.size()) {}
	explicit RunWalk(Run *p_root) : RunWalk() {
		each_run(p_root, [&](Run &run) { push_back(&run); });
	}
	~RunWalk() { memory.resize(first); }
	RunWalk(const RunWalk &) = delete;
	RunWalk &operator=(const RunWalk &) = delete;

	void push_back(Run *p_run) {
		memory.push_back(p_run);
		count++;
	}
	uint32_t size() const { return count; }
	Run &operator[](uint32_t p_index) const { return *memory[first + p_index]; }

	static void release_memory() { memory.reset(); }

private:
	uint32_t first;
	uint32_t count = 0;

	static LocalVector<Run *> memory;
};

} // namespace running

} // namespace godot
