/*
 * Copies the value of one field of a record into a variable. The record comes from a file, a
 * variable or a node, as `from` says, and the lookup itself is left to find_field(), which hands
 * back either a field or nothing.
 */
#include "data_field.hpp"

using namespace godot;

class TWGetDataAction : public TWMachineAction {
	TW_KIND(TWGetDataAction, TWMachineAction,
			"Read one field of a Data record into a variable, such as the Damage of the sword the player holds, the Speed of the enemy type Find Row picked, or this enemy's own Health from its Data node. Set Data changes a field, and the Data check asks about one.")

	int64_t from = A_DATA_FILE;
	// Of this and the next two, the summary names the one that `from` selects.
	Ref<Resource> data;
	StringName data_variable;
	NodePath node_path;
	StringName field;
	StringName store_in;

	String summary_default() const override {
		String place = vformat("Data on %s", name_in_line(node_path));
		if (from == A_VARIABLE) {
			place = name_or(data_variable, "a variable");
		} else if (from == A_DATA_FILE) {
			place = data.is_valid() ? UtilityFunctions::str(data) : String("no Data");
		}
		return vformat("%s = %s of %s", name_or(store_in, "?"), name_or(field, "?"), place);
	}
	bool finishes_as_it_starts_default() const override { return false; }

	TW_PLAIN_WARNING(
			_warn_no_store, "Get Data on {machine} has no variable to put the field in. Pick one beside Store In.")
};

static void read(Work<TWGetDataAction> &work) {
	// Checked before the lookup, so no record is searched when the value has nowhere to go.
	if (is_empty(work->store_in)) {
		TW_WARN(work, _warn_no_store);
	} else if (const std::optional<DataField> field = find_field(work, "Get Data")) {
		// When no field was found this is skipped, and the variable keeps what it held.
		work.store(work->store_in, field->value);
	}
}

TW_DESCRIBE(TWGetDataAction) {
	kind.does<read>();

	describe_record(kind,
			"The node whose Data node it reads, for Data On A Node. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(field, "The field to read, by name.");
	TW_SETTING(store_in, "The variable it goes into.");
}
