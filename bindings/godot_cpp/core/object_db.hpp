#pragma once

#include <cstdint>

namespace godot {

class Object;

// Every object there is, by its number. May be asked from any thread.
class ObjectDB {
public:
	// Null for one that is gone.
	static Object *get_instance(uint64_t p_id);
};

} // namespace godot
