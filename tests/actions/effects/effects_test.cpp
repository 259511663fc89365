/*
 * Runs the actions that change lights, materials, colours, shaders, environments, particles and
 * ground marks, and checks what they say and what they leave on the nodes. Small helpers build
 * nodes and resources, and machines placed under a node act on that node or on one picked by path.
 * Many tests start a fade, step frames with play() and then read the property back, with 60 frames
 * counting as one second. The recurring rules are that the latest change of a property wins, that
 * shared resources stay untouched, and that changes outlive the machine where they should.
 */
#include "support/kind_tables.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/cpu_particles2d.hpp>
#include <godot_cpp/classes/gpu_particles3d.hpp>
#include <godot_cpp/classes/multi_mesh.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>
#include <godot_cpp/classes/node3d.hpp>

using namespace godot;
using namespace test;

namespace {

const Color red(1, 0, 0);
const Color blue(0, 0, 1);

// Follows a path with colons through resources, so "material:albedo_color" reads the colour of the
// node's material.
Variant at(const Object *p_object, const char *p_path) {
	return p_object->get_indexed(NodePath(p_path));
}

bool is_finished(Node *p_machine) {
	return p_machine->call("is_finished", 0);
}

// The material sits on the BoxMesh and not on the node, so a duplicate that shares the mesh shares
// the material too. A null material leaves the mesh bare.
Node *mesh(const char *p_name, const Ref<Resource> &p_material) {
	return node("MeshInstance3D", p_name, { { "mesh", resource("BoxMesh", { { "material", p_material } }) } });
}

Ref<Resource> shaded(const char *p_code) {
	return resource("ShaderMaterial", { { "shader", resource("Shader", { { "code", p_code } }) } });
}

// One value of each type a shader can be given here. tint and v4 are both vec4, but the
// source_color hint makes Godot treat tint as a Color, while v4 takes a Vector4.
const char *const uniforms =
		"shader_type canvas_item; uniform float f = 4.0; uniform int i; uniform bool b; uniform vec2 v2;"
		"uniform vec3 v3; uniform vec4 v4; uniform vec4 tint : source_color; uniform sampler2D picture;";

} // namespace

TEST("Effects read as what they do") {
	// Captions follow what will happen: a fog density of -1 reads as 0, shadows are simply turned
	// on whatever the duration, and a colour-only change leaves the alpha out. A choice not made
	// yet shows as (pick one).
	expect_captions({
			{ "TWEmitParticlesAction", { { "emitting", false } }, "Stop the particles" },
			{ "TWFlickerAction", {}, "Flicker Self in and out of sight by 0.3" },
			{ "TWFlickerAction", { { "property", 1 } }, "Flicker the light's energy by 0.3" },
			{ "TWLeaveMarksAction", { { "node_path", NodePath("../Wheel") } }, "Leave marks under Wheel" },
			{ "TWScreenEffectAction", { { "amount", 0 }, { "over_seconds", 2 } }, "Screen saturation 0 over 2 s" },
			{ "TWScreenEffectAction", { { "effect", 3 }, { "tint", blue } }, "Screen tint #0000ff" },
			{ "TWSetEnvironmentAction", { { "fog_density", -1 } }, "Set fog density to 0" },
			{ "TWSetEnvironmentAction",
					{ { "environment_path", NodePath("../Eye") }, { "property", 1 }, { "color", red },
							{ "duration", 3 } },
					"Set Eye's fog colour to #ff0000 over 3 s" },
			{ "TWSetLightAction", { { "enabled", 2 }, { "duration", 1 } }, "Switch the light on or off over 1 s" },
			{ "TWSetLightAction", { { "property", 4 }, { "duration", 1 } }, "Turn on shadows for the light" },
			{ "TWSetMaterialAction", { { "for_seconds", 0.1 } },
					"Draw Self and all under it with (pick one) for 0.1 s" },
			{ "TWSetMaterialAction", { { "material", resource("StandardMaterial3D") }, { "include_children", false } },
					"Draw Self with StandardMaterial3D" },
			{ "TWSetMaterialAction", { { "mode", 1 } }, "Put back Self's material and all under it" },
			{ "TWSetMaterialTextureAction", {}, "Paint Self with no picture" },
			{ "TWSetMaterialTextureAction", { { "property", 2 } }, "Scroll Self's picture by (0.5, 0) a second" },
			{ "TWSetMaterialColorAction", { { "property", 1 }, { "color", red } }, "Set Self's Emission to #ff0000" },
			{ "TWSetModulateAction", { { "change", 2 }, { "alpha", 1.7 } }, "Set Self's Modulate alpha to 1.7" },
			{ "TWSetModulateAction", { { "property", 1 }, { "change", 1 }, { "color", Color(red, 0.5) } },
					"Set Self's Self Modulate colour to #ff0000" },
			{ "TWSetShaderParameterAction", { { "node_path", NodePath("../Water") }, { "over_seconds", 1 } },
					"Shader (pick one) on Water = 1 over 1 s" },
	});
}

