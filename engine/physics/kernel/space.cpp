/*
 * Keeps the colliders of a physics space, advances them by a time step and answers rays, point
 * tests and sweeps. Colliders lie in trees parted by layer and by whether they are areas; a
 * question passes over whole trees, narrows the rest by bounds, then measures exact gaps. A step
 * looks at overlaps, then carries out the queued kinematic moves, then runs the simulation, which
 * is made with the first rigid body. Serials given on entry settle order and ties. Sweeps share
 * one buffer of candidates, so each must be done with it before the next begins.
 */
#include <physics/kernel/space.hpp>

#include <physics/kernel/simulation.hpp>

#include <algorithm>
#include <cmath>

namespace godot::physics {

// Built on the first call, so a space made while other statics are still being set up finds the
// list ready.
static std::vector<Space *> &all_spaces() {
	static std::vector<Space *> spaces;
	return spaces;
}

// Places are in single precision: what is this close may be meant to touch.
static constexpr double ROUNDING = 1e-5;

// Counts in steps of 1/256. A touch at 0.3 is 76.8 steps, rounded up to 77, less one is 76, so
// 0.296875. The 1e-6 keeps a tiny error from lifting a touch right on a step: 0.5 is 128 steps and
// gives 127/256. A touch at 0 would give -1 and is held at 0.
double last_free_share(double p_time) {
	return std::max(0.0, std::ceil(p_time / CAST_STEP - 1e-6) - 1) * CAST_STEP;
}

static Convex make_dot(bool p_flat) {
	Form form;
	form.kind = Form::ROUND;
	btTransform place;
	return Convex(form, btTransform::getIdentity(), p_flat, place);
}

const std::vector<Space *> &Space::get_all() {
	return all_spaces();
}

Space::Space(bool p_flat) : flat(p_flat), dot(make_dot(p_flat)) {
	all_spaces().push_back(this);
}

Space::~Space() {
	std::vector<Space *> &spaces = all_spaces();
	spaces.erase(std::find(spaces.begin(), spaces.end(), this));
}

// Who is in.

LayerTree &Space::layer_tree_for(const Collider &p_collider) {
	for (std::unique_ptr<LayerTree> &layer_tree : layer_trees) {
		if (layer_tree->layer == p_collider.layer && layer_tree->areas == p_collider.is_area()) {
			return *layer_tree;
		}
	}
	// The list holds pointers to trees, so the `layer_tree` that a collider keeps stays good when
	// the list grows.
	layer_trees.push_back(std::make_unique<LayerTree>(p_collider.layer, p_collider.is_area()));
	return *layer_trees.back();
}

void Space::put_in_layer_tree(Collider &p_collider) {
	LayerTree &layer_tree = layer_tree_for(p_collider);
	if (p_collider.layer_tree == &layer_tree) {
		return;
	}
	if (p_collider.layer_tree) {
		p_collider.layer_tree->remove(p_collider);
	}
	layer_tree.add(p_collider);
}

// The collider has to be in its tree before begin_simulating, which may collect bodies from the
// trees. One that leaves and comes back gets a higher serial and so goes behind the others.
void Space::add(Collider &p_collider) {
	p_collider.space = this;
	p_collider.serial = ++last_serial;
	p_collider.first_place = true;
	area_count += p_collider.is_area();
	put_in_layer_tree(p_collider);
	p_collider.changed();
	begin_simulating(p_collider);
	return_to_areas(p_collider);
}

void Space::begin_simulating(Collider &p_collider) {
	if (simulation) {
		simulation->add(p_collider);
	} else if (p_collider.is_rigid()) {
		// The first of its kind: from now on the simulation has to know what it could fall on.
		simulation = std::make_unique<Simulation>(*this);
		// The newcomer is among these already, so this branch doesn't add it separately.
		std::vector<Collider *> bodies;
		for (std::unique_ptr<LayerTree> &layer_tree : layer_trees) {
			layer_tree->each([&](Collider &collider) { bodies.push_back(&collider); });
		}
		std::sort(bodies.begin(), bodies.end(),
				[](const Collider *a, const Collider *b) { return a->serial < b->serial; });
		for (Collider *body : bodies) {
			simulation->add(*body);
		}
	}
}

void Space::end_simulating(Collider &p_collider) {
	if (p_collider.copy) {
		simulation->remove(p_collider);
	}
}

void Space::remove(Collider &p_collider) {
	part_from_areas(p_collider);
	if (p_collider.is_area()) {
		forget_overlaps(p_collider);
	}
	// What sleeps on it goes on sleeping, in the air.
	end_simulating(p_collider);
	// The slot is emptied rather than erased, so the other entries keep their positions;
	// carry_out_moves skips such slots. Just the first match is cleared, so a collider may stand
	// in each list once at most.
	for (std::vector<Collider *> *list : { &moving, &coasting, &changed }) {
		const auto found = std::find(list->begin(), list->end(), &p_collider);
		if (found != list->end()) {
			*found = nullptr;
		}
	}
	p_collider.is_moving = false;
	p_collider.is_changed = false;
	p_collider.layer_tree->remove(p_collider);
	area_count -= p_collider.is_area();
	p_collider.space = nullptr;
}

void Space::set_defaults(const btVector3 &p_gravity, double p_linear_damp, double p_angular_damp) {
	gravity = p_gravity;
	linear_damp = p_linear_damp;
	angular_damp = p_angular_damp;
}

// Time.

void Space::carry_out_moves(double p_delta) {
	// What moved in the last step stops unless it is moved again. Speeds are cleared even for
	// those in `moving`, because the loop below sets the spin only if the rotation differs, and an
	// old spin would otherwise stay. Their copies are placed there, once the new speed is known.
	std::vector<Collider *> stopping = std::exchange(coasting, {});
	for (Collider *collider : stopping) {
		if (collider && collider->mode == Collider::KINEMATIC) {
			collider->linear_velocity.setZero();
			collider->angular_velocity.setZero();
			if (collider->copy && !collider->is_moving) {
				simulation->place(*collider);
			}
		}
	}
	// Hands the emptied buffer back to `coasting`, so that its memory is used again.
	stopping.clear();
	coasting.swap(stopping);
	for (Collider *collider : moving) {
		if (!collider) {
			continue;
		}
		collider->is_moving = false;
		if (collider->mode != Collider::KINEMATIC) {
			continue;
		}
		const btTransform &from = collider->place;
		const btTransform &to = collider->next_place;
		// Speed is the way over the time: from x = 1 to x = 1.5 in 0.25 gives 2. With no time
		// there is nothing to divide by, yet the move itself still happens.
		if (p_delta > 0) {
			collider->linear_velocity = (to.getOrigin() - from.getOrigin()) / p_delta;
			if (!(from.getBasis() == to.getBasis())) {
				btVector3 axis;
				double angle = 0;
				btTransformUtil::calculateDiffAxisAngle(from, to, axis, angle);
				collider->angular_velocity = axis * (angle / p_delta);
			}
		}
		collider->place = to;
		collider->changed();
		coasting.push_back(collider);
		if (collider->hears_of_moves) {
			news.push_back(collider->get_node_id());
		}
		if (collider->copy) {
			simulation->place(*collider);
		}
	}
	moving.clear();
}

void Space::step(double p_delta) {
	step_time = p_delta;
	// Before anything moves: areas learn of what a step does in the one after it.
	update_overlaps();
	// Comes before the simulation, so that bodies meet the copies with the place and speed of this
	// step.
	carry_out_moves(p_delta);
	if (simulation) {
		simulation->step(p_delta);
	}
}

std::vector<ObjectID> Space::take_news() {
	return std::exchange(news, {});
}

// Questions.

bool Filter::lets_through(const Collider &p_collider) const {
	if (!(p_collider.get_layer() & mask) || !(p_collider.is_area() ? areas : bodies)) {
		return false;
	}
	if (asker && (asker == &p_collider || asker->ignores(p_collider))) {
		return false;
	}
	return exclude.empty() || std::find(exclude.begin(), exclude.end(), p_collider.get_rid()) == exclude.end();
}

template <class Visit>
void Space::each_layer_tree(const Filter &p_filter, Visit p_visit) {
	for (std::unique_ptr<LayerTree> &layer_tree : layer_trees) {
		if ((layer_tree->layer & p_filter.mask) && (layer_tree->areas ? p_filter.areas : p_filter.bodies)) {
			p_visit(*layer_tree);
		}
	}
}

// Leaves its result in `near`, which holds until the next call. It points at the pieces
// themselves, so they must not change meanwhile. Sorting by serial, then by piece, makes the
// result independent of the order in which the trees yield colliders.
void Space::find_near(const btVector3 &p_from, const btVector3 &p_to, const Filter &p_filter) {
	near.clear();
	each_layer_tree(p_filter, [&](LayerTree &layer_tree) {
		layer_tree.each_in(p_from, p_to, [&](Collider &collider) {
			if (!TestAabbAgainstAabb2(p_from, p_to, collider.bounds_from, collider.bounds_to) ||
					!p_filter.lets_through(collider)) {
				return;
			}
			for (const Collider::Piece &piece : collider.pieces) {
				if (collider.is_found(piece)) {
					near.push_back({ &collider, &piece });
				}
			}
		});
	});
	if (near.size() > 1) {
		std::sort(near.begin(), near.end(), [](const Near &a, const Near &b) {
			return a.collider == b.collider ? a.piece < b.piece : a.collider->serial < b.collider->serial;
		});
	}
}

Found Space::cast_ray(const btVector3 &p_from, const btVector3 &p_to, const Filter &p_filter, bool p_from_inside) {
	const btVector3 way = p_to - p_from;
	const Placed start(dot, btTransform(btMatrix3x3::getIdentity(), p_from));
	// Starts with time 2 and no collider. Hits later than 1 are dropped before the comparison, so
	// an equal time there means that `nearest` has a collider to compare serials with.
	Found nearest;
	const auto try_piece = [&](Collider &collider, const Collider::Piece &piece) {
		Found found;
		found.collider = &collider;
		found.shape = piece.shape;
		found.gap = gap_between(start, piece.placed);
		const bool is_solid_box = !flat && piece.convex->is_boxy() && piece.convex->get_radius() == 0;
		// Has to come before the test for the inside: a start at -5e-8, a hair below the face,
		// would otherwise be dropped when p_from_inside is false.
		if (is_solid_box && std::abs(found.gap.distance) < 1e-7) {
			// On its face, whichever way the ray goes.
			found.time = 0;
		} else if (found.gap.distance <= 0) {
			if (!p_from_inside) {
				return;
			}
			found.gap.normal.setZero();
			found.time = 0;
		} else {
			found.time = time_of_touch(start, way, piece.placed, found.gap, found.gap);
		}
		if (found.time > 1) {
			return;
		}
		// Of two at the same place the one that came first answers.
		if (found.time < nearest.time || (found.time == nearest.time && collider.serial < nearest.collider->serial)) {
			found.gap.point = p_from + way * found.time;
			nearest = found;
		}
	};
	if (way.fuzzyZero()) {
		return nearest;
	}
	each_layer_tree(p_filter, [&](LayerTree &layer_tree) {
		layer_tree.each_along(p_from, p_to, [&](Collider &collider) {
			if (p_filter.lets_through(collider)) {
				for (const Collider::Piece &piece : collider.pieces) {
					if (collider.is_found(piece)) {
						try_piece(collider, piece);
					}
				}
			}
		});
	});
	return nearest;
}

std::vector<Found> Space::find_at(const btVector3 &p_point, const Filter &p_filter) {
	const Placed point(dot, btTransform(btMatrix3x3::getIdentity(), p_point));
	return find_touching({ point }, btVector3(0, 0, 0), 0, p_filter);
}

std::vector<Found> Space::find_touching(
		const std::vector<Placed> &p_pieces, const btVector3 &p_motion, double p_margin, const Filter &p_filter) {
	btVector3 from, to;
	bounds_of(p_pieces, from, to);
	// The bounds grow by the same slack as the test below allows, or shapes that it would accept
	// might be missed.
	include_way(from, to, p_motion, p_margin + ROUNDING);
	find_near(from, to, p_filter);
	std::vector<Found> found;
	for (const Near &other : near) {
		for (const Placed &piece : p_pieces) {
			Gap gap = gap_between(piece, other.piece->placed);
			gap.distance -= p_margin;
			if (gap.distance <= ROUNDING ||
					time_of_touch(piece, p_motion, other.piece->placed, gap, gap, p_margin) <= 1) {
				found.push_back({ other.collider, other.piece->shape, gap });
				// One entry for each near piece is enough, with the gap of the first of the asking
				// pieces that touches it.
				break;
			}
		}
	}
	return found;
}

std::pair<double, double> Space::cast(
		const std::vector<Placed> &p_pieces, const btVector3 &p_motion, double p_margin, const Filter &p_filter) {
	btVector3 from, to;
	bounds_of(p_pieces, from, to);
	include_way(from, to, p_motion, p_margin);
	find_near(from, to, p_filter);
	std::pair<double, double> shares(1, 1);
	for (const Near &other : near) {
		for (const Placed &piece : p_pieces) {
			Gap gap = gap_between(piece, other.piece->placed);
			gap.distance -= p_margin;
			// Skipped because a touch at the start would hold the share at 0, even for a motion
			// that leads away.
			if (gap.distance < ROUNDING) {
				continue;
			}
			const double time = time_of_touch(piece, p_motion, other.piece->placed, gap, gap, p_margin);
			if (time <= shares.first) {
				shares.first = last_free_share(time);
				shares.second = shares.first + CAST_STEP;
			}
		}
	}
	return shares;
}

} // namespace godot::physics
