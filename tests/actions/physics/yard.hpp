#pragma once

#include "support/callables.hpp"
#include "support/kind_tables.hpp"

namespace test {
inline namespace physics_helpers {

// A place measured in metres with y upwards, so that every case can be played in 2D and in 3D.
class Yard {
public:
	const bool is_flat;
	// Pixels, or metres.
	const double unit;
	godot::Node *const root = in_tree(node("Node", "Yard"));

	explicit Yard(bool p_flat) : is_flat(p_flat), unit(p_flat ? 100 : 1) {}
	~Yard() { memdelete(root); }

	godot::Variant at(double p_x, double p_y) const {
		return is_flat ? godot::Variant(godot::Vector2(p_x, -p_y) * unit) : godot::Variant(godot::Vector3(p_x, p_y, 0));
	}
	bool is_at(const godot::Variant &p_vector, double p_x, double p_y, double p_within = 0.01) const {
		const godot::Variant wanted = at(p_x, p_y);
		const double off =
				is_flat ? godot::Vector2(p_vector).distance_to(wanted) : godot::Vector3(p_vector).distance_to(wanted);
		return p_vector.get_type() == wanted.get_type() && off <= p_within * unit;
	}
	// For a normal, which is 1 long in pixels too.
	bool points(const godot::Variant &p_normal, double p_x, double p_y) const {
		return is_at(p_normal, p_x / unit, p_y / unit, 0.01 / unit);
	}
	bool measures(const godot::Variant &p_length, double p_metres, double p_within = 0.01) const {
		return p_length.get_type() == godot::Variant::FLOAT && std::abs(double(p_length) / unit - p_metres) <= p_within;
	}

	// add("Node", ...) is a Node2D or a Node3D.
	godot::Node *add(const char *p_class, const char *p_name, double p_x, double p_y,
			const Properties &p_properties = {}, godot::Node *p_parent = nullptr) const {
		godot::Node *made = node((std::string(p_class) + (is_flat ? "2D" : "3D")).c_str(), p_name, p_properties);
		made->set("position", at(p_x, p_y));
		return in_tree(made, p_parent ? p_parent : root);
	}
	godot::Node *add_shape(godot::Node *p_body, double p_width = 1, double p_height = 1) const {
		const godot::Ref<godot::Resource> box = is_flat
				? resource("RectangleShape2D", { { "size", godot::Vector2(p_width, p_height) * unit } })
				: resource("BoxShape3D", { { "size", godot::Vector3(p_width, p_height, p_width) } });
		return add("CollisionShape", "Shape", 0, 0, { { "shape", box } }, p_body);
	}
	// A body or an area of a metre each way.
	godot::Node *box(const char *p_class, const char *p_name, double p_x, double p_y,
			const Properties &p_properties = {}) const {
		godot::Node *made = add(p_class, p_name, p_x, p_y, p_properties);
		add_shape(made);
		return made;
	}
	// Neither gravity nor the air changes its speed.
	godot::Node *floating(const char *p_name, double p_x, double p_y, double p_mass = 1) const {
		return box("RigidBody", p_name, p_x, p_y,
				{ { "gravity_scale", 0 }, { "linear_damp_mode", 1 }, { "angular_damp_mode", 1 }, { "mass", p_mass } });
	}
	// Its top is at 0.
	godot::Node *floor() const {
		godot::Node *made = add("StaticBody", "Floor", 0, -0.5);
		add_shape(made, 40, 1);
		return made;
	}
};

template <typename F>
void in_2d_and_3d(F p_case) {
	for (const bool is_flat : { true, false }) {
		const Yard yard(is_flat);
		p_case(yard);
	}
}

// Does it on a node, and lets the physics frame pass in which that happens.
inline godot::Node *done_on(
		godot::Node *p_target, const char *p_action, const Properties &p_settings, const Properties &p_variables = {}) {
	godot::Node *machine = doing(p_action, p_settings, p_variables, p_target);
	play();
	return machine;
}

// The events that a machine sends from now on, but for "FINISHED".
class EventLog {
public:
	explicit EventLog(godot::Node *p_machine) {
		p_machine->connect("event_sent", callable([sent = sent](const godot::Array &arguments) mutable {
			if (godot::String(arguments[0]) != "FINISHED") {
				sent.push_back(arguments[0]);
			}
			return godot::Variant();
		}));
	}

	godot::String take() {
		const godot::String line = godot::String(" ").join(godot::PackedStringArray(sent));
		sent.clear();
		return line;
	}

private:
	godot::Array sent;
};

inline godot::String names_of(const godot::Array &p_nodes) {
	godot::PackedStringArray names;
	for (int64_t i = 0; i < p_nodes.size(); i++) {
		names.push_back(p_nodes[i].get_validated_object()->get("name"));
	}
	return godot::String(" ").join(names);
}

} // namespace physics_helpers
} // namespace test
