/*
 * Puts the polygons of a region node's mesh on the map of its world. Entering the tree, leaving it
 * and switching the node on or off decide which map holds the node, and join_or_leave() moves it
 * there. Moves of the node, changes of the mesh and new settings only mark that map stale. The
 * ground itself is handed over in collect(), which turns the mesh into polygons in the map's
 * space.
 */
#include "region.hpp"

#include <core/bind.hpp>

#include <godot_cpp/classes/navigation_region2d.hpp>
#include <godot_cpp/classes/navigation_region3d.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

namespace godot {
namespace navigation {

Map *map_of(const Node2D *p_node) {
	return &p_node->get_world_2d()->get_ground();
}

Map *map_of(const Node3D *p_node) {
	return &p_node->get_world_3d()->get_ground();
}

template <class D>
RegionNode<D>::~RegionNode() = default;

template <class D>
void RegionNode<D>::notified(int p_what) {
	if (p_what == Node::NOTIFICATION_ENTER_TREE) {
		// Without this the node gets no transform notification, and the map would keep the ground
		// where the node once stood.
		this->set_notify_transform(true);
		join_or_leave();
	} else if (p_what == Node::NOTIFICATION_EXIT_TREE) {
		// Leaves directly, since join_or_leave() would keep the map if the node still counts as
		// inside the tree at this moment.
		if (map) {
			map->remove(this);
			map = nullptr;
		}
	} else if (p_what == D::Node::NOTIFICATION_TRANSFORM_CHANGED) {
		changed();
	}
}

template <class D>
void RegionNode<D>::join_or_leave() {
	Map *wanted = this->is_inside_tree() && enabled ? map_of(this) : nullptr;
	// Also ends here when a setting is repeated, so a region is not added twice to the same map.
	if (wanted == map) {
		return;
	}
	if (map) {
		map->remove(this);
	}
	map = wanted;
	if (map) {
		map->add(this);
	}
}

template <class D>
void RegionNode<D>::changed() {
	if (map) {
		map->region_changed();
	}
}

template <class D>
void RegionNode<D>::collect(std::vector<Polygon> &r_polygons) const {
	// A region without a mesh stays on its map but brings no ground.
	if (mesh.is_null()) {
		return;
	}
	const auto transform = this->get_global_transform();
	const typename D::Points vertices = mesh->get_vertices();
	for (const Variant &indices : mesh->get_polygons()) {
		Polygon polygon;
		polygon.terms = terms;
		for (const int32_t index : PackedInt32Array(indices)) {
			// A bad index ends the whole collection: with 4 vertices an index of 4 or -1 drops
			// this polygon and those after it, while the earlier ones stay in r_polygons.
			ERR_FAIL_INDEX(index, vertices.size());
			polygon.corners.push_back(D::to_ground(transform.xform(vertices[index])));
		}
		// Fewer than three corners enclose no ground.
		if (polygon.corners.size() >= 3) {
			r_polygons.push_back(polygon);
		}
	}
}

template <class D>
void RegionNode<D>::set_mesh(const Ref<typename D::Mesh> &p_mesh) {
	// Callables of the same object and method compare equal, so this one also finds the connection
	// made by an earlier call. The old mesh must be let go first, or its later edits would still
	// mark the map stale.
	const Callable listener = callable_mp(this, &RegionNode::changed);
	if (mesh.is_valid()) {
		mesh->disconnect(SNAME("changed"), listener);
	}
	mesh = p_mesh;
	if (mesh.is_valid()) {
		mesh->connect(SNAME("changed"), listener);
	}
	changed();
}

template <class D>
void RegionNode<D>::set_enabled(bool p_enabled) {
	enabled = p_enabled;
	join_or_leave();
}

template <class D>
template <class T>
void RegionNode<D>::bind(const char *p_mesh_name) {
	Binder<T> bind;
	bind.property(p_mesh_name, &T::set_mesh, &T::get_mesh);
	bind.property("enabled", "set_enabled", &T::set_enabled, "is_enabled", &T::is_enabled);
	bind.property("navigation_layers", &T::set_navigation_layers, &T::get_navigation_layers,
			PROPERTY_HINT_LAYERS_3D_NAVIGATION);
	bind.property("enter_cost", &T::set_enter_cost, &T::get_enter_cost);
	bind.property("travel_cost", &T::set_travel_cost, &T::get_travel_cost);
}

// The template's bodies are in this file, so both dimensions have to be instantiated here for
// other files to link.
template class RegionNode<In2D>;
template class RegionNode<In3D>;

} // namespace navigation

void NavigationRegion2D::_bind_methods() {
	bind<NavigationRegion2D>("navigation_polygon");
}

void NavigationRegion3D::_bind_methods() {
	bind<NavigationRegion3D>("navigation_mesh");
}

} // namespace godot
