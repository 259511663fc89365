#pragma once

#include <physics/kernel/collider.hpp>

#include <vector>

namespace godot::physics {

// Everything in a space that lies on the same layers, found by place. A question that isn't about these layers leaves
// the tree alone, so thousands that don't see each other may stand on one spot.
class LayerTree {
	btDbvt tree;
	// They moved since somebody last looked here.
	std::vector<Collider *> stale;

	void settle();

	template <class Visit>
	struct Visitor : btDbvt::ICollide {
		Visit &visit;

		explicit Visitor(Visit &p_visit) : visit(p_visit) {}
		void Process(const btDbvtNode *p_leaf) { visit(*static_cast<Collider *>(p_leaf->data)); }
	};

public:
	const uint32_t layer;
	const bool areas;

	LayerTree(uint32_t p_layer, bool p_areas) : layer(p_layer), areas(p_areas) {}

	void add(Collider &p_collider);
	void remove(Collider &p_collider);
	void moved(Collider &p_collider);

	template <class Visit>
	void each(Visit p_visit) {
		settle();
		if (tree.m_root) {
			Visitor<Visit> visitor(p_visit);
			btDbvt::enumLeaves(tree.m_root, visitor);
		}
	}

	template <class Visit>
	void each_in(const btVector3 &p_from, const btVector3 &p_to, Visit p_visit) {
		settle();
		Visitor<Visit> visitor(p_visit);
		tree.collideTV(tree.m_root, btDbvtVolume::FromMM(p_from, p_to), visitor);
	}

	template <class Visit>
	void each_along(const btVector3 &p_from, const btVector3 &p_to, Visit p_visit) {
		settle();
		Visitor<Visit> visitor(p_visit);
		btDbvt::rayTest(tree.m_root, p_from, p_to, visitor);
	}
};

} // namespace godot::physics
