/*
 * Compares the status that the quests addon gives for a quest with the one picked in the settings.
 * Without a quest it warns and says no, and the addon isn't asked.
 */
#include "kind/kind.hpp"

using namespace godot;

class TWQuestIsCondition : public TWMachineCondition {
	TW_KIND(TWQuestIsCondition, TWMachineCondition,
			"Where a quest has got, whether not started, active, done or failed. The question the one who gives a quest asks before offering it again, or thanking the player for it.")

	Ref<Resource> quest;
	// Starts as Active, which is 1 in the choices offered below.
	int64_t status = 1;

	TW_WARNING(_warn_quest_is, TWMachineBase *m) {
		report_warning(
				"Quest Is on {who} has no quest to ask about, so the answer is always no. Pick a quest under Quest.", m,
				vformat("quest_is:%d", get_instance_id()), { { "who", m ? Variant(m) : Variant("a machine") } });
	}
};

static bool holds(Question<TWQuestIsCondition> &question) {
	const Ref<Resource> quest = question->quest;
	if (quest.is_null()) {
		TW_WARN(question, _warn_quest_is);
		return false;
	}
	const Variant status = addon::quests.call(TW_NAME("status_of"), quest);
	// Null has to be ruled out before the conversion. It would turn into 0, which is Not Started,
	// so no answer at all would pass for a quest that hasn't begun.
	return status.get_type() != Variant::NIL && int64_t(status) == question->status;
}

TW_DESCRIBE(TWQuestIsCondition) {
	kind.check<holds>();

	TW_SETTING(quest, "The quest to ask about.").resource("TWQuest");
	TW_SETTING(status, "What to ask.").choice("TWQuests.Status", "Not Started:0,Active:1,Done:2,Failed:3,Abandoned:4");
}
