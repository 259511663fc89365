#pragma once

#include <physics/motion.hpp>

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/rid.hpp>

#include <vector>

namespace godot::physics {

// A body that goes where it is told to, and slides along what it meets.
template <class D> class CharacterBody : public D::PhysicsBody {
	using Vector = typename D::Vector;
	using KinematicCollision = typename D::KinematicCollision;

public:
	enum MotionMode {
		MOTION_MODE_GROUNDED = 0,
		MOTION_MODE_FLOATING = 1,
	};

	enum PlatformOnLeave {
		PLATFORM_ON_LEAVE_ADD_VELOCITY = 0,
		PLATFORM_ON_LEAVE_ADD_UPWARD_VELOCITY = 1,
		PLATFORM_ON_LEAVE_DO_NOTHING = 2,
	};

private:
	MotionMode motion_mode = MOTION_MODE_GROUNDED;
	PlatformOnLeave platform_on_leave = PLATFORM_ON_LEAVE_ADD_VELOCITY;
	bool floor_constant_speed = false;
	bool floor_stop_on_slope = true;
	bool floor_block_on_wall = true;
	bool slide_on_ceiling = true;
	int32_t max_slides = D::DIMENSIONS == 2 ? 4 : 6;
	uint32_t platform_floor_layers = UINT32_MAX;
	uint32_t platform_wall_layers = 0;
	float safe_margin = D::SAFE_MARGIN;
	float floor_max_angle = 0.785398163f;
	float floor_snap_length = D::DIMENSIONS == 2 ? 1.0f : 0.1f;
	float wall_min_slide_angle = 0.261799388f;
	Vector up_direction = D::up();
	Vector velocity;

	// What the last move left behind.
	bool on_floor = false;
	bool on_wall = false;
	bool on_ceiling = false;
	Vector floor_normal;
	Vector wall_normal;
	Vector last_motion;
	Vector position_delta;
	Vector real_velocity;
	Vector platform_velocity;
	RID platform;
	uint32_t platform_layer = 0;
	std::vector<Motion<D>> collisions;
	std::vector<Ref<KinematicCollision>> handed_out;

protected:
	template <class T> static void bind();

	CharacterBody();
	~CharacterBody() override;

public:
	bool move_and_slide();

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
	void set_floor_constant_speed_enabled(bool p_enabled) { floor_constant_speed = p_enabled; }
	bool is_floor_constant_speed_enabled() const { return floor_constant_speed; }
	void set_floor_block_on_wall_enabled(bool p_enabled) { floor_block_on_wall = p_enabled; }
	bool is_floor_block_on_wall_enabled() const { return floor_block_on_wall; }
	void set_floor_max_angle(float p_radians) { floor_max_angle = p_radians; }
	float get_floor_max_angle() const { return floor_max_angle; }
	void set_floor_snap_length(float p_floor_snap_length);
	float get_floor_snap_length() const { return floor_snap_length; }

	void set_platform_on_leave(PlatformOnLeave p_on_leave) { platform_on_leave = p_on_leave; }
	PlatformOnLeave get_platform_on_leave() const { return platform_on_leave; }
	void set_platform_floor_layers(uint32_t p_layers) { platform_floor_layers = p_layers; }
	uint32_t get_platform_floor_layers() const { return platform_floor_layers; }
	void set_platform_wall_layers(uint32_t p_layers) { platform_wall_layers = p_layers; }
	uint32_t get_platform_wall_layers() const { return platform_wall_layers; }

	bool is_on_floor() const { return on_floor; }
	bool is_on_floor_only() const { return on_floor && !on_wall && !on_ceiling; }
	bool is_on_wall() const { return on_wall; }
	bool is_on_wall_only() const { return on_wall && !on_floor && !on_ceiling; }
	bool is_on_ceiling() const { return on_ceiling; }
	bool is_on_ceiling_only() const { return on_ceiling && !on_floor && !on_wall; }
	const Vector &get_floor_normal() const { return floor_normal; }
	const Vector &get_wall_normal() const { return wall_normal; }
	const Vector &get_last_motion() const { return last_motion; }
	const Vector &get_position_delta() const { return position_delta; }
	const Vector &get_real_velocity() const { return real_velocity; }
	const Vector &get_platform_velocity() const { return platform_velocity; }

	int32_t get_slide_collision_count() const;
	Ref<KinematicCollision> get_slide_collision(int32_t p_slide_idx);
	Ref<KinematicCollision> get_last_slide_collision();
};

} // namespace godot::physics
