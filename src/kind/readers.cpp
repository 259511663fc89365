#include "readers.hpp"

#include "base/addon_scripts.hpp"
#include "base/name.hpp"
#include "base/node_paths.hpp"
#include "base/values.hpp"
#include "wording.hpp"

#include "machine/machine.hpp"

#include <godot_cpp/core/math.hpp>

using namespace godot;

// Null for a variable that the machine doesn't have, which is told.
static const Variant *held_in(TWMachineBase *machine, const StringName &variable) {
	const Variant *held = machine->find_value(variable);
	if (!held) {
		say_no_such_variable(machine, variable);
	}
	return held;
}

Variant godot::value_of(TWMachineBase *p_machine, const Variant &literal, const StringName &variable) {
	// Whoever gets a list of the design's may change it.
	if (is_empty(variable)) {
		return own_copy(literal);
	}
	ERR_FAIL_NULL_V(p_machine, literal);
	const Variant *held = held_in(p_machine, variable);
	return held ? *held : own_copy(literal);
}

double godot::number_of(TWMachineBase *p_machine, double literal, const StringName &variable) {
	if (is_empty(variable)) {
		return literal;
	}
	ERR_FAIL_NULL_V(p_machine, literal);
	const Variant *held = held_in(p_machine, variable);
	return held ? as_number(*held) : literal;
}

void godot::say_no_such_variable(TWMachineBase *p_machine, const StringName &variable) {
	ERR_FAIL_NULL(p_machine);
	warn_once_for(p_machine, "no_variable:" + variable,
			vformat("%s reads the variable %s, which it does not have, so the value typed in beside that setting is used instead. Add %s in its Variables tab, or pick a variable it has.",
					p_machine->get_name(), variable, variable));
}

Variant godot::keep_whole(TWMachineBase *p_machine, const StringName &variable, double answer) {
	ERR_FAIL_NULL_V(p_machine, answer);
	const Variant *held = p_machine->find_value(variable);
	if (!held || held->get_type() != Variant::INT) {
		return answer;
	}
	const int64_t whole = to_whole(answer);
	if (!Math::is_equal_approx(answer, double(whole))) {
		warn_once_for(p_machine, vformat("whole:%s", variable),
				vformat("%s on %s is an int, so %s was rounded to %d. Make it a float in the Variables tab to keep fractions.",
						variable, p_machine->get_name(), number(answer), whole));
	}
	return whole;
}

Node *godot::worked_on_by(TWMachineBase *p_machine) {
	ERR_FAIL_NULL_V(p_machine, nullptr);
	const TWMachine *machine = p_machine->as_machine_node();
	return machine ? machine->get_target() : nullptr;
}

Node *godot::node_of(TWMachineBase *p_machine, const NodePath &path) {
	ERR_FAIL_NULL_V(p_machine, nullptr);
	if (path.is_empty()) {
		return worked_on_by(p_machine);
	}
	const TWMachine *machine = p_machine->as_machine_node();
	return machine ? machine->node_at(path) : node_at(p_machine, path);
}

NodePath godot::path_to(TWMachineBase *machine, const Variant &held) {
	Node *node = as_node(held);
	const bool is_in_scene = node && machine && node->is_inside_tree() && machine->is_inside_tree();
	return is_in_scene ? machine->get_path_to(node) : stand_in_path(node);
}

bool godot::is_item(const Object *object) {
	return addon::item.runs_on(object);
}

Ref<Resource> godot::item_in(TWMachineBase *p_machine, const StringName &variable) {
	ERR_FAIL_NULL_V(p_machine, Ref<Resource>());
	const Variant held = p_machine->get_value(variable);
	if (holds_nothing(held)) {
		return Ref<Resource>();
	}
	if (is_item(object_in(held))) {
		return held;
	}
	warn_once_for(p_machine, "not an item:" + variable,
			vformat("%s on %s holds %s, not an item, so the item actions reading it have no item to work with. Put an item in it, with Pick Item or Set Variable.",
					variable, p_machine->get_name(), kind_in_words(held)));
	return Ref<Resource>();
}
