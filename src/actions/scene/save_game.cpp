/*
 * Carries out one choice on a save slot, which is a pair of files: one for values and one for the
 * scene. When the action starts, save_game calls carry_out, which turns the slot's name into paths
 * and hands values to write_save_file or read_save_file and scenes to the addon's scene_save. The
 * reply comes back as a Variant, because loading a scene can also say that it is too early. From
 * it save_game either lets the machine begin again later or stores the result, sends one of two
 * events and finishes.
 */
#include "save_file.hpp"

#include "kind/kind.hpp"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/project_settings.hpp>

using namespace godot;

class TWSaveGameAction : public TWMachineAction {
	TW_KIND(TWSaveGameAction, TWMachineAction,
			"Keep the game's progress between runs. Save this machine's variables and the global ones to a slot, load them again, delete a slot, or ask whether there is one, for a Continue button. A save that fails leaves the earlier one as it was.")

	TW_ENUM(What, SAVE, LOAD, DELETE, EXISTS, SAVE_THE_SCENE, LOAD_THE_SCENE)

	What what = SAVE;
	String slot = "save";
	StringName slot_variable;
	TypedArray<StringName> variables;
	StringName store_worked_in;
	StringName worked_event;
	StringName failed_event;

	String summary_default() const override {
		// The lines stand in the order of What, so a new choice needs its line at the same place.
		static constexpr const char *lines[] = { "Save {names} to {slot}", "Load {names} from {slot}", "Delete {slot}",
			"Is there a {slot}?", "Save the scene to {slot}", "Load the scene from {slot}" };
		const String names =
				variables.is_empty() ? String("every variable") : String(", ").join(PackedStringArray(variables));
		return line_for(what, lines, { { "slot", slot }, { "names", names } }, SAVE);
	}
	bool finishes_as_it_starts_default() const override { return true; }
	// Only saving reads the listed variables. With none listed this names none, though the save
	// then takes them all.
	PackedStringArray variables_read_default() const override {
		return what == SAVE ? PackedStringArray(variables) : PackedStringArray();
	}

	// This and _load work on the path they are given: unlike carry_out they look up no slot and
	// don't ask whether the machine is resuming.
	TW_BOUND(bool, _save, TWMachineBase *m, const String &path) const {
		ERR_FAIL_NULL_V(m, false);
		return write_save_file(m, variables, path);
	}
	TW_BOUND(bool, _load, TWMachineBase *m, const String &path) const {
		ERR_FAIL_NULL_V(m, false);
		return read_save_file(m, variables, path);
	}
	TW_BOUND(String, _path, TWMachineBase *m) const;
	TW_BOUND(static bool, _holds_an_object, const Variant &value) { return holds_an_object(value); }
	TW_BOUND(static String, folder) { return save_folder; }
};

struct SlotFiles {
	String values;
	String scene;

	// The scene's path is made from the values' path, so values must stay declared before scene. A
	// slot "a/b" gives a_b.json and a_b.scene.json in the save folder.
	explicit SlotFiles(const String &p_slot) :
			values(vformat("%s/%s.json", save_folder, p_slot.validate_filename())),
			scene(values.trim_suffix(".json") + ".scene.json") {}

	// One of the two is enough, so a slot in which only the scene was saved exists too.
	bool exist() const { return FileAccess::file_exists(values) || FileAccess::file_exists(scene); }
};

// A variable that is still empty is no other slot's name.
static SlotFiles files_of(const TWMachineBase *machine, const TWSaveGameAction &action) {
	return SlotFiles(text_of(machine->get_value(action.slot_variable, action.slot)));
}

// Players have older saves, in which slot 2 of a float variable is called "2.0".
static SlotFiles old_files_of(const TWMachineBase *machine, const TWSaveGameAction &action) {
	return SlotFiles(machine->get_value(action.slot_variable, action.slot).stringify());
}

// Gives the path under the present name, even where only a file under the older name is there.
String TWSaveGameAction::_path(TWMachineBase *m) const {
	ERR_FAIL_NULL_V(m, String());
	return files_of(m, *this).values;
}

