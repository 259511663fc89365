/*
 * Tells whether an incoming event drives a named action, compares events with each other,
 * describes them as text and copies them into another coordinate space. Questions about an action
 * go through find_match to the InputMap, which fills a Match with the pressed state and strengths.
 * For a single pair, drives is called on the event an action lists and given the incoming one,
 * while is_match compares two events without producing a Match. xformed_by gives a moved event,
 * and accumulate folds a later motion into an earlier one. The binding methods at the end expose
 * the classes to scripts.
 */
#include <godot_cpp/classes/input_event.hpp>

#include <input/key_names.hpp>

#include <godot_cpp/classes/input_event_action.hpp>
#include <godot_cpp/classes/input_event_joypad_button.hpp>
#include <godot_cpp/classes/input_event_joypad_motion.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/input_event_screen_drag.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/core/math.hpp>

// All kinds of events: how each drives an action, and how it looks from another place.

namespace godot {

// Any event.

static bool find_match(
		const InputEvent *p_event, const StringName &p_action, bool p_exact_match, InputEvent::Match &r_match) {
	// The question methods below share this one lookup, so they agree on what belongs to an
	// action. They read r_match only after a true result.
	return InputMap::get_singleton()->match(p_event, p_action, p_exact_match, r_match);
}

// True for a press and a release alike, since the Match is thrown away and only the fact that one
// was found counts.
bool InputEvent::is_action(const StringName &p_action, bool p_exact_match) const {
	Match match;
	return find_match(this, p_action, p_exact_match, match);
}

bool InputEvent::is_action_pressed(const StringName &p_action, bool p_allow_echo, bool p_exact_match) const {
	Match match;
	// The order matters: match.pressed is read only once a match was found. Echoes, the repeats of
	// a held key, are turned away unless the caller allows them, so a held key triggers once by
	// default.
	return find_match(this, p_action, p_exact_match, match) && match.pressed && (p_allow_echo || !is_echo());
}

// An event that has nothing to do with the action is neither pressed nor released, so this is not
// the plain opposite of is_action_pressed. A false from both can mean no match, or an echo that
// was not allowed.
bool InputEvent::is_action_released(const StringName &p_action, bool p_exact_match) const {
	Match match;
	return find_match(this, p_action, p_exact_match, match) && !match.pressed;
}

// Gives the strength after the dead zone, not raw_strength. Zero stands both for no match and for
// a matched release, so use is_action_released to tell them apart.
double InputEvent::get_action_strength(const StringName &p_action, bool p_exact_match) const {
	Match match;
	return find_match(this, p_action, p_exact_match, match) ? match.strength : 0.0;
}

// The default for kinds that have no place on screen: nothing changes, so the very same object is
// handed back and not a copy. The cast is needed because a Ref holds a pointer to a non-const
// object. Changing the result may therefore change the original event.
Ref<InputEvent> InputEvent::xformed_by(const Transform2D &p_xform, const Vector2 &p_local_ofs) const {
	return const_cast<InputEvent *>(this);
}

// For inputs that are either down or up: down gives a strength and raw strength of 1.0, up gives
// 0.0 for both.
static InputEvent::Match all_or_nothing(bool p_pressed) {
	return { p_pressed, p_pressed ? 1.0 : 0.0, p_pressed ? 1.0 : 0.0 };
}

// Keys held beside another key or a button.

BitField<KeyModifierMask> InputEventWithModifiers::get_modifiers_mask() const {
	BitField<KeyModifierMask> mask;
	// Ctrl is asked for through its getter, while the other three are read from their fields. Both
	// modifiers_match and the exact comparisons in is_match rest on this mask.
	if (is_ctrl_pressed()) {
		mask.set_flag(KEY_MASK_CTRL);
	}
	if (shift) {
		mask.set_flag(KEY_MASK_SHIFT);
	}
	if (alt) {
		mask.set_flag(KEY_MASK_ALT);
	}
	if (meta) {
		mask.set_flag(KEY_MASK_META);
	}
	return mask;
}

// What an action lists must be held; more may be, unless the match has to be exact.
bool InputEventWithModifiers::modifiers_match(const InputEventWithModifiers *p_event, bool p_exact_match) const {
	const int64_t wanted = get_modifiers_mask();
	const int64_t held = p_event->get_modifiers_mask();
	// Here this object is the listed event and p_event the incoming one. If Ctrl is wanted and
	// Ctrl+Shift is held, wanted & held gives Ctrl again, so it matches, but not exactly. Without
	// an exact match a release passes whatever is held: letting go of Ctrl before the key must
	// still release the action, or it would stay stuck as pressed. An exact match demands equal
	// masks even on release.
	return p_exact_match ? wanted == held : !p_event->is_pressed() || (wanted & held) == wanted;
}

// A prefix for the name that follows, each part ending in its own plus sign, always in the order
// Ctrl, Shift, Alt, Meta. With Ctrl and Alt held it gives "Ctrl+Alt+", and with none held it is
// empty.
String InputEventWithModifiers::modifiers_text() const {
	return String(is_ctrl_pressed() ? "Ctrl+" : "") + (shift ? "Shift+" : "") + (alt ? "Alt+" : "") +
			(meta ? "Meta+" : "");
}

// Keys.

bool InputEventKey::is_same_key(const InputEventKey *p_key) const {
	// The first code set on this event, in the order keycode, physical_keycode, key_label, alone
	// decides which field is compared. An event with only a physical_keycode thus matches by that
	// field, whatever keycode the other one carries. The test is not symmetric, so swapping the
	// two events can change the answer.
	if (keycode != KEY_NONE) {
		return keycode == p_key->keycode;
	}
	if (physical_keycode != KEY_NONE) {
		return physical_keycode == p_key->physical_keycode;
	}
	// An event with none of the three codes set matches nothing, not even another unset one.
	// Without the first check two empty labels would count as the same key.
	return key_label != KEY_NONE && key_label == p_key->key_label;
}

// The dead zone plays no part for a key. On false r_match is left as it was, which holds for each
// of the drives methods here.
bool InputEventKey::drives(const InputEvent *p_event, bool p_exact_match, double p_deadzone, Match &r_match) const {
	const InputEventKey *key = Object::cast_to<InputEventKey>(p_event);
	if (!key || !is_same_key(key) || !modifiers_match(key, p_exact_match)) {
		return false;
	}
	r_match = all_or_nothing(key->is_pressed());
	return true;
}

// Stricter or looser than drives: exact wants equal modifiers, while otherwise modifiers are
// ignored altogether, even on a press. Whether either key is down is not compared. An empty
// reference casts to null and gives false.
bool InputEventKey::is_match(const Ref<InputEvent> &p_event, bool p_exact_match) const {
	const InputEventKey *key = Object::cast_to<InputEventKey>(p_event.ptr());
	return key && is_same_key(key) &&
			(!p_exact_match || int64_t(get_modifiers_mask()) == int64_t(key->get_modifiers_mask()));
}

// Looks at the codes in the same order as is_same_key, so the text names the code that matching
// would use. The ending tells which kind of code it is, and a plain keycode has none. An event
// without a code shows no modifiers either.
String InputEventKey::as_text() const {
	if (keycode != KEY_NONE) {
		return modifiers_text() + key_name(keycode);
	}
	if (physical_keycode != KEY_NONE) {
		return modifiers_text() + key_name(physical_keycode) + " - Physical";
	}
	return key_label == KEY_NONE ? String("(Unset)") : modifiers_text() + key_name(key_label) + " - Unicode";
}

// The mouse.

void InputEventMouse::copy_from(
		const InputEventMouse *p_event, const Transform2D &p_xform, const Vector2 &p_local_ofs) {
	set_device(p_event->get_device());
	set_window_id(p_event->get_window_id());
	set_ctrl_pressed(p_event->is_ctrl_pressed());
	set_shift_pressed(p_event->is_shift_pressed());
	set_alt_pressed(p_event->is_alt_pressed());
	set_meta_pressed(p_event->is_meta_pressed());
	button_mask = p_event->button_mask;
	// The offset is added before the transform, so it is in the space of the original event. With
	// a pure scale of 2, an offset of (10, 0) and a position of (5, 5), the result is (30, 10).
	// The global position below is deliberately left untransformed.
	position = p_xform.xform(p_event->position + p_local_ofs);
	global_position = p_event->global_position;
}

// The button index has to be equal and the modifiers follow the same rules as for keys, so
// releasing the button still ends the action after a modifier was let go, unless the match is
// exact.
bool InputEventMouseButton::drives(
		const InputEvent *p_event, bool p_exact_match, double p_deadzone, Match &r_match) const {
	const InputEventMouseButton *button = Object::cast_to<InputEventMouseButton>(p_event);
	if (!button || button_index != button->button_index || !modifiers_match(button, p_exact_match)) {
		return false;
	}
	r_match = all_or_nothing(button->is_pressed());
	return true;
}

// As with keys, modifiers count only in an exact comparison. Pressed state, position and double
// click are not looked at.
bool InputEventMouseButton::is_match(const Ref<InputEvent> &p_event, bool p_exact_match) const {
	const InputEventMouseButton *button = Object::cast_to<InputEventMouseButton>(p_event.ptr());
	return button && button_index == button->button_index &&
			(!p_exact_match || int64_t(get_modifiers_mask()) == int64_t(button->get_modifiers_mask()));
}

// Builds a new event and leaves this one alone, so the same event can be seen from several places.
// copy_from brings over what the mouse events share, and the button's own fields follow one by
// one. A field added to the class must be copied here too, or it is lost on the way.
Ref<InputEvent> InputEventMouseButton::xformed_by(const Transform2D &p_xform, const Vector2 &p_local_ofs) const {
	Ref<InputEventMouseButton> seen;
	seen.instantiate();
	seen->copy_from(this, p_xform, p_local_ofs);
	seen->pressed = pressed;
	seen->canceled = canceled;
	seen->button_index = button_index;
	seen->factor = factor;
	seen->double_click = double_click;
	return seen;
}

String InputEventMouseButton::as_text() const {
	static const char *const names[] = { "Left Mouse Button", "Right Mouse Button", "Middle Mouse Button",
		"Mouse Wheel Up", "Mouse Wheel Down", "Mouse Wheel Left", "Mouse Wheel Right", "Mouse Thumb Button 1",
		"Mouse Thumb Button 2" };
	const int number = button_index;
	// The table starts at 0 and the button numbers at 1, hence the minus one: 1 is the left button
	// and 9 the second thumb button. Numbers outside 1 to 9 never reach the table, so 10 reads
	// "Button #10".
	return modifiers_text() + (number >= 1 && number <= 9 ? String(names[number - 1]) : vformat("Button #%d", number)) +
			(double_click ? " (Double Click)" : "");
}

// Moves of the same mouse within a frame are one move.
bool InputEventMouseMotion::accumulate(const Ref<InputEvent> &p_with_event) {
	const InputEventMouseMotion *later = Object::cast_to<InputEventMouseMotion>(p_with_event.ptr());
	// Both moves must come from the same device and window with the same buttons and modifiers
	// held. Otherwise merging would hide a change of state halfway. A refusal leaves this event
	// untouched, so the caller can keep the two apart.
	if (!later || get_device() != later->get_device() || get_window_id() != later->get_window_id() ||
			int64_t(get_button_mask()) != int64_t(later->get_button_mask()) ||
			int64_t(get_modifiers_mask()) != int64_t(later->get_modifiers_mask())) {
		return false;
	}
	// Where the mouse is and how fast it goes are taken from the later event, while the distances
	// add up. Moves of (3, 0) and (2, 1) become one of (5, 1). The argument must be the later of
	// the two, or the position would jump back.
	set_position(later->get_position());
	set_global_position(later->get_global_position());
	velocity = later->velocity;
	relative += later->relative;
	screen_relative += later->screen_relative;
	return true;
}

Ref<InputEvent> InputEventMouseMotion::xformed_by(const Transform2D &p_xform, const Vector2 &p_local_ofs) const {
	Ref<InputEventMouseMotion> seen;
	seen.instantiate();
	seen->copy_from(this, p_xform, p_local_ofs);
	// Distances and speeds are directions, not places, so only the basis is applied, without the
	// origin or the local offset. With a scale of 2 and an origin of (100, 0), a move of (3, 0)
	// becomes (6, 0) and not (106, 0). The screen distance stays as it is.
	seen->relative = p_xform.basis_xform(relative);
	seen->screen_relative = screen_relative;
	seen->velocity = p_xform.basis_xform(velocity);
	return seen;
}

// Gamepads.

bool InputEventJoypadButton::drives(
		const InputEvent *p_event, bool p_exact_match, double p_deadzone, Match &r_match) const {
	const InputEventJoypadButton *button = Object::cast_to<InputEventJoypadButton>(p_event);
	if (!button || button_index != button->button_index) {
		return false;
	}
	// The strength comes from the pressed state alone, so a half-pressed button with some pressure
	// still gives 1.0 once it counts as pressed. Modifiers and the dead zone have no part in it.
	r_match = all_or_nothing(button->is_pressed());
	return true;
}

// The exact flag makes no difference here, since the button index is all there is to compare.
bool InputEventJoypadButton::is_match(const Ref<InputEvent> &p_event, bool p_exact_match) const {
	const InputEventJoypadButton *button = Object::cast_to<InputEventJoypadButton>(p_event.ptr());
	return button && button_index == button->button_index;
}

String InputEventJoypadButton::as_text() const {
	return vformat("Joypad Button %d", int64_t(button_index));
}

// Pressed is worked out anew on each change of the value, so the two stay in step as long as the
// value is set through here. Both -0.5 and 0.5 count as pressed, 0.49 does not.
void InputEventJoypadMotion::set_axis_value(double p_axis_value) {
	axis_value = p_axis_value;
	// A stick counts as pressed from half its way on; an action has a dead zone of its own.
	pressed = Math::abs(axis_value) >= 0.5;
}

// The listed event says which way the stick has to go.
bool InputEventJoypadMotion::drives(
		const InputEvent *p_event, bool p_exact_match, double p_deadzone, Match &r_match) const {
	const InputEventJoypadMotion *motion = Object::cast_to<InputEventJoypadMotion>(p_event);
	if (!motion || axis != motion->axis) {
		return false;
	}
	// Only the signs are compared, so the size of the listed value does not matter, and a listed 0
	// stands for the positive way. A stick at rest has no way of its own and is let through for
	// both, as 0 would otherwise read as positive.
	const bool this_way = (axis_value < 0) == (motion->axis_value < 0) || motion->axis_value == 0;
	const double push = Math::abs(motion->axis_value);
	r_match.pressed = this_way && push >= p_deadzone;
	// The raw strength ignores the dead zone: a push of 0.1 the right way with a dead zone of 0.2
	// is not pressed, yet still reports 0.1.
	r_match.raw_strength = this_way ? push : 0.0;
	r_match.strength = 0.0;
	if (r_match.pressed) {
		// What lies beyond the dead zone is stretched over the full range, so strength starts at 0
		// and not with a jump. With a dead zone of 0.2, a push of 0.6 gives (0.6 - 0.2) / 0.8 =
		// 0.5. A dead zone of 1.0 or more is handled first, since it would divide by zero or turn
		// the sign.
		r_match.strength = p_deadzone >= 1.0 ? 1.0 : CLAMP((push - p_deadzone) / (1.0 - p_deadzone), 0.0, 1.0);
	}
	// The axis belongs to the action even when the stick goes the other way or is inside the dead
	// zone. Such an event then counts as a release, which is how an action ends when the stick
	// swings straight from one side to the other.
	return true;
}

// An exact comparison also wants the same side of the axis, with 0 counted as positive. How far
// the stick is pushed is not compared, so 0.2 and 1.0 match.
bool InputEventJoypadMotion::is_match(const Ref<InputEvent> &p_event, bool p_exact_match) const {
	const InputEventJoypadMotion *motion = Object::cast_to<InputEventJoypadMotion>(p_event.ptr());
	return motion && axis == motion->axis && (!p_exact_match || (axis_value < 0) == (motion->axis_value < 0));
}

// The value keeps its sign and is rounded to two decimals, as in "Joypad Motion on Axis 1 with
// Value -0.50".
String InputEventJoypadMotion::as_text() const {
	return vformat("Joypad Motion on Axis %d with Value %.2f", int64_t(axis), axis_value);
}

// Touch.

Ref<InputEvent> InputEventScreenTouch::xformed_by(const Transform2D &p_xform, const Vector2 &p_local_ofs) const {
	Ref<InputEventScreenTouch> seen;
	seen.instantiate();
	seen->set_device(get_device());
	seen->set_window_id(get_window_id());
	seen->index = index;
	// As with the mouse, the offset comes before the transform. The remaining fields carry over
	// unchanged into the new event.
	seen->position = p_xform.xform(position + p_local_ofs);
	seen->pressed = pressed;
	seen->canceled = canceled;
	seen->double_tap = double_tap;
	return seen;
}

bool InputEventScreenDrag::accumulate(const Ref<InputEvent> &p_with_event) {
	const InputEventScreenDrag *later = Object::cast_to<InputEventScreenDrag>(p_with_event.ptr());
	// The index keeps the fingers apart: drags of two fingers must not be joined, or their
	// distances would add up to a path neither of them took.
	if (!later || index != later->index) {
		return false;
	}
	// The last place and speed win and the distances are summed, so this event has to be the
	// earlier one. Drags of (4, 0) and (1, 2) become (5, 2).
	position = later->position;
	velocity = later->velocity;
	relative += later->relative;
	screen_relative += later->screen_relative;
	return true;
}

// Makes a new drag in which the position goes through the whole transform, while the distance and
// speed take only its basis. A shift of the origin must not look like movement.
Ref<InputEvent> InputEventScreenDrag::xformed_by(const Transform2D &p_xform, const Vector2 &p_local_ofs) const {
	Ref<InputEventScreenDrag> seen;
	seen.instantiate();
	seen->set_device(get_device());
	seen->set_window_id(get_window_id());
	seen->index = index;
	seen->position = p_xform.xform(position + p_local_ofs);
	seen->relative = p_xform.basis_xform(relative);
	seen->screen_relative = screen_relative;
	seen->velocity = p_xform.basis_xform(velocity);
	return seen;
}

// An action itself as an event.

void InputEventAction::set_strength(double p_strength) {
	// Values outside the range are pulled to its nearest end: 1.5 becomes 1.0 and -0.2 becomes
	// 0.0. The pressed state is not touched.
	strength = CLAMP(p_strength, 0.0, 1.0);
}

// The other event is asked whether it belongs to this action, so an event of another kind, such as
// a key listed for the action, can match too. Pressed state and strength do not count. An empty
// reference gives false.
bool InputEventAction::is_match(const Ref<InputEvent> &p_event, bool p_exact_match) const {
	return p_event.is_valid() && p_event->is_action(action, p_exact_match);
}

String InputEventAction::as_text() const {
	return vformat("Action \"%s\"", action);
}

// What scripts see.

void InputEvent::_bind_methods() {
	// Methods are bound before the property that names them, because ADD_PROPERTY looks up its
	// setter and getter among those already registered. The same order is kept in the classes
	// below. Scripts refer to these names as text, so renaming one breaks them.
	ClassDB::bind_method(D_METHOD("set_device", "device"), &InputEvent::set_device);
	ClassDB::bind_method(D_METHOD("get_device"), &InputEvent::get_device);
	ClassDB::bind_method(D_METHOD("is_action", "action", "exact_match"), &InputEvent::is_action, DEFVAL(false));
	// The defaults fill the arguments from the end: the first is for allow_echo and the second for
	// exact_match.
	ClassDB::bind_method(D_METHOD("is_action_pressed", "action", "allow_echo", "exact_match"),
			&InputEvent::is_action_pressed, DEFVAL(false), DEFVAL(false));
	ClassDB::bind_method(
			D_METHOD("is_action_released", "action", "exact_match"), &InputEvent::is_action_released, DEFVAL(false));
	ClassDB::bind_method(
			D_METHOD("get_action_strength", "action", "exact_match"), &InputEvent::get_action_strength, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("is_canceled"), &InputEvent::is_canceled);
	ClassDB::bind_method(D_METHOD("is_pressed"), &InputEvent::is_pressed);
	ClassDB::bind_method(D_METHOD("is_released"), &InputEvent::is_released);
	ClassDB::bind_method(D_METHOD("is_echo"), &InputEvent::is_echo);
	ClassDB::bind_method(D_METHOD("as_text"), &InputEvent::as_text);
	// Comparing two events is exact unless a script says otherwise, whereas the action questions
	// above default to a loose match.
	ClassDB::bind_method(D_METHOD("is_match", "event", "exact_match"), &InputEvent::is_match, DEFVAL(true));
	ClassDB::bind_method(D_METHOD("is_action_type"), &InputEvent::is_action_type);
	ADD_PROPERTY(PropertyInfo(Variant::INT, "device"), "set_device", "get_device");
}

void InputEventFromWindow::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_window_id", "id"), &InputEventFromWindow::set_window_id);
	ClassDB::bind_method(D_METHOD("get_window_id"), &InputEventFromWindow::get_window_id);
	ADD_PROPERTY(PropertyInfo(Variant::INT, "window_id"), "set_window_id", "get_window_id");
}

