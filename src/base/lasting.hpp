#pragma once

#include "enrolled.hpp"

#include <godot_cpp/core/memory.hpp>

namespace godot {

// What is kept for as long as the library is loaded. The library's own statics end when the engine is gone, so engine
// values among them have to go before.
class LastingBase : public Enrolled<LastingBase> {
public:
	// Called while the engine is still there. What is asked for afterwards is made again.
	static void release_all();

protected:
	virtual void release() = 0;
};

// For what takes more than to be let go of, as something that is connected. It ends before all others, and may still
// ask them.
//     static const AtTheEnd stop_watching([] { root->disconnect(...); });
struct AtTheEnd : Enrolled<AtTheEnd> {
	explicit AtTheEnd(void (*p_end)()) : end(p_end) {}

	void (*const end)();
};

// An engine value that the whole game shares, made when it is first asked for.
//     static Lasting<Dictionary> scenes_began;
template <typename T>
class Lasting : LastingBase {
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
