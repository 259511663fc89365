/*
 * Fills, clears, reads or sets an OptionButton, and reports the picks made on it while the state
 * runs. On entry start changes the list, then listens for item_selected, then stores the selection
 * as it stands. Later picks go through the same store_pick and also send the event. If no variable
 * and no event is set, nothing is listened to or stored.
 */
#include "controls.hpp"

#include "kind/kind.hpp"

#include <godot_cpp/classes/option_button.hpp>

using namespace godot;

// Indexes into the warnings of _warn_option, so the order of the two lists must match.
enum { NO_NODE, NO_LIST, NO_ITEMS, GOES_NOWHERE, NO_SUCH_ITEM, UNFIT_VARIABLE };

class TWOptionButtonAction : public ActionThatEnds {
	TW_KIND(TWOptionButtonAction, TWMachineAction,
			"Fill, clear, read or set a drop-down list, such as the difficulty in a settings menu. While the state runs, each item the player picks is stored and can send an event.")

	TW_ENUM(Mode, ADD_ITEMS, CLEAR, GET_SELECTED, SELECT)

	NodePath node_path;
	Mode mode = ADD_ITEMS;
	TypedArray<String> items;
	bool clear_first = true;
	int64_t selected = 0;
	StringName store_in;
	StringName store_text_in;
	StringName item_selected_event;

	// One of the three is enough. start listens and stores on this condition, and Get Selected
	// warns without it.
	bool wants_picks() const {
		return !is_empty(store_in) || !is_empty(store_text_in) || !is_empty(item_selected_event);
	}

	String summary_default() const override;
	TypedArray<StringName> optional_names_default() const override {
		return Array::make(StringName("store_in"), StringName("store_text_in"), StringName("item_selected_event"));
	}

	TW_WARNING(_warn_option, TWMachineBase *m, int32_t index, int32_t which, Node *list, const StringName &variable,
			const Variant &now, const Variant &value) {
		static constexpr Warning warnings[] = {
			"Option Button on {machine}: there is no node at {path}. Pick an OptionButton under Node.",
			"Option Button on {machine}: {list} is not an OptionButton, so it has no list of items. Pick an OptionButton under Node.",
			"Option Button on {machine}: Items is empty, so nothing was added to {list}. Type the items to add under Items.",
			"Option Button on {machine}: Get Selected has nowhere to put the item picked on {list}. Pick a variable under Store In or Store Text In, or an Item Selected Event.",
			"Option Button on {machine}: {list} has {count} items, counted from 0, so item {selected} is not one of them. The last is {last}.",
			"Option Button on {machine}: {variable} holds {held}, and the pick is {pick}, so {variable} is left as it was. Store it in a variable of that kind.",
		};
		const OptionButton *options = Object::cast_to<OptionButton>(list);
		const int32_t count = options ? options->get_item_count() : 0;
		// A missing node and an unfit variable are reported without a list. NO_SUCH_ITEM needs a
		// real OptionButton, since its count and last item come from there, and the others need
		// just a node to name.
		if (is_any_of(which, NO_NODE, UNFIT_VARIABLE) || (which == NO_SUCH_ITEM ? options : list)) {
			report_warning(warnings, which, m, index,
					{ { "path", name_in_line(node_path) }, { "list", list }, { "count", count },
							{ "selected", selected }, { "last", count - 1 }, { "variable", variable },
							{ "held", kind_in_words(now) }, { "pick", kind_in_words(value) } });
		}
	}
};

static String items_in_line(const PackedStringArray &items) {
	// Four items are written out in full. Five become the first three \"and 2 more\", so the line
	// never ends in \"1 more\".
	return items.size() <= 4 ? String(", ").join(items)
							 : String(", ").join(items.slice(0, 3)) + vformat(" and %d more", items.size() - 3);
}

String TWOptionButtonAction::summary_default() const {
	const String list = name_in_line(node_path);
	const String stored = String(" and ").join(those_set({ store_in, store_text_in }));
	String line;
	switch (mode) {
		case ADD_ITEMS:
			// Returns at once, so a summary that asks for a setting does not get the part about
			// the event.
			if (items.is_empty()) {
				return vformat("Pick some items to add to %s", list);
			}
			line = vformat(
					"%s %s with %s", clear_first ? "Fill" : "Add to", list, items_in_line(PackedStringArray(items)));
			break;
		case CLEAR:
			line = vformat("Clear %s", list);
			break;
		case GET_SELECTED:
			if (stored.is_empty()) {
				return vformat("Pick a variable for the item picked on %s", list);
			}
			line = vformat("%s = the item picked on %s", stored, list);
			break;
		case SELECT:
			line = selected == -1 ? vformat("Select nothing on %s", list)
								  : vformat("Select item %d on %s", selected, list);
			break;
	}
	return item_selected_event.is_empty() ? line : vformat("%s, a pick sends %s", line, item_selected_event);
}

