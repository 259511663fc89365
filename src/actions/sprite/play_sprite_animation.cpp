/*
 * Plays a named animation on an animated sprite and keeps it right while the state runs. start
 * finds the sprite and start_on picks one of three ways: play by motion and finish at once, play
 * and finish at once, or play and wait. go_on then runs per frame: it switches animations by
 * motion or by variable, or looks for the end that the state waits for. Names can be whole or the
 * base of several sides, so shows, has_animation and play all treat "walk" as standing for "walk
 * down-left" and its like. Memory holds what is needed to see movement in nodes without a
 * velocity.
 */
#include "sides.hpp"

#include "kind/kind.hpp"
#include "toolbox/motion/body.hpp"
#include "toolbox/nodes/animation_players.hpp"
#include "toolbox/nodes/pause.hpp"
#include "toolbox/nodes/signals.hpp"

using namespace godot;

// The order is that of the texts in _warn_sprite, which are picked by these numbers.
enum { NO_SPRITE, NOT_ANIMATED, NO_ANIMATION, NO_FOLLOWED_ANIMATION, NO_ANIMATION_FOR_MOTION, NO_SPEED };

class TWPlaySpriteAnimationAction : public TWMachineAction {
	TW_KIND(TWPlaySpriteAnimationAction, TWMachineAction,
			"Play one of a sprite's animations, such as walk, jump, attack or die. This is how a 2D game animates. An AnimatedSprite2D holds a set of named animations made of frames, and this plays one by name. It works on an AnimatedSprite3D too, for a game that draws flat art in a 3D world. Left to wait for the end, the state finishes when the animation does, so a transition on FINISHED carries straight on into the next thing. An animation set to loop never ends, and with one of those the action finishes at once. With When Moving set, such as run, that plays while the character moves and the one in Animation Name, such as idle, while it stands still. One state that both stands and runs, as a player on the ground does, then looks right either way. A character drawn from several sides, \"walk down-left\", \"walk up-right\", plays walk, and the side that faces the way it goes is the one shown.")

	NodePath sprite_path;
	StringName animation_name;
	StringName animation_variable;
	StringName when_moving;
	double speed = 1;
	bool backwards = false;
	bool from_the_start = true;
	bool wait_for_the_end = true;
	StringName finished_event;

	// Kept for is_seen_moving, which replaces the whole of it each time it comes to a new
	// judgement.
	struct Memory {
		// When the target was last seen to move, or not to.
		std::optional<Vector3> place;
		// Time gathered since `place` was noted, and so the time that the way from there has
		// taken.
		double seconds_since = 0;
		bool moved = false;
	};

	// An empty When Moving that isn't typed in counts as used too, so the answer doesn't hang on
	// the value it holds at this moment.
	bool uses_when_moving() const { return !is_empty(when_moving) || !is_typed_in(TW_NAME("when_moving")); }
	// A state that waits for the end never follows, since a switch halfway would change the
	// animation whose end it waits for. When Moving goes first where both are set.
	bool follows_variable() const { return !wait_for_the_end && !is_empty(animation_variable) && !uses_when_moving(); }

	String summary_default() const override {
		return vformat("Play %s%s%s", name_or(animation_variable, animation_name),
				when_moving.is_empty() ? String() : vformat(", %s when moving", when_moving), on_in_line(sprite_path));
	}
	// A looping animation also finishes at once, but that takes the sprite's frames to know, so it
	// isn't promised here.
	bool finishes_as_it_starts_default() const override {
		return (!wait_for_the_end && is_typed_in("wait_for_the_end")) || uses_when_moving();
	}
	// These two do their work in go_on after the action has finished, so it has to go on being
	// updated.
	bool works_after_finishing_default() const override { return uses_when_moving() || follows_variable(); }
	TypedArray<StringName> optional_names_default() const override {
		return Array::make(StringName("when_moving"), StringName("finished_event"));
	}

