/*
 * Sets or adds to one field of a data record. write() has find_field look up the record and the
 * field's present value, works out the new value, and hands it to the record's own set_field. The
 * record has the last word, and a refusal comes back as text for the warning.
 */
#include "data_field.hpp"

using namespace godot;

class TWSetDataAction : public TWMachineAction {
	TW_KIND(TWSetDataAction, TWMachineAction,
			"Change one field of a Data record while the game runs, such as this enemy's own Health on its Data node, or the sword's Damage once it is sharpened. Add adds to the number already there. A Data file changed this way is changed for everything using it until the game stops. It is not saved into the file. To change one thing's own, give it a Data node and change that.")

	TW_ENUM(Operation, SET, ADD)

	int64_t from = DATA_ON_A_NODE;
	Ref<Resource> data;
	StringName data_variable;
	NodePath node_path;
	StringName field;
	Operation operation = SET;
	Variant value = 0.0;

	String summary_default() const override {
		// The variable's name stands unless the record comes from a node or from a file that is
		// set.
		String place = data_variable;
		if (from == DATA_ON_A_NODE) {
			place = vformat("Data on %s", name_in_line(node_path));
		} else if (from == A_DATA_FILE && data.is_valid()) {
			place = UtilityFunctions::str(data);
		}
		return vformat("%s of %s %s %s", name_or(field, "?"), place, operation == ADD ? "+" : "=", said(value));
	}
	bool finishes_as_it_starts_default() const override { return false; }

	TW_PLAIN_WARNING_OF(_warn_not_a_number, const Variant &now,
			"Set Data on {machine} adds to {field}, which holds {held}, not a number. Use Set for a field that is not a number.",
			{ "field", field }, { "held", now.stringify() })
	TW_PLAIN_WARNING_OF(_warn_not_changed, const String &wrong, "Set Data on {machine} did not change {field}: {why}.",
			{ "field", field }, { "why", wrong })
};

// An int stays one. Like a script's, it wraps round where it gets too big.
static Variant sum_of(const Variant &held, double added) {
	// The sum is made in unsigned numbers because signed overflow is undefined in C++. One more
	// than the largest int comes out as the smallest.
	return held.get_type() == Variant::INT ? Variant(int64_t(uint64_t(int64_t(held)) + uint64_t(whole_part(added))))
										   : Variant(double(held) + added);
}

static void write(Work<TWSetDataAction> &work) {
	const std::optional<DataField> field = find_field(work, "Set Data");
	// Stays null both when no field was found and when the record holds no object, so one test
	// below covers the two.
	Object *record = field ? object_in(field->record) : nullptr;
	if (!record) {
		return;
	}
	const bool adds = work->operation == TWSetDataAction::ADD;
	// Has to come before sum_of, which turns whatever is not an int into a double.
	if (adds && !is_int_or_float(field->value)) {
		return TW_WARN(work, _warn_not_a_number, field->value);
	}
	const Variant value = adds ? sum_of(field->value, as_number(work->value)) : own_copy(work->value);
	// An empty text means the field took the value. Anything else is the reason it did not, and
	// goes into the warning.
	const String wrong = record->call(TW_NAME("set_field"), field->name, value);
	if (!wrong.is_empty()) {
		TW_WARN(work, _warn_not_changed, wrong);
	}
}

TW_DESCRIBE(TWSetDataAction) {
	kind.does<write>();

	describe_record(kind,
			"The node whose Data node it changes, for Data On A Node. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(field, "The field to change, by name.");
	TW_SETTING(operation, "Set the field, or add to the number in it.");
	TW_SETTING(value, "The value to set, or the number to add.").declared(Variant::FLOAT);
}
