#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/templates/hash_map.hpp>

namespace godot {

// Copies a resource and, where asked, what it holds. Each resource is copied once and the copy is used
// wherever the original was.
struct ResourceCopier {
	// Also copies what is held in arrays and dictionaries, and the resources without a file of their own.
	bool deep = false;
	// Copies the resources that are local to a scene, and only those, for this scene.
	Node *scene = nullptr;

	// In the order in which they were made.
	HashMap<Ref<Resource>, Ref<Resource>> copies;

	Ref<Resource> copy(const Ref<Resource> &p_resource);
	// A value of a property with this usage: the same, or a copy.
	Variant value(const Variant &p_value, uint32_t p_usage = 0);

private:
	// How many lists and dictionaries the value lies in.
	int depth = 0;
	Variant copy_of_list(const Variant &p_value);
};

} // namespace godot
