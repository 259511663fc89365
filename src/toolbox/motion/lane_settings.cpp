/*
 * Tells whether a holder's settings, apart from the named ones, still equal those of a fresh
 * instance of its class.
 */
#include "lane_settings.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>

#include <algorithm>

using namespace godot;

bool LaneSettings::are_others_untouched(const Object *p_holder, const KindRecord *p_kind) {
	Others &known = others.get();
	// The list is built once, from the first kind passed in, and points into that record's
	// settings, which must therefore stay where they are.
	if (known.untouched.is_null()) {
		known.untouched = ClassDBSingleton::get_singleton()->instantiate(p_kind->class_name);
		for (const SettingRecord &setting : p_kind->settings) {
			const String name = setting.property.name;
			if (std::none_of(names.begin(), names.end(), [&](const char *own) { return name == own; })) {
				known.settings.push_back(&setting);
			}
		}
	}
	return std::all_of(known.settings.begin(), known.settings.end(),
			[&](const SettingRecord *setting) { return setting->is_same(p_holder, known.untouched.ptr()); });
}
