/*
 * Runs the actions that push, freeze, switch and read physics bodies in a small world and checks
 * what comes of them. The first two tests check captions and warnings from tables; the others put
 * a machine with one action on a body, let frames pass with play, and read the body's properties
 * or the machine's variables. Most of them run through in_2d_and_3d, so positions go through
 * yard.at and lengths are multiplied by yard.unit, which is 100 pixels to a metre in 2D. Frames
 * count as time, sixty to a second, so the numbers given to play decide which timed changes have
 * ended.
 */
#include "yard.hpp"

#include "support/scripts.hpp"

#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;
using namespace test;

// Reaches the static methods of the action classes through Godot's class registry, by name, so no
// header of theirs is needed. The names are plain strings: a renamed class or method still
// compiles here and shows up only when the test runs.
template <typename... Args>
static Variant ask(const char *kind, const char *method, const Args &...arguments) {
	return ClassDBSingleton::get_singleton()->class_call_static(kind, method, arguments...);
}

TEST("actions on bodies read as what they do") {
	// Layer 1 gets a name and layer 3 gets none here, so that a mask of 5 (1 + 4) reads as "World,
	// 3" in a row below: a name where there is one, otherwise the number.
	ProjectSettings::get_singleton()->set_setting("layer_names/3d_physics/layer_1", "World");
	const NodePath door("../Door");
	// Each row holds a class, the settings that differ from its defaults, and the whole caption.
	// Empty settings therefore pin the defaults too. With a strength variable the vector gives
	// just the direction, so the default (0, 5, 0) reads as (0, 1, 0) at [wind].
	expect_captions({
			{ "TWApplyForceAction", {}, "Impulse (0, 5, 0)" },
			{ "TWApplyForceAction", { { "kind", 0 }, { "strength_variable", "wind" }, { "node_path", door } },
					"Force along (0, 1, 0) at [wind] on Door" },
			{ "TWExplosionAction", {}, "Explosion enemies within 6: 100 to 10 damage" },
			{ "TWExplosionAction", { { "event_name", "" }, { "group", "" } },
					"Explosion everything within 6: 100 to 10 damage, sent as (pick one)" },
			{ "TWExplosionAction", { { "damage", 0 }, { "damage_at_edge", 0 } },
					"Explosion enemies within 6: push 10, no damage" },
			{ "TWFreezeAction", { { "change", 2 }, { "for_seconds", 3 } }, "Gravity off for Self for 3 s" },
			{ "TWEventOnCollisionAction", { { "store_node_in", "hit" } }, "anything touches it: keep it in hit" },
			{ "TWEventOnCollisionAction", { { "when", 1 }, { "only_group", "player" }, { "event_name", "GONE" } },
					"player stops touching it: GONE" },
			{ "TWGetContactAction", {}, "Pick a variable for where Self touches anything" },
			{ "TWGetContactAction", { { "store_speed_in", "thud" }, { "hit_event", "LANDED" } },
					"Where Self touches anything: thud = how fast, then LANDED" },
			{ "TWGetContactAction", { { "hit_event", "LANDED" } }, "Where Self touches anything: LANDED" },
			{ "TWGetLastCollisionAction", { { "store_node_in", "a" }, { "store_normal_in", "b" } },
					"What Self last bumped into (anything): a = the node, b = the normal" },
			{ "TWGetOverlappingAction", { { "store_in", "near" } }, "near = everything inside the area" },
			{ "TWGetVelocityAction", { { "store_in", "v" }, { "store_speed_in", "s" }, { "local_space", true } },
					"v = Self's own velocity, s = Self's speed" },
			{ "TWSetBodyPropertiesAction", {}, "Set Self's Mass to 1 kg" },
			{ "TWSetBodyPropertiesAction", { { "property", 5 }, { "lock_rotation", false } },
					"Unlock Self's rotation" },
			{ "TWSetCollisionAction", { { "for_seconds", 0.5 } }, "Collision off for Self for 0.5 s" },
			{ "TWSetCollisionAction", { { "change", 2 }, { "layers", 5 } }, "Put Self on layers World, 3" },
			{ "TWSetCollisionAction", { { "change", 9 }, { "layers", 0 } }, "Self passes through layers none" },
			{ "TWSetJointAction", {}, "Connect the joint again to what it held" },
			{ "TWSetJointAction", { { "node_b_path", door } }, "Connect the joint to what it holds and Door" },
			{ "TWSetJointAction", { { "change", 2 }, { "value", 8 }, { "amount", 90 } },
					String::utf8("Set the joint's Motor Target Velocity to 90°/s") },
			{ "TWSetJointAction", { { "change", 2 }, { "value", 10 } }, "Turn on Motor Enabled on the joint" },
	});
}

