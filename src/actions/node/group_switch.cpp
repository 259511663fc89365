/*
 * Finds the first group in a list that a node belongs to and sends the event at the same place in
 * a second list. choose settles which event that is, with Otherwise for no match or no node, and
 * decide sends it if it is due. The two lists are matched by index alone, so their order has to
 * stay in step. A group without an event beside it warns and comes out as an empty name.
 */
#include "base/lists.hpp"
#include "kind/kind.hpp"

using namespace godot;

// Places in the table of warnings in _warn_switch, in the same order.
enum { NO_GROUPS, NO_NODE, NO_EVENT };

class TWGroupSwitchAction : public TWMachineAction {
	TW_KIND(TWGroupSwitchAction, TWMachineAction,
			"Send one of several events, picked by which group a node is in. A bullet that hit something can send HIT_ENEMY for an enemy, HIT_WALL for a wall and HIT_GLASS for a window, and a pickup can send one event for a coin and another for a key. One action in place of a Check for every group. The groups are looked at in order, and the first one the node is in sends its event. When it is in none of them, Otherwise does. Switch does the same for what a variable holds.")

	NodePath node_path;
	TypedArray<StringName> groups;
	TypedArray<StringName> events;
	StringName otherwise_event;
	bool only_when_it_changes = true;

	struct Memory {
		// The event that was chosen last. It is optional because an empty name is a real outcome
		// of choose, and has to differ from nothing having been chosen yet.
		std::optional<StringName> last;
	};

	// -1 for none.
	int64_t first_group_of(const Node *node) const;

	String summary_default() const override {
		PackedStringArray cases;
		for (int64_t i = 0; i < groups.size(); i++) {
			// A group beyond the end of events shows a question mark, so the line in the editor
			// can be read while the lists are still being filled in.
			cases.push_back(vformat(String::utf8("%s → %s"), groups[i], i < events.size() ? events[i] : Variant("?")));
		}
		if (!otherwise_event.is_empty()) {
			cases.push_back(vformat(String::utf8("else → %s"), otherwise_event));
		}
		return vformat("Switch on the groups of %s: %s", name_in_line(node_path),
				cases.is_empty() ? String("no groups yet") : String(", ").join(cases));
	}

	// For the editor.
	TW_BOUND(PackedStringArray, case_problems) const {
		PackedStringArray problems;
		if (groups.size() != events.size()) {
			problems.push_back(vformat(
					"it has %d groups and %d events, so give each group its event", groups.size(), events.size()));
		}
		for (int64_t i = 0; i < groups.size(); i++) {
			if (String(groups[i]).strip_edges().is_empty()) {
				problems.push_back("one of its groups is empty, so it never matches");
			} else if (groups.find(groups[i]) < i) {
				// find gives the first place a name stands at. For coin, key, coin the third has
				// index 2 but is found at 0, so it is the repeated one. The first coin is found at
				// its own index and isn't reported.
				problems.push_back(vformat("%s is listed twice, so the second one is never reached", groups[i]));
			}
		}
		return problems;
	}

	TW_WARNING(_warn_switch, TWMachineBase *m, int32_t index, int32_t which, Node *node, int64_t matched) {
		static constexpr Warning warnings[] = {
			"Group Switch on {machine} has no groups to look for, so it can only send Otherwise. Add a group and the event it sends.",
			"Group Switch on {machine}: there is no node here to look at, so Otherwise is sent. Pick one under Node.",
			"Group Switch on {machine}: {node} is in {group}, which has no event beside it, so nothing is sent. Give each group its event.",
		};
		const int64_t place = matched < 0 ? matched + groups.size() : matched;
		// Only the warning about a missing event needs the node and the group's name. The other
		// two are sent with no node and -1, so they must not look anything up in groups.
		if (which != NO_EVENT) {
			report_warning(warnings, which, m, index);
		} else if (node && place >= 0 && place < groups.size()) {
			report_warning(warnings, which, m, index, { { "node", node }, { "group", groups[place] } });
		}
	}

private:
	// Mutable because first_group_of is const and reads the names through it.
	mutable ReadList<StringName> read_groups;
};

using GroupSwitch = TWGroupSwitchAction;

// The node must not be null; choose checks that first. Names are trimmed before they are compared.
// A blank one is skipped but keeps its place, so the index still fits events: with a blank name
// and then coin, a coin gives 1, not 0.
int64_t GroupSwitch::first_group_of(const Node *node) const {
	const std::vector<StringName> &named =
			read_groups.of(groups, [](const String &typed) { return StringName(typed.strip_edges()); });
	for (size_t i = 0; i < named.size(); i++) {
		if (!is_empty(named[i]) && node->is_in_group(named[i])) {
			return int64_t(i);
		}
	}
	return -1;
}

static StringName choose(Work<GroupSwitch> &work) {
	if (work->groups.is_empty()) {
		// Only a warning. With no groups nothing can match, so the work goes on to Otherwise. A
		// missing node below is handled the same way.
		TW_WARN(work, _warn_switch, NO_GROUPS, nullptr, -1);
	}
	Node *node = work.node(work->node_path);
	if (!node) {
		TW_WARN(work, _warn_switch, NO_NODE, nullptr, -1);
	}
	const int64_t matched = node ? work->first_group_of(node) : -1;
	// With three groups and two events, a match on the third gives 2, which is past the end.
	// Otherwise isn't sent in its place, because the node did match. No match is -1, which is
	// below any size, so it passes on to the last line.
	if (matched >= work->events.size()) {
		TW_WARN(work, _warn_switch, NO_EVENT, node, matched);
		return StringName();
	}
	return matched < 0 ? work->otherwise_event : StringName(work->events[matched]);
}

static void decide(Work<GroupSwitch> &work) {
	// An empty name goes through the same check as any other, so the memory can take note of that
	// outcome too.
	const StringName event = choose(work);
	if (work.is_to_be_told(work.own().last, event)) {
		work.send(event);
	}
}

TW_DESCRIBE(TWGroupSwitchAction) {
	kind.does<decide>();

	TW_SETTING(node_path,
			"The node whose groups are looked at. Leave empty for Self, the node this Machine works on. Press Var to look at the node in a variable, such as what a Raycast hit.");
	TW_SETTING(groups, "The groups to look for, one per case, in order. The first one the node is in wins.");
	TW_SETTING(events, "The event each group sends, in the same order as the groups.");
	TW_SETTING(
			otherwise_event, "Sent when the node is in none of the groups, or there is no node. Empty sends nothing.");
	TW_SETTING(only_when_it_changes,
			"While it runs every frame, send an event only when the group that matches changes, not every frame it stays the same.")
			.shown_when(&self_type::repeats);
}
