/*
 * Writes a line into a node's text property, keeps it up to date, and can reveal it bit by bit
 * through visible_ratio. start writes the whole line first and then either begins a reveal or
 * finishes if it runs once. go_on moves the reveal forward, or rewrites the line when there is
 * none, and end_reveal closes it, also on exit. The types flag in Memory tells go_on which of the
 * two it is doing.
 */
#include "controls.hpp"

#include "kind/kind.hpp"
#include "toolbox/input/input.hpp"
#include "toolbox/nodes/properties.hpp"
#include "toolbox/nodes/property_tween.hpp"

using namespace godot;

enum { CANNOT_REVEAL, NO_NODE, NO_WORDS };

class TWSetTextAction : public TWMachineAction {
	TW_KIND(TWSetTextAction, TWMachineAction,
			"Write a line on a Label, a Button or another node with words, such as a score that follows its variable. It keeps the line up to date while the state runs, unless Run Mode says Once, and can type it out a letter at a time.")

	NodePath node_path;
	String text = "Score: {score}";
	StringName text_variable;
	double reveal_seconds = 0;
	StringName skip_input;

	// Kept for one run. written_on holds the id of the last node found to have a text property,
	// with 0 for none yet.
	struct Memory {
		// It is known to have words.
		uint64_t written_on = 0;
		// True from the start of a reveal until end_reveal. Meanwhile the line is not rewritten.
		bool types = false;
		SteppedChange reveal;
	};

	TWSetTextAction() { set_run_mode(EVERY_FRAME); }

	// A length that comes from a variable is not known in advance, so it counts as a possible
	// reveal even if it turns out to be 0.
	bool may_reveal() const { return reveal_seconds > 0 || !is_typed_in("reveal_seconds"); }

	bool uses_run_mode_default() const override { return true; }
	String summary_default() const override {
		const String who = name_in_line(node_path);
		if (text.is_empty() && text_variable.is_empty()) {
			return vformat("Clear %s", who);
		}
		const String line = text_variable.is_empty() ? vformat("%s says \"%s\"", who, text.replace("\n", " / "))
													 : vformat("%s says [%s]", who, text_variable);
		return reveal_seconds > 0 ? vformat("%s, typed out over %s s", line, number(reveal_seconds)) : line;
	}
	// A possible reveal needs time, so even an action that runs once can't promise to finish on
	// entry.
	bool finishes_as_it_starts_default() const override { return !repeats() && !may_reveal(); }
	bool needs_every_tick_default() const override { return !text_variable.is_empty() || may_reveal(); }
	// The names in a typed line can be read beforehand and watched. What text_variable holds may
	// bring in other names, so that case runs on every tick instead.
	PackedStringArray variables_to_watch_default() const override {
		return repeats() && text_variable.is_empty() ? godot::names_in(text) : PackedStringArray();
	}

	TW_WARNING(_warn_text, TWMachineBase *m, int32_t index, int32_t which) {
		const Node *node = m ? node_of(m, node_path) : nullptr;
		if (which == NO_NODE) {
			report_warning(
					"Set Text on {machine}: there is no node at {path} to write on. Pick a Label, a Button or another node with words under Node.",
					m, "set_text:" + String(node_path), { { "path", name_in_line(node_path) } });
		} else if (which == NO_WORDS && node) {
			report_warning(
					"Set Text on {machine}: {node} has no words to show. It wants a Label, a Button, a RichTextLabel, a LineEdit, a TextEdit or a Label3D.",
					m, "set_text_words:" + String(node_path), { { "node", node } });
		} else if (which == CANNOT_REVEAL && node) {
			report_warning(
					"Set Text on {machine}: {node} shows all its words at once, so Reveal Seconds does nothing here. A Label or a RichTextLabel can reveal them a letter at a time.",
					m, index, { { "node", node } });
		}
	}
};

// False where there is nothing to write on.
static bool write_line(Work<TWSetTextAction> &work) {
	Node *node = work.node(work->node_path);
	write_on_next_too(work, node, write_line);
	uint64_t nowhere = 0;
	// On every frame the id spares another search for the property, and a different node at the
	// same path is checked afresh. Otherwise the reference leads to a local 0, so the check is
	// made each time.
	uint64_t &written_on = work.every_frame() ? work.own().written_on : nowhere;
	if (!node || (written_on != node->get_instance_id() && !has_property(node, TW_NAME("text")))) {
		TW_WARN(work, _warn_text, node ? NO_WORDS : NO_NODE);
		return false;
	}
	written_on = node->get_instance_id();
	const String line = is_empty(work->text_variable)
			? work->text
			: UtilityFunctions::str(work.variable(work->text_variable, String()));
	// A LineEdit in which the player is typing would lose its caret.
	const Variant words = fill_in(to_fill_in(node, line), work.machine, node);
	if (node->get(TW_NAME("text")) != words) {
		node->set(TW_NAME("text"), words);
	}
	return true;
}

