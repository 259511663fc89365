/*
 * Implements the area node once for 2D and 3D: it tells which colliders are inside and holds the
 * gravity and damping meant for them. Most settings live in the collider's senses, where the
 * physics space can read them, and the methods here write them there and read them back. In the
 * other direction tell_touches turns the overlaps found in the senses into a list for overlapping,
 * which answers the queries. Turning monitoring off or leaving the tree hands overlapping an empty
 * list.
 */
#include <physics/area.hpp>

#include <core/bind.hpp>
#include <physics/convert.hpp>
#include <physics/kernel/space.hpp>
#include <physics/news.hpp>

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>

#include <algorithm>

namespace godot {
namespace physics {

template <class D>
Area<D>::Area() : D::CollisionObject(true) {
	// Must agree with the monitoring field; set_monitoring later changes both together.
	this->get_collider().get_senses().monitoring = true;
	set_linear_damp(0.1f);
	// The 2D default is ten times the 3D one.
	set_angular_damp(D::DIMENSIONS == 2 ? 1.0f : 0.1f);
	// Gravity and its direction are fields of the node, so their starting values reach the
	// collider only through this call.
	apply_gravity();
}

template <class D>
void Area<D>::notified(int p_what) {
	if (p_what == Node::NOTIFICATION_EXIT_TREE) {
		// An area outside the tree holds nobody, so the list is replaced by an empty one.
		overlapping.receive(*this, {});
	}
}

// Who is inside.

template <class D>
void Area<D>::tell_touches() {
	Collider::Senses &senses = this->get_collider().get_senses();
	// Cleared before the list is handed over, so a change that is flagged during receive is not
	// wiped out.
	senses.overlaps_changed = false;
	std::vector<OverlappingNode> now;
	if (monitoring) {
		for (const Overlap &overlap : senses.overlaps) {
			// Ids and RIDs are handed on in place of the collider pointer, so the list doesn't
			// depend on how long the other collider lives.
			now.push_back({ overlap.other->get_node_id(), overlap.other->get_rid(), overlap.other->is_area(),
					overlap.shapes });
		}
	}
	overlapping.receive(*this, std::move(now));
}

template <class D>
TypedArray<typename D::Node> Area<D>::get_overlapping_bodies() const {
	ERR_FAIL_COND_V_MSG(
			!monitoring, TypedArray<typename D::Node>(), "Can't find overlapping bodies when monitoring is off.");
	// The flag picks the kind: false for bodies and true for areas, here and in the queries below.
	// The answer comes from the list that tell_touches last handed over, not from the senses
	// themselves.
	return overlapping.get_nodes(false);
}

template <class D>
TypedArray<typename D::Area> Area<D>::get_overlapping_areas() const {
	ERR_FAIL_COND_V_MSG(
			!monitoring, TypedArray<typename D::Area>(), "Can't find overlapping areas when monitoring is off.");
	return overlapping.get_nodes(true);
}

template <class D>
bool Area<D>::has_overlapping_bodies() const {
	ERR_FAIL_COND_V_MSG(!monitoring, false, "Can't find overlapping bodies when monitoring is off.");
	return overlapping.has_any(false);
}

template <class D>
bool Area<D>::has_overlapping_areas() const {
	ERR_FAIL_COND_V_MSG(!monitoring, false, "Can't find overlapping areas when monitoring is off.");
	return overlapping.has_any(true);
}

template <class D>
bool Area<D>::overlaps_body(Node *p_body) const {
	ERR_FAIL_NULL_V(p_body, false);
	// Not an error while monitoring is off, unlike the queries above: the list has been emptied by
	// then.
	return overlapping.has(p_body, false);
}

template <class D>
bool Area<D>::overlaps_area(Node *p_area) const {
	ERR_FAIL_NULL_V(p_area, false);
	return overlapping.has(p_area, true);
}

template <class D>
void Area<D>::set_monitoring(bool p_enable) {
	// Stands before the check below, so setting the present value again is harmless even inside a
	// signal.
	if (monitoring == p_enable) {
		return;
	}
	// The change would replace the list while its signals are still being sent, so it has to be
	// deferred.
	ERR_FAIL_COND_MSG(overlapping.is_telling(),
			"Function blocked during in/out signal. Use set_deferred(\"monitoring\", true/false).");
	monitoring = p_enable;
	this->get_collider().get_senses().monitoring = p_enable;
	this->get_collider().senses_changed();
	// There is no space to tell while the collider is in none. Otherwise the space drops the
	// overlaps it remembers for this area, so that they match the new setting.
	if (Space *space = this->get_collider().get_space()) {
		space->forget_overlaps(this->get_collider());
	}
	if (!p_enable) {
		// Only for turning off. After turning on, the list waits for the next tell_touches.
		overlapping.receive(*this, {});
	}
}

template <class D>
void Area<D>::set_monitorable(bool p_enable) {
	// Stricter than set_monitoring: inside the tree it is also refused while physics news is being
	// told, and setting the same value again is refused too.
	ERR_FAIL_COND_MSG(overlapping.is_telling() || (this->is_inside_tree() && is_telling_news()),
			"Function blocked during in/out signal. Use set_deferred(\"monitorable\", true/false).");
	this->get_collider().get_senses().monitorable = p_enable;
	this->get_collider().senses_changed();
}

template <class D>
bool Area<D>::is_monitorable() const {
	return this->get_collider().get_senses().monitorable;
}

// What it does to rigid bodies inside.

template <class D>
void Area<D>::set_priority(int32_t p_priority) {
	this->get_collider().get_senses().priority = p_priority;
}

template <class D>
int32_t Area<D>::get_priority() const {
	return this->get_collider().get_senses().priority;
}

template <class D>
void Area<D>::apply_gravity() {
	// The collider holds one vector, so a change of either the strength or the direction has to
	// work out the product again. The direction is not normalised here: one of length 2 is passed
	// on at that length.
	this->get_collider().get_senses().gravity.value = to_metres(gravity_direction) * gravity;
}

template <class D>
void Area<D>::set_gravity(float p_gravity) {
	gravity = p_gravity;
	apply_gravity();
}

template <class D>
void Area<D>::set_gravity_direction(const Vector &p_direction) {
	gravity_direction = p_direction;
	apply_gravity();
}

// Serves gravity and both dampings: p_force points to the member of Senses to change. The mode is
// converted by its number, so Override and SpaceOverride must give the same numbers to the same
// modes. senses_changed then lets the collider know.
static void set_override(Collider &p_area, AreaForce Collider::Senses::*p_force, int p_mode) {
	(p_area.get_senses().*p_force).mode = Override(p_mode);
	p_area.senses_changed();
}

template <class D>
void Area<D>::set_gravity_space_override_mode(SpaceOverride p_mode) {
	set_override(this->get_collider(), &Collider::Senses::gravity, p_mode);
}

template <class D>
typename Area<D>::SpaceOverride Area<D>::get_gravity_space_override_mode() const {
	return SpaceOverride(this->get_collider().get_senses().gravity.mode);
}

template <class D>
void Area<D>::set_linear_damp_space_override_mode(SpaceOverride p_mode) {
	set_override(this->get_collider(), &Collider::Senses::linear_damp, p_mode);
}

template <class D>
typename Area<D>::SpaceOverride Area<D>::get_linear_damp_space_override_mode() const {
	return SpaceOverride(this->get_collider().get_senses().linear_damp.mode);
}

template <class D>
void Area<D>::set_angular_damp_space_override_mode(SpaceOverride p_mode) {
	set_override(this->get_collider(), &Collider::Senses::angular_damp, p_mode);
}

template <class D>
typename Area<D>::SpaceOverride Area<D>::get_angular_damp_space_override_mode() const {
	return SpaceOverride(this->get_collider().get_senses().angular_damp.mode);
}

template <class D>
void Area<D>::set_linear_damp(float p_damp) {
	// Damping shares its type with gravity, which is a vector, so the single number is kept in x
	// and the getter reads it from there.
	this->get_collider().get_senses().linear_damp.value.setX(p_damp);
}

template <class D>
float Area<D>::get_linear_damp() const {
	return float(this->get_collider().get_senses().linear_damp.value.x());
}

template <class D>
void Area<D>::set_angular_damp(float p_damp) {
	// Kept in x as well, in a force of its own, so the two dampings can have different modes.
	this->get_collider().get_senses().angular_damp.value.setX(p_damp);
}

template <class D>
float Area<D>::get_angular_damp() const {
	return float(this->get_collider().get_senses().angular_damp.value.x());
}

template <class D>
template <class T>
void Area<D>::bind() {
	// The editor numbers these names from 0 by their place, so their order must follow the values
	// of SpaceOverride.
	const char *overrides = "Disabled,Combine,Combine-Replace,Replace,Replace-Combine";
	Binder<T> bind;
	bind.property("monitoring", "set_monitoring", &T::set_monitoring, "is_monitoring", &T::is_monitoring);
	bind.property("monitorable", "set_monitorable", &T::set_monitorable, "is_monitorable", &T::is_monitorable);
	bind.property("priority", &T::set_priority, &T::get_priority);
	bind.property("gravity_space_override", "set_gravity_space_override_mode", &T::set_gravity_space_override_mode,
			"get_gravity_space_override_mode", &T::get_gravity_space_override_mode, PROPERTY_HINT_ENUM, overrides);
	bind.property("gravity_direction", &T::set_gravity_direction, &T::get_gravity_direction);
	bind.property("gravity", &T::set_gravity, &T::get_gravity);
	bind.property("linear_damp_space_override", "set_linear_damp_space_override_mode",
			&T::set_linear_damp_space_override_mode, "get_linear_damp_space_override_mode",
			&T::get_linear_damp_space_override_mode, PROPERTY_HINT_ENUM, overrides);
	bind.property("linear_damp", &T::set_linear_damp, &T::get_linear_damp);
	bind.property("angular_damp_space_override", "set_angular_damp_space_override_mode",
			&T::set_angular_damp_space_override_mode, "get_angular_damp_space_override_mode",
			&T::get_angular_damp_space_override_mode, PROPERTY_HINT_ENUM, overrides);
	bind.property("angular_damp", &T::set_angular_damp, &T::get_angular_damp);

	bind.method(D_METHOD("get_overlapping_bodies"), &T::get_overlapping_bodies);
	bind.method(D_METHOD("get_overlapping_areas"), &T::get_overlapping_areas);
	bind.method(D_METHOD("has_overlapping_bodies"), &T::has_overlapping_bodies);
	bind.method(D_METHOD("has_overlapping_areas"), &T::has_overlapping_areas);
	bind.method(D_METHOD("overlaps_body", "body"), &T::overlaps_body);
	bind.method(D_METHOD("overlaps_area", "area"), &T::overlaps_area);

	// Called once for each kind, so that scripts can listen for bodies and areas apart.
	bind_overlap_signals(T::get_class_static(), "body", D::Node::class_text);
	bind_overlap_signals(T::get_class_static(), "area", D::Area::class_text);
	// Bound through T, so that each of the two node classes gets constants of its own.
	bind.constant("SPACE_OVERRIDE_DISABLED", T::SPACE_OVERRIDE_DISABLED);
	bind.constant("SPACE_OVERRIDE_COMBINE", T::SPACE_OVERRIDE_COMBINE);
	bind.constant("SPACE_OVERRIDE_COMBINE_REPLACE", T::SPACE_OVERRIDE_COMBINE_REPLACE);
	bind.constant("SPACE_OVERRIDE_REPLACE", T::SPACE_OVERRIDE_REPLACE);
	bind.constant("SPACE_OVERRIDE_REPLACE_COMBINE", T::SPACE_OVERRIDE_REPLACE_COMBINE);
}

// The templates' bodies are only in this file, so both dimensions have to be made here for others
// to link to.
template class Area<In2D>;
template class Area<In3D>;

} // namespace physics

// Defined here because the body of bind, which it fills in for its own class, can be seen only in
// this file.
void Area2D::_bind_methods() {
	bind<Area2D>();
}

void Area3D::_bind_methods() {
	bind<Area3D>();
}

} // namespace godot
