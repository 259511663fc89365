// Clips, state machines, sprites with several pictures and sounds: how far they are after so many frames.

#include "support/callables.hpp"
#include "support/played_text.hpp"
#include "support/reports.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/animated_sprite3d.hpp>
#include <godot_cpp/classes/animation_player.hpp>
#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/classes/node2d.hpp>

using namespace godot;

namespace {

// Plays scenes and nodes for a counted number of frames and compares position, state and signals
// with what the elapsed time calls for. The expected numbers rest on sixty frames to a second.
// Signals reach this one string: listen connects them, hear adds each to the end, and take_heard
// hands over the text and empties it. Because the string is shared by all listeners, a check on it
// covers everything heard since it was last taken.
String heard;

// Entries are parted by one space, with none before the first, so a whole sequence can be compared
// as one string in the order it happened.
void hear(const String &p_what) {
	heard += (heard.is_empty() ? "" : " ") + p_what;
}

// Reading also clears, so the next check sees only what came after this one.
String take_heard() {
	return std::exchange(heard, String());
}

// Only the last argument of a signal is noted: animation_started with "open" becomes
// "animation_started:open", while a signal without arguments leaves its bare name. The lambda
// holds its own copy of the name because it outlives this call.
void listen(Object *p_object, const char *p_signal) {
	const String name = p_signal;
	p_object->connect(p_signal, test::callable([name](const Array &arguments) {
		hear(arguments.is_empty() ? name : vformat("%s:%s", name, arguments[arguments.size() - 1]));
		return Variant();
	}));
}

// A door that slides ten pixels a second, changes its look halfway and rings when it is open.
const char *door_text = R"([gd_scene format=3]

[sub_resource type="Animation" id="open"]
length = 1.0
tracks/0/type = "value"
tracks/0/imported = false
tracks/0/enabled = true
tracks/0/path = NodePath("Leaf:position:x")
tracks/0/interp = 1
tracks/0/loop_wrap = true
tracks/0/keys = {
"times": PackedFloat32Array(0, 1),
"transitions": PackedFloat32Array(1, 1),
"update": 0,
"values": [0.0, 10.0]
}
tracks/1/type = "value"
tracks/1/imported = false
tracks/1/enabled = true
tracks/1/path = NodePath("Leaf:z_index")
tracks/1/interp = 1
tracks/1/loop_wrap = true
tracks/1/keys = {
"times": PackedFloat32Array(0, 0.5),
"transitions": PackedFloat32Array(1, 1),
"update": 1,
"values": [1, 2]
}
tracks/2/type = "method"
tracks/2/imported = false
tracks/2/enabled = true
tracks/2/path = NodePath("Leaf")
tracks/2/interp = 1
tracks/2/loop_wrap = true
tracks/2/keys = {
"times": PackedFloat32Array(0.75),
"transitions": PackedFloat32Array(1),
"values": [{
"args": ["rings", 3],
"method": &"set_meta"
}]
}

[sub_resource type="Animation" id="ajar"]
length = 0.5
tracks/0/type = "value"
tracks/0/path = NodePath("Leaf:position:x")
tracks/0/keys = {
"times": PackedFloat32Array(0),
"transitions": PackedFloat32Array(1),
"update": 0,
"values": [20.0]
}

[sub_resource type="AnimationLibrary" id="lib"]
_data = {
&"ajar": SubResource("ajar"),
&"open": SubResource("open")
}

[node name="Door" type="Node2D"]

[node name="Leaf" type="Node2D" parent="."]

[node name="AnimationPlayer" type="AnimationPlayer" parent="."]
libraries = {
&"": SubResource("lib")
}
)";

// Members are initialised from top to bottom, so scene has to stay first: the other two are looked
// up in it. They are plain pointers into that scene and are valid only as long as it is.
struct Door {
	Node *scene = test::play_text(door_text);
	Node2D *leaf = scene->get_node<Node2D>("Leaf");
	AnimationPlayer *player = scene->get_node<AnimationPlayer>("AnimationPlayer");
};

} // namespace

