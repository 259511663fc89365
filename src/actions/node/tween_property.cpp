/*
 * Eases one property of one node from the value it holds to a goal, over a set time. On entering
 * the state, ease() finds the node, reads the present value and has goal_for() bring the setting
 * to the property's own type. A relative setting then goes through changed_by(), which works out
 * the end from the present value. The result is handed to change_together() as a single change
 * with its pace, and nothing here runs per frame. A step that can't go on gives up with one of
 * three warnings.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/properties.hpp"
#include "toolbox/nodes/property_tween.hpp"
#include "toolbox/physics/changes.hpp"

using namespace godot;

enum { NO_NODE, UNFIT_GOAL, CANNOT_EASE };

class TWTweenPropertyAction : public ActionWithoutUpdates {
	TW_KIND(TWTweenPropertyAction, TWMachineAction,
			"Ease any property to a value over time. Slide a panel in, fade a colour, grow a pickup, or drop a door. One action covers move, rotate, scale and fade, because they are all just properties.")

	NodePath node_path;
	StringName property = "position";
	// This needn't be of the property's type, as goal_for() converts it on entering. With the
	// defaults on a 2D node, the Vector3 is fitted to a Vector2 position.
	Variant to = Vector3();
	bool relative = false;
	double duration = 1;
	int64_t curve = 1;
	int64_t easing = 0;
	bool wait_for_end = true;

	String summary_default() const override {
		if (property.is_empty()) {
			return "Pick a property to ease";
		}
		const String whose = node_path.is_empty() ? String() : name_in_line(node_path) + "'s ";
		return vformat("Ease %s%s %s %s%s", whose, property_in_line(property), relative ? "by" : "to", said(to),
				over_seconds(duration));
	}
	bool finishes_as_it_starts_default() const override { return duration <= 0 && is_typed_in("duration"); }

	TW_WARNING(_warn_tween, TWMachineBase *m, int32_t index, int32_t which, Node *node, const Variant &now) {
		if (which == NO_NODE) {
			report_warning(
					"Tween Property on {machine}: there is no node at Node to ease. Pick one, or leave it empty for Self.",
					m, index);
		} else if (node) {
			const String reason = holds_nothing(now) ? String("it has no such property")
													 : "it holds " + UtilityFunctions::type_string(now.get_type());
			report_warning(
					{ which == UNFIT_GOAL ? "Tween Property cannot ease {property} on {node} to {goal}: {reason}."
										  : "Tween Property cannot ease {property} on {node}.",
							Told::EVERY_TIME },
					m, index,
					{ { "property", property }, { "node", node }, { "goal", UtilityFunctions::str(to) },
							{ "reason", reason } });
		}
	}
};

// Nil where the value can't become what the property is.
static Variant goal_for(const Variant &now, const Variant &to, bool is_change) {
	// Nil comes back as the sign of failure, and ease() takes it for UNFIT_GOAL, so a property
	// without a value is not eased.
	if (holds_nothing(now) || holds_nothing(to)) {
		return Variant();
	}
	if (now.get_type() == to.get_type()) {
		return own_copy(to);
	}
	if (now.get_type() == Variant::COLOR && to.get_type() == Variant::VECTOR3) {
		// Three numbers say nothing of alpha. A destination keeps the colour's own alpha, while a
		// change gets 0, because changed_by() adds it: an alpha of 0.5 stays 0.5 + 0.
		const Vector3 parts = to;
		return Color(parts.x, parts.y, parts.z, is_change ? 0 : Color(now).a);
	}
	const bool can_change_kind = (is_int_or_float(now) || is_vector(now)) && to.get_type() != Variant::OBJECT;
	return can_change_kind ? fit(now, to).value_or(Variant()) : Variant();
}

// What can be neither added nor turned is set instead.
static Variant changed_by(const Variant &now, const Variant &change) {
	// Transforms, bases and quaternions are combined by multiplying, with the present value on the
	// left, so the change is made along the axes as they are already turned.
	const bool turns = now.get_type() == Variant::TRANSFORM2D || now.get_type() == Variant::QUATERNION ||
			now.get_type() == Variant::BASIS || now.get_type() == Variant::TRANSFORM3D;
	// Text and the array types, which come from ARRAY on in Variant's order, would be joined end
	// to end by an addition, so they are replaced.
	const bool adds = !is_text(now) && now.get_type() < Variant::ARRAY;
	Variant result;
	bool could = false;
	if (turns || adds) {
		Variant::evaluate(turns ? Variant::OP_MULTIPLY : Variant::OP_ADD, now, change, result, could);
	}
	return could ? result : change;
}

static void ease(Work<TWTweenPropertyAction> &work) {
	Node *node = work.node(work->node_path);
	if (!node) {
		return TW_GIVE_UP(work, _warn_tween, NO_NODE, node);
	}
	const NodePath path = property_named(work->property)->path;
	const Variant now = lasting_value(node, work->property);
	const Variant goal = goal_for(now, work->to, work->relative);
	// Asked before about_to_set(), so a goal that is refused ends the action before any change to
	// the property is begun.
	if (goal.get_type() == Variant::NIL || would_be_spoilt(node, path, goal)) {
		return TW_GIVE_UP(work, _warn_tween, UNFIT_GOAL, node, now);
	}
	about_to_set(node, work->property, work->duration);
	const Pace pace = { work->duration, work->wait_for_end, work->curve, work->easing };
	// A relative end is worked out once, here: from (2, 0, 0) by (0, 3, 0) it is (2, 3, 0).
	const PropertyChange change = { node, work->property, work->relative ? changed_by(now, goal) : goal };
	if (!change_together(work, std::array{ change }, pace, node)) {
		TW_GIVE_UP(work, _warn_tween, CANNOT_EASE, node, now);
	}
}

TW_DESCRIBE(TWTweenPropertyAction) {
	kind.enter<ease>();

	TW_SETTING(node_path, "Node to change. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(property, "The property to ease, picked from the list of the ones this node has that can be eased.");
	TW_SETTING(to, "What it should end at.").declared(Variant::VECTOR3);
	TW_SETTING(relative, "Treat the value above as a change from where it is now, not a destination.");
	TW_SETTING(duration, "Seconds the change takes.").seconds();
	TW_SETTING(curve,
			"The shape of the movement (Godot's Tween transition). Linear keeps one speed all the way. Sine, Quad, Cubic and Expo speed up or slow down more and more. Elastic wobbles past the end and back, Back goes a little past and comes back, and Bounce bounces at the end.")
			.hint(PROPERTY_HINT_ENUM, curve_names);
	TW_SETTING(easing,
			"Where the movement is slow (Godot's Tween ease). Ease Out is slow at the end, as a thing coming to rest, and Ease In at the start, as a thing setting off. Ease In Out is slow at both ends, and Ease Out In in the middle.")
			.hint(PROPERTY_HINT_ENUM, easing_names);
	TW_SETTING(wait_for_end, "Finish only when the movement ends. Off finishes at once and lets it play on.");
}
