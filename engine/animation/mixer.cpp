/*
 * Turns the moments of playing clips into property changes and method calls on scene nodes. Each
 * process frame, or whoever drives it by hand, runs step, which leads to show with the weighted
 * moments. show first has collect gather every change, blending values that meet at the same
 * property, and only then applies them in order. Track paths are resolved from the root node by
 * find_target and remembered in targets, which has to be cleared whenever the paths may lead
 * elsewhere. Clips come from named libraries.
 */
#include <core/bind.hpp>
#include <core/containers.hpp>

#include <godot_cpp/classes/animation_mixer.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/variant/dictionary.hpp>

#include <algorithm>

namespace godot {

// Libraries.

Error AnimationLibrary::add_animation(const StringName &p_name, const Ref<Animation> &p_animation) {
	// A null clip is refused, while a name already in use gets the new clip.
	ERR_FAIL_COND_V(p_animation.is_null(), ERR_INVALID_PARAMETER);
	animations[p_name] = p_animation;
	return OK;
}

Ref<Animation> AnimationLibrary::get_animation(const StringName &p_name) const {
	const Ref<Animation> *found = animations.getptr(p_name);
	ERR_FAIL_NULL_V_MSG(found, Ref<Animation>(), vformat("Animation not found: \"%s\".", p_name));
	return *found;
}

// Replaces everything held so far. Null entries are left out, each with an error from
// add_animation.
void AnimationLibrary::set_data(const Dictionary &p_data) {
	animations.clear();
	for (const KeyValue<Variant, Variant> &entry : p_data.entries()) {
		add_animation(entry.key, entry.value);
	}
}

Dictionary AnimationLibrary::get_data() const {
	Dictionary data;
	for (const KeyValue<StringName, Ref<Animation>> &animation : animations) {
		data[animation.key] = animation.value;
	}
	return data;
}

void AnimationLibrary::_bind_methods() {
	Binder<AnimationLibrary> bind;
	bind.method(D_METHOD("add_animation", "name", "animation"), &AnimationLibrary::add_animation);
	bind.property("_data", "_set_data", &AnimationLibrary::set_data, "_get_data", &AnimationLibrary::get_data);
}

Error AnimationMixer::add_animation_library(const StringName &p_name, const Ref<AnimationLibrary> &p_library) {
	ERR_FAIL_COND_V(p_library.is_null(), ERR_INVALID_PARAMETER);
	libraries[p_name] = p_library;
	return OK;
}

// Libraries missing from the dictionary are gone afterwards, unlike with _set, which adds or
// replaces a single one.
void AnimationMixer::set_libraries(const Dictionary &p_libraries) {
	libraries.clear();
	for (const KeyValue<Variant, Variant> &entry : p_libraries.entries()) {
		add_animation_library(entry.key, entry.value);
	}
}

Dictionary AnimationMixer::get_libraries() const {
	Dictionary told;
	for (const KeyValue<StringName, Ref<AnimationLibrary>> &library : libraries) {
		told[library.key] = library.value;
	}
	return told;
}

// Scenes name the libraries one by one, or all in one dictionary.
bool AnimationMixer::_set(const StringName &p_name, const Variant &p_value) {
	const String name = p_name;
	// A null library makes add_animation_library fail, and the property then counts as not set.
	return name.begins_with("libraries/") && add_animation_library(name.trim_prefix("libraries/"), p_value) == OK;
}

// The first slash parts library from clip: "move/run" is "run" in the library "move", while plain
// "run" is looked up in the library with the empty name. A miss gives null without an error, so
// callers can report it themselves.
Ref<Animation> AnimationMixer::get_animation_or_null(const StringName &p_name) const {
	const String name = p_name;
	const int64_t slash = name.find("/");
	const Ref<AnimationLibrary> *library = libraries.getptr(slash < 0 ? String() : name.substr(0, slash));
	const StringName within = slash < 0 ? p_name : StringName(name.substr(slash + 1));
	return library && (*library)->has_animation(within) ? (*library)->get_animation(within) : Ref<Animation>();
}

Ref<Animation> AnimationMixer::get_animation(const StringName &p_name) const {
	const Ref<Animation> found = get_animation_or_null(p_name);
	ERR_FAIL_COND_V_MSG(found.is_null(), found, vformat("Animation not found: \"%s\".", p_name));
	return found;
}

// Takes over the other mixer's libraries and animates the same root. The root's path is told anew
// from this node, since a relative path means something else here. If the other's root isn't
// found, this node keeps its own.
void AnimationMixer::follow(const AnimationMixer &p_other) {
	libraries = p_other.libraries;
	if (const Node *root = p_other.get_node_or_null(p_other.root_node)) {
		set_root_node(get_path_to(const_cast<Node *>(root)));
	}
}

// When it plays.

void AnimationMixer::_notification(int p_what) {
	if (p_what == NOTIFICATION_INTERNAL_PROCESS) {
		step(get_process_delta_time());
	} else if (p_what == NOTIFICATION_INTERNAL_PHYSICS_PROCESS) {
		step(get_physics_process_delta_time());
	} else if (p_what == NOTIFICATION_EXIT_TREE) {
		// On return to the tree the same paths may lead to other nodes.
		targets.clear();
	}
}

// Has to run after a change to any of the three settings it reads. At most one of the two kinds of
// processing is on; in manual mode both are off, and step has to be called from elsewhere.
void AnimationMixer::update_processing() {
	const bool plays = active && processing;
	set_process_internal(plays && process_callback == ANIMATION_CALLBACK_MODE_PROCESS_IDLE);
	set_physics_process_internal(plays && process_callback == ANIMATION_CALLBACK_MODE_PROCESS_PHYSICS);
}

void AnimationMixer::set_processing(bool p_enable) {
	processing = p_enable;
	update_processing();
}

void AnimationMixer::set_active(bool p_active) {
	active = p_active;
	update_processing();
}

void AnimationMixer::set_callback_mode_process(AnimationCallbackModeProcess p_mode) {
	process_callback = p_mode;
	update_processing();
}

void AnimationMixer::set_root_node(const NodePath &p_path) {
	root_node = p_path;
	// Track paths start at the root, so what was found from the old one no longer holds.
	targets.clear();
}

// What it shows.

const AnimationMixer::Target *AnimationMixer::find_target(const NodePath &p_path) {
	Target &target = targets[p_path];
	if (ObjectDB::get_instance(target.object)) {
		return &target;
	}
	const Node *root = get_node_or_null(root_node);
	// Only the names lead to the node; the subnames are the property. "Sprite:position:x" finds
	// the node "Sprite" and keeps ":position:x" for set_indexed.
	const Node *node = root ? root->get_node_or_null(NodePath(String(p_path.get_concatenated_names()))) : nullptr;
	if (!node) {
		// The lookup is tried again on every call, but the warning comes once for each remembered
		// path.
		if (!target.missed) {
			WARN_PRINT(vformat("AnimationMixer (at: %s): couldn't resolve track:  '%s'.", get_path(), p_path));
		}
		target.missed = true;
		return nullptr;
	}
	target.object = ObjectID(node->get_instance_id());
	target.property = NodePath({}, p_path.subnames(), false);
	return &target;
}

// Adds one moment's changes to those of the moments before it. p_values_only leaves out method
// tracks, so that a state can be shown without calling anything.
void AnimationMixer::collect(const AnimationMoment &p_moment, bool p_values_only, std::vector<Change> &r_changes) {
	const Playhead &head = p_moment.head;
	for (const Animation::Track &track : head.clip->get_tracks()) {
		if (!track.enabled || (track.is_method && p_values_only)) {
			continue;
		}
		const Target *target = find_target(track.path);
		if (!target) {
			continue;
		}
		if (track.is_method || track.update == Animation::UPDATE_DISCRETE) {
			// Keys of these tracks aren't blended: each one that the playhead hands over becomes a
			// change of its own, whatever the moment's weight.
			head.each_key(track, [&](const Animation::Key &key) {
				r_changes.push_back({ target->object, target->property, key.value, track.is_method, 1 });
			});
			continue;
		}
		const Variant value = head.clip->get_value_at(track, head.place);
		if (value.get_type() == Variant::NIL) {
			continue;
		}
		// Several clips meet at the middle that their weights say.
		const auto other = std::find_if(r_changes.begin(), r_changes.end(), [target](const Change &change) {
			return !change.is_call && change.object == target->object && change.property == target->property;
		});
		if (other == r_changes.end()) {
			r_changes.push_back({ target->object, target->property, value, false, p_moment.weight });
		} else {
			// Keeps a running average. Values 0, 10 and 20 with weights 0.2, 0.3 and 0.5 give 6
			// after the second (0.3 / 0.5) and 13 after the third (0.5 / 1). The sum can't be
			// zero, since show passes on only moments with a weight above 0.
			other->weight += p_moment.weight;
			other->value = Tween::mix(other->value, value, p_moment.weight / other->weight);
		}
	}
}

// A method key's value is a dictionary with the method's name and its arguments. Deferred calls
// run after show has returned, immediate ones in the midst of it.
void AnimationMixer::call_method(Object *p_object, const Dictionary &p_key) const {
	const StringName method = p_key.get("method", StringName());
	const Array arguments = p_key.get("args", Array());
	const Callable callable = Callable(p_object, method).bindv(arguments);
	if (method_callback == ANIMATION_CALLBACK_MODE_METHOD_DEFERRED) {
		callable.call_deferred();
	} else {
		callable.call();
	}
}

// Returns false if this node was freed on the way; the caller must then return without touching
// any member.
bool AnimationMixer::show(const std::vector<AnimationMoment> &p_moments, bool p_values_only) {
	// Kept in a local list, which outlasts this node if a change frees it.
	std::vector<Change> changes;
	for (const AnimationMoment &moment : p_moments) {
		if (moment.weight > 0) {
			collect(moment, p_values_only, changes);
		}
	}
	// Each of them may free anybody, this node too.
	const ObjectID self(get_instance_id());
	for (const Change &change : changes) {
		// Looked up again for each change, because an earlier one may have freed the object.
		// Values are still set when this node is gone, but call_method reads a member and so needs
		// it alive.
		Object *object = ObjectDB::get_instance(change.object);
		if (object && !change.is_call) {
			object->set_indexed(change.property, change.value);
		} else if (object && ObjectDB::get_instance(self)) {
			call_method(object, change.value);
		}
	}
	return ObjectDB::get_instance(self) != nullptr;
}

void AnimationMixer::_bind_methods() {
	Binder<AnimationMixer> bind;
	bind.property("active", "set_active", &AnimationMixer::set_active, "is_active", &AnimationMixer::is_active);
	bind.property("root_node", &AnimationMixer::set_root_node, &AnimationMixer::get_root_node);
	// The names in the hint stand in the order of the enum's values, so both have to change
	// together.
	bind.property("callback_mode_process", &AnimationMixer::set_callback_mode_process,
			&AnimationMixer::get_callback_mode_process, PROPERTY_HINT_ENUM, "Physics,Idle,Manual");
	bind.field("callback_mode_method", &AnimationMixer::method_callback, PROPERTY_HINT_ENUM, "Deferred,Immediate");
	bind.property("libraries", "_set_libraries", &AnimationMixer::set_libraries, "_get_libraries",
			&AnimationMixer::get_libraries);
	bind.method(D_METHOD("add_animation_library", "name", "library"), &AnimationMixer::add_animation_library);
	bind.method(D_METHOD("has_animation", "name"), &AnimationMixer::has_animation);
	bind.method(D_METHOD("get_animation", "name"), &AnimationMixer::get_animation);

	const PropertyInfo name(Variant::STRING_NAME, "anim_name");
	bind.signal("animation_started", name);
	bind.signal("animation_finished", name);

	BIND_ENUM_CONSTANT(ANIMATION_CALLBACK_MODE_PROCESS_PHYSICS);
	BIND_ENUM_CONSTANT(ANIMATION_CALLBACK_MODE_PROCESS_IDLE);
	BIND_ENUM_CONSTANT(ANIMATION_CALLBACK_MODE_PROCESS_MANUAL);
	BIND_ENUM_CONSTANT(ANIMATION_CALLBACK_MODE_METHOD_DEFERRED);
	BIND_ENUM_CONSTANT(ANIMATION_CALLBACK_MODE_METHOD_IMMEDIATE);
}

} // namespace godot
