/*
 * Asks the quests addon whether one step of a quest is done, not done, or the one to do now. The
 * quest's own list of steps feeds three things: the check that the picked step exists, the
 * summary, and the list shown in the inspector. A step is stored as an index from 0, while people
 * see it numbered from 1.
 */
#include "kind/kind.hpp"

using namespace godot;

class TWQuestStepIsCondition : public TWMachineCondition {
	TW_KIND(TWQuestStepIsCondition, TWMachineCondition,
			"Where one step of a quest has got, whether done, not done, or the one to do now. The question a villager asks to say \"you found the mushrooms, now bring them to me\", or a door asks before it opens for the second part of a quest.")

	TW_ENUM(StepStatus, DONE, NOT_DONE, TO_DO_NOW)

	Ref<Resource> quest;
	int64_t step = 0;
	StepStatus status = DONE;

	// With three steps, 0 to 2 pass and 3 does not. Without a quest the list is empty, so no step
	// passes, and this one test covers both causes of the warning.
	bool has_step() const { return step >= 0 && step < steps().size(); }
	String summary_default() const override;

	TW_WARNING(_warn_quest_step_is, TWMachineBase *m) {
		report_warning("Quest Step Is on {who} has {lack}, so the answer is always no.", m,
				vformat("quest_step_is:%d", get_instance_id()),
				{ { "who", m ? Variant(m) : Variant("a machine") },
						{ "lack",
								quest.is_valid() ? "a step the quest does not have, so pick one under Step"
												 : "no quest to ask about, so pick one under Quest" } });
	}

	void _validate_property(PropertyInfo &property) const;

	Array steps() const { return quest.is_valid() ? Array(quest->get(TW_NAME("steps"))) : Array(); }
};

// A step that holds no object gives empty words, so callers needn't test for that first.
static String words_of(const Variant &step) {
	const Object *held = object_in(step);
	return held ? String(held->get("words")) : String();
}

String TWQuestStepIsCondition::summary_default() const {
	static const char *const words[] = { "done", "not done", "to do now" };
	// has_step() is asked first because it keeps the index inside the array.
	const bool is_there = has_step() && object_in(steps()[step]);
	return vformat("\"%s\" is %s", is_there ? words_of(steps()[step]) : String("(pick a step)"),
			status >= DONE && status <= TO_DO_NOW ? words[status] : "");
}

// Steps are picked by their words, numbered from 1. A comma or a colon would split the list.
void TWQuestStepIsCondition::_validate_property(PropertyInfo &property) const {
	if (property.name != TW_NAME("step")) {
		return;
	}
	PackedStringArray choices;
	for (const Variant &entry : steps()) {
		const String words = words_of(entry).replace(",", " ").replace(":", " ");
		// The size is read before the new entry goes in, so it is that step's index. The first
		// step, "Find Tom, then rest", becomes "1. Find Tom  then rest:0", where the number after
		// the colon is the one stored. Each step gets an entry, even one without words, so the
		// indexes stay in line.
		choices.push_back(vformat("%d. %s:%d", choices.size() + 1, words, choices.size()));
	}
	property.hint = PROPERTY_HINT_ENUM;
	property.hint_string = choices.is_empty() ? String("Pick a quest first:0") : String(",").join(choices);
}

static bool holds(Question<TWQuestStepIsCondition> &question) {
	if (!question->has_step()) {
		TW_WARN(question, _warn_quest_step_is);
		return false;
	}
	const Ref<Resource> quest = question->quest;
	const int64_t step = question->step;
	switch (question->status) {
		case TWQuestStepIsCondition::DONE:
			return as_truth(addon::quests.call(TW_NAME("step_done"), quest, step));
		case TWQuestStepIsCondition::NOT_DONE:
			// step_done is turned round here, so a missing answer would become a yes. The addon
			// has to be loaded before a no from it counts as not done.
			return addon::quests.loaded() && !as_truth(addon::quests.call(TW_NAME("step_done"), quest, step));
		// TO_DO_NOW comes here, as does a status outside the enum.
		default:
			return as_truth(addon::quests.call(TW_NAME("step_counts_now"), quest, step));
	}
}

TW_DESCRIBE(TWQuestStepIsCondition) {
	kind.check<holds>();

	TW_SETTING(quest, "The quest to ask about.").resource("TWQuest");
	TW_SETTING(step, "Which of its steps, picked by what it says.").range("0,100,1,or_greater,hide_slider");
	TW_SETTING(status, "What to ask.");
}
