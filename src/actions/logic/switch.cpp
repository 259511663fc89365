/*
 * Compares a variable with a list of cases and sends the event beside the first one that matches,
 * or the otherwise event when none does. decide reads the variable, matching turns its value into
 * a place in the list, and event_of turns that place into an event. The last event is remembered
 * between runs, so an unchanged choice needn't be sent again. event_for gives the same answer for
 * a value without sending anything, and case_problems looks the lists over for mistakes.
 */
#include "base/lists.hpp"
#include "kind/kind.hpp"

using namespace godot;

// Tells _warn_switch which of its two messages to give.
enum { NO_VARIABLE, NO_EVENT };

class TWSwitchAction : public TWMachineAction {
	TW_KIND(TWSwitchAction, TWMachineAction,
			"Send one of several events, picked by what a variable holds. A weapon number can choose its firing state, a health can choose Critical, Hurt or Fine, and a word can choose where a door leads. One action in place of a Check for every case. The first case that matches sends its event. When none does, Otherwise is sent.")

	TW_ENUM(Test, IS_EQUAL_TO, IS_BELOW)

	StringName variable_name;
	Test test = IS_EQUAL_TO;
	// Runs side by side with events: the case at place 2 sends the event at place 2. The lengths
	// can differ, so each lookup in events checks the place first.
	TypedArray<String> cases;
	TypedArray<StringName> events;
	StringName otherwise_event;
	bool only_when_it_changes = true;

	// Holds the event rather than the place of the case, so what decide compares is the event that
	// would be sent.
	struct Memory {
		std::optional<StringName> last;
	};

	String summary_default() const override {
		PackedStringArray parts;
		for (int64_t i = 0; i < cases.size(); i++) {
			parts.push_back(vformat(U"%s%s → %s", test == IS_BELOW ? "below " : "", cases[i],
					i < events.size() ? String(events[i]) : String("?")));
		}
		if (!otherwise_event.is_empty()) {
			parts.push_back(vformat(U"else → %s", otherwise_event));
		}
		return vformat("Switch on %s: %s", name_or(variable_name),
				parts.is_empty() ? String("no cases yet") : String(", ").join(parts));
	}
	// A tick is needed when the event is to be sent again every frame. In the other modes the
	// variable is watched instead, since the choice can't change while its value stays the same.
	bool needs_every_tick_default() const override { return repeats() && !only_when_it_changes; }
	PackedStringArray variables_to_watch_default() const override {
		return needs_every_tick() ? PackedStringArray() : variables_read_default();
	}
	PackedStringArray variables_read_default() const override { return those_set({ variable_name }); }

	// The place of the first case that the value matches, or -1.
	int64_t matching(const Variant &held) const;
	// Expects a place from matching. With three cases and two events, -1 gives otherwise_event, 1
	// gives the second event and 2 gives an empty name.
	StringName event_of(int64_t matched) const {
		if (matched < 0) {
			return otherwise_event;
		}
		return matched < events.size() ? StringName(events[matched]) : StringName();
	}
	TW_BOUND(StringName, event_for, const Variant &held) const { return event_of(matching(held)); }
	TW_BOUND(PackedStringArray, case_problems) const;

	// The place is checked against cases before it is used as an index, because NO_VARIABLE passes
	// -1.
	TW_WARNING(_warn_switch, TWMachineBase *m, int32_t index, int32_t which, const Variant &held, int32_t matched) {
		if (which == NO_VARIABLE) {
			report_warning(
					"Switch on {machine} has no variable picked to look at, so it sends nothing. Pick one beside Variable Name.",
					m, index);
		} else if (matched >= 0 && matched < cases.size()) {
			report_warning(
					"Switch on {machine}: {variable} holds {held}, which matches case {case}, but that case has no event beside it, so nothing was sent. Give each case its event.",
					m, index, { { "variable", variable_name }, { "held", text_of(held) }, { "case", cases[matched] } });
		}
	}

private:
	// A case as typed, without the spaces around it. number is set just for text that reads as a
	// number, which decides how matching compares it.
	struct Case {
		String text;
		std::optional<double> number;
	};
	// Mutable because matching is const and still has to fill it.
	mutable ReadList<Case> read_cases;
};

