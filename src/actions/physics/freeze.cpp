/*
 * Changes a rigid body's freeze flag or its weight, either for good or for a number of seconds.
 * Each change goes through one helper that passes the time on, so the timed and the lasting form
 * share their code. Gravity Off leaves the scale to restore in the body's metadata and Gravity On
 * takes it from there, so the two can sit in different actions or machines.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/in_seconds.hpp"
#include "toolbox/physics/rigid_bodies.hpp"
#include "weight.hpp"

using namespace godot;

// The order is that of the texts in _warn_freeze, which are picked by these values.
enum { NO_NODE, NO_BODY, NOTHING_TO_PUT_BACK };

class TWFreezeAction : public TWMachineAction {
	TW_KIND(TWFreezeAction, TWMachineAction,
			"Hold a RigidBody still where it is, or let it go again, or switch gravity off and on for it. A crate that stays put until it is pushed, a boulder that waits for the player to walk past, a block frozen by an ice spell, a balloon that floats. Give it a time and it changes back by itself.")

	TW_ENUM(Change, FREEZE, UNFREEZE, GRAVITY_OFF, GRAVITY_ON)

	NodePath node_path;
	Change change = FREEZE;
	double for_seconds = 0;

	String summary_default() const override {
		const char *what = change == FREEZE ? "Freeze"
				: change == UNFREEZE		? "Unfreeze"
				: change == GRAVITY_OFF		? "Gravity off for"
											: "Gravity on for";
		return vformat("%s %s%s", what, name_in_line(node_path),
				for_seconds > 0 ? vformat(" for %s s", number(for_seconds)) : String());
	}

	TW_WARNING(_warn_freeze, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Freeze on {machine}: Node points at nothing, so nothing is frozen. Pick a RigidBody under Node.",
			{ "Freeze on {machine}: {node} is not a RigidBody, and only a RigidBody can be frozen or float.",
					Told::EVERY_TIME },
			{ "Freeze on {machine}: {node} did not have its gravity switched off by a Gravity Off, so there is nothing to put back. Set the body's own Gravity Scale to make it fall.",
					Told::EVERY_TIME },
		};
		report_warning(warnings, which, m, index, { { "node", node } });
	}
};

// Scripts may find there, or leave there, the scale that Gravity On gives back.
static const StringName &scale_to_give_back() {
	return TW_NAME("_tarnwick_gravity");
}

// The engine takes metadata away when it is set to nothing, but not as a property.
static const ClaimedQuality its_scale_to_give_back(
		"its scale to give back",
		[](const Object *body) {
			// Asking for metadata that is absent, with no default given, makes the engine log an
			// error, hence the has_meta test.
			return body->has_meta(scale_to_give_back()) ? body->get_meta(scale_to_give_back()) : Variant();
		},
		[](Object *body, const Variant &scale) { body->set_meta(scale_to_give_back(), scale); });

static void change(const Work<TWFreezeAction> &work, Node *body, const StringName &property, const Variant &value) {
	change_for(work->for_seconds, work.machine, body, property, value);
}

static void switch_gravity_off(const Work<TWFreezeAction> &work, Node *body) {
	const double up = its_way_up.read(body);
	// The size comes from the weight and the sign from its_way_up, so 1.5 with -1 is noted as
	// -1.5. It has to be read before the weight is set to 0 below.
	const Variant scale = std::copysign(double(value_underneath(body, its_weight)), up);
	// A scale noted earlier wins over the one just read. Otherwise a second Gravity Off would note
	// the 0 left by the first, and Gravity On would have nothing useful to give back.
	change(work, body, its_scale_to_give_back, body->get_meta(scale_to_give_back(), scale));
	change(work, body, its_weight, 0.0);
}

static void switch_gravity_on(const Work<TWFreezeAction> &work, Node *body) {
	// Read into a local first, since the next line clears the metadata it comes from.
	const double scale = body->get_meta(scale_to_give_back());
	change(work, body, its_scale_to_give_back, Variant());
	// Only the size goes back into the weight, so a noted -1.5 restores 1.5.
	change(work, body, its_weight, std::abs(scale));
}

static void change_body(Work<TWFreezeAction> &work) {
	using Action = TWFreezeAction;
	Node *body = work.node(work->node_path);
	if (!is_rigid_body(body)) {
		return TW_WARN(work, _warn_freeze, body ? NO_BODY : NO_NODE, body);
	}
	switch (work->change) {
		case Action::FREEZE:
		case Action::UNFREEZE:
			return change(work, body, TW_NAME("freeze"), work->change == Action::FREEZE);
		case Action::GRAVITY_OFF:
			return switch_gravity_off(work, body);
		case Action::GRAVITY_ON:
			// switch_gravity_on reads the metadata without a default, so it must not run unless a
			// scale was noted.
			return body->has_meta(scale_to_give_back()) ? switch_gravity_on(work, body)
														: TW_WARN(work, _warn_freeze, NOTHING_TO_PUT_BACK, body);
	}
}

TW_DESCRIBE(TWFreezeAction) {
	kind.does_once<change_body>();

	TW_SETTING(node_path, "The RigidBody. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(change, "What to do.");
	TW_SETTING(
			for_seconds, "Change it back after this many seconds, as an ice spell wears off. Zero leaves it changed.")
			.seconds();
}
