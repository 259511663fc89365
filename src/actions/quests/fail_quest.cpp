/*
 * Fails a quest through the quest log when it is under way, and otherwise warns with the status
 * that stood in the way. Without a log the status is unknown and nothing happens.
 */
#include "quest_log.hpp"

#include "kind/kind.hpp"

using namespace godot;

class TWFailQuestAction : public TWMachineAction {
	TW_KIND(TWFailQuestAction, TWMachineAction,
			"Fail a quest active, for example when the prisoner was not saved in time or the cart was lost. It shows as failed in the Quest List, gives no reward, sends its Failed Event, and Start Quest can begin it again.")

	Ref<Resource> quest;

	String summary_default() const override { return vformat("Fail quest %s", title_of(quest)); }

	TW_WARNING(_warn_quest, TWMachineBase *m, int32_t index, int32_t which) {
		// Indexed by QuestStatus, so the order must follow that enum, from NOT_STARTED at 0 to
		// ABANDONED at 4. UNKNOWN is -1, which turns into a huge number as a uint64_t, fails the
		// size check and reports nothing.
		static constexpr const char *words[] = { "not started", "under way", "done already", "failed already",
			"abandoned" };
		if (which == NO_QUEST) {
			report_warning("Fail Quest on {machine} has no quest to fail.", m, index);
		} else if (const uint64_t status = uint64_t(status_of(quest)); status < std::size(words)) {
			report_warning(
					"Fail Quest on {machine}: the quest \"{quest}\" is {status}, not under way, so it was not failed. Only a quest started with Start Quest, and not done yet, can fail.",
					m, index, { { "quest", title_of(quest) }, { "status", words[status] } });
		}
	}
};

static void fail_quest(Work<TWFailQuestAction> &work) {
	if (work->quest.is_null()) {
		return TW_WARN(work, _warn_quest, NO_QUEST);
	}
	const QuestStatus status = status_of(work->quest);
	if (status == QuestStatus::ACTIVE) {
		addon::quests.call(TW_NAME("fail"), work->quest);
	} else if (status != QuestStatus::UNKNOWN) {
		TW_WARN(work, _warn_quest, NOT_UNDER_WAY);
	}
}

TW_DESCRIBE(TWFailQuestAction) {
	kind.does_once<fail_quest>();

	TW_SETTING(quest, "The quest that has failed.").resource("TWQuest");
}
