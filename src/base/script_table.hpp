#pragma once

#include "addon_script.hpp"

#include <godot_cpp/variant/dictionary.hpp>

namespace godot {

// A static Dictionary of one of the add-on's scripts, which keeps the same one for its whole life. It is shared with
// the script: what either side writes the other one sees, without a call.
//     static ScriptTable driven(move_script, "_driven");
class ScriptTable {
public:
	ScriptTable(AddonScript &p_script, const char *p_name) : script(p_script), name(p_name) {}

	// While the script isn't there it is a table of our own.
	Dictionary &get();

private:
	AddonScript &script;
	const char *name;
	struct Table {
		Dictionary entries;
		bool is_shared = false;
	};
	Lasting<Table> table;
};

} // namespace godot
