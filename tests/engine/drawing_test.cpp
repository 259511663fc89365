// What is drawn is kept as numbers that anybody may read.

#include "support/designs.hpp"
#include "support/reports.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/array_mesh.hpp>
#include <godot_cpp/classes/box_shape3d.hpp>
#include <godot_cpp/classes/capsule_shape3d.hpp>
#include <godot_cpp/classes/convex_polygon_shape3d.hpp>
#include <godot_cpp/classes/cylinder_shape3d.hpp>
#include <godot_cpp/classes/gradient.hpp>
#include <godot_cpp/classes/immediate_mesh.hpp>
#include <godot_cpp/classes/shader_material.hpp>
#include <godot_cpp/classes/sphere_shape3d.hpp>

using namespace godot;

TEST("A mesh made vertex by vertex holds them with their colours") {
	Ref<ImmediateMesh> mesh;
	mesh.instantiate();
	const Color red(1, 0, 0);
	const Color blue(0, 0, 1);
	mesh->surface_begin(Mesh::PRIMITIVE_LINES);
	// A colour holds for the vertices added after it, so it has to be set first.
	mesh->surface_set_color(red);
	mesh->surface_add_vertex(Vector3(1, 2, 3));
	mesh->surface_set_color(blue);
	mesh->surface_add_vertex(Vector3(-1, 2, 5));
	// The surface does not count until surface_end() closes it.
	CHECK_EQ(mesh->get_surface_count(), 0);
	mesh->surface_end();

	const Array arrays = mesh->surface_get_arrays(0);
	CHECK_EQ(PackedVector3Array(arrays[Mesh::ARRAY_VERTEX])[1], Vector3(-1, 2, 5));
	CHECK_EQ(PackedColorArray(arrays[Mesh::ARRAY_COLOR])[0], red);
	CHECK_EQ(PackedColorArray(arrays[Mesh::ARRAY_COLOR])[1], blue);
	// The box starts at the smallest of each coordinate, (-1, 2, 3), and is flat in y because both
	// vertices have 2 there.
	CHECK_EQ(mesh->get_aabb(), AABB(Vector3(-1, 2, 3), Vector3(2, 0, 2)));

	// Two misuses in a row: a vertex with no surface begun, then a surface ended with no vertex.
	// Each leaves one line in the reports, in that order.
	test::Reports reports;
	mesh->surface_add_vertex(Vector3());
	mesh->surface_begin(Mesh::PRIMITIVE_LINES);
	mesh->surface_end();
	CHECK_EQ(reports.take(),
			String("Not creating any surface. Use surface_begin() to do it.\n"
				   "No vertices were added, surface can't be created."));
	mesh->clear_surfaces();
	CHECK_EQ(mesh->get_aabb(), AABB());
}

// Makes a shape of the given class and sets its properties by name, in the order of the list. It
// returns the base class, so that different shapes fit into one table.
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
	for (const Vector3 &point : { Vector3(0, 0, 0), Vector3(4, 0, 0), Vector3(0, 3, 0), Vector3(0, 0, 2) }) {
		points.push_back(point);
	}
	// Each box is a corner and a size. The height of a capsule includes its round ends, so 6
	// reaches from -3 to 3, just as for the cylinder. The convex shape is not centred: its box
	// starts at the origin, where its first point lies.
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

namespace {

// A machine that draws at the node.
Node *drawer(Node *at, const test::Properties &settings) {
	// The machine hangs below the node that it draws at, so freeing that node frees the machine
	// too. It starts in Looking, which runs the action, and the event Stop takes it to Blind,
	// which has no actions.
	const Ref<Resource> look = test::resource("TWDrawDebugAction", settings);
	const Ref<Resource> looking = test::state("Looking", { { "Stop", "Blind" } }, { { "actions", Array::make(look) } });
	return test::in_tree(test::machine(test::design(Array::make(looking, test::state("Blind")))), at);
}

// What is shown on a canvas or in a viewport, each as [ends of lines, colour, seconds, ...].
Array drawn(Node *host, const char *name) {
	// The node for the drawings may not exist, and that counts as nothing drawn.
	Node *drawings = host->get_node_or_null(NodePath(name));
	return drawings ? Array(drawings->get("drawn")) : Array();
}

// Compares two lists of points in order, allowing each point to be off by less than 0.001. When
// the sizes differ the loop is not entered, so neither list is read past its end.
template <typename Points>
bool is_near(const Points &are, const Points &wanted) {
	bool same = are.size() == wanted.size();
	for (int64_t i = 0; same && i < are.size(); i++) {
		same = are[i].distance_to(wanted[i]) < 0.001;
	}
	return same;
}

// These go into the setting "shape" as plain numbers, so their order has to agree with the
// action's own.
enum Shape { LINE, RAY, CIRCLE, BOX, NO_SHAPE };

} // namespace

