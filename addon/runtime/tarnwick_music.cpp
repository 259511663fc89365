/*
 * Plays one music track at a time through a player placed under the root, and fades between
 * tracks. Starting a track first retires the current player, which is renamed and then fades out
 * and frees itself, while a new player takes over the name by which the track is found. The new
 * player begins to sound when it becomes ready in the tree, and its finished signal either starts
 * it again or retires it. Pausing and muting are kept apart, and together they decide whether the
 * stream is held.
 */
#include <godot_cpp/classes/audio_stream_player.hpp>
#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/classes/window.hpp>
#include <script/cpp_script.hpp>

#include <cmath>
#include <memory>

using namespace godot;

namespace {

constexpr const char *path = "res://addons/tarnwick/runtime/tarnwick_music.gd";
constexpr const char *fading_group = "_tarnwick_fading_music";
constexpr double silent_db = -60;

// Reading a property that an object lacks gives nil, which serves as the test here.
bool has_property(const Ref<AudioStream> &p_music, const char *p_name) {
	return p_music->get(p_name).get_type() != Variant::NIL;
}

// Looping belongs to the file, which others may be playing.
Ref<AudioStream> own_copy(const Ref<AudioStream> &p_music, bool p_loop) {
	const Ref<AudioStream> copy = p_music->duplicate();
	copy->set_path_cache(p_music->get_path());
	if (has_property(copy, "loop")) {
		copy->set("loop", p_loop);
	} else if (has_property(copy, "loop_mode") && p_loop != (int64_t(copy->get("loop_mode")) != 0)) {
		// Reached only if the stream's looping differs from what is asked, so a file that already
		// loops in another mode keeps that mode.
		copy->set("loop_mode", p_loop ? 1 : 0);
		if (int64_t(copy->get("loop_end")) <= 0) {
			// The loop end counts in samples: 2 seconds at a mix rate of 44100 give 88200. Left at
			// 0, it would give the loop no length to run over.
			copy->set("loop_end", std::round(copy->get_length() * double(copy->get("mix_rate"))));
		}
	}
	return copy;
}

// It waits for a player that has yet to join the tree.
Ref<Tween> fade(SceneTree *p_tree, AudioStreamPlayer *p_player, double p_to, double p_seconds) {
	// The tree creates the tween because the player may not be inside it yet. Binding ends the
	// tween along with the player, and the pause mode lets a fade go on in a paused game.
	const Ref<Tween> tween = p_tree->create_tween()->bind_node(p_player)->set_pause_mode(Tween::TWEEN_PAUSE_PROCESS);
	tween->tween_property(p_player, "volume_db", p_to, p_seconds);
	return tween;
}

// The game's one track plays under the root, so that it outlives a change of scene. Muting holds it, which leaves its
// volume to whoever eases that, and lasts from one track to the next.
struct Music {
	// For the time until it has joined the root.
	uint64_t newest = 0;
	bool muted = false;

	// The name comes first and the id only fills in for it. A player that stop() has renamed is
	// found by neither, so a fading track is no longer the track.
	AudioStreamPlayer *track(const SceneTree *p_tree) const {
		Object *named = p_tree ? p_tree->get_root()->get_node_or_null("TarnwickMusic") : nullptr;
		return Object::cast_to<AudioStreamPlayer>(named ? named : ObjectDB::get_instance(newest));
	}

	bool is_playing(const SceneTree *p_tree) const {
		const AudioStreamPlayer *player = track(p_tree);
		// A player still waiting to join the tree counts as playing, and so does a held one.
		// Otherwise play() would start the same track over in those states.
		return player && (!player->is_inside_tree() || player->is_playing() || player->get_stream_paused());
	}

	bool is_paused(const SceneTree *p_tree) const {
		const AudioStreamPlayer *player = track(p_tree);
		// While muted, a held stream says nothing about a pause, so only the mark made by pause()
		// counts then.
		return player && (bool(player->get_meta("_tarnwick_paused", false)) || (player->get_stream_paused() && !muted));
	}

	void hold_as_asked(AudioStreamPlayer *p_player) const {
		// Either reason is enough to hold the stream, and lifting one leaves the other in force: a
		// track that was paused, then muted and unmuted, stays paused.
		p_player->set_stream_paused(muted || bool(p_player->get_meta("_tarnwick_paused", false)));
	}

	void pause(SceneTree *p_tree, bool p_paused) const {
		if (AudioStreamPlayer *player = track(p_tree)) {
			player->set_meta("_tarnwick_paused", p_paused);
			hold_as_asked(player);
		}
	}

	void set_muted(SceneTree *p_tree, bool p_muted) {
		muted = p_muted;
		if (AudioStreamPlayer *player = track(p_tree)) {
			hold_as_asked(player);
		}
		if (muted && p_tree) {
			// Fading players are out of reach of track(), so they are silenced through their
			// group. Their tweens still run on and free them.
			p_tree->call_group(fading_group, "stop");
		}
	}

