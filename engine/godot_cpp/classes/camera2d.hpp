/*
 * Works out which part of a 2D canvas is seen, from the node's place, zoom, offset, anchor and
 * limits. The process callback chooses between following in physics frames and in idle frames.
 */
#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/classes/node2d.hpp>

namespace godot {

class Camera2D : public Node2D {
	GDCLASS(Camera2D, Node2D)

public:
	enum Camera2DProcessCallback : int {
		CAMERA2D_PROCESS_PHYSICS = 0,
		CAMERA2D_PROCESS_IDLE = 1,
	};

	enum AnchorMode : int {
		ANCHOR_MODE_FIXED_TOP_LEFT = 0,
		ANCHOR_MODE_DRAG_CENTER = 1,
	};

private:
	// A larger zoom shows less: at (2, 2) a viewport of 1000 by 600 shows 500 by 300 canvas units.
	Vector2 zoom = Vector2(1, 1);
	Vector2 offset;
	Vector2 screen_center;
	// Indexed by Side, in the order left, top, right, bottom. The defaults lie so far out that
	// they hardly ever bind.
	int32_t limits[4] = { -10000000, -10000000, 10000000, 10000000 };
	AnchorMode anchor_mode = ANCHOR_MODE_DRAG_CENTER;
	Camera2DProcessCallback process_callback = CAMERA2D_PROCESS_IDLE;
	bool enabled = true;
	// While this is true, turning the node does not turn the view.
	bool ignore_rotation = true;

	Rect2 get_seen_rect() const;
	void update_processing();
	void step_back();

protected:
	static void _bind_methods();
	void _notification(int p_what);

public:
	void set_zoom(const Vector2 &p_zoom);
	Vector2 get_zoom() const { return zoom; }
	void set_offset(const Vector2 &p_offset);
	Vector2 get_offset() const { return offset; }
	// p_margin picks the entry of limits, so it has to be one of the four sides.
	void set_limit(Side p_margin, int32_t p_limit);
	int32_t get_limit(Side p_margin) const;
	void set_anchor_mode(AnchorMode p_anchor_mode);
	AnchorMode get_anchor_mode() const { return anchor_mode; }
	void set_process_callback(Camera2DProcessCallback p_mode);
	Camera2DProcessCallback get_process_callback() const { return process_callback; }
	void set_ignore_rotation(bool p_ignore);
	bool is_ignoring_rotation() const { return ignore_rotation; }
	void set_enabled(bool p_enabled);
	bool is_enabled() const { return enabled; }
	void make_current();
	bool is_current() const;
	// The middle of what is seen, limits and offset counted. A move only shows when the canvas has followed it.
	Vector2 get_screen_center_position() const { return screen_center; }
	void force_update_scroll();
};

} // namespace godot

VARIANT_ENUM_CAST(Camera2D::Camera2DProcessCallback);
VARIANT_ENUM_CAST(Camera2D::AnchorMode);
