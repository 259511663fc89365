/*
 * Answers whether the middle of a node lies within what the camera shows, widened or narrowed by a
 * margin. is_on_screen sends 2D nodes and Controls to a rectangle test and 3D nodes to a test
 * against the sides of the camera's view. Those sides are kept in statics shared by all conditions
 * of this kind. Hidden nodes are a quiet no, and a warning is kept for a node of the wrong sort or
 * a 3D node without a camera.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/cameras.hpp"

#include <algorithm>
#include <tuple>
#include <vector>

using namespace godot;

enum { NOTHING_TO_SEE, NO_CAMERA };

class TWOnScreenCondition : public TWMachineCondition {
	TW_KIND(TWOnScreenCondition, TWMachineCondition,
			"True while a node is on the screen. Think of an enemy that only shoots once the player can see it, a spawner that waits until its spot is out of view, or a bullet cleared away once it has flown off the edge. Works in 2D and in 3D. It asks where the node is against what the camera shows, the same way each time it is asked, so nothing is added to the scene. In 2D that is the screen as the current Camera2D shows it. In 3D it is what the current Camera3D can see, in front of it and inside its edges. A node that is hidden is not on the screen. Something standing in the way does not count, because Can See is the check for a clear line of sight.")

	NodePath node_path;
	double margin = 0.0;

	String summary_default() const override {
		const String where = vformat("%s is on the screen", name_in_line(node_path));
		return Math::is_zero_approx(margin) ? where : vformat("%s, give or take %s", where, number(margin));
	}

	TW_WARNING(_warn_on_screen, TWMachineBase *m, int32_t which, Node *node) {
		if (which == NO_CAMERA) {
			report_warning(
					"On Screen on {machine}: there is no Camera3D showing the game, so {node} is never on the screen. Add a Camera3D to the scene.",
					m, { { "node", node } });
		} else if (which == NOTHING_TO_SEE) {
			// A missing node and a node of the wrong type share one cause, so the two are told
			// apart here.
			const String reason = node
					? vformat("%s is not a 2D node, a 3D node or a Control, so it is never anywhere on the screen",
							  node->get_name())
					: String("there is no node here to look for");
			report_warning("On Screen on {machine}: {reason}. Pick a 2D node, a 3D node or a Control under Node.", m,
					{ { "reason", reason } });
		}
	}
};

// The left and the top edge belong to the screen, the right and the bottom one don't.
static bool is_shown(const CanvasItem *item, const Node *asker, real_t margin) {
	const Control *control = as_class<Control>(item);
	if (!item->is_inside_tree() || !item->is_visible_in_tree()) {
		return false;
	}
	// A Control's own origin is its top left corner, so half its size is added: 200 by 100 is
	// measured at (100, 50). Other items are measured at their origin.
	const Vector2 middle = control ? control->get_size() / 2 : Vector2();
	const View view = view_on(item, asker);
	// With a margin far below 0 nothing is left of it.
	const Rect2 screen = view.screen.grow(margin);
	// A margin of 50 lets x = -50 count at the left edge. On a screen 648 high, -400 leaves a
	// height of -152, and has_area turns that down before the point is tested.
	return screen.has_area() && screen.has_point((view.to_screen * item->get_global_transform()).xform(middle));
}

// Worked out for the first of a crowd that asks in a frame. A camera may still move in the middle of that.
static const std::vector<Plane> &sides_of_view(const Camera3D *camera) {
	static std::vector<Plane> sides;
	static std::tuple<uint64_t, const Camera3D *, Transform3D> known;
	// The frame, the camera and its transform together are the key. A change in any of them works
	// the sides out again, so two cameras asked about in turn don't get each other's answer.
	const std::tuple now(running::GameClock::frame(), camera, camera->get_camera_transform());
	if (known != now) {
		known = now;
		// The vector is reused, and the old planes would otherwise stay in the test. Callers get a
		// reference to it, so they should finish with it before asking for another camera.
		sides.clear();
		for (const Variant &side : camera->get_frustum()) {
			sides.push_back(side);
		}
	}
	return sides;
}

static bool is_in_view(const Node3D *node, const Camera3D *camera, double margin) {
	const Vector3 place = node->get_global_position();
	const std::vector<Plane> &sides = sides_of_view(camera);
	// The planes face outwards, so a positive distance is outside. With a margin of 2, a node 1.5
	// past one side is still in view. With -1 it must be at least 1 inside each side, near and far
	// ones included.
	return std::none_of(
			sides.begin(), sides.end(), [&](const Plane &side) { return side.distance_to(place) > margin; });
}

static bool is_on_screen(Question<TWOnScreenCondition> &question) {
	Node *node = question.node(question->node_path);
	if (const CanvasItem *item = as_class<CanvasItem>(node)) {
		return is_shown(item, question.machine, question->margin);
	}
	const Node3D *in_3d = as_class<Node3D>(node);
	// Asked before the camera is looked for, so a hidden node brings no warning about a missing
	// camera.
	if (in_3d && !in_3d->is_visible_in_tree()) {
		return false;
	}
	if (const Camera3D *camera = in_3d && in_3d->is_inside_tree() ? camera_on(in_3d, question.machine) : nullptr) {
		return is_in_view(in_3d, camera, question->margin);
	}
	return TW_REFUSE(question, _warn_on_screen, in_3d ? NO_CAMERA : NOTHING_TO_SEE, node);
}

TW_DESCRIBE(TWOnScreenCondition) {
	kind.check<is_on_screen>();

	TW_SETTING(node_path, "The node to ask about. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(margin,
			"How far off the edge of the screen still counts as on it, in pixels in 2D or metres in 3D. The node's middle is what is measured, so give a big thing about half its size here and it counts while any of it shows. Below 0 it has to be that far inside.");
}
