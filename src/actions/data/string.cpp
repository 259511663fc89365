/*
 * Does one operation on a text, or on a list for Join, and stores the answer. work_on_text()
 * checks that there is somewhere to store it, sends Join to join(), which reads its list from a
 * variable, and leaves the rest to answer(). Find also sends an event when it comes back with a
 * number below zero.
 */
#include "kind/kind.hpp"

using namespace godot;

class TWStringAction : public TWMachineAction {
	TW_KIND(TWStringAction, TWMachineAction,
			"Do one thing with a text and keep the answer in a variable: count its characters, take a piece of it, swap words in it, find a word, split it into a list or join a list into one, or change it to capitals or small letters.")

	TW_ENUM(Operation, LENGTH, LEFT, RIGHT, SUBSTR, REPLACE, SPLIT, JOIN, TO_UPPER, TO_LOWER, STRIP_EDGES, FIND)

	String string;
	Operation operation = TO_UPPER;
	StringName array_variable;
	int64_t length = 3;
	int64_t from = 0;
	String what;
	String for_what;
	bool ignore_case = false;
	String delimiter = ",";
	bool allow_empty = true;
	StringName store_in;
	StringName not_found_event;

	String summary_default() const override;

	// To all but Join.
	Variant answer() const;

	TW_PLAIN_WARNING(_warn_no_answer_store,
			"String on {machine}: there is nowhere to put the answer, so it was lost. Pick a variable under Store In.")
	TW_PLAIN_WARNING_OF(_warn_join_no_list, const Variant &held,
			"String on {machine}: Join puts a list together, and {why}. Pick a variable holding an Array under Array Variable.",
			{ "why",
					array_variable.is_empty() ? String("no list is picked")
											  : vformat("%s holds %s", array_variable, kind_in_words(held)) })
	TW_PLAIN_WARNING(_warn_nothing_to_look_for,
			"String on {machine}: {operation} has nothing to look for, so {outcome}. Type the text to look for under What.",
			{ "operation", operation == REPLACE ? "Replace" : "Find" },
			{ "outcome", operation == REPLACE ? "the text is left as it was" : "it gives -1" })
};

String TWStringAction::summary_default() const {
	// One line for each operation, in the order of the enum. A new operation needs its line in the
	// same place, or the summaries after it describe the wrong one.
	static constexpr const char *lines[] = { "{answer} = length of {text}",
		"{answer} = first {length} characters of {text}", "{answer} = last {length} characters of {text}",
		"{answer} = {count} characters of {text} from {from}",
		"{answer} = {text} with \"{what}\" swapped for \"{for_what}\"", "{answer} = {text} split at \"{delimiter}\"",
		"{answer} = {list} joined with \"{delimiter}\"", "{answer} = {text} in capitals",
		"{answer} = {text} in small letters", "{answer} = {text} without spaces round it",
		"{answer} = where \"{what}\" is in {text}" };
	// Text typed into the setting is shown in quotes, and other text without them.
	return line_for(operation, lines,
			{ { "answer", store_in }, { "text", is_typed_in("string") ? vformat("\"%s\"", string) : string },
					{ "length", length }, { "count", length < 0 ? String("all the") : itos(length) }, { "from", from },
					{ "what", what }, { "for_what", for_what }, { "delimiter", delimiter },
					{ "list", name_or(array_variable) } },
			TO_UPPER);
}

