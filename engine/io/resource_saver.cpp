/*
 * Writes a resource to a text file. save takes the given path or, if that is empty, the resource's
 * own, brings it to project form and hands both to TextResource::write.
 */
#include <godot_cpp/classes/resource_saver.hpp>

#include <io/text_resource.hpp>

#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/project_settings.hpp>

namespace godot {

ResourceSaver *ResourceSaver::singleton = nullptr;

void ResourceSaver::_bind_methods() {
	ClassDB::bind_method(D_METHOD("save", "resource", "path"), &ResourceSaver::save, DEFVAL(""));
}

Error ResourceSaver::save(const Ref<Resource> &p_resource, const String &p_path) {
	ERR_FAIL_COND_V_MSG(
			p_resource.is_null(), ERR_INVALID_PARAMETER, vformat("Can't save empty resource to path '%s'.", p_path));
	const String path =
			ProjectSettings::get_singleton()->localize_path(p_path.is_empty() ? p_resource->get_path() : p_path);
	ERR_FAIL_COND_V_MSG(path.is_empty(), ERR_INVALID_PARAMETER,
			"Can't save resource to empty path. Provide non-empty path or a Resource with non-empty resource_path.");
	const bool is_scene = Object::cast_to<PackedScene>(p_resource.ptr());
	// A scene goes to .tscn and anything else to .tres; other pairs, such as a PackedScene with
	// 'a.tres', are refused without a message.
	if (path.get_extension().to_lower() != (is_scene ? "tscn" : "tres")) {
		return ERR_FILE_UNRECOGNIZED;
	}
	return TextResource::write(p_resource, path);
}

ResourceSaver::ResourceSaver() {
	singleton = this;
}

ResourceSaver::~ResourceSaver() {
	singleton = nullptr;
}

} // namespace godot