TEST("actions on bodies say what keeps them from working") {
	const NodePath nowhere("Nowhere");
	// Rows add the class of the node that the machine sits on, since the same settings can be
	// right on one body and wrong on another. Many expected texts break off in mid-sentence: they
	// pin the part that names the cause and leave the advice after it free to change.
	expect_warnings({
			{ "TWApplyForceAction", { { "kind", 0 } }, "Apply Force on Machine: Kind Force on Once", "RigidBody2D" },
			{ "TWApplyForceAction", { { "node_path", nowhere } },
					"Apply Force on Machine: Node points at nothing, so nothing is pushed." },
			{ "TWApplyForceAction", { { "run_mode", 1 } },
					"Apply Force on Machine: Owner is not a RigidBody or a CharacterBody, so", "Area3D", {}, false },
			{ "TWApplyForceAction", { { "kind", 2 } }, "Apply Force on Machine: Owner is a character body",
					"CharacterBody3D" },
			{ "TWExplosionAction", { { "center_path", nowhere } }, "Explosion on Machine: there is no node at Center" },
			{ "TWExplosionAction", {}, "Explosion on Machine: Owner" },
			{ "TWExplosionAction", { { "radius", 0 } }, "Explosion on Machine: its Radius is 0,", "Node3D" },
			{ "TWFreezeAction", { { "node_path", nowhere } }, "Freeze on Machine: Node points at nothing" },
			{ "TWFreezeAction", {}, "Freeze on Machine: Owner is not a RigidBody", "CharacterBody3D" },
			{ "TWFreezeAction", { { "change", 3 } }, "Freeze on Machine: Owner did not have its gravity switched off",
					"RigidBody3D" },
			{ "TWEventOnCollisionAction", { { "node_path", nowhere } },
					"Event On Collision on Machine: Node points at nothing, so the event is never sent." },
			{ "TWEventOnCollisionAction", { { "what", 1 }, { "event_name", "OW" } },
					"Event On Collision on Machine: Owner never says when something touches it, so OW is",
					"RigidBody2D" },
			{ "TWGetContactAction", {},
					"Get Contact on Machine: Owner is not a RigidBody2D or RigidBody3D, so Godot keeps no record of what it touches. Pick a RigidBody2D or RigidBody3D under Node. For a character body,",
					"CharacterBody2D" },
			{ "TWGetContactAction", {}, "Get Contact on Machine: every Store setting", "RigidBody3D" },
			{ "TWGetLastCollisionAction", { { "node_path", nowhere }, { "run_mode", 0 } },
					"Get Last Collision on Machine: there is no character body here. Pick" },
			{ "TWGetLastCollisionAction", {}, "Get Last Collision on Machine: Store Node In,", "CharacterBody2D", {},
					false },
			{ "TWGetOverlappingAction", { { "area_path", nowhere } },
					"Get Overlapping on Machine: Area points at nothing" },
			{ "TWGetOverlappingAction", {}, "Get Overlapping on Machine: Owner is not an Area2D", "StaticBody2D" },
			{ "TWGetVelocityAction", {}, "Get Velocity on Machine: Owner is not a CharacterBody or a RigidBody",
					"StaticBody3D" },
			{ "TWGetVelocityAction", {}, "Get Velocity on Machine: Store In and", "RigidBody2D" },
			{ "TWSetBodyPropertiesAction", { { "node_path", nowhere } },
					"Set Body Properties on Machine: there is no body here." },
			{ "TWSetBodyPropertiesAction", { { "property", 3 } },
					"Set Body Properties on Machine: Owner is not a RigidBody or a StaticBody, so it has no Bounce",
					"CharacterBody2D" },
			{ "TWSetBodyPropertiesAction", {},
					"Set Body Properties on Machine: Owner is not a RigidBody2D or RigidBody3D, so it has no Mass",
					"StaticBody3D" },
			{ "TWSetBodyPropertiesAction", { { "value", 0 } }, "Set Body Properties on Machine: a mass of 0 is not",
					"RigidBody3D" },
			{ "TWSetCollisionAction", { { "node_path", nowhere } },
					"Set Collision on Machine: Node points at nothing" },
			{ "TWSetCollisionAction", {}, "Set Collision on Machine: Owner has no collision shape to switch.",
					"Area2D" },
			{ "TWSetCollisionAction", { { "change", 4 } },
					"Set Collision on Machine: Owner has no collision to put on layers." },
			{ "TWSetJointAction", {}, "Set Joint on Machine: there is no joint here." },
			{ "TWSetJointAction", {}, "Set Joint on Machine: neither Node A nor Node B is picked, and Owner has held",
					"PinJoint2D" },
			{ "TWSetJointAction", { { "node_b_path", NodePath("..") } },
					"Set Joint on Machine: Node B points at Owner, which is not a body, and a PinJoint3D can only hold a PhysicsBody3D,",
					"PinJoint3D" },
			{ "TWSetJointAction", { { "change", 2 }, { "value", 1 } },
					"Set Joint on Machine: a HingeJoint3D has no Softness, so nothing was changed. Softness is a PinJoint2D's.",
					"HingeJoint3D" },
	});
}

