#include "base/node_paths.hpp"
#include "kind/kind.hpp"
#include "toolbox/input/fingers.hpp"
#include "toolbox/input/pointer.hpp"

#include <godot_cpp/classes/camera2d.hpp>

using namespace godot;

class TWPinchAction : public TWMachineAction {
	TW_KIND(TWPinchAction, TWMachineAction,
			"Zoom with two fingers on a phone or tablet. Spread them to zoom in, and pinch them together to zoom out. It zooms a camera by itself, or puts how far the fingers have spread into a variable for another action to use. On a computer the mouse wheel does the same, so it can be tried without a phone. Works with a Camera2D and a Camera3D. It carries on for as long as the state is active, and does not hold the state up.")

	NodePath camera_path;
	bool zoom_the_camera = true;
	double most_zoomed_in = 3.0;
	double most_zoomed_out = 0.5;
	StringName store_zoom_in;
	double wheel_step = 1.1;

	struct Memory {
		double zoom = 1;
		// The camera's, to which the zoom is relative.
		Variant first_view;
		// The two fingers' own records, and how far they were apart.
		Variant one;
		Variant other;
		double spread = 0;
	};

	String summary_default() const override {
		return zoom_the_camera ? String("Pinch to zoom") : vformat("%s = the pinch", store_zoom_in);
	}

	TW_WARNING(_warn_pinch, TWMachineBase *m, int32_t index, Node *camera) {
		const String reason = camera ? vformat("%s is a %s, not a camera", camera->get_name(), camera->get_class())
									 : "there is no node at " + path_in_words(camera_path);
		report_warning(
				"Pinch on {machine}: {reason}, so there is nothing to zoom. Pick a Camera2D or Camera3D under Camera, or untick Zoom The Camera to only store the zoom.",
				m, index, { { "reason", reason } });
	}
};

// A camera's view is its zoom in 2D and its field of view in 3D. Nil for what is no camera.
static Variant view_of(const Node *node) {
	if (const Camera2D *camera = Object::cast_to<Camera2D>(node)) {
		return camera->get_zoom();
	}
	const Camera3D *camera = Object::cast_to<Camera3D>(node);
	return camera ? Variant(camera->get_fov()) : Variant();
}

// A mirrored 2D camera has a zoom below 0.
static double zoom_between(const Variant &first, const Variant &view) {
	constexpr double least = 0.0001;
	return view.get_type() == Variant::VECTOR2
			? Math::abs(Vector2(view).x) / MAX(Math::abs(double(Vector2(first).x)), least)
			: double(first) / MAX(double(view), least);
}

static void zoom_camera(Node *node, const Variant &first, double zoom) {
	Camera2D *in_2d = Object::cast_to<Camera2D>(node);
	Camera3D *in_3d = Object::cast_to<Camera3D>(node);
	if (in_2d && first.get_type() == Variant::VECTOR2) {
		in_2d->set_zoom(Vector2(first) * real_t(zoom));
	} else if (in_3d && first.get_type() == Variant::FLOAT) {
		in_3d->set_fov(CLAMP(double(first) / zoom, 1.0, 179.0));
	}
}

// All pinches zoom by the same two fingers: the free ones with the lowest numbers, the mouse left out. Empty without
// two.
static Array find_pair(const Dictionary &fingers) {
	const String claimant = "pinch";
	Array pair;
	Array numbers = fingers.size() < 2 ? Array() : fingers.keys();
	numbers.sort();
	for (int64_t i = 0; i < numbers.size() && pair.size() < 2; i++) {
		const Dictionary finger = fingers[numbers[i]];
		if (int64_t(numbers[i]) != mouse_finger && !is_claimed(finger, claimant)) {
			pair.push_back(finger);
		}
	}
	if (pair.size() < 2) {
		return Array();
	}
	claim_finger(pair[0], claimant);
	claim_finger(pair[1], claimant);
	return pair;
}

