/*
 * Pushes or turns a physics body, as a one-off shove or a little at each update. push() offers the
 * node to the rigid body path first and to the character path second, and warns when neither takes
 * it. Rigid bodies are given forces, impulses or torques for the engine to work out, while a
 * character has the push added to its velocity. Both paths get a vector from force_on(), which
 * applies the strength variable and local space. start() handles entering the state, where no
 * delta is given, and then goes through the same push().
 */
#include "base/physics_frame.hpp"
#include "kind/kind.hpp"
#include "toolbox/motion/body.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/physics/rigid_bodies.hpp"

using namespace godot;

enum { FORCE_ON_ONCE, NO_BODY, CANNOT_TURN };

class TWApplyForceAction : public PhysicsAction {
	TW_KIND(TWApplyForceAction, TWMachineAction,
			"Push a physics body with a shove, a jump, a wind or an explosion. Works on a RigidBody2D and a RigidBody3D. In 2D the X and Y of the force are used. On a CharacterBody2D or CharacterBody3D, as for a knockback, it changes the body's velocity. An impulse adds to it in one go, and a steady force adds a little every frame. Torque does nothing to a character body.")

	// To scripts it is "Kind", a name that is taken here.
	enum Push : int64_t { FORCE, IMPULSE, TORQUE };
	static EnumText text_of_enum(Push) { return { "Kind", "FORCE, IMPULSE, TORQUE" }; }

	NodePath node_path;
	Push kind = IMPULSE;
	Variant force = Vector3(0, 5, 0);
	double spin = 1000;
	StringName strength_variable;
	bool local_space = false;

	String summary_default() const override;

	// As far as the editor knows: a torque in 2D is one number.
	bool is_a_spin() const { return kind == TORQUE && shown_on_2d_known() && shown_on_2d(this); }

	TW_BOUND(static TypedArray<String>, kind_words) { return Array::make("Force", "Impulse", "Torque"); }

	TW_WARNING(_warn_apply_force, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Apply Force on {machine}: Kind Force on Once pushes for one physics step only, which barely moves anything. Set Run Mode to Every Frame for a steady push, or pick Impulse for one sudden shove.",
			"Apply Force on {machine}: {reason}, so nothing is pushed. Pick a RigidBody or a CharacterBody, 2D or 3D, under Node.",
			"Apply Force on {machine}: {node} is a character body, which Torque cannot turn. Turn it with Rotate To or Rotate instead.",
		};
		const String reason = node ? vformat("%s is not a RigidBody or a CharacterBody", node->get_name())
								   : String("Node points at nothing");
		report_warning(warnings, which, m, index, { { "node", node }, { "reason", reason } });
	}
};

String TWApplyForceAction::summary_default() const {
	const String word = label_of(text_of_enum(kind), kind);
	const String place = on_in_line(node_path);
	if (is_a_spin()) {
		return vformat("Torque %s%s", number(spin), place);
	}
	if (strength_variable.is_empty()) {
		return vformat("%s %s%s", word, said(force), place);
	}
	// With a variable the strength isn't known here, so only the direction is shown: (0, 5, 0)
	// reads as (0, 1, 0). A force that is neither vector type is shown as it stands.
	Variant direction = force;
	if (force.get_type() == Variant::VECTOR2) {
		direction = unit_along(Vector2(force));
	} else if (force.get_type() == Variant::VECTOR3) {
		direction = unit_along(Vector3(force));
	}
	return vformat("%s along %s at [%s]%s", word, said(direction), strength_variable, place);
}

using Pushing = Work<TWApplyForceAction>;

// In the world's directions. A body that once gets a speed that is no number never recovers, so that is no push.
template <typename Body>
static VectorOf<Body> force_on(const Pushing &work, const Body &body) {
	// The strength is set while the force still has three numbers, so a z part takes its share
	// even for a 2D body: (3, 0, 4) at strength 10 becomes (6, 0, 8), and the 2D body is pushed by
	// (6, 0).
	Vector3 told = as_vector3(work->force);
	if (!is_empty(work->strength_variable)) {
		told = unit_along(told) * real_t(work.number(told.length(), work->strength_variable));
	}
	const VectorOf<Body> own = as_vector_of(body, told);
	const VectorOf<Body> force = work->local_space ? turned_with(body, own) : own;
	return force.is_finite() ? force : VectorOf<Body>();
}

// A new body can't be turned before it has been through a physics step.
template <typename Body, typename Torque>
static void spin(Body &body, const Torque &torque, int32_t frames_left) {
	// A zero inverse inertia means that the engine can't turn the body yet, so the call waits a
	// physics frame and tries again. Once the body is out of the tree or no frames are left, the
	// torque is applied whatever the inertia is.
	const auto *state = direct_state_of(body);
	if (frames_left == 0 || !body.is_inside_tree() || (state && state->get_inverse_inertia() != Torque())) {
		return body.apply_torque_impulse(torque);
	}
	// The torque is captured by value, so a late spin has the strength it had when it was asked
	// for.
	in_next_physics_frame(&body, body.get_tree(), "Apply Force: spin when ready",
			[=](Body *waiting) { spin(*waiting, torque, frames_left - 1); });
}

