/*
 * Gives a group of canvas items a draw layer, a visibility and a transform of their own.
 */
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/transform2d.hpp>

namespace godot {

class CanvasLayer : public Node {
	GDCLASS(CanvasLayer, Node)

	int32_t layer = 1;
	bool visible = true;
	Transform2D transform;
	bool follow_viewport = false;
	// Counts just for a layer that follows the viewport.
	double follow_viewport_scale = 1.0;

protected:
	static void _bind_methods();

public:
	void set_layer(int32_t p_layer) { layer = p_layer; }
	int32_t get_layer() const { return layer; }
	// show and hide both go through here, so work tied to a change of visibility belongs in this
	// one place.
	void set_visible(bool p_visible);
	bool is_visible() const { return visible; }
	void show() { set_visible(true); }
	void hide() { set_visible(false); }

	void set_transform(const Transform2D &p_transform) { transform = p_transform; }
	Transform2D get_transform() const { return transform; }
	// With the camera in it, for a layer that follows the viewport.
	Transform2D get_final_transform() const;
	// Replaces the origin alone, so a rotation or scale in the transform stays as it was.
	void set_offset(const Vector2 &p_offset) { transform.set_origin(p_offset); }
	Vector2 get_offset() const { return transform.get_origin(); }
	void set_follow_viewport(bool p_enable) { follow_viewport = p_enable; }
	bool is_following_viewport() const { return follow_viewport; }
	void set_follow_viewport_scale(double p_scale) { follow_viewport_scale = p_scale; }
	double get_follow_viewport_scale() const { return follow_viewport_scale; }
};

} // namespace godot
