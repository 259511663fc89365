// Questions about what plays, what is seen, ways, tiles, inventories, stories and files.

#include "support/asking.hpp"
#include "support/played_text.hpp"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;

namespace {

// Sounds, and whoever waits for the ground, go by the clock on the wall.
void play_in_real_time() {
	// Ten milliseconds go by on the wall for each round, so a loop of 600 rounds gives a sound or
	// a map at least six seconds before it gives up.
	OS::get_singleton()->delay_msec(10);
	test::play();
}

// These go into the condition's "test" property as plain numbers, 0 to 5, so their order has to
// match the order the condition uses.
enum Playing { TREE_IS_IN_STATE, PLAYER_IS_PLAYING, PLAYER_PAST_FRACTION, SPRITE_IS_PLAYING, SOUND_IS_PLAYING, MUSIC };

// Its clips last a second; the tree stands in "idle" until it is told to wave.
const char *robot_text = R"([gd_scene format=3]

[sub_resource type="Animation" id="clip"]
length = 1.0

[sub_resource type="AnimationLibrary" id="lib"]
_data = {
"open": SubResource("clip"),
"shut": SubResource("clip")
}

[sub_resource type="AnimationNodeAnimation" id="a_open"]
animation = &"open"

[sub_resource type="AnimationNodeStateMachineTransition" id="at_once"]
advance_mode = 2

[sub_resource type="AnimationNodeStateMachineTransition" id="asked"]

[sub_resource type="AnimationNodeStateMachine" id="root"]
states/idle/node = SubResource("a_open")
states/wave/node = SubResource("a_open")
transitions = ["Start", "idle", SubResource("at_once"), "idle", "wave", SubResource("asked"), "wave", "idle", SubResource("asked")]

[sub_resource type="SpriteFrames" id="pictures"]
animations = [{
"frames": [{
"duration": 1.0,
"texture": null
}, {
"duration": 1.0,
"texture": null
}],
"loop": true,
"name": &"run",
"speed": 5.0
}]

[sub_resource type="AudioStreamWAV" id="beep"]
data = PackedByteArray("AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA")
format = 1
mix_rate = 100

[node name="Robot" type="Node2D"]

[node name="Arm" type="Node2D" parent="."]

[node name="Clips" type="AnimationPlayer" parent="Arm"]
libraries = {
&"": SubResource("lib")
}

[node name="Tree" type="AnimationTree" parent="Arm"]
tree_root = SubResource("root")
anim_player = NodePath("../Clips")

[node name="Look" type="AnimatedSprite2D" parent="."]
sprite_frames = SubResource("pictures")
animation = &"run"

[node name="Beep" type="AudioStreamPlayer2D" parent="Arm"]
stream = SubResource("beep")
)";

} // namespace

// Each question is built once and asked again after every change, so it has to follow the player
// as it is now and not as it was when the question was made.
TEST("A clip plays, is past a part of its length, and is not over while it is paused") {
	Node *robot = test::play_text(robot_text);
	// The tree is bound to the same player through anim_player. With it gone, only the calls below
	// drive Clips.
	memdelete(robot->get_node_or_null("Arm/Tree"));
	Node *clips = robot->get_node_or_null("Arm/Clips");
	// With no animation named, any clip counts. That is why this one says yes to "shut" while the
	// next one, which names "open", says no.
	test::Question playing(robot, "TWPlayingCondition");
	test::Question opening(robot, "TWPlayingCondition", { { "animation_name", "open" } });
	// The clip lasts 1.0, so a fraction of 0.5 is reached half a second in.
	test::Question past(robot, "TWPlayingCondition",
			{ { "test", PLAYER_PAST_FRACTION }, { "fraction", 0.5 }, { "animation_name", "open" } });
	playing.expect("no", "nothing plays");
	past.expect("no", "nothing plays");
	// "open" and "shut" are the same clip under two names, so only the name can tell the questions
	// apart.
	clips->call("play", "shut");
	playing.expect("yes", "it shuts");
	opening.expect("no", "it shuts");
	clips->call("play", "open");
	opening.expect("yes", "it opens");
	past.expect("no", "it begins to open");
	// A pause keeps the position. The clip is not playing, but it isn't over either, so the
	// fraction is still measured from where it stands.
	clips->call("pause");
	playing.expect("no", "it is paused near its start");
	past.expect("no", "it is paused near its start");
	// Without a name, play goes on from the pause instead of starting over. At sixty frames a
	// second, 30 frames are half of the clip.
	clips->call("play");
	test::play(30);
	past.expect("yes", "it is half open");
	clips->call("pause");
	past.expect("yes", "it is paused half open");
	clips->call("play");
	// The clip doesn't loop, so 40 more frames take it past its end. Then it plays no longer, but
	// it still counts as past the fraction.
	test::play(40);
	playing.expect("no", "it is open");
	past.expect("yes", "it is open");
	// Another clip wipes out the finished one: "open" is neither running nor the last to end, so
	// the answer goes back to no.
	clips->call("play", "shut");
	past.expect("no", "it shuts again");
	clips->call("play", "open");
	// Stopped at once, the clip never got near half. A stop still counts as being over, unlike the
	// pause near the start above.
	clips->call("stop");
	past.expect("yes", "it was stopped");

	// A player that is moved away isn't asked any more; another takes its place.
	clips->call("play", "open");
	playing.expect("yes", "it opens again");
	// Under the root, Clips is beside the robot and no longer at or under it, so the same question
	// must notice that its player has left.
	clips->reparent(test::tree()->get_root());
	// Taking the reports also empties them, so the second take below shows only what came after
	// the new player was added.
	test::Reports reports;
	playing.expect("no", "its player was taken away");
	CHECK(reports.take().contains("wants an AnimationPlayer to ask about, but there is none at or under Self"));
	// This player sits right under the robot and has no clips. The answer stays no, but now
	// because nothing plays, so no warning may come.
	Node *other = test::in_tree(test::node("AnimationPlayer", "AnimationPlayer"), robot);
	playing.expect("no", "it has a new player");
	CHECK_EQ(reports.take(), "");
	clips->reparent(robot->get_node_or_null("Arm"));
	clips->call("play", "open");
	// A new question has no earlier player to hold on to. It picks the idle one named after its
	// type, although Clips is playing.
	test::Question(robot, "TWPlayingCondition").expect("no", "the player with the plain name comes first");
	// With its player deleted, the old question has to search again, and it finds Clips back under
	// Arm.
	memdelete(other);
	playing.expect("yes", "only the old player is left");
}

