/*
 * Raises the health variable that belongs to a target's hurt box. The action finds the box, asks
 * it for the machine and the variable's name, and refuses with a warning when one of them is
 * missing, the amount isn't above 0, or the health has run out and reviving is off. give_health
 * then works out the new value within the Max, stores it and sends the event with what was really
 * gained.
 */
#include "hurt_boxes.hpp"

#include "kind/kind.hpp"

using namespace godot;

// The values up to BEATEN are indexes into the warnings array of _warn_heal, so both must keep the
// same order. NO_MAX has no entry there and is reported on its own.
enum { NO_NODE, NO_HURT_BOX, NO_AMOUNT, NO_HEALTH, BEATEN, NO_MAX };

class TWHealAction : public TWMachineAction {
	TW_KIND(TWHealAction, TWMachineAction,
			"Give health back to something with a Hurt Box, up to its Max: a potion, a first-aid kit, a healer's spell. On Every Frame with an Update Interval it mends over time, as a campfire does.")

	NodePath target_path;
	double amount = 1;
	StringName healed_event = "HEALED";
	bool revives = false;

	String summary_default() const override {
		return vformat("Heal %s by %s", name_in_line(target_path), number(amount)) +
				(revives ? ", reviving it if beaten" : "");
	}
	TypedArray<StringName> optional_names_default() const override { return Array::make(StringName("healed_event")); }

	TW_WARNING(_warn_heal, TWMachineBase *m, int32_t index, int32_t which, Node *target, const StringName &health) {
		static constexpr Warning warnings[] = {
			"Heal on {machine}: there is nothing here to heal. Pick something with a Hurt Box under Target.",
			"Heal on {machine}: {target} has no Hurt Box, so it has no health to give back. To add one under it, right-click it in the scene and pick Tarnwick > Give It > Health.",
			"Heal on {machine}: Amount is {amount}, so no health was given. Give Amount a number above 0. Hurt takes health away.",
			"Heal on {machine}: {target} has no machine with a {health} variable to give health to. Set the Hurt Box's Health Variable to the right name.",
			"Heal on {machine}: {target}'s health has run out, so it stays beaten. Turn on Revives to bring it back.",
		};
		const Words words = { { "target", target }, { "health", health }, { "amount", number(amount) } };
		if (target && which == NO_MAX) {
			report_warning(
					"Heal on {machine}: {target}'s {health} has no Max, so nothing stops it going up and up. Give it a Max in the Variables tab, such as max_health.",
					m, vformat("heal without a max:%s", health), words);
		} else if (target || is_any_of(which, NO_NODE, NO_AMOUNT)) {
			// A warning that names the target is dropped when there is none.
			report_warning(warnings, which, m, index, words);
		}
	}
};

static void give_health(
		Work<TWHealAction> &work, TWMachineBase *patient, const StringName &health, const Variant &most) {
	const Variant held = patient->get_value(health);
	const bool is_whole = held.get_type() == Variant::INT;
	const double now = as_number(held);
	// Health held as a whole number stays whole and gains at least 1: an amount of 0.4 gives 1,
	// and 2.5 gives 3.
	double after = now + (is_whole ? std::fmax(std::round(work->amount), 1.0) : work->amount);
	after = holds_nothing(most) ? after : std::fmin(after, as_number(most));
	// The Max may be a fraction. With 9 held and a Max of 9.5, this comes back to 9 and nothing is
	// given.
	after = is_whole ? std::floor(after) : after;
	// Health already at or over the Max is left alone, not lowered: 12 with a Max of 10 makes
	// after 10, which is no gain.
	if (after > now) {
		const auto as_held = [is_whole](
									 double number) { return is_whole ? Variant(to_whole(number)) : Variant(number); };
		const StringName event = work->healed_event;
		// Writing the value can set off other code that removes the patient. So the handle and the
		// machines to tell are taken beforehand, and the handle is asked again before sending.
		const MachineHandle healed(patient);
		const Machines told = TWMachine::machines_of(patient->get_parent());
		patient->set_value(health, as_held(after));
		if (healed.get() && !is_empty(event)) {
			patient->send_event_to(told, event, as_held(after - now));
		}
	}
}

static void heal(Work<TWHealAction> &work) {
	Node *target = work.node(work->target_path);
	Object *box = hurt_box_under(target);
	// Written as a negation so that an amount that is not a number is refused too.
	if (!box || !(work->amount > 0)) {
		return TW_WARN(work, _warn_heal, !target ? NO_NODE : !box ? NO_HURT_BOX : NO_AMOUNT, target);
	}
	const StringName health = box->get(TW_NAME("health_variable"));
	TWMachineBase *patient = Object::cast_to<TWMachineBase>(object_in(box->call(TW_NAME("machine"))));
	const Variant *held = patient ? patient->find_value(health) : nullptr;
	if (!held || (as_number(*held) <= 0 && !work->revives)) {
		return TW_WARN(work, _warn_heal, held ? BEATEN : NO_HEALTH, target, health);
	}
	const Variant most = patient->limits_of(health)[1];
	const MachineHandle healed(patient);
	if (holds_nothing(most)) {
		// This warning doesn't stop the healing. The patient is looked up again after it, in case
		// it has gone.
		TW_WARN(work, _warn_heal, NO_MAX, target, health);
	}
	if (healed.get()) {
		give_health(work, patient, health, most);
	}
}

TW_DESCRIBE(TWHealAction) {
	kind.does<heal>();

	TW_SETTING(target_path,
			"What to heal: a node with a Hurt Box under it. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(amount, "How much health to give back. What would go over the Max is not given.")
			.range("0,1000,0.1,or_greater,hide_slider");
	TW_SETTING(healed_event,
			"The event that the healed one's machine is sent, carrying how much was given. Empty sends none.");
	TW_SETTING(revives, "Give health back even when it has run out. Off, whatever is beaten stays beaten.");
}
