/*
 * Works out a goal scale once and leaves the gliding to the shared code. On entry, start looks up
 * the node, turns away what can't be scaled, reads the scale to begin from and settles the goal.
 * It then passes both ends to begin_glide, and glide_on is what runs on the updates after that.
 * All refusals come before the node is changed, and each picks its sentence in _warn_scale by
 * index.
 */
#include "glide.hpp"

using namespace godot;

// Indexes into the warnings of _warn_scale, so a new case needs its sentence at the same place in
// that table.
enum { NO_NODE, KEEPS_ITS_SIZE, BY_ZERO };

class TWScaleToAction : public GlidingAction {
	TW_KIND(TWScaleToAction, TWMachineAction,
			"Grow or shrink a node to a size over time, then finish. It suits a pickup that swells as it appears, an enemy that shrinks away as it dies, a character squashed flat as it lands, or a button that grows under the pointer. Works on a 2D node, a 3D one and a Control. The size is the node's own Scale, as the Inspector shows it. 1 is the size it was made at, 2 twice that, and 0.5 half. A Control whose pivot has not been moved grows about its middle rather than its top left corner.")

	Variant to = Vector3(1, 1, 1);

	String summary_default() const override {
		const char *by = the_other_way ? "down by" : "by";
		return vformat(
				"Scale%s %s %s%s", node_in_line(node_path), relative ? by : "to", said(to), over_seconds(duration));
	}

	TW_WARNING(_warn_scale, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Scale To on {machine}: {why}. Pick a 2D node, a 3D node or a Control under Node.",
			"Scale To on {machine}: {node} is a {class}, which Godot's physics keeps at its own size, so its scale cannot change. Scale the picture under it instead.",
			"Scale To on {machine}: The Other Way divides by To, and {to} has a 0 in it, which nothing can be divided by. Put 1 where it should stay the same.",
		};
		report_warning(warnings, which, m, index,
				{ { "class", node ? node->get_class() : String() },
						{ "why", lacking_node_words(node, "no scale", "scale") }, { "node", node },
						{ "to", said(to) } });
	}
};

// True when a part is 0 or within Godot's small tolerance of it, so (2, 0) counts and (2, 0.5)
// doesn't. The z is skipped for a 2D scale, which has no third part of its own.
static bool has_a_zero(const Variant &scale) {
	const Vector3 parts = as_vector3(scale);
	return Math::is_zero_approx(parts.x) || Math::is_zero_approx(parts.y) ||
			(!is_vector2(scale) && Math::is_zero_approx(parts.z));
}

static void start(Work<TWScaleToAction> &work) {
	Node *node = work.node(work->node_path);
	if (!has_a_place(node)) {
		return TW_GIVE_UP(work, _warn_scale, NO_NODE, node);
	}
	if (keeps_its_size(node)) {
		return TW_GIVE_UP(work, _warn_scale, KEEPS_ITS_SIZE, node);
	}
	const Variant from = lasting_value(node, TW_NAME("scale"));
	Variant goal = as_scale_for(node, work->to);
	if (work->relative) {
		// Tested after as_scale_for, so that it sees the very numbers that would divide.
		// Multiplying needs no such test: a 0 there is a fair goal that shrinks the node away.
		if (work->the_other_way && has_a_zero(goal)) {
			return TW_GIVE_UP(work, _warn_scale, BY_ZERO, node);
		}
		// Worked out part by part from the scale at the start. From (2, 2) with a To of (2, 2),
		// multiplying gives (4, 4) and dividing gives (1, 1). Without Relative the goal stays To
		// itself.
		goal = worked_out(from, work->the_other_way ? Variant::OP_DIVIDE : Variant::OP_MULTIPLY, goal);
	}
	centre_control_pivot(node);
	begin_glide(work, node, { TW_NAME("scale"), from, goal, work->smooth });
}

TW_DESCRIBE(TWScaleToAction) {
	kind.enter<start>();
	kind.update<glide_on>();

	TW_SETTING(node_path, "Node to scale. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(to,
			"The scale to end at, with two numbers in a 2D game and three in a 3D one, one for each direction. A single number scales it the same way in every direction.")
			.vector(Vector2(1, 1));
	TW_SETTING(relative,
			"Treat the scale above as a multiple of the size the node starts at, so 2 doubles it and 0.5 halves it.");
	TW_SETTING(the_other_way,
			"Only with Relative. Divide by it, so a node that was doubled comes back to the size it was.")
			.shown_for<&self_type::relative, true>();
	TW_SETTING(duration, "Seconds the change takes. Zero changes it at once.").seconds();
	TW_SETTING(smooth, "Ease in and out. Off keeps a steady speed.");
}
