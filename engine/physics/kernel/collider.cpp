/*
 * Keeps what one body or area is, where it is and how it moves, apart from the simulation that
 * steps it. A change of shapes, place or layers goes through changed(), which queues the collider
 * with its space; form_changed() also marks the built pieces as stale. Pieces and their bounds are
 * built late, when get_pieces() or refresh() asks. A Bullet copy, if there is one, is placed,
 * weighed or made anew. A copy is taken to mean that there is a space too, so code behind a test
 * of copy uses space unchecked.
 */
#include <physics/kernel/collider.hpp>

#include <physics/kernel/simulation.hpp>
#include <physics/kernel/space.hpp>

#include <godot_cpp/classes/object.hpp>

#include <algorithm>
#include <unordered_map>

namespace godot::physics {

static std::unordered_map<int64_t, Collider *> &all_colliders() {
	static std::unordered_map<int64_t, Collider *> colliders;
	return colliders;
}

static RID next_rid() {
	// Far from the small numbers that other rooms count with.
	static uint64_t last = uint64_t(1) << 40;
	return RID::from_uint64(++last);
}

Collider::Collider(Object *p_node, bool p_area, bool p_flat) :
		node(p_node), rid(next_rid()), flat(p_flat), mode(p_area ? AREA : STATIC) {
	all_colliders()[rid.get_id()] = this;
	if (p_area) {
		senses = std::make_unique<Senses>();
	}
}

Collider::~Collider() {
	if (space) {
		space->remove(*this);
	}
	// The shapes list this collider as a user, so an empty list takes it off each of them before
	// its memory goes.
	set_uses({});
	if (state) {
		memdelete(state);
	}
	all_colliders().erase(rid.get_id());
}

Collider *Collider::find(const RID &p_rid) {
	const auto found = all_colliders().find(p_rid.get_id());
	return found == all_colliders().end() ? nullptr : found->second;
}

ObjectID Collider::get_node_id() const {
	return ObjectID(node->get_instance_id());
}

// What it is.

void Collider::set_mode(Mode p_mode) {
	if (mode == p_mode) {
		return;
	}
	if (space) {
		space->end_simulating(*this);
	}
	mode = p_mode;
	// The next set_place() then counts at once, even for a kinematic body, instead of being read
	// as a move.
	first_place = true;
	// A body that thaws goes on with the speed that it was given or carried at.
	if (!is_rigid()) {
		linear_velocity.setZero();
	}
	if (mode != RIGID) {
		angular_velocity.setZero();
	}
	if (is_rigid()) {
		get_dynamics();
	}
	if (space) {
		space->begin_simulating(*this);
	}
}

void Collider::set_layer(uint32_t p_layer) {
	layer = p_layer;
	if (space) {
		// This comes before changed(), which tells the layer tree that the collider is in.
		space->put_in_layer_tree(*this);
		changed();
	}
	if (copy) {
		space->simulation->wake_around(*this);
	}
}

void Collider::set_mask(uint32_t p_mask) {
	mask = p_mask;
	changed();
	if (space) {
		set_asleep(false);
	}
}

void Collider::changed() {
	if (!space) {
		return;
	}
	placed_stale = true;
	layer_tree->moved(*this);
	// The flag keeps a collider from being queued twice, however often it changes.
	if (!is_changed) {
		is_changed = true;
		space->changed.push_back(this);
	}
}

// Its shapes and where they are.

bool Collider::is_out_of_its_place(size_t p_shape, const btVector3 &p_origin) {
	// Tells whether the shape's old and new bounds would lie clear of each other on some axis. A
	// piece 2 wide that moves by 3 is out of its place (3 - 2 > 0), one that moves by 1.5 isn't.
	const btVector3 way = (stretch * (p_origin - uses[p_shape].place.getOrigin())).absolute();
	if (way.isZero()) {
		return false;
	}
	for (const Piece &piece : get_pieces()) {
		if (piece.shape == int32_t(p_shape)) {
			btVector3 from, to;
			Placed(*piece.convex, piece.local).get_bounds(from, to);
			const btVector3 beyond = way - (to - from);
			return beyond[beyond.maxAxis()] > 0;
		}
	}
	return false;
}

void Collider::set_uses(std::vector<Use> &&p_uses) {
	// This has to run while uses still holds the old shapes, as they are compared by index. If the
	// number of shapes differs, the flags stay as they came in.
	for (size_t i = 0; space && p_uses.size() == uses.size() && i < uses.size(); i++) {
		p_uses[i].awaits_step =
				uses[i].awaits_step || uses[i].disabled || is_out_of_its_place(i, p_uses[i].place.getOrigin());
	}
	for (Use &use : uses) {
		use.shape->remove_user(this);
	}
	uses = std::move(p_uses);
	for (Use &use : uses) {
		use.shape->add_user(this);
	}
	form_changed();
}

void Collider::form_changed() {
	pieces_stale = true;
	if (copy) {
		// The stale mark is set first, so the new copy is made from new pieces.
		space->end_simulating(*this);
		space->begin_simulating(*this);
	}
	changed();
}

void Collider::build_pieces() {
	if (!pieces_stale) {
		return;
	}
	pieces_stale = false;
	placed_stale = true;
	pieces.clear();
	reach = 0;
	for (size_t i = 0; i < uses.size(); i++) {
		const Use &use = uses[i];
		if (use.disabled) {
			continue;
		}
		// Only the stretch goes into the pieces. The rotation stays in place, so a turning
		// collider needs no new ones.
		const btTransform map(stretch * use.place.getBasis(), stretch * use.place.getOrigin());
		Piece piece;
		piece.convex = std::make_unique<Convex>(use.shape->get_form(), map, flat, piece.local);
		if (piece.convex->is_nothing()) {
			continue;
		}
		// The index counts in uses, not in pieces: with the middle one of three shapes disabled,
		// the two pieces carry 0 and 2.
		piece.shape = int32_t(i);
		piece.one_way = use.one_way;
		btVector3 from, to;
		Placed(*piece.convex, piece.local).get_bounds(from, to);
		// Takes the larger distance from the origin on each axis. Bounds from (-1, -2) to (3, 1)
		// give (3, 2), a reach of about 3.6. A flat piece's length in z is mere padding and is
		// left out.
		btVector3 farthest = from.absolute();
		farthest.setMax(to.absolute());
		if (flat) {
			farthest.setZ(0);
		}
		reach = std::max(reach, farthest.length());
		piece.down = map.getBasis().getColumn(1).normalized();
		pieces.push_back(std::move(piece));
	}
}

void Collider::refresh() {
	// Building marks the placed pieces as stale, so it has to come before the test.
	build_pieces();
	if (!placed_stale) {
		return;
	}
	placed_stale = false;
	bounds_from = bounds_to = place.getOrigin();
	for (Piece &piece : pieces) {
		piece.placed = Placed(*piece.convex, place * piece.local);
		btVector3 from, to;
		piece.placed.get_bounds(from, to);
		// The first piece replaces the origin, which is there only for a collider without pieces
		// and would otherwise widen the bounds.
		if (&piece == &pieces.front()) {
			bounds_from = from;
			bounds_to = to;
		} else {
			bounds_from.setMin(from);
			bounds_to.setMax(to);
		}
	}
}

const std::vector<Collider::Piece> &Collider::get_pieces() {
	build_pieces();
	return pieces;
}

// Takes the rotation out of a node's axes. A character that looks left by a negative width hasn't turned.
static btMatrix3x3 rotation_of(const btMatrix3x3 &p_axes) {
	btVector3 x = p_axes.getColumn(0);
	btVector3 y = p_axes.getColumn(1);
	btVector3 z = p_axes.getColumn(2);
	if (x.fuzzyZero() || p_axes.determinant() == 0) {
		// Scaled down to nothing.
		return btMatrix3x3::getIdentity();
	}
	x.normalize();
	y = (y - x * x.dot(y)).normalized();
	// The axes are mirrored. With x = (-1, 0, 0) and the others plain, x flips and the rotation is
	// the identity; the -1 ends up in the stretch.
	if (x.cross(y).dot(z) < 0) {
		x = -x;
	}
	z = x.cross(y);
	return btMatrix3x3(x.x(), y.x(), z.x(), x.y(), y.y(), z.y(), x.z(), y.z(), z.z());
}

btTransform Collider::take_axes(const btTransform &p_node) {
	if (!(p_node.getBasis() == axes)) {
		axes = p_node.getBasis();
		rotation = rotation_of(axes);
		// Rotation times rest gives the axes back, so scale, skew and mirroring are all in the
		// rest.
		const btMatrix3x3 rest = rotation.transposeTimes(axes);
		// Angles come and go through single precision; that alone is no reason to build all shapes anew.
		const btMatrix3x3 difference = rest - stretch;
		if (difference[0].length2() + difference[1].length2() + difference[2].length2() > 1e-10) {
			stretch = rest;
			form_changed();
		}
	}
	return btTransform(rotation, p_node.getOrigin());
}

void Collider::set_place(const btTransform &p_node) {
	const btTransform to = take_axes(p_node);
	next_place = to;
	// A kinematic body only notes where it shall go and queues itself once; several calls before a
	// step leave just the last target.
	if (mode == KINEMATIC && !first_place) {
		if (space && !is_moving) {
			is_moving = true;
			space->moving.push_back(this);
		}
		return;
	}
	first_place = false;
	place = to;
	if (space && hears_of_moves) {
		space->news.push_back(get_node_id());
	}
	changed();
	if (copy) {
		space->simulation->place(*this);
	}
}

// How it moves.

btVector3 Collider::get_velocity_at(const btVector3 &p_point) const {
	// The arm starts at the centre of mass. Turning at 2 about z, a point 3 along x from it gains
	// 6 along y.
	return get_linear_velocity() + get_angular_velocity().cross(p_point - place * centre.getOrigin());
}

void Collider::set_linear_velocity(const btVector3 &p_velocity) {
	linear_velocity = p_velocity;
	set_asleep(false);
}

void Collider::set_angular_velocity(const btVector3 &p_velocity) {
	angular_velocity = p_velocity;
	set_asleep(false);
}

void Collider::set_constant_velocity(const btVector3 &p_linear, const btVector3 &p_angular) {
	constant_linear_velocity = p_linear;
	constant_angular_velocity = p_angular;
	if (copy) {
		space->simulation->place(*this);
	}
}

// Whom it minds.

void Collider::add_exception(const RID &p_other) {
	if (std::find(exceptions.begin(), exceptions.end(), p_other) == exceptions.end()) {
		exceptions.push_back(p_other);
	}
	set_asleep(false);
}

void Collider::remove_exception(const RID &p_other) {
	exceptions.erase(std::remove(exceptions.begin(), exceptions.end(), p_other), exceptions.end());
	set_asleep(false);
}

bool Collider::ignores(const Collider &p_other) const {
	const auto names = [](const std::vector<RID> &list, const RID &other) {
		return !list.empty() && std::find(list.begin(), list.end(), other) != list.end();
	};
	// An exception is stored on one side only, but holds for both.
	return names(exceptions, p_other.rid) || names(p_other.exceptions, rid);
}

std::vector<ObjectID> Collider::get_hosts() const {
	std::vector<ObjectID> ids;
	for (const Collider *area : noticed_by) {
		ids.push_back(area->get_node_id());
	}
	if (copy) {
		for (Collider *body : space->simulation->get_touching(*this)) {
			// A touching body without recorded contacts reports none, so it is no host.
			if (body->dynamics && !body->dynamics->contacts.empty()) {
				ids.push_back(body->get_node_id());
			}
		}
	}
	return ids;
}

// What forces do to it.

Collider::Dynamics &Collider::get_dynamics() {
	if (!dynamics) {
		dynamics = std::make_unique<Dynamics>();
	}
	return *dynamics;
}

void Collider::dynamics_changed() {
	if (copy) {
		space->simulation->weigh(*this);
	}
	set_asleep(false);
}

void Collider::apply_central_force(const btVector3 &p_force) {
	get_dynamics().force += p_force;
	set_asleep(false);
}

void Collider::apply_central_impulse(const btVector3 &p_impulse) {
	// With a known mass of 4, an impulse of 8 adds a speed of 2.
	linear_velocity += p_impulse / get_dynamics().known_mass;
	set_asleep(false);
}

void Collider::apply_force(const btVector3 &p_force, const btVector3 &p_arm) {
	apply_central_force(p_force);
	// Turning counts about the centre of mass, but the arm starts at the origin, so the centre's
	// offset is turned into world axes and taken off. A force right at the centre gives no torque.
	apply_torque((p_arm - place.getBasis() * centre.getOrigin()).cross(p_force));
}

void Collider::apply_torque(const btVector3 &p_torque) {
	get_dynamics().torque += p_torque;
	set_asleep(false);
}

void Collider::apply_impulse(const btVector3 &p_impulse, const btVector3 &p_arm) {
	apply_central_impulse(p_impulse);
	apply_torque_impulse((p_arm - place.getBasis() * centre.getOrigin()).cross(p_impulse));
}

void Collider::apply_torque_impulse(const btVector3 &p_torque) {
	set_asleep(false);
	if (mode == RIGID_LINEAR) {
		return;
	}
	const btMatrix3x3 axes = place.getBasis() * centre.getBasis();
	// A vector times a matrix multiplies by the transpose, which brings the torque into the axes
	// that resistance is given in. The result is turned back below.
	btVector3 turn = p_torque * axes;
	for (int i = 0; i < 3; i++) {
		const double resistance = get_dynamics().resistance[i];
		// Zero resistance means no turning about that axis, and avoids a division by zero.
		turn[i] = resistance > 0 ? turn[i] / resistance : 0;
	}
	angular_velocity += axes * turn;
}

void Collider::set_asleep(bool p_asleep) {
	if (!dynamics) {
		return;
	}
	dynamics->asleep = p_asleep;
	if (p_asleep) {
		linear_velocity.setZero();
		angular_velocity.setZero();
	}
	if (copy && is_rigid()) {
		// Bullet's plain setter wouldn't leave DISABLE_DEACTIVATION, so the state is forced.
		copy->forceActivationState(p_asleep	  ? ISLAND_SLEEPING
						: dynamics->can_sleep ? ACTIVE_TAG
											  : DISABLE_DEACTIVATION);
		copy->setDeactivationTime(0);
	}
}

} // namespace godot::physics
