/*
 * Holds the place of a scene in the tree and gathers the values set on it, until create_instance()
 * builds the scene, gives it those values and adds it beside or instead of the placeholder.
 */
#include <godot_cpp/classes/instance_placeholder.hpp>

#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

namespace godot {

void InstancePlaceholder::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_instance_path"), &InstancePlaceholder::get_instance_path);
	ClassDB::bind_method(D_METHOD("create_instance", "replace", "custom_scene"), &InstancePlaceholder::create_instance,
			DEFVAL(false), DEFVAL(Variant()));
}

bool InstancePlaceholder::_set(const StringName &p_name, const Variant &p_value) {
	// A repeated name overwrites the old value, so each name is kept once and in the order of its
	// first coming.
	for (std::pair<StringName, Variant> &value : stored) {
		if (value.first == p_name) {
			value.second = p_value;
			return true;
		}
	}
	stored.emplace_back(p_name, p_value);
	return true;
}

bool InstancePlaceholder::_get(const StringName &p_name, Variant &r_value) const {
	for (const std::pair<StringName, Variant> &value : stored) {
		if (value.first == p_name) {
			r_value = value.second;
			return true;
		}
	}
	return false;
}

void InstancePlaceholder::_get_property_list(List<PropertyInfo> *p_list) const {
	for (const std::pair<StringName, Variant> &value : stored) {
		p_list->push_back(PropertyInfo(
				value.second.get_type(), value.first, PROPERTY_HINT_NONE, String(), PROPERTY_USAGE_STORAGE));
	}
}

Node *InstancePlaceholder::create_instance(bool p_replace, const Ref<PackedScene> &p_custom_scene) {
	ERR_FAIL_COND_V(!is_inside_tree(), nullptr);
	Node *base = get_parent();
	const Ref<PackedScene> scene = p_custom_scene.is_valid()
			? p_custom_scene
			: Ref<PackedScene>(ResourceLoader::get_singleton()->load(instance_path, "PackedScene"));
	Node *instance = base && scene.is_valid() ? scene->instantiate() : nullptr;
	if (!instance) {
		return nullptr;
	}
	// Read before the placeholder leaves, while its place is still known.
	const int32_t index = get_index();
	instance->set_name(get_name());
	// Set before add_child(), so that the instance already has them when it enters the tree.
	for (const std::pair<StringName, Variant> &value : stored) {
		instance->set(value.first, value.second);
	}
	if (p_replace) {
		// Queued while still inside, so that its own tree takes it.
		queue_free();
		base->remove_child(this);
	}
	base->add_child(instance);
	base->move_child(instance, index);
	return instance;
}

} // namespace godot
