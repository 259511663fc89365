#include "design/kind.hpp"
#include "design/places.hpp"
#include "design/readers.hpp"
#include "design/warning.hpp"
#include "design/wording.hpp"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>

namespace godot {

class TWSetVelocityAction : public TWMachineAction {
	TW_KIND(TWSetVelocityAction, TWMachineAction)

public:
	NodePath node_path;
	Variant velocity = Vector3();
	bool local_space = false;
	bool set_x = true;
	bool set_y = true;
	bool set_z = true;

	String summary_default() const override;
	bool wants_physics_default() const override { return true; }

	void _warn_set_velocity(Node *m, int32_t index, Node *node) const;
};

String TWSetVelocityAction::summary_default() const {
	const String body = name_in_line(node_path, "");
	return vformat("Move%s at %s", body.is_empty() ? body : " " + body, said(velocity));
}

void TWSetVelocityAction::_warn_set_velocity(Node *m, int32_t index, Node *node) const {
	static constexpr Warning no_node = {
		"Set Velocity on {machine}: Node points at nothing, so nothing is moved. Pick a RigidBody or a CharacterBody, 2D or 3D, under Node."
	};
	static constexpr Warning no_body = {
		"Set Velocity on {machine}: {node} is not a RigidBody or a CharacterBody, so it has no velocity to set, so nothing is moved. Pick a RigidBody or a CharacterBody, 2D or 3D, under Node."
	};
	tell(node ? no_body : no_node, m, index, { { "node", node } });
}

// Null for a node that isn't moved by a velocity.
static const char *property_that_moves(const Node *node) {
	if (Object::cast_to<RigidBody2D>(node) || Object::cast_to<RigidBody3D>(node)) {
		return "linear_velocity";
	}
	return Object::cast_to<CharacterBody2D>(node) || Object::cast_to<CharacterBody3D>(node) ? "velocity" : nullptr;
}

static void set_velocity(Work<TWSetVelocityAction> &push) {
	Node *node = node_of(push.machine, push->node_path);
	const char *const property = property_that_moves(node);
	if (!property) {
		TW_WARN(push, _warn_set_velocity, node);
		return;
	}
	if (const Node2D *body = Object::cast_to<Node2D>(node)) {
		const Vector2 typed = as_vector2(push->velocity);
		const Vector2 wanted = push->local_space ? typed.rotated(body->get_global_rotation()) : typed;
		const Vector2 now = node->get(property);
		node->set(property, Vector2(push->set_x ? wanted.x : now.x, push->set_y ? wanted.y : now.y));
	} else if (const Node3D *body = Object::cast_to<Node3D>(node)) {
		const Vector3 typed = as_vector3(push->velocity);
		const Vector3 wanted = push->local_space ? body->get_global_basis().orthonormalized().xform(typed) : typed;
		const Vector3 now = node->get(property);
		node->set(property,
				Vector3(push->set_x ? wanted.x : now.x, push->set_y ? wanted.y : now.y,
						push->set_z ? wanted.z : now.z));
	}
}

TW_DESCRIBE(TWSetVelocityAction) {
	kind.category("physics");
	kind.help(
			"Set how fast a body is moving, on a RigidBody or a CharacterBody, in 2D or 3D. Leave an axis unticked to keep whatever it is doing on that axis, so you can change direction without cancelling a fall. A character walked by Move Character has its sideways speed set by that action every frame, so there only the up-and-down speed lasts, as for a bounce or a launch pad. To push a walking character sideways, a knockback, use Apply Force.");
	kind.does<set_velocity>();

	TW_SETTING(node_path).help("The body. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(velocity)
			.declared(Variant::VECTOR3)
			.in_2d(Vector2())
			.help("The speed and direction, in metres per second in 3D or pixels per second in 2D. A 2D body uses X and Y.");
	TW_SETTING(local_space).help("Treat it as the body's own directions, so forward means the body's forward.");
	TW_SETTING(set_x).help("Change the sideways speed.");
	TW_SETTING(set_y).help("Change the up and down speed.");
	TW_SETTING(set_z).only_in_3d().help("Change the forward speed. 3D only, because a 2D body has no third axis.");

	ClassDB::bind_method(
			D_METHOD("_warn_set_velocity", "m", "index", "node"), &TWSetVelocityAction::_warn_set_velocity);
}

} // namespace godot
