#include "save_file.hpp"

#include "base/addon_script.hpp"
#include "base/property_records.hpp"
#include "base/values.hpp"
#include "base/words.hpp"
#include "design/walk.hpp"
#include "kind/wording.hpp"
#include "machine/scene_registry.hpp"
#include "machine/timed_stats.hpp"
#include "toolbox/gameplay/whole_file.hpp"
#include "toolbox/variables/shared.hpp"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/json.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/templates/hash_set.hpp>
#include <godot_cpp/templates/local_vector.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <optional>

using namespace godot;

namespace {

constexpr const char *global_prefix = "global:";

// A node or a resource is never saved, and neither is what only lists nodes. But more may be lost with it.
void warn_of_loss(TWMachineBase *machine, const StringName &name, const Variant &value) {
	// Of a list that goes too deep it is the list.
	String what = "itself";
	holds_one(value, [&](const Variant &item) {
		const bool is_object = item.get_type() == Variant::OBJECT;
		what = is_object ? kind_in_words(item) : what;
		return is_object;
	});
	const auto is_loss = [](const Variant &item) { return !as_node(item) && !holds_nothing(item); };
	if (value.get_type() != Variant::OBJECT && holds_one(value, is_loss)) {
		warn_once_for(machine, vformat("not saved:%s", name),
				vformat("Save Game on %s did not save %s, which holds %s with %s in it. Nodes and resources are never saved, so keep their names there instead.",
						machine->get_name(), name, kind_in_words(value), what));
	}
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
		for (const Variant &key : copy.keys()) {
			copy[key] = as_writable(copy[key]);
		}
		return copy;
	}
	return value;
}

// By a name that is listed.
bool means_global(TWMachineBase *machine, const StringName &name) {
	return shares(machine, name) || !machine->has_value(name);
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
			for (const Variant &item : Array(member)) {
				if (!is_native_encoded(item)) {
					return false;
				}
			}
			return true;
		}
		default:
			return false;
	}
}

// A variable may have held anything when it was saved, and gets that back. But a whole one stays whole, and a node or a
// resource isn't lost to what was saved before it was there. Nothing where it can't be.
std::optional<Variant> fit_to_current(const Variant &current, const Variant &loaded) {
	if (current.get_type() == Variant::INT) {
		return is_number(loaded) ? std::optional<Variant>(whole_part(loaded)) : std::nullopt;
	}
	if (current.get_type() == Variant::OBJECT || (holds_nothing(loaded) && !holds_nothing(current))) {
		return std::nullopt;
	}
	return is_text(current) && is_text(loaded) ? UtilityFunctions::type_convert(loaded, current.get_type()) : loaded;
}

struct Loaded {
	StringName name;
	Variant value;
	bool is_global = false;
};

// What a machine takes from a file that other machines may have written.
class Loading {
public:
	LocalVector<Loaded> values;

	Loading(TWMachineBase *p_machine, const TypedArray<StringName> &p_listed, const Dictionary &p_members) :
			machine(p_machine),
			listed(p_listed),
			members(p_members),
			is_encoded(is_native_encoded(p_members.values())),
			has_variables(!Dictionary(p_machine->get(TW_NAME("values"))).is_empty()) {
		if (listed.is_empty()) {
			find_names_in_design();
		}
		for (const String key : members.keys()) {
			const StringName name = key.trim_prefix(global_prefix);
			const bool is_global = key.begins_with(global_prefix);
			if (is_global ? wants_global(name) : !loop_counts.has(name) && wants_variable(name)) {
				load({ name, members[key], is_global });
			}
		}
	}

private:
	TWMachineBase *machine;
	const TypedArray<StringName> &listed;
	const Dictionary &members;
	const bool is_encoded;
	const bool has_variables;
	HashSet<StringName> named_in_design;
	// How far loops have got that start again, where the design has no variable for it. Whoever loads may be in one.
	HashSet<StringName> loop_counts;

	// An action that keeps something in a variable of its own making hasn't made it yet.
	void find_names_in_design() {
		const auto add = [&](const PackedStringArray &names) {
			for (const String &name : names) {
				named_in_design.insert(name);
			}
		};
		each<TWMachineState>(machine->all_states(), [&](const TWMachineState *state) {
			each<TWMachineAction>(state->peek_actions(), [&](const TWMachineAction *action) {
				add(action->variables_read());
				add(action->variables_written());
				add(PackedStringArray(action->variables_used()));
				if (action->get(TW_NAME("start_again_when_done"))) {
					loop_counts.insert(action->get(TW_NAME("progress_variable")));
				}
				for (const PropertyInfo &property : properties_of(action)) {
					if (property.type == Variant::STRING) {
						add(names_in(action->get(property.name)));
					}
				}
			});
			each<TWMachineTransition>(state->peek_transitions(), [&](const TWMachineTransition *transition) {
				named_in_design.insert(transition->get_store_data_in());
			});
		});
		each<TWMachineVariable>(machine->get(TW_NAME("variables")),
				[&](const TWMachineVariable *variable) { loop_counts.erase(variable->peek_variable_name()); });
	}

