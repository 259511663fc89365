/*
 * The character pauses and strolls by turns, around a home position fixed on entry. The place in
 * Memory tells which: while it is nil, wait_for_next() lets the pause run out and draws a place;
 * otherwise wander() walks there, and when the walk is over it clears the place and rolls a new
 * pause. Places come from the navigation mesh if the map under the body has one, and from a plain
 * circle if not. A walk cut short leaves a barred direction behind, which the next picks avoid. On
 * entry start() also offers simple cases to the fast lane.
 */
#include "base/dice.hpp"
#include "headway.hpp"
#include "toolbox/motion/navigation_map.hpp"

using namespace godot;

class TWWanderAction : public WalkingAction {
	TW_KIND(TWWanderAction, TWMachineAction,
			"Amble about near a spot, with a pause between each stroll. A few villagers with it make a village look lived in, and it is one action, with no state machine to build. Where it picks depends on the level. With a navigation mesh it only picks places it can actually walk to, and without one it picks any point in the circle and walks straight at it. A side-on 2D character, which only walks left and right, picks a place along the ground to either side.")

	TWWanderAction() : WalkingAction(1.6) {}

	// To find a place on a navigation mesh.
	enum { TRIES = 16 };

	NodePath home_path;
	double radius = 8.0;
	double arrive_within = 0.8;
	double pause_for = 2.0;
	double random_extra_pause = 2.0;

	struct Memory {
		// Nil while it stands.
		Variant place;
		double waited = 0;
		// Empty until the first stroll is over, so the first pause is pause_for without any random
		// extra.
		std::optional<double> pause;
		// Once true it stays true, so the map is no longer asked after that.
		bool knows_map = false;
		// Where a wall or an edge has stopped it.
		Vector3 barred_way;
		// Whether the last stroll ended at a barrier. It lets barred_way outlive one free stroll.
		bool was_just_barred = false;
	};

	String summary_default() const override { return vformat("Wander within %s", number(radius)); }
	String holds_its_state_default() const override { return "Move on with an event sent after a Delay"; }

	TW_BOUND(void, _warn_no_home, TWMachineBase *m) const {
		report_warning(
				{ "Wander on {machine}: {reason}, so there is nowhere to wander around and the character stands still.",
						Told::EVERY_TIME },
				m,
				{ { "reason",
						home_path.is_empty() ? "there is no body to wander around"
											 : "the node named in Home was not found" } });
	}

	// The next place to walk to. Nil without a home.
	TW_BOUND(Variant, _somewhere, Node *body, const Variant &home) const;

	Variant anywhere_around(const Variant &home, bool in_2d, bool keeps_level) const {
		const Vector3 place = place_to_stroll_to(as_vector3(home), radius, in_2d, keeps_level);
		return in_2d ? Variant(as_vector2(place)) : Variant(place);
	}
	Variant somewhere_on_map(const RID &map, const Node *body, const Variant &home) const;
};

// Where to.

static bool has_mesh(const RID &map, bool in_2d) {
	// An invalid map counts as having no mesh, without asking further.
	return map.is_valid() &&
			addon::move.call(in_2d ? TW_NAME("has_mesh_2d") : TW_NAME("has_mesh_3d"), map).booleanize();
}

// A place that had to be moved onto the mesh lies on its edge. It only counts when there is no other, or everybody
// would stand along the walls.
Variant TWWanderAction::somewhere_on_map(const RID &map, const Node *body, const Variant &home) const {
	const bool in_2d = is_2d(body);
	const StringName &closest_on_map = in_2d ? TW_NAME("closest_on_map_2d") : TW_NAME("closest_on_map_3d");
	const StringName &can_walk = in_2d ? TW_NAME("can_walk_2d") : TW_NAME("can_walk_3d");
	const Variant here = position_of(body);
	Variant on_edge;
	for (int i = 0; i < TRIES; i++) {
		const Variant drawn = anywhere_around(home, in_2d, false);
		const Variant point = addon::move.call(closest_on_map, map, drawn);
		// The mesh may have parts that can't be reached from here, so a point without a way to it
		// costs one of the tries.
		if (!addon::move.call(can_walk, map, here, point, arrive_within).booleanize()) {
			continue;
		}
		// The drawn place was on the mesh to begin with and needed no moving, so it is taken at
		// once.
		if (is_on_ground(drawn, point)) {
			return point;
		}
		if (holds_nothing(on_edge)) {
			on_edge = point;
		}
	}
	// If none of the 16 tries found a point it can walk to, the answer is where the body stands.
	// pick_place() finds that too near and draws again.
	return holds_nothing(on_edge) ? here : on_edge;
}

