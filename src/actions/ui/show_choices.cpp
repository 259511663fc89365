/*
 * Asks the player a question with buttons in a box and reports the answer. offer fills in the
 * words, clears the box, adds the buttons and then listens; a press runs pick, which stores the
 * answer, sends its events and finishes. The buttons, the memory of the action and the press
 * handlers share one Array, and emptying it is what makes later presses count for nothing. A
 * second list, shared by all questions, remembers who had the keyboard focus, so that it can go
 * back once the buttons are removed. Leaving the state runs withdraw, which takes down whatever
 * still stands.
 */
#include "controls.hpp"

#include "kind/kind.hpp"
#include "toolbox/input/input.hpp"
#include "toolbox/nodes/add_child.hpp"
#include "toolbox/nodes/pause.hpp"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/h_box_container.hpp>
#include <godot_cpp/classes/v_box_container.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <algorithm>
#include <vector>

using namespace godot;

// In the order of the texts in _warn_choices, which gets one of these as which.
enum { NO_BOX, NO_ANSWERS, NO_LIST };

class TWShowChoicesAction : public TWMachineAction {
	TW_KIND(TWShowChoicesAction, TWMachineAction,
			"Put a button on the screen for each answer the player can choose, and send the event that goes with the one picked, such as \"Help the stranger\" or \"Walk on\", \"Buy\", \"Sell\" or \"Leave\". The buttons go into a box you provide, such as a VBoxContainer in the dialogue panel, so they look however you make them look, and they are taken away again once one is picked. The first is ready for the keyboard or a gamepad, so every kind of player can choose. The answers can also come from an Array variable, for choices only known while the game runs, such as the saves there are, the games opened lately, or what is in an inventory.")

	NodePath box_path;
	TypedArray<String> choices;
	// Matched to choices by place. It may be shorter than the answers, and pick() checks for that.
	TypedArray<StringName> events;
	StringName list_variable;
	StringName any_answer_event;
	StringName store_choice_in;
	StringName store_words_in;
	bool clear_the_box = true;
	String row_button;
	StringName row_button_event;

	// An Array is handed on by reference, so clearing it in one holder clears it for all.
	struct Memory {
		// The buttons hold the same list.
		Array buttons;
	};

	String summary_default() const override {
		if (!list_variable.is_empty()) {
			return vformat("Choose one of %s", list_variable);
		}
		return choices.is_empty() ? String("Pick the answers to offer")
								  : vformat("Choose: %s", String(" / ").join(PackedStringArray(choices)));
	}
	PackedStringArray events_sent_default() const override { return those_set(PackedStringArray(events)); }

	TW_WARNING(_warn_choices, TWMachineBase *m, int32_t index, int32_t which, const Variant &held) {
		static constexpr Warning warnings[] = {
			"Show Choices on {machine}: there is no node at {path} to put the answer buttons in, so none are shown. Pick a VBoxContainer or an HBoxContainer under Box.",
			"Show Choices on {machine} has no answers to offer, so no buttons are shown. Type them under Choices, or pick an Array variable under List Variable.",
			"Show Choices on {machine}: {variable} holds {held}, not an Array, so no buttons are shown. Pick an Array variable under List Variable.",
		};
		report_warning(warnings, which, m, index,
				{ { "path", name_in_line(box_path) }, { "variable", list_variable }, { "held", kind_in_words(held) } });
	}
};

using ChoiceWork = Work<TWShowChoicesAction>;

// Tells a row made by new_answer from the game's own containers, for clear_box and for
// remove_buttons.
static const StringName &row_mark() {
	return TW_NAME("tarnwick_choice_row");
}

static String filled_in(const ChoiceWork &work, Node *box, const String &typed) {
	return fill_in(to_fill_in(box, typed), work.machine, box);
}

static PackedStringArray answers_to_offer(ChoiceWork &work, Node *box) {
	PackedStringArray answers;
	if (is_empty(work->list_variable)) {
		for (const String &typed : PackedStringArray(work->choices)) {
			answers.push_back(filled_in(work, box, typed));
		}
		if (answers.is_empty()) {
			TW_WARN(work, _warn_choices, NO_ANSWERS);
		}
		return answers;
	}
	const Variant held = work.variable(work->list_variable);
	// An empty Array is no mistake and gets no warning. It leads to no buttons, and offer() then
	// finishes.
	if (held.get_type() != Variant::ARRAY) {
		TW_WARN(work, _warn_choices, NO_LIST, held);
		return answers;
	}
	const Array list = held;
	for (int64_t i = 0; i < list.size(); i++) {
		// Items of a list don't go through filled_in, unlike the typed answers above.
		answers.push_back(shown_as(list[i], String()));
	}
	return answers;
}

