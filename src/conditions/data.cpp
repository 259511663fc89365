#include "base/name.hpp"
#include "base/values.hpp"
#include "kind/kind.hpp"
#include "kind/readers.hpp"
#include "kind/warning.hpp"
#include "kind/wording.hpp"
#include "toolbox/variables/comparing.hpp"

#include <godot_cpp/variant/utility_functions.hpp>

namespace godot {

static AddonScript record_script("res://addons/tarnwick/runtime/data.gd");
static AddonScript data_node_script("res://addons/tarnwick/runtime/data_node.gd");
static AddonScript data_script("res://addons/tarnwick/runtime/tarnwick_data.gd");

class TWDataCondition : public TWMachineCondition {
	TW_KIND(TWDataCondition, TWMachineCondition)

public:
	TW_ENUM(Test, EQUALS, NOT_EQUALS, GREATER, GREATER_OR_EQUAL, LESS, LESS_OR_EQUAL, IS_TRUE, IS_FALSE)
	// The constants of `from` stand in the add-on's TWDataReach.
	enum { A_DATA_FILE, A_VARIABLE, DATA_ON_A_NODE };

	int64_t from = DATA_ON_A_NODE;
	Ref<Resource> data;
	StringName data_variable;
	NodePath node_path;
	StringName field;
	Test test = EQUALS;
	Variant value = 0.0;

	String summary_default() const override;

	void _warn_data(Node *m, int32_t which, const Variant &about) const;
};

String TWDataCondition::summary_default() const {
	if (test == IS_TRUE || test == IS_FALSE) {
		return vformat(test == IS_TRUE ? "%s is on" : "%s is off", field);
	}
	return vformat("%s %s %s", field.is_empty() ? String("?") : String(field), sign_of(Comparison(test)), said(value));
}

static String fields_of(Object *record) {
	Object *definition = object_in(data_script.call("definition_of", record));
	if (!definition || Array(definition->get("fields")).is_empty()) {
		return "none (pick its Data Definition, and give it fields)";
	}
	return String(", ").join(definition->call("field_names"));
}

void TWDataCondition::_warn_data(Node *m, int32_t which, const Variant &about) const {
	static constexpr Warning warnings[] = {
		{ "Data check on {machine} has no Data picked, so there is nothing to read or change. Pick a Data file beside Data, "
		  "or make one with Create New > Tarnwick Data.",
				Told::EVERY_TIME },
		{ "Data check on {machine} reads its Data from a variable, and none is picked. Pick the variable, such as the one "
		  "Find Row keeps its row in.",
				Told::EVERY_TIME },
		{ "Data check on {machine}: the variable {variable} holds {held}, not a Data record, so there is nothing to read or "
		  "change. Find Row keeps a row in a variable, and so can a Data variable picked in the Variables tab.",
				Told::EVERY_TIME },
		{ "Data check on {machine}: {node} has no Data node under it, so there is nothing to read or change. Right-click it "
		  "in the Scene dock and pick Tarnwick > Give It > Data Node.",
				Told::EVERY_TIME },
		{ "Data check on {machine} has no field picked. Pick one beside Field, where the list shows the fields its Data "
		  "has.",
				Told::EVERY_TIME },
		{ "Data check on {machine}: {held} has no field called {field}, but it has {fields}.", Told::EVERY_TIME },
	};
	const int32_t row = MIN(which, 5);
	const Node *node = Object::cast_to<Node>(object_in(about));
	report_warning(warnings, row, m, 0,
			{ { "variable", data_variable },
					{ "held", holds_nothing(about) ? "nothing yet" : UtilityFunctions::str(about) },
					{ "node", node ? String(node->get_name()) : String("the node picked") }, { "field", field },
					{ "fields", row == 5 ? fields_of(object_in(about)) : String() } });
}

static Object *no_record(const Question<TWDataCondition> &question, int32_t which, const Variant &about = Variant()) {
	TW_REFUSE(question, _warn_data, which, about);
	return nullptr;
}

static Object *record_in_variable(const Question<TWDataCondition> &question) {
	if (question->data_variable.is_empty()) {
		return no_record(question, 1);
	}
	const Variant held = question.machine->get_value(question->data_variable);
	Object *record = object_in(held);
	return record_script.runs_on(record) ? record : no_record(question, 2, held);
}

static Object *record_on_node(const Question<TWDataCondition> &question) {
	Node *node = node_of(question.machine, question->node_path);
	Object *record = data_node_script.runs_on(node) ? node : data_node_script.child_of(node);
	return record ? record : no_record(question, 3, node);
}

// Null when there is none, which is told.
static Object *record_of(const Question<TWDataCondition> &question) {
	switch (question->from) {
		case TWDataCondition::A_DATA_FILE:
			return question->data.is_valid() ? question->data.ptr() : no_record(question, 0);
		case TWDataCondition::A_VARIABLE:
			return record_in_variable(question);
		default:
			return record_on_node(question);
	}
}

static bool holds(Question<TWDataCondition> &question) {
	Object *record = record_of(question);
	if (!record) {
		return false;
	}
	const String field = question->field;
	if (field.is_empty()) {
		return TW_REFUSE(question, _warn_data, 4, Variant());
	}
	if (!as_truth(record->call(TW_NAME("has_field"), field))) {
		return TW_REFUSE(question, _warn_data, 5, record);
	}
	const Variant now = record->call(TW_NAME("get_field"), field);
	return compares(now, Comparison(question->test), question->value);
}

TW_DESCRIBE(TWDataCondition) {
	kind.help("Ask about a field of a Data record, for example is this enemy's Health below 1, is the weapon's Rarity "
			  "Legendary, or is the level's Unlocked on.");
	kind.check<holds>();

	TW_SETTING(from, &self_type::notify_property_list_changed)
			.choice("TWDataReach.From", "A Data File:0,A Variable:1,Data On A Node:2")
			.help("Where the record is.");
	TW_SETTING(data)
			.resource("TWData")
			.shown_when([](const TWDataCondition &question) { return question.from == A_DATA_FILE; })
			.help("The Data record, for A Data File.");
	TW_SETTING(data_variable)
			.shown_when([](const TWDataCondition &question) { return question.from == A_VARIABLE; })
			.help("The variable holding the record, for A Variable.");
	TW_SETTING(node_path)
			.shown_when([](const TWDataCondition &question) { return question.from == DATA_ON_A_NODE; })
			.help("The node whose Data node it asks about, for Data On A Node. Leave empty for Self, the node this Machine "
				  "works on.");
	TW_SETTING(field).help("The field to ask about, by name.");
	TW_SETTING(test, &self_type::notify_property_list_changed).help("How to compare it.");
	TW_SETTING(value)
			.declared(Variant::FLOAT)
			.shown_when(
					[](const TWDataCondition &question) { return question.test < IS_TRUE || question.test > IS_FALSE; })
			.help("What to compare it with. Ignored by Is True and Is False.");

	ClassDB::bind_method(D_METHOD("_warn_data", "m", "which", "about"), &TWDataCondition::_warn_data);
}

} // namespace godot
