/*
 * Puts one of five times into variables. read_time sends the time of day to read_clock, which can
 * fill four variables from one reading, and the others to seconds_asked_for, which gives seconds
 * for one variable. Both store through store_time, which warns when the variable does not take the
 * value. The time of a scene rests on the shared scenes_began, filled by signals of the root that
 * the action's constructor has connected. A scene that joined the root before that has no entry,
 * and counts from the first time it is asked for.
 */
#include "base/lasting.hpp"
#include "base/until_changed.hpp"
#include "kind/kind.hpp"

#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/time.hpp>

using namespace godot;

// These index the table in _warn_time, so both must keep the same order.
enum { NO_CLOCK_VARIABLE, NO_VARIABLE, BEGAN_UNSEEN, UNFIT };

// The millisecond at which each child of the root joined it, by its id.
static Lasting<TypedDictionary<int64_t, int64_t>> scenes_began;

// Declared here because the constructor below calls it, while its body needs the helpers further
// down.
static void watch_scene_starts();

class TWGetTimeAction : public TWMachineAction {
	TW_KIND(TWGetTimeAction, TWMachineAction,
			"Put a time into a variable. It can be how long the game has been running, how long this scene or this state has been going, the time of day on the player's clock, or how long the last frame took. Note the time a race starts and take it from the time it ends. Show the real time on a wristwatch in the game, turn the lights on in the evening, or move something by a speed times the frame's time. Since Startup and Since Scene Started are in real seconds, as Godot's Time.get_ticks_msec counts them. They carry on while the game is paused and are not slowed by Set Time Scale. In This State is the machine's own clock for the state, which stops while the game is paused and follows Set Time Scale, as the Timeout check's does. Timer counts a stopwatch in game time.")

	TW_ENUM(What, SINCE_STARTUP, SINCE_SCENE_STARTED, IN_THIS_STATE, SYSTEM_TIME, DELTA)

	What what = SINCE_STARTUP;
	StringName store_in;
	StringName store_hour_in;
	StringName store_minute_in;
	StringName store_second_in;

	// A design is loaded before its scene begins.
	TWGetTimeAction() { watch_scene_starts(); }

	String summary_default() const override {
		static constexpr const char *lines[] = { "{it} = seconds since startup",
			"{it} = seconds since the scene started", "{it} = seconds in this state", "{clock}",
			"{it} = the last frame's delta" };
		return line_for(what, lines, { { "it", store_in }, { "clock", clock_summary() } }, SINCE_STARTUP);
	}
	// The time of day may go into the hour, minute and second variables alone, so Store In can
	// stay empty there. For the other times it is the only place to store.
	TypedArray<StringName> optional_names_default() const override {
		return what == SYSTEM_TIME ? Array::make(TW_NAME("store_in")) : Array();
	}

	TW_BOUND(static Dictionary, _scenes_began) { return scenes_began.get(); }

	TW_WARNING(_warn_time, TWMachineBase *m, int32_t index, int32_t which, const Variant &about, const Variant &now,
			const Variant &value) {
		static constexpr Warning warnings[] = {
			"Get Time on {machine} has no variable to put the time of day in. Pick one under Store In, or Store Hour In.",
			"Get Time on {machine} has no variable to put the time in. Pick one under Store In.",
			"Get Time on {machine} could not see {about} begin, as its design was loaded after that, so Since Scene Started counts from now.",
			"Get Time on {machine}: {about} holds {held}, and this time is {time}, so it was not changed. Store it in a variable of that kind.",
		};
		// BEGAN_UNSEEN names the scene, so it is dropped when that is no longer a node. The other
		// causes pass a variable's name or nothing, and need only the machine.
		if (m && (which != BEGAN_UNSEEN || as_node(about))) {
			report_warning(warnings, which, m, index,
					{ { "about", about }, { "held", kind_in_words(now) }, { "time", kind_in_words(value) } });
		}
	}

	String clock_summary() const {
		const String stored = stores_in_line({ { store_in, "the time of day" }, { store_hour_in, "the hour" },
				{ store_minute_in, "the minute" }, { store_second_in, "the second" } });
		return name_or(stored, "Get the time of day " + not_picked());
	}
};