	TW_WARNING(_warn_sprite, TWMachineBase *m, int32_t index, int32_t which, Node *sprite, const StringName &wanted) {
		static constexpr Warning warnings[] = {
			"Play Sprite Animation on {machine}: there is no AnimatedSprite2D or AnimatedSprite3D here to play. Right-click it in the scene and pick Tarnwick > Looks > Import Sprite Sheet..., or pick one under Sprite.",
			"Play Sprite Animation on {machine}: {sprite} is not an AnimatedSprite2D or AnimatedSprite3D, so it has no animations to play. Pick an animated sprite under Sprite.",
			"Play Sprite Animation on {machine}: {sprite} has no animation called {wanted}. Pick one from the list beside Animation Name.",
			"Play Sprite Animation on {machine}: {sprite} has no animation called {wanted}, which {variable} now says. Give the sprite one by that name, or change what {variable} holds.",
			"Play Sprite Animation on {machine}: {sprite} has no animation called {wanted}. Pick one from the list beside {setting}.",
			"Play Sprite Animation on {machine} has Speed set to {speed}. Speed is how many times the animation's own speed to play at, so it has to be above zero, and it plays at its own speed instead. To run it the other way, tick Backwards.",
		};
		report_warning(warnings, which, m, index,
				{ { "sprite", sprite }, { "wanted", wanted }, { "variable", animation_variable },
						{ "setting", wanted == when_moving ? "When Moving" : "Animation Name" },
						{ "speed", number(speed) } });
	}
};

using Playing = Work<TWPlaySpriteAnimationAction>;

static StringName wanted_animation(const Playing &work) {
	return is_empty(work->animation_variable) ? work->animation_name
											  : as_name(work.value(work->animation_name, work->animation_variable));
}

// One of the add-on's, which turns with its character by itself.
static bool is_facing_sprite(const Node &sprite) {
	return sprite.has_method(TW_NAME("play_facing"));
}

// Whether the sprite is on this animation already, by its whole name or by its base. While "walk
// down-left" is showing, "walk" counts as shown, so following it doesn't start it over in each
// frame. A facing sprite is asked for its base, as it picks the side itself.
template <typename Sprite>
static bool shows(const Sprite &sprite, const StringName &name) {
	const StringName animation = sprite.get_animation();
	return is_same(name, animation) ||
			is_same(name, is_facing_sprite(sprite) ? as_name(sprite.get(TW_NAME("base"))) : base_of(animation));
}

template <typename Sprite>
static bool has_animation(const Sprite &sprite, const StringName &name) {
	return !is_empty(name_or_first_side(sprite.get_sprite_frames(), name));
}

// The side that looks the way the character does, which may be another one mirrored.
static StringName turn_to_side(
		const Playing &work, Node &sprite, const Ref<SpriteFrames> &frames, const StringName &base) {
	Node2D *character = work.target<Node2D>();
	// Without a 2D character there is no facing to ask for, so it looks down the screen, toward
	// the viewer.
	const Variant facing = character ? addon::move.call(TW_NAME("facing"), character) : Variant(Vector2(0, 1));
	const Variant answer = addon::facings.call(TW_NAME("pick"), frames, base, facing);
	// The answer is read as a pair, the animation's name and whether to mirror it. Anything
	// shorter, or no array at all, falls back to the first side and leaves flip_h alone.
	const Array picked = answer.get_type() == Variant::ARRAY ? Array(answer) : Array();
	if (picked.size() < 2) {
		return name_or_first_side(frames, base);
	}
	sprite.set(TW_NAME("flip_h"), picked[1].booleanize());
	return picked[0];
}

// Expects that the caller has made sure the sprite has `base`, whole or as sides, because the
// frames are used without a null check.
template <typename Sprite>
static void play(const Playing &work, Sprite &sprite, const StringName &base, bool from_the_start, bool backwards) {
	// A speed of zero or below plays at 1, as the warning from start_on says.
	const double speed = work->speed > 0 ? work->speed : 1;
	forget_paused_speed(&sprite);
	if (is_facing_sprite(sprite)) {
		// It picks and mirrors its own side, so nothing below may set the animation or the flip as
		// well.
		sprite.call(TW_NAME("play_facing"), base, speed, backwards, from_the_start);
		return;
	}
	const Ref<SpriteFrames> frames = sprite.get_sprite_frames();
	// An animation by exactly this name goes before any sides, and then flip_h isn't touched.
	const StringName name = frames->has_animation(base) ? base : turn_to_side(work, sprite, frames, base);
	if (from_the_start) {
		sprite.set_animation(name);
		// Set by hand because play() carries on from the present frame when the animation is the
		// same. Of 6 frames, backwards begins on frame 5 with its progress at 1, and forwards on
		// frame 0 with 0. MAX keeps the frame at 0 for an animation without frames, where the
		// count less one is -1.
		sprite.set_frame_and_progress(backwards ? MAX(frames->get_frame_count(name) - 1, 0) : 0, backwards ? 1 : 0);
	}
	// The negative speed is what makes it run backwards. The last argument lets it begin at the
	// end.
	sprite.play(name, float(backwards ? -speed : speed), backwards);
}

