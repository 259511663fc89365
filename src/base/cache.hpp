#pragma once

#include "lasting.hpp"
#include "name.hpp"

#include <type_traits>

namespace godot {

// Remembers what was looked up. A game that makes up new names as it runs doesn't fill the memory with them: beyond so
// many it starts anew.
template <typename K, typename V>
class Cache {
public:
	template <typename F>
	V get(const K &key, F look_up) {
		if (const V *found = known.get().getptr(key)) {
			return *found;
		}
		const V answer = look_up(key);
		if (known.get().size() >= most) {
			known.get().clear();
		}
		known.get().insert(key, answer);
		return answer;
	}

private:
	static constexpr uint32_t most = 4096;

	Lasting<std::conditional_t<std::is_same_v<K, StringName>, NameMap<V>, HashMap<K, V>>> known;
};

} // namespace godot
