/*
 * Carries a node by moving it under a hand, with claims on its collision and freezing while it is
 * held, and puts it back under a fitting parent when it is let go. The node's meta keeps a record
 * with its first parent, and held_things keeps its claims; hold_still sets up both and set_free
 * clears both. Picking up runs from carry through take to pick_up, letting go from carry through
 * release to let_go. Both moves go through move_safely and may come later, so the callbacks check
 * again what was checked before. When the carrier leaves the tree, outlive_carrier brings the
 * carried node back by another road.
 */
#include "base/beside.hpp"
#include "base/carried.hpp"
#include "base/node_paths.hpp"
#include "kind/kind.hpp"
#include "toolbox/motion/body.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/nodes/add_child.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/nodes/marks.hpp"
#include "toolbox/nodes/property_tween.hpp"
#include "toolbox/nodes/saved_notes.hpp"
#include "toolbox/nodes/switched_off.hpp"
#include "toolbox/physics/bounds.hpp"
#include "toolbox/physics/changes.hpp"
#include "toolbox/physics/collision_shapes.hpp"
#include "toolbox/physics/rigid_bodies.hpp"

#include <godot_cpp/classes/scene_tree_timer.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

using namespace godot;

// In the order of the warnings in _warn_carry, which uses these as indexes.
enum { NO_THING, NO_HAND, CARRIES_ITSELF, CANNOT_FLY };

class TWCarryAction : public ActionWithoutUpdates {
	TW_KIND(TWCarryAction, TWMachineAction,
			"Pick something up and carry it, then put it down or throw it. It could be a crate, a key, a ball or a torch. What is carried moves with whatever carries it, as if held, and stops bumping into things while it is held. Works in 2D and in 3D. Put a Marker3D or Marker2D where the hand is and set Carried By to it, or leave Carried By empty to carry it at Self.")

	TW_ENUM(Change, PICK_UP, PUT_DOWN, THROW)

	Change change = PICK_UP;
	NodePath node_path;
	NodePath carried_by_path;
	bool snap_to_the_hand = true;
	// In the carrier's directions. A carrier in 2D uses X and Y only.
	Variant throw_speed = Vector3(0, 2, -8);

	String summary_default() const override {
		return vformat(change == THROW		 ? "Throw %s"
						: change == PUT_DOWN ? "Put down %s"
											 : "Pick up %s",
				name_in_line(node_path, not_picked()));
	}

	void _warn_carry(TWMachineBase *m, int32_t index, int32_t which, Node *thing) const {
		static constexpr Warning warnings[] = {
			"Carry on {machine}: {reason}, so there is nothing to {verb}. Pick it under Node, often a node variable such as the thing just touched.",
			"Carry on {machine}: there is no node at {hand} to carry {thing}, so it is not picked up. Pick the hand under Carried By, or leave it empty for Self.",
			"Carry on {machine}: {thing} cannot carry itself, so it is not picked up. Pick something else under Carried By.",
			"Carry on {machine}: {thing} is a {class}, which has no speed of its own, so it is let go but cannot fly. Throw a RigidBody or a CharacterBody.",
		};
		const String verb = label_of(text_of_enum(change), change).to_lower();
		// Without a thing there is only the verb to check, so NO_THING gives up when the change
		// has no label. The other warnings name the thing and give up when it is null.
		if (which == NO_THING ? verb.is_empty() : !thing) {
			return;
		}
		// Any number outside the first three counts as CANNOT_FLY, so the index stays within the
		// four warnings.
		report_warning(warnings, is_any_of(which, NO_THING, NO_HAND, CARRIES_ITSELF) ? which : CANNOT_FLY, m, index,
				{ { "reason",
						  node_path.is_empty() ? String("no node is picked")
											   : vformat("there is no node at %s", path_in_words(node_path)) },
						{ "verb", verb }, { "hand", path_in_words(carried_by_path) }, { "thing", thing },
						{ "class", thing ? thing->get_class() : String() } });
	}
};

using Carry = TWCarryAction;

// Of what is carried, so that any design can put it down: what keeps it in the hand and has it touch nothing.
static Beside<std::vector<Claim>> held_things;

static void outlive_carrier(Node *thing);