TEST("Effects say what they have nothing to change in") {
	// Paths start at the machine, so ".." is its owner, and "../Gone" is a sibling that doesn't
	// exist.
	const NodePath self("..");
	const NodePath nowhere("../Gone");
	// The class after a text is what Owner is made of. It decides which warning is due: a Sprite2D
	// can't take a 3D material, and a plain Node3D has nothing to tint.
	expect_warnings({
			{ "TWEmitParticlesAction", {},
					"Emit Particles on Machine: there is no particles node on Owner or under it." },
			{ "TWEmitParticlesAction", { { "particles_path", nowhere } },
					"Emit Particles on Machine: the node picked is not a" },
			{ "TWFlickerAction", {}, "Flicker on Machine: Owner cannot be hidden", "Node", {}, false },
			{ "TWFlickerAction", { { "property", 1 } }, "Flicker on Machine: there is no light", "Node3D", {}, false },
			{ "TWLeaveMarksAction", {}, "Leave Marks on Machine: Owner is not a 3D node", "Node2D" },
			{ "TWLeaveMarksAction", { { "node_path", nowhere } }, "Leave Marks on Machine: there is no Gone to leave" },
			{ "TWScreenEffectAction", {},
					"Screen Effect on Machine: there is no WorldEnvironment with an Environment in" },
			{ "TWScreenEffectAction", { { "effect", 3 } }, "Screen Effect on Machine: there is no CanvasModulate in" },
			{ "TWSetEnvironmentAction", {}, "Set Environment on Machine: Owner has no Environment",
					"WorldEnvironment" },
			{ "TWSetEnvironmentAction", { { "environment_path", self } },
					"Set Environment on Machine: Owner is neither" },
			{ "TWSetEnvironmentAction", {}, "Set Environment on Machine: there is no WorldEnvironment" },
			{ "TWSetLightAction", {}, "Set Light on Machine: there is no light" },
			{ "TWSetLightAction", { { "property", 3 } }, "Set Light on Machine: Owner is a DirectionalLight2D, which",
					"DirectionalLight2D" },
			{ "TWSetMaterialAction", { { "mode", 1 } },
					"Set Material on Machine: Owner has nothing drawn to put back." },
			{ "TWSetMaterialAction", {}, "Set Material on Machine: no material is picked", "Sprite2D" },
			{ "TWSetMaterialAction", { { "material", resource("StandardMaterial3D") } },
					"Set Material on Machine: StandardMaterial3D is a material for 3D, and Owner is drawn in 2D, so nothing was swapped. Pick a ShaderMaterial or CanvasItemMaterial.",
					"Sprite2D" },
			{ "TWSetMaterialTextureAction", {},
					"Set Material Texture on Machine: Owner has no 3D mesh to paint. Pick a MeshInstance3D, or a character with one under it, under Node. A 2D sprite's",
					"Sprite2D" },
			{ "TWSetMaterialTextureAction", { { "property", 2 } },
					"Set Material Texture on Machine: Owner is not painted with a StandardMaterial3D, so it has no UV1 Offset",
					"MeshInstance3D" },
			{ "TWSetMaterialColorAction", {}, "Set Material Color on Machine: Owner has no 3D mesh to colour.",
					"Sprite2D" },
			{ "TWSetMaterialColorAction", {}, "Set Material Color on Machine: Owner has no mesh to draw yet",
					"MeshInstance3D" },
			{ "TWSetModulateAction", {}, "Set Modulate on Machine: there is nothing here to tint.", "Node3D" },
			{ "TWSetModulateAction", { { "node_path", self } },
					"Set Modulate on Machine: Owner is a MeshInstance3D, which", "MeshInstance3D" },
			{ "TWSetShaderParameterAction", {}, "Set Shader Parameter on Machine: no shader value is picked" },
			{ "TWSetShaderParameterAction", { { "shader_value", "f" } },
					"Set Shader Parameter on Machine: Owner has no shader material, so there is no f to set.",
					"Sprite2D" },
	});
}

