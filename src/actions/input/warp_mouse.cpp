/*
 * Moves the mouse pointer onto a node, to a set place or to the middle of the view. place_to_go
 * works out the point in the view of the machine, or gives nil when there is none. Both warp and
 * the bound place_on_screen get their point from it, so the place shown and the place jumped to
 * agree. warp then moves the pointer if the platform can, and otherwise says so once.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/cameras.hpp"

#include <godot_cpp/classes/display_server.hpp>

using namespace godot;

// Each value is the index of its text in _warn_warp, so the two have to stay in the same order.
enum { NO_NODE, NO_PLACE, NO_CAMERA, BEHIND_THE_CAMERA, CANNOT_WARP };

class TWWarpMouseAction : public ActionThatEnds {
	TW_KIND(TWWarpMouseAction, TWMachineAction,
			"Move the mouse pointer, such as to the middle of the screen when a menu opens, onto the first button of a shop, onto the enemy a tutorial is pointing out, or back where it was after a cutscene. It jumps there at once, as if the player had moved the mouse. Only a computer has a pointer that can be moved. On a phone, a tablet or a web page the pointer stays put, and a warning is printed once.")

	TW_ENUM(Where, A_NODE, A_PLACE, THE_MIDDLE)

	Where where = A_NODE;
	Vector2 position;
	NodePath node_path;

	String summary_default() const override {
		const String place = where == A_NODE ? "onto " + name_in_line(node_path)
				: where == A_PLACE			 ? "to " + said(position)
											 : String("to the middle of the screen");
		return "Move the mouse pointer " + place;
	}

	// Where the pointer would go, or nil.
	TW_BOUND(Variant, place_on_screen, TWMachineBase *m, int32_t index) const;

	TW_WARNING(_warn_warp, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		// The last text is marked to be told every time, and it is was_told in warp that keeps it
		// to once.
		static constexpr Warning warnings[] = {
			"Warp Mouse on {machine}: there is no node here to move the pointer onto. Pick one under Node.",
			"Warp Mouse on {machine}: {node} is a {class}, which has no place on the screen. Pick a 2D or 3D node, or a Control.",
			"Warp Mouse on {machine}: there is no Camera3D showing the game, so {node} has no place on the screen. Add a Camera3D and tick Current on it.",
			"Warp Mouse on {machine}: {node} is behind the camera, so the pointer stayed where it was.",
			{ "Warp Mouse on {machine}: the pointer cannot be moved here, so it stays where it is. Only Windows, macOS and Linux let a game move it. Phones, tablets and web pages do not.",
					Told::EVERY_TIME },
		};
		// The node is null for NO_NODE and CANNOT_WARP, so its class is asked for only when there
		// is one.
		report_warning(
				warnings, which, m, index, { { "node", node }, { "class", node ? node->get_class() : String() } });
	}
};

// In the machine's view, wherever the node is drawn.
static Variant place_of_node(const Work<TWWarpMouseAction> &work) {
	Node *node = work.node(work->node_path);
	// A node outside the tree has no global transform or view to go by, so it is treated as no
	// node at all and gets that warning.
	if (node && !node->is_inside_tree()) {
		node = nullptr;
	}
	if (const CanvasItem *item = as_class<CanvasItem>(node)) {
		// A Control's own origin is its top left corner, so half its size leads to the middle:
		// (100, 20) for a button of 200 by 40. Other 2D nodes use their origin.
		const Control *control = as_class<Control>(item);
		const Vector2 middle = control ? control->get_size() / 2 : Vector2();
		// The transform on the right works first, from the node's own space to its canvas, and
		// then to_screen takes it into the machine's view. The middle goes in before both, so a
		// turned or scaled Control is still hit in its middle.
		return (view_on(item, work.machine).to_screen * item->get_global_transform()).xform(middle);
	}
	const Node3D *in_3d = as_class<Node3D>(node);
	const Camera3D *camera = in_3d ? camera_on(in_3d, work.machine) : nullptr;
	// A point behind the camera can still be given a place on the screen, but a false one, so it
	// is ruled out before unproject_position.
	if (camera && !camera->is_position_behind(in_3d->get_global_position())) {
		const Vector2 point = camera->unproject_position(in_3d->get_global_position());
		return view_through(camera, work.machine).to_screen.xform(point);
	}
	// Goes from the most that was found to the least. With a camera, the only way to get here is a
	// node behind it. A 3D node without a camera is next, then a node that is neither 2D nor 3D,
	// then none.
	TW_WARN(work, _warn_warp, camera ? BEHIND_THE_CAMERA : in_3d ? NO_CAMERA : node ? NO_PLACE : NO_NODE, node);
	return Variant();
}

static Variant place_to_go(const Work<TWWarpMouseAction> &work) {
	// Outside the tree the machine has no viewport, which the middle below is read from.
	if (!work.tree()) {
		return Variant();
	}
	switch (work->where) {
		case TWWarpMouseAction::THE_MIDDLE:
			return work.machine->get_viewport()->get_visible_rect().get_center();
		case TWWarpMouseAction::A_PLACE:
			return work->position;
		default:
			return place_of_node(work);
	}
}

// Shared by the helper entry and the bound method. It gives nil when the action or the machine is
// missing, as Work is built from both.
static Variant place_for(Object *action, TWMachineBase *machine, int32_t index) {
	return action && machine ? place_to_go(Work<TWWarpMouseAction>(machine, action, index)) : Variant();
}
static const NativeHelperEntry place_entry("warp_mouse_place_on_screen", helper_of<&place_for>);

Variant TWWarpMouseAction::place_on_screen(TWMachineBase *m, int32_t index) const {
	// Work is built from an action that isn't const, while this method is. The cast holds as long
	// as place_to_go changes none of the action's settings.
	return place_for(const_cast<TWWarpMouseAction *>(this), m, index);
}

static void warp(Work<TWWarpMouseAction> &work) {
	// It is no slot's fault, so once is enough for the whole game.
	static bool was_told = false;
	const Variant place = place_to_go(work);
	// Also stops a place with NaN or infinity in it, which a typed position or a broken transform
	// can give.
	if (holds_nothing(place) || !Vector2(place).is_finite()) {
		return;
	}
	// Asked only after a place was found, so a missing node is reported first, even where the
	// pointer can't be moved.
	if (DisplayServer::get_singleton()->has_feature(DisplayServer::FEATURE_MOUSE_WARP)) {
		work.machine->get_viewport()->warp_mouse(place);
	} else if (!std::exchange(was_told, true)) {
		TW_WARN(work, _warn_warp, CANNOT_WARP, nullptr);
	}
}

TW_DESCRIBE(TWWarpMouseAction) {
	kind.does_once<warp>();

	TW_SETTING(where, "Where to move the pointer to.");
	TW_SETTING(position,
			"For A Place, the place on the screen, in pixels from the top left of the game's view, as Mouse Position gives it.")
			.shown_for<&self_type::where, A_PLACE>();
	TW_SETTING(node_path,
			"For A Node, the node to move the pointer onto. Leave empty for Self, the node this Machine works on.")
			.shown_for<&self_type::where, A_NODE>();
}
