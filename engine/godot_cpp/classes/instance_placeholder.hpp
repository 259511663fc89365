#pragma once

#include <godot_cpp/classes/node.hpp>

#include <utility>
#include <vector>

namespace godot {

class PackedScene;

// Stands where a scene will be once the game asks for it, and keeps what is to be set on it.
class InstancePlaceholder : public Node {
	GDCLASS(InstancePlaceholder, Node)

	String instance_path;
	std::vector<std::pair<StringName, Variant>> stored;

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_value) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;

public:
	void set_instance_path(const String &p_path) { instance_path = p_path; }
	String get_instance_path() const { return instance_path; }
	Node *create_instance(bool p_replace = false, const Ref<PackedScene> &p_custom_scene = Ref<PackedScene>());
};

} // namespace godot