// Scenes.

static int64_t milliseconds() {
	// Signed, to fit the typed dictionary and to be subtracted without wrapping round.
	return int64_t(Time::get_singleton()->get_ticks_msec());
}

// Overwrites an entry that is there already. The signal calls it when a scene joins the root, and
// seconds_in_scene calls it for a scene that was not seen to join.
static void note_scene_began(const Object *scene) {
	scenes_began.get()[int64_t(scene->get_instance_id())] = milliseconds();
}

// Each new action gets here, so the mark on the root keeps the signals from being connected again.
// It is set on the root itself, so another root would get connections of its own.
static void watch_children_of(Node *root) {
	if (root->has_meta(TW_NAME("_tarnwick_scene_starts"))) {
		return;
	}
	root->set_meta(TW_NAME("_tarnwick_scene_starts"), true);
	// The signal comes for direct children only, which are the current scene and the autoloads,
	// not for the nodes inside them.
	root->connect(TW_NAME("child_entered_tree"),
			late_call(root, "Get Time: a scene begins",
					[](Node *, const LateArguments &scene) { note_scene_began(object_in(scene[0])); }));
	root->connect(TW_NAME("child_exiting_tree"),
			late_call(root, "Get Time: a scene ends", [](Node *, const LateArguments &scene) {
				// The scene still exists while it is leaving, so its id can be read. Without this
				// the dictionary would grow with each change of scene, and one that is put back
				// would keep its old start.
				scenes_began.get().erase(int64_t(object_in(scene[0])->get_instance_id()));
			}));
}

static void watch_scene_starts() {
	const Engine *engine = Engine::get_singleton();
	// In the editor no game runs, so the tree counts as missing and nothing is watched.
	const SceneTree *tree = engine->is_editor_hint() ? nullptr : Object::cast_to<SceneTree>(engine->get_main_loop());
	Node *root = tree ? tree->get_root() : nullptr;
	if (!root) {
		return;
	}
	// A scene may be loaded in the background, from where the tree must not be touched.
	if (OS::get_singleton()->get_thread_caller_id() == OS::get_singleton()->get_main_thread_id()) {
		watch_children_of(root);
	} else {
		// A deferred call runs on the main thread, where the root may be given its mark and its
		// connections.
		late_call(root, "Get Time: watch the scenes", [](Node *same_root, const LateArguments &) {
			watch_children_of(same_root);
		}).call_deferred();
	}
}

// The current scene, or an autoload.
static Node *scene_of(Node *node) {
	const SceneTree *tree = node->get_tree();
	// A node is not its own ancestor, so a machine that is itself the root of the current scene
	// goes on to the climb below, which gives the same node back.
	if (Node *current = tree->get_current_scene(); current && current->is_ancestor_of(node)) {
		return current;
	}
	const Node *root = tree->get_root();
	// Climbs until the parent is the root. From a machine at root/Music/Player/Machine it stops at
	// Music, which is the id that the signals noted.
	for (Node *above = node->get_parent(); above && above != root; above = above->get_parent()) {
		node = above;
	}
	return node;
}

static double seconds_in_scene(Work<TWGetTimeAction> &work) {
	// Outside the tree there is no scene to look for, and get_tree would give nothing to ask. The
	// answer is then 0, without a warning.
	if (!work.machine->is_inside_tree()) {
		return 0;
	}
	// A machine stays in its scene until it leaves the tree. The time of the scene may be set anew.
	static UntilChanged<int64_t> scenes("tree_exited");
	const int64_t scene =
			scenes.of(work.machine, [&](int64_t &r_id) { r_id = int64_t(scene_of(work.machine)->get_instance_id()); });
	const Variant began = scenes_began.get().get(scene, Variant());
	// Tested by type, as a number, even 0, would be a real start. Noting the scene now means that
	// later reads find an entry: the first gives 0 with a warning, and one 2.5 seconds later gives
	// 2.5 without.
	if (began.get_type() == Variant::NIL) {
		const Object *seen_late = ObjectDB::get_instance(scene);
		note_scene_began(seen_late);
		TW_WARN(work, _warn_time, BEGAN_UNSEEN, Variant(seen_late));
		return 0;
	}
	// Begun at 4200 and read at 6700 gives 2500 milliseconds, so 2.5. The conversion comes before
	// the division to keep the fraction.
	return double(milliseconds() - int64_t(began)) / 1000;
}

