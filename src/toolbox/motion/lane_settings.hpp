#pragma once

#include "base/lasting.hpp"
#include "design/kind_record.hpp"

#include <godot_cpp/classes/resource.hpp>

#include <initializer_list>
#include <vector>

namespace godot {

// The settings that a kind's job in the lane goes by. The lane knows no others: whoever has changed one of those does
// his work himself.
//     static LaneSettings known{ "distance", "ignore_height" };
class LaneSettings {
public:
	LaneSettings(std::initializer_list<const char *> p_names) : names(p_names) {}

	// Always about the same kind.
	template <typename T>
	bool say_all_of(const T &p_holder) {
		return !p_holder.reads_variables() && are_others_untouched(&p_holder, p_holder.kind_record());
	}

private:
	struct Others {
		std::vector<const SettingRecord *> settings;
		// One as it is made.
		Ref<Resource> untouched;
	};

	const std::vector<const char *> names;
	Lasting<Others> others;

	bool are_others_untouched(const Object *p_holder, const KindRecord *p_kind);
};

} // namespace godot
