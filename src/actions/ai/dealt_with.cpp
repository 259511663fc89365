#include "dealt_with.hpp"

using namespace godot;

void godot::warn_of_nothing_to_deal_with(
		TWMachineBase *machine, int32_t index, Node *body, const StringName &variable, const String &title) {
	static constexpr Warning no_senses = {
		"{title} on {machine}: {body} has no Perception node to find anything with, and no Target Variable is named, so there is never anything to deal with. Right-click {body} > Give It > Perception, or name a variable holding the target."
	};
	static constexpr Warning no_variable = {
		"{title} on {machine}: there is no variable called {variable}, so there is nothing to deal with. Pick one of the template's variables, or leave it empty for what the Perception node found."
	};
	static constexpr Warning no_node = {
		"{title} on {machine}: {variable} holds {kind}, which is not a node, so there is nothing to deal with. Put a node in it, such as the one Look For Target stores."
	};
	ERR_FAIL_NULL(machine);
	if (variable.is_empty()) {
		// An alarm can be raised about nobody.
		if (body && title != "Alert Allies" && holds_nothing(addon::move.call(TW_NAME("senses_of"), body))) {
			report_warning(no_senses, machine, index, { { "title", title }, { "body", body } });
		}
		return;
	}
	const Variant held = machine->get_value(variable);
	if (!machine->has_value(variable)) {
		report_warning(no_variable, machine, index, { { "title", title }, { "variable", variable } });
	} else if (!is_any_of(held.get_type(), Variant::OBJECT, Variant::NIL)) {
		report_warning(no_node, machine, index,
				{ { "title", title }, { "variable", variable }, { "kind", kind_in_words(held) } });
	}
}

void DealingAction::_warn_not_character(TWMachineBase *machine, int32_t index, Node *body) const {
	static constexpr Warning no_character = {
		"{title} on {machine}: {body} is not a character body, and only a CharacterBody2D or CharacterBody3D can be moved this way. Put the machine on one, or pick one under Body."
	};
	if (body) {
		report_warning(no_character, machine, index, { { "title", title() }, { "body", body } });
	}
}
