/*
 * Asks a condition and, when the answer is false, prints an error and pauses the game, closes it
 * or carries on. make_sure() does one round of asking and tells whether the matter is settled;
 * start() and go_on() call it according to the run mode. On Every Frame the action finishes first
 * and keeps asking, otherwise it finishes once the matter is settled.
 */
#include "actions/logic/check.hpp"
#include "base/property_records.hpp"
#include "toolbox/variables/state_name.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/os.hpp>

using namespace godot;

// A check that stops the game when its question turns out false.
class TWAssertAction : public TWCheckAction {
	TW_KIND(TWAssertAction, TWCheckAction,
			"Make sure something that must always be true is true, and stop the game as soon as it is not, with a message in the Output panel saying what went wrong and where. Check such things as health never below 0, a door that is never open while its alarm is on, or a key that is always there when the vault state starts. A mistake in a template then shows up where it happens, not as something odd much later. It asks the same kind of question a Check does. On Every Frame it keeps asking for as long as the state runs, and never holds the state up. Stopping pauses the game where it is, and you can look round it in the editor while it is frozen. It can also close the game, or only print the message and carry on.")

	TW_ENUM(WhenFalse, PAUSE, QUIT, CARRY_ON)

	String message;
	WhenFalse when_false = PAUSE;
	bool debug_only = true;

	struct Memory {
		// Empty until the first answer, which tells "not asked yet" from "was right".
		std::optional<bool> was_wrong;
	};

	TWAssertAction();

	String summary_default() const override {
		// In the order of WhenFalse, whose value picks the entry.
		static constexpr const char *ends[] = { "pause the game", "close the game", "say so" };
		return vformat("Make sure %s, or %s", question(), line_for(when_false, ends, {}, PAUSE));
	}
	bool finishes_as_it_starts_default() const override {
		return repeats() || condition.is_null() || !condition->get_wait_for_actions();
	}
	// On Every Frame start() finishes the action at once, and go_on() still has to be called after
	// that.
	bool works_after_finishing_default() const override { return repeats(); }

	TW_PLAIN_WARNING(_warn_nothing_to_ask,
			"Assert on {machine} has no question to ask, so it makes sure of nothing. Add it again from Add Action.")
	TW_BOUND(void, _say_failed, TWMachineBase *m) const {
		if (message.is_empty() && condition.is_null()) {
			return;
		}
		const String place = name_of_state(m ? m->running_state() : Ref<Resource>(), "no state");
		// The line below puts its own full stop at the end, so "The player has a key." would
		// otherwise end in two.
		const String text = message.is_empty() ? vformat("%s is not true", question()) : message.trim_suffix(".");
		String line = vformat("Assert failed on %s, in %s: %s.", m ? String(m->get_name()) : String(), place, text);
		if (when_false == QUIT) {
			line += " The game was closed.";
		} else if (when_false == PAUSE) {
			line += " The game is paused where it went wrong. Look round it, then stop it from the editor.";
		}
		UtilityFunctions::push_error(line);
	}

	void _validate_property(PropertyInfo &p_property) const {
		// make_sure() reads none of these, so they would do nothing in the inspector.
		static const char *const of_checks_only[] = { "store_in", "true_event", "false_event", "only_when_it_changes" };
		for (const char *name : of_checks_only) {
			if (p_property.name == StringName(name)) {
				hide_from_inspector(p_property);
			}
		}
	}
};

TWAssertAction::TWAssertAction() {
	set_run_mode(EVERY_FRAME);
	// Made by its class name, so its header isn't needed here. Should that give no such condition,
	// the field stays null and make_sure() warns.
	condition = Ref<TWMachineCondition>(
			Object::cast_to<TWMachineCondition>(ClassDBSingleton::get_singleton()->instantiate("TWVariableCondition")));
}

// False when it has to be asked again later.
static bool make_sure(Work<TWAssertAction> &work) {
	if (work->debug_only && !OS::get_singleton()->is_debug_build()) {
		// Counts as settled, so that an action that runs once still finishes when the question is
		// skipped.
		return true;
	}
	const Ref<TWMachineCondition> condition = work->condition;
	if (condition.is_null()) {
		TW_WARN(work, _warn_nothing_to_ask);
		return true;
	}
	if (work->must_wait(work.machine, work.index)) {
		return false;
	}
	const bool is_wrong = !work.machine->ask(condition.ptr(), work.index);
	// Looked at before the answer is used: one that is still undecided must not be taken for
	// false, nor be remembered in was_wrong.
	if (condition->take_undecided()) {
		return false;
	}
	// is_news() stands before the test for a wrong answer, so that right answers reach was_wrong
	// too. A question that goes false, false, true, false is then reported twice, not three times.
	if (!work.still_here() || !is_news(work.own().was_wrong, is_wrong) || !is_wrong) {
		return true;
	}
	SceneTree *tree = work.tree();
	TW_CALL(work, _say_failed, work.machine);
	if (tree && work->when_false == TWAssertAction::QUIT) {
		// The tree quits at the end of the frame, so the rest of this one still runs. The exit
		// code 1 tells whatever started the game that it failed.
		tree->quit(1);
	} else if (tree && work->when_false == TWAssertAction::PAUSE) {
		tree->set_pause(true);
	}
	return true;
}

static void make_sure_once(Work<TWAssertAction> &work) {
	// make_sure() returns true for a skipped or missing question before it comes to its own
	// must_wait(). Asking here as well keeps the action from finishing too early in those cases.
	if (!work->must_wait(work.machine, work.index) && make_sure(work)) {
		work.finish();
	}
}

static void start(Work<TWAssertAction> &work) {
	if (!work.every_frame()) {
		make_sure_once(work);
		return;
	}
	// Finished before the first question, so that the state is not held up. The result of
	// make_sure() can be dropped, as go_on() asks again.
	work.finish();
	make_sure(work);
}

static void go_on(Work<TWAssertAction> &work, double) {
	if (work.every_frame()) {
		make_sure(work);
	} else if (!work.machine->is_finished(work.index)) {
		// Tries again on each update until the matter is settled; once finished, it isn't asked
		// any more.
		make_sure_once(work);
	}
}

TW_DESCRIBE(TWAssertAction) {
	kind.ends_by_run_mode();
	kind.enter<start>();
	kind.update<go_on>();

	TW_SETTING(message,
			"What must be true, in your own words, such as \"The player always has a key here\". This is printed in the Output panel when it is not. Empty prints the question itself.");
	TW_SETTING(when_false, "What happens when it is not true.");
	TW_SETTING(debug_only, "Only while you test the game from the editor. A game exported for players skips it.");
}
