/*
 * Asks what an animation or a sound is doing, with one function for each test and holds choosing
 * between them. Each function except the one for music finds its own kind of node, from the picked
 * path or from Self when that is empty, and refuses with a cause when there is none. A node that
 * is found but idle is an ordinary no. The warning then works out why the picked node didn't fit.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/animation_players.hpp"
#include "toolbox/nodes/animation_trees.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/nodes/sound_player.hpp"

using namespace godot;

// The first four are also places in the wanted array of _warn_playing. A new kind of missing node
// belongs before NO_STATE_MACHINE, with its words at the same position. The last two have
// sentences of their own.
enum { NO_SOUND, NO_SPRITE, NO_TREE, NO_PLAYER, NO_STATE_MACHINE, NO_STATE_NAMED };

class TWPlayingCondition : public TWMachineCondition {
	TW_KIND(TWPlayingCondition, TWMachineCondition,
			"Ask what an animation or a sound is doing. It can check which state an AnimationTree is in, whether an AnimationPlayer, an animated sprite or a sound player is still playing, whether there is music on, or how far through a clip it is. It lets a state end when its animation or its sound has finished, with no guessed number of seconds.")

	TW_ENUM(Test, TREE_IS_IN_STATE, PLAYER_IS_PLAYING, PLAYER_PAST_FRACTION, SPRITE_IS_PLAYING, SOUND_IS_PLAYING,
			MUSIC_IS_PLAYING)

	Test test = PLAYER_IS_PLAYING;
	NodePath node_path;
	StringName state_machine = "StateMachine";
	StringName animation_name;
	double fraction = 0.9;

	String summary_default() const override;

	TW_WARNING(_warn_playing, TWMachineBase *m, int32_t which, Node *node);
};

static bool is_in_state(const Question<TWPlayingCondition> &question) {
	AnimationTree *tree = find_picked<AnimationTree>(question, question->node_path);
	if (!tree) {
		return TW_REFUSE(question, _warn_playing, NO_TREE, nullptr);
	}
	// The playback is fetched only to learn whether the state machine is there. The answer itself
	// comes from the overload that takes the tree and both names.
	const AnimationNodeStateMachinePlayback *playback = find_playback(tree, question->state_machine);
	// When both are missing, the state machine is reported first, since a state name means little
	// without it.
	if (!playback || question->animation_name.is_empty()) {
		return TW_REFUSE(question, _warn_playing, playback ? NO_STATE_NAMED : NO_STATE_MACHINE, tree);
	}
	return is_in_state(*tree, question->state_machine, question->animation_name);
}

static bool is_clip_playing(const Question<TWPlayingCondition> &question) {
	const AnimationPlayer *clips = find_picked<AnimationPlayer>(question, question->node_path);
	if (!clips) {
		return TW_REFUSE(question, _warn_playing, NO_PLAYER, nullptr);
	}
	const StringName &name = question->animation_name;
	// An empty name accepts whichever clip is playing. With a name, run playing is a no for walk.
	return clips->is_playing() && (name.is_empty() || clips->get_current_animation() == name);
}

static bool is_clip_past(const Question<TWPlayingCondition> &question) {
	const AnimationPlayer *clips = find_picked<AnimationPlayer>(question, question->node_path);
	if (!clips) {
		return TW_REFUSE(question, _warn_playing, NO_PLAYER, nullptr);
	}
	// The assigned clip is used because the player still knows it after the clip has ended, when
	// the current one is empty. That lets a finished clip be matched by name.
	const StringName assigned = clips->get_assigned_animation();
	const StringName &name = question->animation_name;
	if (assigned.is_empty() || (!name.is_empty() && name != assigned)) {
		return false;
	}
	// At its start it has ended backwards, unless it is held there. A clip that is only paused is as far as it is.
	if (!clips->is_playing() && (is_over(*clips, false) || (is_over(*clips, true) && !has_paused_speed(clips)))) {
		// An ended clip is past any fraction. One played backwards stops at position 0, where the
		// division below would give 0 and say no.
		return true;
	}
	const double length = clips->get_current_animation_length();
	// A clip without length counts as past, which also keeps the division away from 0. For a clip
	// of 2 s, position 1.9 gives 0.95 and passes 0.9, while 1.0 gives 0.5 and doesn't.
	return length <= 0 || clips->get_current_animation_position() / length >= question->fraction;
}

static bool is_sprite_playing(const Question<TWPlayingCondition> &question) {
	const StringName &name = question->animation_name;
	bool plays = false;
	// The lambda is generic because the 2D and 3D sprites have the same methods but no shared
	// class that declares them. It leaves its answer in plays, since the return value of
	// with_animated_sprite says whether there was a sprite at all.
	const auto look = [&](const auto &sprite) {
		plays = sprite.is_playing() && (name.is_empty() || sprite.get_animation() == name);
	};
	return with_animated_sprite(find_sprite(question, question->node_path), look)
			? plays
			: TW_REFUSE(question, _warn_playing, NO_SPRITE, nullptr);
}

static bool is_sound_playing(const Question<TWPlayingCondition> &question) {
	Node *node = question.node(question->node_path);
	// Only an empty path searches below the node. A picked node has to be a sound player itself,
	// and one that merely has a player under it is refused.
	if (node && question->node_path.is_empty()) {
		node = first_under(node, is_sound_player);
	}
	if (!is_sound_player(node)) {
		return TW_REFUSE(question, _warn_playing, NO_SOUND, nullptr);
	}
	// Read by name, as the three kinds of sound player each declare this property themselves.
	return node->get(TW_NAME("playing")).booleanize();
}

static bool is_music_playing(const Question<TWPlayingCondition> &question) {
	SceneTree *tree = question.tree();
	// Paused music counts as not playing. No node is involved, so a missing tree is just a no,
	// with no warning.
	return tree && as_truth(addon::music.call(TW_NAME("is_playing"), tree)) &&
			!as_truth(addon::music.call(TW_NAME("is_paused"), tree));
}

static bool holds(Question<TWPlayingCondition> &question) {
	switch (question->test) {
		case TWPlayingCondition::TREE_IS_IN_STATE:
			return is_in_state(question);
		case TWPlayingCondition::PLAYER_IS_PLAYING:
			return is_clip_playing(question);
		case TWPlayingCondition::SPRITE_IS_PLAYING:
			return is_sprite_playing(question);
		case TWPlayingCondition::SOUND_IS_PLAYING:
			return is_sound_playing(question);
		case TWPlayingCondition::MUSIC_IS_PLAYING:
			return is_music_playing(question);
		// This is where PLAYER_PAST_FRACTION is answered.
		default:
			return is_clip_past(question);
	}
}

String TWPlayingCondition::summary_default() const {
	// The lines follow the order of Test, as the value of test picks one. A fraction of 0.9 is
	// shown as 90.
	static constexpr const char *lines[] = { "Animation is {clip}", "{player} is playing", "Clip is {percent}% through",
		"The sprite is {playing}", "A sound is playing", "Music is playing" };
	return line_for(test, lines,
			{ { "clip", animation_name }, { "player", name_or(animation_name, "Animation") },
					{ "percent", to_whole(fraction * 100) },
					{ "playing",
							animation_name.is_empty() ? String("animating") : vformat("playing %s", animation_name) } },
			PLAYER_IS_PLAYING);
}

static String why_not_this_node(TWMachineBase *machine, const NodePath &path) {
	// There are three reasons to tell apart: nothing found at or under Self, a node of another
	// class, and a path that leads nowhere. Without a machine the path can't be followed, so that
	// reads as the last one.
	if (path.is_empty()) {
		return "there is none at or under Self";
	}
	const Node *node = machine ? node_of(machine, path) : nullptr;
	return node ? vformat("%s is a %s", node->get_name(), node->get_class())
				: vformat("Node points at %s, which is not there", name_in_line(path));
}

void TWPlayingCondition::_warn_playing(TWMachineBase *m, int32_t which, Node *node) const {
	static constexpr const char *const wanted[] = { "an AudioStreamPlayer, AudioStreamPlayer2D or AudioStreamPlayer3D",
		"an AnimatedSprite2D or AnimatedSprite3D", "an AnimationTree", "an AnimationPlayer" };
	if (which == NO_STATE_MACHINE) {
		report_warning(
				"Playing check on {machine}: {node} has no state machine{called} to ask about. Pick its name under State Machine.",
				m,
				{ { "node", node },
						{ "called", state_machine.is_empty() ? String() : vformat(" called %s", state_machine) } });
	} else if (which == NO_STATE_NAMED) {
		report_warning(
				"Playing check on {machine}: no state is named to ask whether {node} is in it, so the answer is always no. Pick the state under Animation Name.",
				m, { { "node", node } });
	} else if (which >= 0 && which < NO_STATE_MACHINE) {
		// The range check above keeps the index inside wanted, which has no entries for the two
		// state machine causes.
		report_warning(
				"Playing check on {machine} wants {wanted} to ask about, but {reason}, so the answer is always no. Pick one under Node.",
				m, { { "wanted", wanted[which] }, { "reason", why_not_this_node(m, node_path) } });
	}
}

TW_DESCRIBE(TWPlayingCondition) {
	kind.check<holds>();

	TW_SETTING(test, "What to ask.");
	TW_SETTING(node_path,
			"The AnimationTree, AnimationPlayer, animated sprite or sound player. Leave empty for Self when it is one, or the first one under Self, whatever it is called.")
			.hidden_for<&self_type::test, MUSIC_IS_PLAYING>();
	TW_SETTING(state_machine,
			"The state machine inside the tree, for Tree Is In State, for a tree that holds several. When the tree's root is itself the state machine, as it usually is, it is found whatever this says.")
			.shown_for<&self_type::test, TREE_IS_IN_STATE>();
	// The four tests that look at a tree, a player or a sprite read this name. The sound and music
	// tests don't, so it is hidden for them. A new test that reads it should stay off that list.
	TW_SETTING(animation_name, "The state or clip name asked about. Empty asks about whatever is playing.")
			.hidden_for<&self_type::test, SOUND_IS_PLAYING, MUSIC_IS_PLAYING>();
	TW_SETTING(fraction, "How far through the clip counts as past, from 0 for the start to 1 for the end.")
			.range("0.0,1.0,0.01")
			.shown_for<&self_type::test, PLAYER_PAST_FRACTION>();
}
