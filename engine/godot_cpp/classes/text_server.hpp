/*
 * Gives the autowrap modes a class to live in, and a cast so that they can travel as Variants in
 * bound calls.
 */
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/core/class_db.hpp>

namespace godot {

class TextServer : public RefCounted {
	GDCLASS(TextServer, RefCounted)

protected:
	static void _bind_methods();

public:
	enum AutowrapMode : int {
		AUTOWRAP_OFF = 0,
		AUTOWRAP_ARBITRARY = 1,
		AUTOWRAP_WORD = 2,
		AUTOWRAP_WORD_SMART = 3,
	};
};

} // namespace godot

VARIANT_ENUM_CAST(TextServer::AutowrapMode);
