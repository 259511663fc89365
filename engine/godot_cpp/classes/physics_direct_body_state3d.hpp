/*
 * The shared body state for 3D, declared under Object and constructed as the template is.
 */
#pragma once

#include <physics/body_state.hpp>

namespace godot {

class PhysicsDirectBodyState3D : public physics::BodyState<physics::In3D> {
	GDCLASS(PhysicsDirectBodyState3D, Object)

protected:
	static void _bind_methods();

public:
	using physics::BodyState<physics::In3D>::BodyState;
};

} // namespace godot
