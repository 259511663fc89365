#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/rid.hpp>

#include <optional>

namespace godot {

// The engine makes navigation ground on threads: first each region, then the map that joins them. For some time after a
// scene has begun the map has an iteration id and lists its regions, yet every path is empty, leads over the ground of
// the scene before, or ends where the few regions do that are ready.
enum class MapState {
	ANSWERS,
	// Keep no answer, send no event: ask again in the next frame.
	NOT_YET,
	// There is no map or no region, or no ground has come in some seconds. Don't ask the server, and wait no longer.
	NO_GROUND,
};

// What a slot knows of the map that it asks.
struct KnownMap {
	RID answers;
	std::optional<uint64_t> asked_in;
};

// Once the map has answered, this costs one look at what is known.
MapState state_of_map(const RID &map, bool in_2d, KnownMap &known);

// One that has come in this very frame isn't listed yet.
bool lists_no_ground(const RID &map, bool in_2d);

// That of its world. None for anything but a 2D or 3D node in the tree.
RID map_under(const Node *node);
// What is high above the ground, as the middle of a giant or a marker at the height of a head, is reached from below.
// Where it stands, then; any other place as it is. The map has to answer.
Vector3 foot_of(const RID &map, const Vector3 &place);
// Whether a place is on the ground itself, at whatever height, given the point of the ground that is closest to it.
bool is_on_ground(const Variant &place, const Variant &closest);

} // namespace godot
