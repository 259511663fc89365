#pragma once

#include "base/words.hpp"
#include "design/kind_record.hpp"

namespace godot {

class TWMachineBase;

// Texts that name a machine's variables. Plain values are put into words by base/words.hpp.

// Fills the {name} and {name:how} holes of a line: "target" is the node's name, the rest are looked up in `also`, then
// among the machine's variables. A hole that nothing fills stays as it is written.
String fill_in(const String &line, TWMachineBase *machine, Node *target, const Dictionary &also = Dictionary());
// What the holes of a text ask for, each once, without "target".
PackedStringArray names_in(const String &words);

} // namespace godot
