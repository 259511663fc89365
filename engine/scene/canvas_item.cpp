/*
 * Keeps a 2D node's visibility, place and drawing in step with the tree above it. Visibility is
 * pushed down: a change walks the child items, and each keeps in parent_visible what it was last
 * told. The global transform is only marked stale on the way down and worked out again when
 * somebody asks, so asking also arms the notice of the next move. Redraws wait for a deferred
 * call, and lines are taken only while that call draws.
 */
#include <godot_cpp/classes/canvas_item.hpp>

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

namespace godot {

CanvasItem::CanvasItem() = default;

CanvasItem::~CanvasItem() = default;

void CanvasItem::_draw() {}

void CanvasItem::_notification(int p_what) {
	switch (p_what) {
		case NOTIFICATION_ENTER_TREE: {
			// The search for a layer below isn't entered at all when the parent is a Viewport, so
			// null has to be set beforehand.
			canvas_layer = nullptr;
			parent_visible = true;
			Node *above = get_parent();
			// Only the direct parent is asked. An item under a plain Node starts with its window's
			// visibility, even if a CanvasItem further up is hidden.
			if (const CanvasItem *item = Object::cast_to<CanvasItem>(above)) {
				parent_visible = item->is_visible_in_tree();
			} else if (const CanvasLayer *layer = Object::cast_to<CanvasLayer>(above)) {
				parent_visible = layer->is_visible();
			} else if (const Window *window = get_window()) {
				parent_visible = window->is_visible();
			}
			// The nearest layer wins, and the climb ends at the first Viewport, since a layer
			// beyond it belongs to another canvas.
			for (; above && !Object::cast_to<Viewport>(above); above = above->get_parent()) {
				if ((canvas_layer = Object::cast_to<CanvasLayer>(above))) {
					break;
				}
			}
			global_stale = true;
			// Working it out clears the stale mark. With the mark left on,
			// global_transform_changed() would return at once and the first move would go unheard.
			if (notify_transform) {
				get_global_transform();
			}
			queue_redraw();
			notification(NOTIFICATION_ENTER_CANVAS);
		} break;

		case NOTIFICATION_EXIT_TREE:
			// The `true` sends it in reverse, derived classes before their bases, and canvas_layer
			// is still set while they hear it.
			notification(NOTIFICATION_EXIT_CANVAS, true);
			canvas_layer = nullptr;
			// Nothing is seen outside the tree, so set_visible() then only notifies and leaves the
			// children alone.
			parent_visible = false;
			break;

		case NOTIFICATION_TRANSFORM_CHANGED:
			// Else the next change would not get here.
			get_global_transform();
			break;

		case NOTIFICATION_VISIBILITY_CHANGED:
			emit_signal(SNAME("visibility_changed"));
			break;
	}
}

// Being seen.

void CanvasItem::set_visible(bool p_visible) {
	if (visible == p_visible) {
		return;
	}
	visible = p_visible;
	// Under a hidden parent this item stays unseen either way: the children, the redraw and
	// `hidden` are skipped, but visibility_changed still goes out.
	if (parent_visible) {
		apply_visibility(p_visible);
	} else {
		notification(NOTIFICATION_VISIBILITY_CHANGED);
	}
}

// Comes from the parent item or layer. An item that is hidden itself notes the news and stops
// there. With A over B over C and B hidden, showing A reaches B but not C; C is told once B is
// shown.
void CanvasItem::parent_visibility_changed(bool p_visible) {
	parent_visible = p_visible;
	if (visible) {
		apply_visibility(p_visible);
	}
}

void CanvasItem::apply_visibility(bool p_visible) {
	const InUse in_use(this, "changes its visibility");
	notification(NOTIFICATION_VISIBILITY_CHANGED);
	if (p_visible) {
		// redraw() does nothing while the item is hidden, so one may be overdue.
		queue_redraw();
	} else {
		emit_signal(SNAME("hidden"));
	}
	each_child([p_visible](Node *child) {
		if (CanvasItem *item = Object::cast_to<CanvasItem>(child)) {
			item->parent_visibility_changed(p_visible);
		}
	});
}

void CanvasItem::set_modulate(const Color &p_modulate) {
	modulate = p_modulate;
}

void CanvasItem::set_self_modulate(const Color &p_self_modulate) {
	self_modulate = p_self_modulate;
}

void CanvasItem::set_material(const Ref<Material> &p_material) {
	material = p_material;
}

Ref<Material> CanvasItem::get_material() const {
	return material;
}

void CanvasItem::set_z_index(int32_t p_z_index) {
	// 4096 is taken and 4097 refused, with the old index kept. The range hint of the property only
	// guides the editor.
	ERR_FAIL_COND(p_z_index < -4096 || p_z_index > 4096);
	z_index = p_z_index;
}

// Its place.

CanvasItem *CanvasItem::get_parent_item() const {
	// Only a direct parent counts: a plain Node in between cuts the chain just as top_level does,
	// and the item's own transform is then its global one.
	return top_level ? nullptr : Object::cast_to<CanvasItem>(get_parent());
}

void CanvasItem::set_as_top_level(bool p_enable) {
	if (top_level != p_enable) {
		top_level = p_enable;
		global_transform_changed();
	}
}

Transform2D CanvasItem::get_global_transform() const {
	// Changes outside the tree leave no stale mark, so the kept value is good only inside it.
	if (!global_stale && is_inside_tree()) {
		return global_transform;
	}
	const CanvasItem *above = get_parent_item();
	// The parent comes first in the product: a parent moved by (100, 0) and a child by (10, 5)
	// give (110, 5). The call climbs to the first fresh parent and refreshes those on the way, so
	// no fresh item is left hanging on a stale one.
	global_transform = above ? above->get_global_transform() * get_transform() : get_transform();
	global_stale = false;
	return global_transform;
}

void CanvasItem::transform_changed() {
	if (!is_inside_tree()) {
		return;
	}
	if (notify_local_transform) {
		notification(NOTIFICATION_LOCAL_TRANSFORM_CHANGED);
	}
	global_transform_changed();
}

// Where the place isn't known, it isn't known below either, and all who want to hear of it know already.
void CanvasItem::global_transform_changed() {
	if (!is_inside_tree() || global_stale) {
		return;
	}
	global_stale = true;
	if (notify_transform) {
		// Only put down with the tree here. Later moves return above until the transform has been
		// worked out again, so several in a row ask the tree once.
		get_tree()->tell_when_moved(this);
	}
	each_child([](Node *child) {
		CanvasItem *item = Object::cast_to<CanvasItem>(child);
		if (item && !item->top_level) {
			item->global_transform_changed();
		}
	});
}

void CanvasItem::set_notify_transform(bool p_enable) {
	notify_transform = p_enable;
	// An item that is already stale would not report its next move, so it is made fresh as
	// listening starts.
	if (p_enable && is_inside_tree()) {
		get_global_transform();
	}
}

void CanvasItem::force_update_transform() {
	ERR_FAIL_COND(!is_inside_tree());
	get_tree()->tell_if_moved(this);
}

Transform2D CanvasItem::get_canvas_transform() const {
	ERR_FAIL_COND_V(!is_inside_tree(), Transform2D());
	return canvas_layer ? canvas_layer->get_final_transform() : get_viewport()->get_canvas_transform();
}

Transform2D CanvasItem::get_global_transform_with_canvas() const {
	return is_inside_tree() ? get_canvas_transform() * get_global_transform() : get_global_transform();
}

Transform2D CanvasItem::get_viewport_transform() const {
	ERR_FAIL_COND_V(!is_inside_tree(), Transform2D());
	return get_viewport()->get_final_transform() * get_canvas_transform();
}

Rect2 CanvasItem::get_viewport_rect() const {
	ERR_FAIL_COND_V(!is_inside_tree(), Rect2());
	return get_viewport()->get_visible_rect();
}

Vector2 CanvasItem::get_global_mouse_position() const {
	ERR_FAIL_COND_V(!is_inside_tree(), Vector2());
	// The way back from viewport to canvas: with the canvas moved by (100, 0), a mouse at (150,
	// 20) is at (50, 20). affine_inverse() undoes scale as well.
	return get_canvas_transform().affine_inverse().xform(get_viewport()->get_mouse_position());
}

Vector2 CanvasItem::get_local_mouse_position() const {
	return get_global_transform().affine_inverse().xform(get_global_mouse_position());
}

Ref<World2D> CanvasItem::get_world_2d() const {
	ERR_FAIL_COND_V(!is_inside_tree(), Ref<World2D>());
	return get_viewport()->find_world_2d();
}

// Drawing.

void CanvasItem::queue_redraw() {
	// Ten calls before the deferred one runs make a single redraw. Outside the tree the call is
	// dropped, as entering it queues one anyway.
	if (is_inside_tree() && !redraw_pending) {
		redraw_pending = true;
		callable_mp(this, &CanvasItem::redraw).call_deferred();
	}
}

void CanvasItem::redraw() {
	// Cleared first, so that a queue_redraw() from within the drawing asks for another round.
	redraw_pending = false;
	if (!is_visible_in_tree()) {
		return;
	}
	drawn_lines.clear();
	drawing = true;
	// Three may draw, in this order: notification handlers, those connected to `draw`, and then
	// the script's _draw or, failing that, the C++ one.
	notification(NOTIFICATION_DRAW);
	emit_signal(SNAME("draw"));
	Variant ignored;
	if (!call_script(SNAME("_draw"), ignored)) {
		_draw();
	}
	drawing = false;
}

void CanvasItem::draw_multiline(
		const PackedVector2Array &p_points, const Color &p_color, double p_width, bool p_antialiased) {
	ERR_FAIL_COND_MSG(!drawing,
			"Drawing is only allowed inside this node's `_draw()`, functions connected to its `draw` signal, or when "
			"it receives NOTIFICATION_DRAW.");
	drawn_lines.push_back({ p_points, p_color, p_width });
}

void CanvasItem::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_visible", "visible"), &CanvasItem::set_visible);
	ClassDB::bind_method(D_METHOD("is_visible"), &CanvasItem::is_visible);
	ClassDB::bind_method(D_METHOD("is_visible_in_tree"), &CanvasItem::is_visible_in_tree);
	ClassDB::bind_method(D_METHOD("show"), &CanvasItem::show);
	ClassDB::bind_method(D_METHOD("hide"), &CanvasItem::hide);
	ClassDB::bind_method(D_METHOD("set_modulate", "modulate"), &CanvasItem::set_modulate);
	ClassDB::bind_method(D_METHOD("get_modulate"), &CanvasItem::get_modulate);
	ClassDB::bind_method(D_METHOD("set_self_modulate", "self_modulate"), &CanvasItem::set_self_modulate);
	ClassDB::bind_method(D_METHOD("get_self_modulate"), &CanvasItem::get_self_modulate);
	ClassDB::bind_method(D_METHOD("set_material", "material"), &CanvasItem::set_material);
	ClassDB::bind_method(D_METHOD("get_material"), &CanvasItem::get_material);
	ClassDB::bind_method(D_METHOD("set_z_index", "z_index"), &CanvasItem::set_z_index);
	ClassDB::bind_method(D_METHOD("get_z_index"), &CanvasItem::get_z_index);
	ClassDB::bind_method(D_METHOD("set_z_as_relative", "enable"), &CanvasItem::set_z_as_relative);
	ClassDB::bind_method(D_METHOD("is_z_relative"), &CanvasItem::is_z_relative);
	ClassDB::bind_method(D_METHOD("set_as_top_level", "enable"), &CanvasItem::set_as_top_level);
	ClassDB::bind_method(D_METHOD("is_set_as_top_level"), &CanvasItem::is_set_as_top_level);
	ClassDB::bind_method(D_METHOD("get_canvas_layer_node"), &CanvasItem::get_canvas_layer_node);
	ClassDB::bind_method(D_METHOD("get_transform"), &CanvasItem::get_transform);
	ClassDB::bind_method(D_METHOD("get_global_transform"), &CanvasItem::get_global_transform);
	ClassDB::bind_method(D_METHOD("get_global_transform_with_canvas"), &CanvasItem::get_global_transform_with_canvas);
	ClassDB::bind_method(D_METHOD("get_canvas_transform"), &CanvasItem::get_canvas_transform);
	ClassDB::bind_method(D_METHOD("get_viewport_transform"), &CanvasItem::get_viewport_transform);
	ClassDB::bind_method(D_METHOD("get_viewport_rect"), &CanvasItem::get_viewport_rect);
	ClassDB::bind_method(D_METHOD("get_global_mouse_position"), &CanvasItem::get_global_mouse_position);
	ClassDB::bind_method(D_METHOD("get_local_mouse_position"), &CanvasItem::get_local_mouse_position);
	ClassDB::bind_method(D_METHOD("get_world_2d"), &CanvasItem::get_world_2d);
	ClassDB::bind_method(D_METHOD("set_notify_local_transform", "enable"), &CanvasItem::set_notify_local_transform);
	ClassDB::bind_method(D_METHOD("set_notify_transform", "enable"), &CanvasItem::set_notify_transform);
	ClassDB::bind_method(D_METHOD("force_update_transform"), &CanvasItem::force_update_transform);
	ClassDB::bind_method(D_METHOD("queue_redraw"), &CanvasItem::queue_redraw);
	ClassDB::bind_method(D_METHOD("draw_multiline", "points", "color", "width", "antialiased"),
			&CanvasItem::draw_multiline, DEFVAL(-1.0), DEFVAL(false));

