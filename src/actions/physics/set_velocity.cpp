/*
 * Overwrites the velocity of a rigid or character body, one axis at a time. The node is tried as a
 * character first and as a rigid body second. Either way its present velocity goes through
 * changed, which swaps in the ticked axes and hands back the rest untouched. A node that is
 * neither is left alone and leads to the warning.
 */
#include "kind/kind.hpp"
#include "toolbox/motion/body.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/physics/rigid_bodies.hpp"

using namespace godot;

class TWSetVelocityAction : public PhysicsAction {
	TW_KIND(TWSetVelocityAction, TWMachineAction,
			"Set how fast a body is moving, on a RigidBody or a CharacterBody, in 2D or 3D. Leave an axis unticked to keep whatever it is doing on that axis, so you can change direction without cancelling a fall. A character walked by Move Character has its sideways speed set by that action every frame, so there only the up-and-down speed lasts, as for a bounce or a launch pad. To push a walking character sideways, a knockback, use Apply Force.")

	NodePath node_path;
	Variant velocity = Vector3();
	bool local_space = false;
	bool set_x = true;
	bool set_y = true;
	bool set_z = true;

	String summary_default() const override {
		const String body = name_in_line(node_path, "");
		return vformat("Move%s at %s", body.is_empty() ? body : " " + body, said(velocity));
	}

	TW_PLAIN_WARNING_OF(_warn_set_velocity, Node *node,
			node ? "Set Velocity on {machine}: {node} is not a RigidBody or a CharacterBody, so it has no velocity to set, so nothing is moved. Pick a RigidBody or a CharacterBody, 2D or 3D, under Node."
				 : "Set Velocity on {machine}: Node points at nothing, so nothing is moved. Pick a RigidBody or a CharacterBody, 2D or 3D, under Node.",
			{ "node", node })
};

// What a body that goes at `now` goes at afterwards.
template <class Body>
static VectorOf<Body> changed(const Work<TWSetVelocityAction> &work, const Body &body, VectorOf<Body> now) {
	const VectorOf<Body> told = as_vector_of(body, work->velocity);
	// Turned before the axes are picked, so the ticks choose among the axes of the body's
	// velocity, not among the axes of the setting as it was typed.
	const VectorOf<Body> wanted = work->local_space ? turned_with(body, told) : told;
	const bool sets[] = { work->set_x, work->set_y, work->set_z };
	// A flat body's vector has no third component, so set_z is not looked at for it and index 2 is
	// not touched.
	for (int axis = 0; axis < (is_flat<Body> ? 2 : 3); axis++) {
		if (sets[axis]) {
			// With now at (3, -5, 0), wanted at (10, 0, 0) and only Y unticked, the result is (10,
			// -5, 0), so a fall goes on while the direction changes.
			now[axis] = wanted[axis];
		}
	}
	return now;
}

static void set_velocity(Work<TWSetVelocityAction> &work) {
	Node *node = work.node(work->node_path);
	const auto of_character = [&](auto &body) {
		body.set_velocity(changed(work, body, body.get_velocity()));
		// Only the character branch makes this call, and it does so after the new velocity is in
		// place.
		note_driven(*work.machine, body);
	};
	const auto of_rigid = [&](auto &body) { body.set_linear_velocity(changed(work, body, velocity_now(body))); };
	// The rigid body is tried only when no character was found, and the warning needs both to
	// fail.
	if (!with_character(node, of_character) && !with_rigid_body(node, of_rigid)) {
		TW_WARN(work, _warn_set_velocity, node);
	}
}

TW_DESCRIBE(TWSetVelocityAction) {
	kind.does<set_velocity>();

	TW_SETTING(node_path, "The body. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(velocity,
			"The speed and direction, in metres per second in 3D or pixels per second in 2D. A 2D body uses X and Y.")
			.vector();
	TW_SETTING(local_space, "Treat it as the body's own directions, so forward means the body's forward.");
	TW_SETTING(set_x, "Change the sideways speed.");
	TW_SETTING(set_y, "Change the up and down speed.");
	TW_SETTING(set_z, "Change the forward speed. 3D only, because a 2D body has no third axis.").only_in_3d();
}
