/*
 * Deals a hit to a target's hurt box directly, with no contact needed. The action only finds the
 * box and the attacker and checks the damage. What the hit then does to the health is up to the
 * box's own take_hit.
 */
#include "hurt_boxes.hpp"

#include "kind/kind.hpp"

using namespace godot;

// These are indexes into the warnings array of _warn_hurt, so both must keep the same order.
enum { NO_NODE, NO_HURT_BOX, NO_DAMAGE };

class TWHurtAction : public TWMachineAction {
	TW_KIND(TWHurtAction, TWMachineAction,
			"Take health off something with a Hurt Box, without anything touching it: poison, a long fall, a trap. It counts as any other hit does, with defence, knockback and a moment of safety after it.")

	NodePath target_path;
	double damage = 1;
	NodePath attacker_path;
	double knockback = 1;

	String summary_default() const override {
		return vformat("Hurt %s by %s%s", name_in_line(target_path), number(damage),
				attacker_path.is_empty() ? String() : vformat(", from %s", name_in_line(attacker_path)));
	}

	TW_WARNING(_warn_hurt, TWMachineBase *m, int32_t index, int32_t which, Node *target) {
		static constexpr Warning warnings[] = {
			"Hurt on {machine}: there is nothing here to hurt. Pick something with a Hurt Box under Target.",
			"Hurt on {machine}: {target} has no Hurt Box, so no health was taken. To add one under it, right-click it in the scene and pick Tarnwick > Give It > Health.",
			"Hurt on {machine}: Damage is {damage}, and a hit that does no harm is no hit, so nothing happened. Give Damage a number above 0.",
		};
		report_warning(warnings, which, m, index, { { "target", target }, { "damage", number(damage) } });
	}
};

static void hurt(Work<TWHurtAction> &work) {
	Node *target = work.node(work->target_path);
	Object *box = hurt_box_under(target);
	// A missing target gives no box either, so this one test covers both, and the warning tells
	// them apart by asking about the target first. Damage that is not a number also fails the
	// comparison.
	if (!box || !(work->damage > 0)) {
		return TW_WARN(work, _warn_hurt, !target ? NO_NODE : !box ? NO_HURT_BOX : NO_DAMAGE, target);
	}
	// An empty path means Self for the target but nobody for the attacker, so it must not reach
	// work.node, or the target could be taken for its own attacker.
	Node *attacker = work->attacker_path.is_empty() ? nullptr : work.node(work->attacker_path);
	box->call(TW_NAME("take_hit"), work->damage, attacker, work->knockback);
}

TW_DESCRIBE(TWHurtAction) {
	kind.does<hurt>();

	TW_SETTING(target_path,
			"What to hurt: a node with a Hurt Box under it. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(damage, "How much health to take off, before the target's defence. A hit takes 1 at least.")
			.range("0,1000,0.1,or_greater,hide_slider");
	TW_SETTING(attacker_path,
			"Who did it. The target is knocked back away from them, and they get the experience if it is beaten. Empty for nobody.");
	TW_SETTING(knockback, "How hard it is knocked back: 1 is a usual hit, 0 not at all, 2 twice as hard.")
			.range("0,10,0.01,or_greater,hide_slider");
}
