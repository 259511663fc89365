#pragma once

#include "support/kind_tables.hpp"

#include <godot_cpp/classes/audio_server.hpp>
#include <godot_cpp/classes/audio_stream_player.hpp>

#include <chrono>
#include <thread>

namespace test {

// The engine takes 128 samples at a time, so at a low rate the end would come late.
inline godot::Ref<godot::Resource> sound(double p_seconds, const char *p_file = "", bool p_loops = false) {
	godot::PackedByteArray data;
	data.resize(int64_t(p_seconds * 8000));
	const godot::Ref<godot::Resource> made = resource("AudioStreamWAV", { { "data", data }, { "mix_rate", 8000 } });
	if (p_loops) {
		with(made.ptr(), { { "loop_mode", 1 }, { "loop_end", data.size() } });
	}
	made->set_path_cache(p_file);
	return made;
}

// A player that has just been told to play.
inline godot::Node *sounding(const char *p_class, godot::Node *p_parent, const godot::Variant &p_sound = sound(5)) {
	godot::Node *player = in_tree(node(p_class, "Player", { { "stream", p_sound } }), p_parent);
	player->call("play");
	return player;
}

// Frames that last as long as they should, as sounds play in real time.
inline void hear(int p_frames) {
	for (auto next = std::chrono::steady_clock::now(); p_frames > 0; p_frames--) {
		next += std::chrono::microseconds(16667);
		play();
		std::this_thread::sleep_until(next);
	}
}

// Ends a case that leaves sounds playing: the engine lets go of what is heard in its own time.
inline void fall_silent() {
	for (const godot::Variant &child : tree()->get_root()->get_children()) {
		godot::Object::cast_to<godot::Node>(child)->queue_free();
	}
	hear(20);
}

inline godot::Array players_under(godot::Node *p_node) {
	godot::Array players;
	for (const godot::Variant &child : p_node->get_children()) {
		if (child.get_validated_object()->get_class().begins_with("AudioStreamPlayer")) {
			players.push_back(child);
		}
	}
	return players;
}

inline godot::Node *last_player_under(godot::Node *p_node) {
	return godot::Object::cast_to<godot::Node>(players_under(p_node).back());
}

inline double number_in(const godot::Object *p_object, const char *p_property) {
	return p_object->get(p_property);
}

inline bool is_about(double p_value, double p_wanted, double p_give = 0.01) {
	return godot::Math::abs(p_value - p_wanted) <= p_give;
}

inline bool has_finished(godot::Object *p_machine) {
	return p_machine->call("is_finished", 0);
}

} // namespace test
