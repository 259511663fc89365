/*
 * Switches the emission of one particles node on or off in a single step. emit resolves the path,
 * looks for a node of one of the four particles classes, and then either warns or sets it going by
 * name. The settings are only read, so this action keeps nothing of its own between runs.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/class_search.hpp"

using namespace godot;

enum { NONE_FOUND, NO_PARTICLES };

class TWEmitParticlesAction : public TWMachineAction {
	TW_KIND(TWEmitParticlesAction, TWMachineAction,
			"Start or stop particles, 2D or 3D: a puff of dust on landing, sparks on a hit, smoke while a fire burns.")

	NodePath particles_path;
	bool emitting = true;
	bool restart = true;

	String summary_default() const override {
		return vformat(emitting ? "Start %s" : "Stop %s", name_in_line(particles_path, "the particles"));
	}

	TW_WARNING(_warn_emit, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		if (which == NONE_FOUND) {
			const Node *target = m ? worked_on_by(m) : nullptr;
			report_warning(
					"Emit Particles on {machine}: there is no particles node on {node} or under it. Add a GPUParticles2D, CPUParticles2D or a 3D one, or pick it under Particles.",
					m, index, { { "node", target ? Variant(target) : Variant("the node") } });
		} else {
			report_warning(
					"Emit Particles on {machine}: {node} is not a particles node, so nothing was emitted. Pick a GPUParticles or CPUParticles node under Particles.",
					m, index, { { "node", node ? Variant(node) : Variant("the node picked") } });
		}
	}
};

static void emit(Work<TWEmitParticlesAction> &work) {
	const bool is_picked = !work->particles_path.is_empty();
	Node *node = work.node(work->particles_path);
	// They have no base in common.
	Node *particles =
			self_or_first_below(node, { "GPUParticles3D", "CPUParticles3D", "GPUParticles2D", "CPUParticles2D" });
	// A picked node must itself be one of the particles classes: a path to a plain Node3D with
	// sparks under it warns rather than use the sparks. With an empty path a match further down is
	// accepted.
	if (!particles || (is_picked && particles != node)) {
		return TW_WARN(work, _warn_emit, is_picked ? NO_PARTICLES : NONE_FOUND, is_picked ? node : nullptr);
	}
	// Restarting clears the particles in the air, so it is left out when stopping, where they are
	// to live out their time.
	if (work->emitting && work->restart) {
		particles->call(TW_NAME("restart"));
	}
	particles->set(TW_NAME("emitting"), work->emitting);
}

TW_DESCRIBE(TWEmitParticlesAction) {
	kind.does_once<emit>();

	TW_SETTING(particles_path, "The particles node. Leave empty for Self, or the first particles node under it.");
	TW_SETTING(emitting, "On starts the particles, off stops them. Those in the air live out their time.");
	TW_SETTING(restart,
			"Start from the beginning, even if they are going already. A one-shot burst needs this to fire again.");
}
