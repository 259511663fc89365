/*
 * Remembers which kind of choice a file dialog offers, how far it may reach and where it begins.
 * The setters only store, so they can be called in any order before the dialog is shown.
 */
#pragma once

#include <godot_cpp/classes/accept_dialog.hpp>

namespace godot {

class FileDialog : public AcceptDialog {
	GDCLASS(FileDialog, AcceptDialog)

public:
	enum FileMode : int {
		FILE_MODE_OPEN_FILE = 0,
		FILE_MODE_OPEN_FILES = 1,
		FILE_MODE_OPEN_DIR = 2,
		FILE_MODE_OPEN_ANY = 3,
		FILE_MODE_SAVE_FILE = 4,
	};

	enum Access : int {
		ACCESS_RESOURCES = 0,
		ACCESS_USERDATA = 1,
		ACCESS_FILESYSTEM = 2,
	};

private:
	// Saving is the default, so a dialog for folders has to be given FILE_MODE_OPEN_DIR.
	FileMode file_mode = FILE_MODE_SAVE_FILE;
	Access access = ACCESS_RESOURCES;
	String current_dir;
	bool use_native_dialog = false;

protected:
	static void _bind_methods();

public:
	void set_file_mode(FileMode p_mode) { file_mode = p_mode; }
	FileMode get_file_mode() const { return file_mode; }
	void set_access(Access p_access) { access = p_access; }
	Access get_access() const { return access; }
	void set_current_dir(const String &p_dir) { current_dir = p_dir; }
	String get_current_dir() const { return current_dir; }
	void set_use_native_dialog(bool p_native) { use_native_dialog = p_native; }
	bool get_use_native_dialog() const { return use_native_dialog; }

	// What the player does: picks the folder and closes the dialog.
	void pick_dir(const String &p_dir);
};

} // namespace godot

VARIANT_ENUM_CAST(FileDialog::FileMode);
VARIANT_ENUM_CAST(FileDialog::Access);
