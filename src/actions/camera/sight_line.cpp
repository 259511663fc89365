/*
 * Prepares a sight line from a camera, with the watched node already among the bodies to pass if
 * it is a CollisionObject3D.
 */
#include "sight_line.hpp"

using namespace godot;

SightLine::SightLine(const Node3D &camera, Node *p_watched, int32_t p_most_casts) :
		space(Casting<Node3D>::space_of(camera)), watched(p_watched), most_casts(p_most_casts) {
	see_through(watched);
}

void SightLine::see_through(Object *body) {
	if (const CollisionObject3D *solid = Object::cast_to<CollisionObject3D>(body)) {
		passed.push_back(solid->get_rid());
	}
}
