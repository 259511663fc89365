/*
 * Plays, pauses, resumes, stops or seeks a video on a VideoStreamPlayer. start finds the player
 * and picks the mode. Play and Resume end in watch_end, which connects a callable to the player's
 * finished signal and keeps it in the player's metadata, where a later action can find and replace
 * it. That callable sends the event and finishes the action. Without Wait For End the action
 * finishes at once and the callable stays behind.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/nodes/pause.hpp"
#include "toolbox/nodes/signals.hpp"

#include <godot_cpp/classes/video_stream.hpp>
#include <godot_cpp/classes/video_stream_player.hpp>

using namespace godot;

// Each value is the index of its text in _warn_video, so a new warning goes into both lists at the
// same place.
enum { NO_PLAYER, NO_VIDEO, NOTHING_TO_RESUME, NOTHING_TO_PAUSE, NOTHING_TO_SEEK, NEVER_ENDS };

class TWPlayVideoAction : public ActionWithoutUpdates {
	TW_KIND(TWPlayVideoAction, TWMachineAction,
			"Play a video on a VideoStreamPlayer, or pause, stop or skip through it. It suits an intro before the title screen, a cutscene between levels, or a film on a screen in the world. With Wait For End the state waits while it plays, so the next state begins as the video ends. Finished Event is sent when it plays to its end either way. Godot plays Ogg Theora videos, files ending .ogv. A video in another format has to be turned into one first, with a free video converter. The VideoStreamPlayer is a control. Stretch it over the screen, with Expand on, for a video that fills the window.")

	TW_ENUM(Mode, PLAY, PAUSE, RESUME, STOP, SEEK)

	NodePath player_path;
	Mode mode = PLAY;
	Ref<VideoStream> stream;
	double stream_position = 0;
	bool wait_for_end = false;
	StringName finished_event;

	String summary_default() const override;
	// Has to agree with start: only Play and Resume can stay running there. With Wait For End
	// ticked and the mode on Pause, this is still true.
	bool finishes_as_it_starts_default() const override { return !(wait_for_end && is_any_of(mode, PLAY, RESUME)); }
	TypedArray<StringName> optional_names_default() const override { return Array::make(StringName("finished_event")); }

	TW_WARNING(_warn_video, TWMachineBase *m, int32_t index, int32_t which, Node *player) {
		static constexpr Warning warnings[] = {
			"Play Video on {machine}: there is no VideoStreamPlayer here. Pick one under Player, or add a VideoStreamPlayer under {target}.",
			"Play Video on {machine}: {player} has no video to play. Pick an .ogv video under Stream.",
			"Play Video on {machine}: {player} has nothing paused to resume. Play Video set to Play starts a video.",
			"Play Video on {machine}: {player} is not playing a video, so there is nothing to pause. Play Video set to Play starts one.",
			"Play Video on {machine}: {player} is not playing a video, so there is nothing to jump through. Play it first, as Seek works on a video playing or paused.",
			"Play Video on {machine}: {player} is set to Loop, so its video never ends and the state waits for ever. Turn Loop off, or turn Wait For End off.",
		};
		// Every text but the first names the player, so without one only NO_PLAYER is reported.
		if (player || which == NO_PLAYER) {
			Node *target = m ? worked_on_by(m) : nullptr;
			report_warning(warnings, which, m, index,
					{ { "player", player }, { "target", target ? Variant(target) : Variant("Self") } });
		}
	}
};

String TWPlayVideoAction::summary_default() const {
	// In the order of Mode, which picks the line. Only Play and Resume have a place for {wait}, so
	// a ticked Wait For End doesn't show in the other modes.
	static constexpr const char *lines[] = { "Play {video}{on}{wait}", "Pause the video{on}",
		"Resume the video{on}{wait}", "Stop the video{on}", "Jump the video{on} to {place} s" };
	const String file = stream.is_valid() ? stream->get_path().get_file().get_basename() : String();
	return line_for(mode, lines,
			{ { "video", name_or(file, "the video") }, { "on", on_in_line(player_path) },
					{ "wait", wait_for_end ? " and wait for its end" : "" }, { "place", number(stream_position) } },
			PLAY);
}

using Playing = Work<TWPlayVideoAction>;

// A player has one watch for its end, whoever set it last. It outlives the state.
static const StringName &watch_key() {
	return TW_NAME("tarnwick_when_video_ends");
}

static void drop_watch(VideoStreamPlayer &player) {
	if (!player.has_meta(watch_key())) {
		return;
	}
	// Taken out before the metadata is removed, as it is still needed to disconnect.
	const Callable watch = player.get_meta(watch_key());
	player.remove_meta(watch_key());
	// The connection is one-shot and may have fired already, and disconnecting what isn't
	// connected is an error in Godot.
	if (watch.is_valid() && player.is_connected(TW_NAME("finished"), watch)) {
		player.disconnect(TW_NAME("finished"), watch);
	}
}

// A player that is freed leaves the tree first, but so does one that is only put elsewhere. Which it was shows later.
static void finish_if_it_goes(const Playing &work, VideoStreamPlayer &player) {
	// Holds the id and not the pointer, since the player may be freed by the time this runs. A
	// freed player is then simply not found. One that was moved, and is in the tree and playing,
	// keeps the action waiting. Otherwise it finishes without the event, as the video didn't play
	// to its end.
	const auto look = [id = player.get_instance_id()](Playing &later, const LateArguments &) {
		const VideoStreamPlayer *still_there = Object::cast_to<VideoStreamPlayer>(ObjectDB::get_instance(id));
		if (!still_there || !still_there->is_inside_tree() || !still_there->is_playing()) {
			later.finish();
		}
	};
	listen(work, &player, TW_NAME("tree_exiting"), "Play Video: the player leaves",
			[look](Playing &later, const LateArguments &) {
				// Deferred because the player is still inside the tree while tree_exiting is sent,
				// so looking now would find nothing changed.
				later.later("Play Video: is the player gone", look).call_deferred();
			});
}

static void watch_end(const Playing &work, VideoStreamPlayer &player) {
	// An earlier watch would otherwise fire as well. If Play set one with event A and Resume
	// follows with event B, only B is sent at the end.
	drop_watch(player);
	const Callable watch = work.later("Play Video: when it ends",
			[ended = &player, event = work->finished_event](Playing &later, const LateArguments &) {
				// Comes before the event: what answers it may start this player again and set a
				// new watch, which a later drop would remove.
				drop_watch(*ended);
				later.send_from_signal(event);
				later.finish();
			});
	// The same callable is stored and connected, which lets drop_watch disconnect it.
	player.set_meta(watch_key(), watch);
	player.connect(TW_NAME("finished"), watch, Object::CONNECT_ONE_SHOT);
	if (!work->wait_for_end) {
		return work.finish();
	}
	finish_if_it_goes(work, player);
	// Only matters when waiting. The warning doesn't end the wait.
	if (player.has_loop()) {
		TW_WARN(work, _warn_video, NEVER_ENDS, &player);
	}
}

static void play(const Playing &work, VideoStreamPlayer &player) {
	if (work->stream.is_valid()) {
		player.set_stream(work->stream);
	}
	if (player.get_stream().is_valid()) {
		// Or a video that plays already would just go on.
		player.stop();
		// Lifts a pause that an earlier action may have left on the player.
		player.set_paused(false);
		let_play_in_pause(work.machine, &player);
		player.play();
	}
	// A stream that the engine can't read doesn't start, and would never end.
	if (!player.is_playing()) {
		// Also reached when neither the action nor the player has a stream, since nothing was
		// started then.
		return TW_GIVE_UP(work, _warn_video, NO_VIDEO, &player);
	}
	watch_end(work, player);
}

static void seek(VideoStreamPlayer &player, double seconds) {
	// The engine ignores a place that isn't before the end.
	constexpr double last_moment = 0.001;
	// 0 where the stream doesn't know.
	const double length = player.get_stream_length();
	const double from_start = seconds > 0 ? seconds : 0;
	// With a length of 10 s, 12 becomes 9.999 and -3 becomes 0. With a length of 0 there is no
	// upper limit, so 12 stays 12. The inner MAX keeps a stream shorter than last_moment from
	// giving a negative place.
	player.set_stream_position(length > 0 ? MIN(from_start, MAX(length - last_moment, 0.0)) : from_start);
}

static void start(Playing &work) {
	using Action = TWPlayVideoAction;
	VideoStreamPlayer *player = find_picked<VideoStreamPlayer>(work, work->player_path);
	if (!player) {
		return TW_GIVE_UP(work, _warn_video, NO_PLAYER, nullptr);
	}
	// A player can't play outside the tree, so the action ends without a warning, even with Wait
	// For End on.
	if (!player->is_inside_tree()) {
		return work.finish();
	}
	switch (work->mode) {
		case Action::PLAY:
			return play(work, *player);
		case Action::RESUME:
			// A paused video still counts as playing, so this turns away only a player that was
			// stopped, has ended or never began.
			if (!player->is_playing()) {
				return TW_GIVE_UP(work, _warn_video, NOTHING_TO_RESUME, player);
			}
			player->set_paused(false);
			return watch_end(work, *player);
		case Action::PAUSE:
			if (!player->is_playing()) {
				return TW_GIVE_UP(work, _warn_video, NOTHING_TO_PAUSE, player);
			}
			// The watch stays on the player, so its event is still sent if the video is resumed by
			// other means and plays to its end.
			player->set_paused(true);
			break;
		case Action::SEEK:
			if (!player->is_playing()) {
				return TW_GIVE_UP(work, _warn_video, NOTHING_TO_SEEK, player);
			}
			seek(*player, work->stream_position);
			break;
		case Action::STOP:
			// Otherwise the watch would stay connected and send its event at the end of whatever
			// is played on this player next.
			drop_watch(*player);
			player->stop();
			break;
	}
	// For Pause, Seek and Stop. Play and Resume have returned above, as watch_end decides when
	// they finish.
	work.finish();
}

TW_DESCRIBE(TWPlayVideoAction) {
	kind.enter<start>();
	kind.exit<stop_listening>();

	TW_SETTING(player_path,
			"The VideoStreamPlayer. Leave empty for Self when it is one, or the first VideoStreamPlayer under Self, whatever it is called.");
	TW_SETTING(mode,
			"Play starts the video from its beginning. Pause holds it where it is, Resume plays on from there, Stop ends it and goes back to the start, and Seek jumps to Stream Position.");
	TW_SETTING(stream, "For Play, the video to play, an .ogv file. Empty plays the one the player has already.")
			.shown_for<&self_type::mode, PLAY>();
	TW_SETTING(stream_position, "For Seek, how far into the video to jump, in seconds from its start.")
			.seconds()
			.shown_for<&self_type::mode, SEEK>();
	TW_SETTING(wait_for_end,
			"For Play and Resume, the state waits while the video plays and carries on once it has played to its end. Off, the state carries on at once and the video plays by itself.")
			.shown_for<&self_type::mode, PLAY, RESUME>();
	TW_SETTING(finished_event,
			"For Play and Resume, this is sent when the video plays to its end, even after the state has been left. Empty sends nothing.")
			.shown_for<&self_type::mode, PLAY, RESUME>();
}
