/*
 * Declares the area that 2D and 3D share: D supplies the base class, the vector and the node
 * types. The overlap list belongs to each area, and so do a gravity strength and a direction, kept
 * apart so that either can change alone. Damping and priority have accessors here but no field.
 */
#pragma once

#include <physics/dimension.hpp>
#include <physics/overlap_list.hpp>

#include <godot_cpp/variant/typed_array.hpp>

namespace godot::physics {

// A place that notices bodies and other areas, and may pull on the rigid ones.
template <class D>
class Area : public D::CollisionObject {
	using Vector = typename D::Vector;

public:
	enum SpaceOverride : int {
		SPACE_OVERRIDE_DISABLED = 0,
		SPACE_OVERRIDE_COMBINE = 1,
		SPACE_OVERRIDE_COMBINE_REPLACE = 2,
		SPACE_OVERRIDE_REPLACE = 3,
		SPACE_OVERRIDE_REPLACE_COMBINE = 4,
	};

private:
	OverlapList overlapping;
	bool monitoring = true;
	// D::METRES is the length of one unit in metres, so this is 9.8 m/s² in units. At 0.01 metres
	// to the unit it would come to 980.
	float gravity = float(9.8 / D::METRES);
	Vector gravity_direction = D::up() * -1;

	void apply_gravity();

protected:
	Area();

	template <class T>
	static void bind();
	void notified(int p_what);

public:
	// Called from CollisionObject::tell_hosts when a collider this area hosts enters or leaves the
	// tree.
	void tell_touches() override;

	void set_monitoring(bool p_enable);
	bool is_monitoring() const { return monitoring; }
	void set_monitorable(bool p_enable);
	bool is_monitorable() const;
	void set_priority(int32_t p_priority);
	int32_t get_priority() const;

	void set_gravity_space_override_mode(SpaceOverride p_mode);
	SpaceOverride get_gravity_space_override_mode() const;
	void set_gravity_direction(const Vector &p_direction);
	const Vector &get_gravity_direction() const { return gravity_direction; }
	void set_gravity(float p_gravity);
	float get_gravity() const { return gravity; }
	void set_linear_damp_space_override_mode(SpaceOverride p_mode);
	SpaceOverride get_linear_damp_space_override_mode() const;
	void set_linear_damp(float p_damp);
	float get_linear_damp() const;
	void set_angular_damp_space_override_mode(SpaceOverride p_mode);
	SpaceOverride get_angular_damp_space_override_mode() const;
	void set_angular_damp(float p_damp);
	float get_angular_damp() const;

	TypedArray<typename D::Node> get_overlapping_bodies() const;
	TypedArray<typename D::Area> get_overlapping_areas() const;
	bool has_overlapping_bodies() const;
	bool has_overlapping_areas() const;
	bool overlaps_body(Node *p_body) const;
	bool overlaps_area(Node *p_area) const;
};

} // namespace godot::physics