void InputEventWithModifiers::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_command_or_control_autoremap", "enable"),
			&InputEventWithModifiers::set_command_or_control_autoremap);
	ClassDB::bind_method(
			D_METHOD("is_command_or_control_autoremap"), &InputEventWithModifiers::is_command_or_control_autoremap);
	ClassDB::bind_method(D_METHOD("set_alt_pressed", "pressed"), &InputEventWithModifiers::set_alt_pressed);
	ClassDB::bind_method(D_METHOD("is_alt_pressed"), &InputEventWithModifiers::is_alt_pressed);
	ClassDB::bind_method(D_METHOD("set_shift_pressed", "pressed"), &InputEventWithModifiers::set_shift_pressed);
	ClassDB::bind_method(D_METHOD("is_shift_pressed"), &InputEventWithModifiers::is_shift_pressed);
	ClassDB::bind_method(D_METHOD("set_ctrl_pressed", "pressed"), &InputEventWithModifiers::set_ctrl_pressed);
	ClassDB::bind_method(D_METHOD("is_ctrl_pressed"), &InputEventWithModifiers::is_ctrl_pressed);
	ClassDB::bind_method(D_METHOD("set_meta_pressed", "pressed"), &InputEventWithModifiers::set_meta_pressed);
	ClassDB::bind_method(D_METHOD("is_meta_pressed"), &InputEventWithModifiers::is_meta_pressed);
	// The mask is put together from the separate modifiers, so it can be read but has no setter
	// and no property.
	ClassDB::bind_method(D_METHOD("get_modifiers_mask"), &InputEventWithModifiers::get_modifiers_mask);
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "command_or_control_autoremap"), "set_command_or_control_autoremap",
			"is_command_or_control_autoremap");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "alt_pressed"), "set_alt_pressed", "is_alt_pressed");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "shift_pressed"), "set_shift_pressed", "is_shift_pressed");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "ctrl_pressed"), "set_ctrl_pressed", "is_ctrl_pressed");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "meta_pressed"), "set_meta_pressed", "is_meta_pressed");
}

