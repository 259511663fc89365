#include "input.hpp"

#include "fingers.hpp"

#include "base/addon_scripts.hpp"
#include "base/lasting.hpp"
#include "base/name.hpp"
#include "base/script_table.hpp"
#include "base/values.hpp"
#include "machine/machine_base.hpp"
#include "machine/run.hpp"
#include "machine/slot_memory.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <deque>
#include <mutex>
#include <vector>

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

static const StringName &if_in_the_map(const StringName &action) {
	return is_empty(action) || InputMap::get_singleton()->has_action(action) ? action : TW_NAME("");
}

// The script may write to its table at any time. So each frame asks whether it has changed, and only then is it read.
static const StringName &known_action(const StringName &input) {
	struct Control {
		StringName action;
		uint32_t table = 0;
	};
	static Lasting<NameMap<Control>> controls;
	static running::OnceAFrame<uint32_t> table;
	const uint32_t now = table.get([] { return uint32_t(control_of.get().hash()); });
	Control &control = controls.get()[input];
	if (is_empty(control.action) || control.table != now) {
		if (is_empty(input) || InputMap::get_singleton()->has_action(input)) {
			return input;
		}
		control = { StringName(control_of.get().get(input, StringName())), now };
	}
	return if_in_the_map(control.action);
}

// Empty when the script must be asked.
static const StringName &engine_action(const StringName &input) {
	prepare();
	return is_same(input, TW_NAME("Any Key or Button")) || is_held_back() ? TW_NAME("") : known_action(input);
}

const StringName &godot::input_action_for(const StringName &input) {
	prepare();
	const StringName &action = known_action(input);
	if (!is_empty(action) || is_empty(input)) {
		return action;
	}
	// Each input has a place of its own, so that the answers for several can be held.
	static Lasting<NameMap<StringName>> answers;
	StringName &answer = answers.get()[input];
	answer = StringName(addon::input.call(TW_NAME("action_for"), input));
	return if_in_the_map(answer);
}

bool godot::input_held(const StringName &input) {
	const StringName &action = engine_action(input);
	return is_empty(action) ? as_truth(addon::input.call(TW_NAME("is_held"), input))
							: Input::get_singleton()->is_action_pressed(action);
}

