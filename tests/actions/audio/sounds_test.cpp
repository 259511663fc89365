/*
 * Plays, holds, fades, loops and stops sounds through actions, and checks the players that this
 * makes, changes or leaves behind. A machine usually sits below the node it plays for, and the
 * tests find the players by looking through that node's children or the root's. Real playback
 * decides when a sound ends, so hear is used where an end matters, while play is enough for fades
 * and state changes. Each case cleans up with fall_silent, which frees only what hangs below the
 * root; a node taken out of the tree has to be deleted by the case itself.
 */
#include "sounds.hpp"

#include "support/callables.hpp"

#include <godot_cpp/classes/property_tweener.hpp>

using namespace godot;
using namespace test;

static const char *const player_classes[] = { "AudioStreamPlayer", "AudioStreamPlayer2D", "AudioStreamPlayer3D" };

// Counts players inside the tree and those that have no place in it, as a player still waiting to
// join its parent is found only among the orphans. The last argument of find_children is false
// because nodes made in code have no owner and would be skipped otherwise. The three classes don't
// derive from one another, so no player is counted twice.
static int64_t players_anywhere() {
	int64_t count = 0;
	for (const char *player_class : player_classes) {
		count += tree()->get_root()->find_children("*", player_class, true, false).size();
	}
	for (const Variant &id : Node::get_orphan_node_ids()) {
		count += ObjectDB::get_instance(id)->get_class().begins_with("AudioStreamPlayer");
	}
	return count;
}

TEST("A new player suits the node that it plays for") {
	// The class depends on the owner and on where the sound belongs: a Control gets a plain player
	// as its child, but a 2D one when the sound is left at its place.
	const struct {
		const char *owner;
		const char *at_self;
		const char *at_its_place;
	} cases[] = {
		{ "Node", "AudioStreamPlayer", "AudioStreamPlayer" },
		{ "Control", "AudioStreamPlayer", "AudioStreamPlayer2D" },
		{ "Node2D", "AudioStreamPlayer2D", "AudioStreamPlayer2D" },
		{ "Node3D", "AudioStreamPlayer3D", "AudioStreamPlayer3D" },
	};
	for (const auto &row : cases) {
		Node *owner = in_tree(node(row.owner, "Owner", { { "position", Vector3(3, 4, 5) } }));
		doing("TWPlaySoundAction", { { "stream", sound(1) }, { "volume_db", -6 } }, {}, owner);
		const Node *own = last_player_under(owner);
		CHECK_EQ(own->get_class(), row.at_self);
		CHECK(own->get("playing") && number_in(own, "volume_db") == -6);
		CHECK_EQ(String(own->get("bus")), "Effects");

		doing("TWPlaySoundAtPositionAction", { { "stream", sound(1) }, { "pitch", -1 } }, {}, owner);
		const Node *left = last_player_under(tree()->get_root());
		CHECK_EQ(left->get_class(), row.at_its_place);
		// In the Node row both sides are null, as neither class has a global_position.
		CHECK_EQ(left->get("global_position"), owner->get("global_position"));
		CHECK(left->get("playing") && is_about(number_in(left, "pitch_scale"), 0.01, 0.0001));
	}
	// All the rows together leave just one bus besides Master, so a bus that is missing is not
	// added again for each sound.
	CHECK_EQ(AudioServer::get_singleton()->get_bus_count(), 2);
	CHECK_EQ(String(AudioServer::get_singleton()->get_bus_send(1)), "Master");
	fall_silent();
}

