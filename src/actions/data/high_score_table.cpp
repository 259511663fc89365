/*
 * Keeps a ranked list of names and scores in a variable. Each run first copies the usable entries
 * out of that variable, then ranks a score against them, writes them out as text or empties the
 * table. Ranking serves both entering a score and just asking about it, and the two differ only in
 * whether the table is changed and stored. The code never sorts, so it counts on the stored list
 * being in order already.
 */
#include "numbers.hpp"
#include "pattern.hpp"

#include "kind/kind.hpp"

using namespace godot;

// The table is a list of { "name": ..., "score": ... }, best first. Saved games hold it in that form.
class TWHighScoreTableAction : public TWMachineAction {
	TW_KIND(TWHighScoreTableAction, TWMachineAction,
			"Keep a table of best scores in a variable, the way an arcade game shows its top ten, with each run's name and score, best first. Two runs under the same name are two lines, as they are on any arcade table, and only the best few are kept. Ask whether a score would make the table before asking for a name, put it in, and write the table out as text for a label. Save Game keeps it between one play and the next.")

	TW_ENUM(Operation, ENTER, WOULD_ENTER, WRITE_OUT, CLEAR)
	TW_ENUM(Best, LARGEST, SMALLEST)

	StringName table_variable = "scores";
	Operation operation = ENTER;
	String player_name;
	double score = 0;
	int64_t keep = 10;
	Best best_is = LARGEST;
	StringName store_place_in;
	StringName made_it_event;
	StringName missed_event;
	String line = "{place}.  {name}   {score}";
	String when_empty = "No scores yet";
	StringName store_text_in;

	String summary_default() const override {
		// The first four lines stand in the order of Operation, so a new operation needs its line
		// at the matching place.
		static constexpr const char *lines[] = { "Put {score} in {table} under {name}, keeping the best {keep}",
			"Would {score} make {table}'s best {keep}?", "{text} = {table} written out", "Empty {table}", "" };
		return line_for(operation, lines,
				{ { "score", number(score) }, { "table", table_variable }, { "keep", keep },
						{ "name", player_name.is_empty() ? String("(no name)") : vformat("\"%s\"", player_name) },
						{ "text", name_or(store_text_in) } });
	}

	// Strict on purpose of ties: an equal score doesn't beat the one already there.
	bool beats(double other) const { return best_is == LARGEST ? score > other : score < other; }

	TW_WARNING(_warn_no_text_store, TWMachineBase *m, int32_t action_index) {
		report_warning(
				"High Score Table on {machine}: Write Out has nowhere to put the text, so it was lost. Pick a variable under Store Text In.",
				m, action_index);
	}
};

static Dictionary entry_of(const String &name, const Variant &score) {
	Dictionary entry;
	entry["name"] = name;
	entry["score"] = score;
	return entry;
}

static double score_in(const Dictionary &entry) {
	return as_number(entry["score"]);
}

// Without whatever else has got into the variable.
static Array entries_in(const Variant &held) {
	// A new array with new entries, so inserting and cutting later doesn't change the array the
	// variable still holds.
	Array entries;
	// Anything but an array counts as an empty table.
	for (const Variant &each : held.get_type() == Variant::ARRAY ? Array(held) : Array()) {
		const Dictionary entry = each.get_type() == Variant::DICTIONARY ? Dictionary(each) : Dictionary();
		if (entry.has("name") && entry.has("score")) {
			// Rebuilt from the two known keys, which drops any others the entry had.
			entries.push_back(entry_of(entry["name"].stringify(), entry["score"]));
		}
	}
	return entries;
}

