#pragma once

#include <godot_cpp/core/defs.hpp>

#include <type_traits>

namespace godot {

class Object;
class RefCounted;
template <typename T>
class Ref;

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
using MadeAs = std::conditional_t<std::is_base_of_v<RefCounted, T>, Ref<T>, T *>;

template <typename T>
MadeAs<T> _held_if_counted(T *p_made) {
	return p_made;
}

template <typename T>
void memdelete(T *p_gone) {
	if (unlikely(!p_gone)) {
		_crash("memdelete is given a null pointer.");
	}
	if constexpr (std::is_base_of_v<Object, std::remove_cv_t<T>>) {
		if (!_predelete_object(const_cast<std::remove_cv_t<T> *>(p_gone))) {
			return;
		}
	}
	delete p_gone;
}

} // namespace godot

#ifdef ENGINE_INSIDES
#	define memnew(m_class) (::godot::_post_initialize(new m_class))
#else
#	define memnew(m_class) (::godot::_held_if_counted(::godot::_post_initialize(new m_class)))
#endif