TEST("A thousand sounds leave no player behind, whatever becomes of their parents") {
	const Variant shot = sound(0.1), hum = sound(0.1, "", true);
	const Array actions = Array::make(resource("TWPlaySoundAction", { { "stream", shot } }),
			resource("TWPlaySoundAction", { { "stream", hum } }),
			resource("TWPlayRandomSoundAction", { { "sounds", Array::make(shot, hum) } }),
			resource("TWPlaySoundAtPositionAction", { { "stream", shot } }));
	const Ref<Resource> noisy =
			design(Array::make(state("Noisy", { { "hush", "Quiet" } }, { { "actions", actions } }), state("Quiet")));
	Reports reports;
	Node *level = in_tree(node("Node", "Level"));
	// The remainder by 5 picks what happens to the owner and the remainder by 2 picks its class,
	// so each fate meets both classes 25 times.
	for (int i = 0; i < 250; i++) {
		Node *owner = node(i % 2 ? "Node2D" : "Node3D", "Owner");
		Node *its_machine = machine(noisy);
		if (i % 5 == 0) {
			in_tree(its_machine, in_tree(owner, level));
		} else {
			// The machine starts while its owner is not ready.
			owner->add_child(its_machine);
			in_tree(owner, level);
		}
		if (i % 5 == 1) {
			memdelete(owner);
		} else if (i % 5 == 2) {
			owner->queue_free();
		} else if (i % 5 == 3) {
			its_machine->call("send_event", "hush");
		}
	}
	// Where the first can't join its parent yet, those after it wait.
	CHECK_EQ(players_anywhere(), 50 * 4 + 200);
	hear(2);
	// The hum loops and would never end by itself, so the remaining machines must leave the noisy
	// state. The shots last 0.1 seconds and run out during the frames that follow.
	for (const Variant &owner : level->get_children()) {
		Object::cast_to<Node>(owner)->get_node_or_null("Machine")->call("send_event", "hush");
	}
	hear(60);
	CHECK_EQ(players_anywhere(), 0);
	CHECK_EQ(reports.take(), "");
	fall_silent();
}

TEST("A sound at a position is heard there when its maker is gone before the scene is ready") {
	Node *level = node("Node2D", "Level", { { "position", Vector2(100, 0) } });
	Node *barrel = in_tree(node("Node2D", "Barrel", { { "position", Vector2(20, 30) } }), level);
	doing("TWPlaySoundAtPositionAction", { { "stream", sound(0.5) } }, {}, barrel);
	// The level becomes the current scene as it enters, before its children are ready, so the
	// sound is made while the level can't take a new child yet.
	level->connect(
			"tree_entered", callable([level](const Array &) { return tree()->set_current_scene(level), Variant(); }));
	in_tree(level);
	memdelete(barrel);
	hear(2);
	REQUIRE(players_under(level).size() == 1 && level->get_child_count() == 1);
	// The level's (100, 0) and the barrel's (20, 30) add up to (120, 30). The place must have been
	// noted before the barrel was deleted.
	CHECK_EQ(last_player_under(level)->get("global_position"), Variant(Vector2(120, 30)));
	tree()->set_pause(true);
	hear(60);
	CHECK(players_under(level).is_empty());
	fall_silent();
}

TEST("Wait For End waits through a hold") {
	for (const char *kind : { "TWPlaySoundAction", "TWPlayRandomSoundAction" }) {
		Node *owner = in_tree(node("Node2D", "Owner"));
		// Both settings are given so that one call serves either kind: one reads stream, the other
		// sounds.
		Node *waiting = doing(kind,
				{ { "stream", sound(0.5) }, { "sounds", Array::make(sound(0.5)) }, { "wait_for_end", true } }, {},
				owner);
		doing("TWPauseSoundAction", { { "what", 2 } }, {}, owner);
		// The sound lasts 30 frames, so 36 would be enough to end a wait that only counted time.
		// After the release it still needs nearly all of its length: 10 frames are too few, 40 are
		// enough.
		hear(36);
		CHECK(!has_finished(waiting));
		doing("TWPauseSoundAction", { { "what", 2 }, { "mode", 1 } }, {}, owner);
		hear(10);
		CHECK(!has_finished(waiting));
		hear(30);
		CHECK(has_finished(waiting) && players_under(owner).is_empty());
	}
	fall_silent();
}

