#include "save_file.hpp"

#include "base/values.hpp"
#include "machine/machine.hpp"
#include "toolbox/gameplay/timed_stats.hpp"
#include "toolbox/gameplay/whole_file.hpp"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/json.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/templates/local_vector.hpp>

#include <optional>

using namespace godot;

namespace {

constexpr const char *global_prefix = "global:";

// The engine reads back what is no deeper than this, though a dictionary takes two levels in the file.
constexpr int deepest = 200;

bool holds_an_object_at(int depth, const Variant &value) {
	if (value.get_type() != Variant::ARRAY && value.get_type() != Variant::DICTIONARY) {
		return value.get_type() == Variant::OBJECT;
	}
	const Array items = value.get_type() == Variant::ARRAY ? Array(value) : Dictionary(value).values();
	for (int64_t i = 0; i < items.size(); i++) {
		if (depth == deepest || holds_an_object_at(depth + 1, items[i])) {
			return true;
		}
	}
	return false;
}

// The engine can't write a list that takes only nodes or resources, not even an empty one. It is saved as any other.
Variant as_writable(const Variant &value) {
	if (value.get_type() == Variant::ARRAY) {
		const Array list = value;
		if (list.is_empty() && list.get_typed_builtin() == Variant::OBJECT) {
			return Array();
		}
		Array copy = list.duplicate();
		for (int64_t i = 0; i < copy.size(); i++) {
			copy[i] = as_writable(copy[i]);
		}
		return copy;
	}
	if (value.get_type() == Variant::DICTIONARY) {
		const Dictionary table = value;
		if (table.is_empty() &&
				(table.get_typed_key_builtin() == Variant::OBJECT ||
						table.get_typed_value_builtin() == Variant::OBJECT)) {
			return Dictionary();
		}
		Dictionary copy = table.duplicate();
		const Array keys = copy.keys();
		for (int64_t i = 0; i < keys.size(); i++) {
			copy[keys[i]] = as_writable(copy[keys[i]]);
		}
		return copy;
	}
	return value;
}

Array names_to_save(TWMachineBase *machine, const TypedArray<StringName> &listed) {
	return listed.is_empty() ? Dictionary(machine->get(TW_NAME("values"))).keys() : Array(listed);
}

// A variable of the machine's own may only happen to be called as a global one.
bool shares(TWMachineBase *machine, const StringName &name) {
	const TWMachine *node = machine->as_machine_node();
	return node && node->is_global_value(name);
}

// These mean nothing to another run of the game, and the engine writes only their type.
bool ends_with_the_run(const Variant &member) {
	if (member.get_type() != Variant::DICTIONARY || Dictionary(member).size() != 1) {
		return false;
	}
	const String type = Dictionary(member).get("type", "");
	return type == "Callable" || type == "Signal" || type == "RID";
}

bool is_native_encoded(const Variant &member) {
	switch (member.get_type()) {
		case Variant::NIL:
		case Variant::BOOL:
			return true;
		case Variant::STRING: {
			const String text = member;
			return text.begins_with("i:") || text.begins_with("f:") || text.begins_with("s:") ||
					text.begins_with("sn:") || text.begins_with("np:");
		}
		case Variant::DICTIONARY: {
			const Dictionary record = member;
			return ends_with_the_run(member) ||
					(record.get("type", Variant()).get_type() == Variant::STRING &&
							record.get("args", Variant()).get_type() == Variant::ARRAY);
		}
		case Variant::ARRAY: {
			const Array items = member;
			for (int64_t i = 0; i < items.size(); i++) {
				if (!is_native_encoded(items[i])) {
					return false;
				}
			}
			return true;
		}
		default:
			return false;
	}
}

// Nil where it can't become the kind of value that is there.
Variant fit_to_current(const Variant &current, const Variant &loaded) {
	if (holds_nothing(current) || current.get_type() == loaded.get_type()) {
		return loaded;
	}
	if (current.get_type() == Variant::INT && loaded.get_type() == Variant::FLOAT) {
		return whole_part(loaded);
	}
	if (current.get_type() == Variant::FLOAT && loaded.get_type() == Variant::INT) {
		return double(loaded);
	}
	if (is_text(current) && is_text(loaded)) {
		return current.get_type() == Variant::STRING ? Variant(String(loaded)) : Variant(StringName(loaded));
	}
	return Variant();
}

struct Loaded {
	StringName name;
	Variant value;
	bool is_global = false;
};

std::optional<Loaded> load_global(const StringName &name, const Variant &member, bool file_is_encoded) {
	const Variant loaded = file_is_encoded ? JSON::to_native(member) : member;
	const Variant fitted = fit_to_current(TWMachine::global_value(name), loaded);
	if (holds_nothing(fitted) && member.get_type() != Variant::NIL) {
		return std::nullopt;
	}
	return Loaded{ name, fitted, true };
}

std::optional<Loaded> load_variable(
		const TWMachineBase *machine, const StringName &name, const Variant &member, bool file_is_encoded) {
	const Variant current = machine->get_value(name);
	if (current.get_type() == Variant::OBJECT) {
		return std::nullopt;
	}
	// There is no plain way to write a vector by hand.
	const bool is_encoded = file_is_encoded || (member.get_type() == Variant::DICTIONARY && is_native_encoded(member));
	const Variant fitted = fit_to_current(current, is_encoded ? JSON::to_native(member) : member);
	if (holds_nothing(fitted) && !holds_nothing(current)) {
		return std::nullopt;
	}
	return Loaded{ name, fitted, false };
}

// A limit that has since given way kept the variable from its value.
bool is_cut_short(const TWMachineBase *machine, const Loaded &loaded) {
	return !loaded.is_global && is_number(loaded.value) &&
			machine->_within_limits(loaded.name, loaded.value) !=
			machine->_within_limits(loaded.name, machine->get_value(loaded.name));
}

// A number is brought within its limits as it is written, and the variable that is its limit may only come later: in
// this machine or, for a global value, in another. So numbers are written twice, and again while that gets any further.
void put_in(const MachineHandle &machine, const LocalVector<Loaded> &values) {
	constexpr int most_rounds = 8;
	bool is_settled = false;
	for (int round = 0; round < most_rounds && !is_settled; round++) {
		for (const Loaded &loaded : values) {
			if (round > 0 && !is_number(loaded.value)) {
				continue;
			}
			if (loaded.is_global) {
				TWMachine::set_global_value(loaded.name, loaded.value);
			} else if (machine.get()) {
				machine.get()->set_value(loaded.name, loaded.value);
			}
		}
		is_settled = round > 0;
		for (const Loaded &loaded : values) {
			is_settled = is_settled && !(machine.get() && is_cut_short(machine.get(), loaded));
		}
	}
}

} // namespace

