#pragma once

#include <godot_cpp/core/object.hpp>

#include <atomic>
#include <typeinfo>

namespace godot {

// Object::cast_to() asks the engine by the class's name each time. All objects of a C++ type get the same answer, and
// mostly one asks about the same few types, so the last answers serve again.
template <typename T>
bool is_a(const Object *object) {
	static std::atomic<const std::type_info *> one{ nullptr };
	static std::atomic<const std::type_info *> other{ nullptr };
	if (!object) {
		return false;
	}
	const std::type_info *type = &typeid(*object);
	if (type == one.load(std::memory_order_relaxed)) {
		return true;
	}
	if (type == other.load(std::memory_order_relaxed)) {
		return false;
	}
	const bool answer = Object::cast_to<T>(object);
	(answer ? one : other).store(type, std::memory_order_relaxed);
	return answer;
}

// Null for an object of another class, and for none.
template <typename T>
T *cast(Object *object) {
	return is_a<T>(object) ? static_cast<T *>(object) : nullptr;
}
template <typename T>
const T *cast(const Object *object) {
	return is_a<T>(object) ? static_cast<const T *>(object) : nullptr;
}

} // namespace godot
