#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/variant/typed_array.hpp>
#include <godot_cpp/variant/variant.hpp>

namespace godot {

class ProjectSettings : public Object {
	GDCLASS(ProjectSettings, Object)

	friend class ResourceRoom;

	static ProjectSettings *singleton;

	struct Setting {
		Variant value;
		Variant initial;
		int order = 0;
		bool has_initial = false;
	};

	HashMap<StringName, Setting> settings;
	int last_order = 0;
	bool change_told = false;
	// The folders behind res:// and user://, without a slash at the end.
	String project_folder;
	String user_folder;

	void define_defaults();
	void changed();
	void tell_change();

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
	void set_initial_value(const String &p_name, const Variant &p_value);
	TypedArray<Dictionary> get_global_class_list();
	String localize_path(const String &p_path) const;
	String globalize_path(const String &p_path) const;
};

} // namespace godot
