#include <physics/kernel/layer_tree.hpp>

#include <cmath>

namespace godot::physics {

// Boxes in the tree are this much too large, so that a small move needn't touch it.
static constexpr double ROOM = 0.05;

// The tree weighs boxes against each other, and writes outside its lists where no weight is a number. The engine takes
// a body that is nowhere, which then touches nothing.
static btDbvtVolume box_of(const btVector3 &p_from, const btVector3 &p_to) {
	const btVector3 far(1e30, 1e30, 1e30);
	return std::isfinite((p_to - p_from).length2()) ? btDbvtVolume::FromMM(p_from, p_to)
													: btDbvtVolume::FromMM(far, far);
}

void LayerTree::settle() {
	if (stale.empty()) {
		return;
	}
	const int known = tree.m_leaves;
	for (Collider *collider : stale) {
		collider->place_in_stale = -1;
		collider->refresh();
		btDbvtVolume box = box_of(collider->bounds_from, collider->bounds_to);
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
