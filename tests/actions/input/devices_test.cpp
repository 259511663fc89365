// Keys, pads, and what a phone has besides its screen.

#include "playing.hpp"
#include "support/scripts.hpp"

#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/project_settings.hpp>

using namespace godot;
using test::Actor;
using test::strike;

// All rows go through one action, so each also shows that nothing is left over from the row
// before.
TEST("A combo is its keys in order, in time, with nothing between") {
	const Actor combo("TWInputComboAction",
			{ { "inputs", Array::make("Key: S", "Key: D", "Key: A") }, { "event_name", "kick" } });
	// Waiting 18 frames between the keys is in time, and 36 is too long. X in between breaks the
	// combo, while a second S begins it anew, so S D S D A still kicks. Once it is complete it
	// starts from nothing, and the extra A does no harm.
	const struct {
		std::vector<Key> keys;
		int frames_between;
		const char *sent;
	} cases[] = {
		{ { KEY_S, KEY_D, KEY_A }, 18, "kick" },
		{ { KEY_S, KEY_D, KEY_A }, 36, "" },
		{ { KEY_S, KEY_D, KEY_X, KEY_A }, 0, "" },
		{ { KEY_S, KEY_D, KEY_S, KEY_D, KEY_A }, 0, "kick" },
		{ { KEY_S, KEY_D, KEY_A, KEY_A, KEY_S, KEY_D, KEY_A }, 0, "kick kick" },
	};
	for (const auto &row : cases) {
		// Long enough for a half finished combo of the last row to run out.
		test::play(40);
		for (const Key key : row.keys) {
			strike(key);
			test::play(row.frames_between);
		}
		// Hands over only what was sent since it was last asked, so every row starts from an empty
		// string.
		CHECK_EQ(combo.sent(), row.sent);
	}
	CHECK(!combo.is_finished());

	// A stick that is pushed in between breaks it, and one that only trembles where it is held doesn't.
	for (const char *sent : { "", "kick" }) {
		// The first round pushes the stick from rest to 0.9, which is a press and breaks the
		// combo. The second finds it held and moves it to 0.8, which isn't.
		strike(KEY_S);
		test::input("InputEventJoypadMotion", { { "axis", JOY_AXIS_LEFT_X }, { "axis_value", *sent ? 0.8 : 0.9 } });
		strike(KEY_D);
		strike(KEY_A);
		CHECK_EQ(combo.sent(), sent);
	}

	// A combo of a single key. Run once, it is finished at once but goes on listening as long as
	// the state lasts.
	const Actor once(
			"TWInputComboAction", { { "inputs", Array::make("Key: Q") }, { "event_name", "q" }, { "run_mode", 0 } });
	test::play(2);
	CHECK(once.is_finished());
	strike(KEY_Q);
	strike(KEY_Q);
	CHECK_EQ(once.sent(), "q q");
}

