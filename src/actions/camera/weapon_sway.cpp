#include "kind/kind.hpp"

#include <godot_cpp/classes/node3d.hpp>

namespace godot {

enum { NO_NODE, NO_HOLDER };

class TWWeaponSwayAction : public TWMachineAction {
	TW_KIND(TWWeaponSwayAction, TWMachineAction)

public:
	NodePath node_path;
	double amount = 0.004;
	double most = 0.05;
	double return_speed = 10.0;

	String summary_default() const override { return vformat("Sway %s as the view turns", name_in_line(node_path)); }

	void _warn_sway(TWMachineBase *m, int32_t index, int32_t which, Node *held) const {
		static constexpr Warning warnings[] = {
			{ NO_NODE,
					"Weapon Sway on {machine}: {path} is not a 3D node, so nothing sways. Weapon Sway is for 3D, so pick the thing held under Node." },
			{ NO_HOLDER,
					"Weapon Sway on {machine}: {node} is not under a 3D node that turns, so it has nothing to lag behind. Put it under the camera." },
		};
		if (which != NO_HOLDER || held) {
			report_warning(warnings, which, m, index, { { "path", name_in_line(node_path) }, { "node", held } });
		}
	}
};

// The held node keeps a record: the sway that is added to its position ("offset"), the position that this came to
// ("written"), and how its parent was turned then ("turn").
static const StringName &record_name() {
	return TW_NAME("tarnwick_weapon_sway");
}

static void put_back(Node3D *held) {
	if (held && held->has_meta(record_name())) {
		const Dictionary record = held->get_meta(record_name());
		held->set_position(held->get_position() - Vector3(record.get(TW_NAME("offset"), Vector3())));
		held->remove_meta(record_name());
	}
}

static void start(Work<TWWeaponSwayAction> &work) {
	Node3D *held = work.node<Node3D>(work->node_path);
	if (!held) {
		return TW_WARN(work, _warn_sway, NO_NODE, nullptr);
	}
	const Node3D *view = Object::cast_to<Node3D>(held->get_parent());
	if (!view) {
		return TW_WARN(work, _warn_sway, NO_HOLDER, held);
	}
	// Another sway may be at work on it, whose offset would otherwise stay for good.
	put_back(held);
	Dictionary record;
	record[TW_NAME("offset")] = Vector3();
	record[TW_NAME("written")] = held->get_position();
	if (view->is_inside_tree()) {
		record[TW_NAME("turn")] = view->get_global_basis();
	}
	held->set_meta(record_name(), record);
}

// Along an axis on which something else has moved the node, as aiming does, it belongs where it was put.
static Vector3 where_it_belongs(Vector3 position, const Vector3 &written, const Vector3 &offset) {
	for (int axis = 0; axis < 3; axis++) {
		if (Math::is_equal_approx(double(position[axis]), double(written[axis]))) {
			position[axis] -= offset[axis];
		}
	}
	return position;
}

// In degrees: to the right for a turn to the left, and down for a turn upward. A view scaled to nothing has no turn.
static Vector3 lag_behind(const Basis &before, const Basis &now) {
	if (before.determinant() == 0) {
		return Vector3();
	}
	const Vector3 turned = (before.inverse() * now).get_euler();
	return Vector3(Math::rad_to_deg(turned.y), -Math::rad_to_deg(turned.x), 0);
}

static void sway(Work<TWWeaponSwayAction> &work, double delta) {
	Node3D *held = work.node<Node3D>(work->node_path);
	const Node3D *view = held ? Object::cast_to<Node3D>(held->get_parent()) : nullptr;
	if (!view || !(delta > 0) || !held->has_meta(record_name())) {
		return;
	}
	Dictionary record = held->get_meta(record_name());
	Variant &offset = record[TW_NAME("offset")];
	Variant &written = record[TW_NAME("written")];
	Variant &turn = record[TW_NAME("turn")];

	const Basis now = view->get_global_basis();
	const Vector3 lag = turn.get_type() == Variant::BASIS ? lag_behind(turn, now) : Vector3();
	const Vector3 swung = (as_vector3(offset) + lag * real_t(work->amount)).limit_length(work->most);
	const Vector3 drifted = swung * real_t(Math::exp(-MAX(work->return_speed, 0.0) * delta));
	held->set_position(where_it_belongs(held->get_position(), as_vector3(written), as_vector3(offset)) + drifted);

	offset = drifted;
	written = held->get_position();
	turn = now;
}

static void stop(Work<TWWeaponSwayAction> &work) {
	put_back(work.node<Node3D>(work->node_path));
}

TW_DESCRIBE(TWWeaponSwayAction) {
	kind.category("camera");
	kind.help(
			"Let something held in front of the camera lag behind as the view turns, and drift back when it stops. A gun then swings a little the other way as the player looks around, so it feels held in the hand. It follows the turning itself, so the mouse, a stick and a recoil kick all sway it the same way. 3D only. Put it in the state the player looks around in, once for each thing held. It moves the thing on top of wherever it is, so an aim or reload easing the same thing still works, never holds the state up, and puts it back when the state is left.");
	kind.does_once<start>();
	kind.update<sway>();
	kind.exit<stop>();

	TW_SETTING(node_path).help(
			"The thing that sways, such as a gun under the camera. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(amount)
			.range("0,0.1,0.001,or_greater,hide_slider")
			.help("How far it swings for a quick turn, in metres for each degree turned in one frame.");
	TW_SETTING(most)
			.range("0,1,0.001,or_greater,hide_slider")
			.help("The furthest it swings from where it belongs, in metres.");
	TW_SETTING(return_speed)
			.range("0.1,30,0.1,hide_slider")
			.help("How quickly it drifts back, from 1 (slowly) to 30 (at once).");

	TW_WARNING(_warn_sway, "which", "held");
}

} // namespace godot
