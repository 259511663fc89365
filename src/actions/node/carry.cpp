#include "base/beside.hpp"
#include "base/node_paths.hpp"
#include "kind/kind.hpp"
#include "toolbox/motion/body.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/motion/placing.hpp"
#include "toolbox/nodes/add_child.hpp"
#include "toolbox/nodes/claims.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/physics/bounds.hpp"
#include "toolbox/physics/changes.hpp"
#include "toolbox/physics/collision_shapes.hpp"
#include "toolbox/physics/rigid_bodies.hpp"

#include <godot_cpp/classes/kinematic_collision2d.hpp>
#include <godot_cpp/classes/kinematic_collision3d.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>

using namespace godot;

enum { NO_THING, NO_HAND, CARRIES_ITSELF, CANNOT_FLY };

class TWCarryAction : public TWMachineAction {
	TW_KIND(TWCarryAction, TWMachineAction,
			"Pick something up and carry it, then put it down or throw it. It could be a crate, a key, a ball or a torch. What is carried moves with whatever carries it, as if held, and stops bumping into things while it is held. Works in 2D and in 3D. Put a Marker3D or Marker2D where the hand is and set Carried By to it, or leave Carried By empty to carry it at Self.")

	TW_ENUM(Change, PICK_UP, PUT_DOWN, THROW)

	Change change = PICK_UP;
	NodePath node_path;
	NodePath carried_by_path;
	bool snap_to_the_hand = true;
	Variant throw_speed = Vector3(0, 2, -8);

	String summary_default() const override {
		return vformat(change == THROW		 ? "Throw %s"
						: change == PUT_DOWN ? "Put down %s"
											 : "Pick up %s",
				name_in_line(node_path, not_picked()));
	}
	bool works_after_finishing_default() const override { return false; }
	bool needs_every_tick_default() const override { return false; }

	void _warn_carry(TWMachineBase *m, int32_t index, int32_t which, Node *thing) const {
		static constexpr Warning warnings[] = {
			"Carry on {machine}: {reason}, so there is nothing to {verb}. Pick it under Node, often a node variable such as the thing just touched.",
			"Carry on {machine}: there is no node at {hand} to carry {thing}, so it is not picked up. Pick the hand under Carried By, or leave it empty for Self.",
			"Carry on {machine}: {thing} cannot carry itself, so it is not picked up. Pick something else under Carried By.",
			"Carry on {machine}: {thing} is a {class}, which has no speed of its own, so it is let go but cannot fly. Throw a RigidBody or a CharacterBody.",
		};
		const String verb = label_of(text_of_enum(change), change).to_lower();
		if (which == NO_THING ? verb.is_empty() : !thing) {
			return;
		}
		report_warning(warnings, is_any_of(which, NO_THING, NO_HAND, CARRIES_ITSELF) ? which : CANNOT_FLY, m, index,
				{ { "reason",
						  node_path.is_empty() ? String("no node is picked")
											   : vformat("there is no node at %s", path_in_words(node_path)) },
						{ "verb", verb }, { "hand", path_in_words(carried_by_path) }, { "thing", thing },
						{ "class", thing ? thing->get_class() : String() } });
	}
};

using Carry = TWCarryAction;

// What is carried has a record of how it was, so that any design can put it down.
static Dictionary record_of(const Node *thing) {
	return thing->get_meta(carried_key(), Dictionary());
}

static void stay_when_carrier_is_freed(Node *thing, const LateArguments &);
static Beside<Callable> carrier_watches;

static void hold_still(Node *thing) {
	Dictionary record;
	record[TW_NAME("parent")] = thing->get_parent();
	if (is_collision_object(thing)) {
		record[TW_NAME("layer")] = value_underneath(thing, TW_NAME("collision_layer"));
		record[TW_NAME("mask")] = value_underneath(thing, TW_NAME("collision_mask"));
		change_for_good(thing, TW_NAME("collision_layer"), 0);
		change_for_good(thing, TW_NAME("collision_mask"), 0);
	}
	if (is_rigid_body(thing)) {
		record[TW_NAME("frozen")] = value_underneath(thing, TW_NAME("freeze"));
		change_for_good(thing, TW_NAME("freeze"), true);
	}
	thing->set_meta(carried_key(), record);
	note_carried(thing);
	const Callable watch = late_call(thing, "Carry: the carrier goes", stay_when_carrier_is_freed);
	thing->connect(TW_NAME("tree_exiting"), watch);
	carrier_watches.of(thing) = watch;
}