TEST("Of two changes of one property the later wins, and the slot that waited for the earlier finishes") {
	// Each row starts slow, then later, on the same property or on the same light. The light rows
	// also cover a range of -1, which ends as 0, and a toggle during a fade to off, which counts
	// the light as off already and brings it back to energy 1.
	const struct {
		const char *kind;
		Properties slow;
		Properties later;
		// The setting that holds the time, since some actions call it duration and others
		// over_seconds.
		const char *seconds;
		// The node's name under the stage, then the property path inside it.
		const char *path;
		Variant wanted;
	} cases[] = {
		{ "TWSetLightAction", { { "property", 1 }, { "color", red } }, { { "property", 1 }, { "color", blue } },
				"duration", "Light:light_color", blue },
		{ "TWSetLightAction", { { "property", 3 }, { "light_range", 50 } },
				{ { "property", 3 }, { "light_range", -1 } }, "duration", "Light:omni_range", 0.0 },
		{ "TWSetLightAction", { { "enabled", 1 } }, { { "property", 2 }, { "energy", 3 } }, "duration",
				"Light:light_energy", 3.0 },
		{ "TWSetLightAction", { { "enabled", 1 } }, { { "enabled", 2 } }, "duration", "Light:light_energy", 1.0 },
		{ "TWSetEnvironmentAction", { { "property", 4 } }, { { "property", 4 }, { "glow_intensity", 2 } }, "duration",
				"World:environment:glow_intensity", 2.0 },
		{ "TWScreenEffectAction", { { "amount", 0 } }, { { "amount", 2 } }, "over_seconds",
				"World:environment:adjustment_saturation", 2.0 },
		{ "TWScreenEffectAction", { { "effect", 3 }, { "tint", red } }, { { "effect", 3 }, { "tint", blue } },
				"over_seconds", "Canvas:color", blue },
		{ "TWSetMaterialColorAction", { { "color", red } }, { { "color", blue } }, "duration",
				"Mesh:surface_material_override/0:albedo_color", blue },
		{ "TWSetMaterialColorAction", { { "property", 1 } }, { { "property", 1 }, { "emission_energy_multiplier", 4 } },
				"duration", "Mesh:surface_material_override/0:emission_energy_multiplier", 4.0 },
		{ "TWSetModulateAction", { { "color", red } }, { { "color", blue } }, "duration", "Sprite:modulate", blue },
		{ "TWSetShaderParameterAction", { { "node_path", NodePath("../Canvas") }, { "shader_value", "f" } },
				{ { "node_path", NodePath("../Canvas") }, { "shader_value", "f" }, { "value", 7 } }, "over_seconds",
				"Canvas:material:shader_parameter/f", 7.0 },
	};
	for (const auto &each : cases) {
		// The later change has to win both when it is instant and when it is a fade of its own.
		for (const double seconds : { 0.0, 0.1 }) {
			Node *stage = in_tree(node("Node3D", "Stage"));
			stage->add_child(node("OmniLight3D", "Light"));
			stage->add_child(node("WorldEnvironment", "World", { { "environment", resource("Environment") } }));
			stage->add_child(node("CanvasModulate", "Canvas", { { "material", shaded(uniforms) } }));
			stage->add_child(node("Sprite3D", "Sprite"));
			stage->add_child(mesh("Mesh", nullptr));
			const auto start = [&](const Properties &settings, double time) {
				// A new action for each run, so the time set on it can't carry over into the next.
				const Ref<Resource> action = resource(each.kind, settings);
				action->set(each.seconds, time);
				return in_tree(
						machine(design(Array::make(state("Only", {}, { { "actions", Array::make(action) } })))), stage);
			};
			Node *first = start(each.slow, 0.5);
			// Five frames are far less than the 0.5 s of the first fade, so it is still under way
			// when the second starts.
			play(5);
			CHECK(!is_finished(first));
			Node *second = start(each.later, seconds);
			// The first fade can no longer arrive, so it must count as finished the moment it is
			// replaced. Otherwise a machine waiting for it would wait forever.
			CHECK(is_finished(first));
			// 40 frames are about 0.67 s, longer than either fade, so a first fade that was still
			// writing would show in the value.
			play(40);
			CHECK(is_finished(second));
			const String path = each.path;
			// "Light:light_color" splits into the node Light and the path ":light_color". The
			// leading colon is kept so that the rest is read as a property and not as a node.
			CHECK_EQ(stage->get_node_or_null(path.get_slice(":", 0))->get_indexed(path.substr(path.find(":"))),
					each.wanted);
			// Some rows begin by fading the light out. Once that is replaced, its end must not
			// hide the light.
			CHECK(stage->get_node_or_null("Light")->get("visible"));
			// Frees the nodes and machines together, so the next run finds only its own light,
			// environment and canvas.
			memdelete(stage);
		}
	}
}

