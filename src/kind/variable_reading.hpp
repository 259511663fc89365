#pragma once

#include <godot_cpp/core/object.hpp>
#include <godot_cpp/templates/local_vector.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>

namespace godot {

class TWMachineBase;
struct KindRecord;

// A setting's name, and the machine variable it is read from.
using VariablesBySetting = TypedDictionary<StringName, StringName>;

// Copies the named variables into the object's settings. What was typed in there is kept in `typed_in` the first time,
// and comes back when the machine doesn't have the variable.
void read_variables_into(Object *object, const VariablesBySetting &named, Dictionary typed_in, TWMachineBase *machine);

// What an action or a condition keeps from one reading of its settings to the next.
class VariableReading {
public:
	Dictionary typed_in;

	// As read_variables_into(), for every frame: it needs no memory once it has read. The kind may be null.
	void read_into(
			Object *p_object, const KindRecord *p_kind, const VariablesBySetting &p_named, TWMachineBase *p_machine);

	// Notes whose values the settings hold afterwards. A script that has its say in the reading may free the machine.
	template <typename F>
	void done_for(const Object *p_machine, F p_read) {
		const uint64_t id = p_machine ? p_machine->get_instance_id() : 0;
		p_read();
		machine_id = id;
	}
	bool is_for(uint64_t p_machine_id) const { return machine_id == p_machine_id; }

private:
	struct Source {
		StringName setting;
		StringName variable;
		// Null for a setting that no kind declares.
		void (*write)(Object *, const Variant &) = nullptr;
		// Of what was typed in, once it is known.
		Variant::Type type = Variant::NIL;

		// The usual case: the variable holds just what the setting takes, so it goes straight into the field.
		bool write_as_it_is(Object *p_object, const TWMachineBase *p_machine) const;
	};

	// What was named last.
	LocalVector<Source> sources;
	uint64_t machine_id = 0;

	bool knows(const VariablesBySetting &p_named) const;
	void learn(const KindRecord *p_kind, const VariablesBySetting &p_named);
};

} // namespace godot
