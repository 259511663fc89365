/*
 * Keeps named picture sequences and answers questions about their frames, speed and looping. Most
 * questions go through find, which reports an unknown name, and the callers then answer with a
 * harmless default. The whole set is saved and loaded as an array of dictionaries, where
 * get_animations writes the keys that set_animations reads.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/sprite_frames.hpp>
#include <godot_cpp/variant/dictionary.hpp>

namespace godot {

// A new set has one empty animation, under the name that a SpritePlayer starts with.
SpriteFrames::SpriteFrames() {
	animations["default"] = Animation();
}

// The pointer leads into the map, so it must not be kept across set_animations, which clears it.
const SpriteFrames::Animation *SpriteFrames::find(const StringName &p_anim) const {
	const Animation *found = animations.getptr(p_anim);
	ERR_FAIL_NULL_V_MSG(found, nullptr, vformat("Animation '%s' doesn't exist.", p_anim));
	return found;
}

PackedStringArray SpriteFrames::get_animation_names() const {
	PackedStringArray names;
	for (const KeyValue<StringName, Animation> &animation : animations) {
		names.push_back(animation.key);
	}
	// Sorting makes the saved order independent of the map, and decides which animation a
	// SpritePlayer falls back to.
	names.sort();
	return names;
}

int32_t SpriteFrames::get_frame_count(const StringName &p_anim) const {
	const Animation *animation = find(p_anim);
	return animation ? int32_t(animation->frames.size()) : 0;
}

bool SpriteFrames::get_animation_loop(const StringName &p_anim) const {
	const Animation *animation = find(p_anim);
	return animation && animation->loop;
}

double SpriteFrames::get_animation_speed(const StringName &p_anim) const {
	const Animation *animation = find(p_anim);
	return animation ? animation->speed : 0;
}

Ref<Texture2D> SpriteFrames::get_frame_texture(const StringName &p_anim, int32_t p_idx) const {
	// An unknown name has 0 frames, so the range check fails before the result of find is used.
	return p_idx >= 0 && p_idx < get_frame_count(p_anim) ? find(p_anim)->frames[size_t(p_idx)].texture
														 : Ref<Texture2D>();
}

float SpriteFrames::get_frame_duration(const StringName &p_anim, int32_t p_idx) const {
	const Animation *animation = find(p_anim);
	// SpritePlayer divides by this, so the fallback is 1 and not 0.
	return animation && p_idx >= 0 && size_t(p_idx) < animation->frames.size()
			? animation->frames[size_t(p_idx)].duration
			: 1.0f;
}

// As they are saved.

void SpriteFrames::set_animations(const Array &p_animations) {
	// This drops "default" too, unless it is among the saved ones.
	animations.clear();
	for (const Dictionary saved : p_animations) {
		Animation &animation = animations[saved["name"]];
		animation.speed = saved["speed"];
		animation.loop = saved["loop"];
		for (const Dictionary frame : Array(saved["frames"])) {
			// The lower limit keeps the divisor above 0: a saved 0 becomes 0.01, while a missing
			// duration counts as 1.
			animation.frames.push_back({ frame["texture"], MAX(float(frame.get("duration", 1.0)), 0.01f) });
		}
	}
}

Array SpriteFrames::get_animations() const {
	Array saved;
	for (const String &name : get_animation_names()) {
		const Animation &animation = animations.get(name);
		Array frames;
		for (const Frame &frame : animation.frames) {
			Dictionary told;
			told["texture"] = frame.texture;
			told["duration"] = frame.duration;
			frames.push_back(told);
		}
		Dictionary told;
		told["frames"] = frames;
		told["loop"] = animation.loop;
		told["name"] = StringName(name);
		told["speed"] = animation.speed;
		saved.push_back(told);
	}
	return saved;
}

void SpriteFrames::_bind_methods() {
	Binder<SpriteFrames> bind;
	bind.property("animations", "_set_animations", &SpriteFrames::set_animations, "_get_animations",
			&SpriteFrames::get_animations);
	bind.method(D_METHOD("has_animation", "anim"), &SpriteFrames::has_animation);
	bind.method(D_METHOD("get_animation_names"), &SpriteFrames::get_animation_names);
	bind.method(D_METHOD("get_frame_count", "anim"), &SpriteFrames::get_frame_count);
	bind.method(D_METHOD("get_animation_loop", "anim"), &SpriteFrames::get_animation_loop);
	bind.method(D_METHOD("get_animation_speed", "anim"), &SpriteFrames::get_animation_speed);
	bind.method(D_METHOD("get_frame_duration", "anim", "idx"), &SpriteFrames::get_frame_duration);
}

} // namespace godot
