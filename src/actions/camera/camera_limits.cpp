/*
 * Sets the four limits of a Camera2D to the bounds of an area, or opens them wide. set_limits
 * finds the camera, then measure takes a Control's box as it is, or merges the rectangles of the
 * static bodies and tile layers at and under a node. keep_inside rounds the result to whole
 * numbers and writes it to the camera. An Area without a value means that nothing could be
 * measured, and area_of passes the same answer on as nil.
 */
#include "kind/kind.hpp"

#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/collision_polygon2d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/shape2d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/classes/tile_set.hpp>
#include <godot_cpp/classes/viewport.hpp>

using namespace godot;

enum { NO_CAMERA, NO_AREA };

class TWCameraLimitsAction : public TWMachineAction {
	TW_KIND(TWCameraLimitsAction, TWMachineAction,
			"Keep a 2D camera inside an area, so it never shows past the edge of the level. The area can be the whole level (every solid thing and tile layer in the scene), the solid things under one node, the map a TileMapLayer covers, a room drawn as a ReferenceRect or any Control, or no limits at all for an endless level. Change it as the player walks from one room into the next.")

	TW_ENUM(Keep, INSIDE_AN_AREA, NO_LIMITS)

	NodePath camera_path;
	Keep keep = INSIDE_AN_AREA;
	NodePath area_path;

	String summary_default() const override {
		return keep == NO_LIMITS ? String("Camera goes anywhere")
								 : vformat("Camera stays inside %s", name_in_line(area_path, "the whole level"));
	}

	// A Rect2 in the world, and nil where there is nothing to measure.
	TW_BOUND(static Variant, area_of, Node *node);

	TW_WARNING(_warn_limits, TWMachineBase *m, int32_t index, int32_t which) {
		static constexpr Warning warnings[] = {
			"Camera Limits on {machine}: {reason}, so there are no limits to set. It works on a Camera2D, so leave Camera empty for the one showing the game, or pick one.",
			{ "Camera Limits on {machine}: {reason}, so the camera is left with no limits. It measures solid things (bodies with shapes), tile layers with tiles on them, and Controls.",
					Told::EVERY_TIME },
		};
		report_warning(
				warnings, which, m, index, { { "reason", which == NO_CAMERA ? why_no_camera() : why_no_area(m) } });
	}

	String why_no_camera() const {
		return camera_path.is_empty() ? String("no Camera2D is showing the game")
									  : vformat("%s is not a Camera2D", name_in_line(camera_path));
	}
	// Tells three cases apart: no path, so the whole level was measured; a node that is there but
	// has no extent; and a path that leads nowhere.
	String why_no_area(TWMachineBase *m) const {
		if (area_path.is_empty()) {
			return "the level has nothing solid in it to measure";
		}
		const Node *node = node_of(m, area_path);
		return node ? vformat("%s covers no area it can measure", node->get_name())
					: vformat("%s is not there", area_path);
	}
};

using Area = std::optional<Rect2>;

// The first piece becomes the area. Merging it into a zero rectangle would pull in the origin, so
// a room at (500, 300) would reach back to (0, 0).
static void add(Area &area, const Rect2 &piece) {
	area = area ? area->merge(piece) : piece;
}

// Disabled shapes count too: a door that stands open is still part of the level.
static void add_shapes(Area &area, const StaticBody2D &body) {
	// Only direct children are looked at, since a collision shape in Godot belongs to the body
	// that is its parent.
	for (int32_t i = 0; i < body.get_child_count(); i++) {
		const Node *child = body.get_child(i);
		if (const CollisionShape2D *holder = Object::cast_to<CollisionShape2D>(child)) {
			const Ref<Shape2D> shape = holder->get_shape();
			// An endless floor has no size. The engine gives that of the line it shows in the editor.
			if (shape.is_valid() && !shape->is_class("WorldBoundaryShape2D")) {
				// The shape's rectangle is in its own space. Turned by the transform, it becomes
				// the upright box around it, which can be larger than the shape.
				add(area, holder->get_global_transform().xform(shape->get_rect()));
			}
		} else if (const CollisionPolygon2D *outline = Object::cast_to<CollisionPolygon2D>(child)) {
			const PackedVector2Array points = outline->get_polygon();
			// The bounds are gathered in the polygon's own space and transformed once as a whole.
			// A polygon without points adds nothing.
			Area own;
			for (int64_t j = 0; j < points.size(); j++) {
				// A point goes in as a rectangle of no size: (0, 0), (40, 0) and (40, 30) merge
				// into one of 40 by 30.
				add(own, Rect2(points[j], Vector2()));
			}
			if (own) {
				add(area, outline->get_global_transform().xform(*own));
			}
		}
	}
}

// By its four outermost cells, each measured in the layer's own space, which may be scaled or turned.
static void add_tiles(Area &area, const TileMapLayer &layer) {
	const Rect2i used = layer.get_used_rect();
	const Ref<TileSet> tiles = layer.get_tile_set();
	if (used.size == Vector2i() || tiles.is_null()) {
		return;
	}
	const Vector2 size = tiles->get_tile_size();
	const Transform2D placed = layer.get_global_transform();
	// The end lies one past the last cell: a used rectangle at (2, 1) of size (5, 3) ends at (7,
	// 4), so its last cell is (6, 3).
	const Vector2i last = used.get_end() - Vector2i(1, 1);
	// With a single row or column the first and last cells are the same, and merging one twice
	// changes nothing.
	for (const int32_t y : { used.position.y, last.y }) {
		for (const int32_t x : { used.position.x, last.x }) {
			// map_to_local gives the middle of a cell, so half a tile is taken off to reach its
			// corner. In a square grid of 16, cell (0, 0) has its middle at (8, 8) and covers (0,
			// 0) to (16, 16).
			add(area, placed.xform(Rect2(layer.map_to_local(Vector2i(x, y)) - size / 2, size)));
		}
	}
}

