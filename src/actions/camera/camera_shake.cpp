/*
 * Shakes a camera by writing random offsets that shrink to nothing over the set time. Entering the
 * state makes a tween that calls wobble as it runs and settle at its end, while leaving the state
 * kills the tween and settles directly. The claims on the camera's offset sit in shaken_cameras,
 * one entry for a camera, shared by the shakes running on it. A count in that entry decides which
 * shake makes the claims and which ends them, so each counted start needs exactly one settle that
 * counts.
 */
#include "camera_in_use.hpp"

#include "base/beside.hpp"
#include "base/dice.hpp"
#include "kind/kind.hpp"
#include "toolbox/nodes/claims.hpp"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>

using namespace godot;

enum { NOT_A_CAMERA, NO_CAMERA };

class TWCameraShakeAction : public ActionWithoutUpdates {
	TW_KIND(TWCameraShakeAction, TWMachineAction,
			"Rattle the camera for an explosion, a heavy landing or a hit. The shake fades away by itself, and the view is put back where it was when the shake ends or the state is left. It moves the camera's offset, not its position, so a camera following something keeps following while it shakes.")

	NodePath camera_path;
	double strength = 0.3;
	StringName strength_variable;
	double seconds = 0.4;
	StringName scale_by_setting = "screen shake";
	bool wait_for_end = true;

	struct Memory {
		// 0 once it has settled.
		uint64_t camera = 0;
		// Kept so that stop can kill it when the state is left before the shake is over.
		Ref<Tween> tween;
	};

	String summary_default() const override {
		return vformat("Shake%s by %s for %s s", node_in_line(camera_path), number(strength), number(seconds));
	}
	bool finishes_as_it_starts_default() const override {
		return (!wait_for_end && is_typed_in("wait_for_end")) || (seconds <= 0 && is_typed_in("seconds"));
	}

	// How much of a shake the player wants, from 0 to 1.
	TW_BOUND(static double, setting_scale, const StringName &setting) {
		// An empty name, or a global that holds no number, counts as 1 and leaves the shake at
		// full strength. Numbers out of range are clamped: 1.5 gives 1 and -0.2 gives 0.
		const Variant scale = is_empty(setting) ? Variant() : TWMachine::global_value(setting);
		return is_int_or_float(scale) ? CLAMP(double(scale), 0.0, 1.0) : 1.0;
	}

	TW_WARNING(_warn_shake, TWMachineBase *m, int32_t index, int32_t which, Node *named) {
		static constexpr Warning warnings[] = {
			"Camera Shake on {machine}: {node} is not a Camera2D or a Camera3D, so the camera showing the game is shaken instead.",
			"Camera Shake on {machine}: there is no camera to shake. Leave Camera empty for the camera showing the game, or name a Camera2D or Camera3D.",
		};
		report_warning(warnings, which, m, index, { { "node", named } });
	}
};

static const NativeHelperEntry setting_scale_entry(
		"camera_shake_setting_scale", lenient_helper_of<&TWCameraShakeAction::setting_scale>);

namespace {

// Shakes of one camera overlap. They don't add up: each moves it in the other's place, and the last lets it rest.
struct Shaken {
	// Raised in start and lowered in settle. Going from 0 to 1 makes the claims, and going from 1
	// to 0 ends them and drops the entry.
	int32_t shakes = 0;
	// In 2D this is the whole way.
	Claim sideways;
	Claim up;
};

Beside<Shaken> shaken_cameras;

} // namespace

