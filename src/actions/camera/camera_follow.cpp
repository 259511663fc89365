/*
 * Moves a camera towards a followed node on each physics update, at an offset that can turn with
 * the node or rise over obstacles. start may put the camera in place early and finishes the action
 * at once, while follow does the lasting work. follow looks up both nodes afresh on each call, and
 * move_by then takes the 2D or 3D path by the camera's type. The mark tarnwick_followed on the
 * camera links the two: until follow sets it, the camera jumps into place, and afterwards it
 * eases.
 */
#include "camera_in_use.hpp"
#include "sight_line.hpp"

#include "kind/kind.hpp"

using namespace godot;

enum { NOTHING_TO_FOLLOW, NO_CAMERA, NOT_A_CAMERA };

class TWCameraFollowAction : public PhysicsAction {
	TW_KIND(TWCameraFollowAction, TWMachineAction,
			"Keep a camera on something, such as the player, a car or a thrown ball. It eases after its target without snapping, and the offset decides where the target sits on screen. Works with a Camera2D and a Camera3D. It carries on following for as long as the state is active, and does not hold the state up, so put a Wait or a transition beside it as usual.")

	NodePath camera_path;
	NodePath follow_path;
	StringName follow_variable;
	Variant offset = Vector3(0, 4, 6);
	double smoothing = 6.0;
	bool look_at_it = false;
	bool behind_it = false;
	bool keep_in_sight = false;

	bool names_nothing() const { return is_empty(follow_variable) && follow_path.is_empty(); }

	String summary_default() const override {
		return "Follow " + name_or(follow_variable, name_in_line(follow_path, "nothing yet"));
	}
	bool finishes_as_it_starts_default() const override { return true; }

	TW_WARNING(_warn_follow, TWMachineBase *m, int32_t index, int32_t which, Node *camera) {
		static constexpr Warning warnings[] = {
			"Camera Follow on {machine} has nothing named in Follow, so the camera follows nothing.",
			"Camera Follow on {machine}: there is no {path} to move, so the view stays where it is. Pick the camera under Camera.",
			"Camera Follow on {machine}: {node} is not a Camera2D or a Camera3D, so it is that node being moved, not the camera.",
		};
		report_warning(
				warnings, which, m, index, { { "path", name_in_line(camera_path, "camera") }, { "node", camera } });
	}
};

// Only its heading counts: a car that climbs or rolls doesn't take the camera along.
static Vector3 turned_behind(const Node3D &followed, const Vector3 &offset) {
	// Column 2 is the node's own Z axis, which points backwards in Godot. Flattened, it leaves
	// only the heading.
	Vector3 back = followed.get_global_basis().get_column(2);
	back.y = 0;
	// A node pointing straight up or down has no heading, so the offset is used unturned. Written
	// with a negation, the test catches NaN too.
	if (!(back.length() > 0.001)) {
		return offset;
	}
	back.normalize();
	// The first vector is the node's right, made by turning back a quarter. With back at (0, 0, 1)
	// the offset comes out unchanged. With back at (1, 0, 0) an offset of (0, 4, 6) becomes (6, 4,
	// 0).
	return Vector3(back.z, 0, -back.x) * offset.x + Vector3(0, offset.y, 0) + back * offset.z;
}

// The goal, or the lowest place above it from which the node is seen, or else one in front of what is in the way.
static Vector3 place_in_sight(Node3D &camera, Node *followed, const Vector3 &eye, const Vector3 &goal) {
	// Sixteen rises of 0.75 reach up to 12 units above the goal, tried from the lowest so that the
	// camera climbs no more than it must. At worst that makes 17 obstacle checks in one update,
	// counting the goal itself.
	constexpr int32_t rises = 16;
	constexpr real_t rise = 0.75;
	constexpr real_t gap = 0.3;

	const auto obstacle_before = [&](const Vector3 &place) {
		return obstacle_between<Node>(camera, followed, eye, place, 32);
	};
	const std::optional<Vector3> obstacle = obstacle_before(goal);
	if (!obstacle) {
		return goal;
	}
	for (int32_t i = 1; i <= rises; i++) {
		const Vector3 raised = goal + Vector3(0, rise * i, 0);
		if (!obstacle_before(raised)) {
			return raised;
		}
	}
	// No height helped, so the camera stops 0.3 short of what blocks the way to the goal: an
	// obstacle met 4 units from the eye puts it at 3.7. With eye and goal on nearly the same spot
	// there is no direction to step back along, and the goal stands.
	return eye.distance_to(goal) < 0.001 ? goal : *obstacle - eye.direction_to(goal) * gap;
}

static void face(Node3D &camera, const Vector3 &place) {
	const Vector3 way = place - camera.get_global_position();
	// look_at needs a point apart from the camera's own, so within 0.01 of it the camera keeps the
	// turn it has.
	if (!(way.length() > 0.01)) {
		return;
	}
	const Vector3 direction = way.normalized();
	Vector3 up(0, 1, 0);
	// Straight up or down the world's up says nothing, so the camera keeps the turn that it has.
	if (Math::abs(direction.y) > 0.999) {
		const Basis basis = camera.get_global_basis();
		const Vector3 own_up = basis.get_column(1).normalized();
		const Vector3 forward = -basis.get_column(2).normalized();
		// look_at can't use an up that lies along the view, so the axis less in line with the new
		// direction is taken. A level camera told to look straight down uses its forward, which is
		// at a right angle to down. One already looking down uses its own up.
		up = Math::abs(own_up.dot(direction)) < Math::abs(forward.dot(direction)) ? own_up : forward;
	}
	camera.look_at(place, up);
}

