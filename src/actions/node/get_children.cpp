/*
 * Reads the children of one node and puts the list, one child by its index and the number of them
 * into up to three variables. One pass over the children gathers what is needed, then keep writes
 * each result to its variable. The writing comes last and in a fixed order: list, child, count.
 * Without a variable or a node it warns and returns before that, so the variables keep what they
 * held.
 */
#include "branches.hpp"

#include "base/lists.hpp"
#include "kind/kind.hpp"

using namespace godot;

// These are places in the table of warnings in _warn_children, so both have to keep the same
// order.
enum { NO_VARIABLE, NO_NODE, NO_SUCH_CHILD, UNFIT };

class TWGetChildrenAction : public TWMachineAction {
	TW_KIND(TWGetChildrenAction, TWMachineAction,
			"Look at the nodes directly under a node, its children. Get all of them as a list, one of them by its place, or how many there are. The markers under a Waypoints node for a patrol to walk, the enemies left under a Wave node, the first item on a shelf, the cards in a hand. Only the nodes one step down count, in the order the Scene dock lists them, the first being 0. For Each then works through the list one child at a time, and a Check on the count can tell when a wave is cleared.")

	NodePath node_path;
	StringName store_in;
	StringName store_child_in;
	// May be negative, to count from the end.
	int64_t index = 0;
	StringName store_count_in;

	String summary_default() const override {
		const String node = name_in_line(node_path);
		const String stored = stores_in_line(
				{ { store_in, "the children of " + node }, { store_child_in, vformat("child %d of %s", index, node) },
						{ store_count_in, vformat("how many children %s has", node) } });
		return name_or(stored, vformat("Get the children of %s %s", node, not_picked()));
	}
	// Each of the three may be empty by itself. get_children warns only when all of them are.
	TypedArray<StringName> optional_names_default() const override {
		return Array::make(StringName("store_in"), StringName("store_child_in"), StringName("store_count_in"));
	}

	TW_BOUND(void, _warn_children, TWMachineBase *m, int32_t at, int32_t which, Node *node, int64_t count,
			const StringName &variable, const Variant &now, const Variant &value)
	const {
		static constexpr Warning warnings[] = {
			"Get Children on {machine} has no variable to put anything in. Pick one under Store In, Store Child In or Store Count In.",
			"Get Children on {machine}: there is no node here to look under. Pick one under Node.",
			"Get Children on {machine}: {node} has {count} children, counted from 0, so there is no child {index}. {variable} is emptied.",
			"Get Children on {machine}: {variable} holds {now}, and this is {value}, so it was not changed. Store it in a variable of that kind.",
		};
		report_warning(warnings, which, m, at,
				{ { "node", node }, { "count", count }, { "index", index }, { "variable", variable },
						{ "now", kind_in_words(now) }, { "value", kind_in_words(value) } });
	}
};

using GetChildren = TWGetChildrenAction;

// Writes one result, or does nothing when no variable was picked for it. An empty result is stored
// as it is, which empties the variable. Anything else has to fit what the variable holds, or the
// variable is left alone and a warning names both kinds.
static void keep(Work<GetChildren> &work, const StringName &variable, const Variant &value) {
	if (is_empty(variable)) {
		return;
	}
	if (holds_nothing(value)) {
		work.store(variable, Variant());
	} else if (!work.store_fitted(variable, value)) {
		TW_WARN(work, _warn_children, UNFIT, nullptr, 0, variable, work.variable(variable), value);
	}
}

static void get_children(Work<GetChildren> &work) {
	const bool stores = !is_empty(work->store_in) || !is_empty(work->store_child_in) || !is_empty(work->store_count_in);
	// The node isn't looked up when there is nowhere to store a result, so the warning below can
	// tell the two cases apart by stores alone.
	Node *node = stores ? work.node(work->node_path) : nullptr;
	if (!node) {
		return TW_WARN(work, _warn_children, stores ? NO_NODE : NO_VARIABLE, nullptr);
	}
	// Whoever watches the first variable may change the list that it was given, so all is read from it beforehand.
	const bool lists = !is_empty(work->store_in) || !is_empty(work->store_child_in);
	// Stays empty when only the count is wanted, which saves building a list.
	Variant children;
	if (lists) {
		children = Array();
	}
	int64_t count = 0;
	each_child_but_machines(node, [&](Node *child) {
		// Machines under the node are passed over, so they neither add to the count nor take up an
		// index.
		count++;
		if (lists) {
			list_in(children).push_back(child);
		}
	});
	// With 4 children, index -1 becomes place 3, the last. Index -5 becomes -1, which the next
	// line turns down, just as it does place 4.
	const int64_t place = work->index < 0 ? count + work->index : work->index;
	const bool is_there = place >= 0 && place < count;
	// Without a list there is nothing to read from, but then no variable for the child was picked
	// either, since that would have set lists.
	const Variant child = is_there && lists ? list_in(children)[place] : Variant();
	// The warning doesn't end the work: the variable for the child is emptied below, and the list
	// and the count are still stored.
	if (!is_there && !is_empty(work->store_child_in)) {
		TW_WARN(work, _warn_children, NO_SUCH_CHILD, node, count, work->store_child_in);
	}
	keep(work, work->store_in, children);
	keep(work, work->store_child_in, child);
	keep(work, work->store_count_in, count);
}

TW_DESCRIBE(TWGetChildrenAction) {
	kind.does<get_children>();

	TW_SETTING(
			node_path, "The node whose children are looked at. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(store_in,
			"The Array variable every child goes into, as a list in the Scene dock's order. Empty keeps nothing.");
	TW_SETTING(store_child_in, "The Node variable the child at Index goes into. Empty keeps nothing.");
	TW_SETTING(index,
			"Which child goes into Store Child In, counting from 0 for the first. A number below 0 counts from the end, so -1 is the last.")
			.shown_when([](const GetChildren &action) { return !action.store_child_in.is_empty(); });
	TW_SETTING(store_count_in, "The int variable how many children there are goes into. Empty keeps nothing.");
}
