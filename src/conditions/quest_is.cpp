#include "base/addon_script.hpp"
#include "base/name.hpp"
#include "kind/kind.hpp"

namespace godot {

class TWQuestIsCondition : public TWMachineCondition {
	TW_KIND(TWQuestIsCondition, TWMachineCondition)

public:
	Ref<Resource> quest;
	int64_t status = 1;

	void _warn_quest_is(Node *m) const;
};

static AddonScript quests("res://addons/tarnwick/runtime/quests.gd");

void TWQuestIsCondition::_warn_quest_is(Node *m) const {
	warn_once_for(m, vformat("quest_is:%d", get_instance_id()),
			vformat("Quest Is on %s has no quest to ask about, so the answer is always no. Pick a quest under Quest.",
					m ? String(m->get_name()) : String("a machine")));
}

static bool holds(Question<TWQuestIsCondition> &question) {
	const Ref<Resource> quest = question->quest;
	if (quest.is_null()) {
		TW_WARN(question, _warn_quest_is);
		return false;
	}
	const Variant status = quests.call(TW_NAME("status_of"), quest);
	return status.get_type() != Variant::NIL && int64_t(status) == question->status;
}

TW_DESCRIBE(TWQuestIsCondition) {
	kind.help(
			"Where a quest has got, whether not started, active, done or failed. The question the one who gives a quest asks before offering it again, or thanking the player for it.");
	kind.check<holds>();

	TW_SETTING(quest).resource("TWQuest").help("The quest to ask about.");
	TW_SETTING(status)
			.choice("TWQuests.Status", "Not Started:0,Active:1,Done:2,Failed:3,Abandoned:4")
			.help("What to ask.");

	ClassDB::bind_method(D_METHOD("_warn_quest_is", "m"), &TWQuestIsCondition::_warn_quest_is);
}

} // namespace godot
