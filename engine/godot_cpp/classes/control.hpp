/*
 * Gives a canvas item a rectangle inside its parent, and adds to it focus, mouse handling and
 * theme overrides. The anchors, offsets and grow directions describe the rectangle, while position
 * and size hold the result for the present parent size and minimum size. A change on either side
 * therefore has to reach the other: update_layout goes from the description to the result, and the
 * setters for position and size start from the result. Container and ViewportGui are friends,
 * because laying out children and handing out events need the private half.
 */
#pragma once

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/global_constants.hpp>

namespace godot {

class Control : public CanvasItem {
	GDCLASS(Control, CanvasItem)

	friend class Container;
	// Friendship opens private members such as receive and place_among_roots, so renaming those
	// touches that class too.
	friend class ViewportGui;

public:
	// The numbers are Godot's own. They arrive as the plain int of _notification, so they must not
	// collide with those of the base classes.
	enum {
		NOTIFICATION_RESIZED = 40,
		NOTIFICATION_MOUSE_ENTER = 41,
		NOTIFICATION_MOUSE_EXIT = 42,
		NOTIFICATION_FOCUS_ENTER = 43,
		NOTIFICATION_FOCUS_EXIT = 44,
		NOTIFICATION_THEME_CHANGED = 45,
	};

	enum FocusMode : int {
		FOCUS_NONE = 0,
		FOCUS_CLICK = 1,
		FOCUS_ALL = 2,
	};

	// Zero leaves the answer to the controls further up, so a control nobody has set changes
	// nothing for those inside it.
	enum FocusBehaviorRecursive : int {
		FOCUS_BEHAVIOR_INHERITED = 0,
		FOCUS_BEHAVIOR_DISABLED = 1,
		FOCUS_BEHAVIOR_ENABLED = 2,
	};

	enum MouseBehaviorRecursive : int {
		MOUSE_BEHAVIOR_INHERITED = 0,
		MOUSE_BEHAVIOR_DISABLED = 1,
		MOUSE_BEHAVIOR_ENABLED = 2,
	};

	// STOP keeps a mouse event here, PASS lets the parent have it if nobody accepted it, and
	// IGNORE makes the control invisible to the mouse.
	enum MouseFilter : int {
		MOUSE_FILTER_STOP = 0,
		MOUSE_FILTER_PASS = 1,
		MOUSE_FILTER_IGNORE = 2,
	};

	// Says which way a rectangle gives when its minimum size exceeds what the anchors and offsets
	// leave. With 40 pixels left and 100 needed, END adds 60 at the far side, BEGIN 60 at the near
	// side, and BOTH 30 at each.
	enum GrowDirection : int {
		GROW_DIRECTION_BEGIN = 0,
		GROW_DIRECTION_END = 1,
		GROW_DIRECTION_BOTH = 2,
	};

	enum LayoutPreset : int {
		PRESET_TOP_LEFT = 0,
		PRESET_TOP_RIGHT = 1,
		PRESET_BOTTOM_LEFT = 2,
		PRESET_BOTTOM_RIGHT = 3,
		PRESET_CENTER_LEFT = 4,
		PRESET_CENTER_TOP = 5,
		PRESET_CENTER_RIGHT = 6,
		PRESET_CENTER_BOTTOM = 7,
		PRESET_CENTER = 8,
		PRESET_LEFT_WIDE = 9,
		PRESET_TOP_WIDE = 10,
		PRESET_RIGHT_WIDE = 11,
		PRESET_BOTTOM_WIDE = 12,
		PRESET_VCENTER_WIDE = 13,
		PRESET_HCENTER_WIDE = 14,
		PRESET_FULL_RECT = 15,
	};

	// These are bits: SIZE_EXPAND_FILL is 1 | 2 = 3. SIZE_SHRINK_BEGIN is 0, so it can't be tested
	// with a mask; it is what remains when no other bit is set.
	enum SizeFlags : int {
		SIZE_SHRINK_BEGIN = 0,
		SIZE_FILL = 1,
		SIZE_EXPAND = 2,
		SIZE_EXPAND_FILL = 3,
		SIZE_SHRINK_CENTER = 4,
		SIZE_SHRINK_END = 8,
	};

private:
	// By side: a share of the parent's rectangle, and pixels from there.
	real_t anchors[4] = {};
	// In a parent 200 wide, a right anchor of 1 with an offset of -10 puts the right edge at 1 *
	// 200 - 10 = 190.
	real_t offsets[4] = {};
	// Index 0 is horizontal and 1 vertical, as in size_flags.
	GrowDirection grow[2] = { GROW_DIRECTION_END, GROW_DIRECTION_END };
	int32_t layout_mode = 0;
	// What follows from them.
	Vector2 position;
	Vector2 size;
	Vector2 custom_minimum_size;
	BitField<SizeFlags> size_flags[2] = { SIZE_FILL, SIZE_FILL };
	real_t stretch_ratio = 1.0;