// The second parameter lets late_call use the same function. A direct call leaves it out.
static void leave_parent(Node *node, const LateArguments & = LateArguments(nullptr, 0)) {
	if (Node *parent = node->get_parent()) {
		parent->remove_child(node);
	}
}

// The old buttons go before the new ones come, which take their names. A box that is getting ready lets no child go
// yet, and takes none.
static void clear_box(ChoiceWork &work, Node *box) {
	const bool is_busy = may_be_busy(work.machine, box);
	// This is a list of its own, so taking children out of the box doesn't shift the loop.
	const Array children = box->get_children();
	for (int64_t i = 0; i < children.size() && work.still_here(); i++) {
		Node *child = as_node(children[i]);
		const bool is_an_answer = child && (Object::cast_to<BaseButton>(child) || child->has_meta(row_mark()));
		// A button that has this machine somewhere below it stays, as freeing it would free the
		// machine too.
		if (!is_an_answer || child->is_ancestor_of(work.machine)) {
			continue;
		}
		// The child lives on until the frame ends, so it also has to leave the box below to make
		// its name and its place free.
		child->queue_free();
		if (is_busy) {
			late_call(child, "Show Choices", leave_parent).call_deferred();
		} else {
			leave_parent(child);
		}
	}
}

// Who had the keyboard when an answer took it. Questions may end in any order, so they share the list. One that has
// ended stays in it as long as a later one is open.
struct Taken {
	HeldNode from;
	HeldNode by;
};
// The latest comes last.
static std::vector<Taken> taken;

// A control that is hidden or waits to be freed counts as none, since giving it the focus would be
// of no use.
static Control *as_shown(Node *node) {
	Control *control = as_class<Control>(node);
	return control && control->is_visible_in_tree() && !control->is_queued_for_deletion() ? control : nullptr;
}

static void take_keyboard(Button *button, const LateArguments &) {
	// The call comes deferred, and the question may have been answered or withdrawn by then.
	if (!button->is_inside_tree() || button->is_queued_for_deletion()) {
		return;
	}
	// Has to be read before grab_focus, which makes the button itself the owner.
	if (const Control *owner = as_shown(button->get_viewport()->gui_get_focus_owner())) {
		taken.push_back({ HeldNode(owner), HeldNode(button) });
	}
	button->grab_focus();
}

// Unless somebody else has it by now, or the question had taken it from nobody.
static void give_keyboard_back() {
	// A question is over once the button that took the focus is gone or on its way out.
	const auto is_over = [](const Taken &one) { return !one.by.get() || is_being_removed(one.by.get()); };
	if (std::none_of(taken.begin(), taken.end(), is_over)) {
		return;
	}
	const auto is_shown = [](const Taken &one) { return as_shown(one.from.get()); };
	// Searches from the latest back to the first owner that can still be seen. Say a menu had the
	// focus, question A took it, and question B took it from a button of A. When both are over,
	// A's button no longer counts and the menu gets the focus.
	const auto last = std::find_if(taken.rbegin(), taken.rend(), is_shown);
	// Fetched before the loop below, which may drop the entry it comes from.
	Control *owner = last == taken.rend() ? nullptr : as_shown(last->from.get());
	// Stops at the first question that is still open. An ended one before it must stay, as it may
	// hold the only owner left to return to when the open one ends.
	while (!taken.empty() && is_over(taken.back())) {
		taken.pop_back();
	}
	if (owner && !as_shown(owner->get_viewport()->gui_get_focus_owner())) {
		owner->grab_focus();
	}
}

static void remove_buttons(const Array &buttons) {
	for (int64_t i = 0; i < buttons.size(); i++) {
		if (Node *button = as_node(buttons[i])) {
			// An answer with a row goes as a whole, which takes its small button along. Without a
			// row, the parent is the box and has to stay.
			Node *parent = button->get_parent();
			(parent && parent->has_meta(row_mark()) ? parent : button)->queue_free();
		}
	}
	// After a pick the list is empty, so the exit that follows doesn't hand the focus back a
	// second time.
	if (!buttons.is_empty()) {
		callable_mp_static(&give_keyboard_back).call_deferred();
	}
}

