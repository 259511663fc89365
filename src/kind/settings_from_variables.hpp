#pragma once

#include "machine/game_clock.hpp"

#include <godot_cpp/core/object.hpp>
#include <godot_cpp/templates/local_vector.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>

#include <optional>

namespace godot {

class Node;
class TWMachineBase;
struct KindRecord;

// A setting can be read from a variable of the machine, in place of what was typed in beside it. For most that is
// picked by the setting's twin (design/twins.hpp), and seen to before an action or a condition works. Some kinds have
// the variable for a setting of its own, and ask for the value themselves.

// A setting's name, and the variable it is read from.
using VariablesBySetting = TypedDictionary<StringName, StringName>;

// Which settings of an action or a condition are read from variables, and what it keeps from one reading to the next.
class SettingsFromVariables {
public:
	// Noted at the first reading. It comes back when the machine doesn't have the variable.
	Dictionary typed_in;

	// Whoever is given the dictionary, or gave it, may change it in place at any time, which nobody is told of. Until
	// then it is known to be empty.
	const VariablesBySetting &named() const { return variables; }
	VariablesBySetting &share_named() const {
		is_shared = true;
		read_in_frame = machine_id = 0;
		names_any.forget();
		return variables;
	}
	bool is_needed() const {
		return is_shared && names_any.get([this] { return !variables.is_empty(); });
	}

	// Copies the variables into the settings. The kind may be null.
	void read_into(Object *p_object, const KindRecord *p_kind, TWMachineBase *p_machine);
	// For the next of the many machines that update the same action in one frame: it takes for granted what the first
	// of them has looked at. False when there is more to see to.
	bool read_again_into(Object *p_object, TWMachineBase *p_machine);

	// Whose values the settings hold.
	void note_done_for(uint64_t p_machine_id) const { machine_id = p_machine_id; }
	bool is_due_for(uint64_t p_machine_id) const {
		if (machine_id != p_machine_id && !is_needed()) {
			note_done_for(p_machine_id);
		}
		return machine_id != p_machine_id;
	}

private:
	struct Source {
		StringName setting;
		StringName variable;
		Variant typed_in;
		bool takes_any_type;
		// Null for a setting that no kind declares.
		void (*write)(Object *, const Variant &);
		// What it took last, once that is known.
		Variant::Type took = Variant::NIL;

		// The usual case: the value goes straight into the field. False when there is more to it.
		bool write_as_it_is(Object *p_object, const TWMachineBase *p_machine) const;
		Variant value_for(Object *p_object, TWMachineBase *p_machine) const;
	};

	mutable VariablesBySetting variables;
	mutable bool is_shared = false;
	mutable running::OnceAFrame<bool> names_any;
	// A copy of what was named last, and what follows from it.
	std::optional<Dictionary> learned;
	LocalVector<Source> sources;
	mutable uint64_t machine_id = 0;
	// 0 for an object with a script, which has its say each time.
	mutable uint64_t read_in_frame = 0;

	void learn(const Object *p_object, const KindRecord *p_kind);
};

// Reads the variables into any object, which is asked for what was typed in unless `typed_in` has it.
void read_variables_into(Object *object, const VariablesBySetting &named, Dictionary typed_in, TWMachineBase *machine);
// For whoever works with an action or a condition without being called by the machine. False when a script that has its
// say in this freed the machine.
bool read_settings_for(TWMachineBase *machine, Object *holder);

// For a variable that is a setting of its own. One that the machine doesn't have is told once, and what was typed in
// counts.
Variant value_of(TWMachineBase *machine, const Variant &typed_in, const StringName &variable);
double number_of(TWMachineBase *machine, double typed_in, const StringName &variable);
void say_no_such_variable(TWMachineBase *machine, const StringName &variable);

// What a value is where one of the kind of `wanted` is held, which stays in place of nothing. None when it can't be
// that.
std::optional<Variant> fit(const Variant &wanted, const Variant &value);
// For scripts: whether it can be, and what it is then; the other one when it can't.
bool can_fit(const Variant &typed_in, const Variant &held);
Variant fitted_to(const Variant &typed_in, const Variant &held);
// Told once for each object, setting and machine.
void say_it_cannot_fit(Object *object, const StringName &setting, const StringName &variable, const Variant &held,
		const Variant &typed_in, Node *machine);

} // namespace godot
