#pragma once

#include "players.hpp"

#include "toolbox/nodes/add_child.hpp"
#include "toolbox/nodes/pause.hpp"

namespace godot {

// Playing one sound. A record, which is the memory of a slot, is told its "player" and whether that has "started".

// Leaves a player's pitch as it is.
inline constexpr double own_pitch = -1;

struct Sound {
	Ref<AudioStream> stream;
	double volume_db = 0;
	double pitch = own_pitch;
	// For a new player. Empty is Master.
	StringName bus = {};
};

// Whatever sound the player holds.
void play_own_sound(const TWMachineBase *machine, Node *player, Dictionary record);
void play_on(const TWMachineBase *machine, Node *player, const Sound &sound, Dictionary record);
// On a temporary player.
void play_at_self(TWMachineBase *machine, const Sound &sound, Dictionary record);
// On the player at the path, else at Self. It tells what is wrong, as the action of that name.
void play_through(
		TWMachineBase *machine, Dictionary record, const NodePath &path, Sound sound, const String &action_name);

void warn_of_player(TWMachineBase *machine, const String &action_name, const NodePath &path, bool found);
void warn_of_bus(TWMachineBase *machine, const String &action_name, const StringName &bus);

// A new player is given its sound and its parent, and frees itself when the sound ends. `start` is called with it once
// it stands in the scene, which is at the end of the frame under a parent that is busy. The machine may be null.
void give_sound(Node *player, const Sound &sound);
template <typename F>
void start_under(TWMachineBase *machine, Node *parent, Node *player, const char *text, F start) {
	player->connect(TW_NAME("finished"), Callable(player, TW_NAME("queue_free")));
	player->connect(TW_NAME("ready"),
			late_call(player, text, [start](Node *ready, const LateArguments &) { start(ready); }),
			Object::CONNECT_ONE_SHOT);
	join_safely(
			machine, parent, player, "Sound: added later", [](Node *host, Node *joining) { host->add_child(joining); });
}

// Null once it is gone.
Node *player_in(const Dictionary &record);
// A sound that is held has not ended. One whose player was taken out of the scene has.
bool has_ended(const Dictionary &record);

template <typename T>
void finish_when_ended(Work<T> &work, double) {
	let_play_in_pause(work.machine, player_in(work.memory()));
	if (has_ended(work.memory())) {
		work.finish();
	}
}

// What would play for ever on a player of its own.
template <typename T>
void end_loop(Work<T> &work) {
	Node *player = player_in(work.memory());
	if (player && is_temporary(player) && sound_loops(player->get(TW_NAME("stream")))) {
		stop_player(player);
	}
}

} // namespace godot
