#pragma once

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>

namespace godot {

// Who is in an area that is monitoring, as its own get_overlapping_bodies() and get_overlapping_areas() tell. It learns
// that only in the physics steps after it has appeared or begun to watch another layer: until then the world itself is
// asked.
Array bodies_in(Area2D &area);
Array bodies_in(Area3D &area);
Array areas_in(Area2D &area);
Array areas_in(Area3D &area);
// What most areas are most of the time, of bodies or of areas as well. It takes no list to tell.
bool is_known_empty(const Area2D &area, bool of_areas);
bool is_known_empty(const Area3D &area, bool of_areas);
// Whether a body or another area is in it.
bool is_in_area(Area2D &area, Node *who);
bool is_in_area(Area3D &area, Node *who);

} // namespace godot
