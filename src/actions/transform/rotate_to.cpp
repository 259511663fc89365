/*
 * Turns a node to an angle or by one, either as a glide over time or by holding it there on Every
 * Frame. start() picks between the two: hold() writes the angle directly, while a glide gets its
 * start and goal worked out and goes to begin_glide(). step() makes the same choice on each
 * update. Both ways build their Glide with turn_of(), so they agree on which property is written
 * and how.
 */
#include "glide.hpp"

#include "kind/kind.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/nodes/claims.hpp"

using namespace godot;

class TWRotateToAction : public TWMachineAction {
	TW_KIND(TWRotateToAction, TWMachineAction,
			"Turn a node to an angle, or by one, over time, then finish. It suits a door on its hinge, a lever or a chest's lid. To an angle it takes the shortest way round. On Every Frame it keeps the node at the angle, such as a needle that follows a variable.")

	NodePath node_path;
	double angle = 0;
	double tip = 0;
	double turn = 0;
	double roll = 0;
	bool relative = false;
	double duration = 1;

	bool uses_run_mode_default() const override { return true; }
	String summary_default() const override {
		const String value =
				may_be_for_3d(*this) ? axis_words(tip, turn, roll, relative ? "nothing" : "level") : said(angle);
		return repeats() ? vformat("Keep%s turned to %s", node_in_line(node_path), value)
						 : vformat("Rotate%s %s %s%s", node_in_line(node_path), relative ? "by" : "to", value,
								   over_seconds(duration));
	}
	bool finishes_as_it_starts_default() const override {
		// A duration from a variable isn't known in advance, so only a typed-in one can promise
		// this.
		return !repeats() && duration <= 0 && is_typed_in("duration");
	}
	bool works_after_finishing_default() const override { return repeats(); }
	bool needs_every_tick_default() const override { return repeats() || get_update_interval() > 0; }

	TW_PLAIN_WARNING_OF(_warn_rotate, Node *node,
			"Rotate To on {machine}: {why}. Pick a 2D node, a 3D node or a Control under Node.",
			{ "why", missing_node_words(node_path, node, "turn") })
};

// All angles here are in degrees.

static void put_heading(Node *node, const Variant &heading) {
	if (Node2D *flat = Object::cast_to<Node2D>(node)) {
		change_or_move_for_good(
				flat, TW_NAME("rotation"), rotation_for_heading_2d(*flat, Math::deg_to_rad(double(heading))));
	}
}

// A 2D node is turned to where it looks in the world, however its parents are turned or mirrored.
static Glide::Put put_for(const Node *node, bool relative) {
	// Turning by an angle leaves this null, so the glide works on the plain rotation property,
	// where a turn of 360 isn't folded into a heading.
	return !relative && Object::cast_to<Node2D>(node) ? put_heading : nullptr;
}

// To the angles as they are typed in, not yet from anywhere.
static Glide turn_of(const TWRotateToAction &action, const Node *node, bool relative) {
	Glide turn;
	turn.minds_physics = moves_in_physics(node);
	turn.put = put_for(node, relative);
	if (is_2d(node)) {
		turn.property = TW_NAME("rotation_degrees");
		turn.goal = action.angle;
	} else {
		// Outside the tree nothing above has turned it.
		turn.property = node->is_inside_tree() ? TW_NAME("global_rotation_degrees") : TW_NAME("rotation_degrees");
		turn.goal = Vector3(real_t(action.tip), real_t(action.turn), real_t(action.roll));
	}
	return turn;
}

static bool is_in_a_mirror(const Node *node) {
	// A negative determinant means the parent is flipped, as with a scale of (-1, 1). Adding to
	// the rotation then turns the node the other way on screen, which is why start() subtracts.
	const CanvasItem *parent = Object::cast_to<CanvasItem>(node->get_parent());
	return Object::cast_to<Node2D>(node) && parent && parent->get_global_transform().determinant() < 0;
}

