/*
 * Keeps which nodes overlap a host and turns each new list into signals for what left and what
 * came. The stored list is replaced before the first signal, and the differences are worked out
 * from local copies, because a listener may change or free anything. Nodes that have left their
 * space stay visible to the queries while the signals of their leaving go out.
 */
#include <physics/overlap_list.hpp>

#include <physics/kernel/collider.hpp>

#include <godot_cpp/core/class_db.hpp>

#include <algorithm>
#include <utility>

namespace godot::physics {

static const OverlappingNode *find_in(const std::vector<OverlappingNode> &p_list, const ObjectID &p_node) {
	const auto found = std::find_if(
			p_list.begin(), p_list.end(), [&](const OverlappingNode &overlap) { return overlap.node == p_node; });
	return found == p_list.end() ? nullptr : &*found;
}

// Exits are told before entries, and a node before its shapes. If a node had the pairs A and B and
// now has B and C, A is told as exited and C as entered, with no signal for the node itself.
void OverlapList::receive(Object &p_host, std::vector<OverlappingNode> &&p_now) {
	if (list.empty() && p_now.empty()) {
		return;
	}
	// Whoever hears a signal may free anybody, the host included, so the list is right before the first word.
	const std::vector<OverlappingNode> before = std::exchange(list, p_now);
	const ObjectID host(p_host.get_instance_id());
	const auto tell = [&](const OverlappingNode &overlap, const char *const *names, const ShapePair *shapes) {
		// Both are looked up anew for each signal, as the listener of the one before may have
		// freed them.
		Object *from = ObjectDB::get_instance(host);
		Object *node = ObjectDB::get_instance(overlap.node);
		if (!from || !node) {
			return;
		}
		// is_area picks the name: 0 is the body's, 1 the area's.
		if (shapes) {
			from->emit_signal(names[overlap.is_area], overlap.rid, node, shapes->other_shape, shapes->own_shape);
		} else {
			from->emit_signal(names[overlap.is_area], node);
		}
	};
	const auto tell_difference = [&](const std::vector<OverlappingNode> &whose,
										 const std::vector<OverlappingNode> &others, bool came) {
		static const char *const came_names[] = { "body_entered", "area_entered" };
		static const char *const came_shapes[] = { "body_shape_entered", "area_shape_entered" };
		static const char *const left_names[] = { "body_exited", "area_exited" };
		static const char *const left_shapes[] = { "body_shape_exited", "area_shape_exited" };
		for (const OverlappingNode &overlap : whose) {
			const OverlappingNode *other = find_in(others, overlap.node);
			if (!other) {
				tell(overlap, came ? came_names : left_names, nullptr);
			}
			for (const ShapePair &shapes : overlap.shapes) {
				if (!other || std::find(other->shapes.begin(), other->shapes.end(), shapes) == other->shapes.end()) {
					tell(overlap, came ? came_shapes : left_shapes, &shapes);
				}
			}
		}
	};
	const size_t were_leaving = leaving.size();
	for (const OverlappingNode &overlap : before) {
		const Collider *other = Collider::find(overlap.rid);
		// Only those still known but without a space are kept; a node that merely moved away is
		// gone from the queries at once.
		if (other && !other->get_space() && !find_in(p_now, overlap.node)) {
			leaving.push_back(overlap);
		}
	}
	telling++;
	tell_difference(before, p_now, false);
	tell_difference(p_now, before, true);
	// If the host was freed, this list may have gone with it, so its fields are touched only while
	// the host lives. Cutting back to the earlier size lets calls nest: an inner one drops its own
	// entries and keeps the outer one's.
	if (ObjectDB::get_instance(host)) {
		telling--;
		leaving.resize(were_leaving);
	}
}

std::vector<OverlappingNode> OverlapList::get_listed() const {
	std::vector<OverlappingNode> listed = list;
	listed.insert(listed.end(), leaving.begin(), leaving.end());
	return listed;
}

Array OverlapList::get_nodes(bool p_areas) const {
	Array nodes;
	for (const OverlappingNode &overlap : get_listed()) {
		Object *node = ObjectDB::get_instance(overlap.node);
		if (node && overlap.is_area == p_areas) {
			nodes.push_back(node);
		}
	}
	return nodes;
}

// Asks both lists in place, without the joined copy that get_nodes makes, and skips freed nodes as
// well.
bool OverlapList::has_any(bool p_areas) const {
	const auto counts = [=](const OverlappingNode &p_overlap) {
		return p_overlap.is_area == p_areas && ObjectDB::get_instance(p_overlap.node);
	};
	return std::any_of(list.begin(), list.end(), counts) || std::any_of(leaving.begin(), leaving.end(), counts);
}

bool OverlapList::has(const Object *p_node, bool p_area) const {
	const ObjectID id(p_node->get_instance_id());
	const OverlappingNode *overlap = find_in(list, id);
	// The current list goes first; `leaving` is asked only if the node isn't there.
	overlap = overlap ? overlap : find_in(leaving, id);
	return overlap && overlap->is_area == p_area;
}

// For the kind "body" this makes body_shape_entered, body_entered and the two for exits. Names and
// order of arguments have to match what receive emits.
void bind_overlap_signals(const StringName &p_class, const String &p_kind, const String &p_other_class) {
	const PropertyInfo node(Variant::OBJECT, p_kind, PROPERTY_HINT_RESOURCE_TYPE, p_other_class);
	for (const char *change : { "_entered", "_exited" }) {
		ClassDB::add_signal(p_class,
				MethodInfo(p_kind + "_shape" + change, PropertyInfo(Variant::RID, p_kind + "_rid"), node,
						PropertyInfo(Variant::INT, p_kind + "_shape_index"),
						PropertyInfo(Variant::INT, "local_shape_index")));
		ClassDB::add_signal(p_class, MethodInfo(p_kind + change, node));
	}
}

} // namespace godot::physics
