#pragma once

#include "base/name.hpp"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/array.hpp>

namespace godot {

// What is kept on a node from frame to frame, to be changed in place. One of another length is made anew.
inline Array record_on(Node &node, const StringName &key, int64_t size) {
	const Variant held = node.get_meta(key, false);
	Array record = held.get_type() == Variant::ARRAY ? Array(held) : Array();
	if (record.size() != size) {
		record = Array();
		record.resize(size);
		node.set_meta(key, record);
	}
	return record;
}

} // namespace godot