// Whoever was there first keeps his place on a tie.
static void rank(Work<TWHighScoreTableAction> &work, Array table) {
	// A keep of zero or less counts as one place.
	const int64_t places = MAX(work->keep, int64_t(1));
	int64_t position = 0;
	// Stops at the first entry the score beats, or at the end. With 90, 70, 70, 50 and a new 70,
	// largest best, it passes both 70s and stops at position 3, which is fourth place.
	while (position < table.size() && !work->beats(score_in(table[position]))) {
		position++;
	}
	// A position at the end of a short table still counts, as long as it is below the number of
	// places.
	const bool made_it = position < places;
	if (work->operation == TWHighScoreTableAction::ENTER) {
		// A score that missed is inserted too, and the cut below takes it off again: with three
		// places and position 3, the first three entries remain. A score of 1500.0 is kept as the
		// int 1500, while 12.5 stays a float.
		table.insert(position, entry_of(work->player_name, whole_if_it_is(work->score)));
		// MIN matters while the table is short, since growing the array would fill it with nulls.
		table.resize(MIN(table.size(), places));
		work.store(work->table_variable, table);
	}
	work.store(work->store_place_in, made_it ? position + 1 : 0);
	// Sent last, so the table and the place are already stored when the event goes out.
	work.send(made_it ? work->made_it_event : work->missed_event);
}

static void write_out(Work<TWHighScoreTableAction> &work, const Array &table) {
	// In one pass: a player may call himself {score}.
	static Pattern hole(R"(\{(place|name|score)\})");
	if (is_empty(work->store_text_in)) {
		return TW_WARN(work, _warn_no_text_store);
	}
	PackedStringArray lines;
	for (int64_t i = 0; i < table.size(); i++) {
		// Keyed by the same words the pattern accepts between braces, so the captured word serves
		// as the key below.
		Dictionary shown = entry_of(Dictionary(table[i])["name"], number_as_text(score_in(table[i])));
		shown["place"] = itos(i + 1);
		// Holes with another word, such as {rank}, don't match and stay as typed.
		lines.push_back(hole.replace_each(
				work->line, [&](const RegExMatch &match) { return String(shown[match.get_string(1)]); }));
	}
	work.store(work->store_text_in, table.is_empty() ? work->when_empty : String("\n").join(lines));
}

static void keep_scores(Work<TWHighScoreTableAction> &work) {
	// The cleaned copy goes back into the variable only through Enter, so asking or writing out
	// leaves the stored table as it is.
	const Array table = entries_in(work.variable(work->table_variable));
	switch (work->operation) {
		case TWHighScoreTableAction::ENTER:
		case TWHighScoreTableAction::WOULD_ENTER:
			return rank(work, table);
		case TWHighScoreTableAction::WRITE_OUT:
			return write_out(work, table);
		case TWHighScoreTableAction::CLEAR:
			work.store(work->table_variable, Array());
	}
}

TW_DESCRIBE(TWHighScoreTableAction) {
	kind.script("score_table");
	kind.key("high_score_table");
	kind.finishes_and_does<keep_scores>();

	constexpr auto by = &self_type::operation;
	TW_SETTING(table_variable, "The variable holding the table. It is made for you if it does not exist yet.");
	TW_SETTING(operation, "Put a score in, ask whether it would get in, write the table out as text, or empty it.");
	TW_SETTING(player_name, "The name the score goes in under, as the player typed it.").shown_for<by, ENTER>();
	TW_SETTING(score, "The score, for Enter and Would Enter.").shown_for<by, ENTER, WOULD_ENTER>();
	TW_SETTING(keep, "How many places the table keeps; fewer than one keeps one.")
			.range("1,100,1,or_greater,hide_slider")
			.shown_for<by, ENTER, WOULD_ENTER>();
	TW_SETTING(best_is, "Which scores are best: the largest for points, the smallest for times.")
			.shown_for<by, ENTER, WOULD_ENTER>();
	TW_SETTING(store_place_in,
			"The variable the place goes into: 1 for the best, or 0 when the score does not make the table.")
			.shown_for<by, ENTER, WOULD_ENTER>();
	TW_SETTING(made_it_event, "Sent when the score makes the table. Empty sends nothing.")
			.shown_for<by, ENTER, WOULD_ENTER>();
	TW_SETTING(missed_event, "Sent when it does not. Empty sends nothing.").shown_for<by, ENTER, WOULD_ENTER>();
	TW_SETTING(line, "How each line is written. {place}, {name} and {score} are filled in.").shown_for<by, WRITE_OUT>();
	TW_SETTING(when_empty, "The text for a table without scores.").shown_for<by, WRITE_OUT>();
	TW_SETTING(store_text_in, "The variable the text goes into.").shown_for<by, WRITE_OUT>();
}
