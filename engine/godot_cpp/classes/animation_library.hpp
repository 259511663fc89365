/*
 * Keeps clips under their names, to be added and looked up one at a time. The private set_data and
 * get_data exchange the whole map as one Dictionary.
 */
#pragma once

#include <godot_cpp/classes/animation.hpp>
#include <godot_cpp/variant/dictionary.hpp>

namespace godot {

class AnimationLibrary : public Resource {
	GDCLASS(AnimationLibrary, Resource)

	HashMap<StringName, Ref<Animation>> animations;

	void set_data(const Dictionary &p_data);
	Dictionary get_data() const;

protected:
	static void _bind_methods();

public:
	Error add_animation(const StringName &p_name, const Ref<Animation> &p_animation);
	bool has_animation(const StringName &p_name) const { return animations.has(p_name); }
	Ref<Animation> get_animation(const StringName &p_name) const;
};

} // namespace godot