Variant TWWanderAction::_somewhere(Node *body, const Variant &home) const {
	if (holds_nothing(home)) {
		return Variant();
	}
	const bool in_2d = is_2d(body);
	// The map is looked up anew for each pick, so a mesh that appears later is used from then on.
	if (const RID map = map_under(body); has_mesh(map, in_2d)) {
		return somewhere_on_map(map, body, home);
	}
	// Only a falling 2D character is kept level. Any other may be sent anywhere in the circle.
	return anywhere_around(home, in_2d, in_2d && falls);
}

// The stroll.

static LaneSettings known_to_lane{ "body_path", "home_path", "radius", "speed", "arrive_within", "pause_for",
	"random_extra_pause", "turn_to_face", "turn_speed", "falls" };

// It knows nothing of meshes.
static void try_the_lane(const Work<TWWanderAction> &work, Node *body) {
	const Variant &home = work.kept();
	const RID map = map_under(body);
	// Whatever fails one of these tests is left to the ordinary updates: no home, settings that
	// don't suit the lane, ground listed on the map, or a mesh.
	if (holds_nothing(home) || !suits_the_lane(work, body, known_to_lane) || !lists_no_ground(map, is_2d(body)) ||
			has_mesh(map, is_2d(body))) {
		return;
	}
	fast_lane::Wander job;
	job.home = as_vector3(home);
	job.radius = work->radius;
	job.keeps_level = is_2d(body) && work->falls;
	job.speed = work->speed;
	job.arrive_within = work->arrive_within;
	// The first pause is the plain one, just as wait_for_next() has it before the first stroll.
	job.pause = job.pause_for = work->pause_for;
	job.extra_pause = work->random_extra_pause;
	job.looks_for_ground = 2;
	hand_to_the_lane(work, body, job);
}

static void start(Work<TWWanderAction> &work) {
	Node *body = work.node(work->body_path);
	const Node *home = work->home_path.is_empty() ? body : work.node(work->home_path);
	// Home is only set while none is kept, so a start that finds one doesn't move it. A home node
	// outside the tree has no global position and leaves it nil.
	if (holds_nothing(work.kept())) {
		work.kept() = home && home->is_inside_tree() ? position_of(home) : Variant();
	}
	if (!home) {
		TW_CALL(work, _warn_no_home, work.machine);
	}
	try_the_lane(work, body);
}

// Whoever was stopped by a wall or an edge goes elsewhere next, and not on against it.
static Vector3 way_to(const Walker &walker, const Variant &place) {
	const Vector3 way = walker.direction_to(place);
	// A sideways walker can't do anything about height, so only left or right counts when
	// comparing with a barrier.
	return walker.goes_sideways() ? Vector3(way.x, 0, 0) : way;
}

static bool is_barred(const Work<TWWanderAction> &work, const Walker &walker, const Variant &place) {
	// Bars the whole half of directions that lean toward the barrier. With (1, 0, 0) barred, a way
	// of (0.6, 0, 0.8) gives 0.6 and is barred, while (-0.6, 0, 0.8) is free. A barred way of zero
	// gives 0 and bars nothing.
	return way_to(walker, place).dot(work.own().barred_way) > 0;
}

// He bears it in mind for two strolls: the first may be short, and leave him at the wall as before.
static void note_barrier(const Work<TWWanderAction> &work, const std::optional<Vector3> &way) {
	auto &own = work.own();
	// Stopped on the first stroll, the way is stored and the flag set. After a free second stroll
	// the way stays and only the flag drops; after a free third the way is cleared. Being stopped
	// again replaces it at once.
	if (way || !own.was_just_barred) {
		own.barred_way = way.value_or(Vector3());
	}
	own.was_just_barred = way.has_value();
}

