/*
 * Keeps a camera on a sphere around another node and pointed at a spot above it. start() works out
 * yaw and pitch from where the camera sits. On each update circle() lets steer() change the orbit
 * by mouse, stick and wheel, lets follow() move the pivot after the circled node, and then places
 * and aims the camera, nearer if a wall is in the way. Orbit and pivot live in Memory between
 * updates, and they hold what the player wants, before walls are considered.
 */
#include "looking.hpp"
#include "sight_line.hpp"

#include "kind/kind.hpp"
#include "toolbox/input/input.hpp"

using namespace godot;

enum { CIRCLES_ITSELF, NO_CAMERA, NOTHING_TO_CIRCLE };

class TWOrbitCameraAction : public PhysicsAction {
	TW_KIND(TWOrbitCameraAction, TWMachineAction,
			"A third-person camera. It circles something at a distance, turned by the mouse or the right stick, zoomed in and out with the wheel, and pulled in front of a wall so it never looks through one. 3D only. Put it on the Camera3D, set Around to the player, and give the player Move Character with Space set to Camera. Pushing forward then walks away from the camera, whichever way it is looking. It carries on for as long as the state is active, and does not hold the state up. It starts from wherever the camera already sits, so place the camera where the view should begin.")

	NodePath camera_path;
	NodePath around_path;
	double height = 1.5;
	double over_the_shoulder = 0.0;
	double distance = 5.0;
	double closest = 2.0;
	double farthest = 12.0;
	double zoom_step = 0.75;
	double sensitivity = 0.25;
	double stick_speed = 150.0;
	double lowest = 20.0;
	double highest = 70.0;
	bool invert_up_and_down = false;
	StringName only_while_held;
	bool capture_the_mouse = true;
	bool keep_out_of_walls = true;
	double smoothing = 0.0;

	// Where the player wants the camera, seen from what it circles.
	struct Orbit {
		// Both angles are in radians. At yaw 0 the camera is on the +Z side of what it circles,
		// and a positive pitch puts it above.
		double yaw = 0;
		double pitch = 0;
		double distance = 0;

		// Points from the focus to the camera and is 1 long: yaw 0 and pitch 0 give (0, 0, 1), and
		// a yaw of 90 degrees gives (1, 0, 0). start() finds the angles with atan2() and asin(),
		// the reverse of this, so a change here needs one there.
		Vector3 outward() const {
			return Vector3(Math::sin(yaw) * Math::cos(pitch), Math::sin(pitch), Math::cos(yaw) * Math::cos(pitch));
		}
		// The camera's own right as it looks inward. It leaves the pitch out, so the shoulder
		// offset stays level.
		Vector3 right() const { return Vector3(Math::cos(yaw), 0, -Math::sin(yaw)); }
	};
	// circle() takes this apart by position, so the order of the fields matters there.
	struct Memory {
		Orbit orbit;
		std::optional<Vector3> pivot;
		bool has_mouse = false;
	};

	// Straight above its focus a camera couldn't tell which way is up.
	double allowed_pitch(double pitch) const { return pitch_within(pitch, lowest, highest, 89); }
	// Takes the two limits in either order: 12 and 2 allow the same distances as 2 and 12. CLAMP
	// alone would go wrong with the lower limit above the upper one.
	double allowed_distance(double wanted) const {
		return CLAMP(wanted, MIN(closest, farthest), MAX(closest, farthest));
	}
	Vector3 head_of(const Node3D &circled) const { return circled.get_global_position() + Vector3(0, height, 0); }

	String summary_default() const override { return vformat("Circle %s", name_in_line(around_path)); }

	TW_WARNING(_warn_orbit, TWMachineBase *m, int32_t index, int32_t which, Object *camera) {
		if (which != CIRCLES_ITSELF) {
			const String reason = which == NO_CAMERA
					? vformat("%s is not a 3D node", name_in_line(camera_path))
					: vformat("%s under Around is not a 3D node", name_in_line(around_path));
			report_warning(
					"Orbit Camera on {machine}: {reason}, so the camera stays where it is. Pick the Camera3D under Camera and what it circles under Around.",
					m, index, { { "reason", reason } });
		} else if (camera) {
			report_warning(
					"Orbit Camera on {machine}: Camera is empty, so it means {camera} itself, which is also what it circles. Pick the camera in Camera.",
					m, index, { { "camera", camera } });
		}
	}
};

