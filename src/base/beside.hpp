#pragma once

#include "swept_map.hpp"

#include <godot_cpp/core/object.hpp>

namespace godot {

// What is remembered of an object for as long as it lives. It lies beside the object, by its id: metadata would also be
// found on its copies and in saved scenes, of which it isn't true.
//     static Beside<double> asked_speeds;
//     asked_speeds.of(body) = 3;
template <typename T>
class Beside {
public:
	// Null when nothing is remembered. Good until it is forgotten.
	T *find(uint64_t p_id) { return records.find(p_id); }
	T *find(const Object *p_object) { return is_empty() ? nullptr : find(p_object->get_instance_id()); }
	// Made when it is first asked for.
	T &of(const Object *p_object) {
		const uint64_t id = p_object->get_instance_id();
		T *known = find(id);
		return known ? *known : records.add(id, [](uint64_t p_id, const T &) { return !ObjectDB::get_instance(p_id); });
	}
	void forget(uint64_t p_id) { records.forget(p_id); }
	void forget(const Object *p_object) { forget(p_object->get_instance_id()); }
	bool is_empty() { return records.is_empty(); }

private:
	// Nobody tells that an object was freed.
	SweptMap<T> records;
};

} // namespace godot
