/*
 * Makes the drawing classes known to Godot, which runs their _bind_methods and lets scenes and
 * scripts use them by name. The order matters: a base stands above the classes derived from it,
 * because a class is tied to its parent when it is registered and may name the parent's methods in
 * its own properties.
 */
#include "register_types.hpp"

#include <godot_cpp/classes/array_mesh.hpp>
#include <godot_cpp/classes/base_material3d.hpp>
#include <godot_cpp/classes/box_mesh.hpp>
#include <godot_cpp/classes/canvas_item_material.hpp>
#include <godot_cpp/classes/canvas_modulate.hpp>
#include <godot_cpp/classes/cpu_particles2d.hpp>
#include <godot_cpp/classes/cpu_particles3d.hpp>
#include <godot_cpp/classes/csg_box3d.hpp>
#include <godot_cpp/classes/csg_combiner3d.hpp>
#include <godot_cpp/classes/csg_primitive3d.hpp>
#include <godot_cpp/classes/csg_shape3d.hpp>
#include <godot_cpp/classes/directional_light2d.hpp>
#include <godot_cpp/classes/directional_light3d.hpp>
#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/geometry_instance3d.hpp>
#include <godot_cpp/classes/gpu_particles2d.hpp>
#include <godot_cpp/classes/gpu_particles3d.hpp>
#include <godot_cpp/classes/gradient.hpp>
#include <godot_cpp/classes/immediate_mesh.hpp>
#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/light2d.hpp>
#include <godot_cpp/classes/light3d.hpp>
#include <godot_cpp/classes/line2d.hpp>
#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/multi_mesh.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>
#include <godot_cpp/classes/omni_light3d.hpp>
#include <godot_cpp/classes/parallax_background.hpp>
#include <godot_cpp/classes/placeholder_texture2d.hpp>
#include <godot_cpp/classes/plane_mesh.hpp>
#include <godot_cpp/classes/point_light2d.hpp>
#include <godot_cpp/classes/polygon2d.hpp>
#include <godot_cpp/classes/primitive_mesh.hpp>
#include <godot_cpp/classes/quad_mesh.hpp>
#include <godot_cpp/classes/shader.hpp>
#include <godot_cpp/classes/shader_material.hpp>
#include <godot_cpp/classes/spot_light3d.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/sprite3d.hpp>
#include <godot_cpp/classes/sprite_base3d.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>
#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/classes/viewport_texture.hpp>
#include <godot_cpp/classes/visual_instance3d.hpp>
#include <godot_cpp/classes/world_environment.hpp>

namespace godot {

// A new class goes anywhere below its base. Bases from outside this list, such as Resource and
// Node3D, must be registered before this is called.
void register_drawing_types() {
	// An abstract class can be named and inherited from but not created by a script. It is still
	// listed, as the materials below need it for a parent.
	GDREGISTER_ABSTRACT_CLASS(Material);
	GDREGISTER_CLASS(Environment);
	GDREGISTER_ABSTRACT_CLASS(Texture2D);
	GDREGISTER_CLASS(ViewportTexture);
	// Carries the properties that StandardMaterial3D inherits, its own binding being empty.
	GDREGISTER_ABSTRACT_CLASS(BaseMaterial3D);
	GDREGISTER_CLASS(StandardMaterial3D);
	GDREGISTER_ABSTRACT_CLASS(Mesh);
	GDREGISTER_CLASS(ArrayMesh);
	GDREGISTER_CLASS(ImmediateMesh);
	// These two come before the mesh, sprite, label and particle nodes that inherit bounds,
	// material override and shadow setting from them.
	GDREGISTER_ABSTRACT_CLASS(VisualInstance3D);
	GDREGISTER_ABSTRACT_CLASS(GeometryInstance3D);
	GDREGISTER_CLASS(MeshInstance3D);
	GDREGISTER_ABSTRACT_CLASS(SpriteBase3D);
	GDREGISTER_CLASS(Sprite3D);
	GDREGISTER_CLASS(Sprite2D);
	GDREGISTER_CLASS(Line2D);
	GDREGISTER_CLASS(Polygon2D);
	GDREGISTER_CLASS(Shader);
	GDREGISTER_CLASS(ShaderMaterial);
	GDREGISTER_CLASS(CanvasItemMaterial);
	GDREGISTER_CLASS(Gradient);
	GDREGISTER_CLASS(PlaceholderTexture2D);
	// The material property is bound here once for the box, plane and quad meshes. QuadMesh in
	// turn derives from PlaneMesh and follows it.
	GDREGISTER_ABSTRACT_CLASS(PrimitiveMesh);
	GDREGISTER_CLASS(BoxMesh);
	GDREGISTER_CLASS(PlaneMesh);
	GDREGISTER_CLASS(QuadMesh);
	GDREGISTER_CLASS(MultiMesh);
	GDREGISTER_CLASS(MultiMeshInstance3D);
	// Three levels deep: the shape, then the primitive, then the box. The combiner derives
	// straight from the shape.
	GDREGISTER_ABSTRACT_CLASS(CSGShape3D);
	GDREGISTER_ABSTRACT_CLASS(CSGPrimitive3D);
	GDREGISTER_CLASS(CSGBox3D);
	GDREGISTER_CLASS(CSGCombiner3D);
	GDREGISTER_CLASS(Label3D);
	GDREGISTER_ABSTRACT_CLASS(Light2D);
	GDREGISTER_CLASS(PointLight2D);
	GDREGISTER_CLASS(DirectionalLight2D);
	// Binds the set_param and get_param that the omni and spot lights name in their range
	// properties, so it must precede both.
	GDREGISTER_ABSTRACT_CLASS(Light3D);
	GDREGISTER_CLASS(OmniLight3D);
	GDREGISTER_CLASS(SpotLight3D);
	GDREGISTER_CLASS(DirectionalLight3D);
	// The template that these four share isn't registered itself; its methods are bound on each of
	// them directly.
	GDREGISTER_CLASS(GPUParticles2D);
	GDREGISTER_CLASS(CPUParticles2D);
	GDREGISTER_CLASS(GPUParticles3D);
	GDREGISTER_CLASS(CPUParticles3D);
	GDREGISTER_CLASS(WorldEnvironment);
	GDREGISTER_CLASS(CanvasModulate);
	GDREGISTER_CLASS(ParallaxBackground);
}

} // namespace godot
