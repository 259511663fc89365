/*
 * Picks one of the listed events and sends it, by weight where there are weights and evenly where
 * there are none. The summary and pick() share weight() and total_weight(), so the percentages
 * shown are the odds used.
 */
#include "base/dice.hpp"
#include "kind/kind.hpp"

using namespace godot;

enum { NO_EVENTS, NO_NAME };

class TWRandomEventAction : public TWMachineAction {
	TW_KIND(TWRandomEventAction, TWMachineAction,
			"Send one of several events at random, so a state can branch differently each time, such as an enemy that sometimes dodges or a machine that picks a room.")

	TypedArray<StringName> events;
	TypedArray<double> weights;

	String summary_default() const override {
		if (events.is_empty()) {
			return "Pick the events to send at random";
		}
		const double total = total_weight();
		PackedStringArray parts;
		for (int64_t i = 0; i < events.size(); i++) {
			const String event = events[i];
			const String name = name_or(event);
			// Three events with the single weight 3 count as 3, 1 and 1, a total of 5, and show
			// 60%, 20% and 20%.
			parts.push_back(total > 0 ? vformat("%s (%d%%)", name, to_whole(weight(i) / total * 100)) : name);
		}
		const String last = parts[parts.size() - 1];
		parts.remove_at(parts.size() - 1);
		return parts.is_empty() ? vformat("Send %s", last)
								: vformat("Send %s or %s at random", String(", ").join(parts), last);
	}

	// A short list of weights is filled out with ones.
	double weight(int64_t place) const { return place < weights.size() ? MAX(as_number(weights[place]), 0.0) : 1.0; }
	// 0 when every event is as likely as the others.
	double total_weight() const {
		// The loop runs over the events, so surplus weights don't count. Negative weights count as
		// 0, and a list of nothing but zeros gives 0 just as an empty one does.
		double total = 0;
		for (int64_t i = 0; i < events.size() && !weights.is_empty(); i++) {
			total += weight(i);
		}
		return total;
	}
	int64_t pick() const {
		const double total = total_weight();
		if (total <= 0) {
			return roll_place(events.size());
		}
		// Walks through the weights until the roll is used up. With 3, 1 and 1, a roll of 3.5
		// leaves 0.5 after the first and -0.5 after the second, so the second is picked. A single
		// event needs no roll.
		double left = events.size() > 1 ? roll_up_to(total) : 0;
		for (int64_t i = 0; i < events.size(); i++) {
			left -= weight(i);
			if (left <= 0) {
				return i;
			}
		}
		// For a remainder that rounding could leave above 0 after the last weight.
		return 0;
	}

	TW_PLAIN_WARNING_OF(_warn_random, int32_t which,
			which == NO_EVENTS
					? "Random Event on {machine} has no events listed, so nothing is sent. Add the events to choose between under Events."
					: "Random Event on {machine} picked a row of Events with no name, so nothing was sent. Give every row an event, or remove the empty one.")
};

static void send_one(Work<TWRandomEventAction> &work) {
	// pick() needs at least one event, since its result is used as an index into the list.
	if (work->events.is_empty()) {
		return TW_WARN(work, _warn_random, NO_EVENTS);
	}
	const StringName event = work->events[work->pick()];
	if (event.is_empty()) {
		TW_WARN(work, _warn_random, NO_NAME);
	} else {
		work.send(event);
	}
}

TW_DESCRIBE(TWRandomEventAction) {
	kind.finishes_and_does<send_one>();

	TW_SETTING(events, "The events to choose between.");
	TW_SETTING(weights,
			"How likely each one is, in the same order. Leave it empty for an even chance. A short list is filled out with 1s and a long one is cut, so a weight always lines up with its event.");
}
