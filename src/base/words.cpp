/*
 * Makes the text that people read: messages with holes filled in, values in a chosen format, and
 * short names for nodes, properties and types. text_of is the plain form that the others fall back
 * on, and said differs from it in how it tells a color's opacity. shown_as adds a pattern such as
 * "000" or "mm:ss"; for lists it and members_shown_as call each other, down to the single numbers.
 * Nothing is kept between calls.
 */
#include "words.hpp"

#include "addon_scripts.hpp"
#include "name.hpp"
#include "node_paths.hpp"
#include "places.hpp"
#include "values.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/templates/local_vector.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

// `words` is searched before `more`, so it wins where both know a name. A node gives its name and
// an empty value gives no text, but a name that neither list knows stays visible in its braces.
static String word_for(const String &name, Words words, Words more) {
	for (const Words &list : { words, more }) {
		for (const auto &[known_as, value] : list) {
			if (name == known_as) {
				const Node *node = as_node(value);
				return node ? String(node->get_name()) : holds_nothing(value) ? String() : UtilityFunctions::str(value);
			}
		}
	}
	return "{" + name + "}";
}

String godot::with_words(const char *text, Words words, Words more) {
	// Not String::format: what fills a hole may hold braces of its own.
	const PackedStringArray parts = String::utf8(text).split("{");
	// What comes before the first brace has no hole. Each later part starts with a hole's name:
	// "Give {what} to {who}" splits into "Give ", "what} to " and "who}". Each opening brace in
	// `text` needs its closing one.
	String filled = parts[0];
	for (int64_t i = 1; i < parts.size(); i++) {
		const int64_t end = parts[i].find("}");
		filled += word_for(parts[i].substr(0, end), words, more) + parts[i].substr(end + 1);
	}
	return filled;
}

String godot::number(double value) {
	return number_as_text(value);
}

String godot::said(const Variant &value) {
	switch (value.get_type()) {
		case Variant::VECTOR2: {
			const Vector2 vector = value;
			return vformat("(%s, %s)", number(vector.x), number(vector.y));
		}
		case Variant::VECTOR3: {
			const Vector3 vector = value;
			return vformat("(%s, %s, %s)", number(vector.x), number(vector.y), number(vector.z));
		}
		case Variant::COLOR: {
			const Color color = value;
			const String opaque = "#" + color.to_html(false);
			// Red at half alpha reads "#ff0000 at 50% opacity".
			return color.a < 1 ? vformat("%s at %d%% opacity", opaque, to_whole(color.a * 100)) : opaque;
		}
		default:
			return text_of(value);
	}
}

// The editor doesn't run a game's own item script unless that is a @tool: then what is typed in has to do.
static String name_of_item(Object *item) {
	const Ref<Script> script = item->get_script();
	if (!Engine::get_singleton()->is_editor_hint() || script->is_tool()) {
		return item->call(TW_NAME("shown_name"));
	}
	const String file = item->get(TW_NAME("resource_path"));
	return name_or(item->get(TW_NAME("display_name")), file.get_file().get_basename().capitalize());
}

static String text_of_object(Object *object) {
	if (!object) {
		return String();
	}
	if (const Node *node = Object::cast_to<Node>(object)) {
		return node->get_name();
	}
	// Has to come before the question for resources, which would answer with the file name.
	if (addon::item.runs_on(object)) {
		return name_of_item(object);
	}
	if (const Resource *resource = Object::cast_to<Resource>(object)) {
		// One that is saved inside another file has no name of its own.
		const String path = resource->get_path();
		return path.contains("::") ? String() : path.get_file();
	}
	return UtilityFunctions::str(object);
}

String godot::text_of(const Variant &value) {
	switch (value.get_type()) {
		case Variant::NIL:
			return String();
		case Variant::FLOAT:
			return number(value);
		case Variant::VECTOR2:
		case Variant::VECTOR3:
			return said(value);
		case Variant::COLOR: {
			const Color color = value;
			// The two digits for alpha are added only when the color isn't opaque.
			return "#" + color.to_html(color.a < 1);
		}
		case Variant::OBJECT:
			return text_of_object(object_in(value));
		default:
			return value.stringify();
	}
}

