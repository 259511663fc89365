/*
 * Takes in input events, keeps what is held down and answers questions about keys, mouse, gamepads
 * and actions. parse_input_event() passes an event to take_in() at once or buffers it until
 * flush_buffered_events(). take_in() records the state, emulates mouse or touch, updates the
 * actions and at last pushes the event to the root window, so handlers there already find the new
 * state. An action keeps its devices' input in drives and what action_press() set in
 * pressed_by_code; sum_up() joins the two. advance() has to be called with the time that passed,
 * or vibrations with a duration never end.
 */
#include <godot_cpp/classes/input.hpp>

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input_event_joypad_button.hpp>
#include <godot_cpp/classes/input_event_joypad_motion.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/input_event_screen_drag.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/math.hpp>

namespace godot {

Input *Input::singleton = nullptr;

Input::Input() {
	singleton = this;
	// Both settings are read here, so ProjectSettings has to exist before Input does.
	const ProjectSettings *settings = ProjectSettings::get_singleton();
	emulate_mouse_from_touch = settings->get_setting("input_devices/pointing/emulate_mouse_from_touch", true);
	emulate_touch_from_mouse = settings->get_setting("input_devices/pointing/emulate_touch_from_mouse", false);
}

Input::~Input() {
	singleton = nullptr;
}

// Events come in.

void Input::parse_input_event(const Ref<InputEvent> &p_event) {
	ERR_FAIL_COND(p_event.is_null());
	if (!use_accumulated_input) {
		take_in(p_event);
	} else if (buffered.empty() || !buffered.back()->accumulate(p_event)) {
		buffered.push_back(p_event);
	}
}

void Input::flush_buffered_events() {
	// One may bring others, which wait no longer than it did.
	for (size_t i = 0; i < buffered.size(); i++) {
		// A reference of its own and an index rather than an iterator, since take_in() may lead to
		// more events being put into the buffer while this one is handled.
		const Ref<InputEvent> event = buffered[i];
		take_in(event);
	}
	buffered.clear();
}

static MouseButtonMask mask_of(MouseButton p_button) {
	// The left button, 1, gives bit 1, and the middle one, 3, gives 1 << 2 = 4. No button is dealt
	// with apart, as it would shift by -1.
	return MouseButtonMask(p_button == MOUSE_BUTTON_NONE ? 0 : 1 << (p_button - 1));
}

void Input::take_in(const Ref<InputEvent> &p_event) {
	const InputEvent *event = p_event.ptr();
	const bool is_emulated = event->get_device() == InputEvent::DEVICE_ID_EMULATION;
	// Puts in what is pressed and takes out what is released, for key codes and gamepad buttons
	// alike.
	const auto note = [event](auto &held, auto what) {
		if (event->is_pressed()) {
			held.insert(what);
		} else {
			held.erase(what);
		}
	};
	if (const InputEventKey *key = Object::cast_to<InputEventKey>(event)) {
		// A key is kept twice, by what it means in the keyboard layout and by where it sits on the
		// board, as the two are asked for separately.
		note(keys_pressed, key->get_keycode());
		note(physical_keys_pressed, key->get_physical_keycode());
	} else if (const InputEventMouseButton *button = Object::cast_to<InputEventMouseButton>(event)) {
		const int64_t mask = mask_of(button->get_button_index());
		mouse_button_mask =
				event->is_pressed() ? int64_t(mouse_button_mask) | mask : int64_t(mouse_button_mask) & ~mask;
		mouse_position = button->get_global_position();
	} else if (const InputEventMouseMotion *motion = Object::cast_to<InputEventMouseMotion>(event)) {
		// A captured pointer stays where it is.
		if (mouse_mode != MOUSE_MODE_CAPTURED) {
			mouse_position = motion->get_global_position();
		}
	} else if (const InputEventJoypadButton *pad_button = Object::cast_to<InputEventJoypadButton>(event)) {
		note(joypads[event->get_device()].buttons, pad_button->get_button_index());
	} else if (const InputEventJoypadMotion *stick = Object::cast_to<InputEventJoypadMotion>(event)) {
		// Makes an entry for the device if it has none yet, as the buttons above do.
		joypads[event->get_device()].axes[stick->get_axis()] = stick->get_axis_value();
	}
	// An emulated event is never emulated in turn. With both settings on, a touch would otherwise
	// make a click, which would make a touch, without end.
	if (!is_emulated) {
		// What is emulated goes through the whole of take_in(), right up to the window, before the
		// event it stems from gets there.
		emulate_mouse(event);
		emulate_touch(event);
	}
	update_actions(event);

	SceneTree *tree = SceneTree::get_singleton();
	// Without a tree the state above is still kept up to date; the event just isn't handed on.
	if (tree && tree->get_root()->is_inside_tree()) {
		tree->get_root()->push_input(p_event);
	}
}

// The first finger is a mouse as well.
void Input::emulate_mouse(const InputEvent *p_event) {
	if (!emulate_mouse_from_touch) {
		return;
	}
	if (const InputEventScreenTouch *touch = Object::cast_to<InputEventScreenTouch>(p_event)) {
		// -1 means that no finger leads. If finger 0 is down, a press by finger 1 is passed over,
		// and so is its release. When finger 0 lifts, finger 1 doesn't take over; the next finger
		// to come down does.
		const bool leads = touch->is_pressed() ? finger_as_mouse == -1 : finger_as_mouse == touch->get_index();
		if (!leads) {
			return;
		}
		finger_as_mouse = touch->is_pressed() ? touch->get_index() : -1;
		Ref<InputEventMouseButton> button;
		button.instantiate();
		// This mark is what take_in() knows an emulated event by.
		button->set_device(InputEvent::DEVICE_ID_EMULATION);
		button->set_position(touch->get_position());
		button->set_global_position(touch->get_position());
		button->set_button_index(MOUSE_BUTTON_LEFT);
		button->set_pressed(touch->is_pressed());
		button->set_canceled(touch->is_canceled());
		button->set_double_click(touch->is_double_tap());
		// The mask tells what is held after the event, so a release carries none.
		button->set_button_mask(touch->is_pressed() ? MOUSE_BUTTON_MASK_LEFT : MouseButtonMask(0));
		take_in(button);
	} else if (const InputEventScreenDrag *drag = Object::cast_to<InputEventScreenDrag>(p_event)) {
		if (drag->get_index() != finger_as_mouse) {
			return;
		}
		Ref<InputEventMouseMotion> motion;
		motion.instantiate();
		motion->set_device(InputEvent::DEVICE_ID_EMULATION);
		motion->set_position(drag->get_position());
		motion->set_global_position(drag->get_position());
		motion->set_relative(drag->get_relative());
		motion->set_screen_relative(drag->get_screen_relative());
		motion->set_velocity(drag->get_velocity());
		// A finger that drags is down, so the left button is held all the while.
		motion->set_button_mask(MOUSE_BUTTON_MASK_LEFT);
		take_in(motion);
	}
}

// And the left button a finger, where the project wants it.
void Input::emulate_touch(const InputEvent *p_event) {
	if (!emulate_touch_from_mouse) {
		return;
	}
	if (const InputEventMouseButton *button = Object::cast_to<InputEventMouseButton>(p_event)) {
		if (button->get_button_index() != MOUSE_BUTTON_LEFT) {
			return;
		}
		Ref<InputEventScreenTouch> touch;
		touch.instantiate();
		touch->set_device(InputEvent::DEVICE_ID_EMULATION);
		touch->set_position(button->get_position());
		touch->set_pressed(button->is_pressed());
		touch->set_canceled(button->is_canceled());
		touch->set_double_tap(button->is_double_click());
		take_in(touch);
	} else if (const InputEventMouseMotion *motion = Object::cast_to<InputEventMouseMotion>(p_event)) {
		// Moving the mouse with the left button up is no drag, as no finger would be touching.
		if (!BitField<MouseButtonMask>(motion->get_button_mask()).has_flag(MOUSE_BUTTON_MASK_LEFT)) {
			return;
		}
		Ref<InputEventScreenDrag> drag;
		drag.instantiate();
		drag->set_device(InputEvent::DEVICE_ID_EMULATION);
		drag->set_position(motion->get_position());
		drag->set_relative(motion->get_relative());
		drag->set_screen_relative(motion->get_screen_relative());
		drag->set_velocity(motion->get_velocity());
		take_in(drag);
	}
}

// Actions.

void Input::update_actions(const InputEvent *p_event) {
	const InputMap *map = InputMap::get_singleton();
	for (const KeyValue<StringName, InputMap::Action> &entry : map->get_action_map()) {
		InputEvent::Match match;
		int index = 0;
		if (!map->match(p_event, entry.key, false, match, &index)) {
			continue;
		}
		ActionState &state = action_states[entry.key];
		// Kept by device and by which of the action's inputs matched. With two keys bound to one
		// action, letting go of one leaves the other holding it.
		state.drives[{ p_event->get_device(), index }] = match;
		// A release from a device also ends what action_press() began.
		if (!match.pressed) {
			state.pressed_by_code = {};
		}
		// This overwrites match, so it has to come after the result was stored and looked at. It
		// is the latest matching event that decides whether the action counts as exact.
		state.exact = map->match(p_event, entry.key, true, match);
		sum_up(state);
	}
}

// The strongest counts. A press or release is seen by the process frame that runs, or comes next, and by the next
// physics frame.
void Input::sum_up(ActionState &r_state) {
	const bool was_pressed = r_state.now.pressed;
	// Begins with what code has pressed, then lets the devices add to it: a stick at 0.4 together
	// with a key at 1 gives 1.
	r_state.now = r_state.pressed_by_code;
	for (const auto &drive : r_state.drives) {
		r_state.now.pressed = r_state.now.pressed || drive.second.pressed;
		r_state.now.strength = MAX(r_state.now.strength, drive.second.strength);
		r_state.now.raw_strength = MAX(r_state.now.raw_strength, drive.second.raw_strength);
	}
	// A change alone is stamped, so a second key pressed while the first holds the action isn't a
	// new press.
	if (r_state.now.pressed != was_pressed) {
		Frames &when = was_pressed ? r_state.released : r_state.pressed;
		// One more than the current count: a press that arrives at physics frame 41 is seen as new
		// in frame 42, while in process frames it is seen under the present number.
		when.physics = Engine::get_singleton()->get_physics_frames() + 1;
		when.process = Engine::get_singleton()->get_process_frames();
	}
}

const Input::ActionState *Input::state_of(const StringName &p_action, bool p_exact_match) const {
	ERR_FAIL_COND_V_MSG(!InputMap::get_singleton()->has_action(p_action), nullptr,
			vformat("The InputMap action \"%s\" doesn't exist.", p_action));
	const ActionState *state = action_states.getptr(p_action);
	// Null also for an action that had no input yet, and for an inexact one when exactness is
	// asked for. The callers read null as not pressed and as strength 0.
	return state && (!p_exact_match || state->exact) ? state : nullptr;
}

bool Input::Frames::is_now() const {
	const Engine *engine = Engine::get_singleton();
	// Which counter is compared depends on where the question comes from, so physics and process
	// code each get to see a press in a frame of their own.
	return engine->is_in_physics_frame() ? physics == engine->get_physics_frames()
										 : process == engine->get_process_frames();
}

bool Input::is_action_pressed(const StringName &p_action, bool p_exact_match) const {
	const ActionState *state = state_of(p_action, p_exact_match);
	return state && state->now.pressed;
}

bool Input::is_action_just_pressed(const StringName &p_action, bool p_exact_match) const {
	const ActionState *state = state_of(p_action, p_exact_match);
	return state && state->pressed.is_now();
}

bool Input::is_action_just_released(const StringName &p_action, bool p_exact_match) const {
	const ActionState *state = state_of(p_action, p_exact_match);
	return state && state->released.is_now();
}

double Input::get_action_strength(const StringName &p_action, bool p_exact_match) const {
	const ActionState *state = state_of(p_action, p_exact_match);
	return state ? float(state->now.strength) : 0.0;
}

double Input::get_action_raw_strength(const StringName &p_action, bool p_exact_match) const {
	const ActionState *state = state_of(p_action, p_exact_match);
	return state ? float(state->now.raw_strength) : 0.0;
}

double Input::get_axis(const StringName &p_negative_action, const StringName &p_positive_action) const {
	// From -1 to 1; both pressed fully cancel out to 0.
	return get_action_strength(p_positive_action) - get_action_strength(p_negative_action);
}

Vector2 Input::get_vector(const StringName &p_negative_x, const StringName &p_positive_x,
		const StringName &p_negative_y, const StringName &p_positive_y, double p_deadzone) const {
	// Raw strengths, because the deadzone is applied below to the length of the whole vector.
	// Applied to the actions one by one, it would bend slanted directions towards the axes.
	const Vector2 push(get_action_raw_strength(p_positive_x) - get_action_raw_strength(p_negative_x),
			get_action_raw_strength(p_positive_y) - get_action_raw_strength(p_negative_y));
	double deadzone = p_deadzone;
	// A negative deadzone, the default, asks for the average of the four actions' own.
	if (deadzone < 0) {
		InputMap *map = InputMap::get_singleton();
		deadzone = 0.25 *
				(map->action_get_deadzone(p_positive_x) + map->action_get_deadzone(p_negative_x) +
						map->action_get_deadzone(p_positive_y) + map->action_get_deadzone(p_negative_y));
	}
	const real_t length = push.length();
	// With no push at all this returns as well, before the length is divided by.
	if (length <= deadzone) {
		return Vector2();
	}
	// Stretches what is left beyond the deadzone to the full range, so there is no jump at its
	// edge: with a deadzone of 0.2, a length of 0.6 becomes 0.4 / 0.8 = 0.5. Beyond 1 it is cut to
	// 1, so (1, 1) becomes about (0.71, 0.71).
	return length > 1 ? push / length : push * real_t((length - deadzone) / (1 - deadzone) / length);
}

void Input::action_press(const StringName &p_action, double p_strength) {
	ERR_FAIL_COND_MSG(!InputMap::get_singleton()->has_action(p_action),
			vformat("The InputMap action \"%s\" doesn't exist.", p_action));
	ActionState &state = action_states[p_action];
	const double strength = CLAMP(p_strength, 0.0, 1.0);
	// What code presses has no modifiers to differ in, so it is found by exact questions too.
	state.exact = true;
	// Counts as pressed even at strength 0.
	state.pressed_by_code = { true, strength, strength };
	sum_up(state);
}

void Input::action_release(const StringName &p_action) {
	ERR_FAIL_COND_MSG(!InputMap::get_singleton()->has_action(p_action),
			vformat("The InputMap action \"%s\" doesn't exist.", p_action));
	ActionState &state = action_states[p_action];
	state.exact = true;
	state.pressed_by_code = {};
	// Drops the devices as well, so a key that is still held down no longer counts until it sends
	// another matching event.
	state.drives.clear();
	sum_up(state);
}

void Input::release_pressed_events() {
	// Goes first; otherwise presses still waiting in the buffer would be taken in after everything
	// had been let go.
	flush_buffered_events();
	keys_pressed.clear();
	physical_keys_pressed.clear();
	for (auto &pad : joypads) {
		pad.second.buttons.clear();
		pad.second.axes.clear();
	}
	for (KeyValue<StringName, ActionState> &entry : action_states) {
		if (entry.value.now.pressed) {
			// Going through action_release() stamps the release, so is_action_just_released()
			// notices it. It looks up an entry that is already there, so the map doesn't grow
			// during the loop.
			action_release(entry.key);
		}
	}
}

// The mouse.

bool Input::is_mouse_button_pressed(MouseButton p_button) const {
	return mouse_button_mask.has_flag(mask_of(p_button));
}

void Input::set_mouse_mode(MouseMode p_mode) {
	ERR_FAIL_INDEX(int(p_mode), 5);
	// take_in() reads this to hold the position still while the pointer is captured.
	mouse_mode = p_mode;
}

void Input::warp_mouse(const Vector2 &p_position) {
	Ref<InputEventMouseMotion> motion;
	motion.instantiate();
	motion->set_position(p_position);
	motion->set_global_position(p_position);
	// Worked out before mouse_position is overwritten: from (10, 10) to (30, 15) gives (20, 5).
	motion->set_relative(p_position - mouse_position);
	motion->set_screen_relative(p_position - mouse_position);
	motion->set_button_mask(mouse_button_mask);
	// Set at once, since the motion may wait in the buffer, and take_in() wouldn't set it while
	// the pointer is captured.
	mouse_position = p_position;
	parse_input_event(motion);
}

void Input::set_custom_mouse_cursor(const Ref<Resource> &p_image, CursorShape p_shape, const Vector2 &p_hotspot) {
	ERR_FAIL_INDEX(p_shape, CURSOR_MAX);
	custom_cursors[p_shape] = p_image;
}

// Gamepads and phones.

void Input::joy_connection_changed(int32_t p_device, bool p_connected, const String &p_name) {
	if (p_connected) {
		joypads[p_device].is_connected = true;
		joypads[p_device].name = p_name;
	} else {
		// Held buttons, axes and vibration go with the entry.
		joypads.erase(p_device);
		for (KeyValue<StringName, ActionState> &entry : action_states) {
			auto &drives = entry.value.drives;
			// The drives are sorted by device, then by index, so this range is all that belongs to
			// one device: for device 1 it takes {1, 0} and {1, 3} but leaves {2, 0}.
			drives.erase(drives.lower_bound({ p_device, 0 }), drives.lower_bound({ p_device + 1, 0 }));
			// An action that just this gamepad held is released here, with its frames stamped.
			sum_up(entry.value);
		}
	}
	// Comes last, so listeners who ask for the connected gamepads get the new list.
	emit_signal(SNAME("joy_connection_changed"), p_device, p_connected);
}

TypedArray<int> Input::get_connected_joypads() {
	TypedArray<int> devices;
	for (const auto &pad : joypads) {
		// An entry may also come from take_in(), for a device whose connection was never reported.
		if (pad.second.is_connected) {
			devices.push_back(pad.first);
		}
	}
	return devices;
}

String Input::get_joy_name(int32_t p_device) {
	const auto pad = joypads.find(p_device);
	return pad == joypads.end() ? String() : pad->second.name;
}

bool Input::is_joy_button_pressed(int32_t p_device, JoyButton p_button) const {
	// Looked up with find() so that asking about an unknown device doesn't make an entry for it.
	const auto pad = joypads.find(p_device);
	return pad != joypads.end() && pad->second.buttons.count(p_button) != 0;
}

double Input::get_joy_axis(int32_t p_device, JoyAxis p_axis) const {
	const auto pad = joypads.find(p_device);
	if (pad == joypads.end()) {
		return 0.0;
	}
	const auto axis = pad->second.axes.find(p_axis);
	// An axis that hasn't moved yet has no entry and counts as centred.
	return axis == pad->second.axes.end() ? 0.0 : axis->second;
}

void Input::start_joy_vibration(
		int32_t p_device, double p_weak_magnitude, double p_strong_magnitude, double p_duration) {
	const auto pad = joypads.find(p_device);
	// Strengths outside 0 to 1 are refused, not clamped, and a vibration already running goes on.
	if (pad == joypads.end() || p_weak_magnitude < 0 || p_weak_magnitude > 1 || p_strong_magnitude < 0 ||
			p_strong_magnitude > 1) {
		return;
	}
	// Without a duration it goes on until it is stopped.
	pad->second.vibration = { p_weak_magnitude, p_strong_magnitude, p_duration > 0 ? p_duration : Math::INF };
}

void Input::stop_joy_vibration(int32_t p_device) {
	const auto pad = joypads.find(p_device);
	if (pad != joypads.end()) {
		pad->second.vibration = {};
	}
}

Vector2 Input::get_joy_vibration_strength(int32_t p_device) {
	const auto pad = joypads.find(p_device);
	// The weak motor is x, the strong one y.
	return pad == joypads.end() ? Vector2() : Vector2(pad->second.vibration.weak, pad->second.vibration.strong);
}

void Input::vibrate_handheld(int32_t p_duration_ms, double p_amplitude) {
	// The phone's own strength, when none is given.
	const double strength = p_amplitude < 0 ? 1.0 : p_amplitude;
	// Milliseconds become seconds, as advance() counts in those: 500 gives 0.5.
	handheld = { strength, strength, p_duration_ms / 1000.0 };
}

void Input::advance(double p_delta) {
	const auto run_on = [p_delta](Vibration &vibration) {
		// Infinity less any delta is still infinity, so a vibration without a duration lasts until
		// stop_joy_vibration(). One of 0.5 seconds in steps of 0.2 falls to 0.3, 0.1 and then
		// below 0, where its strengths are cleared too.
		vibration.seconds_left -= p_delta;
		if (vibration.seconds_left <= 0) {
			vibration = {};
		}
	};
	for (auto &pad : joypads) {
		run_on(pad.second.vibration);
	}
	run_on(handheld);
}

bool Input::is_anything_pressed() const {
	for (const auto &pad : joypads) {
		if (!pad.second.buttons.empty()) {
			return true;
		}
	}
	// Needed beside the buttons and keys, since action_press() or a stick may hold an action with
	// none of them down.
	for (const KeyValue<StringName, ActionState> &entry : action_states) {
		if (entry.value.now.pressed) {
			return true;
		}
	}
	return !keys_pressed.empty() || !physical_keys_pressed.empty() || !mouse_button_mask.is_empty();
}

void Input::_bind_methods() {
	ClassDB::bind_method(D_METHOD("parse_input_event", "event"), &Input::parse_input_event);
	ClassDB::bind_method(D_METHOD("flush_buffered_events"), &Input::flush_buffered_events);
	ClassDB::bind_method(D_METHOD("set_use_accumulated_input", "enable"), &Input::set_use_accumulated_input);
	ClassDB::bind_method(D_METHOD("is_using_accumulated_input"), &Input::is_using_accumulated_input);
	ClassDB::bind_method(D_METHOD("is_anything_pressed"), &Input::is_anything_pressed);
	ClassDB::bind_method(D_METHOD("is_key_pressed", "keycode"), &Input::is_key_pressed);
	ClassDB::bind_method(D_METHOD("is_physical_key_pressed", "keycode"), &Input::is_physical_key_pressed);
	ClassDB::bind_method(D_METHOD("is_mouse_button_pressed", "button"), &Input::is_mouse_button_pressed);
	ClassDB::bind_method(D_METHOD("get_mouse_button_mask"), &Input::get_mouse_button_mask);
	ClassDB::bind_method(D_METHOD("is_joy_button_pressed", "device", "button"), &Input::is_joy_button_pressed);
	ClassDB::bind_method(D_METHOD("get_joy_axis", "device", "axis"), &Input::get_joy_axis);
	ClassDB::bind_method(D_METHOD("get_joy_name", "device"), &Input::get_joy_name);
	ClassDB::bind_method(D_METHOD("get_connected_joypads"), &Input::get_connected_joypads);
	// Defaults belong to the last arguments, so this 0 is the duration, and a vibration started
	// without one goes on until it is stopped.
	ClassDB::bind_method(D_METHOD("start_joy_vibration", "device", "weak_magnitude", "strong_magnitude", "duration"),
			&Input::start_joy_vibration, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("stop_joy_vibration", "device"), &Input::stop_joy_vibration);
	ClassDB::bind_method(D_METHOD("get_joy_vibration_strength", "device"), &Input::get_joy_vibration_strength);
	// 500 is for the duration and -1.0 for the amplitude, which vibrate_handheld() turns into full
	// strength.
	ClassDB::bind_method(D_METHOD("vibrate_handheld", "duration_ms", "amplitude"), &Input::vibrate_handheld,
			DEFVAL(500), DEFVAL(-1.0));
	ClassDB::bind_method(
			D_METHOD("is_action_pressed", "action", "exact_match"), &Input::is_action_pressed, DEFVAL(false));
	ClassDB::bind_method(
			D_METHOD("is_action_just_pressed", "action", "exact_match"), &Input::is_action_just_pressed, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("is_action_just_released", "action", "exact_match"), &Input::is_action_just_released,
			DEFVAL(false));
	ClassDB::bind_method(
			D_METHOD("get_action_strength", "action", "exact_match"), &Input::get_action_strength, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_action_raw_strength", "action", "exact_match"), &Input::get_action_raw_strength,
			DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_axis", "negative_action", "positive_action"), &Input::get_axis);
	// The negative default makes get_vector() use the actions' own deadzones.
	ClassDB::bind_method(D_METHOD("get_vector", "negative_x", "positive_x", "negative_y", "positive_y", "deadzone"),
			&Input::get_vector, DEFVAL(-1.0));
	ClassDB::bind_method(D_METHOD("action_press", "action", "strength"), &Input::action_press, DEFVAL(1.0));
	ClassDB::bind_method(D_METHOD("action_release", "action"), &Input::action_release);
	ClassDB::bind_method(D_METHOD("get_accelerometer"), &Input::get_accelerometer);
	ClassDB::bind_method(D_METHOD("set_accelerometer", "value"), &Input::set_accelerometer);
	ClassDB::bind_method(D_METHOD("get_gravity"), &Input::get_gravity);
	ClassDB::bind_method(D_METHOD("set_gravity", "value"), &Input::set_gravity);
	ClassDB::bind_method(D_METHOD("get_gyroscope"), &Input::get_gyroscope);
	ClassDB::bind_method(D_METHOD("set_gyroscope", "value"), &Input::set_gyroscope);
	ClassDB::bind_method(D_METHOD("get_magnetometer"), &Input::get_magnetometer);
	ClassDB::bind_method(D_METHOD("set_magnetometer", "value"), &Input::set_magnetometer);
	ClassDB::bind_method(D_METHOD("set_mouse_mode", "mode"), &Input::set_mouse_mode);
	ClassDB::bind_method(D_METHOD("get_mouse_mode"), &Input::get_mouse_mode);
	ClassDB::bind_method(D_METHOD("warp_mouse", "position"), &Input::warp_mouse);
	// The shape defaults to the arrow and the hotspot to the image's corner.
	ClassDB::bind_method(D_METHOD("set_custom_mouse_cursor", "image", "shape", "hotspot"),
			&Input::set_custom_mouse_cursor, DEFVAL(CURSOR_ARROW), DEFVAL(Vector2()));

	ADD_PROPERTY(PropertyInfo(Variant::INT, "mouse_mode"), "set_mouse_mode", "get_mouse_mode");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "use_accumulated_input"), "set_use_accumulated_input",
			"is_using_accumulated_input");

	ADD_SIGNAL(MethodInfo(
			"joy_connection_changed", PropertyInfo(Variant::INT, "device"), PropertyInfo(Variant::BOOL, "connected")));

	BIND_ENUM_CONSTANT(MOUSE_MODE_VISIBLE);
	BIND_ENUM_CONSTANT(MOUSE_MODE_HIDDEN);
	BIND_ENUM_CONSTANT(MOUSE_MODE_CAPTURED);
	BIND_ENUM_CONSTANT(MOUSE_MODE_CONFINED);
	BIND_ENUM_CONSTANT(MOUSE_MODE_CONFINED_HIDDEN);
	BIND_ENUM_CONSTANT(CURSOR_ARROW);
}

} // namespace godot
