#include "sight_line.hpp"

using namespace godot;

SightLine::SightLine(const Node3D &camera, Node *p_watched, int32_t p_most_casts) :
		watched(p_watched), most_casts(p_most_casts) {
	const Ref<World3D> world = camera.get_world_3d();
	if (world.is_valid()) {
		space = world->get_direct_space_state();
	}
	see_through(watched);
}

void SightLine::see_through(Object *body) {
	if (const CollisionObject3D *solid = Object::cast_to<CollisionObject3D>(body)) {
		passed.push_back(solid->get_rid());
	}
}
