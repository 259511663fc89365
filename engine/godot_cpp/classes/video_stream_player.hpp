#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/video_stream.hpp>

namespace godot {

// It shows nothing: a clock that runs for as long as the video would.
class VideoStreamPlayer : public Control {
	GDCLASS(VideoStreamPlayer, Control)

	Ref<VideoStream> stream;
	// 0 for what can't be played.
	double length = 0.0;
	double place = 0.0;
	bool playing = false;
	bool paused = false;
	bool loop = false;

protected:
	static void _bind_methods();
	void _notification(int p_what);

public:
	void set_stream(const Ref<VideoStream> &p_stream);
	Ref<VideoStream> get_stream() const { return stream; }
	// From where it stands, and a video that plays already just goes on. A paused player stays so.
	void play();
	void stop();
	// Also while paused.
	bool is_playing() const { return playing; }
	void set_paused(bool p_paused) { paused = p_paused; }
	bool is_paused() const { return paused; }
	void set_loop(bool p_loop) { loop = p_loop; }
	bool has_loop() const { return loop; }
	double get_stream_length() const { return length; }
	// Does nothing for a place at the end or beyond.
	void set_stream_position(double p_position) { place = p_position < length ? p_position : place; }
	double get_stream_position() const { return place; }
};

} // namespace godot
