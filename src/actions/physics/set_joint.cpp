/*
 * Connects and disconnects the two bodies of a joint node, or sets one of its values, for 2D and
 * 3D joints alike. change_joint asks joint_meant for the node, wakes what the joint holds, and
 * passes on to join, let_go or set_value_of. let_go notes the two paths in metadata on the joint
 * and join_again reads them back, so a Connect with no bodies picked depends on an earlier
 * Disconnect. Values are found through a table of property names, with a column for 2D and one for
 * 3D, in the order of the Value enum.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/dimensions.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/nodes/properties.hpp"
#include "toolbox/physics/waking.hpp"

#include <godot_cpp/classes/joint2d.hpp>
#include <godot_cpp/classes/joint3d.hpp>
#include <godot_cpp/classes/physics_body2d.hpp>
#include <godot_cpp/classes/physics_body3d.hpp>

#include <iterator>

using namespace godot;

// These are places in the `warnings` array of _warn_set_joint, so the two lists change together.
enum { NO_JOINT, NO_BODY, HELD_NOTHING, SAME_BODY, ONE_BODY, NO_SUCH_VALUE };

class TWSetJointAction : public PhysicsAction {
	TW_KIND(TWSetJointAction, TWMachineAction,
			"Connect two bodies with a joint, let them go again, or change one of the joint's values while the game runs. Think of a chain link snapping, a hinged door torn off, a rope grabbed and let go, a drawbridge whose motor starts turning, or a spring that grows stiffer. The joint is a node already in the scene, such as a PinJoint2D, DampedSpringJoint2D, HingeJoint3D or PinJoint3D, and it holds the bodies together at the place where it is. Connect sets the joint's Node A and Node B, as the Inspector does. Disconnect empties them, so the bodies move on their own, and Connect with neither picked joins the same two again. Set Value changes one value by its name, on any joint that has it.")

	TW_ENUM(Change, CONNECT, DISCONNECT, SET_VALUE)
	TW_ENUM(Value, BIAS, SOFTNESS, LENGTH, REST_LENGTH, STIFFNESS, DAMPING, ANGULAR_LIMIT_LOWER, ANGULAR_LIMIT_UPPER,
			MOTOR_TARGET_VELOCITY, ANGULAR_LIMIT_ENABLED, MOTOR_ENABLED, DISABLE_COLLISION)

	NodePath joint_path;
	Change change = CONNECT;
	NodePath node_a_path;
	NodePath node_b_path;
	// Its number is also the row in property_names, so a new value belongs at the same place in
	// both.
	Value value = BIAS;
	// In degrees where sets_an_angle is true. set_value_of turns those into radians.
	double amount = 0;
	bool enabled = true;

	struct Memory {
		// For the joint found by searching under Self, which happens only when `joint_path` is
		// empty and Self is no joint.
		HeldNode joint;
	};

	String summary_default() const override;
	bool uses_run_mode_default() const override { return may_repeat(); }
	// Only Set Value can run again and again. Connect and Disconnect have no use for a run mode,
	// which follows the same answer.
	bool may_repeat() const override { return change == SET_VALUE; }
	bool needs_every_tick_default() const override { return repeats(); }

	bool sets_a_switch() const { return is_any_of(value, ANGULAR_LIMIT_ENABLED, MOTOR_ENABLED, DISABLE_COLLISION); }
	bool sets_an_angle() const {
		return is_any_of(value, ANGULAR_LIMIT_LOWER, ANGULAR_LIMIT_UPPER, MOTOR_TARGET_VELOCITY);
	}
	// A limit or a motor's speed does nothing until it is switched on.
	static Value switch_of(Value angle) {
		// Meant for the two limits and the motor's speed alone: whatever is not the motor's speed
		// gets the limit switch.
		return angle == MOTOR_TARGET_VELOCITY ? MOTOR_ENABLED : ANGULAR_LIMIT_ENABLED;
	}

	// Below the node, never the node itself.
	TW_BOUND(static Node *, first_joint, Node *under);
	// Empty for a value that the joint doesn't have.
	TW_BOUND(static String, property_on, Node *joint, int64_t wanted);
	TW_BOUND(static String, value_words, int64_t wanted) { return label_of(text_of_enum(Value()), wanted); }
	TW_BOUND(static TypedArray<int64_t>, in_degrees) {
		return Array::make(int64_t(ANGULAR_LIMIT_LOWER), int64_t(ANGULAR_LIMIT_UPPER), int64_t(MOTOR_TARGET_VELOCITY));
	}
	TW_BOUND(static TypedArray<int64_t>, true_or_false) {
		return Array::make(int64_t(ANGULAR_LIMIT_ENABLED), int64_t(MOTOR_ENABLED), int64_t(DISABLE_COLLISION));
	}
	TW_BOUND(static Dictionary, turns_on) {
		// Built from switch_of, so that scripts and set_value_of agree on the pairs: both limits
		// share ANGULAR_LIMIT_ENABLED, and the motor's speed has MOTOR_ENABLED.
		Dictionary switches;
		for (const Value angle : { ANGULAR_LIMIT_LOWER, ANGULAR_LIMIT_UPPER, MOTOR_TARGET_VELOCITY }) {
			switches[int64_t(angle)] = int64_t(switch_of(angle));
		}
		return switches;
	}

	TW_WARNING(_warn_set_joint, TWMachineBase *m, int32_t index, int32_t which, Node *joint, Node *body, int32_t side);

	String who_has_it() const;
};

String TWSetJointAction::summary_default() const {
	const String joint = name_in_line(joint_path, "the joint");
	if (change == SET_VALUE && sets_a_switch()) {
		return vformat("%s %s on %s", enabled ? "Turn on" : "Turn off", value_words(value), joint);
	}
	if (change == SET_VALUE) {
		// The motor's speed counts as an angle too, so it is asked about first. The other way
		// round it would be shown in plain degrees.
		const String unit = String::utf8(value == MOTOR_TARGET_VELOCITY ? "°/s" : sets_an_angle() ? "°" : "");
		return vformat("Set %s's %s to %s%s", joint, value_words(value), number(amount), unit);
	}
	if (change == DISCONNECT) {
		return vformat("Disconnect %s", joint);
	}
	if (node_a_path.is_empty() && node_b_path.is_empty()) {
		return vformat("Connect %s again to what it held", joint);
	}
	return vformat("Connect %s to %s and %s", joint, name_in_line(node_a_path, "what it holds"),
			name_in_line(node_b_path, "what it holds"));
}

String TWSetJointAction::who_has_it() const {
	switch (value) {
		case BIAS:
			return "Bias is every 2D joint's, and a PinJoint3D's or HingeJoint3D's.";
		case SOFTNESS:
			return "Softness is a PinJoint2D's.";
		case LENGTH:
			return "Length is a DampedSpringJoint2D's or a GrooveJoint2D's.";
		case REST_LENGTH:
		case STIFFNESS:
			return vformat("%s is a DampedSpringJoint2D's.", value_words(value));
		case DAMPING:
			return "Damping is a DampedSpringJoint2D's or a PinJoint3D's.";
		case DISABLE_COLLISION:
			return "Every joint has it.";
		// What is left are the two angular limits, the motor's speed and the switches for both,
		// which belong to the same kinds of joint.
		default:
			return vformat("%s is a PinJoint2D's or a HingeJoint3D's.", value_words(value));
	}
}

void TWSetJointAction::_warn_set_joint(
		TWMachineBase *m, int32_t index, int32_t which, Node *joint, Node *body, int32_t side) const {
	static constexpr Warning warnings[] = {
		"Set Joint on {machine}: there is no joint here. Pick a PinJoint2D, DampedSpringJoint2D, HingeJoint3D or another joint under Joint.",
		"Set Joint on {machine}: Node {side} points at {found}, and a {class} can only hold a {body_class}, such as a RigidBody or a StaticBody, so nothing was connected. Pick a body there.",
		"Set Joint on {machine}: neither Node A nor Node B is picked, and {joint} has held nothing yet, so there is nothing to connect. Pick the bodies the joint holds.",
		"Set Joint on {machine}: Node A and Node B are both {body}, and a joint holds two different bodies, so nothing was connected.",
		"Set Joint on {machine}: {joint} holds only one body, and a 2D joint holds nothing until it has two. Pick the other under Node {free_side}.",
		"Set Joint on {machine}: a {class} has no {value}, so nothing was changed. {advice}",
	};
	// There is no joint to read from in this case, and the values further down need one, so this
	// text goes out without them.
	if (which == NO_JOINT) {
		return report_warning(warnings, which, m, index);
	}
	// The other texts describe the joint, and SAME_BODY names the body as well, so nothing is told
	// when that node is missing.
	if (!joint || (which == SAME_BODY && !body)) {
		return;
	}
	// The values are worked out whichever text is chosen, so they have to cope with a null `body`,
	// for which `found` says nothing was there. `free_side` is A when Node A is empty and B
	// otherwise, which fits ONE_BODY, where one side is filled and the other is not.
	report_warning(warnings, which, m, index,
			{ { "joint", joint }, { "class", joint->get_class() }, { "body", body }, { "side", side == 0 ? "A" : "B" },
					{ "found", body ? vformat("%s, which is not a body", body->get_name()) : String("nothing") },
					{ "body_class", Object::cast_to<Joint2D>(joint) ? "PhysicsBody2D" : "PhysicsBody3D" },
					{ "free_side", NodePath(joint->get(TW_NAME("node_a"))).is_empty() ? "A" : "B" },
					{ "value", value_words(value) }, { "advice", who_has_it() } });
}

static bool is_joint(const Node *node) {
	return Object::cast_to<Joint2D>(node) || Object::cast_to<Joint3D>(node);
}

Node *TWSetJointAction::first_joint(Node *under) {
	// The search starts from `under`, so the test turns that node down itself to keep the answer
	// below it.
	return under ? first_under(under, [&](const Node *node) { return node != under && is_joint(node); }) : nullptr;
}

// What each value is called in 2D and in 3D, in the order of the values.
static CachedName property_names[][2] = {
	{ CachedName("bias"), CachedName("params/bias") },
	{ CachedName("softness"), CachedName("") },
	{ CachedName("length"), CachedName("") },
	{ CachedName("rest_length"), CachedName("") },
	{ CachedName("stiffness"), CachedName("") },
	{ CachedName("damping"), CachedName("params/damping") },
	{ CachedName("angular_limit_lower"), CachedName("angular_limit/lower") },
	{ CachedName("angular_limit_upper"), CachedName("angular_limit/upper") },
	{ CachedName("motor_target_velocity"), CachedName("motor/target_velocity") },
	{ CachedName("angular_limit_enabled"), CachedName("angular_limit/enable") },
	{ CachedName("motor_enabled"), CachedName("motor/enable") },
	{ CachedName("disable_collision"), CachedName("exclude_nodes_from_collision") },
};

static const StringName *find_property(const Node *joint, int64_t value) {
	// The number can come from a script through property_on, so it is held against the size of the
	// table before it serves as an index.
	if (!joint || value < 0 || value >= int64_t(std::size(property_names))) {
		return nullptr;
	}
	for (CachedName &name : property_names[value]) {
		// Both names are tried, so the caller need not know whether the joint is 2D or 3D. For
		// BIAS, a HingeJoint3D has no `bias` but does have `params/bias`. An empty name marks a
		// value without a 3D counterpart and is skipped, so a PinJoint3D asked for SOFTNESS ends
		// at null.
		if (!is_empty(name.get()) && has_property(joint, name.get())) {
			// This points into the static table, so it stays valid after the call.
			return &name.get();
		}
	}
	return nullptr;
}

String TWSetJointAction::property_on(Node *joint, int64_t wanted) {
	const StringName *property = find_property(joint, wanted);
	return property ? String(*property) : String();
}

static const NativeHelperEntry first_joint_entry("set_joint_first_joint", helper_of<&TWSetJointAction::first_joint>);
static const NativeHelperEntry property_on_entry("set_joint_property_on", helper_of<&TWSetJointAction::property_on>);

using Joining = Work<TWSetJointAction>;

// The node that the settings mean, which may turn out to be no joint.
static Node *joint_meant(const Joining &work) {
	Node *node = work.node(work->joint_path);
	// A node that was picked by path is given back even when it is no joint, so change_joint can
	// warn about it instead of some other joint being changed. The search is left for an empty
	// path whose Self is not a joint.
	if (!node || !work->joint_path.is_empty() || is_joint(node)) {
		return node;
	}
	return find_once(node, work.own().joint, TWSetJointAction::first_joint);
}

static void set_value_of(const Joining &work, Node *joint) {
	const StringName *property = find_property(joint, work->value);
	// Nothing is written for a value the joint lacks. The warning adds who_has_it, which says
	// which kinds of joint do have it.
	if (!property) {
		TW_WARN(work, _warn_set_joint, NO_SUCH_VALUE, joint, nullptr);
	} else if (work->sets_a_switch()) {
		joint->set(*property, work->enabled);
	} else if (!Math::is_finite(real_t(work->amount))) {
		// It would spread to the places of both bodies.
		return;
	} else if (!work->sets_an_angle()) {
		joint->set(*property, work->amount);
	} else {
		// Godot keeps these angles in radians, so 90 is written as about 1.571.
		joint->set(*property, Math::deg_to_rad(work->amount));
		if (const StringName *its_switch = find_property(joint, TWSetJointAction::switch_of(work->value))) {
			// Switched on after the number is in place, so the joint does not start to act on the
			// old one. A joint without such a switch just keeps the number.
			joint->set(*its_switch, true);
		}
	}
}

template <typename Joint>
static void let_go(Joint &joint) {
	// Only a joint that holds something is noted. Otherwise a second Disconnect would replace the
	// pair with two empty paths, and join_again would have nothing to bring back.
	if (!joint.get_node_a().is_empty() || !joint.get_node_b().is_empty()) {
		joint.set_meta(
				TW_NAME("_tw_joint_let_go"), TypedArray<NodePath>(Array::make(joint.get_node_a(), joint.get_node_b())));
	}
	joint.set_node_a(NodePath());
	joint.set_node_b(NodePath());
}

template <typename Joint>
static void join_again(const Joining &work, Joint &joint) {
	// The note is on the joint and not in this action's memory, so one action can join again what
	// another let go. Without a note, the empty default fails the size check below.
	const Array held = joint.get_meta(TW_NAME("_tw_joint_let_go"), Array());
	if (held.size() < 2) {
		return TW_WARN(work, _warn_set_joint, HELD_NOTHING, &joint, nullptr);
	}
	// One of the two paths may be empty, when the joint held a single body as it was let go. It is
	// put back that way.
	joint.set_node_a(held[0]);
	joint.set_node_b(held[1]);
}

template <typename Joint>
static void join(const Joining &work, Joint &joint) {
	using Body = std::conditional_t<is_flat<Joint>, PhysicsBody2D, PhysicsBody3D>;
	const NodePath paths[] = { work->node_a_path, work->node_b_path };
	Node *bodies[] = { nullptr, nullptr };
	// Both sides are looked up and checked before either is written, so one bad pick leaves the
	// joint as it was.
	for (int32_t side = 0; side < 2; side++) {
		// A side that is not picked keeps its null, and further down null means that the joint's
		// present path stays.
		if (paths[side].is_empty()) {
			continue;
		}
		bodies[side] = work.node(paths[side]);
		// The cast gives null for null as well, so a path that leads nowhere is told like a node
		// that is no body. A 3D body picked for a 2D joint is refused here too.
		if (!Object::cast_to<Body>(bodies[side])) {
			return TW_WARN(work, _warn_set_joint, NO_BODY, &joint, bodies[side], side);
		}
	}
	if (!bodies[0] && !bodies[1]) {
		return join_again(work, joint);
	}
	// Two nulls were dealt with above, so equal pointers mean one body picked twice.
	if (bodies[0] == bodies[1]) {
		return TW_WARN(work, _warn_set_joint, SAME_BODY, &joint, bodies[0]);
	}
	if (bodies[0]) {
		// A joint looks its paths up from itself, so the path is worked out from the joint instead
		// of being copied from the action's setting.
		joint.set_node_a(joint.get_path_to(bodies[0]));
	}
	if (bodies[1]) {
		joint.set_node_b(joint.get_path_to(bodies[1]));
	}
	// A 3D joint pins a single body to the world.
	if (is_flat<Joint> && (joint.get_node_a().is_empty() || joint.get_node_b().is_empty())) {
		// Only a warning: the side that was filled stays set, so a later Connect that picks just
		// the other one completes the pair.
		TW_WARN(work, _warn_set_joint, ONE_BODY, &joint, nullptr);
	}
}

// What hangs at rest notices neither a motor nor a spring.
template <typename Joint>
static void wake_held(const Joint &joint) {
	// Goes by the paths the joint has at this moment, so it has to be called while they still name
	// the bodies to wake.
	keep_awake(joint.get_node_or_null(joint.get_node_a()));
	keep_awake(joint.get_node_or_null(joint.get_node_b()));
}

static void change_joint(Joining &work) {
	const bool found = with_2d_or_3d<Joint2D, Joint3D>(joint_meant(work), [&](auto &joint) {
		// This comes before the change because let_go empties the paths, after which the bodies
		// just freed could not be found through the joint. For Set Value it is the only call, and
		// it reaches the bodies that the new value acts on.
		wake_held(joint);
		switch (work->change) {
			case TWSetJointAction::CONNECT:
				join(work, joint);
				// Done once more, as the joint may now hold other bodies than the ones woken
				// above.
				return wake_held(joint);
			case TWSetJointAction::DISCONNECT:
				return let_go(joint);
			case TWSetJointAction::SET_VALUE:
				return set_value_of(work, &joint);
		}
	});
	// One warning covers both an absent node and a node that is no joint.
	if (!found) {
		TW_WARN(work, _warn_set_joint, NO_JOINT, nullptr, nullptr);
	}
}

// Decides when `amount` is shown. With turns_on_or_off it splits Set Value in two, so that change
// shows either `amount` or `enabled`, and the other changes show neither.
static bool sets_a_number(const TWSetJointAction &action) {
	return action.change == TWSetJointAction::SET_VALUE && !action.sets_a_switch();
}

static bool turns_on_or_off(const TWSetJointAction &action) {
	return action.change == TWSetJointAction::SET_VALUE && action.sets_a_switch();
}

TW_DESCRIBE(TWSetJointAction) {
	kind.does<change_joint>();

	TW_SETTING(joint_path,
			"The joint. Leave empty for Self when it is one, or the first joint under Self, whatever it is called.");
	TW_SETTING(change,
			"Connect joins two bodies. Disconnect lets both go, and Set Value changes one of the joint's values.");
	TW_SETTING(node_a_path,
			"The first body the joint holds. Leave empty to keep the one it holds now. With both left empty, it connects again the two it held before Disconnect.")
			.shown_for<&self_type::change, CONNECT>();
	TW_SETTING(node_b_path,
			"The second body the joint holds, such as the player grabbing a rope. Leave empty to keep the one it holds now.")
			.shown_for<&self_type::change, CONNECT>();
	TW_SETTING(value,
			"Which value to change, by its name. Each kind of joint has some of them, and a value the joint does not have is said in the Output panel.")
			.shown_for<&self_type::change, SET_VALUE>();
	TW_SETTING(amount,
			"What the value becomes, in degrees for the limits, degrees a second for the motor, or pixels for a 2D length.")
			.shown_when(sets_a_number);
	TW_SETTING(enabled, "Tick to turn it on, untick to turn it off.").shown_when(turns_on_or_off);
}
