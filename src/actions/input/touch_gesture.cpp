/*
 * Turns touches into events by looking at the shared record of fingers each frame. go_on first
 * sends long presses for fingers still down, then passes each lifted finger to lift, which tells a
 * tap from a swipe. A touch that has sent its long press is noted as spent, so its lift sends
 * nothing more. The spent touches, the last tap and the time of entry are kept in Memory from
 * frame to frame. When a helper answers false, go_on stops at once.
 */
#include "kind/kind.hpp"
#include "toolbox/input/fingers.hpp"
#include "toolbox/input/pointer.hpp"

#include <godot_cpp/classes/time.hpp>

using namespace godot;

// In pixels on the screen, and in seconds.
static constexpr double still_within = 16;
// How far apart the starting places of the two taps may be.
static constexpr double double_tap_within = 48;
// Counted between the moments when tap handles the two lifts, not from when the fingers came down.
static constexpr double double_tap_takes = 0.35;
// The longest a whole touch may last and still be a swipe, however far it went.
static constexpr double swipe_takes = 0.8;

class TWTouchGestureAction : public TWMachineAction {
	TW_KIND(TWTouchGestureAction, TWMachineAction,
			"Send an event when a finger taps, taps twice, presses and holds, or swipes, on a phone or tablet. Leave an event empty to ignore that gesture. On a computer the left mouse button counts as a finger, so the game can be tried without a phone. It carries on for as long as the state is active, and does not hold the state up.")

	NodePath node_path;
	bool must_start_on_it = false;
	StringName tap_event;
	StringName double_tap_event;
	StringName long_press_event;
	StringName swipe_left_event;
	StringName swipe_right_event;
	StringName swipe_up_event;
	StringName swipe_down_event;
	StringName store_place_in;
	double long_press_seconds = 0.5;
	double swipe_distance = 80.0;
	bool mouse_counts = true;

	struct Tap {
		double seconds;
		Vector2 place;
	};
	struct Memory {
		// The fingers' numbers, and when the touch began that has sent its long press.
		Dictionary spent;
		// Empty before the first tap and again after a double tap, so a tap can belong to one pair
		// only.
		std::optional<Tap> last_tap;
		// In microseconds, since go_on compares it with the time of a lift without converting
		// either.
		uint64_t entered_usec = 0;
	};

	String summary_default() const override {
		// The four swipes share one word, and the has check below lets it in once. With events for
		// tap, left and up the line reads "Watch for tap, swipe".
		const std::pair<const StringName &, const char *> gestures[] = { { tap_event, "tap" },
			{ double_tap_event, "double tap" }, { long_press_event, "long press" }, { swipe_left_event, "swipe" },
			{ swipe_right_event, "swipe" }, { swipe_up_event, "swipe" }, { swipe_down_event, "swipe" } };
		PackedStringArray words;
		for (const auto &[event, word] : gestures) {
			if (!event.is_empty() && !words.has(word)) {
				words.push_back(word);
			}
		}
		return words.is_empty() ? String("Pick the gestures to send events for")
								: vformat("Watch for %s", String(", ").join(words));
	}

	// As far sideways as up or down is sideways.
	const StringName &event_for_swipe(const Vector2 &way) const {
		// On the screen y grows downwards, so a positive y is down. A way of (-50, 50) is a tie,
		// which goes sideways, and its negative x makes it left.
		if (Math::abs(way.x) >= Math::abs(way.y)) {
			return way.x > 0 ? swipe_right_event : swipe_left_event;
		}
		return way.y > 0 ? swipe_down_event : swipe_up_event;
	}
};

using Gestures = Work<TWTouchGestureAction>;

// Counted from the start of the engine, to be set against a finger's "since" and against an
// earlier tap. It has nothing to do with the time of day.
static double seconds_now() {
	return Time::get_singleton()->get_ticks_msec() / 1000.0;
}

