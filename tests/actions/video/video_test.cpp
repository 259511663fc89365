/*
 * Checks the captions and warnings of the video action, then drives one real player with a row of
 * machines that play, seek, pause, resume and stop it. The player is shared and keeps its position
 * from step to step, so the order of the calls matters. The events that the machines send are
 * gathered in one string, which shows which of them was told that the video ended.
 */
#include "support/callables.hpp"
#include "support/kind_tables.hpp"

#include <godot_cpp/classes/video_stream_player.hpp>

using namespace godot;
using namespace test;

namespace {

// Handed over as "mode", so the order has to match the action's.
enum { PLAY, PAUSE, RESUME, STOP, SEEK };

} // namespace

TEST("Play Video reads as what it does, and says what it lacks") {
	const char *action = "TWPlayVideoAction";
	const char *player = "VideoStreamPlayer";
	expect_captions({
			{ action, { { "wait_for_end", true } }, "Play the video and wait for its end" },
			{ action, { { "mode", SEEK }, { "stream_position", 2.5 } }, "Jump the video to 2.5 s" },
	});
	expect_warnings({
			{ action, {},
					"Play Video on Machine: there is no VideoStreamPlayer here. Pick one under Player, or add a VideoStreamPlayer under Owner." },
			{ action, { { "wait_for_end", true } }, "Play Video on Machine: Owner has no video", player },
			{ action, { { "mode", RESUME }, { "wait_for_end", true } },
					"Play Video on Machine: Owner has nothing paused", player },
			{ action, { { "mode", PAUSE } },
					"Play Video on Machine: Owner is not playing a video, so there is nothing to pause", player },
			{ action, { { "mode", SEEK } },
					"Play Video on Machine: Owner is not playing a video, so there is nothing to jump", player },
	});
}

TEST("A video's end is told to whoever played it last, also after their state") {
	follow_frames();
	Node *cinema = in_tree(node("Control", "Cinema"));
	// The path starts from this source file, so the sources have to be where they were built.
	const Ref<Resource> film = resource("VideoStreamTheora",
			{ { "file", String(__FILE__).get_base_dir().path_join("../../play/animation/half_a_second.ogv") } });
	VideoStreamPlayer *player = Object::cast_to<VideoStreamPlayer>(
			in_tree(node("VideoStreamPlayer", "Screen", { { "stream", film } }), cinema));
	String events;
	const auto does = [&](int mode, const Properties &settings = {}) {
		const Ref<Resource> action = resource("TWPlayVideoAction", settings);
		action->set("mode", mode);
		const Array states = Array::make(
				state("Showing", { { "Skip", "After" } }, { { "actions", Array::make(action) } }), state("After"));
		Node *made = in_tree(machine(design(states)), cinema);
		made->connect("event_sent", callable([&](const Array &arguments) {
			events += String(arguments[0]);
			return Variant();
		}));
		return made;
	};
	Node *replaced = does(PLAY, { { "wait_for_end", true }, { "finished_event", "First" } });
	// The film lasts 0.5 s: 90 is held to its end and -5 to its start.
	does(SEEK, { { "stream_position", 90 } });
	CHECK(std::abs(player->get_stream_position() - 0.5) < 0.01);
	does(SEEK, { { "stream_position", -5 } });
	does(PAUSE);
	// Longer than the whole film, so a position of 0 proves that the pause holds.
	play(40);
	CHECK_EQ(player->get_stream_position(), 0.0);
	// Resuming makes this machine the last to play, and "Skip" leaves its state at once. The end
	// still sends "Second", while "First" is not sent and its machine goes on waiting.
	does(RESUME, { { "finished_event", "Second" } })->call("send_event", "Skip");
	play(40);
	CHECK_EQ(std::exchange(events, ""), String("SkipSecond"));
	CHECK(!replaced->call("is_finished", 0));

	does(PLAY, { { "finished_event", "Stopped" } });
	does(STOP);
	// Started by hand after a stop, so the end belongs to nobody and "Stopped" must not be sent.
	player->play();
	play(40);

	Reports reports;
	// A looping video has no end to wait for, so the wait is reported and goes on.
	player->set_loop(true);
	Node *looping = does(PLAY, { { "wait_for_end", true }, { "finished_event", "Freed" } });
	CHECK(reports.take().contains("Screen is set to Loop"));
	play(40);
	CHECK(!looping->call("is_finished", 0));
	// Freeing the player releases both waiting machines, but counts as no end: "Freed" is not
	// sent.
	memdelete(player);
	play();
	CHECK(looping->call("is_finished", 0) && replaced->call("is_finished", 0));
	CHECK_EQ(events, String());
}
