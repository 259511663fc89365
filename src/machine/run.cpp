#include "run.hpp"

#include "base/name.hpp"

using namespace godot;
using namespace godot::running;

namespace {

const uint32_t most_spare = 256;
Run *spare = nullptr;
uint32_t spare_count = 0;

} // namespace

LocalVector<Run *> RunWalk::memory;

Run *Run::take() {
	if (!spare) {
		return memnew(Run);
	}
	Run *run = spare;
	spare = run->next;
	run->next = nullptr;
	spare_count--;
	return run;
}

void Run::give_back(Run *p_run) {
	if (spare_count == most_spare) {
		memdelete(p_run);
		return;
	}
	// Every list is emptied but keeps what it has grown to.
	p_run->state = HeldState();
	p_run->actions.reset();
	p_run->slots.clear();
	p_run->outer = nullptr;
	p_run->inner.clear();
	p_run->told_finished = false;
	p_run->successor = 0;
	p_run->previous_state = HeldState();
	p_run->timeouts.clear();
	p_run->tweens.clear();
	p_run->wakers.clear();

	p_run->next = spare;
	spare = p_run;
	spare_count++;
}

void Run::release_spare() {
	while (spare) {
		memdelete(take());
	}
}

bool Run::actions_done(int32_t p_except) const {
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
	for (const Run *run : inner) {
		if (run && !(run->live && run->state->is_end_state() && run->actions_done() && run->all_inner_at_end())) {
			return false;
		}
	}
	return true;
}

void Run::drop_timeout(uint32_t p_slot) {
	for (uint32_t i = 0; i < timeouts.size(); i++) {
		if (timeouts[i].slot == p_slot) {
			if (timeouts[i].timer.is_valid()) {
				timeouts[i].timer->kill();
			}
			timeouts.remove_at(i);
			return;
		}
	}
}

KeptTween &Run::keep(uint32_t p_slot, const Ref<Tween> &p_tween) {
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

bool Run::is_resting(uint32_t p_slot) const {
	for (const Waker &waker : wakers) {
		if (waker.slot == p_slot) {
			return true;
		}
	}
	return false;
}

void Run::end_rest(uint32_t p_slot) {
	for (uint32_t i = wakers.size(); i-- > 0;) {
		if (wakers[i].slot != p_slot) {
			continue;
		}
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
	each_tween([](Tween *tween) { tween->kill(); });
	timeouts.clear();
	tweens.clear();
	while (!wakers.is_empty()) {
		end_rest(wakers[0].slot);
	}
}
