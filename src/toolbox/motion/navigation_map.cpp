#include "navigation_map.hpp"

#include "base/lasting.hpp"
#include "base/physics_frame.hpp"
#include "base/places.hpp"
#include "base/values.hpp"

#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/navigation_server3d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <chrono>
#include <thread>

using namespace godot;

namespace {

enum class Ground {
	// No region has come.
	NONE,
	// There are regions, but no mesh was baked for them yet, or it is empty.
	UNBAKED,
	IN_THE_MAKING,
	THERE,
};

// What a look at a map has shown, for all who ask in the same frame: a level of tiles has thousands of regions.
struct Look {
	uint64_t frame = 0;
	Ground ground = Ground::NONE;
	// The region that was waited for last. A map that holds its ground holds that of all others.
	RID last_awaited;
	// The one whose ground was looked for, or is missing.
	RID witness;
	// When it began to be waited for.
	uint64_t since_frame = 0;
	uint64_t since_usec = 0;
};

// By the ids of the maps.
Lasting<HashMap<int64_t, Look>> looks;

// The ground of a scene that has just ended is there a little longer.
template <typename Server>
bool is_still_wanted(const Server &server, const RID &region) {
	const uint64_t node = server.region_get_owner_id(region);
	// One that was made through the server has no node.
	return node == 0 || ObjectDB::get_instance(node);
}

// One that is switched off stays listed, and no map takes it in.
template <typename Server>
bool has_mesh(const Server &server, const RID &region) {
	if (!server.region_get_enabled(region)) {
		return false;
	}
	const auto bounds = server.region_get_bounds(region);
	return bounds.size != decltype(bounds.size)();
}

template <typename Server>
bool is_taken_in(const Server &server, const RID &map, const TypedArray<RID> &regions, const RID &region) {
	constexpr real_t next_to_nothing = 0.01;
	constexpr real_t in_a_large_world = 0.00001;
	const auto point = server.region_get_closest_point(region, server.region_get_bounds(region).get_center());
	if (server.map_get_closest_point(map, point).distance_to(point) >
			next_to_nothing + point.length() * in_a_large_world) {
		return false;
	}
	// Where two regions meet, either may be named.
	const RID owner = server.map_get_closest_point_owner(map, point);
	return owner == region || regions.has(owner);
}

template <typename Server>
Ground look_at(const Server &server, const RID &map, Look &r_look) {
	const TypedArray<RID> regions = server.map_get_regions(map);
	r_look.witness = RID();
	for (int64_t i = 0; i < regions.size(); i++) {
		const RID region = regions[i];
		if (server.region_get_iteration_id(region) == 0) {
			r_look.last_awaited = region;
			return Ground::IN_THE_MAKING;
		}
		if (region == r_look.last_awaited && has_mesh(server, region)) {
			r_look.witness = region;
		}
	}
	for (int64_t i = regions.size() - 1; i >= 0 && !r_look.witness.is_valid(); i--) {
		const RID region = regions[i];
		r_look.witness = has_mesh(server, region) ? region : RID();
	}
	if (regions.is_empty()) {
		return Ground::NONE;
	}
	if (!r_look.witness.is_valid()) {
		r_look.witness = regions[regions.size() - 1];
		return is_still_wanted(server, r_look.witness) ? Ground::UNBAKED : Ground::IN_THE_MAKING;
	}
	const bool is_there = server.map_get_iteration_id(map) != 0 && is_still_wanted(server, r_look.witness) &&
			is_taken_in(server, map, regions, r_look.witness);
	return is_there ? Ground::THERE : Ground::IN_THE_MAKING;
}

// One region may stay empty for good, and is not to be waited for at the beginning of each walk. Ground is made anew
// again and again, and each time is one of its own.
bool is_same_wait(const Look &look, const Look &before) {
	constexpr uint64_t long_ago = 300;
	if (look.ground != before.ground) {
		return false;
	}
	return look.ground == Ground::UNBAKED ? look.witness == before.witness : look.frame - before.frame < long_ago;
}

template <typename Server>
const Look &latest_look(const Server &server, const RID &map) {
	constexpr uint32_t many = 64;
	HashMap<int64_t, Look> &known = looks.get();
	if (known.size() > many) {
		// Worlds come and go.
		known.clear();
	}
	Look &look = known[map.get_id()];
	const uint64_t frame = physics_frame() + 1;
	// One scene may end and the next begin within a frame.
	if (look.frame != frame || (look.witness.is_valid() && !is_still_wanted(server, look.witness))) {
		const Look before = look;
		look.frame = frame;
		look.ground = look_at(server, map, look);
		if (!is_same_wait(look, before)) {
			look.since_frame = frame;
			look.since_usec = Time::get_singleton()->get_ticks_usec();
		}
	}
	return look;
}

const Look &latest_look(const RID &map, bool in_2d) {
	return in_2d ? latest_look(*NavigationServer2D::get_singleton(), map)
				 : latest_look(*NavigationServer3D::get_singleton(), map);
}

} // namespace

bool godot::lists_no_ground(const RID &map, bool in_2d) {
	return !map.is_valid() || latest_look(map, in_2d).ground == Ground::NONE;
}

MapState godot::state_of_map(const RID &map, bool in_2d, KnownMap &known) {
	if (!map.is_valid()) {
		return MapState::NO_GROUND;
	}
	if (known.answers == map) {
		return MapState::ANSWERS;
	}
	const Look &look = latest_look(map, in_2d);
	if (look.ground == Ground::THERE) {
		known.answers = map;
		return MapState::ANSWERS;
	}
	if (look.ground == Ground::NONE) {
		// A region is listed in the physics frame after it came, which may be the one in which this was first asked.
		constexpr uint64_t frames_to_be_listed = 2;
		known.asked_in = known.asked_in.value_or(look.frame);
		return look.frame - *known.asked_in < frames_to_be_listed ? MapState::NOT_YET : MapState::NO_GROUND;
	}
	// One may be baked as the scene begins, on a thread too. And a machine that is busy takes its time over a large
	// level.
	const uint64_t patience_usec = (look.ground == Ground::UNBAKED ? 3 : 20) * 1000000;
	// A game that was stopped for a while has had no time to make anything.
	constexpr uint64_t least_frames = 60;
	if (look.frame - look.since_frame >= least_frames &&
			Time::get_singleton()->get_ticks_usec() - look.since_usec >= patience_usec) {
		return MapState::NO_GROUND;
	}
	// A film is written as fast as it can be, and would be over before the threads have got anywhere.
	static const bool is_film = OS::get_singleton()->has_feature("movie");
	if (is_film) {
		std::this_thread::sleep_for(std::chrono::milliseconds(50));
	}
	return MapState::NOT_YET;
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

Vector3 godot::foot_of(const RID &map, const Vector3 &place) {
	const Vector3 below = NavigationServer3D::get_singleton()->map_get_closest_point(map, place);
	const real_t height = place.y - below.y;
	// The closest point of a slope lies aside.
	const bool is_over_it = height > 0 && Vector2(place.x - below.x, place.z - below.z).length() <= height;
	return is_over_it ? Vector3(place.x, below.y, place.z) : place;
}

bool godot::is_on_ground(const Variant &place, const Variant &closest) {
	const Vector3 off = as_vector3(closest) - as_vector3(place);
	return is_vector2(place) ? off.length() <= real_t(0.5) : Vector2(off.x, off.z).length() <= real_t(0.01);
}