// A line that is still being typed out there makes way for this one.
static void show_whole_line(Node *node) {
	// visible_ratio is touched only when a change is still under way, so a label that the scene
	// shows in part stays so.
	if (is_changing(node, TW_NAME("text"))) {
		const EndedChange earlier(node, TW_NAME("text"));
		node->set(TW_NAME("visible_ratio"), 1.0);
	}
}

static void start(Work<TWSetTextAction> &work) {
	const bool has_words = write_line(work);
	// Writing the text can set off other code, so the work is checked again and the node looked up
	// anew before going on.
	Node *node = work.still_here() ? work.node(work->node_path) : nullptr;
	if (node && work->reveal_seconds > 0 && has_property(node, TW_NAME("visible_ratio"))) {
		node->set(TW_NAME("visible_ratio"), 0.0);
		work.own().types = true;
		work.machine->hear_player();
		// Returns without finishing; go_on does that when the reveal ends.
		return work.own().reveal.begin(node, TW_NAME("text"));
	}
	if (node && has_words) {
		show_whole_line(node);
		if (work->reveal_seconds > 0) {
			TW_WARN(work, _warn_text, CANNOT_REVEAL);
		}
	}
	work.finish_if_once();
}

// Also when the state is left in mid-line: the label would show no more of its next line than it has of this one.
static void end_reveal(Work<TWSetTextAction> &work) {
	work.own().types = false;
	// The old reveal is emptied and asked whether it was still going on. If not, the ratio is left
	// alone, as something else may be using it by now.
	const bool goes_on = std::exchange(work.own().reveal, {}).goes_on();
	if (Node *node = goes_on ? work.node(work->node_path) : nullptr) {
		node->set(TW_NAME("visible_ratio"), 1.0);
	}
}

static void go_on(Work<TWSetTextAction> &work, double delta) {
	auto &own = work.own();
	if (!own.types) {
		if (work.every_frame()) {
			write_line(work);
		}
		return;
	}
	// After 0.5 of 2 seconds, shown is 0.25. The lower limit prevents a division by zero if the
	// length, read from a variable, drops to 0 in mid-line.
	const double shown = (work.progress() += delta) / MAX(work->reveal_seconds, 0.001);
	const bool is_skipped = !is_empty(work->skip_input) && input_just_pressed(work.machine, work->skip_input);
	if (is_skipped) {
		use_press(work.machine, work->skip_input);
	}
	// The reveal ends when it no longer goes on, when its time is up or when it is skipped. A node
	// that can't be found ends it as well.
	const bool goes_on = own.reveal.goes_on() && shown < 1 && !is_skipped;
	if (Node *node = goes_on ? work.node(work->node_path) : nullptr) {
		node->set(TW_NAME("visible_ratio"), shown);
	} else {
		// Shows the rest and clears types before finishing, so a later update keeps the line
		// current instead of finishing again.
		end_reveal(work);
		work.finish();
	}
}

TW_DESCRIBE(TWSetTextAction) {
	kind.enter<start>();
	kind.update<go_on>();
	kind.exit<end_reveal>();

	TW_SETTING(node_path, "The node to write on. Leave empty for Self, the node this Machine works on.")
			.hint(PROPERTY_HINT_NODE_PATH_VALID_TYPES, nodes_with_words);
	TW_SETTING(text,
			"The line. {name} drops a variable's value in. {time:mm:ss}, {time:mm:ss left}, {share:%}, {score:000} and {price:0.00} show a number in that form.")
			.hint(PROPERTY_HINT_MULTILINE_TEXT);
	TW_SETTING(text_variable, "Show this variable instead. Any {name} in what it holds is filled in too.");
	TW_SETTING(reveal_seconds,
			"Type the line out over this many seconds, then finish. 0 shows it at once. It needs a Label or a RichTextLabel.")
			.seconds();
	TW_SETTING(skip_input, "The input that shows the whole line at once while it is being typed out.")
			.shown_when(&self_type::may_reveal);
}