// The order of the cases matters, as the first match ends the search. With Is Below and the cases
// 10, 50 and 100, a held 30 isn't below 10 but is below 50, so the result is 1.
int64_t TWSwitchAction::matching(const Variant &held) const {
	const std::vector<Case> &wanted = read_cases.of(cases, [](const String &typed) {
		const String text = typed.strip_edges();
		return Case{ text, text.is_valid_float() ? std::optional(text.to_float()) : std::nullopt };
	});
	const bool holds_number = is_number(held);
	const double number = holds_number ? as_number(held) : 0;
	String words;
	for (size_t i = 0; i < wanted.size(); i++) {
		bool matches = false;
		// Numbers are compared when both sides are numbers, so a held 5 matches a case typed as
		// 5.0. Otherwise the texts are compared, and for equality alone: a word is not below
		// anything.
		if (holds_number && wanted[i].number) {
			matches = test == IS_BELOW ? number < *wanted[i].number
									   : test == IS_EQUAL_TO && Math::is_equal_approx(number, *wanted[i].number);
		} else if (test == IS_EQUAL_TO) {
			// The held value is turned into text when a case first needs it, so a list of nothing
			// but numbers doesn't pay for it.
			words = words.is_empty() ? text_of(held) : words;
			matches = words == wanted[i].text;
		}
		if (matches) {
			return int64_t(i);
		}
	}
	return -1;
}

PackedStringArray TWSwitchAction::case_problems() const {
	PackedStringArray problems;
	if (cases.size() != events.size()) {
		problems.push_back(
				vformat("it has %d cases and %d events, so give each case its event", cases.size(), events.size()));
	}
	// Starts below every finite limit, so the first number is accepted whatever it is.
	double highest = -Math::INF;
	for (int64_t i = 0; i < cases.size() && test == IS_BELOW; i++) {
		const String limit = String(cases[i]).strip_edges();
		if (!limit.is_valid_float()) {
			problems.push_back(vformat("%s is not a number, and Is Below compares numbers", cases[i]));
		} else if (limit.to_float() < highest) {
			// With the cases 10, 50 and 30, whatever is below 30 is below 50 too, so the third
			// can't be first to match. highest stays at 50 and later cases are measured against
			// that.
			problems.push_back(vformat("its cases are not from lowest to highest, so %s is never reached", cases[i]));
		} else {
			highest = limit.to_float();
		}
	}
	return problems;
}

static void decide(Work<TWSwitchAction> &work) {
	if (is_empty(work->variable_name)) {
		return TW_WARN(work, _warn_switch, NO_VARIABLE, Variant(), -1);
	}
	const Variant held = work.variable(work->variable_name);
	const int64_t matched = work->matching(held);
	const StringName event = work->event_of(matched);
	// Sizes are signed here, so -1 for no match doesn't come in. What does is a case beyond the
	// end of events, for which event_of has given an empty name.
	if (matched >= work->events.size()) {
		TW_WARN(work, _warn_switch, NO_EVENT, held, int32_t(matched));
	}
	// An empty event is compared as well, so a value that matches nothing still counts as a change
	// from the event before it.
	if (work.is_to_be_told(work.own().last, event)) {
		work.send(event);
	}
}

static const NativeHelperEntry switch_event_for_entry("switch_event_for", helper_of<&TWSwitchAction::event_for>);

TW_DESCRIBE(TWSwitchAction) {
	kind.does<decide>();

	TW_SETTING(variable_name, "The variable to look at, which can be a Number, a Whole number or Text.");
	TW_SETTING(test, "How a case matches.");
	TW_SETTING(cases, "The values to match, one per case, in order, as numbers or as words for a String variable.");
	TW_SETTING(events, "The event each case sends, in the same order as the cases.");
	TW_SETTING(otherwise_event, "Sent when no case matches. Empty sends nothing.");
	TW_SETTING(only_when_it_changes,
			"While it runs every frame, send an event only when the case that matches changes, not every frame it stays the same.")
			.shown_when([](const TWSwitchAction &choice) { return choice.repeats(); });
}
