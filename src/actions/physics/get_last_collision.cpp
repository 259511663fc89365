/*
 * Finds the last thing a character body slid against and writes its collider, contact point and
 * surface normal into up to three variables. read resolves the node and hands a 2D or 3D character
 * to read_from, which warns and stops when no variable is picked, asks last_collision for a match
 * and stores the parts. The slide collisions are those left by the body's latest move_and_slide,
 * so something else must have moved the body for there to be any.
 */
#include "findings.hpp"
#include "kind/kind.hpp"
#include "toolbox/motion/body.hpp"
#include "toolbox/physics/floor_under.hpp"
#include "toolbox/physics/rigid_bodies.hpp"

using namespace godot;

// Indexes into the warnings of _warn_last_collision, so both must keep the same order.
enum { NO_CHARACTER, GOES_NOWHERE };

class TWGetLastCollisionAction : public PhysicsAction {
	TW_KIND(TWGetLastCollisionAction, TWMachineAction,
			"Find out what a character last bumped into as it moved, with the node, the point where they met and the way that surface faces. A player who runs into an enemy, a car that hits a wall, a ball-shaped character that should bounce off whatever it struck. It reads Godot's last slide collision of a CharacterBody2D or CharacterBody3D, which Move Character, Jump and the other movement actions leave behind each time they move it. A character standing on the ground is touching the floor at every step, so the last thing it met is often the floor. Pick a group in Only to find the last thing of that kind instead, such as an enemy.")

	NodePath node_path;
	StringName only_group;
	StringName store_node_in;
	StringName store_point_in;
	StringName store_normal_in;

	// Each move_and_slide replaces the body's slide collisions, so a single read would soon be out
	// of date.
	TWGetLastCollisionAction() { set_run_mode(EVERY_FRAME); }

	String summary_default() const override {
		if (goes_nowhere()) {
			return vformat("Pick a variable for what %s last bumped into", name_in_line(node_path));
		}
		return vformat("What %s last bumped into (%s): %s", name_in_line(node_path), name_or(only_group, "anything"),
				stores_in_line({ { store_node_in, "the node" }, { store_point_in, "the point" },
						{ store_normal_in, "the normal" } }));
	}
	TypedArray<StringName> optional_names_default() const override { return Array::make(TW_NAME("only_group")); }

	bool goes_nowhere() const {
		return is_empty(store_node_in) && is_empty(store_point_in) && is_empty(store_normal_in);
	}

	TW_WARNING(_warn_last_collision, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Get Last Collision on {machine}: {reason}. Pick a CharacterBody2D or CharacterBody3D under Node{advice}.",
			"Get Last Collision on {machine}: Store Node In, Store Point In and Store Normal In are all empty, so what it finds goes nowhere. Pick a variable under one of them.",
		};
		// Built for both warnings, though just the first has a {reason} to fill. For GOES_NOWHERE
		// the node is a proper character and this wording is not shown.
		const String reason = node
				? vformat("%s is not a CharacterBody2D or CharacterBody3D, so it never slides into anything",
						  node->get_name())
				: String("there is no character body here");
		const char *advice = is_rigid_body(node) ? ". For a RigidBody, Get Contact says what it touches" : "";
		report_warning(warnings, which, m, index, { { "reason", reason }, { "advice", advice } });
	}
};

// Walks the slide collisions from the newest to the oldest and returns the first whose collider
// passes the group, so with three of them it tries 2, then 1, then 0. When none passes, the floor
// from floor_under gets the same test. A null Ref means that nothing matched.
template <typename Body>
static Ref<CollisionOf<Body>> last_collision(Body &body, const StringName &group) {
	const auto counts = [&](const auto &collision) { return is_one_of(collision->get_collider(), group); };
	for (int32_t i = body.get_slide_collision_count() - 1; i >= 0; i--) {
		if (const auto collision = body.get_slide_collision(i); counts(collision)) {
			return collision;
		}
	}
	const auto floor = floor_under(body);
	// Validity has to be tested first, because counts calls through the Ref.
	return floor.is_valid() && counts(floor) ? floor : Ref<CollisionOf<Body>>();
}

template <typename Body>
static void read_from(const Work<TWGetLastCollisionAction> &work, Body &body) {
	if (work->goes_nowhere()) {
		return TW_WARN(work, _warn_last_collision, GOES_NOWHERE, &body);
	}
	const auto collision = last_collision(body, work->only_group);
	if (collision.is_null()) {
		// Leaves before the stores below, so the point and normal variables keep what an earlier
		// hit put there.
		return empty_variable(work, work->store_node_in);
	}
	// Before the first store, which may move the body again.
	const VectorOf<Body> point = collision->get_position();
	const VectorOf<Body> normal = collision->get_normal();
	work.store(work->store_node_in, collision->get_collider());
	work.store(work->store_point_in, point);
	work.store(work->store_normal_in, normal);
}

static void read(Work<TWGetLastCollisionAction> &work) {
	Node *node = work.node(work->node_path);
	// The generic lambda is compiled for both the 2D and the 3D body. A false result leads to the
	// warning, whose text covers a null node as well as one of the wrong type.
	if (!with_character(node, [&](auto &body) { read_from(work, body); })) {
		TW_WARN(work, _warn_last_collision, NO_CHARACTER, node);
	}
}

TW_DESCRIBE(TWGetLastCollisionAction) {
	kind.does<read>();

	TW_SETTING(node_path, "The character body. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(only_group,
			"Only count what is picked here, so the floor under a character's feet does not hide the enemy it ran into. Anything counts whatever it met last.");
	TW_SETTING(store_node_in, "The variable the node it bumped into goes into. Emptied while it bumps into nothing.");
	TW_SETTING(store_point_in,
			"The variable the point where they met goes into. The last one is kept while it bumps into nothing.");
	TW_SETTING(store_normal_in,
			"The variable the way the surface faces goes into, such as straight out of a wall or up from a floor. Spawn uses it to stand sparks on that surface.");
}
