/*
 * Copies machine variables into an object's settings and converts values to the types that the
 * settings want. read() lists its sources anew when other variables were named, then writes each
 * one, directly by write_as_it_is() or with what value_for() makes of it. read_again() repeats
 * only the direct way, for another machine in the same frame. What was typed in is noted before a
 * setting is first overwritten, so it can come back when a variable is missing or doesn't fit. The
 * free functions below serve callers that have no lasting reader, and settings that name their
 * variable themselves.
 */
#include "settings_from_variables.hpp"

#include "readers.hpp"

#include "base/addon_script.hpp"
#include "base/lasting.hpp"
#include "base/lists.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/places.hpp"
#include "base/values.hpp"
#include "base/words.hpp"
#include "design/condition.hpp"
#include "design/kind_record.hpp"
#include "design/twins.hpp"
#include "machine/machine.hpp"

#include <godot_cpp/templates/hash_set.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

void SettingsFromVariables::read(Object *p_object, const KindRecord *p_kind, TWMachineBase *p_machine) {
	if (!is_needed()) {
		return;
	}
	ERR_FAIL_NULL(p_machine);
	// The dictionary can be changed in place without notice, so it is compared with a copy of its
	// own. Holding on to the shared one would make the two equal at all times.
	if (!named_last || *named_last != variables) {
		find_sources(p_object, p_kind);
	}
	// A script hears of every setting that is written. It may free the machine then, or name other settings.
	const bool has_script = object_in(p_object->get_script());
	read_in_frame = has_script ? 0 : running::GameClock::frame();
	// Hides the member of the same name, which read() leaves for its caller to note. The handle
	// tells the loop when a script has freed the machine.
	const MachineHandle reader(p_machine);
	for (uint32_t i = 0; i < sources.size() && reader.get(); i++) {
		if (!has_script && sources[i].write_as_it_is(p_object, p_machine)) {
			continue;
		}
		// A copy, because a script that hears of the write may bring about another reading, which
		// rebuilds the list under this loop. For the same reason the size is asked again in each
		// round.
		const Source source = sources[i];
		const Variant value = source.value_for(p_object, p_machine);
		// The direct function would pass the script by, so an object with a script is written
		// through set().
		if (source.write && !has_script) {
			source.write(p_object, value);
		} else {
			p_object->set(source.setting, value);
		}
		// After such a rebuild this place may belong to another setting, and the type must not be
		// noted there.
		if (i < sources.size() && is_same(sources[i].setting, source.setting)) {
			sources[i].took = value.get_type();
		}
	}
}

// A false can come after some settings were already written for this machine. The reader is noted
// only when all of them were, so the caller must follow a false with a full read().
bool SettingsFromVariables::read_again(Object *p_object, TWMachineBase *p_machine) {
	if (read_in_frame == 0 || read_in_frame != running::GameClock::frame()) {
		return false;
	}
	for (const Source &source : sources) {
		if (!source.write_as_it_is(p_object, p_machine)) {
			return false;
		}
	}
	reader = p_machine->id();
	return true;
}

void SettingsFromVariables::find_sources(const Object *p_object, const KindRecord *p_kind) {
	named_last = variables.duplicate();
	sources.clear();
	for (const StringName setting : variables.keys()) {
		const SettingRecord *declared = p_kind ? p_kind->setting(setting) : nullptr;
		// The first value noted stays. With 5 typed in and 9 read from the variable, the setting
		// itself says 9 when the sources are listed again, but the entry still says 5.
		sources.push_back({ setting, variables[setting], typed_in.get_or_add(setting, p_object->get(setting)),
				declared ? declared->takes_any_type : is_of_any_type(kind_of(p_object), setting),
				declared ? declared->write : nullptr });
	}
}

// Works only once read() has noted a type, since a new source starts with NIL and takes the long
// way first. A missing variable is no obstacle: the typed-in value is written if its type fits.
bool SettingsFromVariables::Source::write_as_it_is(Object *p_object, const TWMachineBase *p_machine) const {
	// A path is made from the node that the variable holds, and an object may be gone.
	if (!write || took == Variant::NIL || took == Variant::NODE_PATH || took == Variant::OBJECT) {
		return false;
	}
	const Variant *held = p_machine->find_value(variable);
	const Variant &value = held ? *held : typed_in;
	const Variant::Type type = value.get_type();
	// An int 3 may go straight into a float setting. One that takes any type must have the very
	// type it took last, because there an int and a float are different values.
	const bool fits = type == took || (type == Variant::INT && took == Variant::FLOAT && !takes_any_type);
	if (fits) {
		write(p_object, value);
	}
	return fits;
}

Variant SettingsFromVariables::Source::value_for(Object *p_object, TWMachineBase *p_machine) const {
	const Variant *found = p_machine->find_value(variable);
	// To become text, an object may ask its script.
	const Variant held = found ? *found : Variant();
	if (typed_in.get_type() == Variant::NODE_PATH && !takes_any_type && !is_empty(variable)) {
		return path_to(p_machine, held);
	}
	if (!found) {
		return typed_in;
	}
	if (takes_any_type) {
		// Whatever else is typed in, such as the true, the fraction or the vector that most of these settings start
		// with, asks for nothing but the place of a node.
		const bool asks = typed_in.get_type() == Variant::INT || is_text(typed_in) || as_node(held);
		// With 5 typed in, a held 2.7 becomes a whole number; with true typed in, it stays 2.7. A
		// node becomes a place if a vector is typed in. What can't be converted is kept as held,
		// without a warning.
		return holds_nothing(held) ? Variant() : asks ? fit(typed_in, held).value_or(held) : held;
	}
	const std::optional<Variant> fitted = fit(typed_in, held);
	if (!fitted) {
		say_it_cannot_fit(p_object, setting, variable, held, typed_in, p_machine);
	}
	return fitted.value_or(typed_in);
}

