#pragma once

#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/templates/hash_map.hpp>

namespace godot {

// The names under which files are known wherever they are moved: "uid://..." in texts, a number here.
class ResourceUID : public Object {
	GDCLASS(ResourceUID, Object)

	static ResourceUID *singleton;

	// Those that somebody asked about.
	mutable HashMap<int64_t, String> texts;

protected:
	static void _bind_methods();

public:
	static ResourceUID *get_singleton() { return singleton; }

	int64_t text_to_id(const String &p_text_id) const;
	void add_id(int64_t p_id, const String &p_path);
	static String ensure_path(const String &p_path_or_uid);

	ResourceUID() { singleton = this; }
	~ResourceUID() override { singleton = nullptr; }
};

} // namespace godot
