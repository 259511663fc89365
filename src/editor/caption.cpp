/*
 * Finds where a setting shows in the line that an object's summary() gives, and puts the name of
 * the variable behind it there, in square brackets. It does so by experiment: it sets another
 * value on the object itself, asks for the summary again, and looks for that value or for what
 * changed. Signals are therefore blocked during the trials and the former values are set again
 * afterwards. summary_with_variables() joins these steps for a whole line, and shown_line() adds
 * words for names that were left blank.
 */
#include "caption.hpp"

#include "base/per_kind.hpp"
#include "base/property_records.hpp"
#include "base/values.hpp"
#include "base/words.hpp"
#include "design/twins.hpp"

#include <godot_cpp/classes/reg_ex.hpp>
#include <godot_cpp/templates/hash_set.hpp>

#include <algorithm>

using namespace godot;

namespace {

// A caption is found by trying other values in the settings, which is nobody else's business.
class Hushed {
public:
	// The former state is kept because these nest: shown_line() holds one while
	// summary_with_variables() makes another, and the inner one must not unblock the signals
	// early.
	explicit Hushed(Object *p_object) : object(p_object), was_hushed(p_object->is_blocking_signals()) {
		object->set_block_signals(true);
	}
	~Hushed() { object->set_block_signals(was_hushed); }

private:
	Object *object;
	bool was_hushed;
};

// By the twin that names its variable.
using SettingsByTwin = HashMap<StringName, StringName>;
// The table holds names only, so one serves all objects of a kind; what the twins hold is read
// from the object in variables_behind().
PerKind<SettingsByTwin> twin_tables;

// Maps "speed_variable" to "speed", if the object has both. The names are gathered first, so the
// order in which the two are listed doesn't matter.
SettingsByTwin make_twin_table(Object *object) {
	const LocalVector<PropertyInfo> properties = properties_of(object);
	HashSet<StringName> names;
	for (const PropertyInfo &property : properties) {
		names.insert(property.name);
	}
	SettingsByTwin table;
	for (const PropertyInfo &property : properties) {
		const StringName setting = property.name.trim_suffix("_variable");
		if (is_twin_name(property.name) && property.type == Variant::STRING_NAME && names.has(setting)) {
			table[property.name] = setting;
		}
	}
	return table;
}

const char32_t gap[] = U"¤gap¤";

String marked_text(int64_t number) {
	return vformat(U"¤marked%d¤", number);
}

// What the marker numbers of a setting begin with. A 1, 2 or 3 follows, for each side of a vector.
String marked_digits(int64_t number) {
	// Number 7 gives "9907", which begins 99071, the marker that marker_for() makes of it. The
	// remainder keeps it at two digits, so numbers 100 apart share their digits.
	return vformat("99%02d", number % 100);
}

// A part of a line, and what comes in its place.
struct Replacement {
	int64_t position = 0;
	int64_t length = 0;
	String text;
	bool found = false;

