/*
 * Colours 3D meshes or makes them glow, at once or over time. set_colour collects the meshes, asks
 * for materials of their own so that others sharing one keep their look, switches on what the
 * colour needs to be seen, and gathers the changes into one list. The list is handed over in a
 * single call, so all materials move at the same pace. An empty list means that no mesh had a
 * material to colour, and the reason is worked out only then.
 */
#include "fade_settings.hpp"
#include "mesh_materials.hpp"

#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>

using namespace godot;

enum { NO_MESH, NO_MESH_YET, NO_STANDARD_MATERIAL };

class TWSetMaterialColorAction : public FadingAction {
	TW_KIND(TWSetMaterialColorAction, TWMachineAction,
			"Colour a 3D mesh or make it glow, at once or over time: an enemy that flashes red, a button that lights up. Other meshes with the same material keep their look.")

	TW_ENUM(Property, ALBEDO_COLOR, EMISSION)

	NodePath node_path;
	Property property = ALBEDO_COLOR;
	Color color = Color(0.35, 1.0, 0.45);
	double emission_energy_multiplier = 1;
	bool include_children = true;

	String summary_default() const override {
		return vformat("Set %s's %s to %s%s", name_in_line(node_path), property_in_words(), said(color),
				over_seconds(duration));
	}

	TW_BOUND(static bool, can_colour, GeometryInstance3D *part) { return part && has_standard_material(part); }
	TW_BOUND(static TypedArray<GeometryInstance3D>, meshes_under, Node *node, bool children) {
		return meshes_in(node, children);
	}

	TW_WARNING(_warn_colour, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Set Material Color on {machine}: {node} has no 3D mesh to colour. Pick a MeshInstance3D, or a character with one under it, under Node. A 2D sprite is tinted with Set Modulate.",
			"Set Material Color on {machine}: {node} has no mesh to draw yet, so there is nothing to colour. Give it a Mesh first.",
			"Set Material Color on {machine}: {node} is not painted with a StandardMaterial3D, so it has no {property} to change. Give it one in the Inspector under Material Override. A ShaderMaterial is changed with Set Shader Parameter.",
		};
		// A number other than the first two gives the last message, which keeps the lookup inside
		// warnings[].
		report_warning(warnings, is_any_of(which, NO_MESH, NO_MESH_YET) ? which : int32_t(NO_STANDARD_MATERIAL), m,
				index, { { "node", node ? Variant(node) : Variant("the node") }, { "property", property_in_words() } });
	}

	const char *property_in_words() const { return property == EMISSION ? "Emission" : "Albedo Color"; }
};

// True only if each part is a MeshInstance3D without a mesh. One CSG shape is enough for false,
// since it draws without a Mesh of its own to set, and its material must be what is lacking. An
// empty list would give true, but set_colour has returned by then.
static bool none_has_a_mesh(const TypedArray<GeometryInstance3D> &parts) {
	for (int64_t i = 0; i < parts.size(); i++) {
		const MeshInstance3D *part = Object::cast_to<MeshInstance3D>(parts[i]);
		if (!part || part->get_mesh().is_valid()) {
			return false;
		}
	}
	return true;
}

static void set_colour(Work<TWSetMaterialColorAction> &work) {
	Node *node = work.node(work->node_path);
	const TypedArray<GeometryInstance3D> meshes = meshes_in(node, work->include_children);
	if (meshes.is_empty()) {
		return TW_GIVE_UP(work, _warn_colour, NO_MESH, node);
	}
	Node *first = Object::cast_to<Node>(meshes[0]);
	std::vector<PropertyChange> changes;
	// Neither a glow nor an alpha shows until the material is told to have one.
	for (const Ref<BaseMaterial3D> &material : own_materials_of(meshes)) {
		if (work->property == TWSetMaterialColorAction::EMISSION) {
			// The colour goes to black as emission comes on, so a fade to red climbs from no glow.
			// A material that already glows keeps its colour and fades from there.
			if (!material->get_feature(BaseMaterial3D::FEATURE_EMISSION)) {
				material->set_feature(BaseMaterial3D::FEATURE_EMISSION, true);
				material->set_emission(Color(0, 0, 0));
			}
			changes.push_back({ material, "emission", work->color });
			changes.push_back(
					{ material, "emission_energy_multiplier", std::fmax(work->emission_energy_multiplier, 0.0) });
		} else {
			// Only a material with transparency off is switched. One that uses alpha scissor, for
			// example, keeps its own way of treating an alpha of 0.5.
			if (work->color.a < 1 && material->get_transparency() == BaseMaterial3D::TRANSPARENCY_DISABLED) {
				material->set_transparency(BaseMaterial3D::TRANSPARENCY_ALPHA);
			}
			changes.push_back({ material, "albedo_color", work->color });
		}
	}
	if (changes.empty()) {
		return TW_GIVE_UP(work, _warn_colour, none_has_a_mesh(meshes) ? NO_MESH_YET : NO_STANDARD_MATERIAL, first);
	}
	change_together(work, changes, work->pace(), first);
}

// Enters meshes_in itself, which meshes_under only passes on to, so both give the same list.
static const NativeHelperEntry meshes_under_entry("set_material_color_meshes_under", helper_of<&meshes_in>);

TW_DESCRIBE(TWSetMaterialColorAction) {
	kind.enter<set_colour>();

	TW_SETTING(node_path,
			"The mesh, or a character with meshes under it. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(property,
			"Albedo Color is the colour it is painted in. Emission is the colour it glows in, also in the dark.");
	TW_SETTING(color, "The colour it becomes. A see-through Albedo Color makes the mesh see-through.");
	// The range ends at 16 but or_greater lets larger numbers in, and set_colour raises a negative
	// one to 0.
	TW_SETTING(emission_energy_multiplier, "How brightly it glows. 0 is not at all.")
			.range("0,16,0.01,or_greater,hide_slider")
			.shown_for<&self_type::property, EMISSION>();
	TW_SETTING(include_children, "Also change every mesh under the node.");
	TW_SETTING(duration, "Seconds the change takes. 0 changes it at once.").seconds();
	describe_fade(kind);
}
