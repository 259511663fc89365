/*
 * Works out by sums how far a sound has come: the place last noted, plus the sound time since then
 * multiplied by the pitch. play() resets the state and turns on internal processing, and begin()
 * starts the count, at once for a plain Node and with the next physics frame for the others. From
 * then on each internal process frame either ends the sound and emits "finished", or notes the
 * place anew. Whatever changes the pace has to call note_place() first, since the sum holds for
 * one pace only.
 */
#include "sound_player.hpp"

#include <core/bind.hpp>
#include <sound/clock.hpp>

#include <godot_cpp/classes/audio_server.hpp>
#include <godot_cpp/classes/audio_stream_player.hpp>
#include <godot_cpp/classes/audio_stream_player2d.hpp>
#include <godot_cpp/classes/audio_stream_player3d.hpp>

#include <cmath>

namespace godot {

template <class Base>
void SoundPlayer<Base>::notified(int p_what) {
	switch (p_what) {
		case Node::NOTIFICATION_ENTER_TREE:
			if (autoplay) {
				play();
			}
			// After play(), so that a plain player started by autoplay is held at once if its node
			// can't process. It also releases what leaving the tree has held.
			set_stream_paused(!this->can_process());
			break;
		case Node::NOTIFICATION_EXIT_TREE:
			set_stream_paused(true);
			break;
		case Node::NOTIFICATION_PAUSED:
			// A node that may process during a pause goes on sounding.
			if (!this->can_process()) {
				set_stream_paused(true);
			}
			break;
		case Node::NOTIFICATION_UNPAUSED:
			set_stream_paused(false);
			break;
		case Node::NOTIFICATION_INTERNAL_PHYSICS_PROCESS:
			begin();
			break;
		case Node::NOTIFICATION_INTERNAL_PROCESS:
			if (begun && is_over()) {
				// Before the signal: a handler that calls play() would otherwise have its new
				// sound stopped here.
				stop();
				this->emit_signal(SNAME("finished"));
			} else {
				// So that a loop which ends, or begins, counts from here.
				note_place();
			}
			break;
	}
}

// Where the sound is.

template <class Base>
float SoundPlayer<Base>::get_playback_position() {
	// While it waits or is held, time doesn't count.
	if (!begun || held) {
		return place;
	}
	const double now = place + (get_sound_time() - since) * pitch_scale;
	const AudioStream::Loop loop = stream->get_loop_range();
	// A range that isn't longer than zero means no loop. In a loop from 2 to 5, a sum of 9 lies 7
	// behind the start, which leaves 1 after two rounds, so the place is 3.
	if (loop.to > loop.from && now >= loop.to) {
		return loop.from + std::fmod(now - loop.from, loop.to - loop.from);
	}
	return now;
}

template <class Base>
void SoundPlayer<Base>::note_place() {
	// The place has to come first, since it is reckoned from the old time. At place 1 and pitch 2,
	// half a second later, it becomes 2.
	place = get_playback_position();
	since = get_sound_time();
}

template <class Base>
bool SoundPlayer<Base>::is_over() const {
	const AudioStream::Loop loop = stream->get_loop_range();
	// Sixty sixtieths of a second are a whole one, whatever the last digits say.
	const double now = place + (held ? 0 : get_sound_time() - since) * pitch_scale + 1e-6;
	// A sound that loops isn't over at any time.
	return loop.to <= loop.from && now >= stream->get_end();
}

// What is done with it.

template <class Base>
void SoundPlayer<Base>::set_stream(const Ref<AudioStream> &p_stream) {
	// Before the swap, because a sound that has begun is taken to have a stream, and its loop and
	// end are read without a null test.
	stop();
	stream = p_stream;
}

template <class Base>
void SoundPlayer<Base>::set_volume_db(float p_volume_db) {
	ERR_FAIL_COND_MSG(std::isnan(p_volume_db), "Volume can't be set to NaN.");
	volume_db = p_volume_db;
}

template <class Base>
StringName SoundPlayer<Base>::get_bus() const {
	return AudioServer::get_singleton()->get_bus_index(bus) >= 0 ? bus : SNAME("Master");
}

template <class Base>
void SoundPlayer<Base>::set_pitch_scale(float p_pitch_scale) {
	// Put this way round, the test refuses NaN as well as zero and less.
	ERR_FAIL_COND(!(p_pitch_scale > 0));
	// What has passed counts at the old pitch: a second at 1 and then a second at 2 come to 3, not
	// 4.
	note_place();
	pitch_scale = p_pitch_scale;
}

template <class Base>
void SoundPlayer<Base>::play(float p_from_position) {
	if (stream.is_null()) {
		return;
	}
	ERR_FAIL_COND_MSG(!this->is_inside_tree(), "Playback can only happen when a node is inside the scene tree.");
	// Has to be read before stop(), which clears both flags behind it.
	const bool was_held = get_stream_paused();
	stop();
	reads_held = was_held;
	under_way = true;
	place = p_from_position;
	this->set_process_internal(true);
	if constexpr (std::is_same_v<Base, Node>) {
		begin();
	} else {
		// First it has to be known who hears it.
		this->set_physics_process_internal(true);
	}
}

template <class Base>
void SoundPlayer<Base>::begin() {
	begun = true;
	reads_held = false;
	since = get_sound_time();
	this->set_physics_process_internal(false);
}

template <class Base>
void SoundPlayer<Base>::seek(float p_to_position) {
	// A sound that is held or over doesn't count as playing, so its place stays as it is.
	if (is_playing()) {
		play(p_to_position);
	}
}

// Emits no "finished"; only a sound that reaches its end does.
template <class Base>
void SoundPlayer<Base>::stop() {
	under_way = false;
	begun = false;
	held = false;
	reads_held = false;
	place = 0.0;
	this->set_process_internal(false);
	this->set_physics_process_internal(false);
}

template <class Base>
void SoundPlayer<Base>::set_playing(bool p_enable) {
	if (p_enable) {
		play();
	} else {
		stop();
	}
}

template <class Base>
bool SoundPlayer<Base>::is_playing() const {
	// Between play() and begin() it counts as playing already.
	return under_way && (!begun || (!held && !is_over()));
}

template <class Base>
void SoundPlayer<Base>::set_stream_paused(bool p_pause) {
	// A pause can keep this flag but not set it, and a release clears it.
	reads_held = reads_held && p_pause;
	if (begun && held != p_pause) {
		// Before the flag changes. On holding, this adds the time up to now; on release it moves
		// only the start of the count, so the time spent held is left out.
		note_place();
		held = p_pause;
	}
}

template <class Base>
template <class T>
void SoundPlayer<Base>::bind() {
	Binder<T> bind;
	bind.property("stream", &T::set_stream, &T::get_stream);
	bind.property("volume_db", &T::set_volume_db, &T::get_volume_db, PROPERTY_HINT_RANGE, "-80,24,suffix:dB");
	bind.property(
			"pitch_scale", &T::set_pitch_scale, &T::get_pitch_scale, PROPERTY_HINT_RANGE, "0.01,4,0.01,or_greater");
	bind.method(D_METHOD("set_playing", "enable"), &T::set_playing);
	bind.method(D_METHOD("is_playing"), &T::is_playing);
	// Shown in the editor but not saved, since the usage lacks the storage flag.
	ClassDB::add_property(T::get_class_static(),
			PropertyInfo(Variant::BOOL, "playing", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_EDITOR), "set_playing",
			"is_playing");
	bind.field("autoplay", "set_autoplay", "is_autoplay_enabled", &T::autoplay);
	bind.property("stream_paused", &T::set_stream_paused, &T::get_stream_paused);
	bind.property("bus", &T::set_bus, &T::get_bus);
	bind.method(D_METHOD("play", "from_position"), &T::play, DEFVAL(0.0));
	bind.method(D_METHOD("seek", "to_position"), &T::seek);
	bind.method(D_METHOD("stop"), &T::stop);
	bind.method(D_METHOD("get_playback_position"), &T::get_playback_position);

	bind.signal("finished");
}

// The members are defined here and not in the header, so a further base needs its own line.
template class SoundPlayer<Node>;
template class SoundPlayer<Node2D>;
template class SoundPlayer<Node3D>;

void AudioStreamPlayer::_bind_methods() {
	bind<AudioStreamPlayer>();
}

void AudioStreamPlayer2D::_bind_methods() {
	bind<AudioStreamPlayer2D>();
}

void AudioStreamPlayer3D::_bind_methods() {
	bind<AudioStreamPlayer3D>();
}

} // namespace godot
