/*
 * Keeps the game's time: seconds summed for each way of running, a count of frames, and the
 * stretches of physics frames spent in a pause. follow() ties it to a scene tree's signals, and
 * from then on advance() reads the length of each frame, adds it to the sums and lets the
 * EachFrame lookers look. The process mode in force for a node picks the sum that for_node() hands
 * out, and tells frames_lived_since() whether pauses count. All of this state is static, so every
 * machine shares it.
 */
#include "game_clock.hpp"

#include "base/lasting.hpp"
#include "base/name.hpp"
#include "base/physics_frame.hpp"
#include "debugger.hpp"
#include "interpreter.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <deque>

using namespace godot;
using namespace godot::running;

Node *godot::decides_for(Node *node) {
	while (node && node->get_process_mode() == Node::PROCESS_MODE_INHERIT) {
		node = node->get_parent();
	}
	return node;
}

static Node::ProcessMode mode_in_force(const Node *node) {
	const Node *decides = decides_for(const_cast<Node *>(node));
	return decides ? decides->get_process_mode() : Node::PROCESS_MODE_PAUSABLE;
}

bool godot::runs_through_pause(const Node *node) {
	const Node::ProcessMode mode = mode_in_force(node);
	return mode == Node::PROCESS_MODE_ALWAYS || mode == Node::PROCESS_MODE_WHEN_PAUSED;
}

bool godot::goes_on(const TWMachineBase *machine) {
	const Interpreter &interpreter = Interpreter::of(machine);
	return !interpreter.paused && !interpreter.is_frozen;
}

Moment godot::player_acted;

Moment Moment::now() {
	const Engine *engine = Engine::get_singleton();
	// Between physics frames the step is the coming one: with the engine's count at 40 it is 41,
	// which is_now() then matches during step 41.
	return { int64_t(engine->get_process_frames()),
		int64_t(engine->get_physics_frames()) + !engine->is_in_physics_frame() };
}

bool Moment::is_now() const {
	const Engine *engine = Engine::get_singleton();
	return engine->is_in_physics_frame() ? step == int64_t(engine->get_physics_frames())
										 : frame == int64_t(engine->get_process_frames());
}

namespace {

struct Seconds {
	double always = 0.0;
	double while_not_paused = 0.0;
	double while_paused = 0.0;
};

// Callers keep pointers into these two, so they have to stay in place, and the sums are only ever
// added to.
Seconds process_time;
Seconds physics_time;
uint64_t tree_id = 0;

// The physics frames in which the game was paused.
struct Pause {
	int64_t first;
	int64_t last;
};
std::deque<Pause> pauses;

void note_paused_frame(int64_t p_frame) {
	constexpr size_t many = 64;
	// Frames in a row share one entry: 10, 11 and 12 become { 10, 12 }, and a pause at 20 starts {
	// 20, 20 }.
	if (!pauses.empty() && pauses.back().last == p_frame - 1) {
		pauses.back().last = p_frame;
		return;
	}
	pauses.push_back({ p_frame, p_frame });
	if (pauses.size() > many) {
		// Whoever asks about a frame before it has forgotten it long ago.
		pauses.pop_front();
	}
}

} // namespace

int64_t godot::frames_lived_since(int64_t p_frame, const Node *p_node) {
	const int64_t frames = physics_frame() - p_frame;
	int64_t paused = 0;
	// Goes from the newest pause back and stops at the first that ended by p_frame. Since frame
	// 10, a pause of 15 to 19 adds 19 - 14 = 5, and one of 8 to 12 adds only 12 - 10 = 2.
	for (auto pause = pauses.rbegin(); pause != pauses.rend() && pause->last > p_frame; ++pause) {
		paused += pause->last - MAX(pause->first - 1, p_frame);
	}
	// Mostly there was no pause, and no node has to be asked.
	switch (paused == 0 ? Node::PROCESS_MODE_ALWAYS : mode_in_force(p_node)) {
		case Node::PROCESS_MODE_ALWAYS:
			return frames;
		case Node::PROCESS_MODE_WHEN_PAUSED:
			return paused;
		default:
			return frames - paused;
	}
}