TEST("A clip sets and calls what its tracks say, and tells its end once") {
	Door door;
	listen(door.player, "animation_started");
	listen(door.player, "animation_finished");
	CHECK_EQ(door.player->get_assigned_animation(), String());
	door.player->play("open");

	// The first frame shows the start.
	const struct {
		// Frames are counted on from the row before. As the first frame adds no time, 1 + 15
		// frames make 0.25 seconds and x = 2.5, and 61 frames in all reach the end at x = 10.
		int frames;
		double x;
		int look;
		bool rings;
		bool plays;
	} moments[] = { { 1, 0, 1, false, true }, { 15, 2.5, 1, false, true }, { 15, 5, 2, false, true },
		{ 15, 7.5, 2, true, true }, { 15, 10, 2, true, false }, { 5, 10, 2, true, false } };
	for (const auto &moment : moments) {
		test::play(moment.frames);
		CHECK(Math::is_equal_approx(door.leaf->get_position().x, real_t(moment.x)));
		CHECK_EQ(door.leaf->get_z_index(), moment.look);
		// The method track calls set_meta("rings", 3) at 0.75 seconds, which is frame 46, the
		// fourth row.
		CHECK_EQ(door.leaf->has_meta("rings"), moment.rings);
		CHECK_EQ(door.player->is_playing(), moment.plays);
		// The current animation is empty once the clip has ended, while the assigned one, checked
		// below, stays "open".
		CHECK_EQ(door.player->get_current_animation(), String(moment.plays ? "open" : ""));
	}
	CHECK_EQ(door.player->get_assigned_animation(), String("open"));
	// The last row plays five frames beyond the end, so a finish told twice would show up here.
	CHECK_EQ(take_heard(), String("animation_started:open animation_finished:open"));
}

