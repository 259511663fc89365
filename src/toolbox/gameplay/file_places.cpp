#include "file_places.hpp"

#include "base/lasting.hpp"
#include "base/name.hpp"
#include "kind/helper_of.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/project_settings.hpp>

using namespace godot;

String godot::path_of_picked(const String &picked) {
	if (!picked.begins_with("uid://")) {
		return picked;
	}
	const String path = ClassDBSingleton::get_singleton()->class_call_static(
			TW_NAME("ResourceUID"), TW_NAME("ensure_path"), picked);
	// A uid without a path comes back as it was, not as an empty text.
	return path.is_empty() ? picked : path;
}

bool godot::is_whole_place(const String &named) {
	return named.contains("://") || named.is_absolute_path();
}

String godot::file_place(const String &named) {
	const String place = path_of_picked(named.strip_edges());
	return place.is_empty() || is_whole_place(place) ? place : "user://" + place;
}

bool godot::is_the_games_own(const String &place) {
	return place.begins_with("res://");
}

String godot::place_on_disk(const String &place) {
	const ProjectSettings *settings = ProjectSettings::get_singleton();
	const bool is_nowhere = is_the_games_own(place) && settings->globalize_path("res://").is_empty();
	return is_nowhere ? String() : settings->globalize_path(place);
}

bool godot::has_file(const String &place) {
	if (!is_the_games_own(place) || !place_on_disk(place).is_empty()) {
		return FileAccess::file_exists(place);
	}
	// Only an exported game's own files get here, and the folder's listing has to hold the exact
	// name.
	const String folder = place.get_base_dir();
	return DirAccess::dir_exists_absolute(folder) && DirAccess::get_files_at(folder).has(place.get_file());
}

bool godot::has_folder(const String &place) {
	if (!place.begins_with("user://")) {
		return DirAccess::dir_exists_absolute(place);
	}
	// It takes the engine ten times as long to make one that can be asked as to ask it.
	static Lasting<Ref<DirAccess>> saves;
	Ref<DirAccess> &folder = saves.get();
	if (folder.is_null()) {
		folder = DirAccess::open("user://");
	}
	return folder.is_valid() && folder->dir_exists(place);
}

static const NativeHelperEntry file_where_entry("file_where", helper_of<&file_place>);