static void set_free(Node *thing) {
	const Dictionary record = record_of(thing);
	thing->remove_meta(carried_key());
	if (const Callable *watch = carrier_watches.find(thing)) {
		thing->disconnect(TW_NAME("tree_exiting"), *watch);
		carrier_watches.forget(thing);
	}
	if (record.has(TW_NAME("layer"))) {
		change_for_good(thing, TW_NAME("collision_layer"), record[TW_NAME("layer")]);
		change_for_good(thing, TW_NAME("collision_mask"), record.get(TW_NAME("mask"), 0));
	}
	if (record.has(TW_NAME("frozen"))) {
		change_for_good(thing, TW_NAME("freeze"), record[TW_NAME("frozen")]);
	}
}

static void pick_up(Node *thing, Node *hand, bool snaps) {
	const HeldNode held(thing);
	about_to_leave(thing);
	// From one hand to another it keeps its first record.
	if (record_of(thing).is_empty()) {
		hold_still(thing);
	}
	TWMachine::move_node(thing, hand);
	if (!snaps) {
		return;
	}
	if (Node3D *solid = Object::cast_to<Node3D>(held.get())) {
		solid->set_transform(Transform3D(Basis::from_scale(solid->get_scale()), Vector3()));
	} else if (Node2D *flat = Object::cast_to<Node2D>(held.get())) {
		flat->set_position(Vector2());
		flat->set_rotation(0);
	}
}

static Vector2 thrown_by(const Node2D &hand, const Vector3 &speed) {
	return hand.get_global_transform().orthonormalized().basis_xform(
			Vector2(faces_left(&hand) ? -speed.x : speed.x, speed.y));
}

static Vector3 thrown_by(const Node3D &hand, const Vector3 &speed) {
	return turned_with(hand, speed);
}

template <typename Hand, typename Rigid, typename Character>
static void give_speed(Node *thing, const Node *thrower, const Vector3 &speed) {
	const Hand *hand = Object::cast_to<Hand>(thrower);
	if (!hand || !hand->is_inside_tree()) {
		return;
	}
	if (Rigid *rigid = Object::cast_to<Rigid>(thing)) {
		rigid->set_linear_velocity(thrown_by(*hand, speed));
	} else if (Character *character = Object::cast_to<Character>(thing)) {
		character->set_velocity(thrown_by(*hand, speed));
		note_thrown(*character, character->get_velocity());
	}
}

// A thing that lies in whoever carried it would be pushed out by the physics, and through a wall where there is no room
// for both.
template <typename Body, typename Box>
static void collide_once_apart(Body *thing, const HeldNode &held_carrier) {
	constexpr double seconds = 0.1;
	Body *carrier = Object::cast_to<Body>(held_carrier.get());
	Box own, others;
	if (!carrier) {
		return;
	}
	if (thing->is_inside_tree() && find_bounds(*thing, own) && find_bounds(*carrier, others) &&
			own.intersects(others)) {
		const auto look_again = [held_carrier](Body *late, const LateArguments &) {
			collide_once_apart<Body, Box>(late, held_carrier);
		};
		thing->get_tree()
				->create_timer(seconds, false)
				->connect(TW_NAME("timeout"), late_call(thing, "Carry: look whether it is apart", look_again));
	} else {
		thing->remove_collision_exception_with(carrier);
	}
}

// A hand may reach through a wall. What it lets go stays on its carrier's side.
template <typename Body, typename Collision, typename Box>
static void leave_carrier(Node *thing, Node *hand) {
	Body *body = Object::cast_to<Body>(thing);
	Body *carrier = body && hand ? first_above<Body>(hand) : nullptr;
	Box bounds;
	if (!carrier || !find_bounds(*carrier, bounds) || body->get_collision_exceptions().has(carrier)) {
		return;
	}
	const Placing placing(body);
	auto pose = body->get_global_transform();
	const auto way = pose.get_origin() - bounds.get_center();
	pose.set_origin(bounds.get_center());
	Ref<Collision> wall;
	wall.instantiate();
	body->add_collision_exception_with(carrier);
	if (body->test_move(pose, way, wall)) {
		body->set_global_position(pose.get_origin() + wall->get_travel());
	}
	collide_once_apart<Body, Box>(body, HeldNode(carrier));
}

static void set_upright(Node *thing) {
	if (Node3D *solid = Object::cast_to<Node3D>(thing)) {
		const Basis upright = Basis::from_euler(Vector3(0, solid->get_global_rotation().y, 0));
		solid->set_global_basis(upright * Basis::from_scale(solid->get_scale()));
	}
}

static Node *way_back(Node *thing) {
	for (Node *parent : { first_parent_of(thing), thing->get_tree()->get_current_scene() }) {
		if (parent && parent->is_inside_tree() && !is_or_holds(thing, parent)) {
			return parent;
		}
	}
	return thing->get_tree()->get_root();
}

