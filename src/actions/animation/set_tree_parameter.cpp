/*
 * Writes one parameter of an AnimationTree, either a value or a request to a OneShot. On entering,
 * the tree and the parameter are checked first, and a missing one gives up with a warning. A value
 * is then written once, or again on each update with optional easing. A request is sent once, and
 * if its end is awaited, later updates read the shot's "active" parameter until it has gone on and
 * off again. Memory holds what that wait needs, along with a mark for a missing parameter.
 */
#include "base/cache.hpp"
#include "kind/kind.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/nodes/properties.hpp"

#include <godot_cpp/classes/animation_node_one_shot.hpp>
#include <godot_cpp/classes/animation_tree.hpp>

using namespace godot;

// The first two index one table in _warn_tree and the last three another, counted from NO_BOOL, so
// the order matters within both groups and the last three must stay together.
enum { NO_TREE, NO_PARAMETER, NO_BOOL, NO_VECTOR2, NO_FLOAT };

class TWSetTreeParameterAction : public TWMachineAction {
	TW_KIND(TWSetTreeParameterAction, TWMachineAction,
			"Set one of an AnimationTree's parameters. It can be a blend position that picks between walk and run by speed, a blend amount that fades one layer over another, a condition that lets the tree's state machine move on, or a OneShot, such as an attack or a hit reaction, played over whatever else is playing. A Machine tells an animated character what is happening this way, and the tree works out which clip to play. Pick the parameter from the list beside it, read from the tree itself, and Kind follows what it holds.")

	// Scripts know it as Kind, a name that is taken here.
	enum Holds : int64_t { FLOAT, VECTOR2, BOOL, ONE_SHOT };
	// The names have to stand in the order of the enum's values.
	static EnumText text_of_enum(Holds) { return { "Kind", "FLOAT, VECTOR2, BOOL, ONE_SHOT" }; }
	// The order is relied on by the list of engine requests in ask_one_shot.
	TW_ENUM(Request, FIRE, ABORT, FADE_OUT)

	NodePath tree_path;
	StringName parameter = "blend_position";
	// Decides which of the fields below is written. The others are ignored.
	Holds kind = FLOAT;
	double value = 0;
	StringName value_variable;
	Vector2 direction;
	StringName direction_variable;
	bool condition = true;
	Request request = FIRE;
	bool wait_for_end = false;
	// Units per second, for floats and vectors. Zero writes the goal at once.
	double smoothing = 0;

	struct Memory {
		// Set when the tree lacks the parameter, so that go_on doesn't write to it on each update
		// after the action gave up.
		bool is_missing = false;
		// Since a one-shot was asked for.
		uint64_t frame = 0;
		uint64_t physics_frame = 0;
		// Counts the looks made while the shot had yet to show as active.
		int updates = 0;
		// Tells a shot that has ended from one that has not started, as "active" is false for
		// both.
		bool has_begun = false;
	};

	TWSetTreeParameterAction() { set_run_mode(EVERY_FRAME); }

	bool fires() const { return kind == ONE_SHOT && request == FIRE; }
	bool waits() const { return fires() && wait_for_end; }

	String summary_default() const override {
		const String on = on_in_line(tree_path);
		if (kind == ONE_SHOT) {
			const String verb = label_of(text_of_enum(request), request < 0 ? request + FADE_OUT + 1 : request);
			// "Attack/request" is shown as Attack. A parameter without a slash has no base
			// directory, so its whole name is shown.
			const String shot = name_or(String(parameter).get_base_dir(), parameter);
			return verb.is_empty() ? String()
								   : vformat("%s %s%s%s", verb, shot, on, waits() ? ", and wait for its end" : "");
		}
		const String written = kind == BOOL ? String(condition ? "true" : "false")
				: kind == VECTOR2			? name_or(direction_variable, UtilityFunctions::str(direction))
											: name_or(value_variable, number(value));
		return vformat("%s = %s%s", parameter, written, on);
	}
	bool uses_run_mode_default() const override { return kind != ONE_SHOT; }
	// A OneShot finishes at once unless its end is awaited, and its run mode plays no part. The
	// other kinds finish at once when they don't repeat.
	bool finishes_as_it_starts_default() const override { return kind == ONE_SHOT ? !waits() : !repeats(); }
	bool works_after_finishing_default() const override {
		return kind != ONE_SHOT && TWMachineAction::works_after_finishing_default();
	}

	// Picks the Kind that fits the value a parameter holds. An int at "Attack/request" gives
	// ONE_SHOT, while an int at a path that ends otherwise is treated as a number, as is a type
	// that isn't listed.
	TW_BOUND(static int64_t, kind_for, const String &path, const Variant &held) {
		switch (held.get_type()) {
			case Variant::BOOL:
				return BOOL;
			case Variant::VECTOR2:
				return VECTOR2;
			case Variant::INT:
				return path.ends_with("/request") ? ONE_SHOT : FLOAT;
			default:
				return FLOAT;
		}
	}

