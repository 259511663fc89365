/*
 * Sets one uniform of the ShaderMaterial that draws a node, at once or over time. On entering,
 * set_parameter finds the material with surface_of, the uniform's type with type_of_uniform and a
 * value of that type with fitted, and gives up with a warning if one of them is missing. It then
 * gets the material to write to from own_resource and leaves the change to change_property. A
 * change over time also needs a starting value of the right type, which present_value supplies.
 */
#include "mesh_materials.hpp"

#include "base/cache.hpp"
#include "base/until_changed.hpp"
#include "kind/kind.hpp"
#include "toolbox/nodes/claims.hpp"
#include "toolbox/nodes/own_resource.hpp"
#include "toolbox/nodes/property_tween.hpp"

#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/shader.hpp>
#include <godot_cpp/classes/shader_material.hpp>

using namespace godot;

enum { NOT_PICKED, NO_SHADER, NO_UNIFORM, UNFIT_VALUE };

class TWSetShaderParameterAction : public TWMachineAction {
	TW_KIND(TWSetShaderParameterAction, TWMachineAction,
			"Set a value of the shader that draws a node, at once or over time: dissolve an enemy, fill a bar, ripple the water. Other nodes with the same material keep their look.")

	NodePath node_path;
	StringName shader_value;
	// May hold a value of another type than the uniform; fitted settles that against the shader
	// when the action runs.
	Variant value = 1.0;
	double over_seconds = 0;

	String summary_default() const override {
		return vformat("Shader %s%s = %s%s", name_or(shader_value), on_in_line(node_path), said(value),
				godot::over_seconds(over_seconds));
	}
	// Both parts are needed: a duration that reads 0 here but is not typed in does not count as
	// instant.
	bool finishes_as_it_starts_default() const override { return over_seconds <= 0 && is_typed_in("over_seconds"); }

	TW_BOUND(static Ref<ShaderMaterial>, material_of, Node *node);

	TW_WARNING(_warn_shader, TWMachineBase *m, int32_t index, int32_t which, Node *node, int64_t wanted) {
		static constexpr Warning warnings[] = {
			"Set Shader Parameter on {machine}: no shader value is picked, so nothing was set. Pick one from the list beside Shader Value.",
			"Set Shader Parameter on {machine}: {node} has no shader material, so there is no {name} to set. Give it a ShaderMaterial in the Inspector, under Material.",
			"Set Shader Parameter on {machine}: the shader has no value called {name}. Pick one from the list beside the box.",
			"Set Shader Parameter on {machine}: {name} holds {wanted}, and the value given is {given}, so it is not set. Give it the kind the shader holds.",
		};
		// The texts stand in the order of the enum, since the number is used as an index. A number
		// outside the first three becomes UNFIT_VALUE, which keeps the index inside the table.
		report_warning(warnings, is_any_of(which, NOT_PICKED, NO_SHADER, NO_UNIFORM) ? which : int32_t(UNFIT_VALUE), m,
				index,
				{ { "node", node ? Variant(node) : Variant("the node") }, { "name", shader_value },
						{ "wanted", UtilityFunctions::type_string(wanted) }, { "given", kind_in_words(value) } });
	}
};

// Also the one that it is drawn with for a while. The first surface stands for a whole mesh.
static PaintedSurface surface_of(Node *node) {
	GeometryInstance3D *geometry = as_class<GeometryInstance3D>(node);
	// Nodes that are neither 3D geometry nor canvas items get an empty surface, which
	// set_parameter reports as NO_SHADER once a name is picked.
	if (!geometry && !as_class<CanvasItem>(node)) {
		return PaintedSurface();
	}
	const StringName &property = material_property(node);
	Ref<Material> shown = node->get(property);
	// A ShaderMaterial in the node's own property wins over whatever the surfaces hold. A material
	// of another class does not end the search.
	if (as_class<ShaderMaterial>(shown.ptr())) {
		return { property, std::move(shown) };
	}
	if (!geometry) {
		return { property, value_underneath(node, property) };
	}
	// The front surface may carry a material of another class or none, so callers still have to
	// check for a ShaderMaterial.
	const std::vector<PaintedSurface> surfaces = surfaces_of(geometry);
	return surfaces.empty() ? PaintedSurface() : surfaces.front();
}

Ref<ShaderMaterial> TWSetShaderParameterAction::material_of(Node *node) {
	// Converting the reference casts it, so a material of another class comes back as null.
	return surface_of(node).material;
}

// NIL for one that the shader doesn't have.
static Variant::Type type_of_uniform(const Ref<Shader> &shader, const StringName &name) {
	// Listing the uniforms builds an array of dictionaries, so the types are kept under the shader
	// and looked up by name. They go stale with its "changed" signal.
	static UntilChanged<NameMap<Variant::Type>> known("changed");
	const auto &types = known.of(shader.ptr(), [&](NameMap<Variant::Type> &found) {
		const Array uniforms = shader->get_shader_uniform_list();
		for (int64_t i = 0; i < uniforms.size(); i++) {
			const Dictionary uniform = uniforms[i];
			found[uniform["name"]] = Variant::Type(int64_t(uniform["type"]));
		}
	});
	const Variant::Type *type = types.getptr(name);
	return type ? *type : Variant::NIL;
}

