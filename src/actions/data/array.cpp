/*
 * Runs one chosen operation on a list held in a variable. work_on_list reads the variable and
 * hands the list to look(), for operations that only answer, or to change(), for those that alter
 * it. Changes are made on a copy that is stored back at the end, so others who hold the old list
 * don't see it move under them. Both functions return whether the item or place was there, and if
 * not, the empty event is sent after everything is stored.
 */
#include "base/lists.hpp"
#include "kind/kind.hpp"
#include "machine/global_value.hpp"
#include "toolbox/variables/shared.hpp"

#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

using namespace godot;

class TWArrayAction : public TWMachineAction {
	TW_KIND(TWArrayAction, TWMachineAction,
			"Work with a list held in a variable. You can add to it, put an item in at a place or change the one there, read an item, find where one is, count it, take one at random, put it in order, shuffle it, turn it round, add a whole other list to it, move an item from it to another list, make it a given length, or empty it. A list is how a machine remembers several things, such as the doors it has opened, the enemies in the room, a set of spawn points to choose from or a deck of cards.")

	TW_ENUM(Operation, APPEND, ERASE, GET, SIZE, PICK_RANDOM, CLEAR, HAS, INSERT, SET, REMOVE_AT, FIND, SORT,
			SORT_DESCENDING, SHUFFLE, APPEND_ARRAY, MOVE_ITEM, RESIZE, REVERSE)

	StringName list_variable = "list";
	Operation operation = APPEND;
	Variant item;
	StringName item_variable;
	int64_t index = 0;
	StringName other_array_variable;
	StringName store_moved_item_in;
	int64_t new_size = 0;
	StringName store_in;
	StringName empty_event;

	String summary_default() const override;

	// Decides between look() and change(). An operation added here needs its own case in look(),
	// whose default treats it as Find, and a place in the shown_for list of store_in.
	bool only_looks() const { return is_any_of(operation, GET, SIZE, PICK_RANDOM, HAS, FIND); }
	// An event tells something too.
	bool loses_answer() const {
		// Has with no variable but with an event still tells whether the item is there. Size never
		// sends the event, so without a variable its answer is lost in any case.
		return only_looks() && is_empty(store_in) && (operation == SIZE || is_empty(empty_event));
	}

	TW_WARNING(_warn_not_a_list, TWMachineBase *m, int32_t action_index, const Variant &held) {
		report_warning(
				"Array on {machine}: {list} held {held}, not a list, so it was started again as an empty list. Make {list} an Array in the Variables tab.",
				m, action_index, { { "list", list_variable }, { "held", kind_in_words(held) } });
	}
	TW_WARNING(_warn_answer_lost, TWMachineBase *m, int32_t action_index) {
		if (const String label = label_of(text_of_enum(operation), operation); !label.is_empty()) {
			report_warning(
					"Array on {machine}: {operation} has an answer and nowhere to put it, so it was lost. Pick a variable under Store In.",
					m, action_index, { { "operation", label } });
		}
	}
	TW_WARNING(_warn_no_other_list, TWMachineBase *m, int32_t action_index, const Variant &other) {
		report_warning(
				"Array on {machine}: Append Array adds another list's items, and {why}, so nothing was added. Pick a variable holding an Array under Other Array Variable.",
				m, action_index,
				{ { "why",
						other_array_variable.is_empty()
								? String("none is picked")
								: vformat("%s holds %s", other_array_variable, kind_in_words(other)) } });
	}
	TW_WARNING(_warn_nowhere_to_move, TWMachineBase *m, int32_t action_index) {
		report_warning(
				"Array on {machine}: Move Item has nowhere to put the item, so it was left where it was. Pick the list it goes to under Store Moved Item In.",
				m, action_index);
	}
	TW_WARNING(_warn_move_not_a_list, TWMachineBase *m, int32_t action_index, const Variant &there) {
		report_warning(
				"Array on {machine}: Move Item puts the item on the end of a list, and {variable} holds {held}, so it was left where it was. Pick a variable holding an Array under Store Moved Item In.",
				m, action_index, { { "variable", store_moved_item_in }, { "held", kind_in_words(there) } });
	}
	TW_WARNING(_warn_negative_size, TWMachineBase *m, int32_t action_index) {
		report_warning(
				"Array on {machine}: a list cannot be {size} items long, so it was emptied. Give New Size 0 or more.",
				m, action_index, { { "size", new_size } });
	}
};

