/*
 * Recycles the records of active states, answers questions about the tree they form, and ends what
 * their actions left going. A store hands out its own two runs first, then those of a list shared
 * by all stores. give_back() resets a run but doesn't touch its timeouts, tweens and wakers, so
 * release_held() has to come before it.
 */
#include "run.hpp"

#include "game_clock.hpp"

#include "base/lasting.hpp"
#include "base/name.hpp"

#include <utility>

using namespace godot;
using namespace godot::running;

static const uint32_t most_shared = 256;
static Run *shared = nullptr;
static uint32_t shared_count = 0;

LocalVector<Run *> RunWalk::memory;

Run *RunStore::chain_own() {
	own[0].next = &own[1];
	return own;
}

Run *RunStore::take() {
	Run *&from = free ? free : shared;
	if (!from) {
		return memnew(Run);
	}
	// Counts only a run from the shared list. It must stand before the list is changed: taking the
	// last own run makes free null, and it would be counted as a shared one.
	shared_count -= !free;
	Run *run = from;
	from = std::exchange(run->next, nullptr);
	return run;
}

void RunStore::give_back(Run *p_run) {
	// Own runs are members of the store and must never reach memdelete(). Only the store that a
	// run belongs to recognises it, so it has to come back there.
	const bool is_own = p_run == &own[0] || p_run == &own[1];
	if (!is_own && shared_count == most_shared) {
		memdelete(p_run);
		return;
	}
	// What it held was released as it was left. Each list is emptied but keeps what it has grown to.
	p_run->state = HeldState();
	p_run->actions = Held<const CompiledActions>();
	p_run->slots.clear();
	p_run->outer = nullptr;
	p_run->inner.clear();
	p_run->told_finished = false;
	p_run->is_held_back = false;
	p_run->successor = 0;
	p_run->previous_state = HeldState();
	p_run->waited_in = HeldState();

	Run *&to = is_own ? free : shared;
	p_run->next = to;
	to = p_run;
	shared_count += !is_own;
}

static const AtTheEnd free_shared([] {
	while (shared) {
		memdelete(std::exchange(shared, shared->next));
	}
	shared_count = 0;
	RunWalk::release_memory();
});

bool Run::actions_done(int32_t p_except) const {
	if (is_held_back) {
		return false;
	}
	for (uint32_t i = 0; i < slots.size(); i++) {
		if (!slots[i].finished && int32_t(i) != p_except) {
			return false;
		}
	}
	return true;
}

bool Run::has_live_inner() const {
	for (const Run *run : inner) {
		if (run && run->live) {
			return true;
		}
	}
	return false;
}

const Run *Run::leaf() const {
	const Run *run = this;
	while (!run->inner.is_empty() && run->inner[0] && run->inner[0]->live) {
		run = run->inner[0];
	}
	return run;
}

bool Run::is_in_side_region() const {
	for (const Run *run = this; run; run = run->outer) {
		if (run->region != 0) {
			return true;
		}
	}
	return false;
}

bool Run::stands_in(const HeldState &p_state) const {
	const Run *run = this;
	while (run && run->state != p_state) {
		run = run->outer;
	}
	return run;
}

bool Run::all_inner_at_end() const {
	// A region without a state counts as being at its end, and so does a run without regions.
	for (const Run *run : inner) {
		// Its own "FINISHED" may have to lead it on first.
		if (run &&
				!(run->live && run->told_finished && run->state->is_end_state() && run->actions_done() &&
						run->all_inner_at_end())) {
			return false;
		}
	}
	return true;
}

double Run::drop_timeout(uint32_t p_slot) {
	double over_since = 0.0;
	for (uint32_t i = 0; i < timeouts.size(); i++) {
		const Timeout &timeout = timeouts[i];
		if (timeout.slot != p_slot) {
			continue;
		}
		if (timeout.timer.is_valid()) {
			// A wait of 2.0 seconds whose timer has run for 2.5 gives 0.5; dropped after 1.5, it
			// gives -0.5.
			over_since = timeout.timer->get_total_elapsed_time() - timeout.seconds;
			timeout.timer->kill();
		}
		timeouts.remove_at(i);
		break;
	}
	return over_since;
}

KeptTween &Run::keep(uint32_t p_slot, const Ref<Tween> &p_tween) {
	// Backwards, so that a removal doesn't shift those still to be looked at. A tween that is
	// already kept retains its slot and on_finished.
	for (uint32_t i = tweens.size(); i-- > 0;) {
		if (tweens[i].tween == p_tween) {
			return tweens[i];
		}
		if (!tweens[i].is_under_way()) {
			tweens.remove_at(i);
		}
	}
	tweens.push_back({ p_slot, p_tween, Callable() });
	return tweens[tweens.size() - 1];
}

void Run::forget_finishing_tween(uint32_t p_slot) {
	for (KeptTween &kept : tweens) {
		if (kept.slot == p_slot && !kept.on_finished.is_null()) {
			kept.tween->disconnect(TW_NAME("finished"), kept.on_finished);
			kept.on_finished = Callable();
		}
	}
}

void Run::end_rest(uint32_t p_slot) {
	for (uint32_t i = wakers.size(); i-- > 0;) {
		if (wakers[i].slot != p_slot) {
			continue;
		}
		// A copy, since the removal overwrites this place in the list.
		const Waker waker = wakers[i];
		wakers.remove_at(i);
		Object *source = ObjectDB::get_instance(waker.source);
		if (!source) {
			continue;
		}
		if (is_empty(waker.signal)) {
			source->call(TW_NAME("remove"), waker.job);
		} else if (source->is_connected(waker.signal, waker.callable)) {
			source->disconnect(waker.signal, waker.callable);
		}
	}
}

void Run::release_held() {
	// Comes before the lists are cleared, as each_tween() finds the tweens through them.
	each_tween([](Tween *tween, uint32_t) { tween->kill(); });
	timeouts.clear();
	tweens.clear();
	// end_rest() removes each waker of the slot, the first included, so the list shrinks in every
	// round.
	while (!wakers.is_empty()) {
		end_rest(wakers[0].slot);
	}
}
