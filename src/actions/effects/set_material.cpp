/*
 * Swaps the material that meshes and 2D nodes are drawn with, for good or for some seconds, or
 * gives back the earlier one. set_material gathers the parts to change, then either runs put_back
 * on each or swaps those that the material fits. The two modes meet in metadata on each part: the
 * first swap for good stores the old material there, and Put Back reads and clears it. The action
 * is over after one pass and doesn't wait for the seconds to go by.
 */
#include "mesh_materials.hpp"

#include "kind/kind.hpp"
#include "toolbox/nodes/claims.hpp"
#include "toolbox/nodes/class_search.hpp"
#include "toolbox/nodes/in_seconds.hpp"

#include <godot_cpp/classes/shader.hpp>
#include <godot_cpp/classes/shader_material.hpp>

using namespace godot;

enum { NOTHING_DRAWN, NO_MATERIAL, OTHER_SIDE };

class TWSetMaterialAction : public ActionThatEnds {
	TW_KIND(TWSetMaterialAction, TWMachineAction,
			"Draw something with another material, for good or for a moment, or give it back the one it had: a white flash on a hit, a statue turned to stone, a ghostly look.")

	TW_ENUM(Mode, SET, PUT_BACK)

	NodePath node_path;
	Mode mode = SET;
	Ref<Material> material;
	bool include_children = true;
	double for_seconds = 0;

	String summary_default() const override {
		const String node = name_in_line(node_path);
		const String children = include_children ? " and all under it" : "";
		// Put Back ignores the material and the seconds, so the line leaves them out.
		if (mode == PUT_BACK) {
			return vformat("Put back %s's material%s", node, children);
		}
		return vformat("Draw %s%s with %s%s", node, children, look_in_words(),
				for_seconds > 0 ? vformat(" for %s s", number(for_seconds)) : String());
	}

	// A material is made for 2D or for 3D, but for a ShaderMaterial that has no shader yet.
	TW_BOUND(static bool, fits, Node *part, const Ref<Material> &look);
	TW_BOUND(static TypedArray<Node>, drawn_under, Node *node, bool children);

	TW_WARNING(
			_warn_material, TWMachineBase *m, int32_t index, int32_t which, Node *node, Node *part, bool look_is_3d) {
		static constexpr Warning warnings[] = {
			"Set Material on {machine}: {node} has nothing drawn to {change}. Pick a mesh, a sprite or a character with some under it under Node.",
			"Set Material on {machine}: no material is picked, so nothing was swapped. Pick one beside Material, or use Put Back to give back the one it had.",
			"Set Material on {machine}: {look} is a material for {look_side}, and {part} is drawn in {part_side}, so nothing was swapped. Pick a {fitting}.",
		};
		const bool is_flat = Object::cast_to<CanvasItem>(part);
		// Any other number falls back to the last message, so warnings[] isn't read out of bounds.
		// In the first two cases part is null, and only the last message uses what is worked out
		// from it.
		report_warning(warnings, is_any_of(which, NOTHING_DRAWN, NO_MATERIAL) ? which : int32_t(OTHER_SIDE), m, index,
				{ { "node", node ? Variant(node) : Variant("the node") },
						{ "change", mode == PUT_BACK ? "put back" : "swap the look of" }, { "look", look_in_words() },
						{ "look_side", look_is_3d ? "3D" : "2D" }, { "part", part },
						{ "part_side", is_flat ? "2D" : "3D" },
						{ "fitting",
								is_flat ? "ShaderMaterial or CanvasItemMaterial"
										: "StandardMaterial3D or ShaderMaterial" } });
	}

	String look_in_words() const {
		const String name = text_of(material);
		return material.is_null() ? not_picked() : name.is_empty() ? material->get_class() : name;
	}
};

static bool is_for_3d(const Ref<Material> &look) {
	if (const ShaderMaterial *shaded = Object::cast_to<ShaderMaterial>(look.ptr())) {
		// A shader can be written for either side, so its mode decides. Without a shader the
		// answer is false, which fits() has to allow for by itself.
		return shaded->get_shader().is_valid() && shaded->get_shader()->get_mode() == Shader::MODE_SPATIAL;
	}
	return Object::cast_to<BaseMaterial3D>(look.ptr());
}