// Three pushes side by side, five metres apart so that the bodies can't touch: an impulse, a
// steady force and a push with a broken number.
TEST("a push moves a rigid body by its kind and its strength") {
	in_2d_and_3d([](const Yard &yard) {
		Node *kicked = yard.floating("Kicked", 0, 0, 2);
		Node *blown = yard.floating("Blown", 0, 5, 2);
		Node *spoilt = yard.floating("Spoilt", 0, 10);
		play(2);
		// The variable replaces the length of the vector. An impulse of 7 along (1, 0) on a mass
		// of 2 gives 7 / 2 = 3.5 metres a second, which nothing slows down afterwards.
		doing("TWApplyForceAction", { { "force", yard.at(1, 0) }, { "strength_variable", "kick" } },
				{ { "kick", 7 * yard.unit } }, kicked);
		// Kind 0 is a force, which has to be applied again in each frame, hence run mode 1. A
		// force of 6 on a mass of 2 adds 3 metres a second in a second. One frame is worth 3 / 60
		// = 0.05, so the tolerance of 0.06 allows for one frame more or less.
		doing("TWApplyForceAction", { { "force", yard.at(6, 0) }, { "kind", 0 }, { "run_mode", 1 } }, {}, blown);
		// One component that is not a number must cancel the whole push. The body stays at rest
		// even upwards, where the component was a sound 1, because a NaN in a velocity would
		// spread to the position.
		doing("TWApplyForceAction", { { "force", Vector3(Math::NaN, 1, 0) } }, {}, spoilt);
		play(61);
		CHECK(yard.is_at(kicked->get("linear_velocity"), 3.5, 0));
		CHECK(yard.is_at(blown->get("linear_velocity"), 3, 0, 0.06));
		CHECK(yard.is_at(spoilt->get("linear_velocity"), 0, 0));
	});
}

TEST("a spin waits for a new 2D body to know its inertia") {
	const Yard yard(true);
	Node *wheel = yard.floating("Wheel", 0, 0);
	// The spin is asked for with no frame played since the wheel was made, so it has to be kept
	// until the inertia is there. A square's inertia is mass * (w² + h²) / 12, here 1 * 20000 /
	// 12, and 5000 divided by that is 3 radians a second.
	doing("TWApplyForceAction", { { "kind", 2 }, { "spin", 5000 } }, {}, wheel);
	play(15);
	// A square of 100 pixels resists with 10000 / 6.
	CHECK(std::abs(double(wheel->get("angular_velocity")) - 3) < 0.05);
}

TEST("a character is knocked back, also one whose walk sets its velocity every frame") {
	in_2d_and_3d([](const Yard &yard) {
		// Both turns point the body's own right upwards. The signs differ because Y runs down in
		// 2D and up in 3D.
		const Variant quarter_turn = yard.is_flat ? Variant(-Math::PI / 2) : Variant(Vector3(0, 0, Math::PI / 2));
		Node *loose = yard.box("CharacterBody", "Loose", 0, 9, { { "rotation", quarter_turn } });
		// In local space the push of (3, 0) turns with the body and becomes (0, 3) in the world.
		done_on(loose, "TWApplyForceAction", { { "force", yard.at(3, 0) }, { "local_space", true } });
		CHECK(yard.is_at(loose->get("velocity"), 0, 3));
		// Reading in local space undoes the same turn, so the velocity comes back as (3, 0), while
		// the speed is 3 either way.
		Node *reader = done_on(loose, "TWGetVelocityAction",
				{ { "store_in", "v" }, { "store_speed_in", "s" }, { "local_space", true } },
				{ { "v", Variant() }, { "s", 0.0 } });
		CHECK(yard.is_at(value_in(reader, "v"), 3, 0));
		CHECK(yard.measures(value_in(reader, "s"), 3));

		yard.floor();
		Node *wall = yard.box("StaticBody", "Wall", 1.2, 0.5);
		wall->add_to_group("walls");
		Node *walker = yard.box("CharacterBody", "Walker", 0, 0.5);
		// This action moves the walker by itself in each frame, so a knock written straight into
		// the velocity would be lost. The push has to get through while it runs.
		doing("TWMoveCharacterAction", {}, {}, walker);
		Node *bumps = doing("TWGetLastCollisionAction",
				{ { "only_group", "walls" }, { "store_node_in", "node" }, { "store_normal_in", "normal" } },
				{ { "node", Variant() }, { "normal", Variant() } }, walker);
		play(5);
		// The walker already stands on the floor by now. Nothing is stored because the floor is
		// not in the group that the reader asks for.
		CHECK(!value_in(bumps, "node").get_validated_object());
		done_on(walker, "TWApplyForceAction", { { "force", yard.at(8, 0) } });
		play(3);
		// The boxes are one metre wide. The walker's right side starts at 0.5 and the wall's left
		// side is at 1.2 - 0.5 = 0.7, which leaves 0.2 to go. At 8 metres a second a frame covers
		// 0.13, so three frames are enough to arrive.
		CHECK(yard.is_at(walker->get("position"), 0.2, 0.5));
		// The normal points away from the wall, back at the walker.
		CHECK(yard.points(value_in(bumps, "normal"), -1, 0));
	});
}

