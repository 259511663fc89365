#pragma once

#include "stored.hpp"

#include <godot_cpp/classes/resource.hpp>

namespace godot {

// A note on the editor's graph. Machines never look at it.
class TWMachineNote : public Resource {
	GDCLASS(TWMachineNote, Resource)

	TW_STORED(String, title, "Note")
	TW_STORED(String, text)
	TW_STORED(Color, color, 0.22f, 0.24f, 0.3f, 0.6f)
	TW_STORED(Vector2, graph_position)
	TW_STORED(Vector2, graph_size, 420, 260)
	TW_STORED(bool, fits_its_states, false)
	TW_STORED(TypedArray<StringName>, holds)
	TW_STORED(StringName, level)

protected:
	static void _bind_methods();
	String _to_string() const;
};

} // namespace godot
