#pragma once

#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>

namespace godot {

class TWMachineBase;

// A setting's name, and the machine variable it is read from.
using VariablesBySetting = TypedDictionary<StringName, StringName>;

// Copies the named variables into the object's settings. What was typed in there is kept in `typed_in` the first time,
// and comes back when the machine doesn't have the variable.
void read_variables_into(Object *object, const VariablesBySetting &named, Dictionary typed_in, TWMachineBase *machine);

// What an action or a condition keeps from one reading of its settings to the next.
class VariableReading {
public:
	Dictionary typed_in;

	// As read_variables_into(), for every frame: it needs no memory once it has read.
	void read_into(Object *p_object, const VariablesBySetting &p_named, TWMachineBase *p_machine);

	// Notes whose values the settings hold afterwards. A script that has its say in the reading may free the machine.
	template <typename F>
	void done_for(const Object *p_machine, F p_read) {
		const uint64_t id = p_machine ? p_machine->get_instance_id() : 0;
		p_read();
		machine_id = id;
	}
	bool is_for(uint64_t p_machine_id) const { return machine_id == p_machine_id; }

private:
	// The keys of what was named last.
	Array settings;
	uint64_t machine_id = 0;
};

} // namespace godot
