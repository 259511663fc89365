#pragma once

#include <godot_cpp/core/object.hpp>
#include <godot_cpp/templates/local_vector.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>

#include <optional>

namespace godot {

class TWMachineBase;
struct KindRecord;

// A setting's name, and the machine variable it is read from.
using VariablesBySetting = TypedDictionary<StringName, StringName>;

// Copies the named variables into the object's settings. What was typed in there is kept in `typed_in` the first time,
// and comes back when the machine doesn't have the variable.
void read_variables_into(Object *object, const VariablesBySetting &named, Dictionary typed_in, TWMachineBase *machine);

// Which settings of an action or a condition are read from variables, and what it keeps from one reading to the next.
class VariableReading {
public:
	Dictionary typed_in;

	// Whoever is given the dictionary, or gave it, may change it in place at any time, which nobody is told of. Until
	// then it is known to be empty. A duplicate is given an empty one, which is as good as none.
	const VariablesBySetting &named() const { return variables; }
	void name(const VariablesBySetting &p_named) {
		if (is_shared || !p_named.is_empty()) {
			share_named() = p_named;
		}
	}
	VariablesBySetting &share_named() const {
		is_shared = true;
		read_in_frame = 0;
		return variables;
	}
	bool is_needed() const { return is_shared && !variables.is_empty(); }

	// As read_variables_into(), for every frame: it needs no memory once it has read. The kind may be null.
	void read_into(Object *p_object, const KindRecord *p_kind, TWMachineBase *p_machine);
	// For the next of the many machines that update the same action in one frame: it takes for granted what the first
	// of them has looked at. False when there is more to see to.
	bool read_again_into(Object *p_object, TWMachineBase *p_machine);

	// Whose values the settings hold.
	void note_done_for(uint64_t p_machine_id) { machine_id = p_machine_id; }
	bool is_due_for(uint64_t p_machine_id) const { return machine_id != p_machine_id && is_needed(); }

private:
	struct Source {
		StringName setting;
		StringName variable;
		// Null for a setting that no kind declares.
		void (*write)(Object *, const Variant &) = nullptr;
		// What the setting took last, once it is known.
		Variant::Type type = Variant::NIL;

		// The usual case: the variable holds just what the setting takes, so it goes straight into the field.
		bool write_as_it_is(Object *p_object, const TWMachineBase *p_machine) const;
	};

	mutable VariablesBySetting variables;
	mutable bool is_shared = false;
	// A copy of what was named last, and what follows from it.
	std::optional<Dictionary> learned;
	LocalVector<Source> sources;
	uint64_t machine_id = 0;
	// 0 for an object with a script, which has its say each time.
	mutable uint64_t read_in_frame = 0;

	void learn(const KindRecord *p_kind);
};

} // namespace godot
