#include "playing.hpp"

#include "buses.hpp"

using namespace godot;

void godot::give_sound(Node *player, const Sound &sound) {
	player->set(TW_NAME("stream"), sound.stream);
	player->set(TW_NAME("volume_db"), sound.volume_db);
	if (sound.pitch > 0) {
		player->set(TW_NAME("pitch_scale"), playable_pitch(sound.pitch));
	}
	if (!is_empty(sound.bus)) {
		player->set(TW_NAME("bus"), sound.bus);
	}
}

void godot::play_own_sound(const TWMachineBase *machine, Node *player, Dictionary record) {
	let_play_in_pause(machine, player);
	record[TW_NAME("player")] = player;
	record[TW_NAME("started")] = true;
	play_anew(player);
}

void godot::play_on(const TWMachineBase *machine, Node *player, const Sound &sound, Dictionary record) {
	// First, or it would put the old volume back over the new one.
	end_fade(player);
	give_sound(player, { sound.stream, sound.volume_db, sound.pitch });
	play_own_sound(machine, player, record);
}

static Node *player_under(const Node *host) {
	if (Object::cast_to<Node2D>(host)) {
		return memnew(AudioStreamPlayer2D);
	}
	if (Object::cast_to<Node3D>(host)) {
		return memnew(AudioStreamPlayer3D);
	}
	return memnew(AudioStreamPlayer);
}

void godot::play_at_self(TWMachineBase *machine, const Sound &sound, Dictionary record) {
	Node *host = self_of(machine);
	// A player without a sound would never finish, and so never go. Under a node that was taken out of the scene, it
	// would be heard whenever that comes back.
	if (sound.stream.is_null() || (host->is_node_ready() && !host->is_inside_tree())) {
		return;
	}
	Node *player = player_under(host);
	give_sound(player, sound);
	mark_temporary(player);
	let_play_in_pause(machine, player);
	record[TW_NAME("player")] = player;
	record[TW_NAME("started")] = false;
	start_under(machine, host, player, "Play Sound: start when ready", [record](Node *ready) {
		// Its state may have been left as it joined.
		if (!ready->is_queued_for_deletion()) {
			ready->call(TW_NAME("play"));
		}
		Dictionary shared = record;
		shared[TW_NAME("started")] = true;
	});
}

void godot::play_through(
		TWMachineBase *machine, Dictionary record, const NodePath &path, Sound sound, const String &action_name) {
	if (Node *player = sound_player_at(machine, path)) {
		return play_on(machine, player, sound, record);
	}
	if (!path.is_empty()) {
		warn_of_player(machine, action_name, path, node_of(machine, path));
	}
	if (!is_empty(sound.bus) && !addon_has_bus(sound.bus)) {
		warn_of_bus(machine, action_name, sound.bus);
		sound.bus = StringName();
	}
	play_at_self(machine, sound, record);
}

void godot::warn_of_player(TWMachineBase *machine, const String &action_name, const NodePath &path, bool found) {
	report_warning(
			"{action} on {machine}: Player points at {path}, which is {wrong}, so the sound plays at Self instead. Pick an AudioStreamPlayer, AudioStreamPlayer2D or AudioStreamPlayer3D under Player.",
			machine, vformat("sound player:%s", path),
			{ { "action", action_name }, { "path", name_in_line(path) },
					{ "wrong", found ? "not a sound player" : "not there" } });
}

void godot::warn_of_bus(TWMachineBase *machine, const String &action_name, const StringName &bus) {
	report_warning("{action} on {missing}", machine, vformat("sound bus:%s", bus),
			{ { "action", action_name }, { "missing", bus_missing(machine, bus) } });
}

Node *godot::player_in(const Dictionary &record) {
	return as_node(record.get(TW_NAME("player"), Variant()));
}

bool godot::has_ended(const Dictionary &record) {
	const Node *player = player_in(record);
	if (!player) {
		return true;
	}
	// The engine holds a player that leaves the tree, but nobody is going to let that one go.
	const bool goes_on = player->is_inside_tree() &&
			(as_truth(player->get(TW_NAME("playing"))) || as_truth(player->get(TW_NAME("stream_paused"))));
	return !goes_on && as_truth(record.get(TW_NAME("started"), true));
}
