#pragma once

#include <functional>

namespace godot {

class String;

struct ErrorReport {
	const char *function;
	const char *file;
	int line;
	const String &text;
	bool is_warning;
};

// Hears every error and warning for as long as it lives, from whatever thread. They are printed all the same, unless
// it is quiet.
class ErrorHandler {
	friend void report_error(const ErrorReport &p_report);

	std::function<void(const ErrorReport &p_report)> heard;
	bool quiet;
	ErrorHandler *next;

public:
	explicit ErrorHandler(std::function<void(const ErrorReport &p_report)> p_heard, bool p_quiet = false);
	ErrorHandler(const ErrorHandler &) = delete;
	void operator=(const ErrorHandler &) = delete;
	~ErrorHandler();
};

void report_error(const ErrorReport &p_report);

} // namespace godot
