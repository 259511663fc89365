/*
 * Runs one chosen operation on a Dictionary held in a machine variable. work_on_table fetches the
 * value, copies it unless the operation only looks, and hands it to operate, which edits it in
 * place and stores any answer. The copy is then written back, and last comes the event for a
 * missing entry. As the table is written after the answer, it wins when both name the same
 * variable. A variable without a table gets an empty one, whatever the operation.
 */
#include "numbers.hpp"

#include "base/lists.hpp"
#include "kind/kind.hpp"
#include "toolbox/variables/whole_sum.hpp"

#include <godot_cpp/variant/callable_method_pointer.hpp>

using namespace godot;

class TWDictionaryAction : public TWMachineAction {
	TW_KIND(TWDictionaryAction, TWMachineAction,
			"Work with a table held in a variable. A table is a set of entries, each a name with a value, such as how many of each item the player carries, the best time on each level, or which doors are open. Set an entry, read one, ask whether it is there, take one out, count them, list their names, or empty the table.")

	TW_ENUM(Operation, SET, GET, HAS, ERASE, SIZE, KEYS, CLEAR, ADD, KEYS_BY_VALUE_ASCENDING, KEYS_BY_VALUE_DESCENDING)

	StringName table_variable = "table";
	Operation operation = SET;
	String entry;
	Variant value;
	StringName value_variable;
	StringName store_in;
	StringName missing_event;
	bool remove_at_nothing = false;

	String summary_default() const override;

	// Erase can miss too and sends the same event, but it has no answer to store, so it is left
	// out here.
	bool may_find_none() const { return is_any_of(operation, GET, HAS); }
	bool only_looks() const {
		return may_find_none() || is_any_of(operation, SIZE, KEYS, KEYS_BY_VALUE_ASCENDING, KEYS_BY_VALUE_DESCENDING);
	}
	// An event tells something too.
	bool loses_answer() const {
		// Get and Has are still of use without a variable when they can send missing_event. Add is
		// not counted, since it changes the table even if nobody keeps the total.
		return only_looks() && is_empty(store_in) && (!may_find_none() || is_empty(missing_event));
	}

	TW_WARNING(_warn_not_a_table, TWMachineBase *m, int32_t action_index, const Variant &held) {
		report_warning(
				"Dictionary on {machine}: {table} held {held}, not a table, so it was started again as an empty table. Make {table} a Dictionary in the Variables tab.",
				m, action_index, { { "table", table_variable }, { "held", kind_in_words(held) } });
	}
	TW_WARNING(_warn_answer_lost, TWMachineBase *m, int32_t action_index) {
		if (const String label = label_of(text_of_enum(operation), operation); !label.is_empty()) {
			report_warning(
					"Dictionary on {machine}: {operation} has an answer and nowhere to put it, so it was lost. Pick a variable under Store In.",
					m, action_index, { { "operation", label } });
		}
	}
};

String TWDictionaryAction::summary_default() const {
	// These stand in the order of Operation, so a new operation needs its line at the same place.
	static constexpr const char *lines[] = { "Set {entry} in {table}", "{answer} = {entry} in {table}",
		"{answer} = does {table} have {entry}", "Remove {entry} from {table}", "{answer} = number in {table}",
		"{answer} = the names in {table}", "Empty {table}", "Add {value} to {entry} in {table}{end}",
		"{answer} = the names in {table}, smallest first", "{answer} = the names in {table}, largest first" };
	return line_for(operation, lines,
			{ { "entry", name_or(entry, "an entry") }, { "table", table_variable }, { "answer", store_in },
					{ "value", name_or(value_variable, is_int_or_float(value) ? number(value) : value.stringify()) },
					{ "end", remove_at_nothing ? ", taken out at nothing" : "" } },
			CLEAR);
}

// Two ints are compared as ints because a double cannot tell neighbours apart above 2^53:
// 9007199254740992 and 9007199254740993 would come out equal. Only `a` is checked before both are
// read as doubles, so the caller must pass two numbers or two values that are not numbers.
static bool is_less(const Variant &a, const Variant &b) {
	if (a.get_type() == Variant::INT && b.get_type() == Variant::INT) {
		return int64_t(a) < int64_t(b);
	}
	return is_int_or_float(a) ? double(a) < double(b) : a.stringify() < b.stringify();
}

// Numbers come first and ties go by name, whichever way the values run.
static bool entry_order_by_value(const Variant &a, const Variant &b, const Dictionary &table, bool descending) {
	const Variant of_a = table.get(a, Variant());
	const Variant of_b = table.get(b, Variant());
	// Settles a number against anything else before `descending` is looked at, and so also keeps
	// mixed pairs away from is_less.
	if (is_int_or_float(of_a) != is_int_or_float(of_b)) {
		return is_int_or_float(of_a);
	}
	// Asking both ways finds ties, where neither is less. With a and b at 2 and c at 5, ascending
	// gives a, b, c and descending gives c, a, b.
	const bool is_lesser = is_less(of_a, of_b);
	const bool is_greater = is_less(of_b, of_a);
	if (is_lesser == is_greater) {
		return a.stringify() < b.stringify();
	}
	return descending ? is_greater : is_lesser;
}

static Array names_by_value(const Dictionary &table, bool descending) {
	Array names = table.keys();
	// The sort passes the two names, and bind adds the table and the direction after them, in the
	// order the comparison takes them.
	names.sort_custom(callable_mp_static(&entry_order_by_value).bind(table, descending));
	return names;
}

