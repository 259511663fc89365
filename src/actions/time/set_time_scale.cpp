#include "base/lasting.hpp"
#include "kind/kind.hpp"

#include <godot_cpp/classes/engine.hpp>

namespace godot {

// Slow-downs overlap, and end in any order. Those that will be taken back stand here as [serial, scale], oldest first.
static Lasting<TypedArray<Array>> in_force;
static int64_t time_scale_serial = 0;
// From before the first of them.
static double first_time_scale = 1;

class TWSetTimeScaleAction : public TWMachineAction {
	TW_KIND(TWSetTimeScaleAction, TWMachineAction)

public:
	double time_scale = 1;
	StringName time_scale_variable;
	bool restore_on_exit = true;

	struct Memory {
		int64_t serial = 0;
	};

	String summary_default() const override { return vformat("Time runs at %s", number(time_scale)); }

	static Array _in_force() { return in_force.get(); }
};

static void change_speed(Work<TWSetTimeScaleAction> &work) {
	const double asked = work.number(work->time_scale, work->time_scale_variable);
	const double scale = asked > 0 ? asked : 0;
	Engine *engine = Engine::get_singleton();
	if (work->restore_on_exit) {
		if (in_force.get().is_empty()) {
			first_time_scale = engine->get_time_scale();
		}
		in_force.get().push_back(Array::make(++time_scale_serial, scale));
		work.own().serial = time_scale_serial;
	}
	engine->set_time_scale(scale);
}

// The request goes whatever the setting says by now: left in the list, it would be come back to for ever.
static void take_back(Work<TWSetTimeScaleAction> &work) {
	Array &requests = in_force.get();
	const Variant mine = work.own().serial;
	for (int64_t i = 0; i < requests.size(); i++) {
		if (Array(requests[i]).front() == mine) {
			requests.remove_at(i);
			break;
		}
	}
	if (work->restore_on_exit) {
		Engine::get_singleton()->set_time_scale(
				requests.is_empty() ? first_time_scale : as_number(Array(requests.back()).back()));
	}
}

TW_DESCRIBE(TWSetTimeScaleAction) {
	kind.category("time");
	kind.help(
			"Speed the game up or slow it down, for a hit stop, a slow-motion finish or a pause. One is normal speed, zero is frozen.");
	kind.does_once<change_speed>();
	kind.exit<take_back>();

	TW_SETTING(time_scale)
			.range("0.0,4.0,0.05")
			.help("How fast time runs. Zero freezes everything that follows the clock.");
	TW_SETTING(time_scale_variable).help("Read it from this variable instead.");
	TW_SETTING(restore_on_exit)
			.help("Put it back when the state is left. Keeps a slow-motion state honest. When slow-downs overlap, the game goes back to the one still in force, and to its normal speed once the last has ended.");

	TW_METHOD(_in_force);
}

} // namespace godot
