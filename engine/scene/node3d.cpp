/*
 * Places a 3D node in its parent and in the world, and spreads the word when it moves or its
 * visibility changes. The basis and the pair of euler and scale hold the same state; basis_stale
 * and angles_stale say which is behind, and local() and update_angles() bring it up to date.
 * Changes run through transform_changed to global_transform_changed, which marks the cached world
 * transform stale here and below, and get_global_transform works it out again when asked. That
 * cache is only used inside the tree.
 */
#include <godot_cpp/classes/node3d.hpp>

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/classes/world3d.hpp>
#include <godot_cpp/core/math.hpp>

namespace godot {

void Node3D::_notification(int p_what) {
	switch (p_what) {
		case NOTIFICATION_ENTER_TREE:
			global_stale = true;
			// A node that wants notices has to start with a fresh cache, since
			// global_transform_changed passes nothing on while global_stale is set.
			if (notify_transform) {
				get_global_transform();
			}
			notification(NOTIFICATION_ENTER_WORLD);
			break;

		case NOTIFICATION_EXIT_TREE:
			// The true reverses the order, so derived classes hear of leaving before their base
			// does.
			notification(NOTIFICATION_EXIT_WORLD, true);
			break;

		case NOTIFICATION_TRANSFORM_CHANGED:
			// Else the next change would not get here.
			get_global_transform();
			break;
	}
}

// Its own transform.

const Transform3D &Node3D::local() const {
	// Here euler and scale are newer than the basis. The origin needs no such step, as the setters
	// write it at once.
	if (basis_stale) {
		transform.basis.set_euler_scale(euler, scale);
		basis_stale = false;
	}
	return transform;
}

// set_transform, which raises angles_stale, also lowers basis_stale, so the basis can be read
// directly here. The scale takes its sign from the determinant: a matrix mirrored as (-1, 1, 1)
// reads back as (-1, -1, -1), with angles to match.
void Node3D::update_angles() const {
	if (angles_stale) {
		scale = transform.basis.get_scale();
		euler = transform.basis.get_euler_normalized();
		angles_stale = false;
	}
}

void Node3D::set_position(const Vector3 &p_position) {
	transform.origin = p_position;
	transform_changed();
}

void Node3D::set_rotation(const Vector3 &p_euler_radians) {
	// Fetches the current scale and lowers angles_stale. Were that left set, the next
	// update_angles would put the angles of the old basis over the new ones. Angles are kept as
	// given, without folding, until a new basis is set.
	update_angles();
	euler = p_euler_radians;
	basis_stale = true;
	transform_changed();
}

Vector3 Node3D::get_rotation() const {
	update_angles();
	return euler;
}

void Node3D::set_rotation_degrees(const Vector3 &p_euler_degrees) {
	set_rotation(p_euler_degrees * real_t(Math::PI / 180.0));
}

Vector3 Node3D::get_rotation_degrees() const {
	return get_rotation() * real_t(180.0 / Math::PI);
}

void Node3D::set_scale(const Vector3 &p_scale) {
	update_angles();
	scale = p_scale;
	basis_stale = true;
	transform_changed();
}

Vector3 Node3D::get_scale() const {
	update_angles();
	return scale;
}

void Node3D::set_quaternion(const Quaternion &p_quaternion) {
	set_basis(Basis(p_quaternion, get_scale()));
}

Quaternion Node3D::get_quaternion() const {
	return local().basis.get_rotation_quaternion();
}

void Node3D::set_basis(const Basis &p_basis) {
	set_transform(Transform3D(p_basis, transform.origin));
}

void Node3D::set_transform(const Transform3D &p_local) {
	transform = p_local;
	// Has to be lowered, or local() would write the old angles over the basis just given.
	basis_stale = false;
	angles_stale = true;
	transform_changed();
}

void Node3D::transform_changed() {
	if (!is_inside_tree()) {
		return;
	}
	// Sent for each change, whereas the world notice is passed on once and then not again until
	// the world transform has been read.
	if (notify_local_transform) {
		notification(NOTIFICATION_LOCAL_TRANSFORM_CHANGED);
	}
	global_transform_changed();
}

// Seen from the world.

Transform3D Node3D::get_global_transform() const {
	ERR_FAIL_COND_V(!is_inside_tree(), Transform3D());
	// Asks upwards until a parent has a fresh cache, and fills the caches on the way back. With a
	// parent at (10, 0, 0), neither turned nor scaled, an origin of (1, 2, 3) becomes (11, 2, 3).
	if (global_stale) {
		const Node3D *above = get_parent_node_3d();
		global_transform = above ? above->get_global_transform() * local() : local();
		// A camera is never scaled.
		if (Object::cast_to<Camera3D>(this)) {
			// Children multiply by this cached result, so a camera's scale doesn't reach them
			// either, while its own local scale stays in place.
			global_transform.basis.orthonormalize();
		}
		global_stale = false;
	}
	return global_transform;
}

// Where the place isn't known, it isn't known below either, and all who want to hear of it know already.
void Node3D::global_transform_changed() {
	// Reading a node's world transform refreshes those above it first, so whatever depends on a
	// stale node is stale too and the walk can stop. Two set_position calls in a row reach the
	// tree once, unless the transform is read in between.
	if (!is_inside_tree() || global_stale) {
		return;
	}
	global_stale = true;
	if (notify_transform) {
		get_tree()->tell_when_moved(this);
	}
	each_child([](Node *child) {
		Node3D *node = Object::cast_to<Node3D>(child);
		if (node && !node->top_level) {
			node->global_transform_changed();
		}
	});
}

void Node3D::set_global_transform(const Transform3D &p_global) {
	const Node3D *above = get_parent_node_3d();
	set_transform(above ? above->get_global_transform().affine_inverse() * p_global : p_global);
}

void Node3D::set_global_position(const Vector3 &p_position) {
	Transform3D whole = get_global_transform();
	whole.origin = p_position;
	set_global_transform(whole);
}

void Node3D::set_global_rotation(const Vector3 &p_euler_radians) {
	Transform3D whole = get_global_transform();
	// Scale is applied first and rotation after it, so the size along the node's own axes stays.
	// Shear in the old world basis is not carried over.
	whole.basis = Basis::from_euler(p_euler_radians) * Basis::from_scale(whole.basis.get_scale());
	set_global_transform(whole);
}

Vector3 Node3D::get_global_rotation() const {
	return get_global_transform().basis.get_euler_normalized();
}

void Node3D::set_global_rotation_degrees(const Vector3 &p_euler_degrees) {
	set_global_rotation(p_euler_degrees * real_t(Math::PI / 180.0));
}

Vector3 Node3D::get_global_rotation_degrees() const {
	return get_global_rotation() * real_t(180.0 / Math::PI);
}

void Node3D::set_global_basis(const Basis &p_basis) {
	set_global_transform(Transform3D(p_basis, get_global_transform().origin));
}

void Node3D::set_as_top_level(bool p_enable) {
	if (top_level == p_enable) {
		return;
	}
	if (!is_inside_tree()) {
		top_level = p_enable;
		return;
	}
	// It stays where it is.
	const Transform3D whole = get_global_transform();
	// Turned between the read and the write, so that the local transform is worked out with the
	// new setting from the old place. Outside the tree there is no world transform to keep.
	top_level = p_enable;
	set_global_transform(whole);
}

void Node3D::reparent(Node *p_new_parent, bool p_keep_global_transform) {
	if (!p_keep_global_transform || !is_inside_tree()) {
		Node::reparent(p_new_parent, p_keep_global_transform);
		return;
	}
	// Read under the old parent and set again under the new one. Outside the tree this would give
	// just the identity, hence the early way out above.
	const Transform3D was = get_global_transform();
	Node::reparent(p_new_parent, true);
	set_global_transform(was);
}

void Node3D::set_notify_transform(bool p_enable) {
	notify_transform = p_enable;
	if (p_enable && is_inside_tree()) {
		// Were the cache already stale, the first move would stop at the check in
		// global_transform_changed and go untold; reading it clears the way.
		get_global_transform();
	}
}

void Node3D::force_update_transform() {
	ERR_FAIL_COND(!is_inside_tree());
	get_tree()->tell_if_moved(this);
}

Ref<World3D> Node3D::get_world_3d() const {
	ERR_FAIL_COND_V(!is_inside_tree(), Ref<World3D>());
	return get_viewport()->find_world_3d();
}

// Moves.

void Node3D::rotate(const Vector3 &p_axis, double p_angle) {
	Transform3D t = local();
	// Turns about an axis of the parent, which has to be of unit length, and leaves the origin
	// alone. The euler angles are read out of the basis later, as a turn about a free axis can't
	// simply be added to them.
	t.basis.rotate(p_axis, p_angle);
	set_transform(t);
}

void Node3D::rotate_x(double p_angle) {
	rotate(Vector3(1, 0, 0), p_angle);
}

void Node3D::rotate_y(double p_angle) {
	rotate(Vector3(0, 1, 0), p_angle);
}

void Node3D::rotate_z(double p_angle) {
	rotate(Vector3(0, 0, 1), p_angle);
}

void Node3D::rotate_object_local(const Vector3 &p_axis, double p_angle) {
	Transform3D t = local();
	// Turns about the node's own axis: after a quarter turn about y, its x axis lies along the
	// parent's -z, and a turn about x uses that.
	t.basis.rotate_local(p_axis, p_angle);
	set_transform(t);
}

void Node3D::global_rotate(const Vector3 &p_axis, double p_angle) {
	Transform3D t = get_global_transform();
	t.basis.rotate(p_axis, p_angle);
	set_global_transform(t);
}

void Node3D::translate_object_local(const Vector3 &p_offset) {
	// The offset passes through the basis, so with a scale of 2 an offset of (1, 0, 0) moves the
	// node by 2 units.
	set_transform(local().translated_local(p_offset));
}

void Node3D::global_translate(const Vector3 &p_offset) {
	set_global_transform(get_global_transform().translated(p_offset));
}

void Node3D::look_at(const Vector3 &p_target, const Vector3 &p_up, bool p_use_model_front) {
	ERR_FAIL_COND_MSG(!is_inside_tree(), "Node not inside tree. Use look_at_from_position() instead.");
	look_at_from_position(get_global_position(), p_target, p_up, p_use_model_front);
}

void Node3D::look_at_from_position(
		const Vector3 &p_position, const Vector3 &p_target, const Vector3 &p_up, bool p_use_model_front) {
	// Two equal points give no direction to look in, and a zero up vector leaves the roll open.
	// Both are refused before anything has changed.
	ERR_FAIL_COND_MSG(
			p_position.is_equal_approx(p_target), "Node origin and target are in the same position, look_at() failed.");
	ERR_FAIL_COND_MSG(p_up.is_zero_approx(), "The up vector can't be zero, look_at() failed.");
	const Vector3 scale_was = get_scale();
	// The basis from looking_at has no scale; under a parent scaled by 2 that would leave a local
	// scale of 0.5, so the old one is put back afterwards. The node's -z faces the target, or its
	// +z with p_use_model_front.
	set_global_transform(Transform3D(Basis::looking_at(p_target - p_position, p_up, p_use_model_front), p_position));
	set_scale(scale_was);
}

Vector3 Node3D::to_local(const Vector3 &p_global_point) const {
	return get_global_transform().affine_inverse().xform(p_global_point);
}

Vector3 Node3D::to_global(const Vector3 &p_local_point) const {
	return get_global_transform().xform(p_local_point);
}

// Being seen.

void Node3D::set_visible(bool p_visible) {
	if (visible == p_visible) {
		return;
	}
	visible = p_visible;
	if (is_inside_tree()) {
		tell_visibility();
	}
}

void Node3D::tell_visibility() {
	const InUse in_use(this, "changes its visibility");
	notification(NOTIFICATION_VISIBILITY_CHANGED);
	emit_signal(SNAME("visibility_changed"));
	each_child([](Node *child) {
		Node3D *node = Object::cast_to<Node3D>(child);
		// A child hidden by its own flag was unseen before and still is, so nothing changes for it
		// or below it. Being told doesn't mean being seen, as a node further up may be hidden;
		// is_visible_in_tree answers that.
		if (node && node->visible) {
			node->tell_visibility();
		}
	});
}

bool Node3D::is_visible_in_tree() const {
	// Ends at the first parent that isn't a Node3D, which is also where tell_visibility stops on
	// its way down. Flags above such a parent don't count.
	for (const Node3D *node = this; node; node = Object::cast_to<Node3D>(node->get_parent())) {
		if (!node->visible) {
			return false;
		}
	}
	return true;
}

void Node3D::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_position", "position"), &Node3D::set_position);
	ClassDB::bind_method(D_METHOD("get_position"), &Node3D::get_position);
	ClassDB::bind_method(D_METHOD("set_rotation", "euler_radians"), &Node3D::set_rotation);
	ClassDB::bind_method(D_METHOD("get_rotation"), &Node3D::get_rotation);
	ClassDB::bind_method(D_METHOD("set_rotation_degrees", "euler_degrees"), &Node3D::set_rotation_degrees);
	ClassDB::bind_method(D_METHOD("get_rotation_degrees"), &Node3D::get_rotation_degrees);
	ClassDB::bind_method(D_METHOD("set_scale", "scale"), &Node3D::set_scale);
	ClassDB::bind_method(D_METHOD("get_scale"), &Node3D::get_scale);
	ClassDB::bind_method(D_METHOD("set_quaternion", "quaternion"), &Node3D::set_quaternion);
	ClassDB::bind_method(D_METHOD("get_quaternion"), &Node3D::get_quaternion);
	ClassDB::bind_method(D_METHOD("set_basis", "basis"), &Node3D::set_basis);
	ClassDB::bind_method(D_METHOD("get_basis"), &Node3D::get_basis);
	ClassDB::bind_method(D_METHOD("set_transform", "local"), &Node3D::set_transform);
	ClassDB::bind_method(D_METHOD("get_transform"), &Node3D::get_transform);
	ClassDB::bind_method(D_METHOD("set_global_position", "position"), &Node3D::set_global_position);
	ClassDB::bind_method(D_METHOD("get_global_position"), &Node3D::get_global_position);
	ClassDB::bind_method(D_METHOD("set_global_rotation", "euler_radians"), &Node3D::set_global_rotation);
	ClassDB::bind_method(D_METHOD("get_global_rotation"), &Node3D::get_global_rotation);
	ClassDB::bind_method(
			D_METHOD("set_global_rotation_degrees", "euler_degrees"), &Node3D::set_global_rotation_degrees);
	ClassDB::bind_method(D_METHOD("get_global_rotation_degrees"), &Node3D::get_global_rotation_degrees);
	ClassDB::bind_method(D_METHOD("set_global_basis", "basis"), &Node3D::set_global_basis);
	ClassDB::bind_method(D_METHOD("get_global_basis"), &Node3D::get_global_basis);
	ClassDB::bind_method(D_METHOD("set_global_transform", "global"), &Node3D::set_global_transform);
	ClassDB::bind_method(D_METHOD("get_global_transform"), &Node3D::get_global_transform);
	ClassDB::bind_method(D_METHOD("rotate", "axis", "angle"), &Node3D::rotate);
	ClassDB::bind_method(D_METHOD("global_rotate", "axis", "angle"), &Node3D::global_rotate);
	ClassDB::bind_method(D_METHOD("rotate_x", "angle"), &Node3D::rotate_x);
	ClassDB::bind_method(D_METHOD("rotate_y", "angle"), &Node3D::rotate_y);
	ClassDB::bind_method(D_METHOD("rotate_z", "angle"), &Node3D::rotate_z);
	ClassDB::bind_method(D_METHOD("rotate_object_local", "axis", "angle"), &Node3D::rotate_object_local);
	ClassDB::bind_method(D_METHOD("translate", "offset"), &Node3D::translate);
	ClassDB::bind_method(D_METHOD("translate_object_local", "offset"), &Node3D::translate_object_local);
	ClassDB::bind_method(D_METHOD("global_translate", "offset"), &Node3D::global_translate);
	ClassDB::bind_method(D_METHOD("look_at", "target", "up", "use_model_front"), &Node3D::look_at,
			DEFVAL(Vector3(0, 1, 0)), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("look_at_from_position", "position", "target", "up", "use_model_front"),
			&Node3D::look_at_from_position, DEFVAL(Vector3(0, 1, 0)), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("to_local", "global_point"), &Node3D::to_local);
	ClassDB::bind_method(D_METHOD("to_global", "local_point"), &Node3D::to_global);
	ClassDB::bind_method(D_METHOD("set_as_top_level", "enable"), &Node3D::set_as_top_level);
	ClassDB::bind_method(D_METHOD("is_set_as_top_level"), &Node3D::is_set_as_top_level);
	ClassDB::bind_method(D_METHOD("get_parent_node_3d"), &Node3D::get_parent_node_3d);
	ClassDB::bind_method(D_METHOD("get_world_3d"), &Node3D::get_world_3d);
	ClassDB::bind_method(D_METHOD("set_visible", "visible"), &Node3D::set_visible);
	ClassDB::bind_method(D_METHOD("is_visible"), &Node3D::is_visible);
	ClassDB::bind_method(D_METHOD("is_visible_in_tree"), &Node3D::is_visible_in_tree);
	ClassDB::bind_method(D_METHOD("show"), &Node3D::show);
	ClassDB::bind_method(D_METHOD("hide"), &Node3D::hide);
	ClassDB::bind_method(D_METHOD("set_notify_local_transform", "enable"), &Node3D::set_notify_local_transform);
	ClassDB::bind_method(D_METHOD("set_notify_transform", "enable"), &Node3D::set_notify_transform);
	ClassDB::bind_method(D_METHOD("force_update_transform"), &Node3D::force_update_transform);

