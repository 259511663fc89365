/*
 * Translates between readable names and input events, in both directions. events_named splits a
 * setting into names, and event_named picks a maker by prefix, which looks the rest up in a table
 * or among the key names. full_name_of searches the same tables the other way, and label_for and
 * is_of_kind work on the text it returns. A name in a table is therefore both what is shown and
 * what is parsed: after a rename, settings that hold the old text no longer resolve.
 */
#include "input_names.hpp"

#include <godot_cpp/classes/input_event_joypad_button.hpp>
#include <godot_cpp/classes/input_event_joypad_motion.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <input/key_names.hpp>

using namespace godot;

static const struct {
	MouseButton button;
	const char *name;
} mouse_buttons[] = {
	{ MOUSE_BUTTON_LEFT, "Left Button" },
	{ MOUSE_BUTTON_RIGHT, "Right Button" },
	{ MOUSE_BUTTON_MIDDLE, "Middle Button" },
	{ MOUSE_BUTTON_WHEEL_UP, "Wheel Up" },
	{ MOUSE_BUTTON_WHEEL_DOWN, "Wheel Down" },
	{ MOUSE_BUTTON_WHEEL_LEFT, "Wheel Left" },
	{ MOUSE_BUTTON_WHEEL_RIGHT, "Wheel Right" },
	{ MOUSE_BUTTON_XBUTTON1, "Back Button" },
	{ MOUSE_BUTTON_XBUTTON2, "Forward Button" },
};

// label_for cuts the short mark out of the brackets, so the first mark needs a space after it. No
// name in these tables may contain " or ", which events_named splits at.
static const struct {
	JoyButton button;
	const char *name;
} pad_buttons[] = {
	{ JOY_BUTTON_A, "Bottom Button (A / Cross)" },
	{ JOY_BUTTON_B, "Right Button (B / Circle)" },
	{ JOY_BUTTON_X, "Left Button (X / Square)" },
	{ JOY_BUTTON_Y, "Top Button (Y / Triangle)" },
	{ JOY_BUTTON_BACK, "Back" },
	{ JOY_BUTTON_GUIDE, "Home" },
	{ JOY_BUTTON_START, "Start" },
	{ JOY_BUTTON_LEFT_STICK, "Left Stick Press" },
	{ JOY_BUTTON_RIGHT_STICK, "Right Stick Press" },
	{ JOY_BUTTON_LEFT_SHOULDER, "Left Shoulder" },
	{ JOY_BUTTON_RIGHT_SHOULDER, "Right Shoulder" },
	{ JOY_BUTTON_DPAD_UP, "D-Pad Up" },
	{ JOY_BUTTON_DPAD_DOWN, "D-Pad Down" },
	{ JOY_BUTTON_DPAD_LEFT, "D-Pad Left" },
	{ JOY_BUTTON_DPAD_RIGHT, "D-Pad Right" },
};

// The way is the sign of the axis value. Triggers have one row each, as they are pushed in one
// direction only.
static const struct {
	JoyAxis axis;
	int way;
	const char *name;
} pad_pushes[] = {
	{ JOY_AXIS_LEFT_X, -1, "Left Stick Left" },
	{ JOY_AXIS_LEFT_X, 1, "Left Stick Right" },
	{ JOY_AXIS_LEFT_Y, -1, "Left Stick Up" },
	{ JOY_AXIS_LEFT_Y, 1, "Left Stick Down" },
	{ JOY_AXIS_RIGHT_X, -1, "Right Stick Left" },
	{ JOY_AXIS_RIGHT_X, 1, "Right Stick Right" },
	{ JOY_AXIS_RIGHT_Y, -1, "Right Stick Up" },
	{ JOY_AXIS_RIGHT_Y, 1, "Right Stick Down" },
	{ JOY_AXIS_TRIGGER_LEFT, 1, "Left Trigger" },
	{ JOY_AXIS_TRIGGER_RIGHT, 1, "Right Trigger" },
};

static Ref<InputEvent> key_event(const String &p_name) {
	const Key key = key_named(p_name);
	if (key == KEY_NONE) {
		return Ref<InputEvent>();
	}
	Ref<InputEventKey> event;
	event.instantiate();
	event->set_keycode(key);
	return event;
}

static Ref<InputEvent> mouse_event(const String &p_name) {
	for (const auto &known : mouse_buttons) {
		if (p_name == known.name) {
			Ref<InputEventMouseButton> event;
			event.instantiate();
			event->set_button_index(known.button);
			return event;
		}
	}
	return Ref<InputEvent>();
}