// Half a save that is left would still be offered to the player.
static bool delete_files(std::initializer_list<SlotFiles> slots) {
	// True only if at least one file was there and none remains, so deleting an empty slot counts
	// as failed. After a failed removal the others are still tried. A path that comes twice does
	// no harm, as it is gone by the second check.
	bool found = false;
	bool is_left = false;
	for (const SlotFiles &slot : slots) {
		for (const String &path : { slot.values, slot.scene }) {
			if (FileAccess::file_exists(path)) {
				found = true;
				is_left |= DirAccess::remove_absolute(ProjectSettings::get_singleton()->globalize_path(path)) != OK;
			}
		}
	}
	return found && !is_left;
}

// Whether it worked, or ERR_BUSY if the scene has yet to begin.
static Variant carry_out(Work<TWSaveGameAction> &work) {
	// Who has saved goes on behind that once it is loaded. The game's values may not be there yet.
	const bool saves = is_any_of(work->what, TWSaveGameAction::SAVE, TWSaveGameAction::SAVE_THE_SCENE);
	// Counts as worked though nothing is written, so the worked event is still sent.
	if (saves && work.machine->is_resuming()) {
		return true;
	}
	work.progress(); // Until then he isn't done.
	const SlotFiles files = files_of(work.machine, *work);
	const SlotFiles old = old_files_of(work.machine, *work);
	// The pair is chosen as a whole, never one file from each name. Loading and asking fall back
	// to the older name, while saving writes under the present one, which is preferred from then
	// on.
	const SlotFiles &there = files.exist() ? files : old;
	switch (work->what) {
		case TWSaveGameAction::LOAD:
			if (!read_save_file(work.machine, work->variables, there.values)) {
				return false;
			}
			// Whoever loads some of them, such as the volume, goes on where he is.
			if (work->variables.is_empty() && FileAccess::file_exists(there.scene)) {
				addon::carry_over.call(TW_NAME("go_back_to"), there.scene);
			}
			return true;
		case TWSaveGameAction::DELETE:
			return delete_files({ files, old });
		case TWSaveGameAction::EXISTS:
			return there.exist();
		case TWSaveGameAction::SAVE_THE_SCENE:
			return addon::scene_save.call(TW_NAME("save"), work.machine, files.scene).booleanize();
		case TWSaveGameAction::LOAD_THE_SCENE:
			// Passed on as it is, unlike the reply to saving, so that ERR_BUSY reaches save_game.
			return addon::scene_save.call(TW_NAME("load_into"), work.machine, there.scene);
		default:
			return write_save_file(work.machine, work->variables, files.values);
	}
}

static void save_game(Work<TWSaveGameAction> &work) {
	const Variant answer = carry_out(work);
	// ERR_BUSY isn't zero, so booleanize would take it for success. Leaving here stores nothing,
	// sends nothing and doesn't finish the action.
	if (answer.get_type() == Variant::INT && int64_t(answer) == ERR_BUSY) {
		return work.machine->begin_after_frame();
	}
	const bool worked = answer.booleanize();
	// Stored before the event is sent, so that whoever reacts to the event can already read the
	// result.
	work.store(work->store_worked_in, worked);
	work.send(worked ? work->worked_event : work->failed_event);
	work.finish();
}

static const NativeHelperEntry save_entry("save_game_save", helper_of<&TWSaveGameAction::_save>);
static const NativeHelperEntry load_entry("save_game_load", helper_of<&TWSaveGameAction::_load>);
static const NativeHelperEntry path_entry("save_game_path", helper_of<&TWSaveGameAction::_path>);
static const NativeHelperEntry holds_an_object_entry("save_game_holds_an_object", helper_of<&holds_an_object>);

TW_DESCRIBE(TWSaveGameAction) {
	kind.enter<save_game>();

	TW_SETTING(what,
			"What to do with the slot. Save The Scene and Load The Scene keep the state of the whole scene, in a second file of the slot.");
	TW_SETTING(slot, "The name of the save. Give each its own to keep several.");
	TW_SETTING(slot_variable,
			"Take the slot's name from this variable instead, such as the number of the slot that the player picked.");
	TW_SETTING(variables,
			"The variables to save or load. Empty takes every one, and the global ones too. Nodes and resources are never saved.")
			.shown_for<&self_type::what, SAVE, LOAD>();
	TW_SETTING(store_worked_in, "Store whether it worked in this variable. For Exists, whether there is such a save.");
	TW_SETTING(worked_event, "Sent when it worked, or when the save exists.");
	TW_SETTING(failed_event, "Sent when it did not work, or when there is no such save.");
}
