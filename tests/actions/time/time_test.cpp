/*
 * Checks the clocks that Get Time reads and the way Set Time Scale changes the engine's speed and
 * takes it back. The clock test starts scenes and machines a known number of frames apart and
 * works out from that what each variable should hold. The speed test reads the engine's global
 * time scale after each start, stop or deletion, so its steps build on one another and cannot be
 * reordered.
 */
#include "support/kind_tables.hpp"

#include <godot_cpp/classes/time.hpp>

using namespace godot;
using namespace test;

// The order must match the numbers that the what setting takes. A number past the end, such as 9,
// reads as since startup.
enum { SINCE_STARTUP, SINCE_SCENE_STARTED, IN_THIS_STATE, SYSTEM_TIME };

static double speed() {
	return Engine::get_singleton()->get_time_scale();
}

TEST("Time actions read as what they do, and say where a time can't go") {
	expect_captions({
			{ "TWGetTimeAction", { { "store_in", "t" }, { "what", 9 } }, "t = seconds since startup" },
			{ "TWGetTimeAction", { { "what", SYSTEM_TIME } }, "Get the time of day (pick one)" },
			{ "TWGetTimeAction", { { "what", SYSTEM_TIME }, { "store_in", "t" }, { "store_second_in", "s" } },
					"t = the time of day, s = the second" },
			{ "TWSetTimeScaleAction", { { "time_scale", 0.25 } }, "Time runs at 0.25" },
	});
	expect_warnings({
			{ "TWGetTimeAction", {}, "Get Time on Machine has no variable to put the time in." },
			{ "TWGetTimeAction", { { "what", SYSTEM_TIME } },
					"Get Time on Machine has no variable to put the time of day in." },
			{ "TWGetTimeAction", { { "store_in", "t" }, { "run_mode", 1 } },
					"Get Time on Machine: t holds a Vector2, and this time is a float,", "Node", { { "t", Vector2() } },
					false },
			{ "TWGetTimeAction", { { "what", SYSTEM_TIME }, { "store_in", "t" } },
					"Get Time on Machine: t holds a float,", "Node", { { "t", 0.0 } } },
	});
}

TEST("Each clock counts from its own beginning, and only the state's is slowed") {
	follow_frames();
	Node *early = in_tree(node("Node", "Early"));
	const auto watch = [](int what, Node *scene, const Variant &first = 0.0) {
		return doing("TWGetTimeAction", { { "what", what }, { "store_in", "t" }, { "run_mode", 1 } },
				{ { "t", first } }, scene);
	};
	const auto shows = [](Node *clock, double seconds) {
		return Math::abs(double(value_in(clock, "t")) - seconds) < 0.02;
	};
	Reports reports;
	play(30);
	// Early was there before the action could see it begin, so its clock starts here and not 30
	// frames ago.
	Node *unseen = watch(SINCE_SCENE_STARTED, early);
	CHECK(reports.take().begins_with("Get Time on Machine could not see Early begin,"));
	Node *level = in_tree(node("Node", "Level"));
	play(60);
	Node *room = in_tree(node("Node", "Room"), level);
	// Room is brand new, but the scene is Level above it: 60 frames before plus 36 after make 96,
	// or 1.6 s, which a whole-number variable holds as 2. The state's own clock gets 36 frames at
	// half speed, 0.3 s.
	Node *scene = watch(SINCE_SCENE_STARTED, room), *rounded = watch(SINCE_SCENE_STARTED, room, 0);
	Node *in_state = watch(IN_THIS_STATE, room), *startup = watch(SINCE_STARTUP, room);
	Engine::get_singleton()->set_time_scale(0.5);
	play(36);
	CHECK(shows(unseen, 1.6) && shows(scene, 1.6) && shows(in_state, 0.3));
	CHECK(shows(startup, Time::get_singleton()->get_ticks_msec() / 1000.0));
	CHECK_EQ(value_in(rounded, "t"), Variant(2));

	// The dictionary is shared by reference, so it shows the entry vanish when Level is deleted.
	const Dictionary began = resource("TWGetTimeAction")->call("_scenes_began");
	const int64_t level_id = level->get_instance_id();
	CHECK(began.has(level_id));
	memdelete(level);
	CHECK(!began.has(level_id));

	// The second may end in between.
	const String before = Time::get_singleton()->get_time_string_from_system();
	Node *wrist =
			doing("TWGetTimeAction", { { "what", SYSTEM_TIME }, { "store_in", "time" }, { "store_hour_in", "hour" } },
					{ { "time", "" }, { "hour", -1 } });
	const String time = value_in(wrist, "time");
	CHECK(time == before || time == Time::get_singleton()->get_time_string_from_system());
	CHECK_EQ(value_in(wrist, "hour"), Variant(time.get_slice(":", 0).to_int()));
	CHECK_EQ(reports.take(), "");
}

TEST("A change of speed is taken back however its state ends, and only then") {
	// This array is the live list, so it can be looked at again after each change.
	const Array in_force = resource("TWSetTimeScaleAction")->call("_in_force");
	doing("TWSetTimeScaleAction", { { "time_scale", 2 }, { "restore_on_exit", false } })->call("stop");
	CHECK(speed() == 2 && in_force.is_empty());

	// The machine is deleted without being stopped, and the 2 left by the first request has to
	// come back. Negative and NaN speeds become 0.
	for (const auto &[asked, given] : { std::pair(-1.0, 0.0), { Math::NaN, 0 }, { 8, 8 } }) {
		Node *bent = doing("TWSetTimeScaleAction", { { "time_scale_variable", "speed" } }, { { "speed", asked } });
		CHECK_EQ(speed(), given);
		memdelete(bent);
		CHECK_EQ(speed(), 2);
	}

	// A request whose setting was turned off meanwhile must not be come back to.
	Dictionary from_variables;
	from_variables["restore_on_exit"] = "restores";
	Node *fickle = doing("TWSetTimeScaleAction", { { "time_scale", 0.5 }, { "from_variables", from_variables } },
			{ { "restores", true } });
	fickle->call("set_value", "restores", false);
	fickle->call("stop");
	CHECK(speed() == 0.5 && in_force.is_empty());
	// Set by hand, 1 is what the next request has to return to, not 0.5 or 2.
	Engine::get_singleton()->set_time_scale(1);
	doing("TWSetTimeScaleAction", { { "time_scale", 0 } })->call("stop");
	CHECK_EQ(speed(), 1);
}