// Buttons are searched before pushes, so a name has to be unique across both tables.
static Ref<InputEvent> pad_event(const String &p_name) {
	for (const auto &known : pad_buttons) {
		if (p_name == known.name) {
			Ref<InputEventJoypadButton> event;
			event.instantiate();
			event->set_button_index(known.button);
			return event;
		}
	}
	for (const auto &known : pad_pushes) {
		if (p_name == known.name) {
			Ref<InputEventJoypadMotion> event;
			event.instantiate();
			event->set_axis(known.axis);
			event->set_axis_value(known.way);
			return event;
		}
	}
	return Ref<InputEvent>();
}

static Ref<InputEvent> event_named(const String &p_name) {
	static const struct {
		const char *prefix;
		Ref<InputEvent> (*make)(const String &p_name);
	} kinds[] = { { key_prefix, key_event }, { mouse_prefix, mouse_event }, { pad_prefix, pad_event } };
	for (const auto &kind : kinds) {
		if (p_name.begins_with(kind.prefix)) {
			return kind.make(p_name.trim_prefix(kind.prefix));
		}
	}
	return Ref<InputEvent>();
}

// One unknown name discards the events already gathered, so a misspelt setting gives nothing
// rather than a part. "Key: E or Pad: Start" gives two events.
std::vector<Ref<InputEvent>> godot::events_named(const String &p_names) {
	InputMap *map = InputMap::get_singleton();
	std::vector<Ref<InputEvent>> events;
	for (const String &name : p_names.split(" or ")) {
		// An action is looked for first, so one that is called like a key or button wins over it.
		if (map->has_action(name)) {
			const TypedArray<InputEvent> listed = map->action_get_events(name);
			for (int64_t i = 0; i < listed.size(); i++) {
				events.push_back(listed[i]);
			}
		} else if (const Ref<InputEvent> event = event_named(name); event.is_valid()) {
			// A new event belongs to device 0, which would leave out a second gamepad. Events
			// taken from an action keep the device they have.
			event->set_device(InputMap::ALL_DEVICES);
			events.push_back(event);
		} else {
			return {};
		}
	}
	return events;
}

String godot::full_name_of(const Ref<InputEvent> &p_event) {
	if (const InputEventKey *key = Object::cast_to<InputEventKey>(p_event.ptr())) {
		// Events of the input map often hold only the physical key, so that is the fallback.
		// Modifiers are not looked at: Ctrl+E is named as E.
		const Key code = key->get_keycode() ? key->get_keycode() : key->get_physical_keycode();
		return code ? key_prefix + key_name(code) : String();
	}
	const InputEventMouseButton *click = Object::cast_to<InputEventMouseButton>(p_event.ptr());
	for (const auto &known : mouse_buttons) {
		if (click && click->get_button_index() == known.button) {
			return String(mouse_prefix) + known.name;
		}
	}
	const InputEventJoypadButton *button = Object::cast_to<InputEventJoypadButton>(p_event.ptr());
	for (const auto &known : pad_buttons) {
		if (button && button->get_button_index() == known.button) {
			return String(pad_prefix) + known.name;
		}
	}
	const InputEventJoypadMotion *push = Object::cast_to<InputEventJoypadMotion>(p_event.ptr());
	for (const auto &known : pad_pushes) {
		// The product is above 0 only if the stick leans the way of the row: -0.4 on the left X
		// axis times -1 is 0.4, so "Left Stick Left". An axis at 0 has no name.
		if (push && push->get_axis() == known.axis && push->get_axis_value() * known.way > 0) {
			return String(pad_prefix) + known.name;
		}
	}
	return String();
}

String godot::label_for(const Ref<InputEvent> &p_event) {
	const String name = full_name_of(p_event);
	// Keys leave here, so a bracket in a key's name can't be taken for a face button's.
	if (name.begins_with(key_prefix)) {
		return name.trim_prefix(key_prefix);
	}
	// A face button goes by the first of the marks in its brackets.
	return name.contains("(") ? "Pad " + name.get_slice("(", 1).get_slice(" ", 0) : name.replace(": ", " ");
}

bool godot::is_of_kind(const Ref<InputEvent> &p_event, int64_t p_kind) {
	const String name = full_name_of(p_event);
	// Compares with the kind that would exclude the event, so EITHER passes both. An event without
	// a name is of no kind, not even EITHER.
	return !name.is_empty() && p_kind != (name.begins_with(pad_prefix) ? KEYBOARD_AND_MOUSE : GAMEPAD);
}

bool godot::is_stick_push(const Ref<InputEvent> &p_event) {
	const InputEventJoypadMotion *push = Object::cast_to<InputEventJoypadMotion>(p_event.ptr());
	// Relies on the four stick axes being numbered before the triggers.
	return push && push->get_axis() <= JOY_AXIS_RIGHT_Y;
}
