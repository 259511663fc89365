/*
 * Stops, pauses or resumes one AnimationPlayer and is done in a single run. stop() finds the
 * player and branches on mode, with Toggle settled by whether the player is playing at that
 * moment. Pausing goes through pause_keeping_speed() and resuming through take_paused_speed(), so
 * the two have to stay a pair for a clip to carry on at the speed it had.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/animation_players.hpp"
#include "toolbox/nodes/find_node.hpp"

using namespace godot;

// Each value is the index of its text in the warnings of _warn_stop, so the two lists change
// together.
enum { NO_PLAYER, NOTHING_PAUSED };

class TWStopAnimationAction : public ActionThatEnds {
	TW_KIND(TWStopAnimationAction, TWMachineAction,
			"Stop, pause or resume an AnimationPlayer. Think of a fan that stops turning, an alarm light that stops flashing, a clip cut short when something interrupts it, or everything held still while a pause menu is up. Play Animation starts a clip, and this is how one is stopped again. Stop goes back to the clip's start, as Godot's AnimationPlayer.stop() does, unless Keep State is on. Pause holds it where it is, and Resume plays it on from there.")

	TW_ENUM(Mode, STOP, PAUSE, RESUME, TOGGLE)

	NodePath player_path;
	Mode mode = STOP;
	bool keep_state = false;

	// The four lines stand in the order of Mode. Only the Stop line has {pose}, as keep_state
	// plays no part in the other modes.
	String summary_default() const override {
		static constexpr const char *lines[] = { "Stop the animation{on}{pose}", "Pause the animation{on}",
			"Resume the animation{on}", "Pause or resume the animation{on}" };
		return line_for(mode, lines,
				{ { "on", on_in_line(player_path) }, { "pose", keep_state ? ", keeping its pose" : "" } }, STOP);
	}

	TW_WARNING(_warn_stop, TWMachineBase *m, int32_t index, int32_t which, Node *player) {
		static constexpr Warning warnings[] = {
			"Stop Animation on {machine}: there is no AnimationPlayer here to stop. Pick one under Player.",
			"Stop Animation on {machine}: {player} has nothing paused to resume. Play Animation starts a clip.",
		};
		report_warning(warnings, which, m, index, { { "player", player } });
	}
};

static void resume(Work<TWStopAnimationAction> &work, AnimationPlayer &player) {
	// The assigned clip still has its name while the player is paused, when the current one reads
	// as empty.
	const StringName clip = player.get_assigned_animation();
	if (is_empty(clip)) {
		TW_WARN(work, _warn_stop, NOTHING_PAUSED, &player);
	} else if (!player.is_playing()) {
		// Unless it is told so, the engine rewinds a clip that was paused just as it set out from its end.
		const float speed = take_paused_speed(&player);
		// The -1 keeps the default blend time. A speed of 1.5 passes false as the last argument,
		// and a speed of -1 passes true only while is_animation_active() holds.
		player.play(clip, -1, speed, speed < 0 && player.is_animation_active());
	}
}

static void stop(Work<TWStopAnimationAction> &work) {
	using Action = TWStopAnimationAction;
	AnimationPlayer *player = find_picked<AnimationPlayer>(work, work->player_path);
	if (!player) {
		TW_WARN(work, _warn_stop, NO_PLAYER, nullptr);
	} else if (work->mode == Action::STOP) {
		player->stop(work->keep_state);
	} else if (work->mode == Action::RESUME || (work->mode == Action::TOGGLE && !player->is_playing())) {
		resume(work, *player);
	} else {
		// Pause lands here whatever the player is doing, Toggle only when it is playing.
		pause_keeping_speed(*player);
	}
}

TW_DESCRIBE(TWStopAnimationAction) {
	kind.does_once<stop>();

	TW_SETTING(player_path,
			"The AnimationPlayer. Leave empty for Self when it is one, or the first AnimationPlayer under Self, whatever it is called.");
	TW_SETTING(mode,
			"Stop ends the clip. Pause holds it where it is, Resume plays on from where Pause left it, and Toggle pauses a playing clip and resumes a paused one.");
	TW_SETTING(keep_state, "With Stop, keep the pose the clip had reached. Off, it goes back to how it began.")
			.shown_for<&self_type::mode, STOP>();
}