// For a node without a velocity. It may only be moved in physics steps, so a frame without a change doesn't mean yet
// that it stands.
static bool is_seen_moving(const Node &node, TWPlaySpriteAnimationAction::Memory &last, double delta) {
	// How long in seconds a node may stay in place before it counts as standing. Drawn at 120
	// frames a second and moved at 60 steps, every other frame shows no change, and judging each
	// by itself would flicker between the two animations.
	constexpr double patience = 0.1;
	const Vector3 place = as_vector3(position_of(&node));
	last.seconds_since += delta;
	// On the first call there is no earlier place, so the way is 0 and the node isn't taken to
	// have moved.
	last.place = last.place.value_or(place);
	const double way = place.distance_to(*last.place);
	// The first condition keeps the division below from being by zero, as on the call from
	// start_on, whose delta is 0. A move is judged at once, by the time since the last place: 2
	// units in 1/60 of a second is a speed of 120. Standing is judged after the patience has run
	// out, and until then the last answer holds.
	if (last.seconds_since > 0 && (way > 0 || last.seconds_since >= patience)) {
		last = { place, 0, counts_as_moving(&node, way / last.seconds_since) };
	}
	return last.moved;
}

static bool target_moves(const Playing &work, double delta) {
	Node *target = work.target();
	if (const std::optional<double> speed = ground_speed_of(target)) {
		return counts_as_moving(target, *speed);
	}
	// Anything else has no place to compare, or none while it is outside the tree, and counts as
	// standing.
	return (as_class<Node2D>(target) || as_class<Node3D>(target)) && target->is_inside_tree() &&
			is_seen_moving(*target, work.own(), delta);
}

template <typename Sprite>
static void play_by_motion(const Playing &work, Sprite &sprite, double delta) {
	const StringName name = target_moves(work, delta) ? work->when_moving : wanted_animation(work);
	// Both are needed: an animation that doesn't loop and has ended is still shown, and is played
	// again here for as long as the motion calls for it.
	if (sprite.is_playing() && shows(sprite, name)) {
		return;
	}
	if (!has_animation(sprite, name)) {
		return TW_WARN(work, _warn_sprite, NO_ANIMATION_FOR_MOTION, &sprite, name);
	}
	// The settings for starting over and for backwards take no part in playing by motion.
	play(work, sprite, name, false, false);
}

template <typename Sprite>
static void follow_variable(const Playing &work, Sprite &sprite) {
	const StringName name = wanted_animation(work);
	// Unlike playing by motion, this doesn't ask whether it is playing, so an animation that has
	// ended stays on its last frame until the variable names another.
	if (shows(sprite, name)) {
		return;
	}
	if (!has_animation(sprite, name)) {
		return TW_WARN(work, _warn_sprite, NO_FOLLOWED_ANIMATION, &sprite, name);
	}
	play(work, sprite, name, work->from_the_start, work->backwards);
}

static void hear_end(Playing &work, const LateArguments &) {
	// Stops first, so that the event is sent for one end and not again if the sprite plays
	// something else later.
	stop_listening(work);
	work.send_from_signal(work->finished_event);
}

// Before Godot 4.7 an animation loops or it doesn't. Since then it can also go to and fro, which isn't told as a loop.
static bool plays_once(SpriteFrames &frames, const StringName &animation) {
	// Called by name after has_method, so that it works on engines with and without the method.
	const StringName &loop_mode = TW_NAME("get_animation_loop_mode");
	return !frames.get_animation_loop(animation) &&
			(!frames.has_method(loop_mode) || int(frames.call(loop_mode, animation)) == 0);
}

template <typename Sprite>
static void start_on(Playing &work, Sprite &sprite) {
	if (!(work->speed > 0)) {
		// A warning and no more: play falls back to the animation's own speed.
		TW_WARN(work, _warn_sprite, NO_SPEED, nullptr);
	}
	if (!is_empty(work->when_moving)) {
		play_by_motion(work, sprite, 0);
		// Finishes before any end, and go_on keeps switching between the two from here on. The
		// delta of 0 above just notes the first place.
		return work.finish();
	}
	const StringName name = wanted_animation(work);
	const Ref<SpriteFrames> frames = sprite.get_sprite_frames();
	// The real animation behind the name. "walk" may exist as sides alone, and asking the frames
	// whether it loops takes a name that they hold.
	const StringName known = name_or_first_side(frames, name);
	if (is_empty(known)) {
		return TW_GIVE_UP(work, _warn_sprite, NO_ANIMATION, &sprite, name);
	}
	const bool ends = plays_once(**frames, known);
	const bool waits = ends && work->wait_for_the_end;
	// Needed just when the state doesn't wait. When it does, go_on sees the end and sends the
	// event itself, and listening as well would send it twice.
	if (ends && !waits && !is_empty(work->finished_event)) {
		listen(work, &sprite, TW_NAME("animation_finished"), "Play Sprite Animation: when it ends", hear_end);
	}
	let_play_in_pause(work.machine, &sprite);
	// When the machine goes on from a save the animation isn't wound back, even with From The
	// Start ticked.
	play(work, sprite, name, work->from_the_start && !work.machine->goes_on_from_a_save(), work->backwards);
	if (!waits) {
		work.finish();
	}
}

