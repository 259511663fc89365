/*
 * Runs the animation actions against a real AnimationPlayer or AnimationTree and checks what was
 * played, at what speed, and when the state that asked for it is done. The clips do nothing but
 * hold the owner's x at 0 or 100, so a blend can be read off from where the owner stands. A Dancer
 * owns the whole scene, and its machines hang under the same owner and stay at work until they are
 * deleted or the Dancer goes. Time passes through play, at 60 frames a second.
 */
#include "support/callables.hpp"
#include "support/kind_tables.hpp"

#include <godot_cpp/classes/animation.hpp>
#include <godot_cpp/classes/animation_library.hpp>
#include <godot_cpp/classes/animation_node_state_machine_playback.hpp>
#include <godot_cpp/classes/animation_player.hpp>
#include <godot_cpp/classes/animation_tree.hpp>
#include <godot_cpp/classes/node2d.hpp>

using namespace godot;
using namespace test;

namespace {

// A clip that holds the owner at one x.
Ref<Resource> clip(double p_x, bool p_loops = false) {
	Dictionary keys;
	keys["times"] = PackedFloat32Array({ 0 });
	keys["values"] = Array::make(p_x);
	// The type comes first because setting it creates track 0, which the path and the keys then
	// fill. The length isn't set and stays at the engine's default of one second. The path starts
	// from the player's root node, by default its parent, the owner.
	return resource("Animation",
			{ { "loop_mode", int(p_loops) }, { "tracks/0/type", "value" },
					{ "tracks/0/path", NodePath(".:position:x") }, { "tracks/0/keys", keys } });
}

Ref<Resource> state_machine(const char *p_first, const Ref<Resource> &p_node) {
	// Mode 2 advances by itself, so the machine goes from its built-in Start to the first state
	// without being told to travel. The state has to be added before the transition that names it.
	const Ref<Resource> at_once = resource("AnimationNodeStateMachineTransition", { { "advance_mode", 2 } });
	const Ref<Resource> made = resource("AnimationNodeStateMachine");
	made->set(vformat("states/%s/node", p_first), p_node);
	made->set("transitions", Array::make("Start", p_first, at_once));
	return made;
}

Ref<Resource> clip_node(const char *p_clip) {
	return resource("AnimationNodeAnimation", { { "animation", p_clip } });
}

// Its clips are a second long.
struct Dancer {
	Node *owner = in_tree(node("CharacterBody2D", "Owner"));
	AnimationPlayer *player = Object::cast_to<AnimationPlayer>(in_tree(node("AnimationPlayer", "Clips"), owner));

	Dancer() {
		Ref<AnimationLibrary> clips;
		clips.instantiate();
		clips->add_animation("idle", clip(0, true));
		clips->add_animation("walk", clip(100, true));
		clips->add_animation("bow", clip(0));
		clips->add_animation("wave", clip(0));
		player->add_animation_library("", clips);
	}
	~Dancer() { memdelete(owner); }

	// Returns the new machine, which waiting tests ask whether it is done. Calling this again
	// doesn't remove earlier machines, so a test deletes one that would go on steering the same
	// player.
	Node *does(const char *p_action, const Properties &p_settings, const Properties &p_variables = {}) {
		return doing(p_action, p_settings, p_variables, owner);
	}
	AnimationTree *add_tree(const Ref<Resource> &p_root) {
		return Object::cast_to<AnimationTree>(in_tree(
				node("AnimationTree", "Tree", { { "tree_root", p_root }, { "anim_player", NodePath("../Clips") } }),
				owner));
	}
	AnimationTree *add_blend_tree() {
		// The list runs in threes: the node that receives, its input, and the node that feeds it.
		// Mix blends Idle with Walk, and Shot plays Bow over the result. With the shot at rest, an
		// amount of 0 gives x = 0 and 1 gives x = 100.
		const Array connections = Array::make(
				"Mix", 0, "Idle", "Mix", 1, "Walk", "Shot", 0, "Mix", "Shot", 1, "Bow", "output", 0, "Shot");
		return add_tree(resource("AnimationNodeBlendTree",
				{ { "nodes/Idle/node", clip_node("idle") }, { "nodes/Walk/node", clip_node("walk") },
						{ "nodes/Bow/node", clip_node("bow") }, { "nodes/Mix/node", resource("AnimationNodeBlend2") },
						{ "nodes/Shot/node", resource("AnimationNodeOneShot") },
						{ "node_connections", connections } }));
	}
	double x() const { return Vector2(owner->get("position")).x; }
	String playing() const { return player->get_current_animation(); }
};

Dictionary read_from(const char *p_setting, const char *p_variable) {
	Dictionary named;
	named[StringName(p_setting)] = StringName(p_variable);
	return named;
}

bool is_done(Node *p_machine) {
	return p_machine->call("is_finished", 0);
}

} // namespace

