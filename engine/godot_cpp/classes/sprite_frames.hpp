/*
 * Keeps named animations, each a list of textures with a speed and a loop flag. Callers ask by
 * animation name and frame index. Arrays carry the whole set in and out, while the typed structs
 * stay private.
 */
#pragma once

#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>

#include <vector>

namespace godot {

// Animations that are pictures, one after another.
class SpriteFrames : public Resource {
	GDCLASS(SpriteFrames, Resource)

	struct Frame {
		Ref<Texture2D> texture;
		// How many times as long it stays as others do.
		float duration;
	};
	struct Animation {
		// Speed and a frame's duration work together: at 5 frames a second a duration of 1 lasts
		// 0.2 seconds, and 2 lasts 0.4.
		double speed = 5.0;
		bool loop = true;
		std::vector<Frame> frames;
	};

	HashMap<StringName, Animation> animations;

	void set_animations(const Array &p_animations);
	Array get_animations() const;
	const Animation *find(const StringName &p_anim) const;

protected:
	static void _bind_methods();

public:
	enum LoopMode : int {
		LOOP_NONE = 0,
		LOOP_LINEAR = 1,
	};

	bool has_animation(const StringName &p_anim) const { return animations.has(p_anim); }
	PackedStringArray get_animation_names() const;
	int32_t get_frame_count(const StringName &p_anim) const;
	bool get_animation_loop(const StringName &p_anim) const;
	// Derived from the loop flag, so the two can't disagree.
	LoopMode get_animation_loop_mode(const StringName &p_anim) const {
		return get_animation_loop(p_anim) ? LOOP_LINEAR : LOOP_NONE;
	}
	// In frames a second.
	double get_animation_speed(const StringName &p_anim) const;
	Ref<Texture2D> get_frame_texture(const StringName &p_anim, int32_t p_idx) const;
	float get_frame_duration(const StringName &p_anim, int32_t p_idx) const;

	SpriteFrames();
};

} // namespace godot