// Reading.

static double seconds_asked_for(Work<TWGetTimeAction> &work) {
	switch (work->what) {
		case TWGetTimeAction::SINCE_SCENE_STARTED:
			return seconds_in_scene(work);
		case TWGetTimeAction::IN_THIS_STATE:
			return work.machine->state_time();
		case TWGetTimeAction::DELTA:
			// The two kinds of frame have their own deltas, so it depends on which of them the
			// action is running in.
			return Engine::get_singleton()->is_in_physics_frame() ? work.machine->get_physics_process_delta_time()
																  : work.machine->get_process_delta_time();
		// Since Startup. SYSTEM_TIME does not come here, as read_time has sent it to read_clock.
		default:
			return double(milliseconds()) / 1000;
	}
}

static void store_time(Work<TWGetTimeAction> &work, const StringName &variable, const Variant &time) {
	// When the value does not fit, the warning gets what the variable holds now beside the time,
	// to name both kinds.
	if (!work.store_fitted(variable, time)) {
		TW_WARN(work, _warn_time, UNFIT, Variant(variable), work.variable(variable), time);
	}
}

static void read_clock(Work<TWGetTimeAction> &work) {
	// Each of the four may be empty, but not all of them. Then there is nothing to store, and the
	// clock is not read.
	if (is_empty(work->store_in) && is_empty(work->store_hour_in) && is_empty(work->store_minute_in) &&
			is_empty(work->store_second_in)) {
		return TW_WARN(work, _warn_time, NO_CLOCK_VARIABLE);
	}
	// One look at the clock, so that the text and the numbers agree.
	const Dictionary now = Time::get_singleton()->get_time_dict_from_system();
	const Variant hour = now[TW_NAME("hour")];
	const Variant minute = now[TW_NAME("minute")];
	const Variant second = now[TW_NAME("second")];
	if (!is_empty(work->store_in)) {
		// Padded to two digits, so 9, 5 and 3 become 09:05:03.
		store_time(work, work->store_in, vformat("%02d:%02d:%02d", hour, minute, second));
	}
	store_time(work, work->store_hour_in, hour);
	store_time(work, work->store_minute_in, minute);
	store_time(work, work->store_second_in, second);
}

static void read_time(Work<TWGetTimeAction> &work) {
	if (work->what == TWGetTimeAction::SYSTEM_TIME) {
		read_clock(work);
	} else if (is_empty(work->store_in)) {
		// Checked before the time is worked out, so that a missing variable does not also bring
		// the warning about a scene that began unseen.
		TW_WARN(work, _warn_time, NO_VARIABLE);
	} else {
		const double seconds = seconds_asked_for(work);
		store_time(work, work->store_in, seconds);
	}
}

TW_DESCRIBE(TWGetTimeAction) {
	kind.does<read_time>();

	TW_SETTING(what, "Which time to read.");
	TW_SETTING(store_in,
			"The variable the time goes into. It holds a float of seconds, or for System Time the time of day as text, such as 14:05:09.");
	TW_SETTING(
			store_hour_in, "For System Time, the int variable the hour goes into, from 0 to 23. Empty keeps nothing.")
			.shown_for<&self_type::what, SYSTEM_TIME>();
	TW_SETTING(store_minute_in,
			"For System Time, the int variable the minute goes into, from 0 to 59. Empty keeps nothing.")
			.shown_for<&self_type::what, SYSTEM_TIME>();
	TW_SETTING(store_second_in,
			"For System Time, the int variable the second goes into, from 0 to 59. Empty keeps nothing.")
			.shown_for<&self_type::what, SYSTEM_TIME>();
}