static String clock_text(int64_t seconds, bool with_hours) {
	// 3725 seconds are 1:02:05 with hours and 62:05 without, as the minutes then run on past 59.
	return with_hours ? vformat("%d:%02d:%02d", seconds / 3600, seconds / 60 % 60, seconds % 60)
					  : vformat("%d:%02d", seconds / 60, seconds % 60);
}

// "000" pads with zeros, "0.00" gives as many decimals.
static bool is_zero_pattern(const String &how) {
	// The first test keeps out an empty pattern and one with two points, such as "0.0.0", which
	// would both pass the second.
	return how.is_valid_float() && how.replace("0", "").replace(".", "").is_empty();
}

static String number_shown_as(const Variant &value, const String &how) {
	const double number = value;
	// Clocks have no negative times, so anything below zero, and NaN, shows as 0:00.
	const double from_zero = Math::is_nan(number) ? 0.0 : MAX(number, 0.0);
	if (how == "mm:ss" || how == "m:ss") {
		return clock_text(to_whole(Math::floor(from_zero)), false);
	}
	// With 59.2 seconds to go it shows 1:00, where "mm:ss" shows 0:59. The small amount taken off
	// keeps a rounding error such as 5.00005 from showing as 0:06.
	if (how == "mm:ss left" || how == "m:ss left") {
		// A countdown shows a second until it is over, not until it has begun.
		return clock_text(to_whole(Math::ceil(from_zero - 0.0001)), false);
	}
	if (how == "h:mm:ss" || how == "hh:mm:ss") {
		return clock_text(to_whole(Math::floor(from_zero)), true);
	}
	if (how == "%") {
		// Takes the number itself and not the one held at zero, so -0.25 is -25%.
		return vformat("%d%%", to_whole(number * 100));
	}
	// An unknown pattern is no error: the number is shown as if there were none. So are NaN and
	// infinity, which have no digits to pad.
	if (!is_zero_pattern(how) || !Math::is_finite(number)) {
		return text_of(value);
	}
	if (how.contains(".")) {
		// "0.00" is 4 long with its point at 1, which leaves 2 decimals, so 2.5 becomes 2.50.
		const int decimals = how.length() - how.find(".") - 1;
		return String::num(number, decimals).pad_decimals(decimals);
	}
	// Not by way of an int, nor an int by way of a float: neither has room for all of the other. Never -0.
	const String whole =
			value.get_type() == Variant::INT ? String::num_int64(value) : String::num(std::round(number) + 0.0, 0);
	// The sign is taken off before padding and put back after it: -7 in "000" is -007. The pattern
	// gives the least width, so 1234 stays whole.
	const String digits = whole.trim_prefix("-").lpad(how.length(), "0");
	return whole.begins_with("-") ? "-" + digits : digits;
}

// A list can hold itself, so those that it lies within are known. Nobody reads as deep as the stack would go.
static String members_shown_as(const Variant &value, const String &how, LocalVector<Variant> &within) {
	const bool has_keys = value.get_type() == Variant::DICTIONARY;
	if (!has_keys && value.get_type() != Variant::ARRAY) {
		return shown_as(value, how);
	}
	constexpr uint32_t deepest = 64;
	for (const Variant &outer : within) {
		// Compared by identity, not by content: two different lists with equal items are no loop,
		// and comparing the contents of a list that holds itself might not end.
		if (within.size() >= deepest || UtilityFunctions::is_same(outer, value)) {
			return "...";
		}
	}
	within.push_back(value);
	const Array keys = has_keys ? Dictionary(value).keys() : Array();
	const Array members = has_keys ? Dictionary(value).values() : Array(value);
	PackedStringArray parts;
	for (int64_t i = 0; i < members.size(); i++) {
		// The pattern is for the values, not the keys: in "000" a table with gold at 5 reads
		// "gold: 005".
		parts.push_back((has_keys ? text_of(keys[i]) + ": " : String()) + members_shown_as(members[i], how, within));
	}
	// Taken off again on the way out, so a list that lies twice side by side in another is shown
	// both times. Only one that lies within itself gives "...".
	within.resize(within.size() - 1);
	return String(", ").join(parts);
}

