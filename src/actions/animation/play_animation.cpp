/*
 * Starts a clip on an AnimationPlayer and, where the settings ask for it, keeps steering it
 * afterwards. On entering, either motion picks the clip or the named one is started, and the
 * action finishes at once unless it waits for a clip that ends. Each later update switches clips
 * by motion, follows a variable or keeps the speed in step, and finishes a waiting slot once its
 * clip no longer plays. Clips are played through play_clip, which notes the speed in Memory, so
 * that keep_up plays a clip again just when the speed has changed.
 */
#include "kind/kind.hpp"
#include "toolbox/motion/body.hpp"
#include "toolbox/nodes/animation_players.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/nodes/pause.hpp"

#include <godot_cpp/classes/animation.hpp>

using namespace godot;

// The values index the table in _warn_play, so both must keep the same order.
enum { NO_PLAYER, NO_CLIP, NO_FOLLOWED_CLIP, NO_CLIP_FOR_MOTION, NO_SPEED };

class TWPlayAnimationAction : public TWMachineAction {
	TW_KIND(TWPlayAnimationAction, TWMachineAction,
			"Play a clip on an AnimationPlayer, choosing how fast, how smoothly it takes over from the clip before it, and whether to wait for it to end. For a character, When Moving plays another clip while it moves, idle standing and walk moving in one state, and Pace keeps the walk in step with how fast it really goes, so its feet never slide.")

	NodePath player_path;
	StringName animation_name;
	bool backwards = false;
	double blend_seconds = 0;
	double speed = 1;
	bool wait_for_end = true;
	StringName when_moving;
	bool loops = false;
	double pace = 0;

	struct Memory {
		// The speed last handed to the player, below zero for backwards and without the player's
		// own speed scale.
		std::optional<double> speed;
		// Seconds.
		double fade_left = 0;
	};

	// A name read from a variable counts even while it is empty, since the variable may be filled
	// later.
	bool uses_when_moving() const { return !is_empty(when_moving) || !is_typed_in(TW_NAME("when_moving")); }
	// Following needs Wait For End off, because a slot that waits is tied to the one clip it
	// started.
	bool follows_variable() const {
		return !wait_for_end && !is_typed_in(TW_NAME("animation_name")) && !uses_when_moving();
	}
	// Empty when the name is typed in, which _warn_play takes as a reason to stay silent about a
	// followed clip.
	StringName followed_variable() const { return get_from_variables().get(TW_NAME("animation_name"), StringName()); }

	String summary_default() const override {
		const bool tells_speed = is_typed_in("speed") && !Math::is_equal_approx(speed, 1.0);
		return vformat("Play %s%s%s%s", animation_name,
				when_moving.is_empty() ? String() : vformat(", %s when moving", when_moving),
				tells_speed ? vformat(" at %sx", speed) : String(), on_in_line(player_path));
	}
	// A Wait For End that is read from a variable can't be known beforehand, so it doesn't count
	// as finishing at once.
	bool finishes_as_it_starts_default() const override {
		return (!wait_for_end && is_typed_in("wait_for_end")) || uses_when_moving();
	}
	// These are the cases in which go_on still has work once the slot has finished: a speed from a
	// variable, clips chosen by motion and a clip name from a variable.
	bool works_after_finishing_default() const override {
		return !is_typed_in("speed") || uses_when_moving() || follows_variable();
	}
	TypedArray<StringName> optional_names_default() const override { return Array::make(StringName("when_moving")); }

	// Finds the first node of a class at or under `from` and remembers it in the caller's
	// dictionary under a key for that class. With the kind AnimationPlayer the key is
	// "found_AnimationPlayer", so one record can serve several kinds.
	static Node *find_under(Node *from, const String &kind, Dictionary record) {
		if (!from) {
			return nullptr;
		}
		const StringName key = "found_" + kind;
		HeldNode known(as_node(record.get(key, Variant())));
		Node *found = find_once(from, known, [&](Node *top) { return first_of_class(top, kind); });
		// The default record is read-only, and writing to it would fail.
		if (found && !record.is_read_only()) {
			record[key] = found;
		}
		return found;
	}

