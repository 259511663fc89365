/*
 * Finds the playback objects of an AnimationTree by their parameter paths, and tells from them
 * which state it is in. is_in_state() goes down a path of states one level at a time, with
 * inner_playback() giving the playback of each grouped state machine.
 */
#include "animation_trees.hpp"

#include "find_node.hpp"

#include "base/cache.hpp"
#include "base/name.hpp"
#include "base/values.hpp"

using namespace godot;

using Playback = AnimationNodeStateMachinePlayback;

static Playback *playback_at(const AnimationTree &tree, const StringName &property) {
	return Object::cast_to<Playback>(object_in(tree.get(property)));
}

Playback *godot::inner_playback(const AnimationTree &tree, const StringName &state_machine) {
	static Cache<StringName, StringName> paths;
	// "Locomotion/Ground" becomes "parameters/Locomotion/Ground/playback". The result is cached,
	// so that the text isn't put together for each question.
	const auto path_of = [](const StringName &name) { return StringName(vformat("parameters/%s/playback", name)); };
	return is_empty(state_machine) ? nullptr : playback_at(tree, paths.get(state_machine, path_of));
}

Playback *godot::find_playback(const AnimationTree *tree, const StringName &state_machine) {
	if (!tree) {
		return nullptr;
	}
	Playback *inner = inner_playback(*tree, state_machine);
	return inner ? inner : playback_at(*tree, TW_NAME("parameters/playback"));
}

bool godot::is_in_state(const AnimationTree &tree, const StringName &state_machine, const StringName &state) {
	const Playback *playback = find_playback(&tree, state_machine);
	const String path = state;
	if (!playback || !path.contains("/")) {
		return playback && is_same(playback->get_current_node(), state);
	}
	String outer = inner_playback(tree, state_machine) ? state_machine + String("/") : String();
	// For "Locomotion/Run" from the root, the root has to be in "Locomotion", and then the
	// playback at that path in "Run". `outer` grows with each name, as inner paths are told from
	// the root of the tree.
	for (const String &name : path.split("/")) {
		if (!playback || String(playback->get_current_node()) != name) {
			return false;
		}
		outer += name;
		playback = inner_playback(tree, outer);
		outer += "/";
	}
	return true;
}

AnimationTree *godot::tree_playing(const Node *player) {
	Node *parent = player->get_parent();
	const auto plays_it = [player](Node *node) {
		const AnimationTree *tree = Object::cast_to<AnimationTree>(node);
		return tree && tree->is_active() && tree->get_node_or_null(tree->get_animation_player()) == player;
	};
	return parent ? Object::cast_to<AnimationTree>(first_under(parent, plays_it, true)) : nullptr;
}