// A material keeps whatever it is given, and the shader makes nonsense of the wrong type. Nil for what doesn't fit.
static Variant fitted(const Variant &value, Variant::Type wanted) {
	const auto is_any_vector = [](Variant::Type type) {
		return is_any_of(type, Variant::VECTOR2, Variant::VECTOR3, Variant::VECTOR4);
	};
	// The order of the checks matters: an exact match returns first, which also ends the recursion
	// further down.
	const Variant::Type given = value.get_type();
	if (given == wanted) {
		return value;
	}
	// Whole numbers go through to_whole, not through type_convert like the other numbers.
	if (is_number(value) && wanted == Variant::INT) {
		return to_whole(value);
	}
	// Vectors may differ in length: (1, 2, 3) loses its last part as a VECTOR2 and gains a 0 as a
	// VECTOR4.
	if ((is_number(value) && is_any_of(wanted, Variant::BOOL, Variant::FLOAT)) ||
			(is_any_vector(given) && is_any_vector(wanted))) {
		return UtilityFunctions::type_convert(value, wanted);
	}
	if (given == Variant::COLOR && is_any_of(wanted, Variant::VECTOR3, Variant::VECTOR4)) {
		const Color colour = value;
		// Passing through Vector4 lets the vector rules above do the rest: Color(1, 0.5, 0, 0.8)
		// becomes (1, 0.5, 0) for a VECTOR3 and keeps 0.8 for a VECTOR4.
		return fitted(Vector4(colour.r, colour.g, colour.b, colour.a), wanted);
	}
	if (wanted == Variant::COLOR && is_any_of(given, Variant::VECTOR3, Variant::VECTOR4)) {
		const Vector4 parts = fitted(value, Variant::VECTOR4);
		// A VECTOR3 widened to four parts has a w of 0, which would make the colour invisible, so
		// its alpha is set to 1 instead: (1, 0.5, 0) becomes Color(1, 0.5, 0, 1).
		return Color(parts.x, parts.y, parts.z, given == Variant::VECTOR4 ? parts.w : 1);
	}
	return Variant();
}

// One that was never set reads as nothing, though the shader draws with its default.
static Variant present_value(const Ref<ShaderMaterial> &material, const StringName &name, Variant::Type type) {
	Variant now = material->get_shader_parameter(name);
	if (holds_nothing(now)) {
		now = RenderingServer::get_singleton()->shader_get_parameter_default(material->get_shader()->get_rid(), name);
	}
	// The stored value need not have the uniform's type, because the material takes whatever it is
	// given. The start of a tween has to match its goal.
	now = fitted(now, type);
	// With no usable value and no usable default, the change starts from a zero of the type, such
	// as 0.0 for a float.
	return holds_nothing(now) ? UtilityFunctions::type_convert(0, type) : now;
}

static void set_parameter(Work<TWSetShaderParameterAction> &work) {
	Node *node = work.node(work->node_path);
	const PaintedSurface surface = surface_of(node);
	const ShaderMaterial *used = as_class<ShaderMaterial>(surface.material.ptr());
	const Ref<Shader> shader = used ? used->get_shader() : Ref<Shader>();
	const StringName name = work->shader_value;
	// The name is checked first, so an unpicked value is reported as such even when the node has
	// no shader either.
	if (is_empty(name) || shader.is_null()) {
		return TW_GIVE_UP(work, _warn_shader, is_empty(name) ? NOT_PICKED : NO_SHADER, node);
	}
	const Variant::Type wanted = type_of_uniform(shader, name);
	const Variant goal = fitted(work->value, wanted);
	// An unknown uniform has the type NIL and leaves goal empty as well, so wanted tells the two
	// warnings apart.
	if (holds_nothing(goal)) {
		return TW_GIVE_UP(work, _warn_shader, wanted == Variant::NIL ? NO_UNIFORM : UNFIT_VALUE, node, wanted);
	}
	// Asked for after the last check, so giving up leaves the node with the material it had.
	const Ref<Resource> own =
			own_resource(node, surface.property, surface.material, TW_NAME("tarnwick_own_shader_copy"));
	ShaderMaterial *material = as_class<ShaderMaterial>(own.ptr());
	// There is nothing between one picture or list and another.
	const Pace pace = { wanted <= Variant::COLOR ? work->over_seconds : 0 };
	// An unset parameter reads as nil, which gives a tween nothing to start from, so the present
	// value is written out first. Textures and arrays come after COLOR in Variant's order of
	// types, have a pace of 0 and skip this.
	if (pace.seconds > 0) {
		material->set_shader_parameter(name, present_value(material, name, wanted));
	}
	// A ShaderMaterial shows its uniforms as properties with this prefix, so "dissolve" becomes
	// "shader_parameter/dissolve". The joined names are kept for later runs.
	static Cache<StringName, StringName> properties;
	const StringName property = properties.get(name, [](const String &text) { return "shader_parameter/" + text; });
	// When the paced change is not taken on, the goal is applied with a default Pace, so the
	// action still has its effect.
	if (!change_property(work, material, property, goal, pace, work.machine)) {
		change_property(work, material, property, goal, Pace(), work.machine);
	}
}

static const NativeHelperEntry material_of_entry(
		"set_shader_value_material_of", helper_of<&TWSetShaderParameterAction::material_of>);

TW_DESCRIBE(TWSetShaderParameterAction) {
	kind.script("set_shader_value");
	kind.enter<set_parameter>();

	TW_SETTING(node_path, "The node with the ShaderMaterial. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(shader_value, "The value to set: the name of one of the shader's uniforms.");
	TW_SETTING(value, "What it becomes. Numbers of any kind stand for each other, and so do colours and vectors.")
			.declared(Variant::FLOAT);
	TW_SETTING(over_seconds, "Seconds the change takes. 0 changes it at once, as a picture always does.").seconds();
}
