/*
 * Picks the first number out of a text and stores it in a number variable. read_number() checks
 * the variable, has first_number_in() search the text, and then either stores the number or
 * reports that there was none. What the last look found is remembered, so a state that runs on
 * does not report the same failure over and over.
 */
#include "pattern.hpp"

#include "kind/kind.hpp"

using namespace godot;

class TWStringToNumberAction : public TWMachineAction {
	TW_KIND(TWStringToNumberAction, TWMachineAction,
			"Read the first number out of a text, such as the 12 in what a player typed as 12 coins, into a float or int variable.")

	String text;
	StringName store_in = "number";
	StringName not_a_number_event;

	struct Memory {
		// Empty until the first look, which tells "not looked yet" apart from "found one" and
		// "found none".
		std::optional<bool> found_none;
	};

	String summary_default() const override {
		return vformat("%s = the number in %s%s", store_in, is_typed_in("text") ? vformat("\"%s\"", text) : text,
				not_a_number_event.is_empty() ? String() : vformat(", else send %s", not_a_number_event));
	}

	TW_PLAIN_WARNING(_warn_no_number_store,
			"String To Number on {machine} has no variable to put the number in. Pick one under Store In.")
	TW_PLAIN_WARNING_OF(_warn_store_not_a_number, const Variant &now,
			"String To Number on {machine}: {variable} holds {held}, and a number goes into a float or an int, so it was not changed. Store it in a float or int variable.",
			{ "variable", store_in }, { "held", kind_in_words(now) })
	TW_PLAIN_WARNING(_warn_no_number,
			"String To Number on {machine}: \"{text}\" holds no number, so {variable} was left as it was. Give Not A Number Event an event to act on it.",
			{ "text", text }, { "variable", store_in })
};

static std::optional<double> first_number_in(const String &text) {
	// Takes a sign, digits with or without a point, and an exponent: "12 coins" gives 12 and
	// "x.5e2" gives 50. A dash right before a digit counts as a minus, so "level-3" gives -3.
	// Being static, it is built once for all calls.
	static Pattern number(R"([-+]?(\d+\.?\d*|\.\d+)([eE][-+]?\d+)?)");
	const String stripped = text.strip_edges();
	if (stripped.is_valid_float()) {
		return stripped.to_float();
	}
	const Ref<RegExMatch> match = number->search(stripped);
	// No match must stay apart from zero, as a text of "0" does hold a number.
	return match.is_valid() ? std::optional(match->get_string().to_float()) : std::nullopt;
}

static void read_number(Work<TWStringToNumberAction> &work) {
	if (is_empty(work->store_in)) {
		return TW_WARN(work, _warn_no_number_store);
	}
	const Variant held = work.variable(work->store_in);
	if (!is_int_or_float(held) && !holds_nothing(held)) {
		return TW_WARN(work, _warn_store_not_a_number, held);
	}
	const std::optional<double> found = first_number_in(work->text);
	// Runs when a number was found as well, so that a later failure counts as new again.
	const bool is_new = is_news(work.own().found_none, !found);
	if (found) {
		// An int variable stays an int. An empty one is given a float.
		work.store(work->store_in, held.get_type() == Variant::INT ? Variant(whole_part(*found)) : Variant(*found));
	} else if (is_new && is_empty(work->not_a_number_event)) {
		TW_WARN(work, _warn_no_number);
	} else if (is_new) {
		work.send(work->not_a_number_event);
	}
}

TW_DESCRIBE(TWStringToNumberAction) {
	kind.does<read_number>();

	TW_SETTING(text, "The text to read the number from.");
	TW_SETTING(store_in, "The float or int variable the number goes into. An int drops the fraction.");
	TW_SETTING(not_a_number_event, "Sent when the text holds no number. Empty warns instead.");
}