static void start(Playing &work) {
	Node *node = find_sprite(work, work->sprite_path);
	if (!with_animated_sprite(node, [&](auto &sprite) { start_on(work, sprite); })) {
		TW_GIVE_UP(work, _warn_sprite, node ? NOT_ANIMATED : NO_SPRITE, node);
	}
}

// Stopped, it is back at its first picture. One that is only held, as by a hit stop, will go on.
template <typename Sprite>
static bool is_over(const Sprite &sprite, bool backwards) {
	// With 6 frames, playing forwards is over on frame 5 at progress 1, while one held on frame 3
	// is not. Backwards ends on frame 0 at progress 0, which the first test covers. Missing frames
	// count as over, so that a state doesn't wait for them forever.
	const Ref<SpriteFrames> frames = sprite.get_sprite_frames();
	const int32_t picture = sprite.get_frame();
	const double progress = sprite.get_frame_progress();
	return frames.is_null() || (picture == 0 && progress == 0) ||
			(!backwards && picture == frames->get_frame_count(sprite.get_animation()) - 1 && progress >= 1);
}

static void go_on(Playing &work, double delta) {
	// True until the action finishes, which for a state that doesn't wait was in start_on. The end
	// is then left to hear_end.
	const bool waits = !work.machine->is_finished(work.index);
	// Stays false when the sprite is gone, so a state that waits for it finishes instead of
	// hanging.
	bool plays = false;
	with_animated_sprite(find_sprite(work, work->sprite_path), [&](auto &sprite) {
		if (waits) {
			let_play_in_pause(work.machine, &sprite);
		}
		// A sprite that is held still counts as playing while the state waits, unless it has
		// reached its end.
		plays = sprite.is_playing() || (waits && !is_over(sprite, work->backwards));
		if (!is_empty(work->when_moving)) {
			play_by_motion(work, sprite, delta);
		} else if (work->follows_variable()) {
			follow_variable(work, sprite);
		}
	});
	if (waits && !plays) {
		work.send(work->finished_event);
		work.finish();
	}
}

// With When Moving in use the action finishes at once and sends no event, so the settings about
// the end would have no effect and are hidden.
static bool may_end(const TWPlaySpriteAnimationAction &action) {
	return !action.uses_when_moving();
}

TW_DESCRIBE(TWPlaySpriteAnimationAction) {
	kind.enter<start>();
	kind.update<go_on>();
	// Leaving the state drops the listener, so an animation that outlasts the state doesn't send
	// its event into a later one.
	kind.exit<stop_listening>();

	TW_SETTING(sprite_path,
			"The AnimatedSprite2D or AnimatedSprite3D. Leave empty for Self, or an animated sprite directly under it.");
	TW_SETTING(animation_name, "The animation to play, as it is named in the sprite's frames.");
	TW_SETTING(animation_variable,
			"Read the animation's name from this variable instead, so one state can play whichever is called for.");
	TW_SETTING(when_moving,
			"Played while the character is moving, such as run, and the one in Animation Name again once it stands still. Empty always plays the one in Animation Name. The state carries on at once, and this keeps switching for as long as it runs.");
	TW_SETTING(speed, "How fast to play it, as a multiple of the speed it was made at. 2 is twice as fast.");
	TW_SETTING(backwards, "Play it backwards, from the last frame to the first.");
	TW_SETTING(from_the_start, "Start it again from the first frame, even if it is already playing.");
	TW_SETTING(wait_for_the_end,
			"Wait for the animation to end before finishing. Off finishes at once and lets it play on while the state carries on.")
			.shown_when(may_end);
	TW_SETTING(finished_event,
			"Event sent when the animation ends, whether or not the state waited for it, as long as the state that played it is still running. Empty sends nothing. A looping animation never ends, so it never sends this.")
			.shown_when(may_end);
}