using OptionWork = Work<TWOptionButtonAction>;

static void warn_of(OptionWork &work, int32_t which, Node *list) {
	TW_WARN(work, _warn_option, which, list);
}

static void store_or_warn(OptionWork &work, const StringName &variable, const Variant &value) {
	// A value that doesn't fit brings a warning and the action goes on, so the number may be
	// stored even when the words are not, or the other way round.
	if (!work.store_fitted(variable, value)) {
		TW_WARN(work, _warn_option, UNFIT_VARIABLE, nullptr, variable, work.variable(variable), value);
	}
}

static void store_pick(OptionWork &work, const OptionButton *list, int64_t picked) {
	const String words =
			picked >= 0 && picked < list->get_item_count() ? list->get_item_text(int32_t(picked)) : String();
	store_or_warn(work, work->store_in, picked);
	store_or_warn(work, work->store_text_in, words);
}

static void change_list(OptionWork &work, OptionButton *list) {
	switch (work->mode) {
		case TWOptionButtonAction::ADD_ITEMS:
			// Clearing comes before the look at Items, so empty Items with clear_first on still
			// empties the list, and then warns.
			if (work->clear_first) {
				list->clear();
			}
			if (work->items.is_empty()) {
				warn_of(work, NO_ITEMS, list);
			}
			for (const String &item : PackedStringArray(work->items)) {
				list->add_item(item);
			}
			break;
		case TWOptionButtonAction::CLEAR:
			list->clear();
			break;
		case TWOptionButtonAction::GET_SELECTED:
			// The list is left as it is in this mode. The reading is done by start, which stores
			// the selection after every mode.
			if (!work->wants_picks()) {
				warn_of(work, GOES_NOWHERE, list);
			}
			break;
		case TWOptionButtonAction::SELECT:
			// With three items, -1 to 2 are accepted and 3 brings the warning, with the selection
			// left unchanged. The check also keeps the number within the range of the cast below.
			if (work->selected < -1 || work->selected >= list->get_item_count()) {
				warn_of(work, NO_SUCH_ITEM, list);
			} else {
				list->select(int32_t(work->selected));
			}
			break;
	}
}

static void start(OptionWork &work) {
	Node *node = work.node(work->node_path);
	OptionButton *list = Object::cast_to<OptionButton>(node);
	if (!list) {
		// A null node means that nothing was found at the path; otherwise a node is there but is
		// no OptionButton.
		return warn_of(work, node ? NO_LIST : NO_NODE, node);
	}
	// Before the listening and the storing, so that the first values stored are those of the
	// changed list.
	change_list(work, list);
	if (!work->wants_picks()) {
		return;
	}
	listen_to_control(work, list, TW_NAME("item_selected"),
			[id = list->get_instance_id()](OptionWork &heard, const LateArguments &arguments) {
				const int64_t picked = whole_part(arguments[0]);
				if (const OptionButton *picked_in = Object::cast_to<OptionButton>(ObjectDB::get_instance(id))) {
					store_pick(heard, picked_in, picked);
				}
				// Stored first and sent afterwards, so whoever reacts to the event finds the new
				// pick in the variables. If the list is gone, nothing is stored but the event is
				// still sent.
				heard.send_from_signal(heard->item_selected_event, picked);
			});
	// The selection on entry is stored without sending the event, which is kept for the signal.
	// With nothing selected, this stores -1 and an empty text.
	store_pick(work, list, list->get_selected());
}

// The exit matters for the signal alone: it ends the listening that start began, so picks made
// after the state is left go unreported.
TW_DESCRIBE(TWOptionButtonAction) {
	kind.does_once<start>();
	kind.exit<stop_listening>();

	TW_SETTING(node_path, "The list. Leave empty for Self, the node this Machine works on.")
			.hint(PROPERTY_HINT_NODE_PATH_VALID_TYPES, "OptionButton");
	TW_SETTING(mode, "What to do with the list. Whichever it is, the item picked is stored afterwards.");
	TW_SETTING(items, "The items to add, in their order.").shown_for<&self_type::mode, ADD_ITEMS>();
	TW_SETTING(clear_first, "Take out the items that the list has first.").shown_for<&self_type::mode, ADD_ITEMS>();
	TW_SETTING(selected, "The item to select, counting from 0. -1 selects nothing.")
			.range("-1,100,1,or_greater,hide_slider")
			.shown_for<&self_type::mode, SELECT>();
	TW_SETTING(store_in,
			"The variable the number of the item picked goes into, counting from 0, and -1 for none. Empty stores nothing.");
	TW_SETTING(store_text_in, "The String variable the words of the item picked go into. Empty stores nothing.");
	TW_SETTING(item_selected_event, "Sent with the item's number when the player picks one. Empty sends nothing.");
}
