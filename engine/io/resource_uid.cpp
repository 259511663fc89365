#include <godot_cpp/classes/resource_uid.hpp>

#include <godot_cpp/classes/resource_loader.hpp>

namespace godot {

ResourceUID *ResourceUID::singleton = nullptr;

int64_t ResourceUID::text_to_id(const String &p_text_id) const {
	// Text without the prefix gives -1; if that is passed to add_id, remember_uid drops the text.
	const int64_t id = p_text_id.begins_with("uid://") ? int64_t(p_text_id.hash()) : -1;
	texts[id] = p_text_id;
	return id;
}

void ResourceUID::add_id(int64_t p_id, const String &p_path) {
	ERR_FAIL_COND(!texts.has(p_id));
	ResourceLoader::get_singleton()->remember_uid(texts[p_id], p_path);
}

String ResourceUID::ensure_path(const String &p_path_or_uid) {
	if (!p_path_or_uid.begins_with("uid://")) {
		return p_path_or_uid;
	}
	const String path = ResourceLoader::get_singleton()->get_known_path(p_path_or_uid);
	ERR_FAIL_COND_V_MSG(path.is_empty(), path, vformat("Unrecognized UID: \"%s\".", p_path_or_uid));
	return path;
}

void ResourceUID::_bind_methods() {
	ClassDB::bind_method(D_METHOD("text_to_id", "text_id"), &ResourceUID::text_to_id);
	ClassDB::bind_method(D_METHOD("add_id", "id", "path"), &ResourceUID::add_id);
	ClassDB::bind_static_method("ResourceUID", D_METHOD("ensure_path", "path_or_uid"), &ResourceUID::ensure_path);
}

} // namespace godot
