#include "input.hpp"

#include "fingers.hpp"

#include "base/addon_scripts.hpp"
#include "base/lasting.hpp"
#include "base/name.hpp"
#include "base/script_table.hpp"
#include "base/values.hpp"
#include "machine/machine_base.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/core/math.hpp>

using namespace godot;

static ScriptTable control_of(addon::input, "_control_of");
static ScriptTable on_a_stick(addon::input, "_on_a_stick");
static ScriptTable held_since_made(addon::input, "_held_since_made");

static constexpr double dead_zone = 0.2;

static bool may_be_held_back = true;

void godot::look_for_held_back_input() {
	may_be_held_back = true;
}

// The script fills its tables when it is first asked for an action.
static void prepare() {
	static uint64_t prepared = 0;
	Object *script = addon::input.loaded();
	if (script && prepared != script->get_instance_id()) {
		prepared = script->get_instance_id();
		may_be_held_back = true;
		script->call("action_for", StringName());
	}
}

static bool is_held_back() {
	if (may_be_held_back) {
		const Object *script = addon::input.loaded();
		may_be_held_back = !script || script->get(TW_NAME("_swallowed")).get_type() != Variant::NIL;
		return script && may_be_held_back;
	}
	return false;
}

static StringName known_action(const StringName &input) {
	const InputMap *map = InputMap::get_singleton();
	if (is_empty(input) || map->has_action(input)) {
		return input;
	}
	const Variant listed = control_of.get().get(input, Variant());
	if (listed.get_type() == Variant::NIL) {
		return StringName();
	}
	StringName control = listed;
	if (!map->has_action(control)) {
		control = StringName();
	}
	return control;
}

// Empty when the script must be asked.
static StringName engine_action(const StringName &input) {
	prepare();
	return is_same(input, TW_NAME("Any Key or Button")) || is_held_back() ? StringName() : known_action(input);
}

StringName godot::input_action_for(const StringName &input) {
	prepare();
	StringName action = known_action(input);
	if (is_empty(action) && !is_empty(input)) {
		action = StringName(addon::input.call(TW_NAME("action_for"), input));
	}
	return action;
}

bool godot::input_held(const StringName &input) {
	const StringName action = engine_action(input);
	return is_empty(action) ? as_truth(addon::input.call(TW_NAME("is_held"), input))
							: Input::get_singleton()->is_action_pressed(action);
}

double godot::input_strength(const StringName &input) {
	const StringName action = engine_action(input);
	if (is_empty(action)) {
		return as_number(addon::input.call(TW_NAME("strength"), input));
	}
	const double strength = Input::get_singleton()->get_action_strength(action);
	if (!on_a_stick.get().has(action)) {
		return strength;
	}
	// A stick counts as pressed from half way, but tells how far it is pushed long before.
	const double push = Input::get_singleton()->get_action_raw_strength(action);
	return MAX(strength, CLAMP((push - dead_zone) / (1 - dead_zone), 0.0, 1.0));
}

// An action made while its key was down is pressed at once for the engine, though the player pressed nothing.
static bool was_held_when_made(const StringName &action) {
	Dictionary &held = held_since_made.get();
	if (!held.has(action)) {
		return false;
	}
	if (int64_t(Engine::get_singleton()->get_process_frames()) <= int64_t(held[action]) + 1) {
		return true;
	}
	held.erase(action);
	return false;
}

// What comes before a frame is heard in it, and in the next physics step.
static uint64_t used_up_frame = UINT64_MAX;
static uint64_t used_up_step = UINT64_MAX;

static bool are_presses_used_up() {
	const Engine *engine = Engine::get_singleton();
	return engine->is_in_physics_frame() ? engine->get_physics_frames() == used_up_step
										 : engine->get_process_frames() == used_up_frame;
}

bool godot::input_just_pressed(const Node *asker, const StringName &input) {
	const StringName action = engine_action(input);
	const bool is_pressed = is_empty(action)
			? as_truth(addon::input.call(TW_NAME("just_pressed"), asker->get_tree(), input))
			: Input::get_singleton()->is_action_just_pressed(action) && !was_held_when_made(action);
	return is_pressed && !are_presses_used_up();
}

bool godot::input_just_released(const Node *asker, const StringName &input) {
	const StringName action = engine_action(input);
	const bool is_released = is_empty(action)
			? as_truth(addon::input.call(TW_NAME("just_released"), asker->get_tree(), input))
			: Input::get_singleton()->is_action_just_released(action);
	return is_released && !are_presses_used_up();
}

static bool use_once(TWMachineBase *machine, const StringName &name) {
	if (machine->press_already_used(name)) {
		return false;
	}
	machine->use_press(name);
	note_fingers_led_on(machine->is_inside_tree() ? machine->get_tree() : nullptr);
	return true;
}

bool godot::use_press_once(TWMachineBase *machine, const StringName &input) {
	return use_once(machine, input);
}

bool godot::use_release_once(TWMachineBase *machine, const StringName &input) {
	return use_once(machine, "released " + input);
}

// The inputs whose earlier presses somebody asks for.
static Lasting<Dictionary> asked_for_later;

void godot::use_up_presses(SceneTree *tree) {
	const Engine *engine = Engine::get_singleton();
	used_up_frame = engine->get_process_frames();
	used_up_step = engine->get_physics_frames() + !engine->is_in_physics_frame();
	for (const Variant &input : asked_for_later.get().keys()) {
		take_press(input);
	}
	use_up_fingers(tree);
}

bool godot::stick_pushes(const StringName &input) {
	return as_truth(addon::input.call(TW_NAME("has_stick_push"), input));
}

void godot::remember_presses_of(const StringName &input) {
	addon::input.call(TW_NAME("remember_presses_of"), input);
}

bool godot::pressed_lately(const StringName &input, double seconds) {
	asked_for_later.get()[input] = true;
	return as_truth(addon::input.call(TW_NAME("pressed_lately"), input, seconds));
}

void godot::take_press(const StringName &input) {
	addon::input.call(TW_NAME("take_press"), input);
}

static double push_along(const StringName &back, const StringName &forward) {
	const StringName backwards = input_action_for(back);
	const StringName forwards = input_action_for(forward);
	if (is_empty(backwards) || is_empty(forwards)) {
		return 0;
	}
	if (is_held_back()) {
		return as_number(addon::input.call(TW_NAME("strength"), forward)) -
				as_number(addon::input.call(TW_NAME("strength"), back));
	}
	const Input *engine = Input::get_singleton();
	return engine->get_action_raw_strength(forwards) - engine->get_action_raw_strength(backwards);
}

Vector2 godot::input_direction(
		const StringName &left, const StringName &right, const StringName &up, const StringName &down) {
	const Vector2 push(push_along(left, right), push_along(up, down));
	const double length = push.length();
	return length > dead_zone ? push.normalized() * MIN((length - dead_zone) / (1 - dead_zone), 1.0) : Vector2();
}
