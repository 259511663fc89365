/*
 * Turns a line, ray, circle or box at a node into pairs of line ends and hands them to the debug
 * drawing node of that node's canvas or viewport. draw() finds the node and the end point, then
 * the node's own type decides between lines_in_2d() and lines_in_3d(), which return global
 * coordinates. Each run adds a separate drawing that lives for its own number of seconds, so
 * nothing has to be taken back when the state ends.
 */
#include "debug_drawings.hpp"

#include "kind/kind.hpp"

#include <godot_cpp/classes/os.hpp>

using namespace godot;

// Picks the message in _warn_draw, so the order must match the list there.
enum { NO_NODE, NO_PLACE, NO_END };

class TWDrawDebugAction : public TWMachineAction {
	TW_KIND(TWDrawDebugAction, TWMachineAction,
			"Draw a line, a ray, a circle or a box in the running game, to see what a template is doing while you test it. Show the line from a guard to the player it is chasing, the way a gun is pointing, how far a trap reaches or the space an enemy patrols. It works in 2D and 3D games alike, drawn over everything else. On Every Frame, which it starts on, the drawing follows the node for as long as the state runs. On Once it is drawn where the node is at that moment, and stays for Duration seconds. The drawing is not part of the scene and cannot be touched or hit.")

	TW_ENUM(Shape, LINE, RAY, CIRCLE, BOX)

	Shape shape = LINE;
	NodePath node_path;
	NodePath to_path;
	// A Variant, because the same setting is read as a Vector2 for a 2D node and as a Vector3 for
	// a 3D one.
	Variant to_point = Vector3();
	Variant target_position = Vector3(0, -1, 0);
	double radius = 0.5;
	Variant size = Vector3(1, 1, 1);
	Color color = Color(1, 0.3, 0.3);
	double duration = 0.0;
	bool debug_only = true;

	// Together with a duration of 0 this makes the drawing follow the node: each frame's drawing
	// expires as the next one is added.
	TWDrawDebugAction() { set_run_mode(EVERY_FRAME); }

	String summary_default() const override {
		static constexpr const char *lines[] = { "Draw a line from {place} to {end}{long}",
			"Draw a ray from {place} along {way}{long}", "Draw a circle of radius {radius} round {place}{long}",
			"Draw a box of {size} round {place}{long}" };
		return line_for(shape, lines,
				{ { "place", name_in_line(node_path) },
						{ "end", to_path.is_empty() ? said(to_point) : name_in_line(to_path) },
						{ "way", said(target_position) }, { "radius", number(radius) }, { "size", said(size) },
						{ "long", duration > 0 ? vformat(" for %s s", number(duration)) : String() } },
				LINE);
	}
	void suit_2d_default() override {
		TWMachineAction::suit_2d_default();
		// 2D is measured in pixels, where the 3D default of 0.5 would be too small to see.
		radius = 32;
	}

	TW_BOUND(static Node *, _drawings_2d, Node *from) { return TWDebugDrawings2D::around(from); }
	TW_BOUND(static Node *, _drawings_3d, Node *from) { return TWDebugDrawings3D::around(from); }

	TW_WARNING(_warn_draw, TWMachineBase *m, int32_t index, int32_t which, Node *from) {
		static constexpr Warning warnings[] = {
			"Draw Debug on {machine}: Node points at nothing, so there is nowhere to draw. Pick a node.",
			"Draw Debug on {machine}: {node} is neither a 2D nor a 3D node, so it has no place to draw at. Pick a Node2D, a Control or a Node3D.",
			"Draw Debug on {machine}: To points at no node, so the line has nowhere to go. Pick the node it goes to, or leave To empty and give To Point.",
		};
		report_warning(warnings, which, m, index, { { "node", from } });
	}
};

// Both give the ends of lines, in pairs. A shape that doesn't exist has none.

static const int sides_of_circle = 32;

