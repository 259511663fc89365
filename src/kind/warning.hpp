#pragma once

#include "base/addon_script.hpp"

#include <utility>

namespace godot {

enum class Told { ONCE_A_SLOT, EVERY_TIME };

// One row of a kind's table of warnings. A warning names the kind and the machine, says what is wrong and what became
// of it, and ends with what to change. {machine} is the machine's name, the other holes are filled by whoever tells it.
//     static constexpr Warning warnings[] = {
//         { "Freeze on {machine}: Node points at nothing, so nothing is frozen. Pick a body under Node." },
//         { "Freeze: {node} is no body.", Told::EVERY_TIME },
//     };
struct Warning {
	const char *text;
	Told told = Told::ONCE_A_SLOT;
};

// What fills the holes. A node stands for its name.
using Words = std::initializer_list<std::pair<const char *, Variant>>;

String filled(const Warning &warning, const Node *machine, Words words = {});
void report_warning(const Warning &warning, Node *machine, int64_t slot, Words words = {});
// For a cause that isn't a slot's: it is told once for its key, whichever slot comes upon it.
void report_warning(const Warning &warning, Node *machine, const String &key, Words words = {});

// The row that a cause's number names. Numbers come from scripts too: one without a row says nothing.
template <size_t N>
void report_warning(const Warning (&warnings)[N], int64_t which, Node *machine, int64_t slot, Words words = {}) {
	if (which >= 0 && which < int64_t(N)) {
		report_warning(warnings[which], machine, slot, words);
	}
}

} // namespace godot
