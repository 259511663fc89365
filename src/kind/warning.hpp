#pragma once

#include "base/addon_script.hpp"
#include "base/words.hpp"

#include <godot_cpp/templates/hash_map.hpp>

namespace godot {

enum class Told { ONCE_A_SLOT, EVERY_TIME };

// One row of a kind's table of warnings. A warning names the kind and the machine, says what is wrong and what became
// of it, and ends with what to change. {machine} is the machine's name, the other holes are filled by whoever reports
// it. The rows stand in the order of their causes, which scripts know by their numbers.
//     enum { NO_NODE, NO_BODY };
//     static constexpr Warning warnings[] = {
//         "Freeze on {machine}: Node points at nothing, so nothing is frozen. Pick a body under Node.",
//         { "Freeze: {node} is no body.", Told::EVERY_TIME },
//     };
struct Warning {
	constexpr Warning(const char *p_text, Told p_told = Told::ONCE_A_SLOT) : text(p_text), told(p_told) {}

	const char *text;
	Told told;
};

// An action's.
void report_warning(const Warning &warning, Node *machine, int64_t slot, Words words = {});
// For a cause that isn't a slot's: it is told once for its key, whichever slot comes upon it.
void report_warning(const Warning &warning, Node *machine, const String &key, Words words = {});
// Told every time. That is how a condition's are: TW_REFUSE doesn't come back with one.
void report_warning(const Warning &warning, Node *machine, Words words = {});

// False when a hole stands for a node that there is none of.
bool can_be_said(const Warning &warning, Words words);

// The row of a cause. Numbers and nodes come from scripts too: nothing is said without a row, nor of nobody.
template <size_t N>
void report_warning(const Warning (&warnings)[N], int64_t cause, Node *machine, int64_t slot, Words words = {}) {
	if (cause >= 0 && cause < int64_t(N) && can_be_said(warnings[cause], words)) {
		report_warning(warnings[cause], machine, slot, words);
	}
}
template <size_t N>
void report_warning(const Warning (&warnings)[N], int64_t cause, Node *machine, Words words = {}) {
	if (cause >= 0 && cause < int64_t(N) && can_be_said(warnings[cause], words)) {
		report_warning(warnings[cause], machine, words);
	}
}

// What a slot has told of: by the method and the cause, all else that its words may come from.
struct ToldWarnings {
	HashMap<int64_t, int64_t> subjects;
};

// One call of a kind's _warn_...(). The add-on's reporter knows a warning by its text, so it can only drop one that was
// worded: a slot that is wrong in every frame remembers what the call was about, and doesn't make it again.
class WarningCall {
public:
	WarningCall(ToldWarnings &p_told, const Object *p_holder, const char *p_method, const Variant *p_arguments,
			size_t p_count);

	bool was_told() const;
	// After the call. What is told every time, or by a script in its own way, isn't remembered.
	void remember_if_told() const;

private:
	ToldWarnings &told;
	int64_t key;
	int64_t subject = 0;
	uint64_t once_before;
	uint64_t every_time_before;
};

} // namespace godot
