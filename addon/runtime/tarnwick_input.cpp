/*
 * Turns the names of inputs into actions of the InputMap and answers whether they are held, how
 * strongly, and whether they were pressed or let go. A question mostly goes through heard(), which
 * gives nothing while input is held back, and then action_for(), which finds the action or makes
 * it. The static methods share one Controls. A watcher node under the root carries this same
 * script and feeds Controls: _input leads to hear(), _process to pass_time(). Methods that rely on
 * the watcher call watch() first, so a press made before the first such call is not remembered.
 */
#include "bindings.hpp"
#include "input_names.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_joypad_button.hpp>
#include <godot_cpp/classes/input_event_joypad_motion.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <script/cpp_script.hpp>

#include <map>
#include <optional>

using namespace godot;

namespace {

constexpr const char *path = "res://addons/tarnwick/runtime/tarnwick_input.gd";
constexpr const char *anything = "Any Key or Button";
// A stick counts as pressed from half way, and as let go only near the middle. A trigger is pressed from the start.
constexpr double pressed_from = 0.5;
// The deadzone of an action whose name contains "Trigger".
constexpr double pulled_from = 0.05;
// Serves twice: strength() counts a push from here on, and has_stick_push() takes a stick as
// pushed from here on.
constexpr double let_go_from = 0.2;

// Asks for the state of the devices now and takes from the event just which key, button or axis is
// meant. The distance matters for axes alone.
bool is_down(const Ref<InputEvent> &p_event, double p_far_enough) {
	Input *input = Input::get_singleton();
	if (const InputEventKey *key = Object::cast_to<InputEventKey>(p_event.ptr())) {
		// A key without a keycode is bound by its place on the keyboard.
		return key->get_keycode() ? input->is_key_pressed(key->get_keycode())
								  : input->is_physical_key_pressed(key->get_physical_keycode());
	}
	if (const InputEventMouseButton *button = Object::cast_to<InputEventMouseButton>(p_event.ptr())) {
		return input->is_mouse_button_pressed(button->get_button_index());
	}
	// The device of the event is not looked at: any connected pad will do.
	const TypedArray<int> pads = input->get_connected_joypads();
	for (int64_t i = 0; i < pads.size(); i++) {
		const int32_t pad = int32_t(int64_t(pads[i]));
		const InputEventJoypadButton *button = Object::cast_to<InputEventJoypadButton>(p_event.ptr());
		const InputEventJoypadMotion *push = Object::cast_to<InputEventJoypadMotion>(p_event.ptr());
		// The event's axis value carries the direction. A stick at -0.7 times an event of -1 gives
		// 0.7, which is beyond 0.5; pushed the other way the product is negative and never reaches
		// it.
		if ((button && input->is_joy_button_pressed(pad, button->get_button_index())) ||
				(push && input->get_joy_axis(pad, push->get_axis()) * push->get_axis_value() >= p_far_enough)) {
			return true;
		}
	}
	return false;
}

// A second call adds nothing, as it finds the button of the first.
void let_pads_accept() {
	InputMap *map = InputMap::get_singleton();
	for (const Variant &event : Array(map->action_get_events("ui_accept"))) {
		if (Ref<InputEventJoypadButton>(event).is_valid()) {
			return;
		}
	}
	Ref<InputEventJoypadButton> bottom;
	bottom.instantiate();
	bottom->set_button_index(JOY_BUTTON_A);
	// Of any pad.
	bottom->set_device(-1);
	map->action_add_event("ui_accept", bottom);
}

class Controls {
public:
	// Shared with whoever reads them. The first is for games that put another action under a name.
	Dictionary control_of;
	// Used as a set: make_action() enters each action that has a stick push, and strength() reads
	// those raw.
	Dictionary on_a_stick;
	// For each action whose input was already down when it was made, the process frame of that
	// moment. just_pressed() needs it.
	Dictionary held_since_made;

	// The lambda holds this, so a Controls must stay where it was made. A copy would go on asking
	// the old one.
	Bindings bindings{ [this](const StringName &name) { return action_for(name); } };

	// Any value but nil in the script's static variable holds input back, whoever has set it.
	static bool is_held_back() { return Scripts::load(path)->get("_swallowed").get_type() != Variant::NIL; }

