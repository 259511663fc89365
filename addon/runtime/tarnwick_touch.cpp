/*
 * Follows fingers and the left mouse button through input events and tells which are down and
 * which were just lifted. listen puts a node with this same script under the root, and its _input
 * passes the events to the one Fingers that the script's functions share. A press opens a record
 * in down, moves update it, and a lift turns it into a finished record in lifts. Before listen is
 * called there is no watcher to hear anything.
 */
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/input_event_screen_drag.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/classes/window.hpp>
#include <script/cpp_script.hpp>

#include <algorithm>

using namespace godot;

namespace {

constexpr const char *path = "res://addons/tarnwick/runtime/tarnwick_touch.gd";
// Touch indices start at 0, so the mouse can't collide with a finger.
constexpr int64_t mouse = -1;

class Fingers {
public:
	// Records by finger. Scripts get this very dictionary from fingers, not a copy, so they see
	// later changes and must not write to it.
	Dictionary down;

	// The watcher joins the root at the end of the frame.
	void listen(SceneTree *p_tree) {
		// An id, unlike a pointer, can still be asked about after the watcher was freed. It is
		// known at once, so a second call in the same frame adds no second watcher.
		if (ObjectDB::get_instance(watcher_id)) {
			return;
		}
		// Lifts may have been missed while no watcher was there, and such fingers would stay down
		// for good.
		down.clear();
		Node *watcher = memnew(Node);
		watcher_id = watcher->get_instance_id();
		watcher->set_name("TarnwickTouch");
		// A finger lifted while the game is paused must be heard as well.
		watcher->set_process_mode(Node::PROCESS_MODE_ALWAYS);
		watcher->set_script(Scripts::load(path));
		p_tree->get_root()->call_deferred("add_child", watcher);
	}

	void hear(InputEvent *p_event) {
		// A finger also comes as the mouse that it stands in for, and the other way round.
		if (p_event->get_device() == InputEvent::DEVICE_ID_EMULATION) {
			return;
		}
		if (const InputEventScreenTouch *touch = Object::cast_to<InputEventScreenTouch>(p_event)) {
			press_or_lift(touch, touch->get_index(), touch->get_position());
		} else if (const InputEventScreenDrag *drag = Object::cast_to<InputEventScreenDrag>(p_event)) {
			move(drag->get_index(), drag->get_position());
		} else if (const InputEventMouseMotion *motion = Object::cast_to<InputEventMouseMotion>(p_event)) {
			move(mouse, motion->get_position());
		} else if (const InputEventMouseButton *button = Object::cast_to<InputEventMouseButton>(p_event)) {
			if (button->get_button_index() == MOUSE_BUTTON_LEFT) {
				press_or_lift(button, mouse, button->get_position());
			}
		}
	}

	// One frame and one physics step are told of each.
	Array lifted() const {
		const Engine *engine = Engine::get_singleton();
		Array records;
		for (const Lift &lift : lifts) {
			// A lift in frame 100, after 50 physics steps, is told to process code in frame 100
			// and to physics code in step 51, the next one to run.
			if (engine->is_in_physics_frame() ? lift.step == engine->get_physics_frames()
											  : lift.frame == engine->get_process_frames()) {
				records.push_back(lift.record);
			}
		}
		return records;
	}

private:
	struct Lift {
		Dictionary record;
		uint64_t frame;
		uint64_t step;
	};

	uint64_t watcher_id = 0;
	std::vector<Lift> lifts;

	static double now() { return Time::get_singleton()->get_ticks_msec() / 1000.0; }

	void press_or_lift(const InputEvent *p_event, int64_t p_finger, const Vector2 &p_place) {
		if (p_event->is_pressed()) {
			Dictionary record;
			record["start"] = p_place;
			record["where"] = p_place;
			record["since"] = now();
			record["travel"] = 0.0;
			down[p_finger] = record;
			return;
		}
		// A touch that the system takes away is no gesture.
		if (down.has(p_finger) && !p_event->is_canceled()) {
			// The place of the lift counts for "where" and "travel" too, even if no drag event led
			// there.
			move(p_finger, p_place);
			lift(p_finger, down[p_finger]);
		}
		down.erase(p_finger);
	}

	// A finger that went away and came back has not kept still.
	void move(int64_t p_finger, const Vector2 &p_place) {
		if (down.has(p_finger)) {
			// Shares its data with the entry in down, so the writes below need no storing back.
			Dictionary record = down[p_finger];
			record["where"] = p_place;
			// The farthest distance from the start, not the length of the way: 30 pixels out and
			// back again leaves 30.
			record["travel"] = MAX(double(record["travel"]), double(p_place.distance_to(record["start"])));
		}
	}

	void lift(int64_t p_finger, const Dictionary &p_down) {
		const Engine *engine = Engine::get_singleton();
		Dictionary record;
		for (const char *key : { "start", "since", "travel" }) {
			record[key] = p_down[key];
		}
		record["finger"] = p_finger;
		record["end"] = p_down["where"];
		record["seconds"] = now() - double(p_down["since"]);
		// Input comes before the frame's work, also by a clock that stands still within a frame.
		record["at"] = int64_t(Time::get_singleton()->get_ticks_usec()) - 1;
		const Lift lift = { record, engine->get_process_frames(), engine->get_physics_frames() + 1 };
		// Both must be over. With a lift in frame 100 for step 51 and another in frame 101, also
		// for step 51, the first stays, as its step is still to come.
		const auto is_past = [&](const Lift &earlier) {
			return earlier.frame < lift.frame && earlier.step < lift.step;
		};
		lifts.erase(std::remove_if(lifts.begin(), lifts.end(), is_past), lifts.end());
		lifts.push_back(lift);
	}
};

Variant world_place(Node *p_node, const Vector2 &p_point) {
	if (!p_node || !p_node->is_inside_tree()) {
		return Variant();
	}
	const Ref<Script> pointer = Scripts::load("res://addons/tarnwick/runtime/tarnwick_mouse.gd");
	const Viewport *viewport = p_node->get_viewport();
	constexpr int64_t world_layer = 1;
	// In 2D the inverse canvas transform leads from the screen back to the world, so camera
	// movement and zoom are taken into account.
	return pointer->call("is_2d_game", p_node).booleanize()
			? Variant(viewport->get_canvas_transform().affine_inverse().xform(p_point))
			: pointer->call("in_3d", viewport->get_camera_3d(), 0.0, world_layer, p_point);
}

} // namespace

// Tracks the fingers on the screen. The mouse is one of them while its left button is down.
static const ScriptFile file(path, "", [](ScriptBuilder &script) {
	// The functions below each hold a share, which keeps the one Fingers alive as long as they
	// are.
	const auto fingers = std::make_shared<Fingers>();

	script.extends("Node");
	script.static_method(D_METHOD("listen", "tree"), [fingers](SceneTree *tree) { fingers->listen(tree); });
	script.static_method(D_METHOD("fingers", "tree"), [fingers](SceneTree *) { return fingers->down; });
	script.static_method(D_METHOD("lifted", "tree"), [fingers](SceneTree *) { return fingers->lifted(); });
	script.static_method(D_METHOD("world_place", "node", "point"),
			[](Node *node, const Vector2 &point) { return world_place(node, point); });
	script.method(D_METHOD("_input", "event"), [fingers](Node *, InputEvent *event) { fingers->hear(event); });
});
