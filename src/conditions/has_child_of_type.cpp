/*
 * Looks below a node for one of a given class, either among its direct children or all the way
 * down. The typed name is first turned into a class name, which comes out empty when nothing
 * usable was typed. Each candidate is then matched by its engine class or by the class_name of its
 * script. The node itself is not a candidate.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/nodes/node_classes.hpp"

using namespace godot;

enum { NO_NODE, NO_TYPE_PICKED, NO_SUCH_TYPE };

class TWHasChildOfTypeCondition : public TWMachineCondition {
	TW_KIND(TWHasChildOfTypeCondition, TWMachineCondition,
			"True when a node has a node of a kind under it. Think of an enemy that can only be hurt while it has a Hurt Box, a chest that is a shop while it has an Inventory, a model that plays clips only when it has an AnimationPlayer, or a door with a Timer still counting down under it. The kind is Godot's own, such as AnimationPlayer or Area2D, one of Tarnwick's nodes, such as Hurt Box or Inventory, or a class from your project. A kind built on the one asked about counts too, the way Godot's find_children counts it, so a CharacterBody2D is a PhysicsBody2D.")

	NodePath node_path;
	StringName type;
	bool recursive = true;

	String summary_default() const override {
		// Stripped, so that a type made of spaces reads as not picked, just as has_one treats it.
		const String kind = String(type).strip_edges();
		return vformat(
				"%s has a %s %s it", name_in_line(node_path), name_or(kind), recursive ? "under" : "straight under");
	}

	TW_WARNING(_warn_has_child_of_type, TWMachineBase *m, int32_t which) {
		// In the order of NO_NODE, NO_TYPE_PICKED and NO_SUCH_TYPE, which are used as the row.
		static constexpr Warning warnings[] = {
			"Has Child Of Type on {machine}: there is no node here to look under, so the answer is no. Pick one under Node.",
			"Has Child Of Type on {machine} has no kind of node picked, so the answer is no. Pick one under Type, such as AnimationPlayer.",
			"Has Child Of Type on {machine}: there is no kind of node called {type}, so the answer is always no. Pick one from the list beside Type.",
		};
		report_warning(warnings, which, m, { { "type", type } });
	}
};

// That of a script counts, too.
static bool is_of_class(const Node *node, const StringName &kind) {
	// The engine's is_class knows nothing of names given by class_name, so those are looked for
	// along the chain of scripts below. If Boss extends Enemy and Enemy is asked for, the first
	// name fails and the base script matches. The loop stops at a match or runs past the last
	// script, so a script that is still valid means yes.
	if (node->is_class(kind)) {
		return true;
	}
	Ref<Script> script = node->get_script();
	while (script.is_valid() && !is_same(script->get_global_name(), kind)) {
		script = script->get_base_script();
	}
	return script.is_valid();
}

static bool has_one(Question<TWHasChildOfTypeCondition> &question) {
	const Node *node = question.node(question->node_path);
	const StringName kind = node_class_named(question->type);
	if (!node || is_empty(kind)) {
		// A missing node is told first, whatever the type says. After that, a type of spaces
		// counts as none picked, and a misspelt one as no such type.
		const int32_t cause = !node								  ? NO_NODE
				: String(question->type).strip_edges().is_empty() ? NO_TYPE_PICKED
																  : NO_SUCH_TYPE;
		return TW_REFUSE(question, _warn_has_child_of_type, cause);
	}
	// A node queued for deletion stays in the tree for the rest of the frame. Without this test a
	// Hurt Box that was just freed would still count.
	const auto is_one = [&](const Node *below) { return is_of_class(below, kind) && !below->is_queued_for_deletion(); };
	// Used on each child in turn: the search below starts with the child itself, so it finds a
	// direct match as well as a deeper one.
	const auto is_or_holds_one = [&](Node *child) { return first_under(child, is_one, true) != nullptr; };
	return question->recursive ? first_child(node, is_or_holds_one, true) : first_child(node, is_one, true);
}

TW_DESCRIBE(TWHasChildOfTypeCondition) {
	kind.check<has_one>();

	TW_SETTING(node_path, "The node to look under. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(type,
			"The kind of node to look for, picked from a list. It can be Godot's own (such as AnimationPlayer), Tarnwick's (such as Hurt Box), or a class_name class from your project.");
	TW_SETTING(
			recursive, "Look all the way down, under its children too. Off, only the nodes straight under it count.");
}
