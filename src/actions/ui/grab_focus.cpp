/*
 * Gives the focus to a Control or takes it away. For giving, it first lets pads accept if that is
 * wanted, then queues a scroll for the next frame, and then moves the focus. The scroll runs apart
 * from the slot, so it holds ids and looks at everything again when its turn comes.
 */
#include "kind/kind.hpp"

#include <godot_cpp/classes/scroll_container.hpp>

using namespace godot;

enum { NO_CONTROL, NO_NODE, TAKES_NO_FOCUS };

class TWGrabFocusAction : public TWMachineAction {
	TW_KIND(TWGrabFocusAction, TWMachineAction,
			"Put the focus on a button, a slider or a text box, so that a menu can be worked with a pad or the arrow keys as soon as it opens. A list that scrolls brings it into view.")

	NodePath node_path;
	bool release_instead = false;
	bool pad_presses_buttons = true;

	String summary_default() const override {
		return vformat(release_instead ? "Release focus from %s" : "Focus %s", name_in_line(node_path));
	}
	bool begins_anew(TWMachineBase *) const override { return true; }

	TW_BOUND(void, _warn_focus, TWMachineBase *m, int32_t which, Node *node) const {
		static constexpr Warning warnings[] = {
			"Grab Focus on {machine}: {node} is not a Control, so it cannot take the focus. Buttons, sliders and text boxes are Controls, but a Sprite or a body is not.",
			"Grab Focus on {machine}: there is no node at {path} to put the focus on. Pick a button, a slider or a text box under Node.",
			"Grab Focus on {machine}: {node} is set to take no focus, so the keys will go nowhere. Set its Focus Mode to All in the Inspector.",
		};
		// Any number other than the first two is read as TAKES_NO_FOCUS, so the index can't run
		// past the end of the table.
		report_warning(warnings, is_any_of(which, NO_CONTROL, NO_NODE) ? which : TAKES_NO_FOCUS, m,
				{ { "path", name_in_line(node_path) }, { "node", node } });
	}
};

// A frame later: a list that was just filled or shown hasn't placed its rows yet.
static void scroll_to_later(Control *control) {
	// Ids rather than pointers, since a container may be freed before the frame comes. They run
	// from the nearest container outwards, so with one list inside another the inner one scrolls
	// first and the outer one follows.
	std::vector<uint64_t> containers;
	for (const Node *above = control->get_parent(); above; above = above->get_parent()) {
		if (Object::cast_to<ScrollContainer>(above)) {
			containers.push_back(above->get_instance_id());
		}
	}
	// With nothing to scroll there is no need to wait on the tree's signal.
	if (containers.empty()) {
		return;
	}
	const auto scroll = [containers](Control *focused, const LateArguments &) {
		for (const uint64_t id : containers) {
			ScrollContainer *container = Object::cast_to<ScrollContainer>(ObjectDB::get_instance(id));
			// A frame has passed, so each thing is asked again: the container may be gone, the
			// Control may be hidden by now, or it may have been moved out from under that
			// container.
			if (container && focused->is_visible_in_tree() && container->is_ancestor_of(focused)) {
				container->ensure_control_visible(focused);
			}
		}
	};
	// One shot, so that it scrolls once. Without that it would pull the list back on every frame,
	// against the player's own scrolling.
	control->get_tree()->connect(
			TW_NAME("process_frame"), late_call(control, "Focus Control: scroll to", scroll), Object::CONNECT_ONE_SHOT);
}

static void grab_focus(Work<TWGrabFocusAction> &work) {
	Node *node = work.node(work->node_path);
	Control *control = Object::cast_to<Control>(node);
	if (!control) {
		return TW_CALL(work, _warn_focus, work.machine, node ? NO_CONTROL : NO_NODE, node);
	}
	// Focus belongs to a viewport, and scroll_to_later needs the tree for its signal, so a Control
	// outside the tree is passed over without a warning.
	if (!control->is_inside_tree()) {
		return;
	}
	// Leaves before the pad setting, the focus mode and the scroll, which matter only when focus
	// is given.
	if (work->release_instead) {
		return control->release_focus();
	}
	if (work->pad_presses_buttons) {
		addon::input.call(TW_NAME("let_pads_accept"));
	}
	if (control->get_focus_mode() == Control::FOCUS_NONE) {
		TW_CALL(work, _warn_focus, work.machine, TAKES_NO_FOCUS, node);
	}
	// This only queues the scroll. By the time it runs, the call below has moved the focus.
	scroll_to_later(control);
	control->grab_focus(false);
}

TW_DESCRIBE(TWGrabFocusAction) {
	kind.script("focus_control");
	kind.does_once<grab_focus>();

	TW_SETTING(node_path, "The Control to focus. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(release_instead, "Take the focus away from it instead.");
	TW_SETTING(pad_presses_buttons,
			"Let the pad's bottom button press the focused button, as Enter and Space do. It lasts while the game runs, and changes nothing when the Input Map already has a pad button for accepting.")
			.hidden_for<&self_type::release_instead, true>();
}