	TW_WARNING(_warn_tree, TWMachineBase *m, int32_t index, int32_t which, Node *tree, const Variant &held) {
		static constexpr Warning missing[] = {
			"Set Tree Parameter on {machine}: there is no AnimationTree here to set. Pick one under Tree.",
			"Set Tree Parameter on {machine}: {tree} has no parameter called {parameter}, so nothing changes. Pick one from the list beside Parameter.",
		};
		static constexpr Warning unfit[] = {
			"Set Tree Parameter on {machine}: {parameter} holds {held}, not a bool, so it cannot be set on or off. Pick Kind to match it, or pick the parameter again from the list.",
			"Set Tree Parameter on {machine}: {parameter} holds {held}, not a Vector2. Pick Kind to match it, or pick the parameter again from the list.",
			"Set Tree Parameter on {machine}: {parameter} holds {held}, not a float. Pick Kind to match it, or pick the parameter again from the list.",
		};
		if (which >= NO_BOOL && which <= NO_FLOAT) {
			// NO_VECTOR2 less NO_BOOL is 1, the second entry of this table.
			report_warning(unfit[which - NO_BOOL], m, vformat("tree:%s", parameter),
					{ { "parameter", parameter }, { "held", kind_in_words(held) } });
		} else if (which == NO_TREE || tree) {
			report_warning(missing, which, m, index, { { "tree", tree }, { "parameter", parameter } });
		}
	}

	// The choices are offered as the engine spells its types.
	void _validate_property(PropertyInfo &p_property) const {
		if (p_property.name == TW_NAME("kind")) {
			// The numbers must match the values of Holds, since they are what is stored.
			p_property.hint_string = "float:0,Vector2:1,bool:2,OneShot:3";
		}
	}
};

using Action = TWSetTreeParameterAction;

// Turns "Locomotion/blend_position" into "parameters/Locomotion/blend_position", the path under
// which the tree has it. The cache is shared by all these actions and saves building the string on
// each update.
static StringName path_of(const StringName &parameter) {
	static Cache<StringName, StringName> paths;
	return paths.get(parameter, [](const String &name) { return StringName("parameters/" + name); });
}

// "Attack/request" fires the one-shot that "parameters/Attack/active" tells of.
static StringName active_path_of(const StringName &request) {
	static Cache<StringName, StringName> paths;
	return paths.get(request,
			[](const String &name) { return StringName(vformat("parameters/%s/active", name.get_base_dir())); });
}

static void write(Work<Action> &work, AnimationTree &tree, double delta) {
	const StringName path = path_of(work->parameter);
	// Read before writing for two reasons: its type must fit Kind, or nothing is written, and
	// easing sets out from it.
	const Variant held = tree.get(path);
	// A delta of 0 turns easing off, which is how start writes the goal at once.
	const bool eases = delta > 0 && work->smoothing > 0;
	// The furthest the value may go in this update. With a smoothing of 5 and a delta of 0.02 that
	// is 0.1, so going from 0 to 1 takes ten updates.
	const double step = delta * work->smoothing;
	if (work->kind == Action::BOOL) {
		if (held.get_type() != Variant::BOOL) {
			return TW_WARN(work, _warn_tree, NO_BOOL, nullptr, held);
		}
		tree.set(path, work->condition);
	} else if (work->kind == Action::VECTOR2) {
		if (held.get_type() != Variant::VECTOR2) {
			return TW_WARN(work, _warn_tree, NO_VECTOR2, nullptr, held);
		}
		const Vector2 goal = as_vector2(work.variable(work->direction_variable, work->direction));
		// The step limits the length of the move, not each axis, so the vector heads straight for
		// its goal and stops on it without going past.
		tree.set(path, eases ? Vector2(held).move_toward(goal, real_t(step)) : goal);
	} else {
		if (!is_int_or_float(held)) {
			return TW_WARN(work, _warn_tree, NO_FLOAT, nullptr, held);
		}
		const double goal = work.number(work->value, work->value_variable);
		// Easing goes on from what the tree holds now, not from a remembered value, so a change
		// made elsewhere is picked up from where it stands.
		tree.set(path, eases ? Math::move_toward(double(held), goal, step) : goal);
	}
}

// Tells start and go_on whether a write with a delta of 0 has to be held back, as it would jump to
// the goal.
static bool eases(const Work<Action> &work) {
	return work->kind != Action::BOOL && work->smoothing > 0;
}

static void ask_one_shot(Work<Action> &work, AnimationTree &tree) {
	static constexpr int64_t requests[] = { AnimationNodeOneShot::ONE_SHOT_REQUEST_FIRE,
		AnimationNodeOneShot::ONE_SHOT_REQUEST_ABORT, AnimationNodeOneShot::ONE_SHOT_REQUEST_FADE_OUT };
	// Both counters are noted because it isn't known here which of the two the tree steps with.
	work.own().frame = Engine::get_singleton()->get_process_frames();
	work.own().physics_frame = Engine::get_singleton()->get_physics_frames();
	const int64_t request = work->request;
	// A request outside the list is reported as an error and the tree is left untouched.
	ERR_FAIL_INDEX(request, int64_t(std::size(requests)));
	tree.set(path_of(work->parameter), requests[request]);
	if (!work->waits()) {
		work.finish();
	}
}