// Only the way from Start to idle is taken by itself. The ways between idle and wave wait for a
// travel, so the tree stays put between the calls.
TEST("An animation tree is in a state") {
	Node *robot = test::play_text(robot_text);
	Node *tree = robot->get_node_or_null("Arm/Tree");
	test::Question waving(robot, "TWPlayingCondition", { { "test", TREE_IS_IN_STATE }, { "animation_name", "wave" } });
	// This is the tree's own playback object, so a travel asked of it here moves the tree that the
	// question looks at.
	Variant playback = tree->get("parameters/playback");
	waving.expect("no", "it is idle");
	// A travel is only a request. The tree changes state when it next processes, so frames have to
	// pass before the answer can change.
	playback.call("travel", "wave");
	waving.expect("yes", "it waves");
	playback.call("travel", "idle");
	waving.expect("no", "it is idle again");

	// An empty name can't match a state, so besides the no there is a warning that says which
	// setting to fill in.
	test::expect_warning(robot, "TWPlayingCondition", { { "test", TREE_IS_IN_STATE } },
			"Playing check on Machine: no state is named to ask whether Tree is in it, so the answer is always no. Pick the state under Animation Name.");
	// A second robot is spoiled here. Its Tree is still found but has no root, so the warning is
	// about the state machine and not about a missing tree.
	Node *scrap = test::play_text(robot_text);
	scrap->get_node_or_null("Arm/Tree")->set("tree_root", Variant());
	test::expect_warning(scrap, "TWPlayingCondition", { { "test", TREE_IS_IN_STATE }, { "animation_name", "wave" } },
			"Playing check on Machine: Tree has no state machine called StateMachine to ask about. Pick its name under State Machine.");
}

TEST("A sprite, a sound and the music play") {
	Node *robot = test::play_text(robot_text);
	Node *sprite = robot->get_node_or_null("Look");
	// The first question takes any animation, the second only "fly", which the sprite doesn't even
	// have. A name that isn't there is a plain no.
	test::Question moving(robot, "TWPlayingCondition", { { "test", SPRITE_IS_PLAYING } });
	test::Question flying(robot, "TWPlayingCondition", { { "test", SPRITE_IS_PLAYING }, { "animation_name", "fly" } });
	moving.expect("no", "the sprite stands still");
	// "run" loops, so the sprite keeps going until it is told to stop and the answers don't depend
	// on how many frames pass.
	sprite->call("play", "run");
	moving.expect("yes", "the sprite runs");
	flying.expect("no", "the sprite runs");
	sprite->call("stop");
	moving.expect("no", "the sprite has stopped");

	Node *beep = robot->get_node_or_null("Arm/Beep");
	test::Question beeping(robot, "TWPlayingCondition", { { "test", SOUND_IS_PLAYING } });
	beeping.expect("no", "it is quiet");
	beep->call("play");
	beeping.expect("yes", "it beeps");
	// The limit keeps a sound that never ends from hanging the test. The check after the loop
	// fails instead.
	for (int i = 0; i < 600 && beep->call("is_playing"); i++) {
		play_in_real_time();
	}
	beeping.expect("no", "the beep is over");

	test::Question music(robot, "TWPlayingCondition", { { "test", MUSIC } });
	music.expect("no", "there is no music");
	// The beep's stream serves as the music, so no other sound has to be made.
	test::doing("TWPlayMusicAction", { { "music", beep->get("stream") } });
	music.expect("yes", "there is music");
	// The calls below go to the script itself and not to an instance, so they reach static
	// functions, which need the scene tree handed to them.
	const Ref<Resource> track =
			ResourceLoader::get_singleton()->load("res://addons/tarnwick/runtime/tarnwick_music.gd");
	// Paused music counts as not playing, just like a paused clip.
	track->call("pause", test::tree(), true);
	music.expect("no", "the music is paused");
	track->call("pause", test::tree(), false);
	music.expect("yes", "the music goes on");
	track->call("stop", test::tree(), 0.0);
	music.expect("no", "the music was stopped");
	// The engine lets go of a sound when that has faded.
	for (int i = 0; i < 20; i++) {
		// Twenty rounds are at least 0.2 seconds on the wall. Frames alone could run through
		// faster than the sound fades.
		play_in_real_time();
	}

	// Every row points Node at something of the wrong type or at nothing. Only the reason differs;
	// the rest of the sentence is put around it in the loop.
	const struct {
		Playing test;
		const char *node;
		const char *reason;
	} cases[] = {
		{ SOUND_IS_PLAYING, "../Arm",
				"an AudioStreamPlayer, AudioStreamPlayer2D or AudioStreamPlayer3D to ask about, but Arm is a Node2D" },
		{ SPRITE_IS_PLAYING, "../Arm/Ghost",
				"an AnimatedSprite2D or AnimatedSprite3D to ask about, but Node points at Ghost, which is not there" },
		{ PLAYER_IS_PLAYING, "../Look", "an AnimationPlayer to ask about, but Look is a AnimatedSprite2D" },
		{ TREE_IS_IN_STATE, "../Look", "an AnimationTree to ask about, but Look is a AnimatedSprite2D" },
	};
	for (const auto &one : cases) {
		// Paths start from the machine, which sits under the robot, so "../Arm" is the robot's
		// Arm. A node picked by hand must fit as it is: Beep, under Arm, isn't used instead.
		test::expect_warning(robot, "TWPlayingCondition", { { "test", one.test }, { "node_path", one.node } },
				vformat("Playing check on Machine wants %s, so the answer is always no. Pick one under Node.",
						one.reason));
	}
}

