/*
 * Takes a node, or members of a group, out of the game, at once or after a delay. destroy()
 * chooses the way: a filled group goes to remove_group(), otherwise the one node from node_path is
 * used. Both ways meet in remove_in_time(), which removes now or hands the node to the timer in
 * leaves. The action finishes without waiting for that timer, so the machine may move on while a
 * removal is still due.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/in_seconds.hpp"
#include "toolbox/physics/changes.hpp"

using namespace godot;

class TWQueueFreeAction : public TWMachineAction {
	TW_KIND(TWQueueFreeAction, TWMachineAction,
			"Remove a node from the game, or every node in a group, such as all the pickups left on a floor or every bullet when a boss dies.")

	NodePath node_path;
	StringName group;
	double delay = 0;

	String summary_default() const override {
		return vformat("Destroy %s%s", group.is_empty() ? name_in_line(node_path) : vformat("every node in %s", group),
				delay > 0 ? vformat(" after %s s", number(delay)) : String());
	}
	bool finishes_as_it_starts_default() const override { return true; }

	TW_BOUND(static bool, _runs_through_pause, TWMachineBase *m) { return runs_through_pause(m); }

	TW_PLAIN_WARNING(_warn_destroy,
			"Queue Free on {machine}: {path} points at nothing, so nothing is removed. Pick the node under Node, or it was removed already.",
			{ "path", name_in_line(node_path) })
};

static void remove_now(Node *node) {
	// A node that is already queued is passed over, so about_to_leave() isn't run for it again
	// when two removals meet in one frame.
	if (!node->is_queued_for_deletion()) {
		about_to_leave(node);
		node->queue_free();
	}
}

static const InSeconds leaves("goes after", [](Node *due, const Variant &) { remove_now(due); });

static void remove_in_time(const Work<TWQueueFreeAction> &work, Node *node) {
	if (work->delay > 0) {
		leaves.begin(node, work->delay, runs_through_pause(work.machine));
	} else {
		remove_now(node);
	}
}

static void remove_group(Work<TWQueueFreeAction> &work) {
	SceneTree *tree = work.tree();
	if (!tree) {
		return;
	}
	for (const Variant &entry : tree->get_nodes_in_group(work->group)) {
		Node *member = as_node(entry);
		if (member && !is_or_holds(member, work.machine)) {
			remove_in_time(work, member);
		}
	}
	// An empty group ends here too, without a warning.
	work.finish();
}

static void destroy(Work<TWQueueFreeAction> &work) {
	// A group wins over node_path, which is why that setting is hidden while a group is picked.
	if (!is_empty(work->group)) {
		return remove_group(work);
	}
	Node *node = work.node(work->node_path);
	if (!node) {
		return TW_GIVE_UP(work, _warn_destroy);
	}
	if (work.tree() && node == work.tree()->get_root()) {
		report_warning(
				"Queue Free on {machine}: {node} is the game's own window, which it cannot run without, so it is not removed. Quit Game ends the game.",
				work.machine, work.index, { { "node", node } });
		return work.finish();
	}
	// A wait is only begun inside a tree. Without one, a delay of 0 still removes at once, while a
	// delay of 2 removes nothing and leaves the action unfinished.
	if (work.tree() || !(work->delay > 0)) {
		remove_in_time(work, node);
		work.finish();
	}
}

TW_DESCRIBE(TWQueueFreeAction) {
	kind.script("destroy");
	kind.enter<destroy>();

	TW_SETTING(node_path, "Node to remove. Leave empty to remove Self, the node this Machine works on.")
			.shown_when([](const self_type &action) { return action.group.is_empty(); });
	TW_SETTING(group, "Or remove every one of what is picked here, wherever they are.");
	TW_SETTING(delay,
			"Wait this many seconds of game time first. The wait stands still while the game is paused, unless the machine keeps running through a pause.")
			.seconds();
}
