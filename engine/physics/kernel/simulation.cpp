/*
 * Moves rigid bodies by way of Bullet, which works on a copy of each body while the collider keeps
 * the state that counts. In a step, pull writes velocities and forces into the copies that are
 * awake, Bullet runs once, and take_back reads the outcome. Meanwhile Bullet calls back twice:
 * Pairs has find_pairs fill its cache from the space's trees, and World has look_at_contacts sift
 * the contacts before they are solved. A copy sits at the body's centre, so places are multiplied
 * by centre on the way in and by its inverse on the way out.
 */
#include <physics/kernel/simulation.hpp>

#include <physics/kernel/space.hpp>

#include <BulletCollision/CollisionDispatch/btCollisionDispatcher.h>

#include <algorithm>
#include <cmath>

namespace godot::physics {

namespace {

Collider &collider_of(const btCollisionObject *p_copy) {
	return *static_cast<Collider *>(p_copy->getUserPointer());
}

bool minds(const Collider &p_rigid, const Collider &p_other) {
	return p_rigid.is_rigid() && (p_rigid.get_mask() & p_other.get_layer());
}

// It is enough that one side minds the other. A rigid body with mask 0 is still hit by one whose
// mask has its layer, and Bullet then solves the contact for both.
bool can_touch(const Collider &p_a, const Collider &p_b) {
	return (minds(p_a, p_b) || minds(p_b, p_a)) && !p_a.ignores(p_b);
}

} // namespace

// Bullet's idea of who is near whom, out of the space's own trees.
class Simulation::Pairs : public btBroadphaseInterface {
	Simulation &simulation;
	btHashedOverlappingPairCache cache;
	int last_id = 0;

public:
	explicit Pairs(Simulation &p_simulation) : simulation(p_simulation) {}

	btBroadphaseProxy *createProxy(const btVector3 &p_from, const btVector3 &p_to, int, void *p_object, int p_group,
			int p_mask, btDispatcher *) override {
		btBroadphaseProxy *proxy = new btBroadphaseProxy(p_from, p_to, p_object, p_group, p_mask);
		// Bullet's cache hashes pairs by these ids and orders the two sides by them, so no two
		// proxies may share one.
		proxy->m_uniqueId = ++last_id;
		return proxy;
	}
	void destroyProxy(btBroadphaseProxy *p_proxy, btDispatcher *p_dispatcher) override {
		// The pairs point at the proxy, so they must go before it is deleted.
		cache.removeOverlappingPairsContainingProxy(p_proxy, p_dispatcher);
		delete p_proxy;
	}
	void setAabb(btBroadphaseProxy *p_proxy, const btVector3 &p_from, const btVector3 &p_to, btDispatcher *) override {
		p_proxy->m_aabbMin = p_from;
		p_proxy->m_aabbMax = p_to;
	}
	void getAabb(btBroadphaseProxy *p_proxy, btVector3 &r_from, btVector3 &r_to) const override {
		r_from = p_proxy->m_aabbMin;
		r_to = p_proxy->m_aabbMax;
	}
	void calculateOverlappingPairs(btDispatcher *) override { simulation.find_pairs(); }
	btOverlappingPairCache *getOverlappingPairCache() override { return &cache; }
	const btOverlappingPairCache *getOverlappingPairCache() const override { return &cache; }

	// Questions are put to the space, never to Bullet.
	void rayTest(const btVector3 &, const btVector3 &, btBroadphaseRayCallback &, const btVector3 &,
			const btVector3 &) override {}
	void aabbTest(const btVector3 &, const btVector3 &, btBroadphaseAabbCallback &) override {}
	void getBroadphaseAabb(btVector3 &, btVector3 &) const override {}
	void printStats() override {}
};

class Simulation::World : public btDiscreteDynamicsWorld {
	Simulation &simulation;

	// The space knows how fast those go that are moved by hand.
	void saveKinematicState(btScalar) override {}

public:
	explicit World(Simulation &p_simulation) :
			btDiscreteDynamicsWorld(&p_simulation.dispatcher, p_simulation.pairs.get(), &p_simulation.solver,
					&p_simulation.configuration),
			simulation(p_simulation) {
		// Bullet now refreshes the bounds of active objects only. Whoever moves a sleeping one
		// must see to its bounds, as place does.
		setForceUpdateAllAabbs(false);
		// Pairs are handled in the order of their ids rather than as they lie in the hash, so
		// equal scenes give equal results.
		getDispatchInfo().m_deterministicOverlappingPairs = true;
		// Gravity is a matter of areas, so each body brings its own.
		setGravity(btVector3(0, 0, 0));
	}

