/*
 * Copies named machine variables into an object's settings and keeps what was typed in there.
 * read_into() learns the pairs again when they changed, then tries write_as_it_is() for each and
 * falls back on read_setting(), which converts the value and answers the type to expect next time.
 * read_again_into() takes only the direct way, for another machine in the same frame. Neither
 * notes whose values the settings now hold; that is left to note_done_for().
 */
#include "variable_reading.hpp"

#include "base/values.hpp"
#include "design/twins.hpp"
#include "kind.hpp"
#include "readers.hpp"

#include "machine/game_clock.hpp"
#include "machine/machine_base.hpp"

using namespace godot;

static Variant value_for(Object *object, const StringName &setting, const StringName &variable, const Variant &typed,
		bool takes_any_type, TWMachineBase *machine) {
	if (is_empty(variable)) {
		return typed;
	}
	const Variant held = machine->get_value(variable);
	if (typed.get_type() == Variant::NODE_PATH && !takes_any_type) {
		return path_to(machine, held);
	}
	// Nothing held can mean an empty variable or a missing one. Only the missing one brings back
	// what was typed in at this point.
	if (holds_nothing(held) && !machine->has_value(variable)) {
		return typed;
	}
	if (takes_any_type) {
		return holds_nothing(held) ? Variant() : held;
	}
	if (!can_fit(typed, held)) {
		say_it_cannot_fit(object, setting, variable, held, typed, machine);
	}
	return fitted_to(typed, held);
}

static bool is_for_any_type(const Object *object, const KindRecord *kind, const StringName &setting) {
	const SettingRecord *declared = kind ? kind->setting(setting) : nullptr;
	return declared ? declared->takes_any_type : is_of_any_type(kind_of(object), setting);
}

// Writes it by the function, if there is one. Answers the type that the setting takes as it is.
static Variant::Type read_setting(Object *object, const KindRecord *kind, const StringName &setting,
		const StringName &variable, Dictionary &typed_in, TWMachineBase *machine,
		void (*write)(Object *, const Variant &)) {
	// Must come before the write below. Later the setting holds a variable's value, and noting
	// that would lose what was typed in.
	if (!typed_in.has(setting)) {
		typed_in[setting] = object->get(setting);
	}
	const Variant typed = typed_in[setting];
	const bool takes_any_type = is_for_any_type(object, kind, setting);
	const Variant value = value_for(object, setting, variable, typed, takes_any_type, machine);
	if (write) {
		write(object, value);
	} else {
		object->set(setting, value);
	}
	// For a setting of one type this is the typed-in type, not the variable's. With 5.0 typed in,
	// a variable that holds the int 3 is converted each time, because its type never equals FLOAT;
	// one that holds a float goes directly from the second time on.
	return takes_any_type ? value.get_type() : typed.get_type();
}

void godot::read_variables_into(
		Object *p_object, const VariablesBySetting &named, Dictionary typed_in, TWMachineBase *p_machine) {
	if (named.is_empty()) {
		return;
	}
	ERR_FAIL_NULL(p_object);
	VariableReading reading;
	reading.typed_in = typed_in;
	reading.share_named() = named;
	reading.read_into(p_object, kind_of_class(p_object->get_class()), p_machine);
}

void VariableReading::read_into(Object *p_object, const KindRecord *p_kind, TWMachineBase *p_machine) {
	if (!is_needed()) {
		return;
	}
	ERR_FAIL_NULL(p_machine);
	if (!learned || *learned != variables) {
		learn(p_kind);
	}
	// A script hears of every setting that is written. It may free the machine then, or name other settings.
	const bool has_script = object_in(p_object->get_script());
	read_in_frame = has_script ? 0 : running::GameClock::frame();
	const MachineHandle reader(p_machine);
	for (uint32_t i = 0; i < sources.size() && reader.get(); i++) {
		if (!has_script && sources[i].write_as_it_is(p_object, p_machine)) {
			continue;
		}
		// Copied because a script called by the write may name other settings, and learn() would
		// then clear the list that this entry stands in.
		const Source source = sources[i];
		const Variant::Type type = read_setting(p_object, p_kind, source.setting, source.variable, typed_in, p_machine,
				has_script ? nullptr : source.write);
		if (i < sources.size() && is_same(sources[i].setting, source.setting)) {
			sources[i].type = type;
		}
	}
}

bool VariableReading::read_again_into(Object *p_object, TWMachineBase *p_machine) {
	if (read_in_frame == 0 || read_in_frame != running::GameClock::frame()) {
		return false;
	}
	for (const Source &source : sources) {
		if (!source.write_as_it_is(p_object, p_machine)) {
			return false;
		}
	}
	return true;
}

// Every source starts again without a known type and so goes through read_setting() once. The
// typed-in values are left alone, as the settings may already hold values of variables.
void VariableReading::learn(const KindRecord *p_kind) {
	learned = variables.duplicate();
	sources.clear();
	const Array settings = variables.keys();
	for (int64_t i = 0; i < settings.size(); i++) {
		const SettingRecord *declared = p_kind ? p_kind->setting(settings[i]) : nullptr;
		sources.push_back({ settings[i], named()[settings[i]], declared ? declared->write : nullptr });
	}
}

// Asks for exactly the noted type and leaves a missing variable to read_setting(), which knows
// what was typed in.
bool VariableReading::Source::write_as_it_is(Object *p_object, const TWMachineBase *p_machine) const {
	// A path is made from the node that the variable holds, and an object may be gone.
	if (!write || is_empty(variable) || type == Variant::NIL || type == Variant::NODE_PATH || type == Variant::OBJECT) {
		return false;
	}
	const Variant *held = p_machine->find_value(variable);
	if (!held || held->get_type() != type) {
		return false;
	}
	write(p_object, *held);
	return true;
}
