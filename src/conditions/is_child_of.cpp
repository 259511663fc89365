/*
 * Tells whether one node sits under another in the scene tree, at any depth or directly below it.
 * is_under resolves both nodes and compares them only when both are there. Otherwise it works out
 * which one is missing and refuses with that cause, which also picks the sentence in the warning's
 * array.
 */
#include "kind/kind.hpp"

using namespace godot;

enum { NO_PARENT_PICKED, NO_NODE, NO_PARENT };

class TWIsChildOfCondition : public TWMachineCondition {
	TW_KIND(TWIsChildOfCondition, TWMachineCondition,
			"True when a node is somewhere under another node, as with a crate riding on the lift, a sword held in the hand, a card in the hand and not in the deck, or the body a bullet hit being part of the player. Anywhere under counts, however many steps down, as Godot's is_ancestor_of asks. Untick Recursive and only a node straight under it counts. A node is never under itself. Reparent moves a node under another.")

	NodePath node_path;
	NodePath parent_path;
	bool recursive = true;

	String summary_default() const override {
		return vformat("%s is %s %s", name_in_line(node_path), recursive ? "under" : "straight under",
				name_in_line(parent_path, not_picked()));
	}

	TW_WARNING(_warn_is_child_of, TWMachineBase *m, int32_t which) {
		static constexpr Warning warnings[] = {
			"Is Child Of on {machine} has no Parent picked, so the answer is no. Pick the node it may be under.",
			"Is Child Of on {machine}: Node points at nothing, so the answer is no. Pick a node there.",
			"Is Child Of on {machine}: Parent points at nothing, so the answer is no. Pick a node there.",
		};
		report_warning(warnings, which, m);
	}
};

static bool is_under(Question<TWIsChildOfCondition> &question) {
	const bool has_parent_picked = !question->parent_path.is_empty();
	Node *node = question.node(question->node_path);
	// An empty path would stand for Self, as it does for the node asked about, so an unpicked
	// parent is kept as null here.
	const Node *parent = has_parent_picked ? question.node(question->parent_path) : nullptr;
	// Take a crate under a hook under a lift. Asked about the lift, recursive says yes, while the
	// direct test says no because the crate's parent is the hook.
	if (node && parent) {
		// The engine takes a node for its own ancestor.
		return question->recursive ? node != parent && parent->is_ancestor_of(node) : node->get_parent() == parent;
	}
	// The unpicked parent is named first, even when the node is missing too. NO_PARENT is left for
	// a path that is filled in but leads nowhere.
	const int32_t cause = !has_parent_picked ? NO_PARENT_PICKED : !node ? NO_NODE : NO_PARENT;
	return TW_REFUSE(question, _warn_is_child_of, cause);
}

TW_DESCRIBE(TWIsChildOfCondition) {
	kind.check<is_under>();

	TW_SETTING(node_path,
			"The node asked about. Leave empty for Self, the node this Machine works on. Press Var to ask about the node in a variable, such as what was hit.");
	TW_SETTING(parent_path,
			"The node it may be under, such as the lift, the hand or the player. Pick Self for \"is it part of me?\".");
	TW_SETTING(recursive,
			"Count it however many steps down it is. Off, only a node straight under Parent counts, its child.");
}
