/*
 * Works out which place a path leads to, so that different spellings can be compared. steps_to
 * walks the full path from its root and follows links, and joined turns the steps back into a
 * path; real_path, entry_at and lies_in rest on these two. is_same does no walk and asks DirAccess
 * about the full paths.
 */
#include "disk.hpp"

#include "toolbox/gameplay/file_places.hpp"

#include <godot_cpp/classes/os.hpp>

using namespace godot;

static bool has_root(const String &path) {
	return path.begins_with("/") || path.find(":/") == 1;
}

// What an exported game holds itself keeps its "res:" as a root of its own.
static String in_full(const String &path) {
	const String global = place_on_disk(path).replace("\\", "/");
	if (global.is_empty()) {
		return path;
	}
	const Ref<DirAccess> working_folder = has_root(global) ? Ref<DirAccess>() : DirAccess::open(".");
	return working_folder.is_valid() ? working_folder->get_current_dir().path_join(global) : global;
}

static String joined(const PackedStringArray &steps) {
	// A lone root needs its slash added: "C:" becomes "C:/" and an empty root "/". With more
	// steps, joining puts it there.
	return steps.size() == 1 ? vformat("%s/", steps[0]) : String("/").join(steps);
}

static void begin_at_root(const String &path, PackedStringArray &r_behind, PackedStringArray &r_ahead) {
	// "//server/share" keeps "/" as its root, so that joining gives both slashes back.
	const bool is_shared_folder = path.begins_with("//") && OS::get_singleton()->get_name() == "Windows";
	const String root = is_shared_folder ? String("/") : path.get_slice("/", 0);
	r_behind = PackedStringArray({ root });
	// The new steps go before those still waiting, so a link in mid-path carries on with the rest.
	r_ahead = path.substr(root.length()).split("/", false) + r_ahead;
}

PackedStringArray Disk::steps_to(const String &p_path) const {
	// Links may lead round in a circle. This is where the systems give up.
	int links_left = 40;
	PackedStringArray behind;
	PackedStringArray ahead;
	begin_at_root(in_full(p_path), behind, ahead);
	while (!ahead.is_empty()) {
		const String step = ahead[0];
		ahead.remove_at(0);
		const String place = joined(behind).path_join(step);
		if (step == "." || step == "..") {
			// ".." takes one step off but never the root, so "/.." stays "/".
			behind.resize(MAX(behind.size() - (step == ".."), int64_t(1)));
		} else if (access.is_null() || !access->is_link(place) || links_left-- <= 0) {
			// After 40 links, further ones are kept as plain names, which lets the loop end.
			behind.push_back(step);
		} else if (const String goal = access->read_link(place).replace("\\", "/"); has_root(goal)) {
			begin_at_root(goal, behind, ahead);
		} else {
			// A relative goal starts from the link's folder: "/a/link/c" with the goal "../b"
			// becomes "/b/c".
			ahead = goal.split("/", false) + ahead;
		}
	}
	return behind;
}

String Disk::real_path(const String &p_path) const {
	return joined(steps_to(p_path));
}

String Disk::entry_at(const String &p_path) const {
	const String path = in_full(p_path);
	const String name = path.get_file();
	if (name.is_empty() || name == "." || name == "..") {
		return real_path(path);
	}
	// Only the parent is resolved, so a link as the last step keeps its own name.
	return real_path(path.trim_suffix(name)).path_join(name);
}

bool Disk::is_equivalent(const String &p_one, const String &p_other) const {
	return p_one == p_other || (access.is_valid() && access->is_equivalent(p_one, p_other));
}

bool Disk::is_same(const String &p_one, const String &p_other) const {
	return is_equivalent(in_full(p_one), in_full(p_other));
}

bool Disk::lies_in(const String &p_path, const String &p_folder) const {
	const String folder = real_path(p_folder);
	// Compares whole steps on the way up, "/a/b", "/a", then "/", so "/saves2" is not taken to lie
	// in "/saves".
	for (PackedStringArray steps = steps_to(p_path); !steps.is_empty(); steps.resize(steps.size() - 1)) {
		if (is_equivalent(joined(steps), folder)) {
			return true;
		}
	}
	return false;
}
