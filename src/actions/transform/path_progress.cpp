/*
 * Measures where a node is along the curve of a path node and stores the results in variables.
 * measure() finds the node, wraps the path in a PathLine, and lets with_node() pair the two as 2D
 * or 3D, so one lambda serves both worlds. Each failure has its own warning and leaves the
 * variables unwritten.
 */
#include "path_line.hpp"

#include "base/node_paths.hpp"
#include "kind/kind.hpp"

using namespace godot;

// These index the warnings in _warn_progress, so both must keep the same order.
enum { NO_NODE, NO_LINE, OTHER_WORLD };

class TWPathProgressAction : public TWMachineAction {
	TW_KIND(TWPathProgressAction, TWMachineAction,
			"Measure how far along the line of a Path2D or a Path3D a node is, and how far off it. It tells who leads a race, or when a car has left the road. It moves nothing, and keeps measuring while the state runs, unless Run Mode says Once.")

	NodePath node_path;
	NodePath path_path;
	StringName store_distance_in;
	StringName store_share_in;
	StringName store_point_in;
	StringName store_direction_in;
	StringName store_off_by_in;

	// Measuring goes on by default, so the run mode is set as the action is made.
	TWPathProgressAction() { set_run_mode(EVERY_FRAME); }

	String summary_default() const override {
		return vformat("How far %s is along %s", name_in_line(node_path), name_in_line(path_path, not_picked()));
	}

	TW_WARNING(_warn_progress, TWMachineBase *m, int32_t index, int32_t which, Node *node, Node *path) {
		static constexpr Warning warnings[] = {
			"Path Progress on {machine}: {no_node}, so there is nothing to measure. Pick what is measured under Node, or leave it empty for Self.",
			"Path Progress on {machine}: {no_line}, so there is nothing to measure along.",
			"Path Progress on {machine}: {node} cannot be measured along {path}, because one is 2D and the other 3D.",
		};
		report_warning(warnings, which, m, index,
				{ { "no_node",
						  node_path.is_empty() ? String("there is no node here")
											   : vformat("there is no node at %s", path_in_words(node_path)) },
						{ "no_line", missing_path_words(path_path, path) }, { "node", node }, { "path", path } });
	}
};

static void measure(Work<TWPathProgressAction> &work) {
	Node *node = work.node(work->node_path);
	if (!node) {
		return TW_WARN(work, _warn_progress, NO_NODE, nullptr, nullptr);
	}
	// An empty Node means Self, but an empty path must mean none, so it is not looked up.
	const PathLine line(work->path_path.is_empty() ? nullptr : work.node(work->path_path));
	// This also keeps the length above 0 and finite, which the share below divides by.
	if (!line.is_drawn()) {
		return TW_WARN(work, _warn_progress, NO_LINE, nullptr, line.path);
	}
	// The lambda is built once for 2D and once for 3D, hence the `auto` parameters. It runs before
	// with_node() returns, so capturing by reference holds.
	const bool could = line.with_node(node, [&](auto &measured, auto &curve, const auto &to_world) {
		const auto point_at = [&](double along) {
			// The clamp lets callers ask past either end. The curve is in the path node's own
			// space, so the point is taken into the world afterwards.
			return to_world.xform(curve.sample_baked(float(CLAMP(along, 0.0, line.length)), true));
		};
		const auto here = measured.get_global_position();
		// The node's place goes the other way, from the world into the space of the curve.
		const double closest = curve.get_closest_offset(to_world.affine_inverse().xform(here));
		// The engine has no number for a line that begins with two equal points.
		const double along = Math::is_finite(closest) ? closest : 0;
		const auto point = point_at(along);
		// The way runs from one unit before the point to one unit after it. At the start the clamp
		// makes that from 0 to 1, so a direction is still found at both ends.
		const auto way = point_at(along + 1) - point_at(along - 1);

		// This is in the curve's units, while the distance off the line is in the world's. On a
		// path node scaled by 2, a stored 50 is 100 in the world.
		work.store(work->store_distance_in, along);
		// 25 along a line of 100 gives 0.25.
		work.store(work->store_share_in, along / line.length);
		work.store(work->store_point_in, point);
		work.store(work->store_direction_in, unit_along(way));
		work.store(work->store_off_by_in, here.distance_to(point));
	});
	if (!could) {
		TW_WARN(work, _warn_progress, OTHER_WORLD, node, line.path);
	}
}

TW_DESCRIBE(TWPathProgressAction) {
	kind.script("distance_along_path");
	kind.does<measure>();

	TW_SETTING(node_path, "Node to measure. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(path_path, "The Path2D or Path3D to measure along.");
	TW_SETTING(
			store_distance_in, "Store the distance along the line, from its beginning to the point nearest the node.");
	TW_SETTING(store_share_in, "Store that distance as a share of the whole line, from 0 to 1.");
	TW_SETTING(store_point_in, "Store the nearest point of the line, as a place in the world.");
	TW_SETTING(store_direction_in, "Store the way the line runs at that point.");
	TW_SETTING(store_off_by_in, "Store how far the node is from the line.");
}
