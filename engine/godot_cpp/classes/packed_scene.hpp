/*
 * A resource around a scene state: pack() takes a node, instantiate() gives one back, and the
 * private pair passes the scene as a Dictionary.
 */
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/classes/scene_state.hpp>

namespace godot {

// Only pointers to it are used here, so the name is enough.
class Node;

class PackedScene : public Resource {
	GDCLASS(PackedScene, Resource)

	Ref<SceneState> state;

	void set_bundled_scene(const Dictionary &p_scene);
	Dictionary get_bundled_scene() const;

protected:
	static void _bind_methods();

public:
	enum GenEditState : int {
		GEN_EDIT_STATE_DISABLED = 0,
	};

	Error pack(Node *p_path);
	Node *instantiate(GenEditState p_edit_state = GEN_EDIT_STATE_DISABLED) const;
	bool can_instantiate() const;
	Ref<SceneState> get_state() const { return state; }

	PackedScene();
};

} // namespace godot

VARIANT_ENUM_CAST(PackedScene::GenEditState);
