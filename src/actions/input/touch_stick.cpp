#include "kind/kind.hpp"
#include "toolbox/input/fingers.hpp"
#include "toolbox/nodes/add_child.hpp"
#include "toolbox/nodes/marks.hpp"
#include "toolbox/nodes/signals.hpp"

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/classes/viewport.hpp>

using namespace godot;

class TWVirtualJoystickAction : public TWMachineAction {
	TW_KIND(TWVirtualJoystickAction, TWMachineAction,
			"An on-screen joystick for a phone or tablet. Put a thumb down in its part of the screen and push, and the direction goes into a variable, the same as Get Input Vector gives from the keys, so Move Character walks a character with it. The stick is drawn where the thumb comes down and goes when it lifts. On a computer the left mouse button counts as a thumb, so it can be tried without a phone. To walk with the keys as well, put Get Input Vector above it in the same state, storing in the same variable. The thumb has its way while it is down. It carries on for as long as the state is active, and does not hold the state up.")

	TW_ENUM(Area, LEFT_HALF, RIGHT_HALF, WHOLE_SCREEN)

	Area area = LEFT_HALF;
	StringName store_in = "move";
	double reach = 90.0;
	bool show_the_stick = true;
	bool mouse_counts = true;

	struct Memory {
		HeldNode layer;
		HeldNode view;
		// By which the finger that holds the stick is known to be its own.
		String claim;
		// That finger's number. None has this one.
		int64_t thumb = INT64_MIN;
		bool is_pushing = false;
		bool has_looked = false;
	};

	String summary_default() const override {
		const String part = label_of(text_of_enum(area), area).to_lower();
		return part.is_empty() ? String() : vformat("%s = the touch stick (%s)", store_in, part);
	}

	TW_BOUND(static Ref<Script>, stick_view) { return Object::cast_to<Script>(addon::touch_stick_view.loaded()); }
};

using Stick = Work<TWVirtualJoystickAction>;

static void add_view(const Stick &work) {
	constexpr int32_t above_the_game = 100;
	CanvasLayer *layer = memnew(CanvasLayer);
	layer->set_layer(above_the_game);
	const HeldNode view(as_node(addon::touch_stick_view.call(TW_NAME("new"))));
	if (view.get()) {
		layer->add_child(view.get());
	}
	work.own().layer = HeldNode(layer);
	work.own().view = view;
	add_child_later(work.machine, layer, [view](CanvasLayer *joined) {
		keep_out_of_copies(joined);
		if (Node *shown = view.get()) {
			shown->call(TW_NAME("hide_stick"));
		}
	});
}

// It may make itself up once it is in the tree, and isn't called before.
static Node *view_of(const Stick &work) {
	Node *view = work.own().view.get();
	return view && view->is_inside_tree() ? view : nullptr;
}

static bool is_in_its_area(const Stick &work, const Vector2 &on_screen) {
	Viewport *viewport = work.machine->get_viewport();
	const real_t x = from_screen_to(viewport).xform(on_screen).x;
	const real_t middle = viewport->get_visible_rect().get_center().x;
	switch (work->area) {
		case TWVirtualJoystickAction::LEFT_HALF:
			return x < middle;
		case TWVirtualJoystickAction::RIGHT_HALF:
			return x >= middle;
		default:
			return true;
	}
}

// What a stick leaves on its finger when its state ends. Gestures leave the finger alone as before, but a stick that
// appears after that takes it over: a hero who jumps has another state, with a stick of its own, and still runs.
static Variant for_the_next_stick() {
	return String();
}

// The record of the finger that holds the stick, or an empty one. By the claim too: another finger may have come down
// under the same number since.
static Dictionary held_finger(const Stick &work, const Dictionary &fingers) {
	const Dictionary finger = fingers.get(work.own().thumb, Dictionary());
	return finger.get(TW_NAME("claimed_by"), Variant()) == Variant(work.own().claim) ? finger : Dictionary();
}

