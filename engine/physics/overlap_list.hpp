#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/rid.hpp>

#include <vector>

namespace godot::physics {

// Which shape of another meets which of one's own.
struct ShapePair {
	int32_t other_shape;
	int32_t own_shape;

	bool operator==(const ShapePair &p_pair) const {
		return other_shape == p_pair.other_shape && own_shape == p_pair.own_shape;
	}
};

struct OverlappingNode {
	ObjectID node;
	RID rid;
	bool is_area = false;
	std::vector<ShapePair> shapes;
};

// Whom a node touches, as far as it has told so. Scripts hear of everybody who comes and goes, and see the same list.
class OverlapList {
	std::vector<OverlappingNode> list;
	// How many of the host's signals are under way.
	int telling = 0;
	// Who is leaving the tree is listed until all have heard of it.
	std::vector<OverlappingNode> leaving;

	std::vector<OverlappingNode> get_listed() const;

public:
	// Sends the host's signals for what is different now. The host may be gone afterwards.
	void receive(Object &p_host, std::vector<OverlappingNode> &&p_now);

	bool is_telling() const { return telling > 0; }

	Array get_nodes(bool p_areas) const;
	bool has_any(bool p_areas) const;
	bool has(const Object *p_node, bool p_area) const;
};

// Binds the signals for overlaps of one kind: "body" or "area".
void bind_overlap_signals(const StringName &p_class, const String &p_kind, const String &p_other_class);

} // namespace godot::physics
