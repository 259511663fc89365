#include "headway.hpp"

#include "toolbox/motion/walking.hpp"

using namespace godot;

void godot::note_setting_out(Headway &last, const Node *body) {
	last = { is_in_the_world(body) ? std::optional(Place::of(body).at) : std::nullopt };
}

bool godot::is_stuck(Headway &last, const Node *body, const Walker &walker, double headway, double delta) {
	// Nothing stands in the way of what is moved by its position.
	if (!walker.is_character()) {
		return false;
	}
	// What he stands on may go another way.
	with_character(const_cast<Node *>(body), [&](const auto &own) {
		if (last.from) {
			*last.from += in_3d(own.get_platform_velocity()) * real_t(delta);
		}
	});
	// Whoever is to get nowhere, by a speed of 0, isn't stuck.
	const bool gets_on = !last.from || walker.distance_to(*last.from) >= headway;
	if (gets_on) {
		note_setting_out(last, body);
		return false;
	}
	last.seconds_since += delta;
	return last.seconds_since >= 1;
}
