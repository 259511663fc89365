#pragma once

#include <godot_cpp/variant/string.hpp>

#include <optional>

namespace godot {

struct CopyOrder {
	String source;
	String target;
	bool only_if_new = true;
};

struct CopyOutcome {
	// Scripts know them by their numbers.
	enum Code { COPIED, NEEDS_BOTH, NO_SOURCE, TARGET_TAKEN, INTO_ITSELF, CANNOT_MAKE, CANNOT_OPEN, CANNOT_COPY };

	Code code = COPIED;
	// The folder or the file that it is about.
	String detail = String();
};

// Files of the same name are replaced. What was copied before a failure stays.
CopyOutcome copy_folder(const CopyOrder &order);

// The same on a thread of its own, for the main thread to ask after. A job is known by its number, which is never 0.
// When the game quits, each stops after the file that it is at.
int64_t start_copy_job(const CopyOrder &order);
// Nothing while it is at work. It answers once.
std::optional<CopyOutcome> take_copy_outcome(int64_t job);
// Nobody will ask. It copies to the end all the same.
void abandon_copy_job(int64_t job);

} // namespace godot