TEST("A clip loops, turns round, stands still and is moved by hand") {
	const struct {
		const char *what;
		Animation::LoopMode loop;
		// A plain function pointer, so the lambdas in the table can't capture anything; all they
		// need comes through the player.
		void (*start)(AnimationPlayer *player);
		// Frames played after start has returned. With the first one standing still, 91 frames are
		// 1.5 seconds, which a loop wraps to 0.5; 76 frames are 1.25 seconds, which a clip that
		// turns round shows as 0.75.
		int frames;
		// Position within the clip in seconds; x is ten times that while "open" plays.
		double place;
		double x;
		bool plays;
	} cases[] = {
		{ "round", Animation::LOOP_LINEAR, [](AnimationPlayer *player) { player->play("open"); }, 91, 0.5, 5, true },
		{ "to and fro", Animation::LOOP_PINGPONG, [](AnimationPlayer *player) { player->play("open"); }, 76, 0.75, 7.5,
				true },
		{ "twice as fast", Animation::LOOP_NONE, [](AnimationPlayer *player) { player->play("open", -1, 2); }, 16, 0.5,
				5, true },
		{ "backwards", Animation::LOOP_NONE, [](AnimationPlayer *player) { player->play("open", -1, -1, true); }, 16,
				0.75, 7.5, true },
		{ "backwards to the start", Animation::LOOP_NONE,
				[](AnimationPlayer *player) { player->play("open", -1, -1, true); }, 70, 0, 0, false },
		{ "paused", Animation::LOOP_NONE,
				[](AnimationPlayer *player) {
					player->play("open");
					// Sixteen frames bring the clip to 0.25 seconds; the ten frames after the
					// pause must not move it.
					test::play(16);
					player->pause();
				},
				10, 0.25, 2.5, false },
		{ "on after a pause", Animation::LOOP_NONE,
				[](AnimationPlayer *player) {
					player->play("open");
					test::play(16);
					player->pause();
					// Without a name, play goes on from where the pause left off. The first frame
					// after it again adds no time, so 16 more frames lead from 0.25 to 0.5.
					player->play();
				},
				16, 0.5, 5, true },
		{ "sought while paused", Animation::LOOP_NONE,
				[](AnimationPlayer *player) {
					player->play("open");
					player->pause();
					// The second argument applies the new position at once, so x is right although
					// no frame is played afterwards.
					player->seek(0.5, true);
				},
				0, 0.5, 5, false },
		{ "sought while it plays", Animation::LOOP_NONE,
				[](AnimationPlayer *player) {
					player->play("open");
					// Here all 15 frames count: 0.5 + 15/60 = 0.75.
					player->seek(0.5);
				},
				15, 0.75, 7.5, true },
		{ "sought past the end of a loop", Animation::LOOP_LINEAR,
				[](AnimationPlayer *player) {
					player->play("open");
					// A looping clip wraps the place it is sent to: 1.25 in a clip of one second
					// is 0.25.
					player->seek(1.25, true);
				},
				0, 0.25, 2.5, true },
		{ "backwards from the start", Animation::LOOP_NONE,
				[](AnimationPlayer *player) { player->play("open", -1, -1); }, 1, 0, 0, false },
		{ "the queue", Animation::LOOP_NONE,
				[](AnimationPlayer *player) {
					player->play("open");
					// "open" takes 61 frames, frame 62 shows the start of "ajar", and the eight
					// left make 8/60 = 0.1333333 seconds.
					player->queue("ajar");
				},
				70, 0.1333333, 20, true },
	};
	for (const auto &one : cases) {
		Door door;
		// Each row sets the mode, LOOP_NONE included, so no row depends on the one before it.
		door.player->get_animation("open")->set_loop_mode(one.loop);
		one.start(door.player);
		test::play(one.frames);
		// One joint condition instead of three checks, so that the message can name the row and
		// show where the clip really was.
		if (!Math::is_equal_approx(door.player->get_current_animation_position(), one.place) ||
				!Math::is_equal_approx(door.leaf->get_position().x, real_t(one.x)) ||
				door.player->is_playing() != one.plays) {
			test::fail(__FILE__, __LINE__,
					vformat("%s: at %s, x is %s", one.what, door.player->get_current_animation_position(),
							door.leaf->get_position().x));
		}
		door.scene->queue_free();
	}
}

TEST("Stopping a clip puts back its start, and asking what plays then is a mistake") {
	Door door;
	door.player->play("open");
	// Half a second in, x is 5 and the look is 2, so the zero and the one below can only come from
	// stop.
	test::play(31);
	door.player->stop();
	CHECK_EQ(door.leaf->get_position().x, real_t(0));
	CHECK_EQ(door.leaf->get_z_index(), 1);
	CHECK_EQ(door.player->get_assigned_animation(), String("open"));
	test::Reports reports;
	// Called for its message alone: after stop there is no current clip, though one is still
	// assigned.
	door.player->get_current_animation_length();
	door.player->play("shut");
	CHECK_EQ(reports.take(), String("AnimationPlayer has no current animation.\nAnimation not found: \"shut\"."));

	// One gives way to the other over half a second.
	door.player->play("open");
	test::play(31);
	door.player->play("ajar", 0.5);
	// Halfway through the blend "open" is near 7.5 and "ajar" holds 20, so an even mix is about
	// 13.75. The bounds leave room for a frame more or less.
	test::play(16);
	CHECK(door.leaf->get_position().x > 12 && door.leaf->get_position().x < 15);
	// Asked for again without a time to blend, it is there at once.
	door.player->play("ajar", 0);
	test::play();
	CHECK_EQ(door.leaf->get_position().x, real_t(20));
}

