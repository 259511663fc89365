#pragma once

#include <type_traits>

namespace godot {

class Object;

// Objects are told when they are made and before they go: their classes can't do in a constructor or a destructor
// what the derived class takes part in.
void _postinitialize_object(Object *p_object);
bool _predelete_object(Object *p_object);

template <typename T>
T *_post_initialize(T *p_made) {
	if constexpr (std::is_base_of_v<Object, T>) {
		_postinitialize_object(p_made);
	}
	return p_made;
}

template <typename T>
void memdelete(T *p_gone) {
	if constexpr (std::is_base_of_v<Object, std::remove_cv_t<T>>) {
		if (!_predelete_object(const_cast<std::remove_cv_t<T> *>(p_gone))) {
			return;
		}
	}
	delete p_gone;
}

template <typename T>
void memdelete_arr(T *p_gone) {
	delete[] p_gone;
}

} // namespace godot

#define memnew(m_class) (::godot::_post_initialize(new m_class))