// An enemy whose machine keeps the damage that it is sent.
static Node *victim(Node *body) {
	body->add_to_group("enemies");
	// HIT leads from Well back to Well, so the machine can be hit again and again, and what comes
	// with the event lands in the variable damage. It therefore holds the latest blow, not a sum.
	const Array states = Array::make(state("Well", { { "HIT", "Well", "damage" } }));
	// What comes back is the machine, not the body. Callers read variables from it directly and
	// reach the body through get_parent().
	return in_tree(machine(design(states,
						   { { "variables", Array::make(variable("damage", 0.0), variable("health", 100.0)) } })),
			body);
}

// Damage falls in a straight line from 100 at the centre to 10 at the radius of 4. Near at 2 is
// halfway and gets 100 - 90 / 2 = 55, Edge at 4 still gets 10, and Far at 4.1 gets nothing.
TEST("a blast hurts by distance, each machine once, and not behind a wall") {
	in_2d_and_3d([](const Yard &yard) {
		Node *near = victim(yard.add("Node", "Near", 2, 0));
		// Head is in the group as well but belongs to the same enemy as Near. Counted by itself,
		// it would bring the count to four.
		yard.add("Node", "Head", 0, 1, {}, near->get_parent())->add_to_group("enemies");
		Node *edge = victim(yard.add("Node", "Edge", 4, 0));
		Node *far = victim(yard.add("Node", "Far", 4.1, 0));
		// A plain Node has no position, so no distance to it can be worked out and the blast has
		// to pass it over.
		Node *placeless = victim(in_tree(node("Node", "Score"), yard.root));
		Node *hidden = victim(yard.add("Node", "Hidden", -3, 0));
		// One metre wide and four high, between the bomb at 0 and Hidden at -3. Hidden is within
		// the radius, so the wall alone is what spares it.
		yard.add_shape(yard.add("StaticBody", "Wall", -1.5, 0), 1, 4);
		Node *boxed = victim(yard.add("Node", "Boxed", 0, 2));
		in_tree(node("Node", "HurtBox",
						{ { "script",
								ResourceLoader::get_singleton()->load("res://addons/tarnwick/runtime/hurt_box.gd") } }),
				boxed->get_parent());

		Node *bomb = yard.add("Node", "Bomb", 0, 0);
		play();
		// An empty group means everything in reach. Both ways must arrive at the same three: Near,
		// Edge and Boxed.
		for (const char *group : { "enemies", "" }) {
			Node *blast = done_on(bomb, "TWExplosionAction",
					{ { "radius", 4 * yard.unit }, { "group", group }, { "store_count_in", "count" } },
					{ { "count", 0 } });
			CHECK_EQ(value_in(blast, "count"), Variant(3));
		}
		CHECK_EQ(value_in(near, "damage"), Variant(55.0));
		CHECK_EQ(value_in(edge, "damage"), Variant(10.0));
		// Boxed is two metres away like Near, so its blow is 55 too, and 100 - 55 = 45. One blow
		// is expected to come off, although two blasts go off.
		CHECK_EQ(value_in(boxed, "health"), Variant(45.0));
		// Boxed is among them because its hurt box takes the blow off health, and the event that
		// would fill damage is not sent to its machine.
		for (Node *spared : { far, placeless, hidden, boxed }) {
			CHECK_EQ(value_in(spared, "damage"), Variant(0.0));
		}
	});
}

