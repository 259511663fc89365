/*
 * Casts a single ray from a node and stores the first thing it meets. cast picks the starting
 * node, find_hit builds the ray in that node's own 2D or 3D space, and the result goes into the
 * variables before any event is told, so whoever hears the event reads this look's values.
 */
#include "rays.hpp"

using namespace godot;

// Positions in the warnings array of _warn_raycast, so keep both in the same order.
enum { NO_NODE, NO_PLACE };

class TWRaycastAction : public RayAction {
	TW_KIND(TWRaycastAction, TWMachineAction,
			"Look along a line and see what is there, such as the ground under a foot, a wall ahead, or the thing a gun is pointing at. Stores what it found and can send an event either way. Works in 2D and in 3D, using whichever world the node it starts from lives in. For a gun, a Crosshair node draws the aiming mark on screen. Read its Opening into a variable and use it as Spread, and shots scatter as widely as it shows.")

	StringName store_node_in;
	StringName store_point_in;
	StringName store_distance_in;
	StringName store_normal_in;

	String summary_default() const override {
		return toward_path.is_empty() ? "Look " + way_in_line() : vformat("Look toward %s", name_in_line(toward_path));
	}

	TW_WARNING(_warn_raycast, TWMachineBase *m, int32_t index, int32_t which, Node *from) {
		static constexpr Warning warnings[] = {
			"Raycast on {machine}: there is no node to look from. Pick one under From.",
			"Raycast on {machine}: {node} is not a 2D or a 3D node, so it has no place to look from and never hits anything. Pick one that is under From.",
		};
		report_warning(warnings, which, m, index, { { "node", from } });
	}
};

template <typename N>
static bool find_hit(const Work<TWRaycastAction> &work, N &from, RayHit &r_hit) {
	constexpr int32_t most_areas_passed = 32;
	const bool has_goal = !work->toward_path.is_empty();
	Node *toward = has_goal ? work.node(work->toward_path) : nullptr;
	auto *space = Casting<N>::space_of(from);
	// A goal that is set but cannot be found counts as a miss. It does not fall back on the
	// direction, which could hit something nobody asked about.
	if (!space || (has_goal && !toward)) {
		return false;
	}
	// Drawn also when it isn't needed: a seeded game counts on the order of its random numbers.
	const VectorOf<N> way = work->drawn_from(from);
	// A goal gives a place in the world, while `way` is only an offset and needs the start added
	// to it.
	const VectorOf<N> end = toward ? as_vector_of(from, position_of(toward)) : from.get_global_position() + way;
	// One call to find_next is enough here, as only the first hit is wanted.
	return Ray<N>(from, *space, end, toward, work->layers, work.remembered<KnownPickups>(), most_areas_passed)
			.find_next(r_hit);
}

static void cast(Work<TWRaycastAction> &work) {
	Node *node = work.node(work->from_path);
	RayHit hit;
	bool found = false;
	// False for no node and for one that is neither 2D nor 3D. find_hit has not run then, and the
	// early return leaves the variables as they were and tells no event.
	if (!with_2d_or_3d<Node2D, Node3D>(node, [&](auto &from) { found = find_hit(work, from, hit); })) {
		return TW_WARN(work, _warn_raycast, node ? NO_PLACE : NO_NODE, node);
	}
	// Made from the result before anything is stored, and told only at the end.
	const CastOutcome outcome(work, found);
	if (found) {
		work.store(work->store_node_in, hit.collider);
		work.store(work->store_point_in, hit.point);
		work.store(work->store_distance_in, hit.distance);
		work.store(work->store_normal_in, hit.normal);
	} else {
		// A miss empties the node variable alone. Point, distance and normal keep the values of
		// the last hit, so a machine should go by the node or the event before it uses them.
		empty_variable(work, work->store_node_in);
	}
	outcome.tell(work);
}

TW_DESCRIBE(TWRaycastAction) {
	kind.does<cast>();
	kind.enter<begin_casting<TWRaycastAction, cast>>();

	declare_ray(kind,
			"Look toward this node, as far as it is. A clear line of sight to it is a miss, and something in the way is a hit, stored as what blocks the view. Press Var to look toward the node in a variable, such as the player. Empty looks along the direction.",
			"How far to look, in metres in 3D or pixels in 2D. Looking toward a node, it reaches as far as the node.");
	TW_SETTING(store_node_in, "The variable the node found goes into. Empty stores nothing.");
	TW_SETTING(store_point_in, "The variable the point hit goes into.");
	TW_SETTING(store_distance_in, "The variable the distance to the hit goes into.");
	TW_SETTING(store_normal_in,
			"The variable the way the surface hit faces goes into, such as straight out of a wall or up from a floor. Spawn uses it to stand a mark or sparks on that surface.");
	TW_SETTING(hit_event,
			"Sent when something is hit. That happens on the first look, and then only when the line goes from hitting nothing to hitting something, not every frame it stays hit.");
	TW_SETTING(miss_event,
			"Sent when nothing is hit. That happens on the first look, and then only when the line goes from hitting something to hitting nothing.");
}
