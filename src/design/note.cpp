/*
 * Makes a note's fields known to the engine, and names the note by its title or, without one,
 * "Note".
 */
#include "note.hpp"

using namespace godot;

void TWMachineNote::_bind_methods() {
	TW_BIND_STORED(title);
	TW_BIND_STORED(text, PROPERTY_HINT_MULTILINE_TEXT);
	TW_BIND_STORED(color);
	TW_BIND_STORED(graph_position);
	TW_BIND_STORED(graph_size);
	TW_BIND_STORED(fits_its_states);
	TW_BIND_STORED(holds);
	TW_BIND_STORED(level);
}

String TWMachineNote::_to_string() const {
	return title.is_empty() ? String("Note") : title;
}
