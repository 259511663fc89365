/*
 * Makes a living node of a scene's text, which goes to a newly numbered file, through the loader
 * and under the root of the running tree.
 */
#pragma once

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

namespace test {

inline godot::SceneTree *running_tree() {
	return godot::Object::cast_to<godot::SceneTree>(godot::Engine::get_singleton()->get_main_loop());
}

// Plays a scene that is given as the text of its file.
inline godot::Node *play_text(const godot::String &p_text) {
	static int count = 0;
	const godot::String path = godot::vformat("user://played_%d.tscn", count++);
	// Nothing but this statement holds the file, so it is closed, and its text written out, before
	// the loader reads it.
	godot::FileAccess::open(path, godot::FileAccess::WRITE)->store_string(p_text);
	const godot::Ref<godot::PackedScene> scene = godot::ResourceLoader::get_singleton()->load(path);
	godot::Node *node = scene->instantiate();
	running_tree()->get_root()->add_child(node);
	return node;
}

} // namespace test
