/*
 * Registers a script class whose nodes look for hurt boxes in each physics frame while they are
 * on, and pass damage to those in reach. The frame handler walks the whole group of hurt boxes:
 * may_hit drops the exempt ones, touches compares distances, and hit calls the hurt box's own
 * take_hit. The helpers read the script's properties by name, so a property renamed in the
 * registration must be renamed in them too.
 */
#include "hurt_box.hpp"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

namespace {

// The editor stores the position in the hint strings of shape and hit_again, so the order in both
// enums has to match those strings.
enum Shape : int64_t { ROUND_ITS_NODE, AIMED };
enum HitAgain : int64_t { WHILE_TOUCHING, ONCE_A_SWING };

bool touches(const Node *p_box, const Node *p_hurt_box) {
	const Vector3 offset = int64_t(p_box->get("shape")) == AIMED ? Vector3(p_box->get("_offset")) : Vector3();
	const double size = p_box->get("radius");
	const double other_size = p_hurt_box->get("radius");
	if (const Node2D *flat = Object::cast_to<Node2D>(p_box->get_parent())) {
		const Node2D *other = Object::cast_to<Node2D>(p_hurt_box->get_parent());
		// A hurt box gives its radius in metres even in 2D, and this box in pixels, so only the
		// other one is scaled: 20 against 0.5 reaches 20 + 0.5 * 32 = 36 pixels.
		constexpr double pixels_in_a_metre = 32;
		return other &&
				flat->to_global(Vector2(offset.x, offset.y)).distance_to(other->get_global_position()) <=
				size + other_size * pixels_in_a_metre;
	}
	// If one parent is 2D and the other 3D, a cast fails and the two don't touch.
	const Node3D *solid = Object::cast_to<Node3D>(p_box->get_parent());
	const Node3D *other = Object::cast_to<Node3D>(p_hurt_box->get_parent());
	return solid && other && solid->to_global(offset).distance_to(other->get_global_position()) <= size + other_size;
}

bool may_hit(const Node *p_box, const Node *p_hurt_box) {
	const StringName group = p_box->get("hurts_group");
	return !p_box->get_parent()->is_ancestor_of(const_cast<Node *>(p_hurt_box)) &&
			(group.is_empty() || p_hurt_box->get_parent()->is_in_group(group)) &&
			!Dictionary(p_box->get("_hit")).has(p_hurt_box->get_instance_id());
}

void hit(Node *p_box, Node *p_hurt_box) {
	// The Dictionary made here shares its contents with the one in _hit, so the mark lands there.
	// It is set before take_hit, since that call may free this box.
	if (int64_t(p_box->get("hit_again")) == ONCE_A_SWING) {
		Dictionary(p_box->get("_hit"))[p_hurt_box->get_instance_id()] = true;
	}
	Object *machine = machine_around(p_box);
	const StringName variable = p_box->get("damage_variable");
	const Variant damage =
			machine && !variable.is_empty() ? machine->call("get_value", variable, 0.0) : p_box->get("damage");
	const StringName event = p_box->get("hit_event");
	// Variants remember the object's id, so they can tell after take_hit whether it was freed,
	// which the bare pointers can't. Without a machine this is null and no event is sent.
	const Variant told = machine;
	const Variant victim = p_hurt_box->get_parent();
	if (p_hurt_box->call("take_hit", damage, p_box->get_parent(), p_box->get("knockback")) &&
			told.get_validated_object()) {
		machine->call("send_event", event, victim.get_validated_object());
	}
}

// A hit may end the swing, or free anybody.
void hit_what_it_touches(Node *p_box) {
	const Variant box = p_box;
	for (const Variant &entry : p_box->get_tree()->get_nodes_in_group(hurt_boxes)) {
		// Checked again for every entry, as the hit before may have switched the box off or freed
		// it. The validity check must come first, because the others use p_box.
		if (!box.get_validated_object() || !p_box->is_inside_tree() || !p_box->get("_on")) {
			return;
		}
		Node *hurt_box = Object::cast_to<Node>(entry.get_validated_object());
		if (hurt_box && hurt_box->is_inside_tree() && may_hit(p_box, hurt_box) && touches(p_box, hurt_box)) {
			hit(p_box, hurt_box);
		}
	}
}

} // namespace

// A ball that goes with the node it lies under, and hurts the hurt boxes that it touches while it is on.
static const ScriptFile file("res://addons/tarnwick/runtime/hit_box.gd", "TWHitBox", [](ScriptBuilder &script) {
	script.extends("Node")
			.exported(PropertyInfo(Variant::INT, "shape", PROPERTY_HINT_ENUM, "Round Its Node,Aimed"), ROUND_ITS_NODE)
			// In pixels in 2D.
			.exported(PropertyInfo(Variant::FLOAT, "radius"), 0.5)
			.exported(PropertyInfo(Variant::INT, "hit_again", PROPERTY_HINT_ENUM, "While Touching,Once A Swing"),
					WHILE_TOUCHING)
			.exported(PropertyInfo(Variant::FLOAT, "damage"), 1.0)
			.exported(PropertyInfo(Variant::STRING_NAME, "damage_variable"), StringName())
			// Empty for everybody but its own node.
			.exported(PropertyInfo(Variant::STRING_NAME, "hurts_group"), StringName())
			.exported(PropertyInfo(Variant::FLOAT, "knockback"), 1.0)
			// Sent to its own machine, with what was hit.
			.exported(PropertyInfo(Variant::STRING_NAME, "hit_event"), StringName())
			.variable("_on", true)
			.variable("_offset", Vector3())
			// The ids of the hurt boxes that this swing has met.
			.variable("_hit", Dictionary())
			.exported(
					PropertyInfo(Variant::BOOL, "on"), [](Object *self) { return self->get("_on"); },
					[](Object *self, const Variant &on) {
						self->set("_on", on);
						// A fresh dictionary lets the next swing hit the same hurt boxes again.
						if (!on) {
							self->set("_hit", Dictionary());
						}
					});

	script.method(D_METHOD("aim", "half_reach", "offset"), [](Node *self, double half_reach, const Vector3 &offset) {
		self->set("radius", half_reach);
		self->set("_offset", offset);
	});
	script.method(D_METHOD("_physics_process", "delta"), [](Node *self, double) {
		if (self->get("_on")) {
			hit_what_it_touches(self);
		}
	});
});