// A missing node, or one outside the tree, gives false. With must_start_on_it ticked, no touch
// counts then.
static bool starts_on(Node *node, const Dictionary &finger) {
	return node && node->is_inside_tree() && is_point_over(node, finger[TW_NAME("start")]);
}

// The node is looked up last, and only when must_start_on_it asks for it. Both held and lifted
// fingers pass through here, so long presses, taps and swipes follow the same settings.
static bool counts(const Gestures &work, int64_t number, const Dictionary &finger) {
	return heard_finger(work.machine, finger) && (number != mouse_finger || work->mouse_counts) &&
			(!work->must_start_on_it || starts_on(work.node(work->node_path), finger));
}

static bool is_still(const Dictionary &finger) {
	return double(finger[TW_NAME("travel")]) <= still_within;
}

// Everything from here on answers false once the state is left: what remains of the gestures is not for the next one.

// The place comes first, for the state that the event leads to. The name is a copy, which storing can't change.
static bool report(const Gestures &work, const StringName event, const Vector2 &point) {
	if (!is_empty(work->store_place_in)) {
		Node *target = work.target();
		// The place is worked out from the target, or from the machine when there is no target. If
		// no place comes back, the variable keeps its old value and the event is still sent.
		const Variant place = addon::touch.call(TW_NAME("world_place"), target ? target : work.machine, point);
		if (!holds_nothing(place) && !work.store(work->store_place_in, place)) {
			return false;
		}
	}
	return work.send(event);
}

// Finger numbers are used again, so the number alone doesn't tell one touch from the next. A new
// touch under an old number has another "since" and isn't spent. A number never noted gives nil,
// which matches no time.
static bool is_spent(const Dictionary &spent, int64_t number, const Dictionary &finger) {
	return spent.get(number, Variant()) == finger[TW_NAME("since")];
}

static bool watch_held_fingers(const Gestures &work, Dictionary &spent) {
	const Dictionary &fingers = fingers_now_down(work.tree());
	if (fingers.is_empty()) {
		return true;
	}
	// The keys are a list of their own, so the loop holds when an event changes the record. A
	// finger that is gone by its turn comes back as an empty record and is passed over.
	for (const Variant &number : fingers.keys()) {
		const Dictionary finger = fingers.get(number, Variant());
		// A claimed finger, such as one that holds a touch stick, sends no long press. The test
		// for the node comes last, so it runs only for a finger that has been still for long
		// enough.
		if (finger.is_empty() || is_claimed(finger) || is_spent(spent, number, finger) || !is_still(finger) ||
				seconds_now() - double(finger[TW_NAME("since")]) < work->long_press_seconds ||
				!counts(work, number, finger)) {
			continue;
		}
		// Noted before the event goes out. Otherwise the same touch would send its long press
		// again in the next frame, and go_on would still take its lift for a gesture.
		spent[number] = finger[TW_NAME("since")];
		note_fingers_led_on(work.tree());
		if (!report(work, work->long_press_event, finger[TW_NAME("where")])) {
			return false;
		}
	}
	return true;
}

// The third tap is the first of the next pair.
static bool tap(const Gestures &work, const Vector2 &point) {
	const double now = seconds_now();
	auto &last = work.own().last_tap;
	// Taps at 1.0, 1.3 and 1.5 seconds in one place: the second comes 0.3 after the first and
	// makes a pair, which empties last. The third finds nothing to pair with, though only 0.2 has
	// passed.
	const bool is_second =
			last && now - last->seconds <= double_tap_takes && point.distance_to(last->place) <= double_tap_within;
	last = is_second ? std::nullopt : std::optional(TWTouchGestureAction::Tap{ now, point });
	// Tap Event goes first. If it leads out of the state, the double tap isn't sent.
	return report(work, work->tap_event, point) && (!is_second || report(work, work->double_tap_event, point));
}

