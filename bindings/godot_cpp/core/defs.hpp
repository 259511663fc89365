/*
 * Holds the compiler's words for export, inlining and branch hints, two macros that turn code into
 * text, and small helpers for values. Outside GCC and Clang the hints fall back to plain forms
 * that mean the same to the caller.
 */
#pragma once

#include <godot_cpp/core/math_defs.hpp>

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <utility>

#if defined(__GNUC__) || defined(__clang__)
#	define GDE_EXPORT __attribute__((visibility("default")))
#	define _ALWAYS_INLINE_ __attribute__((always_inline)) inline
#	define _NO_INLINE_ __attribute__((noinline))
#	define likely(x) __builtin_expect(!!(x), 1)
#	define unlikely(x) __builtin_expect(!!(x), 0)
#else
#	define GDE_EXPORT
#	define _ALWAYS_INLINE_ inline
#	define _NO_INLINE_
#	define likely(x) x
#	define unlikely(x) x
#endif

#ifndef _FORCE_INLINE_
#	define _FORCE_INLINE_ _ALWAYS_INLINE_
#endif

#ifndef _STR
#	define _STR(m_x) #	  m_x
// The extra step lets an argument that is itself a macro expand before it is quoted:
// `_MKSTR(__LINE__)` gives the number, `_STR(__LINE__)` the name.
#	define _MKSTR(m_x) _STR(m_x)
#endif

#ifndef FUNCTION_STR
#	define FUNCTION_STR __FUNCTION__
#endif

namespace godot {

template <typename T>
constexpr const T ABS(T m_v) {
	return m_v < 0 ? -m_v : m_v;
}

template <typename T>
constexpr const T SIGN(const T m_v) {
	return m_v > 0 ? +1.0f : (m_v < 0 ? -1.0f : 0.0f);
}

// With mixed types the result has their common type: an int and a double give a double, whichever
// is smaller.
template <typename T, typename T2>
constexpr auto MIN(const T m_a, const T2 m_b) {
	return m_a < m_b ? m_a : m_b;
}

template <typename T, typename T2>
constexpr auto MAX(const T m_a, const T2 m_b) {
	return m_a > m_b ? m_a : m_b;
}

template <typename T, typename T2, typename T3>
constexpr auto CLAMP(const T m_a, const T2 m_min, const T3 m_max) {
	return m_a < m_min ? m_min : (m_a > m_max ? m_max : m_a);
}

template <typename T>
inline void SWAP(T &r_a, T &r_b) {
	std::swap(r_a, r_b);
}

} // namespace godot