void InputEventKey::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_pressed", "pressed"), &InputEventKey::set_pressed);
	ClassDB::bind_method(D_METHOD("set_keycode", "keycode"), &InputEventKey::set_keycode);
	ClassDB::bind_method(D_METHOD("get_keycode"), &InputEventKey::get_keycode);
	ClassDB::bind_method(D_METHOD("set_physical_keycode", "physical_keycode"), &InputEventKey::set_physical_keycode);
	ClassDB::bind_method(D_METHOD("get_physical_keycode"), &InputEventKey::get_physical_keycode);
	ClassDB::bind_method(D_METHOD("set_key_label", "key_label"), &InputEventKey::set_key_label);
	ClassDB::bind_method(D_METHOD("get_key_label"), &InputEventKey::get_key_label);
	ClassDB::bind_method(D_METHOD("set_unicode", "unicode"), &InputEventKey::set_unicode);
	ClassDB::bind_method(D_METHOD("get_unicode"), &InputEventKey::get_unicode);
	ClassDB::bind_method(D_METHOD("set_echo", "echo"), &InputEventKey::set_echo);
	// is_pressed, like is_echo further down, is bound once on InputEvent and found through
	// inheritance, so only the setters are bound here.
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "pressed"), "set_pressed", "is_pressed");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "keycode"), "set_keycode", "get_keycode");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "physical_keycode"), "set_physical_keycode", "get_physical_keycode");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "key_label"), "set_key_label", "get_key_label");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "unicode"), "set_unicode", "get_unicode");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "echo"), "set_echo", "is_echo");
}