// AnimatableBody2D derives from StaticBody2D and so counts as well. Characters and rigid bodies
// are passed over, as where they happen to stand says nothing about the level's edges.
static void add_what_is_solid(Area &area, const Object *node) {
	if (const StaticBody2D *body = Object::cast_to<StaticBody2D>(node)) {
		add_shapes(area, *body);
	} else if (const TileMapLayer *layer = Object::cast_to<TileMapLayer>(node)) {
		add_tiles(area, *layer);
	}
}

static Area measure(const Node *node) {
	// A Control stands for its own box alone, whatever lies under it. Controls found below another
	// node are not counted, so a HUD inside the level doesn't stretch it.
	if (const Control *box = Object::cast_to<Control>(node)) {
		return box->get_global_rect();
	}
	// A null node fails the casts and comes out as no area, which covers a path that leads
	// nowhere.
	Area area;
	add_what_is_solid(area, node);
	// A tile layer is measured by itself, without its children. For other nodes the search goes
	// all the way down and includes nodes without an owner, so things added while the game runs
	// count too.
	if (node && !Object::cast_to<TileMapLayer>(node)) {
		const TypedArray<Node> under = node->find_children("*", "", true, false);
		for (int64_t i = 0; i < under.size(); i++) {
			add_what_is_solid(area, object_in(under[i]));
		}
	}
	return area;
}

Variant TWCameraLimitsAction::area_of(Node *node) {
	const Area area = measure(node);
	return area ? Variant(*area) : Variant();
}

static const NativeHelperEntry area_entry("camera_limits_area_of", lenient_helper_of<&TWCameraLimitsAction::area_of>);

static Node *level_of(const Work<TWCameraLimitsAction> &work) {
	// The current scene serves only when the machine is somewhere inside it. A machine that is the
	// scene's root, or sits in another branch as an autoload does, falls back to its owner, and
	// without one to its parent.
	Node *scene = work.tree() ? work.tree()->get_current_scene() : nullptr;
	if (scene && scene != work.machine && scene->is_ancestor_of(work.machine)) {
		return scene;
	}
	return work.machine->get_owner() ? work.machine->get_owner() : work.machine->get_parent();
}

static Camera2D *camera_of(const Work<TWCameraLimitsAction> &work) {
	// A path that is set doesn't fall back to the camera in use, so a wrong one can't put limits
	// on a camera nobody named.
	if (!work->camera_path.is_empty()) {
		return work.node<Camera2D>(work->camera_path);
	}
	const Viewport *viewport = work.machine->get_viewport();
	return viewport ? viewport->get_camera_2d() : nullptr;
}

static void keep_inside(Camera2D &camera, const Rect2 &area) {
	const auto set_limit = [&](Side side, real_t at) {
		// Camera2D keeps its limits as 32-bit integers, so the value is clamped before the cast,
		// which would otherwise wrap round on a huge area.
		camera.set_limit(side, int32_t(CLAMP(to_whole(at), int64_t(INT32_MIN), int64_t(INT32_MAX))));
	};
	// Left and top round down, right and bottom round up, so rounding doesn't cut into the area:
	// 10.4 to 99.2 becomes 10 to 100.
	set_limit(SIDE_LEFT, Math::floor(area.position.x));
	set_limit(SIDE_TOP, Math::floor(area.position.y));
	set_limit(SIDE_RIGHT, Math::ceil(area.get_end().x));
	set_limit(SIDE_BOTTOM, Math::ceil(area.get_end().y));
}

static void set_limits(Work<TWCameraLimitsAction> &work) {
	// What a camera has until it is told otherwise.
	const Rect2 anywhere(-1e7, -1e7, 2e7, 2e7);

	Camera2D *camera = camera_of(work);
	if (!camera) {
		return TW_WARN(work, _warn_limits, NO_CAMERA);
	}
	if (work->keep == TWCameraLimitsAction::NO_LIMITS) {
		return keep_inside(*camera, anywhere);
	}
	const Area area = measure(work->area_path.is_empty() ? level_of(work) : work.node(work->area_path));
	// Limits are written even when nothing was measured. Otherwise those of the room before would
	// stay and hold the camera there.
	keep_inside(*camera, area.value_or(anywhere));
	if (!area) {
		TW_WARN(work, _warn_limits, NO_AREA);
	}
}

TW_DESCRIBE(TWCameraLimitsAction) {
	kind.does_once<set_limits>();

	TW_SETTING(camera_path, "The Camera2D. Leave empty for the camera showing the game now.");
	TW_SETTING(keep, "Where to keep it.");
	TW_SETTING(area_path,
			"The node whose area the camera stays inside, meaning the solid things and tile layers under it or a Control's box. Leave empty for the whole level.")
			.shown_for<&self_type::keep, INSIDE_AN_AREA>();
}
