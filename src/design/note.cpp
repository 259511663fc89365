#include "note.hpp"

using namespace godot;

void TWMachineNote::_bind_methods() {
	TW_BIND_STORED(title);
	TW_BIND_STORED(text);
	TW_BIND_STORED(color);
	TW_BIND_STORED(graph_position);
	TW_BIND_STORED(graph_size);
	TW_BIND_STORED(fits_its_states);
	TW_BIND_STORED(holds);
	TW_BIND_STORED(level);

	TW_ADD_STORED(Variant::STRING, title);
	TW_ADD_STORED(Variant::STRING, text, PROPERTY_HINT_MULTILINE_TEXT);
	TW_ADD_STORED(Variant::COLOR, color);
	TW_ADD_STORED(Variant::VECTOR2, graph_position);
	TW_ADD_STORED(Variant::VECTOR2, graph_size);
	TW_ADD_STORED(Variant::BOOL, fits_its_states);
	TW_ADD_STORED(Variant::ARRAY, holds, PROPERTY_HINT_TYPE_STRING, vformat("%d:", Variant::STRING_NAME));
	TW_ADD_STORED(Variant::STRING_NAME, level);
}

String TWMachineNote::_to_string() const {
	return title.is_empty() ? String("Note") : title;
}