	// A global value has both names in the file of a machine that shares it, and is no business of another's variables.
	bool wants_variable(const StringName &p_name) const {
		if (machine->has_value(p_name)) {
			return listed.is_empty() || listed.has(p_name);
		}
		return !members.has(global_prefix + String(p_name)) &&
				(listed.is_empty() ? !has_variables || named_in_design.has(p_name) : listed.has(p_name));
	}
	// Who writes a file by hand only knows the plain name.
	bool wants_global(const StringName &p_name) const {
		return (listed.is_empty() || (listed.has(p_name) && means_global(machine, p_name))) &&
				!(shares(machine, p_name) && members.has(p_name));
	}

	// First, as whoever watches the stat may change it again. They may not be in the file, which then knew of none.
	void load_parts_of(const Loaded &p_stat) {
		const bool is_global = p_stat.is_global || shares(machine, p_stat.name);
		const StringName parts = parts_of(p_stat.name);
		const String member = (is_global ? global_prefix : "") + String(parts);
		if (members.has(member) || held_parts(is_global ? nullptr : machine, p_stat.name)) {
			values.push_back({ parts, JSON::to_native(members.get(member, Variant())), is_global });
		}
	}

	void load(Loaded p_member) {
		const Variant &member = p_member.value;
		const Variant current =
				p_member.is_global ? TWMachine::global_value(p_member.name) : machine->get_value(p_member.name);
		if (member.get_type() == Variant::NIL) {
			// A list of names may have named what the machine that saved it doesn't have.
			if (p_member.is_global || holds_nothing(current)) {
				values.push_back(p_member);
			}
			return;
		}
		// There is no plain way to write a vector by hand.
		const bool stands_encoded =
				is_encoded || (member.get_type() == Variant::DICTIONARY && is_native_encoded(member));
		const bool has_ended = ends_with_the_run(member);
		const Variant saved = stands_encoded && !has_ended ? JSON::to_native(member) : member;
		if (const std::optional<Variant> fitted = has_ended ? std::nullopt : fit_to_current(current, saved)) {
			load_parts_of(p_member);
			values.push_back({ p_member.name, *fitted, p_member.is_global });
			return;
		}
		const String what = has_ended ? vformat("a %s", Dictionary(member)["type"]) : kind_in_words(saved);
		warn_once_for(machine, vformat("not loaded:%s", p_member.name),
				vformat("Save Game on %s could not load %s, which holds %s, as %s was saved. Make it a variable that can hold that, or leave it out of the save.",
						machine->get_name(), p_member.name, kind_in_words(current), what));
	}
};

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
	return holds_one(value, [](const Variant &item) { return item.get_type() == Variant::OBJECT; });
}

bool godot::write_save_file(TWMachineBase *machine, const TypedArray<StringName> &listed, const String &path) {
	Dictionary members;
	const auto keep = [&](const String &prefix, const StringName &name, const Variant &value) {
		if (holds_an_object(value)) {
			warn_of_loss(machine, name, value);
		} else {
			members[prefix + String(name)] = JSON::from_native(as_writable(value));
		}
	};
	const Array names =
			listed.is_empty() ? Dictionary(machine->get(TW_NAME("values"))).keys() : with_their_parts(listed);
	const Array globals = TWMachine::global_names();
	const Dictionary lasting = lasting_stats(machine);
	const Dictionary lasting_globals = lasting_stats(nullptr);
	for (const StringName name : names) {
		if (machine->has_value(name) || (listed.has(name) && !globals.has(name))) {
			const Dictionary &known = shares(machine, name) ? lasting_globals : lasting;
			keep("", name, known.get(name, machine->get_value(name)));
		}
	}
	// Those that the machine has as its variables too: whoever loads the file may not have them.
	for (const StringName name : globals) {
		if (listed.is_empty() || (names.has(name) && means_global(machine, name))) {
			keep(global_prefix, name, lasting_globals.get(name, TWMachine::global_value(name)));
		}
	}
	// A whole game also says that no quest has begun yet, nothing was said and no item given.
	for (const StringName &name : { TW_NAME("tarnwick_quests"), TW_NAME("tarnwick_heard"), TW_NAME("tarnwick_seen"),
				 TW_NAME("tarnwick_given") }) {
		if (listed.is_empty() && !globals.has(name)) {
			keep(global_prefix, name, Variant());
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
	const Loading loading(machine, listed, members);
	const MachineHandle held(machine);
	for (const Loaded &loaded : loading.values) {
		if (loaded.is_global || held.get()) {
			end_boosts(loaded.is_global ? nullptr : machine, loaded.name);
		}
	}
	put_in(held, loading.values);
	TWMachine *still = held.get() ? held.get()->as_machine_node() : nullptr;
	const Node *scene = still && still->is_inside_tree() ? still->get_tree()->get_current_scene() : nullptr;
	if (scene && !scene->is_node_ready()) {
		// What is loaded as it begins is there when it starts again, too.
		for (const Loaded &loaded : loading.values) {
			if (loaded.is_global || shares(still, loaded.name)) {
				SceneRegistry::get().scene_start_values[loaded.name] =
						TWMachine::global_value(loaded.name).duplicate(true);
			}
		}
	}
	machine_events.quests_hear_next = true;
	return true;
}