String TWArrayAction::summary_default() const {
	// Indexed by operation, so the lines must stay in the order of the Operation enum.
	static constexpr const char *lines[] = { "Add {it} to {list}", "Remove {it} from {list}",
		"{answer} = item {index} of {list}", "{answer} = number of {list}", "{answer} = one of {list} at random",
		"Empty {list}", "{answer} = does {list} have {it}", "Put {it} into {list} at {index}",
		"Change item {index} of {list} to {it}", "Remove item {index} from {list}",
		"{answer} = where {it} is in {list}", "Sort {list}, smallest first", "Sort {list}, largest first",
		"Shuffle {list}", "Add every item of {other} to {list}", "Move item {index} of {list} to {there}",
		"Make {list} {size} long", "Reverse {list}" };
	const String it = !item_variable.is_empty() ? vformat("[%s]", item_variable)
			: item.get_type() == Variant::NIL	? String("it")
												: said(item);
	return line_for(operation, lines,
			{ { "it", it }, { "list", list_variable }, { "answer", store_in }, { "index", index },
					{ "other", name_or(other_array_variable) }, { "there", name_or(store_moved_item_in) },
					{ "size", new_size } },
			GET);
}

// Gives the first match, or -1, which Find stores as its answer.
static int64_t find_item(const Array &list, const Variant &item) {
	for (int64_t i = 0; i < list.size(); i++) {
		if (same_value(list[i], item)) {
			return i;
		}
	}
	return -1;
}

// Numbers first, then the rest as a person sorts texts.
static bool list_order(const Variant &a, const Variant &b) {
	if (is_int_or_float(a) != is_int_or_float(b)) {
		return is_int_or_float(a);
	}
	// Whole numbers and fractions are compared together as doubles. So "a10", 3, "a2" and 2.5 sort
	// as 2.5, 3, "a2", "a10".
	return is_int_or_float(a) ? double(a) < double(b) : a.stringify().naturalnocasecmp_to(b.stringify()) < 0;
}

// Whoever else holds the variable's list keeps it as it was.
static Variant copy_of_list(const Variant &held) {
	// The copy is shallow: lists and objects inside it are still shared with the old one. Anything
	// that is not a list gives a new empty one.
	return held.get_type() == Variant::ARRAY ? held.duplicate() : Variant(Array());
}

// A variable that holds nothing yet is no mistake, so it becomes an empty list without a warning.
static bool is_no_list(const Variant &held) {
	return held.get_type() != Variant::ARRAY && !holds_nothing(held);
}

// Asked before anything is taken out, because move_item removes the item first and would otherwise
// lose it.
static bool has_somewhere_to_move(const Work<TWArrayAction> &work) {
	if (is_empty(work->store_moved_item_in)) {
		TW_WARN(work, _warn_nowhere_to_move);
		return false;
	}
	const Variant there = work.variable(work->store_moved_item_in);
	// When the item goes back to the same variable, what is held there doesn't matter, as
	// work_on_list has already dealt with it.
	if (is_no_list(there) && !is_same(work->store_moved_item_in, work->list_variable)) {
		TW_WARN(work, _warn_move_not_a_list, there);
		return false;
	}
	return true;
}

