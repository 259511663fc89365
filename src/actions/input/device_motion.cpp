/*
 * Copies the readings of a device's motion sensors into machine variables. One table, all_sensors,
 * ties each sensor's name to its setting and to the Input method that reads it, and the summary,
 * the check of project switches and the reading itself all loop over that table. On entering,
 * start gives any warning about sensors that are absent or switched off and then does the first
 * read. Each reading passes through store_reading, which fits it to the type the variable already
 * holds.
 */
#include "kind/kind.hpp"

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/project_settings.hpp>

using namespace godot;

// These are positions in the warnings array of _warn_motion, so the two must keep the same order.
enum { NO_SENSORS, SWITCHED_OFF, UNFIT_VARIABLE };

class TWDeviceMotionAction : public TWMachineAction {
	TW_KIND(TWDeviceMotionAction, TWMachineAction,
			"Read how a phone or tablet is held and moved, into Vector3 variables. Tilt it to roll a marble or steer a car, shake it to roll the dice or knock apples from a tree, or turn it to aim or look round. Each reading is three numbers, X, Y and Z, the way Godot's Input gives them. Only phones and tablets have these sensors. On a computer every reading is (0, 0, 0), and a single warning is printed about it. On a phone each one also has to be switched on in Project Settings, under Input Devices > Sensors, or it reads (0, 0, 0) there too, and a warning names the sensor that is switched off.")

	StringName store_gravity_in = "gravity";
	StringName store_accelerometer_in;
	StringName store_gyroscope_in;
	StringName store_magnetometer_in;

	TWDeviceMotionAction() { set_run_mode(EVERY_FRAME); }

	String summary_default() const override;

	// The sensors that it reads and the project has not switched on.
	TW_BOUND(PackedStringArray, switched_off) const;
	// The value of which picks the message. The arguments variable and now matter only to
	// UNFIT_VARIABLE, and off only to SWITCHED_OFF.
	void _warn_motion(TWMachineBase *m, int32_t index, int32_t which, const StringName &variable, const Variant &now,
			const PackedStringArray &off) const;
	// For each its setting here, its name, and its switch among the project's settings.
	TW_BOUND(static Array, sensors);
};

namespace {

struct Sensor {
	// Also part of two other names: "gravity" leads to the setting store_gravity_in and the switch
	// enable_gravity. A name spelled differently from either would break that link.
	const char *name;
	// A pointer to a member, so the table can be shared by all actions. It gives a variable name
	// only once it is joined to one action, as in this->*sensor.variable.
	StringName TWDeviceMotionAction::*variable;
	Vector3 (Input::*reading)() const;

	String project_switch() const { return vformat("input_devices/sensors/enable_%s", name); }
};

// The order here is the order of the parts in the summary, of the names in a warning and of the
// stores in read.
constexpr Sensor all_sensors[] = {
	{ "gravity", &TWDeviceMotionAction::store_gravity_in, &Input::get_gravity },
	{ "accelerometer", &TWDeviceMotionAction::store_accelerometer_in, &Input::get_accelerometer },
	{ "gyroscope", &TWDeviceMotionAction::store_gyroscope_in, &Input::get_gyroscope },
	{ "magnetometer", &TWDeviceMotionAction::store_magnetometer_in, &Input::get_magnetometer },
};

} // namespace

String TWDeviceMotionAction::summary_default() const {
	PackedStringArray parts;
	for (const Sensor &sensor : all_sensors) {
		if (!is_empty(this->*sensor.variable)) {
			parts.push_back(vformat("%s = the %s", this->*sensor.variable, sensor.name));
		}
	}
	return parts.is_empty() ? String("Read the phone's motion sensors (pick a variable)") : String(", ").join(parts);
}

PackedStringArray TWDeviceMotionAction::switched_off() const {
	PackedStringArray off;
	for (const Sensor &sensor : all_sensors) {
		// A sensor without a variable is skipped, as nothing would read it. The false given to
		// get_setting makes a switch that is absent from the project count as off.
		if (!is_empty(this->*sensor.variable) &&
				!as_truth(ProjectSettings::get_singleton()->get_setting(sensor.project_switch(), false))) {
			off.push_back(sensor.name);
		}
	}
	return off;
}

Array TWDeviceMotionAction::sensors() {
	Array rows;
	for (const Sensor &sensor : all_sensors) {
		// Each row holds the setting, the sensor's name and the project switch, in that order.
		rows.push_back(
				Array::make(StringName(vformat("store_%s_in", sensor.name)), sensor.name, sensor.project_switch()));
	}
	return rows;
}