TEST("A node and its duplicate each change their own resource, and never the shared one") {
	const Ref<Resource> paint = resource("StandardMaterial3D");
	const Ref<Resource> shader = shaded(uniforms);
	const Ref<Resource> weather = resource("Environment");
	const auto check = [](Node *original, const char *kind, const char *setting, const Properties &settings,
							   const char *path) {
		// Colours one node through a machine that is freed at once, so the change has to be made
		// as soon as the machine enters the tree.
		const auto colour = [&](Node *who, const Color &colour) {
			const Ref<Resource> action = resource(kind, settings);
			action->set(setting, colour);
			memdelete(in_tree(
					machine(design(Array::make(state("Only", {}, { { "actions", Array::make(action) } })))), who));
		};
		// The first change gives the original a resource of its own, which is what own holds
		// below.
		colour(in_tree(original), red);
		// The part before the first colon, such as "surface_material_override/0", is the property
		// that holds the resource.
		const NodePath resource_path = String(path).get_slice(":", 0);
		const Variant own = original->get_indexed(resource_path);
		// duplicate() copies the reference and not the resource, so both nodes now hold the
		// original's own one. The next change has to part them.
		Node *copy = in_tree(original->duplicate());
		colour(original, blue);
		CHECK_EQ(at(copy, path), Variant(red));
		colour(copy, Color(0, 1, 0));
		CHECK_EQ(at(original, path), Variant(blue));
		// The original still has the resource it got at first, so a new copy isn't made for every
		// change.
		CHECK_EQ(original->get_indexed(resource_path), own);
	};
	// The material is on the mesh, so the node's own copy goes into its surface override.
	check(mesh("Mesh", paint), "TWSetMaterialColorAction", "color", {}, "surface_material_override/0:albedo_color");
	check(node("CSGBox3D", "Box", { { "material", paint } }), "TWSetMaterialColorAction", "color", {},
			"material:albedo_color");
	// Here the material lies two resources deep, in the mesh of the MultiMesh, and the node's own
	// copy ends up in material_override.
	const Ref<Resource> tree = resource("BoxMesh", { { "material", paint } });
	check(node("MultiMeshInstance3D", "Forest", { { "multimesh", resource("MultiMesh", { { "mesh", tree } }) } }),
			"TWSetMaterialColorAction", "color", {}, "material_override:albedo_color");
	check(node("Sprite2D", "Sprite", { { "material", shader } }), "TWSetShaderParameterAction", "value",
			{ { "shader_value", "tint" } }, "material:shader_parameter/tint");
	check(node("Camera3D", "Eye", { { "environment", weather } }), "TWSetEnvironmentAction", "color",
			{ { "environment_path", NodePath("..") }, { "property", 1 } }, "environment:fog_light_color");
	// The shared resources are as they were made: white paint, no value set for tint, and the fog
	// colour of a new Environment.
	CHECK_EQ(paint->get("albedo_color"), Variant(Color(1, 1, 1)));
	CHECK_EQ(shader->get("shader_parameter/tint"), Variant());
	CHECK_EQ(weather->get("fog_light_color"), resource("Environment")->get("fog_light_color"));
}

