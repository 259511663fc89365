/*
 * Casts along one line again and again and stores everything found as four lists. cast first turns
 * away settings that cannot work, then find_hits asks one Ray for hit after hit until it has no
 * more or the limit is reached. The lists are stored before the event is told, so a listener finds
 * them filled.
 */
#include "rays.hpp"

using namespace godot;

// Positions in the warnings array of _warn_raycast_all, so keep both in the same order.
enum { NO_NODE, NO_PLACE, NO_GOAL, NO_RESULTS };

class TWRaycastAllAction : public RayAction {
	TW_KIND(TWRaycastAllAction, TWMachineAction,
			"Look along a line and find everything on it, not only the first thing. Think of a bullet that goes through every enemy in a row, a laser that burns through crates, or a beam that counts how many walls stand between two rooms. Stores lists, nearest first, and can send an event either way. Works in 2D and in 3D, using whichever world the node it starts from lives in. Raycast stops at the first thing hit. This looks again past each one, the way Godot's intersect_ray does when told to leave out what it has already found, until nothing more is on the line or Max Results is reached.")

	int64_t max_results = 32;
	StringName store_nodes_in;
	StringName store_points_in;
	StringName store_distances_in;
	StringName store_normals_in;

	String summary_default() const override {
		// With the variable `found` the line starts "found = everything", and without one "Find
		// everything".
		const bool is_kept = !store_nodes_in.is_empty();
		const String start = is_kept ? vformat("%s = ", store_nodes_in) : String("Find ");
		if (toward_path.is_empty()) {
			return vformat("%severything %s", start, way_in_line());
		}
		return vformat(is_kept ? "%severything between here and %s" : "%severything toward %s", start,
				name_in_line(toward_path));
	}
	TypedArray<StringName> optional_names_default() const override {
		return Array::make(TW_NAME("store_nodes_in"), TW_NAME("store_points_in"), TW_NAME("store_distances_in"),
				TW_NAME("store_normals_in"), TW_NAME("hit_event"), TW_NAME("miss_event"));
	}

	TW_WARNING(_warn_raycast_all, TWMachineBase *m, int32_t index, int32_t which, Node *from) {
		static constexpr Warning warnings[] = {
			"Raycast All on {machine}: there is no node here to look from. Pick one under From.",
			"Raycast All on {machine}: {node} is not a 2D or a 3D node, so it has no place to look from. Pick one that is under From.",
			"Raycast All on {machine}: Toward points at nothing, so there is nothing to look toward. Pick a node there, or empty it to look along the direction.",
			"Raycast All on {machine}: Max Results is {most}, so it can find nothing. Set it to 1 or more.",
		};
		report_warning(warnings, which, m, index, { { "node", from }, { "most", max_results } });
	}
};

namespace {

// One entry for each hit, nearest first.
struct Hits {
	// The four lists run side by side: the same index in each belongs to the same hit, so they
	// must grow together.
	Array nodes;
	Array points;
	Array distances;
	Array normals;
};

} // namespace

// Adds to r_hits and leaves it empty when the node has no space to cast in, which cast then treats
// as a miss.
template <typename N>
static void find_hits(const Work<TWRaycastAllAction> &work, N &from, Node *toward, Hits &r_hits) {
	constexpr int32_t most_areas_passed = 64;
	auto *space = Casting<N>::space_of(from);
	if (!space) {
		return;
	}
	const VectorOf<N> end =
			toward ? as_vector_of(from, position_of(toward)) : from.get_global_position() + work->drawn_from(from);
	// Made once, outside the loop, because the ray itself moves on past what it has found. A new
	// one on each turn would find the first thing again.
	Ray<N> ray(from, *space, end, toward, work->layers, work.remembered<KnownPickups>(), most_areas_passed);
	RayHit hit;
	// The count is tested first, so no look is wasted once the limit is reached. With a limit of 2
	// and three things on the line, two are stored and the third is never looked for.
	for (int64_t left = work->max_results; left > 0 && ray.find_next(hit); left--) {
		r_hits.nodes.push_back(hit.collider);
		r_hits.points.push_back(hit.point);
		r_hits.distances.push_back(hit.distance);
		r_hits.normals.push_back(hit.normal);
	}
}

static void cast(Work<TWRaycastAllAction> &work) {
	Node *node = work.node(work->from_path);
	// Checked before the other settings so that a bad starting node is the first thing warned
	// about. It also means that with_2d_or_3d further down has a node it can use, and its result
	// need not be looked at.
	if (!Object::cast_to<Node2D>(node) && !Object::cast_to<Node3D>(node)) {
		return TW_WARN(work, _warn_raycast_all, node ? NO_PLACE : NO_NODE, node);
	}
	const bool has_goal = !work->toward_path.is_empty();
	Node *toward = has_goal ? work.node(work->toward_path) : nullptr;
	// This return, like the others above the cast, leaves the stored lists alone and tells neither
	// a hit nor a miss.
	if (has_goal && !toward) {
		return TW_WARN(work, _warn_raycast_all, NO_GOAL, node);
	}
	// Without this, the loop in find_hits would not run once and the look would pass for an
	// ordinary miss.
	if (work->max_results <= 0) {
		return TW_WARN(work, _warn_raycast_all, NO_RESULTS, node);
	}
	Hits hits;
	with_2d_or_3d<Node2D, Node3D>(node, [&](auto &from) { find_hits(work, from, toward, hits); });
	const CastOutcome outcome(work, !hits.nodes.is_empty());
	// Stored on a miss too. The lists are empty then, so nothing from an earlier look stays
	// behind.
	work.store(work->store_nodes_in, hits.nodes);
	work.store(work->store_points_in, hits.points);
	work.store(work->store_distances_in, hits.distances);
	work.store(work->store_normals_in, hits.normals);
	// Last, after all four lists are in place.
	outcome.tell(work);
}

TW_DESCRIBE(TWRaycastAllAction) {
	kind.does<cast>();
	kind.enter<begin_casting<TWRaycastAllAction, cast>>();

	declare_ray(kind,
			"Look toward this node, as far as it is. Everything between here and it is found, and the node itself is not. Press Var to look toward the node in a variable, such as the player. Empty looks along the direction.",
			"How far to look, in metres in 3D or pixels in 2D. When looking toward a node, the reach is the distance to it.");
	// The range guides the editor only. A value of 0 or less set from a script still reaches cast,
	// which warns about it.
	TW_SETTING(max_results,
			"The most things it finds on one look, nearest first. A bullet that goes through two enemies at most is 2.")
			.range("1,100,1,or_greater,hide_slider");
	TW_SETTING(store_nodes_in, "The Array variable the nodes found go into, nearest first. Empty stores nothing.");
	TW_SETTING(store_points_in, "The Array variable the points hit go into, in the same order.");
	TW_SETTING(store_distances_in, "The Array variable the distances to each hit go into, in the same order.");
	TW_SETTING(store_normals_in, "The Array variable the ways the surfaces hit face go into, in the same order.");
	TW_SETTING(hit_event,
			"Sent when anything is hit. That happens on the first look, and then only when the line goes from hitting nothing to hitting something, not every frame it stays hit.");
	TW_SETTING(miss_event,
			"Sent when nothing is hit. That happens on the first look, and then only when the line goes from hitting something to hitting nothing.");
}
