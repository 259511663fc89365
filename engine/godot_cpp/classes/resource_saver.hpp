#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/classes/resource.hpp>

namespace godot {

class ResourceSaver : public Object {
	GDCLASS(ResourceSaver, Object)

	static ResourceSaver *singleton;

protected:
	static void _bind_methods();

public:
	static ResourceSaver *get_singleton() { return singleton; }

	// Without a path the resource goes back to the file it came from.
	Error save(const Ref<Resource> &p_resource, const String &p_path = "");

	ResourceSaver();
	~ResourceSaver() override;
};

} // namespace godot