TEST("a blast throws each body once, whatever its mass and its shapes, and ends with its centre") {
	in_2d_and_3d([](const Yard &yard) {
		// In 3D the push comes from half a metre below.
		const double level = yard.is_flat ? 0 : -0.5;
		// The mass of 5 must not matter: push is a change of speed. At 2 of 4 metres half of it is
		// left, so 10 becomes 5.
		Node *crate = yard.floating("Crate", 2, level, 5);
		// With a second shape, a search by shapes can find the crate twice. Pushed twice, it would
		// end up at 10 rather than 5.
		yard.add_shape(crate, 0.5, 0.5);
		play(2);
		// The path is looked up when the action runs, so these settings can be written before Bomb
		// exists. They serve both blasts, the second of which loses its centre halfway.
		const Properties settings = { { "radius", 4 * yard.unit }, { "push", 10 * yard.unit }, { "walls", 2 },
			{ "center_path", NodePath("../Bomb") }, { "store_count_in", "count" } };
		Node *bomb = yard.add("Node", "Bomb", 0, 0);
		done_on(yard.root, "TWExplosionAction", settings);
		play();
		CHECK(yard.is_at(crate->get("linear_velocity"), 5, 0));

		Node *first = victim(yard.add("Node", "First", 0, 1));
		Node *second = victim(yard.add("Node", "Second", 0, 2));
		// Deletes the bomb while the blast is still being dealt out, at the moment when First
		// sends its event. The connection ends after one call, since a second one would delete the
		// same pointer again. The test relies on First being reached before Second.
		first->connect("event_sent", callable([=](const Array &) {
			memdelete(bomb);
			return Variant();
		}),
				Object::CONNECT_ONE_SHOT);
		// No blast can count -1, so finding it unchanged shows that a blast whose centre is gone
		// stores nothing at all. Second, which is also in reach, goes unhurt.
		CHECK_EQ(
				value_in(done_on(yard.root, "TWExplosionAction", settings, { { "count", -1 } }), "count"), Variant(-1));
		CHECK_EQ(value_in(second, "damage"), Variant(0.0));
	});
}

TEST("a freeze goes by what was asked last, and wears off") {
	in_2d_and_3d([](const Yard &yard) {
		Node *block = yard.box("RigidBody", "Block", 0, 0);
		// No frame is played between the freeze and its release, so the later request has to win
		// over one that was made in the same frame.
		doing("TWFreezeAction", {}, {}, block);
		done_on(block, "TWFreezeAction", { { "change", 1 } });
		CHECK(!block->get("freeze"));

		// The machine that asked is deleted at once. The thaw must come all the same, so the
		// countdown can't depend on that machine. Fifteen frames are 0.25 seconds, just past the
		// 0.2.
		memdelete(done_on(block, "TWFreezeAction", { { "for_seconds", 0.2 } }));
		CHECK(block->get("freeze"));
		play(15);
		CHECK(!block->get("freeze"));

		// What a script does in between counts.
		block->set("freeze", true);
		done_on(block, "TWFreezeAction", { { "change", 1 } });
		CHECK(!block->get("freeze"));

		Node *balloon = yard.box("RigidBody", "Balloon", 5, 0, { { "gravity_scale", 0.5 } });
		// Two timed changes overlap, the longer one first. After 50 frames (0.83 seconds) the
		// shorter has run out but the longer still holds, so the balloon hangs there asleep.
		doing("TWFreezeAction", { { "change", 2 }, { "for_seconds", 1 } }, {}, balloon);
		done_on(balloon, "TWFreezeAction", { { "change", 2 }, { "for_seconds", 0.5 } });
		play(50);
		CHECK(balloon->get("sleeping"));
		play(40);
		// The scale returns to the body's own 0.5. Had the second change taken the 0 that it found
		// for the original, gravity would stay off for good.
		CHECK_EQ(balloon->get("gravity_scale"), Variant(0.5));
		// Putting the scale back does not move a sleeping body, so it has to be woken too. In the
		// half second that is left it falls about 0.6 metres, well over the tolerance of 0.3.
		CHECK(!yard.is_at(balloon->get("position"), 5, 0, 0.3));
	});
}

TEST("shapes are switched by what was asked last, and only those switched are put back") {
	in_2d_and_3d([](const Yard &yard) {
		Node *door = yard.add("StaticBody", "Door", 0, 0);
		Node *own = yard.add_shape(door);
		Node *spare = yard.add_shape(door);
		Node *inner = yard.add_shape(yard.add("Area", "Handle", 0, 0, {}, door));
		// Three ways to gather: shapes_of stops at the body's own two, all_shapes_in goes on into
		// the area below it and finds the third, and bodies_of finds the door from the root
		// without listing that area.
		CHECK_EQ(Array(ask("TWSetCollisionAction", "shapes_of", door)).size(), 2);
		CHECK_EQ(Array(ask("TWSetCollisionAction", "all_shapes_in", door)).size(), 3);
		CHECK_EQ(names_of(ask("TWSetCollisionAction", "bodies_of", yard.root)), "Door");

		doing("TWSetCollisionAction", {}, {}, door);
		done_on(door, "TWSetCollisionAction", { { "change", 1 } });
		CHECK(!own->get("disabled"));

		// Switched off by hand before the action runs. The timed change must remember which shapes
		// it switched itself; if it turned on all of them at the end, this one would come on as
		// well.
		spare->set("disabled", true);
		done_on(door, "TWSetCollisionAction", { { "for_seconds", 0.2 } });
		// The area inside the door keeps its shape: switching a body leaves alone what belongs to
		// another collision object below it.
		CHECK(own->get("disabled") && !inner->get("disabled"));
		play(15);
		CHECK(!own->get("disabled") && spare->get("disabled"));
	});
}

