#pragma once

#include <script/cpp_script.hpp>

namespace godot {

// What a record is, be it a file or a node: the definition of its fields, and the values that differ from it.
void make_record(ScriptBuilder &script);

} // namespace godot
