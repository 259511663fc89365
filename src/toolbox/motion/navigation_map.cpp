#include "navigation_map.hpp"

#include "base/name.hpp"
#include "base/places.hpp"
#include "base/values.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/navigation_server3d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>
#include <godot_cpp/core/object.hpp>

using namespace godot;

// In physics frames. A region is listed in the frame after it came; one without a mesh never brings any ground.
static constexpr int64_t WAIT_FOR_A_REGION = 2;
static constexpr int64_t WAIT_FOR_GROUND = 180;

// Any piece of ground will do, if it is of a region that is still there.
template <typename Server>
static bool has_ground(Server *server, const RID &map, const Array &regions) {
	if (server->map_get_iteration_id(map) == 0) {
		return false;
	}
	const RID region = server->map_get_closest_point_owner(map, {});
	if (!regions.has(region)) {
		return false;
	}
	// A region that was made through the server has no node.
	const uint64_t node = server->region_get_owner_id(region);
	return node == 0 || ObjectDB::get_instance(node);
}

template <typename Server>
static MapState look_at(Server *server, const RID &map, Dictionary memory) {
	const Array regions = server->map_get_regions(map);
	if (has_ground(server, map, regions)) {
		memory[TW_NAME("map_that_answers")] = map;
		return MapState::ANSWERS;
	}
	const int64_t now = Engine::get_singleton()->get_physics_frames();
	const int64_t since = memory.get(TW_NAME("map_awaited_since"), now);
	memory[TW_NAME("map_awaited_since")] = since;
	return now - since < (regions.is_empty() ? WAIT_FOR_A_REGION : WAIT_FOR_GROUND) ? MapState::NOT_YET
																					: MapState::NO_GROUND;
}

MapState godot::state_of_map(const RID &map, bool in_2d, const Dictionary &memory) {
	if (!map.is_valid()) {
		return MapState::NO_GROUND;
	}
	if (memory.get(TW_NAME("map_that_answers"), Variant()) == Variant(map)) {
		return MapState::ANSWERS;
	}
	return in_2d ? look_at(NavigationServer2D::get_singleton(), map, memory)
				 : look_at(NavigationServer3D::get_singleton(), map, memory);
}

RID godot::map_under(const Node *node) {
	if (!node || !node->is_inside_tree()) {
		return RID();
	}
	if (const Node2D *flat = Object::cast_to<Node2D>(node)) {
		return flat->get_world_2d()->get_navigation_map();
	}
	const Node3D *solid = Object::cast_to<Node3D>(node);
	return solid ? solid->get_world_3d()->get_navigation_map() : RID();
}

bool godot::is_on_ground(const Variant &place, const Variant &closest) {
	const Vector3 off = as_vector3(closest) - as_vector3(place);
	return is_vector2(place) ? off.length() <= real_t(0.5) : Vector2(off.x, off.z).length() <= real_t(0.01);
}