// Has the thing touch nothing and, if it is a rigid body, stay frozen, until set_free ends the
// claims. The home must be passed in, since by now the thing may already hang in a hand.
static void hold_still(Node *thing, Node *home) {
	std::vector<Claim> claims;
	Dictionary record;
	record[TW_NAME("parent")] = home;
	const auto claim = [&](const StringName &entry, const StringName &property, const Variant &value) {
		// Noted before the claim below is made, so the record keeps the value from before this
		// hold and not the 0 or true that the claim brings.
		record[entry] = value_underneath(thing, property);
		claims.emplace_back(thing, property, value, Claim::FIRM);
	};
	if (is_collision_object(thing)) {
		claim(TW_NAME("layer"), TW_NAME("collision_layer"), 0);
		claim(TW_NAME("mask"), TW_NAME("collision_mask"), 0);
	}
	if (is_rigid_body(thing)) {
		claim(TW_NAME("frozen"), TW_NAME("freeze"), true);
	}
	held_things.of(thing) = claims;
	thing->set_meta(carried_key(), record);
	note_carried(thing);
	const Callable watch = callable_mp_static(&outlive_carrier).bind(thing);
	// The same thing can be held again, as when a saved note is restored, and connecting the same
	// callable twice is an error in the engine.
	if (!thing->is_connected(TW_NAME("tree_exiting"), watch)) {
		thing->connect(TW_NAME("tree_exiting"), watch);
	}
}

// A copy that lies where its original came from is free. Any other hangs in a hand, too, or in the copy of one.
static const LookAtCopies with_records("tarnwick_carried", [](Node *joined) {
	// One that already has claims here is left alone. For the others the home is read before the
	// record that goes with the copy is removed.
	if (!held_things.find(joined)) {
		Node *home = first_parent_of(joined);
		settle_copy(joined);
		joined->remove_meta(carried_key());
		if (home != joined->get_parent()) {
			hold_still(joined, home);
		}
	}
});

// What hangs in a mirrored hand is mirrored as well, and at home no more. Its top stays its top.
static void move_under(Node *parent, Node *thing) {
	const HeldNode held(thing);
	Node2D *flat = as_class<Node2D>(thing);
	// The signs from before the move, put back after it. Scale (1, -1) turned half way round is
	// the same as (-1, 1) not turned at all, so in that case both signs are swapped to give the
	// second form.
	Vector2 sides = flat ? flat->get_scale().sign() : Vector2();
	// The engine may say of a mirrored one that it is upside down and half way round.
	if (flat && sides.x * sides.y < 0 && Math::cos(flat->get_rotation()) < 0) {
		sides = -sides;
	}
	TWMachine::move_node(thing, parent);
	if (flat && held.get()) {
		const Vector2 scale = flat->get_scale();
		const real_t turn = flat->get_rotation();
		// Say sides is (1, 1) and the engine now tells of scale (1, -1) and a turn of PI. The Y
		// signs differ, so the turn becomes 0 and the scale (1, 1). Setting the scale alone would
		// leave it upside down.
		flat->set_rotation(scale.y * sides.y < 0 ? turn - std::copysign(real_t(Math::PI), turn) : turn);
		flat->set_scale(scale.abs() * sides);
	}
}

static Basis upright(const Basis &basis, double heading) {
	// A negative determinant means the basis is mirrored. That goes into X alone, so a mirrored
	// scale of 2 becomes (-2, 2, 2) and up stays up. Tilt is dropped and only the given heading is
	// kept.
	const Vector3 sides(basis.determinant() < 0 ? -1 : 1, 1, 1);
	return Basis(Vector3(0, 1, 0), heading) * Basis::from_scale(basis.get_scale_abs() * sides);
}

static void pick_up(Node *thing, Node *hand, bool snaps) {
	// Whatever moves it measures from where it lay. Whoever waits for that goes on once it is in the hand.
	const EndedChange earlier(thing, TW_NAME("position"));
	const HeldNode held(thing);
	about_to_leave(thing);
	// From one hand to another it keeps its first record.
	if (!is_carried(thing)) {
		// Comes before the move, while the parent is still the home to go back to.
		hold_still(thing, thing->get_parent());
	}
	move_under(hand, thing);
	if (!snaps) {
		return;
	}
	// Asked of held and not of thing, which may have been freed during the move. Snapping clears
	// the position and the turn, but keeps the scale.
	if (Node3D *solid = Object::cast_to<Node3D>(held.get())) {
		solid->set_transform(Transform3D(upright(solid->get_basis(), 0), Vector3()));
	} else if (Node2D *flat = Object::cast_to<Node2D>(held.get())) {
		flat->set_position(Vector2());
		flat->set_rotation(0);
	}
}

