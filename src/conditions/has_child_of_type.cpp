#include "kind/kind.hpp"
#include "toolbox/nodes/node_classes.hpp"

namespace godot {

enum { NO_NODE, NO_TYPE_PICKED, NO_SUCH_TYPE };

class TWHasChildOfTypeCondition : public TWMachineCondition {
	TW_KIND(TWHasChildOfTypeCondition, TWMachineCondition)

public:
	NodePath node_path;
	StringName type;
	bool recursive = true;

	String summary_default() const override;

	void _warn_has_child_of_type(TWMachineBase *m, int32_t which) const {
		static constexpr Warning warnings[] = {
			{ NO_NODE,
					"Has Child Of Type on {machine}: there is no node here to look under, so the answer is no. Pick one under Node." },
			{ NO_TYPE_PICKED,
					"Has Child Of Type on {machine} has no kind of node picked, so the answer is no. Pick one under Type, such as AnimationPlayer." },
			{ NO_SUCH_TYPE,
					"Has Child Of Type on {machine}: there is no kind of node called {type}, so the answer is always no. Pick one from the list beside Type." },
		};
		report_warning(warnings, which, m, { { "type", type } });
	}
};

String TWHasChildOfTypeCondition::summary_default() const {
	const String kind = String(type).strip_edges();
	return vformat("%s has a %s %s it", name_in_line(node_path), name_or(kind), recursive ? "under" : "straight under");
}

static bool has_one(Question<TWHasChildOfTypeCondition> &question) {
	const Node *node = question.node(question->node_path);
	const StringName kind = node_class_named(question->type);
	if (!node || kind.is_empty()) {
		const int32_t cause = !node								  ? NO_NODE
				: String(question->type).strip_edges().is_empty() ? NO_TYPE_PICKED
																  : NO_SUCH_TYPE;
		return TW_REFUSE(question, _warn_has_child_of_type, cause);
	}
	for (const Variant &entry : node->find_children(String(), kind, question->recursive, false)) {
		const Node *found = as_node(entry);
		if (found && !found->is_queued_for_deletion()) {
			return true;
		}
	}
	return false;
}

TW_DESCRIBE(TWHasChildOfTypeCondition) {
	kind.help(
			"True when a node has a node of a kind under it. Think of an enemy that can only be hurt while it has a Hurt Box, a chest that is a shop while it has an Inventory, a model that plays clips only when it has an AnimationPlayer, or a door with a Timer still counting down under it. The kind is Godot's own, such as AnimationPlayer or Area2D, one of Tarnwick's nodes, such as Hurt Box or Inventory, or a class from your project. A kind built on the one asked about counts too, the way Godot's find_children counts it, so a CharacterBody2D is a PhysicsBody2D.");
	kind.check<has_one>();

	TW_SETTING(node_path).help("The node to look under. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(type).help(
			"The kind of node to look for, picked from a list. It can be Godot's own (such as AnimationPlayer), Tarnwick's (such as Hurt Box), or a class_name class from your project.");
	TW_SETTING(recursive).help(
			"Look all the way down, under its children too. Off, only the nodes straight under it count.");

	TW_WARNING(_warn_has_child_of_type, "which");
}

} // namespace godot
