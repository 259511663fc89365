/*
 * Tells whether a file, a folder or either is at a place. The path first gets its variables filled
 * in, is then turned into a full place, and is tested last by the kind asked for.
 */
#include "kind/kind.hpp"
#include "toolbox/gameplay/file_places.hpp"

#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;

class TWFileExistsCondition : public TWMachineCondition {
	TW_KIND(TWFileExistsCondition, TWMachineCondition,
			"Is there a file or a folder at a place on the computer? Whether a save is there before offering Continue, whether the folder the player chose is still there, whether a program is where it should be before starting it.")

	TW_ENUM(What, A_FILE, A_FOLDER, EITHER)

	String path;
	What what = EITHER;

	String summary_default() const override {
		static const char *const kinds[] = { "A file", "A folder", "Something" };
		// Checked because it is used as an index. The words have to stand in the order of What.
		return vformat("%s is at %s", what >= A_FILE && what <= EITHER ? kinds[what] : "", name_or(path));
	}
};

// An exported game holds what was imported in place of the files themselves.
static bool is_file(const String &place) {
	// The file itself is asked for first. The loader is a second chance for the game's own places,
	// where an imported picture is still found by its old path after its source was left out.
	return has_file(place) || (is_the_games_own(place) && ResourceLoader::get_singleton()->exists(place));
}

static bool is_there(Question<TWFileExistsCondition> &question) {
	// Filled in before it is made a place, because a variable may bring part of the name:
	// {slot}.txt with "2" in slot becomes 2.txt.
	const String place = file_place(fill_in(question->path, question.machine, question.target()));
	if (place.is_empty()) {
		return false;
	}
	switch (question->what) {
		case TWFileExistsCondition::A_FILE:
			return is_file(place);
		case TWFileExistsCondition::A_FOLDER:
			return has_folder(place);
		default:
			return is_file(place) || has_folder(place);
	}
}

TW_DESCRIBE(TWFileExistsCondition) {
	kind.check<is_there>();

	// The engine's resources have a path of their own, and accessors for it.
	kind.setting<&self_type::path>("path",
			"The place to look. A plain name such as notes.txt is looked for in the game's save folder, where Write File puts it. {name} drops a variable's value in.",
			"file_path");
	TW_SETTING(what, "What counts.");
}
