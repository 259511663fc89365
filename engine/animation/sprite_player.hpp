#pragma once

#include <godot_cpp/classes/sprite_frames.hpp>

namespace godot {

// A sprite that shows one picture after another: the same in 2D and 3D.
template <class Base>
class SpritePlayer : public Base {
	Ref<SpriteFrames> sprite_frames;
	StringName animation = "default";
	String autoplay;
	int32_t frame = 0;
	// How much of the frame is over, from 0 to 1.
	float frame_progress = 0.0;
	float speed_scale = 1.0;
	float custom_speed_scale = 1.0;
	bool playing = false;

	int32_t get_last_frame() const;
	void advance(double p_delta);

protected:
	template <class T>
	static void bind();
	void notified(int p_what);

public:
	void set_sprite_frames(const Ref<SpriteFrames> &p_sprite_frames);
	Ref<SpriteFrames> get_sprite_frames() const { return sprite_frames; }
	void set_animation(const StringName &p_name);
	StringName get_animation() const { return animation; }
	void set_frame(int32_t p_frame);
	int32_t get_frame() const { return frame; }
	void set_frame_progress(float p_progress) { frame_progress = p_progress; }
	float get_frame_progress() const { return frame_progress; }
	void set_frame_and_progress(int32_t p_frame, float p_progress);
	void set_speed_scale(float p_speed_scale) { speed_scale = p_speed_scale; }
	float get_speed_scale() const { return speed_scale; }

	// The animation that is shown already goes on from where it is.
	void play(const StringName &p_name = StringName(), float p_custom_speed = 1.0, bool p_from_end = false);
	void pause();
	// Back to the first frame.
	void stop();
	bool is_playing() const { return playing; }
	// Below 0 backwards, and 0 when nothing plays.
	float get_playing_speed() const { return playing ? speed_scale * custom_speed_scale : 0; }
};

} // namespace godot