	// Input is let through again a moment late: the press that ends the wait is not for the game.
	void hold_back(Object *p_holder, bool p_on) {
		const Ref<Script> self = Scripts::load(path);
		if (p_on) {
			// The last holder wins. When an earlier one lets go, its id no longer matches and
			// nothing happens.
			self->set("_swallowed", p_holder->get_instance_id());
			ClassDBSingleton::get_singleton()->class_call_static("TWMachineBase", "input_swallowed");
			// Calls off a release that is still waiting, or pass_time() would end the new hold.
			held_back_to_step.reset();
			watch();
		} else if (self->get("_swallowed") == Variant(p_holder->get_instance_id()) && !held_back_to_step) {
			// _swallowed stays set until pass_time() sees both counters move on. A second release
			// by the same holder, as when a key catcher has its catch and then leaves the tree,
			// does not start the wait again.
			held_back_to_frame = Engine::get_singleton()->get_process_frames();
			held_back_to_step = Engine::get_singleton()->get_physics_frames();
		}
	}

	// Inputs that only have a name get an action of their own when they are first asked for.
	StringName action_for(const StringName &p_name) {
		bindings.load();
		InputMap *map = InputMap::get_singleton();
		// An action of the game comes first, then the one put under the name in control_of, then
		// the one made here earlier, and at last a new one.
		if (p_name.is_empty() || map->has_action(p_name)) {
			return p_name;
		}
		const StringName told = control_of.get(p_name, StringName());
		if (map->has_action(told)) {
			return told;
		}
		// The prefix keeps it apart from an action that the game may add under the bare name
		// later.
		const StringName own = "tarnwick/" + String(p_name);
		if (map->has_action(own)) {
			return own;
		}
		const std::vector<Ref<InputEvent>> events = events_named(p_name);
		// Callers take an empty name for an input that is never pressed.
		if (events.empty()) {
			return StringName();
		}
		make_action(own, events);
		return own;
	}

	// A stick tells how far it is pushed long before it counts as pressed.
	double strength(const StringName &p_action) const {
		const Input *input = Input::get_singleton();
		// With a deadzone of 0.5 the engine says 0 for a stick at 0.4, but here it gives (0.4 -
		// 0.2) / 0.8 = 0.25. Without a stick the second figure is -0.25, so the engine's own
		// counts.
		const double push = on_a_stick.has(p_action) ? input->get_action_raw_strength(p_action) : 0.0;
		return MAX(double(input->get_action_strength(p_action)), (push - let_go_from) / (1 - let_go_from));
	}

	// The name itself for "Any Key or Button", which has no action. Empty while input is held back.
	StringName heard(const StringName &p_name) {
		return is_held_back() ? StringName() : p_name == anything ? p_name : action_for(p_name);
	}

	// This may make the action, since it goes through action_for(). An unknown name has no events.
	Array events_of(const StringName &p_name) {
		const StringName action = action_for(p_name);
		return action.is_empty() ? Array() : Array(InputMap::get_singleton()->action_get_events(action));
	}

	// The first event of that kind in the InputMap's order gives the label; without one it is
	// empty.
	String key_name(const StringName &p_name, int64_t p_kind) {
		for (const Variant &event : events_of(p_name)) {
			if (is_of_kind(event, p_kind)) {
				return label_for(event);
			}
		}
		return String();
	}

	// What is on a pad's buttons alone would be set off by a thumb that rests on the stick.
	bool takes_a_stick(const StringName &p_name) {
		// A name with nothing for a pad, such as one with keys alone, takes a stick too. Just one
		// that has pad events and no stick push among them does not.
		bool is_on_a_button = false;
		for (const Variant &event : events_of(p_name)) {
			if (is_stick_push(event)) {
				return true;
			}
			is_on_a_button = is_on_a_button || is_of_kind(event, GAMEPAD);
		}
		return !is_on_a_button;
	}

	// Wants an action that exists, so the script method passes the name through action_for()
	// first.
	static bool has_stick_push(const StringName &p_action) {
		const TypedArray<InputEvent> events = InputMap::get_singleton()->action_get_events(p_action);
		for (int64_t i = 0; i < events.size(); i++) {
			const Ref<InputEvent> event = events[i];
			if (is_stick_push(event) && is_down(event, let_go_from)) {
				return true;
			}
		}
		return false;
	}

	bool just_pressed(const StringName &p_action) const {
		// The action_press() in make_action() would look like a new press. For an action made in
		// frame 100 the answer is no in 100 and 101, and counts again from 102. The default of -2
		// lets actions without an entry through from frame 0.
		const int64_t now = Engine::get_singleton()->get_process_frames();
		return Input::get_singleton()->is_action_just_pressed(p_action) &&
				now > int64_t(held_since_made.get(p_action, -2)) + 1;
	}

