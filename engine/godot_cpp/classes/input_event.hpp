#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/transform2d.hpp>

namespace godot {

class InputEvent : public Resource {
	GDCLASS(InputEvent, Resource)

	int32_t device = 0;

protected:
	static void _bind_methods();

	bool pressed = false;
	bool canceled = false;

public:
	// How an event stands to another one that an action lists.
	struct Match {
		bool pressed = false;
		double strength = 0.0;
		double raw_strength = 0.0;
	};

	static constexpr int32_t DEVICE_ID_EMULATION = -1;

	void set_device(int32_t p_device) { device = p_device; }
	int32_t get_device() const { return device; }
	bool is_pressed() const { return pressed && !canceled; }
	bool is_released() const { return !pressed && !canceled; }
	bool is_canceled() const { return canceled; }
	virtual bool is_echo() const { return false; }
	virtual String as_text() const { return String(); }

	bool is_action(const StringName &p_action, bool p_exact_match = false) const;
	bool is_action_pressed(const StringName &p_action, bool p_allow_echo = false, bool p_exact_match = false) const;
	bool is_action_released(const StringName &p_action, bool p_exact_match = false) const;
	double get_action_strength(const StringName &p_action, bool p_exact_match = false) const;
	virtual bool is_action_type() const { return false; }
	virtual bool is_match(const Ref<InputEvent> &p_event, bool p_exact_match = true) const { return false; }
	// Folds a later event of the same kind into this one. False when the two must stay apart.
	virtual bool accumulate(const Ref<InputEvent> &p_with_event) { return false; }
	virtual Ref<InputEvent> xformed_by(const Transform2D &p_xform, const Vector2 &p_local_ofs = Vector2()) const;

	// This one is listed by an action; does the other event drive it, and how far?
	virtual bool drives(const InputEvent *p_event, bool p_exact_match, double p_deadzone, Match &r_match) const {
		return false;
	}
};

} // namespace godot
