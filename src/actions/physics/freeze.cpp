#include "deferred_switch.hpp"
#include "kind/kind.hpp"
#include "rigid_bodies.hpp"
#include "toolbox/physics/waking.hpp"

namespace godot {

enum { NO_NODE, NO_BODY, NOTHING_TO_PUT_BACK };

class TWFreezeAction : public TWMachineAction {
	TW_KIND(TWFreezeAction, TWMachineAction)

public:
	TW_ENUM(Change, FREEZE, UNFREEZE, GRAVITY_OFF, GRAVITY_ON)

	NodePath node_path;
	Change change = FREEZE;
	double for_seconds = 0;

	String summary_default() const override;

	void _warn_freeze(TWMachineBase *m, int32_t index, int32_t which, Node *node) const {
		static constexpr Warning warnings[] = {
			{ NO_NODE,
					"Freeze on {machine}: Node points at nothing, so nothing is frozen. Pick a RigidBody under Node." },
			{ NO_BODY, "Freeze on {machine}: {node} is not a RigidBody, and only a RigidBody can be frozen or float.",
					Told::EVERY_TIME },
			{ NOTHING_TO_PUT_BACK,
					"Freeze on {machine}: {node} did not have its gravity switched off by a Gravity Off, so there is nothing to put back. Set the body's own Gravity Scale to make it fall.",
					Told::EVERY_TIME },
		};
		if (which == NO_NODE || node) {
			report_warning(warnings, which, m, index, { { "node", node } });
		}
	}
};

String TWFreezeAction::summary_default() const {
	const char *what = change == FREEZE ? "Freeze"
			: change == UNFREEZE		? "Unfreeze"
			: change == GRAVITY_OFF		? "Gravity off for"
										: "Gravity on for";
	return vformat("%s %s%s", what, name_in_line(node_path),
			for_seconds > 0 ? vformat(" for %s s", number(for_seconds)) : String());
}

// These answer false for a body that is as wanted already.

static bool set_frozen(Node *body, bool frozen) {
	const DeferredSwitch freeze = { TW_NAME("freeze"), TW_NAME("_tarnwick_next_freeze") };
	if (freeze.is_on(body) == frozen) {
		return false;
	}
	freeze.turn(body, frozen);
	if (!frozen) {
		keep_awake(body);
	}
	return true;
}

static bool set_floating(Node *node, bool floats) {
	const StringName &saved = TW_NAME("_tarnwick_gravity");
	if (node->has_meta(saved) == floats) {
		return false;
	}
	return with_rigid_body(node, [&](auto &body) {
		if (floats) {
			body.set_meta(saved, body.get_gravity_scale());
			body.set_gravity_scale(0);
		} else {
			body.set_gravity_scale(body.get_meta(saved));
			body.remove_meta(saved);
			keep_awake(&body);
		}
	});
}

static void change_body(Work<TWFreezeAction> &work) {
	using Action = TWFreezeAction;
	Node *body = work.node(work->node_path);
	if (!is_rigid_body(body)) {
		return TW_WARN(work, _warn_freeze, body ? NO_BODY : NO_NODE, body);
	}
	const Action::Change change = work->change;
	if (change < Action::FREEZE || change > Action::GRAVITY_ON) {
		return;
	}
	const auto set = is_any_of(change, Action::FREEZE, Action::UNFREEZE) ? set_frozen : set_floating;
	const bool on = is_any_of(change, Action::FREEZE, Action::GRAVITY_OFF);
	if (set(body, on)) {
		change_back_after(work.tree(), work->for_seconds,
				late_call(
						body, "Freeze: change back", [=](Node *changed, const LateArguments &) { set(changed, !on); }));
	} else if (change == Action::GRAVITY_ON) {
		TW_WARN(work, _warn_freeze, NOTHING_TO_PUT_BACK, body);
	}
}

TW_DESCRIBE(TWFreezeAction) {
	kind.category("physics");
	kind.help(
			"Hold a RigidBody still where it is, or let it go again, or switch gravity off and on for it. A crate that stays put until it is pushed, a boulder that waits for the player to walk past, a block frozen by an ice spell, a balloon that floats. Give it a time and it changes back by itself.");
	kind.does_once<change_body>();

	TW_SETTING(node_path).help("The RigidBody. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(change).help("What to do.");
	TW_SETTING(for_seconds)
			.seconds()
			.help("Change it back after this many seconds, as an ice spell wears off. Zero leaves it changed.");

	TW_WARNING(_warn_freeze, "which", "node");
}

} // namespace godot
