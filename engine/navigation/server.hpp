#pragma once

#include <navigation/dimension.hpp>

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/variant/rid.hpp>
#include <godot_cpp/variant/typed_array.hpp>

namespace godot::navigation {

// Maps by their RID.
template <class D>
class Server : public Object {
protected:
	template <class T>
	static void bind();

public:
	// Empty when there is no ground; else it ends as near to the goal as one gets.
	typename D::Points map_get_path(const RID &p_map, const typename D::Vector &p_origin,
			const typename D::Vector &p_destination, bool p_optimize, uint32_t p_navigation_layers = 1);
	typename D::Vector map_get_closest_point(const RID &p_map, const typename D::Vector &p_to_point) const;
	RID map_get_closest_point_owner(const RID &p_map, const typename D::Vector &p_to_point) const;
	uint32_t map_get_iteration_id(const RID &p_map) const;
	TypedArray<RID> map_get_regions(const RID &p_map) const;
	// 0 until it was made for the first time.
	uint32_t region_get_iteration_id(const RID &p_region) const;
	// Here one that is switched off leaves its map.
	bool region_get_enabled(const RID &p_region) const;
	uint64_t region_get_owner_id(const RID &p_region) const;
	// Without a size when it has no ground.
	typename D::Bounds region_get_bounds(const RID &p_region) const;
	typename D::Vector region_get_closest_point(const RID &p_region, const typename D::Vector &p_to_point) const;
};

} // namespace godot::navigation
