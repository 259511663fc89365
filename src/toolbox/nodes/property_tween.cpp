/*
 * Keeps a list beside each object of what is changing its properties, so that changes which would
 * fight over a value can be found and ended. keep_change() enters tweens, SteppedChange::begin()
 * enters changes that go by a flag, and cancel_changes() ends those that overlap a property. An
 * entry stays in the list after its end, so readers ask is_under_way() first; forget_ended()
 * clears such entries at the next keep_change() or cancel_changes(). tween_for() and
 * ease_property() prepare the tweens themselves.
 */
#include "property_tween.hpp"

#include "base/beside.hpp"
#include "base/lasting.hpp"
#include "base/name.hpp"
#include "kind/wording.hpp"
#include "machine/game_clock.hpp"
#include "toolbox/motion/placing.hpp"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>

#include <algorithm>
#include <string>
#include <string_view>

using namespace godot;

String godot::over_seconds(double seconds) {
	return seconds > 0 ? vformat(" over %s s", number(seconds)) : String();
}

namespace {

struct Change {
	std::string property;
	// One of these, whichever changes it.
	uint64_t tween;
	// Only for a stepped change. It is weak, so the entry doesn't keep the flag alive and counts
	// as ended when the flag is gone.
	std::weak_ptr<bool> stepped;
	StringName saved_name;
	Variant saved;
};

// What changes an object, and which tweens are the library's.
Beside<std::vector<Change>> changes;
Beside<bool> own_tweens;

} // namespace

// One that has come to its end stays valid for the rest of the frame.
static Tween *tween_of(const Change &change) {
	Tween *tween = as_class<Tween>(ObjectDB::get_instance(change.tween));
	// An endless tween has -1 loops left, so only 0 means the end.
	return tween && tween->is_valid() && tween->get_loops_left() != 0 ? tween : nullptr;
}

static bool is_under_way(const Change &change) {
	const std::shared_ptr<bool> stepped = change.stepped.lock();
	// A stepped change whose flag is gone has 0 for its tween, which finds no object, so it has
	// ended too.
	return stepped ? *stepped : tween_of(change) != nullptr;
}

// A place, a turn and a volume each have several names. What is reached inside a property follows a colon.
static std::string plain_name(const StringName &property) {
	static constexpr std::pair<std::string_view, std::string_view> others[] = {
		{ "global_position", "position" },
		{ "global_rotation", "rotation" },
		{ "global_rotation_degrees", "rotation" },
		{ "rotation_degrees", "rotation" },
		{ "volume_linear", "volume_db" },
	};
	std::string name = String(property).utf8().get_data();
	// Without a colon the whole name counts. "global_position:x" is cut at 15 and becomes
	// "position:x".
	const size_t whole = std::min(name.find(':'), name.size());
	for (const auto &[other, plain] : others) {
		if (std::string_view(name).substr(0, whole) == other) {
			return name.replace(0, whole, plain);
		}
	}
	return name;
}

// They are the same, or one lies inside the other.
static bool overlap(const std::string &one, const std::string &other) {
	// "position" overlaps "position:x", as a colon follows the common part. "position:x" and
	// "position:y" don't overlap, nor do "rotation" and "rotation_degrees".
	const size_t common = std::min(one.size(), other.size());
	const std::string &longer = one.size() > common ? one : other;
	return one.compare(0, common, other, 0, common) == 0 && (longer.size() == common || longer[common] == ':');
}

// Also asked for by every change that takes no time, so each is made once. Texts are told apart by their place.
static const StringName &name_for_scripts(const char *known_as, const StringName &property) {
	static Lasting<HashMap<uint64_t, NameMap<StringName>>> names;
	const bool is_for_each = std::string_view(known_as).back() == '_';
	// The address is the key, so `known_as` has to be a text that stays where it is, such as a
	// literal, and must not be empty. One that ends in "_" gets a name for each property, any
	// other a single name for all.
	StringName &name = names.get()[uint64_t(known_as)][is_for_each ? property : TW_NAME("")];
	if (is_empty(name)) {
		name = is_for_each ? StringName(known_as + String(property)) : StringName(known_as);
	}
	return name;
}

static void forget_ended(std::vector<Change> &own) {
	own.erase(std::remove_if(own.begin(), own.end(), [](const Change &change) { return !is_under_way(change); }),
			own.end());
}

// As the value under its plain name, since a place in the world may only be set once the parents have theirs.
static Change change_from_here(Object *object, const StringName &property, uint64_t tween) {
	const std::string name = plain_name(property);
	return { name, tween, {}, name.c_str(), lasting_value(object, name.c_str()) };
}

// Doesn't end earlier changes. Whoever wants that calls cancel_changes() before this, since
// afterwards it would end the new tween too.
void godot::keep_change(Object *object, const StringName &property, const Ref<Tween> &tween, const char *known_as,
		const Variant &goal) {
	std::vector<Change> &own = changes.of(object);
	forget_ended(own);
	own.push_back(change_from_here(object, property, tween->get_instance_id()));
	// With a goal, saved_while_changing() tells where the change leads, under the name the caller
	// used. Without one it tells the value from which the change began.
	if (goal.get_type() != Variant::NIL) {
		own.back().saved_name = property;
		own.back().saved = goal;
	}
	if (known_as) {
		// Without this, scripted_change() would take the tween in the metadata for one that a
		// script has put there.
		own_tweens.of(tween.ptr()) = true;
		object->set_meta(name_for_scripts(known_as, property), tween);
	}
}

