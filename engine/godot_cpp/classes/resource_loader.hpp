#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/templates/hash_set.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>

namespace godot {

class ResourceLoader : public Object {
	GDCLASS(ResourceLoader, Object)

	static ResourceLoader *singleton;

	// Who answers for which path. None is held: a resource that nobody uses is gone.
	HashMap<String, Resource *> loaded;
	// The files being read right now, each for the sake of the one before it.
	HashSet<String> loading;
	// What the files read so far said of themselves and of others.
	HashMap<String, String> path_by_uid;
	HashMap<String, String> uid_by_path;
	bool uids_read = false;

	Ref<Resource> load_file(const String &p_path, const String &p_type_hint, bool p_keep);
	void read_uids(const String &p_folder);

protected:
	static void _bind_methods();

public:
	enum CacheMode : int {
		CACHE_MODE_IGNORE = 0,
		CACHE_MODE_REUSE = 1,
	};

	static ResourceLoader *get_singleton() { return singleton; }

	Ref<Resource> load(const String &p_path, const String &p_type_hint = "", CacheMode p_cache_mode = CACHE_MODE_REUSE);
	bool exists(const String &p_path, const String &p_type_hint = "");
	bool has_cached(const String &p_path);
	PackedStringArray get_recognized_extensions_for_type(const String &p_type);

	// For resources, and for those who read and write them.
	Resource *find_loaded(const String &p_path) const;
	void remember(Resource *p_resource);
	// Only when it is the one that answers for its path: others may carry the same.
	void forget(Resource *p_resource);
	void remember_uid(const String &p_uid, const String &p_path);
	// Empty when no file said so.
	String get_uid(const String &p_path);
	// The full path under which a resource is known, whichever way it is named. Empty for a uid:// that no file has.
	String get_known_path(const String &p_path);

	ResourceLoader();
	~ResourceLoader() override;
};

} // namespace godot

VARIANT_ENUM_CAST(ResourceLoader::CacheMode);
