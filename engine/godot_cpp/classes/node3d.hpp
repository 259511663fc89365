/*
 * Places a node in 3D and works its transforms out lazily. The local basis and the pair of angles
 * and scale are two forms of the same thing; the one written last holds, and the other is made
 * from it on demand. The global transform is a cache on top, marked stale when this node or one
 * that it follows moves. Visibility is handed down the tree in a like way, but kept apart from the
 * transforms.
 */
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/basis.hpp>
#include <godot_cpp/variant/transform3d.hpp>
#include <godot_cpp/variant/vector3.hpp>

namespace godot {

class World3D;

class Node3D : public Node {
	GDCLASS(Node3D, Node)

public:
	enum {
		NOTIFICATION_ENTER_WORLD = 41,
		NOTIFICATION_EXIT_WORLD = 42,
		NOTIFICATION_VISIBILITY_CHANGED = 43,
		NOTIFICATION_LOCAL_TRANSFORM_CHANGED = 44,
		NOTIFICATION_TRANSFORM_CHANGED = 2000,
	};

private:
	// The angles and the scale as they were written; the basis is made of them, or they of the basis, when
	// somebody asks for the other.
	mutable Transform3D transform;
	// In radians. Kept as written, because angles taken back out of a basis can come out as
	// another set for the same rotation.
	mutable Vector3 euler;
	mutable Vector3 scale = Vector3(1, 1, 1);
	// Set when angles or scale are newer than the basis. Writing the rotation and then the scale
	// builds the basis once, at the next read, instead of twice.
	mutable bool basis_stale = false;
	// The opposite case: the basis is newer. Both can't be set together, or neither form would
	// hold the truth.
	mutable bool angles_stale = false;
	mutable Transform3D global_transform;
	// Starts true, as nothing has been worked out yet. It has to be set for the children that
	// follow this node too, whenever it moves.
	mutable bool global_stale = true;
	bool top_level = false;
	bool visible = true;
	bool notify_transform = false;
	bool notify_local_transform = false;

	// The way to read the local transform: it brings the basis up to date first. Reading
	// transform.basis directly could give an old one.
	const Transform3D &local() const;
	void update_angles() const;
	void transform_changed();
	void global_transform_changed();
	void tell_visibility();

protected:
	static void _bind_methods();
	void _notification(int p_what);

public:
	void set_position(const Vector3 &p_position);
	// Needs no local(), since the origin is not made from angles or scale and is never stale.
	Vector3 get_position() const { return transform.origin; }
	void set_rotation(const Vector3 &p_euler_radians);
	Vector3 get_rotation() const;
	void set_rotation_degrees(const Vector3 &p_euler_degrees);
	Vector3 get_rotation_degrees() const;
	void set_scale(const Vector3 &p_scale);
	Vector3 get_scale() const;
	void set_quaternion(const Quaternion &p_quaternion);
	Quaternion get_quaternion() const;
	void set_basis(const Basis &p_basis);
	Basis get_basis() const { return local().basis; }
	void set_transform(const Transform3D &p_local);
	Transform3D get_transform() const { return local(); }

	void set_global_position(const Vector3 &p_position);
	Vector3 get_global_position() const { return get_global_transform().origin; }
	void set_global_rotation(const Vector3 &p_euler_radians);
	Vector3 get_global_rotation() const;
	void set_global_rotation_degrees(const Vector3 &p_euler_degrees);
	Vector3 get_global_rotation_degrees() const;
	void set_global_basis(const Basis &p_basis);
	Basis get_global_basis() const { return get_global_transform().basis; }
	void set_global_transform(const Transform3D &p_global);
	// Const, as the cache and its flag are mutable: a read may work the transform out and keep it.
	Transform3D get_global_transform() const;
	// Where it is drawn. Nothing is, here, so that is where it stands.
	Transform3D get_global_transform_interpolated() { return get_global_transform(); }

	// Turns about an axis of the parent's space; global_rotate takes one in world space and
	// rotate_object_local one in the node's own.
	void rotate(const Vector3 &p_axis, double p_angle);
	void global_rotate(const Vector3 &p_axis, double p_angle);
	void rotate_x(double p_angle);
	void rotate_y(double p_angle);
	void rotate_z(double p_angle);
	void rotate_object_local(const Vector3 &p_axis, double p_angle);
	// Moves along the node's own axes, so the offset turns with the node; global_translate uses
	// the world's.
	void translate(const Vector3 &p_offset) { translate_object_local(p_offset); }
	void translate_object_local(const Vector3 &p_offset);
	void global_translate(const Vector3 &p_offset);
	// Points the node's -Z axis at the target, or +Z with p_use_model_front. The target must not
	// be at the node's position, nor p_up in line with the direction to it.
	void look_at(const Vector3 &p_target, const Vector3 &p_up = Vector3(0, 1, 0), bool p_use_model_front = false);
	void look_at_from_position(const Vector3 &p_position, const Vector3 &p_target,
			const Vector3 &p_up = Vector3(0, 1, 0), bool p_use_model_front = false);
	Vector3 to_local(const Vector3 &p_global_point) const;
	Vector3 to_global(const Vector3 &p_local_point) const;

	// A top-level node has no parent to follow, so its local transform is also its global one.
	void set_as_top_level(bool p_enable);
	bool is_set_as_top_level() const { return top_level; }
	// The parent whose transform this one follows.
	Node3D *get_parent_node_3d() const { return top_level ? nullptr : Object::cast_to<Node3D>(get_parent()); }
	Ref<World3D> get_world_3d() const;

	void set_visible(bool p_visible);
	// Just the node's own switch; is_visible_in_tree also takes the ones above it into account.
	bool is_visible() const { return visible; }
	bool is_visible_in_tree() const;
	void show() { set_visible(true); }
	void hide() { set_visible(false); }

	void set_notify_local_transform(bool p_enable) { notify_local_transform = p_enable; }
	void set_notify_transform(bool p_enable);
	void force_update_transform();
	// Overrides Node's, which knows nothing of transforms, to keep the node where it stands in the
	// world if asked.
	void reparent(Node *p_new_parent, bool p_keep_global_transform = true) override;
};

} // namespace godot
