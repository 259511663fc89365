/*
 * Places a canvas item in 2D. The whole transform is what counts, with scale, rotation and skew
 * kept beside it as parts. Writing a part rebuilds the transform; writing a transform marks the
 * parts stale, and update_parts works them out on the next read.
 */
#pragma once

#include <godot_cpp/classes/canvas_item.hpp>

namespace godot {

class Node2D : public CanvasItem {
	GDCLASS(Node2D, CanvasItem)

	Transform2D transform;
	mutable Vector2 scale = Vector2(1, 1);
	mutable real_t rotation = 0.0;
	mutable real_t skew = 0.0;
	// Set after a whole transform was written: the parts are worked out when somebody asks for them.
	mutable bool parts_stale = false;

	// Const, as it changes only the mutable parts and can so be called from getters.
	void update_parts() const;
	// Has to follow each change of a part, since get_transform returns the stored value as it is.
	// If the parts are stale, they must be updated before one is changed, or old values of the
	// others would go into the new transform.
	void update_transform();

protected:
	static void _bind_methods();

public:
	void set_position(const Vector2 &p_position);
	// The origin is read straight from the transform and so needs no update of the parts.
	Vector2 get_position() const { return transform.get_origin(); }
	void set_rotation(double p_radians);
	real_t get_rotation() const;
	void set_rotation_degrees(double p_degrees);
	real_t get_rotation_degrees() const;
	void set_skew(double p_radians);
	real_t get_skew() const;
	void set_scale(const Vector2 &p_scale);
	Vector2 get_scale() const;
	void set_transform(const Transform2D &p_xform);
	Transform2D get_transform() const override { return transform; }

	void set_global_position(const Vector2 &p_position);
	Vector2 get_global_position() const;
	void set_global_rotation(double p_radians);
	real_t get_global_rotation() const;
	void set_global_rotation_degrees(double p_degrees);
	real_t get_global_rotation_degrees() const;
	void set_global_skew(double p_radians);
	real_t get_global_skew() const;
	void set_global_scale(const Vector2 &p_scale);
	Vector2 get_global_scale() const;
	void set_global_transform(const Transform2D &p_xform);

	void reparent(Node *p_new_parent, bool p_keep_global_transform = true) override;

	void rotate(double p_radians);
	void translate(const Vector2 &p_offset);
	void global_translate(const Vector2 &p_offset);
	void apply_scale(const Vector2 &p_ratio);
	void look_at(const Vector2 &p_point);
	real_t get_angle_to(const Vector2 &p_point) const;
	Vector2 to_local(const Vector2 &p_global_point) const;
	Vector2 to_global(const Vector2 &p_local_point) const;
};

} // namespace godot
