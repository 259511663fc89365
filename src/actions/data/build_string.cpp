/*
 * Fills the {variable} places in a text with the machine's values and stores the result in one
 * variable. A missing store name is caught first, so the text is then never put together.
 */
#include "kind/kind.hpp"

using namespace godot;

class TWFormatStringAction : public TWMachineAction {
	TW_KIND(TWFormatStringAction, TWMachineAction,
			"Put text together into a variable, for a score line, a name or a message. Any {variable} in the text is replaced with that variable's value.")

	String text = "Score: {score}";
	StringName store_in = "text";

	String summary_default() const override { return vformat("%s = \"%s\"", store_in, text); }

	TW_PLAIN_WARNING(_warn_no_store,
			"Format String on {machine}: there is nowhere to put the text, so it was lost. Pick a variable under Store In.")
};

static void build(Work<TWFormatStringAction> &work) {
	if (is_empty(work->store_in)) {
		return TW_WARN(work, _warn_no_store);
	}
	// The text is filled in afresh on each run, so it follows the variables. With score at 7, the
	// default text becomes "Score: 7".
	const String text = fill_in(work->text, work.machine, work.target());
	work.store(work->store_in, text);
}

TW_DESCRIBE(TWFormatStringAction) {
	kind.script("build_string");
	kind.does<build>();

	TW_SETTING(text, "The text. Write {name} anywhere to drop a variable's value in.")
			.hint(PROPERTY_HINT_MULTILINE_TEXT);
	TW_SETTING(store_in, "The variable the finished text goes into.");
}
