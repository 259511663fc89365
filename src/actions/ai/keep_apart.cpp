/*
 * Pushes a character out of the others of its group a little at each step, on top of whatever else
 * moved it. keep_apart finds where the body stands on the floor and asks a CrowdGrid shared by the
 * group who is near. crowding then sums those neighbours into one flat direction, which is scaled
 * by push and delta and applied as a small move. The grid remembers places from when it was made,
 * so the body is measured from its own recorded place too, and two neighbours see the same gap
 * between them.
 */
#include "base/carried.hpp"
#include "crowd_grid.hpp"
#include "toolbox/motion/gait.hpp"
#include "toolbox/motion/placing.hpp"
#include "toolbox/motion/walking.hpp"

using namespace godot;

class TWKeepApartAction : public PhysicsAction {
	TW_KIND(TWKeepApartAction, TWMachineAction,
			"Stop a crowd standing in each other. Every character in the group that comes within its personal space is pushed gently away, so a pack closing on the same target spreads round it and does not pile into one spot, shoving itself to a standstill. Put it beside Chase, Keep Distance and Strafe Around, as it only adds a push on top of whatever they decided. It never holds a state up either. Godot's NavigationAgent has a cleverer avoidance built in that works out a whole path round a crowd. Switch it on with the agent's Avoidance Enabled tick and Tarnwick will use its answer. This action is the simple version that needs no navigation mesh and no agent, and in practice it is enough to keep a pack from jamming. A crowd of hundreds costs little. Each character looks only at those standing near it, found in a grid of the floor made once each physics step.")

	NodePath body_path;
	StringName crowd_group = "enemies";
	double personal_space = 1.6;
	double push = 2.0;
	bool falls = true;

	String summary_default() const override {
		return vformat("Keep %s clear of the %s", number(personal_space), crowd_group);
	}
};

// The sum of the ways away from all who are too close, each the longer the closer it is, up to 1. Those who stand in
// one place have no such way, and fan out by the order in which they come.
static Vector2 crowding(const CrowdGrid &grid, uint64_t own_id, Vector2 here, double space, bool sideways) {
	const size_t found = grid.find_near(here, space);
	// An index past the end means the body isn't in the list, as when it doesn't belong to the
	// group. Everybody in its place then counts as before it.
	size_t own_turn = found;
	for (size_t i = 0; i < found; i++) {
		if (grid.found(i).id == own_id) {
			// Where it was when the others were asked: it may have walked since.
			here = grid.found(i).at;
			own_turn = i;
		}
	}
	Vector2 sum;
	int32_t in_one_place = 0;
	int32_t before_it = 0;
	for (size_t i = 0; i < found; i++) {
		const Vector2 away = here - grid.found(i).at;
		const double distance = away.length();
		// The limit grows with the space and keeps the division below off zero. The body's own
		// entry lies at distance 0, so it falls through to the other branch, where own_turn leaves
		// it out.
		if (distance > space * CMP_EPSILON) {
			// With a space of 1.6, a neighbour 0.4 away weighs 1 - 0.4 / 1.6 = 0.75. Equal
			// neighbours on opposite sides cancel out.
			sum += (sideways ? Vector2(SIGN(away.x), 0) : away / real_t(distance)) * real_t(1 - distance / space);
		} else if (i != own_turn) {
			in_one_place++;
			before_it += i < own_turn;
		}
	}
	if (in_one_place > 0) {
		// Three in one place each count 2 others, with 0, 1 and 2 before them, so they leave at 0,
		// 90 and 180 degrees. This needs the grid to list them in the same order for all three.
		const Vector2 aside = Vector2::from_angle(real_t(Math::PI * before_it / in_one_place));
		sum += sideways ? Vector2(aside.x, 0) : aside;
	}
	return sum;
}

static void keep_apart(Work<TWKeepApartAction> &work, double delta) {
	Node *body = work.node(work->body_path);
	SceneTree *tree = work.tree();
	const double space = work->personal_space;
	Vector2 here;
	// Written as !(space > 0) so that NaN is turned away as well, since crowding divides by it.
	if (!body || !tree || !body->is_inside_tree() || is_carried(body) || is_empty(work->crowd_group) || !(space > 0) ||
			!CrowdGrid::find_ground_point(body, here)) {
		return;
	}
	const bool falls = action_falls(work, body);
	const bool flat = is_2d(body);
	const CrowdGrid &grid = CrowdGrid::of(*tree, work->crowd_group, space);
	const Vector2 way =
			crowding(grid, body->get_instance_id(), here, space, flat && falls) * real_t(work->push * delta);
	// A push that isn't finite would spoil the body's position for good, so it is dropped here.
	if (way.is_finite() && !way.is_zero_approx()) {
		// In 3D the flat y of the push is the world's z, and height is left alone.
		const Vector3 aside = flat ? in_3d(way) : Vector3(way.x, 0, way.y);
		// A body that collides isn't pushed into a wall.
		const auto push = [&](auto &collider) {
			const Placing placing(&collider);
			collider.move_and_collide(in_world_of(collider, aside));
		};
		// A body that is no physics body has nothing to collide with, and is simply moved.
		if (!with_2d_or_3d<PhysicsBody2D, PhysicsBody3D>(body, push)) {
			step_by(body, aside);
		}
	}
	move_undriven(*work.machine, *body, falls, delta);
}

TW_DESCRIBE(TWKeepApartAction) {
	kind.goes_on<keep_apart>();

	TW_SETTING(body_path, "The character being kept clear. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(crowd_group,
			"What it keeps out of the way of. Pick it in the scene, usually every copy of the enemy. They do not need a machine each.");
	TW_SETTING(personal_space,
			"How close is too close, in metres in 3D or pixels in 2D. Roughly two of them side by side.")
			.metres();
	TW_SETTING(push,
			"How hard it pushes away. Keep it below the speed it walks at, or the push wins and nobody gets anywhere.")
			.metres()
			.range("0,10,0.01,or_greater,hide_slider");
	TW_SETTING(falls, falls_help);
}
