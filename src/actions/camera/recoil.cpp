/*
 * Adds a short kick to a node's rotation and lets most of it settle again. recoil() picks the
 * node, and kick_up() starts a tween that shows the kick through a Claim laid over the rotation,
 * so looking around goes on underneath. The tween calls turn_to() along the way and settle() at
 * the end, which turns what is left into real rotation. The Kick is kept beside the node and not
 * in the action, so it outlasts the state.
 */
#include "base/beside.hpp"
#include "base/dice.hpp"
#include "kind/kind.hpp"
#include "toolbox/motion/placing.hpp"
#include "toolbox/nodes/cameras.hpp"
#include "toolbox/nodes/claims.hpp"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/physics_body3d.hpp>

using namespace godot;

// In the order of the texts in _warn_recoil, where the value serves as the index.
enum { NO_NODE, A_BODY };

class TWRecoilAction : public ActionWithoutUpdates {
	TW_KIND(TWRecoilAction, TWMachineAction,
			"Kick the view up, and a little to one side, the way a gun climbs in the hands when it fires, then let most of it come back down. Put it in the state that fires one shot. Held fire climbs, because each kick comes before the last one has settled, and letting go lets the view settle again. It tilts the node Mouse Look tilts, usually the camera, on top of wherever the player is looking, so looking around while firing works as it should. 3D only. It never holds the state up, and the view keeps settling after the state is left.")

	NodePath node_path;
	double climb = 0.8;
	double sideways = 0.3;
	double kick_seconds = 0.04;
	double settle_seconds = 0.18;
	double comes_back = 0.85;

	String summary_default() const override {
		return vformat(String::utf8("Kick %s up %s°%s"), name_in_line(node_path), number(climb),
				sideways > 0 ? vformat(String::utf8(", up to %s° aside"), number(sideways)) : String());
	}

	TW_WARNING(_warn_recoil, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Recoil on {machine}: {path} is not a 3D node, so nothing kicks. Recoil is for 3D, so pick the camera under Node.",
			"Recoil on {machine}: {node} is a body, and kicking it would tip the whole character over, so nothing kicks. Pick the camera under Node.",
		};
		report_warning(warnings, which, m, index, { { "path", name_in_line(node_path) }, { "node", node } });
	}
};

namespace {

// It goes on when the state is left, and when the gun is gone with its design.
struct Kick {
	Claim nudge;
	Ref<Tween> tween;
};

// Kept by node, so two actions that kick the same camera build on one Kick instead of working
// against each other.
Beside<Kick> kicks;

} // namespace

static void turn_to(Node3D *node, const LateArguments &arguments) {
	if (const Kick *kick = kicks.find(node)) {
		kick->nudge.show(arguments[0]);
	}
}

// What doesn't come back is where the player aims from now on.
static void settle(Node3D *node, const LateArguments &) {
	if (Kick *kick = kicks.find(node)) {
		// The rest is copied first, since forget() drops the Kick that the pointer leads to.
		// Ending the nudge and then turning the node by the same amount keeps the view where it
		// was.
		const Vector3 rest = kick->nudge.value();
		kick->nudge.end();
		kicks.forget(node);
		move_or_turn_by(node, TW_NAME("rotation"), rest);
	}
}

static void kick_up(const TWRecoilAction &settings, Node3D *node) {
	constexpr double briefest = 0.001;

	Kick &kick = kicks.of(node);
	// settle() forgets the Kick, so a tween here means that the last kick is still under way. It
	// has to be killed, or its settle() would end the nudge in the middle of the new kick. The
	// Claim stays, and the new kick climbs from what it shows now.
	if (kick.tween.is_valid()) {
		kick.tween->kill();
	} else {
		kick.nudge = Claim(node, TW_NAME("rotation"), Vector3(), Claim::NUDGE);
	}
	const Vector3 turned = kick.nudge.value();
	const Vector3 up_and_aside(settings.climb, roll_between(-settings.sideways, settings.sideways), 0);
	const Vector3 peak = turned + up_and_aside * real_t(Math::deg_to_rad(1.0));
	// The settings are in degrees, and the factor above makes them radians. A first kick of 0.8
	// with 0.85 coming back settles at 0.12 degrees. A second one at the peak climbs to 1.6 and
	// settles at 0.24, as the share is taken of the whole climb.
	const Vector3 settled = peak * real_t(1 - settings.comes_back);

	const Callable turn = late_call(node, "Recoil: turn", &turn_to);
	kick.tween = node->create_tween();
	kick.tween->set_ease(Tween::EASE_OUT);
	// The steps of a tween run one after another: up, down, then settle(). The least duration
	// keeps both above zero when a setting is 0.
	kick.tween->tween_method(turn, turned, peak, MAX(settings.kick_seconds, briefest))->set_trans(Tween::TRANS_QUAD);
	kick.tween->tween_method(turn, peak, settled, MAX(settings.settle_seconds, briefest))->set_trans(Tween::TRANS_SINE);
	kick.tween->tween_callback(late_call(node, "Recoil: settled", &settle));
}

static void recoil(Work<TWRecoilAction> &work) {
	Node3D *node = work.node<Node3D>(work->node_path);
	if (!node) {
		return TW_WARN(work, _warn_recoil, NO_NODE, nullptr);
	}
	if (!work.tree()) {
		return;
	}
	// Tilting a body would tip the character over, so the camera showing the game takes its place,
	// provided it is below the body. A camera elsewhere, such as one that circles the player,
	// isn't touched, and the warning is given.
	if (Object::cast_to<PhysicsBody3D>(node)) {
		Camera3D *camera = camera_showing(node);
		if (!camera || !node->is_ancestor_of(camera)) {
			return TW_WARN(work, _warn_recoil, A_BODY, node);
		}
		node = camera;
	}
	kick_up(*work, node);
}

TW_DESCRIBE(TWRecoilAction) {
	kind.finishes_and_does<recoil>();

	TW_SETTING(node_path,
			"The node that tilts up and down, usually the camera. Leave empty for Self, the node this Machine works on. On a character's body, that is the camera showing the game under it, as tipping the body itself would tip the whole character over.");
	TW_SETTING(climb, "How far each shot kicks the view up, in degrees.")
			.range("0,30,0.01,or_greater,suffix:°,hide_slider");
	TW_SETTING(sideways, "How far each shot may kick the view to one side, in degrees, picked at random either way.")
			.range("0,30,0.01,or_greater,suffix:°,hide_slider");
	TW_SETTING(kick_seconds, "How long the kick takes, in seconds.").seconds();
	TW_SETTING(settle_seconds, "How long the view takes to settle after a kick, in seconds.").seconds();
	TW_SETTING(comes_back,
			"How much of the kick comes back down, from 0 (the view stays where the kick left it) to 1 (it returns exactly to where it was aimed).")
			.range("0.0,1.0,0.01");
}
