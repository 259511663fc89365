#include "named_path.hpp"

#include "toolbox/gameplay/file_places.hpp"

using namespace godot;

// Not simplify_path(): it drops a ".." above user://, which the engine's files follow all the same.
static PackedStringArray steps_of(const String &path) {
	PackedStringArray steps = path.replace("\\", "/").split("/", false);
	for (String &step : steps) {
		step = step.strip_edges();
	}
	return steps;
}

static bool climbs_out(const String &name) {
	int64_t depth = 0;
	for (const String &step : steps_of(name)) {
		if (step == ".." && --depth < 0) {
			return true;
		}
		depth += step != ".." && step != "." && !step.is_empty();
	}
	return false;
}

static bool is_plain_name(const String &path) {
	return file_place(path) != path.strip_edges();
}

static bool begins_with_a_hole(const String &typed) {
	const String first = steps_of(typed)[0];
	return first.rfind("{") == 0 && first.find("}") == first.length() - 1;
}

bool NamedPath::is_led_astray() const {
	return steps_of(filled).count("..") > steps_of(typed).count("..");
}

bool NamedPath::escapes() const {
	if (is_led_astray()) {
		return true;
	}
	if (!is_plain_name(typed)) {
		return false;
	}
	const String place = file_place(filled);
	if (place.begins_with("user://")) {
		return climbs_out(place.trim_prefix("user://"));
	}
	return !place.is_empty() && !begins_with_a_hole(typed);
}
