/*
 * Registers the object, script and value classes with ClassDB, parents before the classes made
 * from them. register_object_types comes first, since register_script_types hands out the
 * ClassDBSingleton it makes; unregister_object_types deletes that again at the end.
 */
#include "register_types.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/expression.hpp>
#include <godot_cpp/classes/fast_noise_lite.hpp>
#include <godot_cpp/classes/gd_script.hpp>
#include <godot_cpp/classes/random_number_generator.hpp>
#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/classes/reg_ex.hpp>
#include <godot_cpp/classes/script.hpp>

namespace godot {

void register_object_types() {
	GDREGISTER_CLASS(Object);
	GDREGISTER_CLASS(RefCounted);
	GDREGISTER_ABSTRACT_CLASS(ClassDBSingleton);
	// The pointer isn't kept here: later code reaches the instance through get_singleton().
	memnew(ClassDBSingleton);
}

void unregister_object_types() {
	memdelete(ClassDBSingleton::get_singleton());
}

void register_script_types() {
	Engine::get_singleton()->register_singleton("ClassDB", ClassDBSingleton::get_singleton());
	GDREGISTER_ABSTRACT_CLASS(Script);
	GDREGISTER_CLASS(GDScript);
}

void register_value_types() {
	GDREGISTER_CLASS(Expression);
	GDREGISTER_CLASS(RegExMatch);
	GDREGISTER_CLASS(RegEx);
	GDREGISTER_CLASS(RandomNumberGenerator);
	GDREGISTER_ABSTRACT_CLASS(Noise);
	GDREGISTER_CLASS(FastNoiseLite);
}

} // namespace godot