TEST("A 2D node is on the screen as the camera shows it") {
	// The size is read from the window, so the edges below hold whatever the window measures.
	const Vector2 screen = Rect2(test::tree()->get_root()->call("get_visible_rect")).size;
	Node *bird = test::in_tree(test::node("Node2D", "Bird", { { "position", Vector2(-1, 5) } }));
	test::Question seen(bird, "TWOnScreenCondition");
	// The margin moves all edges outwards, or inwards when it is negative. At x = -1 the bird is
	// out with 0 and in with 10; at x = 0 it is in with 0 and out with -10.
	test::Question nearly(bird, "TWOnScreenCondition", { { "margin", 10 } });
	test::Question well_inside(bird, "TWOnScreenCondition", { { "margin", -10 } });
	seen.expect("no", "it is just left of the edge");
	nearly.expect("yes", "it is just left of the edge");
	bird->set("position", Vector2(0, 5));
	seen.expect("yes", "it is on the left edge");
	well_inside.expect("no", "it is on the left edge");
	// The left edge belongs to the screen and the right one doesn't: x = 0 is in, x = width is
	// out.
	bird->set("position", Vector2(screen.x, 5));
	seen.expect("no", "it is on the right edge");
	bird->set("position", screen / 2);
	well_inside.expect("yes", "it is in the middle");
	// The bird is still in the middle, so only its being hidden can turn the answer to no.
	bird->call("hide");
	seen.expect("no", "it is hidden");
	bird->call("show");
	// A camera shows its own position in the middle of the screen. From twice the screen size it
	// sees 1.5 to 2.5 screens, and the bird stands at 0.5.
	Node *camera = test::in_tree(test::node("Camera2D", "Camera", { { "position", screen * 2 } }));
	seen.expect("no", "the camera looks elsewhere");
	// The camera has to go before the button is asked about, for its view would leave the button
	// far off the screen.
	camera->queue_free();

	// The middle of a control counts.
	Node *button = test::in_tree(
			test::node("Control", "Button", { { "position", Vector2(-60, 0) }, { "size", Vector2(100, 40) } }));
	// At -60 and 100 wide, the button has its middle at x = -10, which is outside.
	test::Question in_reach(button, "TWOnScreenCondition");
	in_reach.expect("no", "less than half of it shows");
	// Now the middle is at x = 10, which is inside, though the left part still sticks out.
	button->set("position", Vector2(-40, 0));
	in_reach.expect("yes", "more than half of it shows");
}

TEST("A 3D node is on the screen when the camera has it in view") {
	Node *owl = test::in_tree(test::node("Node3D", "Owl", { { "position", Vector3(0, 0, -10) } }));
	// This has to be asked before the camera is added below, while nothing shows the 3D world.
	test::expect_warning(owl, "TWOnScreenCondition", {},
			"On Screen on Machine: there is no Camera3D showing the game, so Owl is never on the screen. Add a Camera3D to the scene.");
	test::in_tree(test::node("Camera3D", "Camera"));
	test::Question seen(owl, "TWOnScreenCondition");
	// In 3D the margin is a distance in the world and not a number of pixels.
	test::Question nearly(owl, "TWOnScreenCondition", { { "margin", 2 } });
	seen.expect("yes", "it is in front of the camera");
	// A camera that isn't turned looks along negative z, so z = 1 is one unit behind it. That is
	// out of view, but within the margin of 2.
	owl->set("position", Vector3(0, 0, 1));
	seen.expect("no", "it is behind the camera");
	nearly.expect("yes", "it is just behind the camera");
	// With the default view of 75 degrees, the upper edge at a depth of 10 is about 7.7 units up.
	// At 30 the owl is out by far more than the margin.
	owl->set("position", Vector3(0, 30, -10));
	nearly.expect("no", "it is far above");
	// The owl goes back to where it was seen, so that hiding it is the only reason for the no.
	owl->set("position", Vector3(0, 0, -10));
	owl->call("hide");
	seen.expect("no", "it is hidden");

	// A plain node has no place at all, which is another mistake than a path that leads nowhere,
	// so the two get different warnings.
	Node *plain = test::in_tree(test::node("Node", "Rules"));
	test::expect_warning(plain, "TWOnScreenCondition", {},
			"On Screen on Machine: Rules is not a 2D node, a 3D node or a Control, so it is never anywhere on the screen. Pick a 2D node, a 3D node or a Control under Node.");
	test::expect_warning(plain, "TWOnScreenCondition", { { "node_path", "../No" } },
			"On Screen on Machine: there is no node here to look for. Pick a 2D node, a 3D node or a Control under Node.");
}

namespace {

// A field, and beside it a yard that only those on layer 2 may enter.
const char *field_text = R"([gd_scene format=3]

[sub_resource type="NavigationPolygon" id="square"]
vertices = PackedVector2Array(0, 0, 100, 0, 100, 100, 0, 100)
polygons = Array[PackedInt32Array]([PackedInt32Array(0, 1, 2, 3)])

[node name="Level" type="Node2D"]

[node name="Field" type="NavigationRegion2D" parent="."]
navigation_polygon = SubResource("square")

[node name="Yard" type="NavigationRegion2D" parent="."]
position = Vector2(100, 0)
navigation_polygon = SubResource("square")
navigation_layers = 2

[node name="Dog" type="CharacterBody2D" parent="."]
position = Vector2(50, 50)

[node name="Agent" type="NavigationAgent2D" parent="Dog"]
target_desired_distance = 5.0

[node name="Bone" type="Node2D" parent="."]
position = Vector2(180, 50)
)";

} // namespace

