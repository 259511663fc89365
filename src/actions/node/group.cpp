/*
 * Puts nodes into a group or takes them out, or counts or lists the members of one. work_on_group
 * checks that there is a group and a tree, then hands over to look for Count and List and to
 * change_members for the other four. Both lookups go through each_member, so they agree on who
 * belongs. On entering, start may put a lookup off until after the frame, while the scene is still
 * getting ready. Count and List may also repeat, which the changes don't.
 */
#include "branches.hpp"

#include "kind/kind.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/nodes/groups.hpp"

using namespace godot;

// Places in the table of warnings in _warn_group, in the same order.
enum { NO_GROUP, NO_NODE, NOWHERE_TO_COUNT, NOWHERE_TO_LIST };

class TWGroupAction : public TWMachineAction {
	TW_KIND(TWGroupAction, TWMachineAction,
			"Work with a group, the way Godot sorts nodes into named sets. Put something in one or take it out, count how many are in it, or make a list of them for For Each. Enemies still standing, coins left to collect, doors that are open. Add Children puts every node straight under another in the group in one go, the way Godot's add_to_group would be called on each child, such as the enemies of a wave or the lamps of a room. Remove Children takes them all out again.")

	TW_ENUM(Change, ADD, REMOVE, COUNT, LIST, ADD_CHILDREN, REMOVE_CHILDREN)

	Change change = COUNT;
	StringName group;
	NodePath node_path;
	NodePath only_under_path;
	StringName store_count_in;
	StringName store_list_in;
	StringName empty_event;

	// Decides more than the branch in work_on_group: it also settles whether the action may repeat
	// and whether start waits for the scene.
	bool only_looks() const { return is_any_of(change, COUNT, LIST); }
	bool adds() const { return is_any_of(change, ADD, ADD_CHILDREN); }

	String summary_default() const override;
	bool uses_run_mode_default() const override { return may_repeat(); }
	bool may_repeat() const override { return only_looks(); }
	bool needs_every_tick_default() const override { return repeats(); }

	TW_WARNING(_warn_group, TWMachineBase *m, int32_t index, int32_t which) {
		static constexpr Warning warnings[] = {
			"Group on {machine} has no group named, so there is nothing for it to do.",
			"Group on {machine}: there is no node here to {change}. Pick one under Node.",
			"Group on {machine}: the node named in Only Under was not found, so there is nowhere to count in and nothing is counted.",
			"Group on {machine}: the node named in Only Under was not found, so there is nowhere to look and no list is made.",
		};
		// Worked out for every warning, though only those about a missing node use it. The group's
		// name is filled in here, so it reads as "put in coins", for example.
		const Words words = { { "change", vformat(adds() ? "put in %s" : "take out of %s", group) } };
		// This relies on the order of Change. Add and Remove come first, and Count and List never
		// warn about a missing node, so what is left above Remove are the two that work on
		// children.
		if (which == NO_NODE && change > REMOVE) {
			report_warning("Group on {machine}: there is no node here whose children to {change}. Pick one under Node.",
					m, index, words);
		} else {
			report_warning(warnings, which, m, index, words);
		}
	}
};

using Group = TWGroupAction;

String Group::summary_default() const {
	// One line for each Change, in the order of the enum. A new choice needs its line at the same
	// place.
	static constexpr const char *lines[] = { "Put in {group}", "Take out of {group}",
		"{count} = how many in {group}{inside}", "{list} = everyone in {group}{inside}",
		"Put the children of {node} in {group}", "Take the children of {node} out of {group}" };
	// Only the last name of the path is shown: Level/Room gives " inside Room". An empty path has
	// no names and adds nothing to the line.
	const int64_t names = only_under_path.get_name_count();
	return line_for(change, lines,
			{ { "group", name_or(group) }, { "count", store_count_in }, { "list", store_list_in },
					{ "node", name_in_line(node_path) },
					{ "inside", names > 0 ? vformat(" inside %s", only_under_path.get_name(names - 1)) : String() } },
			COUNT);
}

// Add and Remove are treated as a list with one node in it, so one loop serves them and the two
// that work on children. A node without children changes nothing and gives no warning.
static void change_members(Work<Group> &work) {
	Node *node = work.node(work->node_path);
	if (!node) {
		return TW_WARN(work, _warn_group, NO_NODE);
	}
	for (const Variant &entry : work->change > Group::REMOVE ? children_without_machines(node) : Array::make(node)) {
		Node *member = as_node(entry);
		if (work->adds()) {
			// With true the membership is persistent, which means it is saved when the node is
			// packed into a scene.
			member->add_to_group(work->group, true);
		} else if (member->is_in_group(work->group)) {
			member->remove_from_group(work->group);
		}
	}
}