TEST("Draw Debug draws at a 2D node, turning with it but keeping its own size") {
	test::Reports reports;
	Node *root = test::tree()->get_root();
	Node *crate = test::in_tree(test::node("Node2D", "Crate", { { "position", Vector2(5, 6) } }));
	// The two strokes of an arrowhead are 10 long and stand 0.5 radians to either side of the ray,
	// which makes them about 8.78 along it and 4.79 across.
	const real_t far = 10 * Math::cos(0.5);
	const real_t aside = 10 * Math::sin(0.5);
	// The points come in pairs, two ends for each line. The body is turned by 90° and scaled by 2,
	// so a target of (0, 50) becomes (-100, 0) and the ray ends at (0, 200), while its head stays
	// 10 long. The box of 4 by 2 is turned but not scaled: its corner (-2, -1) becomes (1, -2),
	// hence (101, 198). A ray of no length gets no head.
	const struct {
		test::Properties settings;
		PackedVector2Array wanted;
	} cases[] = {
		{ {}, { { 100, 200 }, { 0, 0 } } },
		{ { { "to_path", crate->get_path() } }, { { 100, 200 }, { 5, 6 } } },
		{ { { "shape", RAY }, { "target_position", Vector2(0, 50) } },
				{ { 100, 200 }, { 0, 200 }, { 0, 200 }, { far, 200 + aside }, { 0, 200 }, { far, 200 - aside } } },
		{ { { "shape", RAY }, { "target_position", Vector2() } }, { { 100, 200 }, { 100, 200 } } },
		{ { { "shape", BOX }, { "size", Vector2(4, 2) } },
				{ { 101, 198 }, { 101, 202 }, { 101, 202 }, { 99, 202 }, { 99, 202 }, { 99, 198 }, { 99, 198 },
						{ 101, 198 } } },
	};
	for (const auto &row : cases) {
		Node *body = test::in_tree(test::node("Node2D", "Body",
				{ { "position", Vector2(100, 200) }, { "rotation", Math_PI / 2 }, { "scale", Vector2(2, 2) } }));
		drawer(body, row.settings);
		test::play(3);
		const Array all = drawn(root, "DrawDebug2D");
		// The next line reads the first drawing, so there has to be one. More than one would mean
		// that something of an earlier row is left.
		REQUIRE(all.size() == 1);
		CHECK(is_near(PackedVector2Array(Array(all[0])[0]), row.wanted));
		// The machine goes with the body, and the frames after it let the last drawing vanish
		// before the next row counts.
		memdelete(body);
		test::play(2);
	}
	CHECK_EQ(reports.take(), "");
}

TEST("Draw Debug draws at a 3D node, and keeps the lines as a mesh") {
	test::Reports reports;
	Node *root = test::tree()->get_root();
	// The body is at (1, 2, 3), turned by 90° about y and scaled by 2. The ray ends 2 below it.
	// The circle reaches 3 to every side, so its radius is not scaled. The box has 12 edges of two
	// ends each, and the turn swaps its x and z: 2 by 4 by 6 becomes 6 by 4 by 2, starting at (-2,
	// 0, 2).
	const struct {
		test::Properties settings;
		int64_t ends;
		AABB box;
	} cases[] = {
		{ { { "shape", RAY } }, 2, { { 1, 0, 3 }, { 0, 2, 0 } } },
		{ { { "shape", CIRCLE }, { "radius", 3 } }, 3 * 64, { { -2, -1, 0 }, { 6, 6, 6 } } },
		{ { { "shape", BOX }, { "size", Vector3(2, 4, 6) } }, 2 * 12, { { -2, 0, 2 }, { 6, 4, 2 } } },
		{ { { "shape", NO_SHAPE } }, 0, {} },
	};
	for (const auto &row : cases) {
		Node *body = test::in_tree(test::node("Node3D", "Body",
				{ { "position", Vector3(1, 2, 3) }, { "rotation", Vector3(0, Math_PI / 2, 0) },
						{ "scale", Vector3(2, 2, 2) } }));
		drawer(body, row.settings);
		test::play(3);
		const Ref<ImmediateMesh> mesh = root->get_node_or_null(NodePath("DrawDebug3D"))->get("mesh");
		// With nothing drawn there is no surface 0 to ask for, and asking would leave a report
		// that fails the last check.
		const Array arrays = row.ends ? mesh->surface_get_arrays(0) : Array();
		// One check for both kinds of row: the number of ends where something is drawn, otherwise
		// the number of surfaces, which has to be 0.
		CHECK_EQ(
				row.ends ? PackedVector3Array(arrays[Mesh::ARRAY_VERTEX]).size() : mesh->get_surface_count(), row.ends);
		CHECK(mesh->get_aabb().is_equal_approx(row.box));
		memdelete(body);
		test::play(2);
		CHECK_EQ(mesh->get_surface_count(), 0);
	}
	CHECK_EQ(reports.take(), "");
}