bool godot::holds_an_object(const Variant &value) {
	return holds_an_object_at(0, value);
}

bool godot::write_save_file(TWMachineBase *machine, const TypedArray<StringName> &listed, const String &path) {
	Dictionary members;
	const auto keep = [&](const String &key, const Variant &value) {
		if (!holds_an_object(value)) {
			members[key] = JSON::from_native(as_writable(value));
		}
	};
	const Array names = names_to_save(machine, listed);
	for (int64_t i = 0; i < names.size(); i++) {
		keep(names[i], lasting_stat(machine, names[i]));
	}
	// Those that the machine has as its variables too: whoever loads the file may not have them.
	const Array globals = TWMachine::global_names();
	for (int64_t i = 0; i < globals.size(); i++) {
		if (listed.is_empty() || (names.has(globals[i]) && shares(machine, globals[i]))) {
			keep(global_prefix + String(globals[i]), lasting_stat(nullptr, globals[i]));
		}
	}
	DirAccess::make_dir_recursive_absolute(ProjectSettings::get_singleton()->globalize_path(save_folder));
	return write_whole_file(path, JSON::stringify(members, "\t"));
}

bool godot::read_save_file(TWMachineBase *machine, const TypedArray<StringName> &listed, const String &path) {
	const Ref<FileAccess> file = FileAccess::open(path, FileAccess::READ);
	Ref<JSON> json;
	json.instantiate();
	if (file.is_null() || json->parse(file->get_as_text()) != OK ||
			json->get_data().get_type() != Variant::DICTIONARY) {
		return false;
	}
	// Whoever is told of a loaded value may save again.
	file->close();

	const Dictionary members = json->get_data();
	const bool is_encoded = is_native_encoded(members.values());
	const Array names = names_to_save(machine, listed);
	const Array keys = members.keys();
	LocalVector<Loaded> values;
	for (int64_t i = 0; i < keys.size(); i++) {
		const String key = keys[i];
		const Variant member = members[key];
		const bool is_global = key.begins_with(global_prefix);
		const String name = key.trim_prefix(global_prefix);
		// What the machine shares is there twice. Who writes a file by hand only knows the plain name.
		const bool is_wanted = is_global ? listed.is_empty() && !(members.has(name) && shares(machine, name))
										 : names.is_empty() || names.has(StringName(key));
		if (!is_wanted || ends_with_the_run(member)) {
			continue;
		}
		if (const std::optional<Loaded> loaded = is_global ? load_global(name, member, is_encoded)
														   : load_variable(machine, key, member, is_encoded)) {
			values.push_back(*loaded);
		}
	}
	const MachineHandle held(machine);
	for (const Loaded &loaded : values) {
		if (loaded.is_global || held.get()) {
			end_timed_changes(loaded.is_global ? nullptr : machine, loaded.name);
		}
	}
	put_in(held, values);
	return true;
}
