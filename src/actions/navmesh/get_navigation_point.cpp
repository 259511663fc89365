/*
 * Picks a point on the navigation map around a node or a given place, and stores it or sends an
 * event when there is none. pick_point checks the settings and finds the node, pick_from makes
 * sure the map is ready, and point_for chooses the point. A map that isn't ready sends false back
 * up, and pick_point then tries again in the next frame. The same templates serve 2D and 3D, with
 * the server chosen by the type of the node.
 */
#include "kind/kind.hpp"
#include "toolbox/motion/navigation_map.hpp"
#include "toolbox/motion/steering.hpp"

#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/navigation_server3d.hpp>

using namespace godot;

// These index the warnings table in _warn, so keep both in the same order.
enum { NOWHERE_TO_STORE, NO_NODE };

class TWGetNavigationPointAction : public TWMachineAction {
	TW_KIND(TWGetNavigationPointAction, TWMachineAction,
			"Pick a place on the navigation mesh that a character could stand on, at random or the nearest to a point, and store it for Navigate To. In a scene's first frames it waits until the mesh is ready.")

	TW_ENUM(Pick, SOMEWHERE_RANDOM, THE_NEAREST_SPOT)

	Pick pick = SOMEWHERE_RANDOM;
	NodePath from_path;
	double within = 10;
	StringName within_variable;
	// Zero stands for "not set", so the centre is then the node's own position.
	Variant near = Vector3();
	StringName near_variable;
	StringName store_in = "somewhere";
	StringName nothing_event;

	bool uses_run_mode_default() const override { return true; }
	String summary_default() const override {
		return pick == THE_NEAREST_SPOT ? vformat("%s = the nearest spot it can stand", store_in)
										: vformat("%s = somewhere within %s", store_in, number(within));
	}
	bool finishes_as_it_starts_default() const override { return !repeats(); }

	void _warn(TWMachineBase *m, int32_t index, int32_t which, Node *from) const {
		static constexpr Warning warnings[] = {
			"Get Navigation Point on {machine}: Store In is empty, so the place it picks has nowhere to go. Name a variable there.",
			"Get Navigation Point on {machine}: {why}, so there is no navigation map to pick from. Pick a 2D or 3D node under From, or leave it empty for Self.",
		};
		report_warning(warnings, which, m, index,
				{ { "why",
						from ? vformat("%s is a %s, which has no place in the world", from->get_name(),
									   from->get_class())
							 : String("there is no node at From") } });
	}
};

// Nil when the numbers name no place.
template <typename Server, typename N>
static Variant point_for(const Work<TWGetNavigationPointAction> &work, const N &node, const RID &map) {
	// A variable counts as given even when it holds zero. To look around the world's origin
	// itself, the point has to come from near_variable, since a zero typed under Near means the
	// node's position.
	const bool is_given = !is_empty(work->near_variable) || as_vector3(work->near) != Vector3();
	const VectorOf<N> centre =
			is_given ? as_vector_of(node, work.value(work->near, work->near_variable)) : node.get_global_position();
	if (!centre.is_finite()) {
		return Variant();
	}
	Server *server = Server::get_singleton();
	// THE_NEAREST_SPOT is treated as a distance of 0, which leads to the single lookup below.
	const real_t within = work->pick == TWGetNavigationPointAction::THE_NEAREST_SPOT
			? 0
			: real_t(work.number(work->within, work->within_variable));
	// The square is tested so that a distance too large to calculate with is caught too. In a
	// single-precision build 1e20 is finite, but its square overflows. Such a distance, an
	// infinite one or NaN gives the point nearest to the centre.
	if (within == 0 || !Math::is_finite(within * within)) {
		return server->map_get_closest_point(map, centre);
	}
	// Were the first try taken, all that miss the ground would pile up along its edge.
	constexpr int most_tries = 16;
	// Declared outside the loop so that the last try survives it. If all 16 miss the ground, the
	// point on the mesh closest to the last one is returned, not Nil.
	VectorOf<N> point;
	for (int i = 0; i < most_tries; i++) {
		const VectorOf<N> direction = as_vector_of(node, any_direction(is_flat<N>));
		// The distance is drawn evenly, not the area. With 10, about half the draws are below 5,
		// so places close to the centre come up more often.
		const VectorOf<N> tried = centre + direction * real_t(UtilityFunctions::randf_range(0, within));
		point = server->map_get_closest_point(map, tried);
		if (is_on_ground(tried, point)) {
			break;
		}
	}
	return point;
}

// False while the scene's map is still being made.
template <typename N>
static bool pick_from(Work<TWGetNavigationPointAction> &work, const N &node) {
	using Server = std::conditional_t<is_flat<N>, NavigationServer2D, NavigationServer3D>;
	// A node outside the tree counts as done: nothing is stored, no event is sent and no further
	// try is asked for.
	if (!node.is_inside_tree()) {
		return true;
	}
	const RID map = map_under(&node);
	const MapState state = state_of_map(map, is_flat<N>, work.remembered<KnownMap>());
	if (state == MapState::NOT_YET) {
		return false;
	}
	// A map that has answered may have lost its ground since.
	const bool has_ground = state == MapState::ANSWERS && !Server::get_singleton()->map_get_regions(map).is_empty();
	const Variant point = has_ground ? point_for<Server>(work, node, map) : Variant();
	// Nil covers both a map without ground and a centre that isn't finite. Either way the variable
	// keeps its old value.
	if (holds_nothing(point)) {
		work.send(work->nothing_event);
	} else {
		work.store(work->store_in, point);
	}
	return true;
}

static void pick_point(Work<TWGetNavigationPointAction> &work) {
	Node *from = work.node(work->from_path);
	// Starts as true so that the two warnings below end the action. As false, a missing node would
	// have it try again frame after frame.
	bool is_done = true;
	if (is_empty(work->store_in)) {
		TW_WARN(work, _warn, NOWHERE_TO_STORE, from);
	} else if (!with_2d_or_3d<Node2D, Node3D>(from, [&](auto &node) { is_done = pick_from(work, node); })) {
		TW_WARN(work, _warn, NO_NODE, from);
	}
	// When it runs every frame, pick_again is the next try, so a map that isn't ready needs
	// nothing more and the action doesn't finish here.
	if (!work.every_frame()) {
		is_done ? work.finish() : work.machine->begin_in_next_frame();
	}
}

static void pick_again(Work<TWGetNavigationPointAction> &work, double) {
	pick_point(work);
}

TW_DESCRIBE(TWGetNavigationPointAction) {
	kind.script("navmesh_point");
	kind.key("get_navigation_point");
	kind.enter<pick_point>();
	kind.update<pick_again>();

	TW_SETTING(pick, "Any place within the distance below, or the one nearest to Near.");
	TW_SETTING(from_path,
			"The 2D or 3D node whose world the place is in. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(within, "How far from Near a random place may be, in metres in 3D or pixels in 2D.").metres();
	TW_SETTING(within_variable, "Read the distance from this variable instead.");
	TW_SETTING(near, "The point to look around. Left at zero it is where the node under From stands.").vector();
	TW_SETTING(near_variable, "Read the point from this variable instead.");
	TW_SETTING(store_in, "The variable the place goes into.");
	TW_SETTING(
			nothing_event, "Event sent when there is no navigation mesh to pick from. The variable stays as it was.");

	TW_METHOD(_warn, "m", "index", "which", "from", DEFVAL(Variant()));
}
