/*
 * Hands out a dictionary of its own until the script is loaded, then the script's.
 */
#include "script_table.hpp"

#include "values.hpp"

using namespace godot;

Dictionary &ScriptTable::get() {
	Table &known = table.get();
	if (!known.is_shared) {
		if (const Object *loaded = script.loaded()) {
			known.entries = unmoved(loaded->get(name));
			known.is_shared = true;
		}
	}
	return known.entries;
}