	TW_WARNING(_warn_play, TWMachineBase *m, int32_t index, int32_t which, Node *node, const StringName &wanted) {
		static constexpr Warning warnings[] = {
			{ "Play Animation on {machine}: {reason}. It wants an AnimationPlayer. Leave Player empty and it looks for one under the node the machine works on.",
					Told::EVERY_TIME },
			{ "Play Animation on {machine}: {node} has no animation called \"{name}\".", Told::EVERY_TIME },
			"Play Animation on {machine}: {node} has no animation called \"{wanted}\", which {variable} now says. Pick one from its list, or put one of its names in the variable.",
			"Play Animation on {machine}: {node} has no animation called \"{wanted}\". Pick one from its list.",
			"Play Animation on {machine} has Speed set to {speed}. Speed is how many times the clip's own speed to play at, so it has to be above zero, and the clip plays at its own speed instead. To run it the other way, tick Backwards.",
		};
		const StringName variable = followed_variable();
		// Two of the warnings make sense without a node. The others name it, and the one for a
		// followed clip also names the variable, so they are skipped when that is lacking.
		if ((!node && !is_any_of(which, NO_PLAYER, NO_SPEED)) || (which == NO_FOLLOWED_CLIP && variable.is_empty())) {
			return;
		}
		const String reason = node ? vformat("%s is not an AnimationPlayer", node->get_name())
								   : String("no AnimationPlayer was found");
		report_warning(warnings, which, m, index,
				{ { "reason", reason }, { "node", node }, { "name", animation_name }, { "wanted", wanted },
						{ "variable", variable }, { "speed", speed } });
	}
};

using Playing = Work<TWPlayAnimationAction>;

// All players of a library share its clips. The mark tells a loop that was made here from one that the clip came with.
static void set_looping(Animation &clip, bool loops) {
	const StringName &mark = TW_NAME("_tarnwick_looped_here");
	// A clip that loops already keeps its own mode, ping-pong included, and gets no mark.
	if (loops && clip.get_loop_mode() == Animation::LOOP_NONE) {
		clip.set_loop_mode(Animation::LOOP_LINEAR);
		clip.set_meta(mark, true);
	} else if (!loops && clip.has_meta(mark)) {
		// Playing a marked clip with Loops off puts it back to playing once, even when another
		// action had made it loop.
		clip.set_loop_mode(Animation::LOOP_NONE);
		clip.remove_meta(mark);
	}
}

// Below 0 backwards.
static double clip_speed(const Playing &work) {
	// Zero, negative numbers and NaN all fail this test and play at 1. A speed of 2 with Backwards
	// gives -2, while a speed of -3 without it gives 1, not a clip run in reverse.
	const bool is_usable = work->speed > 0;
	if (!is_usable) {
		TW_WARN(work, _warn_play, NO_SPEED, nullptr);
	}
	return (is_usable ? work->speed : 1) * (work->backwards ? -1 : 1);
}

static void play_clip(
		const Playing &work, AnimationPlayer &player, const StringName &name, double speed, double blend) {
	const Ref<Animation> clip = player.get_animation(name);
	// The loop mode is written to the shared clip resource itself, so it is left alone in the
	// editor, where the change could be saved with the project.
	if (clip.is_valid() && !Engine::get_singleton()->is_editor_hint()) {
		set_looping(*clip.ptr(), work->loops);
	}
	// Noted on each play, so keep_up compares with what the player was really given.
	work.own().speed = speed;
	forget_paused_speed(&player);
	// The last argument makes a backwards clip begin at its end. Without it the clip would begin
	// at its start and have nothing left to play.
	player.play(name, blend, float(speed), work->backwards);
}

// The name is a copy: the player tells others of the start, who may run this action for another machine.
static void start_clip(const Playing &work, AnimationPlayer &player, StringName name, double speed) {
	// Has to be renewed with each new clip, as keep_up counts it down to know whether a fade is
	// still under way.
	work.own().fade_left = work->blend_seconds;
	play_clip(work, player, name, speed, work->blend_seconds);
}