TEST("what sleeps on a bridge falls when the bridge's time is up") {
	in_2d_and_3d([](const Yard &yard) {
		Node *bridge = yard.floor();
		// The shape starts out disabled, so here the timed change turns it on and its end turns it
		// off, the opposite of the door above.
		bridge->get_child(0)->set("disabled", true);
		done_on(bridge, "TWSetCollisionAction", { { "change", 1 }, { "for_seconds", 2 } });
		Node *crate = yard.box("RigidBody", "Crate", 0, 0.5);
		play(100);
		CHECK(crate->get("sleeping"));
		// By now 160 frames have passed, or 2.67 seconds, and the bridge ended at 2. A sleeping
		// body doesn't notice that its support is gone, so the action has to wake it. It then
		// falls for 0.67 seconds, about two metres.
		play(60);
		CHECK(!yard.is_at(crate->get("position"), 0, 0.5, 1));
	});
}

TEST("timed changes of layers each put back their own bits") {
	in_2d_and_3d([](const Yard &yard) {
		Node *player = yard.box("CharacterBody", "Player", 0, 0, { { "collision_mask", 3 } });
		// Takes bit 2 out of the mask for 0.2 seconds: 3 becomes 1. It is asked for again five
		// frames later, when the bit is already out, and the end must still put it back.
		const Properties drop = { { "change", 5 }, { "layers", 2 }, { "for_seconds", 0.2 } };
		done_on(player, "TWSetCollisionAction", drop);
		play(5);
		done_on(player, "TWSetCollisionAction", drop);
		// This one has no time limit, so its bit has to outlast the others: 1 + 4 = 5 now, and 5 +
		// 2 = 7 once the drop is over. Putting back the whole old mask would give 3 and lose it.
		done_on(player, "TWSetCollisionAction", { { "change", 4 }, { "layers", 4 } });
		done_on(player, "TWSetCollisionAction", { { "change", 2 }, { "layers", 9 }, { "for_seconds", 0.2 } });
		CHECK_EQ(int64_t(player->get("collision_mask")), 5);
		CHECK_EQ(int64_t(player->get("collision_layer")), 9);
		play(20);
		CHECK_EQ(int64_t(player->get("collision_mask")), 7);
		// The layer went from 1 to 9, which added just bit 8. Only that bit goes again; bit 1 was
		// there before and stays.
		CHECK_EQ(int64_t(player->get("collision_layer")), 1);
	});
}

TEST("a body's properties change, and its material is its own, also beside its copy") {
	in_2d_and_3d([](const Yard &yard) {
		const Ref<Resource> shared = resource("PhysicsMaterial", { { "friction", 0.25 } });
		Node *ball = yard.box("RigidBody", "Ball", 0, 0, { { "physics_material_override", shared } });
		// Deletes the machine as soon as the action has run, so the change must last without it,
		// and hands back the material that the body has by then.
		const auto set = [](Node *body, int property, double value) {
			memdelete(done_on(body, "TWSetBodyPropertiesAction", { { "property", property }, { "value", value } }));
			return Ref<Resource>(body->get("physics_material_override"));
		};
		set(ball, 0, 0.5);
		set(ball, 1, 2);
		set(ball, 5, 0);
		// Setting the damping also switches its mode to 1, replace, or Godot would add the world's
		// damping to the 2. The angular mode was not asked for and stays 0. Property 5 goes by its
		// own setting lock_rotation, so the value of 0 still locks.
		CHECK_EQ(Array::make(ball->get("mass"), ball->get("linear_damp"), ball->get("linear_damp_mode"),
						 ball->get("angular_damp_mode"), ball->get("lock_rotation")),
				Array::make(0.5, 2.0, 1, 0, true));

		// The first change swaps the shared material for a copy that belongs to the ball, and the
		// second must reuse that copy. The metadata is how the action knows it again, and the
		// friction of 0.25 has to come along.
		const Ref<Resource> own = set(ball, 3, 0.5);
		CHECK(own != shared && own == set(ball, 3, 0.75) &&
				own == Ref<Resource>(ball->get_meta("_tw_own_physics_material")));
		CHECK_EQ(own->get("friction"), Variant(0.25));
		// Duplicating a node keeps references to the same resources, so the new ball starts with
		// the first one's material and the metadata that marks it as its own. The action must see
		// through that: the copy gets 1 and the first ball keeps 0.75.
		CHECK_EQ(set(in_tree(ball->duplicate(), yard.root), 3, 1)->get("bounce"), Variant(1.0));
		CHECK_EQ(own->get("bounce"), Variant(0.75));
		CHECK_EQ(shared->get("bounce"), Variant(0.0));
		CHECK_EQ(set(yard.floor(), 4, 0)->get("friction"), Variant(0.0));
	});
}

