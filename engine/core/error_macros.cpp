/*
 * Sends errors and warnings to stderr and to every ErrorHandler that is alive. The overloads of
 * _err_print_error turn their texts into String and meet in the first one, which calls
 * report_error. The handlers form a linked list under one mutex: a constructor puts its handler in
 * front, a destructor takes it out. _crash goes past all of this and ends the process.
 */
#include <core/error_handler.hpp>

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <cstdio>
#include <mutex>

namespace godot {

// A handler may report something itself.
static std::recursive_mutex handlers_mutex;
// The newest one, which leads to the older ones through next. Touch it only with handlers_mutex
// held.
static ErrorHandler *first_handler = nullptr;

ErrorHandler::ErrorHandler(std::function<void(const ErrorReport &p_report)> p_heard, bool p_quiet) :
		heard(std::move(p_heard)), quiet(p_quiet) {
	std::lock_guard lock(handlers_mutex);
	next = first_handler;
	first_handler = this;
}

ErrorHandler::~ErrorHandler() {
	std::lock_guard lock(handlers_mutex);
	// at points to the pointer that leads to a handler, so the first one is unlinked like any
	// other, and handlers may go in any order.
	for (ErrorHandler **at = &first_handler; *at; at = &(*at)->next) {
		if (*at == this) {
			*at = next;
			break;
		}
	}
}

// The lock is held until all have heard, so no other thread can destroy a handler while it is
// being called. The report only refers to its text: a handler that wants it later has to copy it.
void report_error(const ErrorReport &p_report) {
	std::lock_guard lock(handlers_mutex);
	// One quiet handler silences the printing for all, so the whole list is asked before anything
	// is written.
	bool quiet = false;
	for (ErrorHandler *handler = first_handler; handler; handler = handler->next) {
		quiet = quiet || handler->quiet;
	}
	if (!quiet) {
		// One write a report, so that two threads don't mix theirs.
		fflush(stdout);
		// The blanks put the colon of "at:" under the one above: 5 and 3 letters make the 8 of
		// "WARNING:", 3 and 3 the 6 of "ERROR:".
		fprintf(stderr, "%s: %s\n%sat: %s (%s:%i)\n", p_report.is_warning ? "WARNING" : "ERROR",
				p_report.text.utf8().get_data(), p_report.is_warning ? "     " : "   ", p_report.function,
				p_report.file, p_report.line);
	}
	for (ErrorHandler *handler = first_handler; handler; handler = handler->next) {
		handler->heard(p_report);
	}
}

void _err_print_error(const char *p_function, const char *p_file, int p_line, const String &p_error,
		const String &p_message, bool p_editor_notify, bool p_is_warning) {
	// What went wrong in words takes the place of the condition's text.
	report_error({ p_function, p_file, p_line, p_message.is_empty() ? p_error : p_message, p_is_warning });
}

void _err_print_error(const char *p_function, const char *p_file, int p_line, const char *p_error,
		const char *p_message, bool p_editor_notify, bool p_is_warning) {
	_err_print_error(
			p_function, p_file, p_line, String::utf8(p_error), String::utf8(p_message), p_editor_notify, p_is_warning);
}

void _err_print_error(const char *p_function, const char *p_file, int p_line, const char *p_error,
		const String &p_message, bool p_editor_notify, bool p_is_warning) {
	_err_print_error(p_function, p_file, p_line, String::utf8(p_error), p_message, p_editor_notify, p_is_warning);
}

void _err_print_error(const char *p_function, const char *p_file, int p_line, const String &p_error,
		const char *p_message, bool p_editor_notify, bool p_is_warning) {
	_err_print_error(p_function, p_file, p_line, p_error, String::utf8(p_message), p_editor_notify, p_is_warning);
}

// With index 7 and size 5, named i and n, the text is "Index i = 7 is out of bounds (n = 5)." It
// gives way to p_message when there is one. p_fatal adds a word and stops nothing here.
void _err_print_index_error(const char *p_function, const char *p_file, int p_line, int64_t p_index, int64_t p_size,
		const char *p_index_str, const char *p_size_str, const String &p_message, bool p_editor_notify, bool p_fatal) {
	const String text = vformat("%sIndex %s = %d is out of bounds (%s = %d).", p_fatal ? "FATAL: " : "", p_index_str,
			p_index, p_size_str, p_size);
	_err_print_error(p_function, p_file, p_line, text, p_message, p_editor_notify);
}

void _err_print_index_error(const char *p_function, const char *p_file, int p_line, int64_t p_index, int64_t p_size,
		const char *p_index_str, const char *p_size_str, const char *p_message, bool p_editor_notify, bool p_fatal) {
	_err_print_index_error(p_function, p_file, p_line, p_index, p_size, p_index_str, p_size_str,
			String::utf8(p_message), p_editor_notify, p_fatal);
}

bool MadeByEngine::is_opening_library = false;

// Handlers don't hear of this. stdout is flushed first because abort needn't write out what is
// still buffered.
void _crash(const char *p_why) {
	fflush(stdout);
	fprintf(stderr, "FATAL: %s\n", p_why);
	abort();
}

} // namespace godot
