#include "scene_registry.hpp"

using namespace godot;

EventBoard godot::global_variables;

static std::unique_ptr<SceneRegistry> registry;

SceneRegistry &SceneRegistry::get() {
	if (!registry) {
		registry = std::make_unique<SceneRegistry>();
	}
	return *registry;
}

void SceneRegistry::release() {
	registry.reset();
	global_variables.release();
	machine_events.release();
}
