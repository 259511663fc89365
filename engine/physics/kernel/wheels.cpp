/*
 * Drives the wheels of a vehicle with Bullet's raycast vehicle, built anew in each call on the
 * copy of the body. Each wheel's ray goes through the space's own ray question, under the
 * vehicle's mask and exceptions.
 */
#include <physics/kernel/simulation.hpp>

#include <physics/kernel/space.hpp>

namespace godot::physics {

namespace {

// What the wheels stand on, asked of the space.
class Ground : public btVehicleRaycaster {
	Space &space;
	Filter filter;

public:
	explicit Ground(const Collider &p_vehicle) : space(*p_vehicle.get_space()) {
		filter.asker = &p_vehicle;
		filter.mask = p_vehicle.get_mask();
	}

	// Null means no ground under the wheel, and the result is then left as it was.
	void *castRay(const btVector3 &p_from, const btVector3 &p_to, btVehicleRaycasterResult &r_result) override {
		const Found found = space.cast_ray(p_from, p_to, filter, false);
		if (found.collider) {
			r_result.m_hitPointInWorld = found.gap.point;
			r_result.m_hitNormalInWorld = found.gap.normal;
			r_result.m_distFraction = found.time;
		}
		return found.collider;
	}
};

} // namespace

// Springs and tyres keep nothing from one step to the next, so Bullet's vehicle needn't last either.
void Simulation::roll(Collider &p_vehicle, double p_delta) {
	Ground ground(p_vehicle);
	btRaycastVehicle::btVehicleTuning tuning;
	tuning.m_maxSuspensionTravelCm = 20;
	btRaycastVehicle vehicle(tuning, p_vehicle.copy.get(), &ground);
	vehicle.setCoordinateSystem(0, 1, 2);
	// Wheels are given from the body's origin, the copy from its centre: with the centre 0.5 up, a
	// wheel at 0.2 lands at -0.3.
	const btTransform to_copy = p_vehicle.centre.inverse();
	for (const Wheel &wheel : p_vehicle.dynamics->wheels) {
		tuning.m_suspensionStiffness = wheel.stiffness;
		tuning.m_frictionSlip = wheel.friction_slip;
		btWheelInfo &info = vehicle.addWheel(to_copy * wheel.place, to_copy.getBasis() * btVector3(0, -1, 0),
				to_copy.getBasis() * btVector3(-1, 0, 0), wheel.rest_length, wheel.radius, tuning, false);
		// Set after addWheel, which starts these at zero.
		info.m_engineForce = wheel.engine_force;
		info.m_brake = wheel.brake;
		info.m_steering = wheel.steering;
	}
	vehicle.updateVehicle(p_delta);
}

} // namespace godot::physics