TEST("Pads are heard and told from the keyboard until the state is left") {
	Input *input = Input::get_singleton();
	// Three machines hear the same devices: one counts pads, one tells which device was used last
	// and one reads a trigger.
	const Actor pads("TWJoypadConnectedAction", { { "connected_event", "in" }, { "disconnected_event", "out" } });
	const Actor last("TWLastDeviceAction", { { "store_pad_kind_in", "make" }, { "changed_event", "changed" } });
	const Actor pulled("TWGetActionStrengthAction", {});
	CHECK(pads.is_finished());
	CHECK_EQ(pads["gamepads"], Variant(0));
	CHECK_EQ(last["device"], Variant("keyboard"));
	test::play(2);

	// There is no real pad, so the engine's signal is sent by hand, with 3 as the number of the
	// device.
	input->emit_signal("joy_connection_changed", 3, true);
	strike(JOY_BUTTON_A, 3);
	// A second button on the same pad changes nothing, so changed comes only once.
	strike(JOY_BUTTON_B, 3);
	CHECK_EQ(vformat("%s %s %s", last["device"], last["make"], last.sent()), "gamepad other changed");
	// The trigger has a dead beginning of 0.05, and the rest is stretched: (0.525 - 0.05) / 0.95 =
	// 0.5.
	test::input("InputEventJoypadMotion", { { "axis", JOY_AXIS_TRIGGER_RIGHT }, { "axis_value", 0.525 } });
	CHECK(Math::is_equal_approx(double(pulled["strength"]), 0.5));
	input->emit_signal("joy_connection_changed", 3, false);
	CHECK_EQ(pads.sent(), "in out");

	pads.leave();
	last.leave();
	// Both actions have to let go of the signal, or they would be called after their state has
	// ended.
	CHECK(!input->has_connections("joy_connection_changed"));
	// Nobody listens now, so the variable keeps its old value until the state is entered again.
	strike(KEY_A);
	CHECK_EQ(last["device"], Variant("gamepad"));
	last.come_back();
	CHECK_EQ(last["device"], Variant("keyboard"));
	// Coming back writes the device without calling it a change.
	CHECK_EQ(last.sent(), "");

	// One that is started outside the tree hears of nothing until it is there, and of nothing once it is freed.
	Node *machine = last.machine;
	machine->get_parent()->remove_child(machine);
	// Started with no tree to listen in. Joining it afterwards has to be enough to hear the pad.
	machine->call("start");
	test::in_tree(machine);
	strike(JOY_BUTTON_A, 0);
	CHECK_EQ(last["device"], Variant("gamepad"));
	machine->get_parent()->remove_child(machine);
	machine->call("start");
	// Freed while it waits for a tree. The key that follows must not reach it.
	memdelete(machine);
	strike(KEY_A);
}

namespace {

// The numbers of the action's Change setting, followed by those of Which Inputs.
enum { WAIT, SHOW, PUT_BACK };
enum { EITHER, KEYBOARD_AND_MOUSE, GAMEPAD };

// Gives the keys of a control and then its pad buttons, as in "Space, Pad Y". Nothing after the
// comma means that no pad button is bound.
String keys_of(const char *p_control) {
	const auto shown = [&](int which) {
		return Actor("TWRebindInputAction",
				{ { "change", SHOW }, { "input_action", p_control }, { "which_inputs", which },
						{ "store_key_name_in", "key" } })["key"];
	};
	return vformat("%s, %s", shown(KEYBOARD_AND_MOUSE), shown(GAMEPAD));
}

Actor rebinding(const char *p_control, int p_which, bool p_keeps = false) {
	const Actor actor("TWRebindInputAction",
			{ { "input_action", p_control }, { "which_inputs", p_which }, { "store_key_name_in", "key" },
					{ "bound_event", "bound" }, { "cancelled_event", "cancelled" }, { "keep_the_old_keys", p_keeps } });
	// The catcher joins the tree only with the next frame. Without this one the first key would go
	// past it.
	test::play();
	return actor;
}

} // namespace

TEST("A key is rebound, used, remembered for the next run and put back") {
	const Actor game("TWEventOnInputAction", { { "input_action", "ui_select" }, { "event_name", "jump" } });
	const Actor menu = rebinding("ui_select", KEYBOARD_AND_MOUSE);
	CHECK_EQ(menu["key"], Variant("Space"));
	// The other kind does nothing at all, in the game either.
	strike(JOY_BUTTON_Y);
	CHECK(!menu.is_finished());
	strike(KEY_J);
	CHECK_EQ(vformat("%s %s", menu.sent(), menu["key"]), "bound J");
	CHECK(menu.is_finished());
	// The old key is gone, while the pad's button stays, since only keys and the mouse were asked
	// for.
	strike(KEY_SPACE);
	CHECK_EQ(game.sent(), "");
	strike(KEY_J);
	strike(JOY_BUTTON_Y);
	CHECK_EQ(game.sent(), "jump jump");

	// Keeping the old keys adds the mouse button to J. The first click is taken for the binding
	// and sends no jump, so the two jumps come from the second click and from J.
	rebinding("ui_select", EITHER, true);
	test::click(Vector2(), MOUSE_BUTTON_XBUTTON1);
	test::click(Vector2(), MOUSE_BUTTON_XBUTTON1);
	strike(KEY_J);
	CHECK_EQ(game.sent(), "jump jump");
}

