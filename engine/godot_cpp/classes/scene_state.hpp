#pragma once

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/node_path.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>

#include <memory>

namespace godot {

class PackedScene;
struct SceneRecord;

// What a scene file says, node by node. The record itself is for the engine's own use (`io/scene_record.hpp`).
class SceneState : public RefCounted {
	GDCLASS(SceneState, RefCounted)

	std::unique_ptr<SceneRecord> record;

protected:
	static void _bind_methods();

public:
	SceneRecord &get_record() const { return *record; }

	int32_t get_node_count() const;
	StringName get_node_type(int32_t p_idx) const;
	StringName get_node_name(int32_t p_idx) const;
	int32_t get_node_property_count(int32_t p_idx) const;
	StringName get_node_property_name(int32_t p_idx, int32_t p_prop_idx) const;
	Variant get_node_property_value(int32_t p_idx, int32_t p_prop_idx) const;

	SceneState();
	~SceneState() override;
};

} // namespace godot
