#pragma once

#include <animation/playhead.hpp>

#include <godot_cpp/classes/animation_library.hpp>
#include <godot_cpp/classes/node.hpp>

#include <vector>

namespace godot {

// Shows what animations say of the nodes around it.
class AnimationMixer : public Node {
	GDCLASS(AnimationMixer, Node)

public:
	enum AnimationCallbackModeProcess : int {
		ANIMATION_CALLBACK_MODE_PROCESS_PHYSICS = 0,
		ANIMATION_CALLBACK_MODE_PROCESS_IDLE = 1,
		ANIMATION_CALLBACK_MODE_PROCESS_MANUAL = 2,
	};

	enum AnimationCallbackModeMethod : int {
		ANIMATION_CALLBACK_MODE_METHOD_DEFERRED = 0,
		ANIMATION_CALLBACK_MODE_METHOD_IMMEDIATE = 1,
	};

private:
	// What a track's path leads to.
	struct Target {
		ObjectID object;
		NodePath property;
		bool missed = false;
	};
	// What is to be done with it: set its property, or call a method.
	struct Change {
		ObjectID object;
		NodePath property;
		Variant value;
		bool is_call;
		// Of what went into the value.
		float weight;
	};

	HashMap<StringName, Ref<AnimationLibrary>> libraries;
	HashMap<NodePath, Target> targets;
	NodePath root_node = NodePath("..");
	AnimationCallbackModeProcess process_callback = ANIMATION_CALLBACK_MODE_PROCESS_IDLE;
	AnimationCallbackModeMethod method_callback = ANIMATION_CALLBACK_MODE_METHOD_DEFERRED;
	bool active = true;
	bool processing = false;

	void set_libraries(const Dictionary &p_libraries);
	Dictionary get_libraries() const;
	void update_processing();
	const Target *find_target(const NodePath &p_path);
	void collect(const AnimationMoment &p_moment, bool p_values_only, std::vector<Change> &r_changes);
	void call_method(Object *p_object, const Dictionary &p_key) const;

protected:
	static void _bind_methods();
	void _notification(int p_what);
	bool _set(const StringName &p_name, const Variant &p_value);

	// Whoever is shown something may free this node: false then.
	bool show(const std::vector<AnimationMoment> &p_moments, bool p_values_only = false);
	// Whether there is something to play.
	void set_processing(bool p_enable);
	virtual void step(double p_delta) = 0;
	// Its animations, and the node they speak of.
	void follow(const AnimationMixer &p_other);

public:
	Error add_animation_library(const StringName &p_name, const Ref<AnimationLibrary> &p_library);
	// By its name, after the library's and a slash unless that has no name.
	bool has_animation(const StringName &p_name) const { return get_animation_or_null(p_name).is_valid(); }
	Ref<Animation> get_animation(const StringName &p_name) const;
	Ref<Animation> get_animation_or_null(const StringName &p_name) const;

	void set_active(bool p_active);
	bool is_active() const { return active; }
	void set_root_node(const NodePath &p_path);
	NodePath get_root_node() const { return root_node; }
	void set_callback_mode_process(AnimationCallbackModeProcess p_mode);
	AnimationCallbackModeProcess get_callback_mode_process() const { return process_callback; }
};

} // namespace godot

VARIANT_ENUM_CAST(AnimationMixer::AnimationCallbackModeProcess);
VARIANT_ENUM_CAST(AnimationMixer::AnimationCallbackModeMethod);