static void give_speed(Node *thing, Node *thrower, Vector3 speed) {
	with_2d_or_3d<Node2D, Node3D>(thrower, [&](const auto &hand) {
		if (is_2d(&hand) && faces_left(&hand)) {
			// A 2D carrier that faces left throws to the left: (200, -120) becomes (-200, -120)
			// before it is turned with the hand. The parameter is a copy, so the setting stays as
			// it is.
			speed.x = -speed.x;
		}
		const Variant velocity = turned_with(hand, as_vector_of(hand, speed));
		// A thing that is neither a rigid body nor a character gets no speed here. For those
		// release gives the warning.
		with_rigid_body(thing, [&](auto &body) { body.set_linear_velocity(velocity); });
		with_character(thing, [&](auto &body) {
			body.set_velocity(velocity);
			note_thrown(body, velocity);
		});
	});
}

// A thing that lies in whoever carried it would be pushed out by the physics, and through a wall where there is no room
// for both.
template <typename Body>
static void collide_once_apart(Body *thing, const HeldNode &held_carrier) {
	constexpr double seconds = 0.1;
	std::conditional_t<is_flat<Body>, Rect2, AABB> own, others;
	Body *carrier = Object::cast_to<Body>(held_carrier.get());
	// While the two bounds overlap, this looks again every tenth of a second. Once they are apart,
	// or the thing has left the tree, or a bound can't be found, the exception is removed. If the
	// carrier is gone there is nothing left to remove.
	if (carrier && thing->is_inside_tree() && find_bounds(*thing, own) && find_bounds(*carrier, others) &&
			own.intersects(others)) {
		// Takes the HeldNode along and not the plain pointer, since the carrier may be freed
		// during the wait.
		const auto look_again = [=](Body *late, const LateArguments &) { collide_once_apart(late, held_carrier); };
		thing->get_tree()->create_timer(seconds)->connect(
				TW_NAME("timeout"), late_call(thing, "Carry: look whether it is apart", look_again));
	} else if (carrier) {
		thing->remove_collision_exception_with(carrier);
	}
}

// A hand may reach through a wall. What it lets go stays on its carrier's side.
template <typename Body>
static void leave_carrier(Body &body, Node *hand) {
	Body *carrier = hand ? first_above<Body>(hand) : nullptr;
	std::conditional_t<is_flat<Body>, Rect2, AABB> bounds;
	// An exception that is already there is left alone, because collide_once_apart would remove it
	// in the end.
	if (!carrier || is_out_of_play(&body) || !find_bounds(*carrier, bounds) ||
			body.get_collision_exceptions().has(carrier)) {
		return;
	}
	const Placing placing(&body);
	auto pose = body.get_global_transform();
	// The body is swept from the middle of its carrier to where the hand had it. With the middle
	// at X 0, the body at X 3 and a wall that stops it after 1.2, it ends up at X 1.2. If nothing
	// is met it stays where it was.
	const auto way = pose.get_origin() - bounds.get_center();
	pose.set_origin(bounds.get_center());
	// Must come before the sweep, which starts inside the carrier and would otherwise meet the
	// carrier first.
	body.add_collision_exception_with(carrier);
	if (const auto wall = met_from(body, pose, way); wall.is_valid()) {
		body.set_global_position(pose.get_origin() + wall->get_travel());
	}
	collide_once_apart(&body, HeldNode(carrier));
}

// The first parent if it is still in the tree, else the current scene, else the root. A parent
// that is the thing itself or lies under it is passed over, as a node can't hang under itself. The
// thing must be in the tree.
static Node *way_back(Node *thing) {
	for (Node *parent : { first_parent_of(thing), thing->get_tree()->get_current_scene() }) {
		if (parent && parent->is_inside_tree() && !is_or_holds(thing, parent)) {
			return parent;
		}
	}
	return thing->get_tree()->get_root();
}

static void set_free(Node *thing) {
	if (Node3D *solid = Object::cast_to<Node3D>(thing)) {
		const Basis now = solid->get_global_basis();
		// The Z column of a basis turned by h about Y is (sin h, 0, cos h), so atan2 gives h back.
		// A Z column of (1, 0, 0) gives a quarter turn. The thing stands upright again and still
		// faces the same way.
		solid->set_global_basis(upright(now, Math::atan2(now.get_column(2).x, now.get_column(2).z)));
	}
	note_back(thing);
	thing->remove_meta(carried_key());
	// Taken out of held_things before they end, so that whatever runs as the values come back
	// finds the thing no longer held.
	std::vector<Claim> claims = std::move(held_things.of(thing));
	held_things.forget(thing);
	end_all(claims);
}

