#pragma once

#include <godot_cpp/classes/ref.hpp>

#include <type_traits>

namespace godot {

class RefCounted;

// An object is told that it has been made once all its constructors have run.
void tell_made(EngineObject *p_object);
void destroy(EngineObject *p_object);

// A counted object comes in a Ref.
template <typename T>
auto _post_initialize(T *p_made) {
	if constexpr (std::is_base_of_v<EngineObject, T>) {
		tell_made(p_made);
	}
	if constexpr (std::is_base_of_v<RefCounted, T>) {
		return Ref<T>(p_made);
	} else {
		return p_made;
	}
}

template <typename T>
void memdelete(T *p_gone) {
	if constexpr (std::is_base_of_v<EngineObject, std::remove_cv_t<T>>) {
		destroy(const_cast<std::remove_cv_t<T> *>(p_gone));
	} else {
		delete p_gone;
	}
}

} // namespace godot

#define memnew(m_class) (::godot::_post_initialize(new m_class))
