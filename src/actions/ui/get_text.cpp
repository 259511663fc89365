/*
 * Reads the property `text` of a node by name and stores it as a String. Asking by name rather
 * than by class lets any node with such a property serve, a scripted one included. The checks run
 * from the node to its words to the variable, and the first that fails gives the warning and ends
 * the run.
 */
#include "controls.hpp"

#include "kind/kind.hpp"
#include "toolbox/nodes/properties.hpp"

#include <godot_cpp/classes/rich_text_label.hpp>

using namespace godot;

// The order matches the sentences in _warn_get_text.
enum { NO_NODE, NO_WORDS, NO_VARIABLE, UNFIT_VARIABLE };

class TWGetTextAction : public TWMachineAction {
	TW_KIND(TWGetTextAction, TWMachineAction,
			"Copy the words of a LineEdit, a Label or another node with words into a variable, such as the name the player has typed. A RichTextLabel gives its words without their tags.")

	NodePath node_path;
	StringName store_in;

	String summary_default() const override { return vformat("%s = %s's text", store_in, name_in_line(node_path)); }

	TW_WARNING(_warn_get_text, TWMachineBase *m, int32_t index, int32_t which, Node *node, const Variant &now) {
		static constexpr Warning warnings[] = {
			"Get Text on {machine}: there is no node at {path} to read. Pick a Label, a LineEdit or another node with words under Node.",
			"Get Text on {machine}: {node} has no words to read. It wants a Label, a LineEdit, a TextEdit, a RichTextLabel or a Button.",
			"Get Text on {machine}: Store In is empty, so the words of {node} go nowhere. Pick a String variable there.",
			"Get Text on {machine}: {variable} holds {held}, and words are a String, so {variable} is left as it was. Store them in a String variable.",
		};
		report_warning(warnings, which, m, index,
				{ { "path", name_in_line(node_path) }, { "node", node }, { "variable", store_in },
						{ "held", kind_in_words(now) } });
	}
};

static void get_text(Work<TWGetTextAction> &work) {
	Node *node = work.node(work->node_path);
	const Variant text = node ? node->get(TW_NAME("text")) : Variant();
	// Nil from get can mean that there is no such property, or that there is one and it holds nil.
	// Only then is has_property asked. A property that holds an empty String is of type STRING and
	// passes at once.
	if (!node || (text.get_type() == Variant::NIL && !has_property(node, TW_NAME("text")))) {
		return TW_WARN(work, _warn_get_text, node ? NO_WORDS : NO_NODE, node);
	}
	if (is_empty(work->store_in)) {
		return TW_WARN(work, _warn_get_text, NO_VARIABLE, node);
	}
	// The property of a RichTextLabel still has its tags in it, so the parsed text is taken
	// instead: with BBCode on, [b]Hi[/b] gives Hi.
	const RichTextLabel *rich = as_class<RichTextLabel>(node);
	// A scripted node may keep something other than a String in `text`. Turned into words, a 5 is
	// stored as "5".
	const String words = rich ? rich->get_parsed_text() : text.stringify();
	// False means the variable can't take a String. Its present value goes along so that the
	// warning can tell what it holds.
	if (!work.store_fitted(work->store_in, words)) {
		TW_WARN(work, _warn_get_text, UNFIT_VARIABLE, node, work.variable(work->store_in));
	}
}

TW_DESCRIBE(TWGetTextAction) {
	kind.does<get_text>();

	TW_SETTING(node_path, "The node to read. Leave empty for Self, the node this Machine works on.")
			.hint(PROPERTY_HINT_NODE_PATH_VALID_TYPES, nodes_with_words);
	TW_SETTING(store_in, "The String variable the words go into.");
}