static bool takes(const Array &list, const Variant &item) {
	const Object *object = object_in(item);
	// Without an object on both sides, comparing the built-in types is enough. A plain list takes
	// anything.
	if (!object || list.get_typed_builtin() != Variant::OBJECT) {
		return !list.is_typed() || item.get_type() == list.get_typed_builtin();
	}
	const Object *wanted = object_in(list.get_typed_script());
	Ref<Script> script = object->get_script();
	// Climbs from the object's script to its base scripts until it meets the wanted one. If the
	// list asks for no script, wanted is null and the climb ends at null as well, which counts as
	// a match.
	while (script.is_valid() && script.ptr() != wanted) {
		script = script->get_base_script();
	}
	return object->is_class(list.get_typed_class_name()) && script.ptr() == wanted;
}

// A list may be made for one kind of value, and refuses any other. So that no item is lost, one that is as good in that
// kind goes in as such, and for any other the list becomes a plain one.
static Variant fitted_into(Array &r_list, const Variant &item) {
	if (takes(r_list, item)) {
		return item;
	}
	// In a list of int, 2.5 would turn into 2, which is not the same value, so the list becomes a
	// plain one and keeps 2.5.
	const Variant alike = UtilityFunctions::type_convert(item, r_list.get_typed_builtin());
	if (!object_in(item) && same_value(alike, item)) {
		return alike;
	}
	Array plain;
	plain.append_array(r_list);
	// Replaces the caller's list as well, so the caller has to put the returned item into r_list
	// and not into an Array it kept from before.
	r_list = plain;
	return item;
}

static void move_item(const Work<TWArrayAction> &work, Array &list, int64_t place) {
	const Variant moved = list.pop_at(place);
	// Storing it separately would be undone when work_on_list stores its own copy. Moving place 0
	// of [A, B, C] this way gives [B, C, A].
	if (is_same(work->store_moved_item_in, work->list_variable)) {
		return list.push_back(moved);
	}
	Variant there = copy_of_list(work.variable(work->store_moved_item_in));
	// list_in refers to the list inside there, so the item lands in the right one even if
	// fitted_into has just swapped it for a plain list.
	list_in(there).push_back(fitted_into(list_in(there), moved));
	work.store(work->store_moved_item_in, there);
}

static void append_other(const Work<TWArrayAction> &work, Array &list) {
	const Variant other = work.variable(work->other_array_variable);
	if (other.get_type() != Variant::ARRAY) {
		return TW_WARN(work, _warn_no_other_list, other);
	}
	// If the other variable is this same list, these are the items of the old one and not of the
	// copy being added to. So [1, 2] becomes [1, 2, 1, 2] and the loop ends.
	const Array items = other;
	for (const Variant &item : items) {
		list.push_back(fitted_into(list, item));
	}
}

static void resize(const Work<TWArrayAction> &work, Array &list) {
	// Gigabytes: the system would end the game before the engine could refuse.
	constexpr int64_t longest = 100'000'000;
	const int64_t size = work->new_size;
	// Returns with the list at its old length.
	ERR_FAIL_COND_MSG(size > longest, vformat("No list can be %d items long.", size));
	if (size < 0) {
		TW_WARN(work, _warn_negative_size);
	}
	list.resize(MAX(size, int64_t(0)));
}

// The engine copies all items when a list is written that shares them with another, so the variable lets go of the one
// it held beforehand. Whoever is told of the write compares the two, and has to find the old one there.
static void take_place_of_held(const Work<TWArrayAction> &work, const Variant &list) {
	// So many are copied sooner than this is found out.
	constexpr int64_t few = 50;
	const StringName &name = work->list_variable;
	// A shared variable's followers are known to its GlobalValue, and those of the machine's own
	// variable to the machine.
	const bool is_followed =
			shares(work.machine, name) ? GlobalValue::of(name).is_followed() : work.machine->_core_watches(name);
	if (list_in(list).size() > few && !is_followed) {
		// From here the variable and the caller hold the same list, so the change that follows is
		// made in place.
		work.store(work->list_variable, list);
	}
}

