#pragma once

#include <godot_cpp/variant/string_name.hpp>

#include <atomic>

// A name that is looked up by its text only once: machine->call(TW_NAME("start")).
#define TW_NAME(m_text)                                                                                                \
	([]() -> const godot::StringName & {                                                                               \
		static godot::CachedName name(m_text);                                                                         \
		return name.get();                                                                                             \
	}())

namespace godot {

inline bool is_empty(const StringName &p_name) {
	return p_name.is_empty();
}

// Any thread may ask: designs are also loaded on worker threads.
class CachedName {
public:
	constexpr explicit CachedName(const char *p_text) : text(p_text) {}

	const StringName &get() {
		const StringName *known = name.load(std::memory_order_acquire);
		return known ? *known : look_up();
	}

	// Called while the engine is still there. The next use looks the name up again.
	static void release_all();

private:
	const char *text;
	std::atomic<StringName *> name = nullptr;
	CachedName *next = nullptr;

	static CachedName *first;

	const StringName &look_up();
};

} // namespace godot
