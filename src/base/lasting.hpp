#pragma once

#include "cache.hpp"

namespace godot {

// An engine value that the whole game shares, made when it is first asked for.
//     static Lasting<Dictionary> scenes_began;
template <typename T>
class Lasting : CacheBase {
public:
	T &get() {
		if (!value) {
			value = memnew(T);
		}
		return *value;
	}

private:
	T *value = nullptr;

	void release() override {
		if (value) {
			memdelete(value);
		}
		value = nullptr;
	}
};

} // namespace godot
