#pragma once

#include "toolbox/physics/casting.hpp"

#include <godot_cpp/classes/character_body3d.hpp>

#include <optional>

namespace godot {

// Where a line between a camera and the node that it watches is first blocked, on any layer. Neither of them blocks it,
// nor do nodes of the class `Part` under the watched one, nor whoever walks by. A line that can't be tested is clear.
template <typename Part>
std::optional<Vector3> obstacle_between(
		const Node3D &camera, Node *watched, const Vector3 &from, const Vector3 &to, int32_t most_casts) {
	PhysicsDirectSpaceState3D *space = Casting<Node3D>::space_of(camera);
	if (!space || !from.is_finite() || !to.is_finite()) {
		return std::nullopt;
	}
	Beam<Node3D> &beam = Beam<Node3D>::between(from, to, UINT32_MAX);
	beam.pass_itself(camera);
	if (const Node3D *solid = as_class<Node3D>(watched)) {
		beam.pass_itself(*solid);
	}
	for (int32_t i = 0; i < most_casts; i++) {
		const Dictionary hit = beam.meet(*space);
		if (hit.is_empty()) {
			break;
		}
		Object *met = object_in(hit.get(TW_NAME("collider"), Variant()));
		Part *part = as_class<Part>(met);
		if (!as_class<CharacterBody3D>(met) && (!part || !is_or_holds(watched, part))) {
			return Vector3(hit.get(TW_NAME("position"), to));
		}
		beam.pass(hit.get(TW_NAME("rid"), RID()));
	}
	return std::nullopt;
}

} // namespace godot
