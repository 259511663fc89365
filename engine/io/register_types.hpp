#pragma once

namespace godot {

// Resources, scenes and files, and the singletons that go with them.
void register_resource_types();
void unregister_resource_types();

} // namespace godot
