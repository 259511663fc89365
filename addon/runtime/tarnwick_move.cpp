#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/navigation_server3d.hpp>
#include <script/cpp_script.hpp>

#include <cmath>

using namespace godot;

namespace {

// Both kinds of body answer to the same names.
template <typename F>
void with_body(Object *p_body, F p_then) {
	if (CharacterBody2D *flat = Object::cast_to<CharacterBody2D>(p_body)) {
		p_then(*flat);
	} else if (CharacterBody3D *solid = Object::cast_to<CharacterBody3D>(p_body)) {
		p_then(*solid);
	}
}

template <typename V>
V part_along(const V &p_vector, const V &p_axis) {
	return p_axis * p_vector.dot(p_axis);
}

bool is_held(const StringName &p_input) {
	const Ref<Script> inputs = Scripts::load("res://addons/tarnwick/runtime/tarnwick_input.gd");
	return inputs.is_valid() ? inputs->call("is_held", p_input).booleanize()
							 : Input::get_singleton()->is_action_pressed(p_input);
}

Node *senses_of(const Node *p_body) {
	const Ref<Script> senses = Scripts::load("res://addons/tarnwick/runtime/senses.gd");
	for (int32_t i = 0; p_body && i < p_body->get_child_count(); i++) {
		for (Ref<Script> own = p_body->get_child(i)->get_script(); own.is_valid(); own = own->get_base_script()) {
			if (own == senses) {
				return p_body->get_child(i);
			}
		}
	}
	return nullptr;
}

Node *dealing_with(Object *p_machine, const Node *p_body, const StringName &p_variable) {
	const Node *senses = senses_of(p_body);
	const Variant held = !p_variable.is_empty() ? p_machine->call("get_value", p_variable)
			: senses							? senses->get("target")
												: Variant();
	return Object::cast_to<Node>(held.get_validated_object());
}

// The same three questions about a navigation map for either world.
template <typename Server, typename V>
void answer_about_maps(ScriptBuilder &p_script, const char *p_has_mesh, const char *p_closest, const char *p_can_walk) {
	p_script.static_method(D_METHOD(p_has_mesh, "map"),
			[](const RID &map) { return map.is_valid() && !Server::get_singleton()->map_get_regions(map).is_empty(); });
	p_script.static_method(D_METHOD(p_closest, "map", "point"),
			[](const RID &map, const V &point) { return Server::get_singleton()->map_get_closest_point(map, point); });
	p_script.static_method(D_METHOD(p_can_walk, "map", "from", "to", "arrive_within"),
			[](const RID &map, const V &from, const V &to, double arrive_within) {
				const auto path = Server::get_singleton()->map_get_path(map, from, to, true);
				return !path.is_empty() && path[path.size() - 1].distance_to(to) <= arrive_within + CMP_EPSILON;
			});
}

// From the side a body looks left or right, from above the way it last went. Any other looks ahead.
Variant facing(Node *p_node) {
	if (const Node3D *solid = Object::cast_to<Node3D>(p_node)) {
		return -solid->get_global_basis().get_column(2);
	}
	const Node2D *flat = Object::cast_to<Node2D>(p_node);
	if (!flat) {
		return Variant();
	}
	if (flat->has_meta("tarnwick_side_on")) {
		return Vector2(flat->get_meta("tarnwick_faces_left", false).booleanize() ? -1 : 1, 0);
	}
	const Dictionary headings = Scripts::load("res://addons/tarnwick/runtime/tarnwick_move.gd")->get("_heading");
	return headings.get(int64_t(flat->get_instance_id()), Vector2(1, 0).rotated(flat->get_global_rotation()));
}

// A button let go of early leaves a hop of the jump.
template <typename Body>
void cut_jump_short(Body &p_body) {
	constexpr double left_of_it = 0.4;
	const auto up = p_body.get_up_direction();
	const double rise = p_body.get_velocity().dot(up);
	const double hop = double(p_body.get_meta("tarnwick_cut_from", 0.0)) * left_of_it;
	if (rise > 0 && is_held(p_body.get_meta("tarnwick_cut_short"))) {
		return;
	}
	if (rise > hop) {
		p_body.set_velocity(p_body.get_velocity() + up * real_t(hop - rise));
	}
	p_body.remove_meta("tarnwick_cut_short");
	p_body.remove_meta("tarnwick_cut_from");
}

// The push of this frame. It dies away, but for the part that throws a falling body up: that is its own speed from
// then on, for gravity to bring back.
template <typename Body, typename V>
V settle_push(Body &p_body, V p_push, bool p_falls) {
	constexpr double lost_in_a_second = 8.0;
	constexpr real_t nothing = std::is_same_v<V, Vector2> ? 1.0 : 0.03;
	if (p_falls) {
		const V thrown = part_along<V>(p_push, p_body.get_up_direction());
		p_body.set_velocity(p_body.get_velocity() + thrown);
		p_push -= thrown;
	}
	const V left = p_push * real_t(std::exp(-lost_in_a_second * p_body.get_physics_process_delta_time()));
	if (left.length() > nothing) {
		p_body.set_meta("tarnwick_push", left);
	} else {
		p_body.remove_meta("tarnwick_push");
	}
	return p_push;
}

// A ceiling that a body would only just clip on its way up: it is put beside the corner, if there is room.
template <typename Body, typename V>
void slip(Body &p_body, const V &p_aside, double p_step, double p_delta) {
	const double furthest = p_body.get_meta("tarnwick_corners", 0.0);
	const auto here = p_body.get_global_transform();
	const V rise = part_along<V>(p_body.get_velocity(), p_body.get_up_direction()) * real_t(p_delta);
	if (!p_body.test_move(here, rise)) {
		return;
	}
	constexpr int most_steps = 100;
	for (int steps = 1; steps <= most_steps && steps * p_step < furthest + CMP_EPSILON; steps++) {
		const double way = steps * p_step;
		for (const V &aside : { p_aside * real_t(way), p_aside * real_t(-way) }) {
			if (!p_body.test_move(here, aside) && !p_body.test_move(here.translated(aside), rise)) {
				p_body.set_global_position(p_body.get_global_position() + aside);
				return;
			}
		}
	}
}

} // namespace

