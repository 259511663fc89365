/*
 * Sends an AnimationTree's state machine to a state and, if asked, waits until it gets there.
 * travel() runs on entry and checks the tree, then its playback, then the state, giving up with a
 * warning at the first that fails. Otherwise it starts or travels, and either finishes at once or
 * leaves the action open. wait_for_arrival_there() then looks on the updates, finding the tree and
 * playback afresh, as neither is kept between the calls.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/animation_trees.hpp"
#include "toolbox/nodes/find_node.hpp"

#include <godot_cpp/classes/animation_node.hpp>
#include <godot_cpp/classes/animation_node_state_machine.hpp>
#include <godot_cpp/classes/animation_root_node.hpp>

using namespace godot;

// These index the warnings of _warn_travel, in the same order.
enum { NO_TREE, NO_STATE_MACHINE, NO_STATE_PICKED, NO_SUCH_STATE };

class TWTravelToAction : public ActionThatEnds {
	TW_KIND(TWTravelToAction, TWMachineAction,
			"Move an AnimationTree's state machine to one of its states, the way you would tell a character to start running or draw a weapon. The tree works out the blend between the two clips itself, so this is how a Machine drives an animated character without touching the clips.")

	NodePath tree_path;
	StringName state_machine = "StateMachine";
	StringName animation_state;
	bool restart_if_playing = false;
	bool wait_for_arrival = false;

	String summary_default() const override { return vformat("Play %s%s", animation_state, on_in_line(tree_path)); }
	bool finishes_as_it_starts_default() const override { return !wait_for_arrival && is_typed_in("wait_for_arrival"); }

	TW_BOUND(static Ref<AnimationNodeStateMachinePlayback>, playback_of, AnimationTree *tree,
			const StringName &state_machine) {
		return Ref<AnimationNodeStateMachinePlayback>(find_playback(tree, state_machine));
	}

	TW_WARNING(_warn_travel, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Travel To on {machine}: {reason}. Pick an AnimationTree under Tree.",
			"Travel To on {machine}: {node} has no state machine{called} to travel in. Its root has to be an AnimationNodeStateMachine, or hold one. Pick its name under State Machine.",
			"Travel To on {machine} has no state to travel to. Pick one under Animation State.",
			{ "Travel To on {machine}: the animation tree has no state called \"{state}\", so nothing plays.",
					Told::EVERY_TIME },
		};
		// The text for this case names the node, so without one nothing is reported.
		if (which == NO_STATE_MACHINE && !node) {
			return;
		}
		// Three cases, tried in order: no path was given, the path leads to a node of another
		// type, or it leads nowhere. Only the NO_TREE text uses the result.
		const String reason = tree_path.is_empty() ? String("there is no AnimationTree at or under Self")
				: node							   ? vformat("%s is not an AnimationTree", node->get_name())
					   : vformat("Tree points at %s, which is not there", name_in_line(tree_path));
		report_warning(warnings, which, m, index,
				{ { "reason", reason }, { "node", node }, { "state", animation_state },
						{ "called", state_machine.is_empty() ? String() : vformat(" called %s", state_machine) } });
	}
};

static const NativeHelperEntry travel_playback_of_entry("travel_playback_of", lenient_helper_of<&find_playback>);

// State machines and blend trees know their own nodes only, so a path is walked. Null where it leads through others.
static Ref<AnimationNode> node_at(Ref<AnimationNode> node, const String &path) {
	// For "Locomotion/Upper" the root is asked for Locomotion, and what comes back is asked for
	// Upper. The methods are called by name because AnimationNode itself declares neither
	// has_node() nor get_node().
	for (const String &name : path.split("/")) {
		if (node.is_null() || !node->has_method(TW_NAME("has_node")) ||
				!node->call(TW_NAME("has_node"), name).booleanize()) {
			return Ref<AnimationNode>();
		}
		node = node->call(TW_NAME("get_node"), name);
	}
	return node;
}

// What can't be looked into is taken to have the state.
static bool lacks_state(const AnimationTree &tree, const StringName &state_machine, const StringName &state) {
	const Ref<AnimationNode> root = tree.get_tree_root();
	// With an inner playback the name is a path from the root down to the state machine. Without
	// one the root is taken as the state machine, and the Ref is null if it is of another type.
	Ref<AnimationNodeStateMachine> states = inner_playback(tree, state_machine) ? node_at(root, state_machine) : root;
	if (states.is_null()) {
		return false;
	}
	// Only a grouped state machine is entered from the one above.
	for (const String &name : String(state).split("/")) {
		// For "Combat/Slash", Combat has to be a node of this machine and Slash one inside Combat.
		// A clip or an ungrouped machine leaves states null, which is fine for the last name and
		// fails any name after it.
		if (states.is_null() || !states->has_node(name)) {
			return true;
		}
		states = states->get_node(name);
		if (states.is_valid() &&
				states->get_state_machine_type() != AnimationNodeStateMachine::STATE_MACHINE_TYPE_GROUPED) {
			states.unref();
		}
	}
	return false;
}

static void travel(Work<TWTravelToAction> &work) {
	AnimationTree *tree = find_picked<AnimationTree>(work, work->tree_path);
	if (!tree) {
		// A node found under a non-empty path goes along, so the warning can tell a wrong type
		// from a missing node.
		return TW_GIVE_UP(
				work, _warn_travel, NO_TREE, work->tree_path.is_empty() ? nullptr : work.node(work->tree_path));
	}
	AnimationNodeStateMachinePlayback *playback = find_playback(tree, work->state_machine);
	if (!playback) {
		return TW_GIVE_UP(work, _warn_travel, NO_STATE_MACHINE, tree);
	}
	const StringName &state = work->animation_state;
	if (is_empty(state) || lacks_state(*tree, work->state_machine, state)) {
		return TW_GIVE_UP(work, _warn_travel, is_empty(state) ? NO_STATE_PICKED : NO_SUCH_STATE, nullptr);
	}
	// Only a state the tree is already on is started over. From elsewhere travel() is used even
	// with the restart setting on, so the tree can still take its transitions there.
	if (work->restart_if_playing && is_in_state(*tree, work->state_machine, state)) {
		playback->start(state, true);
	} else {
		playback->travel(state, true);
	}
	if (!work->wait_for_arrival) {
		work.finish();
	}
}

static void wait_for_arrival_there(Work<TWTravelToAction> &work, double) {
	const AnimationTree *tree = find_picked<AnimationTree>(work, work->tree_path);
	// A playback that has gone ends the wait too, or the action would stay open for good. It is
	// tested first, as the call after it dereferences tree.
	if (!find_playback(tree, work->state_machine) || is_in_state(*tree, work->state_machine, work->animation_state)) {
		work.finish();
	}
}

TW_DESCRIBE(TWTravelToAction) {
	kind.enter<travel>();
	kind.update<wait_for_arrival_there>();

	TW_SETTING(tree_path,
			"The AnimationTree. Leave empty for Self when it is one, or the first AnimationTree under Self, whatever it is called.");
	TW_SETTING(state_machine,
			"The state machine inside the tree, for a tree that holds several, such as Locomotion or UpperBody. When the tree's root is itself the state machine (the common case), it is found whatever this says, and this can be left empty.");
	TW_SETTING(animation_state, "The state to travel to, spelled as it is in the tree.");
	TW_SETTING(restart_if_playing,
			"Start the state again from the beginning even when the tree is already on it. Off leaves a playing state alone.");
	TW_SETTING(wait_for_arrival,
			"Finish only when the tree has arrived at the state. Off finishes at once and lets the blend happen in the background.");
}