// A count stays an int for as long as it is whole.
static Variant add_to_entry(const Work<TWDictionaryAction> &work, Dictionary &table, const Variant &key) {
	// A missing entry counts as 0, so adding to it creates it.
	const Variant old = table.get(key, 0);
	const double added = as_number(work.value(work->value, work->value_variable));
	const double sum = as_number(old) + added;
	// When this gives no whole number, the old value decides: a float entry stays a float, and the
	// rest goes through whole_if_it_is.
	const std::optional<int64_t> whole = whole_sum(old, added);
	const Variant total = whole				   ? Variant(*whole)
			: old.get_type() == Variant::FLOAT ? Variant(sum)
											   : whole_if_it_is(sum);
	// The margin catches rounding: taking 0.1 from 1.0 ten times leaves about 1.4e-16, not 0.
	// Negative totals are taken out as well. The caller still gets the total.
	if (work->remove_at_nothing && sum < CMP_EPSILON) {
		table.erase(key);
	} else {
		table[key] = total;
	}
	return total;
}

// The inspector lets the names of a table be numbers too.
static Variant name_in(const Dictionary &table, const String &entry) {
	// The text name comes first. Entry "3" means the number 3 only when the table has 3 and lacks
	// "3". When it has neither, the text is used, so Set makes an entry named "3".
	const bool is_number = !table.has(entry) && entry.is_valid_int() && table.has(entry.to_int());
	return is_number ? Variant(entry.to_int()) : Variant(entry);
}

// False when the entry that it needs isn't there.
static bool operate(const Work<TWDictionaryAction> &work, Variant &r_held) {
	using Does = TWDictionaryAction;
	// A reference into r_held, so what is changed here is what work_on_table writes back.
	Dictionary &table = table_in(r_held);
	const Variant key = name_in(table, work->entry);
	const auto answer = [&](const Variant &it) { work.store(work->store_in, it); };
	switch (work->operation) {
		case Does::SET:
			table[key] = work.value(work->value, work->value_variable);
			break;
		case Does::GET: {
			bool is_there = false;
			// Asks for a flag rather than testing the value, so an entry that holds null still
			// counts as found. When it is missing, store_in keeps what it had.
			const Variant found = r_held.get_keyed(key, is_there);
			if (is_there) {
				answer(found);
			}
			return is_there;
		}
		case Does::HAS: {
			const bool is_there = table.has(key);
			// Unlike Get, a miss is an answer too: false is stored, and missing_event is sent as
			// well.
			answer(is_there);
			return is_there;
		}
		case Does::ERASE:
			return table.erase(key);
		case Does::SIZE:
			answer(table.size());
			break;
		case Does::KEYS:
			answer(table.keys());
			break;
		case Does::CLEAR:
			table.clear();
			break;
		case Does::ADD:
			answer(add_to_entry(work, table, key));
			break;
		case Does::KEYS_BY_VALUE_ASCENDING:
		case Does::KEYS_BY_VALUE_DESCENDING:
			answer(names_by_value(table, work->operation == Does::KEYS_BY_VALUE_DESCENDING));
			break;
	}
	return true;
}

static void work_on_table(Work<TWDictionaryAction> &work) {
	Variant held = work.variable(work->table_variable);
	const bool is_table = held.get_type() == Variant::DICTIONARY;
	// A variable with nothing in it becomes a table without a word. Only a value that is about to
	// be replaced is worth a warning.
	if (!is_table && !holds_nothing(held)) {
		TW_WARN(work, _warn_not_a_table, held);
	}
	if (work->loses_answer()) {
		TW_WARN(work, _warn_answer_lost);
	}
	// An answer that is to take the table's own place doesn't get it.
	const bool stays = is_table && work->only_looks() && !is_same(work->store_in, work->table_variable);
	if (!stays) {
		// Whoever else holds it keeps it as it was.
		held = is_table ? held.duplicate() : Variant(Dictionary());
	}
	const bool was_there = operate(work, held);
	if (!stays) {
		// Before the event: the state that it leads to may put something else into the variable.
		work.store(work->table_variable, held);
	}
	if (!was_there) {
		work.send(work->missing_event);
	}
}

TW_DESCRIBE(TWDictionaryAction) {
	kind.script("table");
	kind.key("dictionary");
	kind.does_once<work_on_table>();

	constexpr auto by = &self_type::operation;
	TW_SETTING(table_variable, "The variable holding the table. It is made for you if it does not exist yet.");
	TW_SETTING(operation, "What to do with it.");
	TW_SETTING(entry, "The name of the entry, for Set, Get, Has, Erase and Add.")
			.shown_for<by, SET, GET, HAS, ERASE, ADD>();
	TW_SETTING(value,
			"The value Set gives the entry, or the number Add adds to it. Take some away with a negative number.")
			.shown_for<by, SET, ADD>();
	TW_SETTING(value_variable, "Read the value from this variable instead.").shown_for<by, SET, ADD>();
	TW_SETTING(store_in,
			"The variable the answer goes into, for Get, Has, Size, the Keys choices and Add. Add puts the entry's new total there.")
			.shown_for<by, GET, HAS, SIZE, KEYS, ADD, KEYS_BY_VALUE_ASCENDING, KEYS_BY_VALUE_DESCENDING>();
	TW_SETTING(missing_event, "Sent when Get, Has or Erase finds no entry with that name. Empty sends nothing.")
			.shown_for<by, GET, HAS, ERASE>();
	TW_SETTING(remove_at_nothing,
			"For Add, take the entry out when its total reaches 0 or less, so a name whose count has run out is no longer listed or counted. The new total still goes into the variable below.")
			.shown_for<by, ADD>();
}
