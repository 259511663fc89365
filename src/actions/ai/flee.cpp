#include "dealt_with.hpp"
#include "gait.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/motion/walking.hpp"

using namespace godot;

class TWFleeAction : public TWMachineAction {
	TW_KIND(TWFleeAction, TWMachineAction,
			"Run away from whatever the Perception node is dealing with. It heads for open ground on the far side, keeps going until it is far enough away, and says so when it is safe. It suits anything that should not fight, such as a villager, a deer or a wounded soldier.")

	NodePath body_path;
	StringName target_variable;
	double speed = 5.0;
	StringName speed_variable;
	double safe_distance = 15.0;
	double look_ahead = 6.0;
	StringName safe_event = "Safe";
	bool finish_when_safe = true;
	bool turn_to_face = true;
	double turn_speed = 10.0;
	bool falls = true;

	struct Memory {
		bool is_safe = false;
	};

	String summary_default() const override { return vformat("Run away until %s clear", number(safe_distance)); }
	bool wants_physics_default() const override { return true; }
	String holds_its_state_default() const override {
		return finish_when_safe ? "" : "Tick Finish When Safe, move on with an event sent after a Delay";
	}

	TW_WARNING(_warn_dealing, TWMachineBase *m, int32_t index, Node *body) {
		warn_of_nothing_to_deal_with(m, index, body, target_variable, "Flee");
	}
};

// Who stands right on the threat has no way away from it, and goes by how it is turned.
static constexpr real_t no_way = 0.001;

static Vector2 away_from(const Node2D &body, const Vector2 &threat) {
	const Vector2 away = body.get_global_position() - threat;
	return away.length() >= no_way ? away.normalized() : turned_with(body, Vector2(1, 0));
}

static Vector3 away_from(const Node3D &body, const Vector3 &threat) {
	for (const Vector3 &way : { body.get_global_position() - threat, body.get_global_basis().get_column(2) }) {
		const Vector3 level(way.x, 0, way.z);
		if (level.length() >= no_way) {
			return level.normalized();
		}
	}
	return Vector3(0, 0, 1);
}

static double distance_from(const Node *body, const Node *threat) {
	return is_2d(threat) ? distance_between(body, threat) : distance_to_walk(body, position_of(threat), false);
}

static void flee(Work<TWFleeAction> &work, double delta) {
	Node *body = work.node(work->body_path);
	Node *threat = dealt_with_in_the_world(work, body);
	if (!body) {
		return work.finish();
	}
	if (!body->is_inside_tree()) {
		return;
	}
	const Walker walker(work, body, delta);
	const bool is_safe = !threat || distance_from(body, threat) >= work->safe_distance;
	const bool was_safe = std::exchange(work.own().is_safe, is_safe);
	if (is_safe) {
		walker.stand_still();
		if ((was_safe || work.send(work->safe_event, threat)) && work->finish_when_safe) {
			work.finish();
		}
		return;
	}
	with_2d_or_3d<Node2D, Node3D>(body, [&](const auto &runner) {
		const auto away = away_from(runner, as_vector_of(runner, position_of(threat)));
		const Variant ahead = runner.get_global_position() + away * real_t(work->look_ahead);
		walker.steer_to(as_vector3(ahead), speed_of(work), 0);
	});
}

TW_DESCRIBE(TWFleeAction) {
	kind.update<flee>();

	TW_SETTING(body_path, "The character running away. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(target_variable, "Run from whatever is in this variable instead of what the Perception node found.");
	declare_speed(kind, "How fast it runs.");
	TW_SETTING(safe_distance, "How far away counts as safe. Once it is this far, it stops.").amount().metres();
	TW_SETTING(look_ahead,
			"How far ahead it aims each time it looks, in front of it and away from what it is running from.")
			.amount()
			.metres();
	TW_SETTING(safe_event,
			"Event sent once it is safely away, or once what it was running from is forgotten. Sent once each time it becomes safe. Empty sends nothing.");
	TW_SETTING(finish_when_safe, "Finish once it is safe, so a transition on FINISHED carries on.");
	declare_turning_and_falling(kind, "Turn it to face the way it is running.");
}