// Whoever was freed in this frame is still in its groups, but no longer counts.
template <typename F>
static void each_member(const Work<Group> &work, Node *under, F visit) {
	each_in_group(work.tree(), work->group, [&](Node *member) {
		// Any depth below the node counts, not just its children. The node itself is left out even
		// when it is in the group. Without one, the whole group counts.
		if (!member->is_queued_for_deletion() && (!under || (member != under && under->is_ancestor_of(member)))) {
			visit(member);
		}
	});
}

// Does Count and List. When Only Under was set but isn't found, it warns and stores nothing, so an
// old count or list stays and the event for an empty group isn't sent. Falling back to the whole
// game would give a wrong answer.
static void look(Work<Group> &work) {
	const bool counts = work->change == Group::COUNT;
	const bool everywhere = work->only_under_path.is_empty();
	Node *under = everywhere ? nullptr : work.node(work->only_under_path);
	if (!everywhere && !under) {
		TW_WARN(work, _warn_group, counts ? NOWHERE_TO_COUNT : NOWHERE_TO_LIST);
	} else if (counts) {
		int64_t count = 0;
		each_member(work, under, [&](Node *) { count++; });
		work.store(work->store_count_in, count);
		// The count of 0 is stored before the event goes out, so whoever hears it reads the new
		// number. While the action repeats, this is asked again on each look.
		if (count == 0) {
			work.send(work->empty_event);
		}
	} else if (!is_empty(work->store_list_in)) {
		// A new list for every look, so one stored earlier isn't added to. An empty group gives an
		// empty list.
		Array members;
		each_member(work, under, [&](Node *member) { members.push_back(member); });
		work.store(work->store_list_in, members);
	}
}

static void work_on_group(Work<Group> &work) {
	if (is_empty(work->group)) {
		return TW_WARN(work, _warn_group, NO_GROUP);
	}
	if (!work.machine->is_inside_tree()) {
		return;
	}
	if (work->only_looks()) {
		look(work);
	} else if (work->adds() || is_any_of(work->change, Group::REMOVE, Group::REMOVE_CHILDREN)) {
		change_members(work);
	}
}

// Godot readies children before their parents, so a scene whose top node isn't ready may still
// have nodes starting up. A count taken then could come out too low, even 0, and send the event
// for an empty group too soon. Changes to a group don't wait.
static void start(Work<Group> &work) {
	const SceneTree *tree = work.tree();
	if (work->only_looks() && tree && !scene_or_root(tree)->is_node_ready() && work.still_here()) {
		// Those further down may still add nodes.
		return work.machine->begin_after_frame();
	}
	Kind<Group>::do_first<work_on_group>(work);
}

TW_DESCRIBE(TWGroupAction) {
	kind.does<work_on_group>();
	// Entering goes through start, which calls work_on_group itself when there is nothing to wait
	// for.
	kind.enter<start>();

	TW_SETTING(change, "What to do.");
	TW_SETTING(group,
			"Which ones to work with. Pick them in the scene, such as every copy of the coin. Add and Remove put a node in with them, or take it out. Add Children and Remove Children do that to every child of a node.");
	TW_SETTING(node_path,
			"The node put in or taken out, for Add and Remove. For Add Children and Remove Children, it is the node whose children are. Leave empty for Self, the node this Machine works on.")
			.hidden_for<&self_type::change, COUNT, LIST>();
	TW_SETTING(only_under_path,
			"Count or list only the ones inside this node, such as the enemies in this room, not every enemy in the game. Leave empty for the whole game.")
			.hidden_for<&self_type::change, ADD, REMOVE, ADD_CHILDREN, REMOVE_CHILDREN>();
	TW_SETTING(store_count_in, "The variable the count goes into, for Count.").shown_for<&self_type::change, COUNT>();
	TW_SETTING(store_list_in, "The variable the list goes into, for List.").shown_for<&self_type::change, LIST>();
	TW_SETTING(empty_event,
			"Sent after counting when nobody is left in the group, as when the last enemy is defeated or the last coin collected.")
			.shown_for<&self_type::change, COUNT>();
}