	real_t rotation = 0.0;
	Vector2 scale = Vector2(1, 1);
	Vector2 pivot_offset;
	// A share of the size instead of pixels, so (0.5, 0.5) remains the middle when the size
	// changes.
	Vector2 pivot_offset_ratio;

	FocusMode focus_mode = FOCUS_NONE;
	FocusBehaviorRecursive focus_behavior = FOCUS_BEHAVIOR_INHERITED;
	// A new control stops the mouse, so one that merely covers others has to be set to pass or
	// ignore it.
	MouseFilter mouse_filter = MOUSE_FILTER_STOP;
	MouseBehaviorRecursive mouse_behavior = MOUSE_BEHAVIOR_INHERITED;
	bool clip_contents = false;

	// By the name of the property that saves it, such as theme_override_colors/font_color.
	HashMap<StringName, Variant> theme_overrides;
	uint32_t place_among_roots = UINT32_MAX;

	Vector2 get_parent_size() const;
	// With p_keep_offsets the anchors give way to reach the new rectangle, otherwise the offsets
	// do.
	void set_rect(const Vector2 &p_position, const Vector2 &p_size, bool p_keep_offsets);
	void parent_resized();
	// An event meant for this control: everybody who listens, then the class itself.
	void receive(const Ref<InputEvent> &p_event);
	Transform2D get_own_turn() const;
	bool stands_in_control() const;
	// Takes the value alone, so p_keep_offsets stays false. The cast checks no range.
	void set_anchors_preset_bound(int32_t p_preset) { set_anchors_preset(LayoutPreset(p_preset)); }
	int32_t get_anchors_preset_bound() const;
	// Only the editor looks at this one.
	void set_layout_mode(int32_t p_mode) { layout_mode = p_mode; }
	int32_t get_layout_mode() const { return layout_mode; }
	// One argument, as a property setter needs; the rectangle is reached by changing the offsets.
	void set_position_bound(const Vector2 &p_position) { set_position(p_position); }
	void set_global_position_bound(const Vector2 &p_position) { set_global_position(p_position); }
	void set_size_bound(const Vector2 &p_size) { set_size(p_size); }
	// As a scene file sets it: the offsets stand beside it.
	void set_anchor_bound(Side p_side, double p_anchor) { set_anchor(p_side, p_anchor, true, false); }

protected:
	static void _bind_methods();
	void _notification(int p_what);
	// This and the next two belong together: a name accepted here must also be answered by _get
	// and listed by _get_property_list, or it would not be saved with the scene.
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_value) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;

	// Works out the rectangle again.
	void update_layout();
	// Has to be called when `get_minimum_size` answers otherwise than before.
	void update_minimum_size();
	// What the class itself does with an event, after all who listen.
	virtual void gui_input(const Ref<InputEvent> &p_event) {}

public:
	// The rectangle.
	void set_anchors_preset(LayoutPreset p_preset, bool p_keep_offsets = false);
	// By default the edge stays where it is and the offset is changed to suit. That is the
	// opposite of set_anchor_bound, which keeps the offset and lets the edge move.
	void set_anchor(Side p_side, double p_anchor, bool p_keep_offset = false, bool p_push_opposite_anchor = true);
	double get_anchor(Side p_side) const;
	void set_offset(Side p_side, double p_offset);
	// p_offset is the side being asked about, not a distance.
	double get_offset(Side p_offset) const;
	void set_h_grow_direction(GrowDirection p_direction);
	GrowDirection get_h_grow_direction() const { return grow[0]; }
	void set_v_grow_direction(GrowDirection p_direction);
	GrowDirection get_v_grow_direction() const { return grow[1]; }
	void set_position(const Vector2 &p_position, bool p_keep_offsets = false);
	Vector2 get_position() const { return position; }
	void set_global_position(const Vector2 &p_position, bool p_keep_offsets = false);
	Vector2 get_global_position() const;
	void set_size(const Vector2 &p_size, bool p_keep_offsets = false);
	Vector2 get_size() const { return size; }
	Rect2 get_rect() const { return Rect2(position, size); }
	Rect2 get_global_rect() const;
	void set_custom_minimum_size(const Vector2 &p_size);
	Vector2 get_custom_minimum_size() const { return custom_minimum_size; }
	virtual Vector2 get_minimum_size() const { return Vector2(); }
	// Takes the larger of the class's own and the custom minimum for each axis: (80, 20) and (50,
	// 30) give (80, 30).
	Vector2 get_combined_minimum_size() const;
	void set_h_size_flags(BitField<SizeFlags> p_flags);
	BitField<SizeFlags> get_h_size_flags() const { return size_flags[0]; }
	void set_v_size_flags(BitField<SizeFlags> p_flags);
	BitField<SizeFlags> get_v_size_flags() const { return size_flags[1]; }
	void set_stretch_ratio(double p_ratio);
	double get_stretch_ratio() const { return stretch_ratio; }
	// The point is in the control's own coordinates, with rotation and scale already undone. The
	// right and bottom edges don't count: at a width of 100, x = 0 is inside and x = 100 is not.
	bool has_point(const Vector2 &p_point) const { return Rect2(Vector2(), size).has_point(p_point); }

