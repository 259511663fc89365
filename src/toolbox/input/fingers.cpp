/*
 * Hands on the script's records of fingers and adds what those don't tell: when each touch came by
 * frame and physics step, who claimed it, and which states may hear of it. These notes are kept in
 * touches, and touch_of finds or makes the one for a record. Once fingers are tracked, each frame
 * renews the notes of those that are down and drops those long over. The limit on who hears a
 * touch is set as something leads on or closes, and heard_finger checks it.
 */
#include "fingers.hpp"

#include "watcher.hpp"

#include "base/addon_scripts.hpp"
#include "base/lasting.hpp"
#include "base/name.hpp"
#include "machine/machine_base.hpp"
#include "machine/run.hpp"
#include "toolbox/nodes/cameras.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/window.hpp>

#include <algorithm>
#include <vector>

using namespace godot;

// Most games have no fingers, and needn't load the script for each press of a key.
static bool are_tracked = false;

void godot::track_fingers(SceneTree *tree) {
	if (tree) {
		are_tracked = true;
		addon::touch.call(TW_NAME("listen"), tree);
	}
}

Dictionary godot::fingers_down(SceneTree *tree) {
	return addon::touch.call(TW_NAME("fingers"), tree);
}

// The first to ask in a frame has the script asked, and the others get the same answer, whatever
// tree they pass.
const Dictionary &godot::fingers_now_down(SceneTree *tree) {
	static Lasting<running::OnceAFrame<Dictionary>> down;
	return down.get().get([&] { return fingers_down(tree); });
}

static Array just_lifted(SceneTree *tree) {
	return addon::touch.call(TW_NAME("lifted"), tree);
}

const Array &godot::fingers_lifted(SceneTree *tree) {
	static Lasting<running::OnceAFrame<Array>> lifted;
	return lifted.get().get([&] { return just_lifted(tree); });
}

namespace {

struct Touch {
	Vector2 start;
	double since;
	Moment came;
	Moment last_down;
	Variant claimed_by = {};
	// States that were entered since hear nothing of it.
	int64_t newest_to_hear = INT64_MAX;
};

} // namespace

static Lasting<std::vector<Touch>> touches;

// Start and time identify a touch, since its record may be replaced by another Dictionary. The
// reference holds only until a touch is added or dropped, as the vector may then move its items.
static Touch &touch_of(const Dictionary &finger) {
	const Vector2 start = finger[TW_NAME("start")];
	const double since = finger[TW_NAME("since")];
	for (Touch &touch : touches.get()) {
		if (touch.since == since && touch.start == start) {
			return touch;
		}
	}
	const Moment now = Moment::now();
	touches.get().push_back({ start, since, now, now });
	return touches.get().back();
}

// Whoever asks may have stood still when it came. Once a frame and a physics step have heard of its end nobody asks.
static const EachFrame note_touches([] {
	SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
	if (!are_tracked || !tree) {
		return;
	}
	const Moment now = Moment::now();
	std::vector<Touch> &known = touches.get();
	// Both counts must have moved on by two. A touch last seen down in frame 10 and step 4 is kept
	// until frame 12 and step 6 have both come.
	const auto is_over = [&](const Touch &touch) {
		return touch.last_down.frame + 1 < now.frame && touch.last_down.step + 1 < now.step;
	};
	known.erase(std::remove_if(known.begin(), known.end(), is_over), known.end());
	for (const Variant &finger : fingers_down(tree).values()) {
		touch_of(finger).last_down = now;
	}
});

bool godot::is_claimed(const Dictionary &finger, const Variant &except_by) {
	// The record's own claim goes first, and the note serves when the record has none.
	const Variant by = finger.get(TW_NAME("claimed_by"), touch_of(finger).claimed_by);
	return by.get_type() != Variant::NIL && by != except_by;
}

void godot::claim_finger(Dictionary finger, const Variant &claimant) {
	// Written to both: the record shows it to others, and the note keeps it if the record is
	// replaced.
	finger[TW_NAME("claimed_by")] = claimant;
	touch_of(finger).claimed_by = claimant;
}

bool godot::heard_finger(const TWMachineBase *machine, const Dictionary &finger) {
	const Touch &touch = touch_of(finger);
	// With a limit of 40, the state with serial 40 hears the touch and the one with 41 doesn't.
	return machine->_core_serial() <= touch.newest_to_hear && !stood_still_at(machine, touch.came);
}

static void keep_from_newer(const Array &fingers, int64_t newest_to_hear) {
	for (int64_t i = 0; i < fingers.size(); i++) {
		Touch &touch = touch_of(fingers[i]);
		// The limit only goes down. After 40, a later 55 changes nothing.
		touch.newest_to_hear = MIN(touch.newest_to_hear, newest_to_hear);
	}
}

void godot::note_fingers_led_on(SceneTree *tree) {
	if (are_tracked && tree) {
		keep_from_newer(fingers_down(tree).values(), running::Run::newest_serial);
	}
}

void godot::use_up_fingers(SceneTree *tree) {
	if (are_tracked && tree) {
		// With a limit of 0, no state with a higher serial hears these touches, including those
		// already entered.
		keep_from_newer(fingers_down(tree).values(), 0);
		keep_from_newer(just_lifted(tree), 0);
	}
}

std::optional<Vector2> godot::lifted_at(SceneTree *tree, int64_t finger) {
	const Array &lifted = fingers_lifted(tree);
	// Goes from the end, so that the later entry counts if a number is listed twice.
	for (int64_t i = lifted.size(); i-- > 0;) {
		const Dictionary record = lifted[i];
		if (int64_t(record[TW_NAME("finger")]) == finger) {
			return Vector2(record[TW_NAME("end")]);
		}
	}
	return std::nullopt;
}

std::optional<Grip> godot::newest_grip(SceneTree *tree) {
	std::optional<Grip> newest;
	double newest_since = 0;
	const auto look_at = [&](int64_t number, const Dictionary &finger) {
		const double since = finger[TW_NAME("since")];
		// At equal times the first one seen stays, and those still down are seen before the lifted
		// ones.
		if (!newest || since > newest_since) {
			newest = { number, finger[TW_NAME("start")], std::nullopt };
			newest_since = since;
		}
	};
	const Dictionary &down = fingers_now_down(tree);
	for (const Variant &number : down.keys()) {
		look_at(number, down.get(number, Variant()));
	}
	for (const Variant &lifted : fingers_lifted(tree)) {
		const Dictionary finger = lifted;
		look_at(finger[TW_NAME("finger")], finger);
	}
	// A number that isn't among those down belongs to a lifted finger, so the grip gets its end.
	if (newest && !down.has(newest->finger)) {
		newest->end = lifted_at(tree, newest->finger);
	}
	return newest;
}

// The viewport must be in the tree, as its root window stands for the screen.
Transform2D godot::from_screen_to(const Viewport *viewport) {
	return between_views(viewport->get_tree()->get_root(), viewport);
}
