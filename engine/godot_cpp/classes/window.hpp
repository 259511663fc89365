/*
 * A viewport with a title, size, position and mode, which fits the game's content to its own size.
 * The size and the content scale settings go in, and update_stretch derives the visible area and
 * the stretch that the overridden viewport getters hand out. The desktop's side arrives through
 * receive_focus and receive_close_request.
 */
#pragma once

#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/variant/vector2i.hpp>

namespace godot {

class Window : public Viewport {
	GDCLASS(Window, Viewport)

public:
	enum Flags : int {
		FLAG_RESIZE_DISABLED = 0,
		FLAG_BORDERLESS = 1,
		FLAG_ALWAYS_ON_TOP = 2,
		// Not a flag but their number, which sizes the flags array. New flags go before it.
		FLAG_MAX = 3,
	};

	enum Mode : int {
		MODE_WINDOWED = 0,
		MODE_MINIMIZED = 1,
		MODE_MAXIMIZED = 2,
		MODE_FULLSCREEN = 3,
		MODE_EXCLUSIVE_FULLSCREEN = 4,
	};

	enum ContentScaleMode : int {
		CONTENT_SCALE_MODE_DISABLED = 0,
		CONTENT_SCALE_MODE_CANVAS_ITEMS = 1,
		CONTENT_SCALE_MODE_VIEWPORT = 2,
	};

	// IGNORE scales each axis by itself and KEEP leaves bars. KEEP_WIDTH can show more height,
	// KEEP_HEIGHT more width, and EXPAND either.
	enum ContentScaleAspect : int {
		CONTENT_SCALE_ASPECT_IGNORE = 0,
		CONTENT_SCALE_ASPECT_KEEP = 1,
		CONTENT_SCALE_ASPECT_KEEP_WIDTH = 2,
		CONTENT_SCALE_ASPECT_KEEP_HEIGHT = 3,
		CONTENT_SCALE_ASPECT_EXPAND = 4,
	};

private:
	String title;
	Vector2i size = Vector2i(100, 100);
	Vector2i position;
	// Where it goes back to from the whole screen.
	Vector2i windowed_size;
	Vector2i windowed_position;
	Mode mode = MODE_WINDOWED;
	bool visible = true;
	bool focused = false;
	bool flags[FLAG_MAX] = {};

	Vector2i content_scale_size;
	ContentScaleMode content_scale_mode = CONTENT_SCALE_MODE_DISABLED;
	ContentScaleAspect content_scale_aspect = CONTENT_SCALE_ASPECT_IGNORE;
	float content_scale_factor = 1.0;
	// What follows from them.
	Vector2 visible_size = Vector2(100, 100);
	// From the game's pixels to the window's. With a content size of 320 by 180 kept in a window
	// of 1280 by 720, canvas items mode and a factor of 1, it scales by 4, so (10, 10) lands on
	// (40, 40).
	Transform2D stretch;

	// Both results are stored and not worked out on reading, so they go stale unless this runs
	// after a change of size or content scale.
	void update_stretch();
	// Goes by the tree alone: a window not yet added to a parent counts as the main one too.
	bool is_main_window() const { return !get_parent(); }

protected:
	static void _bind_methods();

public:
	void set_title(const String &p_title) { title = p_title; }
	String get_title() const { return title; }
	void set_size(const Vector2i &p_size);
	Vector2i get_size() const { return size; }
	// Only stored, as the stretch does not depend on where the window stands.
	void set_position(const Vector2i &p_position) { position = p_position; }
	Vector2i get_position() const { return position; }
	void move_to_center();
	void set_mode(Mode p_mode);
	Mode get_mode() const { return mode; }
	void set_flag(Flags p_flag, bool p_enabled);
	bool get_flag(Flags p_flag) const;

	void set_visible(bool p_visible);
	bool is_visible() const { return visible; }
	void show() { set_visible(true); }
	void hide() { set_visible(false); }
	void popup_centered_ratio(double p_ratio = 0.8);
	bool has_focus() const { return focused; }

	void set_content_scale_size(const Vector2i &p_size);
	Vector2i get_content_scale_size() const { return content_scale_size; }
	void set_content_scale_mode(ContentScaleMode p_mode);
	ContentScaleMode get_content_scale_mode() const { return content_scale_mode; }
	void set_content_scale_aspect(ContentScaleAspect p_aspect);
	ContentScaleAspect get_content_scale_aspect() const { return content_scale_aspect; }
	// Takes a double but keeps a float, so 1.1 does not come back as exactly the same double.
	void set_content_scale_factor(double p_factor);
	float get_content_scale_factor() const { return content_scale_factor; }
	// Starts at the origin whatever the window's position, since it is in the game's pixels.
	Rect2 get_visible_rect() const override { return Rect2(Vector2(), visible_size); }
	Transform2D get_final_transform() const override { return stretch; }

	// Size, stretching and worlds as the project says.
	void set_up_as_main_window();
	// What the desktop does to a window.
	void receive_focus(bool p_focused);
	// Virtual, so a subclass can answer the request in its own way.
	virtual void receive_close_request();
};

} // namespace godot

VARIANT_ENUM_CAST(Window::Flags);
VARIANT_ENUM_CAST(Window::Mode);
VARIANT_ENUM_CAST(Window::ContentScaleMode);
VARIANT_ENUM_CAST(Window::ContentScaleAspect);
