#include "class_order.hpp"

#include <algorithm>
#include <string_view>
#include <vector>

using namespace godot;

// The engine and the editor list the classes by name, but for these: each stands where the text beside it would.
static constexpr std::string_view moved[][2] = {
	{ "TWDebugDrawings2D", "1" },
	{ "TWDebugDrawings3D", "2" },
	{ "TWRunWhenUnfocusedWatcher", "3" },
	{ "TWWaitAction", "4" },
	{ "TWMoveToBinAction", "TWCopyFolderAction, then" },
	{ "TWInWaterCondition", "TWSwimAction, then 1" },
	{ "TWGetWaterDepthAction", "TWSwimAction, then 2" },
	{ "TWAssertAction", "the end" },
};

static std::string_view place_of(std::string_view name) {
	for (const auto &[class_name, place] : moved) {
		if (class_name == name) {
			return place;
		}
	}
	return name;
}

void ClassEntry::register_all() {
	std::vector<const ClassEntry *> entries;
	each([&](const ClassEntry &entry) { entries.push_back(&entry); });
	std::sort(entries.begin(), entries.end(),
			[](const ClassEntry *a, const ClassEntry *b) { return place_of(a->name) < place_of(b->name); });
	for (const ClassEntry *entry : entries) {
		entry->register_class();
	}
}
