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

// A setting can be read from a variable of the machine, in place of what was typed in beside it. Some kinds have the
// variable for a setting of its own, and ask for the value themselves. For most it is picked by the setting's twin
// (design/twins.hpp), and the value is copied into the setting. An action serves many machines, so that is done
// - by the machine, before the action or the condition does anything: read_variables();
// - by the arrow of a Work or a Question, when the settings hold another machine's values since;
// - by whoever works without being called by the machine: read_variables_for().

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
		read_in_frame = reader = 0;
		names_any.forget();
		return variables;
	}
	bool is_needed() const {
		return is_shared && names_any.get([this] { return !variables.is_empty(); });
	}

	// Copies the variables into the object's settings. The kind may be null.
	void read(Object *p_object, const KindRecord *p_kind, TWMachineBase *p_machine);
	// For the next of the many machines that update the same action in one frame: it takes for granted what the first
	// of them has looked at. False when there is more to see to.
	bool read_again(Object *p_object, TWMachineBase *p_machine);

	// The id of the machine whose values the settings hold. Whoever reads notes it, once a script has had its say.
	mutable uint64_t reader = 0;
	bool must_read_for(uint64_t p_machine_id) const { return reader != p_machine_id && is_needed(); }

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
	std::optional<Dictionary> named_last;
	LocalVector<Source> sources;
	// 0 for an object with a script, which has its say each time.
	mutable uint64_t read_in_frame = 0;

	void find_sources(const Object *p_object, const KindRecord *p_kind);
};

// Reads the variables into any object, which is asked for what was typed in unless `typed_in` has it.
void read_variables_into(Object *object, const VariablesBySetting &named, Dictionary typed_in, TWMachineBase *machine);
// Of an action or a condition. False when a script that has its say in this freed the machine.
bool read_variables_for(TWMachineBase *machine, Object *holder);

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