TEST("A change of a duplicate or of one part leaves the other fades going") {
	Node *sprite = in_tree(node("Sprite2D", "Sprite"));
	Node *light = in_tree(node("PointLight2D", "Light"));
	Node *model = in_tree(node("Node3D", "Model"));
	Node *arm = in_tree(mesh("Arm", nullptr), model);
	Node *leg = in_tree(mesh("Leg", nullptr), model);
	// With wait_for_end off the fade belongs to the node, so it goes on after its machine is
	// freed.
	memdelete(doing(
			"TWSetModulateAction", { { "color", red }, { "duration", 0.2 }, { "wait_for_end", false } }, {}, sprite));
	memdelete(
			doing("TWSetLightAction", { { "enabled", 1 }, { "duration", 0.2 }, { "wait_for_end", false } }, {}, light));
	doing("TWSetMaterialColorAction", { { "color", Color(red, 0.5) }, { "duration", 0.2 } }, {}, model);
	// Three frames are about 0.05 s of the 0.2 s, so the duplicates below are taken in the middle
	// of a fade.
	play(3);
	doing("TWSetModulateAction", { { "color", blue } }, {}, in_tree(sprite->duplicate()));
	Node *other_light = in_tree(light->duplicate());
	doing("TWSetLightAction", {}, {}, other_light);
	// Changes only the arm of a model that is fading as a whole. The leg has to reach its
	// half-transparent red all the same.
	doing("TWSetMaterialColorAction", { { "color", blue } }, {}, arm);
	play(20);
	CHECK_EQ(sprite->get("modulate"), Variant(red));
	CHECK(!light->get("enabled") && other_light->get("enabled"));
	// The copy was made while the energy was on its way down, yet switching it on gives the full
	// energy from before the fade.
	CHECK_EQ(other_light->get("energy"), Variant(1.0));
	CHECK_EQ(at(arm, "surface_material_override/0:albedo_color"), Variant(blue));
	CHECK_EQ(at(leg, "surface_material_override/0:albedo_color"), Variant(Color(red, 0.5)));
	// 1 is alpha transparency. Without it the material would be drawn solid, whatever the alpha of
	// its colour.
	CHECK_EQ(at(leg, "surface_material_override/0:transparency"), Variant(1));
}

