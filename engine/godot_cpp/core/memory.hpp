#pragma once

#include <cstddef>
#include <cstdlib>
#include <new>
#include <type_traits>

namespace godot {

class Object;

// Objects are told when they are made and before they go: their classes can't do in a constructor or a destructor
// what the derived class takes part in.
void _postinitialize_object(Object *p_object);
bool _predelete_object(Object *p_object);

template <typename T> T *_post_initialize(T *p_made) {
	if constexpr (std::is_base_of_v<Object, T>) {
		_postinitialize_object(p_made);
	}
	return p_made;
}

template <typename T> void memdelete(T *p_gone) {
	if constexpr (std::is_base_of_v<Object, std::remove_cv_t<T>>) {
		if (!_predelete_object(const_cast<std::remove_cv_t<T> *>(p_gone))) {
			return;
		}
	}
	delete p_gone;
}

template <typename T> void memdelete_arr(T *p_gone) {
	delete[] p_gone;
}

} // namespace godot

#define memnew(m_class) (::godot::_post_initialize(new m_class))
#define memnew_arr(m_class, m_count) (new m_class[m_count])
#define memnew_placement(m_placement, m_class) (::godot::_post_initialize(new (m_placement) m_class))

#define memalloc(m_size) (::std::malloc(m_size))
#define memrealloc(m_memory, m_size) (::std::realloc(m_memory, m_size))
#define memfree(m_memory) (::std::free(m_memory))
