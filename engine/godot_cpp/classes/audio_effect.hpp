/*
 * An empty base that lets a bus hold any kind of effect.
 */
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class AudioEffect : public Resource {
	GDCLASS(AudioEffect, Resource)
};

} // namespace godot