TEST("Animation actions read as what they do") {
	const NodePath door("../Door");
	expect_captions({
			{ "TWPlayAnimationAction",
					{ { "animation_name", "idle" }, { "when_moving", "walk" }, { "speed", 1.5 },
							{ "player_path", door } },
					"Play idle, walk when moving at 1.5x on Door" },
			{ "TWAnimationEventAction", { { "event_name", "Hit" } }, "Animation moment sends Hit" },
			{ "TWSeekAnimationAction", { { "animation_name", "open" }, { "player_path", door }, { "pause", true } },
					"Rewind the animation open on Door, paused" },
			{ "TWSeekAnimationAction", { { "seconds", 1.5 } }, "Jump the animation to 1.5 s" },
			{ "TWSetAnimationSpeedAction", { { "speed_scale", 2 } }, "Animation speed 2x" },
			{ "TWStopAnimationAction", { { "keep_state", true } }, "Stop the animation, keeping its pose" },
			{ "TWSetTreeParameterAction",
					{ { "parameter", "Attack/request" }, { "kind", 3 }, { "wait_for_end", true } },
					"Fire Attack, and wait for its end" },
			{ "TWSetTreeParameterAction", { { "parameter", "Attack/request" }, { "kind", 3 }, { "request", -1 } },
					"Fade Out Attack" },
			{ "TWSetTreeParameterAction", { { "parameter", "conditions/wet" }, { "kind", 2 }, { "condition", false } },
					"conditions/wet = false" },
			{ "TWTravelToAction", { { "animation_state", "Run" } }, "Play Run" },
	});
}

TEST("Animation actions say what they lack, and hold no state for it") {
	const NodePath nowhere("../Nowhere");
	// Many kinds appear both with and without a fitting owner, because finding no player and
	// finding one that lacks the clip are told in different words. Where both idle and fly are
	// missing, the main animation is the one named.
	expect_warnings({
			{ "TWPlayAnimationAction", {}, "Play Animation on Machine: no AnimationPlayer was found." },
			{ "TWPlayAnimationAction", { { "player_path", NodePath("..") } },
					"Play Animation on Machine: Owner is not an AnimationPlayer." },
			{ "TWPlayAnimationAction", { { "animation_name", "fly" } },
					"Play Animation on Machine: Owner has no animation called \"fly\".", "AnimationPlayer" },
			{ "TWPlayAnimationAction", { { "animation_name", "idle" }, { "when_moving", "fly" } },
					"Play Animation on Machine: Owner has no animation called \"idle\". Pick", "AnimationPlayer" },
			{ "TWAnimationEventAction", {}, "Animation Event on Machine has no event", "AnimationPlayer" },
			{ "TWAnimationEventAction", { { "event_name", "Hit" } },
					"Animation Event on Machine: there is no AnimationPlayer or animated sprite at or under Self" },
			{ "TWAnimationEventAction", { { "event_name", "Hit" }, { "player_path", nowhere } },
					"Animation Event on Machine: Player points at Nowhere" },
			{ "TWSeekAnimationAction", {}, "Seek Animation on Machine: there is no" },
			{ "TWSeekAnimationAction", {}, "Seek Animation on Machine: Owner has no clip to jump in",
					"AnimationPlayer" },
			{ "TWSeekAnimationAction", { { "animation_name", "fly" } },
					"Seek Animation on Machine: Owner has no animation called fly", "AnimationPlayer" },
			{ "TWSetAnimationSpeedAction", {}, "Set Animation Speed on Machine: there is no" },
			{ "TWSetAnimationSpeedAction", { { "node_path", NodePath("..") } },
					"Set Animation Speed on Machine: Owner is a Sprite2D", "Sprite2D" },
			{ "TWStopAnimationAction", {}, "Stop Animation on Machine: there is no" },
			{ "TWStopAnimationAction", { { "mode", 2 } }, "Stop Animation on Machine: Owner has nothing paused",
					"AnimationPlayer" },
			{ "TWSetTreeParameterAction", {}, "Set Tree Parameter on Machine: there is no" },
			{ "TWSetTreeParameterAction", {},
					"Set Tree Parameter on Machine: Owner has no parameter called blend_position", "AnimationTree" },
			{ "TWTravelToAction", { { "tree_path", nowhere } },
					"Travel To on Machine: Tree points at Nowhere, which is not there." },
			{ "TWTravelToAction", { { "wait_for_arrival", true } },
					"Travel To on Machine: Owner has no state machine called StateMachine", "AnimationTree" },
	});
}

