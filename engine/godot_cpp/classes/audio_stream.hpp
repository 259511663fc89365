#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class AudioStream : public Resource {
	GDCLASS(AudioStream, Resource)

protected:
	static void _bind_methods();

public:
	// The part that is heard over and over, in seconds; an empty one when the sound ends.
	struct Loop {
		double from = 0.0;
		double to = 0.0;
	};

	// In seconds; 0 when unknown.
	virtual double get_length() const { return 0.0; }

	// For whoever plays it.
	virtual Loop get_loop_range() const { return Loop(); }
	// When it is over, unless it loops.
	virtual double get_end() const { return get_length(); }
};

} // namespace godot
