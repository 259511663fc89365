/*
 * Works out where a control lies from its anchors, offsets and smallest size, and keeps its focus,
 * mouse and look settings. Setters for anchors, offsets and growth end in update_layout, which
 * stores position and size and, when the size changed, notifies the control so that its child
 * controls follow. Children of a Container are left to their parent's deferred sort instead. Input
 * comes in through receive, which offers an event to the signal, the script and the built-in
 * handler in turn. Theme overrides sit in one map under their full property names.
 */
#include <godot_cpp/classes/control.hpp>

#include <gui/viewport_gui.hpp>

#include <godot_cpp/classes/container.hpp>
#include <godot_cpp/classes/input_event.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <algorithm>

namespace godot {

// Does nothing by itself; receive calls it when call_script finds no handler to run.
void Control::_gui_input(const Ref<InputEvent> &p_event) {}

void Control::_notification(int p_what) {
	switch (p_what) {
		case NOTIFICATION_ENTER_CANVAS:
			// Only a control with no control above it follows the viewport's size. The others hear
			// of a change through their parent's NOTIFICATION_RESIZED.
			if (!stands_in_control()) {
				get_viewport()->get_gui().add_root(this);
				get_viewport()->connect("size_changed", callable_mp(this, &Control::parent_resized));
			}
			// The room may be known only now: outside the tree, a control without a canvas parent
			// reckons with a room of zero.
			update_layout();
			break;

		case NOTIFICATION_EXIT_CANVAS: {
			const Callable resized = callable_mp(this, &Control::parent_resized);
			// The connection itself is asked about, since only root controls made one and
			// disconnecting a missing one raises an error.
			if (get_viewport()->is_connected("size_changed", resized)) {
				get_viewport()->disconnect("size_changed", resized);
			}
			get_viewport()->get_gui().control_left(this);
		} break;

		case NOTIFICATION_VISIBILITY_CHANGED:
			// A control hidden by an ancestor counts as hidden too. The tree is checked first
			// because release_focus reports an error outside it.
			if (is_inside_tree() && !is_visible_in_tree()) {
				release_focus();
			}
			// Hidden children are left out of get_laid_out, so showing or hiding one can move its
			// siblings.
			if (Container *container = Object::cast_to<Container>(get_parent())) {
				container->queue_sort();
			}
			break;

		case NOTIFICATION_RESIZED:
			emit_signal(SNAME("resized"));
			// Reaches direct children only. A child whose own size changes sends the same
			// notification, so the change travels down until sizes stay as they are.
			each_child([](Node *child) {
				if (Control *control = Object::cast_to<Control>(child)) {
					control->parent_resized();
				}
			});
			break;

		case NOTIFICATION_MOUSE_ENTER:
			emit_signal(SNAME("mouse_entered"));
			break;
		case NOTIFICATION_MOUSE_EXIT:
			emit_signal(SNAME("mouse_exited"));
			break;
		case NOTIFICATION_FOCUS_ENTER:
			emit_signal(SNAME("focus_entered"));
			break;
		case NOTIFICATION_FOCUS_EXIT:
			emit_signal(SNAME("focus_exited"));
			break;
	}
}

bool Control::stands_in_control() const {
	// Walks past canvas items that aren't controls, so a control under a plain 2D node under
	// another control still counts as standing in one.
	for (const CanvasItem *above = get_parent_item(); above; above = above->get_parent_item()) {
		if (Object::cast_to<Control>(above)) {
			return true;
		}
	}
	return false;
}

// The rectangle: anchors and offsets say where the sides lie, the smallest size has the last word.

Vector2 Control::get_parent_size() const {
	if (const CanvasItem *above = get_parent_item()) {
		// A node that only has a place offers no room.
		const Control *control = Object::cast_to<Control>(above);
		return control ? control->size : Vector2();
	}
	// With a room of zero the anchors have no effect, and the offsets alone give the place.
	return is_inside_tree() ? get_viewport()->get_visible_rect().size : Vector2();
}

void Control::parent_resized() {
	// A container's child would otherwise be laid out twice, here and again when the container
	// sorts.
	if (!Object::cast_to<Container>(get_parent())) {
		update_layout();
	}
}

void Control::update_layout() {
	const Vector2 room = get_parent_size();
	const Vector2 least = get_combined_minimum_size();
	Vector2 corner;
	Vector2 extent;
	for (int axis = 0; axis < 2; axis++) {
		// Take a room 200 wide, anchors 0.5 and 0.5, and offsets -20 and 20: the corner lies at 80
		// and the extent is 40.
		corner[axis] = anchors[axis] * room[axis] + offsets[axis];
		extent[axis] = anchors[axis + 2] * room[axis] + offsets[axis + 2] - corner[axis];
		const real_t missing = least[axis] - extent[axis];
		// If the smallest width in that example is 60, 20 is missing. The corner goes to 60 when
		// growing towards the beginning, to 70 when growing both ways, and stays at 80 otherwise.
		// Anchors and offsets aren't touched, so the control shrinks back once the smallest size
		// allows it.
		if (missing > 0) {
			extent[axis] = least[axis];
			corner[axis] -= grow[axis] == GROW_DIRECTION_BEGIN ? missing
					: grow[axis] == GROW_DIRECTION_BOTH		   ? missing / 2
															   : 0;
		}
	}
	// Compared before the new values are stored. A layout that changes nothing sends nothing,
	// which is what ends the passing down from parent to child.
	const bool moved = corner != position;
	const bool resized = extent != size;
	position = corner;
	size = extent;
	if (moved || resized) {
		// A new size alone can change the transform too, since the pivot may depend on the size.
		transform_changed();
		emit_signal(SNAME("item_rect_changed"));
	}
	// Comes after both fields are stored, because the children read size as their room. A mere
	// move doesn't concern them: their places are relative to this control.
	if (resized) {
		notification(NOTIFICATION_RESIZED);
	}
}

// Either the offsets or the anchors are made to fit the rectangle.
void Control::set_rect(const Vector2 &p_position, const Vector2 &p_size, bool p_keep_offsets) {
	const Vector2 room = get_parent_size();
	const Vector2 ends[2] = { p_position, p_position + p_size };
	// Sides run left, top, right, bottom. Half the index picks the start or end corner and its
	// remainder the axis, so side 2 is the x of the end.
	for (int side = 0; side < 4; side++) {
		const real_t edge = ends[side / 2][side % 2];
		const real_t length = room[side % 2];
		if (!p_keep_offsets) {
			// An edge at 150 with an anchor of 0.5 in a room of 200 gives an offset of 50.
			offsets[side] = edge - anchors[side] * length;
		} else if (length != 0) {
			// The reverse of the case above: edge 150 less offset 50, over 200, gives 0.5. Without
			// room there is nothing to divide by, so the anchor stays and the control may not
			// reach the rectangle asked for.
			anchors[side] = (edge - offsets[side]) / length;
		}
	}
	// Reads back the rectangle from what was just stored, and may still enlarge it to the smallest
	// size.
	update_layout();
}

void Control::set_position(const Vector2 &p_position, bool p_keep_offsets) {
	set_rect(p_position, size, p_keep_offsets);
}

void Control::set_size(const Vector2 &p_size, bool p_keep_offsets) {
	const Vector2 least = get_combined_minimum_size();
	// Raised before the offsets are stored, so that update_layout finds nothing missing. Otherwise
	// a width of 10 with a smallest width of 30 would shift a control that grows towards the
	// beginning 20 to the left.
	set_rect(position, Vector2(MAX(p_size.x, least.x), MAX(p_size.y, least.y)), p_keep_offsets);
}

void Control::set_global_position(const Vector2 &p_position, bool p_keep_offsets) {
	const CanvasItem *above = get_parent_item();
	// Brings the point into the parent's coordinates, in which position is measured.
	const Vector2 corner = above ? above->get_global_transform().affine_inverse().xform(p_position) : p_position;
	// Turning and scaling about the pivot move the origin away from position. get_transform adds
	// that shift, so it is taken off here for the origin to land on the wanted point.
	set_position(corner - get_own_turn().get_origin(), p_keep_offsets);
}

Vector2 Control::get_global_position() const {
	return get_global_transform().get_origin();
}

Rect2 Control::get_global_rect() const {
	const Transform2D place = get_global_transform();
	// The origin is where the top left corner lands after turning. A Rect2 holds no rotation, so
	// for a turned control this isn't the box around its four corners.
	return Rect2(place.get_origin(), place.get_scale() * size);
}

void Control::set_anchor(Side p_side, double p_anchor, bool p_keep_offset, bool p_push_opposite_anchor) {
	ERR_FAIL_INDEX(p_side, 4);
	const real_t length = get_parent_size()[p_side % 2];
	// The edge has to be worked out before the anchor changes. It comes from anchor and offset,
	// not from position and size, which may have been enlarged to the smallest size.
	const real_t edge = anchors[p_side] * length + offsets[p_side];
	anchors[p_side] = p_anchor;
	if (!p_keep_offset) {
		// Keeps the edge in place: in a room of 200, an anchor going from 0 to 1 turns an offset
		// of 10 into -190.
		offsets[p_side] = edge - anchors[p_side] * length;
	}
	// Left pairs with right (0 and 2), top with bottom (1 and 3).
	const int opposite = (p_side + 2) % 4;
	const bool crossed = p_side < 2 ? anchors[p_side] > anchors[opposite] : anchors[p_side] < anchors[opposite];
	// A left anchor set to 0.8 takes a right anchor at 0.5 along to 0.8. The pushed side keeps its
	// offset, so its edge moves. Without pushing, the anchors stay crossed.
	if (crossed && p_push_opposite_anchor) {
		anchors[opposite] = anchors[p_side];
	}
	update_layout();
}

double Control::get_anchor(Side p_side) const {
	// A side out of range reports an error and reads as 0.
	ERR_FAIL_INDEX_V(p_side, 4, 0);
	return anchors[p_side];
}

void Control::set_offset(Side p_side, double p_offset) {
	ERR_FAIL_INDEX(p_side, 4);
	offsets[p_side] = p_offset;
	update_layout();
}

double Control::get_offset(Side p_offset) const {
	ERR_FAIL_INDEX_V(p_offset, 4, 0);
	return offsets[p_offset];
}

// Left, top, right and bottom, by preset.
static const real_t preset_anchors[16][4] = { { 0, 0, 0, 0 }, { 1, 0, 1, 0 }, { 0, 1, 0, 1 }, { 1, 1, 1, 1 },
	{ 0, 0.5, 0, 0.5 }, { 0.5, 0, 0.5, 0 }, { 1, 0.5, 1, 0.5 }, { 0.5, 1, 0.5, 1 }, { 0.5, 0.5, 0.5, 0.5 },
	{ 0, 0, 0, 1 }, { 0, 0, 1, 0 }, { 1, 0, 1, 1 }, { 0, 1, 1, 1 }, { 0.5, 0, 0.5, 1 }, { 0, 0.5, 1, 0.5 },
	{ 0, 0, 1, 1 } };

void Control::set_anchors_preset(LayoutPreset p_preset, bool p_keep_offsets) {
	ERR_FAIL_INDEX(int(p_preset), 16);
	const Vector2 was_at = position;
	const Vector2 was_large = size;
	std::copy_n(preset_anchors[p_preset], 4, anchors);
	// Kept offsets let the control move with its new anchors. Otherwise the offsets are refitted
	// to the old rectangle: a 50 by 50 control at 10, 10 in a room of 200 by 200 gets 10, 10,
	// -140, -140 with all sides anchored to the full room.
	if (p_keep_offsets) {
		update_layout();
	} else {
		set_rect(was_at, was_large, false);
	}
}

int32_t Control::get_anchors_preset_bound() const {
	for (int preset = 0; preset < 16; preset++) {
		// Comparing exactly works because 0, 0.5 and 1 have exact floating-point values. Anchors
		// changed by hand to anything outside the table give -1.
		if (std::equal(anchors, anchors + 4, preset_anchors[preset])) {
			return preset;
		}
	}
	return -1;
}

void Control::set_h_grow_direction(GrowDirection p_direction) {
	grow[0] = p_direction;
	update_layout();
}

void Control::set_v_grow_direction(GrowDirection p_direction) {
	grow[1] = p_direction;
	update_layout();
}

void Control::set_custom_minimum_size(const Vector2 &p_size) {
	custom_minimum_size = p_size;
	update_minimum_size();
}

Vector2 Control::get_combined_minimum_size() const {
	const Vector2 own = get_minimum_size();
	// Each axis is decided on its own: 30 by 10 from the control and 20 by 40 from the user make
	// 30 by 40. The custom size can raise the control's own smallest size, never lower it.
	return Vector2(MAX(own.x, custom_minimum_size.x), MAX(own.y, custom_minimum_size.y));
}

void Control::update_minimum_size() {
	emit_signal(SNAME("minimum_size_changed"));
	// The news climbs through nested containers, since an outer one may need more room for an
	// inner one. Each is queued on the way; the outermost, which has no container above it,
	// applies its own new size in sort.
	if (Container *container = Object::cast_to<Container>(get_parent())) {
		container->update_minimum_size();
		container->queue_sort();
	} else if (Container *self = is_inside_tree() ? Object::cast_to<Container>(this) : nullptr) {
		// It grows when it sorts its children, not before.
		self->queue_sort();
	} else {
		// Reached by a plain control outside any container, and by a container not yet in the
		// tree, where queue_sort would do nothing.
		update_layout();
	}
}

void Control::set_h_size_flags(BitField<SizeFlags> p_flags) {
	size_flags[0] = p_flags;
	// No layout is done here. Container::child_added connects this signal to queue_sort, so a
	// parent container sorts again, and without one the flags have no effect on the rectangle.
	emit_signal(SNAME("size_flags_changed"));
}

void Control::set_v_size_flags(BitField<SizeFlags> p_flags) {
	size_flags[1] = p_flags;
	emit_signal(SNAME("size_flags_changed"));
}

void Control::set_stretch_ratio(double p_ratio) {
	stretch_ratio = p_ratio;
	// Shares the signal of the size flags, because a parent container must sort again for this as
	// well.
	emit_signal(SNAME("size_flags_changed"));
}

// Turning and scaling about the pivot.

Transform2D Control::get_own_turn() const {
	// The ratio follows the size, so 0.5, 0.5 keeps the pivot in the middle as the control is
	// resized.
	const Vector2 pivot = pivot_offset + pivot_offset_ratio * size;
	Transform2D turn(rotation, scale, 0, Vector2());
	// Chosen so that the pivot maps to itself. With a scale of 2 and a pivot at 10, 10 the origin
	// becomes -10, -10, and the pivot comes out at 20 - 10 = 10 again.
	turn.set_origin(pivot - turn.basis_xform(pivot));
	return turn;
}

Transform2D Control::get_transform() const {
	Transform2D place = get_own_turn();
	// Added after the turn, so position itself is neither rotated nor scaled by the control's own
	// values.
	place.set_origin(place.get_origin() + position);
	return place;
}

void Control::set_rotation(double p_radians) {
	rotation = p_radians;
	transform_changed();
}

void Control::set_rotation_degrees(double p_degrees) {
	set_rotation(Math::deg_to_rad(p_degrees));
}

double Control::get_rotation_degrees() const {
	return Math::rad_to_deg(rotation);
}

void Control::set_scale(const Vector2 &p_scale) {
	scale = p_scale;
	// A scale of nothing can't be turned back into a place.
	for (int axis = 0; axis < 2; axis++) {
		// Checked per axis, as a zero on either one is enough to leave the transform without the
		// inverse that set_global_position needs from a parent.
		if (scale[axis] == 0) {
			scale[axis] = CMP_EPSILON;
		}
	}
	transform_changed();
}

void Control::set_pivot_offset(const Vector2 &p_pivot_offset) {
	pivot_offset = p_pivot_offset;
	transform_changed();
}

void Control::set_pivot_offset_ratio(const Vector2 &p_ratio) {
	pivot_offset_ratio = p_ratio;
	transform_changed();
}

void Control::reparent(Node *p_new_parent, bool p_keep_global_transform) {
	// Taken while the control still has its old parent. Afterwards the same position would mean
	// another place on the screen.
	const Vector2 was = get_global_position();
	Node::reparent(p_new_parent, p_keep_global_transform);
	if (p_keep_global_transform) {
		// Refits the offsets to the new parent's room. This restores the place of the origin, not
		// rotation or scale.
		set_global_position(was);
	}
}

// Focus and mouse.

void Control::set_focus_mode(FocusMode p_mode) {
	ERR_FAIL_INDEX(int(p_mode), 3);
	focus_mode = p_mode;
	// A focused control that no longer accepts focus has to give it up at once.
	if (is_inside_tree() && p_mode == FOCUS_NONE) {
		release_focus();
	}
}

void Control::set_focus_behavior_recursive(FocusBehaviorRecursive p_focus_behavior_recursive) {
	focus_behavior = p_focus_behavior_recursive;
	const Control *focused = is_inside_tree() ? get_viewport()->gui_get_focus_owner() : nullptr;
	// The setting reaches controls below this one, so the check is made on whichever control holds
	// the focus. If that control is unaffected, it keeps it.
	if (focused && focused->get_focus_mode_with_override() == FOCUS_NONE) {
		get_viewport()->gui_release_focus();
	}
}

Control::FocusMode Control::get_focus_mode_with_override() const {
	const Control *decides = this;
	// The nearest control with a setting of its own decides: under a disabled grandparent, an
	// enabled parent still leaves the child its own mode. The climb ends at the first parent that
	// isn't a control.
	while (decides && decides->focus_behavior == FOCUS_BEHAVIOR_INHERITED) {
		decides = Object::cast_to<Control>(decides->get_parent());
	}
	// Enabled only lifts a block from further up. A control whose own mode is FOCUS_NONE still
	// gets no focus.
	return decides && decides->focus_behavior == FOCUS_BEHAVIOR_DISABLED ? FOCUS_NONE : focus_mode;
}

bool Control::has_focus() const {
	return is_inside_tree() && get_viewport()->gui_get_focus_owner() == this;
}

void Control::grab_focus(bool p_hide_focus) {
	ERR_FAIL_COND(!is_inside_tree());
	// A refusal leaves the focus with its present owner.
	if (get_focus_mode_with_override() == FOCUS_NONE) {
		WARN_PRINT("This control can't grab focus. Use set_focus_mode() and set_focus_behavior_recursive() to allow a "
				   "control to get focus.");
		return;
	}
	get_viewport()->get_gui().set_focus_owner(this);
}

void Control::release_focus() {
	ERR_FAIL_COND(!is_inside_tree());
	// Without this check, releasing an unfocused control would take the focus from another one.
	if (has_focus()) {
		get_viewport()->gui_release_focus();
	}
}

void Control::set_mouse_filter(MouseFilter p_filter) {
	ERR_FAIL_INDEX(int(p_filter), 3);
	mouse_filter = p_filter;
}

void Control::set_mouse_behavior_recursive(MouseBehaviorRecursive p_mouse_behavior_recursive) {
	// Nothing has to be refreshed, because get_mouse_filter_with_override climbs the parents each
	// time it is asked.
	mouse_behavior = p_mouse_behavior_recursive;
}

Control::MouseFilter Control::get_mouse_filter_with_override() const {
	const Control *decides = this;
	// Decided like the focus mode: the nearest setting that isn't inherited wins, and disabled
	// turns the filter into MOUSE_FILTER_IGNORE.
	while (decides && decides->mouse_behavior == MOUSE_BEHAVIOR_INHERITED) {
		decides = Object::cast_to<Control>(decides->get_parent());
	}
	return decides && decides->mouse_behavior == MOUSE_BEHAVIOR_DISABLED ? MOUSE_FILTER_IGNORE : mouse_filter;
}

void Control::accept_event() {
	if (is_inside_tree()) {
		// This is also what goes_on looks at, so a handler that accepts the event keeps receive
		// from running its later steps.
		get_viewport()->set_input_as_handled();
	}
}

void Control::receive(const Ref<InputEvent> &p_event) {
	// Handlers run arbitrary code and may free this control. The id outlives it and is looked up
	// first, so no member is touched once the object is gone.
	const ObjectID id(get_instance_id());
	const auto goes_on = [&] {
		return ObjectDB::get_instance(id) && is_inside_tree() && !get_viewport()->is_input_handled();
	};
	emit_signal(SNAME("gui_input"), p_event);
	if (!goes_on()) {
		return;
	}
	Variant ignored;
	// The script's handler takes the place of the virtual one; the two don't both run.
	if (!call_script(SNAME("_gui_input"), ignored, p_event)) {
		_gui_input(p_event);
	}
	// The control's built-in reaction comes last, so a signal handler or script can prevent it by
	// accepting the event, freeing the control or taking it out of the tree.
	if (goes_on()) {
		gui_input(p_event);
	}
}

// Looks. Nothing is drawn here; what is set is kept and saved.

bool Control::_set(const StringName &p_name, const Variant &p_value) {
	if (!p_name.begins_with("theme_override_")) {
		return false;
	}
	// Setting null removes the override, so the map holds only values that were really set.
	if (p_value.get_type() == Variant::NIL) {
		theme_overrides.erase(p_name);
	} else {
		theme_overrides.insert(p_name, p_value);
	}
	// An override such as a font size or separation can change how much room is needed.
	update_minimum_size();
	return true;
}

bool Control::_get(const StringName &p_name, Variant &r_value) const {
	const Variant *value = theme_overrides.getptr(p_name);
	if (value) {
		r_value = *value;
	}
	// An override that isn't set is still claimed as a known property, and r_value is left as the
	// caller passed it.
	return value || p_name.begins_with("theme_override_");
}

// What a theme can say of a class. Only what was set is saved.
void Control::_get_property_list(List<PropertyInfo> *p_list) const {
	static const struct {
		const char *class_name;
		const char *item;
		Variant::Type type;
	} items[] = {
		{ "Label", "theme_override_colors/font_color", Variant::COLOR },
		{ "Label", "theme_override_colors/font_outline_color", Variant::COLOR },
		{ "Label", "theme_override_constants/outline_size", Variant::INT },
		{ "Label", "theme_override_font_sizes/font_size", Variant::INT },
		{ "Button", "theme_override_colors/font_color", Variant::COLOR },
		{ "Button", "theme_override_constants/outline_size", Variant::INT },
		{ "Button", "theme_override_font_sizes/font_size", Variant::INT },
		{ "LineEdit", "theme_override_colors/font_color", Variant::COLOR },
		{ "LineEdit", "theme_override_font_sizes/font_size", Variant::INT },
		{ "RichTextLabel", "theme_override_colors/default_color", Variant::COLOR },
		{ "RichTextLabel", "theme_override_font_sizes/normal_font_size", Variant::INT },
		{ "BoxContainer", "theme_override_constants/separation", Variant::INT },
	};
	for (const auto &item : items) {
		// is_class also accepts derived classes, so a class built on Label is offered the Label
		// items.
		if (is_class(item.class_name)) {
			// An unset item appears in the editor with an empty tick box. Once in the map it gains
			// the tick and the storage flag.
			const bool is_set = theme_overrides.has(item.item);
			p_list->push_back(PropertyInfo(item.type, item.item, PROPERTY_HINT_NONE, "",
					PROPERTY_USAGE_EDITOR | PROPERTY_USAGE_CHECKABLE |
							(is_set ? PROPERTY_USAGE_STORAGE | PROPERTY_USAGE_CHECKED : 0)));
		}
	}
}

// Goes through set and so ends in _set: font_color is stored as theme_override_colors/font_color,
// and the smallest size is updated on the way.
void Control::add_theme_color_override(const StringName &p_name, const Color &p_color) {
	set("theme_override_colors/" + String(p_name), p_color);
}

void Control::add_theme_constant_override(const StringName &p_name, int32_t p_constant) {
	set("theme_override_constants/" + String(p_name), p_constant);
}

void Control::add_theme_font_size_override(const StringName &p_name, int32_t p_font_size) {
	set("theme_override_font_sizes/" + String(p_name), p_font_size);
}

int32_t Control::get_font_size() const {
	const Variant *own = theme_overrides.getptr(SNAME("theme_override_font_sizes/font_size"));
	// Without an override, text counts as 16 high.
	return own ? int32_t(*own) : 16;
}

void Control::_bind_methods() {
	ClassDB::bind_method(
			D_METHOD("set_anchors_preset", "preset", "keep_offsets"), &Control::set_anchors_preset, DEFVAL(false));
	// A property setter takes just the value, while set_anchors_preset has a second parameter. The
	// underscored names give properties forms that fit; scripts use the full ones.
	ClassDB::bind_method(D_METHOD("_set_anchors_layout_preset", "preset"), &Control::set_anchors_preset_bound);
	ClassDB::bind_method(D_METHOD("_get_anchors_layout_preset"), &Control::get_anchors_preset_bound);
	ClassDB::bind_method(D_METHOD("_set_layout_mode", "mode"), &Control::set_layout_mode);
	ClassDB::bind_method(D_METHOD("_get_layout_mode"), &Control::get_layout_mode);
	ClassDB::bind_method(D_METHOD("set_anchor", "side", "anchor", "keep_offset", "push_opposite_anchor"),
			&Control::set_anchor, DEFVAL(false), DEFVAL(true));
	ClassDB::bind_method(D_METHOD("_set_anchor", "side", "anchor"), &Control::set_anchor_bound);
	ClassDB::bind_method(D_METHOD("get_anchor", "side"), &Control::get_anchor);
	ClassDB::bind_method(D_METHOD("set_offset", "side", "offset"), &Control::set_offset);
	ClassDB::bind_method(D_METHOD("get_offset", "offset"), &Control::get_offset);
	ClassDB::bind_method(D_METHOD("set_h_grow_direction", "direction"), &Control::set_h_grow_direction);
	ClassDB::bind_method(D_METHOD("get_h_grow_direction"), &Control::get_h_grow_direction);
	ClassDB::bind_method(D_METHOD("set_v_grow_direction", "direction"), &Control::set_v_grow_direction);
	ClassDB::bind_method(D_METHOD("get_v_grow_direction"), &Control::get_v_grow_direction);
	ClassDB::bind_method(D_METHOD("set_position", "position", "keep_offsets"), &Control::set_position, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("_set_position", "position"), &Control::set_position_bound);
	ClassDB::bind_method(D_METHOD("_set_global_position", "position"), &Control::set_global_position_bound);
	ClassDB::bind_method(D_METHOD("_set_size", "size"), &Control::set_size_bound);
	ClassDB::bind_method(D_METHOD("get_position"), &Control::get_position);
	ClassDB::bind_method(
			D_METHOD("set_global_position", "position", "keep_offsets"), &Control::set_global_position, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_global_position"), &Control::get_global_position);
	ClassDB::bind_method(D_METHOD("set_size", "size", "keep_offsets"), &Control::set_size, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_size"), &Control::get_size);
	ClassDB::bind_method(D_METHOD("get_rect"), &Control::get_rect);
	ClassDB::bind_method(D_METHOD("get_global_rect"), &Control::get_global_rect);
	ClassDB::bind_method(D_METHOD("set_custom_minimum_size", "size"), &Control::set_custom_minimum_size);
	ClassDB::bind_method(D_METHOD("get_custom_minimum_size"), &Control::get_custom_minimum_size);
	ClassDB::bind_method(D_METHOD("get_minimum_size"), &Control::get_minimum_size);
	ClassDB::bind_method(D_METHOD("get_combined_minimum_size"), &Control::get_combined_minimum_size);
	ClassDB::bind_method(D_METHOD("set_h_size_flags", "flags"), &Control::set_h_size_flags);
	ClassDB::bind_method(D_METHOD("get_h_size_flags"), &Control::get_h_size_flags);
	ClassDB::bind_method(D_METHOD("set_v_size_flags", "flags"), &Control::set_v_size_flags);
	ClassDB::bind_method(D_METHOD("get_v_size_flags"), &Control::get_v_size_flags);
	ClassDB::bind_method(D_METHOD("set_stretch_ratio", "ratio"), &Control::set_stretch_ratio);
	ClassDB::bind_method(D_METHOD("get_stretch_ratio"), &Control::get_stretch_ratio);
	ClassDB::bind_method(D_METHOD("set_rotation", "radians"), &Control::set_rotation);
	ClassDB::bind_method(D_METHOD("get_rotation"), &Control::get_rotation);
	ClassDB::bind_method(D_METHOD("set_rotation_degrees", "degrees"), &Control::set_rotation_degrees);
	ClassDB::bind_method(D_METHOD("get_rotation_degrees"), &Control::get_rotation_degrees);
	ClassDB::bind_method(D_METHOD("set_scale", "scale"), &Control::set_scale);
	ClassDB::bind_method(D_METHOD("get_scale"), &Control::get_scale);
	ClassDB::bind_method(D_METHOD("set_pivot_offset", "pivot_offset"), &Control::set_pivot_offset);
	ClassDB::bind_method(D_METHOD("get_pivot_offset"), &Control::get_pivot_offset);
	ClassDB::bind_method(D_METHOD("set_pivot_offset_ratio", "ratio"), &Control::set_pivot_offset_ratio);
	ClassDB::bind_method(D_METHOD("get_pivot_offset_ratio"), &Control::get_pivot_offset_ratio);

	ClassDB::bind_method(D_METHOD("set_focus_mode", "mode"), &Control::set_focus_mode);
	ClassDB::bind_method(D_METHOD("get_focus_mode"), &Control::get_focus_mode);
	ClassDB::bind_method(D_METHOD("get_focus_mode_with_override"), &Control::get_focus_mode_with_override);
	ClassDB::bind_method(D_METHOD("set_focus_behavior_recursive", "focus_behavior_recursive"),
			&Control::set_focus_behavior_recursive);
	ClassDB::bind_method(D_METHOD("get_focus_behavior_recursive"), &Control::get_focus_behavior_recursive);
	ClassDB::bind_method(D_METHOD("has_focus"), &Control::has_focus);
	ClassDB::bind_method(D_METHOD("grab_focus", "hide_focus"), &Control::grab_focus, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("release_focus"), &Control::release_focus);
	ClassDB::bind_method(D_METHOD("set_mouse_filter", "filter"), &Control::set_mouse_filter);
	ClassDB::bind_method(D_METHOD("get_mouse_filter"), &Control::get_mouse_filter);
	ClassDB::bind_method(D_METHOD("get_mouse_filter_with_override"), &Control::get_mouse_filter_with_override);
	ClassDB::bind_method(D_METHOD("set_mouse_behavior_recursive", "mouse_behavior_recursive"),
			&Control::set_mouse_behavior_recursive);
	ClassDB::bind_method(D_METHOD("get_mouse_behavior_recursive"), &Control::get_mouse_behavior_recursive);
	ClassDB::bind_method(D_METHOD("set_clip_contents", "enable"), &Control::set_clip_contents);
	ClassDB::bind_method(D_METHOD("is_clipping_contents"), &Control::is_clipping_contents);
	ClassDB::bind_method(D_METHOD("accept_event"), &Control::accept_event);

	ClassDB::bind_method(D_METHOD("add_theme_color_override", "name", "color"), &Control::add_theme_color_override);
	ClassDB::bind_method(
			D_METHOD("add_theme_constant_override", "name", "constant"), &Control::add_theme_constant_override);
	ClassDB::bind_method(
			D_METHOD("add_theme_font_size_override", "name", "font_size"), &Control::add_theme_font_size_override);

	// Properties name their setters and getters by string, so the methods must be bound before
	// this point.
	ADD_GROUP("Layout", "");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "clip_contents"), "set_clip_contents", "is_clipping_contents");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "custom_minimum_size"), "set_custom_minimum_size",
			"get_custom_minimum_size");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "layout_mode"), "_set_layout_mode", "_get_layout_mode");
	ADD_PROPERTY(
			PropertyInfo(Variant::INT, "anchors_preset"), "_set_anchors_layout_preset", "_get_anchors_layout_preset");
	static const char *const sides[] = { "left", "top", "right", "bottom" };
	for (int side = 0; side < 4; side++) {
		// The index is passed ahead of the value, so anchor_right calls _set_anchor with 2. The
		// names must therefore keep the side order of the anchors array.
		ADD_PROPERTYI(PropertyInfo(Variant::FLOAT, String("anchor_") + sides[side], PROPERTY_HINT_RANGE,
							  "0,1,0.001,or_less,or_greater"),
				"_set_anchor", "get_anchor", side);
	}
	for (int side = 0; side < 4; side++) {
		ADD_PROPERTYI(PropertyInfo(Variant::FLOAT, String("offset_") + sides[side], PROPERTY_HINT_RANGE,
							  "-4096,4096,1,or_less,or_greater,suffix:px"),
				"set_offset", "get_offset", side);
	}
	// The editor stores a label's place in the list as the value, so the labels must follow the
	// order of the enum.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "grow_horizontal", PROPERTY_HINT_ENUM, "Left,Right,Both"),
			"set_h_grow_direction", "get_h_grow_direction");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "grow_vertical", PROPERTY_HINT_ENUM, "Top,Bottom,Both"),
			"set_v_grow_direction", "get_v_grow_direction");
	// Shown but not saved, as is position: both are worked out again from anchors and offsets.
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "size", PROPERTY_HINT_NONE, "suffix:px", PROPERTY_USAGE_EDITOR),
			"_set_size", "get_size");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "position", PROPERTY_HINT_NONE, "suffix:px", PROPERTY_USAGE_EDITOR),
			"_set_position", "get_position");
	// Neither shown nor saved, but scripts can reach it by name.
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "global_position", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"_set_global_position", "get_global_position");
	// Held in radians and edited in degrees. rotation_degrees below is a second view of the same
	// value and stays out of saved scenes.
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "rotation", PROPERTY_HINT_RANGE,
						 "-360,360,0.1,or_less,or_greater,radians_as_degrees"),
			"set_rotation", "get_rotation");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "rotation_degrees", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_rotation_degrees", "get_rotation_degrees");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "scale"), "set_scale", "get_scale");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "pivot_offset"), "set_pivot_offset", "get_pivot_offset");
	ADD_PROPERTY(
			PropertyInfo(Variant::VECTOR2, "pivot_offset_ratio"), "set_pivot_offset_ratio", "get_pivot_offset_ratio");
	// These numbers are bit values that add up: Fill with Expand is 3.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "size_flags_horizontal", PROPERTY_HINT_FLAGS,
						 "Fill:1,Expand:2,Shrink Center:4,Shrink End:8"),
			"set_h_size_flags", "get_h_size_flags");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "size_flags_vertical", PROPERTY_HINT_FLAGS,
						 "Fill:1,Expand:2,Shrink Center:4,Shrink End:8"),
			"set_v_size_flags", "get_v_size_flags");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "size_flags_stretch_ratio"), "set_stretch_ratio", "get_stretch_ratio");
	ADD_GROUP("Focus", "focus_");
	// Three labels for the values 0 to 2, the range set_focus_mode accepts.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "focus_mode", PROPERTY_HINT_ENUM, "None,Click,All"), "set_focus_mode",
			"get_focus_mode");
	ADD_PROPERTY(
			PropertyInfo(Variant::INT, "focus_behavior_recursive", PROPERTY_HINT_ENUM, "Inherited,Disabled,Enabled"),
			"set_focus_behavior_recursive", "get_focus_behavior_recursive");
	ADD_GROUP("Mouse", "mouse_");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "mouse_filter", PROPERTY_HINT_ENUM, "Stop,Pass (Propagate Up),Ignore"),
			"set_mouse_filter", "get_mouse_filter");
	ADD_PROPERTY(
			PropertyInfo(Variant::INT, "mouse_behavior_recursive", PROPERTY_HINT_ENUM, "Inherited,Disabled,Enabled"),
			"set_mouse_behavior_recursive", "get_mouse_behavior_recursive");

	ADD_SIGNAL(MethodInfo("resized"));
	ADD_SIGNAL(
			MethodInfo("gui_input", PropertyInfo(Variant::OBJECT, "event", PROPERTY_HINT_RESOURCE_TYPE, "InputEvent")));
	ADD_SIGNAL(MethodInfo("mouse_entered"));
	ADD_SIGNAL(MethodInfo("mouse_exited"));
	ADD_SIGNAL(MethodInfo("focus_entered"));
	ADD_SIGNAL(MethodInfo("focus_exited"));
	ADD_SIGNAL(MethodInfo("size_flags_changed"));
	ADD_SIGNAL(MethodInfo("minimum_size_changed"));

	BIND_CONSTANT(NOTIFICATION_RESIZED);
	BIND_ENUM_CONSTANT(FOCUS_NONE);
	BIND_ENUM_CONSTANT(FOCUS_CLICK);
	BIND_ENUM_CONSTANT(FOCUS_ALL);
	BIND_ENUM_CONSTANT(MOUSE_FILTER_STOP);
	BIND_ENUM_CONSTANT(MOUSE_FILTER_PASS);
	BIND_ENUM_CONSTANT(MOUSE_FILTER_IGNORE);
	BIND_ENUM_CONSTANT(PRESET_FULL_RECT);
}

} // namespace godot
