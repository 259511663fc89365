/*
 * Fills in the placeholders of a text and writes the line out as a message, a warning or an error,
 * depending on the level.
 */
#include "kind/kind.hpp"
#include "toolbox/variables/state_name.hpp"

using namespace godot;

class TWPrintAction : public TWMachineAction {
	TW_KIND(TWPrintAction, TWMachineAction,
			"Print a line to the Output panel. The quickest way to see a state was reached, and the place to shout when something is wrong.")

	TW_ENUM(Level, MESSAGE, WARNING, ERROR)

	String text = "Hello";
	Level level = MESSAGE;

	String summary_default() const override {
		// In the order of Level, whose value picks the line.
		static constexpr const char *lines[] = { "Print \"{text}\"", "Warning: \"{text}\"", "Error: \"{text}\"", "" };
		return line_for(level, lines, { { "text", text } });
	}
};

static void print_line(Work<TWPrintAction> &work) {
	Dictionary also;
	// Handed to fill_in() as an extra name, so {state} works in the text without a variable of
	// that name.
	also["state"] = name_of_state(work.machine->running_state(), "?");

	const String line = fill_in(work->text, work.machine, work.target(), also);
	switch (work->level) {
		case TWPrintAction::ERROR:
			UtilityFunctions::push_error(line);
			break;
		case TWPrintAction::WARNING:
			UtilityFunctions::push_warning(line);
			break;
		// Takes MESSAGE and also any value outside the enum, so the text is still printed.
		default:
			UtilityFunctions::print(line);
	}
}

TW_DESCRIBE(TWPrintAction) {
	kind.does<print_line>();

	TW_SETTING(text,
			"The text. {target} becomes the node's name, {state} the state's name, and {variable} the value of a variable of that name.");
	TW_SETTING(level, "A plain message, or a warning or error that also shows in the Debugger.");
}
