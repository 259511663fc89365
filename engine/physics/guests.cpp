/*
 * Remembers which nodes a host touches and tells the host's listeners what changed. receive swaps
 * in the new list, then compares it with the old one in both directions and emits the signals,
 * whose names and arguments bind_guest_signals has to declare alike. Nodes are kept by id and
 * looked up on use, so a freed one is noticed.
 */
#include <physics/guests.hpp>

#include <godot_cpp/core/class_db.hpp>

#include <algorithm>
#include <utility>

namespace godot::physics {

// The pointer leads into the list and lasts only as long as that isn't changed.
static const Guest *find_in(const std::vector<Guest> &p_list, const ObjectID &p_node) {
	const auto found =
			std::find_if(p_list.begin(), p_list.end(), [&](const Guest &guest) { return guest.node == p_node; });
	return found == p_list.end() ? nullptr : &*found;
}

// p_now is copied into the list, not moved, because the comparison still reads it after handlers
// may have changed the list.
void Guests::receive(Object &p_host, std::vector<Guest> &&p_now) {
	if (list.empty() && p_now.empty()) {
		return;
	}
	// Whoever hears a signal may free anybody, the host included, so the list is right before the first word.
	const std::vector<Guest> before = std::exchange(list, p_now);
	const ObjectID host(p_host.get_instance_id());
	const auto tell = [&](const Guest &guest, const char *const *names, const ShapePair *shapes) {
		// Looked up for every signal, since the handler of the one before may have freed either.
		// What was left to say about them is then dropped.
		Object *from = ObjectDB::get_instance(host);
		Object *node = ObjectDB::get_instance(guest.node);
		if (!from || !node) {
			return;
		}
		if (shapes) {
			// is_area serves as the index: 0 is the body's name, 1 the area's.
			from->emit_signal(names[guest.is_area], guest.rid, node, shapes->other_shape, shapes->own_shape);
		} else {
			from->emit_signal(names[guest.is_area], node);
		}
	};
	const auto tell_difference = [&](const std::vector<Guest> &whose, const std::vector<Guest> &others, bool came) {
		static const char *const came_names[] = { "body_entered", "area_entered" };
		static const char *const came_shapes[] = { "body_shape_entered", "area_shape_entered" };
		static const char *const left_names[] = { "body_exited", "area_exited" };
		static const char *const left_shapes[] = { "body_shape_exited", "area_shape_exited" };
		for (const Guest &guest : whose) {
			const Guest *other = find_in(others, guest.node);
			if (!other) {
				tell(guest, came ? came_names : left_names, nullptr);
			}
			for (const ShapePair &shapes : guest.shapes) {
				// A guest that stays can still change shapes. If its pairs were A and B and are
				// now B and C, A is told as exited and C as entered, with no signal for the node
				// itself.
				if (!other || std::find(other->shapes.begin(), other->shapes.end(), shapes) == other->shapes.end()) {
					tell(guest, came ? came_shapes : left_shapes, &shapes);
				}
			}
		}
	};
	// Departures are told before arrivals.
	tell_difference(before, p_now, false);
	tell_difference(p_now, before, true);
}

Array Guests::get_nodes(bool p_areas) const {
	Array nodes;
	for (const Guest &guest : list) {
		Object *node = ObjectDB::get_instance(guest.node);
		if (node && guest.is_area == p_areas) {
			nodes.push_back(node);
		}
	}
	return nodes;
}

bool Guests::has_any(bool p_areas) const {
	// Goes by the list alone, so unlike get_nodes it counts a guest freed since the last receive.
	return std::any_of(list.begin(), list.end(), [=](const Guest &guest) { return guest.is_area == p_areas; });
}

bool Guests::has(const Object *p_node, bool p_area) const {
	// p_node is dereferenced at once and must not be null.
	const Guest *guest = find_in(list, ObjectID(p_node->get_instance_id()));
	return guest && guest->is_area == p_area;
}

void bind_guest_signals(const StringName &p_class, const String &p_kind, const String &p_guest_class) {
	const PropertyInfo node(Variant::OBJECT, p_kind, PROPERTY_HINT_RESOURCE_TYPE, p_guest_class);
	// For the kind "body" this makes body_shape_entered, body_entered and the two exits. The
	// arguments stand in the order in which receive emits them: rid, node, the other's shape, the
	// host's own.
	for (const char *change : { "_entered", "_exited" }) {
		ClassDB::add_signal(p_class,
				MethodInfo(p_kind + "_shape" + change, PropertyInfo(Variant::RID, p_kind + "_rid"), node,
						PropertyInfo(Variant::INT, p_kind + "_shape_index"),
						PropertyInfo(Variant::INT, "local_shape_index")));
		ClassDB::add_signal(p_class, MethodInfo(p_kind + change, node));
	}
}

} // namespace godot::physics
