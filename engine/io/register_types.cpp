/*
 * Registers the classes that deal with resources, scenes and files, then builds the singletons
 * that work on them. Registration stands first, so the classes are known by the time a singleton
 * exists. Shutdown goes through the singletons backwards: ProjectSettings is built first and freed
 * last, because ResourceLoader and ResourceSaver turn paths into project paths through it.
 */
#include "register_types.hpp"

#include <os/singleton.hpp>

#include <godot_cpp/classes/config_file.hpp>
#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/json.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_saver.hpp>
#include <godot_cpp/classes/resource_uid.hpp>
#include <godot_cpp/classes/translation_server.hpp>

namespace godot {

void register_resource_types() {
	GDREGISTER_CLASS(Resource);
	GDREGISTER_CLASS(SceneState);
	GDREGISTER_CLASS(PackedScene);
	GDREGISTER_CLASS(Image);
	GDREGISTER_CLASS(FileAccess);
	GDREGISTER_CLASS(DirAccess);
	GDREGISTER_CLASS(ConfigFile);
	GDREGISTER_CLASS(JSON);
	GDREGISTER_CLASS(Translation);
	make_singleton<ProjectSettings>();
	make_singleton<ResourceLoader>();
	make_singleton<ResourceSaver>();
	make_singleton<ResourceUID>();
	make_singleton<TranslationServer>();
}

void unregister_resource_types() {
	free_singleton<TranslationServer>();
	free_singleton<ResourceUID>();
	free_singleton<ResourceSaver>();
	free_singleton<ResourceLoader>();
	free_singleton<ProjectSettings>();
}

} // namespace godot
