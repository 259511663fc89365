/*
 * Writes one of Godot's process modes onto a node, once each time the action runs. set_mode()
 * looks up the node, warns when there is none, and otherwise announces the change with
 * about_to_set() before change_for_good() makes it.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/claims.hpp"
#include "toolbox/physics/changes.hpp"

using namespace godot;

class TWSetProcessModeAction : public ActionThatEnds {
	TW_KIND(TWSetProcessModeAction, TWMachineAction,
			"Choose whether a node keeps running while the game is paused. It suits a pause menu that must still answer its buttons, a clock on the screen that keeps ticking, music visuals that keep moving, or a part of the world that only moves while the game is paused, such as a photo mode camera. Everything under the node follows it, unless it is given a different Process Mode. These are Godot's five Process Modes. Pause Game pauses and resumes the game itself. Enable Node switches a node off completely, hiding it as well.")

	// The engine's own numbers.
	TW_ENUM(ProcessMode, INHERIT, PAUSABLE, WHEN_PAUSED, ALWAYS, DISABLED)

	NodePath node_path;
	ProcessMode process_mode = ALWAYS;

	String summary_default() const override {
		// A mode without a label gives an empty summary instead of a sentence with a gap at its
		// end.
		const String mode = label_of(text_of_enum(process_mode), process_mode);
		return mode.is_empty() ? mode : vformat("Set %s's Process Mode to %s", name_in_line(node_path), mode);
	}

	TW_PLAIN_WARNING(
			_warn_process_mode, "Set Process Mode on {machine}: there is no node here to set. Pick one under Node.")
};

static void set_mode(Work<TWSetProcessModeAction> &work) {
	Node *node = work.node(work->node_path);
	if (!node) {
		return TW_WARN(work, _warn_process_mode);
	}
	about_to_set(node, TW_NAME("process_mode"));
	// The enum goes to the engine as a bare number, so the order in TW_ENUM has to match
	// Node.ProcessMode, from INHERIT as 0 to DISABLED as 4. ALWAYS arrives as 3, and a mode put in
	// between would shift those after it.
	change_for_good(node, TW_NAME("process_mode"), int64_t(work->process_mode));
}

TW_DESCRIBE(TWSetProcessModeAction) {
	kind.does_once<set_mode>();

	TW_SETTING(node_path, "The node to set. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(process_mode,
			"Inherit does what the node above it does. Pausable stops while the game is paused, When Paused runs only while it is paused, Always runs either way, and Disabled never runs.");
}