void InputEventMouse::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_button_mask", "button_mask"), &InputEventMouse::set_button_mask);
	ClassDB::bind_method(D_METHOD("get_button_mask"), &InputEventMouse::get_button_mask);
	ClassDB::bind_method(D_METHOD("set_position", "position"), &InputEventMouse::set_position);
	ClassDB::bind_method(D_METHOD("get_position"), &InputEventMouse::get_position);
	ClassDB::bind_method(D_METHOD("set_global_position", "global_position"), &InputEventMouse::set_global_position);
	ClassDB::bind_method(D_METHOD("get_global_position"), &InputEventMouse::get_global_position);
	ADD_PROPERTY(PropertyInfo(Variant::INT, "button_mask"), "set_button_mask", "get_button_mask");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "position"), "set_position", "get_position");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "global_position"), "set_global_position", "get_global_position");
}

void InputEventMouseButton::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_factor", "factor"), &InputEventMouseButton::set_factor);
	ClassDB::bind_method(D_METHOD("get_factor"), &InputEventMouseButton::get_factor);
	ClassDB::bind_method(D_METHOD("set_button_index", "button_index"), &InputEventMouseButton::set_button_index);
	ClassDB::bind_method(D_METHOD("get_button_index"), &InputEventMouseButton::get_button_index);
	ClassDB::bind_method(D_METHOD("set_pressed", "pressed"), &InputEventMouseButton::set_pressed);
	ClassDB::bind_method(D_METHOD("set_canceled", "canceled"), &InputEventMouseButton::set_canceled);
	ClassDB::bind_method(D_METHOD("set_double_click", "double_click"), &InputEventMouseButton::set_double_click);
	ClassDB::bind_method(D_METHOD("is_double_click"), &InputEventMouseButton::is_double_click);
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "factor"), "set_factor", "get_factor");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "button_index"), "set_button_index", "get_button_index");
	// The getters for canceled and pressed come from InputEvent as well, while is_double_click
	// belongs to this class and is bound above.
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "canceled"), "set_canceled", "is_canceled");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "pressed"), "set_pressed", "is_pressed");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "double_click"), "set_double_click", "is_double_click");
}

