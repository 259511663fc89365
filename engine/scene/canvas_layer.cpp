/*
 * Passes a layer's visibility on to the items right below it and works out where its canvas lands
 * in the viewport. Canvas items meet it both ways: they are told of changes here, and they ask
 * get_final_transform() for their canvas transform.
 */
#include <godot_cpp/classes/canvas_layer.hpp>

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/viewport.hpp>

namespace godot {

void CanvasLayer::set_visible(bool p_visible) {
	if (visible == p_visible) {
		return;
	}
	// Set before the signal, so handlers that ask get the new value, and a repeated call with it
	// returns above.
	visible = p_visible;
	const InUse in_use(this, "changes its visibility");
	emit_signal(SNAME("visibility_changed"));
	each_child([p_visible](Node *child) {
		// Items deeper down are reached through their parent items; below a plain Node the walk
		// ends.
		if (CanvasItem *item = Object::cast_to<CanvasItem>(child)) {
			item->parent_visibility_changed(p_visible);
		}
	});
}

Transform2D CanvasLayer::get_final_transform() const {
	// Without a viewport there is nothing to follow, so the layer's own transform stands alone.
	if (!follow_viewport || !get_viewport()) {
		return transform;
	}
	const Transform2D follow = get_viewport()->get_canvas_transform();
	// Scaling takes in the offset too: an offset of (10, 0) at scale 2 becomes (20, 0), and a
	// viewport canvas moved by (100, 0) puts it at (120, 0).
	return follow * transform.scaled(Vector2(follow_viewport_scale, follow_viewport_scale));
}

void CanvasLayer::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_layer", "layer"), &CanvasLayer::set_layer);
	ClassDB::bind_method(D_METHOD("get_layer"), &CanvasLayer::get_layer);
	ClassDB::bind_method(D_METHOD("set_visible", "visible"), &CanvasLayer::set_visible);
	ClassDB::bind_method(D_METHOD("is_visible"), &CanvasLayer::is_visible);
	ClassDB::bind_method(D_METHOD("show"), &CanvasLayer::show);
	ClassDB::bind_method(D_METHOD("hide"), &CanvasLayer::hide);
	ClassDB::bind_method(D_METHOD("set_transform", "transform"), &CanvasLayer::set_transform);
	ClassDB::bind_method(D_METHOD("get_transform"), &CanvasLayer::get_transform);
	ClassDB::bind_method(D_METHOD("get_final_transform"), &CanvasLayer::get_final_transform);
	ClassDB::bind_method(D_METHOD("set_offset", "offset"), &CanvasLayer::set_offset);
	ClassDB::bind_method(D_METHOD("get_offset"), &CanvasLayer::get_offset);
	ClassDB::bind_method(D_METHOD("set_follow_viewport", "enable"), &CanvasLayer::set_follow_viewport);
	ClassDB::bind_method(D_METHOD("is_following_viewport"), &CanvasLayer::is_following_viewport);
	ClassDB::bind_method(D_METHOD("set_follow_viewport_scale", "scale"), &CanvasLayer::set_follow_viewport_scale);
	ClassDB::bind_method(D_METHOD("get_follow_viewport_scale"), &CanvasLayer::get_follow_viewport_scale);

	ADD_PROPERTY(PropertyInfo(Variant::INT, "layer", PROPERTY_HINT_RANGE, "-128,128,1"), "set_layer", "get_layer");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "visible"), "set_visible", "is_visible");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "offset"), "set_offset", "get_offset");
	// Saved with the scene but kept out of the inspector, where the offset is shown.
	ADD_PROPERTY(PropertyInfo(Variant::TRANSFORM2D, "transform", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR),
			"set_transform", "get_transform");
	ADD_PROPERTY(
			PropertyInfo(Variant::BOOL, "follow_viewport_enabled"), "set_follow_viewport", "is_following_viewport");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "follow_viewport_scale", PROPERTY_HINT_RANGE, "0.001,1000,0.001"),
			"set_follow_viewport_scale", "get_follow_viewport_scale");

	ADD_SIGNAL(MethodInfo("visibility_changed"));
}

} // namespace godot