static void follow_in_3d(const TWCameraFollowAction &settings, Node3D &camera, Node *followed, real_t weight) {
	const Vector3 place = as_vector3(position_of(followed));
	// Null as well when what is followed is no Node3D, and the offset then stays fixed in the
	// world.
	const Node3D *leader = settings.behind_it ? Object::cast_to<Node3D>(followed) : nullptr;
	const Vector3 offset = as_vector3(settings.offset);
	Vector3 goal = place + (leader ? turned_behind(*leader, offset) : offset);
	if (settings.keep_in_sight) {
		// Sight is checked from half a unit above the node's origin, as a line from an origin at
		// floor level could be blocked by the floor itself.
		goal = place_in_sight(camera, followed, place + Vector3(0, 0.5, 0), goal);
	}
	// The move comes before the turn, because face works out its direction from where the camera
	// now stands.
	camera.set_global_position(camera.get_global_position().lerp(goal, weight));
	if (settings.look_at_it) {
		face(camera, place);
	}
}

static void follow_in_2d(const TWCameraFollowAction &settings, Node2D &camera, const Node *followed, real_t weight) {
	const Vector2 here = camera.get_global_position();
	const Vector2 next = here.lerp(as_vector2(position_of(followed)) + as_vector2(settings.offset), weight);
	// A camera that is as good as there is left alone, so a still scene doesn't set its position
	// over and over.
	if (!next.is_equal_approx(here)) {
		camera.set_global_position(next);
	}
}

// The camera node's type decides, not that of the node it follows. Any Node2D or Node3D is moved,
// camera or not, and a node that is neither stays as it is.
static void move_by(const TWCameraFollowAction &settings, Node *camera, Node *followed, real_t weight) {
	if (Node2D *flat = Object::cast_to<Node2D>(camera)) {
		follow_in_2d(settings, *flat, followed, weight);
	} else if (Node3D *solid = Object::cast_to<Node3D>(camera)) {
		follow_in_3d(settings, *solid, followed, weight);
	}
}

// A camera that has never followed anything jumps into place, so that a level doesn't open with a swoop.
static void jump_to(const TWCameraFollowAction &settings, Node *camera, Node *followed) {
	move_by(settings, camera, followed, 1);
	// Without this, physics interpolation would draw the camera sliding over from its old place.
	camera->reset_physics_interpolation();
}

static bool has_followed(const Node *camera) {
	return camera->has_meta(TW_NAME("tarnwick_followed"));
}

static Node *find_followed(const Work<TWCameraFollowAction> &work) {
	Node *followed = work.node(work->follow_path, work->follow_variable);
	// A node outside the tree has no global position to go by, so it counts as not found.
	return followed && followed->is_inside_tree() ? followed : nullptr;
}

static void follow(Work<TWCameraFollowAction> &work, double delta) {
	Node *camera = work.node(work->camera_path);
	TWMachineBase::core_smooth_moved_in_physics(camera);
	if (work->names_nothing()) {
		return TW_WARN(work, _warn_follow, NOTHING_TO_FOLLOW, nullptr);
	}
	Node *followed = find_followed(work);
	// What is followed may come and go during play, so its absence is passed over without a
	// warning. The camera just stays where it is.
	if (!followed) {
		return;
	}
	if (!camera) {
		return TW_WARN(work, _warn_follow, NO_CAMERA, nullptr);
	}
	if (has_followed(camera)) {
		// The weight is the share of the gap closed in this update: smoothing 6 at 60 updates a
		// second gives 0.1, so a gap of 10 shrinks to 9. The clamp keeps a long update from
		// overshooting, and a smoothing of 0 lands on the goal each time.
		move_by(*work, camera, followed, work->smoothing > 0 ? CLAMP(delta * work->smoothing, 0.0, 1.0) : 1);
	} else {
		// The mark stays with the camera, so a Camera Follow that takes over in a later state
		// eases from where the camera is.
		camera->set_meta(TW_NAME("tarnwick_followed"), true);
		jump_to(*work, camera, followed);
	}
	if (!is_camera(camera)) {
		TW_WARN(work, _warn_follow, NOT_A_CAMERA, camera);
	}
}

// A picture may be drawn before the first physics frame. By then what it follows may have been put elsewhere, so that
// frame still jumps.
static void start(Work<TWCameraFollowAction> &work) {
	Node *camera = work.node(work->camera_path);
	Node *followed = work->names_nothing() ? nullptr : find_followed(work);
	// The mark is left unset here, which is what lets the first call of follow jump once more.
	if (camera && camera->is_inside_tree() && followed && !has_followed(camera)) {
		jump_to(*work, camera, followed);
	}
	work.finish();
}

TW_DESCRIBE(TWCameraFollowAction) {
	kind.enter<start>();
	kind.update<follow>();

	TW_SETTING(camera_path, "The camera. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(follow_path, "What to follow.");
	TW_SETTING(follow_variable,
			"Follow the node held in this variable instead, so a machine can change who the camera watches.");
	TW_SETTING(
			offset, "Where the camera sits relative to what it follows. Two numbers in a 2D game, three in a 3D one.")
			.vector();
	TW_SETTING(smoothing,
			"How quickly it catches up, as a share of the gap closed each second. 0 sticks to the target exactly.")
			.range("0,30,0.01,or_greater,hide_slider");
	TW_SETTING(look_at_it, "Also turn the camera to face what it follows. 3D only.").shown_when(may_be_for_3d);
	TW_SETTING(behind_it,
			"Turn the offset with what it follows, so a camera set behind a car stays on its tail through a corner. Off keeps the offset fixed in the world, which suits a top-down or side view. 3D only.")
			.shown_when(may_be_for_3d);
	TW_SETTING(keep_in_sight,
			"Never let a hill or a wall come between the camera and what it follows. The camera rises over it, or where rising is not enough comes in front of it, so it never sits inside the ground. 3D only.")
			.shown_when(may_be_for_3d);
}