TEST("Play Animation loops a clip and takes that back, follows variables, and waits for no player that is gone") {
	Dancer dancer;
	const Ref<Animation> bow = dancer.player->get_animation("bow");
	CHECK_EQ(resource("TWPlayAnimationAction")->call("find_under", dancer.owner, "AnimationPlayer"),
			Variant(dancer.player));
	// A looping clip has no end to wait for, so the state is done at once. Looping is written into
	// the clip itself, which is why bow is looked at directly.
	CHECK(is_done(dancer.does("TWPlayAnimationAction", { { "animation_name", "bow" }, { "loops", true } })));
	CHECK_EQ(bow->get_loop_mode(), Animation::LOOP_LINEAR);
	dancer.does("TWPlayAnimationAction", { { "animation_name", "idle" } });
	CHECK_EQ(dancer.player->get_animation("idle")->get_loop_mode(), Animation::LOOP_LINEAR);
	// Playing bow without loops has to take the loop off again, or this wait would have no end. 30
	// frames are half of the clip, so it is still waiting.
	Node *waiting = dancer.does("TWPlayAnimationAction", { { "animation_name", "bow" } });
	play(30);
	CHECK(bow->get_loop_mode() == Animation::LOOP_NONE && !is_done(waiting));

	Reports reports;
	// Starting idle cuts bow off, which has to release the machine that was waiting for bow.
	Node *following = dancer.does("TWPlayAnimationAction",
			{ { "wait_for_end", false }, { "from_variables", read_from("animation_name", "mood") } },
			{ { "mood", "idle" } });
	play();
	CHECK(is_done(waiting));
	// Both rounds expect walk: the second names a clip that doesn't exist, so the one that is
	// playing goes on and the name is reported.
	for (const char *mood : { "walk", "fly" }) {
		following->call("set_value", "mood", mood);
		play(2);
		CHECK_EQ(dancer.playing(), String("walk"));
	}
	CHECK(reports.take().contains("no animation called \"fly\", which mood now says"));
	memdelete(following);

	// The negative speed is reported and the clip plays at 1 instead. Its wait must then end when
	// the player is deleted.
	waiting = dancer.does("TWPlayAnimationAction", { { "animation_name", "wave" }, { "speed", -1 } });
	CHECK(reports.take().contains("has Speed set to -1"));
	CHECK_EQ(dancer.player->get_playing_speed(), 1.0f);
	memdelete(dancer.player);
	play();
	CHECK(is_done(waiting));
}

