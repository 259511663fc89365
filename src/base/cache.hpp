#pragma once

#include "name.hpp"

#include <godot_cpp/core/memory.hpp>
#include <godot_cpp/templates/hash_map.hpp>

#include <type_traits>
#include <utility>

namespace godot {

// What is kept for as long as the library is loaded. The library's own statics end when the engine is gone, so engine
// values among them have to go before.
class CacheBase {
public:
	// Called while the engine is still there. What is asked for afterwards is looked up again.
	static void release_all();

protected:
	CacheBase();
	virtual void release() = 0;

private:
	CacheBase *next;

	static CacheBase *first;
};

// For what takes more than to be let go of, as something that is connected. It ends before all others, and may still
// ask them.
//     static const AtTheEnd stop_watching([] { root->disconnect(...); });
class AtTheEnd {
public:
	using Ending = void (*)();

	explicit AtTheEnd(Ending p_end) : end(p_end), next(std::exchange(first, this)) {}
	AtTheEnd(const AtTheEnd &) = delete;

private:
	friend CacheBase;

	const Ending end;
	const AtTheEnd *const next;

	static inline const AtTheEnd *first = nullptr;
};

// Remembers what was looked up. A game that makes up new names as it runs doesn't fill the memory with them: beyond so
// many it starts anew.
template <typename K, typename V>
class Cache : CacheBase {
	using Map = std::conditional_t<std::is_same_v<K, StringName>, NameMap<V>, HashMap<K, V>>;

public:
	template <typename F>
	V get(const K &key, F look_up) {
		if (!known) {
			known = memnew(Map);
		}
		if (const V *found = known->getptr(key)) {
			return *found;
		}
		const V answer = look_up(key);
		if (known->size() >= most) {
			known->clear();
		}
		known->insert(key, answer);
		return answer;
	}

private:
	static constexpr uint32_t most = 4096;

	Map *known = nullptr;

	void release() override {
		if (known) {
			memdelete(known);
		}
		known = nullptr;
	}
};

} // namespace godot
