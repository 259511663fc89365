/*
 * A node that holds the game's input back from _ready until it has caught a press or leaves the
 * tree. Each event goes through hear(), which drops what is no press or not wanted, and otherwise
 * ends the wait and emits either "caught" with the event or "gave_up". _is_done makes sure that
 * happens once.
 */
#include "input_names.hpp"

#include <godot_cpp/classes/input_event_joypad_button.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

// The catcher itself is the holder, so its release does nothing once another has taken over.
static void hold_input_back(Node *p_catcher, bool p_on) {
	Scripts::load("res://addons/tarnwick/runtime/tarnwick_input.gd")->call("hold_back", p_catcher, p_on);
}

// Where either kind will do, Back is a button like any other.
static bool gives_up(const Ref<InputEvent> &p_event, int64_t p_kind) {
	const InputEventKey *key = Object::cast_to<InputEventKey>(p_event.ptr());
	const InputEventJoypadButton *button = Object::cast_to<InputEventJoypadButton>(p_event.ptr());
	return (key && key->get_keycode() == KEY_ESCAPE) ||
			(button && button->get_button_index() == JOY_BUTTON_BACK && p_kind != EITHER);
}

static bool is_wanted(const Node *p_catcher, const Ref<InputEvent> &p_event) {
	return is_of_kind(p_event, p_catcher->get("kind")) &&
			(p_catcher->get("sticks_allowed").booleanize() || !is_stick_push(p_event));
}

static void hear(Node *p_catcher, const Ref<InputEvent> &p_event) {
	// Releases and events without a name go on to others unhandled.
	if (p_catcher->get("_is_done").booleanize() || !p_event->is_pressed() || full_name_of(p_event).is_empty()) {
		return;
	}
	// No menu hears of a press, whether it is taken or not.
	p_catcher->get_viewport()->set_input_as_handled();
	const bool is_given_up = gives_up(p_event, p_catcher->get("kind"));
	// An echo comes from a key that was down before, perhaps the very one that opened this, so
	// even Escape has to be pressed anew.
	if (p_event->is_echo() || (!is_given_up && !is_wanted(p_catcher, p_event))) {
		return;
	}
	// Set before the signals, since a listener may cause more input or free the catcher.
	p_catcher->set("_is_done", true);
	hold_input_back(p_catcher, false);
	if (is_given_up) {
		p_catcher->emit_signal("gave_up");
	} else {
		p_catcher->emit_signal("caught", p_event);
	}
}

// Waits for the next key or button, and tells of it once. The game hears nothing meanwhile.
static const ScriptFile file("res://addons/tarnwick/runtime/tarnwick_key_catcher.gd", "", [](ScriptBuilder &script) {
	script.extends("Node")
			.variable("kind", int64_t(EITHER))
			.variable("sticks_allowed", false)
			.variable("_is_done", false)
			.signal(MethodInfo("caught", PropertyInfo(Variant::OBJECT, "event")))
			.signal(MethodInfo("gave_up"));

	script.method(D_METHOD("_ready"), [](Node *self) { hold_input_back(self, true); });
	// For a catcher that is removed before it caught anything; after a catch this second release
	// changes nothing.
	script.method(D_METHOD("_exit_tree"), [](Node *self) { hold_input_back(self, false); });
	script.method(D_METHOD("_input", "event"), [](Node *self, const Ref<InputEvent> &event) { hear(self, event); });
});
