#include "players.hpp"

#include "base/beside.hpp"
#include "base/dice.hpp"
#include "base/lasting.hpp"
#include "toolbox/nodes/claims.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/nodes/property_tween.hpp"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>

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

// On a player whose hold has yet to take: which request that is. A later one takes its place.
static const StringName &hold_to_come() {
	return TW_NAME("_tarnwick_hold_to_come");
}

// One that was held and is played anew reads as both until its sound begins, and then sounds.
static bool try_to_hold(Node *player) {
	player->set(TW_NAME("stream_paused"), true);
	return as_truth(player->get(TW_NAME("stream_paused"))) && !as_truth(player->get(TW_NAME("playing")));
}

static void hold_again_later(
		SceneTree *tree, uint64_t player_id, int64_t request, int32_t tries, bool physics_has_run) {
	const auto again = [=](SceneTree *same_tree, const LateArguments &) {
		Node *player = node_by_id(player_id);
		if (!player || player->get_meta(hold_to_come(), 0) != Variant(request)) {
			return;
		}
		if (!physics_has_run) {
			hold_again_later(same_tree, player_id, request, tries, true);
		} else if (!try_to_hold(player) && tries > 1) {
			hold_again_later(same_tree, player_id, request, tries - 1, false);
		} else {
			player->remove_meta(hold_to_come());
		}
	};
	tree->connect(physics_has_run ? TW_NAME("process_frame") : TW_NAME("physics_frame"),
			late_call(tree, "Pause Sound: hold again", again), Object::CONNECT_ONE_SHOT);
}

bool godot::is_held(const Node *player) {
	return as_truth(player->get(TW_NAME("stream_paused"))) ||
			(player->has_meta(hold_to_come()) && as_truth(player->get(TW_NAME("playing"))));
}

void godot::hold_paused(Node *player, bool paused) {
	static int64_t requests = 0;
	player->remove_meta(hold_to_come());
	if (!paused) {
		player->set(TW_NAME("stream_paused"), false);
	} else if (!try_to_hold(player) && player->is_inside_tree()) {
		player->set_meta(hold_to_come(), ++requests);
		hold_again_later(player->get_tree(), player->get_instance_id(), requests, 3, false);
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
	player->remove_meta(hold_to_come());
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
