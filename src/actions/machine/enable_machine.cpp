/*
 * Starts, stops, restarts, pauses or resumes another machine. act finds that machine from the path
 * and decides whether the order is carried out now, dropped or left until the machine has started.
 * tell is what finally carries out an order that had to wait.
 */
#include "base/node_paths.hpp"
#include "kind/kind.hpp"

using namespace godot;

class TWEnableMachineAction : public TWMachineAction {
	TW_KIND(TWEnableMachineAction, TWMachineAction,
			"Switch another machine on or off, to stop a patrol while a cutscene plays or wake a trap when a lever is pulled.")

	TW_ENUM(What, START, STOP, RESTART, PAUSE, RESUME)

	NodePath machine_path;
	What what = START;

	String summary_default() const override {
		return vformat("%s %s", what_in_words().capitalize(), name_in_line(machine_path, ""));
	}

	// The words follow the order of What. The range is checked first, so a number outside the enum
	// gives an empty text and doesn't read past the array.
	String what_in_words() const {
		static const char *const words[] = { "start", "stop", "restart", "pause", "resume" };
		return what >= START && what <= RESUME ? words[what] : "";
	}

	TW_PLAIN_WARNING(_warn_no_machine,
			"Enable Machine on {machine}: Machine points at no machine, so there is nothing to {do}. Pick a Machine, or a node with one under it.",
			{ "do", what_in_words() })
};

static void tell(TWMachine *machine, TWEnableMachineAction::What what) {
	switch (what) {
		case TWEnableMachineAction::START:
			// start() would begin a running machine anew, which is what RESTART is for, so START
			// leaves a running one alone.
			if (!machine->is_running()) {
				machine->start();
			}
			break;
		case TWEnableMachineAction::STOP:
			machine->stop();
			break;
		case TWEnableMachineAction::RESTART:
			// Stops first if it has to.
			machine->start();
			break;
		case TWEnableMachineAction::PAUSE:
		case TWEnableMachineAction::RESUME:
			machine->set_paused(what == TWEnableMachineAction::PAUSE);
			break;
	}
}

static void act(Work<TWEnableMachineAction> &work) {
	// A STOP for a machine that is ready happens at once, and a RESTART for one about to start is
	// dropped. Everything else goes through once_started, with what copied into the call, so a
	// later change to the setting doesn't alter an order already given.
	TWMachine *other = TWMachine::machine_of(node_at(work.machine, work->machine_path));
	if (!other) {
		TW_WARN(work, _warn_no_machine);
	} else if (work->what == TWEnableMachineAction::STOP && other->is_node_ready()) {
		// One that waits in a room that is switched off never begins.
		other->stop();
	} else if (work->what != TWEnableMachineAction::RESTART || !other->is_about_to_start()) {
		// One that has yet to begin is new anyway.
		other->once_started(late_call(other, "Enable Machine",
				[what = work->what](TWMachine *started, const LateArguments &) { tell(started, what); }));
	}
}

TW_DESCRIBE(TWEnableMachineAction) {
	kind.does_once<act>();

	TW_SETTING(machine_path, "The machine to act on. It can be a Machine node or a node with one under it.");
	TW_SETTING(what, "What to do to it.");
}
