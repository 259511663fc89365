#pragma once

#include "base/words.hpp"
#include "kind/warning.hpp"

namespace godot {

// The words for a result that store_fitted() has refused. The title is the kind's.
inline void report_unfit(const char *title, Node *machine, int32_t index, const StringName &variable,
		const Variant &now, const Variant &value) {
	report_warning(
			"{title} on {machine}: {variable} holds {held}, and this gives {given}, so it was not changed. Store it in a variable that holds {given}.",
			machine, index,
			{ { "title", title }, { "variable", variable }, { "held", kind_in_words(now) },
					{ "given", kind_in_words(value) } });
}

} // namespace godot