bool TWSetMaterialAction::fits(Node *part, const Ref<Material> &look) {
	const ShaderMaterial *shaded = Object::cast_to<ShaderMaterial>(look.ptr());
	// Both sides of the comparison are yes or no: a canvas shader on a sprite compares false with
	// false and fits, while a CanvasItemMaterial on a mesh compares false with true and doesn't.
	return (shaded && shaded->get_shader().is_null()) ||
			is_for_3d(look) == bool(Object::cast_to<GeometryInstance3D>(part));
}

TypedArray<Node> TWSetMaterialAction::drawn_under(Node *node, bool children) {
	TypedArray<Node> parts;
	// Whatever draws counts when it is the one that was picked.
	if (Object::cast_to<GeometryInstance3D>(node) || Object::cast_to<CanvasItem>(node)) {
		parts.push_back(node);
	}
	if (node && children) {
		const Array meshes = meshes_in(node, true);
		for (int64_t i = 0; i < meshes.size(); i++) {
			// The picked node was added above, so a mesh with one mesh under it gives two parts
			// and not three.
			if (object_in(meshes[i]) != node) {
				parts.push_back(meshes[i]);
			}
		}
		parts.append_array(all_below(node, "CanvasItem"));
	}
	return parts;
}

// A part keeps the material it had before its first swap for good, in a list since that may be none.
static const StringName &before() {
	return TW_NAME("tarnwick_material_before");
}

static void put_back(Object *part) {
	const StringName &property = material_property(part);
	// Without a stored list the value underneath is wrapped in one, so both cases go on alike.
	const Array kept =
			part->has_meta(before()) ? Array(part->get_meta(before())) : Array::make(value_underneath(part, property));
	// Cleared so that the next swap for good stores a fresh original.
	part->remove_meta(before());
	// This also ends what was for some seconds.
	change_for_good(part, property, kept.is_empty() ? Variant() : kept[0]);
}

static void set_material(Work<TWSetMaterialAction> &work) {
	Node *node = work.node(work->node_path);
	const TypedArray<Node> parts = TWSetMaterialAction::drawn_under(node, work->include_children);
	if (parts.is_empty()) {
		return TW_WARN(work, _warn_material, NOTHING_DRAWN, node, nullptr);
	}
	if (work->mode == TWSetMaterialAction::PUT_BACK) {
		for (const Variant &part : parts) {
			put_back(object_in(part));
		}
		return;
	}
	const Ref<Material> look = work->material;
	if (look.is_null()) {
		return TW_WARN(work, _warn_material, NO_MATERIAL, node, nullptr);
	}
	bool fits_any = false;
	// Without a tree there is nothing to count the seconds by, so the old material is stored as
	// for a lasting swap.
	const bool for_good = work->for_seconds <= 0 || !work.tree();
	for (const Variant &entry : parts) {
		Node *part = as_node(entry);
		if (!TWSetMaterialAction::fits(part, look)) {
			continue;
		}
		const StringName &property = material_property(part);
		// Only the first swap for good stores anything, and it must do so before change_for
		// writes. A stone statue that turned to gold and then to glass is put back to stone.
		if (for_good && !part->has_meta(before())) {
			part->set_meta(before(), Array::make(value_underneath(part, property)));
		}
		change_for(work->for_seconds, work.machine, part, property, look);
		fits_any = true;
	}
	// Parts of the other side are skipped in silence as long as one fits, so a 3D model with a
	// Label in it gives no warning.
	if (!fits_any) {
		TW_WARN(work, _warn_material, OTHER_SIDE, node, as_node(parts[0]), is_for_3d(look));
	}
}

static const NativeHelperEntry fits_entry("set_material_fits", helper_of<&TWSetMaterialAction::fits>);
static const NativeHelperEntry drawn_under_entry(
		"set_material_drawn_under", helper_of<&TWSetMaterialAction::drawn_under>);

TW_DESCRIBE(TWSetMaterialAction) {
	// does_once needs no finish from set_material, whichever way it returns.
	kind.does_once<set_material>();

	TW_SETTING(node_path,
			"The mesh, sprite or character to change. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(mode, "Set draws it with the material below. Put Back gives it the one it had before the first swap.");
	TW_SETTING(material,
			"The material to draw it with. A 3D material goes on meshes only, a 2D one on 2D nodes and controls only.")
			.hidden_for<&self_type::mode, PUT_BACK>();
	TW_SETTING(
			include_children, "Also change everything that is drawn under the node, such as all the parts of a model.");
	TW_SETTING(for_seconds,
			"Put the old material back after this many seconds, also when the state was left by then. 0 keeps the new one.")
			.seconds()
			.hidden_for<&self_type::mode, PUT_BACK>();
}
