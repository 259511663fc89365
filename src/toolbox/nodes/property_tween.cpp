#include "property_tween.hpp"

#include "base/name.hpp"
#include "kind/wording.hpp"
#include "machine/game_clock.hpp"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/method_tweener.hpp>

#include <algorithm>
#include <string>
#include <string_view>
#include <unordered_map>

using namespace godot;

String godot::over_seconds(double seconds) {
	return seconds > 0 ? vformat(" over %s s", number(seconds)) : String();
}

// What changes, by the object's id. An object that is freed while it changes is forgotten with the next sweep.
namespace {

struct Change {
	std::string property;
	uint64_t tween;
};

} // namespace

static std::unordered_map<uint64_t, std::vector<Change>> changes;

static Tween *tween_of(const Change &change) {
	Tween *tween = Object::cast_to<Tween>(ObjectDB::get_instance(change.tween));
	return tween && tween->is_valid() ? tween : nullptr;
}

static void forget_what_is_over() {
	for (auto entry = changes.begin(); entry != changes.end();) {
		std::vector<Change> &own = entry->second;
		own.erase(std::remove_if(own.begin(), own.end(), [](const Change &change) { return !tween_of(change); }),
				own.end());
		entry = own.empty() ? changes.erase(entry) : std::next(entry);
	}
}

// A place, a turn and a volume each have several names. What is reached inside a property follows a colon.
static std::string plain_name(const NodePath &property) {
	static constexpr std::pair<std::string_view, std::string_view> others[] = {
		{ "global_position", "position" },
		{ "global_rotation", "rotation" },
		{ "global_rotation_degrees", "rotation" },
		{ "rotation_degrees", "rotation" },
		{ "volume_linear", "volume_db" },
	};
	std::string name = String(property).utf8().get_data();
	name.erase(0, name.find_first_not_of(':'));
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
	const size_t common = std::min(one.size(), other.size());
	const std::string &longer = one.size() > common ? one : other;
	return one.compare(0, common, other, 0, common) == 0 && (longer.size() == common || longer[common] == ':');
}

void godot::keep_change(const Object *object, const NodePath &property, const Ref<Tween> &tween) {
	static size_t swept_to = 64;
	if (changes.size() >= 2 * swept_to) {
		forget_what_is_over();
		swept_to = std::max<size_t>(changes.size(), 64);
	}
	changes[object->get_instance_id()].push_back({ plain_name(property), tween->get_instance_id() });
}

std::vector<Ref<Tween>> godot::cancel_changes(const Object *object, const NodePath &property) {
	std::vector<Ref<Tween>> ended;
	const auto entry = changes.find(object->get_instance_id());
	if (entry == changes.end()) {
		return ended;
	}
	const std::string name = plain_name(property);
	std::vector<Change> going_on;
	for (const Change &change : entry->second) {
		Tween *tween = tween_of(change);
		if (tween && overlap(change.property, name)) {
			ended.push_back(Ref<Tween>(tween));
			tween->kill();
		} else if (tween) {
			going_on.push_back(change);
		}
	}
	if (going_on.empty()) {
		changes.erase(entry);
	} else {
		entry->second = std::move(going_on);
	}
	return ended;
}

void godot::cancel_scripted_change(Object *object, const StringName &name) {
	if (object->has_meta(name)) {
		const Ref<Tween> tween = object->get_meta(name);
		object->remove_meta(name);
		if (tween.is_valid()) {
			tween->kill();
		}
	}
}

EndedChange::~EndedChange() {
	for (const Ref<Tween> &tween : tweens) {
		tween->emit_signal(TW_NAME("finished"));
	}
}

Ref<Tween> godot::tween_for(TWMachineBase *machine, Node *node, const Pace &pace) {
	Node *bound = pace.wait_for_end ? machine : node;
	if (!bound->is_inside_tree()) {
		return Ref<Tween>();
	}
	const Ref<Tween> tween = bound->create_tween();
	// A menu's machine works while the game is paused, and so does what it began.
	if (pace.while_paused || (bound != machine && runs_through_pause(machine))) {
		tween->set_pause_mode(Tween::TWEEN_PAUSE_PROCESS);
	}
	// Bodies move in steps with what they touch.
	if (!pace.is_a_look && (Object::cast_to<CollisionObject2D>(node) || Object::cast_to<CollisionObject3D>(node))) {
		tween->set_process_mode(Tween::TWEEN_PROCESS_PHYSICS);
		TWMachineBase::core_smooth_moved_in_physics(node);
	}
	tween->set_trans(tween_curves[CLAMP(pace.curve, 0, 7)]);
	tween->set_ease(tween_easings[CLAMP(pace.easing, 0, 3)]);
	return tween;
}

bool godot::ease_property(
		const Ref<Tween> &tween, Object *object, const NodePath &property, const Variant &goal, double seconds) {
	if (!Placing::is_needed_for(object)) {
		return tween->tween_property(object, property, goal, seconds).is_valid();
	}
	const Callable put = late_call(object, "Change: step",
			[property](Object *body, const LateArguments &now) { put_on(body, property, now[0]); });
	return tween->tween_method(put, object->get_indexed(property), goal, seconds).is_valid();
}