TEST("A walk keeps pace with the ground without cutting its fade") {
	Dancer dancer;
	dancer.does("TWPlayAnimationAction",
			{ { "animation_name", "idle" }, { "when_moving", "walk" }, { "blend_seconds", 0.5 }, { "pace", 20 } });
	play(40);
	// The halving is in whole numbers, so the velocity grows by 1 every second frame, from 12 to
	// 19, and at a pace of 20 the last speed is 0.95. 16 frames are about half of the fade of 0.5
	// seconds, so x must be near 50: a fade begun anew at each change would lag behind, and one
	// cut short would stand at 100.
	for (int frame = 0; frame < 16; frame++) {
		dancer.owner->set("velocity", Vector2(12 + frame / 2, 0));
		play();
	}
	CHECK(dancer.x() > 35 && dancer.x() < 65);
	CHECK(Math::is_equal_approx(dancer.player->get_playing_speed(), 0.95f));
	// 200 over a pace of 20 would be 10, but the speed stops at 3.
	dancer.owner->set("velocity", Vector2(200, 0));
	play(20);
	CHECK_EQ(dancer.x(), 100.0);
	CHECK_EQ(dancer.player->get_playing_speed(), 3.0f);
}

TEST("A clip resumes at its own speed, and at no other clip's") {
	Dancer dancer;
	const auto stop = [&](int mode) { dancer.does("TWStopAnimationAction", { { "mode", mode } }); };
	// Speed 2 backwards at a scale of 0.5 plays at -1. Mode 3 pauses or resumes in turn, so four
	// of them leave the clip playing, with neither its direction nor its speed lost. From its end
	// at 1 s it is then back at 0.5.
	dancer.does("TWPlayAnimationAction", { { "animation_name", "bow" }, { "speed", 2 }, { "backwards", true } });
	dancer.does("TWSetAnimationSpeedAction", { { "speed_scale", 0.5 } });
	for (int i = 0; i < 4; i++) {
		stop(3);
	}
	play(31);
	CHECK_EQ(dancer.player->get_playing_speed(), -1.0f);
	CHECK(Math::is_equal_approx(dancer.player->get_current_animation_position(), 0.5));

	// Mode 1 pauses bow, whose own speed is -2. Wave is then paused on the player directly, so
	// resuming it with mode 2 must not hand it bow's speed: its own 1 times the scale of 0.5 is
	// expected.
	stop(1);
	dancer.does("TWPlayAnimationAction", { { "animation_name", "wave" } });
	dancer.player->pause();
	stop(2);
	CHECK_EQ(dancer.player->get_playing_speed(), 0.5f);

	// At a scale of 0 the playing speed reads 0 and doesn't show the clip's own speed. Resuming
	// after the scale is back must still give 1.
	dancer.player->set_speed_scale(0);
	stop(1);
	dancer.player->set_speed_scale(1);
	stop(2);
	CHECK_EQ(dancer.player->get_playing_speed(), 1.0f);
}

TEST("A clip that is paused at its moment doesn't pass it again") {
	Dancer dancer;
	int hits = 0;
	// The handler pauses the player in the very frame that passes 0.24. The clip goes on from
	// there, and 20 more frames must not count the moment again. That it is still playing at the
	// end shows that no second pause came.
	dancer.does("TWAnimationEventAction", { { "at", 0.24 }, { "event_name", "Hit" } })
			->connect("event_sent", callable([&](const Array &) {
				hits++;
				dancer.player->pause();
				return Variant();
			}));
	dancer.player->play("bow");
	play(20);
	dancer.player->play();
	play(20);
	CHECK_EQ(hits, 1);
	CHECK(dancer.player->is_playing());
}