namespace {

// From "idle" there are two ways out: to "wave" only when asked, and to "Swim" by itself once the
// condition "wet" is set and the expression on z_index holds as well. "wave" returns to "idle" at
// its end. "Swim" is a state machine of its own, with its own Start.
const char *walker_text = R"([gd_scene format=3]

[sub_resource type="Animation" id="idle"]
loop_mode = 1

[sub_resource type="Animation" id="wave"]
length = 0.5

[sub_resource type="AnimationLibrary" id="lib"]
_data = {
"idle": SubResource("idle"),
"wave": SubResource("wave")
}

[sub_resource type="AnimationNodeAnimation" id="a_idle"]
animation = &"idle"

[sub_resource type="AnimationNodeAnimation" id="a_wave"]
animation = &"wave"

[sub_resource type="AnimationNodeStateMachineTransition" id="at_once"]
advance_mode = 2

[sub_resource type="AnimationNodeStateMachineTransition" id="at_end"]
switch_mode = 2
advance_mode = 2

[sub_resource type="AnimationNodeStateMachineTransition" id="asked"]

[sub_resource type="AnimationNodeStateMachineTransition" id="when_wet"]
xfade_time = 0.2
advance_mode = 2
advance_condition = &"wet"
advance_expression = "z_index > 0"

[sub_resource type="AnimationNodeStateMachine" id="Swim"]
states/crawl/node = SubResource("a_idle")
states/crawl/position = Vector2(300, 100)
transitions = ["Start", "crawl", SubResource("at_once")]

[sub_resource type="AnimationNodeStateMachine" id="root"]
states/idle/node = SubResource("a_idle")
states/idle/position = Vector2(300, 100)
states/wave/node = SubResource("a_wave")
states/wave/position = Vector2(500, 100)
states/Swim/node = SubResource("Swim")
states/Swim/position = Vector2(500, 300)
transitions = ["Start", "idle", SubResource("at_once"), "idle", "wave", SubResource("asked"), "wave", "idle", SubResource("at_end"), "idle", "Swim", SubResource("when_wet")]

[sub_resource type="AnimationNodeStateMachinePlayback" id="playback"]

[node name="Walker" type="Node2D"]

[node name="AnimationTree" type="AnimationTree" parent="."]
tree_root = SubResource("root")
anim_player = NodePath("../AnimationPlayer")
parameters/playback = SubResource("playback")
advance_expression_base_node = NodePath("..")
parameters/conditions/wet = false

[node name="AnimationPlayer" type="AnimationPlayer" parent="."]
libraries/ = SubResource("lib")
)";

} // namespace

TEST("A state machine starts, travels, comes back by itself and heeds its conditions") {
	Node *walker = test::play_text(walker_text);
	Object *tree = walker->get_node_or_null("AnimationTree");
	Variant playback = tree->get("parameters/playback");
	const auto state = [&playback] { return String(playback.call("get_current_node")); };
	// Nothing moves before a frame is played; the step from Start to "idle" needs one.
	CHECK_EQ(state(), String("Start"));
	test::play();
	CHECK_EQ(state(), String("idle"));

	// travel only files a request, so the state is still "idle" until the next frame.
	playback.call("travel", "wave");
	CHECK_EQ(state(), String("idle"));
	test::play();
	CHECK_EQ(state(), String("wave"));
	// "wave" lasts 0.5 seconds, or 30 frames after the one that entered it. The frame after those
	// makes the change back.
	test::play(30);
	CHECK_EQ(state(), String("wave"));
	test::play();
	CHECK_EQ(state(), String("idle"));

	// The nested machine has its own playback under its state's name, and it waits at Start until
	// "Swim" is entered.
	Variant inner = tree->get("parameters/Swim/playback");
	CHECK_EQ(String(inner.call("get_current_node")), String("Start"));
	tree->set("parameters/conditions/wet", true);
	// "wet" alone is not enough: z_index is still 0, so the expression fails and the walker stays
	// in "idle".
	test::play(2);
	CHECK_EQ(state(), String("idle"));
	// The expression is worked out on the parent of the tree node, which is the walker itself, so
	// its z_index is the one to set.
	walker->set("z_index", 1);
	test::play(2);
	CHECK_EQ(state(), String("Swim"));
	CHECK_EQ(String(inner.call("get_current_node")), String("crawl"));
	CHECK_EQ(tree->get("parameters/Climb/playback"), Variant());

	test::Reports reports;
	// No transition leads out of "Swim", yet start jumps straight to "wave", without a report.
	playback.call("start", "wave");
	test::play();
	CHECK_EQ(state(), String("wave"));
	playback.call("travel", "dance");
	test::play();
	CHECK_EQ(reports.take(), String("No such node: 'dance'"));
}

