#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/variant/typed_array.hpp>
#include <godot_cpp/variant/variant.hpp>

namespace godot {

class ProjectSettings : public Object {
	GDCLASS(ProjectSettings, Object)

	static ProjectSettings *singleton;

	HashMap<StringName, Variant> settings;
	bool change_untold = false;

	void define_defaults();
	Error load_project(const String &p_file);
	void tell_changed();

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_value) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;

public:
	static ProjectSettings *get_singleton() { return singleton; }

	bool has_setting(const String &p_name) const;
	void set_setting(const String &p_name, const Variant &p_value);
	Variant get_setting(const String &p_name, const Variant &p_default_value = Variant()) const;
	TypedArray<Dictionary> get_global_class_list();
	String localize_path(const String &p_path) const;
	String globalize_path(const String &p_path) const { return globalize(p_path); }

	// Makes the folder res://, and reads its `project.godot` when there is one.
	Error setup(const String &p_project_folder);
	// For any thread, also without an engine: the system's path of res:// and user://.
	static String globalize(const String &p_path);

	ProjectSettings();
	~ProjectSettings() override;
};

} // namespace godot
