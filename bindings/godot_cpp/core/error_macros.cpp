/*
 * Sends errors and warnings to the engine's printing functions. Every overload ends in the first
 * one, which takes plain C strings; the others turn each String into UTF-8 on the way. Index
 * errors first have their text put together and then go the same way.
 */
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/variant.hpp>

namespace godot {

void _err_print_error(const char *p_function, const char *p_file, int p_line, const char *p_error,
		const char *p_message, bool p_editor_notify, bool p_is_warning) {
	const auto print = p_is_warning ? engine.print_warning_with_message : engine.print_error_with_message;
	print(p_error, p_message, p_function, p_file, p_line, p_editor_notify);
}
void _err_print_error(const char *p_function, const char *p_file, int p_line, const char *p_error,
		const String &p_message, bool p_editor_notify, bool p_is_warning) {
	// The UTF-8 buffer is a temporary that lasts until this call returns, so its pointer mustn't
	// be kept.
	_err_print_error(p_function, p_file, p_line, p_error, p_message.utf8().get_data(), p_editor_notify, p_is_warning);
}
void _err_print_error(const char *p_function, const char *p_file, int p_line, const String &p_error,
		const char *p_message, bool p_editor_notify, bool p_is_warning) {
	_err_print_error(p_function, p_file, p_line, p_error.utf8().get_data(), p_message, p_editor_notify, p_is_warning);
}
void _err_print_error(const char *p_function, const char *p_file, int p_line, const String &p_error,
		const String &p_message, bool p_editor_notify, bool p_is_warning) {
	_err_print_error(p_function, p_file, p_line, p_error.utf8().get_data(), p_message.utf8().get_data(),
			p_editor_notify, p_is_warning);
}

void _err_print_index_error(const char *p_function, const char *p_file, int p_line, int64_t p_index, int64_t p_size,
		const char *p_index_str, const char *p_size_str, const char *p_message, bool p_editor_notify, bool p_fatal) {
	// For index 5 in a list of 3 this gives "Index i = 5 is out of bounds (list.size() = 3).",
	// with the caller's own expressions as names. The prefix is all that p_fatal does; stopping is
	// left to the macro.
	const String error = vformat("%sIndex %s = %d is out of bounds (%s = %d).", p_fatal ? "FATAL: " : "", p_index_str,
			p_index, p_size_str, p_size);
	_err_print_error(p_function, p_file, p_line, error, p_message, p_editor_notify);
}
void _err_print_index_error(const char *p_function, const char *p_file, int p_line, int64_t p_index, int64_t p_size,
		const char *p_index_str, const char *p_size_str, const String &p_message, bool p_editor_notify, bool p_fatal) {
	_err_print_index_error(p_function, p_file, p_line, p_index, p_size, p_index_str, p_size_str,
			p_message.utf8().get_data(), p_editor_notify, p_fatal);
}

} // namespace godot
