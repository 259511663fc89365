#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

// Only Ogg Theora files are known, and of those only how long they are.
class VideoStream : public Resource {
	GDCLASS(VideoStream, Resource)

	String file;

protected:
	static void _bind_methods();

public:
	void set_file(const String &p_file) { file = p_file; }
	String get_file() { return file; }
};

} // namespace godot
