#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/packed_int64_array.hpp>

namespace godot {

// The pages of an Ogg file.
class OggPacketSequence : public Resource {
	GDCLASS(OggPacketSequence, Resource)

	TypedArray<Array> packet_data;
	// How many samples have been heard at the end of each page.
	PackedInt64Array granule_positions;
	float sampling_rate = 0.0;

protected:
	static void _bind_methods();

public:
	double get_length() const;
};

} // namespace godot
