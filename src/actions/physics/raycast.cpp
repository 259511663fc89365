#include "kind/kind.hpp"
#include "rays.hpp"

namespace godot {

enum { NO_NODE, NO_PLACE };

class TWRaycastAction : public TWMachineAction {
	TW_KIND(TWRaycastAction, TWMachineAction)

public:
	NodePath from_path;
	NodePath toward_path;
	Variant direction = Vector3(0, -1, 0);
	bool local_space = true;
	double distance = 5;
	double spread = 0;
	int64_t layers = 1;
	StringName store_node_in;
	StringName store_point_in;
	StringName store_distance_in;
	StringName store_normal_in;
	StringName hit_event;
	StringName miss_event;

	TWRaycastAction() { set_run_mode(EVERY_FRAME); }

	String summary_default() const override {
		return toward_path.is_empty() ? "Look " + RayAim::of(*this).in_line()
									  : vformat("Look toward %s", name_in_line(toward_path));
	}
	bool wants_physics_default() const override { return true; }

	void _warn_raycast(TWMachineBase *m, int32_t index, int32_t which, Node *from) const {
		static constexpr Warning warnings[] = {
			{ NO_NODE, "Raycast on {machine}: there is no node to look from. Pick one under From." },
			{ NO_PLACE,
					"Raycast on {machine}: {node} is not a 2D or a 3D node, so it has no place to look from and never hits anything. Pick one that is under From." },
		};
		if (which == NO_NODE || from) {
			report_warning(warnings, which, m, index, { { "node", from } });
		}
	}
};

template <typename N>
static bool find_hit(const Work<TWRaycastAction> &work, N &from, RayHit &r_hit) {
	constexpr int32_t most_areas_passed = 32;
	const bool has_goal = !work->toward_path.is_empty();
	Node *toward = has_goal ? work.node(work->toward_path) : nullptr;
	auto *space = Casting<N>::space_of(from);
	if (!space || (has_goal && !toward)) {
		return false;
	}
	// Drawn also when it isn't needed: a seeded game counts on the order of its random numbers.
	const VectorOf<N> way = RayAim::of(*work).drawn_from(from);
	const VectorOf<N> end = toward ? as_vector_of(from, position_of(toward)) : from.get_global_position() + way;
	return Ray<N>(from, *space, end, toward, work->layers, work.remembered<RayTools<N>>(), most_areas_passed)
			.find_next(r_hit);
}

static void cast(Work<TWRaycastAction> &work) {
	Node *node = work.node(work->from_path);
	RayHit hit;
	bool found = false;
	if (!with_2d_or_3d<Node2D, Node3D>(node, [&](auto &from) { found = find_hit(work, from, hit); })) {
		return TW_WARN(work, _warn_raycast, node ? NO_PLACE : NO_NODE, node);
	}
	const CastOutcome outcome(work, found);
	if (found) {
		work.store(work->store_node_in, hit.collider);
		work.store(work->store_point_in, hit.point);
		work.store(work->store_distance_in, hit.distance);
		work.store(work->store_normal_in, hit.normal);
	} else {
		empty_variable(work, work->store_node_in);
	}
	outcome.tell(work);
}

static bool goes_by_direction(const TWRaycastAction &action) {
	return action.toward_path.is_empty();
}

TW_DESCRIBE(TWRaycastAction) {
	kind.category("physics");
	kind.help(
			"Look along a line and see what is there, such as the ground under a foot, a wall ahead, or the thing a gun is pointing at. Stores what it found and can send an event either way. Works in 2D and in 3D, using whichever world the node it starts from lives in. For a gun, a Crosshair node draws the aiming mark on screen. Read its Opening into a variable and use it as Spread, and shots scatter as widely as it shows.");
	kind.does<cast>();
	kind.enter<begin_casting<TWRaycastAction, cast>>();

	TW_SETTING(from_path).help("Where the line starts. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(toward_path)
			.help("Look toward this node, as far as it is. A clear line of sight to it is a miss, and something in the way is a hit, stored as what blocks the view. Press Var to look toward the node in a variable, such as the player. Empty looks along the direction.");
	TW_SETTING(direction)
			.declared(Variant::VECTOR3)
			.in_2d(Vector2(0, 1))
			.shown_when(goes_by_direction)
			.help("The direction, in the world's directions unless Local Space is on. A 2D cast uses X and Y, where Y counts downward on screen, so looking at the ground under a foot is Y of 1 in 2D and Y of -1 in 3D.");
	TW_SETTING(local_space)
			.shown_when(goes_by_direction)
			.help("Treat the direction as the node's own, so forward means its forward.");
	TW_SETTING(distance)
			.amount()
			.metres()
			.shown_when(goes_by_direction)
			.help("How far to look, in metres in 3D or pixels in 2D. Looking toward a node, it reaches as far as the node.");
	TW_SETTING(spread)
			.hint(PROPERTY_HINT_RANGE, String::utf8("0,180,0.1,suffix:°,hide_slider"))
			.shown_when(goes_by_direction)
			.help("Aim this many degrees off at random, at most, as a gun that is not perfectly accurate does. Each look picks a new direction inside that cone. 0 looks exactly along the direction. Press Var to read it from a variable, so moving or firing can widen it. A look toward a node is always exact, so this does nothing there.");
	TW_SETTING(layers)
			.hint(PROPERTY_HINT_LAYERS_3D_PHYSICS)
			.help("What it can hit, by layer. World is walls, ground and anything you add yourself. The ready-made player, enemies and pickups each have a layer of their own. Areas are hit only on the Pickups layer and the Hit And Hurt Boxes layer, so a trigger on the World layer never stops a look for the ground.");
	TW_SETTING(store_node_in).help("The variable the node found goes into. Empty stores nothing.");
	TW_SETTING(store_point_in).help("The variable the point hit goes into.");
	TW_SETTING(store_distance_in).help("The variable the distance to the hit goes into.");
	TW_SETTING(store_normal_in)
			.help("The variable the way the surface hit faces goes into, such as straight out of a wall or up from a floor. Spawn uses it to stand a mark or sparks on that surface.");
	TW_SETTING(hit_event).help(
			"Sent when something is hit. That happens on the first look, and then only when the line goes from hitting nothing to hitting something, not every frame it stays hit.");
	TW_SETTING(miss_event)
			.help("Sent when nothing is hit. That happens on the first look, and then only when the line goes from hitting something to hitting nothing.");

	TW_WARNING(_warn_raycast, "which", "from");
}

} // namespace godot