	void remember_presses_of(const StringName &p_name) {
		const StringName action = action_for(p_name);
		if (!action.is_empty()) {
			// insert() leaves an entry that is there alone, so asking again does not forget a
			// press.
			pressed_at.insert({ action, never });
		}
		watch();
	}
	// A name that was not given to remember_presses_of() is never pressed lately.
	bool pressed_lately(const StringName &p_name, double p_seconds) {
		watch();
		const auto found = pressed_at.find(action_for(p_name));
		return found != pressed_at.end() && clock - found->second <= p_seconds;
	}
	// Makes one press count once. The entry stays, so the next press is remembered again.
	void take_press(const StringName &p_name) {
		const auto found = pressed_at.find(action_for(p_name));
		if (found != pressed_at.end()) {
			found->second = never;
		}
	}

	bool anything_just_released() {
		watch();
		const Engine *engine = Engine::get_singleton();
		// Each kind of frame has its own counter, so a release is told during one process frame
		// and during one physics step.
		return engine->is_in_physics_frame() ? released_step == engine->get_physics_frames()
											 : released_frame == engine->get_process_frames();
	}

	void hear(const Ref<InputEvent> &p_event) {
		// Mouse motion is no action type and ends here.
		if (is_held_back() || !p_event->is_action_type()) {
			return;
		}
		for (auto &entry : pressed_at) {
			// is_action() also matches the release of a key, so just_pressed() has to tell whether
			// this is a press.
			if (p_event->is_action(entry.first) && just_pressed(entry.first)) {
				entry.second = clock;
			}
		}
		// Letting go of one key while another is down is not yet a release of everything.
		if (!p_event->is_pressed() && !Input::get_singleton()->is_anything_pressed()) {
			released_frame = Engine::get_singleton()->get_process_frames();
			// The step that can ask about it is still to come: heard at count 240, it is told in
			// step 241.
			released_step = Engine::get_singleton()->get_physics_frames() + 1;
		}
	}

	void pass_time(double p_delta) {
		clock += p_delta;
		const Engine *engine = Engine::get_singleton();
		// Both must have moved on, since a fast game draws many frames in one step and a slow one
		// does many steps in one frame. With one counter alone, the other kind could still see the
		// press.
		if (held_back_to_step && engine->get_physics_frames() > *held_back_to_step &&
				engine->get_process_frames() > held_back_to_frame) {
			held_back_to_step.reset();
			Scripts::load(path)->set("_swallowed", Variant());
		}
	}

private:
	// So long ago that the distance to the clock is beyond any sensible number of seconds.
	static constexpr double never = -1e9;

	// The order follows the hash, not the alphabet; hear() visits all entries and needs no order.
	struct ByPlace {
		bool operator()(const StringName &a, const StringName &b) const { return a.hash() < b.hash(); }
	};

	std::map<StringName, double, ByPlace> pressed_at;
	// Seconds added up by pass_time(). It stands still within a frame, so presses heard in the
	// same frame have the same time.
	double clock = 0.0;
	// No counter gets to this value, so nothing seems released at the start.
	uint64_t released_frame = UINT64_MAX;
	uint64_t released_step = UINT64_MAX;
	// An id and not a pointer, so that watch() notices when the node was freed and makes another.
	uint64_t watcher_id = 0;
	uint64_t held_back_to_frame = 0;
	// Has a value just while a release waits; held_back_to_frame means something only then.
	std::optional<uint64_t> held_back_to_step;

	void make_action(const StringName &p_action, const std::vector<Ref<InputEvent>> &p_events) {
		InputMap *map = InputMap::get_singleton();
		map->add_action(p_action, String(p_action).contains("Trigger") ? pulled_from : pressed_from);
		for (const Ref<InputEvent> &event : p_events) {
			map->action_add_event(p_action, event);
			if (is_stick_push(event)) {
				on_a_stick[p_action] = true;
			}
			// The engine would not know before it is let go.
			if (is_down(event, pressed_from)) {
				Input::get_singleton()->action_press(p_action);
				// Has to go with the action_press() above, or just_pressed() would report a key
				// that was down all along.
				held_since_made[p_action] = int64_t(Engine::get_singleton()->get_process_frames());
			}
		}
	}

	// Presses are heard under the root, before anybody uses them up.
	void watch() {
		// Without a scene tree nothing is made, and the next call tries again.
		SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
		if (!tree || ObjectDB::get_instance(watcher_id)) {
			return;
		}
		Node *watcher = memnew(Node);
		// Kept at once, before the node is in the tree, so that a second call in the same frame
		// does not make a second watcher.
		watcher_id = watcher->get_instance_id();
		watcher->set_name("TarnwickInput");
		watcher->set_process_mode(Node::PROCESS_MODE_ALWAYS);
		watcher->set_script(Scripts::load(path));
		tree->get_root()->call_deferred("add_child", watcher);
	}
};

} // namespace