static void wobble(Work<TWCameraShakeAction> &work, double share) {
	// Worked out on each step, so a strength variable or setting that changes takes effect in the
	// middle of a shake. Half way through, a strength of 0.3 and a setting of 0.5 give 0.5 * 0.3 *
	// 0.5 = 0.075 as the furthest it can go either way.
	const double reach = share * work.number(work->strength, work->strength_variable) *
			TWCameraShakeAction::setting_scale(work->scale_by_setting);
	const double sideways = roll_for_show(-reach, reach);
	const double up = roll_for_show(-reach, reach);
	if (const Shaken *shaken = shaken_cameras.find(work.own().camera)) {
		// A 3D camera has a number for each direction, so both claims are in force. For a 2D
		// camera start leaves up empty, and both directions go into one Vector2.
		shaken->sideways.show(shaken->up.is_in_force() ? Variant(sideways) : Variant(Vector2(sideways, up)));
		shaken->up.show(up);
	}
}

// At the end of the shake or of the state, whichever comes first.
static void settle(Work<TWCameraShakeAction> &work) {
	// Set to 0 as it is read, because settle can run twice: from the tween's callback and again
	// from stop. The second run must not lower the count that other shakes of this camera rely on.
	const uint64_t camera = std::exchange(work.own().camera, 0);
	Shaken *shaken = shaken_cameras.find(camera);
	if (shaken && --shaken->shakes == 0) {
		shaken->sideways.end();
		shaken->up.end();
		shaken_cameras.forget(camera);
	}
}

static void start(Work<TWCameraShakeAction> &work) {
	if (Node *named = mistaken_for_camera(work)) {
		TW_WARN(work, _warn_shake, NOT_A_CAMERA, named);
	}
	// Written this way round so that NaN ends here too. It comes before the camera is looked up,
	// so a shake of no length finishes without a warning that there is no camera.
	if (!(work->seconds > 0)) {
		return work.finish();
	}
	Node *camera = camera_meant(work);
	if (!camera) {
		return TW_GIVE_UP(work, _warn_shake, NO_CAMERA, nullptr);
	}
	const Ref<Tween> tween = work.machine->create_tween();
	tween->tween_method(work.later("Camera Shake: wobble",
								[](auto &later, const LateArguments &share) { wobble(later, share[0]); }),
			1.0, 0.0, work->seconds);
	tween->tween_callback(
			work.later("Camera Shake: settle", [](auto &later, const LateArguments &) { settle(later); }));
	work.own() = { camera->get_instance_id(), tween };
	Shaken &shaken = shaken_cameras.of(camera);
	if (shaken.shakes++ == 0) {
		const bool is_flat = Object::cast_to<Camera2D>(camera);
		shaken.sideways = Claim(camera, is_flat ? TW_NAME("offset") : TW_NAME("h_offset"), Variant(), Claim::SWAY);
		shaken.up = is_flat ? Claim() : Claim(camera, TW_NAME("v_offset"), Variant(), Claim::SWAY);
	}
	if (work->wait_for_end) {
		work.machine->finish_with_tween(work.index, tween);
	} else {
		work.finish();
	}
}

static void stop(Work<TWCameraShakeAction> &work) {
	const Ref<Tween> tween = work.own().tween;
	if (tween.is_valid()) {
		tween->kill();
	}
	// A killed tween doesn't reach its settle callback, so the count has to be lowered here.
	settle(work);
}

TW_DESCRIBE(TWCameraShakeAction) {
	kind.enter<start>();
	kind.exit<stop>();

	TW_SETTING(camera_path, "The camera to shake. Leave empty for the camera showing the game now.");
	TW_SETTING(strength, "How far it moves at the worst, in pixels in 2D or metres in 3D.").metres();
	TW_SETTING(strength_variable, "Read the strength from this variable, so a bigger hit shakes harder.");
	TW_SETTING(seconds, "Seconds the shake lasts. It fades out over that time.").seconds();
	TW_SETTING(scale_by_setting,
			"The name of a global number from 0 to 1 that every shake is multiplied by. The Screen Shake slider on an Options page sets it, so a player who wants less shaking gets less. A game without one shakes at full strength.");
	TW_SETTING(wait_for_end,
			"Finish only when the shake is over. Off finishes straight away and lets it fade while the state carries on.");
}
