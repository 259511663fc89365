/*
 * Explains why an action has nothing to deal with or can't move its body. With no variable named
 * the senses are what counts, so the body is checked for a Perception node; otherwise the variable
 * itself is checked. Both functions only report, and leave the action's course to the caller.
 */
#include "dealt_with.hpp"

using namespace godot;

void godot::warn_of_nothing_to_deal_with(
		TWMachineBase *machine, int32_t index, Node *body, const StringName &variable, const String &title) {
	ERR_FAIL_NULL(machine);
	if (variable.is_empty()) {
		// An alarm can be raised about nobody.
		if (body && title != "Alert Allies" && holds_nothing(addon::move.call(TW_NAME("senses_of"), body))) {
			report_warning(
					"{title} on {machine}: {body} has no Perception node to find anything with, and no Target Variable is named, so there is never anything to deal with. Right-click {body} > Give It > Perception, or name a variable holding the target.",
					machine, index, { { "title", title }, { "body", body } });
		}
		return;
	}
	const Variant held = machine->get_value(variable);
	// A variable that exists but is empty passes without a word, as a node may still be put in it.
	// One that is missing, or holds something like a number, is reported.
	if (!machine->has_value(variable)) {
		report_warning(
				"{title} on {machine}: there is no variable called {variable}, so there is nothing to deal with. Pick one of the template's variables, or leave it empty for what the Perception node found.",
				machine, index, { { "title", title }, { "variable", variable } });
	} else if (!is_any_of(held.get_type(), Variant::OBJECT, Variant::NIL)) {
		report_warning(
				"{title} on {machine}: {variable} holds {kind}, which is not a node, so there is nothing to deal with. Put a node in it, such as the one Look For Target stores.",
				machine, index, { { "title", title }, { "variable", variable }, { "kind", kind_in_words(held) } });
	}
}

void DealingAction::_warn_not_character(TWMachineBase *machine, int32_t index, Node *body) const {
	if (body) {
		report_warning(
				"{title} on {machine}: {body} is not a character body, and only a CharacterBody2D or CharacterBody3D can be moved this way. Put the machine on one, or pick one under Body.",
				machine, index, { { "title", title() }, { "body", body } });
	}
}
