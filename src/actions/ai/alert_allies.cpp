/*
 * Raises one alarm among a character's allies. alert runs once: it settles on a target, lists the
 * members of ally_group in reach and takes an Alarm to them one by one. Alarm::reach hands the
 * target to an ally's Perception and saves up the ally's machines, which get the event together
 * after the loop. How many could hear it then decides the stored count, the warning about deaf
 * allies and whether nobody_event is sent.
 */
#include "dealt_with.hpp"
#include "toolbox/nodes/groups.hpp"
#include "toolbox/nodes/switched_off.hpp"

using namespace godot;

class TWAlertAlliesAction : public TWMachineAction {
	TW_KIND(TWAlertAlliesAction, TWMachineAction,
			"Tell the others. One guard spots you and the whole room comes. It does two things to every ally in range. It hands them the target directly, so their own Perception node knows who without having to see them first, and sends them an event so their graph can react. Either alone is useful, and both together mean an alerted ally starts chasing immediately.")

	NodePath body_path;
	StringName ally_group = "guards";
	double within = 20.0;
	StringName within_variable;
	StringName target_variable;
	StringName event_name = "Alerted";
	bool give_them_the_target = true;
	StringName store_count_in;
	StringName nobody_event;

	String summary_default() const override { return vformat("Tell the %s", ally_group); }

	TW_WARNING(_warn_dealing, TWMachineBase *m, int32_t index, Node *body) {
		warn_of_nothing_to_deal_with(m, index, body, target_variable, "Alert Allies");
	}
	TW_WARNING(_warn_deaf, TWMachineBase *m, int32_t index, const PackedStringArray &deaf) {
		// Three deaf allies are all named; of five, the first three are named and the rest become
		// "and others".
		constexpr int64_t most_named = 3;
		const String allies =
				String(", ").join(deaf.slice(0, most_named)) + (deaf.size() > most_named ? " and others" : "");
		report_warning(
				"Alert Allies on {machine}: {allies} in reach, but with no Machine to take {event} (and no Perception to hand the target to), so nobody heard.",
				m, index, { { "allies", allies }, { "event", event_name } });
	}
};

// Whoever notices may free anybody: allies and the target are held as values, and looked up at each use.
struct Alarm {
	Variant target;
	bool gives_target;
	Machines machines = {};

	// False for one who has nothing to hear it with.
	bool reach(const Variant &ally) {
		Object *about = object_in(target);
		// With no target to hand over this stays null, so an ally with a Perception but no Machine
		// then counts as deaf.
		Node *perception = gives_target && about ? perception_of(as_node(ally)) : nullptr;
		if (perception) {
			perception->call(TW_NAME("notice"), about);
		}
		const Machines its_own = TWMachine::machines_of(as_node(ally));
		for (const MachineHandle &machine : its_own) {
			machines.push_back(machine);
		}
		return perception || !its_own.is_empty();
	}
};

static Array allies_in_reach(const Work<TWAlertAlliesAction> &work, const Node *body) {
	Array allies;
	if (body && body->is_inside_tree() && !is_empty(work->ally_group)) {
		const double reach = work.number(work->within, work->within_variable);
		each_in_group(work.tree(), work->ally_group, [&](Node *ally) {
			// With a reach of 20, an ally 20 away is kept and one at 20.5 is not. A reach of 0 or
			// less switches the distance test off.
			if (ally != body && !is_out_of_play(ally) && !(reach > 0 && distance_between(body, ally) > reach)) {
				allies.push_back(ally);
			}
		});
	}
	return allies;
}

static void alert(Work<TWAlertAlliesAction> &work) {
	Node *body = work.node(work->body_path);
	// The body may go while allies notice, so it is held from before the loop and asked for again
	// at the sending.
	const HeldNode raised_by(body);
	Alarm alarm = { dealt_with(work, body, Senses::OPTIONAL), work->give_them_the_target };
	const Array allies = allies_in_reach(work, body);
	int64_t told = 0;
	PackedStringArray deaf;
	for (int64_t i = 0; i < allies.size(); i++) {
		if (alarm.reach(allies[i])) {
			told++;
		} else if (const Node *ally = as_node(allies[i])) {
			deaf.push_back(ally->get_name());
		}
	}
	// Sent after the loop, so that each Perception has its target before a machine reacts to the
	// event. A target that has gone by now is sent as an empty value.
	work.send_to(
			alarm.machines, work->event_name, holds_nothing(alarm.target) ? Variant() : alarm.target, raised_by.get());
	// One ally who heard is enough to keep this quiet. With nobody in reach there is no one to
	// name, so it is quiet then too.
	if (told == 0 && !deaf.is_empty()) {
		TW_WARN(work, _warn_deaf, deaf);
	}
	work.store(work->store_count_in, told);
	// Zero covers both cases: nobody in reach, and allies in reach who were all deaf.
	if (told == 0) {
		work.send(work->nobody_event);
	}
}

TW_DESCRIBE(TWAlertAlliesAction) {
	kind.does_once<alert>();

	TW_SETTING(body_path, "The character raising the alarm. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(ally_group, "Its friends, who hear the alarm. Pick them in the scene, such as every copy of the guard.");
	TW_SETTING(within, "Only tell friends this close. Zero tells every one of them, wherever they are.").metres();
	TW_SETTING(within_variable, "Read the distance from this variable instead.");
	TW_SETTING(
			target_variable, "Tell them about whatever is in this variable instead of what the Perception node found.");
	TW_SETTING(event_name,
			"The event sent to each of them. Their machines take it like any other event, carrying who it is about.");
	TW_SETTING(give_them_the_target,
			"Hand them the target directly, so their own Perception node knows who without having to see them first. With it, an alerted ally starts chasing straight away.");
	TW_SETTING(store_count_in,
			"Store how many were told (friends with a Machine or a Perception node to hear it), so the template can do something different when nobody answered.");
	TW_SETTING(nobody_event, "Event sent when there was nobody in range to tell.");
}
