/*
 * Picks one row of a table by name, place, chance or what a field holds, then stores it and tells
 * which way it went. find_row warns about what is missing, leaves the choice to pick, and sends
 * one event for a row and another for none. pick answers an empty Variant when nothing fits, so no
 * separate flag is needed. pick_for makes the same choice for callers that want the row alone,
 * without storing, sending or warning.
 */
#include "base/dice.hpp"
#include "kind/kind.hpp"

using namespace godot;

class TWFindRowAction : public TWMachineAction {
	TW_KIND(TWFindRowAction, TWMachineAction,
			"Pick a row of a Data Table and keep it in a variable, for Get Data, Set Data and the Data check to read. Pick the weapon called Axe, the third level, a random enemy type, the first row whose Rarity is Rare, or the one with the most Damage. Found sends Found Event, carrying the row. Nothing found sends Not Found Event.")

	TW_ENUM(How, NAMED, AT_PLACE, RANDOM, WHERE_FIELD_IS, HIGHEST, LOWEST)

	Ref<Resource> table;
	How how = NAMED;
	String row_name;
	StringName row_name_variable;
	int64_t place = 1;
	StringName place_variable;
	StringName field;
	Variant equals = String();
	StringName equals_variable;
	StringName store_in = "row";
	StringName found_event;
	StringName not_found_event;

	String summary_default() const override {
		return vformat("%s = %s in %s", name_or(store_in, "?"), choice_in_words(),
				name_or(file_of_table().get_basename(), "a table"));
	}
	bool finishes_as_it_starts_default() const override { return false; }
	TypedArray<StringName> optional_names_default() const override {
		return Array::make(StringName("found_event"), StringName("not_found_event"));
	}

	TW_BOUND(Ref<Resource>, pick, TWMachineBase *m);

	bool looks_at_field() const { return is_any_of(how, WHERE_FIELD_IS, HIGHEST, LOWEST); }
	bool has_field() const {
		// Held in a local, as object_in gives a bare pointer that doesn't keep a counted
		// definition alive during the calls.
		const Variant held = definition();
		Object *fields = object_in(held);
		return fields && !is_empty(field) && object_in(fields->call(TW_NAME("field_named"), String(field)));
	}

	TW_PLAIN_WARNING(_warn_no_table,
			"Find Row on {machine} has no table picked. Pick a Data Table beside Table, or make one with Create New > Tarnwick Data Table.")
	TW_PLAIN_WARNING(_warn_no_rows,
			"Find Row on {machine}: {table} has no rows yet, so there is nothing to find. Open it and press Add Row.",
			{ "table", name_or(file_of_table(), "the table") })
	TW_WARNING(_warn_no_field, TWMachineBase *m, int32_t index) {
		const Variant held = definition();
		Object *fields = object_in(held);
		const String advice = fields
				? vformat("The table's rows have %s.", String(", ").join(fields->call("field_names")))
				: String("The table has no Data Definition picked yet.");
		report_warning("Find Row on {machine}: pick the field it looks at beside Field. {advice}", m, index,
				{ { "advice", advice } });
	}

	// For a table saved as weapons.tres this is weapons.tres, and the summary drops the ending. It
	// is empty without a table, so that callers can put their own words there.
	String file_of_table() const { return table.is_valid() ? table->get_path().get_file() : String(); }
	Variant definition() const { return table.is_valid() ? table->get(TW_NAME("definition")) : Variant(); }
	String choice_in_words() const;
};

String TWFindRowAction::choice_in_words() const {
	// In the order of How, since how chooses the line. A new way to pick needs its words at the
	// same place.
	static constexpr const char *lines[] = { "{name}", "row {place}", "a random row", "where {field} is {wanted}",
		"highest {field}", "lowest {field}", "" };
	return line_for(how, lines,
			{ { "name", name_or(row_name_variable, name_or(row_name, "?")) },
					{ "place", name_or(place_variable, itos(place)) }, { "field", field },
					{ "wanted", name_or(equals_variable, said(equals)) } });
}

// The table must not be null, which both callers check first. A property that is absent or no
// array counts as no rows, so the answer can be looped over as it is.
static Array rows_of(const Object *table) {
	const Variant rows = table->get(TW_NAME("rows"));
	return rows.get_type() == Variant::ARRAY ? Array(rows) : Array();
}

static Variant field_of(const Variant &row, const String &field) {
	Object *record = object_in(row);
	return record ? record->call(TW_NAME("get_field"), field) : Variant();
}

static Variant first_where(const Array &rows, const String &field, const Variant &wanted) {
	for (int64_t i = 0; i < rows.size(); i++) {
		if (same_value(field_of(rows[i], field), wanted)) {
			return rows[i];
		}
	}
	return Variant();
}

// The earliest of those that tie.
static Variant best_of(const Array &rows, const String &field, bool highest) {
	int64_t best = 0;
	double to_beat = 0;
	for (int64_t i = 0; i < rows.size(); i++) {
		const double value = as_number(field_of(rows[i], field));
		// The first row sets the mark whatever its value, or a table of negative numbers would
		// never beat the 0 that to_beat starts with. For the highest of -5, -2 and -2, the marks
		// are -5, then the first -2, which the second doesn't beat.
		if (i == 0 || (highest ? value > to_beat : value < to_beat)) {
			best = i;
			to_beat = value;
		}
	}
	// Needs at least one row. pick has turned back before this when there are none.
	return rows[best];
}

