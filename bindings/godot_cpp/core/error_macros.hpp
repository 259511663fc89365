/*
 * Checks that report a failure with its place in the source and then leave the function, go on
 * with the loop, break out of it or abort. Nearly every macro is built from _ERR_WHEN, given a
 * condition, a way to tell and what to do next. The telling goes through _ERR_TELL or
 * _ERR_TELL_INDEX to the functions declared here. In the names, _MSG adds a text of the caller's,
 * _V returns a value, and CRASH ends the program.
 */
#pragma once

#include <godot_cpp/core/defs.hpp>

#include <cstdint>
#include <cstdlib>

namespace godot {

class String;

// Error and message may each be a C string or a String, hence four overloads. Only those with a C
// string message give it a default; if both did, a call without a message would be ambiguous.
void _err_print_error(const char *p_function, const char *p_file, int p_line, const char *p_error,
		const char *p_message = "", bool p_editor_notify = false, bool p_is_warning = false);
void _err_print_error(const char *p_function, const char *p_file, int p_line, const char *p_error,
		const String &p_message, bool p_editor_notify = false, bool p_is_warning = false);
void _err_print_error(const char *p_function, const char *p_file, int p_line, const String &p_error,
		const char *p_message = "", bool p_editor_notify = false, bool p_is_warning = false);
void _err_print_error(const char *p_function, const char *p_file, int p_line, const String &p_error,
		const String &p_message, bool p_editor_notify = false, bool p_is_warning = false);
// The two strings are the source text of the index and the size, printed beside their values.
// p_fatal changes only the wording.
void _err_print_index_error(const char *p_function, const char *p_file, int p_line, int64_t p_index, int64_t p_size,
		const char *p_index_str, const char *p_size_str, const char *p_message = "", bool p_editor_notify = false,
		bool p_fatal = false);
void _err_print_index_error(const char *p_function, const char *p_file, int p_line, int64_t p_index, int64_t p_size,
		const char *p_index_str, const char *p_size_str, const String &p_message, bool p_editor_notify = false,
		bool p_fatal = false);

} // namespace godot