TEST("Seek Animation holds what stood still and lets the rest play on") {
	// before is the clip that is playing at speed 2 when the jump comes, or null for none. A bow
	// that was playing keeps its 2, a change from wave to bow plays at 1, and a player that stood
	// still stays still at 0. Seconds outside the clip go to its nearer end, so 2 becomes 1 and -1
	// becomes 0.
	const struct {
		const char *before;
		bool pause;
		double seconds;
		double place;
		float speed;
		const char *warning = "";
	} cases[] = {
		{ nullptr, false, 0.5, 0.5, 0 },
		{ "bow", false, 0.5, 0.5, 2 },
		{ "bow", true, 0.5, 0.5, 0 },
		{ "wave", false, 0.5, 0.5, 1 },
		{ "wave", true, 1, 1, 0 },
		{ nullptr, false, 2, 1, 0,
				"Seek Animation on Machine: bow is 1 s long, so 2 s is not in it. It jumped to the end instead." },
		{ "bow", false, -1, 0, 2,
				"Seek Animation on Machine: bow is 1 s long, so -1 s is not in it. It jumped to the start instead." },
	};
	Reports reports;
	for (const auto &one : cases) {
		Dancer dancer;
		if (one.before) {
			dancer.player->play(one.before, -1, 2);
		}
		dancer.does("TWSeekAnimationAction",
				{ { "animation_name", "bow" }, { "seconds", one.seconds }, { "pause", one.pause } });
		// The assigned animation is asked for because the current one reads as empty while the
		// player is paused.
		CHECK_EQ(dancer.player->get_assigned_animation(), StringName("bow"));
		CHECK_EQ(dancer.player->get_current_animation_position(), one.place);
		CHECK_EQ(dancer.player->get_playing_speed(), one.speed);
		CHECK_EQ(reports.take(), String(one.warning));
	}
	Dancer dancer;
	// Once a tree plays the clips, jumping or changing speed on the player is refused with a
	// warning that names the tree.
	dancer.add_blend_tree();
	for (const char *action : { "TWSeekAnimationAction", "TWSetAnimationSpeedAction" }) {
		dancer.does(action, { { "animation_name", "bow" } });
		CHECK(reports.take().contains("Clips is played by the AnimationTree Tree"));
	}
}

TEST("A tree's parameter eases at its rate, and takes only what it holds") {
	Dancer dancer;
	AnimationTree *tree = dancer.add_blend_tree();
	const char *amount = "parameters/Mix/blend_amount";
	Node *easing = dancer.does("TWSetTreeParameterAction",
			{ { "parameter", "Mix/blend_amount" }, { "value_variable", "goal" }, { "smoothing", 2 } },
			{ { "goal", 1 } });
	// A smoothing of 2 is a rate per second, so 15 frames make 0.25 * 2 = 0.5. The three frames at
	// a time scale of 0 must add nothing. The scale holds for the whole engine, so it is set back
	// at once.
	play(15);
	Engine::get_singleton()->set_time_scale(0);
	play(3);
	Engine::get_singleton()->set_time_scale(1);
	CHECK(Math::is_equal_approx(double(tree->get(amount)), 0.5));
	play(20);
	CHECK_EQ(dancer.x(), 100.0);
	memdelete(easing);

	Reports reports;
	dancer.does("TWSetTreeParameterAction", { { "parameter", "Mix/blend_amount" }, { "kind", 2 }, { "run_mode", 0 } });
	CHECK(reports.take().contains("Mix/blend_amount holds a float, not a bool"));
	Ref<Resource>(tree->get("tree_root"))->set("nodes/Space/node", resource("AnimationNodeBlendSpace2D"));
	// No frame is played before the check, so the value has to arrive in full at once despite the
	// smoothing. The variable none isn't given to the machine, so Direction itself is used, and
	// without a report.
	dancer.does("TWSetTreeParameterAction",
			{ { "parameter", "Space/blend_position" }, { "kind", 1 }, { "direction", Vector2(1, 2) },
					{ "direction_variable", "none" }, { "smoothing", 1 }, { "run_mode", 0 } });
	CHECK_EQ(tree->get("parameters/Space/blend_position"), Variant(Vector2(1, 2)));
	CHECK_EQ(reports.take(), String());

	const Ref<Resource> action = resource("TWSetTreeParameterAction");
	CHECK_EQ(action->call("kind_for", "Shot/request", 0), Variant(3));
	CHECK_EQ(action->call("kind_for", "Shot/count", 0), Variant(0));
	// The hint string is also the key to the numbers used for kind in this file: 0 is a float, 1 a
	// Vector2, 2 a bool and 3 a one-shot.
	for (const Dictionary property : Array(action->get_property_list())) {
		if (property["name"] == Variant("kind")) {
			CHECK_EQ(vformat("%s %s", property["class_name"], property["hint_string"]),
					String("TWSetTreeParameterAction.Kind float:0,Vector2:1,bool:2,OneShot:3"));
		}
	}
}