	// Position, length and text, or an empty array when no place was found; made_in() leaves the
	// line as it is then.
	Array as_array() const { return found ? Array({ position, length, text }) : Array(); }
	String made_in(const String &line) const {
		return found ? line.substr(0, position) + text + line.substr(position + length) : line;
	}
};

String replaced(const String &line, const String &pattern, const String &name) {
	// A dollar would refer to a group of the pattern.
	return RegEx::create_from_string(pattern)->sub(line, name.replace("$", "$$"), true);
}

String summary_of(Object *object) {
	return object->call("summary");
}

// Needs a Hushed around it, since the setting changes twice. Other settings keep what they hold,
// markers included, so the result can be compared with a line that was made with the same markers.
String summary_with(Object *object, const StringName &setting, const Variant &value) {
	const Variant before = object->get(setting);
	object->set(setting, value);
	const String summary = summary_of(object);
	object->set(setting, before);
	return summary;
}

bool is_flip(const String &a, const String &b) {
	static const char *const pairs[][2] = { { "true", "false" }, { "yes", "no" }, { "on", "off" } };
	for (const auto &pair : pairs) {
		if ((a == pair[0] && b == pair[1]) || (a == pair[1] && b == pair[0])) {
			return true;
		}
	}
	return false;
}

// Finds the one word that a bool turned over.
Replacement find_flip(const String &said, const String &marked, const String &name) {
	// "Loop is on" against "Loop is off" gives position 8 and length 2. Lines with different
	// numbers of words, a second word that differs, or a pair is_flip() doesn't know give nothing.
	// Punctuation stays on its word, so "on," is no match.
	const PackedStringArray words = said.split(" ");
	const PackedStringArray marked_words = marked.split(" ");
	if (words.size() != marked_words.size()) {
		return Replacement();
	}
	Replacement flip;
	int64_t position = 0;
	for (int64_t i = 0; i < words.size(); i++) {
		if (words[i] != marked_words[i]) {
			if (flip.found || !is_flip(words[i], marked_words[i])) {
				return Replacement();
			}
			flip = { position, words[i].length(), name, true };
		}
		position += words[i].length() + 1;
	}
	return flip;
}

bool is_part_of_number(char32_t character) {
	return (character >= '0' && character <= '9') || character == '-' || character == '.';
}

// Cuts off what both lines have in common at the start and at the end; what remains of `said` is
// the place. "Wait 1.5 s" against "Wait 99001.0 s" leaves "1.5", at position 5.
Replacement find_change(const String &said, const String &marked, const String &name) {
	const int64_t most = MIN(said.length(), marked.length());
	int64_t start = 0;
	while (start < most && said[start] == marked[start]) {
		start++;
	}
	if (said == marked) {
		return Replacement();
	}
	int64_t same_end = 0;
	// The limit keeps the common end from running into the common start, which would count the
	// same characters twice.
	while (same_end < most - start && said[said.length() - same_end - 1] == marked[marked.length() - same_end - 1]) {
		same_end++;
	}
	int64_t end = said.length() - same_end;

	// Words that only show while the setting holds something.
	const String inserted = start == end ? marked.substr(start, marked.length() - same_end - start) : String();
	// Nothing of `said` was replaced here, the other line only has more. "Jump" against "Jump
	// after 99001 s" inserts " after [delay] s" at position 4, with length 0. Text is looked for
	// as number 0 only, the number summary_with_variables() compares with. Without a marker in the
	// insertion, the search goes on below.
	if (!inserted.is_empty() && inserted.length() <= 60) {
		const String named = replaced(inserted, "-?99\\d\\d[123](\\.\\d+)?", name).replace(marked_text(0), name);
		if (named != inserted) {
			return { start, 0, named, true };
		}
	}

	// Digits that happen to agree with the marker were cut off as common. "Wait 9.0 s" against
	// "Wait 99001.0 s" leaves nothing between positions 6 and 6; widening both ways gives back
	// "9.0".
	while (start > 0 && is_part_of_number(said[start - 1])) {
		start--;
	}
	while (end < said.length() && is_part_of_number(said[end])) {
		end++;
	}
	// The brackets of a vector go too, so that the name replaces "(1.0, 2.0)" as a whole.
	if (start > 0 && end < said.length() && said[start - 1] == '(' && said[end] == ')') {
		start--;
		end++;
	}
	const int64_t length = end - start;
	return { start, length, name, length >= 1 && length <= 40 };
}

Variant opposite(const Variant &marker) {
	switch (marker.get_type()) {
		case Variant::INT:
			return -int64_t(marker);
		case Variant::FLOAT:
			return -double(marker);
		case Variant::VECTOR2:
			return -Vector2(marker);
		case Variant::VECTOR3:
			return -Vector3(marker);
		default:
			return Variant();
	}
}

// How a setting shows in the caption, told by putting other values there.
struct Showing {
	// The first line that another value changed.
	String line;
	// The value that can be found in the line by itself, if there is one.
	Variant marker;
	// The place can be found by what changed in the line.
	bool can_be_compared = false;
	// There is another value to try.
	bool is_known = false;
};

// Tries the other values one by one. A line in which the marker can be found by itself is returned
// at once; otherwise the first line that differs is kept for comparing. If none differs, `line`
// stays the plain summary, by which the caller sees that the setting doesn't show.
Showing find_showing(Object *object, const StringName &setting, int64_t number) {
	const Variant value = object->get(setting);
	const PackedInt64Array choices =
			value.get_type() == Variant::INT ? choices_of(object, setting) : PackedInt64Array();
	// A bool or a choice of an enum has no value that could be recognised in the text, so only the
	// change of the line can tell.
	const bool has_marker = value.get_type() != Variant::BOOL && choices.is_empty();
	Array others;
	if (!choices.is_empty()) {
		for (const int64_t choice : choices) {
			if (choice != int64_t(value)) {
				others.push_back(choice);
			}
		}
	} else {
		const Variant marker = marker_for(value, number);
		if (marker.get_type() == Variant::NIL) {
			return Showing();
		}
		others.push_back(marker);
		// Some captions say another thing of a number below 0.
		if (opposite(marker).get_type() != Variant::NIL) {
			others.push_back(opposite(marker));
		}
	}

	const String plain = summary_of(object);
	Showing showing;
	showing.is_known = true;
	showing.line = plain;
	for (int64_t i = 0; i < others.size(); i++) {
		const String line = summary_with(object, setting, others[i]);
		// One that also went into another number, as into a sum, would be left there.
		const String without = has_marker ? marker_named(line, number, "") : line;
		// With number 0, "99001 to 99006" becomes " to 99006" without its marker. The digits 9900
		// are still there, so this marker is turned down.
		if (without != line && !without.contains(marked_digits(number))) {
			return { line, others[i], false, true };
		}
		if (showing.line == plain) {
			showing.line = line;
		}
	}
	// A bool must have turned exactly one known word over. An enum that shows is neither marked
	// nor compared, and ends up as a note behind the line.
	showing.can_be_compared = value.get_type() == Variant::BOOL ? find_flip(plain, showing.line, "").found : has_marker;
	return showing;
}

// No marker stands for these, but a caption can only show them as said() has them.
bool is_found_by_its_words(const Variant &value) {
	// Relies on the order of Variant's types. VECTOR3 lies within the range but has a marker;
	// VECTOR2 comes just before it.
	const Variant::Type type = value.get_type();
	return type >= Variant::VECTOR2I && type <= Variant::PROJECTION && type != Variant::VECTOR3;
}

Replacement find_words(const String &line, const Variant &value, const String &name) {
	const String words = said(value);
	const int64_t position = words.is_empty() ? -1 : line.find(words);
	return { position, words.length(), name, position >= 0 };
}

} // namespace

