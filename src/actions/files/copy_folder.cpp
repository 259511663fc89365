/*
 * Copies a folder on a job of its own while the game runs on. On entering, start begins the job
 * and keeps its number in Memory; look_at_job asks for the outcome on each update, and end_with
 * turns it into an event and, on failure, a stored text and a warning. Leaving runs stop_waiting,
 * which gives up the outcome but not the copy. The bound method copy and the native helper use no
 * job and block until the copy is over.
 */
#include "folder_copy.hpp"
#include "named_path.hpp"
#include "problem_words.hpp"

#include "kind/kind.hpp"

using namespace godot;

class TWCopyFolderAction : public TWMachineAction {
	TW_KIND(TWCopyFolderAction, TWMachineAction,
			"Copy a folder with all that is in it to another place, such as the saves into a backup. The game goes on meanwhile, and the action finishes when the copy does. Leaving the state does not stop the copy.")

	String from;
	String to;
	// While true, a folder or a file already at the target ends the copy with TARGET_TAKEN before
	// anything is written.
	bool only_if_new = true;
	StringName done_event;
	StringName failed_event;
	StringName store_problem_in;

	struct Memory {
		// 0 stands for no job. Real numbers start at 1, so looking up or abandoning 0 finds
		// nothing.
		int64_t job = 0;
	};

	String summary_default() const override { return vformat("Copy %s to %s", name_or(from), name_or(to)); }

	// At once, while the game waits. Answers with what went wrong, or with nothing.
	TW_BOUND(static String, copy, const String &source, const String &target, bool only_if_new) {
		const CopyOutcome outcome = copy_folder({ source, target, only_if_new });
		return _problem_words(outcome.code, outcome.detail);
	}
	TW_BOUND(static String, _problem_words, int32_t which, const String &about);

	TW_PLAIN_WARNING_OF(_warn_copy, const String &problem, "Copy Folder: {problem}", { "problem", problem })
};

String TWCopyFolderAction::_problem_words(int32_t which, const String &about) {
	// Indexed by the outcome's code, so the sentences have to stay in the order of those codes.
	static constexpr const char *problems[] = { "", "it needs both a folder to copy and a place to put it.",
		"there is no folder at {about}.", "there is already something at {about}.",
		"a folder cannot be copied into itself.", "could not make the folder {about}.", "could not open {about}.",
		"could not copy {about}." };
	return line_for(which, problems, { { "about", about } });
}

static void end_with(Work<TWCopyFolderAction> &work, const CopyOutcome &outcome) {
	if (outcome.code == CopyOutcome::COPIED) {
		work.send(work->done_event);
	} else {
		const String problem = problem_words(work, outcome.code, outcome.detail);
		// Stored before failed_event is sent, so a reaction to the event can show the text.
		work.store(work->store_problem_in, problem);
		TW_WARN(work, _warn_copy, problem);
		work.send(work->failed_event);
	}
	work.finish();
}

static void stop_waiting(Work<TWCopyFolderAction> &work) {
	// The job is only marked as unwanted. It runs to its end, and its entry is cleared away by a
	// later call once it is done.
	abandon_copy_job(work.own().job);
}

static void start(Work<TWCopyFolderAction> &work) {
	// A job left from an earlier run is given up first, so its outcome cannot be taken for that of
	// the new one.
	stop_waiting(work);
	const NamedPath source(work, work->from);
	const NamedPath target(work, work->to);
	// Paths that lead astray are turned down before a job exists. A bad source reads as a folder
	// that cannot be opened, a bad target as one that cannot be made.
	if (source.is_led_astray()) {
		return end_with(work, { CopyOutcome::CANNOT_OPEN, source.filled });
	}
	if (target.is_led_astray()) {
		return end_with(work, { CopyOutcome::CANNOT_MAKE, target.filled });
	}
	// The job keeps its own copy of the order, so later changes to the settings do not reach a
	// copy under way.
	work.own().job = start_copy_job({ source.filled, target.filled, work->only_if_new });
}

static void look_at_job(Work<TWCopyFolderAction> &work, double) {
	// Empty while the job is at work. Taking an outcome also removes the job, so it is handed over
	// once.
	if (const std::optional<CopyOutcome> outcome = take_copy_outcome(work.own().job)) {
		end_with(work, *outcome);
	}
}

static Array copy_for_scripts(const String &source, const String &target, bool only_if_new) {
	const CopyOutcome outcome = copy_folder({ source, target, only_if_new });
	// Gives the bare code and its detail, where the bound method copy gives a finished sentence.
	return Array::make(int64_t(outcome.code), outcome.detail);
}

static const NativeHelperEntry copy_folder_entry("copy_folder", helper_of<&copy_for_scripts>);

TW_DESCRIBE(TWCopyFolderAction) {
	kind.enter<start>();
	kind.update<look_at_job>();
	kind.exit<stop_waiting>();

	TW_SETTING(from, "The folder to copy, such as user://saves. {name} drops a variable's value in.");
	TW_SETTING(to, "The folder that the copy becomes, such as user://backup. {name} drops a variable's value in.");
	TW_SETTING(only_if_new,
			"Fail when something is there already. Untick it to copy into a folder that exists, replacing files of the same name.");
	TW_SETTING(done_event, "Sent when everything has been copied.");
	TW_SETTING(failed_event, "Sent when the copy could not be made, or stopped half way.");
	TW_SETTING(store_problem_in, "Store what went wrong in this variable, in words to show the player.");
}
