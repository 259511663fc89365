/*
 * Adds a kick to a node's position, rotation or scale and lets an elastic tween bring it down to
 * zero. punch() checks the node, works out the kick, and shows it through a Claim, which the tween
 * goes on updating and ends when it is done. If the action waits, the Claim is also kept in
 * Memory, so that settle() can end it when the state is left early. If it doesn't wait, the tween
 * alone looks after the Claim.
 */
#include "placed_node.hpp"

#include "kind/kind.hpp"
#include "toolbox/nodes/claims.hpp"
#include "toolbox/nodes/property_tween.hpp"

#include <godot_cpp/classes/container.hpp>

using namespace godot;

// These index the warnings in _warn_punch, so both must keep the same order.
enum { NO_NODE, KEEPS_ITS_SIZE, NO_TIME };

class TWPunchAction : public ActionWithoutUpdates {
	TW_KIND(TWPunchAction, TWMachineAction,
			"Kick a node's position, rotation or scale and let it spring back to where it was, wobbling as it settles. Think of a coin that squashes and stretches as it is picked up, an enemy that shudders when it is hit, or a button that bounces when it is pressed. Works on a 2D node, a 3D one and a Control. The kick is added to whatever the node is doing and taken off again as it springs back, the way Godot's Tween eases with its Elastic transition, so a character still walks while it shudders and two punches close together add up and never fight. It always ends where it began, even when the state is left part way. A Control whose pivot has not been moved grows and turns about its middle rather than its top left corner.")

	TW_ENUM(What, POSITION, ROTATION, SCALE)

	NodePath node_path;
	What what = SCALE;
	Variant amount = Vector3(0.3, 0.3, 0.3);
	double duration = 0.5;
	bool wait_for_end = true;

	struct Memory {
		// None if the slot doesn't wait until it has settled.
		Claim kicked;
	};

	String summary_default() const override {
		const String name = name_in_line(node_path, "");
		const String unit = what == ROTATION && is_number(amount) ? String::utf8("°") : String();
		return vformat("Punch %s %s by %s%s%s", name.is_empty() ? String("the") : vformat("%s's", name),
				String(property()), said(amount), unit,
				duration > 0 ? vformat(" for %s s", number(duration)) : String());
	}
	bool finishes_as_it_starts_default() const override {
		// Only typed-in values count, since one read from a variable may be different by the time
		// the action runs.
		return (!wait_for_end && is_typed_in("wait_for_end")) || (duration <= 0 && is_typed_in("duration"));
	}

	const StringName &property() const {
		return what == POSITION ? TW_NAME("position") : what == ROTATION ? TW_NAME("rotation") : TW_NAME("scale");
	}
	Variant kick_for(const Node *node) const;

	TW_WARNING(_warn_punch, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Punch on {machine}: {why}. Pick a 2D node, a 3D node or a Control under Node.",
			"Punch on {machine}: {node} is a {class}, which Godot's physics keeps at its own size, so its scale cannot change. Punch the picture under it instead.",
			"Punch on {machine}: Duration is {duration}, so there is no time to spring back and nothing shows. Give it a Duration, such as 0.5.",
		};
		report_warning(warnings, which, m, index,
				{ { "class", node ? node->get_class() : String() },
						{ "why", lacking_node_words(node, "no position, rotation or scale to punch", "punch") },
						{ "node", node }, { "duration", number(duration) } });
	}
};

// A single number knocks it along x, and turns a 3D node about its upright axis.
Variant TWPunchAction::kick_for(const Node *node) const {
	// A single number is laid along the given axis, so 5 along x is (5, 0, 0). A vector is taken
	// as it is, and the axis is ignored.
	const auto along = [&](const Vector3 &axis) {
		return is_number(amount) ? axis * real_t(double(amount)) : as_vector3(amount);
	};
	switch (what) {
		case POSITION:
			return as_vector_for(node, along(Vector3(1, 0, 0)));
		case ROTATION:
			// Rotation is kept in radians, so degrees are converted here. In 2D only the first
			// number counts. In 3D a single 90 becomes about (0, 1.57, 0).
			return is_2d(node) ? Variant(Math::deg_to_rad(double(along(Vector3(1, 0, 0)).x)))
							   : Variant(along(Vector3(0, 1, 0)) * real_t(Math::deg_to_rad(1.0)));
		default:
			// The kick is added to the scale, so 0.3 takes a scale of 1 to 1.3.
			return as_scale_for(node, amount);
	}
}

