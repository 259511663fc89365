/*
 * Copies a resource by reading its stored properties and setting them on a new object of the same
 * class. copy, value and copy_of_list call one another until a value needs no copy, and share the
 * table of copies, so a resource met twice ends as one copy. With a scene set, deep no longer
 * decides which resources are copied.
 */
#include "resource_copier.hpp"

#include <core/containers.hpp>

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/dictionary.hpp>

namespace godot {

Ref<Resource> ResourceCopier::copy(const Ref<Resource> &p_resource) {
	if (const Ref<Resource> *known = copies.getptr(p_resource)) {
		return *known;
	}
	const Ref<Resource> made(Object::cast_to<Resource>(ClassDB::instantiate(p_resource->get_class())));
	ERR_FAIL_COND_V_MSG(made.is_null(), made, "Cannot make another " + p_resource->get_class() + ".");
	// Entered before the properties are walked: if A holds B and B holds A, the way back finds
	// this copy instead of starting again.
	copies[p_resource] = made;
	made->local_scene = scene ? ObjectID(scene->get_instance_id()) : ObjectID();

	// The script first, since its variables come with it.
	made->set_script(p_resource->get_script());
	List<PropertyInfo> properties;
	p_resource->get_property_list(&properties);
	for (const PropertyInfo &property : properties) {
		if ((property.usage & PROPERTY_USAGE_STORAGE) && property.name != SNAME("script")) {
			made->set(property.name, value(p_resource->get(property.name), property.usage));
		}
	}
	return made;
}

Variant ResourceCopier::copy_of_list(const Variant &p_value) {
	ERR_FAIL_COND_V_MSG(depth > 100, p_value, "Max recursion reached");
	depth++;
	Variant result;
	if (p_value.get_type() == Variant::ARRAY) {
		Array copied = Array(p_value).duplicate();
		for (int64_t i = 0; i < copied.size(); i++) {
			copied[i] = value(copied[i]);
		}
		result = copied;
	} else {
		const Dictionary original = p_value;
		Dictionary copied = original.duplicate();
		// A copied key can differ from its original, so the old entries must go or both would
		// remain.
		copied.clear();
		for (const KeyValue<Variant, Variant> &entry : original.entries()) {
			copied[value(entry.key)] = value(entry.value);
		}
		result = copied;
	}
	depth--;
	return result;
}

Variant ResourceCopier::value(const Variant &p_value, uint32_t p_usage) {
	const bool walks = deep || scene;
	switch (p_value.get_type()) {
		case Variant::OBJECT: {
			const Ref<Resource> resource = p_value;
			if (resource.is_null() || (p_usage & PROPERTY_USAGE_NEVER_DUPLICATE)) {
				return p_value;
			}
			const bool wanted = scene ? resource->is_local_to_scene() : deep && resource->is_built_in();
			return wanted || (p_usage & PROPERTY_USAGE_ALWAYS_DUPLICATE) ? Variant(copy(resource)) : p_value;
		}
		case Variant::ARRAY:
		case Variant::DICTIONARY:
			return walks ? copy_of_list(p_value) : p_value;
		default:
			return walks ? p_value.duplicate() : p_value;
	}
}

} // namespace godot
