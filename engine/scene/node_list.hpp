#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace godot {

class Node;

// Nodes of one tree in a fixed order: a group's members, or those that want a frame. It may change while it
// is walked: who leaves is skipped at once, who joins has to wait for the next walk.
class NodeList {
public:
	using Before = bool (*)(const Node *p_a, const Node *p_b);
	static constexpr uint32_t NOWHERE = UINT32_MAX;

	explicit NodeList(Before p_before) : before(p_before) {}

	// The list writes down in `r_place` where the node stands, for as long as it is a member.
	void add(Node *p_node, uint32_t &r_place);
	void remove(uint32_t &r_place);
	// The order of nodes that are members already has changed.
	void reorder() { ordered = 0; }

	size_t size() const { return entries.size() - holes; }
	// Null after the node has left; for the length of a walk the others keep their numbers.
	Node *at(size_t p_index) const { return entries[p_index].node; }

	template <typename Visit>
	void walk(Visit p_visit) {
		settle();
		const size_t count = entries.size();
		walkers++;
		for (size_t i = 0; i < count; i++) {
			if (Node *node = entries[i].node) {
				p_visit(node, i);
			}
		}
		walkers--;
	}

	// In order, as they are now.
	std::vector<Node *> snapshot();
	Node *first();

private:
	struct Entry {
		Node *node;
		uint32_t *place;
	};

	Before before;
	std::vector<Entry> entries;
	size_t holes = 0;
	size_t first_hole = SIZE_MAX;
	// So many entries from the front are in order among themselves.
	size_t ordered = 0;
	int walkers = 0;

	bool is_settled() const { return holes == 0 && ordered == entries.size(); }
	void settle();
	// Tells from where on entries have moved.
	size_t put_in_order();
};

} // namespace godot