TEST("a landing is told once, with how hard it was, also across visits to the state") {
	in_2d_and_3d([](const Yard &yard) {
		Node *floor = yard.floor();
		Node *crate = yard.box("RigidBody", "Crate", 0, 1.5);
		const Properties variables = { { "node", Variant() }, { "normal", Variant() }, { "speed", 0.0 } };
		Node *machine = doing("TWGetContactAction",
				{ { "store_node_in", "node" }, { "store_normal_in", "normal" }, { "store_speed_in", "speed" },
						{ "hit_event", "THUD" } },
				variables, crate);
		EventLog events(machine);
		// Stops at the first frame with a contact, so the log holds the landing and nothing after
		// it. A fall of one metre takes about 0.45 seconds, so sixty frames leave room.
		for (int frame = 0; frame < 60 && !value_in(machine, "node").get_validated_object(); frame++) {
			play();
		}
		CHECK_EQ(events.take(), "THUD");
		// The crate's underside starts one metre up, and the square root of 2 * 9.8 * 1 is 4.43.
		// The speed must be the one before the impact, since the body has been stopped by the time
		// the contact is seen.
		CHECK(yard.measures(value_in(machine, "speed"), 4.4, 0.3));
		CHECK(yard.points(value_in(machine, "normal"), 0, 1));
		play(90);
		// Empties the log of whatever the crate did while it settled, so that the next check sees
		// the restart alone.
		events.take();
		// Entering the state again finds the crate already lying on the floor. That is an old
		// contact, not a landing, so no second event may follow.
		machine->call("restart_state", machine->get("current_state"));
		play(5);
		CHECK_EQ(events.take(), "");

		// Run once, it waits for a sleeper's record to begin.
		Node *sleeper = yard.box("RigidBody", "Sleeper", 5, 0.5);
		play(90);
		Node *once =
				done_on(sleeper, "TWGetContactAction", { { "store_node_in", "node" }, { "run_mode", 0 } }, variables);
		// Finishing at once would mean storing an empty answer for a body that does lie on
		// something. The action stays unfinished until the floor is known.
		CHECK(!once->call("is_finished", 0));
		play(2);
		CHECK(once->call("is_finished", 0));
		CHECK_EQ(value_in(once, "node"), Variant(floor));

		floor->set("collision_layer", 0);
		floor->set("collision_mask", 0);
		play(5);
		// When the contact ends, the stored node is cleared, so a machine can't go on acting on
		// something that it no longer touches.
		CHECK_EQ(value_in(machine, "node").get_type(), Variant::NIL);
	});
}

TEST("an area tells who comes and who is inside, by group and on any layer") {
	in_2d_and_3d([](const Yard &yard) {
		Node *zone = yard.add("Area", "Zone", 0, 0);
		yard.add_shape(zone, 10, 10);
		yard.box("StaticBody", "Rock", 2, 0);
		// An area looks at layer 1 by default, and Hero is on layer 2 alone. He is found because
		// the actions see to it that the area notices him.
		yard.box("StaticBody", "Hero", 3, 0, { { "collision_layer", 2 } })->add_to_group("player");
		yard.box("Area", "Coin", 1, 0);
		Node *watcher = doing("TWEventOnCollisionAction",
				{ { "only_group", "player" }, { "event_name", "CAME" }, { "store_node_in", "who" } },
				{ { "who", Variant() } }, zone);
		EventLog events(watcher);
		play(4);
		CHECK_EQ(events.take(), "CAME");
		CHECK_EQ(names_of(Array::make(value_in(watcher, "who"))), "Hero");

		// Asks afresh each time and folds the answer into one line: size of the list, stored
		// count, nearest name. The count starts at 0.5, which no count can be and which makes the
		// variable a float, so 2 prints as 2.0.
		const auto inside = [&](bool areas, const char *group) {
			Node *machine = done_on(zone, "TWGetOverlappingAction",
					{ { "include_areas", areas }, { "only_group", group }, { "store_in", "all" },
							{ "store_count_in", "count" }, { "store_nearest_in", "nearest" } },
					{ { "all", Array() }, { "count", 0.5 }, { "nearest", Variant() } });
			const Object *nearest = value_in(machine, "nearest").get_validated_object();
			return vformat("%d %s %s", Array(value_in(machine, "all")).size(), value_in(machine, "count"),
					nearest ? nearest->get("name") : Variant("-"));
		};
		// Rock is at 2 metres and Hero at 3. Letting areas in adds Coin at 1, which then becomes
		// the nearest.
		CHECK_EQ(inside(false, ""), "2 2.0 Rock");
		CHECK_EQ(inside(true, ""), "3 3.0 Coin");
		CHECK_EQ(inside(true, "player"), "1 1.0 Hero");

		// The state lets go of the signal that it took, whatever the settings say by then.
		const Ref<Resource> only = watcher->get("current_state");
		// Turns the running action from entering to leaving. If stop worked out the signal from
		// this setting, it would let go of the wrong one and leave body_entered connected.
		Array(only->get("actions"))[0].get_validated_object()->set("when", 1);
		watcher->call("stop");
		CHECK(!zone->has_connections("body_entered"));

		Reports reports;
		zone->set("monitoring", false);
		// Godot can't list overlaps for an area with monitoring off. The answer is then an empty
		// one, and the cause is reported.
		CHECK_EQ(inside(true, ""), "0 0.0 -");
		CHECK(reports.take().contains("Zone has Monitoring off"));
	});
}