void InputEventMouseMotion::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_relative", "relative"), &InputEventMouseMotion::set_relative);
	ClassDB::bind_method(D_METHOD("get_relative"), &InputEventMouseMotion::get_relative);
	ClassDB::bind_method(D_METHOD("set_screen_relative", "relative"), &InputEventMouseMotion::set_screen_relative);
	ClassDB::bind_method(D_METHOD("get_screen_relative"), &InputEventMouseMotion::get_screen_relative);
	ClassDB::bind_method(D_METHOD("set_velocity", "velocity"), &InputEventMouseMotion::set_velocity);
	ClassDB::bind_method(D_METHOD("get_velocity"), &InputEventMouseMotion::get_velocity);
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "relative"), "set_relative", "get_relative");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "screen_relative"), "set_screen_relative", "get_screen_relative");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "velocity"), "set_velocity", "get_velocity");
}

void InputEventJoypadButton::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_button_index", "button_index"), &InputEventJoypadButton::set_button_index);
	ClassDB::bind_method(D_METHOD("get_button_index"), &InputEventJoypadButton::get_button_index);
	ClassDB::bind_method(D_METHOD("set_pressure", "pressure"), &InputEventJoypadButton::set_pressure);
	ClassDB::bind_method(D_METHOD("get_pressure"), &InputEventJoypadButton::get_pressure);
	ClassDB::bind_method(D_METHOD("set_pressed", "pressed"), &InputEventJoypadButton::set_pressed);
	ADD_PROPERTY(PropertyInfo(Variant::INT, "button_index"), "set_button_index", "get_button_index");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "pressure"), "set_pressure", "get_pressure");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "pressed"), "set_pressed", "is_pressed");
}

