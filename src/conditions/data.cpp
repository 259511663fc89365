/*
 * Finds a Data record in one of three places and compares one of its fields with a value. Each way
 * of finding it ends in a record or in null, and a null has been warned about by then, so the
 * caller just answers no. The field is checked next, first that one is picked and then that the
 * record has it, and only then is it read. All the warnings share one table, picked from by the
 * number of the cause.
 */
#include "kind/kind.hpp"
#include "toolbox/variables/comparing.hpp"

using namespace godot;

// These are the rows of the table in _warn_data, so both have to keep the same order: NO_RECORD is
// 2 and picks the third text. NO_SUCH_FIELD has to stay last, because rows are capped at it.
enum { NO_DATA, NO_VARIABLE, NO_RECORD, NO_DATA_NODE, NO_FIELD_PICKED, NO_SUCH_FIELD };

class TWDataCondition : public TWMachineCondition {
	TW_KIND(TWDataCondition, TWMachineCondition,
			"Ask about a field of a Data record, for example is this enemy's Health below 1, is the weapon's Rarity Legendary, or is the level's Unlocked on.")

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

	String summary_default() const override {
		// These two tests have nothing on their right side, so the caption leaves `value` out.
		if (test == IS_TRUE || test == IS_FALSE) {
			return vformat(test == IS_TRUE ? "%s is on" : "%s is off", field);
		}
		return vformat("%s %s %s", name_or(field, "?"), sign_of(Comparison(test)), said(value));
	}

	TW_WARNING(_warn_data, TWMachineBase *m, int32_t which, const Variant &about);
};

static String fields_of(Object *record) {
	// Kept in a local for as long as `definition` is used. That one is a bare pointer, and this
	// may be what keeps its object alive.
	const Variant held = addon::data.call(TW_NAME("definition_of"), record);
	Object *definition = object_in(held);
	// A record without a definition and a definition without fields get the same hint, since there
	// are no names to list for either.
	if (!definition || Array(definition->get("fields")).is_empty()) {
		return "none (pick its Data Definition, and give it fields)";
	}
	return String(", ").join(definition->call("field_names"));
}

void TWDataCondition::_warn_data(TWMachineBase *m, int32_t which, const Variant &about) const {
	static constexpr Warning warnings[] = {
		"Data check on {machine} has no Data picked, so there is nothing to read or change. Pick a Data file beside Data, or make one with Create New > Tarnwick Data.",
		"Data check on {machine} reads its Data from a variable, and none is picked. Pick the variable, such as the one Find Row keeps its row in.",
		"Data check on {machine}: the variable {variable} holds {held}, not a Data record, so there is nothing to read or change. Find Row keeps a row in a variable, and so can a Data variable picked in the Variables tab.",
		"Data check on {machine}: {node} has no Data node under it, so there is nothing to read or change. Right-click it in the Scene dock and pick Tarnwick > Give It > Data Node.",
		"Data check on {machine} has no field picked. Pick one beside Field, where the list shows the fields its Data has.",
		"Data check on {machine}: {held} has no field called {field}, but it has {fields}.",
	};
	const int32_t row = MIN(which, NO_SUCH_FIELD);
	// What `about` holds depends on the cause: the variable's value for NO_RECORD, the node for
	// NO_DATA_NODE, the record for NO_SUCH_FIELD, and nothing for the rest.
	const Node *node = as_node(about);
	report_warning(warnings, row, m,
			{ { "variable", data_variable },
					{ "held", holds_nothing(about) ? "nothing yet" : UtilityFunctions::str(about) },
					{ "node", node ? String(node->get_name()) : String("the node picked") }, { "field", field },
					{ "fields", row == NO_SUCH_FIELD ? fields_of(object_in(about)) : String() } });
}

// Warns and gives null in one expression, so that each way of finding a record can end with it.
static Object *no_record(const Question<TWDataCondition> &question, int32_t which, const Variant &about = Variant()) {
	TW_REFUSE(question, _warn_data, which, about);
	return nullptr;
}

static Object *record_in_variable(const Question<TWDataCondition> &question) {
	if (question->data_variable.is_empty()) {
		return no_record(question, NO_VARIABLE);
	}
	const Variant held = question.variable(question->data_variable);
	Object *record = object_in(held);
	// What was found instead goes along, so that the warning can show it: a variable with the text
	// sword is said to hold sword.
	return addon::data_record.runs_on(record) ? record : no_record(question, NO_RECORD, held);
}

static Object *record_on_node(const Question<TWDataCondition> &question) {
	Node *node = question.node(question->node_path);
	// The node may be a Data node itself or have one as a child, so the path can point at the
	// character or straight at its data.
	Object *record = addon::data_node.runs_on(node) ? node : addon::data_node.child_of(node);
	return record ? record : no_record(question, NO_DATA_NODE, node);
}

// Null when there is none, which is told.
static Object *record_of(const Question<TWDataCondition> &question) {
	switch (question->from) {
		case TWDataCondition::A_DATA_FILE:
			// The pointer is borrowed. The Ref in the setting keeps the resource alive while the
			// question is answered.
			return question->data.is_valid() ? question->data.ptr() : no_record(question, NO_DATA);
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
	// Asked before has_field, so that a field nobody picked gets its own warning and not the one
	// about an unknown name.
	if (field.is_empty()) {
		return TW_REFUSE(question, _warn_data, NO_FIELD_PICKED);
	}
	// Asked before get_field, so that a misspelt name is reported along with the fields there are,
	// and nothing is compared.
	if (!as_truth(record->call(TW_NAME("has_field"), field))) {
		return TW_REFUSE(question, _warn_data, NO_SUCH_FIELD, record);
	}
	const Variant now = record->call(TW_NAME("get_field"), field);
	// Cast by number as in the caption, so the order of Test has to match Comparison here too,
	// with IS_TRUE and IS_FALSE included.
	return compares(now, Comparison(question->test), question->value);
}

TW_DESCRIBE(TWDataCondition) {
	kind.check<holds>();

	TW_SETTING(from, "Where the record is.").choice("TWDataReach.From", "A Data File:0,A Variable:1,Data On A Node:2");
	TW_SETTING(data, "The Data record, for A Data File.").resource("TWData").shown_for<&self_type::from, A_DATA_FILE>();
	TW_SETTING(data_variable, "The variable holding the record, for A Variable.")
			.shown_for<&self_type::from, A_VARIABLE>();
	TW_SETTING(node_path,
			"The node whose Data node it asks about, for Data On A Node. Leave empty for Self, the node this Machine works on.")
			.shown_for<&self_type::from, DATA_ON_A_NODE>();
	TW_SETTING(field, "The field to ask about, by name.");
	TW_SETTING(test, "How to compare it.");
	TW_SETTING(value, "What to compare it with. Ignored by Is True and Is False.")
			.declared(Variant::FLOAT)
			.shown_when([](const TWDataCondition &question) {
				// Hides the value for the two tests that don't use it. This works as a range only
				// while IS_TRUE and IS_FALSE stand side by side.
				return question.test < IS_TRUE || question.test > IS_FALSE;
			});
}
