/*
 * Gives scripts a read-only view of a scene's SceneRecord: its nodes and their stored properties,
 * by index and without making a node. Each getter checks its index first and returns an empty
 * value after an error report.
 */
#include <godot_cpp/classes/scene_state.hpp>

#include <io/scene_record.hpp>

namespace godot {

void SceneState::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_node_count"), &SceneState::get_node_count);
	ClassDB::bind_method(D_METHOD("get_node_type", "idx"), &SceneState::get_node_type);
	ClassDB::bind_method(D_METHOD("get_node_name", "idx"), &SceneState::get_node_name);
	ClassDB::bind_method(D_METHOD("get_node_property_count", "idx"), &SceneState::get_node_property_count);
	ClassDB::bind_method(D_METHOD("get_node_property_name", "idx", "prop_idx"), &SceneState::get_node_property_name);
	ClassDB::bind_method(D_METHOD("get_node_property_value", "idx", "prop_idx"), &SceneState::get_node_property_value);
}

int32_t SceneState::get_node_count() const {
	return int32_t(record->entries.size());
}

StringName SceneState::get_node_type(int32_t p_idx) const {
	ERR_FAIL_INDEX_V(p_idx, get_node_count(), StringName());
	return record->entries[p_idx].type;
}

StringName SceneState::get_node_name(int32_t p_idx) const {
	ERR_FAIL_INDEX_V(p_idx, get_node_count(), StringName());
	return record->entries[p_idx].name;
}

int32_t SceneState::get_node_property_count(int32_t p_idx) const {
	ERR_FAIL_INDEX_V(p_idx, get_node_count(), 0);
	return int32_t(record->entries[p_idx].properties.size());
}

StringName SceneState::get_node_property_name(int32_t p_idx, int32_t p_prop_idx) const {
	// This one check covers both indices. A bad p_idx makes get_node_property_count return 0, no
	// p_prop_idx fits into 0, and so entries[p_idx] is never reached.
	ERR_FAIL_INDEX_V(p_prop_idx, get_node_property_count(p_idx), StringName());
	return record->entries[p_idx].properties[p_prop_idx].name;
}

Variant SceneState::get_node_property_value(int32_t p_idx, int32_t p_prop_idx) const {
	ERR_FAIL_INDEX_V(p_prop_idx, get_node_property_count(p_idx), Variant());
	return record->entries[p_idx].properties[p_prop_idx].value;
}

// The record exists from the start, so the getters need no null check; a new state simply counts 0
// nodes.
SceneState::SceneState() : record(std::make_unique<SceneRecord>()) {}

// Defined here because deleting the record needs the full type of SceneRecord.
SceneState::~SceneState() = default;

} // namespace godot