TEST("The player's keys come back in the next run, until they are put back") {
	// True once for each name. The mark is kept in the environment, which the next run inherits,
	// so the same test finds out which of its three runs it is in.
	const auto begins = [](const char *run) { return !getenv(run) && setenv(run, "1", 1) == 0; };
	if (begins("FIRST_RUN")) {
		rebinding("ui_select", EITHER);
		// Replaces only the pad's button, though either kind was allowed. Space stays.
		strike(JOY_BUTTON_A);
		// A bare key can be rebound like an action. Its change to K leaves the Space of ui_select
		// alone, as the second run checks.
		rebinding("Key: Space", EITHER);
		strike(KEY_K);
		test::begin_anew();
	}
	if (begins("SECOND_RUN")) {
		CHECK_EQ(keys_of("ui_select"), "Space, Pad A");
		CHECK_EQ(keys_of("Key: Space"), "K, ");
		// No control is named, and both of them are back at their own keys afterwards.
		CHECK(Actor("TWRebindInputAction", { { "change", PUT_BACK } }).is_finished());
		CHECK_EQ(keys_of("ui_select"), "Space, Pad Y");
		test::begin_anew();
	}
	// Reached in the third run, which shows that putting back was remembered too.
	CHECK_EQ(keys_of("Key: Space"), "Space, ");
}

TEST("A rebinding that is given up or left changes nothing and leaves no catcher") {
	const Actor pad = rebinding("ui_select", GAMEPAD);
	// A control on a button takes no stick.
	test::input("InputEventJoypadMotion", { { "axis", JOY_AXIS_LEFT_X }, { "axis_value", 1.0 } });
	// The pad's own way to give up. Had the stick been taken before, bound would have come
	// instead.
	strike(JOY_BUTTON_BACK);
	CHECK_EQ(pad.sent(), "cancelled");
	CHECK(pad.is_finished());

	const Actor keys = rebinding("ui_select", EITHER);
	strike(KEY_ESCAPE);
	CHECK_EQ(keys.sent(), "cancelled");
	// Left with the catcher at work, and before it has joined.
	for (const int frames : { 1, 0 }) {
		keys.leave();
		keys.come_back();
		// After one frame the catcher is at work, and after none it is still on its way into the
		// tree. Leaving has to clear it up in both cases.
		test::play(frames);
		keys.leave();
		strike(KEY_J);
		// J was struck with nobody waiting, and no child is left on the machine to take it.
		CHECK_EQ(keys.machine->get_child_count(), 0);
		keys.come_back();
	}
	keys.leave();
	CHECK_EQ(keys.sent(), "");
	CHECK_EQ(keys_of("ui_select"), "Space, Pad Y");

	const Actor game("TWEventOnInputAction", { { "input_action", "ui_select" }, { "event_name", "jump" } });
	test::play();
	// A catcher that was left behind would swallow this key before the game hears it.
	strike(KEY_SPACE);
	CHECK_EQ(game.sent(), "jump");
}

