#include "file_places.hpp"

#include "machine/native_action.hpp"

using namespace godot;

String godot::file_place(const String &named) {
	const String place = named.strip_edges();
	const bool is_whole = place.is_empty() || place.contains("://") || place.is_absolute_path();
	return is_whole ? place : "user://" + place;
}

static Variant file_where(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 1, String());
	return file_place(p_arguments[0]);
}

static const NativeHelperEntry file_where_entry("file_where", file_where);
