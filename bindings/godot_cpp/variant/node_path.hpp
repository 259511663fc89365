/*
 * Wraps the engine's node path value, which can also be built from a C string by way of String.
 */
#pragma once

#include <godot_cpp/variant/string_name.hpp>

namespace godot {

class NodePath : public EngineValue<NodePath, GDEXTENSION_VARIANT_TYPE_NODE_PATH, 8> {
public:
	NodePath() = default;
	NodePath(const char *p_path) : NodePath(String(p_path)) {}

#include <godot_cpp/variant/node_path_members.hpp>

	using EngineValue::operator==;
	using EngineValue::operator!=;

private: // The binding layer that games ship with lacks them.
	// Being private, these make a comparison with text fail to compile instead of converting the
	// text to a NodePath unnoticed.
	bool operator==(const String &p_path) const;
	bool operator!=(const String &p_path) const;
	bool operator==(const char *p_path) const;
	bool operator!=(const char *p_path) const;
};

} // namespace godot