// By where it was taken from.
static const SavedNote with_home(
		"in a hand", [](Node *thing) { return is_carried(thing) ? Variant(way_back(thing)) : Variant(); },
		[](Node *thing, const Variant &home) {
			// Let go first, so that hold_still makes its record from the free values and the old
			// claims don't mix with the new. A saved note without a home leaves the thing free.
			if (is_carried(thing)) {
				set_free(thing);
			}
			if (Node *before = as_node(home)) {
				hold_still(thing, before);
			}
		});

static void let_go(Node *thing, const Vector3 &speed) {
	if (!is_carried(thing) || !thing->is_inside_tree()) {
		return;
	}
	const EndedChange earlier(thing, TW_NAME("position"));
	const HeldNode held(thing);
	// The hand and the way back are both looked up before the move, which changes the parent.
	const HeldNode hand(thing->get_parent());
	Node *home = way_back(thing);
	move_under(home, thing);
	// Scripts that run during the move may free the thing or take it elsewhere. Then its record
	// and claims are left alone.
	if (!held.get() || thing->get_parent() != home) {
		return;
	}
	// The claims end before the speed is given, because a frozen body would not fly. Leaving the
	// carrier also comes first, so the throw starts from the place that was corrected for walls.
	set_free(thing);
	with_2d_or_3d<PhysicsBody2D, PhysicsBody3D>(thing, [&](auto &body) { leave_carrier(body, hand.get()); });
	if (speed != Vector3() && hand.get() && hand.get()->is_inside_tree()) {
		give_speed(thing, hand.get(), speed);
	}
}

// The hand can't let it go before it has left the tree itself, and by then somebody else may have taken it.
static void outlive_carrier(Node *thing) {
	if (let_go_with(thing) != thing) {
		return;
	}
	// The owner and the pose are taken now, while the thing is still in the tree. By the time of
	// the drop it has no global place to ask for.
	const auto join = [owner = HeldNode(thing->get_owner()), pose = thing->get(TW_NAME("global_transform"))](
							  Node *home, Node *dropped) {
		// The order counts: an owner has to be above the node, and a global transform needs the
		// node in the tree.
		add_named_child(home, dropped);
		dropped->set_owner(owner.get());
		dropped->set(TW_NAME("global_transform"), pose);
		set_free(dropped);
	};
	const auto drop = [join, home = HeldNode(way_back(thing))](Node *dropped, const LateArguments &) {
		Node *last = dropped->get_parent();
		// Drops it only if its parent is still out of the tree. A carrier that was merely moved is
		// back in by then and keeps what it carries.
		if (home.get() && home.get()->is_inside_tree() && last && !last->is_inside_tree()) {
			last->remove_child(dropped);
			join_safely(nullptr, home.get(), dropped, "Carry: drop later", join);
		}
	};
	thing->get_parent()->connect(
			TW_NAME("tree_exited"), late_call(thing, "Carry: drop", drop), Object::CONNECT_ONE_SHOT);
}

static void take(Work<Carry> &work, Node *thing) {
	Node *hand = work.node(work->carried_by_path);
	// A hand that is the thing, or lies somewhere under it, would make the tree a loop.
	if (!hand || is_or_holds(thing, hand)) {
		return TW_WARN(work, _warn_carry, hand ? CARRIES_ITSELF : NO_HAND, thing);
	}
	move_safely(work.machine, thing, hand, "Carry: move later",
			[by = HeldNode(hand), snaps = work->snap_to_the_hand](Node *node) {
				// Checked again because the move may come later, when the hand may be freed, the
				// node may have no parent, or the hand may have been put under the node.
				if (by.get() && node->get_parent() && !is_or_holds(node, by.get())) {
					pick_up(node, by.get(), snaps);
				}
			});
}

static void release(Work<Carry> &work, Node *thing) {
	const bool throws = work->change == Carry::THROW;
	// Worked out before the move, since let_go removes the record and is_carried would then say
	// no. The empty function only serves to ask whether it is a character.
	const bool falls_short =
			throws && is_carried(thing) && !is_rigid_body(thing) && !with_character(thing, [](auto &) {});
	const HeldNode held(thing);
	// Putting down passes a zero speed, for which let_go gives none.
	move_safely(work.machine, thing, way_back(thing), "Carry: move later",
			[speed = throws ? as_vector3(work->throw_speed) : Vector3()](Node *node) { let_go(node, speed); });
	if (falls_short) {
		TW_WARN(work, _warn_carry, CANNOT_FLY, held.get());
	}
}

static void carry(Work<Carry> &work) {
	// An empty path means no node here and not Self, so it ends in the warning.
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
			.vector(Vector2(200, -120))
			.shown_for<&self_type::change, THROW>();

	TW_METHOD(_warn_carry, "m", "index", "which", "thing", DEFVAL(Variant()));
}
