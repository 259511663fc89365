/*
 * Shows a dialog for picking a folder and finishes when the player has answered. Entering runs
 * ask, which builds the dialog, connects both of its signals through answer_of and adds it to the
 * root of the tree. The answer frees the dialog and reaches end_with, which stores the path and
 * sends the event. Leaving the state runs close_dialog on the dialog kept in Memory.
 */
#include "kind/kind.hpp"
#include "toolbox/gameplay/file_places.hpp"
#include "toolbox/nodes/add_child.hpp"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_dialog.hpp>

using namespace godot;

class TWChooseFolderAction : public TWMachineAction {
	TW_KIND(TWChooseFolderAction, TWMachineAction,
			"Let the player pick a folder on their computer, in the system's own window. The action finishes when they have chosen or cancelled.")

	String title = "Choose a folder";
	String start_in;
	StringName store_in;
	StringName chosen_event;
	StringName cancelled_event;

	struct Memory {
		// Kept so that close_dialog can find the dialog, which may be gone by then.
		HeldNode dialog;
	};

	String summary_default() const override { return vformat("%s = a folder the player chooses", name_or(store_in)); }
};

static void end_with(Work<TWChooseFolderAction> &work, const String &folder) {
	// An empty path stands for a cancel, and store_in then keeps its old value.
	if (folder.is_empty()) {
		work.send(work->cancelled_event);
	} else {
		// Stored before the event goes out, so whatever reacts to it can already read the folder.
		work.store(work->store_in, folder);
		work.send(work->chosen_event);
	}
	work.finish();
}

// For both of the dialog's signals: the one for a cancel brings no folder.
static Callable answer_of(FileDialog *dialog, Work<TWChooseFolderAction> &work) {
	constexpr const char *text = "Choose Folder: answered";
	// Two callables are nested: this one belongs to the action, the outer one to the dialog. The
	// dialog is thus freed even when the action can no longer be told.
	const Callable tell = work.later(
			text, [](Work<TWChooseFolderAction> &later, const LateArguments &folder) { end_with(later, folder[0]); });
	return late_call(dialog, text, [tell](FileDialog *answered, const LateArguments &arguments) {
		// It lasts until the end of the frame in which it was answered, or its state was left.
		if (answered->is_queued_for_deletion()) {
			// A second signal, or one that follows close_dialog, stops here, so the action is not
			// ended twice.
			return;
		}
		// Marked before the action is told, so a signal set off by the telling is already caught
		// by the check above.
		answered->queue_free();
		if (tell.is_valid()) {
			tell.call(arguments.size() > 0 ? String(arguments[0]) : String());
		}
	});
}

static void ask(Work<TWChooseFolderAction> &work) {
	const String start = place_on_disk(fill_in(work->start_in, work.machine, work.target()));
	const SceneTree *tree = work.tree();
	// Without a tree there is nowhere to show the dialog. It counts as a cancel, so the action
	// does not wait forever.
	if (!tree) {
		return end_with(work, String());
	}
	FileDialog *dialog = memnew(FileDialog);
	dialog->set_file_mode(FileDialog::FILE_MODE_OPEN_DIR);
	dialog->set_access(FileDialog::ACCESS_FILESYSTEM);
	dialog->set_use_native_dialog(true);
	dialog->set_title(work->title);
	// Where the system has no dialog the engine shows its own, which a settings menu needs while the game is paused.
	dialog->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	// A starting folder that is missing is passed over, and the dialog opens wherever it would by
	// itself.
	if (!start.is_empty() && DirAccess::dir_exists_absolute(start)) {
		dialog->set_current_dir(start);
	}
	dialog->connect(TW_NAME("dir_selected"), answer_of(dialog, work));
	dialog->connect(TW_NAME("canceled"), answer_of(dialog, work));
	work.own().dialog = HeldNode(dialog);
	// A window can pop up only inside the tree, so this waits for the callback after adding. The
	// 0.6 is a share of the parent's size: 1152 by 648 in one of 1920 by 1080.
	add_child_safely(
			work.machine, tree->get_root(), dialog, [](FileDialog *added) { added->popup_centered_ratio(0.6); });
}

static void close_dialog(Work<TWChooseFolderAction> &work) {
	if (Node *dialog = work.own().dialog.get()) {
		dialog->queue_free();
	}
}

TW_DESCRIBE(TWChooseFolderAction) {
	kind.enter<ask>();
	kind.exit<close_dialog>();

	TW_SETTING(title, "What the window says at the top.");
	TW_SETTING(start_in,
			"The folder it shows first. Empty leaves that to the computer. {name} drops a variable's value in.");
	TW_SETTING(store_in, "Store the folder's full path in this variable.");
	TW_SETTING(chosen_event, "Sent when the player has picked a folder.");
	TW_SETTING(cancelled_event, "Sent when the player closes the window without picking one.");
}
