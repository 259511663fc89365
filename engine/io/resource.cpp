/*
 * Gives a resource its path, name and scene ID, and keeps the table of loaded resources in
 * ResourceLoader in step with the path. set_path leaves the table under the old path and enters it
 * under the new one, and the destructor leaves it for good, so the plain pointers in the table do
 * not outlive what they point to. Copying is handed to ResourceCopier, which reads the property
 * flags bound here.
 */
#include <godot_cpp/classes/resource.hpp>

#include <io/resource_copier.hpp>

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

#include <random>

namespace godot {

void Resource::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_path", "path"), &Resource::set_path);
	ClassDB::bind_method(D_METHOD("take_over_path", "path"), &Resource::take_over_path);
	ClassDB::bind_method(D_METHOD("get_path"), &Resource::get_path);
	ClassDB::bind_method(D_METHOD("set_path_cache", "path"), &Resource::set_path_cache);
	ClassDB::bind_method(D_METHOD("is_built_in"), &Resource::is_built_in);
	ClassDB::bind_method(D_METHOD("set_name", "name"), &Resource::set_name);
	ClassDB::bind_method(D_METHOD("get_name"), &Resource::get_name);
	ClassDB::bind_method(D_METHOD("get_rid"), &Resource::get_rid);
	ClassDB::bind_method(D_METHOD("set_local_to_scene", "enable"), &Resource::set_local_to_scene);
	ClassDB::bind_method(D_METHOD("is_local_to_scene"), &Resource::is_local_to_scene);
	ClassDB::bind_method(D_METHOD("get_local_scene"), &Resource::get_local_scene);
	ClassDB::bind_method(D_METHOD("setup_local_to_scene"), &Resource::setup_local_to_scene);
	ClassDB::bind_method(D_METHOD("set_id_for_path", "path", "id"), &Resource::set_id_for_path);
	ClassDB::bind_method(D_METHOD("get_id_for_path", "path"), &Resource::get_id_for_path);
	ClassDB::bind_static_method("Resource", D_METHOD("generate_scene_unique_id"), &Resource::generate_scene_unique_id);
	ClassDB::bind_method(D_METHOD("set_scene_unique_id", "id"), &Resource::set_scene_unique_id);
	ClassDB::bind_method(D_METHOD("get_scene_unique_id"), &Resource::get_scene_unique_id);
	ClassDB::bind_method(D_METHOD("emit_changed"), &Resource::emit_changed);
	ClassDB::bind_method(D_METHOD("duplicate", "deep"), &Resource::duplicate, DEFVAL(false));

	ADD_SIGNAL(MethodInfo("changed"));
	ADD_SIGNAL(MethodInfo("setup_local_to_scene_requested"));

	ADD_GROUP("Resource", "resource_");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "resource_local_to_scene"), "set_local_to_scene", "is_local_to_scene");
	// Not stored, so ResourceCopier passes it over. A copy that was given the path would find the
	// original there and fail in set_path.
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "resource_path", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_EDITOR),
			"set_path", "get_path");
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "resource_name"), "set_name", "get_name");
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "resource_scene_unique_id", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_scene_unique_id", "get_scene_unique_id");
}

void Resource::set_path(const String &p_path) {
	if (path_cache == p_path) {
		return;
	}
	ResourceLoader *loader = ResourceLoader::get_singleton();
	// Comes before path_cache changes, since the loader looks the entry up by the current path. If
	// the new path is taken, the resource is left with no path at all.
	loader->forget(this);
	path_cache = String();
	ERR_FAIL_COND_MSG(loader->find_loaded(p_path),
			vformat("Another resource is loaded from path '%s' (possible cyclic resource inclusion).", p_path));
	path_cache = p_path;
	loader->remember(this);
}

// The holder is emptied of its path first, because set_path refuses a path that another resource
// holds. If this resource is the holder already, set_path returns at once.
void Resource::take_over_path(const String &p_path) {
	Resource *holder = ResourceLoader::get_singleton()->find_loaded(p_path);
	if (holder && holder != this) {
		holder->set_path(String());
	}
	set_path(p_path);
}

bool Resource::is_built_in() const {
	return path_cache.is_empty() || path_cache.contains("::") || path_cache.begins_with("local://");
}

void Resource::set_name(const String &p_name) {
	name = p_name;
	emit_changed();
}

Node *Resource::get_local_scene() const {
	// The scene is kept by its ID and looked up on each call, so a node that has been freed gives
	// null here.
	return Object::cast_to<Node>(ObjectDB::get_instance(local_scene));
}

void Resource::setup_local_to_scene() {
	emit_signal("setup_local_to_scene_requested");
	Variant nothing;
	if (!call_script("_setup_local_to_scene", nothing)) {
		_setup_local_to_scene();
	}
}

String Resource::get_id_for_path(const String &p_path) const {
	const String *id = ids_in_files.getptr(p_path);
	return id ? *id : String();
}

String Resource::generate_scene_unique_id() {
	// Not the game's own generator: a save must not change what the game draws next.
	static thread_local std::minstd_rand random(std::random_device{}());
	const char letters[] = "abcdefghijklmnopqrstuvwxy012345678";
	String id;
	for (int i = 0; i < 5; i++) {
		// The minus one leaves out the closing zero of the string, so 34 characters remain. Five
		// of them make 34^5, about 45 million names: repeats are possible, and nothing here checks
		// for them.
		id += char32_t(letters[random() % (sizeof(letters) - 1)]);
	}
	return id;
}

// A refused ID leaves the old one in place; an empty one clears it.
void Resource::set_scene_unique_id(const String &p_id) {
	// A digit may come first, as in the names that are made up.
	ERR_FAIL_COND_MSG(!p_id.is_empty() && !("_" + p_id).is_valid_ascii_identifier(),
			"The scene unique ID must contain only letters, numbers, and underscores.");
	scene_unique_id = p_id;
}

void Resource::emit_changed() {
	emit_signal("changed");
}

Ref<Resource> Resource::duplicate(bool p_deep) const {
	ResourceCopier copier;
	copier.deep = p_deep;
	return copier.copy(Ref<Resource>(const_cast<Resource *>(this)));
}

Resource::~Resource() {
	// What is let go after the engine's end is in nobody's way any more.
	if (ResourceLoader *loader = ResourceLoader::get_singleton()) {
		loader->forget(this);
	}
}

} // namespace godot
