#pragma once

#include <godot_cpp/core/property_info.hpp>

namespace godot {

// What every resource has of the engine's own and a game maker has no use for.
inline bool is_plumbing(const StringName &p_property) {
	return p_property == StringName("resource_local_to_scene") || p_property == StringName("resource_path") ||
			p_property == StringName("resource_name");
}

// The property is still saved.
inline void hide_from_inspector(PropertyInfo &p_property) {
	p_property.usage &= ~PROPERTY_USAGE_EDITOR;
}

} // namespace godot