// How characters are moved: by one step a physics frame, which asks here for what is special about a body.
static const ScriptFile file("res://addons/tarnwick/runtime/tarnwick_move.gd", "", [](ScriptBuilder &script) {
	// By the ids of the bodies: the frame of the last step, the direction of 2D bodies, the last frame on a floor.
	script.static_variable("_driven", Dictionary())
			.static_variable("_heading", Dictionary())
			.static_variable("_grounded", Dictionary());

	script.static_method(D_METHOD("senses_of", "body"), [](Node *body) { return senses_of(body); });
	script.static_method(D_METHOD("dealing_with", "machine", "body", "variable"),
			[](Object *machine, Node *body, const StringName &variable) {
				return dealing_with(machine, body, variable);
			});
	answer_about_maps<NavigationServer2D, Vector2>(script, "has_mesh_2d", "closest_on_map_2d", "can_walk_2d");
	answer_about_maps<NavigationServer3D, Vector3>(script, "has_mesh_3d", "closest_on_map_3d", "can_walk_3d");

	script.static_method(D_METHOD("add_push", "body", "push"), [](Object *body, const Variant &push) {
		with_body(body, [&](auto &character) {
			using V = std::decay_t<decltype(character.get_velocity())>;
			character.set_meta("tarnwick_push", V(character.get_meta("tarnwick_push", V())) + V(push));
		});
	});
	script.static_method(D_METHOD("settle_push", "body", "falls"), [](Object *body, bool falls) {
		Variant push;
		with_body(body, [&](auto &character) {
			using V = std::decay_t<decltype(character.get_velocity())>;
			push = settle_push(character, V(character.get_meta("tarnwick_push", V())), falls);
		});
		return push;
	});
	script.static_method(D_METHOD("facing", "body"), [](Node *body) { return facing(body); });
	script.static_method(D_METHOD("cut_jump_short", "body"),
			[](Object *body) { with_body(body, [](auto &character) { cut_jump_short(character); }); });
	script.static_method(D_METHOD("slip_round_corner", "body", "delta"), [](CharacterBody2D *body, double delta) {
		slip(*body, body->get_up_direction().orthogonal(), 1.0, delta);
	});
	script.static_method(D_METHOD("slip_round_corner_3d", "body", "delta"), [](CharacterBody3D *body, double delta) {
		constexpr double steps = 8;
		slip(*body, Vector3(1, 0, 0), double(body->get_meta("tarnwick_corners", 0.0)) / steps, delta);
	});
	script.static_method(D_METHOD("face_along", "body", "direction", "weight"),
			[](Node2D *body, const Vector2 &direction, double weight) {
				body->set_global_rotation(
						Math::lerp_angle(double(body->get_global_rotation()), double(direction.angle()), weight));
			});
});
