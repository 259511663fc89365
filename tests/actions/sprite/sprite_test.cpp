/*
 * Runs the sprite actions in small state machines and reads the outcome off a real sprite node.
 * Apart from the caption and warning tables, each test builds a Figure, which owns a sprite and
 * gathers the events it hears. A test starts an action with does(), lets frames pass with play(),
 * then compares. Machines share the Figure's owner, so several can act on one sprite. Frame counts
 * rest on 60 frames a second.
 */
#include "support/callables.hpp"
#include "support/kind_tables.hpp"
#include "support/scripts.hpp"

#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;
using namespace test;

namespace {

// Three pictures, at ten a second.
Dictionary animation(const char *p_name, bool p_loops) {
	// A duration of 1 at speed 10 is 0.1 s, or six frames, so the three pictures take 18 frames.
	Dictionary picture;
	picture["texture"] = Variant();
	picture["duration"] = 1.0;
	Dictionary made;
	made["name"] = StringName(p_name);
	made["speed"] = 10.0;
	made["loop"] = p_loops;
	made["frames"] = Array::make(picture, picture, picture);
	return made;
}

struct Figure {
	Node *owner;
	Node *sprite;
	String events;

	explicit Figure(const char *p_owner = "Node2D", const char *p_sprite = "AnimatedSprite2D") {
		// No animation is called plain walk, so asking for walk has to settle on walk down-right
		// or walk left. Die does not loop, so it can reach an end.
		const Array animations = Array::make(animation("idle", true), animation("die", false),
				animation("walk down-right", true), animation("walk left", true));
		owner = in_tree(node(p_owner, "Owner"));
		sprite = in_tree(node(p_sprite, "Sprite",
								 { { "sprite_frames", resource("SpriteFrames", { { "animations", animations } }) } }),
				owner);
	}
	// Freeing the owner takes its children along. This runs before events is destroyed, so a
	// callback that holds this still has a text to write to.
	~Figure() { memdelete(owner); }

	Node *does(const char *p_action, const Properties &p_settings, const Properties &p_variables = {}) {
		Node *machine = doing(p_action, p_settings, p_variables, owner);
		machine->connect("event_sent", callable([this](const Array &arguments) {
			events += String(arguments[0]);
			return Variant();
		}));
		return machine;
	}
	String shows() const { return vformat("%s %d", sprite->get("animation"), sprite->get("frame")); }
	double speed() const { return sprite->call("get_playing_speed"); }
};

} // namespace

TEST("Sprite actions read as what they do, and say what they lack") {
	const NodePath self("..");
	const NodePath nowhere("../Nowhere");
	expect_captions({
			{ "TWPlaySpriteAnimationAction", { { "animation_name", "idle" }, { "when_moving", "run" } },
					"Play idle, run when moving" },
			{ "TWStopSpriteAnimationAction", { { "mode", 4 }, { "frame", 2 }, { "animation_name", "walk" } },
					"Show frame 2 of walk" },
			{ "TWFlipSpriteAction", { { "how", 2 } }, "Turn the sprite around" },
			{ "TWFlipSpriteAction", { { "sprite_path", NodePath("../Hat") } }, "Face the way it moves: Hat" },
	});
	// The expected texts stop mid-sentence, as a part is enough. With no sprite_path the owner
	// itself is tried, so an AnimatedSprite3D as owner gets as far as the missing fly.
	expect_warnings({
			{ "TWPlaySpriteAnimationAction", {}, "Play Sprite Animation on Machine: there is no" },
			{ "TWPlaySpriteAnimationAction", { { "sprite_path", self } },
					"Play Sprite Animation on Machine: Owner is not an", "Sprite2D" },
			{ "TWPlaySpriteAnimationAction", { { "animation_name", "fly" } },
					"Play Sprite Animation on Machine: Owner has no animation called fly", "AnimatedSprite3D" },
			{ "TWStopSpriteAnimationAction", {}, "Stop Sprite Animation on Machine: there is no" },
			{ "TWStopSpriteAnimationAction", { { "mode", 4 } },
					"Stop Sprite Animation on Machine: Owner has no animation", "AnimatedSprite2D" },
			{ "TWFlipSpriteAction", { { "how", 2 } }, "Flip Sprite on Machine: there is no sprite" },
			{ "TWFlipSpriteAction", { { "how", 2 }, { "sprite_path", self } },
					"Flip Sprite on Machine: Owner is a Label", "Label" },
			{ "TWFlipSpriteAction", { { "body_path", nowhere } }, "Flip Sprite on Machine: Body points at Nowhere",
					"Sprite2D", {}, false },
	});
}