static Node3D *circled_by(const Work<TWOrbitCameraAction> &work, const Node3D *camera) {
	Node3D *circled = work.node<Node3D>(work->around_path);
	// With Around empty both paths may lead to Self. A camera can't circle itself, so that counts
	// as nothing to circle, and circle() tells the two causes apart by whether the path is empty.
	return circled == camera && work->around_path.is_empty() ? nullptr : circled;
}

// The view begins from where the camera sits, unless that is too close to tell a direction by.
static void start(Work<TWOrbitCameraAction> &work) {
	auto &own = work.own();
	const Node3D *camera = work.node<Node3D>(work->camera_path);
	const Node3D *circled = circled_by(work, camera);
	double yaw = 0;
	double pitch = Math::deg_to_rad(20.0);
	if (circled && circled->is_inside_tree()) {
		const Vector3 pivot = work->head_of(*circled);
		// Set here so that follow() has something to trail from on the first update. Left empty,
		// the pivot starts right on the head.
		own.pivot = pivot;
		if (camera && camera->is_inside_tree()) {
			const Vector3 away = camera->get_global_position() - pivot;
			if (away.length() >= MIN(work->closest, work->farthest)) {
				// A camera at (0, 3, 4) from the pivot is 5 away, which gives yaw 0 and a pitch of
				// asin(0.6), about 37 degrees. The clamp keeps a rounding error just beyond 1 from
				// making asin() return NaN.
				yaw = Math::atan2(double(away.x), double(away.z));
				pitch = Math::asin(CLAMP(double(away.normalized().y), -1.0, 1.0));
			}
		}
	}
	// Only the direction comes from where the camera sits. The distance comes from the setting, so
	// a camera placed 8 away with Distance at 5 begins at 5.
	own.orbit = { yaw, work->allowed_pitch(pitch), work->allowed_distance(work->distance) };
	if (work->capture_the_mouse && is_empty(work->only_while_held)) {
		take_mouse(work.tree(), own.has_mouse);
	}
	// The add-on begins to listen when it is first asked.
	(void)mouse_moved(work.tree());
}

static void steer(const Work<TWOrbitCameraAction> &work, TWOrbitCameraAction::Orbit &orbit, double delta) {
	// The condition applies to the mouse alone: turn_asked_for() adds the stick either way, and
	// the wheel below zooms whether or not anything is held.
	const Vector2 turn =
			turn_asked_for(work, is_empty(work->only_while_held) || input_held(work->only_while_held), delta);
	// To look right the camera swings round to its left, so yaw goes down, and to look down it
	// rises, so pitch goes up. That is why the pitch sign is the opposite of Mouse Look's.
	orbit.yaw -= Math::deg_to_rad(double(turn.x));
	orbit.pitch = work->allowed_pitch(orbit.pitch + Math::deg_to_rad(double(turn.y)));
	if (work->zoom_step > 0) {
		// Turning by 2 with a step of 0.75 brings the camera from 5 to 3.5. The limit is applied
		// to the stored distance, so turning on past the end builds up nothing to undo.
		orbit.distance = work->allowed_distance(orbit.distance - wheel_turned(work.tree()) * work->zoom_step);
	}
}

static Vector3 follow(
		const TWOrbitCameraAction &settings, std::optional<Vector3> &pivot, const Node3D &circled, double delta) {
	const Vector3 head = settings.head_of(circled);
	const bool trails = settings.smoothing > 0 && pivot;
	// With smoothing 5 and a delta of 1/60 the pivot closes a twelfth of the gap. The clamp stops
	// a long frame from overshooting: 30 times 0.05 would be 1.5, and becomes 1. The shoulder
	// offset isn't part of the pivot, so it turns with the view without lag.
	pivot = trails ? pivot->lerp(head, CLAMP(settings.smoothing * delta, 0.0, 1.0)) : head;
	return *pivot;
}

static Vector3 in_front_of_walls(const Node3D &camera, Node3D *circled, const Vector3 &focus, const Vector3 &wanted) {
	constexpr real_t gap = 0.2;
	const std::optional<Vector3> wall = obstacle_between<CollisionObject3D>(camera, circled, focus, wanted, 64);
	// Stays 0.2 short of the wall, measured from the focus: a wall 3 away puts the camera at 2.8.
	// With the wall nearer than the gap it ends on the focus itself and not behind it.
	return wall ? focus + focus.direction_to(wanted) * MAX(focus.distance_to(*wall) - gap, real_t(0)) : wanted;
}

