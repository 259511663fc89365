/*
 * Turns a node's own enter or exit signal into an event for the machine. Starting the action picks
 * one of four signal names from the two enum settings, readies a rigid body to report contacts and
 * connects the signal. From then on each emission runs the handler, which filters by group, then
 * stores the other node and sends the event. Leaving the state disconnects it again, so nothing is
 * heard between two runs of the state.
 */
#include "findings.hpp"
#include "kind/kind.hpp"
#include "toolbox/nodes/signals.hpp"
#include "toolbox/physics/collision_masks.hpp"
#include "toolbox/physics/rigid_bodies.hpp"

using namespace godot;

enum { NO_NODE, NO_SIGNAL };

class TWEventOnCollisionAction : public TWMachineAction {
	TW_KIND(TWEventOnCollisionAction, TWMachineAction,
			"Send an event when something touches this node, or stops touching it, as when the player walks into a trigger, a bullet hits a wall or a coin is picked up. It also remembers what touched it, so the next action can use it. Point it at an Area2D or an Area3D, or at a rigid body, which it switches on to report what it touches. It works out the right signal itself, in 2D and in 3D. A CharacterBody has no such signal, so give it a child Area and point at that.")

	TW_ENUM(When, ENTERED, EXITED)
	TW_ENUM(What, BODIES, AREAS)

	NodePath node_path;
	When when = ENTERED;
	What what = BODIES;
	StringName only_group;
	StringName event_name;
	StringName store_node_in;

	String summary_default() const override {
		// Without an event but with a variable to fill, the line says where the node is kept. With
		// both empty it ends in the empty event name.
		const bool only_keeps = event_name.is_empty() && !store_node_in.is_empty();
		return vformat("%s %s %s: %s", name_or(only_group, "anything"), how(), name_in_line(node_path, "it"),
				only_keeps ? vformat("keep it in %s", store_node_in) : String(event_name));
	}

	// A rigid body has body_entered and body_exited but no area signals, so What set to AREAS on
	// one fails the has_signal test in start and ends in the warning.
	const StringName &signal_watched() const {
		if (what == AREAS) {
			return when == ENTERED ? TW_NAME("area_entered") : TW_NAME("area_exited");
		}
		return when == ENTERED ? TW_NAME("body_entered") : TW_NAME("body_exited");
	}

	// For NO_SIGNAL the text names the node, so nothing is reported if that node is null by now.
	// NO_NODE needs no node.
	void _warn_collision_event(TWMachineBase *m, int32_t index, int32_t which, Node *node) const {
		if (which == NO_NODE || node) {
			report_warning(
					{ which == NO_NODE
									? "Event On Collision on {machine}: Node points at nothing, so {event} is never sent. Pick an Area2D, an Area3D or a RigidBody under Node."
									: "Event On Collision on {machine}: {node} never says when something {how} it, so {event} is never sent. An Area2D or Area3D notices anything, a RigidBody notices bodies, and a CharacterBody and a StaticBody notice nothing by themselves.",
							Told::EVERY_TIME },
					m, index, { { "node", node }, { "how", how() }, { "event", name_or(event_name, "the event") } });
		}
	}

	const char *how() const { return when == ENTERED ? "touches" : "stops touching"; }
};

static void hear(Work<TWEventOnCollisionAction> &work, const LateArguments &arguments) {
	// All four signals pass the body or area concerned as their first argument. The Variant is
	// kept as it came and is what gets stored.
	const Variant other = arguments[0];
	Node *node = as_node(other);
	if (node && is_one_of(node, work->only_group)) {
		work.keep_and_send_from_signal(work->store_node_in, work->event_name, other);
	}
}

static void start(Work<TWEventOnCollisionAction> &work) {
	Node *node = work.node(work->node_path);
	const StringName &signal = work->signal_watched();
	// The test asks for the signal and not for a class, so a node whose script declares a signal
	// of that name passes too.
	if (!node || !node->has_signal(signal)) {
		return TW_WARN(work, _warn_collision_event, node ? NO_SIGNAL : NO_NODE, node);
	}
	// Areas skip this block, as they report overlaps without it. The freeze mode matters only
	// while a body is frozen, so a moving one behaves as before.
	with_rigid_body(node, [](auto &body) {
		record_contacts(body);
		// One that is frozen as a static body hears of nobody.
		body.set_freeze_mode(body.FREEZE_MODE_KINEMATIC);
	});
	listen(work, node, signal, "Event On Collision", hear);
	notice_group(node, work->only_group);
}

TW_DESCRIBE(TWEventOnCollisionAction) {
	kind.does_once<start>();
	kind.exit<stop_listening>();

	TW_SETTING(node_path,
			"The area or body that does the watching. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(when, "Whether to fire as something arrives or as it leaves.");
	TW_SETTING(what, "What to watch for.");
	TW_SETTING(only_group,
			"Only react to what is picked here, so a door can ignore everything but the player. Anything reacts to anything.");
	TW_SETTING(event_name, "The event sent when it happens.");
	TW_SETTING(store_node_in,
			"Store what touched it in this variable, so the next action can move it, count it or destroy it.");

	kind.method<&self_type::_warn_collision_event>("_warn_collision_event", "m", "_index", "which", "node");
}
