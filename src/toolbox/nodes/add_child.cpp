#include "add_child.hpp"

#include "base/physics_frame.hpp"

#include <godot_cpp/classes/collision_object2d.hpp>

using namespace godot;

// The numbers in use mostly go on without a gap. So it goes ahead in ever longer steps, then back to where they end:
// the engine's own search tries each number, which takes seconds once there are a few thousand.
static String free_name(const Node *parent, const String &taken_name) {
	const String stem = taken_name.rstrip("0123456789");
	const auto numbered = [&](int64_t number) { return stem + String::num_int64(number); };
	int64_t taken = CLAMP(taken_name.substr(stem.length()).to_int(), int64_t(1), int64_t(INT32_MAX));
	// Where all are of one kind, the last has the number of them all.
	const int64_t count = parent->get_child_count();
	if (count > taken && parent->has_node(numbered(count))) {
		taken = count;
	}
	int64_t free = taken + 1;
	for (int64_t step = 1; parent->has_node(numbered(free)); step *= 2) {
		taken = free;
		free += step;
	}
	while (free - taken > 1) {
		const int64_t middle = (taken + free) / 2;
		(parent->has_node(numbered(middle)) ? taken : free) = middle;
	}
	return numbered(free);
}

bool godot::can_move_now(TWMachineBase *machine, const Node *node, const Node *new_parent) {
	const Node *parent = node->get_parent();
	// While physics tells of a contact, a 2D body that is moved or frozen goes on as it was.
	const bool may_be_in_contact = Object::cast_to<CollisionObject2D>(node) && is_physics_telling();
	// Whoever tells a machine something may be in the middle of a contact, or of a list with the machine's node in it.
	return !is_or_holds(node, machine) && node->is_node_ready() && !(parent && may_be_busy(machine, parent)) &&
			!may_be_busy(machine, new_parent) && !may_be_in_contact;
}

void godot::add_named_child(Node *parent, Node *node) {
	const String name = node->get_name();
	const String wanted = name.is_empty() ? node->get_class() : name;
	node->set_name(parent->has_node(wanted) ? free_name(parent, wanted) : wanted);
	parent->add_child(node);
}
