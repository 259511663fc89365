#pragma once

#include "machine/game_clock.hpp"

#include <godot_cpp/variant/vector2.hpp>

namespace godot {

class SceneTree;

// What the player does. An input is an action of the input map, or has one of the add-on's names: "Key: W", "Pad: Right
// Trigger", "Key: E or Pad: Top Button (Y / Triangle)", "Any Key or Button".
//
// The add-on can hold input back, as it does while the player picks a new key. Then none of these hears of it, so ask
// them and never the engine's Input.
//
// A press is for those who went on when it came, and so is its release: the one that closes a menu is none for a
// machine that stood still until then. What is held counts for everybody at once. Who is told so, or has joined the
// scene meanwhile, hears the release, too.
//
// A press takes one step as it comes, one once it was held for long enough, and one as it ends. States that are entered
// since don't hear the same again, in whichever machine and by whatever name: it would close the settings, and the
// pause menu with them. Nor does a machine remember a press that it went on by.

bool input_held(const StringName &input);
// For whoever tells the machine that it is held.
void promise_release(const TWMachineBase *machine, const StringName &input);
// How far it is pressed, 0 to 1.
double input_strength(const StringName &input);
// In this frame: an action with an update interval asks for updates by hear_player().
bool input_just_pressed(const TWMachineBase *machine, const StringName &input);
bool input_just_released(const TWMachineBase *machine, const StringName &input);
// Also when it led to the state that asks.
bool is_press_now(const TWMachineBase *machine, const StringName &input);
// For one that is about to lead to an event. An event that moves nobody on leaves a press to who remembers it.
void use_press(TWMachineBase *machine, const StringName &input, bool leads_on = true);
// A condition uses one before anybody knows where its answer leads, and leaves this in the slot that it is asked for.
struct PressBehindAnswer {
	StringName input;
};
void use_press_behind_answer(TWMachineBase *machine, int32_t slot, const StringName &event);
void use_release(TWMachineBase *machine, const StringName &input);
// The frame of the last press that is known. Presses are from when somebody first asks for one, or from when a design
// is loaded that names the input here.
int64_t last_press(const StringName &input);
// Whether that was for the machine.
bool heard_last_press(const TWMachineBase *machine, const StringName &input);
void note_presses_of(const StringName &input);

// When it was held for long enough.
void use_hold(TWMachineBase *machine, const StringName &input, bool leads_on);
bool has_hold_led_here(const TWMachineBase *machine, const StringName &input);

// The player meant what was pressed in this frame for something that has just closed. Nobody else hears of it, nor do
// states that are entered now of what was let go.
void use_up_presses(SceneTree *tree);

// The way that four inputs point, as a stick gives it: nothing up to its dead zone, then up to 1 long. A pair of which
// either isn't known counts for nothing.
Vector2 input_direction(const StringName &left, const StringName &right, const StringName &up, const StringName &down);

// A stick pushes it now. One that trembles half way out is pressed again and again without having been let go.
bool stick_pushes(const StringName &input);

// A press that comes a moment too early may still count, once. Only inputs asked for beforehand are remembered.
void remember_presses_of(const StringName &input);
bool pressed_lately(const TWMachineBase *machine, const StringName &input, double seconds);
void take_press(const StringName &input);

// The action of the input map that an input stands for, empty for one that nobody knows.
const StringName &input_action_for(const StringName &input);

// The add-on says when it begins to hold input back. Until then it isn't asked.
void look_for_held_back_input();

} // namespace godot