namespace {

// Builds the same two three-picture animations for either sprite class, adds the sprite to the
// running tree and listens to its signals. The pictures have no texture, since only frame numbers
// and timing are checked.
template <class Sprite>
Sprite *add_sprite() {
	const auto frames = [](int count) {
		Array made;
		for (int i = 0; i < count; i++) {
			Dictionary frame;
			frame["texture"] = Variant();
			// At a speed of 10, a duration of 1 is a tenth of a second or 6 frames, and the 2 of
			// the second picture is 12.
			frame["duration"] = i == 1 ? 2.0 : 1.0;
			made.push_back(frame);
		}
		return made;
	};
	const auto animation = [&frames](const char *name, bool loop) {
		Dictionary made;
		made["name"] = StringName(name);
		made["speed"] = 10.0;
		made["loop"] = loop;
		made["frames"] = frames(3);
		return made;
	};
	Ref<SpriteFrames> pictures;
	pictures.instantiate();
	pictures->set("animations", Array::make(animation("run", true), animation("die", false)));
	Sprite *sprite = memnew(Sprite);
	sprite->set_sprite_frames(pictures);
	test::running_tree()->get_root()->add_child(sprite);
	for (const char *signal : { "frame_changed", "animation_looped", "animation_finished" }) {
		listen(sprite, signal);
	}
	return sprite;
}

template <class Sprite>
void try_sprite() {
	Sprite *sprite = add_sprite<Sprite>();
	// The sprite has picked an animation by itself, and it is "die" although "run" comes first in
	// the list.
	CHECK_EQ(sprite->get_animation(), StringName("die"));
	// A tenth of a second for a picture, and two for the second one.
	sprite->play("run");
	// Throws away whatever setting up and play have caused, so that the list below starts with the
	// first change of picture.
	take_heard();
	const int frames[] = { 0, 1, 1, 2, 0 };
	// Three frames put each look into the middle of a six-frame step. The looks fall on frames 3,
	// 9, 15, 21 and 27, while the pictures change at 6, 18, 24 and 30.
	test::play(3);
	for (const int frame : frames) {
		CHECK_EQ(sprite->get_frame(), frame);
		test::play(6);
	}
	// The loop signal comes before the change back to picture 0. The last change, at frame 30,
	// falls in the six frames played after the final look.
	CHECK_EQ(take_heard(), String("frame_changed frame_changed animation_looped frame_changed frame_changed"));

	sprite->play("die", 1, false);
	// The three pictures need 6 + 12 + 6 = 24 frames, so 30 are enough to finish and stay on the
	// last one.
	test::play(30);
	CHECK(!sprite->is_playing());
	CHECK_EQ(sprite->get_animation(), StringName("die"));
	CHECK_EQ(sprite->get_frame(), 2);
	CHECK(take_heard().ends_with("animation_finished"));

	sprite->play("die", -2, true);
	CHECK_EQ(sprite->get_playing_speed(), -2.0f);
	// Twice as fast, the last picture lasts 3 frames instead of 6: after 2 it still shows, after 4
	// the one before it does.
	test::play(2);
	CHECK_EQ(sprite->get_frame(), 2);
	test::play(2);
	CHECK_EQ(sprite->get_frame(), 1);
	sprite->pause();
	test::play(30);
	CHECK_EQ(sprite->get_frame(), 1);
	// Unlike pause, which kept picture 1, stop goes back to picture 0.
	sprite->stop();
	CHECK_EQ(sprite->get_frame(), 0);

	test::Reports reports;
	sprite->play("fly");
	CHECK_EQ(reports.take(), String("There is no animation with name 'fly'."));
}

} // namespace