// Number 7 gives 99071 for an int and (99071, 99072) for a Vector2: the last digit tells the side,
// as marker_named() expects. A bool gets its opposite, and types without a marker give nil, which
// find_showing() takes as nothing to try.
Variant godot::marker_for(const Variant &like, int64_t number) {
	const int64_t base = 99000 + number % 100 * 10;
	switch (like.get_type()) {
		case Variant::BOOL:
			return !bool(like);
		case Variant::INT:
			return base + 1;
		case Variant::FLOAT:
			return base + 1.0;
		case Variant::VECTOR2:
			return Vector2(base + 1, base + 2);
		case Variant::VECTOR3:
			return Vector3(base + 1, base + 2, base + 3);
		case Variant::COLOR:
			return Color(0.123456, 0.654321, 0.111111, 0.987654);
		case Variant::STRING:
		case Variant::STRING_NAME:
			return marked_text(number);
		case Variant::NODE_PATH:
			return NodePath(marked_text(number));
		default:
			return Variant();
	}
}

// Puts the name where the marker of this number stands, and returns the line unchanged if it isn't
// there. An empty name removes the marker, which find_showing() uses as a test.
String godot::marker_named(const String &line, int64_t number, const String &name) {
	const String text = marked_text(number);
	if (line.contains(text)) {
		return line.replace(text, name);
	}
	const String digits = marked_digits(number);
	if (!line.contains(digits)) {
		return line;
	}
	// Vectors come before single numbers, or "(99001, 99002)" would have only its first side
	// replaced. The part after the second side takes in a third one.
	const String vector = vformat("\\(-?%s1(\\.\\d+)?, -?%s2[^()]*\\)", digits, digits);
	const String with_vector = replaced(line, vector, name);
	// What stands around the number is checked, so 99001 and 99001.0 match, but 199001 and 99001.5
	// don't.
	return with_vector != line ? with_vector
							   : replaced(line, vformat("(?<![\\d.])-?%s1(\\.0+)?(?![\\d.])", digits), name);
}