// All buttons of a question share the list of them. They stand until the frame ends, but the first press empties it.
static void pick(ChoiceWork &work, Array buttons, int64_t answer, bool by_row_button) {
	// Once the first press has emptied the list, even answer 0 is turned away, as 0 is not below a
	// size of 0.
	if (answer >= buttons.size()) {
		return;
	}
	// Looked up in the list and not taken from the press, so that a row button reading Delete
	// stores the words of its answer and not its own.
	const Button *button = Object::cast_to<Button>(object_in(buttons[answer]));
	const String words = button ? button->get_text() : String();
	remove_buttons(buttons);
	// Empties the list in the action's memory and in every other button's handler too.
	buttons.clear();
	stop_listening(work);
	use_up_presses(work.tree());

	// Stored before any event goes out, so that whoever hears one can read the answer. Places
	// count from 0 and the stored number from 1, so the third button has answer 2 and stores 3.
	work.store(work->store_choice_in, answer + 1);
	work.store(work->store_words_in, words);
	if (by_row_button) {
		// A row button sends this in place of both the answer's own event and any_answer_event.
		work.announce(work->row_button_event);
	} else {
		// With two events and three answers, the third has answer 2, which is not below 2, so an
		// empty name is announced.
		work.announce(answer < work->events.size() ? StringName(work->events[answer]) : StringName());
		work.send(work->any_answer_event);
	}
	work.finish();
}

static Button *new_button(
		ChoiceWork &work, const String &words, const Array &buttons, int64_t answer, bool is_row_button) {
	Button *button = memnew(Button);
	button->set_name(is_row_button ? String("RowButton") : vformat("Choice%d", answer + 1));
	button->set_text(words);
	// The handler keeps a copy of the Array that still refers to the shared list. So it doesn't
	// matter that the list isn't complete yet when the button is made.
	button->connect(TW_NAME("pressed"), work.later("Show Choices", [=](ChoiceWork &pressed, const LateArguments &) {
		pick(pressed, buttons, answer, is_row_button);
	}));
	return button;
}

// What goes into the box for one more answer: its button, or a row of that and the small one.
static Control *new_answer(ChoiceWork &work, const String &words, Array &buttons, bool wraps) {
	// Read before the push below, so the first answer gets 0 and its button is called Choice1.
	const int64_t answer = buttons.size();
	Button *button = new_button(work, words, buttons, answer, false);
	buttons.push_back(button);
	if (wraps) {
		button->set_autowrap_mode(TextServer::AUTOWRAP_WORD_SMART);
	}
	if (work->row_button.is_empty()) {
		return button;
	}
	HBoxContainer *row = memnew(HBoxContainer);
	row->set_name(vformat("Choice%dRow", answer + 1));
	row->set_meta(row_mark(), true);
	// Gives the answer all the width that the small button leaves over.
	button->set_h_size_flags(Control::SIZE_EXPAND_FILL);
	row->add_child(button);
	// Not added to buttons, where the place of a button has to equal the number of its answer.
	row->add_child(new_button(work, work->row_button, buttons, answer, true));
	return row;
}

// An answer wraps where the box has a width. In one that is only as wide as what it holds it would shrink to a letter.
//
// Containers pass a width on one by one, each in a deferred call, so this lets as many go first as may lie around the
// box.
static void unwrap_if_squeezed(Node *box, const Array &buttons, int containers) {
	// Each round defers the next with one less, from 32 down to 0, and only the last one measures.
	if (containers > 0) {
		late_call(box, "Show Choices: laid out", [=](Node *later_box, const LateArguments &) {
			unwrap_if_squeezed(later_box, buttons, containers - 1);
		}).call_deferred();
		return;
	}
	constexpr real_t least_to_read = 80;
	// If the question was answered in the meantime, the shared list is empty and nothing is done.
	for (int64_t i = 0; i < buttons.size(); i++) {
		Button *button = Object::cast_to<Button>(object_in(buttons[i]));
		if (button && button->get_size().x < least_to_read) {
			button->set_autowrap_mode(TextServer::AUTOWRAP_OFF);
		}
	}
}

// The box has gone, or another question has cleared it.
static void end_unanswered(ChoiceWork &work) {
	// Ends without an event and without storing a choice, which sets it apart from pick().
	stop_listening(work);
	remove_buttons(work.own().buttons);
	work.finish();
}

