/*
 * Stands in for the renderer where scripts talk to it: shader defaults, the clear colour and the
 * signals around a frame. Nothing is drawn here. With a headless display, defaults read as null
 * and the frame signals stay silent.
 */
#include <godot_cpp/classes/rendering_server.hpp>

#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/shader.hpp>

namespace godot {

// Null until an instance is assigned.
RenderingServer *RenderingServer::singleton = nullptr;

Variant RenderingServer::shader_get_parameter_default(const RID &p_shader, const StringName &p_name) const {
	// A shader's RID carries the object's instance id, so the shader is found through ObjectDB. An
	// id of another kind of object, or of one already freed, gives null and ends in the error
	// below.
	const Shader *shader = Object::cast_to<Shader>(ObjectDB::get_instance(uint64_t(p_shader.get_id())));
	ERR_FAIL_NULL_V(shader, Variant());
	return DisplayServer::get_singleton()->is_headless() ? Variant() : shader->default_of(p_name);
}

Color RenderingServer::get_default_clear_color() {
	// A colour that has been set wins over the project setting. The setting is looked up on each
	// call regardless, since value_or needs its argument beforehand.
	return clear_color.value_or(
			Color(ProjectSettings::get_singleton()->get_setting("rendering/environment/defaults/default_clear_color")));
}

void RenderingServer::draw() {
	if (!DisplayServer::get_singleton()->is_headless()) {
		// Listeners of both signals run inside this call, first those of frame_pre_draw, then
		// those of frame_post_draw.
		emit_signal(SNAME("frame_pre_draw"));
		emit_signal(SNAME("frame_post_draw"));
	}
}

void RenderingServer::_bind_methods() {
	ClassDB::bind_method(
			D_METHOD("shader_get_parameter_default", "shader", "name"), &RenderingServer::shader_get_parameter_default);
	ClassDB::bind_method(D_METHOD("set_default_clear_color", "color"), &RenderingServer::set_default_clear_color);
	ClassDB::bind_method(D_METHOD("get_default_clear_color"), &RenderingServer::get_default_clear_color);
	ADD_SIGNAL(MethodInfo("frame_pre_draw"));
	ADD_SIGNAL(MethodInfo("frame_post_draw"));
	BIND_CONSTANT(CANVAS_ITEM_Z_MIN);
	BIND_CONSTANT(CANVAS_ITEM_Z_MAX);
}

} // namespace godot
