/*
 * Moves an AnimationPlayer to a moment in a clip and leaves it playing or held there. `seek`
 * settles which clip is meant, the named one or the one the player has now, and brings the moment
 * inside its length. Then `jump` makes that clip the player's current one, settles play or pause,
 * and seeks last. The speed kept for a paused player is looked after on the way, so that the clip
 * can be resumed later.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/animation_players.hpp"
#include "toolbox/nodes/animation_trees.hpp"
#include "toolbox/nodes/find_node.hpp"

#include <godot_cpp/classes/animation.hpp>

using namespace godot;

// The values index the table in _warn_seek, so both must keep the same order.
enum { NO_PLAYER, NO_SUCH_CLIP, NOTHING_PLAYED, OUTSIDE_CLIP, PLAYED_BY_TREE };

class TWSeekAnimationAction : public ActionThatEnds {
	TW_KIND(TWSeekAnimationAction, TWMachineAction,
			"Jump a clip on an AnimationPlayer to a moment in it. Go back to the start to play a door's opening again from the top, straight to the end to show a chest already open when a saved game loads, or to a moment picked by a variable, such as a gauge's needle set by how full a tank is. The pose jumps there at once. A playing clip plays on from the new moment. Tick Pause to hold it there. Seconds of 0 rewinds it. Stop Sprite Animation's Show Frame does the same for an animated sprite.")

	NodePath player_path;
	StringName animation_name;
	double seconds = 0;
	bool pause = false;

	String summary_default() const override {
		const String clip = animation_name.is_empty() ? String() : vformat(" %s", animation_name);
		const String rest = on_in_line(player_path) + (pause ? ", paused" : "");
		return Math::is_zero_approx(seconds) && is_typed_in("seconds")
				? vformat("Rewind the animation%s%s", clip, rest)
				: vformat("Jump the animation%s to %s s%s", clip, number(seconds), rest);
	}
	TypedArray<StringName> optional_names_default() const override { return Array::make(StringName("animation_name")); }

	// `more` depends on the warning: the clip's name when the moment lies outside it, and the
	// AnimationTree when one plays the player.
	TW_WARNING(_warn_seek, TWMachineBase *m, int32_t index, int32_t which, Node *node, const Variant &more,
			const Variant &length) {
		static constexpr Warning warnings[] = {
			"Seek Animation on {machine}: there is no AnimationPlayer here to jump. Pick one under Player.",
			"Seek Animation on {machine}: {node} has no animation called {name}. Pick one from the list beside Animation Name.",
			"Seek Animation on {machine}: {node} has no clip to jump in, since none has been played. Pick one under Animation Name, or play one first with Play Animation.",
			"Seek Animation on {machine}: {more} is {length} s long, so {seconds} s is not in it. It jumped to the {end} instead.",
			"Seek Animation on {machine}: {node} is played by the AnimationTree {more}, which decides what it shows, so jumping it changes nothing you can see. Use Set Tree Parameter or Travel To for a clip in an AnimationTree.",
		};
		// The first two kinds don't name the node and can be told without it. The tree warning
		// needs both the player and the tree to be there still.
		if (is_any_of(which, NO_PLAYER, OUTSIDE_CLIP) || (node && (which != PLAYED_BY_TREE || object_in(more)))) {
			report_warning(warnings, which, m, index,
					{ { "node", node }, { "name", animation_name }, { "more", more },
							{ "length", number(as_number(length)) }, { "seconds", number(seconds) },
							{ "end", seconds < 0 ? "start" : "end" } });
		}
	}
};

static void jump(AnimationPlayer &player, const StringName &clip, double seconds, bool pause) {
	// A player that wasn't playing stays held after the jump, even with Pause off.
	const bool plays_on = player.is_playing() && !pause;
	const bool is_another = !is_same(clip, player.get_assigned_animation());
	if (is_another) {
		// The speed kept by a pause belongs to the clip before, and would be wrong for this one.
		forget_paused_speed(&player);
	} else if (pause) {
		pause_keeping_speed(player);
	}
	// Only playing a clip makes it the one that the player jumps in. A blend would go no further while it is held.
	if (is_another || !plays_on) {
		// A held clip is played as well and paused again just below, because the jump needs it to
		// be the current one.
		player.play(clip, 0);
	}
	if (!plays_on) {
		player.pause();
		// A speed kept by an earlier pause is left as it is. Normal speed is noted just when there
		// is none.
		if (!has_paused_speed(&player)) {
			keep_paused_speed(&player, 1, 1);
		}
	}
	// Comes last, because playing another clip starts it from its beginning and would undo the
	// jump. The second argument shows the new pose at once, which a paused player would otherwise
	// not do.
	player.seek(seconds, true);
}

static void seek(Work<TWSeekAnimationAction> &work) {
	AnimationPlayer *player = find_picked<AnimationPlayer>(work, work->player_path);
	if (!player) {
		return TW_WARN(work, _warn_seek, NO_PLAYER, nullptr);
	}
	const bool is_named = !is_empty(work->animation_name);
	// The assigned clip is still known while the player is paused. It is empty if nothing was
	// played, has_animation then fails, and the warning says so instead of naming a missing clip.
	const StringName clip = is_named ? work->animation_name : player->get_assigned_animation();
	if (!player->has_animation(clip)) {
		return TW_WARN(work, _warn_seek, is_named ? NO_SUCH_CLIP : NOTHING_PLAYED, player);
	}
	const double length = player->get_animation(clip)->get_length();
	double seconds = work->seconds;
	// Written as a negation so that NaN is caught too. In a 2 s clip, 3 becomes 2 and -1 becomes
	// 0, while NaN goes to the end, in line with the word that the warning picks.
	if (!(seconds >= 0 && seconds <= length)) {
		TW_WARN(work, _warn_seek, OUTSIDE_CLIP, player, clip, length);
		seconds = seconds < 0 ? 0 : length;
	}
	// Just a warning. The jump is made all the same.
	if (AnimationTree *tree = tree_playing(player)) {
		TW_WARN(work, _warn_seek, PLAYED_BY_TREE, player, tree);
	}
	jump(*player, clip, seconds, work->pause);
}

TW_DESCRIBE(TWSeekAnimationAction) {
	kind.does_once<seek>();

	TW_SETTING(player_path,
			"The AnimationPlayer. Leave empty for Self when it is one, or the first AnimationPlayer under Self, whatever it is called.");
	TW_SETTING(animation_name, "The clip to jump in. Empty keeps the clip the player has now, playing or paused.");
	TW_SETTING(seconds, "The moment to jump to, in seconds from the clip's start. 0 rewinds it.").seconds();
	TW_SETTING(pause,
			"Hold the clip still at that moment, as Stop Animation's Pause does. Off, it plays on. Stop Animation's Resume plays it on from there.");
}