// Playing the same clip again is the only way to change its speed. Without the time to blend that would cut its fade.
static void keep_up(const Playing &work, AnimationPlayer &player, const StringName &name, double speed, double delta) {
	auto &own = work.own();
	const bool fades = own.fade_left > 0;
	if (fades) {
		// Counted in the player's own time, as a fade runs at its speed scale. A fade of 0.2 s
		// with steps of 0.016 s and a scale of 1 is used up on the thirteenth update, and a change
		// of speed after that passes a blend of 0.
		own.fade_left -= std::abs(delta * player.get_speed_scale());
	}
	if (is_news(own.speed, speed)) {
		play_clip(work, player, name, speed, fades ? work->blend_seconds : 0);
	}
}

static void play_by_motion(const Playing &work, AnimationPlayer &player, const StringName &playing, double delta) {
	constexpr double slowest = 0.25;
	constexpr double fastest = 3;
	Node *target = work.target();
	const double ground_speed = ground_speed_of(target).value_or(0);
	const bool moves = counts_as_moving(target, ground_speed);
	const StringName &name = moves ? work->when_moving : work->animation_name;
	// `playing` is empty on entering and also once a clip has come to its end, so a clip that
	// doesn't loop is started again here for as long as the state runs.
	const bool goes_on = !is_empty(playing) && is_same(name, playing);
	// Checked just when the clip changes. If the wanted one is missing, whatever plays now is left
	// to play on.
	if (!goes_on && !player.has_animation(name)) {
		return TW_WARN(work, _warn_play, NO_CLIP_FOR_MOTION, &player, name);
	}
	double speed = clip_speed(work);
	if (moves && work->pace > 0) {
		// With a pace of 4 and a ground speed of 6 the clip plays 1.5 times as fast. A ground
		// speed of 20 would give 5 and is held at 3. The sign of the speed is kept, so a backwards
		// clip stays backwards.
		speed *= CLAMP(ground_speed / work->pace, slowest, fastest);
	}
	if (goes_on) {
		keep_up(work, player, playing, speed, delta);
	} else {
		start_clip(work, player, name, speed);
	}
}

static void follow_variable(const Playing &work, AnimationPlayer &player, const StringName &playing) {
	const StringName wanted = as_name(work.variable(work->followed_variable(), work->animation_name));
	// Also true when the variable is empty and nothing plays, which then passes without a warning.
	if (is_same(wanted, playing)) {
		return;
	}
	if (!player.has_animation(wanted)) {
		return TW_WARN(work, _warn_play, NO_FOLLOWED_CLIP, &player, wanted);
	}
	start_clip(work, player, wanted, clip_speed(work));
}

static void start(Playing &work) {
	AnimationPlayer *player = find_picked<AnimationPlayer>(work, work->player_path);
	if (!player) {
		// The node picked by hand goes into the warning, which says that it isn't an
		// AnimationPlayer. With null it says that none was found.
		Node *picked = work->player_path.is_empty() ? nullptr : work.node(work->player_path);
		return TW_GIVE_UP(work, _warn_play, NO_PLAYER, picked);
	}
	if (!is_empty(work->when_moving)) {
		// The empty name stands for nothing playing, so the clip is started even if the player has
		// it on already. The slot then finishes, and go_on does the switching.
		play_by_motion(work, *player, StringName(), 0);
		return work.finish();
	}
	if (!player->has_animation(work->animation_name)) {
		return TW_GIVE_UP(work, _warn_play, NO_CLIP, player);
	}
	const Ref<Animation> clip = player->get_animation(work->animation_name);
	let_play_in_pause(work.machine, player);
	start_clip(work, *player, work->animation_name, clip_speed(work));
	// Has to be read after start_clip, since Loops may just have turned this clip into a looping
	// one, which would leave the slot waiting for an end that doesn't come.
	if (!work->wait_for_end || clip->get_loop_mode() != Animation::LOOP_NONE) {
		work.finish();
	}
}

