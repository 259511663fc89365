#pragma once

#include "toolbox/gameplay/senses.hpp"
#include "toolbox/motion/gait.hpp"

namespace godot {

// An action deals with the node in its Target Variable, and when it names none with whatever the character's Perception
// node has noticed.

// Says why that can never be anything, if so. The title is the action's.
void warn_of_nothing_to_deal_with(
		TWMachineBase *machine, int32_t index, Node *body, const StringName &variable, const String &title);

// For those who walk because of it.
class DealingAction : public WalkingAction {
public:
	using WalkingAction::WalkingAction;

	StringName target_variable;

	String title() const { return String(kind_record()->key).capitalize(); }
	void _warn_dealing(TWMachineBase *machine, int32_t index, Node *body) const {
		warn_of_nothing_to_deal_with(machine, index, body, target_variable, title());
	}
	// Of those who drive a character between them.
	void _warn_not_character(TWMachineBase *machine, int32_t index, Node *body) const;
};

template <typename T>
void declare_target(Kind<T> &kind, const char *help) {
	kind.template setting<&T::target_variable>("target_variable", help);
	kind.template method<&T::_warn_dealing>("_warn_dealing", "m", "index", "body");
}

enum class Senses { NEEDED, OPTIONAL };

// Null while there is nothing.
template <typename T>
Node *dealt_with(const Work<T> &work, Node *body, Senses senses = Senses::NEEDED) {
	if (is_empty(work->target_variable)) {
		const Node *perception = perception_of(body);
		if (body && !perception && senses == Senses::NEEDED) {
			TW_WARN(work, _warn_dealing, body);
		}
		return noticed_by(perception);
	}
	const Variant *held = work.machine->find_value(work->target_variable);
	if (held && is_any_of(held->get_type(), Variant::OBJECT, Variant::NIL)) {
		return as_node(*held);
	}
	TW_WARN(work, _warn_dealing, body);
	return nullptr;
}

// The same for whoever needs to know where it is: what is nowhere is nothing.
template <typename T>
Node *dealt_with_in_the_world(const Work<T> &work, Node *body) {
	Node *target = dealt_with(work, body);
	return is_in_the_world(target) ? target : nullptr;
}

} // namespace godot
