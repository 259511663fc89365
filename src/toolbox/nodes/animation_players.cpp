/*
 * Remembers in a player's metadata how fast it was playing when it was paused, and answers small
 * questions about names and clips. Taking the speed also removes it, so a second take gives the
 * default of 1.
 */
#include "animation_players.hpp"

#include "base/name.hpp"
#include "base/values.hpp"

#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

StringName godot::as_name(const Variant &value) {
	return is_text(value) ? StringName(value) : StringName(UtilityFunctions::str(value));
}

static const StringName &paused_speed() {
	return TW_NAME("tarnwick_paused_speed");
}

// Without the scale, which the engine applies again to whatever is played.
void godot::keep_paused_speed(Node *player, double playing_speed, double speed_scale) {
	// Playing at 3 with a scale of 1.5 is kept as 2. A scale of 0 can't be divided by, and 1 is
	// kept.
	player->set_meta(paused_speed(), speed_scale == 0 ? 1.0 : playing_speed / speed_scale);
}

float godot::take_paused_speed(Node *player) {
	const double speed = as_number(player->get_meta(paused_speed(), 1.0));
	forget_paused_speed(player);
	return float(speed);
}

bool godot::is_over(const AnimationPlayer &player, bool backwards) {
	if (!player.is_animation_active()) {
		return true;
	}
	const double place = player.get_current_animation_position();
	// Played backwards, a clip ends at the start of its section.
	return backwards ? place <= player.get_section_start_time() : place >= player.get_section_end_time();
}

bool godot::has_paused_speed(const Node *player) {
	return player->has_meta(paused_speed());
}

void godot::forget_paused_speed(Node *player) {
	if (has_paused_speed(player)) {
		player->remove_meta(paused_speed());
	}
}
