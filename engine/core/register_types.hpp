#pragma once

namespace godot {

// Object and what else needs nothing but itself.
void register_object_types();
void unregister_object_types();
// Scripts are resources: they come after those.
void register_script_types();
void register_value_types();

} // namespace godot
