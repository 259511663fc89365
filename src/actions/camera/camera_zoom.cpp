/*
 * Zooms a camera in one of three ways: eased over a duration, set at once, or fitted to the
 * window's height. The start method picks the way and finishes the slot at once unless the zoom
 * takes time. After that go_on either moves the eased zoom along from the values kept in Memory,
 * or fits the zoom again as the window changes, even though the slot has finished. The small zoom
 * helpers hide whether the camera is 2D or 3D, and expect it to be one of the two.
 */
#include "camera_in_use.hpp"

#include "kind/kind.hpp"
#include "toolbox/nodes/property_tween.hpp"

using namespace godot;

enum { NOT_A_CAMERA, NO_CAMERA };

class TWCameraZoomAction : public TWMachineAction {
	TW_KIND(TWCameraZoomAction, TWMachineAction,
			"Zoom a camera in or out over time, closer for a dialogue or wider for a fight. A 2D camera's zoom is a multiplier, where bigger is closer. A 3D camera's is its field of view in degrees, where smaller is closer.")

	NodePath camera_path;
	double to = 50.0;
	StringName to_variable;
	double duration = 0.5;
	double show_height = 0.0;
	bool whole_steps = true;

	struct Memory {
		double from = 0;
		double goal = 0;
		// Begun by start and asked by go_on in each update. Once it no longer goes on, the action
		// finishes and leaves the zoom where it stands.
		SteppedChange change = {};
	};

	bool fits_the_window() const { return show_height > 0; }

	String summary_default() const override {
		const String camera = node_in_line(camera_path);
		return fits_the_window() ? vformat("Zoom%s to show %s pixels tall%s", camera, number(show_height),
										   whole_steps ? ", in whole steps" : "")
								 : vformat("Zoom%s to %s%s", camera, number(to), over_seconds(duration));
	}
	// The slot finishes at once when fitting, but go_on has to keep running to follow a window
	// that changes size.
	bool works_after_finishing_default() const override { return fits_the_window(); }
	bool finishes_as_it_starts_default() const override {
		return fits_the_window() || (duration <= 0 && is_typed_in("duration"));
	}

	TW_WARNING(_warn_zoom, TWMachineBase *m, int32_t index, int32_t which, Object *named) {
		static constexpr Warning warnings[] = {
			"Camera Zoom on {machine}: {node} is not a Camera2D or a Camera3D, so the camera showing the game is zoomed instead.",
			"Camera Zoom on {machine}: there is no camera to zoom. Leave Camera empty for the camera showing the game, or name a Camera2D or Camera3D.",
		};
		report_warning(warnings, which, m, index, { { "node", named } });
	}
};

// Has to name the same property that set_zoom writes, since changes of the zoom are tracked under
// this name.
static const StringName &zoom_name(const Node *camera) {
	return Object::cast_to<Camera3D>(camera) ? TW_NAME("fov") : TW_NAME("zoom");
}

static double zoom_of(const Node *camera) {
	const Camera3D *solid = Object::cast_to<Camera3D>(camera);
	// Reads x alone for a 2D camera, so one with different zooms across and down starts from x and
	// gets the same zoom both ways from the first step.
	return solid ? solid->get_fov() : Object::cast_to<Camera2D>(camera)->get_zoom().x;
}

static void set_zoom(Node *camera, double zoom) {
	if (Camera3D *solid = Object::cast_to<Camera3D>(camera)) {
		solid->set_fov(CLAMP(zoom, 1.0, 179.0));
	} else {
		Object::cast_to<Camera2D>(camera)->set_zoom(Vector2(zoom, zoom));
	}
}

