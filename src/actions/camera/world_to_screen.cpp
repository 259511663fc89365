/*
 * Turns a node or a place in the world into a point on the machine's screen, and stores it with
 * two flags. convert picks the way by mode and dimension: 3D goes through a camera in
 * store_as_seen, 2D through a canvas transform, and both end in store_point. The cases that warn
 * about a missing node, place or camera return before anything is stored.
 */
#include "screen_points.hpp"

#include "kind/kind.hpp"
#include "toolbox/nodes/drawn_place.hpp"

using namespace godot;

enum { NO_NODE, NO_PLACE, NO_CAMERA };

class TWWorldToScreenAction : public TWMachineAction {
	TW_KIND(TWWorldToScreenAction, TWMachineAction,
			"Find where on the screen something in the world shows. Use it to put a name, a health bar or an exclamation mark over a character's head, to start a coin's flight to the score counter from where the coin was, or to know whether an enemy is in front of the camera at all. The point goes into a variable, in pixels from the top left of the screen, for a Control in your HUD to be moved to. Off Screen Indicator already keeps a marker over something, and waits at the edge of the screen when it is out of sight. This is for when you want the point itself. In a 3D game, something behind the camera still has a point on the screen, mirrored, which means nothing. Store In Front In says whether it is in front.")

	TW_ENUM(Where, A_NODE, A_PLACE)

	Where where = A_NODE;
	NodePath node_path;
	// A Variant, so that it can hold two numbers or three. convert settles which it is when the
	// action runs.
	Variant place = Vector3();
	StringName store_in = "point";
	StringName store_in_front_in;
	StringName store_inside_screen_in;

	using Memory = DrawnPlace;

	// The thing and the camera can both move, so by default the point is found again in each
	// frame.
	TWWorldToScreenAction() { set_run_mode(EVERY_FRAME); }

	String summary_default() const override {
		return vformat(
				"%s = where %s is on the screen", store_in, where == A_NODE ? name_in_line(node_path) : said(place));
	}

	TW_WARNING(_warn_world_to_screen, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"World To Screen on {machine}: there is no node to find on the screen. Pick one under Node.",
			"World To Screen on {machine}: {node} is a {class}, which has no place in the world. Pick a 2D or 3D node, or a Control.",
			"World To Screen on {machine}: there is no Camera3D showing the game, so nothing in 3D has a place on the screen. Add a Camera3D and tick Current on it.",
		};
		report_warning(
				warnings, which, m, index, { { "node", node }, { "class", node ? node->get_class() : String() } });
	}
	TW_WARNING(_warn_store, TWMachineBase *m, int32_t index, const StringName &variable, const Variant &now,
			const Variant &value) {
		report_unfit("World To Screen", m, index, variable, now, value);
	}
};

// The screen is that of the machine, on which the thing's world may be drawn in a small part.
static void store_point(
		const Work<TWWorldToScreenAction> &work, const View &view, const Vector2 &point, bool is_in_front) {
	const Vector2 on_screen = view.to_screen.xform(point);
	// The view counts only where it overlaps the machine's visible rectangle. If that is 1152 wide
	// and the view spans x from 1000 to 1300, a point at x 1200 lies in the view but not on the
	// screen. The test is skipped when no variable asks for it.
	const bool is_inside = is_in_front && !is_empty(work->store_inside_screen_in) &&
			work.machine->get_viewport()->get_visible_rect().intersection(view.screen).has_point(on_screen);
	// The order matters: a store that returns false stops those after it, so the flags aren't
	// written when the point couldn't be.
	if (store_in_kind(work, work->store_in, on_screen) && store_in_kind(work, work->store_in_front_in, is_in_front)) {
		store_in_kind(work, work->store_inside_screen_in, is_inside);
	}
}

static void store_as_seen(const Work<TWWorldToScreenAction> &work, const Camera3D *camera, const Vector3 &place) {
	if (!camera) {
		return TW_WARN(work, _warn_world_to_screen, NO_CAMERA, nullptr);
	}
	// What lies in the camera's own plane has no point, and the engine would report that in every frame.
	const bool has_no_point = camera->get_projection() != Camera3D::PROJECTION_ORTHOGONAL &&
			camera->get_camera_transform().xform_inv(place).z == 0;
	// Vector2() only fills the gap when there is no point. Such a place is nearer than the near
	// plane, so is_position_behind holds for it and the flag stored is false.
	store_point(work, view_through(camera, work.machine), has_no_point ? Vector2() : camera->unproject_position(place),
			!camera->is_position_behind(place));
}

static void find_node(const Work<TWWorldToScreenAction> &work) {
	Node *node = work.node(work->node_path);
	if (!node || !node->is_inside_tree()) {
		return TW_WARN(work, _warn_world_to_screen, NO_NODE, nullptr);
	}
	if (const CanvasItem *flat = as_class<CanvasItem>(node)) {
		// Nothing in 2D lies behind the view, so the flag for being in front is always true here.
		store_point(work, view_on(flat, work.machine), work.own().of(*flat), true);
	} else if (Node3D *solid = as_class<Node3D>(node)) {
		// The camera is looked up from the node, which may be drawn in another viewport than the
		// machine.
		store_as_seen(work, camera_on(solid, work.machine), work.own().of(*solid));
	} else {
		TW_WARN(work, _warn_world_to_screen, NO_PLACE, node);
	}
}

static void convert(Work<TWWorldToScreenAction> &work) {
	// The steps below use the machine's viewport without checking it, and outside the tree there
	// is none.
	if (!work.tree()) {
		return;
	}
	if (work->where == TWWorldToScreenAction::A_NODE) {
		find_node(work);
	} else if (!says_where(work->place)) {
		TW_WARN(work, _warn_world_to_screen, NO_NODE, nullptr);
	} else if (converts_in_3d(work)) {
		// A bare place belongs to no node, so the camera that shows the machine is used.
		store_as_seen(work, camera_showing(work.machine), as_vector3(work->place));
	} else {
		const Viewport *viewport = work.machine->get_viewport();
		// The canvas transform carries the scrolling of the 2D view. With an origin of (-100, 0),
		// the place (150, 40) shows at (50, 40).
		store_point(work, { viewport->get_visible_rect(), viewport->get_canvas_transform() }, as_vector2(work->place),
				true);
	}
}

TW_DESCRIBE(TWWorldToScreenAction) {
	kind.does<convert>();

	TW_SETTING(where, "What to find on the screen.");
	TW_SETTING(node_path, "For A Node, the node to find. Leave empty for Self, the node this Machine works on.")
			.shown_for<&self_type::where, A_NODE>();
	TW_SETTING(place, "For A Place, the place in the world, two numbers in a 2D game, three in a 3D one.")
			.vector()
			.shown_for<&self_type::where, A_PLACE>();
	TW_SETTING(store_in, "The variable the point on the screen goes into, in pixels from the top left.");
	TW_SETTING(store_in_front_in,
			"The variable told, true or false, whether the thing is in front of the camera. In a 2D game it is always true. Empty stores nothing.");
	TW_SETTING(store_inside_screen_in,
			"The variable told whether the thing is on the screen now, meaning in front of the camera and inside the edges of the view. Empty stores nothing.");
}
