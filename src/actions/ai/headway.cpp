#include "headway.hpp"

using namespace godot;

void godot::note_setting_out(Dictionary &memory, const Node *body) {
	memory[TW_NAME("anchor")] = is_in_the_world(body) ? position_of(body) : Variant();
	memory[TW_NAME("stuck_for")] = 0.0;
}

bool godot::is_stuck(Dictionary &memory, const Node *body, const Walker &walker, double headway, double delta) {
	// Nothing stands in the way of what is moved by its position.
	if (!walker.is_character()) {
		return false;
	}
	const Variant anchor = memory.get(TW_NAME("anchor"), Variant());
	// Whoever is to get nowhere, by a speed of 0, isn't stuck.
	const bool gets_on = holds_nothing(anchor) || walker.distance_to(anchor) >= headway;
	if (gets_on) {
		note_setting_out(memory, body);
		return false;
	}
	const double stuck_for = double(memory.get(TW_NAME("stuck_for"), 0.0)) + delta;
	memory[TW_NAME("stuck_for")] = stuck_for;
	return stuck_for >= 1.0;
}