TEST("Nobody acts on what a navigation map says before it is made") {
	// The place lies inside the field of 100 by 100, so the right answer is yes as soon as the map
	// is there.
	const test::Properties in_field = { { "to", Vector2(90, 90) } };
	// The answer is empty while the condition can't tell yet. Counting the rounds until it comes
	// gives texts such as "yes soon", so one comparison checks both what was said and when.
	const auto answer_in = [&](Node *level, bool every_frame) {
		const test::Asker asker(level->get_node_or_null("Dog"),
				test::resource("TWNavigationReachableCondition", in_field), every_frame);
		int frames = 0;
		// The wait is over after 600 rounds at the latest. An answer that never came would show up
		// as " late" with nothing before it.
		for (; asker.answer().is_empty() && frames < 600; frames++) {
			play_in_real_time();
		}
		// Ten rounds take at least a tenth of a second, so "late" means that somebody really
		// waited.
		return asker.answer() + String(frames < 10 ? " soon" : " late");
	};
	// The asker is gone when answer_in returns, so the level is deleted only after nobody asks in
	// it any more.
	const auto first_answer = [&](Node *level, bool every_frame) {
		const String answer = answer_in(level, every_frame);
		memdelete(level);
		return answer;
	};
	// Every occurrence is taken out, so the field and the yard both lose their ground while their
	// nodes stay.
	const auto without = [](const char *what) { return String(field_text).replace(what, ""); };
	CHECK_EQ(first_answer(test::play_text(field_text), false), "yes soon");
	// Each of these begins on the ground of the scene before.
	CHECK_EQ(first_answer(test::play_text(String(field_text).replace("100, 100, 0, 100", "100, 9, 0, 9")), true),
			"no soon");
	// The field before this one was only 9 high, which left (90, 90) far outside. A yes here can't
	// come from that old ground.
	CHECK_EQ(first_answer(test::play_text(field_text), true), "yes soon");
	// Ground may be baked as a scene begins. Once that was waited for in vain, nobody waits again.
	Node *unbaked = test::play_text(without("navigation_polygon = SubResource(\"square\")"));
	// This level is kept, unlike those above, because the next check has to ask in the very same
	// scene to show that the wait isn't repeated.
	CHECK_EQ(answer_in(unbaked, false), "no late");
	CHECK_EQ(first_answer(unbaked, false), "no soon");
	// Here the regions themselves are missing, so there is no ground to wait for and the no comes
	// at once.
	Node *bare = test::play_text(field_text);
	memdelete(bare->get_node_or_null("Field"));
	memdelete(bare->get_node_or_null("Yard"));
	CHECK_EQ(first_answer(bare, false), "no soon");

	test::Reports reports;
	// The assertion must hold back while the map is being made. If it took "not known yet" for no,
	// it would report a failure.
	Node *sure = test::doing("TWAssertAction",
			{ { "condition", test::resource("TWNavigationReachableCondition", in_field) } }, {},
			test::play_text(field_text)->get_node_or_null("Dog"));
	test::play(10);
	// Both checks are needed: silence alone could also mean that the action is still waiting.
	CHECK(sure->call("is_finished", 0));
	CHECK_EQ(reports.take(), "");
}

TEST("There is a way for those who may take it") {
	Node *level = test::play_text(field_text);
	// These frames let the map be made first, so that the answers below are about the ground and
	// not about waiting.
	test::play(4);
	Node *dog = level->get_node_or_null("Dog");
	Node *agent = level->get_node_or_null("Dog/Agent");
	Node *bone = level->get_node_or_null("Bone");
	const char *kind = "TWNavigationReachableCondition";
	// The path climbs from the machine to the dog and then to the level, where the bone lies.
	test::Question way(dog, kind, { { "to_node_path", "../../Bone" } });
	test::Question to_place(
			dog, kind, { { "to_variable", "it" } }, Array::make(test::variable("it", Vector2(180, 50))));
	way.expect("no", "the bone is in the yard");
	to_place.expect("no", "the place is in the yard");
	// The agent is content within 5 of its target. At y = 104 the bone is 4 below the field's
	// edge, which is close enough; at 106 it is 6 below, which is not.
	bone->set("position", Vector2(90, 104));
	way.expect("yes", "the bone is close enough to the field");
	bone->set("position", Vector2(90, 106));
	way.expect("no", "the bone is too far from the field");
	// The zero vector is a real place, the corner where the field begins, and must not be read as
	// "nothing filled in".
	to_place.set_value("it", Vector2());
	to_place.expect("yes", "the place is the field's corner");
	to_place.set_value("it", Vector2(180, 50));
	// Layers are bits: 3 is layers 1 and 2 together, so the dog may use the field and the yard,
	// which meet at x = 100. Setting it back to 1 shuts the yard again.
	agent->set("navigation_layers", 3);
	to_place.expect("yes", "the dog may enter the yard");
	agent->set("navigation_layers", 1);
	to_place.expect("no", "the dog may no longer enter the yard");

	// No variable is called "lost", so the place typed under To is used, and that was left at
	// zero.
	test::Question(dog, kind, { { "to_variable", "lost" } }).expect("yes", "the typed place is the field's corner");

	// Here no variable is named either, so the untouched zero under To counts as empty and not as
	// the corner.
	test::expect_warning(dog, kind, {},
			"Navigation Reachable on Machine has nowhere to ask about. Fill in To, or point To Node at something.");
	// A variable that is named but holds no node gives a no. The path to the bone isn't used in
	// its place.
	test::expect_warning(dog, kind, { { "to_node_variable", "it" }, { "to_node_path", "../../Bone" } },
			"Navigation Reachable on Machine: To Node Variable it holds no node to ask about (it may have been removed), so the answer is no.",
			Array::make(test::variable("it", 3)));
	// One that was taken out of the scene is nowhere.
	Node *stick = test::node("Node2D", "Stick");
	test::expect_warning(dog, kind, { { "to_node_variable", "it" } },
			"Navigation Reachable on Machine: To Node Variable it holds no node to ask about (it may have been removed), so the answer is no.",
			Array::make(test::variable("it", stick)));
	// The stick was never put into the scene, so nothing else would free it.
	memdelete(stick);
	// The bone has no agent under it, and the one under the dog beside it isn't borrowed.
	test::expect_warning(bone, kind, { { "to", Vector2(1, 1) } },
			"Navigation Reachable on Machine: there is no NavigationAgent2D or NavigationAgent3D to ask, so the answer is no. Add one under Bone, or pick one under Agent.");
}

