#pragma once

#include <godot_cpp/classes/animation_mixer.hpp>

namespace godot {

class AnimationPlayer : public AnimationMixer {
	GDCLASS(AnimationPlayer, AnimationMixer)

	// A clip that gives way to the next.
	struct Fading {
		Playhead head;
		double time;
		float weight;
	};

	// Without a clip once it was stopped.
	Playhead current;
	StringName assigned;
	std::vector<Fading> fading;
	std::vector<StringName> queued;
	String autoplay;
	double default_blend_time = 0.0;
	float speed_scale = 1.0;
	bool playing = false;
	// The next step shows the place where it starts.
	bool just_started = false;

	float get_weight() const;
	// What it shows now.
	std::vector<AnimationMoment> get_moments() const;
	void end_clip(bool p_moved);
	void halt();

protected:
	static void _bind_methods();
	void _notification(int p_what);
	void step(double p_delta) override;

public:
	// The clip already playing goes on from where it is, at the new speed. Without a time to blend, that ends a fade.
	void play(const StringName &p_name = StringName(), double p_custom_blend = -1, float p_custom_speed = 1.0,
			bool p_from_end = false);
	void queue(const StringName &p_name);
	void pause();
	void stop(bool p_keep_state = false);
	// With p_update what it shows changes at once, even while paused.
	void seek(double p_seconds, bool p_update = false, bool p_update_only = false);

	bool is_playing() const { return playing; }
	// Also while paused and after the end, but not once it was stopped.
	bool is_animation_active() const { return current.clip.is_valid(); }
	// Empty while nothing plays.
	StringName get_current_animation() const { return playing ? assigned : StringName(); }
	// The one that plays or was the last to play.
	StringName get_assigned_animation() const { return assigned; }
	double get_current_animation_position() const;
	double get_current_animation_length() const;
	// A clip is always played whole.
	double get_section_start_time() const { return 0; }
	double get_section_end_time() const { return get_current_animation_length(); }

	void set_speed_scale(float p_speed) { speed_scale = p_speed; }
	float get_speed_scale() const { return speed_scale; }
	float get_playing_speed() const { return playing ? float(speed_scale * current.speed) : 0.0f; }
};

} // namespace godot
