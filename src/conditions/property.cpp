/*
 * Reads one property of a node by name and compares it with a set value. The check finds the node,
 * reads the value, turns away a method or an unknown name with a warning, and leaves the comparing
 * to compares(). Each refusal gives its own cause, which picks the text of the warning.
 */
#include "toolbox/nodes/properties.hpp"

#include "kind/kind.hpp"
#include "toolbox/variables/comparing.hpp"

using namespace godot;

// The order is that of the texts in _warn_property, which are picked by this number. A new cause
// needs its text in the same place.
enum { NO_NODE, IS_A_METHOD, NO_PROPERTY };

class TWPropertyCondition : public TWMachineCondition {
	TW_KIND(TWPropertyCondition, TWMachineCondition,
			"Compare any property of any node with a value. It can be visible, a position, a setting of another plugin's node, or anything the node has.")

	TW_ENUM(Test, EQUALS, NOT_EQUALS, GREATER, LESS, IS_TRUE, IS_FALSE)

	NodePath node_path;
	StringName property;
	Test test = IS_TRUE;
	Variant value = true;

	String summary_default() const override {
		static const char *const words[] = { "equals", "not equals", "greater", "less", "is true", "is false" };
		// The range is tested before the array is read, so a number outside the enum gives no word
		// instead of reading past the end.
		const char *const word = test >= EQUALS && test <= IS_FALSE ? words[test] : "";
		return test == IS_TRUE || test == IS_FALSE ? vformat("%s %s", property, word)
												   : vformat("%s %s %s", property, word, said(value));
	}

	TW_WARNING(_warn_property, TWMachineBase *m, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Property check on {machine}: {path} points at nothing, so the answer is no. Pick the node under Node.",
			"Property check on {machine} asks about \"{property}\", which is something {node} does rather than something it has, so there is nothing to look at. Pick from the list beside the box. If the thing you want is only ever done, another check asks it. On The Floor is Touching's, for one.",
			"Property check on {machine} asks about \"{property}\", but {node} has no property called that. Pick from the list beside the box, which shows what it really has.",
		};
		report_warning(warnings, which, m,
				{ { "path", name_in_line(node_path) }, { "property", property }, { "node", node } });
	}
};

// Turns the setting into the shared Comparison by its position, so offered has to keep the order
// of Test. GREATER is 2 and picks offered[2]. IS_FALSE, and a number out of range, gets
// Comparison::IS_FALSE.
static Comparison comparison_for(TWPropertyCondition::Test test) {
	static constexpr Comparison offered[] = { Comparison::EQUALS, Comparison::NOT_EQUALS, Comparison::GREATER,
		Comparison::LESS, Comparison::IS_TRUE };
	return test >= 0 && test < TWPropertyCondition::IS_FALSE ? offered[test] : Comparison::IS_FALSE;
}

static bool holds(Question<TWPropertyCondition> &question) {
	Node *node = question.node(question->node_path);
	if (!node) {
		return TW_REFUSE(question, _warn_property, NO_NODE, nullptr);
	}
	const std::shared_ptr<const PropertyName> property = property_named(question->property);
	const Variant now = property->value_of(node);
	// In Godot, getting a method by its name gives a Callable, not an error. This is how a method
	// picked by mistake is told from a property.
	if (now.get_type() == Variant::CALLABLE) {
		return TW_REFUSE(question, _warn_property, IS_A_METHOD, node);
	}
	// An empty value alone proves nothing, since a property can exist and hold null. Only when the
	// node has no such property either is it refused. A real null goes on to be compared.
	if (holds_nothing(now) && !has_property(node, property->whole)) {
		return TW_REFUSE(question, _warn_property, NO_PROPERTY, node);
	}
	return compares(now, comparison_for(question->test), question->value);
}

TW_DESCRIBE(TWPropertyCondition) {
	kind.check<holds>();

	TW_SETTING(node_path, "Node to read. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(property,
			"The property to look at, picked from the list of what the node has. A colon reaches inside one, as in \"position:y\".");
	TW_SETTING(test, "How to compare it.");
	TW_SETTING(value, "What to compare it with. Ignored by Is True and Is False.").declared(Variant::BOOL);
}
