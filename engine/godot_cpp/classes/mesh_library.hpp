#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/packed_int32_array.hpp>

#include <map>

namespace godot {

// The pieces that a grid map is built of.
class MeshLibrary : public Resource {
	GDCLASS(MeshLibrary, Resource)

	// As they are saved: name, mesh, shapes and so on.
	std::map<int32_t, Dictionary> items;

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_value) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;

public:
	PackedInt32Array get_item_list() const;
	String get_item_name(int32_t p_id) const;
};

} // namespace godot