	void stop(SceneTree *p_tree, double p_seconds) {
		AudioStreamPlayer *player = track(p_tree);
		if (!player) {
			return;
		}
		newest = 0;
		// The name must be free before play() adds the next player, or that one would be given a
		// different name and track() would find this one.
		player->set_name("TarnwickMusicFading");
		if (player->has_meta("_tarnwick_music_rising")) {
			// A fade-in still under way would pull the volume up against the fade-out.
			Ref<Tween>(player->get_meta("_tarnwick_music_rising"))->kill();
		}
		if (p_seconds > 0 && player->is_playing()) {
			player->add_to_group(fading_group);
			fade(p_tree, player, silent_db, p_seconds)->tween_callback(Callable(player, "queue_free"));
		} else {
			player->stop();
			player->queue_free();
		}
	}

	void play(SceneTree *p_tree, const Ref<AudioStream> &p_music, double p_volume_db, double p_seconds,
			const StringName &p_bus, bool p_loop, bool p_from_the_top) {
		// Asking for the track that is already on changes nothing, not even its volume or bus,
		// unless it is to start from the top. The comparison uses the stream as it was handed in,
		// which is why the meta keeps that and not the copy.
		if (!p_tree || p_music.is_null() ||
				(!p_from_the_top && is_playing(p_tree) &&
						track(p_tree)->get_meta("_tarnwick_track", false) == Variant(p_music))) {
			return;
		}
		stop(p_tree, p_seconds);
		AudioStreamPlayer *player = memnew(AudioStreamPlayer);
		newest = player->get_instance_id();
		player->set_name("TarnwickMusic");
		player->set_process_mode(Node::PROCESS_MODE_ALWAYS);
		player->set_meta("_tarnwick_track", p_music);
		player->set_stream(own_copy(p_music, p_loop));
		player->set_bus(p_bus);
		player->set_volume_db(p_seconds > 0 ? silent_db : p_volume_db);
		if (p_seconds > 0) {
			player->set_meta("_tarnwick_music_rising", fade(p_tree, player, p_volume_db, p_seconds));
		}
		const Ref<Script> self = Scripts::load(path);
		// Streams with neither loop property can't loop by themselves, so their finished signal
		// leads back to _begin.
		const bool is_repeated_by_hand =
				p_loop && !has_property(p_music, "loop") && !has_property(p_music, "loop_mode");
		player->connect("ready", Callable(self.ptr(), "_begin").bind(player));
		player->connect("finished", Callable(self.ptr(), is_repeated_by_hand ? "_begin" : "_end").bind(player));
		// A root that isn't ready is still setting up its children and can't take another, so the
		// player joins later. Until then track() finds it by newest.
		if (p_tree->get_root()->is_node_ready()) {
			p_tree->get_root()->add_child(player);
		} else {
			p_tree->get_root()->call_deferred("add_child", player);
		}
	}
};

} // namespace

static const ScriptFile file(path, "", [](ScriptBuilder &script) {
	const auto music = std::make_shared<Music>();

	script.static_method(D_METHOD("play", "tree", "music", "volume_db", "fade_seconds", "bus", "loop", "from_the_top"),
			[music](SceneTree *tree, const Ref<AudioStream> &track, double volume_db, double fade_seconds,
					const StringName &bus, bool loop,
					bool from_the_top) { music->play(tree, track, volume_db, fade_seconds, bus, loop, from_the_top); });
	script.static_method(D_METHOD("stop", "tree", "fade_seconds"),
			[music](SceneTree *tree, double fade_seconds) { music->stop(tree, fade_seconds); });
	script.static_method(D_METHOD("is_playing", "tree"), [music](SceneTree *tree) { return music->is_playing(tree); });
	script.static_method(D_METHOD("is_paused", "tree"), [music](SceneTree *tree) { return music->is_paused(tree); });
	script.static_method(
			D_METHOD("pause", "tree", "paused"), [music](SceneTree *tree, bool paused) { music->pause(tree, paused); });
	script.static_method(D_METHOD("is_muted", "tree"), [music](SceneTree *) { return music->muted; });
	script.static_method(D_METHOD("set_muted", "tree", "muted"),
			[music](SceneTree *tree, bool muted) { music->set_muted(tree, muted); });
	script.static_method(D_METHOD("set_pitch", "tree", "pitch_scale"), [music](SceneTree *tree, double pitch_scale) {
		if (AudioStreamPlayer *player = music->track(tree)) {
			player->set_pitch_scale(pitch_scale);
		}
	});

	script.static_method(D_METHOD("_begin", "player"), [music](AudioStreamPlayer *player) {
		// The player may have been replaced while it waited to join. The hold is applied after
		// play(), so that a track started while muted is held from the outset.
		if (player == music->track(player->get_tree())) {
			player->play();
			music->hold_as_asked(player);
		}
	});
	script.static_method(D_METHOD("_end", "player"), [music](AudioStreamPlayer *player) {
		// A player that has already been retired is left alone here, since stop() has arranged for
		// its end.
		if (player == music->track(player->get_tree())) {
			music->stop(player->get_tree(), 0);
		}
	});
});