TEST("Scripts get the rules for lights and materials by name") {
	Reports reports;
	const Ref<Resource> shader = shaded(uniforms);
	Node *model = in_tree(node("Node3D", "Model"));
	Node *label = in_tree(node("Label3D", "Label"), model);
	Node *sprite = in_tree(node("Sprite2D", "Sprite", { { "material", shader } }), model);
	Node *body = in_tree(mesh("Body", nullptr), model);
	Node *lamp = in_tree(node("SpotLight3D", "Lamp"), model);
	// Rows run in order and share the nodes: the lamp is on, is switched off by the second row,
	// and is off in the third.
	const struct {
		const char *helper;
		Array arguments;
		Variant answer;
	} cases[] = {
		{ "set_light_is_on", Array::make(lamp), true },
		{ "set_light_set_on", Array::make(lamp, false), Variant() },
		{ "set_light_is_on", Array::make(lamp), false },
		{ "set_light_setting_for", Array::make(lamp, 3), StringName("spot_range") },
		{ "set_light_setting_for", Array::make(Variant(), 9), StringName("visible") },
		{ "set_material_fits", Array::make(body, shader), false },
		{ "set_material_fits", Array::make(body, resource("ShaderMaterial")), true },
		{ "set_material_drawn_under", Array::make(model, true), Array::make(body, sprite) },
		{ "set_material_drawn_under", Array::make(label, false), Array::make(label) },
		{ "set_material_color_meshes_under", Array::make(model, true), Array::make(body) },
		{ "set_modulate_can_tint", Array::make(label), true },
		{ "set_shader_value_material_of", Array::make(sprite), shader },
		{ "set_shader_value_material_of", Array::make(body), Variant() },
	};
	// Helpers are called by name through ClassDB, the way a script reaches them. Some answers are
	// less plain: an unknown property number falls back to visible, a canvas_item shader doesn't
	// fit a 3D mesh, and a Label3D is passed over when searching a model but accepted when picked
	// itself.
	ClassDBSingleton *classes = ClassDBSingleton::get_singleton();
	for (const auto &each : cases) {
		CHECK_EQ(
				classes->class_call_static("TWMachineBase", "native_helper", each.helper, each.arguments), each.answer);
		CHECK_EQ(reports.take(), String());
		// Called without arguments, each helper must report the wrong count instead of reading
		// past the end of the array.
		classes->class_call_static("TWMachineBase", "native_helper", each.helper, Array());
		CHECK(reports.take().contains("arguments.size()"));
	}
}

TEST("A swapped material comes back: the first one, by the last timer, and without the machine") {
	const Ref<Resource> first = resource("StandardMaterial3D");
	const Ref<Resource> stone = resource("StandardMaterial3D");
	const Ref<Resource> white = resource("StandardMaterial3D");
	Node *model = in_tree(node("Node3D", "Model"));
	Node *body = in_tree(node("MeshInstance3D", "Body", { { "material_override", first } }), model);
	Node *label = in_tree(node("Label3D", "Label"), model);
	Node *bar = in_tree(node("Sprite2D", "Bar"), model);
	// The machine is gone before any time has passed, so the timer that puts the material back
	// can't depend on it.
	const auto swap = [&](const Properties &settings) { memdelete(doing("TWSetMaterialAction", settings, {}, model)); };
	// Two timed swaps overlap. After 12 frames, about 0.2 s, the timer of 0.1 s has run out but
	// must not undo the later swap. After 24 the second has run out too, and the body gets back
	// first, not stone.
	swap({ { "material", stone }, { "for_seconds", 0.1 } });
	swap({ { "material", white }, { "for_seconds", 0.3 } });
	// Neither is touched by a swap of the whole model: the label draws text, and the bar is 2D
	// while the material is for 3D.
	CHECK(!label->get("material_override").booleanize() && !bar->get("material").booleanize());
	play(12);
	CHECK_EQ(body->get("material_override"), Variant(white));
	play(12);
	CHECK_EQ(body->get("material_override"), Variant(first));

	swap({ { "material", white }, { "for_seconds", 0.1 } });
	// A swap without a time is meant to stay, so it cancels the timer still running from the swap
	// before.
	swap({ { "material", stone } });
	play(12);
	CHECK_EQ(body->get("material_override"), Variant(stone));
	// Putting back skips all the swaps in between and returns to the material from before the
	// first.
	swap({ { "mode", 1 } });
	CHECK_EQ(body->get("material_override"), Variant(first));

	// The model keeps processing while the tree is paused, so its timer must run out during the
	// pause as well.
	model->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	tree()->set_pause(true);
	swap({ { "material", white }, { "for_seconds", 0.1 } });
	play(12);
	CHECK_EQ(body->get("material_override"), Variant(first));
}