static void punch(Work<TWPunchAction> &work) {
	Node *node = work.node(work->node_path);
	if (!has_a_place(node)) {
		return TW_GIVE_UP(work, _warn_punch, NO_NODE, node);
	}
	if (work->what == TWPunchAction::SCALE && keeps_its_size(node)) {
		return TW_GIVE_UP(work, _warn_punch, KEEPS_ITS_SIZE, node);
	}
	// Written this way round, the test also catches a duration that is not a number.
	if (!(work->duration > 0)) {
		return TW_GIVE_UP(work, _warn_punch, NO_TIME, node);
	}
	const Variant kick = work->kick_for(node);
	const Pace pace = { work->duration, work->wait_for_end };
	// A kick that isn't finite gets no tween, and the action finishes without touching the node.
	const Ref<Tween> tween = is_finite_value(kick) ? tween_for(work.machine, node, pace) : Ref<Tween>();
	if (tween.is_null()) {
		return work.finish();
	}
	const bool is_aside = work->what == TWPunchAction::POSITION;
	// This has to come before the kick is shown, because the pivot is only moved while the Control
	// is unturned and at its plain scale.
	if (!is_aside) {
		centre_control_pivot(node);
	}
	// A container puts what is in it in its place.
	const bool has_place = Object::cast_to<Container>(node->get_parent());
	const Claim kicked(node, work->property(), Variant(), has_place ? Claim::SWAY : Claim::NUDGE);
	// Everything is captured by value, since the tween calls this long after punch() has returned.
	// A knock aside is converted again at each step, so it keeps its way in the world while the
	// parent turns.
	const auto spring = [=](Node *punched, const LateArguments &now) {
		kicked.show(is_aside ? way_under_parent(punched, now[0]) : now[0]);
	};
	// Stored before the kick is first shown, so settle() can already find it if showing it makes
	// the state end.
	if (pace.wait_for_end) {
		work.own().kicked = kicked;
	}
	// Multiplying by 0.0 gives a zero of the kick's own type, as the tween needs both ends alike.
	// The elastic ease swings past that zero and back, which is the wobble.
	tween->tween_method(late_call(node, "Punch: spring back", spring), kick,
				 worked_out(kick, Variant::OP_MULTIPLY, 0.0), pace.seconds)
			->set_trans(Tween::TRANS_ELASTIC)
			->set_ease(Tween::EASE_OUT);
	// Tweeners run one after another, so this comes once the spring is over. The captured claim is
	// const inside the lambda, so end() is called on a copy.
	tween->tween_callback(
			late_call(node, "Punch: settled", [kicked](Node *, const LateArguments &) { Claim(kicked).end(); }));
	// The full kick shows at once rather than on the tween's first step.
	kicked.show(is_aside ? way_under_parent(node, kick) : kick);
	// Showing the kick may set off other code that frees the machine, so `work` is used again only
	// if it still exists.
	if (work.machine_exists()) {
		finish_with_change(work, tween, pace);
	}
}

static void settle(Work<TWPunchAction> &work) {
	// Without waiting, no claim was stored here, so leaving the state lets the wobble go on.
	work.own().kicked.end();
}

TW_DESCRIBE(TWPunchAction) {
	kind.enter<punch>();
	kind.exit<settle>();

	TW_SETTING(node_path, "Node to punch. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(what, "What to kick. Position knocks it aside, Rotation twists it, and Scale squashes or stretches it.");
	TW_SETTING(amount,
			"How big the kick is. For Scale, how much to add to its size. (0.3, -0.3) makes it 30% wider and 30% shorter for a moment. For Position, how far to knock it, in metres in 3D or pixels in 2D. For Rotation, degrees. A 2D node or a Control uses the first number, and a 3D node tips, turns and rolls by all three.")
			.vector(Vector2(0.3, 0.3));
	TW_SETTING(duration, "Seconds it takes to spring back and settle. Longer wobbles for longer.").seconds();
	TW_SETTING(wait_for_end,
			"Finish only once it has settled. Off finishes at once and lets it wobble on, even after the state is left.");
}