// Tells a clip paused partway from one that ended, so a pause doesn't finish a slot that waits.
// Backwards and a negative speed scale each turn the direction round, and the two together cancel
// out, hence the comparison of both.
static bool is_held(const Playing &work, const AnimationPlayer &player) {
	return !player.is_playing() && is_same(player.get_assigned_animation(), work->animation_name) &&
			!is_over(player, work->backwards != (player.get_speed_scale() < 0));
}

static void go_on(Playing &work, double delta) {
	if (AnimationPlayer *player = find_picked<AnimationPlayer>(work, work->player_path)) {
		const StringName playing = player->get_current_animation();
		if (!is_empty(work->when_moving)) {
			play_by_motion(work, *player, playing, delta);
		} else if (work->follows_variable()) {
			follow_variable(work, *player, playing);
		} else if (!is_empty(playing) && is_same(playing, work->animation_name)) {
			// Applies while the slot still waits. A finished one leaves the player's pause
			// handling as it is.
			if (!work.machine->is_finished(work.index)) {
				let_play_in_pause(work.machine, player);
			}
			// A typed speed doesn't change while the clip plays, so there is nothing to keep up
			// with.
			if (!work->is_typed_in(TW_NAME("speed"))) {
				keep_up(work, *player, playing, clip_speed(work), delta);
			}
			return;
		} else if (is_held(work, *player)) {
			return;
		}
	}
	// Only a slot that waited for its clip is left to finish.
	if (work.machine_exists() && !work.machine->is_finished(work.index)) {
		// Reached when the player is gone, or when the clip has ended or given way to another.
		// Starting a clip above lets other code run, which is why the machine is checked before it
		// is used.
		work.finish();
	}
}

static Dictionary no_record() {
	// Serves as the default argument of find_under. That one dictionary is shared by the calls
	// that leave the argument out, so it must not take a node from any of them.
	Dictionary record;
	record.make_read_only();
	return record;
}

TW_DESCRIBE(TWPlayAnimationAction) {
	kind.enter<start>();
	kind.update<go_on>();

	TW_SETTING(player_path,
			"The AnimationPlayer. Leave empty for Self when it is one, or the first AnimationPlayer under Self, whatever it is called.");
	TW_SETTING(animation_name,
			"The clip's name. Read it from a variable with Wait For End off and the clip follows the variable while the state runs. One action can then give a jump clip rising and a fall clip coming down.");
	TW_SETTING(backwards, "Run the clip from its end to its start, so a door can close with the opening clip.");
	TW_SETTING(blend_seconds,
			"Seconds to take over from whatever was playing before. Zero swaps at once, which suits a door or a lift but looks abrupt on a person. A tenth of a second or so carries a walk into a run without a jolt.")
			.seconds();
	TW_SETTING(speed,
			"How fast to play it. 1 is the clip's own speed, 2 twice as fast, and 0.5 half. Read it from a variable and the clip keeps in step with that variable while it plays, so a run can match how fast the character is really moving and the feet do not skate.");
	TW_SETTING(wait_for_end,
			"Finish only when the clip ends. Off finishes at once and lets it play on. A looping clip never ends, so with one of those it finishes straight away.")
			.shown_when([](const self_type &action) { return !action.uses_when_moving(); });
	TW_SETTING(when_moving,
			"Play this clip while the character moves, such as walk, and the one above again once it stands still. It keeps switching for as long as the state runs. Empty always plays the one above.");
	TW_SETTING(loops,
			"Play the clip round and round, even when the file says it plays once, as models from elsewhere often come that way. Idle, walk and run want it, but a jump or an attack does not.");
	TW_SETTING(pace,
			"With When Moving, the speed, in pixels or metres a second, the moving clip was made for. It plays faster or slower as the character goes faster or slower, so the feet keep up with the ground. Zero plays it at Speed.")
			.amount()
			.shown_when(&self_type::uses_when_moving);

	TW_METHOD(find_under, "from", "kind", "record", DEFVAL(no_record()));
}
