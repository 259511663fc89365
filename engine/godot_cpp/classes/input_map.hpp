/*
 * Keeps the named actions, each with a deadzone and a list of events that serve as patterns. The
 * editing methods change that table, and match asks whether an incoming event drives an action and
 * how far.
 */
#pragma once

#include <godot_cpp/classes/input_event.hpp>
#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <utility>
#include <vector>

namespace godot {

class InputMap : public Object {
	GDCLASS(InputMap, Object)

	static InputMap *singleton;

public:
	static constexpr double DEFAULT_DEADZONE = 0.2;
	// Has the same value as InputEvent::DEVICE_ID_EMULATION, so what a device of -1 means depends
	// on where it is read.
	static constexpr int32_t ALL_DEVICES = -1;

	struct Action {
		double deadzone = DEFAULT_DEADZONE;
		// The order matters: match reports a place in this list through r_index, so removing an
		// event shifts the places of those after it.
		std::vector<Ref<InputEvent>> events;
	};

private:
	HashMap<StringName, Action> actions;

	const Action *find(const StringName &p_action) const;
	// as_const selects the const overload; without it this function would call itself forever.
	// Casting the const away is valid because this object is not const here.
	Action *find(const StringName &p_action) { return const_cast<Action *>(std::as_const(*this).find(p_action)); }
	void define_built_in_actions();

protected:
	static void _bind_methods();

public:
	static InputMap *get_singleton() { return singleton; }

	bool has_action(const StringName &p_action) const { return actions.has(p_action); }
	TypedArray<StringName> get_actions();
	void add_action(const StringName &p_action, double p_deadzone = DEFAULT_DEADZONE);
	void erase_action(const StringName &p_action);
	void action_set_deadzone(const StringName &p_action, double p_deadzone);
	double action_get_deadzone(const StringName &p_action);
	void action_add_event(const StringName &p_action, const Ref<InputEvent> &p_event);
	bool action_has_event(const StringName &p_action, const Ref<InputEvent> &p_event);
	void action_erase_event(const StringName &p_action, const Ref<InputEvent> &p_event);
	void action_erase_events(const StringName &p_action);
	TypedArray<InputEvent> action_get_events(const StringName &p_action);
	bool event_is_action(const Ref<InputEvent> &p_event, const StringName &p_action, bool p_exact_match = false) const;
	void load_from_project_settings();

	const HashMap<StringName, Action> &get_action_map() const { return actions; }
	// Does the event drive the action, and how far? `r_index` is the place of the listed event that it drives.
	bool match(const InputEvent *p_event, const StringName &p_action, bool p_exact_match, InputEvent::Match &r_match,
			int *r_index = nullptr) const;

	InputMap();
	~InputMap() override;
};

} // namespace godot
