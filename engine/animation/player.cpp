/*
 * Plays one clip at a time, with earlier ones fading out beneath it, and runs a queue of clips to
 * follow. play picks the clip and sets just_started; step then moves the playheads, thins out the
 * fading ones and hands all moments to show, and end_clip stops or goes on to the queue. The
 * assigned name outlives pause and stop, so that play without a name can resume it. Shown changes
 * and signals may run foreign code that plays something else or frees this node, hence the checks
 * after them.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/animation_player.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <cmath>
#include <utility>

namespace godot {

void AnimationPlayer::_notification(int p_what) {
	if (p_what == NOTIFICATION_READY && has_animation(autoplay)) {
		play(autoplay);
		// It is seen from the first frame on.
		step(0);
	}
}

// What is left for the clip itself while others fade.
float AnimationPlayer::get_weight() const {
	// With others at 0.3 and 0.2, the clip itself gets 0.5. The weights together thus make 1 as
	// long as the fading ones don't exceed it.
	float weight = 1;
	for (const Fading &other : fading) {
		weight -= other.weight;
	}
	return MAX(weight, 0.0f);
}

std::vector<AnimationMoment> AnimationPlayer::get_moments() const {
	std::vector<AnimationMoment> moments;
	for (const Fading &other : fading) {
		moments.push_back({ other.head, other.weight });
	}
	// The current clip has to stay last, because step reaches it through back().
	moments.push_back({ current, get_weight() });
	return moments;
}

// Advances everything by the scaled delta, shows it, and ends the clip if it is over. Without a
// clip it switches its own processing off.
void AnimationPlayer::step(double p_delta) {
	if (current.clip.is_null()) {
		set_processing(false);
		return;
	}
	const double delta = p_delta * speed_scale;
	const double before = current.place;
	const bool was_sought = std::exchange(current.sought, false);
	bool ended = false;
	if (std::exchange(just_started, false)) {
		// The first step after play shows the starting place and doesn't spend the delta. The end
		// is only tried on a copy of the playhead, as when a clip is played with negative speed
		// from place 0.
		current.jump(current.place);
		// Started at the end that it runs toward, it is over at once.
		ended = delta * current.speed != 0 && Playhead(current).advance(delta) &&
				current.place == (delta * current.speed < 0 ? 0 : current.clip->get_length());
	} else {
		ended = current.advance(delta);
	}
	for (Fading &other : fading) {
		other.head.advance(delta);
		// A blend time of 0.5 takes 0.2 off the weight in a step of 0.1. The absolute value makes
		// clips fade also when time runs backward.
		other.weight -= float(std::abs(delta) / other.time);
	}
	// Once the clip has ended, nothing may fade any longer: processing may stop now, and the last
	// frame would stay half blended.
	fading.erase(std::remove_if(fading.begin(), fading.end(),
						 [ended](const Fading &other) { return ended || other.weight <= 0; }),
			fading.end());

	std::vector<AnimationMoment> moments = get_moments();
	if (was_sought) {
		// A seek that hasn't been shown yet is passed on in the copy alone, so current remains as
		// this step left it.
		moments.back().head.jump(current.place, true);
	}
	const Ref<Animation> clip = current.clip;
	// Whoever is called may play something else.
	if (show(moments) && ended && playing && current.clip == clip) {
		// A clip that ended without moving, such as one started at its end, stops without signals.
		end_clip(current.place != before);
	}
}

void AnimationPlayer::end_clip(bool p_moved) {
	// Copied, because play assigns another name before the last signal is sent.
	const StringName ended = assigned;
	if (queued.empty()) {
		// Halted before the signals, so that a clip played by a listener isn't stopped again
		// afterwards.
		halt();
		const ObjectID self(get_instance_id());
		if (p_moved) {
			emit_signal(SNAME("animation_finished"), ended);
		}
		if (p_moved && ObjectDB::get_instance(self)) {
			emit_signal(SNAME("current_animation_changed"), StringName());
		}
		return;
	}
	const StringName next = queued.front();
	// play empties the queue, so the remainder is set aside here and put back after it.
	const std::vector<StringName> rest(queued.begin() + 1, queued.end());
	if (p_moved) {
		emit_signal(SNAME("animation_finished"), ended);
	}
	// Whoever heard that may have played something else.
	if (queued.empty()) {
		return;
	}
	play(next);
	queued = rest;
	if (p_moved) {
		emit_signal(SNAME("animation_changed"), ended, assigned);
	}
}

void AnimationPlayer::play(const StringName &p_name, double p_custom_blend, float p_custom_speed, bool p_from_end) {
	// No name means the assigned clip, which goes on from where it was paused.
	const StringName name = p_name.is_empty() ? assigned : p_name;
	const Ref<Animation> clip = get_animation_or_null(name);
	ERR_FAIL_COND_MSG(clip.is_null(), vformat("Animation not found: \"%s\".", name));
	queued.clear();
	const double length = clip->get_length();
	const double blend = p_custom_blend < 0 ? default_blend_time : p_custom_blend;
	// A negative custom blend has chosen the default above. Without a time to blend, or a clip to
	// blend from, the change is abrupt and older fades are dropped too.
	if (!(blend > 0) || current.clip.is_null()) {
		fading.clear();
	} else {
		// Also for the clip that plays already, which then gives way to itself.
		fading.push_back({ current, blend, get_weight() });
	}
	if (name != assigned) {
		current = Playhead();
		current.place = p_from_end ? length : 0;
	} else if (p_from_end ? Math::is_zero_approx(current.place) : Math::is_equal_approx(current.place, length)) {
		current.clip = clip;
		current.jump(p_from_end ? length : 0, true);
		if (!show({ { current, 1 } }, true)) {
			return;
		}
		current.sought = false;
	} else if (playing) {
		// A clip in mid-course just takes the new speed; it neither starts over nor sends signals.
		current.speed = p_custom_speed;
		return;
	}
	current.clip = clip;
	current.speed = p_custom_speed;
	// Makes the next step show the starting place before time runs.
	just_started = true;
	playing = true;
	set_processing(true);
	// The name is assigned before the signals, so that listeners already find the new one.
	if (std::exchange(assigned, name) != name) {
		emit_signal(SNAME("current_animation_changed"), name);
	}
	emit_signal(SNAME("animation_started"), name);
}

// Waits only behind a playing clip; otherwise it starts at once.
void AnimationPlayer::queue(const StringName &p_name) {
	if (playing) {
		queued.push_back(p_name);
	} else {
		play(p_name);
	}
}

// Leaves the clip, its place and the assigned name alone, which is what lets play resume.
void AnimationPlayer::halt() {
	playing = false;
	queued.clear();
	set_processing(false);
}

void AnimationPlayer::pause() {
	halt();
}

// Unlike pause, it gives up the place and the clip. Unless p_keep_state is set, the values at the
// clip's start are shown first, without method calls.
void AnimationPlayer::stop(bool p_keep_state) {
	halt();
	fading.clear();
	if (current.clip.is_null()) {
		return;
	}
	current.jump(0);
	if (!p_keep_state && !show({ { current, 1 } }, true)) {
		return;
	}
	current = Playhead();
	emit_signal(SNAME("current_animation_changed"), StringName());
}

// Does nothing while inactive or before a clip was assigned. Without p_update, the new place is
// shown by the next step.
void AnimationPlayer::seek(double p_seconds, bool p_update, bool p_update_only) {
	if (!is_active() || assigned.is_empty()) {
		return;
	}
	if (just_started) {
		// What happens at the start isn't left out.
		step(0);
	}
	// After stop only the name is left, so the clip is fetched again.
	if (current.clip.is_null()) {
		current.clip = get_animation(assigned);
		ERR_FAIL_COND(current.clip.is_null());
	}
	const double length = current.clip->get_length();
	// With length 2, seeking to 5 lands on 1 and -0.5 on 1.5. Exactly 2 stays 2, as wrapping would
	// turn the end into the start.
	const bool wraps = current.clip->get_loop_mode() == Animation::LOOP_LINEAR && p_seconds != length;
	current.jump(wraps ? Math::fposmod(p_seconds, length) : p_seconds, true);
	if (p_update && show(get_moments(), p_update_only)) {
		// Already shown, so the next step needn't do it again.
		current.sought = false;
	}
}

// After stop there is no clip, which gives an error and 0.
double AnimationPlayer::get_current_animation_position() const {
	ERR_FAIL_COND_V_MSG(current.clip.is_null(), 0, "AnimationPlayer has no current animation.");
	return current.place;
}

double AnimationPlayer::get_current_animation_length() const {
	ERR_FAIL_COND_V_MSG(current.clip.is_null(), 0, "AnimationPlayer has no current animation.");
	return current.clip->get_length();
}

void AnimationPlayer::_bind_methods() {
	Binder<AnimationPlayer> bind;
	bind.field("autoplay", &AnimationPlayer::autoplay);
	bind.property("speed_scale", &AnimationPlayer::set_speed_scale, &AnimationPlayer::get_speed_scale);
	bind.field("playback_default_blend_time", "set_default_blend_time", "get_default_blend_time",
			&AnimationPlayer::default_blend_time);
	// The default blend of -1 makes play use default_blend_time.
	bind.method(D_METHOD("play", "name", "custom_blend", "custom_speed", "from_end"), &AnimationPlayer::play,
			DEFVAL(StringName()), DEFVAL(-1.0), DEFVAL(1.0), DEFVAL(false));
	bind.method(D_METHOD("queue", "name"), &AnimationPlayer::queue);
	bind.method(D_METHOD("pause"), &AnimationPlayer::pause);
	bind.method(D_METHOD("stop", "keep_state"), &AnimationPlayer::stop, DEFVAL(false));
	bind.method(
			D_METHOD("seek", "seconds", "update", "update_only"), &AnimationPlayer::seek, DEFVAL(false), DEFVAL(false));
	bind.method(D_METHOD("is_playing"), &AnimationPlayer::is_playing);
	bind.method(D_METHOD("is_animation_active"), &AnimationPlayer::is_animation_active);
	bind.method(D_METHOD("get_current_animation"), &AnimationPlayer::get_current_animation);
	// Bound without a setter, so scripts can only read it; play changes it.
	ADD_PROPERTY(PropertyInfo(Variant::STRING_NAME, "current_animation", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_EDITOR),
			"", "get_current_animation");
	bind.method(D_METHOD("get_assigned_animation"), &AnimationPlayer::get_assigned_animation);
	bind.method(D_METHOD("get_current_animation_position"), &AnimationPlayer::get_current_animation_position);
	bind.method(D_METHOD("get_current_animation_length"), &AnimationPlayer::get_current_animation_length);
	bind.method(D_METHOD("get_playing_speed"), &AnimationPlayer::get_playing_speed);

	bind.signal("current_animation_changed", PropertyInfo(Variant::STRING_NAME, "anim_name"));
	bind.signal("animation_changed", PropertyInfo(Variant::STRING_NAME, "old_name"),
			PropertyInfo(Variant::STRING_NAME, "new_name"));
}

} // namespace godot