TEST("A walk is done where it ends, and height counts only in games seen from above") {
	Node *level = test::play_text(field_text);
	Node *dog = level->get_node_or_null("Dog");
	Node *agent = level->get_node_or_null("Dog/Agent");
	test::Question arrived(dog, "TWNavigationReachableCondition", { { "it_has_arrived", true } });
	test::play(4);
	// The target is 40 straight below the dog, well beyond the 5 at which it counts as arrived.
	agent->set("target_position", Vector2(50, 90));
	arrived.expect("no", "the place is below");
	// Seen from the side, only the distance to left and right counts. That is 0 here, so the same
	// target now counts as reached.
	dog->set_meta("tarnwick_side_on", true);
	arrived.expect("yes", "the place is below, in a game seen from the side");
	// Now the 40 lie sideways, and those still count. From x = 88 only 2 are left, which is within
	// 5.
	agent->set("target_position", Vector2(90, 50));
	arrived.expect("no", "the place is beside it");
	dog->set("position", Vector2(88, 50));
	arrived.expect("yes", "it is almost there");
}

TEST("In 3D there is a way to what is above the ground, and a walk is done below its end") {
	Node *level = test::play_text(R"([gd_scene format=3]

[sub_resource type="NavigationMesh" id="square"]
vertices = PackedVector3Array(0, 0, 0, 10, 0, 0, 10, 0, 10, 0, 0, 10)
polygons = [PackedInt32Array(0, 1, 2, 3)]

[node name="Level" type="Node3D"]

[node name="Field" type="NavigationRegion3D" parent="."]
navigation_mesh = SubResource("square")

[node name="Cat" type="Node3D" parent="."]
position = Vector3(5, 0, 5)

[node name="Agent" type="NavigationAgent3D" parent="Cat"]
target_desired_distance = 0.01
)");
	test::play(4);
	Node *cat = level->get_node_or_null("Cat");
	const char *kind = "TWNavigationReachableCondition";
	// The place is 0.2 above the ground, twenty times the agent's distance of 0.01. The answer is
	// yes because height above the ground isn't held against it.
	test::Question way(cat, kind, { { "to_variable", "it" } }, Array::make(test::variable("it", Vector3(9, 0.2, 9))));
	way.expect("yes", "one gets to where the bird flies");
	way.set_value("it", Vector3(9, 0.09, 9));
	way.expect("yes", "the bird sits on the ground");
	// The field ends at x = 10, so this place is a whole unit off to the side, and that does
	// count.
	way.set_value("it", Vector3(11, 0, 9));
	way.expect("no", "the bird sits beyond the field");

	test::Question arrived(cat, kind, { { "it_has_arrived", true } });
	Node *agent = level->get_node_or_null("Cat/Agent");
	// The branch is 4 away along x and along z and 3 up. Once the cat stands right below it, only
	// the height is left, and the walk is done.
	agent->set("target_position", Vector3(9, 3, 9));
	arrived.expect("no", "the branch is far");
	cat->set("position", Vector3(9, 0, 9));
	arrived.expect("yes", "the branch is above");
}

namespace {

// A row of earth at y = 1, from -1 to 1, with ice in the middle.
const char *ground_text = R"([gd_scene format=4]

[sub_resource type="TileSetAtlasSource" id="atlas"]
texture_region_size = Vector2i(32, 32)
0:0/0 = 0
0:0/0/custom_data_0 = "earth"
0:0/next_alternative_id = 2
0:0/1 = 1
0:0/1/custom_data_0 = "ice"
0:0/1/custom_data_1 = 3

[sub_resource type="TileSet" id="tiles"]
tile_size = Vector2i(32, 32)
custom_data_layer_0/name = "surface"
custom_data_layer_0/type = 4
custom_data_layer_1/name = "damage"
custom_data_layer_1/type = 2
sources/2 = SubResource("atlas")

[node name="Level" type="Node2D"]

[node name="Ground" type="TileMapLayer" parent="."]
position = Vector2(100, 0)
tile_map_data = PackedByteArray("AAD//wEAAgAAAAAAAAAAAAEAAgAAAAAAAQABAAEAAgAAAAAAABA=")
tile_set = SubResource("tiles")

[node name="Hero" type="Node2D" parent="."]
position = Vector2(60, 16)
)";

} // namespace