double godot::input_strength(const StringName &input) {
	const StringName &action = engine_action(input);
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

static SceneTree *running_tree() {
	return Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
}

static bool is_pressed_now(const StringName &input) {
	const StringName &action = engine_action(input);
	return is_empty(action) ? as_truth(addon::input.call(TW_NAME("just_pressed"), running_tree(), input))
							: Input::get_singleton()->is_action_just_pressed(action) && !was_held_when_made(action);
}

namespace {

// A press may lead on as it comes, once it was held for long enough, and as it ends.
enum Step { PRESSED, HELD, LET_GO, STEPS };

struct Press {
	Moment came;
	// The scene that was played then.
	uint64_t scene = 0;
	Moment ended = {};
	// The newest state there was when each of its steps first led on: none that was entered since hears the same.
	int64_t newest[STEPS] = { INT64_MAX, INT64_MAX, INT64_MAX };
	// Machines that went on as it came.
	HashSet<uint64_t> led = {};
	// Machines that were told that it is held.
	HashSet<uint64_t> told = {};

	bool lasts() const { return came.frame >= 0 && ended.frame < 0; }
	int64_t frame_of(Step step) const { return (step == LET_GO ? ended : came).frame; }
};

// Those of an input, the last one first. Who has heard one still hears of its end when others have come in a pause.
struct Presses : std::deque<Press> {
	Presses() : deque(1) {}
	// In no frame yet, or in none since input was held back.
	int64_t looked_in = -1;
	// The newest state there was by then.
	int64_t newest_before_wait = 0;
};

// Of a press that nobody could hear: only who is told that it is held hears that it was let go.
constexpr uint64_t unknown_scene = UINT64_MAX;

constexpr size_t many = 64;

} // namespace

static Lasting<NameMap<Presses>> presses;

static uint64_t current_scene() {
	const SceneTree *tree = running_tree();
	const Node *scene = tree ? tree->get_current_scene() : nullptr;
	return scene ? scene->get_instance_id() : 0;
}

// A release is one of a press that was heard, or the key that ends a wait for a new one would be let go for the game.
// It comes when both kinds of frames have heard of the press, so that the state to which that leads can wait for it.
static void note_press(const StringName &input, Presses &r_known) {
	if (is_held_back()) {
		if (std::exchange(r_known.looked_in, -1) >= 0) {
			r_known.newest_before_wait = running::Run::newest_serial;
		}
		return;
	}
	const bool is_new = r_known.looked_in < 0;
	Press &last = r_known.front();
	const int64_t frame = running::GameClock::frame();
	// Once as a frame begins, so that nobody misses what a script presses in the middle of it.
	if (std::exchange(r_known.looked_in, frame) == frame || last.came.is_now()) {
		return;
	}
	const Moment now = Moment::now();
	const bool is_one_key = !is_same(input, TW_NAME("Any Key or Button"));
	const bool was_down = last.lasts();
	// The engine may say so late of one that was down before its action was made.
	const bool was_down_before = is_one_key && was_down && last.scene == unknown_scene;
	const bool is_pressed = !is_empty(input) && !was_down_before && is_pressed_now(input);
	if (was_down && last.came.frame < now.frame && last.came.step < now.step &&
			((is_pressed && is_one_key) || !input_held(input))) {
		player_acted = now;
		// Of any key there may be several.
		for (Press &press : r_known) {
			if (press.lasts()) {
				press.ended = now;
				// Whoever has come while input was held back has nothing to do with what was let go meanwhile.
				press.newest[LET_GO] = is_new ? r_known.newest_before_wait : INT64_MAX;
			}
		}
	}
	if (is_pressed) {
		r_known.push_front({ now, current_scene() });
		r_known.resize(MIN(r_known.size(), many));
		player_acted = now;
	}
	if (is_new) {
		remember_presses_of(input);
		if (!is_pressed && !was_down && input_held(input)) {
			r_known.push_front({ { 0, 0 }, unknown_scene });
		}
	}
}

static Presses &presses_of(const StringName &input) {
	Presses &known = presses.get()[input];
	note_press(input, known);
	return known;
}

static Press &last_press_of(const StringName &input) {
	return presses_of(input).front();
}

int64_t godot::last_press(const StringName &input) {
	return presses.get()[input].front().came.frame;
}

// Those that designs name, which are loaded on any thread. The next frame takes them up.
static std::mutex naming;
static Lasting<std::vector<StringName>> named;

void godot::note_presses_of(const StringName &input) {
	if (!Engine::get_singleton()->is_editor_hint()) {
		const std::lock_guard<std::mutex> lock(naming);
		named.get().push_back(input);
	}
}

// Whoever asks may have an interval to wait for, or stand still. What code presses at the end of a frame, the engine
// only tells in the next physics frame.
static void note_presses() {
	std::unique_lock<std::mutex> lock(naming);
	const std::vector<StringName> newly_named = std::exchange(named.get(), {});
	lock.unlock();
	for (const StringName &input : newly_named) {
		presses.get()[input];
	}
	for (KeyValue<StringName, Presses> &known : presses.get()) {
		note_press(known.key, known.value);
	}
}

static const EachFrame keep_noting(note_presses, true);

// When something closed that had the player's attention, and the newest state there was by then.
static Moment used_up;
static int64_t newest_when_used_up = 0;

void godot::use_up_presses(SceneTree *tree) {
	used_up = Moment::now();
	newest_when_used_up = running::Run::newest_serial;
	use_up_fingers(tree);
}

// It came then, or so shortly before that the next physics step had yet to hear of it.
static bool is_used_up(const Moment &press) {
	return press.frame == used_up.frame || (press.frame < used_up.frame && press.step == used_up.step);
}

static bool was_heard(const TWMachineBase *machine, const Press &press) {
	return !is_used_up(press.came) && !stood_still_at(machine, press.came);
}

// The parts of a machine hear what it hears.
static uint64_t whole_of(const TWMachineBase *machine) {
	return whole_around(const_cast<TWMachineBase *>(machine))->id();
}

void godot::promise_release(const TWMachineBase *machine, const StringName &input) {
	last_press_of(input).told.insert(whole_of(machine));
}

bool godot::heard_last_press(const TWMachineBase *machine, const StringName &input) {
	return was_heard(machine, last_press_of(input));
}

// One button may have several names, and be in several actions.
static bool share_a_button(const StringName &one, const StringName &other) {
	if (is_same(one, other)) {
		return true;
	}
	const StringName &action = input_action_for(one);
	const StringName &other_action = input_action_for(other);
	if (is_empty(action) || is_empty(other_action)) {
		return true; // Any Key or Button has no action.
	}
	InputMap *map = InputMap::get_singleton();
	for (const Variant &event : Array(map->action_get_events(action))) {
		if (map->event_is_action(event, other_action)) {
			return true;
		}
	}
	return false;
}

// Whether that step of a press has led on, under any of its names.
template <typename F>
static bool has_led(const StringName &input, const Press &press, Step step, F by) {
	for (const KeyValue<StringName, Presses> &known : presses.get()) {
		for (const Press &other : known.value) {
			if (other.frame_of(step) == press.frame_of(step) && by(other) && share_a_button(known.key, input)) {
				return true;
			}
			if (other.came.frame < press.came.frame) {
				break; // So did those that are left.
			}
		}
	}
	return false;
}

static bool has_led_here(const TWMachineBase *machine, const StringName &input, const Press &press, Step step) {
	const int64_t state = machine->_core_serial();
	return (press.frame_of(step) == used_up.frame && state > newest_when_used_up) ||
			has_led(input, press, step, [&](const Press &other) { return state > other.newest[step]; });
}

bool godot::is_press_now(const TWMachineBase *machine, const StringName &input) {
	const Press &press = last_press_of(input);
	return press.came.is_now() && was_heard(machine, press);
}

bool godot::input_just_pressed(const TWMachineBase *machine, const StringName &input) {
	return is_press_now(machine, input) && !machine->press_already_used(input) &&
			!has_led_here(machine, input, last_press_of(input), PRESSED);
}

// As scripts know it, too.
static StringName release_of(const StringName &input) {
	return "released " + input;
}

static bool knows_of(const TWMachineBase *machine, const Press &press) {
	const auto has_joined = [&] { return has_begun_since(machine, press.came) && press.scene == current_scene(); };
	return was_heard(machine, press) || (has_joined() && !is_used_up(press.came)) || press.told.has(whole_of(machine));
}

// The press whose end the machine hears now: the last one that ended since it has heard of any. Null for none.
static Press *let_go_for(const TWMachineBase *machine, const StringName &input) {
	for (Press &press : presses_of(input)) {
		const Moment &end = press.ended;
		if (end.frame >= 0 && !end.is_now() && machine->has_heard_player_since(end)) {
			break;
		}
		if (end.frame >= 0 && knows_of(machine, press)) {
			return &press;
		}
	}
	return nullptr;
}

bool godot::input_just_released(const TWMachineBase *machine, const StringName &input) {
	const Press *press = let_go_for(machine, input);
	return press && !is_held_back() && !machine->press_already_used(release_of(input)) &&
			!has_led_here(machine, input, *press, LET_GO);
}

static void lead_on(TWMachineBase *machine, Press &press, Step step, const StringName &for_scripts) {
	machine->use_press(for_scripts);
	// A held one may lead on again and again, and other fingers have nothing to do with that.
	if (press.newest[step] == INT64_MAX) {
		press.newest[step] = running::Run::newest_serial;
		note_fingers_led_on(machine->tree_around(machine));
	}
}

void godot::use_press(TWMachineBase *machine, const StringName &input, bool leads_on) {
	Press &press = last_press_of(input);
	if (leads_on) {
		press.led.insert(whole_of(machine));
	}
	lead_on(machine, press, PRESSED, input);
}

void godot::use_press_behind_answer(TWMachineBase *machine, int32_t slot, const StringName &event) {
	const SlotMemory *memory = machine->find_memory(slot);
	PressBehindAnswer *press = memory ? memory->find<PressBehindAnswer>() : nullptr;
	const StringName input = press ? std::exchange(press->input, StringName()) : StringName();
	if (!is_empty(input) && machine->goes_on_by(event)) {
		use_press(machine, input);
	}
}

void godot::use_release(TWMachineBase *machine, const StringName &input) {
	if (Press *press = let_go_for(machine, input)) {
		lead_on(machine, *press, LET_GO, release_of(input));
	}
}

void godot::use_hold(TWMachineBase *machine, const StringName &input, bool leads_on) {
	use_press(machine, input, leads_on);
	promise_release(machine, input);
	if (leads_on) {
		lead_on(machine, last_press_of(input), HELD, input);
	}
}

bool godot::has_hold_led_here(const TWMachineBase *machine, const StringName &input) {
	return has_led_here(machine, input, last_press_of(input), HELD);
}

bool godot::stick_pushes(const StringName &input) {
	return as_truth(addon::input.call(TW_NAME("has_stick_push"), input));
}

void godot::remember_presses_of(const StringName &input) {
	addon::input.call(TW_NAME("remember_presses_of"), input);
}

bool godot::pressed_lately(const TWMachineBase *machine, const StringName &input, double seconds) {
	const Press &press = last_press_of(input);
	const uint64_t whole = whole_of(machine);
	return press.came.frame > used_up.frame && was_heard(machine, press) &&
			!has_led(input, press, PRESSED, [&](const Press &other) { return other.led.has(whole); }) &&
			as_truth(addon::input.call(TW_NAME("pressed_lately"), input, seconds));
}

void godot::take_press(const StringName &input) {
	addon::input.call(TW_NAME("take_press"), input);
}

static double push_along(const StringName &back, const StringName &forward) {
	const StringName &backwards = input_action_for(back);
	const StringName &forwards = input_action_for(forward);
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
