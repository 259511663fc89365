#pragma once

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>

namespace godot {

// Each of these is for an Area2D or an Area3D that is monitoring.

// The bodies in it, or the other areas, as its own get_overlapping_bodies() and get_overlapping_areas() tell. It learns
// that only in the physics steps after it has appeared or begun to watch another layer: until then the world itself is
// asked.
template <typename Area>
Array occupants_of(Area &area, bool wants_areas);
// What most areas are most of the time, of bodies or of areas as well. It takes no list to tell.
template <typename Area>
bool is_known_empty(const Area &area, bool of_areas);
// Whether a body or another area is in it.
template <typename Area>
bool is_in_area(Area &area, Node *who);

} // namespace godot