	// Setters and getters are named by string, so they have to be bound above under just these
	// names.
	ADD_GROUP("Visibility", "");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "visible"), "set_visible", "is_visible");
	ADD_PROPERTY(PropertyInfo(Variant::COLOR, "modulate"), "set_modulate", "get_modulate");
	ADD_PROPERTY(PropertyInfo(Variant::COLOR, "self_modulate"), "set_self_modulate", "get_self_modulate");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "top_level"), "set_as_top_level", "is_set_as_top_level");
	ADD_GROUP("Ordering", "");
	ADD_PROPERTY(
			PropertyInfo(Variant::INT, "z_index", PROPERTY_HINT_RANGE, "-4096,4096,1"), "set_z_index", "get_z_index");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "z_as_relative"), "set_z_as_relative", "is_z_relative");
	ADD_GROUP("Material", "");
	ADD_PROPERTY(
			PropertyInfo(Variant::OBJECT, "material", PROPERTY_HINT_RESOURCE_TYPE, "CanvasItemMaterial,ShaderMaterial"),
			"set_material", "get_material");

	ADD_SIGNAL(MethodInfo("draw"));
	ADD_SIGNAL(MethodInfo("visibility_changed"));
	ADD_SIGNAL(MethodInfo("hidden"));
	ADD_SIGNAL(MethodInfo("item_rect_changed"));

	BIND_CONSTANT(NOTIFICATION_TRANSFORM_CHANGED);
	BIND_CONSTANT(NOTIFICATION_LOCAL_TRANSFORM_CHANGED);
	BIND_CONSTANT(NOTIFICATION_DRAW);
	BIND_CONSTANT(NOTIFICATION_VISIBILITY_CHANGED);
	BIND_CONSTANT(NOTIFICATION_ENTER_CANVAS);
	BIND_CONSTANT(NOTIFICATION_EXIT_CANVAS);
}

} // namespace godot
