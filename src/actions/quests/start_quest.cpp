/*
 * Tells the quest log to start a quest, and warns when none is picked.
 */
#include "quest_log.hpp"

#include "kind/kind.hpp"

using namespace godot;

class TWStartQuestAction : public TWMachineAction {
	TW_KIND(TWStartQuestAction, TWMachineAction,
			"Begin a quest. It appears in the Quest List, and its steps start ticking themselves off as the game is played. When they are all done the quest is done and its reward given. A quest already active or done is left as it is, but a failed one begins again. Make a quest with Create New > Tarnwick Quest in the FileSystem dock. An answer in a dialogue can start one too, with nothing else in between.")

	Ref<Resource> quest;

	String summary_default() const override { return vformat("Start quest %s", title_of(quest)); }

	TW_PLAIN_WARNING(_warn_quest, "Start Quest on {machine} has no quest to begin.")
};

static void start_quest(Work<TWStartQuestAction> &work) {
	if (work->quest.is_null()) {
		return TW_WARN(work, _warn_quest);
	}
	// The status is not checked here: whether an active, done or failed quest begins again is left
	// to the log. It is handed the scene tree too, as it is for completing a quest.
	addon::quests.call(TW_NAME("start"), work->quest, work.tree());
}

TW_DESCRIBE(TWStartQuestAction) {
	kind.does_once<start_quest>();

	TW_SETTING(quest, "The quest to begin.").resource("TWQuest");
}
