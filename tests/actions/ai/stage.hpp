#pragma once

#include "support/callables.hpp"
#include "support/kind_tables.hpp"

#include <godot_cpp/classes/box_shape3d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

// What the tests of this folder put their characters on, written once for both worlds. Places are (x, y) in 2D and
// (x, 0, y) in 3D. All is gone when the stage is.
namespace test {
inline namespace ai_helpers {

class Stage {
public:
	explicit Stage(bool p_in_2d) : in_2d(p_in_2d), root(in_tree(node("Node", "Stage"))) {}
	~Stage() { memdelete(root); }

	const bool in_2d;
	godot::Node *const root;

	godot::Variant place(double p_x, double p_y) const {
		return in_2d ? godot::Variant(godot::Vector2(p_x, p_y)) : godot::Variant(godot::Vector3(p_x, 0, p_y));
	}
	// The class is named without its "2D" or "3D".
	godot::Node *add(
			const char *p_class, const char *p_name, double p_x, double p_y, const char *p_group = nullptr) const {
		const godot::String type = godot::String(p_class) + (in_2d ? "2D" : "3D");
		godot::Node *made = node(type.utf8().get_data(), p_name, { { "position", place(p_x, p_y) } });
		if (p_group) {
			made->add_to_group(p_group);
		}
		return in_tree(made, root);
	}
	// In 3D it is as deep as it is high.
	godot::Node *with_box(godot::Node *p_body, double p_width, double p_height) const {
		const godot::Variant shape = in_2d
				? resource("RectangleShape2D", { { "size", godot::Vector2(p_width, p_height) } })
				: resource("BoxShape3D", { { "size", godot::Vector3(p_width, p_height, p_height) } });
		in_tree(node(in_2d ? "CollisionShape2D" : "CollisionShape3D", "Shape", { { "shape", shape } }), p_body);
		return p_body;
	}
};

inline godot::Vector2 ground_point(const godot::Node *p_node) {
	const godot::Variant at = p_node->get("global_position");
	return at.get_type() == godot::Variant::VECTOR2 ? godot::Vector2(at)
													: godot::Vector2(godot::Vector3(at).x, godot::Vector3(at).z);
}

inline bool is_at(const godot::Node *p_node, double p_x, double p_y, double p_give = 0.11) {
	return ground_point(p_node).distance_to(godot::Vector2(p_x, p_y)) <= p_give;
}

inline godot::Node *give_senses(godot::Node *p_body, const Properties &p_settings = {}) {
	godot::Node *senses = node("Node", "Perception");
	senses->set_script(godot::ResourceLoader::get_singleton()->load("res://addons/tarnwick/runtime/senses.gd"));
	with(senses, p_settings);
	return in_tree(senses, p_body);
}

// A machine with one state, whose variable `it` holds what is given. It notes its events: "Reached:Thief".
class Actor {
public:
	godot::Node *machine;

	Actor(godot::Node *p_body, const godot::Array &p_actions, const godot::Variant &p_it = godot::Variant()) {
		const godot::Array states = godot::Array::make(state("Only", {}, { { "actions", p_actions } }));
		machine = test::machine(
				design(states, { { "variables", godot::Array::make(variable("it", godot::Variant())) } }));
		godot::Dictionary handed;
		handed[godot::StringName("it")] = p_it;
		machine->set("handed_values", handed);
		machine->connect("event_sent", callable([heard = heard](const godot::Array &event) mutable {
			const godot::Node *data = godot::Object::cast_to<godot::Node>(event[1]);
			if (godot::String(event[0]) != "FINISHED") {
				heard.push_back(data ? godot::vformat("%s:%s", event[0], data->get_name()) : godot::String(event[0]));
			}
			return godot::Variant();
		}));
		in_tree(machine, p_body);
	}
	Actor(godot::Node *p_body, const char *p_kind, const Properties &p_settings,
			const godot::Variant &p_it = godot::Variant()) :
			Actor(p_body, godot::Array::make(resource(p_kind, p_settings)), p_it) {}
	explicit Actor(godot::Node *p_body) : Actor(p_body, godot::Array()) {}

	// Since the last time, and after so many more frames.
	godot::String events(int p_frames = 0) {
		play(p_frames);
		const godot::String all = godot::String(" ").join(godot::PackedStringArray(heard));
		heard.clear();
		return all;
	}
	bool is_finished() const { return machine->call("is_finished", 0); }
	bool rests() const { return machine->call("is_resting", 0); }
	void on_event(std::function<void()> p_then) const {
		machine->connect("event_sent", callable([p_then](const godot::Array &) {
			p_then();
			return godot::Variant();
		}));
	}

private:
	godot::Array heard;
};

} // namespace ai_helpers
} // namespace test
