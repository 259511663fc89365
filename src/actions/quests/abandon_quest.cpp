/*
 * Gives up a quest by telling the quest log, but only when the log says it is under way. A missing
 * quest, or one in any other known status, brings a warning and leaves the log untouched.
 */
#include "quest_log.hpp"

#include "kind/kind.hpp"

using namespace godot;

class TWAbandonQuestAction : public TWMachineAction {
	TW_KIND(TWAbandonQuestAction, TWMachineAction,
			"The player gives a quest up, from a journal or by answering \"never mind\". It shows as abandoned in a Quest List showing every quest, its steps stop counting, no reward is given, its Abandoned Event is sent, and Start Quest can begin it again.")

	Ref<Resource> quest;

	String summary_default() const override { return vformat("Abandon quest %s", title_of(quest)); }

	TW_PLAIN_WARNING_OF(_warn_quest, int32_t which,
			which == NO_QUEST
					? "Abandon Quest on {machine} has no quest to give up. Pick one under Quest."
					: "Abandon Quest on {machine}: the quest \"{quest}\" is not under way, so there was nothing to give up. Only a quest begun and not finished can be abandoned.",
			{ "quest", title_of(quest) })
};

static void abandon_quest(Work<TWAbandonQuestAction> &work) {
	if (work->quest.is_null()) {
		return TW_WARN(work, _warn_quest, NO_QUEST);
	}
	const QuestStatus status = status_of(work->quest);
	if (status == QuestStatus::ACTIVE) {
		// Only an ACTIVE quest gets this far. UNKNOWN, which is what comes back without a log, is
		// passed over in silence, since a warning about the quest's progress would have nothing to
		// go on.
		addon::quests.call(TW_NAME("abandon"), work->quest);
	} else if (status != QuestStatus::UNKNOWN) {
		TW_WARN(work, _warn_quest, NOT_UNDER_WAY);
	}
}

TW_DESCRIBE(TWAbandonQuestAction) {
	kind.does_once<abandon_quest>();

	TW_SETTING(quest, "The quest given up.").resource("TWQuest");
}