// Counted from the end when it is below 0. Nothing past either end.
static std::optional<int64_t> place_in(const Array &list, int64_t index) {
	// In a list of 3, -1 is place 2 and -3 is place 0, while -4 and 3 are nothing.
	const int64_t size = list.size();
	const int64_t place = index < 0 ? index + size : index;
	return place >= 0 && place < size ? std::optional(place) : std::nullopt;
}

// Both are false when the item or the place isn't there.

static bool look(const Work<TWArrayAction> &work, const Array &list) {
	switch (work->operation) {
		case TWArrayAction::SIZE:
			work.store(work->store_in, list.size());
			return true;
		case TWArrayAction::GET: {
			const std::optional<int64_t> place = place_in(list, work->index);
			if (place) {
				// When there is no such place, store_in keeps what it had.
				work.store(work->store_in, list[*place]);
			}
			return place.has_value();
		}
		case TWArrayAction::PICK_RANDOM: {
			const bool has_items = !list.is_empty();
			if (has_items) {
				work.store(work->store_in, list.pick_random());
			}
			return has_items;
		}
		default: {
			// Has and Find store an answer even when the item is missing, false or -1, and the
			// event is sent as well.
			const int64_t found = find_item(list, work.value(work->item, work->item_variable));
			work.store(work->store_in, work->operation == TWArrayAction::HAS ? Variant(found >= 0) : Variant(found));
			return found >= 0;
		}
	}
}

static bool change(const Work<TWArrayAction> &work, Variant &r_held) {
	using Does = TWArrayAction;
	Array &list = list_in(r_held);
	const Does::Operation operation = work->operation;
	const std::optional<int64_t> place = place_in(list, work->index);
	// Leaves before anything is changed. Insert is not among these because it moves its index into
	// range itself.
	if (!place && is_any_of(operation, Does::SET, Does::REMOVE_AT, Does::MOVE_ITEM)) {
		return false;
	}
	// Read before the variable is written below. If the item comes from the list's own variable,
	// it is then the old list and not the one it is being put into.
	const Variant given = work.value(work->item, work->item_variable);
	// Only for operations that put the item in. Fitting it for Erase could turn a typed list into
	// a plain one just by searching. It also has to come before take_place_of_held, since it may
	// replace the list.
	const Variant item = is_any_of(operation, Does::APPEND, Does::INSERT, Does::SET) ? fitted_into(list, given) : given;
	// Append Array must stay out of this: when it adds a list to itself, it has to find the old
	// list in the variable.
	if (is_any_of(operation, Does::APPEND, Does::INSERT, Does::SET, Does::REMOVE_AT)) {
		take_place_of_held(work, r_held);
	}
	switch (operation) {
		case Does::APPEND:
			list.push_back(item);
			break;
		case Does::ERASE:
			// Removes the first match only. Finding none still counts as done, so Erase never
			// sends the empty event.
			if (const int64_t found = find_item(list, item); found >= 0) {
				list.remove_at(found);
			}
			break;
		case Does::CLEAR:
			list.clear();
			break;
		case Does::INSERT: {
			// -1 is after the last.
			const int64_t size = list.size();
			// In a list of 3, -1 gives 3, the end, and -2 gives 2, just before the last item. -9
			// is held to 0 and 7 to 3.
			list.insert(CLAMP(work->index < 0 ? work->index + size + 1 : work->index, int64_t(0), size), item);
			break;
		}
		case Does::SET:
			list.set(*place, item);
			break;
		case Does::REMOVE_AT:
			list.remove_at(*place);
			break;
		case Does::SORT:
			list.sort_custom(callable_mp_static(&list_order));
			break;
		case Does::SORT_DESCENDING:
			list.sort_custom(callable_mp_static(&list_order));
			// The whole order is turned round, so texts come first, from last to first, and then
			// the numbers from the largest down.
			list.reverse();
			break;
		case Does::SHUFFLE:
			list.shuffle();
			break;
		case Does::APPEND_ARRAY:
			append_other(work, list);
			break;
		case Does::MOVE_ITEM:
			move_item(work, list, *place);
			break;
		case Does::RESIZE:
			resize(work, list);
			break;
		case Does::REVERSE:
			list.reverse();
			break;
		default:
			break;
	}
	return true;
}

