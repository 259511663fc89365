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
	first_hole = std::min(first_hole, size_t(r_place));
	holes++;
	r_place = NOWHERE;
}

void NodeList::settle() {
	if (walkers > 0 || is_settled()) {
		return;
	}
	// Places further in front stay as they are written down.
	size_t changed = entries.size();
	if (holes > 0) {
		const auto is_hole = [](const Entry &entry) { return !entry.node; };
		const auto hole = entries.begin() + first_hole;
		const size_t holes_in_order =
				first_hole < ordered ? std::count_if(hole, entries.begin() + ordered, is_hole) : 0;
		entries.erase(std::remove_if(hole, entries.end(), is_hole), entries.end());
		changed = first_hole;
		ordered -= holes_in_order;
		holes = 0;
		first_hole = SIZE_MAX;
	}
	changed = std::min(changed, put_in_order());
	for (size_t i = changed; i < entries.size(); i++) {
		*entries[i].place = uint32_t(i);
	}
}

// Few join at a time: each looks for its place, and the others move up in one go.
size_t NodeList::put_in_order() {
	const auto is_before = [this](const Entry &a, const Entry &b) { return before(a.node, b.node); };
	std::vector<Entry> joined(entries.begin() + ordered, entries.end());
	std::sort(joined.begin(), joined.end(), is_before);
	auto left = entries.begin() + ordered;
	auto free = entries.end();
	for (size_t i = joined.size(); i-- > 0;) {
		const auto place = std::upper_bound(entries.begin(), left, joined[i], is_before);
		free = std::move_backward(place, left, free);
		*--free = joined[i];
		left = place;
	}
	ordered = entries.size();
	return size_t(left - entries.begin());
}

Node *NodeList::first() {
	settle();
	if (is_settled()) {
		return entries.empty() ? nullptr : entries.front().node;
	}
	const std::vector<Node *> nodes = snapshot();
	return nodes.empty() ? nullptr : nodes.front();
}

std::vector<Node *> NodeList::snapshot() {
	settle();
	std::vector<Node *> nodes;
	nodes.reserve(size());
	if (is_settled()) {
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