static PackedVector2Array lines_in_2d(const TWDrawDebugAction &look, const Transform2D &at, const Variant &to_point) {
	const Vector2 middle = at.get_origin();
	PackedVector2Array ends;
	switch (look.shape) {
		case TWDrawDebugAction::LINE:
			ends = { middle, as_vector2(to_point) };
			break;
		case TWDrawDebugAction::RAY: {
			// The target is in the node's own space, so the node's rotation and scale apply to it.
			// For an unturned node at (100, 100), a target of (0, 50) puts the tip at (100, 150).
			const Vector2 tip = at.xform(as_vector2(look.target_position));
			ends = { middle, tip };
			// The arrowhead needs a direction, which a ray of no length lacks. Its barbs run back
			// from the tip, turned 0.5 radians to either side, and are 10 long at most: for a ray
			// of (0, 50) the barb starts as (0, -10). A ray shorter than 10 gets barbs of its own
			// length.
			if (tip != middle) {
				const Vector2 barb = (middle - tip).limit_length(10);
				ends.append_array({ tip, tip + barb.rotated(0.5), tip, tip + barb.rotated(-0.5) });
			}
			break;
		}
		case TWDrawDebugAction::CIRCLE: {
			// Only the node's position is used, so its scale doesn't change the radius.
			const Vector2 spoke(look.radius, 0);
			for (int i = 0; i < sides_of_circle; i++) {
				// Both ends of each side are pushed, because points are taken in pairs. Side 0
				// runs from 0 to 11.25 degrees and side 31 ends at the full turn, which closes the
				// circle.
				ends.push_back(middle + spoke.rotated(i * Math::TAU / sides_of_circle));
				ends.push_back(middle + spoke.rotated((i + 1) * Math::TAU / sides_of_circle));
			}
			break;
		}
		case TWDrawDebugAction::BOX: {
			// Drops the node's scale but keeps its rotation, so the size is in global units: 64 by
			// 64 puts the corners 32 to each side of the middle.
			const Transform2D turned = at.orthonormalized();
			const Vector2 half = as_vector2(look.size) * 0.5;
			const Vector2 corners[] = { turned.xform(-half), turned.xform(Vector2(half.x, -half.y)), turned.xform(half),
				turned.xform(Vector2(-half.x, half.y)) };
			for (int i = 0; i < 4; i++) {
				// The remainder joins corner 3 back to corner 0. The corners must be listed in
				// order round the box, or the sides would cross it.
				ends.append_array({ corners[i], corners[(i + 1) % 4] });
			}
			break;
		}
	}
	return ends;
}

static PackedVector3Array lines_in_3d(const TWDrawDebugAction &look, const Transform3D &at, const Variant &to_point) {
	const Vector3 middle = at.origin;
	PackedVector3Array ends;
	switch (look.shape) {
		case TWDrawDebugAction::LINE:
			ends = { middle, as_vector3(to_point) };
			break;
		case TWDrawDebugAction::RAY:
			ends = { middle, at.xform(as_vector3(look.target_position)) };
			break;
		case TWDrawDebugAction::CIRCLE: {
			// A ring for every two axes of the world.
			static const Vector3::Axis rings[][2] = { { Vector3::AXIS_X, Vector3::AXIS_Y },
				{ Vector3::AXIS_X, Vector3::AXIS_Z }, { Vector3::AXIS_Y, Vector3::AXIS_Z } };
			for (const auto &[across, up] : rings) {
				for (int i = 0; i < sides_of_circle * 2; i++) {
					// The division is between whole numbers and has to come first. For i = 0, 1,
					// 2, 3, 4 it gives 0, 1, 1, 2, 2, so the pairs are (0, 1), (1, 2) and so on,
					// and i = 63 gives 32, the full turn.
					const double angle = (i + 1) / 2 * Math::TAU / sides_of_circle;
					Vector3 spoke;
					spoke[across] = look.radius * Math::cos(angle);
					spoke[up] = look.radius * Math::sin(angle);
					ends.push_back(middle + spoke);
				}
			}
			break;
		}
		case TWDrawDebugAction::BOX: {
			const Transform3D turned = at.orthonormalized();
			const Vector3 half = as_vector3(look.size) * 0.5;
			// A bit for each axis says on which side the corner is, so an edge is one more bit.
			const auto corner = [&](int sides) {
				// For sides = 5, which is bits 1 and 4, the corner is at +x, -y, +z.
				return turned.xform(half * Vector3(sides & 1 ? 1 : -1, sides & 2 ? 1 : -1, sides & 4 ? 1 : -1));
			};
			for (int sides = 0; sides < 8; sides++) {
				for (const int axis : { 1, 2, 4 }) {
					// Starting only from the end whose bit is clear gives each edge once: corner 0
					// starts three, corner 7 none, and there are 12 in all.
					if (!(sides & axis)) {
						ends.append_array({ corner(sides), corner(sides | axis) });
					}
				}
			}
			break;
		}
	}
	return ends;
}

