/*
 * Writes a node's id into a path that can't be mistaken for a plain one-name path, and finds the
 * node again from it.
 */
#include "node_paths.hpp"

#include "name.hpp"
#include "words.hpp"

using namespace godot;

NodePath godot::stand_in_path(const Node *p_node) {
	const String no_node = TW_NAME("__no_node__");
	// Id 42 gives "__no_node__:42", with "42" as the subname. Null gives no subname, so
	// node_behind() returns null for it.
	return p_node ? NodePath(vformat("%s:%d", no_node, p_node->get_instance_id())) : NodePath(no_node);
}

bool godot::is_stand_in(const NodePath &p_path) {
	return p_path.get_name_count() == 1 && is_same(p_path.get_name(0), TW_NAME("__no_node__"));
}

Node *godot::node_behind(const NodePath &p_path) {
	const bool has_id = p_path.get_subname_count() == 1 && is_stand_in(p_path);
	return has_id ? node_by_id(String(p_path.get_subname(0)).to_int()) : nullptr;
}

String godot::path_in_words(const NodePath &p_path) {
	return is_stand_in(p_path) ? name_in_line(p_path) : String(p_path);
}
