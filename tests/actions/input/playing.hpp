/*
 * Feeds input events to the engine and runs one action at a time in a small state machine, so that
 * a test can see what the action makes of them. A test builds an Actor, sends input, lets frames
 * pass, and then reads the events with sent() or a variable with []. The bodies and the camera
 * give the pointer something to hit in 2D and 3D.
 */
#pragma once

#include "support/callables.hpp"
#include "support/kind_tables.hpp"
#include "support/pointer.hpp"

#include <memory>

// A player at the controls, and a machine that is listened to.
namespace test {
inline namespace input_helpers {

// It comes with the next frame, together with whatever else is fed before that.
inline void feed(const char *p_class, const Properties &p_properties) {
	godot::Input::get_singleton()->parse_input_event(resource(p_class, p_properties));
}

inline void strike(godot::Key p_key) {
	input("InputEventKey", { { "keycode", p_key }, { "pressed", true } });
	input("InputEventKey", { { "keycode", p_key }, { "pressed", false } });
}

inline void strike(godot::JoyButton p_button, int p_pad = 0) {
	input("InputEventJoypadButton", { { "device", p_pad }, { "button_index", p_button }, { "pressed", true } });
	input("InputEventJoypadButton", { { "device", p_pad }, { "button_index", p_button }, { "pressed", false } });
}

inline void mouse_button(
		const godot::Vector2 &p_at, bool p_pressed, godot::MouseButton p_button = godot::MOUSE_BUTTON_LEFT) {
	input("InputEventMouseButton",
			{ { "position", p_at }, { "global_position", p_at }, { "button_index", p_button },
					{ "pressed", p_pressed } });
}

inline void click(const godot::Vector2 &p_at, godot::MouseButton p_button = godot::MOUSE_BUTTON_LEFT) {
	mouse_button(p_at, true, p_button);
	mouse_button(p_at, false, p_button);
}

// In its first state it does the one thing. The event "leave" takes it to another, and "again" back.
class Actor {
public:
	Actor(const char *p_action, const Properties &p_settings, const Properties &p_variables = {},
			godot::Node *p_parent = nullptr) :
			action(resource(p_action, p_settings)) {
		godot::Array variables;
		for (const auto &[name, value] : p_variables) {
			variables.push_back(variable(name, value));
		}
		const godot::Array states = godot::Array::make(
				state("Acts", { { "leave", "Rests" } }, { { "actions", godot::Array::make(action) } }),
				state("Rests", { { "again", "Acts" } }));
		machine = test::machine(design(states, { { "variables", variables } }));
		// The callback owns a share of the list instead of pointing to this Actor. So an Actor can
		// be copied or returned by value and still see later events.
		machine->connect("event_sent", callable([events = events](const godot::Array &event) {
			if (godot::String(event[0]) != "FINISHED") {
				events->push_back(event[0]);
			}
			return godot::Variant();
		}));
		// Comes after connecting, so that an event sent while the machine starts is recorded too.
		in_tree(machine, p_parent);
	}

	godot::Ref<godot::Resource> action;
	godot::Node *machine;

	// The events since the last time.
	godot::String sent() const {
		// Reading empties the list for the copies of this Actor as well. After "tap" and "double"
		// it gives "tap double", and then an empty string.
		const godot::String all = godot::String(" ").join(*events);
		events->clear();
		return all;
	}
	godot::Variant operator[](const char *p_variable) const { return value_in(machine, p_variable); }
	bool is_finished() const { return machine->call("is_finished", 0); }
	void leave() const { tell("leave"); }
	void come_back() const { tell("again"); }

private:
	std::shared_ptr<godot::PackedStringArray> events = std::make_shared<godot::PackedStringArray>();

	// Takes its own event out of the list again, so that sent() doesn't show what the test itself
	// told the machine. The signal must have been emitted by the time send_event returns, or
	// find() has no entry to give.
	void tell(const char *p_event) const {
		machine->call("send_event", p_event);
		events->remove_at(events->find(p_event));
	}
};

// With a ball or a disc for a shape.
inline godot::Node *round_body(const char *p_class, double p_radius, const Properties &p_properties) {
	const bool is_flat = godot::String(p_class).ends_with("2D");
	const godot::Variant shape = resource(is_flat ? "CircleShape2D" : "SphereShape3D", { { "radius", p_radius } });
	godot::Node *body = node(p_class, "Thing", p_properties);
	body->add_child(node(is_flat ? "CollisionShape2D" : "CollisionShape3D", "Shape", { { "shape", shape } }));
	return in_tree(body);
}

// It looks straight down from 20 m.
inline godot::Node *camera_from_above() {
	// A camera looks along its own -Z, so a quarter turn back about X points it down, with the
	// world's -Z at the top of the picture.
	return in_tree(node("Camera3D", "Camera",
			{ { "position", godot::Vector3(0, 20, 0) }, { "rotation", godot::Vector3(-godot::Math::PI / 2, 0, 0) } }));
}

inline godot::Vector2 seen_by(godot::Node *p_camera, const godot::Vector3 &p_place) {
	return p_camera->call("unproject_position", p_place);
}

} // namespace input_helpers
} // namespace test
