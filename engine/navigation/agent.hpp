#pragma once

#include <navigation/avoidance.hpp>
#include <navigation/dimension.hpp>

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/rid.hpp>

namespace godot::navigation {

class Map;

// Leads the node above it along a path, and past others who are on their way.
template <class D>
class Agent : public Node, public Mover {
	using Vector = typename D::Vector;

	Vector target_position;
	float path_desired_distance = D::DIMENSIONS == 2 ? 20.0f : 1.0f;
	float target_desired_distance = D::DIMENSIONS == 2 ? 10.0f : 1.0f;
	float path_max_distance = D::DIMENSIONS == 2 ? 100.0f : 5.0f;
	uint32_t navigation_layers = 1;

	Vector wished_velocity;
	Map *avoidance_map = nullptr;
	bool avoidance_enabled = false;

	typename D::Points path;
	int32_t next = 0;
	uint32_t map_iteration = 0;
	bool has_target = false;
	bool last_point_reached = false;
	bool finished = true;

	typename D::Node *get_body() const;
	Vector get_path_point(int32_t p_index) const;
	bool is_lost(const Vector &p_from) const;
	void update_path();
	void look_again();
	void join_or_leave();
	bool note_place() override;
	void tell_velocity() override;
	ObjectID get_id() const override { return ObjectID(get_instance_id()); }
	bool ends_at_target() const;

protected:
	// Of the path above the ground.
	float path_height_offset = 0.0;

	template <class T>
	static void bind();
	void notified(int p_what);

	Agent();

public:
	// Each time the path is looked for anew.
	void set_target_position(const Vector &p_position);
	Vector get_target_position() const { return target_position; }
	float get_path_desired_distance() const { return path_desired_distance; }
	float get_target_desired_distance() const { return target_desired_distance; }
	void set_navigation_layers(uint32_t p_navigation_layers);
	uint32_t get_navigation_layers() const { return navigation_layers; }
	RID get_navigation_map() const;

	// To be asked every physics frame: it goes on to the next point once this one is near.
	Vector get_next_path_position();
	// Also where a path ends short of a target that can't be reached.
	bool is_navigation_finished();
	bool is_target_reachable();
	// Where the path ends; the origin without one.
	Vector get_final_position();
	typename D::Points get_current_navigation_path() const { return path; }
	int32_t get_current_navigation_path_index() const { return next; }

	void set_avoidance_enabled(bool p_enabled);
	bool get_avoidance_enabled() const { return avoidance_enabled; }
	// The one it would like; `velocity_computed` answers every physics frame with one that is safe. An agent
	// that has no target, or has finished, would like to stand, whatever it is told.
	void set_velocity(const Vector &p_velocity) { wished_velocity = p_velocity; }
	Vector get_velocity() const { return wished_velocity; }
};

} // namespace godot::navigation
