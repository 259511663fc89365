/*
 * Reads a body's velocity and stores it as a vector, as a plain speed, or both. read tries the
 * node as a character body first and as a rigid body second, and both routes end in
 * store_velocity, which turns the vector into the body's own directions if asked and writes the
 * variables. The routes differ in the source of the value: get_velocity for a character,
 * velocity_now for a rigid body.
 */
#include "kind/kind.hpp"
#include "toolbox/motion/body.hpp"
#include "toolbox/physics/rigid_bodies.hpp"

using namespace godot;

// Indexes into the warnings of _warn_velocity, in the same order.
enum { NO_BODY, GOES_NOWHERE };

class TWGetVelocityAction : public PhysicsAction {
	TW_KIND(TWGetVelocityAction, TWMachineAction,
			"Read how fast a body is moving, and which way. Read a character's running speed for its animation, how hard a crate is falling, or whether a ball has stopped rolling. It reads a CharacterBody's Velocity, as its last move left it, or a RigidBody's Linear Velocity, in 2D or 3D. Set Velocity is the other way round.")

	NodePath node_path;
	StringName store_in;
	StringName store_speed_in;
	bool local_space = false;

	String summary_default() const override {
		const String body = name_in_line(node_path);
		if (goes_nowhere()) {
			return vformat("Pick a variable for %s's velocity", body);
		}
		return stores_in_line({ { store_in, vformat("%s's %svelocity", body, local_space ? "own " : "") },
				{ store_speed_in, vformat("%s's speed", body) } });
	}

	bool goes_nowhere() const { return is_empty(store_in) && is_empty(store_speed_in); }

	TW_WARNING(_warn_velocity, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Get Velocity on {machine}: {reason}. Pick a CharacterBody or a RigidBody, 2D or 3D, under Node.",
			"Get Velocity on {machine}: Store In and Store Speed In are both empty, so what it reads goes nowhere. Pick a variable under one of them.",
		};
		const String reason = node
				? vformat("%s is not a CharacterBody or a RigidBody, so it has no velocity of its own",
						  node->get_name())
				: String("there is no body here to read");
		report_warning(warnings, which, m, index, { { "reason", reason } });
	}
};

// Undoes the body's rotation but not its scale, which orthonormalized takes out, so the length
// stays a true speed. A body turned by 90 degrees and moving at (0, 100) in the world gets (100,
// 0), which is straight ahead along its own X.
static Vector2 as_own(const Node2D &body, const Vector2 &velocity) {
	return body.get_global_transform().orthonormalized().basis_xform_inv(velocity);
}

// xform_inv multiplies by the transpose, which is the inverse only for an orthonormal basis, so
// the basis has to be orthonormalized first. A body turned half round about Y and moving at (0, 0,
// 5) gets (0, 0, -5), its own forward.
static Vector3 as_own(const Node3D &body, const Vector3 &velocity) {
	return body.get_global_basis().orthonormalized().xform_inv(velocity);
}

template <typename Body>
static void store_velocity(const Work<TWGetVelocityAction> &work, Body &body, const VectorOf<Body> &in_the_world) {
	if (work->goes_nowhere()) {
		return TW_WARN(work, _warn_velocity, GOES_NOWHERE, &body);
	}
	const VectorOf<Body> velocity = work->local_space ? as_own(body, in_the_world) : in_the_world;
	work.store(work->store_in, velocity);
	// A rotation keeps the length, so the speed is the same with local_space on or off.
	work.store(work->store_speed_in, velocity.length());
}

static void read(Work<TWGetVelocityAction> &work) {
	Node *node = work.node(work->node_path);
	// The rigid body is tried only after the character check fails, and the warning needs both to
	// fail. A body that was found but has no variable to go to is reported by store_velocity
	// instead.
	if (!with_character(node, [&](auto &body) { store_velocity(work, body, body.get_velocity()); }) &&
			!with_rigid_body(node, [&](auto &body) { store_velocity(work, body, velocity_now(body)); })) {
		TW_WARN(work, _warn_velocity, NO_BODY, node);
	}
}

TW_DESCRIBE(TWGetVelocityAction) {
	kind.does<read>();

	TW_SETTING(node_path, "The body to read. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(store_in,
			"The variable the velocity goes into, giving which way and how fast, in metres per second in 3D or pixels per second in 2D. Two numbers in a 2D game, three in a 3D one.");
	TW_SETTING(store_speed_in,
			"The variable its speed goes into, as one number for how fast, whichever way. 0 is standing still.");
	TW_SETTING(local_space,
			"Give the velocity in the body's own directions, not the world's. Forward is minus Z in 3D, plus X in 2D.");
}