TEST("Nobody waits for a sound at a node that was taken out of the scene, and none is left there for later") {
	Node *level = in_tree(node("Node", "Level"));
	Node *pooled = in_tree(node("Node2D", "Pooled"), level);
	const Array actions =
			Array::make(resource("TWPlaySoundAction", { { "stream", sound(5) }, { "wait_for_end", true } }));
	Node *waiting = machine(design(Array::make(state("Crying", {}, { { "actions", actions } }))));
	waiting->set("target_path", NodePath("../Pooled"));
	in_tree(waiting, level);
	hear(3);
	CHECK(!has_finished(waiting));
	// Leaving the tree ends the wait at once, although the sound has seconds to go.
	level->remove_child(pooled);
	play();
	CHECK(has_finished(waiting));

	// The machine still has the removed node as its target, so the restart below really tries to
	// play there. It finishes without adding a second player to the one from before.
	REQUIRE(waiting->call("get_target") == Variant(pooled));
	waiting->call("restart_state", waiting->get("current_state"));
	play();
	CHECK(has_finished(waiting));
	CHECK_EQ(players_under(pooled).size(), 1);
	// The node is outside the tree, where fall_silent doesn't reach it.
	memdelete(pooled);
	fall_silent();
}

TEST("A hold takes on every kind of player, and the last word counts") {
	const NodePath self("..");
	for (const char *player_class : player_classes) {
		// Starts a player, runs the modes with no frame between them and tells whether it ends up
		// held. With was_held, the player is first held by hand and then told to play by an
		// action, so that a release comes before the modes.
		const auto held_after = [&](std::initializer_list<int> modes, bool was_held = false) {
			Node *player = sounding(player_class, nullptr);
			if (was_held) {
				hear(2);
				player->set("stream_paused", true);
				doing("TWPlaySoundAction", { { "player_path", self } }, {}, player);
			}
			for (const int mode : modes) {
				doing("TWMuteAction", { { "what", 1 }, { "player_path", self }, { "mode", mode } }, {}, player);
			}
			hear(6);
			// Exactly one of the two is true for a sound that is held or heard. Both would be
			// false if it had been lost on the way.
			CHECK(player->get("playing") != player->get("stream_paused"));
			return bool(player->get("stream_paused"));
		};
		CHECK(held_after({ 0 }));
		CHECK(held_after({ 2 }));
		CHECK(!held_after({ 0, 1 }));
		// The second toggle has to count the first, although no frame has passed since.
		CHECK(!held_after({ 2, 2 }));
		CHECK(!held_after({ 0, 3 }));
		CHECK(!held_after({}, true));
		CHECK(held_after({ 0 }, true));
	}
	Node *gone = sounding("AudioStreamPlayer3D", nullptr);
	doing("TWPauseSoundAction", { { "what", 2 } }, {}, gone);
	memdelete(gone);
	hear(3);
	fall_silent();
}

TEST("A fade-out leaves a player as loud as it was, however it ends") {
	Node *owner = in_tree(node("Node", "Owner"));
	Node *player = sounding("AudioStreamPlayer", owner);
	Node *under = sounding("AudioStreamPlayer2D", player);
	player->set("volume_db", -10);
	doing("TWPlaySoundAction", { { "stream", sound(5) } }, {}, owner);
	// Half of a one-second fade from -10 to -60 ends at -35. The second call, made during the
	// first fade, gives the same value only because it starts again from -10 and not from the
	// volume reached so far.
	const auto fade_halfway = [&] {
		doing("TWStopSoundAction", { { "fade_seconds", 1 } }, {}, owner);
		play(30);
		CHECK(is_about(number_in(player, "volume_db"), -35, 1));
	};
	fade_halfway();
	tree()->set_pause(true);
	fade_halfway();
	CHECK_EQ(players_under(owner).size(), 2);
	play(35);
	tree()->set_pause(false);
	// The fade also ends in a paused tree. It stops the nested player too, and puts the volume
	// back once nothing is heard.
	CHECK(!player->get("playing") && !under->get("playing") && number_in(player, "volume_db") == -10);
	CHECK_EQ(players_under(owner).size(), 1);
	CHECK(!player->has_meta("tarnwick_fade") && !player->has_meta("tarnwick_fade_from"));

	fade_halfway();
	doing("TWPlaySoundAction", { { "player_path", NodePath("../Player") }, { "volume_db", 5 } }, {}, owner);
	play(60);
	// The 60 frames outlast what was left of the fade, which would have stopped the player.
	// Without a stream in the action its volume_db is not applied, so the player returns to -10;
	// with one, as below, it gets 5.
	CHECK(player->get("playing") && number_in(player, "volume_db") == -10);

	fade_halfway();
	doing("TWPlaySoundAction", { { "player_path", NodePath("../Player") }, { "stream", sound(5) }, { "volume_db", 5 } },
			{}, owner);
	play(60);
	CHECK(player->get("playing") && number_in(player, "volume_db") == 5);
	fall_silent();
}