TEST("There is a tile under a node's feet, of a certain kind") {
	Node *level = test::play_text(ground_text);
	Node *hero = level->get_node_or_null("Hero");
	const char *kind = "TWTileCondition";
	const NodePath ground = "../../Ground";
	// Test 1 asks about the custom data of the tile instead of whether there is a tile.
	const auto data = [&](const char *name, const Variant &value) {
		return test::Question(
				hero, kind, { { "layer_path", ground }, { "test", 1 }, { "data_name", name }, { "value", value } });
	};
	// Without an offset of its own, the question looks one cell below the node: the hero at y = 16
	// is in row 0, the ground in row 1.
	test::Question floor(hero, kind, { { "layer_path", ground } });
	// One cell to the right and one down. At x = 60 the hero is 40 left of the layer's origin, in
	// column -2, so this looks at column -1, where the row begins.
	test::Question gap_ahead(hero, kind, { { "layer_path", ground }, { "cell_offset", Vector2i(1, 1) } });
	test::Question ice = data("surface", "ice");
	// The tile holds the whole number 3. Both 3.0 and the text "3" have to match it, so the type
	// of the value doesn't decide.
	test::Question burns = data("damage", 3.0);
	test::Question burns_as_typed = data("damage", "3");
	floor.expect("no", "there is a gap");
	gap_ahead.expect("yes", "the ground begins");
	// Less the layer's 100, x = 70 is -30, which is column -1 and earth. In the same way 116 is
	// column 0 with the ice, 148 is column 1 and 180 is column 2, past the end.
	hero->set("position", Vector2(70, 16));
	floor.expect("yes", "it stands on earth");
	ice.expect("no", "it stands on earth");
	hero->set("position", Vector2(116, 16));
	ice.expect("yes", "it stands on ice");
	burns.expect("yes", "it stands on ice");
	burns_as_typed.expect("yes", "it stands on ice");
	hero->set("position", Vector2(148, 16));
	burns.expect("no", "it stands on earth again");
	gap_ahead.expect("no", "the ground ends");
	hero->set("position", Vector2(180, 16));
	ice.expect("no", "there is no tile");

	// With no layer picked the hero itself is asked, which is why the warning names it.
	test::expect_warning(hero, kind, {},
			"Tile on Machine: Hero is not a TileMapLayer, so the answer is no. Pick the TileMapLayer to ask under Layer.");
	test::expect_warning(hero, kind, { { "layer_path", "../No" } },
			"Tile on Machine: there is no TileMapLayer here to ask, so the answer is no. Pick the TileMapLayer to ask under Layer.");
	test::expect_warning(hero, kind, { { "layer_path", ground }, { "at_node_path", "../No" } },
			"Tile on Machine: there is no node at At Node to look under, so the answer is no. Pick one, or leave it empty for Self.");
	// A single dot is the machine itself, which is there but has no position.
	test::expect_warning(hero, kind, { { "layer_path", ground }, { "at_node_path", "." } },
			"Tile on Machine: Machine is a TWMachine, which has no place in the world, so it cannot stand for one. Pick a 2D or 3D node under At Node, so the answer is no.");
	// A misspelt name would be a no for every tile, so the warning lists the names that the tile
	// set does have.
	test::expect_warning(hero, kind, { { "layer_path", ground }, { "test", 1 }, { "data_name", "depth" } },
			"Tile on Machine: Ground's tile set has no custom data called \"depth\", so the answer is always no. Its custom data is surface, damage.");

	test::Reports reports;
	test::in_tree(test::node("TileMapLayer", "Bare"), level);
	// An empty layer is nothing to complain about: it has no tiles, so the no comes without a
	// warning.
	test::Question(hero, kind, { { "layer_path", "../../Bare" } }).expect("no", "the layer has no tile set");
	CHECK_EQ(reports.take(), "");
}

namespace {

Ref<Resource> of_script(const char *p_script, const test::Properties &p_properties) {
	const Ref<Resource> made = test::resource("Resource");
	// The script has to be on before the properties are set, for "steps", "lines" and the like
	// exist only through it.
	made->set_script(ResourceLoader::get_singleton()->load(vformat("res://addons/tarnwick/runtime/%s.gd", p_script)));
	test::with(made.ptr(), p_properties);
	return made;
}

} // namespace

TEST("An inventory has enough of something, is full or is empty") {
	Node *hero = test::in_tree(test::node("Node", "Hero"));
	const Ref<Resource> coin = of_script("item", { { "display_name", "Coin" }, { "stack_size", 10 } });
	const Ref<Resource> key = of_script("item", { { "display_name", "Key" } });
	const char *kind = "TWInventoryHasCondition";
	// This is asked before the hero has a bag, while there is nothing to find.
	test::expect_warning(hero, kind, { { "test", 1 } },
			"Inventory Has on Machine: there is no Inventory to ask about, so the answer is no. Add an Inventory node under Self, or point Bag at one.");

	Node *bag = test::node("Node", "Pack");
	// The script makes the node an inventory. Its name is "Pack", so it can't be found by name,
	// and "slots" can be set only once the script is on.
	bag->set_script(ResourceLoader::get_singleton()->load("res://addons/tarnwick/runtime/bag.gd"));
	bag->set("slots", 3);
	test::in_tree(bag, hero);
	test::Question rich(hero, kind, { { "item", coin }, { "at_least", 12 } });
	// An amount below one can't mean "always yes": with -2 the answer is still no for an item the
	// bag doesn't hold.
	test::Question has_any(
			hero, kind, { { "item_variable", "it" }, { "at_least", -2 } }, Array::make(test::variable("it", coin)));
	test::Question full(hero, kind, { { "test", 1 } });
	test::Question empty(hero, kind, { { "test", 2 } });
	empty.expect("yes", "nothing was added");
	has_any.expect("no", "nothing was added");
	// The bag says how many it took in, which may be fewer than were offered.
	CHECK_EQ(bag->call("add", coin, 11), Variant(11));
	rich.expect("no", "there are 11 coins");
	has_any.expect("yes", "there are 11 coins");
	has_any.set_value("it", key);
	has_any.expect("no", "there is no key");
	// Three slots of 10 hold 30 coins. With 11 inside only 19 of the 30 fit, and after that there
	// is no room for a key.
	CHECK_EQ(bag->call("add", coin, 30), Variant(19));
	rich.expect("yes", "there are 30 coins");
	full.expect("yes", "there are 30 coins");
	CHECK_EQ(bag->call("add", key, 1), Variant(0));
	bag->call("take", coin, 20);
	rich.expect("no", "there are 10 coins");
	full.expect("no", "there are 10 coins");
	// Taking 20 of the 10 that are left stops at nothing, and the bag counts as empty.
	bag->call("take", coin, 20);
	empty.expect("yes", "all coins are gone");

	test::expect_warning(
			hero, kind, {}, "Inventory Has on Machine: no item is picked under Item, so the answer is no.");
	// The variable holds a resource that isn't an item. The coin under Item doesn't step in, so
	// the answer is no.
	test::expect_warning(hero, kind, { { "item", coin }, { "item_variable", "it" } },
			"Inventory Has on Machine: there is no item in the variable it, so the answer is no.",
			Array::make(test::variable("it", test::resource("Resource"))));
	CHECK_EQ(String(test::resource(kind, { { "item", key }, { "at_least", 2 } })->call("summary")),
			"The inventory has 2 Key");
}

