/*
 * Declares the calls that reach bodies and areas by RID, shared by the 2D and 3D servers through
 * D.
 */
#pragma once

#include <physics/dimension.hpp>

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/variant/rid.hpp>
#include <godot_cpp/variant/variant.hpp>

namespace godot::physics {

// Bodies by their RID.
template <class D>
class Server : public Object {
public:
	// These numbers are cast straight to and from the kernel's own modes, so changing one here
	// means changing it there too.
	enum BodyMode : int {
		BODY_MODE_STATIC = 0,
		BODY_MODE_KINEMATIC = 1,
		BODY_MODE_RIGID = 2,
		BODY_MODE_RIGID_LINEAR = 3,
	};

	enum BodyParameter : int {
		BODY_PARAM_INERTIA = 3,
	};

	enum BodyState : int {
		BODY_STATE_TRANSFORM = 0,
	};

protected:
	template <class T>
	static void bind();

public:
	void body_set_mode(const RID &p_body, BodyMode p_mode);
	BodyMode body_get_mode(const RID &p_body) const;
	void body_set_state(const RID &p_body, BodyState p_state, const Variant &p_value);
	void body_set_collision_layer(const RID &p_body, uint32_t p_layer);
	void area_set_collision_layer(const RID &p_area, uint32_t p_layer);
	Variant body_get_param(const RID &p_body, BodyParameter p_param) const;
	// Gives null for an unknown body and for one that is in no space.
	typename D::BodyState *body_get_direct_state(const RID &p_body);
};

} // namespace godot::physics