TEST("A script's fade that is cut short doesn't finish") {
	for (const auto &[key, kind] :
			{ std::pair("tarnwick_fade", "TWPlaySoundAction"), { "_tarnwick_music_rising", "TWSetVolumeAction" } }) {
		Node *player = sounding("AudioStreamPlayer", nullptr);
		const Ref<Tween> fade = player->create_tween();
		fade->tween_property(player, NodePath("volume_db"), -60.0, 1);
		fade->connect("finished", Callable(player, "queue_free"));
		// The fade is known to the action only through this meta key. Killing a Tween doesn't emit
		// finished, so the queue_free connected above must not happen.
		player->set_meta(key, fade);
		doing(kind, { { "what", 0 }, { "player_path", NodePath("..") } }, {}, player);
		CHECK(!player->is_queued_for_deletion() && !player->has_meta(key) && !fade->is_running());
	}
	fall_silent();
}

TEST("A random sound is not the last one, and wanders within its bounds") {
	Node *player = sounding("AudioStreamPlayer", nullptr);
	const Array steps = Array::make(sound(1), Variant(), sound(1), sound(1));
	const Ref<Resource> action = resource("TWPlayRandomSoundAction",
			{ { "sounds", steps }, { "player_path", NodePath("..") }, { "volume_wobble", 3 }, { "pitch", 0.1 },
					{ "pitch_wobble", 0.5 } });
	Node *walker =
			in_tree(machine(design(Array::make(state("Step", {}, { { "actions", Array::make(action) } })))), player);
	Dictionary pitches;
	for (int i = 0; i < 40; i++) {
		const Variant last = player->get("stream");
		CHECK(action->call("last_played_on", walker) == last);
		walker->call("restart_state", walker->get("current_state"));
		CHECK(player->get("stream") != last && steps.has(player->get("stream")));
		// Pitch 0.1 with a wobble of 0.5 could reach from -0.4 to 0.6, but the lower end is raised
		// to 0.01. The middle of 0.01 and 0.6 is 0.305, with 0.295 to either side and a little
		// room for rounding.
		CHECK(is_about(number_in(player, "volume_db"), 0, 3) &&
				is_about(number_in(player, "pitch_scale"), 0.305, 0.2951));
		pitches[player->get("pitch_scale")] = true;
	}
	CHECK(pitches.size() > 10);
	fall_silent();
}