double godot::frame_seconds() {
	return GameClock::told(is_physics_frame());
}

void GameClock::follow(SceneTree *p_tree) {
	if (!p_tree || p_tree->get_instance_id() == tree_id || Engine::get_singleton()->is_editor_hint()) {
		return;
	}
	// An id, not a pointer, so that advance() notices when the tree is gone.
	tree_id = p_tree->get_instance_id();
	pauses.clear();
	p_tree->get_root()->connect(TW_NAME("window_input"), callable_mp_static(&GameClock::hear_player));
	for (const bool physics : { false, true }) {
		p_tree->connect(physics ? TW_NAME("physics_frame") : TW_NAME("process_frame"),
				callable_mp_static(&GameClock::advance).bind(physics));
		// The frame in which the first machine comes has begun.
		read_delta(p_tree, physics);
	}
}

// Of fingers and the wheel. Inputs that have a name are looked at in each frame, as a script may press them, too.
void GameClock::hear_player(const Ref<InputEvent> &p_event) {
	if (Object::cast_to<InputEventMouseButton>(p_event.ptr()) ||
			Object::cast_to<InputEventScreenTouch>(p_event.ptr())) {
		player_acted = Moment::now();
	}
}

void GameClock::read_delta(const SceneTree *p_tree, bool p_physics) {
	const Window *root = p_tree->get_root();
	deltas[p_physics] = p_physics ? root->get_physics_process_delta_time() : root->get_process_delta_time();
	follow_speed();
}

void GameClock::follow_speed() {
	static uint64_t process_frame = UINT64_MAX;
	Engine *engine = Engine::get_singleton();
	const double speed = engine->get_time_scale();
	// A process frame and the physics frames before it go by the same.
	if (std::exchange(process_frame, engine->get_process_frames()) != engine->get_process_frames()) {
		speed_before = speed;
	}
	change_of_speed = speed_before > 0.0 ? speed / speed_before : 1.0;
}

void GameClock::advance(bool p_physics) {
	// Counted even without a tree, and before the lookers run, so that OnceAFrame looks afresh for
	// them.
	frames++;
	const SceneTree *tree = Object::cast_to<SceneTree>(ObjectDB::get_instance(tree_id));
	if (!tree) {
		return;
	}
	read_delta(tree, p_physics);
	Seconds &time = p_physics ? physics_time : process_time;
	time.always += delta(p_physics);
	(tree->is_paused() ? time.while_paused : time.while_not_paused) += delta(p_physics);
	if (p_physics && tree->is_paused()) {
		note_paused_frame(physics_frame());
	}
	if (!p_physics) {
		DebuggerLink::refresh();
	}
	EachFrame::each([p_physics](const EachFrame &one) {
		if (!p_physics || one.in_physics_too) {
			one.look();
		}
	});
}

double GameClock::told_at_once(bool p_physics) {
	const bool in_physics = is_physics_frame();
	// Those of the physics come first, so the next that a process frame leads to are a whole frame away.
	const bool are_told = p_physics == in_physics ? tweens_told_in == frames : p_physics;
	return are_told ? 0.0 : told(p_physics);
}

// The mode is looked up only here: whoever keeps the pointer has to ask again when the node's mode
// changes.
const double *GameClock::for_node(const Node *p_node, bool p_physics) {
	const Seconds &time = p_physics ? physics_time : process_time;
	switch (mode_in_force(p_node)) {
		case Node::PROCESS_MODE_DISABLED:
			return nullptr;
		case Node::PROCESS_MODE_ALWAYS:
			return &time.always;
		case Node::PROCESS_MODE_WHEN_PAUSED:
			return &time.while_paused;
		default:
			return &time.while_not_paused;
	}
}

static const AtTheEnd forget_tree([] { tree_id = 0; });
