/*
 * Keeps a node moving at a steady speed, in one of two ways. When the slot gets no updates and its
 * numbers are finite, start hands the job to the add-on's movers and remembers what they return.
 * Otherwise keep_moving does the work on each update, and works the velocity out anew each time.
 * The remembered job decides between the two: while there is one, keep_moving leaves the node
 * alone, and stop gives the job back on exit.
 */
#include "placed_node.hpp"

#include "kind/kind.hpp"
#include "toolbox/motion/body.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/motion/walking.hpp"
#include "toolbox/nodes/claims.hpp"
#include "toolbox/physics/changes.hpp"

#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>

using namespace godot;

class TWTranslateAction : public PhysicsAction {
	TW_KIND(TWTranslateAction, TWMachineAction,
			"Keep a node moving while the state runs, forward or in one direction, such as a bullet, a cloud or the credits. A body is given a velocity, so walls still stop it. The state doesn't wait for it.")

	TW_ENUM(Way, FORWARD, A_DIRECTION)

	NodePath node_path;
	Way way = FORWARD;
	Variant direction = Vector2(1, 0);
	double speed = 10;

	// Kept between start, keep_moving and stop. A mover of nil means that no job was handed over.
	struct Memory {
		Variant mover;
	};

	String summary_default() const override {
		return way == A_DIRECTION
				? vformat("Keep%s moving along %s at %s", node_in_line(node_path), said(direction), number(speed))
				: vformat("Keep%s moving forward at %s", node_in_line(node_path), number(speed));
	}
	// A way and a speed that can't change are left to the add-on's movers.
	bool needs_every_tick_default() const override { return reads_variables() || get_update_interval() > 0; }

	TW_PLAIN_WARNING_OF(_warn_move, Node *node,
			"Translate on {machine}: {why}. Pick a 2D node, a 3D node or a Control under Node.",
			{ "why", missing_node_words(node_path, node, "move") })
};

// Only the way of the direction counts, not its length: (3, 4) at a speed of 10 gives (6, 8). The
// check comes last, so that a number which isn't finite in either the direction or the speed can't
// reach the node.
template <typename V>
static V velocity_along(const V &direction, double speed) {
	const V velocity = unit_along(direction) * real_t(speed);
	return finite_or_zero(velocity);
}

// Bodies are given a velocity, so that walls hold them.
template <typename N>
static void move(Work<TWTranslateAction> &work, N &node, double delta) {
	using RigidBody = std::conditional_t<is_flat<N>, RigidBody2D, RigidBody3D>;
	using Character = std::conditional_t<is_flat<N>, CharacterBody2D, CharacterBody3D>;
	// Read on every call, so a node that turns while it moves forward curves along with its
	// facing.
	const VectorOf<N> velocity = velocity_along(
			work->way == TWTranslateAction::FORWARD ? way_ahead_of(node) : as_vector_of(node, work->direction),
			work->speed);
	if (RigidBody *body = Object::cast_to<RigidBody>(&node)) {
		// No delta here, since the physics engine multiplies by time itself.
		body->set_linear_velocity(velocity);
	} else if (Character *character = Object::cast_to<Character>(&node)) {
		character->set_velocity(velocity);
		work.machine->move_character(character, false, 0, delta);
	} else {
		// A node without a body is placed by hand, so the velocity becomes a step: 10 a second
		// over a tick of 0.1 seconds moves it by 1.
		step_by(&node, in_3d(velocity * real_t(delta)));
	}
}

static void start(Work<TWTranslateAction> &work) {
	Node *node = work.node(work->node_path);
	if (!has_a_place(node)) {
		return TW_WARN(work, _warn_move, node);
	}
	about_to_travel(node);
	const bool forward = work->way == TWTranslateAction::FORWARD;
	// A mover is given the speed and direction as they are now, so it only suits a slot that gets
	// no updates. The direction is tested only when it is used, so a bad one doesn't matter while
	// the way is forward.
	if (!work.gets_updates() && is_finite_value(work->speed) && (forward || is_finite_value(work->direction))) {
		TWMachineBase::core_smooth_moved_in_physics(node);
		work.own().mover =
				addon::movers.call(TW_NAME("add"), work.machine, node, work->speed, forward, work->direction);
	}
}

static void keep_moving(Work<TWTranslateAction> &work, double delta) {
	// Left null while a mover has the job, or the node would be moved twice.
	Node *node = holds_nothing(work.own().mover) ? work.node(work->node_path) : nullptr;
	if (with_2d_or_3d<Node2D, Node3D>(node, [&](auto &placed) { move(work, placed, delta); })) {
		return;
	}
	// A Control is neither a Node2D nor a Node3D. It goes by the direction whatever the way is set
	// to, and by its position, as it has no velocity.
	if (Control *control = Object::cast_to<Control>(node)) {
		control->set_position(
				control->get_position() + velocity_along(as_vector2(work->direction), work->speed) * real_t(delta));
	}
}

// There is nothing to take back when start warned or when keep_moving did the work itself.
static void stop(Work<TWTranslateAction> &work) {
	const Variant &job = work.own().mover;
	if (!holds_nothing(job)) {
		addon::movers.call(TW_NAME("remove"), whole_part(job));
	}
}

TW_DESCRIBE(TWTranslateAction) {
	kind.script("keep_moving");
	kind.does_once<start>();
	kind.update<keep_moving>();
	kind.exit<stop>();

	TW_SETTING(node_path, "Node to move. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(way, "Forward is the way the node faces. A Control faces no way, and always goes by the direction.");
	TW_SETTING(direction,
			"The way to go, with two numbers in a 2D game and three in a 3D one. How long it is doesn't matter.")
			.declared(Variant::VECTOR2)
			.shown_for<&self_type::way, A_DIRECTION>();
	TW_SETTING(speed, "How far it goes in a second, in metres in 3D or pixels in 2D.").metres();
}