TEST("A quest goes its way, step by step") {
	const Ref<Resource> quest = of_script("quest",
			{ { "steps",
					Array::make(of_script("quest_step",
										{ { "words", "Find it: the ring, of gold" }, { "event", "found" } }),
							of_script("quest_step", { { "words", "Bring it" }, { "event", "brought" } })) } });
	Node *elder = test::in_tree(test::node("Node", "Elder"));
	// The values must match the numbers the conditions use. Both lists share one scope, so the
	// quest's own end can't be called DONE as well.
	enum Status { NOT_STARTED, ACTIVE, QUEST_DONE, FAILED };
	enum StepStatus { DONE, NOT_DONE, TO_DO_NOW };
	// No status is set here, so this relies on the default being the active one.
	test::Question active(elder, "TWQuestIsCondition", { { "quest", quest } });
	test::Question done(elder, "TWQuestIsCondition", { { "quest", quest }, { "status", QUEST_DONE } });
	const auto step = [&](int which, int status) {
		return test::Question(
				elder, "TWQuestStepIsCondition", { { "quest", quest }, { "step", which }, { "status", status } });
	};
	test::Question found = step(0, DONE);
	test::Question not_brought = step(1, NOT_DONE);
	test::Question to_bring = step(1, TO_DO_NOW);

	// The script itself keeps the log, so the questions and the calls below share the same quests
	// without any node.
	const Ref<Resource> log = ResourceLoader::get_singleton()->load("res://addons/tarnwick/runtime/quests.gd");
	const auto hear = [&](const char *event) { log->call("heard", event, test::tree()); };
	active.expect("no", "nobody has asked for it");
	// The second step isn't to be done now as long as the quest hasn't been started, though it
	// isn't done either.
	to_bring.expect("no", "nobody has asked for it");
	log->call("start", quest, test::tree());
	active.expect("yes", "it has begun");
	found.expect("no", "it has begun");
	hear("found");
	found.expect("yes", "the ring is found");
	to_bring.expect("yes", "the ring is found");
	// The two states overlap: a step that is to be done now is also not done, so both questions
	// say yes.
	not_brought.expect("yes", "the ring is found");
	// This was the last step, so hearing its event ends the whole quest too.
	hear("brought");
	to_bring.expect("no", "the ring is brought");
	not_brought.expect("no", "the ring is brought");
	active.expect("no", "it is over");
	done.expect("yes", "it is over");

	test::expect_warning(elder, "TWQuestIsCondition", {},
			"Quest Is on Machine has no quest to ask about, so the answer is always no. Pick a quest under Quest.");
	test::expect_warning(elder, "TWQuestStepIsCondition", {},
			"Quest Step Is on Machine has no quest to ask about, so pick one under Quest, so the answer is always no.");
	// The quest has steps 0 and 1, so 2 is just past the end and -1 just before the beginning.
	for (const int wrong : { 2, -1 }) {
		test::expect_warning(elder, "TWQuestStepIsCondition",
				{ { "quest", quest }, { "step", wrong }, { "status", NOT_DONE } },
				"Quest Step Is on Machine has a step the quest does not have, so pick one under Step, so the answer is always no.");
	}
	const Ref<Resource> question = test::resource("TWQuestStepIsCondition", { { "quest", quest } });
	CHECK_EQ(String(question->call("summary")), "\"Find it: the ring, of gold\" is done");
	// Returns the text from which the editor fills its list of choices, or an empty one if there
	// is no such property.
	const auto hint = [](const Ref<Resource> &object, const char *name) {
		for (const Variant &property : object->get_property_list()) {
			if (Dictionary(property)["name"] == Variant(name)) {
				return String(Dictionary(property)["hint_string"]);
			}
		}
		return String();
	};
	// In such a list a comma parts the entries and a colon goes before the value, so both are
	// replaced by spaces in the step's words. The labels count from 1, the values from 0.
	CHECK_EQ(hint(question, "step"), "1. Find it  the ring  of gold:0,2. Bring it:1");
	CHECK_EQ(hint(test::resource("TWQuestStepIsCondition"), "step"), "Pick a quest first:0");
}

