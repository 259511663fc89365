#include "node_list.hpp"

#include <algorithm>

namespace godot {

void NodeList::add(Node *p_node, uint32_t &r_place) {
	r_place = uint32_t(entries.size());
	entries.push_back({ p_node, &r_place });
}

void NodeList::remove(uint32_t &r_place) {
	if (r_place == NOWHERE) {
		return;
	}
	entries[r_place].node = nullptr;
	r_place = NOWHERE;
	holes++;
}

void NodeList::settle() {
	if (walkers > 0 || (holes == 0 && ordered == entries.size())) {
		return;
	}
	if (holes > 0) {
		const auto is_hole = [](const Entry &entry) { return !entry.node; };
		const size_t holes_in_front = std::count_if(entries.begin(), entries.begin() + ordered, is_hole);
		entries.erase(std::remove_if(entries.begin(), entries.end(), is_hole), entries.end());
		ordered -= holes_in_front;
		holes = 0;
	}
	put_in_order(entries);
	ordered = entries.size();
	for (size_t i = 0; i < entries.size(); i++) {
		*entries[i].place = uint32_t(i);
	}
}

// Most who join belong near the end, so only what stands behind the first of them is moved.
void NodeList::put_in_order(std::vector<Entry> &r_entries) const {
	const auto is_before = [this](const Entry &a, const Entry &b) { return before(a.node, b.node); };
	const auto joined = r_entries.begin() + ordered;
	if (joined == r_entries.end()) {
		return;
	}
	std::sort(joined, r_entries.end(), is_before);
	const auto from = std::upper_bound(r_entries.begin(), joined, *joined, is_before);
	std::inplace_merge(from, joined, r_entries.end(), is_before);
}

Node *NodeList::first() {
	settle();
	if (holes == 0 && ordered == entries.size()) {
		return entries.empty() ? nullptr : entries.front().node;
	}
	const std::vector<Node *> nodes = snapshot();
	return nodes.empty() ? nullptr : nodes.front();
}

std::vector<Node *> NodeList::snapshot() {
	settle();
	std::vector<Node *> nodes;
	nodes.reserve(size());
	if (holes == 0 && ordered == entries.size()) {
		for (const Entry &entry : entries) {
			nodes.push_back(entry.node);
		}
		return nodes;
	}
	// Somebody walks the list: it must stay as it is, the answer must be right all the same.
	for (const Entry &entry : entries) {
		if (entry.node) {
			nodes.push_back(entry.node);
		}
	}
	std::sort(nodes.begin(), nodes.end(), before);
	return nodes;
}

} // namespace godot