TEST("A buzz runs on for its time, on the pad or else on the phone") {
	// The engine finds no pad here.
	const test::Script pads("res://addons/tarnwick/runtime/tarnwick_devices.gd", R"(
		extends Node
		static func pad_numbered(_tree: SceneTree, number: int) -> int:
			return 4 if number < 2 else -1
	)");
	ProjectSettings::get_singleton()->set_setting("_custom_features", "mobile");
	test::Reports reports;
	Input *input = Input::get_singleton();
	// The strengths are held between 0 and 1, so 1.7 and -0.2 become (1, 0). Leaving the state at
	// once doesn't cut the buzz short.
	Actor("TWVibrateAction", { { "gentle", 1.7 }, { "heavy", -0.2 }, { "seconds", 0.5 } }).leave();
	test::play(2);
	// A buzz of no length must not disturb the one that is running.
	Actor("TWVibrateAction", { { "seconds", 0 } });
	CHECK_EQ(Array::make(input->get_joy_vibration_strength(4), input->get_joy_vibration_duration(4)),
			Array::make(Vector2(1, 0), 0.5));
	Actor("TWVibrateAction", { { "pad", 1 } });
	CHECK_EQ(input->get_joy_vibration_strength(4), Vector2(0.5, 0.5));
	// Change 1 stops the buzz.
	Actor("TWVibrateAction", { { "change", 1 } });
	CHECK_EQ(input->get_joy_vibration_strength(4), Vector2());

	// No pad has this number, so it falls to the phone, and that is no reason for a report.
	Actor("TWVibrateAction", { { "pad", 3 } });
	CHECK_EQ(reports.take(), "");
}

TEST("A phone's sensors go into vectors, and those that are off are named") {
	test::Reports reports;
	ProjectSettings::get_singleton()->set_setting("_custom_features", "android");
	// Only this sensor is switched on, so the report has to name the other two.
	ProjectSettings::get_singleton()->set_setting("input_devices/sensors/enable_gyroscope", true);
	// The variables take what they can hold: gravity is a Vector2 and gets x and y, spin doesn't
	// exist yet and becomes a Vector3, and the text in shake is left as it is.
	const Actor phone("TWDeviceMotionAction",
			{ { "store_accelerometer_in", "shake" }, { "store_gyroscope_in", "spin" } },
			{ { "gravity", Vector2() }, { "shake", "text" } });
	Input::get_singleton()->set_gravity(Vector3(1, 2, 3));
	Input::get_singleton()->set_gyroscope(Vector3(4, 5, 6));
	test::play(2);
	CHECK_EQ(Array::make(phone["gravity"], phone["shake"], phone["spin"]),
			Array::make(Vector2(1, 2), "text", Vector3(4, 5, 6)));
	CHECK_EQ(reports.take(),
			"Device Motion on Machine: the gravity and accelerometer are switched off in Project Settings, so they read (0, 0, 0). Tick Enable Gravity, Enable Accelerometer under Input Devices > Sensors.\n"
			"Device Motion on Machine: shake holds a String, and a reading is a Vector3, so it was not changed. Store it in a Vector3 variable.");
}

TEST("A turn of the screen is heard until the state is left, also outside the tree") {
	Window *window = test::tree()->get_root();
	// The variable holds a StringName and has to stay one when the action writes to it.
	const Actor screen(
			"TWScreenOrientationAction", { { "changed_event", "turned" } }, { { "orientation", StringName() } });
	CHECK_EQ(screen["orientation"].get_type(), Variant::STRING_NAME);
	window->set_size(Vector2i(1000, 1900));
	CHECK_EQ(vformat("%s %s", screen["orientation"], screen.sent()), "portrait turned");
	// A square isn't higher than it is wide, so it counts as landscape.
	window->set_size(Vector2i(800, 800));
	CHECK_EQ(vformat("%s %s", screen["orientation"], screen.sent()), "landscape turned");

	window->remove_child(screen.machine);
	// Started and left again outside the tree, where the window can't be reached through the
	// machine. The connection still has to go.
	screen.machine->call("start");
	screen.leave();
	CHECK(!window->has_connections("size_changed"));
	window->add_child(screen.machine);
	window->set_size(Vector2i(500, 800));
	CHECK_EQ(screen.sent(), "");
}
