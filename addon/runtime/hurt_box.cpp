#include "hurt_box.hpp"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/shape2d.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

namespace {

const char *path = "res://addons/tarnwick/runtime/hurt_box.gd";

// A variable that holds an int stays one.
void add_to(Object *p_machine, const StringName &p_variable, double p_amount) {
	const Variant held = p_machine->call("get_value", p_variable);
	const double sum = std::fmin(std::fmax(double(held) + p_amount, -1e18), 1e18);
	p_machine->call("set_value", p_variable,
			held.get_type() == Variant::INT ? Variant(int64_t(std::round(sum))) : Variant(sum));
}

template <typename Body, typename Place>
void knock_back(Node *p_body, Node *p_source, double p_speed) {
	const Body *body = Object::cast_to<Body>(p_body);
	const Place *source = Object::cast_to<Place>(p_source);
	if (body && source && p_speed > 0 && body->is_inside_tree() && source->is_inside_tree()) {
		const auto away = source->get_global_position().direction_to(body->get_global_position());
		Scripts::load("res://addons/tarnwick/runtime/tarnwick_move.gd")->call("add_push", body, away * real_t(p_speed));
	}
}

// False for a hit that does nothing: on one who is still safe from the last, or beaten already.
bool take_hit(Node *p_box, double p_damage, Node *p_source, double p_knockback) {
	Object *machine = machine_around(p_box);
	const StringName health = p_box->get("health_variable");
	if (!machine || double(p_box->get("_safe_for")) > 0 || double(machine->call("get_value", health, 0)) <= 0) {
		return false;
	}
	p_box->set("_safe_for", p_box->get("safe_seconds"));
	const double speed = p_knockback * double(p_box->get("knockback"));
	constexpr double pixels_in_a_metre = 32;
	knock_back<CharacterBody2D, Node2D>(p_box->get_parent(), p_source, speed * pixels_in_a_metre);
	knock_back<CharacterBody3D, Node3D>(p_box->get_parent(), p_source, speed);

	// Whoever hears of the hit may free any of them.
	const double taken = MAX(p_damage - double(p_box->get("defence")), 1.0);
	const bool is_beaten = double(machine->call("get_value", health)) <= taken;
	const StringName event = p_box->get(is_beaten ? "died_event" : "hurt_event");
	const double worth = is_beaten ? double(p_box->get("experience_worth")) : 0;
	const Variant victim = machine;
	const Variant attacker = p_source ? machine_around(p_source) : nullptr;
	add_to(machine, health, -taken);
	if (Object *winner = attacker.get_validated_object();
			winner && worth > 0 && winner->call("has_value", "experience")) {
		add_to(winner, "experience", worth);
	}
	if (victim.get_validated_object()) {
		machine->call("send_event", event, taken);
	}
	return true;
}

// How far its shapes and pictures reach above where it stands.
double height_2d(const Node2D *p_node) {
	double height = 0;
	for (int32_t i = 0; i < p_node->get_child_count(); i++) {
		const CollisionShape2D *shape = Object::cast_to<CollisionShape2D>(p_node->get_child(i));
		const Sprite2D *sprite = Object::cast_to<Sprite2D>(p_node->get_child(i));
		if (shape && shape->get_shape().is_valid()) {
			height = MAX(height, -double(shape->get_transform().xform(shape->get_shape()->get_rect()).position.y));
		} else if (sprite && sprite->get_texture().is_valid()) {
			const Vector2 size = sprite->get_texture()->get_size();
			height = MAX(height, -double(sprite->get_transform().xform(Rect2(size / -2, size)).position.y));
		}
	}
	return height;
}

} // namespace

Node *godot::hurt_box_of(Node *p_node) {
	for (Ref<Script> script = p_node->get_script(); script.is_valid(); script = script->get_base_script()) {
		if (script->get_path() == path) {
			return p_node;
		}
	}
	for (int32_t i = 0; i < p_node->get_child_count(); i++) {
		if (Node *found = hurt_box_of(p_node->get_child(i))) {
			return found;
		}
	}
	return nullptr;
}

Object *godot::machine_around(Node *p_node) {
	return ClassDBSingleton::get_singleton()
			->class_call_static("TWMachine", "machine_of_or_above", p_node)
			.get_validated_object();
}

// Lets the node that it lies under be hurt: a ball round that node, and a variable of its machine for the health.
static const ScriptFile file(path, "TWHurtBox", [](ScriptBuilder &script) {
	script.extends("Node")
			.exported(PropertyInfo(Variant::STRING_NAME, "health_variable"), StringName("health"))
			// Taken off every hit, which still does 1 at least.
			.exported(PropertyInfo(Variant::FLOAT, "defence"), 0.0)
			.exported(PropertyInfo(Variant::FLOAT, "safe_seconds"), 0.2)
			// In metres, of 32 pixels each in 2D: the size of the ball, and the push of a usual hit in a second.
			.exported(PropertyInfo(Variant::FLOAT, "radius"), 0.5)
			.exported(PropertyInfo(Variant::FLOAT, "knockback"), 4.0)
			// Both carry the health that was taken.
			.exported(PropertyInfo(Variant::STRING_NAME, "hurt_event"), StringName("HURT"))
			.exported(PropertyInfo(Variant::STRING_NAME, "died_event"), StringName("DIED"))
			// Added to the variable `experience` of whoever beats it.
			.exported(PropertyInfo(Variant::FLOAT, "experience_worth"), 0.0)
			.variable("_safe_for", 0.0);

	script.method(D_METHOD("_ready"), [](Node *self) { self->add_to_group(hurt_boxes); });
	script.method(D_METHOD("_physics_process", "delta"),
			[](Node *self, double delta) { self->set("_safe_for", MAX(double(self->get("_safe_for")) - delta, 0.0)); });
	script.method(D_METHOD("machine"), [](Node *self) { return machine_around(self); });
	script.method(
			D_METHOD("take_hit", "damage", "source", "knockback"),
			[](Node *self, double damage, Node *source, double knockback) {
				return take_hit(self, damage, source, knockback);
			},
			Variant(), 1.0);
	script.static_method(D_METHOD("_height_2d", "node"), [](Node2D *node) { return node ? height_2d(node) : 0.0; });
});
