/*
 * Turns a point on the screen into a place in the world and stores it in a variable. convert()
 * first settles whether the game is seen in 2D or 3D. In 2D it undoes the canvas transform, and in
 * 3D place_in_3d() picks a place on the line from the camera, as Depth says. A nil Variant stands
 * for no such place all the way up to convert(), which then warns and leaves the variable alone.
 */
#include "screen_points.hpp"

#include "kind/kind.hpp"
#include "toolbox/physics/casting.hpp"

using namespace godot;

enum { NO_VARIABLE, NO_PLACE };

class TWScreenToWorldAction : public TWMachineAction {
	TW_KIND(TWScreenToWorldAction, TWMachineAction,
			"Turn a point on the screen into a place in the game's world, such as where a finger touched, the middle of the screen a crosshair sits on, or a spot a button stands for. The result is a place other actions can use, such as Move To, Look At or Instantiate. Mouse Position does this for the mouse pointer, and this does it for any point. In a 2D game the place is wherever the camera has moved or zoomed to. In a 3D game a point on the screen is a whole line going away from the camera, so Depth picks the place on that line. It can be a distance in front of the camera, where it meets flat ground, or the first thing it meets.")

	TW_ENUM(Depth, Z_DEPTH, GROUND, INTERSECT_RAY)

	Vector2 screen_point;
	StringName store_in = "place";
	Depth depth = GROUND;
	double z_depth = 10.0;
	double ground_height = 0.0;
	uint32_t layers = 1;

	// By default the place is worked out anew in every frame, since it changes as the camera moves
	// even when the point doesn't.
	TWScreenToWorldAction() { set_run_mode(EVERY_FRAME); }

	String summary_default() const override {
		return vformat("%s = the world under %s on the screen", store_in, said(screen_point));
	}

	// Only the ray asks the physics space, which can't be reached outside physics frames when
	// physics runs on its own thread. The other depths are plain geometry.
	bool wants_physics_default() const override { return depth == INTERSECT_RAY && physics_runs_apart(); }

	TW_WARNING(_warn_screen_to_world, TWMachineBase *m, int32_t index, int32_t which) {
		static constexpr Warning warnings[] = {
			"Screen To World on {machine} has no variable to put the place in. Pick one under Store In.",
			"Screen To World on {machine}: the line from the camera through {point} never meets the flat ground at height {height}, because the camera looks away from it, so {variable} is left as it was. Point the camera down at the ground, or pick Z Depth under Depth.",
		};
		report_warning(warnings, which, m, index,
				{ { "point", said(screen_point) }, { "height", number(ground_height) }, { "variable", store_in } });
	}
	TW_WARNING(_warn_store, TWMachineBase *m, int32_t index, const StringName &variable, const Variant &now,
			const Variant &value) {
		report_unfit("Screen To World", m, index, variable, now, value);
	}
};

// Each of these is nil where there is no such place.

static Variant on_a_body(const TWScreenToWorldAction &settings, const Camera3D &camera) {
	// Asked of the camera instead of taking its position, because in an orthogonal view each point
	// on the screen has its own origin.
	const Vector3 from = camera.project_ray_origin(settings.screen_point);
	// The ray is as long as the camera's far distance. With that at 100, a wall 150 along the line
	// isn't met.
	const Vector3 to = from + camera.project_ray_normal(settings.screen_point) * camera.get_far();
	// A miss leaves the dictionary without a position, and the default turns that into nil.
	return first_met(camera, from, to, settings.layers).get(TW_NAME("position"), Variant());
}

static Variant place_in_3d(const TWScreenToWorldAction &settings, const Camera3D &camera) {
	switch (settings.depth) {
		case TWScreenToWorldAction::Z_DEPTH:
			// The depth is measured straight ahead and not along the line, so a point near the
			// edge of the screen gives a place farther than z_depth from the camera.
			return camera.project_position(settings.screen_point, settings.z_depth);
		case TWScreenToWorldAction::GROUND:
			return ground_under(camera, settings.screen_point, settings.ground_height);
		case TWScreenToWorldAction::INTERSECT_RAY: {
			const Variant hit = on_a_body(settings, camera);
			// A line that meets nothing falls back to the flat ground, so this is nil only if the
			// ground isn't met either.
			return holds_nothing(hit) ? ground_under(camera, settings.screen_point, settings.ground_height) : hit;
		}
	}
	return Variant();
}

static void convert(Work<TWScreenToWorldAction> &work) {
	if (is_empty(work->store_in)) {
		return TW_WARN(work, _warn_screen_to_world, NO_VARIABLE);
	}
	const Viewport *viewport = work.machine->get_viewport();
	if (!viewport) {
		return;
	}
	if (!converts_in_3d(work)) {
		// The canvas transform leads from the world to the screen, so its inverse leads back. With
		// a zoom of 2 and an origin of (-100, 0), the point (300, 200) becomes (200, 100).
		store_in_kind(
				work, work->store_in, viewport->get_canvas_transform().affine_inverse().xform(work->screen_point));
		return;
	}
	const Camera3D *camera = viewport->get_camera_3d();
	const Variant place = camera ? place_in_3d(*work, *camera) : Variant();
	// Has to come before the conversion below: a nil Variant turns into Vector3(0, 0, 0), and the
	// variable would get the origin as if it were a real place.
	if (holds_nothing(place)) {
		return TW_WARN(work, _warn_screen_to_world, NO_PLACE);
	}
	// Nothing follows, so there is no need to ask whether the state is still here after storing.
	store_in_kind(work, work->store_in, Vector3(place));
}

TW_DESCRIBE(TWScreenToWorldAction) {
	kind.does<convert>();

	TW_SETTING(screen_point,
			"The point on the screen, in pixels from the top left of the game's view. Read it from a variable to use where a finger is, or the pointer's Store On Screen In from Mouse Position.");
	TW_SETTING(store_in,
			"The variable the place in the world goes into, with two numbers in a 2D game and three in a 3D one.");
	TW_SETTING(depth, "In a 3D game, which place along the line from the camera through the point.")
			.shown_when(may_be_for_3d);
	TW_SETTING(z_depth, "With Z Depth, how far in front of the camera the place is, in metres.")
			.amount()
			.shown_when([](const self_type &action) { return !shown_on_2d(&action) && action.depth == Z_DEPTH; });
	// Shown for Intersect Ray too, as that falls back to this height when the line meets nothing.
	TW_SETTING(ground_height, "With Ground or Intersect Ray, how high the flat ground is, in metres.")
			.shown_when([](const self_type &action) { return !shown_on_2d(&action) && action.depth != Z_DEPTH; });
	TW_SETTING(layers,
			"With Intersect Ray, which layers count as something the line meets. World is walls, ground and anything you add yourself.")
			.hint(PROPERTY_HINT_LAYERS_3D_PHYSICS)
			.shown_when([](const self_type &action) { return !shown_on_2d(&action) && action.depth == INTERSECT_RAY; });
}
