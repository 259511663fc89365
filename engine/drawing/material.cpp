/*
 * Guards and publishes the render priority that materials share.
 */
#include <godot_cpp/classes/material.hpp>

namespace godot {

void Material::set_render_priority(int32_t p_priority) {
	// A value out of range is refused, not clamped, and the old priority stays.
	ERR_FAIL_COND(p_priority < RENDER_PRIORITY_MIN || p_priority > RENDER_PRIORITY_MAX);
	render_priority = p_priority;
}

void Material::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_render_priority", "priority"), &Material::set_render_priority);
	ClassDB::bind_method(D_METHOD("get_render_priority"), &Material::get_render_priority);
	// The hint only guides the editor, so its numbers must agree with the constants that the
	// setter checks.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "render_priority", PROPERTY_HINT_RANGE, "-128,127,1"),
			"set_render_priority", "get_render_priority");
	BIND_CONSTANT(RENDER_PRIORITY_MAX);
	BIND_CONSTANT(RENDER_PRIORITY_MIN);
}

} // namespace godot
