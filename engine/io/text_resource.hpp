#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

// Scenes and resources in the engine's text format: `.tscn` and `.tres`.
namespace TextResource {

// Null after an error report that names the file and the line. With p_keep, what the file holds answers for its path
// from now on.
Ref<Resource> read(const String &p_path, bool p_keep);
// What the file calls itself; empty when it doesn't.
String read_uid(const String &p_path);
Error write(const Ref<Resource> &p_resource, const String &p_path);

} // namespace TextResource

} // namespace godot
