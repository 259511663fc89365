/*
 * Turns a design into tables of numbered states and moves by event, then runs it by looking up
 * each event in the current state's table. Setting a design compiles it; entering the tree selects
 * the initial state and subscribes to the events that some move uses, and leaving ends the
 * subscription. A broadcast goes through one board that all these machines share. Two static
 * timers measure reads and calls by name.
 */
#include "table_machine.hpp"

#include "base/name.hpp"
#include "design/stored.hpp"

#include <godot_cpp/classes/time.hpp>

using namespace godot;

static EventBoard table_events;

// The loop's own cost is included. 2000 runs in 500 microseconds give 500 * 1000 / 2000 = 250
// nanoseconds each.
template <typename F>
static double nanoseconds_each(int64_t p_times, F p_work) {
	ERR_FAIL_COND_V(p_times < 1, 0.0);
	const uint64_t start = Time::get_singleton()->get_ticks_usec();
	for (int64_t i = 0; i < p_times; i++) {
		p_work();
	}
	return double(Time::get_singleton()->get_ticks_usec() - start) * 1000.0 / double(p_times);
}

TWMachineCore::TWMachineCore() : subscription(table_events, this) {}

void TWMachineCore::set_design(const Ref<Resource> &p_design) {
	design = p_design;
	compile();
	if (is_inside_tree()) {
		subscription.listen(listened);
	}
}

// Numbers follow the design's list, so a null entry keeps an empty state in its place.
void TWMachineCore::compile() {
	states.clear();
	listened.clear();
	current = NONE;
	initial = NONE;
	if (design.is_null()) {
		return;
	}

	const Array entries = design->get(TW_NAME("states"));
	HashMap<StringName, int32_t> by_name;
	states.resize(entries.size());
	for (int64_t i = 0; i < entries.size(); i++) {
		if (Object *entry = entries[i]) {
			states[i].name = entry->get(TW_NAME("state_name"));
		}
		// Of several states with one name, transitions reach the last.
		by_name[states[i].name] = int32_t(i);
	}

	// Needs a second pass, as a transition may lead to a state further down the list.
	for (int64_t i = 0; i < entries.size(); i++) {
		Object *entry = entries[i];
		for (Object *transition : entry ? Array(entry->get(TW_NAME("transitions"))) : Array()) {
			if (!transition) {
				continue;
			}
			const StringName event = transition->get(TW_NAME("event"));
			const int32_t *target = by_name.getptr(transition->get(TW_NAME("to_state")));
			// The first transition with a known target wins its event; later ones for the same
			// event are dropped.
			if (!target || states[i].moves.has(event)) {
				continue;
			}
			states[i].moves[event] = *target;
			if (listened.find(event) < 0) {
				listened.push_back(event);
			}
		}
	}

	if (!states.is_empty()) {
		Object *start = design->get(TW_NAME("initial_state"));
		const int32_t *found = start ? by_name.getptr(start->get(TW_NAME("state_name"))) : nullptr;
		// Without a usable initial state, the first one serves.
		initial = found ? *found : 0;
	}
}

void TWMachineCore::_notification(int p_what) {
	if (p_what == NOTIFICATION_ENTER_TREE) {
		// Entering again starts over, but the count of changes goes on.
		current = initial;
		subscription.listen(listened);
	} else if (p_what == NOTIFICATION_EXIT_TREE) {
		subscription.forget();
	}
}

void TWMachineCore::send_event(const StringName &p_event) {
	const int32_t *target = current == NONE ? nullptr : states[current].moves.getptr(p_event);
	if (!target) {
		return;
	}
	// Copied before the move, as the signal tells both names. Listeners already find the machine
	// in its new state.
	const StringName previous = states[current].name;
	current = *target;
	changes++;
	if (has_connections(TW_NAME("state_changed"))) {
		emit_signal(TW_NAME("state_changed"), previous, states[current].name);
	}
}

void TWMachineCore::broadcast_everywhere(const StringName &p_event) {
	// The caller's name may belong to a machine that a listener frees.
	const StringName event = p_event;
	table_events.broadcast<TWMachineCore>(event, [&](TWMachineCore *machine) { machine->send_event(event); });
}

StringName TWMachineCore::get_current_state() const {
	return current == NONE ? StringName() : states[current].name;
}

double TWMachineCore::time_gets(Object *p_object, const StringName &p_property, int64_t p_times) {
	ERR_FAIL_NULL_V(p_object, 0.0);
	Variant last;
	return nanoseconds_each(p_times, [&]() { last = p_object->get(p_property); });
}

double TWMachineCore::time_calls(Object *p_object, const StringName &p_method, int64_t p_times) {
	ERR_FAIL_NULL_V(p_object, 0.0);
	Variant last;
	return nanoseconds_each(p_times, [&]() { last = p_object->call(p_method); });
}

void TWMachineCore::_bind_methods() {
	TW_BIND(set_design, "design");
	TW_BIND(get_design);
	TW_BIND(send_event, "event");
	TW_BIND(broadcast_everywhere, "event");
	TW_BIND(get_current_state);
	TW_BIND(get_changes);
	TW_BIND_STATIC(time_gets, "object", "property", "times");
	TW_BIND_STATIC(time_calls, "object", "method", "times");

	// The setter and getter must be bound before the property that names them.
	ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "design", PROPERTY_HINT_RESOURCE_TYPE, "Resource"), "set_design",
			"get_design");
	ADD_SIGNAL(MethodInfo(
			"state_changed", PropertyInfo(Variant::STRING_NAME, "from"), PropertyInfo(Variant::STRING_NAME, "to")));
}