static void fit_the_window(const TWCameraZoomAction &settings, Node *node) {
	// Null for a 3D camera and for no camera at all, so callers may pass either and nothing
	// happens. The viewport's size can only be asked for inside the tree.
	Camera2D *camera = Object::cast_to<Camera2D>(node);
	if (!camera || !camera->is_inside_tree()) {
		return;
	}
	const double exact = camera->get_viewport_rect().size.y / settings.show_height;
	// A window 1080 high with Show Height 320 gives 3.375, which becomes 3 in whole steps and
	// shows 360 pixels. The floor of 1 keeps a window smaller than Show Height from ending up with
	// a zoom of 0.
	const real_t zoom = settings.whole_steps ? MAX(Math::floor(exact), 1.0) : exact;
	if (!camera->get_zoom().is_equal_approx(Vector2(zoom, zoom))) {
		camera->set_zoom(Vector2(zoom, zoom));
	}
}

static void start(Work<TWCameraZoomAction> &work) {
	if (Node *named = mistaken_for_camera(work)) {
		TW_WARN(work, _warn_zoom, NOT_A_CAMERA, named);
	}
	Node *camera = camera_meant(work);
	if (!camera) {
		return TW_GIVE_UP(work, _warn_zoom, NO_CAMERA, nullptr);
	}
	const double goal = work.number(work->to, work->to_variable);
	if (work->duration > 0 && !work->fits_the_window()) {
		// Fills the whole Memory and so resets change, which is why begin has to come after it.
		work.own() = { zoom_of(camera), goal };
		return work.own().change.begin(camera, zoom_name(camera));
	}
	const EndedChange earlier(camera, zoom_name(camera));
	if (work->fits_the_window()) {
		fit_the_window(*work, camera);
	} else {
		set_zoom(camera, goal);
	}
	work.finish();
}

static void go_on(Work<TWCameraZoomAction> &work, double delta) {
	Node *camera = camera_meant(work);
	if (work->fits_the_window()) {
		fit_the_window(*work, camera);
		// A height that is read from a variable may have cut a timed zoom short.
		if (!work.machine->is_finished(work.index)) {
			work.finish();
		}
		return;
	}
	auto &[from, goal, change] = work.own();
	if (!camera || !change.goes_on()) {
		return work.finish();
	}
	const double time = work.progress() += delta;
	// A duration that is read from a variable may have run out by now.
	const bool is_over = !(work->duration > 0) || work.is_over(time, work->duration);
	// An ended zoom gets exactly 1, which lands it on the goal and avoids dividing by a duration
	// of 0.
	const double share = is_over ? 1.0 : time / work->duration;
	// Eases in and out: a quarter of the way through, 0.25 * 0.25 * (3 - 0.5) is about 0.16, so a
	// zoom from 1 to 2 stands at 1.16. Shares of 0 and 1 stay as they are.
	set_zoom(camera, Math::lerp(from, goal, share * share * (3 - 2 * share)));
	if (is_over) {
		work.finish();
	}
}

TW_DESCRIBE(TWCameraZoomAction) {
	kind.enter<start>();
	kind.update<go_on>();

	const auto has_a_goal = [](const self_type &zoom) { return !zoom.fits_the_window(); };
	TW_SETTING(camera_path, "The camera to zoom. Leave empty for the camera showing the game now.");
	TW_SETTING(to, "What to end at, as a zoom multiplier for a 2D camera or a field of view in degrees for a 3D one.")
			.range("0.01,179,0.01,hide_slider")
			.in_2d(1.5)
			.shown_when(has_a_goal);
	TW_SETTING(to_variable, "Read it from this variable instead.").shown_when(has_a_goal);
	TW_SETTING(duration, "Seconds the zoom takes. Zero snaps to it.").seconds().shown_when(has_a_goal);
	TW_SETTING(show_height,
			"For a 2D camera, zoom so this many pixels of the game fill the height of the window, whatever size the window is, and keep doing so while the state runs as the window changes size. Pixel art stays the same size on every screen. Zero zooms to To instead.")
			.amount();
	TW_SETTING(whole_steps,
			"With Show Height, zoom only in whole steps (2, 3, 4...), so every pixel of the art is drawn the same size. A little more than Show Height may then fit.")
			.shown_when(&self_type::fits_the_window);
}
