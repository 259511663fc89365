/*
 * Keeps account of which colliders lie in which areas, on both sides: an area lists them in its
 * overlaps, and they list the area in noticed_by. The changed colliders are gone through by
 * update_overlaps; look_again measures one pair, and set_overlap writes both lists together and
 * puts the area in news. Partings remember the overlaps that part_from_areas ended, so that
 * return_to_areas can restore them, but only until the next update_overlaps.
 */
#include <physics/kernel/space.hpp>

#include <algorithm>

namespace godot::physics {

// Only who moved or changed can begin or end an overlap. All others keep theirs without being looked at.
void Space::update_overlaps() {
	partings.clear();
	std::vector<Collider *> others;
	// The list may grow: nothing here is told to anybody outside.
	for (Collider *collider : changed) {
		if (!collider) {
			continue;
		}
		collider->is_changed = false;
		for (Collider::Use &use : collider->uses) {
			use.awaits_step = false;
		}
		if (area_count == 0) {
			continue;
		}
		collider->refresh();
		// Areas that already have it come first, since one it has left may not turn up in the
		// trees any more. This must be a copy: look_again changes noticed_by on the way.
		others = collider->noticed_by;
		for (std::unique_ptr<LayerTree> &layer_tree : layer_trees) {
			if (layer_tree->areas) {
				layer_tree->each_in(
						collider->bounds_from, collider->bounds_to, [&](Collider &area) { others.push_back(&area); });
			}
		}
		const auto in_order = [](const Collider *a, const Collider *b) { return a->serial < b->serial; };
		const auto each_once = [&](auto look) {
			// Sorting brings duplicates side by side for unique, and going by serial rather than
			// by address keeps the order of news free of where things lie in memory.
			std::sort(others.begin(), others.end(), in_order);
			others.erase(std::unique(others.begin(), others.end()), others.end());
			for (Collider *other : others) {
				if (other != collider) {
					look(*other);
				}
			}
		};
		each_once([&](Collider &area) { look_again(area, *collider, true); });

		if (!collider->is_area()) {
			continue;
		}
		others.clear();
		for (const Overlap &overlap : collider->senses->overlaps) {
			others.push_back(overlap.other);
		}
		// An area that neither monitors nor pulls looks for nobody new, but its old overlaps are
		// still looked at, and look_again ends them.
		if (collider->senses->monitoring || collider->senses->is_pulling()) {
			for (std::unique_ptr<LayerTree> &layer_tree : layer_trees) {
				if (layer_tree->layer & collider->mask) {
					layer_tree->each_in(collider->bounds_from, collider->bounds_to,
							[&](Collider &other) { others.push_back(&other); });
				}
			}
		}
		each_once([&](Collider &other) { look_again(*collider, other, false); });
	}
	changed.clear();
}

// A change of its layer alone doesn't take such a body out of an area that has it.
static bool keeps_its_areas(const Collider &p_body) {
	return p_body.get_mode() == Collider::STATIC ||
			(p_body.get_mode() == Collider::KINEMATIC && p_body.get_linear_velocity().isZero());
}

void Space::look_again(Collider &p_area, Collider &p_other, bool p_other_changed) {
	const Collider::Senses &senses = *p_area.senses;
	p_area.refresh();
	p_other.refresh();
	std::vector<ShapePair> shapes;
	const std::vector<Collider *> &areas = p_other.noticed_by;
	// This stands in for the test of layers alone. A static body that goes from layer 1 to 2 stays
	// with an area of mask 1 while it is inside, until the area itself changes and the mask counts
	// again.
	const bool lingers = p_other_changed && keeps_its_areas(p_other) &&
			std::find(areas.begin(), areas.end(), &p_area) != areas.end();
	const bool can_be_seen =
			p_other.is_area() ? p_other.senses->monitorable : senses.monitorable || p_other.mode != Collider::STATIC;
	const bool notices =
			(senses.monitoring || senses.is_pulling()) && (lingers || (p_area.mask & p_other.layer)) && can_be_seen;
	if (notices && TestAabbAgainstAabb2(p_area.bounds_from, p_area.bounds_to, p_other.bounds_from, p_other.bounds_to)) {
		for (const Collider::Piece &own_piece : p_area.pieces) {
			for (const Collider::Piece &piece : p_other.pieces) {
				const ShapePair pair = { piece.shape, own_piece.shape };
				// Distance 0 counts, so touching is enough. Several pieces may come from one
				// shape, hence the search for the pair.
				if (gap_between(own_piece.placed, piece.placed).distance <= 0 &&
						std::find(shapes.begin(), shapes.end(), pair) == shapes.end()) {
					shapes.push_back(pair);
				}
			}
		}
	}
	set_overlap(p_area, p_other, std::move(shapes));
}

void Space::set_overlap(Collider &p_area, Collider &p_other, std::vector<ShapePair> &&p_shapes) {
	std::vector<Overlap> &overlaps = p_area.senses->overlaps;
	const auto known = std::find_if(
			overlaps.begin(), overlaps.end(), [&](const Overlap &overlap) { return overlap.other == &p_other; });
	if (known == overlaps.end() ? p_shapes.empty() : known->shapes == p_shapes) {
		return;
	}
	if (known == overlaps.end()) {
		overlaps.push_back({ &p_other, std::move(p_shapes) });
		p_other.noticed_by.push_back(&p_area);
	} else if (p_shapes.empty()) {
		overlaps.erase(known);
		std::vector<Collider *> &noticed_by = p_other.noticed_by;
		noticed_by.erase(std::find(noticed_by.begin(), noticed_by.end(), &p_area));
	} else {
		known->shapes = std::move(p_shapes);
	}
	if (!p_area.senses->overlaps_changed) {
		p_area.senses->overlaps_changed = true;
		news.push_back(p_area.get_node_id());
	}
}

void Space::forget_overlaps(Collider &p_area) {
	while (!p_area.senses->overlaps.empty()) {
		set_overlap(p_area, *p_area.senses->overlaps.back().other, {});
	}
}

void Space::part_from_areas(Collider &p_collider) {
	while (!p_collider.noticed_by.empty()) {
		Collider &area = *p_collider.noticed_by.back();
		for (const Overlap &overlap : area.senses->overlaps) {
			if (overlap.other == &p_collider) {
				// Noted before set_overlap drops the shapes, and by RID, as the area may be gone
				// when the collider returns.
				partings.push_back({ area.rid, p_collider.rid, overlap.shapes });
			}
		}
		set_overlap(area, p_collider, {});
	}
}

void Space::return_to_areas(Collider &p_collider) {
	for (const Parting &parting : partings) {
		Collider *area = parting.other == p_collider.rid ? Collider::find(parting.area) : nullptr;
		if (area && area->space == this) {
			set_overlap(*area, p_collider, std::vector<ShapePair>(parting.shapes));
		}
	}
}

} // namespace godot::physics
