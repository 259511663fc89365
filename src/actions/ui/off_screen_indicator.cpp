/*
 * Keeps a marker Control over a 2D or 3D target, or at the screen's edge or on a ring round its
 * middle when it has to point the way. In every placement look_at first turns the target into a
 * Sight, then one of two functions makes a MarkerPlace from it, and put applies that to the
 * Control. This happens on each update and once more before the frame is drawn, with is_due
 * linking the two. Leaving the state stops the listening, restores the marker's own rotation and
 * hides it.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/cameras.hpp"
#include "toolbox/nodes/drawn_place.hpp"
#include "toolbox/nodes/signals.hpp"

#include <godot_cpp/classes/rendering_server.hpp>

using namespace godot;

// These are indexes into the warnings of _warn_marker, so both lists must keep the same order.
enum { NO_CONTROL, NO_MARKER, NOTHING_PICKED, NO_TARGET };

class TWOffScreenIndicatorAction : public TWMachineAction {
	TW_KIND(TWOffScreenIndicatorAction, TWMachineAction,
			"Keep a marker on the screen over something in the world, such as an arrow over the next objective, a name or a health bar over a character, or a \"!\" over someone to talk to. When the thing is off the screen the marker waits at the edge nearest it, turned to point at it, so the player always knows which way to go. The marker is any Control you make, such as a TextureRect with an arrow.")

	NodePath marker_path;
	NodePath target_path;
	double lift = 40;
	double edge_margin = 32;
	bool point_when_off_screen = true;
	bool only_when_off_screen = false;
	bool around_the_middle = false;
	double radius = 180;

	// What one run keeps between calls: whether a placement before drawing is owed, whether the
	// target was ever found, and the DrawnPlace that look_at asks for the target's position.
	struct Memory {
		bool is_due = false;
		bool has_seen_target = false;
		DrawnPlace drawn;
	};

	String summary_default() const override {
		return vformat(around_the_middle ? "Point round the middle at %s" : "Mark %s on the screen",
				name_in_line(target_path, not_picked()));
	}

	TW_WARNING(_warn_marker, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Off Screen Indicator on {machine}: {node} is not a Control, so there is nothing to put on the screen. The marker is a Control in your HUD, such as a TextureRect.",
			"Off Screen Indicator on {machine}: there is no node at {marker} to use as the marker. Pick a Control in your HUD, such as a TextureRect, under Marker.",
			"Off Screen Indicator on {machine}: nothing is picked to mark, so the marker stays hidden. Pick the thing it marks under Target.",
			"Off Screen Indicator on {machine}: there is no node at {target} to mark, so the marker stays hidden. Pick the thing it marks under Target.",
		};
		report_warning(warnings, which, m, index,
				{ { "node", node }, { "marker", name_in_line(marker_path) }, { "target", name_in_line(target_path) } });
	}
};

using MarkerWork = Work<TWOffScreenIndicatorAction>;

static const StringName &own_turn_key() {
	return TW_NAME("tarnwick_marker_turn");
}

// Where the marker's middle goes, and how it is turned there. Without a turn it keeps the one it has.
struct MarkerPlace {
	Vector2 middle;
	std::optional<double> turn;
	bool is_shown = true;
};

// From a camera that looks at the game from above, up on the screen is up. From any other, in front is up, and what
// lies behind the camera is always down.
static Vector2 direction_seen_by(const Camera3D *camera, const Vector3 &place) {
	// The camera looks along its negative Z axis, so the height of its Z axis is the sine of how
	// far it looks down. 0.45 is reached at about 27 degrees.
	constexpr real_t steep = 0.45;
	const Transform3D eye = camera->get_global_transform().orthonormalized();
	// Orthonormalized above, so a scaled camera does not distort the direction. In this space a
	// negative z is in front of the camera.
	const Vector3 seen = eye.basis.inverse().xform(place - eye.origin);
	const bool is_from_above = eye.basis.get_column(Vector3::AXIS_Z).y > steep;
	// Screen y grows downwards, hence -seen.y for up. In the other case seen.z serves as y: a
	// thing 5 in front has z = -5 and points up, one 5 behind has z = 5 and points down.
	return is_from_above && seen.z <= 0 ? Vector2(seen.x, -seen.y) : Vector2(seen.x, seen.z);
}

// A thing as it is seen by whoever looks at the marker.
struct Sight {
	// What there is to see of its world.
	Rect2 screen;
	// None for what is behind the camera.
	std::optional<Vector2> point;
	// From the middle of the screen, any length.
	Vector2 way;
};

static Sight look_at(Node *target, DrawnPlace &drawn, const Control *marker) {
	const Rect2 whole = marker->get_viewport_rect();
	if (const CanvasItem *flat = as_class<CanvasItem>(target)) {
		// A 2D target gets a point even when it is far outside the screen, so its way is simply
		// that point seen from the middle.
		const View view = view_on(flat, marker);
		const Vector2 point = view.to_screen.xform(drawn.of(*flat));
		return { view.screen.intersection(whole), point, point - view.screen.get_center() };
	}
	Node3D *solid = as_class<Node3D>(target);
	const Camera3D *camera = solid ? camera_on(solid, marker) : nullptr;
	if (!camera) {
		// Neither a 2D thing nor a 3D one with a camera. The zero way is read as up by
		// on_the_ring, and the missing point as up by over_it_or_at_the_edge.
		return { whole, std::nullopt, Vector2() };
	}
	const View view = view_through(camera, marker);
	const Vector3 place = drawn.of(*solid);
	Sight sight = { view.screen.intersection(whole), std::nullopt, direction_seen_by(camera, place) };
	// Projecting a place behind the camera would give a misleading point on the screen, so none is
	// set and the direction has to do.
	if (!camera->is_position_behind(place)) {
		sight.point = view.to_screen.xform(camera->unproject_position(place));
	}
	return sight;
}

// What lies in no direction is up.
static MarkerPlace on_the_ring(const MarkerWork &work, const Sight &sight) {
	const Vector2 way = sight.way.is_zero_approx() ? Vector2(0, -1) : sight.way.normalized();
	// With a radius of 180 and a thing straight to the right, way is (1, 0): the marker goes 180
	// pixels right of the middle and its angle is 0. That is why its picture should point right.
	return { sight.screen.get_center() + way * real_t(work->radius), way.angle() };
}

static MarkerPlace over_it_or_at_the_edge(const MarkerWork &work, const Sight &sight, const Control *marker) {
	const Rect2 &screen = sight.screen;
	const Vector2 middle = screen.get_center();
	// Without a point the thing is taken to be one screen height straight up, which ends at the
	// middle of the top edge. sight.way is not used here.
	const Vector2 point =
			sight.point ? *sight.point - Vector2(0, real_t(work->lift)) : middle - Vector2(0, screen.size.y);
	const Rect2 inner = screen.grow(real_t(-work->edge_margin));
	MarkerPlace placing;
	// The lift is already in the point, so a thing still on the screen counts as off it once its
	// lifted point leaves the inner rectangle. A margin that leaves no inner rectangle also leads
	// to the other branch.
	if (sight.point && inner.size.x > 0 && inner.size.y > 0 && inner.has_point(point)) {
		// On the screen the marker goes back to the rotation noted in start, so it does not keep
		// an angle from the edge.
		placing = { point, as_number(marker->get_meta(own_turn_key(), 0.0)), !work->only_when_off_screen };
	} else {
		const Vector2 way = point - middle;
		double share = 1;
		for (int axis = 0; axis < 2; axis++) {
			if (Math::abs(way[axis]) >= 0.00001) {
				// Shrinks the way until it fits the inner rectangle on both axes. On a 1152 by 648
				// screen with a margin of 32, half the inner size is 544 by 292. A point 1000
				// right and 200 down gives 0.544 and 1.46, so the marker lands 544 right and 108.8
				// down. An axis with almost no distance is passed over, as it would divide by
				// zero.
				share = MIN(share, inner.size[axis] * 0.5 / Math::abs(way[axis]));
			}
		}
		placing = { middle + way * real_t(share), way.angle() };
	}
	// Clears the turn for both branches, so put leaves the rotation alone altogether.
	if (!work->point_when_off_screen) {
		placing.turn.reset();
	}
	return placing;
}

static void put(Control *marker, const MarkerPlace &placing) {
	// A place that is not finite leaves the marker where it was, but its visibility is still set.
	if (placing.middle.is_finite()) {
		const Vector2 half = marker->get_size() / 2;
		// Turning about the middle keeps the middle in place. The rotation has to be set before
		// the global transform is read below, as that must hold the new turn.
		marker->set_pivot_offset(half);
		if (placing.turn) {
			marker->set_rotation(*placing.turn);
		}
		// A control's global position is that of its corner, which turns with it, on a canvas that may be moved and
		// scaled.
		const Vector2 middle = marker->get_canvas_transform().affine_inverse().xform(placing.middle);
		// Steps back from the middle to the corner. For an unscaled marker of 40 by 20, half is
		// (20, 10), and a quarter turn makes it (-10, 20).
		marker->set_global_position(middle - marker->get_global_transform().basis_xform(half));
	}
	marker->set_visible(placing.is_shown);
}

// Null for a target that isn't there to be marked. One that has been may go without a word.
static Node *find_target(MarkerWork &work) {
	if (work->target_path.is_empty()) {
		TW_WARN(work, _warn_marker, NOTHING_PICKED, nullptr);
		return nullptr;
	}
	Node *target = work.node(work->target_path);
	if (target && target->is_inside_tree()) {
		work.own().has_seen_target = true;
		return target;
	}
	// A node that exists but is outside the tree gives no warning either; the marker just hides
	// until it is back.
	if (!target && !work.own().has_seen_target) {
		TW_WARN(work, _warn_marker, NO_TARGET, nullptr);
	}
	return nullptr;
}

static void place(MarkerWork &work) {
	Node *node = work.node(work->marker_path);
	Control *marker = as_class<Control>(node);
	if (!marker) {
		return TW_WARN(work, _warn_marker, node ? NO_CONTROL : NO_MARKER, node);
	}
	Node *target = find_target(work);
	// The viewport and the canvas transforms used below need a marker inside the tree, so this is
	// checked before look_at.
	if (!target || !marker->is_inside_tree()) {
		return marker->hide();
	}
	const Sight sight = look_at(target, work.own().drawn, marker);
	put(marker, work->around_the_middle ? on_the_ring(work, sight) : over_it_or_at_the_edge(work, sight, marker));
}

static void follow(MarkerWork &work, double) {
	// Set on each update and cleared by place_before_drawing, so one update brings at most one
	// more placement, however often the signal comes.
	work.own().is_due = true;
	place(work);
}

// Cameras and bodies may have moved since the machine's turn, and the marker would trail them by a frame.
static void place_before_drawing(MarkerWork &work, const LateArguments &) {
	if (std::exchange(work.own().is_due, false) && work.machine->is_inside_tree()) {
		place(work);
	}
}

static void start(MarkerWork &work) {
	Control *marker = work.node<Control>(work->marker_path);
	// Noted once and left on the marker by put_away, so a later start does not mistake an angle
	// from pointing for the marker's own.
	if (marker && !marker->has_meta(own_turn_key())) {
		marker->set_meta(own_turn_key(), marker->get_rotation());
	}
	listen(work, RenderingServer::get_singleton(), TW_NAME("frame_pre_draw"), "Off Screen Indicator",
			place_before_drawing);
	follow(work, 0);
}

static void put_away(MarkerWork &work) {
	// Comes first, so that no placement before drawing can show the marker again after it is
	// hidden.
	stop_listening(work);
	if (Control *marker = work.node<Control>(work->marker_path)) {
		if (marker->has_meta(own_turn_key())) {
			marker->set_rotation(as_number(marker->get_meta(own_turn_key())));
		}
		marker->hide();
	}
}

// The settings hidden for around_the_middle are those that over_it_or_at_the_edge reads, and
// radius is read by on_the_ring alone. A setting used by both would have to lose its condition.
TW_DESCRIBE(TWOffScreenIndicatorAction) {
	kind.script("screen_marker");
	kind.finishes_and_does<start>();
	kind.update<follow>();
	kind.exit<put_away>();

	TW_SETTING(marker_path,
			"The marker, which is a Control in your HUD. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(target_path, "What it marks.");
	TW_SETTING(lift, "Move the marker this far above the thing, in pixels on the screen, so it sits above a head.")
			.hidden_for<&self_type::around_the_middle, true>();
	TW_SETTING(edge_margin, "Keep it this far in from the screen's edge when the thing is off screen, in pixels.")
			.amount()
			.hidden_for<&self_type::around_the_middle, true>();
	TW_SETTING(point_when_off_screen,
			"Turn the marker to point at the thing while it waits at the edge. Its picture should point right.")
			.hidden_for<&self_type::around_the_middle, true>();
	TW_SETTING(only_when_off_screen,
			"Hide the marker while the thing is on the screen, for a marker that only shows the way to something out of sight.")
			.hidden_for<&self_type::around_the_middle, true>();
	TW_SETTING(around_the_middle,
			"Keep the marker on a ring round the middle of the screen, turned to point the way the thing is. In front is up and behind is down. For a damage direction arrow, showing where a shot came from.");
	TW_SETTING(radius, "How far from the middle of the screen the ring is, in pixels.")
			.range("0,1000,1,or_greater,hide_slider")
			.shown_for<&self_type::around_the_middle, true>();
}
