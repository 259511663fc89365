/*
 * Swaps the events of input actions for the ones the player chose, and keeps those choices in a
 * file. Both load and bind go through apply, which notes an action's first events before changing
 * them, so that put_back_defaults can restore them. Call load before the first bind, because save
 * writes the whole of chosen over the file.
 */
#include "bindings.hpp"

#include "input_names.hpp"

#include <godot_cpp/classes/config_file.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/input_map.hpp>

using namespace godot;

static constexpr const char *file = "user://tarnwick_controls.cfg";

void Bindings::load() {
	if (std::exchange(is_loaded, true) || !FileAccess::file_exists(file)) {
		return;
	}
	Ref<ConfigFile> saved;
	saved.instantiate();
	saved->load(file);
	chosen = saved->get_value("controls", "chosen", Dictionary());
	for (const Variant &kind : chosen.keys()) {
		const Dictionary controls = chosen[kind];
		for (const Variant &control : controls.keys()) {
			apply(control, kind, controls[control]);
		}
	}
}

void Bindings::save() const {
	Ref<ConfigFile> saved;
	saved.instantiate();
	saved->set_value("controls", "chosen", chosen);
	saved->save(file);
}

static void set_events(const StringName &p_action, const Array &p_events) {
	// Adding does not replace, so the old events have to go first.
	InputMap::get_singleton()->action_erase_events(p_action);
	for (const Variant &event : p_events) {
		InputMap::get_singleton()->action_add_event(p_action, event);
	}
}

void Bindings::apply(const StringName &p_control, int64_t p_kind, const PackedStringArray &p_inputs) {
	const StringName action = action_for(p_control);
	if (action.is_empty()) {
		return;
	}
	const Array before = InputMap::get_singleton()->action_get_events(action);
	// Keeps the events from the first change; later calls for the same action leave them alone.
	defaults.get_or_add(action, before);
	Array events;
	for (const Ref<InputEvent> &event : events_named(String(" or ").join(p_inputs))) {
		events.push_back(event);
	}
	// Events of the other kind survive, so choosing a new key leaves the pad's button in place.
	for (const Variant &event : before) {
		if (!is_of_kind(event, p_kind)) {
			events.push_back(event);
		}
	}
	set_events(action, events);
}

void Bindings::bind(const StringName &p_control, const Ref<InputEvent> &p_event, bool p_keep) {
	const StringName action = action_for(p_control);
	if (action.is_empty() || full_name_of(p_event).is_empty()) {
		return;
	}
	const int64_t kind = is_of_kind(p_event, GAMEPAD) ? GAMEPAD : KEYBOARD_AND_MOUSE;
	PackedStringArray inputs;
	for (const Variant &event : InputMap::get_singleton()->action_get_events(action)) {
		// With p_keep, binding F where E was gives E and F; without it, F alone.
		if (p_keep && is_of_kind(event, kind)) {
			inputs.push_back(full_name_of(event));
		}
	}
	inputs.push_back(full_name_of(p_event));
	apply(p_control, kind, inputs);
	// A Dictionary shares its contents, so writing through this temporary one changes chosen.
	Dictionary(chosen.get_or_add(kind, Dictionary()))[p_control] = inputs;
	save();
}

void Bindings::put_back_defaults() {
	for (const Variant &action : defaults.keys()) {
		set_events(action, defaults[action]);
	}
	defaults.clear();
	chosen.clear();
	// Keeps a later load from doing anything.
	is_loaded = true;
	save();
}