TEST("A drawing lasts as long as it is told, on the canvas of its node") {
	Node *root = test::tree()->get_root();
	Node *layer = test::in_tree(test::node("CanvasLayer", "Layer"));
	Node *here = test::in_tree(test::node("Node2D", "Here"));
	Node *there = test::in_tree(test::node("Node2D", "There"), layer);
	// The first number is for the root's canvas, the second for the layer's, since each canvas has
	// a DrawDebug2D of its own.
	const auto count = [=] {
		return vformat("%d %d", drawn(root, "DrawDebug2D").size(), drawn(layer, "DrawDebug2D").size());
	};
	// One that follows its node, and one that stays for half a second.
	Node *follows = drawer(here, {});
	drawer(there, { { "run_mode", 0 }, { "duration", 0.5 } });
	test::play(10);
	CHECK_EQ(count(), "1 1");
	follows->call("send_event", "Stop");
	test::play(2);
	CHECK_EQ(count(), "0 1");
	// With nothing left to draw the node stops processing, although the layer's still has a
	// drawing.
	CHECK(!root->get_node_or_null(NodePath("DrawDebug2D"))->is_processing());
	test::play(30);
	CHECK_EQ(count(), "0 0");

	// Whoever frees the drawings gets new ones.
	memdelete(root->get_node_or_null(NodePath("DrawDebug2D")));
	// With a duration the drawing of one frame is not replaced by that of the next, so they pile
	// up. The first machine adds none, as it has been in Blind since the event.
	drawer(here, { { "duration", 1 } });
	test::play(3);
	CHECK_EQ(drawn(root, "DrawDebug2D").size(), 4);
}

TEST("A shader knows what it is for and the uniforms that a material may set, and a copy of the material has their values") {
	Ref<Shader> shader;
	shader.instantiate();
	// The list must leave out the uniform in the comment and the one for instances, see past
	// precision and hints, and still find the one after the function.
	shader->set_code(R"(shader_type canvas_item;
		// uniform float forgotten;
		uniform highp float amount : hint_range(0, 1) = 0.25;
		instance uniform float own;
		uniform vec3 tint : source_color = vec3(1.0, 0.5, 0.0);
		uniform vec4 corners = vec4(2.0);
		uniform sampler2D mask : source_color;
		uniform float steps[4];
		void fragment() {}
		uniform uint count = 3;)");
	CHECK_EQ(shader->get_mode(), Shader::MODE_CANVAS_ITEM);
	String listed;
	for (const Variant &entry : shader->get_shader_uniform_list()) {
		const Dictionary uniform = entry;
		listed += vformat("%s %s; ", uniform["name"], Variant::get_type_name(Variant::Type(int64_t(uniform["type"]))));
	}
	CHECK_EQ(listed, "amount float; tint Color; corners Vector4; mask Object; steps PackedFloat32Array; count int; ");
	CHECK_EQ(shader->default_of("amount"), Variant(0.25));
	// A vec3 with source_color is listed as a Color, so its default gets an alpha of 1.
	CHECK_EQ(shader->default_of("tint"), Variant(Color(1, 0.5, 0, 1)));
	// A single number in the constructor fills all four components.
	CHECK_EQ(shader->default_of("corners"), Variant(Vector4(2, 2, 2, 2)));

	Ref<ShaderMaterial> material;
	material.instantiate();
	material->set_shader(shader);
	material->set_shader_parameter("amount", 0.5);
	const Ref<ShaderMaterial> copy = material->duplicate();
	// An empty Variant takes the value away from the material. Reading it then gives null and not
	// the shader's default of 0.25, and the copy made before keeps its 0.5.
	material->set_shader_parameter("amount", Variant());
	CHECK_EQ(copy->get_shader_parameter("amount"), Variant(0.5));
	CHECK_EQ(material->get_shader_parameter("amount"), Variant());
}

TEST("A gradient blends or steps between its points, in whatever order they were given") {
	Ref<Gradient> gradient;
	gradient.instantiate();
	// Offsets and colours belong together by index: red is at 0.75, blue at 0.25. Sorting the
	// offsets before the colours arrive would swap the two.
	gradient->set_offsets({ 0.75, 0.25 });
	gradient->set_colors({ Color(1, 0, 0), Color(0, 0, 1) });
	CHECK_EQ(gradient->sample(0), Color(0, 0, 1));
	CHECK_EQ(gradient->sample(0.5), Color(0.5, 0, 0.5));
	CHECK_EQ(gradient->sample(1), Color(1, 0, 0));
	gradient->set_interpolation_mode(Gradient::GRADIENT_INTERPOLATE_CONSTANT);
	// 0.7 has not reached the red point at 0.75, so the blue one still holds.
	CHECK_EQ(gradient->sample(0.7), Color(0, 0, 1));
}
