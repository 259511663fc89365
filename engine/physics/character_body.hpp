/*
 * Holds the settings of a character and what its last move left behind. A script sets the
 * velocity, calls move_and_slide once a frame, and then reads the results through the plain
 * getters. The private methods share their state through the fields, above all here, the three
 * flags and the floor's normal, so they make sense only within a running move. D picks the base
 * class and the defaults that depend on the dimension.
 */
#pragma once

#include <physics/motion.hpp>

#include <godot_cpp/classes/ref.hpp>

#include <vector>

namespace godot::physics {

// A body that goes where it is told to, and slides along what it meets.
template <class D>
class CharacterBody : public D::PhysicsBody {
	using Vector = typename D::Vector;
	using KinematicCollision = typename D::KinematicCollision;

public:
	// Grounded sorts hits into floor, wall and ceiling by up_direction. Floating calls them all
	// walls and uses neither snapping nor the floor settings.
	enum MotionMode : int {
		MOTION_MODE_GROUNDED = 0,
		MOTION_MODE_FLOATING = 1,
	};

private:
	MotionMode motion_mode = MOTION_MODE_GROUNDED;
	bool floor_stop_on_slope = true;
	bool floor_block_on_wall = true;
	bool slide_on_ceiling = true;
	// The most motions one move may try after the carrying one.
	int32_t max_slides = D::DIMENSIONS == 2 ? 4 : 6;
	float safe_margin = D::SAFE_MARGIN;
	// In radians, 45 degrees. Steeper ground counts as wall.
	float floor_max_angle = 0.785398163f;
	float floor_snap_length = D::DIMENSIONS == 2 ? 1.0f : 0.1f;
	// In radians, 15 degrees off the straight way into a wall.
	float wall_min_slide_angle = 0.261799388f;
	Vector up_direction = D::up();
	Vector velocity;

	// What the last move left behind.
	bool on_floor = false;
	// Several flags can be true after one move, since they gather up over its rounds.
	bool on_wall = false;
	bool on_ceiling = false;
	Vector floor_normal;
	Vector wall_normal;
	Vector real_velocity;
	// The velocity reported by the hit it landed on. What carries the body is asked for anew at
	// the next move.
	Vector platform_velocity;
	// Kept as an RID and not as a pointer, since the floor may be gone by the next move.
	RID platform;
	// Where the move has come to. The node follows once it is over.
	typename D::Transform here;
	std::vector<Motion<D>> collisions;
	// Handed out objects, by the same index as collisions. It isn't shortened by a new move, so it
	// can be the longer of the two.
	std::vector<Ref<KinematicCollision>> told_collisions;

	// What a single motion met, as opposed to the flags above, which cover the whole move.
	struct Surfaces {
		bool floor = false;
		bool wall = false;
		bool ceiling = false;
	};

	Motion<D> go(const Vector &p_motion, bool p_keeps_course, const RID &p_ignored = RID());
	bool is_floor(const Hit<D> &p_hit) const;
	Surfaces look_at_hits(const Motion<D> &p_motion);
	void land_on(const Hit<D> &p_hit);
	Vector get_carrying_velocity();
	void slide_on_ground(double p_delta, bool p_was_on_floor);
	void slide_freely(double p_delta);
	void snap_to_floor();

protected:
	CharacterBody();
	~CharacterBody() override;

	template <class T>
	static void bind();

public:
	// Returns whether anything was hit, be it while carried or while sliding.
	bool move_and_slide();

	// In units per second. The move multiplies it by the frame's time itself, and writes back what
	// is left of it.
	void set_velocity(const Vector &p_velocity) { velocity = p_velocity; }
	Vector get_velocity() const { return velocity; }
	void set_motion_mode(MotionMode p_mode) { motion_mode = p_mode; }
	MotionMode get_motion_mode() const { return motion_mode; }
	void set_up_direction(const Vector &p_up_direction);
	const Vector &get_up_direction() const { return up_direction; }
	void set_safe_margin(float p_margin) { safe_margin = p_margin; }
	float get_safe_margin() const { return safe_margin; }
	void set_max_slides(int32_t p_max_slides);
	int32_t get_max_slides() const { return max_slides; }
	void set_slide_on_ceiling_enabled(bool p_enabled) { slide_on_ceiling = p_enabled; }
	bool is_slide_on_ceiling_enabled() const { return slide_on_ceiling; }
	void set_wall_min_slide_angle(float p_radians) { wall_min_slide_angle = p_radians; }
	float get_wall_min_slide_angle() const { return wall_min_slide_angle; }

	void set_floor_stop_on_slope_enabled(bool p_enabled) { floor_stop_on_slope = p_enabled; }
	bool is_floor_stop_on_slope_enabled() const { return floor_stop_on_slope; }
	void set_floor_block_on_wall_enabled(bool p_enabled) { floor_block_on_wall = p_enabled; }
	bool is_floor_block_on_wall_enabled() const { return floor_block_on_wall; }
	void set_floor_max_angle(float p_radians) { floor_max_angle = p_radians; }
	float get_floor_max_angle() const { return floor_max_angle; }
	void set_floor_snap_length(float p_floor_snap_length);
	float get_floor_snap_length() const { return floor_snap_length; }

	bool is_on_floor() const { return on_floor; }
	bool is_on_wall() const { return on_wall; }
	bool is_on_ceiling() const { return on_ceiling; }
	const Vector &get_floor_normal() const { return floor_normal; }
	const Vector &get_wall_normal() const { return wall_normal; }
	const Vector &get_real_velocity() const { return real_velocity; }
	const Vector &get_platform_velocity() const { return platform_velocity; }

	int32_t get_slide_collision_count() const { return int32_t(collisions.size()); }
	Ref<KinematicCollision> get_slide_collision(int32_t p_slide_idx);
	Ref<KinematicCollision> get_last_slide_collision();
};

} // namespace godot::physics
