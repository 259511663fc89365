// What is drawn is kept as numbers that anybody may read.

#include "reports.hpp"
#include "test.hpp"

#include <godot_cpp/classes/array_mesh.hpp>
#include <godot_cpp/classes/box_shape3d.hpp>
#include <godot_cpp/classes/capsule_shape3d.hpp>
#include <godot_cpp/classes/convex_polygon_shape3d.hpp>
#include <godot_cpp/classes/cylinder_shape3d.hpp>
#include <godot_cpp/classes/immediate_mesh.hpp>
#include <godot_cpp/classes/sphere_shape3d.hpp>

using namespace godot;

// Checks geometry that Godot keeps as data: vertices fed to an immediate mesh come back out of its
// arrays, and the debug mesh of a solid shape fills the same box as the shape. Both tests compare
// bounding boxes, so nothing has to be looked at.
TEST("A mesh made vertex by vertex holds them with their colours") {
	Ref<ImmediateMesh> mesh;
	mesh.instantiate();
	const Color red(1, 0, 0);
	const Color blue(0, 0, 1);
	mesh->surface_begin(Mesh::PRIMITIVE_LINES);
	mesh->surface_set_color(red);
	mesh->surface_add_vertex(Vector3(1, 2, 3));
	mesh->surface_set_color(blue);
	mesh->surface_add_vertex(Vector3(-1, 2, 5));
	// Vertices become a surface only when surface_end closes it; until then there are no arrays to
	// read.
	CHECK_EQ(mesh->get_surface_count(), 0);
	mesh->surface_end();

	const Array arrays = mesh->surface_get_arrays(0);
	CHECK_EQ(PackedVector3Array(arrays[Mesh::ARRAY_VERTEX])[1], Vector3(-1, 2, 5));
	CHECK_EQ(PackedColorArray(arrays[Mesh::ARRAY_COLOR])[0], red);
	CHECK_EQ(PackedColorArray(arrays[Mesh::ARRAY_COLOR])[1], blue);
	// The box spans both points: x from -1 to 1, y flat at 2, z from 3 to 5.
	CHECK_EQ(mesh->get_aabb(), AABB(Vector3(-1, 2, 3), Vector3(2, 0, 2)));

	test::Reports reports;
	// No surface is open here, so the vertex is refused; the empty begin and end cause the second
	// message.
	mesh->surface_add_vertex(Vector3());
	mesh->surface_begin(Mesh::PRIMITIVE_LINES);
	mesh->surface_end();
	CHECK_EQ(reports.take(),
			String("Not creating any surface. Use surface_begin() to do it.\n"
				   "No vertices were added, surface can't be created."));
	mesh->clear_surfaces();
	CHECK_EQ(mesh->get_aabb(), AABB());
}

// Properties are set by name in list order, so one function serves all the shape classes below.
template <class Shape>
static Ref<Shape3D> shape(std::initializer_list<std::pair<const char *, Variant>> p_settings) {
	Ref<Shape> made;
	made.instantiate();
	for (const auto &[name, value] : p_settings) {
		made->set(name, value);
	}
	return made;
}

TEST("The outline of a solid shape reaches as far as the shape") {
	PackedVector3Array points;
	// These corners reach 4, 3 and 2 along the axes, hence the box expected of the hull.
	for (const Vector3 &point : { Vector3(0, 0, 0), Vector3(4, 0, 0), Vector3(0, 3, 0), Vector3(0, 0, 2) }) {
		points.push_back(point);
	}
	const struct {
		Ref<Shape3D> shape;
		AABB box;
	} shapes[] = {
		{ shape<BoxShape3D>({ { "size", Vector3(2, 4, 6) } }), { { -1, -2, -3 }, { 2, 4, 6 } } },
		{ shape<SphereShape3D>({ { "radius", 2 } }), { { -2, -2, -2 }, { 4, 4, 4 } } },
		{ shape<CapsuleShape3D>({ { "radius", 1 }, { "height", 6 } }), { { -1, -3, -1 }, { 2, 6, 2 } } },
		{ shape<CylinderShape3D>({ { "height", 6 }, { "radius", 1 } }), { { -1, -3, -1 }, { 2, 6, 2 } } },
		{ shape<ConvexPolygonShape3D>({ { "points", points } }), { { 0, 0, 0 }, { 4, 3, 2 } } },
	};
	for (const auto &one : shapes) {
		CHECK(one.shape->get_debug_mesh()->get_aabb().is_equal_approx(one.box));
	}
}