// Gives the line, whether it has a marker, the marker, and whether it can be compared; an empty
// array when there is no object or no other value to try.
Array godot::line_marked(Object *object, const StringName &setting, int64_t number) {
	if (!object) {
		return Array();
	}
	const Hushed hushed(object);
	const Showing showing = find_showing(object, setting, number);
	const bool is_marked = showing.marker.get_type() != Variant::NIL;
	return showing.is_known ? Array({ showing.line, is_marked, showing.marker, showing.can_be_compared }) : Array();
}

Array godot::yes_or_no_that_changed(const String &said, const String &marked, const String &name) {
	return find_flip(said, marked, name).as_array();
}

Array godot::part_that_changed(const String &said, const String &marked, const String &name) {
	return find_change(said, marked, name).as_array();
}

String godot::swap_the_part_that_changed(const String &said, const String &marked, const String &name) {
	return find_change(said, marked, name).made_in(said);
}

PackedInt64Array godot::choices_of(Object *object, const StringName &setting) {
	PackedInt64Array choices;
	const std::optional<PropertyInfo> property = object ? property_of(object, setting) : std::nullopt;
	if (!property || property->type != Variant::INT || property->hint != PROPERTY_HINT_ENUM) {
		return choices;
	}
	// Counts on from the last number given: "Walk,Run:5,Fly" makes 0, 5 and 6.
	int64_t next = 0;
	for (const String &choice : property->hint_string.split(",")) {
		const int64_t colon = choice.find(":");
		next = colon < 0 ? next : choice.substr(colon + 1).to_int();
		choices.push_back(next++);
	}
	return choices;
}

bool godot::has_setting(Object *object, const StringName &setting) {
	return object && property_of(object, setting);
}

// Keyed by the setting, not by its twin: a speed_variable that holds "pace" gives "speed" the
// value "pace". Twins left blank don't appear.
VariablesBySetting godot::variables_behind(Object *object) {
	if (!object) {
		return VariablesBySetting();
	}
	VariablesBySetting behind;
	const SettingsByTwin &table = twin_tables.get(kind_of(object), [&] { return make_twin_table(object); });
	for (const KeyValue<StringName, StringName> &twin : table) {
		const StringName variable = object->get(twin.key);
		if (!variable.is_empty()) {
			behind[twin.value] = variable;
		}
	}
	return behind;
}

// First sorts the settings by how they can be found, then makes one line with the markers in it,
// collects the places of the others in that line, and last puts the names in. What can't be placed
// is noted in brackets at the end. Without a summary() or a named variable, `said` comes back as
// it is.
String godot::summary_with_variables(Object *object, const String &said) {
	if (!object || said.is_empty() || !object->has_method("summary")) {
		return said;
	}
	const VariablesBySetting behind = variables_behind(object);
	if (behind.is_empty()) {
		return said;
	}
	const Hushed hushed(object);
	const Array settings = behind.keys();
	const auto label_of = [&](const StringName &setting) { return vformat("[%s]", behind[setting]); };

	struct Marked {
		StringName setting;
		int64_t number;
		Variant marker;
		Variant value;
	};
	LocalVector<Marked> marked;
	LocalVector<StringName> compared;
	LocalVector<StringName> found_by_words;
	PackedStringArray notes;
	// A target_path read from "enemy" is noted as "Target: [enemy]".
	const auto note = [&](const StringName &setting) {
		notes.push_back(vformat("%s: %s", setting.trim_suffix("_path").capitalize(), label_of(setting)));
	};

	for (int64_t i = 0; i < settings.size(); i++) {
		const StringName setting = settings[i];
		const Showing showing = find_showing(object, setting, i);
		if (!showing.is_known) {
			if (is_found_by_its_words(object->get(setting))) {
				found_by_words.push_back(setting);
			}
		} else if (showing.line == said) {
			// No value that was tried changes the caption, so the variable isn't mentioned at all.
			continue;
		} else if (showing.marker.get_type() != Variant::NIL) {
			marked.push_back({ setting, i, showing.marker, object->get(setting) });
		} else if (showing.can_be_compared) {
			compared.push_back(setting);
		} else {
			note(setting);
		}
	}

	// The markers go in together, so that a single line carries them all and the places found
	// below are measured in that same line.
	for (const Marked &mark : marked) {
		object->set(mark.setting, mark.marker);
	}
	String line = summary_of(object);
	LocalVector<Replacement> replacements;
	const auto replace_or_note = [&](const StringName &setting, const Replacement &replacement) {
		if (replacement.found) {
			replacements.push_back(replacement);
		} else {
			note(setting);
		}
	};
	for (const StringName &setting : compared) {
		const Variant value = object->get(setting);
		Replacement place;
		if (value.get_type() == Variant::COLOR) {
			place = find_words(line, value, label_of(setting));
		}
		if (!place.found) {
			const String changed = summary_with(object, setting, marker_for(value, 0));
			place = value.get_type() == Variant::BOOL ? find_flip(line, changed, label_of(setting))
													  : find_change(line, changed, label_of(setting));
			// Stricter than find_change(), which allows 40 characters: a longer place becomes a
			// note instead of swallowing the words around it.
			place.found = place.found && place.length < 15;
		}
		replace_or_note(setting, place);
	}
	for (const StringName &setting : found_by_words) {
		replace_or_note(setting, find_words(line, object->get(setting), label_of(setting)));
	}
	// The last trial is over, so the values return here; from now on only the text is changed.
	for (const Marked &mark : marked) {
		object->set(mark.setting, mark.value);
	}

	// From the end, so that the places before stay right.
	std::sort(replacements.ptr(), replacements.ptr() + replacements.size(),
			[](const Replacement &a, const Replacement &b) { return a.position > b.position; });
	// Where the untouched part of the line ends. Once a place at 10 was replaced, one at 6 with
	// length 5 would reach 11 and cut into it, so it is skipped.
	int64_t done = line.length();
	for (const Replacement &replacement : replacements) {
		if (replacement.position + replacement.length <= done) {
			line = replacement.made_in(line);
			done = replacement.position;
		}
	}
	// Only now, because a name is rarely as long as its marker and would shift the places that
	// were just used.
	for (const Marked &mark : marked) {
		line = marker_named(line, mark.number, label_of(mark.setting));
	}
	return notes.is_empty() ? line : vformat("%s (%s)", line, String(", ").join(notes));
}

