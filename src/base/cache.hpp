#pragma once

#include <godot_cpp/core/memory.hpp>
#include <godot_cpp/templates/hash_map.hpp>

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

// Remembers what was looked up. A game that makes up new names as it runs doesn't fill the memory with them: beyond so
// many it starts anew.
template <typename K, typename V>
class Cache : CacheBase {
	using Map = HashMap<K, V>;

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
