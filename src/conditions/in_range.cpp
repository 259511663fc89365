/*
 * Measures how far a body is from its target and tells whether that lies between two limits. The
 * target comes from a variable if one is named, otherwise from the body's Perception node. The
 * distance is stored before the limits are looked at, so it is kept up to date even when the
 * answer is no, but not when there is nothing to measure.
 */
#include "kind/kind.hpp"
#include "toolbox/gameplay/senses.hpp"
#include "toolbox/nodes/switched_off.hpp"

using namespace godot;

class TWInRangeCondition : public TWMachineCondition {
	TW_KIND(TWInRangeCondition, TWMachineCondition,
			"How near the character is to what it is dealing with. Start attacking when close enough, back off when too close, or give up when something gets far enough away. Unlike the Distance condition, this asks about the Perception node's target, not a node you name. The same template works whoever it is chasing.")

	NodePath body_path;
	StringName target_variable;
	double closer_than = 2.0;
	StringName closer_than_variable;
	double but_further_than = 0.0;
	StringName store_distance_in;

	String summary_default() const override {
		return but_further_than > 0 ? vformat("Between %s and %s away", number(but_further_than), number(closer_than))
									: vformat("Within %s", number(closer_than));
	}
};

static bool is_in_range(Question<TWInRangeCondition> &question) {
	const Node *body = question.node(question->body_path);
	// With a variable named, Perception isn't asked at all, so the body needs no such node.
	const Node *target = is_empty(question->target_variable) ? noticed_by(perception_of(body))
															 : question.node_in(question->target_variable);
	// One that was taken out of the scene or switched off, to be used again later, is nowhere.
	if (!body || !target || !body->is_inside_tree() || !target->is_inside_tree() || is_put_aside(target)) {
		return false;
	}
	const double distance = distance_between(body, target);
	// Comes before the limits on purpose. If storing answers false, so does the condition, however
	// near the target is.
	if (!question.store(question->store_distance_in, distance)) {
		return false;
	}
	const double closer_than = question.number(question->closer_than, question->closer_than_variable);
	// Both limits are included: with 2 and 1, distances of 1, 1.5 and 2 are a yes, 0.5 and 2.5 a
	// no. A near limit of zero or less has to be skipped, or hardly anything would pass it. The
	// other limit needs no such case, as a distance of zero or more meets a zero by itself.
	return (closer_than <= 0 || distance <= closer_than) && distance >= question->but_further_than;
}

TW_DESCRIBE(TWInRangeCondition) {
	kind.check<is_in_range>();

	TW_SETTING(body_path, "The character. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(target_variable, "Ask about whatever is in this variable instead of what the Perception node found.");
	TW_SETTING(closer_than,
			"True when it is at least this close, in metres in a 3D game or pixels in a 2D one. Zero means no near limit.")
			.metres();
	TW_SETTING(closer_than_variable, "Read the near limit from this variable instead.");
	TW_SETTING(but_further_than,
			"Also require it to be at least this far away, for a band between two distances, such as \"close, but not on top of me\". Zero means no far limit.")
			.metres();
	TW_SETTING(store_distance_in, "Store how far away it actually is.");
}
