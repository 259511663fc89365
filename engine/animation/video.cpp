/*
 * Keeps time for a video without decoding any picture. Setting a stream works out its length from
 * the bytes of its file, and play() turns on internal processing, which adds up frame times until
 * that length is reached. Then the player starts over or stops and emits "finished". A length of 0
 * stands for a stream that can't be played.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/video_stream_player.hpp>

#include <string_view>

namespace godot {

void VideoStream::_bind_methods() {
	Binder<VideoStream>().field("file", &VideoStream::file);
}

static uint64_t high_byte_first(std::string_view p_bytes) {
	uint64_t number = 0;
	for (const char byte : p_bytes) {
		// The bytes 01 02 give 1 * 256 + 2 = 258. The cast keeps a byte above 127 from being taken
		// as negative and filling the upper bits.
		number = number << 8 | uint8_t(byte);
	}
	return number;
}

// The first header tells the pictures in a second, the last page which picture it ends with: the number of a key frame
// in its upper bits, and how many came after that in the lower ones. The file must hold nothing but the pictures.
static double length_of_theora(const String &p_path) {
	constexpr size_t header_size = 42;
	constexpr size_t page_head_size = 27;
	const PackedByteArray data = FileAccess::get_file_as_bytes(p_path);
	const std::string_view file(reinterpret_cast<const char *>(data.ptr()), size_t(data.size()));
	const size_t header = file.find("\x80theora");
	const size_t page = file.rfind("OggS");
	// Both marks must be there, with the whole header before the last page and the whole page head
	// inside the file, so that the reads below stay within the data.
	if (header == file.npos || page == file.npos || header + header_size > page ||
			page + page_head_size > file.size()) {
		return 0;
	}
	const uint64_t pictures = high_byte_first(file.substr(header + 22, 4));
	const uint64_t seconds = high_byte_first(file.substr(header + 26, 4));
	// Drops the five lowest bits and keeps the next five: 0x00C0 gives 6.
	const int shift = high_byte_first(file.substr(header + 40, 2)) >> 5 & 31;
	// The page stores this number with its low byte first, so the bytes are swapped after reading.
	const uint64_t last = __builtin_bswap64(high_byte_first(file.substr(page + 6, 8)));
	// With a shift of 6, 3077 splits into 48 and 5, which makes 53 pictures.
	const uint64_t count = (last >> shift) + (last & ((uint64_t(1) << shift) - 1));
	// The rate is a fraction: 53 pictures at 30 in 1 second last 53 * 1 / 30, about 1.77 seconds.
	return pictures > 0 ? double(count) * double(seconds) / double(pictures) : 0;
}

void VideoStreamPlayer::set_stream(const Ref<VideoStream> &p_stream) {
	// Playback of the old stream ends here, so the place never carries over to the new one.
	stop();
	stream = p_stream;
	length =
			stream.is_valid() && FileAccess::file_exists(stream->get_file()) ? length_of_theora(stream->get_file()) : 0;
}

void VideoStreamPlayer::play() {
	ERR_FAIL_COND(!is_inside_tree());
	// The place is left as it is, so playing goes on from a position set before.
	playing = length > 0;
	set_process_internal(playing);
}

void VideoStreamPlayer::stop() {
	place = 0;
	playing = false;
	set_process_internal(false);
}

void VideoStreamPlayer::_notification(int p_what) {
	if (p_what != NOTIFICATION_INTERNAL_PROCESS || paused) {
		return;
	}
	place += get_process_delta_time();
	// Looping goes back to exactly 0; the time by which the frame overshot the end is dropped.
	if (place >= length && loop) {
		place = 0;
	} else if (place >= length) {
		// Stops before the signal, so that a handler can call play() again without having it
		// undone.
		stop();
		emit_signal(SNAME("finished"));
	}
}

void VideoStreamPlayer::_bind_methods() {
	using T = VideoStreamPlayer;
	Binder<T> bind;
	bind.property("stream", &T::set_stream, &T::get_stream);
	// The getters "is_paused" and "has_loop" don't follow the usual pattern, so the names are
	// spelled out.
	bind.property("paused", "set_paused", &T::set_paused, "is_paused", &T::is_paused);
	bind.property("loop", "set_loop", &T::set_loop, "has_loop", &T::has_loop);
	bind.property("stream_position", &T::set_stream_position, &T::get_stream_position);
	bind.method(D_METHOD("play"), &T::play);
	bind.method(D_METHOD("stop"), &T::stop);
	bind.method(D_METHOD("is_playing"), &T::is_playing);
	bind.method(D_METHOD("get_stream_length"), &T::get_stream_length);
	bind.signal("finished");
}

} // namespace godot
