#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <utility>

namespace godot {

class Node;

// What fills the holes of a text. A node stands for its name.
using Words = std::initializer_list<std::pair<const char *, Variant>>;
// "{item} is lost" with what the first list or the second has for "item".
String with_words(const char *text, Words words, Words more = {});
// A row of texts that stand in the order of a choice. Scripts may have set one that isn't there.
template <size_t N>
String line_for(int64_t choice, const char *const (&lines)[N], Words words, int64_t otherwise = N - 1) {
	return with_words(lines[choice >= 0 && choice < int64_t(N) ? choice : otherwise], words);
}

// How captions, warnings and texts on the screen put things into words, so that the same thing reads the same
// everywhere.

// As a caption has it: (1.5, 2), #ff0000 at 50% opacity.
String said(const Variant &value);
// With as few decimals as it needs.
String number(double value);
// As a player reads it: a node by its name, an item by the name it is shown with, a file by its own.
String text_of(const Variant &value);
// In a form such as "mm:ss", "mm:ss left", "h:mm:ss", "%" or "0.00". Only numbers have forms.
String shown_as(const Variant &value, const String &how);

// What stands where a choice is still empty: "(pick one)".
String not_picked();
// For a caption: name_or(to_variable, said(to)), or name_or(store_in).
inline String name_or(const String &name, const String &otherwise = not_picked()) {
	return name.is_empty() ? otherwise : name;
}
inline String amount_in_line(double typed_in, const StringName &variable) {
	return name_or(variable, number(typed_in));
}
// "spot = the point, up = the normal". Settings that name no variable are left out.
String stores_in_line(std::initializer_list<std::pair<StringName, String>> stores);
// Stands for a node variable that holds no node.
NodePath no_node();

// Paths start at the machine, whose parent is the node it works on: that one is "Self".
String name_in_line(const NodePath &path, const String &otherwise = "Self");
// After a verb: " Door". Nothing for an empty path.
inline String node_in_line(const NodePath &path) {
	return path.is_empty() ? String() : " " + name_in_line(path);
}
// For the end of a caption: " on Door". Nothing for an empty path.
inline String on_in_line(const NodePath &path) {
	return path.is_empty() ? String() : " on " + name_in_line(path);
}
// "modulate:a" is "Modulate A".
String property_in_line(const StringName &property);

// "a float", "a Node": for warnings.
String kind_in_words(const Variant &value);
// Part of a warning, without its full stop.
String no_place_words(const Node *node, const String &setting);

} // namespace godot