// Takes a doubled space, a space before a comma or at either end, or a last word that needs
// another after it, as the sign that a name is missing.
bool godot::has_a_hole(const String &line) {
	static const char *const wants_a_word_after[] = { "sends", "to", "at", "of", "by", "in", "on", "their", "=" };
	if (line.contains("  ") || line.contains(" ,") || line.begins_with(" ") || line.ends_with(" ")) {
		return true;
	}
	for (const char *word : wants_a_word_after) {
		const String before = line.trim_suffix(word);
		// Whitespace before the ending shows that it is a word of its own: "moves to" has a hole,
		// "photo" hasn't.
		if (before != line && before.strip_edges(false, true) != before) {
			return true;
		}
	}
	return false;
}

// A line with a hole is made once more with the blank names filled in, to learn where they belong.
// If the filling shows up, those places get the text of not_picked(); if not, the hole has another
// cause and the first line stays.
String godot::shown_line(Object *object) {
	if (!object) {
		return String();
	}
	const String line = summary_with_variables(object, summary_of(object));
	if (!has_a_hole(line)) {
		return line;
	}

	// Names that the object itself lists as optional may stay blank without being pointed out.
	const Array optional = object->has_method("optional_names") ? Array(object->call("optional_names")) : Array();
	LocalVector<PropertyInfo> blank;
	for (const PropertyInfo &property : properties_of(object)) {
		const bool is_name = property.type == Variant::STRING_NAME ||
				(property.type == Variant::STRING && property.hint == PROPERTY_HINT_FILE);
		if (is_name && (property.usage & PROPERTY_USAGE_EDITOR) && property.name != StringName("display_name") &&
				!is_twin_name(property.name) && !optional.has(property.name) &&
				String(object->get(property.name)).is_empty()) {
			blank.push_back(property);
		}
	}
	const Hushed hushed(object);
	const auto fill = [&](const String &text) {
		for (const PropertyInfo &property : blank) {
			object->set(
					property.name, property.type == Variant::STRING_NAME ? Variant(StringName(text)) : Variant(text));
		}
	};
	fill(gap);
	const String filled = summary_with_variables(object, summary_of(object));
	// Only settings that were blank were filled, so emptying them brings the object back to what
	// it was. This has to wait until the filled line is made.
	fill(String());
	return filled.contains(gap) ? filled.replace(gap, not_picked()) : line;
}