static void let_go(Node *thing, const Vector3 &speed) {
	if (!is_carried(thing) || !thing->is_inside_tree()) {
		return;
	}
	const HeldNode held(thing);
	const HeldNode hand(thing->get_parent());
	TWMachine::move_node(thing, way_back(thing));
	if (!held.get() || thing->get_parent() == hand.get()) {
		return;
	}
	set_upright(thing);
	set_free(thing);
	leave_carrier<PhysicsBody2D, KinematicCollision2D, Rect2>(thing, hand.get());
	leave_carrier<PhysicsBody3D, KinematicCollision3D, AABB>(thing, hand.get());
	if (speed != Vector3()) {
		give_speed<Node2D, RigidBody2D, CharacterBody2D>(thing, hand.get(), speed);
		give_speed<Node3D, RigidBody3D, CharacterBody3D>(thing, hand.get(), speed);
	}
}

// Whoever frees a carrier doesn't mean what he holds.
static void stay_when_carrier_is_freed(Node *thing, const LateArguments &) {
	Node *hand = thing->get_parent();
	const Node *carrier = hand;
	while (carrier && !carrier->is_queued_for_deletion()) {
		carrier = carrier->get_parent();
	}
	if (!carrier || thing->is_queued_for_deletion()) {
		return;
	}
	const auto join = [owner = HeldNode(thing->get_owner()), pose = thing->get(TW_NAME("global_transform"))](
							  Node *home, Node *dropped) {
		add_named_child(home, dropped);
		dropped->set_owner(owner.get());
		dropped->set(TW_NAME("global_transform"), pose);
		set_upright(dropped);
	};
	// The hand can't let it go before it has left the tree itself.
	const auto drop = [join, home = HeldNode(way_back(thing))](Node *dropped, const LateArguments &) {
		Node *parent = home.get();
		if (is_carried(dropped) && parent && parent->is_inside_tree()) {
			dropped->get_parent()->remove_child(dropped);
			set_free(dropped);
			join_safely(nullptr, parent, dropped, "Carry: drop later", join);
		}
	};
	hand->connect(TW_NAME("tree_exited"), late_call(thing, "Carry: drop", drop), Object::CONNECT_ONE_SHOT);
}

static void take(Work<Carry> &work, Node *thing) {
	Node *hand = work.node(work->carried_by_path);
	if (!hand || is_or_holds(thing, hand)) {
		return TW_WARN(work, _warn_carry, hand ? CARRIES_ITSELF : NO_HAND, thing);
	}
	move_safely(work.machine, thing, hand, "Carry: move later",
			[by = HeldNode(hand), snaps = work->snap_to_the_hand](Node *node) {
				if (by.get() && node->get_parent() && !is_or_holds(node, by.get())) {
					pick_up(node, by.get(), snaps);
				}
			});
}

static void release(Work<Carry> &work, Node *thing) {
	const bool throws = work->change == Carry::THROW;
	const bool falls_short =
			throws && is_carried(thing) && !is_rigid_body(thing) && !with_character(thing, [](auto &) {});
	const HeldNode held(thing);
	move_safely(work.machine, thing, way_back(thing), "Carry: move later",
			[speed = throws ? as_vector3(work->throw_speed) : Vector3()](Node *node) { let_go(node, speed); });
	if (falls_short) {
		TW_WARN(work, _warn_carry, CANNOT_FLY, held.get());
	}
}

static void carry(Work<Carry> &work) {
	Node *thing = work->node_path.is_empty() ? nullptr : work.node(work->node_path);
	if (!thing || !thing->is_inside_tree()) {
		TW_WARN(work, _warn_carry, NO_THING, nullptr);
	} else if (work->change == Carry::PICK_UP) {
		take(work, thing);
	} else if (is_any_of(work->change, Carry::PUT_DOWN, Carry::THROW)) {
		release(work, thing);
	}
}

TW_DESCRIBE(TWCarryAction) {
	kind.does_once<carry>();

	TW_SETTING(change, "What to do.");
	TW_SETTING(node_path,
			"What gets picked up, put down or thrown. This is often a node variable, such as the thing just touched.");
	TW_SETTING(carried_by_path,
			"What carries it, such as a marker at the character's hand, for Pick Up. Leave empty for Self, the node this Machine works on.")
			.shown_for<&self_type::change, PICK_UP>();
	TW_SETTING(snap_to_the_hand,
			"Move it to the carrier's hand as it is picked up. Off keeps it where it is, carried from there.")
			.shown_for<&self_type::change, PICK_UP>();
	kind.setting<&self_type::throw_speed>("throw",
				"How hard it is thrown, for Throw, in the directions the carrier faces. In 3D, forward is minus Z and up is Y, in metres a second. In 2D, forward is X and down is Y, in pixels a second.")
			.declared(Variant::VECTOR3)
			.in_2d(Vector2(200, -120))
			.shown_for<&self_type::change, THROW>();

	TW_METHOD(_warn_carry, "m", "index", "which", "thing", DEFVAL(Variant()));
}
