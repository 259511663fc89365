#include "players.hpp"

#include "base/beside.hpp"
#include "base/dice.hpp"
#include "base/lasting.hpp"
#include "base/physics_frame.hpp"
#include "toolbox/nodes/claims.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/nodes/property_tween.hpp"

#include <map>

using namespace godot;

Node *godot::music_node_of(const Node *node) {
	static Lasting<NodePath> kept;
	NodePath &path = kept.get();
	if (path.is_empty()) {
		path = NodePath("TarnwickMusic");
	}
	const Window *root = node->is_inside_tree() ? node->get_tree()->get_root() : nullptr;
	return root ? Object::cast_to<AudioStreamPlayer>(root->get_node_or_null(path)) : nullptr;
}

Node *godot::self_of(TWMachineBase *machine) {
	Node *target = worked_on_by(machine);
	return target ? target : machine;
}

Node *godot::sound_player_at(TWMachineBase *machine, const NodePath &path) {
	Node *node = path.is_empty() ? nullptr : node_of(machine, path);
	return is_sound_player(node) ? node : nullptr;
}

Node *godot::sound_player_for(TWMachineBase *machine, const NodePath &path) {
	return path.is_empty() ? first_under(self_of(machine), is_sound_player) : sound_player_at(machine, path);
}

// Holding.

// The engine lets go of every sound that goes on after a pause, after it was switched off or in the tree again. And a
// sound that hasn't begun can't be held. So each player that is held is looked at in every frame.
struct Hold {
	// The physics frame before the last look.
	int64_t looked_in = 0;
	// How many more looks may find that the engine has had its say. Only those count that had physics frames before
	// them, however many.
	int32_t looks_left = 0;
};
static std::map<uint64_t, Hold> held_players;
static constexpr int32_t looks_to_begin = 3;

// One that was held and is played anew reads as both until its sound begins, and then sounds.
static bool is_quiet(const Node *player) {
	return as_truth(player->get(TW_NAME("stream_paused"))) && !as_truth(player->get(TW_NAME("playing")));
}

// False once somebody else has let go of it.
static bool stays_held(Node *player, Hold &r_hold) {
	const bool had_physics = std::exchange(r_hold.looked_in, physics_frame()) != physics_frame();
	if (!player->is_inside_tree() || !player->can_process()) {
		r_hold.looks_left = looks_to_begin;
	} else if (is_quiet(player)) {
		r_hold.looks_left = 0;
	} else if (r_hold.looks_left == 0) {
		return false;
	} else {
		r_hold.looks_left -= had_physics;
		player->set(TW_NAME("stream_paused"), true);
	}
	return true;
}

static void go_on_holding(SceneTree *tree) {
	for (auto at = held_players.begin(); at != held_players.end();) {
		Node *player = node_by_id(at->first);
		at = player && stays_held(player, at->second) ? std::next(at) : held_players.erase(at);
	}
	if (!held_players.empty()) {
		tree->connect(TW_NAME("process_frame"),
				late_call(tree, "Pause Sound: hold on",
						[](SceneTree *same_tree, const LateArguments &) { go_on_holding(same_tree); }),
				Object::CONNECT_ONE_SHOT);
	}
}

bool godot::is_held(const Node *player) {
	return as_truth(player->get(TW_NAME("stream_paused"))) ||
			(held_players.count(player->get_instance_id()) && as_truth(player->get(TW_NAME("playing"))));
}

void godot::hold_paused(Node *player, bool paused) {
	player->set(TW_NAME("stream_paused"), paused);
	if (!paused) {
		held_players.erase(player->get_instance_id());
	} else if (player->is_inside_tree()) {
		const bool goes_on = !held_players.empty();
		held_players[player->get_instance_id()] = { physics_frame(), looks_to_begin };
		if (!goes_on) {
			go_on_holding(player->get_tree());
		}
	}
}

// Starting and stopping.

void godot::mark_temporary(Node *player) {
	player->set_meta(TW_NAME("tarnwick_temporary_player"), true);
}

bool godot::is_temporary(const Node *player) {
	return player->has_meta(TW_NAME("tarnwick_temporary_player"));
}

void godot::stop_player(Node *player) {
	player->call(TW_NAME("stop"));
	if (is_temporary(player)) {
		player->queue_free();
	}
}

// How loud a player is that fades out.
static Beside<Claim> fades;

static void settle_fade(Node *player) {
	if (const Claim *own = fades.find(player)) {
		Claim last = *own;
		fades.forget(player);
		last.end();
	} else if (player->has_meta(TW_NAME("tarnwick_fade_from"))) {
		change_for_good(player, TW_NAME("volume_db"), as_number(player->get_meta(TW_NAME("tarnwick_fade_from"))));
	}
	player->remove_meta(TW_NAME("tarnwick_fade"));
	player->remove_meta(TW_NAME("tarnwick_fade_from"));
}

void godot::fade_out(Node *player, double seconds) {
	const double from = value_underneath(player, TW_NAME("volume_db"));
	const Claim volume(player, TW_NAME("volume_db"), easable(from), Claim::RESTLESS);
	fades.of(player) = volume;
	const Ref<Tween> tween = player->create_tween();
	tween->set_pause_mode(Tween::TWEEN_PAUSE_PROCESS);
	tween->tween_method(late_call(player, "Stop Sound: fade",
								[volume](Node *, const LateArguments &volume_db) { volume.show(volume_db[0]); }),
			easable(from), silent_db, seconds);
	tween->tween_callback(late_call(player, "Stop Sound: faded", [](Node *faded, const LateArguments &) {
		settle_fade(faded);
		stop_player(faded);
	}));
	// It ends in a stop, and so isn't ended by whoever changes the volume.
	keep_change(player, "tarnwick_fade", tween, "tarnwick_fade");
	player->set_meta(TW_NAME("tarnwick_fade_from"), from);
}

void godot::end_fade(Node *player) {
	if (player && player->has_meta(TW_NAME("tarnwick_fade"))) {
		cancel_changes(player, "tarnwick_fade");
		// A script's fade may stop the player when it finishes, so it must not seem to.
		cancel_scripted_change(player, TW_NAME("tarnwick_fade"));
		settle_fade(player);
	}
}

void godot::play_anew(Node *player) {
	end_fade(player);
	held_players.erase(player->get_instance_id());
	player->call(TW_NAME("play"));
}

// Sounds.

bool godot::sound_loops(const Ref<AudioStream> &sound) {
	if (sound.is_null()) {
		return false;
	}
	const Variant loop = sound->get(TW_NAME("loop"));
	return as_truth(loop.get_type() != Variant::NIL ? loop : sound->get(TW_NAME("loop_mode")));
}

String godot::file_of(const Ref<AudioStream> &sound) {
	return sound.is_valid() ? sound->get_path().get_file() : String();
}

double godot::wobbled(double value, double wobble) {
	return value + roll_for_show(-wobble, wobble);
}
