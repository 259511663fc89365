/*
 * Tells the quest log to complete a quest, without looking at its status first.
 */
#include "quest_log.hpp"

#include "kind/kind.hpp"

using namespace godot;

class TWCompleteQuestAction : public TWMachineAction {
	TW_KIND(TWCompleteQuestAction, TWMachineAction,
			"Mark a quest done now and give its reward, whatever its steps say. This is for a quest whose end the game decides, such as being thanked by the one who gave it. A quest that was never started is started and done in one go.")

	Ref<Resource> quest;

	String summary_default() const override { return vformat("Complete quest %s", title_of(quest)); }

	TW_PLAIN_WARNING(_warn_quest, "Complete Quest on {machine} has no quest to complete.")
};

static void complete_quest(Work<TWCompleteQuestAction> &work) {
	if (work->quest.is_null()) {
		return TW_WARN(work, _warn_quest);
	}
	// No status is checked, because a quest that never started may be completed too. The log gets
	// the scene tree along with the quest, which abandoning and failing do without.
	addon::quests.call(TW_NAME("complete"), work->quest, work.tree());
}

TW_DESCRIBE(TWCompleteQuestAction) {
	kind.does_once<complete_quest>();

	TW_SETTING(quest, "The quest that is done.").resource("TWQuest");
}
