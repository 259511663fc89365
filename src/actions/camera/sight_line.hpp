#pragma once

#include "toolbox/physics/casting.hpp"

#include <godot_cpp/classes/character_body3d.hpp>

#include <optional>
#include <vector>

namespace godot {

// Asks what stands between a camera and the node that it watches, on any layer. That node's own parts never do.
class SightLine {
public:
	SightLine(const Node3D &camera, Node *p_watched, int32_t p_most_casts);

	void see_through(Object *body);

	// Where the line is first blocked. Whoever walks by is passed, and nodes of the class `Part` under the watched one.
	// A line that can't be tested is clear.
	template <typename Part>
	std::optional<Vector3> obstacle(const Vector3 &from, const Vector3 &to) {
		if (!space || !from.is_finite() || !to.is_finite()) {
			return std::nullopt;
		}
		Beam<Node3D> &beam = Beam<Node3D>::between(from, to, UINT32_MAX);
		for (const RID &body : passed) {
			beam.pass(body);
		}
		for (int32_t i = 0; i < most_casts; i++) {
			const Dictionary hit = beam.meet(*space);
			if (hit.is_empty()) {
				break;
			}
			Object *met = object_in(hit.get(TW_NAME("collider"), Variant()));
			Part *part = Object::cast_to<Part>(met);
			if (!Object::cast_to<CharacterBody3D>(met) && (!part || !is_or_holds(watched, part))) {
				return Vector3(hit.get(TW_NAME("position"), to));
			}
			passed.push_back(hit.get(TW_NAME("rid"), RID()));
			beam.pass(passed.back());
		}
		return std::nullopt;
	}

private:
	PhysicsDirectSpaceState3D *space;
	Node *watched;
	int32_t most_casts;
	std::vector<RID> passed;
};

} // namespace godot
