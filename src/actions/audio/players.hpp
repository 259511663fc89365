#pragma once

#include "kind/kind.hpp"
#include "toolbox/nodes/sound_player.hpp"

#include <godot_cpp/classes/audio_stream.hpp>

namespace godot {

// Finding sound players, and what several kinds do with one.

// Where a fade ends.
inline constexpr double silent_db = -60;

// Null while no music plays.
Node *music_node_of(const Node *node);
// The machine's target, or the machine itself when it has none.
Node *self_of(TWMachineBase *machine);
// Null for an empty path too.
Node *sound_player_at(TWMachineBase *machine, const NodePath &path);
// An empty path is Self, or the first one under it.
Node *sound_player_for(TWMachineBase *machine, const NodePath &path);

// The node and all under it, each before its children. The function must not free any.
template <typename F>
void each_sound_player(Node *node, F visit) {
	if (is_sound_player(node)) {
		visit(node);
	}
	for (int32_t i = 0; i < node->get_child_count(); i++) {
		each_sound_player(node->get_child(i), visit);
	}
}

// A setting `mode` is 0 for on, 1 for off and 2 for the other way.
inline bool wanted_by_mode(int64_t mode, bool is_on) {
	return mode == 2 ? !is_on : mode == 0;
}

// Also while a hold has yet to take.
bool is_held(const Node *player);
// A 2D or 3D player can't be held until its sound has begun, a physics frame after play(). It is tried again then.
void hold_paused(Node *player, bool paused);
inline void pause_by_mode(int64_t mode, Node *player) {
	hold_paused(player, wanted_by_mode(mode, is_held(player)));
}

// A player that was made for one sound goes when that is stopped.
void mark_temporary(Node *player);
bool is_temporary(const Node *player);
void stop_player(Node *player);
// Stops it when it is silent, and leaves it as loud as it was for its next sound.
void fade_out(Node *player, double seconds);
// Ends a fade-out early: the player is as loud again as it was.
void end_fade(Node *player);
// From the beginning, whether it was held or fading.
void play_anew(Node *player);

bool sound_loops(const Ref<AudioStream> &sound);
// The name of its file.
String file_of(const Ref<AudioStream> &sound);
// Up to so much more or less, picked at random.
double wobbled(double value, double wobble);

// The engine mixes a sound that is ten million times as fast for so long that the game stands still.
inline double playable_pitch(double pitch) {
	constexpr double lowest = 0.01, highest = 32;
	return pitch > lowest ? MIN(pitch, highest) : lowest;
}
// A slider at 0 gives minus infinity, which no easing can start from or arrive at.
inline double easable(double volume_db) {
	return volume_db == -Math::INF ? silent_db : volume_db;
}

} // namespace godot
