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
	enum SaverFlags {
		FLAG_NONE = 0,
		FLAG_CHANGE_PATH = 4,
	};

	static ResourceSaver *get_singleton() { return singleton; }

	// Without a path the resource goes back to the file it came from.
	Error save(const Ref<Resource> &p_resource, const String &p_path = "", BitField<SaverFlags> p_flags = FLAG_NONE);

	ResourceSaver();
	~ResourceSaver() override;
};

} // namespace godot

VARIANT_BITFIELD_CAST(ResourceSaver::SaverFlags);