// There may be no place that isn't here, and none that will do.
static Variant pick_place(const Work<TWWanderAction> &work, Node *body, const Walker &walker) {
	constexpr int most_picks = 9;
	const Variant home = work.kept();
	Variant place;
	for (int i = 0; i < most_picks; i++) {
		place = TW_CALL(work, _somewhere, body, home);
		// Ends early without a home, as more draws wouldn't help, or with a place that is both out
		// of reach and not barred. After the ninth draw the last place is returned even if it
		// fails, so the caller has to test it again.
		if (holds_nothing(place) ||
				(walker.out_of_reach_by(place, work->arrive_within) > 0 && !is_barred(work, walker, place))) {
			break;
		}
	}
	return place;
}

static void wait_for_next(const Work<TWWanderAction> &work, Node *body, const Walker &walker, double delta) {
	auto &own = work.own();
	own.waited += delta;
	constexpr double patience = 1.0;
	const double pause = own.pause.value_or(work->pause_for);
	// However long it has waited, no place is picked before the map is known.
	const bool rests = !work.is_over(own.waited, pause) || !own.knows_map;
	const Variant place = rests ? Variant() : pick_place(work, body, walker);
	// A barred place is turned down for one second beyond the pause, with fresh picks each step;
	// after that it is accepted, or a character hemmed in would stand for ever. With a pause of 2
	// seconds this lasts until 3 have gone by.
	if (holds_nothing(place) || (own.waited - pause < patience && is_barred(work, walker, place))) {
		walker.stand_still();
	} else {
		// The walk itself begins with the next update.
		own.place = place;
	}
}

static void wander(Work<TWWanderAction> &work, double delta) {
	Node *body = work.node(work->body_path);
	if (!body) {
		return work.finish();
	}
	auto &own = work.own();
	// A scene's map only shows whether it has a mesh some frames after the scene began. No place is picked till then.
	own.knows_map = own.knows_map ||
			state_of_map(map_under(body), is_2d(body), work.remembered<Underway>().map) != MapState::NOT_YET;
	const Walker walker(work, body, delta);
	const Variant place = own.place;
	if (holds_nothing(place)) {
		wait_for_next(work, body, walker, delta);
		return;
	}
	// Progress below a quarter of the speed counts as being stuck: at 1.6 that is 0.4. Unlike a
	// search, a stroll stops at an edge and doesn't step off.
	const Walk walk = walk_as_far_as_possible(work, body, walker, place, AtEdge::STOPS, speed_of(work) / 4, delta);
	if (is_over(walk)) {
		// Any end other than arriving counts as a barrier. Its direction is taken from where the
		// character stopped toward the place it missed, so this has to use the place of this
		// stroll.
		note_barrier(work, walk == Walk::IS_THERE ? std::nullopt : std::optional(way_to(walker, place)));
		own.place = Variant();
		own.waited = 0;
		// With the defaults the next pause lasts between 2 and 4 seconds.
		own.pause = work->pause_for + roll_up_to(work->random_extra_pause);
	}
}

TW_DESCRIBE(TWWanderAction) {
	kind.enter<start>();
	kind.update<wander>();

	TW_SETTING(body_path, "The character wandering. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(home_path,
			"Stay near where this node is as the state starts. Moving it afterwards does not move the wandering. Empty wanders around wherever it happened to be when the state was entered.");
	TW_SETTING(radius, "How far from home it may stray.").metres();
	declare_speed(kind, "How fast it ambles.");
	TW_SETTING(arrive_within, "How close counts as having arrived.").metres();
	TW_SETTING(pause_for, "Seconds to stand still between strolls.").seconds();
	TW_SETTING(random_extra_pause,
			"Up to this many extra seconds of standing still, picked at random, so several of them do not move in step.")
			.seconds();
	declare_turning_and_falling(kind, "Turn it to face the way it is walking.");

	BIND_CONSTANT(TRIES);
}
