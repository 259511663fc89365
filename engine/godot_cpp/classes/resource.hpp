#pragma once

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/variant/rid.hpp>
#include <godot_cpp/variant/string.hpp>
#include <godot_cpp/variant/variant.hpp>

namespace godot {

class Node;

class Resource : public RefCounted {
	GDCLASS(Resource, RefCounted)

	friend struct ResourceCopier;

	String name;
	String path_cache;
	String scene_unique_id;
	// By which name each file that refers to it did so, so that it keeps that name when the file is saved again.
	HashMap<String, String> ids_in_files;
	ObjectID local_scene;
	bool local_to_scene = false;

protected:
	static void _bind_methods();

public:
	void set_path(const String &p_path);
	// Takes the path even when another resource holds it: that one is left without a path.
	void take_over_path(const String &p_path);
	String get_path() const { return path_cache; }
	// The path alone: the cache of loaded resources doesn't learn of it.
	void set_path_cache(const String &p_path) { path_cache = p_path; }
	// Saved inside another file, or not saved at all.
	bool is_built_in() const;

	void set_name(const String &p_name);
	String get_name() const { return name; }

	void set_local_to_scene(bool p_enable) { local_to_scene = p_enable; }
	bool is_local_to_scene() const { return local_to_scene; }
	Node *get_local_scene() const;
	virtual void _setup_local_to_scene() {}
	void setup_local_to_scene();

	void set_id_for_path(const String &p_path, const String &p_id) { ids_in_files[p_path] = p_id; }
	String get_id_for_path(const String &p_path) const;
	static String generate_scene_unique_id();
	void set_scene_unique_id(const String &p_id);
	String get_scene_unique_id() const { return scene_unique_id; }

	virtual RID get_rid() const { return RID(); }
	void emit_changed();
	Ref<Resource> duplicate(bool p_deep = false) const;

	Resource() = default;
	~Resource() override;
};

} // namespace godot
