#include "file_places.hpp"

#include "base/name.hpp"
#include "machine/native_action.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>

using namespace godot;

String godot::path_of_picked(const String &picked) {
	if (!picked.begins_with("uid://")) {
		return picked;
	}
	const String path = ClassDBSingleton::get_singleton()->class_call_static(
			TW_NAME("ResourceUID"), TW_NAME("ensure_path"), picked);
	return path.is_empty() ? picked : path;
}

bool godot::is_whole_place(const String &named) {
	return named.contains("://") || named.is_absolute_path();
}

String godot::file_place(const String &named) {
	const String place = path_of_picked(named.strip_edges());
	return place.is_empty() || is_whole_place(place) ? place : "user://" + place;
}

static Variant file_where(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 1, String());
	return file_place(p_arguments[0]);
}

static const NativeHelperEntry file_where_entry("file_where", file_where);