TEST("A shader is given the type it declares") {
	Reports reports;
	Node *sprite = in_tree(node("Sprite2D", "Sprite", { { "material", shaded(uniforms) } }));
	const auto held = [&](const char *name) {
		return sprite->get_indexed(vformat("material:shader_parameter/%s", name));
	};
	// Leaves a slow fade of f halfway, so the first row also shows that a new value replaces a
	// running fade.
	doing("TWSetShaderParameterAction", { { "shader_value", "f" }, { "value", 6 }, { "over_seconds", 1 } }, {}, sprite);
	play(30);
	const struct {
		const char *name;
		Variant given;
		Variant wanted;
		// Left empty, it means that nothing may be reported.
		const char *warning = "";
	} cases[] = {
		{ "f", 3, 3.0 },
		{ "i", -2.5, -3 },
		{ "b", 2, true },
		{ "v2", red, Variant(), "v2 holds Vector2, and the value given is a Color" },
		{ "v2", Vector3(1, 2, 3), Vector2(1, 2) },
		{ "v3", Color(red, 0.5), Vector3(1, 0, 0) },
		{ "v4", Color(red, 0.5), Vector4(1, 0, 0, 0.5) },
		{ "tint", Vector3(0, 0, 1), blue },
		{ "picture", 1, Variant(), "picture holds Object, and the value given is an int" },
		{ "nope", 1, Variant(), "the shader has no value called nope." },
	};
	// Values are turned into the declared type where that makes sense: -2.5 rounds to -3, a
	// Vector3 loses its z for a vec2, a Color loses its alpha for a vec3, and a Vector3 becomes a
	// Color with full alpha. Where it makes none, the value stays unset and a warning names both
	// types.
	for (const auto &each : cases) {
		doing("TWSetShaderParameterAction",
				{ { "shader_value", each.name }, { "value", each.given }, { "over_seconds", 0.05 } }, {}, sprite);
		// Six frames are 0.1 s, enough for the fade of 0.05 s to arrive.
		play(6);
		CHECK_EQ(held(each.name), each.wanted);
		// The type is compared as well as the value, since the int 3 given for f has to be held as
		// the float 3.0.
		CHECK_EQ(held(each.name).get_type(), each.wanted.get_type());
		const String told = reports.take();
		CHECK(*each.warning ? told.contains(each.warning) : told.is_empty());
	}
}

TEST("A picture scrolls round, a tint keeps the parts it isn't about, and the right particles start") {
	Node *belt = in_tree(mesh("Belt", resource("StandardMaterial3D", { { "uv1_offset", Vector3(0, 0, 3) } })));
	Node *scrolling = doing(
			"TWSetMaterialTextureAction", { { "property", 2 }, { "scroll_speed", Vector2(-0.25, 1.5) } }, {}, belt);
	play(60);
	// One second of scrolling gives (-0.25, 1.5), which wraps round to (0.75, 0.5), and the z of 3
	// is kept. One frame moves the picture by about 0.025, so the tolerance allows for a frame
	// more or less.
	CHECK(Vector3(at(belt, "surface_material_override/0:uv1_offset")).distance_to(Vector3(0.75, 0.5, 3)) < 0.03);
	// Scrolling has no end, so it never counts as finished.
	CHECK(!is_finished(scrolling));
	const Ref<Resource> picture = resource("PlaceholderTexture2D");
	doing("TWSetMaterialTextureAction", { { "albedo_texture", picture } }, {}, belt);
	CHECK_EQ(at(belt, "surface_material_override/0:albedo_texture"), Variant(picture));

	Node *ghost = in_tree(node("Sprite2D", "Ghost", { { "self_modulate", Color(red, 0.25) } }));
	doing("TWSetModulateAction", { { "property", 1 }, { "change", 1 }, { "color", blue } }, {}, ghost);
	// A change of colour keeps the alpha of 0.25, and the change of alpha after it keeps the
	// colour. The 1.7 is held to 1, which makes it plain blue.
	CHECK_EQ(ghost->get("self_modulate"), Variant(Color(blue, 0.25)));
	doing("TWSetModulateAction", { { "property", 1 }, { "change", 2 }, { "alpha", 1.7 } }, {}, ghost);
	CHECK_EQ(ghost->get("self_modulate"), Variant(blue));

	Node *fire = in_tree(node("Node", "Fire"));
	CPUParticles2D *nearer = in_tree(memnew(CPUParticles2D), fire);
	GPUParticles3D *deeper = in_tree(memnew(GPUParticles3D), nearer);
	doing("TWEmitParticlesAction", {}, {}, fire);
	doing("TWEmitParticlesAction", { { "restart", false } }, {}, fire);
	// Started from nearer, the action stops nearer itself and goes no deeper, so the particles
	// under it keep emitting.
	doing("TWEmitParticlesAction", { { "emitting", false } }, {}, nearer);
	CHECK(deeper->get("emitting"));
	CHECK(!nearer->get("emitting"));
}