// Those without {holes} see to it themselves.
static void reword(ChoiceWork &work) {
	Node *box = work.node(work->box_path);
	const Array buttons = work.own().buttons;
	// Empty when the answers come from a list variable, so the loop below ends at once and leaves
	// their words alone.
	const PackedStringArray typed =
			work->list_variable.is_empty() ? PackedStringArray(work->choices) : PackedStringArray();
	for (int64_t i = 0; box && i < MIN(typed.size(), buttons.size()); i++) {
		Button *button = Object::cast_to<Button>(object_in(buttons[i]));
		if (button && typed[i].contains("{")) {
			button->set_text(filled_in(work, box, typed[i]));
		}
	}
}

static void offer(ChoiceWork &work) {
	Node *box = work.node(work->box_path);
	if (!box) {
		return TW_GIVE_UP(work, _warn_choices, NO_BOX);
	}
	// Clearing the box and adding to it can set off code that frees it, and then only the id may
	// be used to ask.
	const uint64_t box_id = box->get_instance_id();
	const bool wraps = Object::cast_to<VBoxContainer>(box);
	addon::input.call(TW_NAME("let_pads_accept"));
	let_answer_in_pause(work.machine, box);
	const PackedStringArray answers = answers_to_offer(work, box);
	// Happens even when there are no answers, so the buttons of the last question go in any case.
	if (work->clear_the_box) {
		clear_box(work, box);
	}
	Array buttons = TypedArray<Button>();
	// Stored while still empty. If adding a button ends the state halfway, withdraw finds those
	// made so far through the shared list.
	work.own().buttons = buttons;
	for (int64_t i = 0; i < answers.size() && work.still_here() && ObjectDB::get_instance(box_id); i++) {
		add_child_safely(work.machine, box, new_answer(work, answers[i], buttons, wraps), [](Control *) {});
	}
	if (Button *first = buttons.is_empty() ? nullptr : Object::cast_to<Button>(object_in(buttons[0]))) {
		// By then those that had to wait for the box have joined it too.
		late_call(first, "Show Choices", take_keyboard).call_deferred();
		if (wraps && ObjectDB::get_instance(box_id)) {
			constexpr int most_containers = 32;
			unwrap_if_squeezed(box, buttons, most_containers);
		}
		if (work.still_here()) {
			// Only while the state is still on. If it was left during the loop, its exit has
			// passed and wouldn't stop this listening.
			while_asking(work, buttons, "Show Choices", reword, end_unanswered);
		}
	} else {
		work.finish();
	}
}

// Also runs when the state is left after a pick, and then finds an empty list with nothing to
// remove.
static void withdraw(ChoiceWork &work) {
	stop_listening(work);
	remove_buttons(work.own().buttons);
}

TW_DESCRIBE(TWShowChoicesAction) {
	kind.enter<offer>();
	kind.exit<withdraw>();

	TW_SETTING(box_path,
			"The box the buttons go into, a VBoxContainer or HBoxContainer in your dialogue panel. Leave empty for Self.");
	TW_SETTING(
			choices, "The answers, one to a row, in the order the buttons appear. {name} drops a variable's value in.");
	TW_SETTING(events, "The event each answer sends, in the same order as the answers.");
	TW_SETTING(list_variable,
			"Take the answers from this Array variable. The rows above are then ignored. One button for each item in it, in its order. An empty list shows no buttons and the state completes at once.");
	TW_SETTING(any_answer_event,
			"Sent whichever answer is picked, as well as its own event, unless that event has already moved the machine on. With answers from a list, this is the one to wait for.");
	TW_SETTING(store_choice_in,
			"The variable the number of the answer picked goes into, counting from 1. Empty stores nothing.");
	TW_SETTING(store_words_in, "The String variable the words of the answer picked go into. Empty stores nothing.");
	TW_SETTING(clear_the_box,
			"Take away any buttons already in the box before putting these in, such as the last question's answers. Anything else in the box, and this Machine if it sits there, stays.");
	TW_SETTING(row_button,
			"Words for a small button at the end of each answer's row, such as Delete, Sell or Drop. Pressing it stores the answer as picking it would and sends Row Button Event in place of the answer's own events. Empty puts no button there.");
	TW_SETTING(row_button_event,
			"Sent when a row's own button is pressed. Which answer it was goes into Store Choice In and Store Words In.");
}