static void circle(Work<TWOrbitCameraAction> &work, double delta) {
	Node3D *camera = work.node<Node3D>(work->camera_path);
	if (!camera) {
		return TW_WARN(work, _warn_orbit, NO_CAMERA, nullptr);
	}
	Node3D *circled = circled_by(work, camera);
	if (!circled) {
		return work->around_path.is_empty() ? TW_WARN(work, _warn_orbit, CIRCLES_ITSELF, camera)
											: TW_WARN(work, _warn_orbit, NOTHING_TO_CIRCLE, nullptr);
	}
	// Global positions need both nodes in the tree.
	if (!camera->is_inside_tree() || !circled->is_inside_tree()) {
		return;
	}
	TWMachineBase::core_smooth_moved_in_physics(camera);

	auto &[orbit, pivot, has_mouse] = work.own();
	steer(work, orbit, delta);
	// The camera is placed from and aimed at this shifted point, so the whole view slides and the
	// circled node stands off centre.
	const Vector3 focus = follow(*work, pivot, *circled, delta) + orbit.right() * real_t(work->over_the_shoulder);
	const Vector3 wanted = focus + orbit.outward() * real_t(orbit.distance);
	// What a wall takes off the distance isn't remembered: the camera is back as soon as the wall is gone.
	const Vector3 place = work->keep_out_of_walls ? in_front_of_walls(*camera, circled, focus, wanted) : wanted;
	camera->set_global_position(place);
	// look_at() needs a direction, and there is none when a wall has pushed the camera onto the
	// focus. It then keeps the rotation it had.
	if (place.distance_to(focus) > 0.01) {
		camera->look_at(focus, Vector3(0, 1, 0));
	}
}

static void stop(Work<TWOrbitCameraAction> &work) {
	// Goes by has_mouse, so nothing happens if start() didn't take the mouse.
	let_mouse_go(work.tree(), work.own().has_mouse);
}

TW_DESCRIBE(TWOrbitCameraAction) {
	kind.does_once<start>();
	kind.update<circle>();
	kind.exit<stop>();

	TW_SETTING(camera_path, "The camera. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(around_path,
			"What the camera circles, such as the player, a car or a building. Leave empty for Self, when this Machine is on the player and the camera is another node.");
	TW_SETTING(height, "How far above that node's feet the camera aims, so it looks at a head.");
	TW_SETTING(over_the_shoulder,
			"How far to one side the whole view slides, in metres, so the character stands to one side of the picture and you can see past it for an over-the-shoulder view. Positive puts it over the right shoulder, negative the left, and 0 sits straight behind.");
	TW_SETTING(distance, "How far away the camera starts, in metres.").amount();
	TW_SETTING(closest, "How close the wheel can bring it.").amount();
	TW_SETTING(farthest, "How far the wheel can take it.").amount();
	TW_SETTING(zoom_step, "How far each notch of the wheel moves it, in metres. 0 leaves the wheel alone.").amount();
	TW_SETTING(sensitivity, "How far the view turns for each pixel the mouse moves, in degrees.")
			.range("0,2,0.001,or_greater,hide_slider");
	TW_SETTING(stick_speed,
			"How fast the right stick turns the view when pushed all the way, in degrees a second. 0 leaves the stick alone.")
			.range("0,720,1,or_greater,suffix:°,hide_slider");
	TW_SETTING(lowest, "How far below the thing it circles the camera may go, in degrees. 0 keeps it level or above.")
			.range("0,89,0.1,suffix:°,hide_slider");
	TW_SETTING(highest, "How far above it the camera may go, in degrees.").range("0,89,0.1,suffix:°,hide_slider");
	TW_SETTING(invert_up_and_down,
			"Moving the mouse up looks down, as some players prefer. The camera rises over the character where it would normally dip behind it.");
	TW_SETTING(only_while_held,
			"Only turn with the mouse while this is held, such as Mouse: Right Button. Empty turns whenever the mouse moves. The right stick turns the view either way, so a player on a gamepad has nothing to hold down. Set Stick Speed to 0 to stop that too.");
	TW_SETTING(capture_the_mouse,
			"Hide the mouse and keep it in the window while turning. Esc gives it back and a click in the game takes it again. It also comes back when the state is left. Left off when turning only while something is held, so the pointer stays free.");
	TW_SETTING(keep_out_of_walls,
			"Pull the camera in front of a wall or the floor between it and what it circles, so it never looks through them.");
	TW_SETTING(smoothing,
			"How quickly the camera catches up with what it circles, as a share of the gap closed each second. 0 sticks to it exactly.")
			.range("0,30,0.01,or_greater,hide_slider");
}