TEST("A sprite shows its pictures in 2D and 3D alike") {
	try_sprite<AnimatedSprite2D>();
	try_sprite<AnimatedSprite3D>();
}

namespace {

// One second long.
Ref<Resource> sound() {
	PackedByteArray samples;
	// 200 bytes at two bytes a sample are 100 samples, which a mix rate of 100 plays in one
	// second.
	samples.resize(200);
	Ref<Resource> made = Object::cast_to<Resource>(ClassDB::instantiate("AudioStreamWAV"));
	made->set("format", 1);
	made->set("mix_rate", 100);
	made->set("data", samples);
	return made;
}

} // namespace

// Runs one course on all three player classes, which are made and driven by name through Node. The
// frame counts stop a little short of each expected end and then go a little past it, so the
// sound's end needn't fall on an exact frame.
TEST("A sound is over when its time is, however it is held, hurried or begun") {
	for (const char *kind : { "AudioStreamPlayer", "AudioStreamPlayer2D", "AudioStreamPlayer3D" }) {
		Node *player = Object::cast_to<Node>(ClassDB::instantiate(kind));
		player->set("stream", sound());
		test::Reports reports;
		// Outside the tree play is refused with a message, so this call must come before
		// add_child.
		player->call("play");
		CHECK_EQ(reports.take(), String("Playback can only happen when a node is inside the scene tree."));
		test::running_tree()->get_root()->add_child(player);
		listen(player, "finished");

		const auto plays = [player] { return bool(player->get("playing")); };
		player->call("play");
		CHECK(plays());
		test::play(58);
		CHECK(plays());
		test::play(4);
		CHECK(!plays());
		CHECK_EQ(take_heard(), String("finished"));

		// Held for a while, then twice as fast.
		player->call("play", 0.5);
		// From 0.5, six frames lead to about 0.6 seconds.
		test::play(6);
		player->set("stream_paused", true);
		CHECK(player->get("stream_paused"));
		// A held sound does not count as playing, although it has not finished.
		CHECK(!plays());
		const double place = player->call("get_playback_position");
		CHECK(place > 0.55 && place < 0.65);
		test::play(60);
		CHECK_EQ(double(player->call("get_playback_position")), place);
		player->set("stream_paused", false);
		player->set("pitch_scale", 2.0);
		CHECK(plays());
		// About 0.4 seconds are left, and at double pitch they take 0.2, or 12 frames: still
		// playing after 10, over after 16.
		test::play(10);
		CHECK(plays());
		test::play(6);
		CHECK_EQ(take_heard(), String("finished"));
		// With the sound over there is nothing to hold, so the property reads false again.
		player->set("stream_paused", true);
		CHECK(!player->get("stream_paused"));

		// The whole game stands still, and the sound with it.
		player->set("pitch_scale", 1.0);
		player->call("play");
		test::play(30);
		test::running_tree()->set_pause(true);
		// Without the pause, 30 + 60 frames would have run past the one second and ended the
		// sound.
		test::play(60);
		test::running_tree()->set_pause(false);
		CHECK(plays());
		player->call("stop");
		CHECK(!plays());
		// Being stopped is not finishing: no signal is sent.
		CHECK_EQ(take_heard(), String());

		// Round and round, until somebody ends the loop.
		Object *stream = player->get("stream").get_validated_object();
		stream->set("loop_mode", 1);
		// Counted in samples, so the loop spans the whole second.
		stream->set("loop_end", 100);
		player->call("play");
		// Two and a half rounds, which leaves the sound at about 0.5 seconds.
		test::play(150);
		CHECK(plays());
		// With the loop ended, the current round plays out. Its remaining half second is 30
		// frames, so the sound is there after 20 and gone after 40.
		stream->set("loop_mode", 0);
		test::play(20);
		CHECK(plays());
		test::play(20);
		CHECK(!plays());
		// A single "finished" also shows that the earlier rounds did not send one.
		CHECK_EQ(take_heard(), String("finished"));
		player->queue_free();
	}
}