void InputEventJoypadMotion::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_axis", "axis"), &InputEventJoypadMotion::set_axis);
	ClassDB::bind_method(D_METHOD("get_axis"), &InputEventJoypadMotion::get_axis);
	ClassDB::bind_method(D_METHOD("set_axis_value", "axis_value"), &InputEventJoypadMotion::set_axis_value);
	ClassDB::bind_method(D_METHOD("get_axis_value"), &InputEventJoypadMotion::get_axis_value);
	ADD_PROPERTY(PropertyInfo(Variant::INT, "axis"), "set_axis", "get_axis");
	// No pressed property is offered here, since that state follows from the axis value in
	// set_axis_value.
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "axis_value"), "set_axis_value", "get_axis_value");
}

void InputEventScreenTouch::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_index", "index"), &InputEventScreenTouch::set_index);
	ClassDB::bind_method(D_METHOD("get_index"), &InputEventScreenTouch::get_index);
	ClassDB::bind_method(D_METHOD("set_position", "position"), &InputEventScreenTouch::set_position);
	ClassDB::bind_method(D_METHOD("get_position"), &InputEventScreenTouch::get_position);
	ClassDB::bind_method(D_METHOD("set_pressed", "pressed"), &InputEventScreenTouch::set_pressed);
	ClassDB::bind_method(D_METHOD("set_canceled", "canceled"), &InputEventScreenTouch::set_canceled);
	ClassDB::bind_method(D_METHOD("set_double_tap", "double_tap"), &InputEventScreenTouch::set_double_tap);
	ClassDB::bind_method(D_METHOD("is_double_tap"), &InputEventScreenTouch::is_double_tap);
	ADD_PROPERTY(PropertyInfo(Variant::INT, "index"), "set_index", "get_index");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "position"), "set_position", "get_position");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "canceled"), "set_canceled", "is_canceled");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "pressed"), "set_pressed", "is_pressed");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "double_tap"), "set_double_tap", "is_double_tap");
}

