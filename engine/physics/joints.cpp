// Joints keep their values and the paths of their two bodies. The simulation knows nothing of them.

#include <core/bind.hpp>

#include <godot_cpp/classes/damped_spring_joint2d.hpp>
#include <godot_cpp/classes/groove_joint2d.hpp>
#include <godot_cpp/classes/hinge_joint3d.hpp>
#include <godot_cpp/classes/pin_joint2d.hpp>
#include <godot_cpp/classes/pin_joint3d.hpp>

namespace godot {

// Hands the fields of the 2D and 3D joints to the engine as properties, one _bind_methods for each
// class, each passing member pointers to a Binder. Nothing is computed or checked here on the way.
// Joint2D and Joint3D bind what their joints share, the paths node_a and node_b and the collision
// switch, and the derived classes add their own. The bias sits in the base class in 2D, but in the
// single joints in 3D.
void Joint2D::_bind_methods() {
	Binder<Joint2D> bind;
	bind.field("node_a", &Joint2D::node_a);
	bind.field("node_b", &Joint2D::node_b);
	bind.field("bias", &Joint2D::bias);
	// The property speaks of disabling collision and its accessors of excluding nodes, so neither
	// accessor name could be formed from the property's.
	bind.field("disable_collision", "set_exclude_nodes_from_collision", "get_exclude_nodes_from_collision",
			&Joint2D::disable_collision);
}

void PinJoint2D::_bind_methods() {
	Binder<PinJoint2D> bind;
	bind.field("softness", &PinJoint2D::softness);
	// A switch is read through is_ and not get_, which is why its accessor names are written out.
	bind.field("angular_limit_enabled", "set_angular_limit_enabled", "is_angular_limit_enabled",
			&PinJoint2D::angular_limit_enabled);
	bind.field("angular_limit_lower", &PinJoint2D::angular_limit_lower);
	bind.field("angular_limit_upper", &PinJoint2D::angular_limit_upper);
	bind.field("motor_enabled", "set_motor_enabled", "is_motor_enabled", &PinJoint2D::motor_enabled);
	bind.field("motor_target_velocity", &PinJoint2D::motor_target_velocity);
}

void DampedSpringJoint2D::_bind_methods() {
	Binder<DampedSpringJoint2D> bind;
	bind.field("length", &DampedSpringJoint2D::length);
	bind.field("rest_length", &DampedSpringJoint2D::rest_length);
	bind.field("stiffness", &DampedSpringJoint2D::stiffness);
	bind.field("damping", &DampedSpringJoint2D::damping);
}

void GrooveJoint2D::_bind_methods() {
	Binder<GrooveJoint2D>().field("length", &GrooveJoint2D::length);
}

void Joint3D::_bind_methods() {
	Binder<Joint3D> bind;
	bind.field("node_a", &Joint3D::node_a);
	bind.field("node_b", &Joint3D::node_b);
	bind.field("exclude_nodes_from_collision", &Joint3D::exclude_nodes_from_collision);
}

// These are reached by their names only, so the accessors are our own.

void PinJoint3D::_bind_methods() {
	Binder<PinJoint3D> bind;
	// A slash puts the property into a group in the inspector, but can't stand in a method's name.
	// So the accessors get names of their own, here and in the hinge.
	bind.field("params/bias", "_set_bias", "_get_bias", &PinJoint3D::bias);
	bind.field("params/damping", "_set_damping", "_get_damping", &PinJoint3D::damping);
}

void HingeJoint3D::_bind_methods() {
	Binder<HingeJoint3D> bind;
	bind.field("params/bias", "_set_bias", "_get_bias", &HingeJoint3D::bias);
	bind.field("angular_limit/enable", "_set_limit_enabled", "_is_limit_enabled", &HingeJoint3D::limit_enabled);
	bind.field("angular_limit/upper", "_set_limit_upper", "_get_limit_upper", &HingeJoint3D::limit_upper);
	bind.field("angular_limit/lower", "_set_limit_lower", "_get_limit_lower", &HingeJoint3D::limit_lower);
	bind.field("motor/enable", "_set_motor_enabled", "_is_motor_enabled", &HingeJoint3D::motor_enabled);
	bind.field("motor/target_velocity", "_set_motor_velocity", "_get_motor_velocity",
			&HingeJoint3D::motor_target_velocity);
}

} // namespace godot
