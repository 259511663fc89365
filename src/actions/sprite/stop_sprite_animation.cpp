/*
 * Stops, pauses, resumes or toggles an animated sprite, or holds it on one frame. The entry point
 * stop finds the node and passes it to stop_on, which picks the call for the mode. For a single
 * frame, show_frame checks the animation and the frame number before it touches the sprite, so a
 * bad setting ends in a warning and changes nothing. The helpers are templates because the 2D and
 * 3D sprites have the same methods but no common base that declares them.
 */
#include "sides.hpp"

#include "kind/kind.hpp"
#include "toolbox/nodes/animation_players.hpp"

using namespace godot;

// These values index the warnings table in _warn_sprite_stop, so the two must stay in the same
// order.
enum { NO_SPRITE, NOT_ANIMATED, NO_ANIMATION, NO_FRAME };

class TWStopSpriteAnimationAction : public ActionThatEnds {
	TW_KIND(TWStopSpriteAnimationAction, TWMachineAction,
			"Stop, pause or resume an animated sprite, or hold it on one of its frames. Think of a coin that stops spinning once taken, a character frozen mid-step while a pause menu is up, or a switch drawn as frame 0 off and frame 1 on. It works on an AnimatedSprite2D or an AnimatedSprite3D. Play Sprite Animation starts an animation, and this is how one is stopped again. Stop goes back to the first frame, as Godot's stop() does. Pause holds it where it is, and Resume plays on from there.")

	TW_ENUM(Mode, STOP, PAUSE, RESUME, TOGGLE, SHOW_FRAME)

	NodePath sprite_path;
	Mode mode = STOP;
	StringName animation_name;
	int64_t frame = 0;

	String summary_default() const override {
		static constexpr const char *lines[] = { "Stop the sprite{on}", "Pause the sprite{on}", "Resume the sprite{on}",
			"Pause or resume the sprite{on}", "Show frame {frame}{of}{on}" };
		return line_for(mode, lines,
				{ { "on", on_in_line(sprite_path) }, { "frame", frame },
						{ "of", animation_name.is_empty() ? String() : vformat(" of %s", animation_name) } },
				STOP);
	}
	TypedArray<StringName> optional_names_default() const override { return Array::make(StringName("animation_name")); }

	TW_WARNING(_warn_sprite_stop, TWMachineBase *m, int32_t index, int32_t which, Node *sprite, const Variant &named,
			const Variant &count) {
		static constexpr Warning warnings[] = {
			"Stop Sprite Animation on {machine}: there is no AnimatedSprite2D or AnimatedSprite3D here to stop. Pick one under Sprite.",
			"Stop Sprite Animation on {machine}: {sprite} is not an AnimatedSprite2D or AnimatedSprite3D, so there is nothing to stop. Pick an animated sprite under Sprite.",
			"Stop Sprite Animation on {machine}: {sprite} has no animation called {name}. Pick one from the list beside Animation Name.",
			"Stop Sprite Animation on {machine}: {named} has {count} frames, counted from 0, so frame {frame} is not one of them. The last is {last}.",
		};
		// Frames count from 0, so a count of 4 gives 3 as the last.
		report_warning(warnings, which, m, index,
				{ { "sprite", sprite }, { "name", animation_name }, { "named", named }, { "count", count },
						{ "frame", frame }, { "last", to_whole(as_number(count) - 1) } });
	}
};

using Action = TWStopSpriteAnimationAction;

template <typename Sprite>
static void show_frame(Work<Action> &work, Sprite &sprite) {
	const Ref<SpriteFrames> frames = sprite.get_sprite_frames();
	// With a name set, "walk" may resolve to "walk right" when the frames have only sided
	// animations. An empty result means that nothing matched.
	const StringName name =
			is_empty(work->animation_name) ? sprite.get_animation() : name_or_first_side(frames, work->animation_name);
	if (frames.is_null() || !frames->has_animation(name)) {
		return TW_WARN(work, _warn_sprite_stop, NO_ANIMATION, &sprite);
	}
	// Kept in 64 bits until the range check has passed, so narrowing below cannot change it. An
	// animation without frames has a count of 0, which rejects even frame 0.
	const int64_t frame = work->frame;
	const int32_t count = frames->get_frame_count(name);
	if (frame < 0 || frame >= count) {
		return TW_WARN(work, _warn_sprite_stop, NO_FRAME, &sprite, name, count);
	}
	sprite.pause();
	// Switching to another animation resets the frame, so the frame has to be set after it.
	sprite.set_animation(name);
	sprite.set_frame_and_progress(int32_t(frame), 0);
}

template <typename Sprite>
static void stop_on(Work<Action> &work, Sprite &sprite) {
	const Action::Mode mode = work->mode;
	// Read once, before any call changes it. Toggle uses it to choose between pausing and
	// resuming, and Resume on a sprite that already plays falls through and does nothing.
	const bool plays = sprite.is_playing();
	if (mode == Action::STOP) {
		sprite.stop();
	} else if (mode == Action::SHOW_FRAME) {
		show_frame(work, sprite);
	} else if (mode == Action::PAUSE || (mode == Action::TOGGLE && plays)) {
		pause_keeping_speed(sprite);
	} else if (is_any_of(mode, Action::RESUME, Action::TOGGLE) && !plays) {
		// Playing the animation the sprite already has continues a paused one from its frame
		// instead of restarting it.
		sprite.play(sprite.get_animation(), take_paused_speed(&sprite));
	}
}

static void stop(Work<Action> &work) {
	Node *node = find_sprite(work, work->sprite_path);
	// The generic lambda lets stop_on be instantiated for either sprite type. On false, a null
	// node and a node of the wrong type get different warnings.
	if (!with_animated_sprite(node, [&](auto &sprite) { stop_on(work, sprite); })) {
		TW_WARN(work, _warn_sprite_stop, node ? NOT_ANIMATED : NO_SPRITE, node);
	}
}

TW_DESCRIBE(TWStopSpriteAnimationAction) {
	kind.does_once<stop>();

	TW_SETTING(sprite_path,
			"The AnimatedSprite2D or AnimatedSprite3D. Leave empty for Self, or an animated sprite directly under it.");
	TW_SETTING(mode,
			"Stop ends the animation on its first frame. Pause holds it where it is, Resume plays on from there, and Toggle pauses a playing one and resumes a paused one. Show Frame holds the frame below.");
	TW_SETTING(animation_name, "For Show Frame, the animation to show a frame of. Empty keeps the one the sprite has.")
			.shown_for<&self_type::mode, SHOW_FRAME>();
	TW_SETTING(frame, "For Show Frame, the frame to hold, counting from 0.")
			.range("0,100,1,or_greater,hide_slider")
			.shown_for<&self_type::mode, SHOW_FRAME>();
}