TEST("A sprite's end and its moments are told once, waited for or not, and only to the state that played it") {
	for (const char *kind : { "AnimatedSprite2D", "AnimatedSprite3D" }) {
		Figure figure("Node", kind);
		// One flag sets both waiting and direction: played backwards, die starts on picture 2,
		// otherwise on 0.
		const auto die = [&](bool waits) {
			return figure.does("TWPlaySpriteAnimationAction",
					{ { "animation_name", "die" }, { "wait_for_the_end", waits }, { "backwards", waits },
							{ "finished_event", "End" } });
		};
		// Started once and left running, so it has to tell Fall again for each later run of die.
		figure.does("TWAnimationEventAction", { { "measured_in", 1 }, { "at", 0.5 }, { "event_name", "Fall" } });
		for (const bool waits : { true, false }) {
			Node *machine = die(waits);
			CHECK_EQ(figure.shows(), String(waits ? "die 2" : "die 0"));
			// After 15 of 18 frames a waiting action is still busy. After 25 both kinds are
			// finished, and each event was heard once, in order.
			play(15);
			CHECK_EQ(bool(machine->call("is_finished", 0)), !waits);
			play(10);
			CHECK(machine->call("is_finished", 0));
			CHECK_EQ(std::exchange(figure.events, ""), String("FallEnd"));
		}
		// Stopping the machine does not stop the sprite: the watcher still tells Fall, but End
		// belongs to the state that is gone.
		die(false)->call("stop");
		play(25);
		CHECK_EQ(std::exchange(figure.events, ""), String("Fall"));

		Reports reports;
		Node *machine = die(true);
		// A deleted sprite cannot reach its end, so the waiting action has to finish by itself or
		// its state would hang.
		memdelete(figure.sprite);
		play(3);
		CHECK(machine->call("is_finished", 0));
		CHECK_EQ(figure.events, String("End"));
	}
}

TEST("A sprite follows a variable, and a node that only moves now and then without flickering") {
	follow_frames();
	Figure figure;
	Reports reports;
	Node *following = figure.does("TWPlaySpriteAnimationAction",
			{ { "animation_variable", "mood" }, { "wait_for_the_end", false } }, { { "mood", "idle" } });
	following->call("set_value", "mood", "walk left");
	play(10);
	// Ten frames reach picture 1, and a name the sprite lacks must leave that animation running
	// while it is reported.
	following->call("set_value", "mood", "fly");
	play();
	CHECK_EQ(figure.shows(), String("walk left 1"));
	CHECK(reports.take().contains("called fly, which mood now says"));
	memdelete(following);

	figure.does("TWPlaySpriteAnimationAction", { { "animation_name", "idle" }, { "when_moving", "walk" } });
	CHECK_EQ(figure.shows(), String("idle 0"));
	for (int frame = 0; frame < 20; frame++) {
		// Whole-number division makes x 1 for four frames, then 5, then 9: one jump and three
		// still frames each time. Moving right has no picture of its own, so walk left is
		// mirrored.
		figure.owner->set("position", Vector2(1 + frame / 4 * 4, 0));
		play();
		CHECK(figure.shows().begins_with("walk left") && figure.sprite->get("flip_h"));
	}
	play(8);
	CHECK(figure.shows().begins_with("idle"));
}

