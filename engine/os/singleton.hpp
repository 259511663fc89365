#pragma once

#include <godot_cpp/classes/engine.hpp>

namespace godot {

// Registers the class, makes its one object and lets scripts find that by the class's name.
template <typename T>
void make_singleton() {
	GDREGISTER_ABSTRACT_CLASS(T);
	Engine::get_singleton()->register_singleton(T::get_class_static(), memnew(T));
}

template <typename T>
void free_singleton() {
	Engine::get_singleton()->unregister_singleton(T::get_class_static());
	memdelete(T::get_singleton());
}

} // namespace godot
