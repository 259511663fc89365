#include "tarnwick_stats.hpp"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <script/cpp_script.hpp>

#include <vector>

using namespace godot;

namespace {

// Where a machine goes on in the next scene: one that runs the same design and drives a node of the same name.
bool belongs_to(const Dictionary &p_record, Object *p_machine) {
	const Node *target = Object::cast_to<Node>(p_machine->get("target"));
	return p_record["template"] == p_machine->get("template") && target &&
			p_record["drives"] == Variant(target->get_name());
}

} // namespace

// A design that carries over keeps its variables and its state when the scene changes. Whoever changes the scene
// calls take_along() before the old one goes.
static const ScriptFile file("res://addons/tarnwick/runtime/tarnwick_carry_over.gd", "", [](ScriptBuilder &script) {
	const auto waiting = std::make_shared<std::vector<Dictionary>>();

	script.constant("ARRIVED_RECORD", "_tarnwick_arrived_with");

	script.static_method(D_METHOD("take_along", "machines"), [waiting](const Array &machines) {
		waiting->clear();
		for (int64_t i = 0; i < machines.size(); i++) {
			Object *machine = machines[i];
			const Ref<Resource> design = machine->get("template");
			const Node *target = Object::cast_to<Node>(machine->get("target"));
			const Ref<Resource> state = machine->get("current_state");
			if (target && design.is_valid() && design->get("carries_over").booleanize() && state.is_valid()) {
				waiting->push_back(Dictionary({
						{ "template", design },
						{ "drives", target->get_name() },
						{ "state", state->get("state_name") },
						{ "values", Dictionary(machine->get("values")).duplicate(true) },
						{ "stats", stats_of(machine) },
				}));
			}
		}
	});

	script.static_method(D_METHOD("is_waiting"), [waiting]() { return !waiting->empty(); });

	script.static_method(D_METHOD("claim", "machine"), [waiting](Object *machine) {
		for (auto record = waiting->begin(); record != waiting->end(); ++record) {
			if (belongs_to(*record, machine)) {
				const Dictionary claimed = *record;
				waiting->erase(record);
				return claimed;
			}
		}
		return Dictionary();
	});

	// Nodes of the old scene are gone: such a variable keeps what it starts with here.
	script.static_method(D_METHOD("take_in", "machine", "carried"), [](Object *machine, const Dictionary &carried) {
		Dictionary values = machine->get("values");
		const Dictionary brought = carried["values"];
		const Array names = brought.keys();
		for (int64_t i = 0; i < names.size(); i++) {
			const Variant &value = brought[names[i]];
			if (values.has(names[i]) && (value.get_type() != Variant::OBJECT || Ref<Resource>(value).is_valid())) {
				values[names[i]] = value;
			}
		}
	});

	// The state it was in starts over, and with it whatever the state was waiting for. Boosts only last as long as they
	// had left.
	script.static_method(
			D_METHOD("start_timers", "machine", "carried"), [](Object *machine, const Dictionary &carried) {
				take_up_stats(machine, carried["stats"]);
				const Ref<Resource> state = machine->call("find_state", carried["state"]);
				if (state.is_valid()) {
					machine->set("initial_state", state);
				}
			});
});