TEST("A flicker stays within its bounds, and leaves things as they were") {
	Node *torch = in_tree(node("OmniLight3D", "Torch", { { "light_energy", 2 } }));
	Node *sign = in_tree(node("Sprite2D", "Sign"));
	Node *wavering = doing("TWFlickerAction", { { "property", 1 }, { "flicker", 1 } }, {}, torch);
	Node *blinking = doing("TWFlickerAction", { { "flicker", 1 } }, {}, sign);
	// Blinking is left to chance, so this runs for at least 30 frames and then for up to 30 more
	// until the sign is hidden. Ending on a hidden sign gives the stop below something to undo.
	for (int frame = 0; frame < 30 || (sign->get("visible") && frame < 60); frame++) {
		play();
		CHECK(double(torch->get("light_energy")) >= 1.3 && double(torch->get("light_energy")) < 2);
	}
	CHECK(!sign->get("visible"));
	// Stopping restores the exact energy of 2 and shows the sign again, wherever the flicker
	// happened to be.
	wavering->call("stop");
	blinking->call("stop");
	CHECK_EQ(torch->get("light_energy"), Variant(2.0));
	CHECK(sign->get("visible"));
}

TEST("Marks follow the ground in a ring, and none is laid across a jump") {
	Node *level = in_tree(node("Node3D", "Level"));
	const auto body = [&](const char *name, const Vector3 &size, const Vector3 &place) {
		Node *made = node("StaticBody3D", name, { { "position", place } });
		made->add_child(
				node("CollisionShape3D", "Shape", { { "shape", resource("BoxShape3D", { { "size", size } }) } }));
		return Object::cast_to<Node3D>(in_tree(made, level));
	};
	// The box is 1 high and centred at -0.5, which puts the top of the ground at 0.
	body("Ground", Vector3(100, 1, 100), Vector3(0, -0.5, 0));
	// The wheel is a body too, and its own shape lies between its centre and the ground. Marks
	// have to be laid on the ground and not on the wheel.
	Node3D *wheel = body("Wheel", Vector3(4, 0.2, 4), Vector3(0, 0.2, 0));
	doing("TWLeaveMarksAction", { { "marks_kept", 3 }, { "spacing", 0.25 }, { "width", 0.5 } }, {}, wheel);
	// Moves the wheel by one step per frame, so the size of a step decides whether it rolls or
	// jumps.
	const auto roll = [&](int frames, const Vector3 &step) {
		for (int i = 0; i < frames; i++) {
			wheel->set_position(wheel->get_position() + step);
			play();
		}
	};
	play(2);
	// Three steps of 0.1 pass the spacing of 0.25 once, which lays the first mark.
	roll(3, Vector3(0.1, 0, 0));
	// The marks are a sibling of the wheel, so they stay where they were laid when it moves on.
	const MultiMeshInstance3D *marks = Object::cast_to<MultiMeshInstance3D>(level->get_node_or_null("Marks Wheel"));
	REQUIRE(marks);
	CHECK_EQ(wheel->get_meta("tarnwick_marks"), Variant(marks));
	const Ref<MultiMesh> ring = marks->get_multimesh();
	// A leap of 3 in one frame, a lift off the ground and the landing all cover more than the
	// spacing, yet none may lay a mark, so the count stays at 1.
	roll(1, Vector3(3, 0, 0));
	roll(1, Vector3(0.3, 5, 0));
	roll(1, Vector3(0.3, -5, 0));
	CHECK_EQ(ring->get_visible_instance_count(), 1);
	// Rolling 0.9 further is enough for three more marks, four in all. Only 3 are kept, so the
	// newest takes the place of the oldest.
	roll(9, Vector3(0.1, 0, 0));
	CHECK_EQ(ring->get_visible_instance_count(), 3);
}
