/*
 * Steers a character away from a threat until it is far enough off. Each update looks the threat
 * up again, measures the way from it and compares that with safe_distance. While too close, the
 * body heads for a point look_ahead away, in the direction way_out gives. Once safe it stands
 * still, and Memory tells a fresh escape from one already announced, so that the event goes out on
 * the change.
 */
#include "dealt_with.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/motion/walking.hpp"

using namespace godot;

class TWFleeAction : public DealingAction {
	TW_KIND(TWFleeAction, TWMachineAction,
			"Run away from whatever the Perception node is dealing with. It heads for open ground on the far side, keeps going until it is far enough away, and says so when it is safe. It suits anything that should not fight, such as a villager, a deer or a wounded soldier.")

	TWFleeAction() : DealingAction(5.0) {}

	double safe_distance = 15.0;
	double look_ahead = 6.0;
	StringName safe_event = "Safe";
	bool finish_when_safe = true;

	// Starts as false, so a body that is already safe when the state begins still announces it in
	// its first update.
	struct Memory {
		bool is_safe = false;
	};

	String summary_default() const override { return vformat("Run away until %s clear", number(safe_distance)); }
	// Nothing is left to do: the machine forgets what was remembered of the last visit.
	bool has_enter_default() const override { return true; }
	String holds_its_state_default() const override {
		return finish_when_safe ? "" : "Tick Finish When Safe, move on with an event sent after a Delay";
	}
};

// Who stands right on the threat has no way away from it, and goes by how it is turned.
static Vector3 way_out(const Node *body, const Vector3 &away) {
	// Below this length the direction is too weak to normalize.
	constexpr real_t no_way = 0.001;
	if (away.length() >= no_way) {
		return away.normalized();
	}
	if (const Node2D *flat = Object::cast_to<Node2D>(body)) {
		return in_3d(turned_with(*flat, Vector2(1, 0)));
	}
	const Node3D *solid = Object::cast_to<Node3D>(body);
	const Vector3 level = solid ? walked(solid->get_global_basis().get_column(2)) : Vector3();
	// If the flattened axis is too short as well, a fixed direction is used, so there is still
	// somewhere to run.
	return level.length() >= no_way ? level.normalized() : Vector3(0, 0, 1);
}

static void flee(Work<TWFleeAction> &work, double delta) {
	Node *body = work.node(work->body_path);
	Node *threat = dealt_with_in_the_world(work, body);
	if (!body) {
		return work.finish();
	}
	// Outside the tree it has no place to measure from, so it waits without finishing.
	if (!body->is_inside_tree()) {
		return;
	}
	const Walker walker(work, body, delta);
	const Place here = Place::of(body);
	const Vector3 away = -way_to_walk(here, Place::of(threat).at);
	// The missing threat is tested first, as away means nothing without one. With a safe distance
	// of 15, exactly 15 is safe and 14.9 is not.
	const bool is_safe = !threat || away.length() >= work->safe_distance;
	const bool was_safe = std::exchange(work.own().is_safe, is_safe);
	if (is_safe) {
		walker.stand_still();
		// A body that was safe in the last update skips the event but can still finish. If the
		// threat comes close again, was_safe turns false and the next escape is announced anew.
		if ((was_safe || work.send(work->safe_event, threat)) && work->finish_when_safe) {
			work.finish();
		}
		return;
	}
	// From the origin, with a threat 3 along x and a look_ahead of 6, the goal is at -6 along x.
	// It moves on with the body, so a full look_ahead is always left to go.
	walker.steer_to(here.at + way_out(body, away) * real_t(work->look_ahead), speed_of(work), work->look_ahead);
}

TW_DESCRIBE(TWFleeAction) {
	kind.update<flee>();

	TW_SETTING(body_path, "The character running away. Leave empty for Self, the node this Machine works on.");
	declare_target(kind, "Run from whatever is in this variable instead of what the Perception node found.");
	declare_speed(kind, "How fast it runs.");
	TW_SETTING(safe_distance, "How far away counts as safe. Once it is this far, it stops.").metres();
	TW_SETTING(look_ahead,
			"How far ahead it aims each time it looks, in front of it and away from what it is running from.")
			.metres();
	TW_SETTING(safe_event,
			"Event sent once it is safely away, or once what it was running from is forgotten. Sent once each time it becomes safe. Empty sends nothing.");
	TW_SETTING(finish_when_safe, "Finish once it is safe, so a transition on FINISHED carries on.");
	declare_turning_and_falling(kind, "Turn it to face the way it is running.");
}