static Variant pick(const Context<TWFindRowAction> &work) {
	// A reference of its own keeps the table alive while its methods and the variables are asked.
	const Ref<Resource> held = work->table;
	Object *table = held.ptr();
	ERR_FAIL_NULL_V(table, Variant());
	// Entries that hold no object are left out before anything is counted. With an empty entry,
	// Axe and Bow, place 1 is Axe.
	Array rows;
	for (const Variant &row : rows_of(table)) {
		if (object_in(row)) {
			rows.push_back(row);
		}
	}
	// A table of nothing but empty entries gets past the check in find_row and ends here, without
	// the warning about having no rows.
	if (rows.is_empty()) {
		return Variant();
	}
	switch (work->how) {
		case TWFindRowAction::NAMED:
			// The table looks through its own rows here, not through the list gathered above.
			return table->call(TW_NAME("row_named"), text_of(work.value(work->row_name, work->row_name_variable)));
		case TWFindRowAction::AT_PLACE: {
			const int64_t place = whole_part(work.number(double(work->place), work->place_variable));
			// Places count from 1: of three rows, place 3 is rows[2], while 0 and 4 find nothing
			// instead of reading outside the array.
			return place >= 1 && place <= rows.size() ? rows[place - 1] : Variant();
		}
		case TWFindRowAction::RANDOM:
			return rows[roll_place(rows.size())];
		case TWFindRowAction::WHERE_FIELD_IS:
			return first_where(rows, work->field, work.value(work->equals, work->equals_variable));
		case TWFindRowAction::HIGHEST:
		case TWFindRowAction::LOWEST:
			return best_of(rows, work->field, work->how == TWFindRowAction::HIGHEST);
	}
	// Reached only when how holds a number that is none of the choices.
	return Variant();
}

static void find_row(Work<TWFindRowAction> &work) {
	// Without a table neither event is sent. The two warnings further down leave row empty and so
	// go on to Not Found Event.
	if (work->table.is_null()) {
		return TW_WARN(work, _warn_no_table);
	}
	Variant row;
	if (rows_of(work->table.ptr()).is_empty()) {
		TW_WARN(work, _warn_no_rows);
	} else if (work->looks_at_field() && !work->has_field()) {
		TW_WARN(work, _warn_no_field);
	} else {
		row = pick(work);
	}
	if (object_in(row)) {
		// Stored before the event goes out, so whatever the event sets off can already read the
		// row from the variable.
		work.store(work->store_in, row);
		work.send(work->found_event, row);
	} else {
		work.send(work->not_found_event);
	}
}

static Ref<Resource> pick_for(Object *action, TWMachineBase *machine) {
	ERR_FAIL_COND_V(!action || !machine, Ref<Resource>());
	// A row that is an object but no Resource comes out as null here, though find_row would accept
	// it.
	return Object::cast_to<Resource>(object_in(pick(Context<TWFindRowAction>(machine, action))));
}
static const NativeHelperEntry pick_entry("find_row_pick", helper_of<&pick_for>);

Ref<Resource> TWFindRowAction::pick(TWMachineBase *m) {
	// Goes through pick_for because inside this method the name pick means the method itself and
	// hides the static function.
	return pick_for(this, m);
}

TW_DESCRIBE(TWFindRowAction) {
	kind.does<find_row>();

	// shown_for takes this member pointer as a template argument, so it has to be known at compile
	// time.
	constexpr auto by = &self_type::how;
	TW_SETTING(table, "The table to look in.").resource("TWDataTable");
	TW_SETTING(how, "How to pick the row.");
	TW_SETTING(row_name, "The row's name, for Named.").shown_for<by, NAMED>();
	TW_SETTING(row_name_variable, "Read the row's name from this variable instead.").shown_for<by, NAMED>();
	// The lower limit holds for the inspector only. A script or place_variable can still bring 0,
	// which pick answers with no row.
	TW_SETTING(place, "Its place, counting from 1, for At Place.")
			.range("1,100,1,or_greater,hide_slider")
			.shown_for<by, AT_PLACE>();
	TW_SETTING(place_variable, "Read the place from this variable instead.").shown_for<by, AT_PLACE>();
	TW_SETTING(field, "The field looked at, for Where Field Is, Highest and Lowest.")
			.shown_for<by, WHERE_FIELD_IS, HIGHEST, LOWEST>();
	TW_SETTING(equals, "What the field holds, for Where Field Is.")
			.declared(Variant::STRING)
			.shown_for<by, WHERE_FIELD_IS>();
	TW_SETTING(equals_variable, "Read what the field holds from this variable instead.")
			.shown_for<by, WHERE_FIELD_IS>();
	TW_SETTING(store_in, "The Data variable the row goes into.");
	TW_SETTING(found_event, "Sent when a row is found, carrying it.");
	TW_SETTING(not_found_event, "Sent when no row is found.");
}
