#include "named_path.hpp"

#include "kind/wording.hpp"
#include "toolbox/gameplay/file_places.hpp"

using namespace godot;

static PackedStringArray steps_of(const String &path) {
	PackedStringArray steps = path.replace("\\", "/").split("/", false);
	for (String &step : steps) {
		step = step.strip_edges();
	}
	return steps;
}

// How many names below where it begins a path ends, or -1 once it has been above that. Not simplify_path(): it drops a
// ".." above user://, which the engine's files follow all the same.
static int64_t depth_of(const String &path) {
	int64_t depth = 0;
	for (const String &step : steps_of(path)) {
		if (step != "..") {
			// Some systems drop the dots and blanks at the end of a name.
			depth += !step.rstrip(". ").is_empty();
		} else if (--depth < 0) {
			return -1;
		}
	}
	return depth;
}

NamedPath::NamedPath(const String &p_typed, TWMachineBase *p_machine, Node *p_target) :
		typed(p_typed), filled(fill_in(typed, p_machine, p_target)) {
	if (filled == typed || filled.strip_edges().is_empty()) {
		return;
	}
	const PackedStringArray steps = steps_of(typed);
	const String &last = steps[steps.size() - 1];
	const String name = fill_in(last, p_machine, p_target);
	led_astray = steps_of(filled).count("..") > steps.count("..") || (name != last && depth_of(name) < 1);

	const String &first = steps[0];
	const int64_t hole_end = first.begins_with("{") ? first.find("}") + 1 : 0;
	const String folder = fill_in(first.left(hole_end), p_machine, p_target);
	brings_a_folder =
			is_whole_place(folder) && (hole_end == first.length() || folder.ends_with("/") || folder.ends_with("\\"));
}

bool NamedPath::escapes() const {
	if (led_astray || is_whole_place(typed)) {
		return led_astray;
	}
	const String place = file_place(filled);
	return is_whole_place(filled) && !place.begins_with("user://") ? !brings_a_folder
																   : depth_of(place.trim_prefix("user://")) < 0;
}
