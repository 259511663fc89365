#include "warning.hpp"

#include "base/values.hpp"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

static String in_words(const Variant &value) {
	const Node *node = Object::cast_to<Node>(object_in(value));
	return node ? String(node->get_name()) : holds_nothing(value) ? String() : UtilityFunctions::str(value);
}

static String word_for(const String &name, const Node *machine, const Words &words) {
	if (name == "machine") {
		return in_words(machine);
	}
	for (const std::pair<const char *, Variant> &word : words) {
		if (name == word.first) {
			return in_words(word.second);
		}
	}
	return "{" + name + "}";
}

String godot::filled(const Warning &warning, const Node *machine, Words words) {
	// Not String::format: a name may hold braces of its own.
	PackedStringArray parts = String::utf8(warning.text).split("{");
	String text = parts[0];
	for (int64_t i = 1; i < parts.size(); i++) {
		const int64_t end = parts[i].find("}");
		text += word_for(parts[i].substr(0, end), machine, words) + parts[i].substr(end + 1);
	}
	return text;
}

void godot::report_warning(const Warning &warning, Node *machine, int64_t slot, Words words) {
	const String text = filled(warning, machine, words);
	if (warning.told == Told::EVERY_TIME) {
		warn(text);
	} else {
		warn_once(machine, slot, text);
	}
}

void godot::report_warning(const Warning &warning, Node *machine, const String &key, Words words) {
	warn_once_for(machine, key, filled(warning, machine, words));
}