TEST("A line of a dialogue was said") {
	const Ref<Resource> dialogue = of_script("dialogue",
			{ { "lines",
					Array::make(of_script("dialogue_line", { { "id", "hello" }, { "words", "Hello!" } }),
							of_script("dialogue_line",
									{ { "id", "word" },
											{ "words", "The password is one that nobody would guess." } })) } });
	Node *door = test::in_tree(test::node("Node", "Door"));
	test::Question said(door, "TWDialogueLineSaidCondition", { { "dialogue", dialogue }, { "line", "word" } });
	const Ref<Resource> memory = ResourceLoader::get_singleton()->load("res://addons/tarnwick/runtime/conversation.gd");
	const auto say = [&](const char *line) {
		// A Dictionary is shared and not copied, so writing to this one changes what the script
		// remembers.
		Dictionary(memory->get("heard"))[memory->call("heard_key", dialogue, line)] = true;
	};
	said.expect("no", "nobody has spoken");
	say("hello");
	said.expect("no", "another line was said");
	say("word");
	said.expect("yes", "the password was said");
	// Emptying the shared memory is enough for the same question to forget the line.
	Dictionary(memory->get("heard")).clear();
	said.expect("no", "a new game has begun");

	test::expect_warning(door, "TWDialogueLineSaidCondition", {},
			"Dialogue Line Said on Machine has no dialogue to ask about, so pick one under Dialogue, so the answer is always no.");
	test::expect_warning(door, "TWDialogueLineSaidCondition", { { "dialogue", dialogue } },
			"Dialogue Line Said on Machine has a line the dialogue does not have, so pick one under Line, so the answer is always no.");
	// The words are cut after 30 characters, in the middle of "nobody", to keep the summary short.
	CHECK_EQ(String(test::resource("TWDialogueLineSaidCondition", { { "dialogue", dialogue }, { "line", "word" } })
							 ->call("summary")),
			"\"The password is one that nobod\" was said");
}

TEST("Without the add-on's scripts the answer is no") {
	std::vector<std::string> scripts;
	// The scripts for quests, steps, dialogues and lines aren't in the list, so the resources
	// below can still be made.
	for (const char *name : { "quests", "conversation", "tarnwick_music", "tarnwick_layers", "tarnwick_carry_over",
				 "bag", "senses", "data_node" }) {
		scripts.push_back(std::string("res://addons/tarnwick/runtime/") + name + ".gd");
	}
	test::begin_without(scripts);
	const Ref<Resource> quest = of_script("quest", { { "steps", Array::make(of_script("quest_step", {})) } });
	const Ref<Resource> dialogue =
			of_script("dialogue", { { "lines", Array::make(of_script("dialogue_line", { { "id", "hello" } })) } });
	// An empty warning means that the no has to come silently. The quest is asked for "not
	// started" and the step for "not done", so that even those don't turn into a yes when there is
	// no log.
	const struct {
		const char *kind;
		test::Properties settings;
		const char *warning;
	} cases[] = {
		{ "TWQuestIsCondition", { { "quest", quest }, { "status", 0 } }, "" },
		{ "TWQuestStepIsCondition", { { "quest", quest }, { "status", 1 } }, "" },
		{ "TWDialogueLineSaidCondition", { { "dialogue", dialogue }, { "line", "hello" } }, "" },
		{ "TWPlayingCondition", { { "test", MUSIC } }, "" },
		{ "TWTouchingCondition", {}, "" },
		{ "TWInRangeCondition", {}, "" },
		{ "TWInventoryHasCondition", { { "test", 2 } },
				"Inventory Has on Machine: there is no Inventory to ask about, so the answer is no. Add an Inventory node under Self, or point Bag at one." },
		{ "TWCanSeeCondition", {},
				"Can See on Machine: Hero has no Perception node, so it can never see anything. Add one under the character, or pick one that has one under Body." },
		{ "TWDataCondition", {},
				"Data check on Machine: Hero has no Data node under it, so there is nothing to read or change. Right-click it in the Scene dock and pick Tarnwick > Give It > Data Node." },
	};
	// The warnings below name the node, so it has to be called Hero.
	Node *hero = test::in_tree(test::node("CharacterBody2D", "Hero"));
	test::in_tree(test::node("Node", "Child"), hero);
	for (const auto &one : cases) {
		test::expect_warning(hero, one.kind, one.settings, one.warning);
	}
}

TEST("A file or a folder is where it should be") {
	const char *kind = "TWFileExistsCondition";
	enum What { A_FILE, A_FOLDER, EITHER };
	const Array slot = Array::make(test::variable("slot", 2));
	test::Reports reports;
	test::Question save(nullptr, kind, { { "path", " saves/{slot}.json " }, { "what", A_FILE } }, slot);
	test::Question folder(nullptr, kind, { { "path", "user://saves" }, { "what", A_FOLDER } });
	test::Question either(nullptr, kind, { { "path", "saves/2.json" } });
	save.expect("no", "nothing was saved");
	folder.expect("no", "nothing was saved");
	DirAccess::make_dir_recursive_absolute("user://saves");
	// The file is closed at the end of this statement, so it is written in full before anyone
	// asks.
	FileAccess::open("user://saves/2.json", FileAccess::WRITE)->store_string("{}");
	save.expect("yes", "the game was saved");
	either.expect("yes", "the game was saved");
	folder.expect("yes", "the game was saved");
	// The variable is put into the path anew each time, so the question now looks for
	// saves/3.json.
	save.set_value("slot", 3);
	save.expect("no", "the other slot is asked about");
	// Only the file goes. The folder stays, and the check further down that a folder is no file
	// needs it.
	DirAccess::remove_absolute("user://saves/2.json");
	either.expect("no", "the save was deleted");
	for (const char *nowhere : { "", "  " }) {
		test::Question(nullptr, kind, { { "path", nowhere } }).expect("no", "there is no name");
	}
	test::Question(nullptr, kind, { { "path", "saves" }, { "what", A_FILE } }).expect("no", "a folder is no file");
	// Known to the game, though no such file lies in its folder.
	test::Question(nullptr, kind, { { "path", "res://addons/tarnwick/runtime/bag.gd" }, { "what", A_FILE } })
			.expect("yes", "it is part of the game");
	// Missing files, blank names and the wrong kind are all ordinary answers, so nothing may have
	// been reported.
	CHECK_EQ(reports.take(), "");
	test::resource(kind)->call("set_file_path", "x");
}
