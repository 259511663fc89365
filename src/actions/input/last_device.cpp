/*
 * Stores the name of the device the player used last and sends an event when that name changes.
 * Entering the state gives the add-on a callback and looks once. Later calls to that callback, and
 * updates, run the same look, which compares the name with the one kept in the slot's memory.
 * Leaving the state takes the callback back, and a machine outside the tree waits for tree_entered
 * before it is given out.
 */
#include "kind/kind.hpp"
#include "toolbox/input/devices.hpp"
#include "toolbox/nodes/signals.hpp"

using namespace godot;

class TWLastDeviceAction : public ActionThatEnds {
	TW_KIND(TWLastDeviceAction, TWMachineAction,
			"Put which device the player used last into a variable, as keyboard, mouse, gamepad or touch, and send an event when it changes, so the buttons shown on the screen can change with it, from \"Press E\" at the keyboard to \"Press A\" on a pad.")

	StringName store_in = "device";
	StringName store_pad_kind_in;
	StringName changed_event;

	struct Memory {
		std::optional<String> device;
		std::optional<Callable> told;
	};

	TWLastDeviceAction() { set_run_mode(EVERY_FRAME); }

	bool uses_run_mode_default() const override { return true; }
	String summary_default() const override {
		return changed_event.is_empty()
				? vformat("%s = the device used last", store_in)
				: vformat("%s = the device used last, and a change sends %s", store_in, changed_event);
	}
	// The add-on tells of every change. The one update that it needs is the one that finishes it.
	bool needs_every_tick_default() const override { return !repeats(); }
};

static bool store_pad_kind(const Work<TWLastDeviceAction> &work) {
	// True here means there was nothing to store, so that look goes on to its event.
	if (is_empty(work->store_pad_kind_in) || !work.tree()) {
		return true;
	}
	const Variant pad = addon::devices.call(TW_NAME("last_pad"), work.tree());
	return work.store(work->store_pad_kind_in, addon::devices.call(TW_NAME("pad_kind"), pad));
}

// The first device that a slot sees is no change.
static void look(const Work<TWLastDeviceAction> &work) {
	const String device = device_used_last(work.tree());
	// No name leaves the memory alone, so keyboard, nothing, keyboard is no change.
	if (device.is_empty()) {
		return;
	}
	std::optional<String> &last = work.own().device;
	const bool has_changed = last && *last != device;
	last = device;
	// The variables are written before the event goes out, so what it leads to can read the new
	// device.
	if (work.store(work->store_in, device) && store_pad_kind(work) && has_changed) {
		work.send(work->changed_event);
	}
}

static void hear(Work<TWLastDeviceAction> &work, const LateArguments &) {
	if (work.still_here()) {
		look(work);
	}
}

static void watch(const Work<TWLastDeviceAction> &work) {
	const Callable told = work.later("Last Device: the device changed", hear);
	// Kept because unwatch has to be given the same Callable that watch was given.
	work.own().told = told;
	addon::devices.call(TW_NAME("watch"), told);
	look(work);
}

// A machine that is freed outside the tree leaves no state, and the add-on would go on telling it.
static void start(Work<TWLastDeviceAction> &work) {
	if (work.tree()) {
		watch(work);
	} else {
		listen(work, work.machine, TW_NAME("tree_entered"), "Last Device: in the tree",
				[](Work<TWLastDeviceAction> &late, const LateArguments &) {
					// Without this, entering the tree again would watch a second time and
					// overwrite told, and the first callback could no longer be taken back.
					stop_listening(late);
					watch(late);
				});
	}
}

static void go_on(Work<TWLastDeviceAction> &work, double) {
	work.finish_if_once();
	look(work);
}

static void stop(Work<TWLastDeviceAction> &work) {
	stop_listening(work);
	// The exchange empties told, so it is unwatched once. It is empty too when the machine never
	// came into the tree.
	if (const std::optional<Callable> told = std::exchange(work.own().told, std::nullopt)) {
		addon::devices.call(TW_NAME("unwatch"), *told);
	}
}

TW_DESCRIBE(TWLastDeviceAction) {
	kind.enter<start>();
	kind.update<go_on>();
	kind.exit<stop>();

	TW_SETTING(store_in, "The variable the device goes into, as the words keyboard, mouse, gamepad or touch.");
	TW_SETTING(store_pad_kind_in,
			"The variable the make of gamepad goes into, as the words xbox, playstation, nintendo or other, to show the right button pictures. Empty stores nothing.");
	TW_SETTING(changed_event, "Sent when the player changes to another device. Empty sends nothing.");
}
