#pragma once

#include "kind/kind.hpp"

namespace godot {

// What Get Data and Set Data share: the settings `from`, `data`, `data_variable`, `node_path` and `field`.

// The constants of `from` stand in the add-on's TWDataReach.
enum DataPlace : int64_t { A_DATA_FILE, A_VARIABLE, DATA_ON_A_NODE };

struct DataField {
	// Held, since a record that nobody else holds would end.
	Variant record;
	String name;
	Variant value;
};

// Nothing when there is no such record or field. The add-on has said so then, under the title.
template <typename T>
std::optional<DataField> find_field(const Work<T> &work, const char *title) {
	ERR_FAIL_NULL_V_MSG(addon::data.loaded(), std::nullopt, "Condition \"reach.is_null()\" is true.");
	DataField field;
	field.name = work->field;
	field.record = addon::data.call(TW_NAME("record"), work.machine, work.index, title, work->from, work->data,
			work->data_variable, work->node_path);
	if (!work.machine_exists()) {
		return std::nullopt;
	}
	field.value = addon::data.call(TW_NAME("read"), work.machine, work.index, title, field.record, field.name);
	Object *record = object_in(field.record);
	const bool is_there = record && !field.name.is_empty() && as_truth(record->call(TW_NAME("has_field"), field.name));
	return is_there ? std::optional(field) : std::nullopt;
}

template <typename T>
void describe_record(Kind<T> &kind, const char *node_help) {
	kind.template setting<&T::from>("from", "Where the record is.")
			.choice("TWDataReach.From", "A Data File:0,A Variable:1,Data On A Node:2");
	kind.template setting<&T::data>("data", "The Data record, for A Data File.")
			.resource("TWData")
			.template shown_for<&T::from, A_DATA_FILE>();
	kind.template setting<&T::data_variable>(
				"data_variable", "The variable holding the record, for A Variable, such as the row Find Row found.")
			.template shown_for<&T::from, A_VARIABLE>();
	kind.template setting<&T::node_path>("node_path", node_help).template shown_for<&T::from, DATA_ON_A_NODE>();
}

} // namespace godot
