/*
 * Stops one named sound player, or every one under Self when no path is given, at once or with a
 * fade. One lambda does the silencing in both cases, so a single player and a whole group are
 * treated alike. A path that leads nowhere, or to another kind of node, gets a warning and stops
 * nothing.
 */
#include "players.hpp"

using namespace godot;

enum { NO_PLAYER, NO_NODE };

class TWStopSoundAction : public TWMachineAction {
	TW_KIND(TWStopSoundAction, TWMachineAction,
			"Stop a sound, or fade it out. A temporary player Play Sound made is removed once its sound has stopped.")

	NodePath player_path;
	double fade_seconds = 0;

	String summary_default() const override {
		const String subject = name_in_line(player_path, "the sound");
		return fade_seconds > 0 ? vformat("Fade %s out over %s s", subject, number(fade_seconds))
								: vformat("Stop %s", subject);
	}

	TW_WARNING(_warn_stop, TWMachineBase *m, int32_t index, int32_t which, Node *found) {
		static constexpr Warning warnings[] = {
			{ "Stop Sound on {machine}: {node} is not a sound player, so there is nothing to stop. It wants an AudioStreamPlayer, an AudioStreamPlayer2D or an AudioStreamPlayer3D.",
					Told::EVERY_TIME },
			{ "Stop Sound on {machine}: Player points at {path}, which is not there, so nothing is stopped. Pick the sound player under Player, or leave it empty to stop every one under Self.",
					Told::EVERY_TIME },
		};
		report_warning(warnings, which, m, index, { { "node", found }, { "path", name_in_line(player_path) } });
	}
};

static void stop(Work<TWStopSoundAction> &work) {
	const auto silence = [seconds = work->fade_seconds](Node *player) {
		// A fade already running is ended first, so that two don't work on one player.
		end_fade(player);
		// A fade needs frames to pass in the tree, so a player outside it is stopped at once
		// whatever the seconds say.
		if (seconds > 0 && player->is_inside_tree()) {
			fade_out(player, seconds);
		} else {
			stop_player(player);
		}
	};
	Node *node = work.node(work->player_path);
	// An empty path asks for whatever players there are, so finding none is no cause for a
	// warning.
	if (work->player_path.is_empty()) {
		if (node) {
			each_sound_player(node, silence);
		}
	} else if (is_sound_player(node)) {
		silence(node);
	} else {
		TW_WARN(work, _warn_stop, node ? NO_PLAYER : NO_NODE, node);
	}
}

TW_DESCRIBE(TWStopSoundAction) {
	kind.does_once<stop>();

	TW_SETTING(player_path, "The player to stop. Leave empty to stop every player under Self.");
	TW_SETTING(fade_seconds, "Seconds to fade over. Zero stops it at once.").seconds();
}
