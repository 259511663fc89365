#include "placed_node.hpp"

#include "kind/kind.hpp"
#include "toolbox/nodes/property_tween.hpp"

using namespace godot;

class TWRotateAction : public TWMachineAction {
	TW_KIND(TWRotateAction, TWMachineAction,
			"Keep a node turning at a steady speed while the state runs, such as a coin, a fan or a saw blade. The state doesn't wait for it.")

	NodePath node_path;
	double degrees_per_second = 90;
	double tip_per_second = 0;
	double turn_per_second = 90;
	double roll_per_second = 0;

	// Past 90° of tip the engine tells the angles of a 3D node by others that mean the same turn, as soon as anybody
	// has written where it is. Adding to those would turn it back. So these count for as long as nobody else turns it.
	struct Memory {
		std::optional<Vector3> angles;
		bool has_tween = false;
	};

	String summary_default() const override {
		return may_be_for_3d(*this)
				? vformat("Keep%s turning: %s degrees a second", node_in_line(node_path),
						  axis_words(tip_per_second, turn_per_second, roll_per_second, "0"))
				: vformat("Keep%s turning %s degrees a second", node_in_line(node_path), number(degrees_per_second));
	}
	// A speed that can't change is left to a tween.
	bool needs_every_tick_default() const override { return reads_variables() || get_update_interval() > 0; }

	TW_PLAIN_WARNING_OF(_warn_turn, Node *turning,
			"Rotate on {machine}: {why}. Pick a 2D node, a 3D node or a Control under Node.",
			{ "why", missing_node_words(node_path, turning, "turn") })
};

// Degrees a second, as the node takes them. Nil for a speed that turns nothing.
static Variant rate_for(const TWRotateAction &action, const Node *node) {
	const bool flat = is_2d(node);
	const Vector3 rate = flat
			? Vector3(real_t(action.degrees_per_second), 0, 0)
			: Vector3(real_t(action.tip_per_second), real_t(action.turn_per_second), real_t(action.roll_per_second));
	if (!rate.is_finite() || rate.is_zero_approx()) {
		return Variant();
	}
	return flat ? Variant(action.degrees_per_second) : Variant(rate);
}

static void turn_for(Node *node, const Variant &rate, double seconds, TWRotateAction::Memory &last) {
	const Placing placing(node);
	const auto turn_on = [&](auto &flat) {
		flat.set_rotation(flat.get_rotation() + real_t(Math::deg_to_rad(double(rate) * seconds)));
	};
	if (Node2D *flat = Object::cast_to<Node2D>(node)) {
		return turn_on(*flat);
	}
	if (Control *control = Object::cast_to<Control>(node)) {
		return turn_on(*control);
	}
	Node3D *solid = Object::cast_to<Node3D>(node);
	const Vector3 told = solid->get_rotation();
	Vector3 angles = last.angles.value_or(told);
	if (angles != told) {
		const Basis now = solid->get_basis();
		solid->set_rotation(angles);
		angles = solid->get_basis().is_equal_approx(now) ? angles : told;
	}
	last.angles = angles + Vector3(rate) * real_t(Math::deg_to_rad(seconds));
	solid->set_rotation(*last.angles);
}

// For a tween that counts through one second again and again. Each step adds its own part only: a tween of the property
// would wipe out a punch, which would then take its kick off a second time.
static Callable turner_of(Node *node, const Variant &rate) {
	struct Turning {
		double counted = 0;
		TWRotateAction::Memory last;
	};
	return late_call(node, "Rotate: turn",
			[rate, so_far = std::make_shared<Turning>()](Node *turning, const LateArguments &now) {
				const double second = now[0];
				const double passed = second - std::exchange(so_far->counted, second);
				// Below 0 another round has begun.
				turn_for(turning, rate, passed < 0 ? passed + 1 : passed, so_far->last);
			});
}

static void start(Work<TWRotateAction> &work) {
	Node *node = work.node(work->node_path);
	if (!has_a_place(node)) {
		return TW_WARN(work, _warn_turn, node);
	}
	const Variant rate = rate_for(*work, node);
	if (work.gets_updates() || rate.get_type() == Variant::NIL) {
		return;
	}
	const Ref<Tween> tween = tween_for(work.machine, moves_in_physics(node) ? node : work.machine, Pace());
	if (tween.is_valid()) {
		tween->set_loops()->tween_method(turner_of(node, rate), 0.0, 1.0, 1);
		// A round has to take its second also when the node is gone, or the engine goes round for ever in one frame.
		tween->parallel()->tween_interval(1);
		work.machine->keep_tween(work.index, tween);
		work.own().has_tween = true;
	}
}

static void turn(Work<TWRotateAction> &work, double delta) {
	Node *node = work.node(work->node_path);
	const Variant rate = has_a_place(node) && !work.own().has_tween ? rate_for(*work, node) : Variant();
	if (rate.get_type() != Variant::NIL) {
		keep_in_step(work, node);
		turn_for(node, rate, delta, work.own());
	}
}

TW_DESCRIBE(TWRotateAction) {
	kind.script("keep_turning");
	kind.does_once<start>();
	kind.update<turn>();

	TW_SETTING(node_path, "Node to turn. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(degrees_per_second,
			"For a 2D node or a Control, how fast it turns clockwise. Below 0 turns it the other way.")
			.shown_when(may_be_for_2d);
	TW_SETTING(tip_per_second, "For a 3D node, degrees a second about X, as a wheel rolls.").shown_when(may_be_for_3d);
	TW_SETTING(turn_per_second, "For a 3D node, degrees a second about Y, as a coin spins.").shown_when(may_be_for_3d);
	TW_SETTING(roll_per_second, "For a 3D node, degrees a second about Z, as a propeller turns.")
			.shown_when(may_be_for_3d);
}
