/*
 * Saves the machines of a scene as JSON and puts the records back into a scene that already
 * stands. save collects a record per machine with take_stock and writes the file; load_into reads
 * it and hands the records to put_back. They are matched by node path alone, so a machine that was
 * moved or renamed since is passed over.
 */
#include "tarnwick_stats.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/json.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

namespace {

// By the path of each machine: its state, its variables, and where the node stands that it drives.
Dictionary take_stock() {
	ClassDBSingleton *classes = ClassDBSingleton::get_singleton();
	Dictionary records;
	for (const Variant &entry : Array(classes->class_call_static("TWMachine", "machines_in_the_scene"))) {
		Node *machine = Object::cast_to<Node>(entry);
		const Ref<Resource> state = machine->get("current_state");
		if (state.is_null() || !machine->is_inside_tree()) {
			continue;
		}
		const Dictionary all = machine->get("values");
		Dictionary values;
		for (const Variant &name : all.keys()) {
			if (!classes->class_call_static("TWSaveGameAction", "_holds_an_object", all[name])) {
				values[name] = all[name];
			}
		}
		const Object *target = machine->get("target");
		records[machine->get_path()] = Dictionary({ { "state", state->get("state_name") }, { "values", values },
				{ "stats", stats_of(machine) }, { "position", target ? target->get("position") : Variant() } });
	}
	return records;
}

// The machine that loads goes on where it is: it was saved in the state that saves.
void put_back(Node *p_machine, const Dictionary &p_record, bool p_is_loading) {
	Object *target = p_machine->get("target");
	if (target && p_record.get("position", Variant()).get_type() != Variant::NIL) {
		target->set("position", p_record["position"]);
	}
	// Comes before take_up_stats, which starts the saved timers; those from before the load would
	// otherwise go on beside them.
	ClassDBSingleton::get_singleton()->class_call_static("TWModifyStatAction", "forget_timers", p_machine);
	const Dictionary values = p_record.get("values", Dictionary());
	// Twice: one may be the limit of another.
	for (int round = 0; round < 2; round++) {
		// Say health may not pass max_health, which is still 50: a saved 80 that comes first is
		// cut to 50, then set right in the second round, when max_health is 100.
		for (const Variant &name : values.keys()) {
			p_machine->call("set_value", name, values[name]);
		}
	}
	// The saved "shown" fits the values just set, so the next Stat finds no difference to add to
	// the base.
	take_up_stats(p_machine, p_record.get("stats", Dictionary()));
	if (!p_is_loading) {
		p_machine->call("go_to", p_record.get("state", ""));
	}
}

} // namespace

static const ScriptFile file("res://addons/tarnwick/runtime/tarnwick_scene_save.gd", "", [](ScriptBuilder &script) {
	script.static_method(D_METHOD("save", "machine", "path"), [](Node *, const String &path) {
		DirAccess::make_dir_recursive_absolute(path.get_base_dir());
		// from_native keeps types that plain JSON lacks, such as vectors and node paths; to_native
		// in load_into turns them back.
		const String text = JSON::stringify(JSON::from_native(take_stock()), "\t");
		const String beside = path + String(".tmp");
		if (const Ref<FileAccess> written = FileAccess::open(beside, FileAccess::WRITE); written.is_valid()) {
			written->store_string(text);
		}
		// The file was closed when its Ref went out of scope, so this reads all of it. Only a
		// complete copy replaces the old save; after a failed write that stays as it was.
		return FileAccess::get_file_as_string(beside) == text && DirAccess::rename_absolute(beside, path) == OK;
	});

	script.static_method(D_METHOD("load_into", "machine", "path"), [](Node *machine, const String &path) {
		if (!FileAccess::file_exists(path) || !machine->is_inside_tree()) {
			return false;
		}
		// Text that can't be parsed comes out as null, which the type check below refuses.
		const Variant saved = JSON::to_native(JSON::parse_string(FileAccess::get_file_as_string(path)));
		if (saved.get_type() != Variant::DICTIONARY) {
			return false;
		}
		const Dictionary records = saved;
		const Node *root = machine->get_tree()->get_root();
		for (const Variant &where : records.keys()) {
			Node *found = root->get_node_or_null(where);
			if (found && found->is_class("TWMachine")) {
				put_back(found, records[where], found == machine);
			}
		}
		return true;
	});
});
