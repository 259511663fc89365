#pragma once

#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/templates/hash_set.hpp>
#include <godot_cpp/variant/string_name.hpp>

#include <atomic>
#include <cstdint>
#include <cstring>

// A name that is looked up by its text only once: machine->call(TW_NAME("start")).
#define TW_NAME(m_text)                                                                                                \
	([]() -> const godot::StringName & {                                                                               \
		static godot::CachedName name(m_text);                                                                         \
		return name.get();                                                                                             \
	}())

namespace godot {

// The engine keeps each name once, and a StringName is the pointer to it: null for the empty name. Its own members call
// into the engine to find that out; what follows reads the pointer. It stands for the name while a copy of that is
// held.
inline uintptr_t identity_of(const StringName &p_name) {
	static_assert(sizeof(StringName) == sizeof(uintptr_t), "A StringName is no longer just a pointer.");
	uintptr_t identity;
	std::memcpy(&identity, static_cast<const void *>(&p_name), sizeof(identity));
	return identity;
}

inline bool is_empty(const StringName &p_name) {
	return identity_of(p_name) == 0;
}

inline bool is_same(const StringName &p_one, const StringName &p_other) {
	return identity_of(p_one) == identity_of(p_other);
}

struct ByIdentity {
	static uint32_t hash(const StringName &p_name) {
		return uint32_t((uint64_t(identity_of(p_name)) * 0x9e3779b97f4a7c15) >> 32);
	}
	static bool compare(const StringName &p_one, const StringName &p_other) { return is_same(p_one, p_other); }
};

template <typename T>
using NameMap = HashMap<StringName, T, ByIdentity, ByIdentity>;
using NameSet = HashSet<StringName, ByIdentity, ByIdentity>;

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
