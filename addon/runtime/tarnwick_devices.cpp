/*
 * Keeps track of the kind of input device used last and of the frames in which something was
 * pressed. A watcher node with this same script passes input events to hear(), which updates one
 * Devices object that all the static methods share. last_used() and any_just_pressed() also make
 * the watcher when it is missing, while last_pad() and watch() don't. Callables given to watch()
 * are called when the kind changes.
 */
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_joypad_motion.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <script/cpp_script.hpp>

#include <set>
#include <tuple>
#include <vector>

using namespace godot;

namespace {

constexpr const char *path = "res://addons/tarnwick/runtime/tarnwick_devices.gd";
// Sticks never rest quite in the middle.
constexpr double least_tilt = 0.5;

struct Devices {
	uint64_t watcher_id = 0;
	String last = "keyboard";
	int64_t pad = -1;
	// No frame has this number, so nothing counts as pressed before the first press.
	uint64_t pressed_frame = UINT64_MAX;
	uint64_t pressed_step = UINT64_MAX;
	std::vector<Callable> told;
	// Each stick that is pushed: its pad, its axis, and whether forward.
	std::set<std::tuple<int64_t, int64_t, bool>> pushed;

	// Answers null while it waits to join the root.
	Node *watcher(SceneTree *p_tree) {
		Node *node = Object::cast_to<Node>(ObjectDB::get_instance(watcher_id));
		if (!node) {
			node = memnew(Node);
			// Kept at once, so that a second call before the deferred add_child() finds this node
			// and doesn't make another.
			watcher_id = node->get_instance_id();
			node->set_name("TarnwickDevices");
			// Input must be heard while the game is paused too.
			node->set_process_mode(Node::PROCESS_MODE_ALWAYS);
			const Ref<Script> self = Scripts::load(path);
			node->set_script(self);
			self->set("_known", node);
			p_tree->get_root()->call_deferred("add_child", node);
		}
		return node->is_inside_tree() ? node : nullptr;
	}

	// A stick goes on reporting while it is held, but is pressed only as it passes half way.
	bool is_new_press(const Ref<InputEvent> &p_event) {
		const InputEventJoypadMotion *motion = Object::cast_to<InputEventJoypadMotion>(p_event.ptr());
		if (!motion) {
			return p_event->is_pressed() && !p_event->is_echo();
		}
		const bool forward = motion->get_axis_value() > 0;
		// A stick can swing from one side to the other without a report near the middle, so the
		// opposite side is always let go first.
		pushed.erase({ motion->get_device(), motion->get_axis(), !forward });
		if (Math::abs(motion->get_axis_value()) < least_tilt) {
			pushed.erase({ motion->get_device(), motion->get_axis(), forward });
			return false;
		}
		// insert() says whether the entry is new. Tilts of 0.3, 0.6, 0.8, 0.4 and 0.7 give presses
		// at 0.6 and at 0.7.
		return pushed.insert({ motion->get_device(), motion->get_axis(), forward }).second;
	}

	void hear(const Ref<InputEvent> &p_event) {
		// Comes before any return: a stick below half way has no kind, yet it must be taken out of
		// pushed.
		const bool is_press = is_new_press(p_event);
		// A touch also comes as the mouse that it stands in for.
		constexpr int64_t emulated = -1;
		const String kind = p_event->get_device() == emulated ? String() : kind_of(p_event);
		if (kind.is_empty()) {
			return;
		}
		if (is_press) {
			pressed_frame = Engine::get_singleton()->get_process_frames();
			// Input comes between physics steps, so the press belongs to the step that is about to
			// run.
			pressed_step = Engine::get_singleton()->get_physics_frames() + 1;
		}
		if (kind == "gamepad") {
			pad = p_event->get_device();
		}
		if (kind != last) {
			last = kind;
			// A listener may call watch() or unwatch(), which would upset a loop over the list
			// itself.
			const std::vector<Callable> listeners = told;
			for (const Callable &listener : listeners) {
				listener.call(last);
			}
		}
	}

