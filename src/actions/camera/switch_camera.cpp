/*
 * Makes the picked Camera2D or Camera3D the current one, and warns when the node is missing,
 * outside the tree or no camera.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/dimensions.hpp"

#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>

using namespace godot;

class TWSwitchCameraAction : public TWMachineAction {
	TW_KIND(TWSwitchCameraAction, TWMachineAction,
			"Look through a different camera, such as a cutscene angle, a security camera, or the view over a player's shoulder. Works with a Camera2D and a Camera3D.")

	NodePath camera_path;

	String summary_default() const override { return vformat("Look through %s", name_in_line(camera_path)); }

	TW_PLAIN_WARNING_OF(_warn_switch, Node *node,
			"Switch Camera on {machine}: {node} is not a camera, so the view stayed as it was. Pick a Camera2D or Camera3D under Camera.",
			{ "node", node ? Variant(node) : Variant("nothing") })
};

static void switch_camera(Work<TWSwitchCameraAction> &work) {
	Node *node = work.node(work->camera_path);
	// A disabled Camera2D refuses to become current, so it is enabled first. Camera3D has no such
	// switch.
	if (Camera2D *flat = Object::cast_to<Camera2D>(node)) {
		flat->set_enabled(true);
	}
	const auto look_through = [](auto &camera) { camera.make_current(); };
	// The switch itself happens in the last part of this condition, so a null node or one outside
	// the tree is never asked to become current.
	if (!node || !node->is_inside_tree() || !with_2d_or_3d<Camera2D, Camera3D>(node, look_through)) {
		TW_WARN(work, _warn_switch, node);
	}
}

TW_DESCRIBE(TWSwitchCameraAction) {
	kind.does_once<switch_camera>();

	TW_SETTING(camera_path, "The camera to look through. Leave empty for Self, the node this Machine works on.");
}