	void solveConstraints(btContactSolverInfo &p_info) override {
		// The contacts are found by now but not yet solved. What is removed here pushes nobody,
		// and the friction set here counts in this very step.
		simulation.look_at_contacts();
		btDiscreteDynamicsWorld::solveConstraints(p_info);
	}
};

Simulation::Simulation(Space &p_space) :
		space(p_space),
		dispatcher(&configuration),
		pairs(std::make_unique<Pairs>(*this)),
		world(std::make_unique<World>(*this)) {
	// Flat bodies are long in z, which mustn't make their contacts last.
	dispatcher.setDispatcherFlags(
			dispatcher.getDispatcherFlags() & ~btCollisionDispatcher::CD_USE_RELATIVE_CONTACT_BREAKING_THRESHOLD);
	// A global of Bullet, shared by all simulations: how many seconds a body must stay below its
	// sleeping thresholds before it may fall asleep.
	gDeactivationTime = 0.5;
}

// This has to stand where Pairs and World are complete, since their owners delete them here.
Simulation::~Simulation() = default;

// Copies.

void Simulation::add(Collider &p_body) {
	if (p_body.is_area() || p_body.copy) {
		return;
	}
	p_body.build_pieces();
	std::vector<Collider::Piece> &pieces = p_body.pieces;
	btCollisionShape *shape = nullptr;
	// Bullet takes the origin of a body for its centre of mass. A single piece serves as it is,
	// with its own place as the centre, which spares a compound.
	if (pieces.size() == 1) {
		p_body.centre = pieces[0].local;
		shape = &pieces[0].convex->get_shape();
	} else {
		double measure = 0;
		btVector3 middle(0, 0, 0);
		for (const Collider::Piece &piece : pieces) {
			measure += piece.convex->get_measure();
			middle += piece.local.getOrigin() * piece.convex->get_measure();
		}
		// The mean of the pieces' origins, weighted by measure: a piece of 1 at x = 0 and one of 3
		// at x = 4 give x = 3. Without pieces it stays at the origin.
		p_body.centre = btTransform(btMatrix3x3::getIdentity(), measure > 0 ? middle / measure : middle);
		p_body.copy_shape = std::make_unique<btCompoundShape>(true, int(pieces.size()));
		for (const Collider::Piece &piece : pieces) {
			// Taking the centre out here makes up for it in the copy's transform, so each piece
			// ends up at place * local. The compound only points at these shapes; they must
			// outlive it.
			p_body.copy_shape->addChildShape(p_body.centre.inverse() * piece.local, &piece.convex->get_shape());
		}
		shape = p_body.copy_shape.get();
	}
	p_body.copy = std::make_unique<btRigidBody>(0, nullptr, shape);
	btRigidBody &copy = *p_body.copy;
	copy.setUserPointer(&p_body);
	if (p_body.is_rigid()) {
		if (space.flat) {
			copy.setLinearFactor(btVector3(1, 1, 0));
			copy.setAngularFactor(btVector3(0, 0, 1));
		}
		// This turns off the gyroscopic force that Bullet gives to new bodies by default.
		copy.setFlags(0);
		copy.setSleepingThresholds(space.flat ? 0.02 : 0.1, 8 * SIMD_RADS_PER_DEG);
		// Must come before addRigidBody: the copy was made with mass 0, and Bullet would put it
		// down as static.
		weigh(p_body);
		copy.setWorldTransform(p_body.place * p_body.centre);
		// Group 1 and mask -1 let everything through Bullet's own filter, as can_touch has already
		// chosen the pairs.
		world->addRigidBody(&copy, 1, -1);
		rigid.push_back(&p_body);
		p_body.set_asleep(p_body.dynamics->asleep);
	} else {
		copy.setCollisionFlags(btCollisionObject::CF_KINEMATIC_OBJECT);
		// Set before the call of place, which would otherwise take a new static body for one that
		// has moved. That call needs the proxy, so it comes after the adding.
		copy.setWorldTransform(p_body.place * p_body.centre);
		world->btCollisionWorld::addCollisionObject(&copy, 1, -1);
		place(p_body);
		if (p_body.mode == Collider::KINEMATIC) {
			kinematic.push_back(&p_body);
		}
	}
}

void Simulation::remove(Collider &p_body) {
	// The neighbours are known from Bullet's manifolds, which go away with the copy, so this comes
	// first. A sleeping neighbour would otherwise keep a contact with a body that is gone, as
	// look_at_contacts doesn't clear its list.
	for (Collider *body : get_touching(p_body)) {
		if (body->dynamics) {
			std::vector<Contact> &contacts = body->dynamics->contacts;
			contacts.erase(std::remove_if(contacts.begin(), contacts.end(),
								   [&](const Contact &contact) { return contact.other == p_body.rid; }),
					contacts.end());
		}
	}
	// Being in this list tells how the body was added, and so how Bullet must let go of it.
	const auto found = std::find(rigid.begin(), rigid.end(), &p_body);
	if (found != rigid.end()) {
		rigid.erase(found);
		world->removeRigidBody(p_body.copy.get());
	} else {
		kinematic.erase(std::remove(kinematic.begin(), kinematic.end(), &p_body), kinematic.end());
		world->btCollisionWorld::removeCollisionObject(p_body.copy.get());
	}
	// The copy points at the shape, so it goes first.
	p_body.copy.reset();
	p_body.copy_shape.reset();
	p_body.centre.setIdentity();
}

void Simulation::place(Collider &p_body) {
	btRigidBody &copy = *p_body.copy;
	const btTransform place = p_body.place * p_body.centre;
	if (p_body.mode == Collider::STATIC && !(place == copy.getWorldTransform())) {
		wake_around(p_body);
	}
	copy.setWorldTransform(place);
	// For rigid bodies, Bullet's bounds take in this transform as well. An old one would stretch
	// them back to where the body was.
	copy.setInterpolationWorldTransform(place);
	if (p_body.is_rigid()) {
		p_body.set_asleep(false);
	} else {
		const btVector3 linear = p_body.get_linear_velocity();
		const btVector3 angular = p_body.get_angular_velocity();
		copy.setLinearVelocity(linear);
		copy.setAngularVelocity(angular);
		// An active kinematic object keeps awake whatever touches it, so one at rest must sleep or
		// nothing on it ever could.
		copy.forceActivationState(linear.isZero() && angular.isZero() ? ISLAND_SLEEPING : ACTIVE_TAG);
	}
	world->updateSingleAabb(&copy);
}

void Simulation::weigh(Collider &p_body) {
	if (!p_body.is_rigid()) {
		return;
	}
	const Collider::Dynamics &dynamics = *p_body.dynamics;
	double measure = 0;
	for (const Collider::Piece &piece : p_body.pieces) {
		measure += piece.convex->get_measure();
	}
	btVector3 inertia(0, 0, 0);
	for (const Collider::Piece &piece : p_body.pieces) {
		// Mass is shared out by measure: of 10 kg, pieces of 1 and 3 get 2.5 and 7.5.
		const double mass = dynamics.mass * piece.convex->get_measure() / measure;
		const btTransform from_centre = p_body.centre.inverse() * piece.local;
		// The diagonal alone: bodies made of several pieces count as turning around their own axes.
		const btMatrix3x3 &axes = from_centre.getBasis();
		const btVector3 &arm = from_centre.getOrigin();
		const btVector3 own = piece.convex->get_inertia(mass);
		for (int i = 0; i < 3; i++) {
			// The parallel axis theorem: the square of the distance from the axis, times mass.
			// With 2 kg at arm (3, 0, 0), x gains nothing while y and z gain 18 each.
			inertia[i] += mass * (arm.length2() - arm[i] * arm[i]);
			for (int j = 0; j < 3; j++) {
				inertia[i] += own[j] * axes[i][j] * axes[i][j];
			}
		}
	}
	for (int i = 0; i < 3; i++) {
		// A value above 0 was given by hand and replaces the sum for that axis; others leave it as
		// computed.
		if (dynamics.inertia[i] > 0) {
			inertia[i] = dynamics.inertia[i];
		}
	}
	if (space.flat) {
		// Zero inertia means to Bullet that nothing can turn the body around that axis, not that
		// it turns easily. This comes after the values given by hand, so those can't undo it.
		inertia.setX(0);
		inertia.setY(0);
	}
	if (p_body.mode == Collider::RIGID_LINEAR) {
		inertia.setZero();
	}
	p_body.copy->setMassProps(dynamics.mass, inertia);
	p_body.copy->updateInertiaTensor();
}

std::vector<Collider *> Simulation::get_touching(const Collider &p_body) const {
	std::vector<Collider *> touching;
	for (int i = 0; i < dispatcher.getNumManifolds(); i++) {
		const btPersistentManifold *manifold =
				const_cast<btCollisionDispatcher &>(dispatcher).getManifoldByIndexInternal(i);
		// Bullet keeps manifolds for pairs that are merely near, and these have no points.
		if (manifold->getNumContacts() == 0) {
			continue;
		}
		if (manifold->getBody0() == p_body.copy.get()) {
			touching.push_back(&collider_of(manifold->getBody1()));
		} else if (manifold->getBody1() == p_body.copy.get()) {
			touching.push_back(&collider_of(manifold->getBody0()));
		}
	}
	return touching;
}

void Simulation::wake_around(const Collider &p_body) {
	for (Collider *body : get_touching(p_body)) {
		body->set_asleep(false);
	}
}

// A step.

static bool is_touching(const btBroadphasePair &p_pair) {
	btManifoldArray manifolds;
	// A pair has no algorithm until Bullet has first worked on it.
	if (p_pair.m_algorithm) {
		p_pair.m_algorithm->getAllContactManifolds(manifolds);
	}
	for (int i = 0; i < manifolds.size(); i++) {
		if (manifolds[i]->getNumContacts() > 0) {
			return true;
		}
	}
	return false;
}

void Simulation::find_pairs() {
	btOverlappingPairCache &cache = *pairs->getOverlappingPairCache();
	btBroadphasePairArray &known = cache.getOverlappingPairArray();
	// Backwards, because the cache fills the hole of a removed pair with its last one, which has
	// been looked at by then.
	for (int i = known.size() - 1; i >= 0; i--) {
		btBroadphaseProxy *a = known[i].m_pProxy0;
		btBroadphaseProxy *b = known[i].m_pProxy1;
		Collider &one = collider_of(static_cast<btCollisionObject *>(a->m_clientObject));
		Collider &other = collider_of(static_cast<btCollisionObject *>(b->m_clientObject));
		if (!TestAabbAgainstAabb2(a->m_aabbMin, a->m_aabbMax, b->m_aabbMin, b->m_aabbMax) || !can_touch(one, other)) {
			if (is_touching(known[i])) {
				// One of them may have lain on the other.
				one.set_asleep(false);
				other.set_asleep(false);
			}
			// This frees the manifolds too, so is_touching had to be asked before.
			cache.removeOverlappingPair(a, b, &dispatcher);
		}
	}
	for (Collider *body : rigid) {
		btBroadphaseProxy *proxy = body->copy->getBroadphaseHandle();
		// No tree is skipped for the body's mask, since the other may mind this body without being
		// minded. Two rigid bodies find each other twice, but the cache keeps a pair once.
		for (std::unique_ptr<LayerTree> &layer_tree : space.layer_trees) {
			if (layer_tree->areas) {
				continue;
			}
			layer_tree->each_in(proxy->m_aabbMin, proxy->m_aabbMax, [&](Collider &other) {
				if (&other == body || !other.copy || !can_touch(*body, other)) {
					return;
				}
				btBroadphaseProxy *other_proxy = other.copy->getBroadphaseHandle();
				// The trees' boxes have room to spare and needn't match Bullet's, so the proxies
				// decide. Otherwise a pair could be added here and dropped in the next step.
				if (TestAabbAgainstAabb2(
							proxy->m_aabbMin, proxy->m_aabbMax, other_proxy->m_aabbMin, other_proxy->m_aabbMax)) {
					cache.addOverlappingPair(proxy, other_proxy);
				}
			});
		}
	}
}

// What the areas around a body make of a value, those of high priority first.
static btVector3 combine(
		const std::vector<Collider *> &p_areas, AreaForce Collider::Senses::*p_force, const btVector3 &p_default) {
	// Example: COMBINE 2, REPLACE_COMBINE 3, COMBINE 1 and a default of 9 make 13, as the second
	// throws away the 2 but lets later ones add. Both modes that return at once leave out the
	// default and all areas of lower priority.
	btVector3 total(0, 0, 0);
	for (Collider *area : p_areas) {
		const AreaForce &force = area->get_senses().*p_force;
		switch (force.mode) {
			case Override::NONE:
				break;
			case Override::COMBINE:
				total += force.value;
				break;
			case Override::COMBINE_REPLACE:
				return total + force.value;
			case Override::REPLACE:
				return force.value;
			case Override::REPLACE_COMBINE:
				total = force.value;
				break;
		}
	}
	return total + p_default;
}

void Simulation::pull(Collider &p_body, double p_delta) {
	Collider::Dynamics &dynamics = *p_body.dynamics;
	std::vector<Collider *> areas;
	for (Collider *area : p_body.noticed_by) {
		// In its first step a body feels only the space's own values.
		if (dynamics.has_stepped && area->senses->is_pulling()) {
			areas.push_back(area);
		}
	}
	std::stable_sort(areas.begin(), areas.end(),
			[](const Collider *a, const Collider *b) { return a->senses->priority > b->senses->priority; });
	using Senses = Collider::Senses;
	dynamics.total_gravity = combine(areas, &Senses::gravity, space.gravity) * dynamics.gravity_scale;
	// Damping is a single number; it travels in x so that combine can serve for it too.
	const btVector3 around_linear(space.linear_damp, 0, 0);
	const btVector3 around_angular(space.angular_damp, 0, 0);
	const double linear_damp = dynamics.linear_damp +
			(dynamics.replaces_linear_damp ? 0 : combine(areas, &Senses::linear_damp, around_linear).x());
	const double angular_damp = dynamics.angular_damp +
			(dynamics.replaces_angular_damp ? 0 : combine(areas, &Senses::angular_damp, around_angular).x());

	btRigidBody &copy = *p_body.copy;
	dynamics.has_stepped = true;
	dynamics.known_mass = dynamics.mass;
	dynamics.resistance = copy.getLocalInertia();
	// Damping is done here. At 1/60 s a damp of 6 leaves 0.9 of the speed; at 0.5 s a damp of 3
	// would give -0.5, and the limit stops the body instead of turning it back.
	copy.setLinearVelocity(p_body.linear_velocity * std::max(0.0, 1 - p_delta * linear_damp));
	copy.setAngularVelocity(p_body.angular_velocity * std::max(0.0, 1 - p_delta * angular_damp));
	copy.clearForces();
	copy.applyCentralForce(dynamics.force + dynamics.total_gravity * dynamics.mass);
	copy.applyTorque(dynamics.torque);
	// A force acts for one step. A sleeping body isn't pulled, so it keeps what it was given until
	// it wakes.
	dynamics.force.setZero();
	dynamics.torque.setZero();
	if (!dynamics.wheels.empty()) {
		roll(p_body, p_delta);
	}
}

void Simulation::look_at_contacts() {
	for (Collider *body : rigid) {
		// Sleepers keep their old contacts, as note adds none for them while the other side rests
		// as well.
		if (!body->dynamics->asleep) {
			body->dynamics->contacts.clear();
		}
	}
	for (Collider *body : kinematic) {
		if (body->dynamics && !body->dynamics->contacts.empty()) {
			body->dynamics->contacts.clear();
			space.news.push_back(body->get_node_id());
		}
	}
	const auto note = [this](Collider &body, const Collider &other, const btManifoldPoint &contact, bool first) {
		Collider::Dynamics *dynamics = body.dynamics.get();
		if (!dynamics || body.mode == Collider::STATIC ||
				int32_t(dynamics->contacts.size()) >= dynamics->most_contacts ||
				(dynamics->asleep && !other.copy->isActive())) {
			return;
		}
		const auto shape_of = [](const Collider &collider, int index) {
			// The index counts the children of the compound, which were added in the order of
			// pieces. For a bare shape it is -1, hence the limit.
			return collider.pieces[std::max(0, index)].shape;
		};
		const btVector3 &point = first ? contact.getPositionWorldOnA() : contact.getPositionWorldOnB();
		// Flat bodies are long bars, so one contact in the plane may show up at several depths in
		// z. Points within a millimetre in x and y count as one.
		const auto is_same_in_plane = [&](const Contact &known) {
			return known.other == other.rid &&
					std::hypot(known.point.x() - point.x(), known.point.y() - point.y()) < 0.001;
		};
		if (body.flat && std::any_of(dynamics->contacts.begin(), dynamics->contacts.end(), is_same_in_plane)) {
			return;
		}
		// Bullet's normal points from B to A; turned round for B, it always points towards the
		// body that notes it. The velocities are those before the contact is solved.
		dynamics->contacts.push_back({ first ? contact.m_normalWorldOnB : -contact.m_normalWorldOnB, point,
				body.copy->getVelocityInLocalPoint(point - body.copy->getWorldTransform().getOrigin()),
				other.copy->getVelocityInLocalPoint(point - other.copy->getWorldTransform().getOrigin()), other.rid,
				{ shape_of(other, first ? contact.m_index1 : contact.m_index0),
						shape_of(body, first ? contact.m_index0 : contact.m_index1) } });
		if (!body.is_rigid()) {
			space.news.push_back(body.get_node_id());
		}
	};
	const auto lets_pass = [](const Collider &platform, int index, const Collider &body, const btVector3 &into_body,
								   double distance) {
		const Collider::Piece &piece = platform.pieces[std::max(0, index)];
		const btVector3 down = platform.place.getBasis() * piece.down;
		// With down at (0, -1, 0), a normal straight up gives -1 and holds, while one from the
		// side gives 0 and lets through. So does an overlap deeper than 0.1, or a body that rises
		// relative to the platform.
		return piece.one_way &&
				(down.dot(into_body) > -SIMDSQRT12 || distance < -0.1 ||
						(body.copy->getLinearVelocity() - platform.copy->getLinearVelocity()).dot(down) < -0.01);
	};
	for (int i = 0; i < dispatcher.getNumManifolds(); i++) {
		btPersistentManifold &manifold = *dispatcher.getManifoldByIndexInternal(i);
		Collider &a = collider_of(manifold.getBody0());
		Collider &b = collider_of(manifold.getBody1());
		// Backwards, since removing a point moves the last one into its place.
		for (int j = manifold.getNumContacts() - 1; j >= 0; j--) {
			btManifoldPoint &contact = manifold.getContactPoint(j);
			if (lets_pass(b, contact.m_index1, a, contact.m_normalWorldOnB, contact.getDistance()) ||
					lets_pass(a, contact.m_index0, b, -contact.m_normalWorldOnB, contact.getDistance())) {
				manifold.removeContactPoint(j);
				continue;
			}
			// A negative friction wins over the other one and counts by its size: -0.8 and 1 give
			// 0.8, while 0.4 and 1 give 0.4.
			contact.m_combinedFriction = std::abs(std::min(a.surface.friction, b.surface.friction));
			// A negative bounce takes away from the other's: 0.5 and -0.2 give 0.3.
			contact.m_combinedRestitution = std::clamp(a.surface.bounce + b.surface.bounce, 0.0, 1.0);
			// Bullet also keeps points that are still a little apart. They are solved like the
			// rest, but not told as contacts.
			if (contact.getDistance() < 0.005) {
				note(a, b, contact, true);
				note(b, a, contact, false);
			}
		}
	}
}

void Simulation::take_back(Collider &p_body) {
	const btRigidBody &copy = *p_body.copy;
	const bool was_asleep = p_body.dynamics->asleep;
	p_body.dynamics->asleep = copy.getActivationState() == ISLAND_SLEEPING;
	// A body that has only just fallen asleep goes on, so that its last place and velocity are
	// still told.
	if (was_asleep && p_body.dynamics->asleep) {
		return;
	}
	p_body.linear_velocity = copy.getLinearVelocity();
	p_body.angular_velocity = copy.getAngularVelocity();
	p_body.place = copy.getWorldTransform() * p_body.centre.inverse();
	p_body.changed();
	space.news.push_back(p_body.get_node_id());
}

void Simulation::step(double p_delta) {
	if (p_delta <= 0) {
		return;
	}
	bool anything = !space.coasting.empty();
	for (Collider *body : rigid) {
		if (!body->dynamics->asleep) {
			anything = true;
			pull(*body, p_delta);
		}
	}
	if (!anything || rigid.empty()) {
		return;
	}
	// With 0 substeps, Bullet takes the whole delta as one step instead of cutting it into fixed
	// ones, so the forces from pull act for exactly this long.
	world->stepSimulation(p_delta, 0);
	for (Collider *body : rigid) {
		take_back(*body);
	}
}

} // namespace godot::physics
