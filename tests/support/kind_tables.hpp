#pragma once

#include "designs.hpp"
#include "reports.hpp"
#include "test.hpp"

// The two tables that every category has: what its kinds read as, and what they say when they are set wrongly.
namespace test {

struct Caption {
	const char *kind;
	Properties settings;
	godot::String line;
};

inline void expect_captions(
		std::initializer_list<Caption> p_rows, const char *p_file = __builtin_FILE(), int p_line = __builtin_LINE()) {
	for (const Caption &row : p_rows) {
		const godot::String line = resource(row.kind, row.settings)->call("shown_summary");
		check_equal(line, row.line, row.kind, p_file, p_line);
	}
}

struct Misuse {
	const char *kind;
	Properties settings;
	// How the warning begins. The machine is called Machine.
	godot::String warning;
	// The class of the node that the machine works on, which is called Owner.
	const char *owner = "Node";
	Properties variables = {};
	// False for a kind that holds its state whatever is wrong, or does as its run mode says.
	bool finishes = true;
};

// Each action runs for some frames, in which it says that and nothing else, a single time.
inline void expect_warnings(
		std::initializer_list<Misuse> p_rows, const char *p_file = __builtin_FILE(), int p_line = __builtin_LINE()) {
	Reports reports;
	for (const Misuse &row : p_rows) {
		godot::Node *owner = in_tree(node(row.owner, "Owner"));
		godot::Node *machine = doing(row.kind, row.settings, row.variables, owner);
		play(4);
		const godot::String told = reports.take();
		if (!told.begins_with(row.warning) || told.contains("\n")) {
			fail(p_file, p_line, godot::vformat("%s said \"%s\", not \"%s\"", row.kind, told, row.warning));
		}
		if (bool(machine->call("is_finished", 0)) != row.finishes) {
			fail(p_file, p_line,
					godot::vformat(
							"%s %s after \"%s\"", row.kind, row.finishes ? "holds its state" : "finished", told));
		}
		memdelete(owner);
	}
}

} // namespace test
