/*
 * Hands out tables that live in scripts, and chains them up so that release_all() can free what
 * get() has made.
 */
#include "script_table.hpp"

#include <godot_cpp/core/memory.hpp>

using namespace godot;

ScriptTable *ScriptTable::first = nullptr;

ScriptTable::ScriptTable(AddonScript &p_script, const char *p_name) : script(p_script), name(p_name), next(first) {
	first = this;
}

Dictionary &ScriptTable::get() {
	if (!table) {
		table = memnew(Dictionary);
	}
	// Until the script is loaded, callers get a Dictionary of the table's own, and each call tries
	// again.
	if (!is_shared) {
		if (const Object *loaded = script.loaded()) {
			*table = loaded->get(name);
			is_shared = true;
		}
	}
	return *table;
}

void ScriptTable::release_all() {
	for (ScriptTable *entry = first; entry; entry = entry->next) {
		if (entry->table) {
			memdelete(entry->table);
		}
		entry->table = nullptr;
		entry->is_shared = false;
	}
}