Variant TWStringAction::answer() const {
	// The engine counts in 32 bits. One more than the text has does what any greater number should.
	const int64_t beyond = string.length() + 1;
	// Cut down to 32 bits, a start of 4294967298 would turn into 2 and find something. Clamped, it
	// is past the end of the text.
	const int64_t start = CLAMP(from, int64_t(0), beyond);
	// Negative counts must get through, as they have a meaning: Left with -2 makes "hel" of
	// "hello", and Substr with -1 runs to the end.
	const int64_t count = CLAMP(length, -beyond, beyond);
	switch (operation) {
		case LENGTH:
			return string.length();
		case LEFT:
			return string.left(count);
		case RIGHT:
			return string.right(count);
		case SUBSTR:
			return string.substr(start, count);
		case REPLACE:
			// With nothing to look for, the text comes back unchanged, as the warning says.
			return what.is_empty() ? string
					: ignore_case  ? string.replacen(what, for_what)
								   : string.replace(what, for_what);
		case SPLIT:
			// The engine's split gives a packed array. It is made a plain Array because join()
			// accepts no other type, so a list from Split can go straight into Join.
			return Array(string.split(delimiter, allow_empty));
		case TO_UPPER:
			return string.to_upper();
		case TO_LOWER:
			return string.to_lower();
		case STRIP_EDGES:
			return string.strip_edges();
		case FIND:
			// The same -1 the engine gives for a text it does not find, so an empty search ends in
			// the not found event too.
			return what.is_empty() ? int64_t(-1) : ignore_case ? string.findn(what, start) : string.find(what, start);
		// Of the operations in the enum only Join gets here, and work_on_text() does not send it
		// this way.
		default:
			return string;
	}
}

static void join(Work<TWStringAction> &work) {
	const Variant held = work.variable(work->array_variable);
	// Only a plain Array passes. A packed array is a type of its own and gets the warning.
	if (held.get_type() != Variant::ARRAY) {
		return TW_WARN(work, _warn_join_no_list, held);
	}
	PackedStringArray texts;
	for (const Variant &item : Array(held)) {
		texts.push_back(text_of(item));
	}
	// A list of "a" and "b" with a comma becomes "a,b". An empty list stores an empty text, which
	// is an answer and not a failure.
	work.store(work->store_in, work->delimiter.join(texts));
}

static void work_on_text(Work<TWStringAction> &work) {
	if (is_empty(work->store_in)) {
		return TW_WARN(work, _warn_no_answer_store);
	}
	const TWStringAction::Operation operation = work->operation;
	if (operation == TWStringAction::JOIN) {
		return join(work);
	}
	// Warns but does not stop: Replace still stores the text as it was, and Find still stores -1.
	if (is_any_of(operation, TWStringAction::REPLACE, TWStringAction::FIND) && work->what.is_empty()) {
		TW_WARN(work, _warn_nothing_to_look_for);
	}
	const Variant answer = work->answer();
	work.store(work->store_in, answer);
	// The operation is tested first, as other answers can be a text or a list and say nothing as a
	// number. The answer is stored before the event goes out, so whoever hears it finds -1 in the
	// variable.
	if (operation == TWStringAction::FIND && int64_t(answer) < 0) {
		work.send(work->not_found_event);
	}
}

TW_DESCRIBE(TWStringAction) {
	kind.does_once<work_on_text>();

	constexpr auto by = &self_type::operation;
	TW_SETTING(string, "The text to work on.").hidden_for<by, JOIN>();
	TW_SETTING(operation, "What to do with it.");
	TW_SETTING(array_variable, "For Join, the variable holding the list to put together.").shown_for<by, JOIN>();
	TW_SETTING(length,
			"How many characters. For Left and Right a negative number keeps all but that many, and for Substr -1 runs to the end.")
			.shown_for<by, LEFT, RIGHT, SUBSTR>();
	TW_SETTING(from, "Where the piece or the search starts, counting from 0.")
			.range("0,100,1,or_greater,hide_slider")
			.shown_for<by, SUBSTR, FIND>();
	TW_SETTING(what, "The text to look for.").shown_for<by, REPLACE, FIND>();
	TW_SETTING(for_what, "The text put in its place.").shown_for<by, REPLACE>();
	TW_SETTING(ignore_case, "Count capitals and small letters as the same.").shown_for<by, REPLACE, FIND>();
	TW_SETTING(delimiter, "Where Split cuts, or what Join puts between the items.").shown_for<by, SPLIT, JOIN>();
	TW_SETTING(allow_empty, "Keep the empty pieces, such as the one between two commas.").shown_for<by, SPLIT>();
	TW_SETTING(store_in, "The variable the answer goes into.");
	TW_SETTING(not_found_event, "Sent when Find does not find the text. Empty sends nothing.").shown_for<by, FIND>();
}