TEST("A sprite that turns by itself is told what to play, and only when that changes") {
	const test::Script file("res://facing_sprite.gd", R"(
		extends AnimatedSprite2D
		var base = &""
		var told = 0
		func play_facing(facing, speed, backwards, from_the_start):
			base = facing
			told += 1
			play("idle", speed)
	)");
	Figure figure("CharacterBody2D");
	figure.sprite->set_script(ResourceLoader::get_singleton()->load("res://facing_sprite.gd"));
	figure.does(
			"TWPlaySpriteAnimationAction", { { "animation_name", "idle" }, { "when_moving", "walk" }, { "speed", 2 } });
	figure.owner->set("velocity", Vector2(50, 0));
	play(5);
	// One call for idle at the start and one for walk, though five frames pass.
	CHECK_EQ(vformat("%s %d", figure.sprite->get("base"), figure.sprite->get("told")), String("walk 2"));
	CHECK_EQ(figure.speed(), 2.0);
}

TEST("A sprite is paused and resumed at its speed, or held on a frame") {
	Figure figure;
	const auto stop = [&](int mode, int frame = 0) {
		figure.does(
				"TWStopSpriteAnimationAction", { { "mode", mode }, { "animation_name", "walk" }, { "frame", frame } });
	};
	figure.does("TWPlaySpriteAnimationAction", { { "animation_name", "idle" }, { "speed", 4 }, { "backwards", true } });
	figure.does("TWSetAnimationSpeedAction", { { "speed_scale", 0.5 } });
	// Mode 3 toggles. The speed to come back to is 4 x 0.5, negative because it plays backwards.
	for (const double speed : { 0, -2, 0, -2, 0 }) {
		stop(3);
		CHECK_EQ(figure.speed(), speed);
	}
	figure.does("TWPlaySpriteAnimationAction", { { "animation_name", "die" } });
	stop(4, 2);
	play(10);
	CHECK_EQ(figure.shows(), String("walk down-right 2"));
	stop(2);
	CHECK_EQ(figure.speed(), 0.5);

	Reports reports;
	stop(4, 3);
	CHECK(reports.take().contains(
			"walk down-right has 3 frames, counted from 0, so frame 3 is not one of them. The last is 2."));
	stop(0);
	CHECK(figure.shows() == "walk down-right 0" && figure.speed() == 0);
}

TEST("Flip Sprite turns a picture the way it goes") {
	// Down is positive y in 2D and negative y in 3D, yet both set flip_v. A speed of 0.001 is too
	// small to count as moving left.
	const struct {
		const char *body;
		const char *property;
		Variant velocity;
		Properties settings;
		const char *flip;
		bool flipped;
	} cases[] = {
		{ "CharacterBody2D", "velocity", Vector2(-5, 0), {}, "flip_h", true },
		{ "CharacterBody2D", "velocity", Vector2(-0.001, 0), {}, "flip_h", false },
		{ "CharacterBody2D", "velocity", Vector2(5, 0), { { "drawn_facing_right", false } }, "flip_h", true },
		{ "CharacterBody2D", "velocity", Vector2(0, 5), { { "up_and_down", true } }, "flip_v", true },
		{ "CharacterBody3D", "velocity", Vector3(0, -5, 0), { { "up_and_down", true } }, "flip_v", true },
		{ "RigidBody2D", "linear_velocity", Vector2(-5, 0), {}, "flip_h", true },
		{ "CharacterBody2D", "velocity", Vector2(5, 0), { { "how", 1 }, { "direction_variable", "aim" } }, "flip_h",
				true },
		{ "CharacterBody2D", "velocity", Vector2(5, 0), { { "how", 4 } }, "flip_h", true },
	};
	for (const auto &one : cases) {
		Figure figure(one.body);
		figure.does("TWFlipSpriteAction", one.settings, { { "aim", Vector2(-1, 0) } });
		// The velocity is set after the action has started, so the flip must come from a later
		// frame.
		figure.owner->set(one.property, one.velocity);
		play(3);
		CHECK_EQ(bool(figure.sprite->get(one.flip)), one.flipped);
	}
}
