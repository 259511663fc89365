/*
 * Asks whether a node exists, is in a group or can be seen. holds finds the node by path or
 * variable and answers a missing one with no, without a warning, since a vanished node is an
 * ordinary thing to ask about here.
 */
#include "kind/kind.hpp"

using namespace godot;

class TWNodeCondition : public TWMachineCondition {
	TW_KIND(TWNodeCondition, TWMachineCondition,
			"Ask about a node. Is it still there, is it in a group, is it the one a variable is holding? Use it to notice a target dying or a pickup vanishing.")

	TW_ENUM(Test, EXISTS, IN_GROUP, IS_VISIBLE)

	NodePath node_path;
	StringName node_variable;
	Test test = EXISTS;
	StringName group;

	String summary_default() const override {
		static constexpr const char *lines[] = { "{node} still exists", "{node} is in {group}", "{node} is visible" };
		return line_for(test, lines,
				{ { "node", name_or(node_variable, name_in_line(node_path)) }, { "group", group } }, EXISTS);
	}
};

static bool is_seen(const Node *node) {
	// Visibility in the tree takes the parents into account, so a visible node under a hidden one
	// is not seen.
	if (const Node3D *in_3d = as_class<Node3D>(node)) {
		return in_3d->is_visible_in_tree();
	}
	if (const CanvasItem *item = as_class<CanvasItem>(node)) {
		return item->is_visible_in_tree();
	}
	// A layer or a window; whatever can't be hidden counts as seen.
	const Variant visible = node->get(TW_NAME("visible"));
	// Reading a property that a node lacks gives Nil, so a plain Node counts as seen, while a
	// hidden CanvasLayer does not.
	return holds_nothing(visible) || as_truth(visible);
}

static bool holds(Question<TWNodeCondition> &question) {
	const Node *node = question.node(question->node_path, question->node_variable);
	// This stands before the switch because the tests below use the node, and it makes a vanished
	// node fail all of them.
	if (!node) {
		return false;
	}
	switch (question->test) {
		case TWNodeCondition::IS_VISIBLE:
			return is_seen(node);
		case TWNodeCondition::IN_GROUP:
			return node->is_in_group(question->group);
		// Getting this far already proves that the node exists.
		default:
			return true;
	}
}

TW_DESCRIBE(TWNodeCondition) {
	kind.check<holds>();

	TW_SETTING(node_path, "Node to ask about. Leave empty for the node held in the variable below, else Self.");
	TW_SETTING(node_variable, "Read the node from this variable instead of the path.");
	TW_SETTING(test, "What to ask.");
	TW_SETTING(group, "Is the node one of these? Pick them in the scene. Used by In Group.")
			.shown_for<&self_type::test, IN_GROUP>();
}
