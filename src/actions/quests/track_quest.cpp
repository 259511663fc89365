/*
 * Switches the tracking of a quest on or off in the quest log, refusing one that has not begun.
 */
#include "quest_log.hpp"

#include "kind/kind.hpp"

using namespace godot;

class TWTrackQuestAction : public TWMachineAction {
	TW_KIND(TWTrackQuestAction, TWMachineAction,
			"Track a quest, or stop tracking it. A quest is tracked from the moment it begins. A tracked quest is marked on the Minimap, and a Quest List set to Only Tracked shows only tracked quests, so a player with many quests sees the ones they are following.")

	Ref<Resource> quest;
	bool tracked = true;

	String summary_default() const override {
		return vformat("%s quest %s", tracked ? "Track" : "Stop tracking", title_of(quest));
	}

	TW_PLAIN_WARNING_OF(_warn_quest, int32_t which,
			which == NO_QUEST
					? "Track Quest on {machine} has no quest to track. Pick one under Quest."
					: "Track Quest on {machine}: the quest \"{quest}\" has not begun, so it cannot be tracked yet. Start it with Start Quest first.",
			{ "quest", title_of(quest) })
};

static void track_quest(Work<TWTrackQuestAction> &work) {
	if (work->quest.is_null()) {
		return TW_WARN(work, _warn_quest, NO_QUEST);
	}
	// Only NOT_STARTED is turned away, whether tracking is being switched on or off. A quest that
	// is done, failed or abandoned still goes through to the log, and so does an unknown status,
	// without a warning.
	if (status_of(work->quest) == QuestStatus::NOT_STARTED) {
		return TW_WARN(work, _warn_quest, NOT_BEGUN);
	}
	addon::quests.call(TW_NAME("track"), work->quest, work->tracked);
}

TW_DESCRIBE(TWTrackQuestAction) {
	kind.does_once<track_quest>();

	TW_SETTING(quest, "The quest.").resource("TWQuest");
	TW_SETTING(tracked, "Tracked, or not.");
}
