/*
 * Carries friction and bounce from a material resource to the bodies that use it. Each link enters
 * itself with its material; a setter of the material calls all the links entered, and each builds
 * a fresh surface for its body.
 */
#include <physics/material.hpp>

#include <core/bind.hpp>
#include <physics/kernel/collider.hpp>

#include <algorithm>

namespace godot {
namespace physics {

MaterialOfBody::~MaterialOfBody() {
	if (material.is_valid()) {
		material->remove_user(this);
	}
}

// The old link is undone before the new one is made, so setting the same material twice leaves one
// entry. The body must be known before changed(), which writes to it.
void MaterialOfBody::set(const Ref<PhysicsMaterial> &p_material, Collider &p_body) {
	if (material.is_valid()) {
		material->remove_user(this);
	}
	material = p_material;
	body = &p_body;
	if (material.is_valid()) {
		material->add_user(this);
	}
	changed();
}

void MaterialOfBody::changed() const {
	Surface surface;
	if (material.is_valid()) {
		// The sign carries the flag: friction 0.8 goes on as -0.8 if rough. Bounce does the same
		// for absorbent. Without a material the body gets a default surface.
		surface.friction = material->is_rough() ? -material->get_friction() : material->get_friction();
		surface.bounce = material->is_absorbent() ? -material->get_bounce() : material->get_bounce();
	}
	body->set_surface(surface);
}

} // namespace physics

void PhysicsMaterial::material_changed() {
	for (const physics::MaterialOfBody *user : users) {
		user->changed();
	}
	emit_changed();
}

// The user must be entered, since erasing the end of the list is undefined.
void PhysicsMaterial::remove_user(const physics::MaterialOfBody *p_user) {
	users.erase(std::find(users.begin(), users.end(), p_user));
}

void PhysicsMaterial::set_friction(float p_friction) {
	friction = p_friction;
	material_changed();
}

void PhysicsMaterial::set_rough(bool p_rough) {
	rough = p_rough;
	material_changed();
}

void PhysicsMaterial::set_bounce(float p_bounce) {
	bounce = p_bounce;
	material_changed();
}

void PhysicsMaterial::set_absorbent(bool p_absorbent) {
	absorbent = p_absorbent;
	material_changed();
}

void PhysicsMaterial::_bind_methods() {
	Binder<PhysicsMaterial> bind;
	bind.property("friction", &PhysicsMaterial::set_friction, &PhysicsMaterial::get_friction, PROPERTY_HINT_RANGE,
			"0,1,0.01,or_greater");
	bind.property("rough", "set_rough", &PhysicsMaterial::set_rough, "is_rough", &PhysicsMaterial::is_rough);
	bind.property("bounce", &PhysicsMaterial::set_bounce, &PhysicsMaterial::get_bounce, PROPERTY_HINT_RANGE,
			"0,1,0.01,or_greater");
	bind.property("absorbent", "set_absorbent", &PhysicsMaterial::set_absorbent, "is_absorbent",
			&PhysicsMaterial::is_absorbent);
}

} // namespace godot
