/*
 * Draws a trail as quads in a MultiMesh that is used as a ring. On each update follow looks for
 * the ground under the part, and once that point is far enough from the last one, lay_mark puts a
 * quad between the two. The marks node is found again through metadata on the part and keeps the
 * next slot itself, so a trail carries on when the state is entered again. Memory holds only the
 * last point, which begin_trail forgets so that separate stretches are not joined.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/add_child.hpp"
#include "toolbox/nodes/marks.hpp"
#include "toolbox/physics/casting.hpp"

#include <godot_cpp/classes/multi_mesh.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>
#include <godot_cpp/classes/quad_mesh.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>

using namespace godot;

enum { NO_NODE, NOT_3D };

class TWLeaveMarksAction : public PhysicsAction {
	TW_KIND(TWLeaveMarksAction, TWMachineAction,
			"Lay a trail of marks on the ground under a 3D node for as long as the state runs: skid marks behind a wheel, the track of a sledge, a snail's slime.")

	NodePath node_path;
	double width = 0.25;
	Color colour = Color(0.08, 0.07, 0.06, 0.55);
	int64_t marks_kept = 400;
	double spacing = 0.3;
	int64_t ground_layers = 1;

	struct Memory {
		// Where the last mark ends.
		std::optional<Vector3> last;
	};

	String summary_default() const override { return vformat("Leave marks under %s", name_in_line(node_path)); }

	TW_WARNING(_warn_marks, TWMachineBase *m, int32_t index, int32_t which, Node *part) {
		static constexpr Warning warnings[] = {
			"Leave Marks on {machine}: there is no {name} to leave marks from, so none are laid. Pick the part that touches the ground under Node.",
			"Leave Marks on {machine}: {part} is not a 3D node, so there is no ground under it to mark. Leave Marks works in 3D.",
		};
		// A missing node is named by the end of its path: Car/Wheel gives Wheel. An empty path has
		// no names, so there is no last one to ask for.
		const int64_t names = node_path.get_name_count();
		report_warning(warnings[which == NO_NODE ? NO_NODE : NOT_3D], m, index,
				{ { "name", names > 0 ? node_path.get_name(names - 1) : StringName("node") }, { "part", part } });
	}
};

// Empty where there is none.
static Dictionary ground_under(Node3D &part, int64_t layers) {
	// The ray runs from half a metre above the part to 2.5 metres below it, so ground slightly
	// above its origin is still met. Anything further down counts as no ground.
	const Vector3 from = part.get_global_position() + Vector3(0, 0.5, 0);
	return first_met(part, from, from - Vector3(0, 3, 0), uint32_t(layers), bodies_around(part));
}

static MultiMeshInstance3D *new_marks(const Node *part) {
	Ref<QuadMesh> quad;
	quad.instantiate();
	quad->set_orientation(PlaneMesh::FACE_Y);
	Ref<MultiMesh> ring;
	ring.instantiate();
	// The format can only be set while the instance count is 0, so this comes before add_mark
	// makes room.
	ring->set_transform_format(MultiMesh::TRANSFORM_3D);
	ring->set_mesh(quad);
	Ref<StandardMaterial3D> paint;
	paint.instantiate();
	paint->set_transparency(BaseMaterial3D::TRANSPARENCY_ALPHA);
	paint->set_cull_mode(BaseMaterial3D::CULL_DISABLED);

	MultiMeshInstance3D *marks = memnew(MultiMeshInstance3D);
	marks->set_name("Marks " + String(part->get_name()));
	// The marks are placed in world space, so the transform of the parent must not be added.
	marks->set_as_top_level(true);
	marks->set_cast_shadows_setting(GeometryInstance3D::SHADOW_CASTING_SETTING_OFF);
	marks->set_multimesh(ring);
	marks->set_material_override(paint);
	return marks;
}

// Null until it has laid one. A duplicate of the part lays a trail of its own.
static MultiMeshInstance3D *marks_of(const Node *part) {
	MultiMeshInstance3D *marks =
			Object::cast_to<MultiMeshInstance3D>(object_in(part->get_meta(TW_NAME("tarnwick_marks"), false)));
	return marks && is_marked_for(part, marks, TW_NAME("tarnwick_marks")) && marks->get_multimesh().is_valid()
			? marks
			: nullptr;
}

// A quad from one point of the ground to the next, a little longer so that a bend shows no gap, and a little above it.
static Transform3D mark_between(const Vector3 &from, const Vector3 &to, const Vector3 &normal, real_t width) {
	// From (0, 0, 0) to (0, 0, 0.3) on level ground with width 0.25, side is (1, 0, 0), up is (0,
	// 1, 0) and the length is 0.35, centred at (0, 0.03, 0.15). Working up out again from the
	// other two keeps the axes square when the normal is not.
	const Vector3 forward = from.direction_to(to);
	const Vector3 side = normal.cross(forward).normalized();
	const Vector3 up = forward.cross(side).normalized();
	const real_t length = from.distance_to(to) + width * real_t(0.2);
	return Transform3D(Basis(side * width, up, forward * length), (from + to) / 2 + up * real_t(0.03));
}

// Once the ring is full, in place of the oldest.
static void add_mark(MultiMeshInstance3D *marks, const TWLeaveMarksAction &action, const Transform3D &mark) {
	// The room for all of them is taken at once.
	constexpr int64_t most = 1 << 20;
	const int32_t size = int32_t(CLAMP(action.marks_kept, int64_t(1), most));
	const Ref<MultiMesh> ring = marks->get_multimesh();
	int32_t next = int32_t(CLAMP(whole_part(marks->get_meta(TW_NAME("next"), 0)), int64_t(0), int64_t(size - 1)));
	// A new ring has no instances yet and gets its room here. Another number of marks to keep
	// comes through here too, and wipes the trail.
	if (ring->get_instance_count() != size) {
		ring->set_visible_instance_count(0);
		ring->set_instance_count(size);
		next = 0;
	}
	ring->set_instance_transform(next, mark);
	// With 400 kept, the 400th mark goes to slot 399 and next becomes 0. The 401st then overwrites
	// slot 0, while the visible count stays at 400.
	ring->set_visible_instance_count(MIN(MAX(ring->get_visible_instance_count(), 0) + 1, size));
	marks->set_meta(TW_NAME("next"), (next + 1) % size);
	const Ref<StandardMaterial3D> paint = marks->get_material_override();
	if (paint.is_valid() && paint->get_albedo() != action.colour) {
		paint->set_albedo(action.colour);
	}
}

static void lay_mark(Work<TWLeaveMarksAction> &work, Node *part, const Transform3D &mark) {
	if (MultiMeshInstance3D *marks = marks_of(part)) {
		return add_mark(marks, *work, mark);
	}
	// They stay in the scene when whatever left them has gone.
	Node *home = part->get_tree()->get_current_scene();
	home = home ? home : work.machine->get_owner();
	home = home ? home : part->get_parent();
	MultiMeshInstance3D *marks = new_marks(part);
	// marks_of needs both of these to find the node at the next mark.
	name_on(part, TW_NAME("tarnwick_marks"), marks);
	mark_for(part, marks, TW_NAME("tarnwick_marks"));
	add_mark(marks, *work, mark);
	add_child_safely(work.machine, home, marks, [](Node *) {});
}

static void begin_trail(Work<TWLeaveMarksAction> &work) {
	work.own().last.reset();
}

static void follow(Work<TWLeaveMarksAction> &work, double) {
	Node *node = work.node(work->node_path);
	Node3D *part = Object::cast_to<Node3D>(node);
	if (!part) {
		return TW_WARN(work, _warn_marks, node ? NOT_3D : NO_NODE, node);
	}
	const Dictionary ground = ground_under(*part, work->ground_layers);
	// Over a gap or in the air the last point is dropped, so no mark spans the jump after landing.
	if (ground.is_empty()) {
		return begin_trail(work);
	}
	const Vector3 point = ground[TW_NAME("position")];
	std::optional<Vector3> &last = work.own().last;
	if (!last) {
		last = point;
		return;
	}
	const Vector3 from = *last;
	const double way = from.distance_to(point);
	// The lower limit keeps a spacing of 0 from laying marks while the part stands still.
	const double spacing = std::fmax(work->spacing, 0.01);
	// The last point stays where it is, so short moves add up: with spacing 0.3 and steps of 0.11,
	// the third step lays a mark over 0.33 metres.
	if (way < spacing) {
		return;
	}
	// Moved on before the check below, so that after a leap of more than 2.4 metres at spacing 0.3
	// the trail goes on from the new place.
	last = point;
	// What has come further than that was put there, and draws no streak.
	if (way <= 8 * spacing) {
		lay_mark(work, part, mark_between(from, point, ground[TW_NAME("normal")], real_t(work->width)));
	}
}

TW_DESCRIBE(TWLeaveMarksAction) {
	kind.does_once<begin_trail>();
	kind.update<follow>();

	TW_SETTING(node_path,
			"The part that touches the ground, such as a wheel. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(width, "How wide the trail is, in metres.").amount();
	TW_SETTING(colour, "The colour of all this node's marks. The ground shows through as far as it is see-through.");
	TW_SETTING(marks_kept, "How many marks there are at most. After that each new one takes the place of the oldest.")
			.range("1,2000,1,or_greater,hide_slider");
	TW_SETTING(spacing,
			"How far it moves from one mark to the next, in metres. Less follows bends more closely, but uses the marks up sooner.")
			.amount();
	TW_SETTING(ground_layers, "The collision layers that count as ground.").hint(PROPERTY_HINT_LAYERS_3D_PHYSICS);
}
