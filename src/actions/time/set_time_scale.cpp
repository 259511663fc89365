#include "base/lasting.hpp"
#include "kind/kind.hpp"

using namespace godot;

// Slow-downs overlap, and end in any order. Those that will be taken back stand here as [serial, scale], oldest first.
static Lasting<TypedArray<Array>> in_force;
static int64_t time_scale_serial = 0;
// From before the first of them.
static double first_time_scale = 1;
// The machines that asked for them, by the serials.
static std::map<int64_t, uint64_t> askers;

class TWSetTimeScaleAction : public TWMachineAction {
	TW_KIND(TWSetTimeScaleAction, TWMachineAction,
			"Speed the game up or slow it down, for a hit stop, a slow-motion finish or a pause. One is normal speed, zero is frozen.")

	double time_scale = 1;
	StringName time_scale_variable;
	bool restore_on_exit = true;

	struct Memory {
		int64_t serial = 0;
	};

	String summary_default() const override { return vformat("Time runs at %s", number(time_scale)); }

	TW_BOUND(static Array, _in_force) { return in_force.get(); }
};

// A machine that is stopped can't take back what it asked for. A hit stop would freeze the menu that the player opens
// in the middle of it, and with that the game for good.
static double scale_in_force() {
	const Array &requests = in_force.get();
	for (int64_t i = requests.size(); i-- > 0;) {
		const Array request = requests[i];
		const auto asker = askers.find(whole_part(request.front()));
		const TWMachineBase *machine =
				asker == askers.end() ? nullptr : Object::cast_to<TWMachineBase>(ObjectDB::get_instance(asker->second));
		if (!machine || goes_on(machine)) {
			return as_number(request.back());
		}
	}
	return first_time_scale;
}

// What was shown last, to leave alone what others have set since.
static double shown_scale = 1;

static void go_at(double scale) {
	Engine::get_singleton()->set_time_scale(scale);
	running::GameClock::follow_speed();
}

static void show(double scale) {
	shown_scale = scale;
	go_at(scale);
}

// Nobody tells when a machine is stopped or goes on.
static void watch_askers(SceneTree *tree) {
	static uint64_t watched_tree = 0;
	if (!tree || std::exchange(watched_tree, tree->get_instance_id()) == tree->get_instance_id()) {
		return;
	}
	const auto look = [](SceneTree *same_tree, const LateArguments &) {
		watched_tree = 0;
		if (in_force.get().is_empty()) {
			return;
		}
		if (const double scale = scale_in_force(); scale != shown_scale) {
			show(scale);
		}
		watch_askers(same_tree);
	};
	tree->connect(
			TW_NAME("process_frame"), late_call(tree, "Set Time Scale: who goes on", look), Object::CONNECT_ONE_SHOT);
}

static void begin(Work<TWSetTimeScaleAction> &work) {
	const double asked = work.number(work->time_scale, work->time_scale_variable);
	const double scale = asked > 0 ? asked : 0;
	if (!work->restore_on_exit) {
		return go_at(scale);
	}
	if (in_force.get().is_empty()) {
		first_time_scale = Engine::get_singleton()->get_time_scale();
	}
	in_force.get().push_back(Array::make(++time_scale_serial, scale));
	askers[time_scale_serial] = work.machine->id();
	work.own().serial = time_scale_serial;
	show(scale);
	watch_askers(work.tree());
}

// The request goes whatever the setting says by now: left in the list, it would be come back to for ever.
static void take_back(Work<TWSetTimeScaleAction> &work) {
	Array &requests = in_force.get();
	const int64_t mine = work.own().serial;
	askers.erase(mine);
	for (int64_t i = 0; i < requests.size(); i++) {
		if (Array(requests[i]).front() == Variant(mine)) {
			requests.remove_at(i);
			break;
		}
	}
	if (work->restore_on_exit) {
		show(scale_in_force());
	}
}

TW_DESCRIBE(TWSetTimeScaleAction) {
	kind.does_once<begin>();
	kind.exit<take_back>();

	TW_SETTING(time_scale, "How fast time runs. Zero freezes everything that follows the clock.").range("0.0,4.0,0.05");
	TW_SETTING(time_scale_variable, "Read it from this variable instead.");
	TW_SETTING(restore_on_exit,
			"Put it back when the state is left. Keeps a slow-motion state honest. When slow-downs overlap, the game goes back to the one still in force, and to its normal speed once the last has ended.");
}
