/*
 * Gives a character a chosen up-and-down speed for as long as it overlaps an area of water. Each
 * run of go_on finds the body and the area, and swim_in asks the area whether the body is inside.
 * go_in_or_out acts only when that answer changes: it takes or ends the claim on the body and
 * sends the matching event. The speed is written last, and only if the character is inside and
 * still there after the event.
 */
#include "character_move.hpp"
#include "toolbox/input/input.hpp"
#include "toolbox/physics/collision_masks.hpp"
#include "toolbox/physics/water.hpp"
#include "weight.hpp"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>

using namespace godot;

// These pick a text from the warnings array in _warn_swim, so both must keep the same order.
enum { NO_CHARACTER, NO_WATER, NOT_MONITORING };

class TWSwimAction : public CharacterAction {
	TW_KIND(TWSwimAction, TWMachineAction,
			"Let a character move through water without falling through it. While it is inside the water, gravity stops pulling on it and it settles, rises or sinks at the speed you choose, with a control to swim up and another to swim down. The water is an Area with a collision shape, such as the pool, the river or the lake, or a Terrain with a lake or sea. Anything the Area covers is water, so a pool of any shape works and the surface is wherever you drew it. Put it beside the Move Character that is already walking the character, which keeps steering it about. Set that Move Character's Speed lower in the swimming state and the character moves through water as though it were thick. It never holds the state up, and gives the character its weight back as soon as it leaves the water or the state ends.")

	NodePath water_path;
	double settles_at = 0.4;
	StringName up_input;
	StringName down_input;
	double swim_speed = 2.0;
	StringName entered_event;
	StringName left_event;

	struct Memory {
		// The answer of the last look, kept so that going in and coming out each act once and not
		// on every run.
		bool is_in_water = false;
		// Held from the moment of entry until get_dry ends it.
		Claim swimming;
		// Tells water that went away later from water that was never found. Only the second gets a
		// warning.
		bool has_found_water = false;
	};

	String summary_default() const override { return vformat("Swim in %s", name_in_line(water_path, "the water")); }

	TW_WARNING(_warn_swim, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Swim on {machine}: {node} is not a character body, and only a CharacterBody2D or CharacterBody3D can swim.",
			"Swim on {machine}: Water is not an Area and holds none, and without one there is nothing to say where the water is. Pick an Area2D or an Area3D with a collision shape, or a Terrain with a lake or sea.",
			"Swim on {machine}: {node} has Monitoring off, so it cannot tell who is in the water. Tick Monitoring on it.",
		};
		if (which != NOT_MONITORING || node) {
			report_warning(warnings, which, m, index, { { "node", name_or_nothing(node) } });
		}
	}

	// The metadata that holds a swimming body's own weight.
	TW_BOUND(static StringName, was_gravity) { return weight_out_of_water_key(); }
};

// Runs on leaving the water and also when the state ends. It sends no event itself, so ending the
// state while swimming does not send left_event from here.
static void get_dry(Work<TWSwimAction> &work) {
	work.own().is_in_water = false;
	work.own().swimming.end();
}

// Positive is up, and the up control wins when both are held. settles_at counts downward, so it is
// negated: 0.4 sinks at 0.4, and -0.4 rises at 0.4.
static double stroke(const Work<TWSwimAction> &work) {
	if (!is_empty(work->up_input) && input_held(work->up_input)) {
		return work->swim_speed;
	}
	return !is_empty(work->down_input) && input_held(work->down_input) ? -work->swim_speed : -work->settles_at;
}

// False once whoever heard of it has left the state or taken the body away.
static bool go_in_or_out(Work<TWSwimAction> &work, Node &body, bool is_inside) {
	if (is_inside == work.own().is_in_water) {
		return true;
	}
	if (is_inside) {
		// The flag and the claim are set before the event goes out, so whoever hears it finds the
		// character already swimming.
		work.own().is_in_water = true;
		work.own().swimming = Claim(&body, its_swimming, true);
	} else {
		get_dry(work);
	}
	return send_and_go_on(work, is_inside ? work->entered_event : work->left_event, body);
}

template <class Body, class Area>
static void swim_in(Work<TWSwimAction> &work, Body &body, Area &water) {
	// Noted before Monitoring is checked, since an area that can't tell who is inside has still
	// been found.
	work.own().has_found_water = true;
	if (!water.is_monitoring()) {
		return TW_WARN(work, _warn_swim, NOT_MONITORING, &water);
	}
	notice_body(&water, &body);
	const bool is_inside = water.overlaps_body(&body);
	// The order matters. The event may end the state or take the body away, and then its speed
	// must be left alone.
	if (go_in_or_out(work, body, is_inside) && is_inside) {
		// A speed that is not a finite number becomes zero, so the character hangs still and no
		// broken value reaches the body.
		set_rising_speed(body, finite_or_zero(stroke(work)));
	}
}

template <class Body>
static void swim(Work<TWSwimAction> &work, Body &body) {
	// An empty path stays null and is not passed to work.node, where empty can mean Self, as it
	// does for body_path.
	Node *named = work->water_path.is_empty() ? nullptr : work.node(work->water_path);
	if (with_2d_or_3d<Area2D, Area3D>(water_area_of(named), [&](auto &water) { swim_in(work, body, water); })) {
		return;
	}
	// It may have been drained away.
	if (!work.own().has_found_water) {
		TW_WARN(work, _warn_swim, NO_WATER, named);
	}
	// No water counts as being outside. A character that was swimming gets its claim ended and
	// left_event sent, and one that was already dry passes through unchanged.
	go_in_or_out(work, body, false);
}

static void go_on(Work<TWSwimAction> &work, double) {
	Node *node = work.node(work->body_path);
	if (!with_character(node, [&](auto &body) { swim(work, body); })) {
		TW_WARN(work, _warn_swim, NO_CHARACTER, node);
	}
}

TW_DESCRIBE(TWSwimAction) {
	kind.goes_on<go_on>();
	kind.exit<get_dry>();

	TW_SETTING(body_path, "The character body that swims. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(water_path,
			"The water it swims in. An Area2D in a 2D game, an Area3D in a 3D one, or a Terrain with a lake or sea.");
	TW_SETTING(settles_at,
			"How fast it drifts while no swimming control is held, in metres per second in 3D or pixels per second in 2D. Above zero it sinks, below zero it bobs up to the surface, and zero hangs exactly where it is.")
			.in_2d("px");
	TW_SETTING(up_input, "The control that swims it upward. Empty leaves it with no way up but the drift above.");
	TW_SETTING(down_input, "The control that swims it downward. Empty leaves it with no way down but the drift above.");
	TW_SETTING(swim_speed,
			"How fast it swims up or down while one of those is held, in metres per second in 3D or pixels per second in 2D.")
			.metres();
	TW_SETTING(entered_event, "Event sent the moment it gets into the water, for a splash. Empty sends nothing.");
	TW_SETTING(left_event,
			"Event sent the moment it is out of the water again. Leave the swimming state on this. Empty sends nothing.");
}