TEST("A one-shot is waited for until its end, but not when it never begins or its tree is gone") {
	Dancer dancer;
	AnimationTree *tree = dancer.add_blend_tree();
	const auto fire = [&] {
		return dancer.does("TWSetTreeParameterAction",
				{ { "parameter", "Shot/request" }, { "kind", 3 }, { "wait_for_end", true } });
	};
	Node *waiting = fire();
	play(60);
	CHECK(!is_done(waiting));
	play();
	CHECK(is_done(waiting));

	// Frames that come faster than physics steps.
	tree->set_callback_mode_process(AnimationMixer::ANIMATION_CALLBACK_MODE_PROCESS_PHYSICS);
	// At 6 physics steps a second, about ten frames pass between two steps of the tree. A request
	// can thus lie untouched for several frames, which must not be taken for a shot that never
	// begins.
	Engine::get_singleton()->set_physics_ticks_per_second(6);
	play(11);
	waiting = fire();
	play(40);
	CHECK(!is_done(waiting));
	// Request 1 ends the shot early: 40 and 11 frames are 51, short of the 60 that bow lasts.
	dancer.does("TWSetTreeParameterAction", { { "parameter", "Shot/request" }, { "kind", 3 }, { "request", 1 } });
	play(11);
	CHECK(is_done(waiting));
	Engine::get_singleton()->set_physics_ticks_per_second(60);

	// A tree that isn't active doesn't take the request, so the wait has to give up. The physics
	// rate is back at 60 by now, as at 6 these 4 frames might not hold a single step.
	tree->set_active(false);
	waiting = fire();
	play(4);
	CHECK(is_done(waiting));
	waiting = fire();
	memdelete(tree);
	play();
	CHECK(is_done(waiting));
}

TEST("Travel To looks for its state in the machine that it travels in") {
	Dancer dancer;
	const Ref<Resource> ground = state_machine("idle", clip_node("idle"));
	// No transition leads to walk, so travelling there jumps to it. The state lies two machines
	// deep, and the root holds Locomotion alone, so a search in the wrong machine can't find it.
	ground->set("states/walk/node", clip_node("walk"));
	AnimationTree *tree = dancer.add_tree(state_machine("Locomotion", state_machine("Ground", ground)));
	const auto travel = [&](const char *machine, const char *state) {
		return dancer.does("TWTravelToAction",
				{ { "state_machine", machine }, { "animation_state", state }, { "wait_for_arrival", true } });
	};
	Reports reports;
	Node *waiting = travel("Locomotion/Ground", "walk");
	CHECK(!is_done(waiting));
	play(3);
	CHECK(is_done(waiting));
	CHECK_EQ(dancer.x(), 100.0);
	CHECK_EQ(reports.take(), String());

	// This tree has no machine called StateMachine, so the search falls to the root, which has no
	// walk. Waiting for an arrival that can't come would hold the state for good, so it is done at
	// once.
	CHECK(is_done(travel("StateMachine", "walk")));
	CHECK(reports.take().contains("has no state called \"walk\""));
	CHECK(is_done(travel("", "")));
	CHECK(reports.take().contains("has no state to travel to"));
	// A path that leads to no machine gives the root's playback.
	CHECK_EQ(resource("TWTravelToAction")->call("playback_of", tree, "Elsewhere"), tree->get("parameters/playback"));

	waiting = travel("Locomotion/Ground", "idle");
	memdelete(tree);
	play();
	CHECK(is_done(waiting));
}