void TWDeviceMotionAction::_warn_motion(TWMachineBase *m, int32_t index, int32_t which, const StringName &variable,
		const Variant &now, const PackedStringArray &off) const {
	static constexpr Warning warnings[] = {
		{ "Device Motion on {machine}: this computer has no motion sensors, so every reading is (0, 0, 0). Only phones and tablets have them, so try the game on one.",
				Told::EVERY_TIME },
		"Device Motion on {machine}: the {sensors} {are} switched off in Project Settings, so {they read} (0, 0, 0). Tick {switches} under Input Devices > Sensors.",
		"Device Motion on {machine}: {variable} holds {held}, and a reading is a Vector3, so it was not changed. Store it in a Vector3 variable.",
	};
	// It is no slot's fault, so once is enough for the whole game.
	static bool told_of_no_sensors = false;
	// The check of which comes first, so the other warnings never set the flag. The exchange
	// returns the old value: false the first time, which lets the message through, and true from
	// then on. Being static, the flag is shared by every action of this kind.
	if (which == NO_SENSORS && std::exchange(told_of_no_sensors, true)) {
		return;
	}
	PackedStringArray switches;
	for (const String &sensor : off) {
		switches.push_back("Enable " + sensor.capitalize());
	}
	// Picks the wording: one sensor gives "the gravity is switched off", two give "the gravity and
	// gyroscope are switched off".
	const bool is_one = off.size() == 1;
	report_warning(warnings, which, m, index,
			{ { "sensors", String(" and ").join(off) }, { "are", is_one ? "is" : "are" },
					{ "they read", is_one ? "it reads" : "they read" }, { "switches", String(", ").join(switches) },
					{ "variable", variable }, { "held", kind_in_words(now) } });
}

// False once the state is left.
static bool store_reading(const Work<TWDeviceMotionAction> &work, const StringName &variable, const Vector3 &reading) {
	// The type already in the variable decides the form. A Vector2 gets x and y and loses z, so
	// (1, -9, 3) is stored as (1, -9).
	const Variant held = work.variable(variable);
	if (held.get_type() == Variant::VECTOR2) {
		return work.store(variable, Vector2(reading.x, reading.y));
	}
	// An empty variable takes the whole reading and so becomes a Vector3.
	if (held.get_type() == Variant::VECTOR3 || holds_nothing(held)) {
		return work.store(variable, reading);
	}
	TW_WARN(work, _warn_motion, UNFIT_VARIABLE, variable, held);
	// Nothing was stored, but the state wasn't left either, so read goes on to the other sensors.
	return true;
}

static void read(Work<TWDeviceMotionAction> &work) {
	const Input *input = Input::get_singleton();
	for (const Sensor &sensor : all_sensors) {
		const StringName &variable = (*work).*sensor.variable;
		// A sensor with no variable isn't asked for a reading. Once a store has left the state the
		// loop stops, so that no later reading is written on behalf of a state that is over.
		if (!is_empty(variable) && !store_reading(work, variable, (input->*sensor.reading)())) {
			return;
		}
	}
}

static void start(Work<TWDeviceMotionAction> &work) {
	const OS *system = OS::get_singleton();
	// The project switches are checked only on Android and iOS. Elsewhere the first warning
	// already explains the zeros.
	if (!system->has_feature("android") && !system->has_feature("ios")) {
		TW_WARN(work, _warn_motion, NO_SENSORS);
	} else if (const PackedStringArray off = TW_CALL(work, switched_off); !off.is_empty()) {
		TW_WARN(work, _warn_motion, SWITCHED_OFF, StringName(), Variant(), off);
	}
	// Neither warning stops the reading, so the variables are filled from the start even where the
	// values are all zero.
	Kind<TWDeviceMotionAction>::do_first<read>(work);
}

TW_DESCRIBE(TWDeviceMotionAction) {
	kind.does<read>();
	kind.enter<start>();

	TW_SETTING(store_gravity_in,
			"The variable gravity goes into, showing which way is down as the phone is held. Tilting the phone moves it, and tilt steering reads it. Empty stores nothing.");
	TW_SETTING(store_accelerometer_in,
			"The variable the accelerometer goes into. It holds how hard the phone is being pushed about, gravity included, in metres per second per second. A shake makes it jump. Empty stores nothing.");
	TW_SETTING(store_gyroscope_in,
			"The variable the gyroscope goes into. It measures how fast the phone is turning round each of its three lines, in radians a second. Empty stores nothing.");
	TW_SETTING(store_magnetometer_in,
			"The variable the magnetometer goes into, telling which way the Earth's magnetic field runs through the phone, as a compass feels it, in microteslas. Empty stores nothing.");

	// The defaults let each warning pass only what it uses: NO_SENSORS gives none of the last
	// three, and UNFIT_VARIABLE leaves out off.
	TW_METHOD(_warn_motion, "m", "index", "which", "variable", "now", "off", DEFVAL(StringName()), DEFVAL(Variant()),
			DEFVAL(PackedStringArray()));
}