static double heading_without_nudges(Node2D *node) {
	const Placing placing(node);
	const NudgesOff bare(node);
	// The heading is worked out before the two objects above go out of scope, so it is read while
	// they are in force.
	return Math::rad_to_deg(heading_2d(*node));
}

static double nearest_degrees(double from, double to) {
	// From 350 to 10 the difference is -340, which wraps to 20, so the goal becomes 370 and the
	// node doesn't go back through the whole circle.
	return from + Math::wrapf(to - from, -180.0, 180.0);
}

// The same rotation, by the shortest way round each axis.
static Variant nearest_to(const Variant &from, const Variant &goal) {
	if (is_number(goal)) {
		return nearest_degrees(from, goal);
	}
	const Vector3 start = from;
	Vector3 end = goal;
	for (int axis = 0; axis < 3; axis++) {
		// Each axis is wrapped on its own: a turn from 170 to -170 about Y ends at 190.
		end[axis] = real_t(nearest_degrees(start[axis], end[axis]));
	}
	return end;
}

// The goal is built from the settings on each call, so a variable that changes is followed. One
// that isn't finite is skipped, and the node stays as it is.
static void hold(Work<TWRotateToAction> &work, Node *node) {
	keep_in_step(work, node);
	const Glide turn = turn_of(*work, node, false);
	if (is_finite_value(turn.goal)) {
		turn.apply(node, turn.goal);
	}
}

static void start(Work<TWRotateToAction> &work) {
	Node *node = work.node(work->node_path);
	if (!has_a_place(node)) {
		return TW_GIVE_UP(work, _warn_rotate, node);
	}
	// Every Frame is handled before Relative and Duration are looked at, so neither has an effect
	// there.
	if (work.every_frame()) {
		return hold(work, node);
	}
	Glide turn = turn_of(*work, node, work->relative);
	// The start has to be in the same measure as what the glide writes: a heading in the world if
	// put_heading() does the writing, and the property's own value otherwise.
	turn.from = turn.put ? Variant(heading_without_nudges(Object::cast_to<Node2D>(node)))
						 : lasting_value(node, turn.property);
	if (work->relative) {
		// The sum isn't wrapped, so 360 from 30 ends at 390 and makes a full circle.
		turn.goal = worked_out(turn.from, is_in_a_mirror(node) ? Variant::OP_SUBTRACT : Variant::OP_ADD, turn.goal);
	} else if (work->duration > 0) {
		// A turn that takes no time has no way round to choose, so its goal stays as typed.
		turn.goal = nearest_to(turn.from, turn.goal);
	}
	begin_glide(work, node, turn);
}

static void step(Work<TWRotateToAction> &work, double delta) {
	Node *node = work.node(work->node_path);
	// On Every Frame, a node that is missing or has no place goes to glide_on() as well.
	if (work.every_frame() && has_a_place(node)) {
		hold(work, node);
	} else {
		glide_on(work, delta, false);
	}
}

TW_DESCRIBE(TWRotateToAction) {
	kind.enter<start>();
	kind.update<step>();

	// Relative and Duration are hidden on Every Frame, where hold() doesn't use them.
	const auto turns_once = [](const TWRotateToAction &action) { return !action.repeats(); };
	TW_SETTING(node_path, "Node to turn. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(angle, "For a 2D node or a Control, the angle in degrees. 0 faces right and 90 faces down.")
			.shown_when(may_be_for_2d);
	TW_SETTING(tip, "For a 3D node, degrees about X, as a head nods.").shown_when(may_be_for_3d);
	TW_SETTING(turn, "For a 3D node, degrees about Y, as a door swings.").shown_when(may_be_for_3d);
	TW_SETTING(roll, "For a 3D node, degrees about Z, as a plane banks.").shown_when(may_be_for_3d);
	TW_SETTING(relative, "Turn by this much from where it starts. 360 is a full circle then.").shown_when(turns_once);
	TW_SETTING(duration, "Seconds the turn takes. Zero turns it at once.").seconds().shown_when(turns_once);
}