// Has to be a macro, so that function, file and line are those of the place where the check
// stands.
#define _ERR_TELL(...) ::godot::_err_print_error(FUNCTION_STR, __FILE__, __LINE__, __VA_ARGS__)
// The `##` drops the comma when no further arguments are given, and the function's defaults apply.
// The arguments are expanded before _STR quotes them, so a macro used as a size is printed as what
// it stands for.
#define _ERR_TELL_INDEX(m_index, m_size, ...)                                                                          \
	::godot::_err_print_index_error(                                                                                   \
			FUNCTION_STR, __FILE__, __LINE__, m_index, m_size, _STR(m_index), _STR(m_size), ##__VA_ARGS__)

// The macros are statements that want a semicolon; `((void)0)` keeps `if (x) ERR_FAIL(); else ...` whole.
#define _ERR_WHEN(m_cond, m_tell, m_then)                                                                              \
	if (unlikely(m_cond)) {                                                                                            \
		m_tell;                                                                                                        \
		m_then;                                                                                                        \
	} else                                                                                                             \
		((void)0)

// Both sides are made signed and 64 bits wide before comparing. Otherwise -1 against an unsigned
// size of 3 could turn into a huge number or depend on the types. The index is evaluated more than
// once, here and again in the message, so it mustn't have side effects.
#define _ERR_OUTSIDE(m_index, m_size) (int64_t(m_index) < 0 || int64_t(m_index) >= int64_t(m_size))

// An index outside a list.
#define ERR_FAIL_INDEX(m_index, m_size)                                                                                \
	_ERR_WHEN(_ERR_OUTSIDE(m_index, m_size), _ERR_TELL_INDEX(m_index, m_size), return )
#define ERR_FAIL_INDEX_MSG(m_index, m_size, m_msg)                                                                     \
	_ERR_WHEN(_ERR_OUTSIDE(m_index, m_size), _ERR_TELL_INDEX(m_index, m_size, m_msg), return )
// The return value is evaluated only when the check fails.
#define ERR_FAIL_INDEX_V(m_index, m_size, m_retval)                                                                    \
	_ERR_WHEN(_ERR_OUTSIDE(m_index, m_size), _ERR_TELL_INDEX(m_index, m_size), return m_retval)
#define ERR_FAIL_INDEX_V_MSG(m_index, m_size, m_retval, m_msg)                                                         \
	_ERR_WHEN(_ERR_OUTSIDE(m_index, m_size), _ERR_TELL_INDEX(m_index, m_size, m_msg), return m_retval)
// For unsigned types only: there is no test below zero, and a signed -1 against a signed size of 3
// would pass. Without the casts, the full range of uint64_t compares correctly.
#define ERR_FAIL_UNSIGNED_INDEX(m_index, m_size)                                                                       \
	_ERR_WHEN((m_index) >= (m_size), _ERR_TELL_INDEX(m_index, m_size), return )
#define ERR_FAIL_UNSIGNED_INDEX_V(m_index, m_size, m_retval)                                                           \
	_ERR_WHEN((m_index) >= (m_size), _ERR_TELL_INDEX(m_index, m_size), return m_retval)
// The three extra arguments are an empty message, no editor notice, and p_fatal, which has to be
// reached by position. abort() then ends the program without running destructors.
#define CRASH_BAD_INDEX(m_index, m_size)                                                                               \
	_ERR_WHEN(_ERR_OUTSIDE(m_index, m_size), _ERR_TELL_INDEX(m_index, m_size, "", false, true), abort())

// A pointer that mustn't be null.
#define ERR_FAIL_NULL(m_param)                                                                                         \
	_ERR_WHEN((m_param) == nullptr, _ERR_TELL("Parameter \"" _STR(m_param) "\" is null."), return )
// The text is made at compile time from literals side by side: for `node` it is `Parameter "node"
// is null.` The caller's message goes separately, as the second argument.
#define ERR_FAIL_NULL_MSG(m_param, m_msg)                                                                              \
	_ERR_WHEN((m_param) == nullptr, _ERR_TELL("Parameter \"" _STR(m_param) "\" is null.", m_msg), return )
#define ERR_FAIL_NULL_V(m_param, m_retval)                                                                             \
	_ERR_WHEN((m_param) == nullptr, _ERR_TELL("Parameter \"" _STR(m_param) "\" is null."), return m_retval)
#define ERR_FAIL_NULL_V_MSG(m_param, m_retval, m_msg)                                                                  \
	_ERR_WHEN((m_param) == nullptr, _ERR_TELL("Parameter \"" _STR(m_param) "\" is null.", m_msg), return m_retval)

// A condition that mustn't hold.
#define ERR_FAIL_COND(m_cond) _ERR_WHEN(m_cond, _ERR_TELL("Condition \"" _STR(m_cond) "\" is true."), return )
#define ERR_FAIL_COND_MSG(m_cond, m_msg)                                                                               \
	_ERR_WHEN(m_cond, _ERR_TELL("Condition \"" _STR(m_cond) "\" is true.", m_msg), return )
// What is printed after "Returning:" is the source text, not the value: `ERR_FAIL_COND_V(a < 0,
// -b)` tells of `-b`. A condition with a bare comma, such as `is_same_v<A, B>`, needs parentheses
// of its own, or it is taken for two arguments.
#define ERR_FAIL_COND_V(m_cond, m_retval)                                                                              \
	_ERR_WHEN(m_cond, _ERR_TELL("Condition \"" _STR(m_cond) "\" is true. Returning: " _STR(m_retval)), return m_retval)
#define ERR_FAIL_COND_V_MSG(m_cond, m_retval, m_msg)                                                                   \
	_ERR_WHEN(m_cond, _ERR_TELL("Condition \"" _STR(m_cond) "\" is true. Returning: " _STR(m_retval), m_msg),          \
			return m_retval)
// Works because _ERR_WHEN is an if with an else. Inside a `do ... while (false)` the `continue`
// would belong to that loop and the caller's would run on.
#define ERR_CONTINUE(m_cond)                                                                                           \
	_ERR_WHEN(m_cond, _ERR_TELL("Condition \"" _STR(m_cond) "\" is true. Continuing."), continue)
#define ERR_CONTINUE_MSG(m_cond, m_msg)                                                                                \
	_ERR_WHEN(m_cond, _ERR_TELL("Condition \"" _STR(m_cond) "\" is true. Continuing.", m_msg), continue)
// Leaves the nearest loop or switch, so inside a switch it doesn't end the loop around it.
#define ERR_BREAK(m_cond) _ERR_WHEN(m_cond, _ERR_TELL("Condition \"" _STR(m_cond) "\" is true. Breaking."), break)
#define ERR_BREAK_MSG(m_cond, m_msg)                                                                                   \
	_ERR_WHEN(m_cond, _ERR_TELL("Condition \"" _STR(m_cond) "\" is true. Breaking.", m_msg), break)
// For states that the program can't go on from: no return value is needed, since abort() doesn't
// come back.
#define CRASH_COND(m_cond) _ERR_WHEN(m_cond, _ERR_TELL("FATAL: Condition \"" _STR(m_cond) "\" is true."), abort())
#define CRASH_COND_MSG(m_cond, m_msg)                                                                                  \
	_ERR_WHEN(m_cond, _ERR_TELL("FATAL: Condition \"" _STR(m_cond) "\" is true.", m_msg), abort())

// A place that mustn't be reached.
#define ERR_FAIL() _ERR_WHEN(true, _ERR_TELL("Method/function failed."), return )
#define ERR_FAIL_MSG(m_msg) _ERR_WHEN(true, _ERR_TELL("Method/function failed.", m_msg), return )
// The condition is always true, so code after it in the same block isn't reached.
#define ERR_FAIL_V(m_retval)                                                                                           \
	_ERR_WHEN(true, _ERR_TELL("Method/function failed. Returning: " _STR(m_retval)), return m_retval)
#define ERR_FAIL_V_MSG(m_retval, m_msg)                                                                                \
	_ERR_WHEN(true, _ERR_TELL("Method/function failed. Returning: " _STR(m_retval), m_msg), return m_retval)
#define CRASH_NOW() _ERR_WHEN(true, _ERR_TELL("FATAL: Method/function failed."), abort())
#define CRASH_NOW_MSG(m_msg) _ERR_WHEN(true, _ERR_TELL("FATAL: Method/function failed.", m_msg), abort())

// The text takes the place of the error itself, and the message stays empty.
#define ERR_PRINT(m_msg) _ERR_TELL(m_msg)
// The empty message and the false are there only to reach the last parameter, which picks the
// engine's warning function.
#define WARN_PRINT(m_msg) _ERR_TELL(m_msg, "", false, true)
// Each place of use has a flag of its own, and in a template each instantiation has one. It is set
// before telling, so coming back to the same place while printing stays silent. Here `do ... while
// (false)` fits, as nothing inside has to leave the caller's loop.
#define _ERR_ONCE(m_tell)                                                                                              \
	do {                                                                                                               \
		static bool told = false;                                                                                      \
		if (!told) {                                                                                                   \
			told = true;                                                                                               \
			m_tell;                                                                                                    \
		}                                                                                                              \
	} while (false)
// Once for the place, not for the text: in a loop with a changing message only the first is
// printed, and later ones aren't even put together.
#define ERR_PRINT_ONCE(m_msg) _ERR_ONCE(ERR_PRINT(m_msg))
#define WARN_PRINT_ONCE(m_msg) _ERR_ONCE(WARN_PRINT(m_msg))
