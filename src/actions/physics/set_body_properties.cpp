/*
 * Sets one physical property of a body when the action runs. set_on_body finds the node and splits
 * the work in two: bounce and friction go to set_surface, which writes to a physics material of
 * the body's own, while mass, damping and the rotation lock go to set_on_rigid_body, which needs a
 * RigidBody2D or RigidBody3D. The surface path asks for a property rather than a class, so it
 * serves static bodies too. A number that is not finite reaches neither the body nor its material.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/own_resource.hpp"
#include "toolbox/nodes/properties.hpp"
#include "toolbox/physics/rigid_bodies.hpp"

#include <godot_cpp/classes/physics_material.hpp>

using namespace godot;

// Each of these picks the text at its place in the `warnings` array, so both keep the same order.
enum { NO_NODE, NO_MATERIAL, NOT_RIGID, NO_WEIGHT };

class TWSetBodyPropertiesAction : public PhysicsAction {
	TW_KIND(TWSetBodyPropertiesAction, TWMachineAction,
			"Change how a physics body behaves while the game runs, one property at a time, picked by name. Think of a crate that grows heavier when it fills with water, a ball that turns bouncy after a power-up, ice that makes everything slide, a barrel that rolls once it is knocked loose, or a slowing field that drags everything in it to a stop. Mass, Linear Damp, Angular Damp and Lock Rotation are a RigidBody's. Bounce and Friction belong to its physics material, which a StaticBody has as well, so a wall can be made bouncy too. The body is given its own material the first time, so changing one ball never changes every ball made from the same scene.")

	TW_ENUM(Property, MASS, LINEAR_DAMP, ANGULAR_DAMP, BOUNCE, FRICTION, LOCK_ROTATION)

	NodePath node_path;
	Property property = MASS;
	// Left unread for LOCK_ROTATION, which takes `lock_rotation` instead.
	double value = 1;
	bool lock_rotation = true;

	String summary_default() const override {
		if (property == LOCK_ROTATION) {
			return vformat("%s %s's rotation", lock_rotation ? "Lock" : "Unlock", name_in_line(node_path));
		}
		return vformat("Set %s's %s to %s%s", name_in_line(node_path), property_words(), number(value),
				property == MASS ? " kg" : "");
	}

	TW_WARNING(_warn_body_properties, TWMachineBase *m, int32_t index, int32_t which, Node *body) {
		static constexpr Warning warnings[] = {
			"Set Body Properties on {machine}: there is no body here. Pick a RigidBody2D or RigidBody3D under Node.",
			"Set Body Properties on {machine}: {node} is not a RigidBody or a StaticBody, so it has no {property} to change. Pick one that is under Node.",
			"Set Body Properties on {machine}: {node} is not a RigidBody2D or RigidBody3D, so it has no {property} to change. Pick one that is under Node.",
			"Set Body Properties on {machine}: a mass of {value} is not a weight Godot can use, so {node} keeps the one it has. Set Value above 0.",
		};
		report_warning(warnings, which, m, index,
				{ { "node", body }, { "property", property_words() }, { "value", number(value) } });
	}

	String property_words() const { return label_of(text_of_enum(property), property); }
};

// Bodies made from one scene share their material, and so does a body with its copy.
static Ref<PhysicsMaterial> own_material_of(Node *body) {
	const StringName &property = TW_NAME("physics_material_override");
	const StringName &own = TW_NAME("_tw_own_physics_material");
	Ref<PhysicsMaterial> used = body->get(property);
	// A body with no material starts from a fresh PhysicsMaterial, so there is a resource to make
	// its own.
	if (used.is_null()) {
		used.instantiate();
	}
	const Ref<PhysicsMaterial> material = own_resource(body, property, used, TW_NAME("_tw_physics_material_of"));
	// The material is also noted on the body. The note is written only when it holds another one,
	// so repeated runs leave the metadata alone.
	if (object_in(body->get_meta(own, false)) != material.ptr()) {
		body->set_meta(own, material);
	}
	return material;
}

static void set_surface(const Work<TWSetBodyPropertiesAction> &work, Node *body) {
	const float value = float(work->value);
	if (!has_property(body, TW_NAME("physics_material_override"))) {
		TW_WARN(work, _warn_body_properties, NO_MATERIAL, body);
	} else if (!Math::is_finite(value)) {
		// A bad number changes nothing and is not reported. It is caught before own_material_of,
		// so the body is given no material for a change that does not happen.
		return;
	} else if (work->property == TWSetBodyPropertiesAction::BOUNCE) {
		own_material_of(body)->set_bounce(value);
	} else {
		own_material_of(body)->set_friction(value);
	}
}

// What is no number would spread to the body's place, and to all that it touches.
template <typename Body>
static void set_on_rigid_body(const Work<TWSetBodyPropertiesAction> &work, Body &body) {
	using Action = TWSetBodyPropertiesAction;
	// Narrowed before the checks, since the narrow value is what is passed on. A mass of 1e-50 is
	// above 0 as a double but becomes 0 as a float, and is refused below.
	const float value = float(work->value);
	const bool is_usable = Math::is_finite(value);
	if (work->property == Action::LOCK_ROTATION) {
		body.set_lock_rotation_enabled(work->lock_rotation);
	} else if (work->property == Action::MASS) {
		// Not a number fails every comparison, so `value <= 0` alone would let it through. The
		// finite check is what stops it.
		if (!is_usable || value <= 0) {
			return TW_WARN(work, _warn_body_properties, NO_WEIGHT, &body);
		}
		body.set_mass(value);
	} else if (work->property == Action::LINEAR_DAMP && is_usable) {
		body.set_linear_damp(value);
		// In the default combine mode the damp is added to that of areas or the project's default.
		// Replacing makes this value the whole damp, so 0 means none.
		body.set_linear_damp_mode(Body::DAMP_MODE_REPLACE);
	} else if (work->property == Action::ANGULAR_DAMP && is_usable) {
		body.set_angular_damp(value);
		body.set_angular_damp_mode(Body::DAMP_MODE_REPLACE);
	}
}

static void set_on_body(Work<TWSetBodyPropertiesAction> &work) {
	Node *node = work.node(work->node_path);
	if (!node) {
		TW_WARN(work, _warn_body_properties, NO_NODE, node);
	} else if (is_any_of(work->property, TWSetBodyPropertiesAction::BOUNCE, TWSetBodyPropertiesAction::FRICTION)) {
		// Decided ahead of the rigid body test, which would turn away a StaticBody that does have
		// a material.
		set_surface(work, node);
	} else if (!with_rigid_body(node, [&](auto &body) { set_on_rigid_body(work, body); })) {
		TW_WARN(work, _warn_body_properties, NOT_RIGID, node);
	}
}

TW_DESCRIBE(TWSetBodyPropertiesAction) {
	kind.does<set_on_body>();

	TW_SETTING(node_path, "The body. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(property, "Which property to change, by its name.");
	TW_SETTING(value, "What it becomes, in kilograms for Mass, or 0 to 1 for Bounce and Friction.")
			.amount()
			.hidden_for<&self_type::property, LOCK_ROTATION>();
	TW_SETTING(lock_rotation, "Tick to keep it from turning, untick to let it turn again.")
			.shown_for<&self_type::property, LOCK_ROTATION>();
}
