#include "environments.hpp"

#include "base/name.hpp"
#include "toolbox/nodes/cameras.hpp"
#include "toolbox/nodes/marks.hpp"
#include "toolbox/nodes/own_resource.hpp"

using namespace godot;

Node *godot::camera_with_environment(const Node *node) {
	Camera3D *camera = camera_showing(node);
	return camera && camera->get_environment().is_valid() ? camera : nullptr;
}

Ref<Environment> godot::own_environment_of(Node *holder) {
	const StringName &mark = TW_NAME("_tarnwick_own_environment");
	const Ref<Environment> own =
			own_resource(holder, TW_NAME("environment"), holder->get(TW_NAME("environment")), mark);
	// Scripts look for it on the holder. Only the one on the copy still tells when the holder was given another.
	if (own.is_valid()) {
		mark_for(holder, holder, mark);
	}
	return own;
}