// Knows every input by its name, makes an action of each that is asked for, and can hold all of them back.
static const ScriptFile file(path, "", [](ScriptBuilder &script) {
	const auto controls = std::make_shared<Controls>();

	// Whoever sets _swallowed tells TWMachineBase.input_swallowed().
	script.extends("Node")
			.constant("KEY", key_prefix)
			.constant("MOUSE", mouse_prefix)
			.constant("PAD", pad_prefix)
			.constant("EITHER", int64_t(EITHER))
			.constant("KEYBOARD_AND_MOUSE", int64_t(KEYBOARD_AND_MOUSE))
			.constant("GAMEPAD", int64_t(GAMEPAD))
			.static_variable("_swallowed")
			.static_variable("_control_of", controls->control_of)
			.static_variable("_on_a_stick", controls->on_a_stick)
			.static_variable("_held_since_made", controls->held_since_made);

	script.static_method(
			D_METHOD("action_for", "name"), [controls](const StringName &name) { return controls->action_for(name); });
	// Input that is held back and names without an action both come out as empty, which means not
	// held.
	script.static_method(D_METHOD("is_held", "name"), [controls](const StringName &name) {
		const Input *input = Input::get_singleton();
		const StringName action = controls->heard(name);
		return action == anything ? input->is_anything_pressed()
								  : !action.is_empty() && input->is_action_pressed(action);
	});
	// "Any Key or Button" knows just 0 and 1.
	script.static_method(D_METHOD("strength", "name"), [controls](const StringName &name) {
		const StringName action = controls->heard(name);
		return action == anything	? double(Input::get_singleton()->is_anything_pressed())
				: action.is_empty() ? 0.0
									: controls->strength(action);
	});
	script.static_method(
			D_METHOD("just_pressed", "asker", "name"), [controls](SceneTree *asker, const StringName &name) {
				const StringName action = controls->heard(name);
				if (action == anything) {
					const Ref<Script> devices = Scripts::load("res://addons/tarnwick/runtime/tarnwick_devices.gd");
					return devices->call("any_just_pressed", asker).booleanize();
				}
				return !action.is_empty() && controls->just_pressed(action);
			});
	script.static_method(D_METHOD("just_released", "asker", "name"), [controls](SceneTree *, const StringName &name) {
		const StringName action = controls->heard(name);
		return action == anything ? controls->anything_just_released()
								  : !action.is_empty() && Input::get_singleton()->is_action_just_released(action);
	});
	// Does not ask heard(), so it answers while input is held back too.
	script.static_method(D_METHOD("has_stick_push", "action"), [controls](const StringName &name) {
		const StringName action = controls->action_for(name);
		return !action.is_empty() && Controls::has_stick_push(action);
	});

	script.static_method(D_METHOD("remember_presses_of", "action"),
			[controls](const StringName &name) { controls->remember_presses_of(name); });
	// The check stands here because pressed_lately() does not go through heard(), and a press from
	// before the hold may still be in its time.
	script.static_method(
			D_METHOD("pressed_lately", "action", "seconds"), [controls](const StringName &name, double seconds) {
				return !Controls::is_held_back() && controls->pressed_lately(name, seconds);
			});
	script.static_method(
			D_METHOD("take_press", "action"), [controls](const StringName &name) { controls->take_press(name); });

	script.static_method(
			D_METHOD("key_name", "input", "kind"),
			[controls](const StringName &name, int64_t kind) { return controls->key_name(name, kind); },
			int64_t(EITHER));
	script.static_method(D_METHOD("name_of", "event"), [](const Ref<InputEvent> &event) { return label_for(event); });
	script.static_method(D_METHOD("takes_a_stick", "name"),
			[controls](const StringName &name) { return controls->takes_a_stick(name); });
	script.static_method(D_METHOD("bind", "name", "event", "keep"),
			[controls](const StringName &name, const Ref<InputEvent> &event, bool keep) {
				controls->bindings.bind(name, event, keep);
			});
	script.static_method(D_METHOD("let_pads_accept"), []() { let_pads_accept(); });
	script.static_method(D_METHOD("put_back_defaults"), [controls]() { controls->bindings.put_back_defaults(); });
	script.static_method(D_METHOD("hold_back", "holder", "on"),
			[controls](Object *holder, bool on) { controls->hold_back(holder, on); });

	// The node is not used: what is heard belongs to the shared Controls and outlives a watcher
	// that is freed.
	script.method(
			D_METHOD("_input", "event"), [controls](Node *, const Ref<InputEvent> &event) { controls->hear(event); });
	script.method(D_METHOD("_process", "delta"), [controls](Node *, double delta) { controls->pass_time(delta); });
});