	ADD_GROUP("Transform", "");
	// The matrix is saved but kept out of the editor, while position, rotation and scale below are
	// shown but not saved, so the same state isn't stored twice.
	ADD_PROPERTY(PropertyInfo(Variant::TRANSFORM3D, "transform", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR),
			"set_transform", "get_transform");
	ADD_PROPERTY(PropertyInfo(Variant::TRANSFORM3D, "global_transform", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_global_transform", "get_global_transform");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR3, "position", PROPERTY_HINT_RANGE,
						 "-99999,99999,0.001,or_greater,or_less,hide_slider,suffix:m", PROPERTY_USAGE_EDITOR),
			"set_position", "get_position");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR3, "rotation", PROPERTY_HINT_RANGE,
						 "-360,360,0.1,or_less,or_greater,radians_as_degrees", PROPERTY_USAGE_EDITOR),
			"set_rotation", "get_rotation");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR3, "rotation_degrees", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_rotation_degrees", "get_rotation_degrees");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR3, "scale", PROPERTY_HINT_LINK, "", PROPERTY_USAGE_EDITOR), "set_scale",
			"get_scale");
	ADD_PROPERTY(PropertyInfo(Variant::QUATERNION, "quaternion", PROPERTY_HINT_HIDE_QUATERNION_EDIT, "",
						 PROPERTY_USAGE_NONE),
			"set_quaternion", "get_quaternion");
	ADD_PROPERTY(PropertyInfo(Variant::BASIS, "basis", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE), "set_basis",
			"get_basis");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR3, "global_position", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_global_position", "get_global_position");
	ADD_PROPERTY(PropertyInfo(Variant::BASIS, "global_basis", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_global_basis", "get_global_basis");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR3, "global_rotation", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_global_rotation", "get_global_rotation");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR3, "global_rotation_degrees", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_global_rotation_degrees", "get_global_rotation_degrees");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "top_level"), "set_as_top_level", "is_set_as_top_level");
	ADD_GROUP("Visibility", "");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "visible"), "set_visible", "is_visible");

	ADD_SIGNAL(MethodInfo("visibility_changed"));

	BIND_CONSTANT(NOTIFICATION_TRANSFORM_CHANGED);
	BIND_CONSTANT(NOTIFICATION_ENTER_WORLD);
	BIND_CONSTANT(NOTIFICATION_EXIT_WORLD);
	BIND_CONSTANT(NOTIFICATION_VISIBILITY_CHANGED);
	BIND_CONSTANT(NOTIFICATION_LOCAL_TRANSFORM_CHANGED);
}

} // namespace godot
