/*
 * Holds mesh data and the nodes that place it in the world. Meshes come from whole arrays, from
 * vertices added one at a time between surface_begin and surface_end, or from a few sizes; the
 * first two fill the surface list that Mesh reads for bounds, arrays and materials. MultiMesh
 * keeps one transform per instance of a single mesh. MeshInstance3D decides which material a
 * surface shows and offers its per-surface overrides as numbered properties.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/array_mesh.hpp>
#include <godot_cpp/classes/box_mesh.hpp>
#include <godot_cpp/classes/csg_box3d.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/immediate_mesh.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>
#include <godot_cpp/classes/plane_mesh.hpp>

#include <utility>

namespace godot {

AABB Mesh::get_aabb() const {
	AABB box;
	// The first vertex places the box and the rest grow it. Growing from the default box would
	// pull in the origin: vertices (2, 0, 0) and (5, 1, 0) must give position (2, 0, 0) and size
	// (3, 1, 0). Without vertices the box stays at zero.
	bool has_box = false;
	for (const Surface &surface : surfaces) {
		for (const Vector3 &vertex : surface.vertices) {
			if (has_box) {
				box.expand_to(vertex);
			} else {
				box.position = vertex;
				has_box = true;
			}
		}
	}
	return box;
}

Array Mesh::surface_get_arrays(int32_t p_surf_idx) const {
	ERR_FAIL_INDEX_V(p_surf_idx, get_surface_count(), Array());
	const Surface &surface = surfaces[size_t(p_surf_idx)];
	Array arrays;
	// Each kind of data has a fixed slot, and slots that aren't filled stay null.
	arrays.resize(ARRAY_MAX);
	arrays[ARRAY_VERTEX] = surface.vertices;
	// A surface without colours leaves the slot null, so a caller can tell that there are none.
	if (!surface.colors.is_empty()) {
		arrays[ARRAY_COLOR] = surface.colors;
	}
	return arrays;
}

Ref<Material> Mesh::surface_get_material(int32_t p_surf_idx) const {
	// Null can mean a bad index, which also reports an error, or a surface with no material.
	ERR_FAIL_INDEX_V(p_surf_idx, get_surface_count(), Ref<Material>());
	return surfaces[size_t(p_surf_idx)].material;
}

void Mesh::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_aabb"), &Mesh::get_aabb);
	ClassDB::bind_method(D_METHOD("get_surface_count"), &Mesh::get_surface_count);
	ClassDB::bind_method(D_METHOD("surface_get_arrays", "surf_idx"), &Mesh::surface_get_arrays);
	ClassDB::bind_method(D_METHOD("surface_get_material", "surf_idx"), &Mesh::surface_get_material);

	BIND_ENUM_CONSTANT(PRIMITIVE_POINTS);
	BIND_ENUM_CONSTANT(PRIMITIVE_LINES);
	BIND_ENUM_CONSTANT(PRIMITIVE_LINE_STRIP);
	BIND_ENUM_CONSTANT(PRIMITIVE_TRIANGLES);
	BIND_ENUM_CONSTANT(PRIMITIVE_TRIANGLE_STRIP);
	BIND_ENUM_CONSTANT(ARRAY_VERTEX);
	BIND_ENUM_CONSTANT(ARRAY_COLOR);
	BIND_ENUM_CONSTANT(ARRAY_MAX);
}

// From lists.

void ArrayMesh::add_surface_from_arrays(PrimitiveType p_primitive, const Array &p_arrays) {
	// The slots are read by constant below, so the array must have its full length even when only
	// vertices are given.
	ERR_FAIL_COND(p_arrays.size() != ARRAY_MAX);
	// A null colour slot converts to an empty list, so what surface_get_arrays returns can be
	// passed back in. The new surface starts without a material.
	surfaces.push_back({ p_primitive, p_arrays[ARRAY_VERTEX], p_arrays[ARRAY_COLOR], Ref<Material>() });
	emit_changed();
}

void ArrayMesh::_bind_methods() {
	ClassDB::bind_method(
			D_METHOD("add_surface_from_arrays", "primitive", "arrays"), &ArrayMesh::add_surface_from_arrays);
}

// Vertex by vertex.

void ImmediateMesh::surface_begin(PrimitiveType p_primitive, const Ref<Material> &p_material) {
	// A second begin is refused and the surface under way keeps its vertices.
	ERR_FAIL_COND_MSG(is_making, "Already creating a new surface.");
	made = Surface{ p_primitive, PackedVector3Array(), PackedColorArray(), p_material };
	is_making = true;
}

void ImmediateMesh::surface_set_color(const Color &p_color) {
	ERR_FAIL_COND_MSG(!is_making, "Not creating any surface. Use surface_begin() to do it.");
	if (!uses_colors) {
		// Those that came before had none of their own.
		made.colors.resize(made.vertices.size());
		// Keeps one colour for each vertex. If two vertices were added before the first colour,
		// red, both become red.
		made.colors.fill(p_color);
		uses_colors = true;
	}
	// Holds for the vertices added from now on, until another colour is set.
	color = p_color;
}

void ImmediateMesh::surface_add_vertex(const Vector3 &p_vertex) {
	ERR_FAIL_COND_MSG(!is_making, "Not creating any surface. Use surface_begin() to do it.");
	made.vertices.push_back(p_vertex);
	// Until a colour is set the list stays empty, which marks the whole surface as uncoloured.
	if (uses_colors) {
		made.colors.push_back(color);
	}
}

void ImmediateMesh::surface_end() {
	ERR_FAIL_COND_MSG(!is_making, "Not creating any surface. Use surface_begin() to do it.");
	// This failure leaves the surface open, so vertices can still be added and surface_end called
	// again.
	ERR_FAIL_COND_MSG(made.vertices.is_empty(), "No vertices were added, surface can't be created.");
	// Moves the finished surface into the list and leaves an empty one in its place.
	surfaces.push_back(std::exchange(made, Surface()));
	is_making = false;
	// Colours have to be asked for anew in each surface; otherwise the next one would start with
	// the last colour of this one.
	uses_colors = false;
}

// Also abandons a surface that was begun but not ended. Its vertices are replaced at the next
// surface_begin.
void ImmediateMesh::clear_surfaces() {
	surfaces.clear();
	is_making = false;
	uses_colors = false;
}

void ImmediateMesh::_bind_methods() {
	// The material may be left out, which gives a surface with none.
	ClassDB::bind_method(
			D_METHOD("surface_begin", "primitive", "material"), &ImmediateMesh::surface_begin, DEFVAL(Ref<Material>()));
	ClassDB::bind_method(D_METHOD("surface_set_color", "color"), &ImmediateMesh::surface_set_color);
	ClassDB::bind_method(D_METHOD("surface_add_vertex", "vertex"), &ImmediateMesh::surface_add_vertex);
	ClassDB::bind_method(D_METHOD("surface_end"), &ImmediateMesh::surface_end);
	ClassDB::bind_method(D_METHOD("clear_surfaces"), &ImmediateMesh::clear_surfaces);
}

// From a few numbers.

void PrimitiveMesh::_bind_methods() {
	Binder<PrimitiveMesh>().property("material", &PrimitiveMesh::set_material, &PrimitiveMesh::get_material);
}

void BoxMesh::_bind_methods() {
	Binder<BoxMesh>().field("size", &BoxMesh::size);
}

AABB PlaneMesh::get_aabb() const {
	// One size per orientation, in the order X, Y, Z, with no thickness along the axis the plane
	// faces. A size of (4, 2) facing Y gives (4, 0, 2), and the box then starts at (-2, 0, -1) to
	// be centred on the origin.
	const Vector3 sides[] = { Vector3(0, size.y, size.x), Vector3(size.x, 0, size.y), Vector3(size.x, size.y, 0) };
	// orientation is bound as a plain field, so a script may have stored a number outside the
	// table.
	ERR_FAIL_INDEX_V(orientation, 3, AABB());
	return AABB(sides[orientation] / -2, sides[orientation]);
}

void PlaneMesh::_bind_methods() {
	Binder<PlaneMesh> bind;
	bind.field("size", &PlaneMesh::size);
	// The order of these names must match the rows of the table in get_aabb.
	bind.field("orientation", &PlaneMesh::orientation, PROPERTY_HINT_ENUM, "Face X,Face Y,Face Z");
}

// One mesh many times.

void MultiMesh::set_transform_format(TransformFormat p_format) {
	// The format is fixed while instances exist; setting the count to 0 frees it.
	ERR_FAIL_COND_MSG(!instances.empty(), "Instance count must be 0 to change the transform format.");
	transform_format = p_format;
}

void MultiMesh::set_instance_count(int32_t p_count) {
	ERR_FAIL_COND(p_count < 0);
	// Replaces the whole list, so transforms set earlier are lost and each instance starts at
	// identity, even when the count stays the same. Set the count first and the transforms after
	// it.
	instances.assign(size_t(p_count), Transform3D());
}

void MultiMesh::set_visible_instance_count(int32_t p_count) {
	// -1 is allowed and is Godot's way of saying that all are shown. With 10 instances, 10 is
	// accepted and 11 refused, so the instance count has to be set first.
	ERR_FAIL_COND(p_count < -1 || p_count > get_instance_count());
	visible_instance_count = p_count;
}

void MultiMesh::set_instance_transform(int32_t p_instance, const Transform3D &p_transform) {
	ERR_FAIL_INDEX(p_instance, get_instance_count());
	// Only the 3D format takes these transforms, so it must be chosen before any instance is made.
	ERR_FAIL_COND(transform_format != TRANSFORM_3D);
	instances[size_t(p_instance)] = p_transform;
}

Transform3D MultiMesh::get_instance_transform(int32_t p_instance) const {
	// The index is checked in headless runs too, though a valid one then reads as identity
	// whatever was set.
	ERR_FAIL_INDEX_V(p_instance, get_instance_count(), Transform3D());
	// They are kept by what draws them.
	return DisplayServer::get_singleton()->is_headless() ? Transform3D() : instances[size_t(p_instance)];
}

void MultiMesh::_bind_methods() {
	Binder<MultiMesh> bind;
	// Keep this ahead of instance_count: Godot saves and restores properties in list order, and
	// the format can't change once there are instances.
	bind.property("transform_format", &MultiMesh::set_transform_format, &MultiMesh::get_transform_format,
			PROPERTY_HINT_ENUM, "2D,3D");
	bind.property("instance_count", &MultiMesh::set_instance_count, &MultiMesh::get_instance_count);
	bind.property(
			"visible_instance_count", &MultiMesh::set_visible_instance_count, &MultiMesh::get_visible_instance_count);
	bind.field("mesh", &MultiMesh::mesh);
	bind.method(D_METHOD("set_instance_transform", "instance", "transform"), &MultiMesh::set_instance_transform);
	bind.method(D_METHOD("get_instance_transform", "instance"), &MultiMesh::get_instance_transform);
}

// In the world.

void VisualInstance3D::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_aabb"), &VisualInstance3D::get_aabb);
}

void GeometryInstance3D::_bind_methods() {
	Binder<GeometryInstance3D> bind;
	bind.property("material_override", &GeometryInstance3D::set_material_override,
			&GeometryInstance3D::get_material_override, PROPERTY_HINT_RESOURCE_TYPE, "BaseMaterial3D,ShaderMaterial");
	// The accessors say "shadows" where the property says "shadow", so the names are given by
	// hand. The hint follows the order of the enum values bound below.
	bind.property("cast_shadow", "set_cast_shadows_setting", &GeometryInstance3D::set_cast_shadows_setting,
			"get_cast_shadows_setting", &GeometryInstance3D::get_cast_shadows_setting, PROPERTY_HINT_ENUM,
			"Off,On,Double-Sided,Shadows Only");

	BIND_ENUM_CONSTANT(SHADOW_CASTING_SETTING_OFF);
	BIND_ENUM_CONSTANT(SHADOW_CASTING_SETTING_ON);
	BIND_ENUM_CONSTANT(SHADOW_CASTING_SETTING_DOUBLE_SIDED);
	BIND_ENUM_CONSTANT(SHADOW_CASTING_SETTING_SHADOWS_ONLY);
}

void MeshInstance3D::set_surface_override_material(int32_t p_surface, const Ref<Material> &p_material) {
	ERR_FAIL_INDEX(p_surface, get_surface_override_material_count());
	// A null material is stored like any other and reads the same as having no override.
	overrides[p_surface] = p_material;
}

Ref<Material> MeshInstance3D::get_surface_override_material(int32_t p_surface) const {
	ERR_FAIL_INDEX_V(p_surface, get_surface_override_material_count(), Ref<Material>());
	const auto found = overrides.find(p_surface);
	return found == overrides.end() ? Ref<Material>() : found->second;
}

// The override for the whole node wins, then the surface's own override, then the material in the
// mesh. Without a mesh there are no surfaces to ask, so the node's override is returned even if it
// is null.
Ref<Material> MeshInstance3D::get_active_material(int32_t p_surface) const {
	if (get_material_override().is_valid() || mesh.is_null()) {
		return get_material_override();
	}
	const Ref<Material> own = get_surface_override_material(p_surface);
	return own.is_valid() ? own : mesh->surface_get_material(p_surface);
}

// -1 for a name that is no surface's.
static int32_t surface_named(const String &p_name, int32_t p_count) {
	// "surface_material_override/2" gives 2, the part after the slash.
	const int64_t surface = p_name.begins_with("surface_material_override/") ? p_name.get_slice("/", 1).to_int() : -1;
	// Compared while still 64 bits wide, so a huge number can't wrap into a valid surface when
	// narrowed. With two surfaces, 2 is already too high.
	return surface >= 0 && surface < p_count ? int32_t(surface) : -1;
}

bool MeshInstance3D::_set(const StringName &p_name, const Variant &p_value) {
	const int32_t surface = surface_named(p_name, get_surface_override_material_count());
	if (surface >= 0) {
		set_surface_override_material(surface, p_value);
	}
	// False tells Godot that the name isn't handled here. An out-of-range surface counts as such
	// and raises no index error.
	return surface >= 0;
}

bool MeshInstance3D::_get(const StringName &p_name, Variant &r_value) const {
	const int32_t surface = surface_named(p_name, get_surface_override_material_count());
	if (surface >= 0) {
		r_value = get_surface_override_material(surface);
	}
	return surface >= 0;
}

void MeshInstance3D::_get_property_list(List<PropertyInfo> *p_list) const {
	// The list follows the current number of surfaces. The names must stay in the form that
	// surface_named reads, or the listed properties could be neither set nor read.
	for (int32_t surface = 0; surface < get_surface_override_material_count(); surface++) {
		p_list->push_back(PropertyInfo(Variant::OBJECT, vformat("surface_material_override/%d", surface),
				PROPERTY_HINT_RESOURCE_TYPE, "BaseMaterial3D,ShaderMaterial"));
	}
}

void MeshInstance3D::_bind_methods() {
	Binder<MeshInstance3D> bind;
	bind.property("mesh", &MeshInstance3D::set_mesh, &MeshInstance3D::get_mesh);
	bind.method(D_METHOD("get_surface_override_material_count"), &MeshInstance3D::get_surface_override_material_count);
	bind.method(D_METHOD("set_surface_override_material", "surface", "material"),
			&MeshInstance3D::set_surface_override_material);
	bind.method(D_METHOD("get_surface_override_material", "surface"), &MeshInstance3D::get_surface_override_material);
	bind.method(D_METHOD("get_active_material", "surface"), &MeshInstance3D::get_active_material);
}

void MultiMeshInstance3D::_bind_methods() {
	Binder<MultiMeshInstance3D>().field("multimesh", &MultiMeshInstance3D::multimesh);
}

void CSGShape3D::_bind_methods() {
	Binder<CSGShape3D>().field("use_collision", &CSGShape3D::use_collision);
}

void CSGBox3D::_bind_methods() {
	Binder<CSGBox3D> bind;
	bind.field("size", &CSGBox3D::size);
	bind.field("material", &CSGBox3D::material);
}

} // namespace godot