TEST("Looping is changed on a player's own copy, which carries on from where it was") {
	for (const char *player_class : player_classes) {
		for (const bool held : { false, true }) {
			const Ref<Resource> file = sound(3, "res://alarm.wav");
			Node *player = sounding(player_class, nullptr, file);
			doing("TWSetSoundLoopAction", { { "loop", false } }, {}, player);
			// The sound doesn't loop anyway, so nothing has to change and the player keeps the
			// shared file.
			CHECK(player->get("stream") == Variant(file));
			hear(15);
			player->set("stream_paused", held);
			doing("TWSetSoundLoopAction", {}, {}, player);
			const Ref<Resource> copy = player->get("stream");
			CHECK(copy != file && copy->get_path() == "res://alarm.wav");
			// The file itself stays as it was. The loop ends at 3 seconds * 8000 samples = 24000.
			CHECK(number_in(file.ptr(), "loop_mode") == 0 && number_in(copy.ptr(), "loop_end") == 24000);
			hear(3);
			// Three frames from the start would be only 0.05 seconds, so a position above 0.15
			// shows that the copy didn't begin anew.
			CHECK(double(player->call("get_playback_position")) > 0.15);
			player->call("seek", 2.9);
			hear(15);
			// From 2.9, fifteen frames go past the end at 3 seconds, so a player that is still
			// playing has looped. A held one must stay held.
			CHECK(player->get("stream_paused") == Variant(held) && player->get("playing") == Variant(!held));

			// The copy is one player's own, whoever else is given it.
			doing("TWSetSoundLoopAction", { { "loop", false } }, {}, sounding(player_class, nullptr, copy));
			CHECK_EQ(number_in(copy.ptr(), "loop_mode"), 1);

			player->set("stream_paused", false);
			doing("TWSetSoundLoopAction", { { "loop", false } }, {}, player);
			// This copy already belongs to the player, so it is changed in place and not copied
			// again.
			CHECK(player->get("stream") == Variant(copy));
			player->call("seek", 2.9);
			hear(15);
			CHECK(!player->get("playing"));
		}
	}
	fall_silent();
}

TEST("A loop ends with its state although its variable has gone on to another sound") {
	Node *owner = in_tree(node("Node", "Owner"));
	Dictionary from_variables;
	from_variables["stream"] = "noise";
	Node *car = doing(
			"TWPlaySoundAction", { { "from_variables", from_variables } }, { { "noise", sound(1, "", true) } }, owner);
	CHECK_EQ(players_under(owner).size(), 1);
	// The new value doesn't loop. Stopping must go by the sound that was started, or the looping
	// player would be left behind.
	car->call("set_value", "noise", sound(1));
	car->call("stop");
	play();
	CHECK(players_under(owner).is_empty());
	fall_silent();
}

TEST("Scripts play sounds as the actions do") {
	Node *owner = in_tree(node("Node2D", "Owner", { { "position", Vector2(5, 6) } }));
	Node *named = sounding("AudioStreamPlayer", owner);
	named->set("pitch_scale", 2);
	Node *idle = doing("TWWaitAction", {}, {}, owner);
	const Ref<Resource> play_sound = resource("TWPlaySoundAction");
	Dictionary record;
	// Without a machine nothing is played and the record stays empty. Otherwise the call fills in
	// the caller's own record, as a Dictionary is shared and not copied.
	play_sound->call("play_through", Variant(), record, NodePath(), sound(1), 0, 1, "Voice");
	CHECK(record.is_empty());
	play_sound->call(
			"play_through", idle, record, NodePath("../Player"), sound(1), -3, play_sound->call("keep_pitch"), "");
	// The value from keep_pitch leaves the named player at the 2 it had. A new player below, given
	// -1, has the normal pitch of 1.
	CHECK(record["player"] == Variant(named) && number_in(named, "pitch_scale") == 2);
	play_sound->call("play_through", idle, record, NodePath(), sound(1), 0, -1, "Voice");
	const Node *made = last_player_under(owner);
	CHECK(record["player"] == Variant(made) && record["started"] && made->has_meta(play_sound->call("temporary")));
	CHECK(String(made->get("bus")) == "Voice" && number_in(made, "pitch_scale") == 1);

	const Ref<Resource> at_position = resource("TWPlaySoundAtPositionAction");
	at_position->call("play_at", Variant(), sound(1));
	CHECK(players_under(tree()->get_root()).is_empty());
	at_position->call("play_at", owner, sound(1));
	CHECK_EQ(last_player_under(tree()->get_root())->get("position"), Variant(Vector2(5, 6)));
	fall_silent();
}
