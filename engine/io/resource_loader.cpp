#include <godot_cpp/classes/resource_loader.hpp>

#include <io/text_resource.hpp>
#include <script/cpp_script.hpp>

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/video_stream.hpp>

namespace godot {

ResourceLoader *ResourceLoader::singleton = nullptr;

void ResourceLoader::_bind_methods() {
	ClassDB::bind_method(D_METHOD("load", "path", "type_hint", "cache_mode"), &ResourceLoader::load, DEFVAL(""),
			DEFVAL(CACHE_MODE_REUSE));
	ClassDB::bind_method(D_METHOD("exists", "path", "type_hint"), &ResourceLoader::exists, DEFVAL(""));
	ClassDB::bind_method(D_METHOD("has_cached", "path"), &ResourceLoader::has_cached);
	ClassDB::bind_method(D_METHOD("get_recognized_extensions_for_type", "type"),
			&ResourceLoader::get_recognized_extensions_for_type);

	BIND_ENUM_CONSTANT(CACHE_MODE_IGNORE);
	BIND_ENUM_CONSTANT(CACHE_MODE_REUSE);
}

Ref<Resource> ResourceLoader::load(const String &p_path, const String &p_type_hint, CacheMode p_cache_mode) {
	const String path = get_known_path(p_path);
	ERR_FAIL_COND_V_MSG(path.is_empty(), Ref<Resource>(), vformat("Resource file not found: '%s'.", p_path));
	const bool keep = p_cache_mode != CACHE_MODE_IGNORE;
	if (Resource *known = keep ? find_loaded(path) : nullptr) {
		return Ref<Resource>(known);
	}
	// A path still in this set means that its file led back to itself, as when a.tscn holds b.tres
	// and b.tres holds a.tscn. Failing here ends what would otherwise be endless recursion.
	ERR_FAIL_COND_V_MSG(loading.has(path), Ref<Resource>(),
			vformat("Another resource is loaded from path '%s' (possible cyclic resource inclusion).", path));
	loading.insert(path);
	const Ref<Resource> resource = load_file(path, p_type_hint, keep);
	loading.erase(path);
	if (resource.is_valid() && keep) {
		// This also enters the resource in the table. With the cache ignored that is left out, as
		// set_path would fail where another resource already holds the path.
		resource->set_path(path);
	} else if (resource.is_valid()) {
		resource->set_path_cache(path);
	}
	return resource;
}

Ref<Resource> ResourceLoader::load_file(const String &p_path, const String &p_type_hint, bool p_keep) {
	// Asked before the check for a file, so a script that Scripts knows needs no file at this
	// path.
	if (Scripts::exists(p_path)) {
		return Scripts::load(p_path);
	}
	const String expected = p_type_hint.is_empty() ? String("unknown") : p_type_hint;
	ERR_FAIL_COND_V_MSG(!FileAccess::file_exists(p_path), Ref<Resource>(),
			vformat("Resource file not found: %s (expected type: %s)", p_path, expected));
	const String extension = p_path.get_extension().to_lower();
	if (extension == "ogv") {
		const Ref<VideoStream> video = memnew(VideoStream);
		video->set_file(p_path);
		return video;
	}
	ERR_FAIL_COND_V_MSG(extension != "tscn" && extension != "tres", Ref<Resource>(),
			vformat("No loader found for resource: %s (expected type: %s). Without the engine itself, only .tscn and .tres "
					"files are read.",
					p_path, expected));
	const Ref<Resource> resource = TextResource::read(p_path, p_keep);
	ERR_FAIL_COND_V_MSG(resource.is_null(), resource, vformat("Failed loading resource: %s.", p_path));
	return resource;
}

bool ResourceLoader::exists(const String &p_path, const String &p_type_hint) {
	const String path = get_known_path(p_path);
	if (path.is_empty()) {
		return false;
	}
	const bool is_known_kind = get_recognized_extensions_for_type(p_type_hint).has(path.get_extension().to_lower());
	// A picture or a sound leaves this beside it, and in an exported game nothing else under its own name.
	const bool is_imported = p_type_hint.is_empty() && FileAccess::file_exists(path + ".import");
	return find_loaded(path) || is_imported ||
			(is_known_kind && (Scripts::exists(path) || FileAccess::file_exists(path)));
}

bool ResourceLoader::has_cached(const String &p_path) {
	return find_loaded(get_known_path(p_path)) != nullptr;
}

PackedStringArray ResourceLoader::get_recognized_extensions_for_type(const String &p_type) {
	PackedStringArray extensions;
	const bool any = p_type.is_empty();
	// Asks whether a PackedScene could stand where p_type is wanted: 'Resource' lets tscn in,
	// 'Texture2D' does not.
	if (any || ClassDB::is_parent_class("PackedScene", p_type)) {
		extensions.push_back("tscn");
	}
	if (p_type != "PackedScene") {
		extensions.push_back("tres");
	}
	if (any || ClassDB::is_parent_class("GDScript", p_type)) {
		extensions.push_back("gd");
	}
	return extensions;
}

// The table does not own what it holds; a resource takes itself out when it is destroyed. An empty
// path finds nothing, so resources without a path do not meet each other here.
Resource *ResourceLoader::find_loaded(const String &p_path) const {
	Resource *const *found = p_path.is_empty() ? nullptr : loaded.getptr(p_path);
	return found ? *found : nullptr;
}

void ResourceLoader::remember(Resource *p_resource) {
	if (!p_resource->get_path().is_empty()) {
		loaded[p_resource->get_path()] = p_resource;
	}
}

void ResourceLoader::forget(Resource *p_resource) {
	// Compared by pointer, because a resource loaded past the cache can have the same path as the
	// one in the table, and erasing by path alone would drop the wrong one.
	if (find_loaded(p_resource->get_path()) == p_resource) {
		loaded.erase(p_resource->get_path());
	}
}

void ResourceLoader::remember_uid(const String &p_uid, const String &p_path) {
	if (!p_uid.begins_with("uid://") || p_uid == "uid://<invalid>") {
		return;
	}
	uid_by_path[p_path] = p_uid;
	// A copy of a file has the same one: the first that was seen keeps it.
	if (!path_by_uid.has(p_uid)) {
		path_by_uid[p_uid] = p_path;
	}
}

String ResourceLoader::get_uid(const String &p_path) {
	if (const String *known = uid_by_path.getptr(p_path)) {
		return *known;
	}
	const String extension = p_path.get_extension();
	// Other files keep it in one beside them.
	const String uid = extension == "tscn" || extension == "tres"
			? TextResource::read_uid(p_path)
			: FileAccess::get_file_as_string(p_path + ".uid").strip_edges();
	// An empty or invalid uid is not remembered, so such a file is read again at the next call.
	remember_uid(uid, p_path);
	return uid;
}

// Every file of the project says by itself what it is called.
void ResourceLoader::read_uids(const String &p_folder) {
	if (FileAccess::file_exists(p_folder.path_join(".gdignore"))) {
		return;
	}
	for (const String &name : DirAccess::get_files_at(p_folder)) {
		const String extension = name.get_extension();
		if (extension == "tscn" || extension == "tres") {
			get_uid(p_folder.path_join(name));
		} else if (extension == "uid") {
			// get_uid puts the ending back: 'player.gd.uid' is asked for as 'player.gd'.
			get_uid(p_folder.path_join(name.get_basename()));
		}
	}
	for (const String &name : DirAccess::get_directories_at(p_folder)) {
		read_uids(p_folder.path_join(name));
	}
}

String ResourceLoader::get_known_path(const String &p_path) {
	if (p_path.begins_with("uid://")) {
		if (!path_by_uid.has(p_path) && !uids_read) {
			// The walk happens at most once for a loader; a file added later is found by its uid
			// after get_uid or remember_uid has seen it.
			uids_read = true;
			read_uids("res://");
		}
		const String *path = path_by_uid.getptr(p_path);
		return path ? *path : String();
	}
	if (p_path.is_relative_path() && !p_path.is_empty()) {
		return ("res://" + p_path).simplify_path();
	}
	return ProjectSettings::get_singleton()->localize_path(p_path);
}

ResourceLoader::ResourceLoader() {
	singleton = this;
}

ResourceLoader::~ResourceLoader() {
	singleton = nullptr;
}

} // namespace godot
