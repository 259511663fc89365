/*
 * Answers yes at random, as often as `chance` says, either with a new roll for each question or
 * with one roll that is kept. The kept roll lives in the question's Memory.
 */
#include "base/dice.hpp"
#include "kind/kind.hpp"

using namespace godot;

class TWChanceCondition : public TWMachineCondition {
	TW_KIND(TWChanceCondition, TWMachineCondition,
			"A roll of the dice that is true on a percentage of the times it is asked. Give it an interval so it is asked at a sensible pace, or it rolls every frame.")

	double chance = 0.5;
	bool once_per_visit = false;

	// Empty means not rolled yet. A plain bool couldn't tell that from a roll that came out false.
	struct Memory {
		std::optional<bool> rolled;
	};

	String summary_default() const override { return vformat("%d%% chance", to_whole(chance * 100)); }
};

static bool roll(Question<TWChanceCondition> &question) {
	return roll_chance(question->chance);
}

static bool is_lucky(Question<TWChanceCondition> &question) {
	if (!question->once_per_visit) {
		return roll(question);
	}
	// A reference, so that the roll below is kept. A copy would be empty again at the next
	// question.
	std::optional<bool> &rolled = question.own().rolled;
	if (!rolled) {
		rolled = roll(question);
	}
	return *rolled;
}

TW_DESCRIBE(TWChanceCondition) {
	kind.check<is_lucky>();

	TW_SETTING(chance, "How likely it is, from 0 for never to 1 for always.").range("0.0,1.0,0.01");
	TW_SETTING(once_per_visit, "Only roll once per visit to the state. After that the answer stays the same.");
}
