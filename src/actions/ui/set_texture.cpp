/*
 * Puts a texture on a node in one go. show_picture looks the node up through the work, tries the
 * setter of a TextureButton, then a property called texture, and hands everything else to
 * _warn_picture. The description at the end ties that function and the two settings to the action.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/properties.hpp"

#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/classes/texture_button.hpp>

using namespace godot;

// In the order of the texts in _warn_picture, which gets one of these as which.
enum { SHOWS_NO_PICTURE, NO_NODE };

class TWSetTextureAction : public TWMachineAction {
	TW_KIND(TWSetTextureAction, TWMachineAction,
			"Show another picture on a sprite, a TextureRect or a TextureButton, such as a portrait, an open chest or an empty heart.")

	NodePath node_path;
	Ref<Texture2D> picture;

	String summary_default() const override {
		const String what = picture.is_null() ? String("no picture")
											  : name_or(picture->get_path().get_file().get_basename(), "a picture");
		return vformat("Show %s%s", what, on_in_line(node_path));
	}

	TW_WARNING(_warn_picture, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Set Texture on {machine}: {node} cannot show a picture. Pick a Sprite2D, a Sprite3D, a TextureRect or a TextureButton under Node.",
			"Set Texture on {machine}: there is no node at Node to show the picture. Pick a Sprite2D, a Sprite3D, a TextureRect or a TextureButton, or leave it empty for Self.",
		};
		report_warning(warnings, which, m, index, { { "node", node } });
	}
};

static void show_picture(Work<TWSetTextureAction> &work) {
	Node *node = work.node(work->node_path);
	// Asked first, because a TextureButton has no property called texture. Its pictures for
	// pressed, hover and the rest stay as they are.
	if (TextureButton *button = Object::cast_to<TextureButton>(node)) {
		button->set_texture_normal(work->picture);
	} else if (node && has_property(node, TW_NAME("texture"))) {
		// Goes by the property and not by the class, so Sprite2D, Sprite3D and TextureRect need no
		// cases of their own.
		node->set(TW_NAME("texture"), work->picture);
	} else {
		TW_WARN(work, _warn_picture, node ? SHOWS_NO_PICTURE : NO_NODE, node);
	}
}

TW_DESCRIBE(TWSetTextureAction) {
	kind.script("set_picture");
	kind.does_once<show_picture>();

	TW_SETTING(node_path, "The node that shows it. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(picture, "The picture to show. Empty takes the picture away.");
}