TEST("a script may stand for an area, and what it lists in vain is nearest to nothing") {
	// The class is written with test:: because both namespaces are open here and Godot has a
	// Script too. The script offers bodies but has no method for areas.
	const test::Script file("res://radar.gd", R"(
		extends Node2D
		var monitoring = true
		func get_overlapping_bodies():
			return [null, get_node_or_null("../Ship")]
	)");
	const Yard yard(true);
	Node *ship = yard.add("Node", "Ship", 9, 0);
	Node *radar =
			yard.add("Node", "Radar", 1, 0, { { "script", ResourceLoader::get_singleton()->load("res://radar.gd") } });
	// Asks for areas that the script can't list, and gets a null among the bodies. Both have to be
	// stepped over so that Ship is still found.
	Node *machine = done_on(radar, "TWGetOverlappingAction",
			{ { "store_nearest_in", "nearest" }, { "include_areas", true } }, { { "nearest", Variant() } });
	CHECK_EQ(value_in(machine, "nearest"), Variant(ship));
}

TEST("a joint lets go, takes the same bodies again, and knows its values by one name in 2D and 3D") {
	in_2d_and_3d([](const Yard &yard) {
		Reports reports;
		yard.box("StaticBody", "Frame", 0, 0);
		yard.floating("Door", 2, 0);
		Node *joint = yard.add(yard.is_flat ? "PinJoint" : "HingeJoint", "Joint", 1, 0);
		// Runs one change, deletes its machine and returns both paths as "a|b". What the joint
		// held must therefore be remembered apart from the machine that let go of it.
		const auto held_after = [&](const Properties &settings) {
			memdelete(done_on(yard.root, "TWSetJointAction", settings));
			return vformat("%s|%s", joint->get("node_a"), joint->get("node_b"));
		};
		CHECK_EQ(held_after({ { "node_a_path", NodePath("../Frame") } }), "../Frame|");
		// In 3D a joint with one body holds it to the world, which is fine. A 2D joint needs two,
		// so the advice is expected there alone.
		CHECK_EQ(reports.take().ends_with("Pick the other under Node B."), yard.is_flat);
		// A joint can't hold a body to itself. The request is turned down as a whole and the
		// earlier paths stay.
		CHECK_EQ(held_after({ { "node_a_path", NodePath("../Door") }, { "node_b_path", NodePath("../Door") } }),
				"../Frame|");
		CHECK(reports.take().contains("are both Door"));
		CHECK_EQ(held_after({ { "node_b_path", NodePath("../Door") } }), "../Frame|../Door");
		CHECK_EQ(held_after({ { "change", 1 } }), "|");
		// Letting go twice must not overwrite the remembered bodies with the empty paths of the
		// second time, or the next line could not take them back.
		CHECK_EQ(held_after({ { "change", 1 } }), "|");
		CHECK_EQ(held_after({ { "run_mode", 1 } }), "../Frame|../Door");

		Node *motor = done_on(yard.root, "TWSetJointAction",
				{ { "change", 2 }, { "value", 8 }, { "amount_variable", "speed" }, { "run_mode", 1 } },
				{ { "speed", 0.0 } });
		motor->call("set_value", "speed", 180.0);
		play();
		// The speed is read again in each frame. A NaN is skipped, and the motor keeps the last
		// good value: 180 degrees, which is pi in the radians that Godot stores.
		motor->call("set_value", "speed", Math::NaN);
		play();
		CHECK(Math::is_equal_approx(
				double(joint->get(yard.is_flat ? "motor_target_velocity" : "motor/target_velocity")), Math::PI));
		// The motor was never asked for by itself. Setting its speed turns it on, since a target
		// has no effect on a motor that is off.
		CHECK(joint->get(yard.is_flat ? "motor_enabled" : "motor/enable"));
		// One number stands for the same setting under two names, so a machine can be moved
		// between 2D and 3D unchanged.
		CHECK_EQ(ask("TWSetJointAction", "property_on", joint, 11),
				Variant(yard.is_flat ? "disable_collision" : "exclude_nodes_from_collision"));
		CHECK_EQ(
				ask("TWMachineBase", "native_helper", "set_joint_first_joint", Array::make(yard.root)), Variant(joint));
		CHECK_EQ(reports.take(), "");
	});
}
