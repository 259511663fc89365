#include "script_table.hpp"

#include "values.hpp"

using namespace godot;

Dictionary &ScriptTable::get() {
	if (!table) {
		table = memnew(Dictionary);
	}
	if (!is_shared) {
		if (const Object *loaded = script.loaded()) {
			*table = unmoved(loaded->get(name));
			is_shared = true;
		}
	}
	return *table;
}

void ScriptTable::release() {
	if (table) {
		memdelete(table);
	}
	table = nullptr;
	is_shared = false;
}