	void set_rotation(double p_radians);
	double get_rotation() const { return rotation; }
	void set_rotation_degrees(double p_degrees);
	double get_rotation_degrees() const;
	void set_scale(const Vector2 &p_scale);
	Vector2 get_scale() const { return scale; }
	void set_pivot_offset(const Vector2 &p_pivot_offset);
	Vector2 get_pivot_offset() const { return pivot_offset; }
	void set_pivot_offset_ratio(const Vector2 &p_ratio);
	Vector2 get_pivot_offset_ratio() const { return pivot_offset_ratio; }
	// Rotation and scale work around the pivot, so position alone doesn't tell where a turned
	// control's corner lies.
	Transform2D get_transform() const override;
	void reparent(Node *p_new_parent, bool p_keep_global_transform = true) override;

	// Focus and mouse.
	void set_focus_mode(FocusMode p_mode);
	// Only the control's own setting; whether it can really take focus is for
	// get_focus_mode_with_override to say.
	FocusMode get_focus_mode() const { return focus_mode; }
	void set_focus_behavior_recursive(FocusBehaviorRecursive p_focus_behavior_recursive);
	FocusBehaviorRecursive get_focus_behavior_recursive() const { return focus_behavior; }
	// Also what a control further up says of all inside it.
	FocusMode get_focus_mode_with_override() const;
	bool has_focus() const;
	void grab_focus(bool p_hide_focus = false);
	void release_focus();
	void set_mouse_filter(MouseFilter p_filter);
	MouseFilter get_mouse_filter() const { return mouse_filter; }
	void set_mouse_behavior_recursive(MouseBehaviorRecursive p_mouse_behavior_recursive);
	MouseBehaviorRecursive get_mouse_behavior_recursive() const { return mouse_behavior; }
	MouseFilter get_mouse_filter_with_override() const;
	void set_clip_contents(bool p_enable) { clip_contents = p_enable; }
	bool is_clipping_contents() const { return clip_contents; }
	void accept_event();

	// Looks.
	void add_theme_color_override(const StringName &p_name, const Color &p_color);
	// p_name is the bare name: separation is kept in theme_overrides as
	// theme_override_constants/separation.
	void add_theme_constant_override(const StringName &p_name, int32_t p_constant);
	void add_theme_font_size_override(const StringName &p_name, int32_t p_font_size);
	int32_t get_font_size() const;

	// The hook for game classes. It is separate from gui_input, so overriding it doesn't replace
	// what the built-in class does with the event.
	virtual void _gui_input(const Ref<InputEvent> &p_event);
	template <typename T, typename B>
	static void register_virtuals() {
		// The base comes first in the chain; without this call the virtuals declared further up
		// would not be bound for T.
		CanvasItem::register_virtuals<T, B>();
		BIND_VIRTUAL_METHOD(T, B, _gui_input);
	}
};

} // namespace godot

// Lets the enums travel through Variant as integers, which bound methods that take or return them
// rely on.
VARIANT_ENUM_CAST(Control::FocusMode);
VARIANT_ENUM_CAST(Control::FocusBehaviorRecursive);
VARIANT_ENUM_CAST(Control::MouseBehaviorRecursive);
VARIANT_ENUM_CAST(Control::MouseFilter);
VARIANT_ENUM_CAST(Control::GrowDirection);
VARIANT_ENUM_CAST(Control::LayoutPreset);
VARIANT_BITFIELD_CAST(Control::SizeFlags);
