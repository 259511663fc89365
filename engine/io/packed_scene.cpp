/*
 * Offers a scene resource to scripts and hands the work to the record inside its state object:
 * packing a node tree, building nodes from it, and swapping its content as a dictionary. That
 * dictionary is also the property _bundled, so setting the property replaces the record's bundle.
 */
#include <godot_cpp/classes/packed_scene.hpp>

#include <io/scene_record.hpp>

#include <godot_cpp/classes/node.hpp>

namespace godot {

void PackedScene::_bind_methods() {
	ClassDB::bind_method(D_METHOD("pack", "path"), &PackedScene::pack);
	ClassDB::bind_method(D_METHOD("instantiate", "edit_state"), &PackedScene::instantiate, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("can_instantiate"), &PackedScene::can_instantiate);
	ClassDB::bind_method(D_METHOD("get_state"), &PackedScene::get_state);
	ClassDB::bind_method(D_METHOD("_set_bundled_scene", "scene"), &PackedScene::set_bundled_scene);
	ClassDB::bind_method(D_METHOD("_get_bundled_scene"), &PackedScene::get_bundled_scene);

	ADD_PROPERTY(PropertyInfo(Variant::DICTIONARY, "_bundled"), "_set_bundled_scene", "_get_bundled_scene");

	BIND_ENUM_CONSTANT(GEN_EDIT_STATE_DISABLED);
}

void PackedScene::set_bundled_scene(const Dictionary &p_scene) {
	state->get_record().set_bundle(p_scene);
}

Dictionary PackedScene::get_bundled_scene() const {
	return state->get_record().get_bundle();
}

Error PackedScene::pack(Node *p_path) {
	ERR_FAIL_NULL_V(p_path, ERR_INVALID_PARAMETER);
	return state->get_record().pack(p_path);
}

Node *PackedScene::instantiate(GenEditState p_edit_state) const {
	Node *root = state->get_record().instantiate(get_path());
	if (root) {
		// A built-in scene has no file of its own to name. The path is set before the
		// notification, so handlers can already read it.
		if (!is_built_in()) {
			root->set_scene_file_path(get_path());
		}
		root->notification(Node::NOTIFICATION_SCENE_INSTANTIATED);
	}
	return root;
}

bool PackedScene::can_instantiate() const {
	return !state->get_record().entries.empty();
}

PackedScene::PackedScene() {
	// Methods here use state without a null check, so it must exist from the start.
	state.instantiate();
}

} // namespace godot