String godot::shown_as(const Variant &value, const String &how) {
	switch (value.get_type()) {
		case Variant::DICTIONARY:
		case Variant::ARRAY: {
			LocalVector<Variant> within;
			return members_shown_as(value, how, within);
		}
		case Variant::VECTOR2:
		case Variant::VECTOR3: {
			if (how.is_empty()) {
				return said(value);
			}
			// as_vector3 gives a Vector2 a z of 0, which mustn't be shown: (1.5, 2) in "0.00" is
			// (1.50, 2.00).
			const int sides = value.get_type() == Variant::VECTOR2 ? 2 : 3;
			const Vector3 vector = as_vector3(value);
			PackedStringArray parts;
			for (int i = 0; i < sides; i++) {
				parts.push_back(number_shown_as(vector[i], how));
			}
			return "(" + String(", ").join(parts) + ")";
		}
		case Variant::INT:
		case Variant::FLOAT:
			return how.is_empty() ? text_of(value) : number_shown_as(value, how);
		default:
			return text_of(value);
	}
}

String godot::not_picked() {
	return "(pick one)";
}

String godot::stores_in_line(std::initializer_list<std::pair<StringName, String>> stores) {
	PackedStringArray parts;
	for (const auto &[variable, what] : stores) {
		// A store without a variable is left out, and with none left the text is empty.
		if (!variable.is_empty()) {
			parts.push_back(vformat("%s = %s", variable, what));
		}
	}
	return String(", ").join(parts);
}

NodePath godot::no_node() {
	return stand_in_path(nullptr);
}

String godot::name_in_line(const NodePath &path, const String &otherwise) {
	const int64_t count = path.get_name_count();
	if (count == 0) {
		return otherwise;
	}
	// Asked before the names in the path are read, since here the node behind the path is what
	// counts.
	if (is_stand_in(path)) {
		const Node *node = node_behind(path);
		return node ? String(node->get_name()) : String("an empty node variable");
	}
	// A path that ends in a real name is told by that name alone: "../../Door" is "Door".
	if (path.get_name(count - 1) != StringName("..")) {
		return path.get_name(count - 1);
	}
	int64_t ups = 0;
	for (int64_t i = 0; i < count; i++) {
		ups += path.get_name(i) == StringName("..");
	}
	// The first step up leads only to the node itself, so the count is one less than the steps:
	// "../.." is the parent, and four steps are "the node 3 up".
	switch (ups) {
		case 1:
			return "Self";
		case 2:
			return "Parent";
		case 3:
			return "Parent's parent";
		default:
			return vformat("the node %d up", ups - 1);
	}
}

String godot::property_in_line(const StringName &property) {
	// "position:x" becomes "Position X"; empty pieces between colons are dropped.
	PackedStringArray parts = String(property).split(":", false);
	for (String &part : parts) {
		part = part.capitalize();
	}
	return String(" ").join(parts);
}

// Cases of their own are for types that need "an" or are told under another type's name, as
// whole-number vectors are. The rest get "a" and the engine's name for the type.
String godot::kind_in_words(const Variant &value) {
	switch (value.get_type()) {
		case Variant::NIL:
			return "nothing";
		case Variant::INT:
			return "an int";
		case Variant::STRING_NAME:
			return "a String";
		case Variant::VECTOR2I:
			return "a Vector2";
		case Variant::VECTOR3I:
			return "a Vector3";
		case Variant::OBJECT:
			return as_node(value) ? "a Node" : "a Resource";
		case Variant::ARRAY:
			return "an Array";
		default:
			return "a " + Variant::get_type_name(value.get_type());
	}
}

String godot::no_place_words(const Node *p_node, const String &setting) {
	ERR_FAIL_NULL_V(p_node, String());
	return vformat(
			"%s is a %s, which has no place in the world, so it cannot stand for one. Pick a 2D or 3D node under %s",
			p_node->get_name(), p_node->get_class(), setting);
}
