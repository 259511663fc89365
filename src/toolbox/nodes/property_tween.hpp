#pragma once

#include "toolbox/motion/placing.hpp"

#include "kind/work.hpp"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/tween.hpp>

#include <array>
#include <memory>
#include <vector>

namespace godot {

// Properties that change at once or over a time, and for good: what claims or adds to them meanwhile stays. An object
// changes a property in one way at a time: a new change ends the earlier one, whichever kind of action began it. A
// change of "modulate:a" is one of "modulate" too, but none of "modulate:rgb", which is the colour without it.
//     change_property(work, lamp, "energy", work->energy, { work->duration, work->wait_for_end });

// What the settings `curve` and `easing` offer. They are saved as a place in these lists.
inline constexpr const char *curve_names = "Linear,Sine,Quad,Cubic,Expo,Elastic,Back,Bounce";
inline constexpr const char *easing_names = "Ease Out,Ease In,Ease In Out,Ease Out In";
inline constexpr Tween::TransitionType tween_curves[] = { Tween::TRANS_LINEAR, Tween::TRANS_SINE, Tween::TRANS_QUAD,
	Tween::TRANS_CUBIC, Tween::TRANS_EXPO, Tween::TRANS_ELASTIC, Tween::TRANS_BACK, Tween::TRANS_BOUNCE };
inline constexpr Tween::EaseType tween_easings[] = { Tween::EASE_OUT, Tween::EASE_IN, Tween::EASE_IN_OUT,
	Tween::EASE_OUT_IN };

struct Pace {
	// 0 changes at once.
	double seconds = 0;
	// The slot finishes with the change, which stops when the state is left. Otherwise the slot finishes now and the
	// change goes on by itself.
	bool wait_for_end = true;
	int64_t curve = 0;
	int64_t easing = 0;
	// Also while the game is paused, as menus and music do. What outlives the state of a machine that works then does
	// so anyway.
	bool while_paused = false;
	// It changes only what is seen, and so goes with the frames that are drawn, also on a body.
	bool is_a_look = false;
	// Scripts find the Tween on what changes, as metadata of this name, and put their own there. One that ends in "_"
	// goes on with the name of the property.
	const char *known_as = nullptr;
};

// For the end of a caption: " over 2 s", and nothing for a change at once.
String over_seconds(double seconds);

// Remembers what changes an object's property, before it has begun to. A saved scene has where it began, as the action
// goes on from there for as long as it had; or else the goal of a change that nobody waits for.
void keep_change(Object *object, const StringName &property, const Ref<Tween> &tween, const char *known_as = nullptr,
		const Variant &goal = Variant());
// By the names of the properties.
Dictionary saved_while_changing(Object *object);

// Ends an object's changes of a property where they have got to, and tells nobody.
std::vector<Ref<Tween>> cancel_changes(Object *object, const StringName &property, const char *known_as = nullptr);

// The Tween that a script has put there. Null for one that is over, and for the library's own, with which a copy comes
// though it changes the first.
Ref<Tween> scripted_change(const Object *object, const StringName &name);
// Ends that, and takes whatever is there away.
void cancel_scripted_change(Object *object, const StringName &name);

// Ends changes that slots may wait for. Those slots finish when this goes out of scope, which may move the machine on:
// by then the new change has to stand.
class EndedChange {
public:
	EndedChange() = default;
	EndedChange(Object *object, const StringName &property, const char *known_as = nullptr) {
		add(object, property, known_as);
	}
	~EndedChange();
	EndedChange(const EndedChange &) = delete;
	EndedChange &operator=(const EndedChange &) = delete;

	void add(Object *object, const StringName &property, const char *known_as = nullptr) {
		for (const Ref<Tween> &ended : cancel_changes(object, property, known_as)) {
			tweens.push_back(ended);
		}
	}

private:
	std::vector<Ref<Tween>> tweens;
};

// Whether a change of it over time is under way.
bool is_changing(const Object *object, const StringName &property);

// A change that a slot makes by itself, a step in each update. The slot remembers this, and has no say any more once a
// newer change has begun.
class SteppedChange {
public:
	// Ends the earlier ones.
	void begin(Object *object, const StringName &property);
	bool goes_on() const { return under_way && *under_way; }

private:
	std::shared_ptr<bool> under_way;
};

// The machine's tween when the slot waits for the change, else that of the node it happens to, which a resource that
// changes belongs to. Null outside the tree, where no time passes.
Ref<Tween> tween_for(TWMachineBase *machine, Node *node, const Pace &pace);

// In place of Tween::tween_property(), for a change that is meant to stay. False for what the engine can't ease.
bool ease_property(
		const Ref<Tween> &tween, Object *object, const StringName &property, const Variant &goal, double seconds);

// Whether it happens to a body: those move in steps with what they touch.
bool goes_in_physics(const Node *node, const Pace &pace);

// Null for a change that is over already.
template <typename T>
void finish_with_change(const Work<T> &work, const Ref<Tween> &tween, const Pace &pace) {
	if (tween.is_valid() && pace.wait_for_end) {
		work.machine->finish_with_change(work.index, tween, pace.seconds);
	} else {
		work.finish();
	}
}

struct PropertyChange {
	// A resource is held by it.
	Variant object;
	StringName property;
	Variant goal;
};

// Changes properties of a node or its resources. Called on entering, as the last thing. Each has a tween of its own, so
// that a later change of one leaves the others going. False when the engine can't ease such a value: nothing has
// happened then to that one, and those after it.
//
// A change of several steps is made of the same parts, in this order: tween_for(), an EndedChange, the steps,
// keep_change() and finish_with_change().
template <typename T, typename Changes>
bool change_together(const Work<T> &work, const Changes &changes, const Pace &pace, Node *node) {
	EndedChange earlier;
	Ref<Tween> last;
	for (const PropertyChange &change : changes) {
		Object *object = object_in(change.object);
		if (!object) {
			continue;
		}
		const Ref<Tween> tween = pace.seconds > 0 ? tween_for(work.machine, node, pace) : Ref<Tween>();
		if (tween.is_valid() && !ease_property(tween, object, change.property, change.goal, pace.seconds)) {
			tween->kill();
			return false;
		}
		earlier.add(object, change.property, pace.known_as);
		if (tween.is_null()) {
			change_or_move_for_good(object, change.property, change.goal);
			continue;
		}
		keep_change(object, change.property, tween, pace.known_as, pace.wait_for_end ? Variant() : change.goal);
		if (last.is_valid() && pace.wait_for_end) {
			work.machine->keep_tween(work.index, last);
		}
		last = tween;
	}
	finish_with_change(work, last, pace);
	return true;
}

template <typename T>
bool change_property(const Work<T> &work, Object *object, const StringName &property, const Variant &goal,
		const Pace &pace, Node *node) {
	return change_together(work, std::array{ PropertyChange{ object, property, goal } }, pace, node);
}

template <typename T>
bool change_property(
		const Work<T> &work, Node *node, const StringName &property, const Variant &goal, const Pace &pace) {
	return change_property(work, node, property, goal, pace, node);
}

} // namespace godot
