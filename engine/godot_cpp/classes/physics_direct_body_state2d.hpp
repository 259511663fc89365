/*
 * The shared body state for 2D, declared under Object and constructed as the template is.
 */
#pragma once

#include <physics/body_state.hpp>

namespace godot {

class PhysicsDirectBodyState2D : public physics::BodyState<physics::In2D> {
	GDCLASS(PhysicsDirectBodyState2D, Object)

protected:
	static void _bind_methods();

public:
	using physics::BodyState<physics::In2D>::BodyState;
};

} // namespace godot
