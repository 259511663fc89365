/*
 * Finds the node directly above another and stores it in a variable. The variable is checked
 * first, then the node, and either one missing ends the work with a warning and no change. A
 * parent that doesn't fit the variable is reported in the same way.
 */
#include "kind/kind.hpp"

using namespace godot;

// Places in the table of warnings in _warn_parent, so the order has to be the same in both.
enum { NO_VARIABLE, NO_NODE, UNFIT };

class TWGetParentAction : public TWMachineAction {
	TW_KIND(TWGetParentAction, TWMachineAction,
			"Put the node a node sits directly under, its parent, into a Node variable. That might be the enemy a hurtbox belongs to, the shelf an item was put on, the hand that is carrying a crate right now, or the room a lamp is in. Other actions can then work on that node through the variable.")

	NodePath node_path;
	StringName store_in;

	String summary_default() const override {
		return vformat("%s = the parent of %s", store_in, name_in_line(node_path));
	}

	TW_WARNING(_warn_parent, TWMachineBase *m, int32_t index, int32_t which, const Variant &now) {
		static constexpr Warning warnings[] = {
			"Get Parent on {machine} has no variable to put the parent in. Pick one under Store In.",
			"Get Parent on {machine}: there is no node here to find the parent of. Pick one under Node.",
			"Get Parent on {machine}: {variable} holds {now}, and a parent is a Node, so it was not changed. Store it in a Node variable.",
		};
		report_warning(warnings, which, m, index, { { "variable", store_in }, { "now", kind_in_words(now) } });
	}
};

static void get_parent(Work<TWGetParentAction> &work) {
	if (is_empty(work->store_in)) {
		return TW_WARN(work, _warn_parent, NO_VARIABLE);
	}
	const Node *node = work.node(work->node_path);
	if (!node) {
		return TW_WARN(work, _warn_parent, NO_NODE);
	}
	Node *above = node->get_parent();
	// The topmost node of a tree, or one that is in no tree, may have no parent. The result is
	// then an empty value, not an error.
	const Variant parent = above ? Variant(above) : Variant();
	// A variable that holds an object takes the result directly, so a missing parent empties it.
	// For other types store_fitted decides whether the value may go in.
	if (work.type_of(work->store_in) == Variant::OBJECT) {
		work.store(work->store_in, parent);
	} else if (!work.store_fitted(work->store_in, parent)) {
		// The warning is given what the variable still holds, so it can say why a node doesn't fit
		// there.
		TW_WARN(work, _warn_parent, UNFIT, work.variable(work->store_in));
	}
}

TW_DESCRIBE(TWGetParentAction) {
	kind.does<get_parent>();

	TW_SETTING(node_path, "The node whose parent is wanted. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(store_in, "The Node variable the parent goes into.");
}