// The tree takes the request with its next step, which is a frame or a physics step, whichever the machine's own is.
static bool may_yet_begin(Action::Memory &asked) {
	// Covers a machine and a tree that run at different rates, where a few updates of the one may
	// pass before the other has stepped.
	constexpr int least_updates = 4;
	const Engine *engine = Engine::get_singleton();
	// The count goes up on each call because it stands first. Asked at frame 100 and physics step
	// 50, the shot may still begin during the first three looks, and after that for as long as the
	// frame is at most 101 or the physics step at most 51. Both have to have moved on by two
	// before the wait is given up.
	return ++asked.updates < least_updates || engine->get_process_frames() <= asked.frame + 1 ||
			engine->get_physics_frames() <= asked.physics_frame + 1;
}

static void wait_for_one_shot(Work<Action> &work, const AnimationTree *tree) {
	auto &asked = work.own();
	// While the shot is active there is nothing more to do than note that it began.
	if (tree && tree->get(active_path_of(work->parameter)).booleanize()) {
		asked.has_begun = true;
	} else if (!tree || asked.has_begun || !may_yet_begin(asked)) {
		// Three ways lead here: the tree is gone, the shot began and is now over, or it didn't
		// begin in time. Without the last one, a request that the tree never acts on would keep
		// the slot waiting for good.
		work.finish();
	}
}

static void start(Work<Action> &work) {
	AnimationTree *tree = find_picked<AnimationTree>(work, work->tree_path);
	if (!tree) {
		return TW_GIVE_UP(work, _warn_tree, NO_TREE, nullptr);
	}
	if (!has_property(tree, path_of(work->parameter))) {
		work.own().is_missing = true;
		return TW_GIVE_UP(work, _warn_tree, NO_PARAMETER, tree);
	}
	if (work->kind == Action::ONE_SHOT) {
		ask_one_shot(work, *tree);
	} else if (!work.every_frame()) {
		// The delta of 0 sets the value at once, whatever Smoothing says.
		write(work, *tree, 0);
		work.finish();
	} else if (!eases(work)) {
		// With easing the first write is left to go_on, which has a delta to work with. Writing
		// here would jump to the goal and leave nothing to ease.
		write(work, *tree, 0);
	}
}

static void go_on(Work<Action> &work, double delta) {
	if (work.own().is_missing) {
		return;
	}
	// Looked up anew on each update, as the tree may have gone since. A value is then not written,
	// and a wait for a OneShot ends.
	AnimationTree *tree = find_picked<AnimationTree>(work, work->tree_path);
	if (work->kind == Action::ONE_SHOT) {
		wait_for_one_shot(work, tree);
	} else if (!work.every_frame()) {
		work.finish();
	} else if (tree && (delta > 0 || !eases(work))) {
		// What is on its way stands while time does.
		write(work, *tree, delta);
	}
}

TW_DESCRIBE(TWSetTreeParameterAction) {
	kind.script("set_blend");
	kind.enter<start>();
	kind.update<go_on>();

	TW_SETTING(tree_path,
			"The AnimationTree. Leave empty for Self when it is one, or the first AnimationTree under Self, whatever it is called.");
	TW_SETTING(parameter,
			"The parameter, picked from the tree's list. It is its path inside the tree without the \"parameters/\" in front, such as \"Locomotion/blend_position\", \"conditions/is_jumping\" or \"Attack/request\".");
	TW_SETTING(kind,
			"What the parameter holds, set by itself when it is picked from the list. That is a float for a blend_amount or a BlendSpace1D's blend_position, a Vector2 for a BlendSpace2D's, a bool for a condition, or a OneShot's request.");
	TW_SETTING(value, "The number written, for a float.").shown_for<&self_type::kind, FLOAT>();
	TW_SETTING(value_variable, "Read the number from this variable instead, so it can follow the character's speed.")
			.shown_for<&self_type::kind, FLOAT>();
	TW_SETTING(direction, "The direction written, for a Vector2.").shown_for<&self_type::kind, VECTOR2>();
	TW_SETTING(direction_variable, "Read the direction from this variable instead.")
			.shown_for<&self_type::kind, VECTOR2>();
	TW_SETTING(condition,
			"For a condition, on lets the tree's transitions that wait for it be taken, and off holds them back.")
			.shown_for<&self_type::kind, BOOL>();
	TW_SETTING(request,
			"For a OneShot, Fire plays it over whatever else is playing, Abort stops it at once, and Fade Out lets it fade away.")
			.shown_for<&self_type::kind, ONE_SHOT>();
	TW_SETTING(wait_for_end,
			"For a OneShot fired, finish only once it has played to its end, so a transition on FINISHED comes after the attack. Off finishes at once and lets it play.")
			.shown_when(&self_type::fires);
	TW_SETTING(smoothing,
			"On Every Frame, ease toward the new value at this many units per second. 0 sets it at once. Once always sets it at once.")
			.range("0,30,0.01,or_greater,hide_slider")
			.shown_for<&self_type::kind, FLOAT, VECTOR2>();
}
