#include <physics/kernel/layer_tree.hpp>

#include <cmath>

namespace godot::physics {

// Boxes in the tree are this much too large, so that a small move needn't touch it.
static constexpr double ROOM = 0.05;

// The tree corrupts itself over a box whose size is no number.
static btVector3 within_reach(const btVector3 &p_corner) {
	const auto part = [](double p_part) { return std::fmin(std::fmax(p_part, -1e18), 1e18); };
	return btVector3(part(p_corner.x()), part(p_corner.y()), part(p_corner.z()));
}

void LayerTree::settle() {
	if (stale.empty()) {
		return;
	}
	const int known = tree.m_leaves;
	for (Collider *collider : stale) {
		collider->place_in_stale = -1;
		collider->refresh();
		btDbvtVolume box = btDbvtVolume::FromMM(within_reach(collider->bounds_from), within_reach(collider->bounds_to));
		if (collider->leaf) {
			tree.update(collider->leaf, box, ROOM);
		} else {
			box.Expand(btVector3(ROOM, ROOM, ROOM));
			collider->leaf = tree.insert(box, collider);
		}
	}
	stale.clear();
	if (tree.m_leaves > 2 * known + 64) {
		// Most are new, as when a scene has just come in.
		tree.optimizeTopDown(4);
	} else {
		tree.optimizeIncremental(1 + tree.m_leaves / 100);
	}
}

void LayerTree::add(Collider &p_collider) {
	p_collider.layer_tree = this;
	moved(p_collider);
}

void LayerTree::remove(Collider &p_collider) {
	if (p_collider.place_in_stale >= 0) {
		stale.back()->place_in_stale = p_collider.place_in_stale;
		stale[p_collider.place_in_stale] = stale.back();
		stale.pop_back();
		p_collider.place_in_stale = -1;
	}
	if (p_collider.leaf) {
		tree.remove(p_collider.leaf);
		p_collider.leaf = nullptr;
	}
	p_collider.layer_tree = nullptr;
}

void LayerTree::moved(Collider &p_collider) {
	if (p_collider.place_in_stale < 0) {
		p_collider.place_in_stale = int32_t(stale.size());
		stale.push_back(&p_collider);
	}
}

} // namespace godot::physics
