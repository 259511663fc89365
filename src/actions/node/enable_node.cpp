/*
 * Switches a node off or on, or flips it, through switch_off and switch_on. After switching on it
 * also looks for a disabled node further up, which would keep this one still, and warns with that
 * node's name. The order matters, as the state is read before anything is switched and the look
 * upwards comes last.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/switched_off.hpp"

using namespace godot;

enum { NO_NODE, HELD_OFF };

class TWEnableNodeAction : public ActionThatEnds {
	TW_KIND(TWEnableNodeAction, TWMachineAction,
			"Switch a node off completely, or on again, for an enemy waiting in a room the player has not reached, a trap that is not armed yet, a door that is not there at all until a lever is pulled, or a whole group of pickups that only appear in the second half of a level. Everything under the node goes with it. Switched off, it is hidden, it stops running (its own machine, its animations and its timers all hold where they are), and nothing touches it. Bodies and areas are taken out of the physics world, so things fall and walk through them, anything resting on them falls, and areas stop noticing them. This is Godot's Process Mode Disabled, with the node hidden as well. Set Visible only hides a node, and Set Collision only stops it touching things. Switched on again, it is put back as it was. Switching off the node this Machine works on switches this Machine off with it, so only another Machine can switch it on again.")

	TW_ENUM(What, DISABLE, ENABLE, TOGGLE)

	NodePath node_path;
	What what = DISABLE;

	String summary_default() const override {
		return vformat(what == ENABLE	 ? "Enable %s"
						: what == TOGGLE ? "Enable or disable %s"
										 : "Disable %s",
				name_in_line(node_path));
	}

	TW_WARNING(_warn_enable, TWMachineBase *m, int32_t index, int32_t which, Node *node, Node *holding) {
		static constexpr Warning warnings[] = {
			"Enable Node on {machine}: there is no node here to switch. Pick one under Node.",
			"Enable Node on {machine}: {node} is switched on, but {holding} above it is switched off, so it still does nothing. Switch {holding} on as well.",
		};
		// Any number but NO_NODE counts as HELD_OFF, so the index stays within the two warnings.
		report_warning(warnings, which == NO_NODE ? NO_NODE : HELD_OFF, m, index,
				{ { "node", node }, { "holding", holding } });
	}
};

using Enable = TWEnableNodeAction;

static Node *disabled_above(const Node *node) {
	// Starts at the parent, because the node's own mode is not the question here. What is found
	// counts only if its own mode is Disabled.
	Node *above = decides_for(node->get_parent());
	return above && above->get_process_mode() == Node::PROCESS_MODE_DISABLED ? above : nullptr;
}

static void enable(Work<Enable> &work) {
	Node *node = work.node(work->node_path);
	if (!node) {
		return TW_WARN(work, _warn_enable, NO_NODE, nullptr, nullptr);
	}
	// Switching can set off other code that frees the node, so it is asked for again before the
	// look upwards.
	const HeldNode held(node);
	const bool is_on = !is_switched_off(node);
	// Toggle turns a node that is on to off, and one that is off to on. Enable always goes to the
	// other branch, even for a node that is on already, and so can still give the warning.
	if (work->what == Enable::DISABLE || (work->what == Enable::TOGGLE && is_on)) {
		switch_off(node);
	} else {
		switch_on(node);
		// A lamp enabled inside a room that is disabled is switched on but stays still. The
		// warning then names the room.
		if (Node *holding = held.get() ? disabled_above(node) : nullptr) {
			TW_WARN(work, _warn_enable, HELD_OFF, node, holding);
		}
	}
}

TW_DESCRIBE(TWEnableNodeAction) {
	kind.does_once<enable>();

	kind.method<&is_put_aside>("_is_put_aside", "node");
	TW_SETTING(node_path, "The node to switch. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(what, "Switch it off, switch it on, or flip whichever it is now.");
}