static void work_on_list(Work<TWArrayAction> &work) {
	Variant held = work.variable(work->list_variable);
	// Only warns. The work goes on with the empty list that copy_of_list makes below.
	if (is_no_list(held)) {
		TW_WARN(work, _warn_not_a_list, held);
	}
	if (work->loses_answer()) {
		TW_WARN(work, _warn_answer_lost);
	}
	if (work->operation == TWArrayAction::MOVE_ITEM && !has_somewhere_to_move(work)) {
		return;
	}
	// An answer that is to take the list's own place doesn't get it.
	const bool stays =
			work->only_looks() && held.get_type() == Variant::ARRAY && !is_same(work->store_in, work->list_variable);
	// A list that is only looked at is read where it is, with no copy and no write. In all other
	// cases the variable gets a list at the end, even if it held nothing and was only asked for
	// its size.
	if (!stays) {
		held = copy_of_list(held);
	}
	const bool was_there = work->only_looks() ? look(work, list_in(held)) : change(work, held);
	if (!stays) {
		// Before the event: the state that it leads to may put something else into the variable.
		work.store(work->list_variable, held);
	}
	if (!was_there) {
		work.send(work->empty_event);
	}
}

TW_DESCRIBE(TWArrayAction) {
	kind.script("list");
	kind.key("array");
	kind.does_once<work_on_list>();

	constexpr auto by = &self_type::operation;
	TW_SETTING(list_variable, "The variable holding the list. It is made for you if it does not exist yet.");
	TW_SETTING(operation, "What to do with it.");
	TW_SETTING(item, "The item for Append, Erase, Has, Insert, Set and Find.")
			.shown_for<by, APPEND, ERASE, HAS, INSERT, SET, FIND>();
	TW_SETTING(item_variable, "Read the item from this variable instead.")
			.shown_for<by, APPEND, ERASE, HAS, INSERT, SET, FIND>();
	TW_SETTING(index,
			"The place, counting from 0, for Get, Insert, Set, Remove At and Move Item. Negative counts back from the end, so -1 is the last. Past either end finds nothing, except that Insert one past the last puts the item on the end.")
			.shown_for<by, GET, INSERT, SET, REMOVE_AT, MOVE_ITEM>();
	TW_SETTING(other_array_variable,
			"For Append Array, the variable holding the other list, whose items are all put on the end of this one. It is left as it is.")
			.shown_for<by, APPEND_ARRAY>();
	TW_SETTING(store_moved_item_in,
			"For Move Item, the variable holding the list the item is put on the end of, such as the hand a card is dealt into. It is made for you if it does not exist yet.")
			.shown_for<by, MOVE_ITEM>();
	TW_SETTING(new_size,
			"For Resize, how many items the list is to hold. New places on the end stay empty until something is put there.")
			.range("0,100,1,or_greater,hide_slider")
			.shown_for<by, RESIZE>();
	TW_SETTING(store_in,
			"The variable the answer goes into, for Get, Size, Pick Random, Has and Find. Find gives -1 when the item is not there.")
			.shown_for<by, GET, SIZE, PICK_RANDOM, HAS, FIND>();
	// Shown for just those operations that can report something missing, which are the ones where
	// look() or change() can return false.
	TW_SETTING(empty_event,
			"Sent when the item or the place is not there. That means Get, Set, Remove At or Move Item past either end, Pick Random on an empty list, or Has or Find without the item. Empty sends nothing.")
			.shown_for<by, GET, PICK_RANDOM, HAS, SET, REMOVE_AT, FIND, MOVE_ITEM>();
}
