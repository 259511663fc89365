#pragma once

#include "base/addon_scripts.hpp"
#include "base/name.hpp"
#include "base/values.hpp"
#include "base/words.hpp"

namespace godot {

// The add-on's quest log keeps what became of every quest. The actions only tell it.

// As the log numbers them. Unknown without a log.
enum class QuestStatus : int64_t { UNKNOWN = -1, NOT_STARTED, ACTIVE, DONE, FAILED, ABANDONED };

// What the warnings of the actions on a quest that has begun are about.
enum { NO_QUEST, NOT_UNDER_WAY, NOT_BEGUN };

inline QuestStatus status_of(const Ref<Resource> &quest) {
	const Variant status = addon::quests.call(TW_NAME("status_of"), quest);
	return holds_nothing(status) ? QuestStatus::UNKNOWN : QuestStatus(whole_part(status));
}

inline String title_of(const Ref<Resource> &quest) {
	return quest.is_valid() ? String(quest->get(TW_NAME("title"))) : not_picked();
}

} // namespace godot
