/*
 * Makes the curve resources and path nodes known to the class database under their own names.
 */
#include "register_types.hpp"

#include <godot_cpp/classes/curve.hpp>
#include <godot_cpp/classes/path2d.hpp>
#include <godot_cpp/classes/path3d.hpp>

namespace godot {

void register_paths_types() {
	GDREGISTER_CLASS(Curve);
	GDREGISTER_CLASS(Curve2D);
	GDREGISTER_CLASS(Curve3D);
	GDREGISTER_CLASS(Path2D);
	GDREGISTER_CLASS(Path3D);
}

} // namespace godot
