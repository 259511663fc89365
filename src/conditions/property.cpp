#include "toolbox/properties.hpp"

#include "design/kind.hpp"
#include "design/readers.hpp"
#include "design/values.hpp"
#include "design/warning.hpp"
#include "design/wording.hpp"

namespace godot {

class TWPropertyCondition : public TWMachineCondition {
	TW_KIND(TWPropertyCondition, TWMachineCondition)

public:
	TW_ENUM(Test, EQUALS, NOT_EQUALS, GREATER, LESS, IS_TRUE, IS_FALSE)

	NodePath node_path;
	StringName property;
	Test test = IS_TRUE;
	Variant value = true;

	String summary_default() const override;

	void _warn_property(Node *m, int32_t which, Node *node) const;
};

String TWPropertyCondition::summary_default() const {
	static const char *const words[] = { "equals", "not equals", "greater", "less", "is true", "is false" };
	const char *const word = test >= EQUALS && test <= IS_FALSE ? words[test] : "";
	return test == IS_TRUE || test == IS_FALSE ? vformat("%s %s", property, word)
											   : vformat("%s %s %s", property, word, said(value));
}

void TWPropertyCondition::_warn_property(Node *m, int32_t which, Node *node) const {
	static constexpr Warning warnings[] = {
		{ "Property check on {machine}: {path} points at nothing, so the answer is no. Pick the node under Node.",
				Told::EVERY_TIME },
		{ "Property check on {machine} asks about \"{property}\", which is something {node} does rather than something it "
		  "has, so there is nothing to look at. Pick from the list beside the box. If the thing you want is only ever "
		  "done, another check asks it. On The Floor is Touching's, for one.",
				Told::EVERY_TIME },
		{ "Property check on {machine} asks about \"{property}\", but {node} has no property called that. Pick from the "
		  "list beside the box, which shows what it really has.",
				Told::EVERY_TIME },
	};
	tell(warnings, which, m, 0, { { "path", name_in_line(node_path) }, { "property", property }, { "node", node } });
}

static bool refuse(const Question<TWPropertyCondition> &question, int32_t which, Node *node) {
	if (question.may_warn(which)) {
		TW_WARN(question, _warn_property, which, node);
	}
	return false;
}

static bool holds(Question<TWPropertyCondition> &question) {
	Node *node = node_of(question.machine, question->node_path);
	if (!node) {
		return refuse(question, 0, nullptr);
	}
	const PropertyName property = property_named(question->property);
	const Variant now = node->get_indexed(property.path);
	if (now.get_type() == Variant::CALLABLE) {
		return refuse(question, 1, node);
	}
	if (holds_nothing(now) && !has_property(node, property.whole)) {
		return refuse(question, 2, node);
	}
	switch (question->test) {
		case TWPropertyCondition::EQUALS:
			return same_value(now, question->value);
		case TWPropertyCondition::NOT_EQUALS:
			return !same_value(now, question->value);
		case TWPropertyCondition::GREATER:
			return as_number(now) > as_number(question->value);
		case TWPropertyCondition::LESS:
			return as_number(now) < as_number(question->value);
		case TWPropertyCondition::IS_TRUE:
			return as_truth(now);
		default:
			return !as_truth(now);
	}
}

TW_DESCRIBE(TWPropertyCondition) {
	kind.help("Compare any property of any node with a value. It can be visible, a position, a setting of another "
			  "plugin's node, or anything the node has.");
	kind.check<holds>();

	TW_SETTING(node_path).help("Node to read. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(property).help(
			"The property to look at, picked from the list of what the node has. A colon reaches inside "
			"one, as in \"position:y\".");
	TW_SETTING(test).help("How to compare it.");
	TW_SETTING(value).declared(Variant::BOOL).help("What to compare it with. Ignored by Is True and Is False.");

	ClassDB::bind_method(D_METHOD("_warn_property", "m", "which", "node"), &TWPropertyCondition::_warn_property);
}

} // namespace godot