static bool lift(const Gestures &work, const Dictionary &finger) {
	const Vector2 start = finger[TW_NAME("start")];
	const double seconds = finger[TW_NAME("seconds")];
	// A still touch that lasted long_press_seconds or more is no tap, even when no Long Press
	// Event is set. At the default 0.5, a touch of 0.4 seconds is a tap and one of 0.6 isn't.
	if (is_still(finger) && seconds < work->long_press_seconds) {
		return tap(work, start);
	}
	// The straight line from start to end, so a finger that circles back to where it began has
	// made no swipe. A claimed finger can't swipe either, though the tap above doesn't ask about
	// claims.
	const Vector2 way = Vector2(finger[TW_NAME("end")]) - start;
	const StringName &event = work->event_for_swipe(way);
	const bool is_swipe = !is_claimed(finger) && way.length() >= work->swipe_distance && seconds <= swipe_takes;
	// True also when there was no swipe or its event is empty, so that go_on carries on with the
	// next lifted finger. An empty swipe event stores no place.
	return !is_swipe || is_empty(event) || report(work, event, start);
}

static void start(Gestures &work) {
	track_fingers(work.tree());
	work.machine->hear_player();
	work.own().entered_usec = Time::get_singleton()->get_ticks_usec();
}

static void go_on(Gestures &work, double) {
	if (!work.tree()) {
		return;
	}
	auto &own = work.own();
	// Held fingers are looked at only when there is an event for them. Without one no touch
	// becomes spent.
	if (!is_empty(work->long_press_event) && !watch_held_fingers(work, own.spent)) {
		return;
	}
	for (const Variant &record : fingers_lifted(work.tree())) {
		const Dictionary finger = record;
		const int64_t number = finger[TW_NAME("finger")];
		// The lift that led to this state is not its own.
		const bool is_its_own = uint64_t(finger[TW_NAME("at")]) >= own.entered_usec;
		// lift comes last, so it sees only touches that passed the other tests. When it answers
		// false the state has been left, and the remaining lifts are dropped.
		if (is_its_own && !is_spent(own.spent, number, finger) && counts(work, number, finger) && !lift(work, finger)) {
			return;
		}
	}
}

TW_DESCRIBE(TWTouchGestureAction) {
	kind.does_once<start>();
	kind.update<go_on>();

	TW_SETTING(node_path,
			"The node touches have to start on, for Must Start On It. Leave empty for Self, the node this Machine works on.")
			.shown_for<&self_type::must_start_on_it, true>();
	TW_SETTING(must_start_on_it,
			"Only count touches that start on the node, meaning over its collision shape, its sprite's picture, or its control's box. Off counts a touch anywhere on the screen.");
	TW_SETTING(tap_event, "Sent when a finger touches and lifts again quickly, without moving.");
	TW_SETTING(double_tap_event,
			"Sent when a second tap comes soon after the first, close to it. Each of the two taps still sends Tap Event.");
	TW_SETTING(long_press_event, "Sent once when a finger is held still for Long Press Seconds.");
	TW_SETTING(swipe_left_event, "Sent when a finger moves quickly to the left and lifts.");
	TW_SETTING(swipe_right_event, "Sent when a finger moves quickly to the right and lifts.");
	TW_SETTING(swipe_up_event, "Sent when a finger moves quickly up and lifts.");
	TW_SETTING(swipe_down_event, "Sent when a finger moves quickly down and lifts.");
	TW_SETTING(store_place_in,
			"The variable the place of the gesture goes into, in the game's world. That is where the tap was, or where the swipe began. Empty stores nothing.");
	TW_SETTING(long_press_seconds, "How long a finger has to be held still to count as a long press, in seconds.")
			.seconds();
	TW_SETTING(swipe_distance, "How far a finger has to move to count as a swipe, in pixels on the screen.")
			.range("1,500,1,or_greater,hide_slider");
	TW_SETTING(mouse_counts, "Count the left mouse button as a finger, so the game can be tried on a computer.");
}
