/*
 * Moves a node from one parent to another, keeping its place in the world or its place relative to
 * the parent. move() looks up both nodes, gives up with a warning where the move is impossible,
 * and hands the change itself to move_safely() as a callback. The callback may run later than
 * move(), so it checks the nodes again before it touches them. The action finishes once the move
 * is handed over, not once it is done.
 */
#include "base/carried.hpp"
#include "kind/kind.hpp"
#include "toolbox/nodes/add_child.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/physics/changes.hpp"

using namespace godot;

// These pick the text from the warnings in _warn_reparent(), so both must stay in the same order.
enum { NO_NODE, NO_PARENT, TOP_OF_THE_SCENE, UNDER_ITSELF };

class TWReparentAction : public ActionThatEnds {
	TW_KIND(TWReparentAction, TWMachineAction,
			"Move a node, and everything under it, to sit under another node, its new parent. Think of a sword picked up into the hand, a passenger stepping onto a moving platform so it rides along, a key dropped back into the level, or a card moved from the deck to the hand. It moves with its new parent from then on. Keep Global Transform leaves it where it is in the world as it changes parent, as Godot's reparent() does. Off, it keeps its place relative to its parent, and jumps to the same spot on the new one.")

	NodePath node_path;
	NodePath new_parent_path;
	bool keep_global_transform = true;

	String summary_default() const override {
		return vformat("Move %s under %s", name_in_line(node_path), name_in_line(new_parent_path, "the scene")) +
				String(keep_global_transform ? "" : ", in the same place relative to it");
	}
	bool finishes_as_it_starts_default() const override { return true; }

	TW_WARNING(_warn_reparent, TWMachineBase *m, int32_t index, int32_t which, Node *node, Node *parent) {
		static constexpr Warning warnings[] = {
			"Reparent on {machine}: there is no node here to move. Pick one under Node.",
			"Reparent on {machine}: New Parent points at nothing, so {node} stays where it is. Pick the node it goes under.",
			"Reparent on {machine}: {node} is the top of the scene, which cannot be moved under anything.",
			"Reparent on {machine}: {node} cannot go under {parent}, which is {where}. Pick a node outside it.",
		};
		// Each text needs the nodes that it names. Without a node only NO_NODE is told, and
		// UNDER_ITSELF needs the parent as well.
		if (which == NO_NODE || (node && (parent || which != UNDER_ITSELF))) {
			report_warning(warnings, which, m, index,
					{ { "node", node }, { "parent", parent }, { "where", parent == node ? "itself" : "inside it" } });
		}
	}
};

static void move(Work<TWReparentAction> &work) {
	Node *node = work.node(work->node_path);
	// An empty path stands for the scene around the machine, which is only looked for inside a
	// tree. Otherwise the parent stays null and the move ends as NO_PARENT.
	Node *parent = !work->new_parent_path.is_empty() ? work.node(work->new_parent_path)
			: work.tree()							 ? scene_around(work.machine)
													 : nullptr;
	if (!node || !parent) {
		return TW_GIVE_UP(work, _warn_reparent, node ? NO_PARENT : NO_NODE, node, nullptr);
	}
	if (node->get_parent() && !work.tree()) {
		return;
	}
	// The tree can't be null in the second test: a node without a parent stops at the first, and
	// one with a parent but no tree has returned above.
	if (!node->get_parent() || node == work.tree()->get_current_scene()) {
		return TW_GIVE_UP(work, _warn_reparent, TOP_OF_THE_SCENE, node, nullptr);
	}
	// With a hand that holds a sword, moving the hand under the sword would close a loop.
	if (is_or_holds(node, parent)) {
		return TW_GIVE_UP(work, _warn_reparent, UNDER_ITSELF, node, parent);
	}
	// Nothing would change, so the node is spared from leaving the tree and entering it again.
	if (parent == node->get_parent()) {
		return work.finish();
	}
	const bool moves_itself = is_or_holds(node, work.machine);
	// Everything is captured by value, because the callback can outlive this call and its work.
	// The parent goes in as a HeldNode, which is asked again when the move happens.
	const auto go = [=, to = HeldNode(parent), keeps_place = work->keep_global_transform](Node *moved) {
		// Another move may have come between. The engine would leave a node that goes under itself without any parent.
		if (to.get() && moved->get_parent() && !is_or_holds(moved, to.get())) {
			about_to_leave(moved);
			if (moves_itself) {
				note_leaving(moved);
			}
			// Has to be read before the move, since Godot drops an owner that is no longer above
			// the node.
			const bool had_owner = moved->get_owner();
			TWMachine::move_node(moved, to.get(), keeps_place);
			// What leaves the instance that it came with still belongs to the scene, and is saved with it. Its name was
			// only unique there.
			Node *scene = moved->is_inside_tree() ? moved->get_tree()->get_current_scene() : nullptr;
			// Only a node that lost its owner through this move gets the scene as its new one. One
			// that never had an owner, as is usual for nodes made in code, stays without. The
			// scene must lie above the node, or Godot refuses it as owner.
			if (had_owner && !moved->get_owner() && scene && scene->is_ancestor_of(moved)) {
				moved->set_unique_name_in_owner(false);
				moved->set_owner(scene);
			}
		}
	};
	move_safely(work.machine, node, parent, "Reparent: move later", go);
	work.finish();
}

TW_DESCRIBE(TWReparentAction) {
	kind.enter<move>();

	TW_SETTING(node_path, "The node to move. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(new_parent_path, "The node it goes under. Leave empty for the scene being played.");
	TW_SETTING(keep_global_transform,
			"Keep it where it is in the world, turned and sized as it is. Off, it keeps its position, rotation and scale relative to its parent, and so jumps with the change.");
}
