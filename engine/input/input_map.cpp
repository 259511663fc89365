/*
 * Keeps a table of named actions, each with a deadzone and an ordered list of events, and tells
 * whether an incoming event belongs to an action. Construction first puts the built-in actions the
 * project lacks into ProjectSettings, then fills the table from the settings under "input/", so
 * ProjectSettings has to exist by then. Lookups by name go through find, which reports an unknown
 * action and gives null, so its callers only test the pointer. Adding, looking up and erasing an
 * event share find_event for what counts as the same event, while match uses the looser test of
 * whether a listed event drives the incoming one.
 */
#include <godot_cpp/classes/input_map.hpp>

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_action.hpp>
#include <godot_cpp/classes/input_event_joypad_button.hpp>
#include <godot_cpp/classes/input_event_joypad_motion.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/project_settings.hpp>

#include <algorithm>

namespace godot {

InputMap *InputMap::singleton = nullptr;

InputMap::InputMap() {
	singleton = this;
	// The defaults must be in the settings before the load, which reads actions from nowhere else.
	define_built_in_actions();
	load_from_project_settings();
}

InputMap::~InputMap() {
	singleton = nullptr;
}

// What moves through menus, unless the project says otherwise.
void InputMap::define_built_in_actions() {
	// JOY_BUTTON_INVALID and JOY_AXIS_INVALID mark an action that gets no button or no axis event.
	// The sign of axis_value picks the direction: ui_left and ui_right share JOY_AXIS_LEFT_X and
	// differ by -1 and 1.
	static const struct {
		const char *name;
		std::vector<Key> keys;
		JoyButton button;
		JoyAxis axis;
		double axis_value;
	} built_in[] = {
		{ "ui_accept", { KEY_ENTER, KEY_KP_ENTER, KEY_SPACE }, JOY_BUTTON_INVALID, JOY_AXIS_INVALID, 0 },
		{ "ui_select", { KEY_SPACE }, JOY_BUTTON_Y, JOY_AXIS_INVALID, 0 },
		{ "ui_cancel", { KEY_ESCAPE }, JOY_BUTTON_INVALID, JOY_AXIS_INVALID, 0 },
		{ "ui_focus_next", { KEY_TAB }, JOY_BUTTON_INVALID, JOY_AXIS_INVALID, 0 },
		{ "ui_focus_prev", { KEY_TAB }, JOY_BUTTON_INVALID, JOY_AXIS_INVALID, 0 },
		{ "ui_left", { KEY_LEFT }, JOY_BUTTON_DPAD_LEFT, JOY_AXIS_LEFT_X, -1 },
		{ "ui_right", { KEY_RIGHT }, JOY_BUTTON_DPAD_RIGHT, JOY_AXIS_LEFT_X, 1 },
		{ "ui_up", { KEY_UP }, JOY_BUTTON_DPAD_UP, JOY_AXIS_LEFT_Y, -1 },
		{ "ui_down", { KEY_DOWN }, JOY_BUTTON_DPAD_DOWN, JOY_AXIS_LEFT_Y, 1 },
	};
	ProjectSettings *settings = ProjectSettings::get_singleton();
	for (const auto &action : built_in) {
		const String setting = String("input/") + action.name;
		// A project's own entry replaces the default as a whole. The two lists of events are not
		// merged, so a project that sets only one key for ui_accept loses the other default keys.
		if (settings->has_setting(setting)) {
			continue;
		}
		Array events;
		for (const Key key : action.keys) {
			Ref<InputEventKey> event;
			event.instantiate();
			event->set_keycode(key);
			// ui_focus_next and ui_focus_prev both list KEY_TAB, and Shift is all that tells their
			// events apart.
			event->set_shift_pressed(String(action.name) == "ui_focus_prev");
			events.push_back(event);
		}
		if (action.button != JOY_BUTTON_INVALID) {
			Ref<InputEventJoypadButton> event;
			event.instantiate();
			event->set_button_index(action.button);
			events.push_back(event);
		}
		if (action.axis != JOY_AXIS_INVALID) {
			Ref<InputEventJoypadMotion> event;
			event.instantiate();
			event->set_axis(action.axis);
			event->set_axis_value(action.axis_value);
			events.push_back(event);
		}
		// The Ref points at the event already in the array, so setting the device here changes
		// what is stored. With ALL_DEVICES, match takes the event from whichever device sends it.
		for (const Variant &event : events) {
			Ref<InputEvent>(event)->set_device(ALL_DEVICES);
		}
		Dictionary entry;
		entry["deadzone"] = 0.5;
		entry["events"] = events;
		settings->set_setting(setting, entry);
	}
}

void InputMap::load_from_project_settings() {
	// Loading replaces the table, so actions and events added at run time are dropped. Without
	// this, add_action would refuse the names that are already there.
	actions.clear();
	List<PropertyInfo> settings;
	ProjectSettings::get_singleton()->get_property_list(&settings);
	for (const PropertyInfo &setting : settings) {
		const String path = setting.name;
		if (!path.begins_with("input/")) {
			continue;
		}
		const Dictionary entry = ProjectSettings::get_singleton()->get_setting(path);
		// "input/ui_left" becomes the action "ui_left".
		const StringName action = path.trim_prefix("input/");
		add_action(action, entry.get("deadzone", DEFAULT_DEADZONE));
		for (const Variant &event : Array(entry.get("events", Array()))) {
			// Entries that hold no event are skipped quietly here, as action_add_event would
			// report each as an error.
			if (Ref<InputEvent>(event).is_valid()) {
				action_add_event(action, event);
			}
		}
	}
}

const InputMap::Action *InputMap::find(const StringName &p_action) const {
	const Action *action = actions.getptr(p_action);
	ERR_FAIL_NULL_V_MSG(action, nullptr, vformat("The InputMap action \"%s\" doesn't exist.", p_action));
	return action;
}

// Gives whether p_event belongs to the action. r_match has a meaning for the caller only when the
// result is true, and r_index is written only when an event from the list matched.
bool InputMap::match(const InputEvent *p_event, const StringName &p_action, bool p_exact_match,
		InputEvent::Match &r_match, int *r_index) const {
	const Action *action = find(p_action);
	if (!action) {
		return false;
	}
	// An InputEventAction carries the name of its action, so neither the list of events nor the
	// device is looked at.
	if (const InputEventAction *itself = Object::cast_to<InputEventAction>(p_event)) {
		// A released action has strength 0, whatever strength the event carries.
		const double strength = itself->is_pressed() ? itself->get_strength() : 0.0;
		r_match = { itself->is_pressed(), strength, strength };
		return itself->get_action() == p_action;
	}
	// The first listed event that fits wins, so the order in which events were added decides both
	// r_index and r_match.
	for (size_t i = 0; i < action->events.size(); i++) {
		const Ref<InputEvent> &listed = action->events[i];
		// An event listed for device 1 answers only to device 1, and one listed for ALL_DEVICES
		// answers to them all.
		const bool right_device = listed->get_device() == ALL_DEVICES || listed->get_device() == p_event->get_device();
		if (right_device && listed->drives(p_event, p_exact_match, action->deadzone, r_match)) {
			if (r_index) {
				*r_index = int(i);
			}
			return true;
		}
	}
	return false;
}

bool InputMap::event_is_action(const Ref<InputEvent> &p_event, const StringName &p_action, bool p_exact_match) const {
	// match reads through the bare pointer, so null has to be stopped here.
	ERR_FAIL_COND_V(p_event.is_null(), false);
	InputEvent::Match ignored;
	return match(p_event.ptr(), p_action, p_exact_match, ignored);
}

TypedArray<StringName> InputMap::get_actions() {
	TypedArray<StringName> names;
	for (const KeyValue<StringName, Action> &entry : actions) {
		names.push_back(entry.key);
	}
	return names;
}

void InputMap::add_action(const StringName &p_action, double p_deadzone) {
	// A second add leaves the existing action with its deadzone and events untouched.
	ERR_FAIL_COND_MSG(actions.has(p_action), vformat("InputMap already has action \"%s\".", p_action));
	// Indexing with a new name creates the action with an empty list of events.
	actions[p_action].deadzone = p_deadzone;
}

void InputMap::erase_action(const StringName &p_action) {
	// Going through find makes an unknown name an error rather than a silent no-op.
	if (find(p_action)) {
		actions.erase(p_action);
	}
}

void InputMap::action_set_deadzone(const StringName &p_action, double p_deadzone) {
	if (Action *action = find(p_action)) {
		action->deadzone = p_deadzone;
	}
}

double InputMap::action_get_deadzone(const StringName &p_action) {
	const Action *action = find(p_action);
	return action ? action->deadzone : 0.0;
}

// Finds the first listed event that is the same object, or has the same device and matches. Here
// ALL_DEVICES is compared like any other device number, so an event for all devices and its twin
// for device 0 count as two.
static auto find_event(const InputMap::Action &p_action, const Ref<InputEvent> &p_event) {
	return std::find_if(p_action.events.begin(), p_action.events.end(), [&](const Ref<InputEvent> &listed) {
		return listed == p_event || (listed->get_device() == p_event->get_device() && listed->is_match(p_event));
	});
}

void InputMap::action_add_event(const StringName &p_action, const Ref<InputEvent> &p_event) {
	ERR_FAIL_COND_MSG(p_event.is_null(), "It's not a reference to a valid InputEvent object.");
	Action *action = find(p_action);
	// An event already listed is left out without an error. The list keeps a reference to the
	// caller's object, so later changes to that object also change the action.
	if (action && find_event(*action, p_event) == action->events.end()) {
		action->events.push_back(p_event);
	}
}

bool InputMap::action_has_event(const StringName &p_action, const Ref<InputEvent> &p_event) {
	const Action *action = find(p_action);
	return action && find_event(*action, p_event) != action->events.end();
}

// Its key could no longer let go of it.
static void release_if_held(const StringName &p_action) {
	// start_input makes InputMap before Input, so nothing the constructor runs may come this way.
	// Loading doesn't: it clears the table directly.
	if (Input::get_singleton()->is_action_pressed(p_action)) {
		Input::get_singleton()->action_release(p_action);
	}
}

void InputMap::action_erase_event(const StringName &p_action, const Ref<InputEvent> &p_event) {
	Action *action = find(p_action);
	if (action && find_event(*action, p_event) != action->events.end()) {
		action->events.erase(find_event(*action, p_event));
		// The release comes after the event has left the list.
		release_if_held(p_action);
	}
}

void InputMap::action_erase_events(const StringName &p_action) {
	if (Action *action = find(p_action)) {
		// The action stays, with its deadzone, and can be given new events.
		action->events.clear();
		release_if_held(p_action);
	}
}

TypedArray<InputEvent> InputMap::action_get_events(const StringName &p_action) {
	// The array is new, so adding to it doesn't alter the action, but the events in it are the
	// action's own objects.
	TypedArray<InputEvent> events;
	if (const Action *action = find(p_action)) {
		for (const Ref<InputEvent> &event : action->events) {
			events.push_back(event);
		}
	}
	return events;
}

void InputMap::_bind_methods() {
	ClassDB::bind_method(D_METHOD("has_action", "action"), &InputMap::has_action);
	ClassDB::bind_method(D_METHOD("get_actions"), &InputMap::get_actions);
	ClassDB::bind_method(D_METHOD("add_action", "action", "deadzone"), &InputMap::add_action, DEFVAL(DEFAULT_DEADZONE));
	ClassDB::bind_method(D_METHOD("erase_action", "action"), &InputMap::erase_action);
	ClassDB::bind_method(D_METHOD("action_set_deadzone", "action", "deadzone"), &InputMap::action_set_deadzone);
	ClassDB::bind_method(D_METHOD("action_get_deadzone", "action"), &InputMap::action_get_deadzone);
	ClassDB::bind_method(D_METHOD("action_add_event", "action", "event"), &InputMap::action_add_event);
	ClassDB::bind_method(D_METHOD("action_has_event", "action", "event"), &InputMap::action_has_event);
	ClassDB::bind_method(D_METHOD("action_erase_event", "action", "event"), &InputMap::action_erase_event);
	ClassDB::bind_method(D_METHOD("action_erase_events", "action"), &InputMap::action_erase_events);
	ClassDB::bind_method(D_METHOD("action_get_events", "action"), &InputMap::action_get_events);
	ClassDB::bind_method(
			D_METHOD("event_is_action", "event", "action", "exact_match"), &InputMap::event_is_action, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("load_from_project_settings"), &InputMap::load_from_project_settings);
}

} // namespace godot
