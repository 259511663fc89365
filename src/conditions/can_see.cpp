/*
 * Decides whether a body's Perception node has sight of something, and if a group is picked, of a
 * member of that group. The body leads to its Perception node, and that node to what it noticed.
 * Every test has to pass before the variable is written, so a no leaves what was stored before as
 * it was.
 */
#include "kind/kind.hpp"
#include "toolbox/gameplay/senses.hpp"

using namespace godot;

enum { NO_PERCEPTION };

class TWCanSeeCondition : public TWMachineCondition {
	TW_KIND(TWCanSeeCondition, TWMachineCondition,
			"True while the character can actually see what it is dealing with, according to its Perception node. That means in range, inside the view cone, and not behind a wall. Tick Invert for \"it has lost sight of it\", the point where a chase turns into a search. It differs from Target Lost, because this goes false the instant sight is broken, while Target Lost waits to see whether sight comes back before it says anything.")

	NodePath body_path;
	StringName group;
	StringName store_seen_in;

	String summary_default() const override {
		return group.is_empty() ? String("Can see something") : vformat("Can see a %s", group);
	}

	TW_WARNING(_warn_can_see, TWMachineBase *m, int32_t _which, Node *body) {
		report_warning(
				"Can See on {machine}: {body} has no Perception node, so it can never see anything. Add one under the character, or pick one that has one under Body.",
				m, { { "body", body ? Variant(body) : Variant(name_in_line(body_path)) } });
	}
};

static bool can_see(Question<TWCanSeeCondition> &question) {
	Node *body = question.node(question->body_path);
	const Node *perception = perception_of(body);
	if (!perception) {
		return TW_REFUSE(question, _warn_can_see, NO_PERCEPTION, body);
	}
	Node *seen = noticed_by(perception);
	// Having noticed something is not enough, so can_see_target is asked as well. The null test
	// comes first because is_in_group is called on `seen`. With "player" as the group, a crate in
	// plain sight is still a no.
	if (!seen || !perception->get(TW_NAME("can_see_target")).booleanize() ||
			!(question->group.is_empty() || seen->is_in_group(question->group))) {
		return false;
	}
	question.store(question->store_seen_in, seen);
	return true;
}

TW_DESCRIBE(TWCanSeeCondition) {
	kind.check<can_see>();

	TW_SETTING(body_path, "The character doing the seeing. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(group,
			"True only when what it sees is what is picked here. Whatever It Noticed accepts whatever the senses found.");
	TW_SETTING(store_seen_in,
			"Store what it can see in this variable, so the state can act on it. When nothing is seen it keeps the last one, so the last one seen is still known. Empty stores nothing.");
}