void godot::read_variables_into(
		Object *p_object, const VariablesBySetting &named, Dictionary typed_in, TWMachineBase *p_machine) {
	if (named.is_empty()) {
		return;
	}
	ERR_FAIL_NULL(p_object);
	// Made anew for each call, so it knows no types yet and every setting takes the long way. What
	// lasts is the caller's dictionary of typed-in values: dictionaries are shared, so what is
	// noted here is still there at the next call.
	SettingsFromVariables reading;
	reading.typed_in = typed_in;
	// Going through share_named() also marks the reading as needed; without that mark read() would
	// return at once.
	reading.share_named() = named;
	reading.read(p_object, record_of_class(p_object->get_class()), p_machine);
}

bool godot::read_variables_for(TWMachineBase *p_machine, Object *p_holder) {
	const MachineHandle reader(p_machine);
	const auto read = [&](auto *holder) {
		if (holder && holder->reads_variables()) {
			holder->read_variables(p_machine->as_machine_node());
		}
	};
	read(Object::cast_to<TWMachineAction>(p_holder));
	read(Object::cast_to<TWMachineCondition>(p_holder));
	return reader.get();
}

// Null where none is named. So it is for one that the machine doesn't have, which is told.
static const Variant *held_in(TWMachineBase *p_machine, const StringName &variable) {
	if (is_empty(variable)) {
		return nullptr;
	}
	ERR_FAIL_NULL_V(p_machine, nullptr);
	const Variant *held = p_machine->find_value(variable);
	if (!held) {
		say_no_such_variable(p_machine, variable);
	}
	return held;
}

Variant godot::value_of(TWMachineBase *p_machine, const Variant &typed_in, const StringName &variable) {
	const Variant *held = held_in(p_machine, variable);
	// Whoever gets a list of the machine's or the design's may change it.
	return held ? lazy_copy(*held) : own_copy(typed_in);
}

double godot::number_of(TWMachineBase *p_machine, double typed_in, const StringName &variable) {
	const Variant *held = held_in(p_machine, variable);
	return held ? as_number(*held) : typed_in;
}

void godot::say_no_such_variable(TWMachineBase *p_machine, const StringName &variable) {
	ERR_FAIL_NULL(p_machine);
	warn_once_for(p_machine, "no_variable:" + variable,
			vformat("%s reads the variable %s, which it does not have, so the value typed in beside that setting is used instead. Add %s in its Variables tab, or pick a variable it has.",
					p_machine->get_name(), variable, variable));
}

static bool has_or_is_a_place(const Variant &value) {
	return is_vector(value) || as_node(value);
}

// The order of the checks counts. Nothing wanted accepts any value, the same type passes
// untouched, and nothing held gives way to the wanted value, except for text, which goes on to
// text_of(). Since that may run an object's script, callers must not rely on pointers into the
// machine's variables afterwards.
std::optional<Variant> godot::fit(const Variant &wanted, const Variant &value) {
	if (holds_nothing(wanted) || wanted.get_type() == value.get_type()) {
		return value;
	}
	if (holds_nothing(value) && !is_text(wanted)) {
		return wanted;
	}
	// Both arguments are worked out before the check, so the conversions also run on values that
	// don't fit, and their answer is dropped.
	const auto when = [](bool fits, const Variant &fitted) { return fits ? std::optional(fitted) : std::nullopt; };
	switch (wanted.get_type()) {
		case Variant::BOOL:
			return when(is_number(value), value.booleanize());
		case Variant::INT:
			return when(is_number(value), to_whole(as_number(value)));
		case Variant::FLOAT:
			return when(is_number(value), as_number(value));
		case Variant::STRING:
			return text_of(value);
		case Variant::STRING_NAME:
			return StringName(text_of(value));
		case Variant::VECTOR2:
			return when(has_or_is_a_place(value), as_vector2(value));
		case Variant::VECTOR3:
			return when(has_or_is_a_place(value), as_vector3(value));
		default:
			return is_list(wanted) && is_list(value)
					? std::optional(UtilityFunctions::type_convert(value, wanted.get_type()))
					: std::nullopt;
	}
}

bool godot::can_fit(const Variant &typed_in, const Variant &held) {
	// Anything becomes text, but an object may have its script say what.
	return is_text(typed_in) || fit(typed_in, held);
}

Variant godot::fitted_to(const Variant &typed_in, const Variant &held) {
	return fit(typed_in, held).value_or(typed_in);
}

static Lasting<HashSet<String>> told;

void godot::say_it_cannot_fit(Object *p_object, const StringName &setting, const StringName &variable,
		const Variant &held, const Variant &typed_in, Node *p_machine) {
	ERR_FAIL_NULL(p_object);
	ERR_FAIL_NULL(p_machine);
	// Neither the variable nor its value is in the key: once a setting was told for a machine,
	// picking another unfit variable for it stays quiet.
	const String cause = vformat("%d:%s:%d", p_object->get_instance_id(), setting, p_machine->get_instance_id());
	if (told.get().has(cause)) {
		return;
	}
	told.get().insert(cause);
	const String title = title_of(p_object);
	const String shown_setting = setting.capitalize();
	warn(vformat(
			"%s on %s cannot use %s for %s, because %s holds %s, and %s needs %s. It used the value typed in instead. Pick a variable of the right kind in its Var list, or change what %s holds.",
			title.is_empty() ? String("An action") : title, p_machine->get_name(), variable, shown_setting, variable,
			kind_in_words(held), shown_setting, kind_in_words(typed_in), variable));
}