static Dictionary find_thumb(const Stick &work, const Dictionary &fingers) {
	auto &own = work.own();
	const bool takes_over = !std::exchange(own.has_looked, true);
	const Variant free_claim = takes_over ? for_the_next_stick() : Variant();
	const Dictionary held = held_finger(work, fingers);
	if (!held.is_empty()) {
		return held;
	}
	for (const Variant &number : fingers.keys()) {
		const Dictionary finger = fingers[number];
		if ((int64_t(number) != mouse_finger || work->mouse_counts) && !is_claimed(finger, free_claim) &&
				is_in_its_area(work, finger[TW_NAME("start")])) {
			claim_finger(finger, own.claim);
			own.thumb = number;
			return finger;
		}
	}
	return Dictionary();
}

// In a pause the machine gets no frames in which to take the stick away, and it would lie over the menu.
static void hide_when_stopped(Stick &work, const LateArguments &) {
	Node *view = view_of(work);
	if (view && !goes_on(work.machine) && held_finger(work, fingers_down(work.tree())).is_empty()) {
		view->call(TW_NAME("hide_stick"));
	}
}

static void go_on(Stick &work, double) {
	SceneTree *tree = work.tree();
	if (!tree) {
		return;
	}
	const Dictionary thumb = find_thumb(work, fingers_now_down(tree));
	const bool is_pushing = !thumb.is_empty();
	const bool was_pushing = std::exchange(work.own().is_pushing, is_pushing);
	Node *view = view_of(work);

	Vector2 direction;
	if (is_pushing) {
		const Vector2 centre = thumb[TW_NAME("start")];
		const double reach = work->reach;
		direction = ((Vector2(thumb[TW_NAME("where")]) - centre) / real_t(reach > 1 ? reach : 1)).limit_length(1);
		if (view) {
			// Which may be drawn smaller than the screen that the thumb is on.
			if (CanvasLayer *layer = Object::cast_to<CanvasLayer>(work.own().layer.get())) {
				layer->set_transform(from_screen_to(work.machine->get_viewport()));
			}
			view->call(TW_NAME("show_at"), centre, reach, direction);
		}
	} else if (view) {
		view->call(TW_NAME("hide_stick"));
	}
	// A lifted thumb sets it back once, and then leaves it to the keys.
	if (is_pushing || was_pushing) {
		work.store(work->store_in, direction);
	}
}

static void start(Stick &work) {
	track_fingers(work.tree());
	work.own().claim = vformat("%d:%d", int64_t(work.machine->id()), work.index);
	if (work->show_the_stick && work.tree()) {
		add_view(work);
		listen(work, work.tree(), TW_NAME("process_frame"), "Virtual Joystick: let go in a pause", hide_when_stopped);
	}
	// Or a hero whose thumb comes from another stick would stand still for a frame.
	go_on(work, 0);
}

static void stop(Stick &work) {
	stop_listening(work);
	if (SceneTree *tree = work.tree()) {
		if (const Dictionary thumb = held_finger(work, fingers_down(tree)); !thumb.is_empty()) {
			claim_finger(thumb, for_the_next_stick());
		}
	}
	if (Node *layer = work.own().layer.get()) {
		layer->queue_free();
	}
	if (work.has_variable(work->store_in)) {
		work.store(work->store_in, Vector2());
	}
}

TW_DESCRIBE(TWVirtualJoystickAction) {
	kind.script("touch_stick");
	kind.does_once<start>();
	kind.update<go_on>();
	kind.exit<stop>();

	TW_SETTING(area, "The part of the screen a thumb has to come down in to use this stick.");
	TW_SETTING(store_in, "The variable the direction goes into, as a flat direction from -1 to 1 each way.");
	TW_SETTING(reach, "How far a thumb has to push to reach full speed, in pixels on the screen.")
			.range("1,500,1,or_greater,hide_slider");
	TW_SETTING(show_the_stick, "Draw the stick while a thumb is on it.");
	TW_SETTING(mouse_counts, "Count the left mouse button as a thumb, so the game can be tried on a computer.");
}