void InputEventScreenDrag::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_index", "index"), &InputEventScreenDrag::set_index);
	ClassDB::bind_method(D_METHOD("get_index"), &InputEventScreenDrag::get_index);
	ClassDB::bind_method(D_METHOD("set_position", "position"), &InputEventScreenDrag::set_position);
	ClassDB::bind_method(D_METHOD("get_position"), &InputEventScreenDrag::get_position);
	ClassDB::bind_method(D_METHOD("set_relative", "relative"), &InputEventScreenDrag::set_relative);
	ClassDB::bind_method(D_METHOD("get_relative"), &InputEventScreenDrag::get_relative);
	ClassDB::bind_method(D_METHOD("set_screen_relative", "relative"), &InputEventScreenDrag::set_screen_relative);
	ClassDB::bind_method(D_METHOD("get_screen_relative"), &InputEventScreenDrag::get_screen_relative);
	ClassDB::bind_method(D_METHOD("set_velocity", "velocity"), &InputEventScreenDrag::set_velocity);
	ClassDB::bind_method(D_METHOD("get_velocity"), &InputEventScreenDrag::get_velocity);
	ADD_PROPERTY(PropertyInfo(Variant::INT, "index"), "set_index", "get_index");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "position"), "set_position", "get_position");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "relative"), "set_relative", "get_relative");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "screen_relative"), "set_screen_relative", "get_screen_relative");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "velocity"), "set_velocity", "get_velocity");
}

void InputEventAction::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_action", "action"), &InputEventAction::set_action);
	ClassDB::bind_method(D_METHOD("get_action"), &InputEventAction::get_action);
	ClassDB::bind_method(D_METHOD("set_pressed", "pressed"), &InputEventAction::set_pressed);
	ClassDB::bind_method(D_METHOD("set_strength", "strength"), &InputEventAction::set_strength);
	ClassDB::bind_method(D_METHOD("get_strength"), &InputEventAction::get_strength);
	ADD_PROPERTY(PropertyInfo(Variant::STRING_NAME, "action"), "set_action", "get_action");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "pressed"), "set_pressed", "is_pressed");
	// Pressed and strength are separate properties, so a script that makes up an action event sets
	// both. The strength is clamped for scripts too, as the property goes through set_strength.
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "strength"), "set_strength", "get_strength");
}

} // namespace godot
