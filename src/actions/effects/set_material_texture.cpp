/*
 * Paints 3D meshes with another picture, shifts it, or scrolls it while the state runs. For a
 * picture or a shift, start does the whole job and finishes in the same step. For a scroll it only
 * stores the materials in the run's Memory, and scroll then moves them on at each update. An empty
 * list there is what tells start that nothing is left to do.
 */
#include "mesh_materials.hpp"

#include "kind/kind.hpp"

#include <godot_cpp/classes/texture2d.hpp>

using namespace godot;

enum { NO_MESH, NO_STANDARD_MATERIAL };

class TWSetMaterialTextureAction : public ActionThatEnds {
	TW_KIND(TWSetMaterialTextureAction, TWMachineAction,
			"Change the picture on a 3D mesh, shift it, or scroll it for as long as the state runs: a screen that changes channel, a conveyor belt, a river. Other meshes with the same material keep their look.")

	static constexpr int64_t ALBEDO_TEXTURE = 0, UV1_OFFSET = 1, SCROLL = 2;

	NodePath node_path;
	int64_t property = ALBEDO_TEXTURE;
	Ref<Texture2D> albedo_texture;
	Vector2 uv1_offset;
	Vector2 scroll_speed = Vector2(0.5, 0);
	bool include_children = true;

	// Filled by start and read by scroll, so the meshes aren't searched again on each update. The
	// references keep the materials alive meanwhile.
	struct Memory {
		std::vector<Ref<BaseMaterial3D>> scrolled;
	};

	String summary_default() const override {
		const String node = name_in_line(node_path);
		if (property == SCROLL) {
			return vformat("Scroll %s's picture by %s a second", node, said(scroll_speed));
		}
		if (property == UV1_OFFSET) {
			return vformat("Set %s's UV1 Offset to %s", node, said(uv1_offset));
		}
		const String picture = albedo_texture.is_null() ? String("no picture") : text_of(albedo_texture);
		return vformat("Paint %s with %s", node, name_or(picture, "a picture"));
	}
	bool finishes_as_it_starts_default() const override { return property != SCROLL; }

	// A scroll moves the UV1 offset too, so it shares that name in the message.
	TW_WARNING(_warn_texture, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		report_warning(which == NO_MESH
						? "Set Material Texture on {machine}: {node} has no 3D mesh to paint. Pick a MeshInstance3D, or a character with one under it, under Node.{sprites}"
						: "Set Material Texture on {machine}: {node} is not painted with a StandardMaterial3D, so it has no {property} to change. Give it one in the Inspector under Material Override. A ShaderMaterial is changed with Set Shader Parameter.",
				m, index,
				{ { "node", node ? Variant(node) : Variant("the node") },
						{ "sprites",
								Object::cast_to<CanvasItem>(node)
										? " A 2D sprite's picture is changed with Set Texture."
										: "" },
						{ "property", property == ALBEDO_TEXTURE ? "Albedo Texture" : "UV1 Offset" } });
	}
};

static void start(Work<TWSetMaterialTextureAction> &work) {
	Node *node = work.node(work->node_path);
	const TypedArray<GeometryInstance3D> meshes = meshes_in(node, work->include_children);
	if (meshes.is_empty()) {
		return TW_GIVE_UP(work, _warn_texture, NO_MESH, node);
	}
	const std::vector<Ref<BaseMaterial3D>> materials = own_materials_of(meshes);
	if (materials.empty()) {
		return TW_GIVE_UP(work, _warn_texture, NO_STANDARD_MATERIAL, Object::cast_to<Node>(meshes[0]));
	}
	auto &scrolled = work.own().scrolled;
	for (const Ref<BaseMaterial3D> &material : materials) {
		if (work->property == TWSetMaterialTextureAction::SCROLL) {
			scrolled.push_back(material);
		} else if (work->property == TWSetMaterialTextureAction::UV1_OFFSET) {
			// The setting has only x and y, so the z that the material had is kept.
			material->set_uv1_offset(Vector3(work->uv1_offset.x, work->uv1_offset.y, material->get_uv1_offset().z));
		} else {
			// A null texture is passed on as it is and takes the picture away.
			material->set_texture(BaseMaterial3D::TEXTURE_ALBEDO, work->albedo_texture);
		}
	}
	// There is at least one material by now, so the list is empty only when property isn't SCROLL.
	if (scrolled.empty()) {
		work.finish();
	}
}

// The picture repeats, so the offset stays below 1, where it loses no precision however long it goes on.
static void scroll(Work<TWSetMaterialTextureAction> &work, double delta) {
	// Ends the run if property is no longer SCROLL, which leaves the offset where it has come to.
	if (work->property != TWSetMaterialTextureAction::SCROLL) {
		return work.finish();
	}
	// An infinite or NaN step would stay in the offset for good, so it counts as no movement. At a
	// speed of 0.5 and a delta of 0.016 the step is 0.008.
	const Vector2 step = finite_or_zero(work->scroll_speed * real_t(delta));
	for (const Ref<BaseMaterial3D> &material : work.own().scrolled) {
		// With that step, 0.996 goes to 1.004 and wraps to 0.004. Backwards, 0.002 goes to -0.006
		// and wraps to 0.994, as fposmod gives no negative result here.
		const Vector3 at = material->get_uv1_offset();
		material->set_uv1_offset(
				Vector3(Math::fposmod(at.x + step.x, real_t(1)), Math::fposmod(at.y + step.y, real_t(1)), at.z));
	}
}

TW_DESCRIBE(TWSetMaterialTextureAction) {
	kind.enter<start>();
	kind.update<scroll>();

	TW_SETTING(node_path,
			"The mesh, or a character with meshes under it. Leave empty for Self, the node this Machine works on.");
	// The order of the names gives the numbers 0, 1 and 2, which have to match ALBEDO_TEXTURE,
	// UV1_OFFSET and SCROLL.
	TW_SETTING(property, "Put on another picture, shift the picture to a place, or keep it moving.")
			.hint(PROPERTY_HINT_ENUM, "Albedo Texture,UV1 Offset,Scroll");
	TW_SETTING(albedo_texture, "The picture to paint it with. Empty takes the picture away.")
			.shown_for<&self_type::property, ALBEDO_TEXTURE>();
	TW_SETTING(uv1_offset, "How far the picture is shifted, where 1 is its whole width or height.")
			.shown_for<&self_type::property, UV1_OFFSET>();
	TW_SETTING(scroll_speed, "How far the picture moves in a second, where 1 is its whole width or height.")
			.shown_for<&self_type::property, SCROLL>();
	TW_SETTING(include_children, "Also change every mesh under the node.");

	BIND_CONSTANT(ALBEDO_TEXTURE);
	BIND_CONSTANT(SCROLL);
	BIND_CONSTANT(UV1_OFFSET);
}
