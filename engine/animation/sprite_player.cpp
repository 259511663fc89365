/*
 * Plays the animations of a SpriteFrames on a 2D or 3D node. While playing, each internal process
 * step turns elapsed time into progress within the frame and changes the frame once that progress
 * is used up. play switches this processing on, pause and stop switch it off. Signals go out in
 * the middle of the work, and listeners may call back in, so the order of assignments and signals
 * matters throughout.
 */
#include "sprite_player.hpp"

#include <core/bind.hpp>

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/animated_sprite3d.hpp>

#include <algorithm>
#include <cmath>

namespace godot {

template <class Base>
int32_t SpritePlayer<Base>::get_last_frame() const {
	// An empty animation gives 0 rather than -1, so that frame stays a valid lower bound.
	// sprite_frames must not be null here.
	return std::max(0, sprite_frames->get_frame_count(animation) - 1);
}

template <class Base>
void SpritePlayer<Base>::notified(int p_what) {
	if (p_what == Node::NOTIFICATION_READY) {
		if (sprite_frames.is_valid() && sprite_frames->has_animation(autoplay)) {
			play(autoplay);
		}
	} else if (p_what == Node::NOTIFICATION_INTERNAL_PROCESS && sprite_frames.is_valid() &&
			sprite_frames->has_animation(animation)) {
		advance(this->get_process_delta_time());
	}
}

// Whoever hears of a frame may change the speed, the animation and its frames, so each round looks again.
template <class Base>
void SpritePlayer<Base>::advance(double p_delta) {
	double left = p_delta;
	// A round finishes at most one frame. With 4 frames there are at most 5 rounds, and time left
	// after that is dropped, so a very long step can't hold up the program.
	for (int32_t rounds = 0; left > 0 && playing && rounds <= get_last_frame() + 1; rounds++) {
		const int32_t last = get_last_frame();
		frame = std::min(frame, last);
		// Frames per second, divided by how long this frame counts: 5 at a duration of 2 gives
		// 2.5, so the frame lasts 0.4 seconds.
		const double speed = sprite_frames->get_animation_speed(animation) * speed_scale * custom_speed_scale /
				sprite_frames->get_frame_duration(animation, frame);
		if (speed == 0) {
			return;
		}
		const bool backwards = std::signbit(speed);
		// A frame that was used up in the last round is left only now, when there is time to spend
		// on the next one.
		if (backwards ? frame_progress <= 0 : frame_progress >= 1) {
			if (frame != (backwards ? 0 : last)) {
				frame += backwards ? -1 : 1;
			} else if (sprite_frames->get_animation_loop(animation)) {
				frame = backwards ? last : 0;
				this->emit_signal(SNAME("animation_looped"));
			} else {
				// Pausing comes before the signal, so that a listener can start something new
				// without having it stopped again.
				pause();
				this->emit_signal(SNAME("animation_finished"));
				return;
			}
			frame_progress = backwards ? 1 : 0;
			this->emit_signal(SNAME("frame_changed"));
			// A listener may have taken the frames away, and the loop condition would ask them for
			// their count.
			if (sprite_frames.is_null()) {
				return;
			}
		}
		const double pace = std::abs(speed);
		// Goes to the edge of the frame at most. At progress 0.75 and speed 2.5 that takes 0.1
		// seconds, so of 0.15 seconds 0.05 remain for the next round.
		const double step = std::min((backwards ? frame_progress : 1 - frame_progress) / pace, left);
		frame_progress += float(step * speed);
		left -= step;
	}
}

template <class Base>
void SpritePlayer<Base>::set_sprite_frames(const Ref<SpriteFrames> &p_sprite_frames) {
	if (sprite_frames == p_sprite_frames) {
		return;
	}
	// Has to come before the exchange, while frame still belongs to the old set.
	stop();
	sprite_frames = p_sprite_frames;
	if (sprite_frames.is_null()) {
		autoplay = "";
	} else if (!sprite_frames->has_animation(animation)) {
		const PackedStringArray names = sprite_frames->get_animation_names();
		set_animation(names.is_empty() ? StringName() : StringName(names[0]));
	}
	this->emit_signal(SNAME("sprite_frames_changed"));
}

template <class Base>
void SpritePlayer<Base>::set_animation(const StringName &p_name) {
	if (animation == p_name) {
		return;
	}
	animation = p_name;
	this->emit_signal(SNAME("animation_changed"));
	if (sprite_frames.is_null()) {
		animation = StringName();
		stop();
		ERR_FAIL_MSG(vformat("There is no animation with name '%s'.", p_name));
	}
	// An animation without frames can't play, so it is stopped at frame 0.
	if (animation.is_empty() || sprite_frames->get_frame_count(animation) == 0) {
		stop();
	} else if (std::signbit(get_playing_speed())) {
		set_frame_and_progress(get_last_frame(), 1);
	} else {
		set_frame_and_progress(0, 0);
	}
}

template <class Base>
void SpritePlayer<Base>::set_frame(int32_t p_frame) {
	set_frame_and_progress(p_frame, std::signbit(get_playing_speed()) ? 1 : 0);
}

template <class Base>
void SpritePlayer<Base>::set_frame_and_progress(int32_t p_frame, float p_progress) {
	if (sprite_frames.is_null()) {
		return;
	}
	const int32_t before = frame;
	// Without a known animation there is no upper limit to hold to, so only negative numbers are
	// caught.
	frame = sprite_frames->has_animation(animation) ? CLAMP(p_frame, 0, get_last_frame()) : std::max(p_frame, 0);
	frame_progress = p_progress;
	if (frame != before) {
		this->emit_signal(SNAME("frame_changed"));
	}
}

template <class Base>
void SpritePlayer<Base>::play(const StringName &p_name, float p_custom_speed, bool p_from_end) {
	const StringName name = p_name.is_empty() ? animation : p_name;
	ERR_FAIL_COND_MSG(sprite_frames.is_null() || !sprite_frames->has_animation(name),
			vformat("There is no animation with name '%s'.", name));
	if (sprite_frames->get_frame_count(name) == 0) {
		return;
	}
	// Both are set before the frame changes, so that listeners already see the new speed.
	playing = true;
	custom_speed_scale = p_custom_speed;
	if (name != animation) {
		animation = name;
		// p_from_end chooses the place but not the direction, which comes from the sign of the
		// speeds. Forwards from the end, the animation loops or finishes at the next step.
		set_frame_and_progress(p_from_end ? get_last_frame() : 0, p_from_end ? 1 : 0);
		// The same animation goes on where it was, unless it stands at the very edge it would run
		// into; then it starts over from the other one.
		this->emit_signal(SNAME("animation_changed"));
	} else if (const bool backwards = std::signbit(speed_scale * custom_speed_scale);
			   p_from_end && backwards && frame == 0 && frame_progress <= 0) {
		set_frame_and_progress(get_last_frame(), 1);
	} else if (!p_from_end && !backwards && frame == get_last_frame() && frame_progress >= 1) {
		set_frame_and_progress(0, 0);
	}
	this->set_process_internal(true);
}

template <class Base>
void SpritePlayer<Base>::pause() {
	playing = false;
	this->set_process_internal(false);
}

template <class Base>
void SpritePlayer<Base>::stop() {
	pause();
	custom_speed_scale = 1;
	set_frame_and_progress(0, 0);
}

template <class Base>
template <class T>
void SpritePlayer<Base>::bind() {
	// T is the registered class itself, so members and signals are bound to it and not to the
	// shared template.
	Binder<T> bind;
	bind.property("sprite_frames", &T::set_sprite_frames, &T::get_sprite_frames);
	bind.property("animation", &T::set_animation, &T::get_animation);
	bind.field("autoplay", &T::autoplay);
	bind.property("frame", &T::set_frame, &T::get_frame);
	bind.property("frame_progress", &T::set_frame_progress, &T::get_frame_progress);
	bind.property("speed_scale", &T::set_speed_scale, &T::get_speed_scale);
	bind.method(D_METHOD("set_frame_and_progress", "frame", "progress"), &T::set_frame_and_progress);
	bind.method(D_METHOD("play", "name", "custom_speed", "from_end"), &T::play, DEFVAL(StringName()), DEFVAL(1.0),
			DEFVAL(false));
	bind.method(D_METHOD("pause"), &T::pause);
	bind.method(D_METHOD("stop"), &T::stop);
	bind.method(D_METHOD("is_playing"), &T::is_playing);
	bind.method(D_METHOD("get_playing_speed"), &T::get_playing_speed);

	bind.signal("sprite_frames_changed");
	bind.signal("animation_changed");
	bind.signal("frame_changed");
	bind.signal("animation_looped");
	bind.signal("animation_finished");
}

// The bodies above are visible only here, so another Base needs its own line.
template class SpritePlayer<Node2D>;
template class SpritePlayer<SpriteBase3D>;

void AnimatedSprite2D::_bind_methods() {
	bind<AnimatedSprite2D>();
	Binder<AnimatedSprite2D> bind;
	bind.property(
			"flip_h", "set_flip_h", &AnimatedSprite2D::set_flip_h, "is_flipped_h", &AnimatedSprite2D::is_flipped_h);
	bind.field("flip_v", "set_flip_v", "is_flipped_v", &AnimatedSprite2D::flip_v);
}

void AnimatedSprite3D::_bind_methods() {
	bind<AnimatedSprite3D>();
}

} // namespace godot
