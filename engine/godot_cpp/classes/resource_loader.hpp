#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>

namespace godot {

class ResourceLoader : public Object {
	GDCLASS(ResourceLoader, Object)

	static ResourceLoader *singleton;

protected:
	static void _bind_methods();

public:
	enum CacheMode {
		CACHE_MODE_IGNORE = 0,
		CACHE_MODE_REUSE = 1,
		CACHE_MODE_REPLACE = 2,
		CACHE_MODE_IGNORE_DEEP = 3,
		CACHE_MODE_REPLACE_DEEP = 4,
	};

	static ResourceLoader *get_singleton() { return singleton; }

	Ref<Resource> load(
			const String &p_path, const String &p_type_hint = "", CacheMode p_cache_mode = CACHE_MODE_REUSE);
	bool exists(const String &p_path, const String &p_type_hint = "");
	bool has_cached(const String &p_path);
	PackedStringArray get_recognized_extensions_for_type(const String &p_type);

	ResourceLoader();
	~ResourceLoader() override;
};

} // namespace godot

VARIANT_ENUM_CAST(ResourceLoader::CacheMode);