// One number, about the only axis there is. Local space and the strength variable have no say
// here, unlike in 3D, where the torque comes through force_on().
static real_t torque_on(const Pushing &work, const RigidBody2D &) {
	return finite_or_zero(real_t(work->spin));
}

static Vector3 torque_on(const Pushing &work, const RigidBody3D &body) {
	return force_on(work, body);
}

// The engine takes a force for one step of its own, however long ago the last update was.
static real_t steps_since_update(const Pushing &work, double delta) {
	// Updates may be several steps apart, and the force is multiplied to make up for them: with
	// steps of 0.02 seconds and 0.1 since the last update, it is 5 times as strong. Without an
	// interval, or at a delta of one step or less, it stays as it is.
	const double step = work.machine->get_physics_process_delta_time();
	return work->get_update_interval() > 0 && delta > step && step > 0 ? real_t(std::round(delta / step)) : 1;
}

template <typename Body>
static void turn(const Pushing &work, Body &body, double delta) {
	constexpr int32_t most_frames = 10;
	// apply_torque() works for one physics step and has to be renewed by each update. A single run
	// uses an impulse instead, which takes effect in one go, and lets it wait up to 10 frames for
	// the body to be ready.
	if (work.every_frame()) {
		body.apply_torque(torque_on(work, body) * steps_since_update(work, delta));
	} else {
		spin(body, torque_on(work, body), most_frames);
	}
}

template <typename Body>
static void push_rigid_body(const Pushing &work, Body &body, double delta) {
	switch (work->kind) {
		case TWApplyForceAction::FORCE:
			return body.apply_central_force(force_on(work, body) * steps_since_update(work, delta));
		case TWApplyForceAction::IMPULSE:
			return shove(body, force_on(work, body));
		case TWApplyForceAction::TORQUE:
			return turn(work, body, delta);
	}
}

template <typename Body>
static void push_character(const Pushing &work, Body &body, double delta) {
	if (work->kind == TWApplyForceAction::TORQUE) {
		return TW_WARN(work, _warn_apply_force, CANNOT_TURN, &body);
	}
	// No mass comes into it. An impulse of 30 adds 30 to the velocity at once, and a force of 30
	// adds 0.5 in an update of 1/60 second.
	const VectorOf<Body> push = force_on(work, body) * real_t(work->kind == TWApplyForceAction::IMPULSE ? 1 : delta);
	// Whoever walks the body sets its velocity every frame, which would wipe the push out.
	if (is_walked(body)) {
		addon::move.call(TW_NAME("add_push"), &body, push);
	} else {
		body.set_velocity(body.get_velocity() + push);
	}
}

static void push(Pushing &work, double delta) {
	Node *node = work.node(work->node_path);
	// Each helper says whether the node was of its sort. A character asked for Torque counts as
	// taken, so push_character() warns about it and NO_BODY isn't told as well.
	if (!with_rigid_body(node, [&](auto &body) { push_rigid_body(work, body, delta); }) &&
			!with_character(node, [&](auto &body) { push_character(work, body, delta); })) {
		TW_WARN(work, _warn_apply_force, NO_BODY, node);
	}
}

static void start(Pushing &work) {
	const double delta = work.machine->get_physics_process_delta_time();
	if (work->kind == TWApplyForceAction::FORCE && !work.every_frame()) {
		TW_WARN(work, _warn_apply_force, FORCE_ON_ONCE, nullptr);
	}
	push(work, delta);
}

static bool goes_by_force(const TWApplyForceAction &action) {
	// While the editor doesn't know whether the body is 2D, a torque keeps the force fields shown,
	// as is_a_spin() is false until then.
	return !action.is_a_spin();
}

static bool may_go_by_spin(const TWApplyForceAction &action) {
	return action.kind == TWApplyForceAction::TORQUE && may_be_for_2d(action);
}

TW_DESCRIBE(TWApplyForceAction) {
	kind.does<push>();
	kind.enter<Kind<self_type>::do_first<start>>();

	TW_SETTING(node_path, "The body to push. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(kind,
			"Force pushes a little every frame it runs. Give it Run Mode Every Frame for a steady push. On Once it is one physics step of pushing, barely a nudge. Impulse pushes in one go, and Torque turns the body.");
	TW_SETTING(force,
			"Direction and strength, in global space unless Local Space is on. It is a Vector2 in a 2D game and a Vector3 in a 3D one. For Torque in 3D, the three numbers are the turn about each axis.")
			.vector(Vector2(0, -160))
			.shown_when(goes_by_force);
	TW_SETTING(spin,
			"The torque on a 2D body, for Kind Torque. Above zero turns it clockwise, and below zero the other way. A 2D thing turns only one way, so it is one number.")
			.shown_when(may_go_by_spin);
	TW_SETTING(strength_variable, "Read the strength from this variable, keeping the direction above.")
			.shown_when(goes_by_force);
	TW_SETTING(local_space, "Treat the direction as the body's own, so up means the body's up.");
}