// How many times as far apart the fingers are as at the last update. Another pair begins at 1.
static double spread_since(SceneTree *tree, TWPinchAction::Memory &last) {
	const Array pair = find_pair(fingers_down(tree));
	if (pair.is_empty()) {
		return 1;
	}
	const Dictionary one = pair[0];
	const Dictionary other = pair[1];
	const double spread = Vector2(one[TW_NAME("where")]).distance_to(other[TW_NAME("where")]);
	const bool is_same_pair = UtilityFunctions::is_same(one, last.one) && UtilityFunctions::is_same(other, last.other);
	const double before = is_same_pair ? last.spread : spread;
	last.one = one;
	last.other = other;
	last.spread = spread;
	constexpr double a_pixel = 1;
	return before > a_pixel ? spread / before : 1;
}

static void start(Work<TWPinchAction> &work) {
	if (SceneTree *tree = work.tree()) {
		track_fingers(tree);
		// The add-on counts notches from when it is first asked.
		wheel_turned(tree);
	}
	work.machine->hear_player();
	auto &own = work.own();
	const Variant stored = work.variable(work->store_zoom_in);
	own.zoom = is_number(stored) && as_number(stored) > 0 ? as_number(stored) : 1.0;

	Node *camera = work.node(work->camera_path);
	const Variant view = view_of(camera);
	if (holds_nothing(view)) {
		if (work->zoom_the_camera) {
			TW_WARN(work, _warn_pinch, camera);
		}
		return;
	}
	// On the camera, so that the limits mean the same in every visit and for every action that zooms it.
	const StringName &first_view = TW_NAME("tarnwick_pinch_first_view");
	if (!camera->has_meta(first_view)) {
		camera->set_meta(first_view, view);
	}
	own.first_view = camera->get_meta(first_view);
	if (work->zoom_the_camera) {
		own.zoom = zoom_between(own.first_view, view);
	}
}

static void go_on(Work<TWPinchAction> &work, double) {
	SceneTree *tree = work.tree();
	if (!tree) {
		return;
	}
	auto &own = work.own();
	const double before = own.zoom;
	double zoom = before * spread_since(tree, own);
	if (work->wheel_step > 0 && !Math::is_equal_approx(work->wheel_step, 1.0)) {
		zoom *= Math::pow(work->wheel_step, wheel_turned(tree));
	}
	zoom = CLAMP(
			zoom, MIN(work->most_zoomed_in, work->most_zoomed_out), MAX(work->most_zoomed_in, work->most_zoomed_out));
	// From nothing, or from no number, no pinch would lead back.
	if (zoom <= 0 || !Math::is_finite(zoom)) {
		return;
	}
	own.zoom = zoom;
	if (!Math::is_equal_approx(zoom, before) && work.store(work->store_zoom_in, zoom) && work->zoom_the_camera) {
		zoom_camera(work.node(work->camera_path), own.first_view, zoom);
	}
}

TW_DESCRIBE(TWPinchAction) {
	kind.does_once<start>();
	kind.update<go_on>();

	TW_SETTING(camera_path, "The camera to zoom. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(zoom_the_camera, "Zoom the camera. Off only stores how far the fingers have spread.");
	TW_SETTING(most_zoomed_in,
			"How far in it can zoom, as times the view it started with, so 3 shows things three times as big.")
			.range("1,10,0.01,or_greater,hide_slider");
	TW_SETTING(most_zoomed_out,
			"How far out it can zoom, as times the view it started with. 0.5 shows things half as big.")
			.range("0.01,1,0.01,hide_slider");
	TW_SETTING(store_zoom_in,
			"The variable the zoom goes into, as times the view it started with, where 1 is where it started. Empty stores nothing.");
	TW_SETTING(wheel_step,
			"How much each notch of the mouse wheel zooms, as times the view before it. 1 leaves the wheel alone.")
			.range("1,2,0.01,or_greater,hide_slider");
}
