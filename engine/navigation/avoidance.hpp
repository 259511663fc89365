#pragma once

#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/vector2.hpp>

#include <vector>

namespace godot::navigation {

// Somebody who walks and gives way to others: each does half of what keeps two apart. After "Reciprocal n-Body
// Collision Avoidance" by van den Berg, Guy, Lin and Manocha.
class Mover {
public:
	// On the ground; heights tell who walks on another floor.
	Vector2 place;
	float floor = 0.0;
	float height = 1.0;
	Vector2 velocity;
	Vector2 wish;

	float radius;
	float neighbor_distance;
	float max_speed;
	// How far ahead it looks, in seconds.
	float time_horizon = 1.0;
	int32_t max_neighbors = 10;

	// Says where it is. False while it takes no part.
	virtual bool note_place() = 0;
	// Whoever hears it may free anybody.
	virtual void tell_velocity() = 0;
	virtual ObjectID get_id() const = 0;

	Vector2 find_safe_velocity(const std::vector<Mover *> &p_all, float p_delta) const;

protected:
	~Mover() = default;
};

// All of them at once, so that nobody sees another's answer.
void avoid_each_other(const std::vector<Mover *> &p_all, float p_delta);

} // namespace godot::navigation