static void draw(Work<TWDrawDebugAction> &work) {
	if (work->debug_only && !OS::get_singleton()->is_debug_build()) {
		return;
	}
	Node *node = work.node(work->node_path);
	if (!has_a_place(node)) {
		return TW_WARN(work, _warn_draw, node ? NO_PLACE : NO_NODE, node);
	}
	Variant to_point = work->to_point;
	// To Point is the fallback for an empty path only. A path that is set but finds no node warns
	// and draws nothing.
	if (work->shape == TWDrawDebugAction::LINE && !work->to_path.is_empty()) {
		const Node *to = work.node(work->to_path);
		if (!to) {
			return TW_WARN(work, _warn_draw, NO_END, nullptr);
		}
		to_point = position_of(to);
	}
	// A negative duration counts as 0, which means a single frame.
	const double seconds = MAX(work->duration, 0.0);
	// CanvasItem covers both Node2D and Control.
	if (const CanvasItem *item = Object::cast_to<CanvasItem>(node)) {
		// Null when the node has neither a canvas layer nor a viewport, and then nothing is drawn.
		if (TWDebugDrawings2D *drawings = TWDebugDrawings2D::around(node)) {
			drawings->add(lines_in_2d(*work, item->get_global_transform(), to_point), work->color, seconds);
		}
	} else if (const Node3D *body = Object::cast_to<Node3D>(node)) {
		if (TWDebugDrawings3D *drawings = TWDebugDrawings3D::around(node)) {
			drawings->add(lines_in_3d(*work, body->get_global_transform(), to_point), work->color, seconds);
		}
	}
}

TW_DESCRIBE(TWDrawDebugAction) {
	kind.does<draw>();

	TW_SETTING(shape, "What to draw.");
	TW_SETTING(node_path,
			"Where it is drawn, from this node for a line or a ray and round it for a circle or a box. Leave empty for Self.");
	TW_SETTING(to_path,
			"The node the line goes to, such as the player a guard is chasing. Leave empty to draw to To Point instead.")
			.shown_for<&self_type::shape, LINE>();
	TW_SETTING(to_point,
			"The place the line goes to, when To is empty. Press Var to use one kept in a variable, such as where the mouse is.")
			.vector()
			.shown_when([](const TWDrawDebugAction &look) { return look.shape == LINE && look.to_path.is_empty(); });
	TW_SETTING(target_position,
			"Where the ray ends, measured from the node and turning with it, the same as a RayCast's Target Position.")
			.vector(Vector2(0, 50))
			.shown_for<&self_type::shape, RAY>();
	TW_SETTING(radius, "How far the circle reaches from the node.").amount().shown_for<&self_type::shape, CIRCLE>();
	TW_SETTING(size, "How wide, high and deep the box is, with the node in its middle.")
			.vector(Vector2(64, 64))
			.shown_for<&self_type::shape, BOX>();
	TW_SETTING(color, "The colour it is drawn in.");
	TW_SETTING(duration,
			"How long each drawing stays, in seconds. At 0 it stays for one frame, which on Every Frame is as long as the state runs.")
			.seconds();
	TW_SETTING(debug_only, "Only while you test the game from the editor. A game exported for players draws nothing.");
}
