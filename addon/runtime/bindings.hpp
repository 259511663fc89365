#pragma once

#include <godot_cpp/classes/input_event.hpp>

#include <functional>

namespace godot {

// The keys that the player chose for the controls. They are kept in a file for the next run.
class Bindings {
public:
	// `action_for` gives the action of the input map that a control's name stands for.
	explicit Bindings(std::function<StringName(const StringName &)> p_action_for) :
			action_for(std::move(p_action_for)) {}

	// Only the first call does anything.
	void load();
	// A key or a mouse button takes the place of those, and what is on a pad of that.
	void bind(const StringName &p_control, const Ref<InputEvent> &p_event, bool p_keep);
	void put_back_defaults();

private:
	std::function<StringName(const StringName &)> action_for;
	bool is_loaded = false;
	// The names of the inputs, by their kind and then by the control.
	Dictionary chosen;
	// The events that an action had before it was first changed.
	Dictionary defaults;

	void apply(const StringName &p_control, int64_t p_kind, const PackedStringArray &p_inputs);
	void save() const;
};

} // namespace godot
