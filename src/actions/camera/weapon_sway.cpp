/*
 * Adds a lagging offset to a held node's position, driven by how its parent turns between updates.
 * Entering the state claims the offset and notes the parent's basis, each update turns the change
 * of basis into a push and lets the offset decay, and leaving ends the claim. The last basis is
 * kept beside the held node, while the action's memory keeps its claim and so can tell when the
 * path names another node.
 */
#include "base/beside.hpp"
#include "kind/kind.hpp"
#include "toolbox/nodes/claims.hpp"

using namespace godot;

enum { NO_NODE, NO_HOLDER };

class TWWeaponSwayAction : public TWMachineAction {
	TW_KIND(TWWeaponSwayAction, TWMachineAction,
			"Let something held in front of the camera lag behind as the view turns, and drift back when it stops. A gun then swings a little the other way as the player looks around, so it feels held in the hand. It follows the turning itself, so the mouse, a stick and a recoil kick all sway it the same way. 3D only. Put it in the state the player looks around in, once for each thing held. It moves the thing on top of wherever it is, so an aim or reload easing the same thing still works, never holds the state up, and puts it back when the state is left.")

	NodePath node_path;
	double amount = 0.004;
	double most = 0.05;
	double return_speed = 10.0;

	struct Memory {
		// Of what it sways. A variable may name another thing by now.
		Claim offset;
	};

	String summary_default() const override { return vformat("Sway %s as the view turns", name_in_line(node_path)); }

	TW_WARNING(_warn_sway, TWMachineBase *m, int32_t index, int32_t which, Node *held) {
		static constexpr Warning warnings[] = {
			"Weapon Sway on {machine}: {path} is not a 3D node, so nothing sways. Weapon Sway is for 3D, so pick the thing held under Node.",
			"Weapon Sway on {machine}: {node} is not under a 3D node that turns, so it has nothing to lag behind. Put it under the camera.",
		};
		report_warning(warnings, which, m, index, { { "path", name_in_line(node_path) }, { "node", held } });
	}
};

namespace {

// Of a held thing, whoever lets it sway.
struct Sway {
	Claim offset;
	// How the view was turned then.
	std::optional<Basis> turn = {};
};

// Looked up by the held node, so actions that sway the same node share one entry, and a later take
// replaces the claim in it.
Beside<Sway> sways;

} // namespace

// Puts back what it had before. Null for nothing.
static void take(Work<TWWeaponSwayAction> &work, Node3D *held) {
	// Comes before the parent is checked, so the old claim ends even when there is nothing new to
	// sway.
	work.own().offset.end();
	const Node3D *view = held ? Object::cast_to<Node3D>(held->get_parent()) : nullptr;
	if (!view) {
		return;
	}
	Sway &sway = sways.of(held);
	// Another one may be at work on it.
	sway.offset.end();
	// A whole new Sway also empties turn, so a basis noted long ago isn't compared with the view
	// of now.
	sway = { Claim(held, TW_NAME("position"), Vector3(), Claim::SWAY) };
	work.own().offset = sway.offset;
	// If the view is outside the tree, turn stays empty and the first update counts as no turn.
	if (view->is_inside_tree()) {
		sway.turn = view->get_global_basis();
	}
}

// The warnings come from here, on entry. An update that meets the same cases stays silent, or it
// would repeat them in every frame.
static void start(Work<TWWeaponSwayAction> &work) {
	Node3D *held = work.node<Node3D>(work->node_path);
	if (!held) {
		return TW_WARN(work, _warn_sway, NO_NODE, nullptr);
	}
	if (!Object::cast_to<Node3D>(held->get_parent())) {
		return TW_WARN(work, _warn_sway, NO_HOLDER, held);
	}
	take(work, held);
}

// In degrees: to the right for a turn to the left, and down for a turn upward. A view scaled to nothing has no turn.
static Vector3 lag_behind(const Basis &before, const Basis &now) {
	if (before.determinant() == 0) {
		return Vector3();
	}
	// This is the turn since the last update, in the view's own axes and in radians. Two degrees
	// to the left give 2 for x, which at an amount of 0.004 pushes 0.008 metres to the right.
	const Vector3 turned = (before.inverse() * now).get_euler();
	return Vector3(Math::rad_to_deg(turned.y), -Math::rad_to_deg(turned.x), 0);
}

static void sway(Work<TWWeaponSwayAction> &work, double delta) {
	Node3D *held = work.node<Node3D>(work->node_path);
	if (work.own().offset.object() != held) {
		take(work, held);
	}
	const Node3D *view = held ? Object::cast_to<Node3D>(held->get_parent()) : nullptr;
	// With a delta of zero the noted basis stays too, so a turn made meanwhile counts in the next
	// update.
	Sway *sway = view && delta > 0 ? sways.find(held) : nullptr;
	if (!sway) {
		return;
	}
	const Basis now = view->get_global_basis();
	const Vector3 lag = sway->turn ? lag_behind(*sway->turn, now) : Vector3();
	const Vector3 before = sway->offset.value();
	// The push is added, the sum is capped, and then all of it decays. With the defaults and a
	// delta of 1/60 the factor is about 0.846: a turn of 20 degrees asks for 0.08, is capped at
	// 0.05 and ends near 0.042. MAX keeps a negative speed from making the offset grow.
	const Vector3 swung = (before + lag * real_t(work->amount)).limit_length(work->most) *
			real_t(Math::exp(-MAX(work->return_speed, 0.0) * delta));
	const Vector3 offset = swung.is_zero_approx() ? Vector3() : swung;
	sway->turn = now;
	// Zero is still shown once, while the value before it wasn't zero. After that a view at rest
	// writes nothing.
	if (offset != Vector3() || before != Vector3()) {
		sway->offset.show(offset);
	}
}

static void stop(Work<TWWeaponSwayAction> &work) {
	take(work, nullptr);
}

TW_DESCRIBE(TWWeaponSwayAction) {
	kind.does_once<start>();
	kind.update<sway>();
	kind.exit<stop>();

	TW_SETTING(node_path,
			"The thing that sways, such as a gun under the camera. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(amount, "How far it swings for a quick turn, in metres for each degree turned in one frame.")
			.range("0,0.1,0.001,or_greater,hide_slider");
	TW_SETTING(most, "The furthest it swings from where it belongs, in metres.")
			.range("0,1,0.001,or_greater,hide_slider");
	TW_SETTING(return_speed, "How quickly it drifts back, from 1 (slowly) to 30 (at once).")
			.range("0.1,30,0.1,hide_slider");
}
