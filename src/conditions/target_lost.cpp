/*
 * Tells when a character has lost its target, by asking the Perception node that belongs to it. It
 * asks one of two questions: whether the target has been out of sight for long enough, or whether
 * the character has given up on it altogether. A wait too long for Perception's memory is warned
 * about, but the question is still asked.
 */
#include "kind/kind.hpp"
#include "toolbox/gameplay/senses.hpp"

using namespace godot;

enum { NO_PERCEPTION, FORGETS_FIRST };

class TWTargetLostCondition : public TWMachineCondition {
	TW_KIND(TWTargetLostCondition, TWMachineCondition,
			"True when the character had something and cannot see it any more, and has not been able to for a moment. This is what turns a chase into a search. The wait matters. Without it, a target stepping behind a pillar for a tenth of a second would break off the chase. Give it half a second or so and only a real disappearance counts.")

	NodePath body_path;
	double out_of_sight_for = 0.5;
	bool only_when_forgotten = false;

	struct Memory {
		// That it was found to be short enough, or said that it isn't.
		std::optional<double> wait_looked_at;
	};

	String summary_default() const override {
		return only_when_forgotten ? String("It has given up")
								   : vformat("Lost sight for %s s", number(out_of_sight_for));
	}

	// The node is the character, and for the second cause its Perception node.
	TW_WARNING(_warn_target_lost, TWMachineBase *m, int32_t which, Node *node) {
		if (which == NO_PERCEPTION) {
			report_warning(
					"Target Lost on {machine}: {body} has no Perception node, so it never has anything to lose. Add one under the character, or pick one that has one under Body.",
					m, { { "body", node ? Variant(node) : Variant(name_in_line(body_path)) } });
		} else if (node) {
			// Here the node is the Perception node, because the text quotes its remember_for
			// beside the wait set here.
			report_warning(
					"Target Lost on {machine} waits {wait} s out of sight, but its Perception forgets after {memory} s (Remember For), so it can never be true. Make Out Of Sight For shorter than Remember For, or tick Only When Forgotten.",
					m, vformat("target_lost_%d", get_instance_id()),
					{ { "wait", number(out_of_sight_for) },
							{ "memory", number(as_number(node->get("remember_for"))) } });
		}
	}
};

// A noise makes a character look for the place it came from, as it does for something it lost.
static bool has_forgotten(Node *perception) {
	const Variant lost_at = perception->get(TW_NAME("last_lost_position"));
	return !perception->call(TW_NAME("has_a_target")).booleanize() && lost_at.get_type() != Variant::NIL &&
			lost_at != perception->get(TW_NAME("last_heard_position"));
}

static bool is_lost(Question<TWTargetLostCondition> &question) {
	Node *body = question.node(question->body_path);
	Node *perception = perception_of(body);
	if (!perception) {
		return TW_REFUSE(question, _warn_target_lost, NO_PERCEPTION, body);
	}
	// This returns before the wait is looked at, so out_of_sight_for has no effect in this mode.
	if (question->only_when_forgotten) {
		return has_forgotten(perception);
	}
	const double wait = question->out_of_sight_for;
	// The wait already looked at is kept in this condition's memory, so remember_for isn't read
	// and compared again on each check.
	if (is_news(question.own().wait_looked_at, wait)) {
		const double memory = as_number(perception->get(TW_NAME("remember_for")));
		// With a memory of 2 s, a wait of 3 s is warned about, and so is one of exactly 2 s. A
		// remember_for of 0 or less sets no limit to compare with, so it is left alone.
		if (memory > 0 && wait >= memory) {
			TW_WARN(question, _warn_target_lost, FORGETS_FIRST, perception);
		}
	}
	return perception->call(TW_NAME("has_lost_it"), wait).booleanize();
}

TW_DESCRIBE(TWTargetLostCondition) {
	kind.check<is_lost>();

	TW_SETTING(body_path, "The character. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(out_of_sight_for,
			"How long it must have been out of sight, in seconds. A moment's worth stops a pillar breaking off a chase.")
			.seconds();
	TW_SETTING(only_when_forgotten,
			"True only once it has given up altogether and forgotten, not while it is still remembering. The Perception node's Remember For decides when that is.");
}
