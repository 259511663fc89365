#include "register_types.hpp"

#include <godot_cpp/classes/array_mesh.hpp>
#include <godot_cpp/classes/base_material3d.hpp>
#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/geometry_instance3d.hpp>
#include <godot_cpp/classes/immediate_mesh.hpp>
#include <godot_cpp/classes/line2d.hpp>
#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/polygon2d.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/sprite3d.hpp>
#include <godot_cpp/classes/sprite_base3d.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>
#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/classes/viewport_texture.hpp>
#include <godot_cpp/classes/visual_instance3d.hpp>

namespace godot {

void register_drawing_types() {
	GDREGISTER_ABSTRACT_CLASS(Material);
	GDREGISTER_CLASS(Environment);
	GDREGISTER_ABSTRACT_CLASS(Texture2D);
	GDREGISTER_CLASS(ViewportTexture);
	GDREGISTER_ABSTRACT_CLASS(BaseMaterial3D);
	GDREGISTER_CLASS(StandardMaterial3D);
	GDREGISTER_ABSTRACT_CLASS(Mesh);
	GDREGISTER_CLASS(ArrayMesh);
	GDREGISTER_CLASS(ImmediateMesh);
	GDREGISTER_ABSTRACT_CLASS(VisualInstance3D);
	GDREGISTER_ABSTRACT_CLASS(GeometryInstance3D);
	GDREGISTER_CLASS(MeshInstance3D);
	GDREGISTER_ABSTRACT_CLASS(SpriteBase3D);
	GDREGISTER_CLASS(Sprite3D);
	GDREGISTER_CLASS(Sprite2D);
	GDREGISTER_CLASS(Line2D);
	GDREGISTER_CLASS(Polygon2D);
	GDREGISTER_ABSTRACT_CLASS(RenderingServer);
}

} // namespace godot