	static String kind_of(const Ref<InputEvent> &p_event) {
		if (p_event->is_class("InputEventKey")) {
			return "keyboard";
		}
		if (p_event->is_class("InputEventMouse")) {
			return "mouse";
		}
		if (p_event->is_class("InputEventScreenTouch") || p_event->is_class("InputEventScreenDrag")) {
			return "touch";
		}
		const InputEventJoypadMotion *motion = Object::cast_to<InputEventJoypadMotion>(p_event.ptr());
		// A slight drift of a stick gives an empty kind, so it can't take over from the keyboard.
		const bool is_meant = motion ? Math::abs(motion->get_axis_value()) >= least_tilt
									 : p_event->is_class("InputEventJoypadButton");
		return is_meant ? "gamepad" : "";
	}
};

String make_of(const String &p_name) {
	const struct {
		const char *word;
		const char *make;
	} words[] = { { "xbox", "xbox" }, { "xinput", "xbox" }, { "playstation", "playstation" },
		{ "dualshock", "playstation" }, { "dualsense", "playstation" }, { "ps3", "playstation" },
		{ "ps4", "playstation" }, { "ps5", "playstation" }, { "nintendo", "nintendo" }, { "switch", "nintendo" },
		{ "joy-con", "nintendo" } };
	// The first word found decides, in any case of letters: "PS5 Controller" gives "playstation".
	for (const auto &entry : words) {
		if (p_name.to_lower().contains(entry.word)) {
			return entry.make;
		}
	}
	return "other";
}

} // namespace

// Knows which device the player used last. The watcher under the root hears all input before anybody uses it up.
static const ScriptFile file(path, "", [](ScriptBuilder &script) {
	// The methods below capture this pointer, so they all work on one state, whichever node or
	// script calls them.
	const auto devices = std::make_shared<Devices>();

	script.extends("Node")
			.constant("NAME", "TarnwickDevices")
			.constant("GAMEPAD", "gamepad")
			.static_variable("_known", static_cast<Object *>(nullptr));

	script.static_method(D_METHOD("last_used", "tree"), [devices](SceneTree *tree) {
		devices->watcher(tree);
		return devices->last;
	});
	script.static_method(D_METHOD("any_just_pressed", "tree"), [devices](SceneTree *tree) {
		devices->watcher(tree);
		// Physics steps and drawn frames are counted apart, so the answer depends on where the
		// question is asked.
		return Engine::get_singleton()->is_in_physics_frame()
				? devices->pressed_step == Engine::get_singleton()->get_physics_frames()
				: devices->pressed_frame == Engine::get_singleton()->get_process_frames();
	});
	script.static_method(D_METHOD("last_pad", "tree"), [devices](SceneTree *) { return devices->pad; });
	script.static_method(D_METHOD("pad_kind", "pad"), [](int64_t pad) {
		return pad < 0 ? String("other") : make_of(Input::get_singleton()->get_joy_name(int32_t(pad)));
	});
	script.static_method(D_METHOD("pad_numbered", "tree", "number"), [devices](SceneTree *, int64_t number) -> int64_t {
		const Array pads = Input::get_singleton()->get_connected_joypads();
		// 0 or less asks for the pad used last. If that is no longer connected, the first one
		// takes its place below.
		if (number <= 0 && pads.has(devices->pad)) {
			return devices->pad;
		}
		// Numbers start at 1. With two pads connected, 2 gives the second and 3 gives -1.
		const int64_t place = MAX(number, int64_t(1)) - 1;
		return place < pads.size() ? int64_t(pads[place]) : -1;
	});
	script.static_method(
			D_METHOD("watch", "callable"), [devices](const Callable &callable) { devices->told.push_back(callable); });
	script.static_method(D_METHOD("unwatch", "callable"), [devices](const Callable &callable) {
		std::vector<Callable> &told = devices->told;
		// Takes out every copy of the callable, even if it was added more than once; an unknown
		// one changes nothing.
		told.erase(std::remove(told.begin(), told.end(), callable), told.end());
	});

	script.method(
			D_METHOD("_input", "event"), [devices](Node *, const Ref<InputEvent> &event) { devices->hear(event); });
	// Values written to these properties are dropped, as their getters read the shared state.
	const auto read_only = [](Object *, const Variant &) {};
	script.exported(
			PropertyInfo(Variant::STRING, "_last"), [devices](Object *) { return Variant(devices->last); }, read_only);
	script.exported(
			PropertyInfo(Variant::BOOL, "_pressed_now"),
			[devices](Object *) {
				return Variant(devices->pressed_frame == Engine::get_singleton()->get_process_frames());
			},
			read_only);
	script.exported(
			PropertyInfo(Variant::BOOL, "_pressed_step"),
			[devices](Object *) {
				return Variant(devices->pressed_step == Engine::get_singleton()->get_physics_frames());
			},
			read_only);
});
