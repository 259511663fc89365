/*
 * Declares the part that 2D and 3D region nodes share, with D supplying the node, mesh and vector
 * types. The node is itself the Region that a map holds by pointer, so it has to leave the map
 * before it dies.
 */
#pragma once

#include <navigation/dimension.hpp>
#include <navigation/map.hpp>

#include <godot_cpp/classes/ref.hpp>

namespace godot::navigation {

// Of the world that the node is in.
Map *map_of(const Node2D *p_node);
Map *map_of(const Node3D *p_node);

// Brings the polygons of its mesh into the world's map.
template <class D>
class RegionNode : public D::Node, Region {
	Ref<typename D::Mesh> mesh;
	// Null while the node is outside the tree or switched off. Where it is set, that map has this
	// region in its list.
	Map *map = nullptr;
	bool enabled = true;

	uint64_t get_owner_id() const override { return this->get_instance_id(); }
	void collect(std::vector<Polygon> &r_polygons) const override;
	void join_or_leave();
	void changed();
	// Stores a setting and marks the map stale. That is needed because collect() copies the terms
	// into each polygon, so polygons collected earlier still carry the old values.
	template <class V>
	void change(V &r_setting, V p_value) {
		r_setting = p_value;
		changed();
	}

protected:
	template <class T>
	static void bind(const char *p_mesh_name);
	void notified(int p_what);

	~RegionNode() override;

public:
	void set_mesh(const Ref<typename D::Mesh> &p_mesh);
	Ref<typename D::Mesh> get_mesh() const { return mesh; }
	void set_enabled(bool p_enabled);
	bool is_enabled() const { return enabled; }
	void set_navigation_layers(uint32_t p_navigation_layers) { change(terms.layers, p_navigation_layers); }
	uint32_t get_navigation_layers() const { return terms.layers; }
	void set_enter_cost(float p_enter_cost) { change(terms.enter_cost, p_enter_cost); }
	float get_enter_cost() const { return terms.enter_cost; }
	void set_travel_cost(float p_travel_cost) { change(terms.travel_cost, p_travel_cost); }
	float get_travel_cost() const { return terms.travel_cost; }
};

} // namespace godot::navigation
