#include "support/kind_tables.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/cpu_particles2d.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/gpu_particles3d.hpp>
#include <godot_cpp/classes/multi_mesh.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>
#include <godot_cpp/classes/node3d.hpp>

using namespace godot;
using namespace test;

namespace {

const Color red(1, 0, 0);
const Color blue(0, 0, 1);

Variant at(const Object *p_object, const char *p_path) {
	return p_object->get_indexed(NodePath(p_path));
}

bool is_finished(Node *p_machine) {
	return p_machine->call("is_finished", 0);
}

Node *mesh(const char *p_name, const Ref<Resource> &p_material) {
	return node("MeshInstance3D", p_name, { { "mesh", resource("BoxMesh", { { "material", p_material } }) } });
}

Ref<Resource> shaded(const char *p_code) {
	return resource("ShaderMaterial", { { "shader", resource("Shader", { { "code", p_code } }) } });
}

const char *const uniforms =
		"shader_type canvas_item; uniform float f = 4.0; uniform int i; uniform bool b; uniform vec2 v2;"
		"uniform vec3 v3; uniform vec4 v4; uniform vec4 tint : source_color; uniform sampler2D picture;";

} // namespace

TEST("A body's tint fades with the frames that are drawn, however seldom physics steps") {
	Engine::get_singleton()->set_physics_ticks_per_second(1);
	Node *body = in_tree(node("CharacterBody2D", "Body"));
	doing("TWSetModulateAction", { { "change", 2 }, { "alpha", 0 }, { "duration", 0.5 } }, {}, body);
	play(15);
	CHECK(Math::abs(Color(body->get("modulate")).a - 0.5) < 0.1);
}
