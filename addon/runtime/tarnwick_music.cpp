#include <godot_cpp/classes/audio_stream_player.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

// The game's one track plays under the root, so that it outlives a change of scene.
static AudioStreamPlayer *track(const SceneTree *p_tree) {
	return Object::cast_to<AudioStreamPlayer>(p_tree->get_root()->get_node_or_null("TarnwickMusic"));
}

static bool is_paused(const SceneTree *p_tree) {
	const AudioStreamPlayer *music = track(p_tree);
	return music && bool(music->get("stream_paused"));
}

static const ScriptFile file("res://addons/tarnwick/runtime/tarnwick_music.gd", "", [](ScriptBuilder &script) {
	script.static_method(D_METHOD("is_playing", "tree"), [](SceneTree *tree) {
		const AudioStreamPlayer *music = track(tree);
		return music && (bool(music->get("playing")) || is_paused(tree));
	});
	script.static_method(D_METHOD("is_paused", "tree"), [](SceneTree *tree) { return is_paused(tree); });
});