// Gives back the tweens it has killed, still held, so that their `finished` can be sent later.
// Stepped changes are only told through their flag and aren't among them.
std::vector<Ref<Tween>> godot::cancel_changes(Object *object, const StringName &property, const char *known_as) {
	std::vector<Ref<Tween>> ended;
	const StringName &name = known_as ? name_for_scripts(known_as, property) : TW_NAME("");
	if (known_as && object->has_meta(name)) {
		const Ref<Tween> scripted = scripted_change(object, name);
		if (scripted.is_valid()) {
			ended.push_back(scripted);
		}
		object->remove_meta(name);
	}
	std::vector<Change> *own = changes.find(object);
	if (own) {
		forget_ended(*own);
	}
	if (own && !own->empty()) {
		const std::string plain = plain_name(property);
		for (const Change &change : *own) {
			if (!overlap(change.property, plain)) {
				continue;
			}
			if (const std::shared_ptr<bool> stepped = change.stepped.lock()) {
				*stepped = false;
			} else {
				ended.push_back(Ref<Tween>(tween_of(change)));
			}
		}
	}
	for (const Ref<Tween> &tween : ended) {
		tween->kill();
	}
	return ended;
}

Ref<Tween> godot::scripted_change(const Object *object, const StringName &name) {
	// The default is false because the engine reports an error when an entry is missing and the
	// default is null.
	Tween *tween = as_class<Tween>(object_in(object->get_meta(name, false)));
	return Ref<Tween>(tween && tween->is_valid() && !own_tweens.find(tween) ? tween : nullptr);
}

void godot::cancel_scripted_change(Object *object, const StringName &name) {
	const Ref<Tween> tween = scripted_change(object, name);
	object->remove_meta(name);
	if (tween.is_valid()) {
		tween->kill();
	}
}

EndedChange::~EndedChange() {
	for (const Ref<Tween> &tween : tweens) {
		// A killed tween doesn't send this by itself, and whoever awaits it would wait for good.
		tween->emit_signal(TW_NAME("finished"));
	}
}

bool godot::is_changing(const Object *object, const StringName &property) {
	const std::vector<Change> *own = changes.find(object);
	const std::string plain = own && !own->empty() ? plain_name(property) : std::string();
	return own && std::any_of(own->begin(), own->end(), [&](const Change &change) {
		return is_under_way(change) && overlap(change.property, plain);
	});
}

Dictionary godot::saved_while_changing(Object *object) {
	Dictionary values;
	ERR_FAIL_NULL_V(object, values);
	const std::vector<Change> *own = changes.find(object);
	// Goes through a copy of the list. Of two changes with the same saved name, the later one's
	// value stays.
	for (const Change &change : own ? *own : std::vector<Change>()) {
		if (is_under_way(change) && change.saved.get_type() != Variant::NIL) {
			values[change.saved_name] = change.saved;
		}
	}
	return values;
}

void SteppedChange::begin(Object *object, const StringName &property) {
	// Lives to the end of the function, so whoever hears `finished` from its tweens finds the new
	// change already entered.
	const EndedChange earlier(object, property);
	under_way = std::make_shared<bool>(true);
	changes.of(object).push_back(change_from_here(object, property, 0));
	changes.of(object).back().stepped = under_way;
}

bool godot::goes_in_physics(const Node *node, const Pace &pace) {
	return !pace.is_a_look && (as_class<CollisionObject2D>(node) || as_class<CollisionObject3D>(node));
}

Ref<Tween> godot::tween_for(TWMachineBase *machine, Node *node, const Pace &pace) {
	// The engine ties a tween to the node that creates it: it stands still while that node is
	// outside the tree and ends when it is freed.
	Node *bound = pace.wait_for_end ? machine : node;
	if (!bound->is_inside_tree()) {
		return Ref<Tween>();
	}
	const Ref<Tween> tween = bound->create_tween();
	// A menu's machine works while the game is paused, and so does what it began.
	if (pace.while_paused || (bound != machine && runs_through_pause(machine))) {
		// A tween bound to the machine needs no such order for the machine's sake: by default it
		// pauses as its node does.
		tween->set_pause_mode(Tween::TWEEN_PAUSE_PROCESS);
	}
	if (goes_in_physics(node, pace)) {
		tween->set_process_mode(Tween::TWEEN_PROCESS_PHYSICS);
		TWMachineBase::core_smooth_moved_in_physics(node);
	}
	if (running::GameClock::has_new_speed() && pace.seconds > 0) {
		// Tweeners run one after another, so what the caller adds begins only after this interval.
		tween->tween_interval(running::GameClock::told_at_once(goes_in_physics(node, pace)));
	}
	// Numbers out of range take the nearest entry: a curve of 9 counts as 7, an easing of -1 as 0.
	tween->set_trans(tween_curves[CLAMP(pace.curve, 0, 7)]);
	tween->set_ease(tween_easings[CLAMP(pace.easing, 0, 3)]);
	return tween;
}

bool godot::ease_property(
		const Ref<Tween> &tween, Object *object, const StringName &property, const Variant &goal, double seconds) {
	// Each step goes through change_or_move_for_good() instead of the engine's own property
	// tweener, which would set the property directly.
	const auto step = [property](Object *changed, const LateArguments &now) {
		change_or_move_for_good(changed, property, now[0]);
	};
	const Callable put = late_call(object, "Change: step", step);
	// The start is read now, not when the tween gets here, so what changes the value in between is
	// not taken into account. False if the engine gives no tweener, as for a start and a goal of
	// types that don't match.
	return tween->tween_method(put, lasting_value(object, property), goal, seconds).is_valid();
}
