/*
 * The base of nodes that appear on a 2D canvas. Visibility comes down from parent to child, and
 * the global transform is cached with a flag that marks it stale. Drawing goes by request:
 * queue_redraw leads to _draw, whose lines are kept for others to read. Derived classes with a
 * transform override get_transform and call transform_changed after altering it.
 */
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/color.hpp>
#include <godot_cpp/variant/packed_vector2_array.hpp>
#include <godot_cpp/variant/rect2.hpp>
#include <godot_cpp/variant/transform2d.hpp>

#include <vector>

namespace godot {

class CanvasLayer;
class Material;
class World2D;

class CanvasItem : public Node {
	GDCLASS(CanvasItem, Node)

	friend class CanvasLayer;
	friend class Window;

public:
	// Scripts compare these numbers in their notification handlers, so they have to stay equal to
	// Godot's.
	enum {
		NOTIFICATION_DRAW = 30,
		NOTIFICATION_VISIBILITY_CHANGED = 31,
		NOTIFICATION_ENTER_CANVAS = 32,
		NOTIFICATION_EXIT_CANVAS = 33,
		NOTIFICATION_LOCAL_TRANSFORM_CHANGED = 35,
		NOTIFICATION_TRANSFORM_CHANGED = 2000,
	};

	// What `_draw` left behind, for whoever wants to look at it.
	struct DrawnLines {
		PackedVector2Array points;
		Color color;
		double width;
	};

private:
	bool visible = true;
	// Starts false, so a fresh item is not visible in the tree although its own flag is true.
	bool parent_visible = false;
	bool top_level = false;
	bool z_relative = true;
	bool redraw_pending = false;
	bool drawing = false;
	bool notify_transform = false;
	bool notify_local_transform = false;
	bool moves_untold = false;
	// Mutable together with global_transform, so that the const getter can refresh the cache. It
	// starts true because nothing has been worked out yet.
	mutable bool global_stale = true;
	int32_t z_index = 0;
	Color modulate = Color(1, 1, 1, 1);
	Color self_modulate = Color(1, 1, 1, 1);
	Ref<Material> material;
	CanvasLayer *canvas_layer = nullptr;
	mutable Transform2D global_transform;
	std::vector<DrawnLines> drawn_lines;

	void parent_visibility_changed(bool p_visible);
	void apply_visibility(bool p_visible);
	void redraw();

protected:
	static void _bind_methods();
	void _notification(int p_what);

	// Called by a derived class after its own transform has changed.
	void transform_changed();
	void global_transform_changed();
	void set_moves_untold(bool p_untold) { moves_untold = p_untold; }

public:
	void set_visible(bool p_visible);
	bool is_visible() const { return visible; }
	// The item's own choice is kept apart from its parent's state, so a child hidden by itself
	// stays hidden when its parent is shown.
	bool is_visible_in_tree() const { return visible && parent_visible; }
	void show() { set_visible(true); }
	void hide() { set_visible(false); }

	void set_modulate(const Color &p_modulate);
	Color get_modulate() const { return modulate; }
	void set_self_modulate(const Color &p_self_modulate);
	Color get_self_modulate() const { return self_modulate; }
	void set_material(const Ref<Material> &p_material);
	Ref<Material> get_material() const;
	void set_z_index(int32_t p_z_index);
	int32_t get_z_index() const { return z_index; }
	void set_z_as_relative(bool p_enable) { z_relative = p_enable; }
	bool is_z_relative() const { return z_relative; }
	void set_as_top_level(bool p_enable);
	bool is_set_as_top_level() const { return top_level; }
	// The parent whose transform this one follows.
	CanvasItem *get_parent_item() const;
	CanvasLayer *get_canvas_layer_node() const { return canvas_layer; }

	// The identity here, for items without a place of their own.
	virtual Transform2D get_transform() const { return Transform2D(); }
	Transform2D get_global_transform() const;
	Transform2D get_global_transform_with_canvas() const;
	Transform2D get_canvas_transform() const;
	Transform2D get_viewport_transform() const;
	Rect2 get_viewport_rect() const;
	Vector2 get_global_mouse_position() const;
	Vector2 get_local_mouse_position() const;
	Ref<World2D> get_world_2d() const;

	void set_notify_local_transform(bool p_enable) { notify_local_transform = p_enable; }
	void set_notify_transform(bool p_enable);
	void force_update_transform();

	void queue_redraw();
	// Points are read in pairs, each pair a separate segment: four points make two lines, not
	// three joined ones.
	void draw_multiline(const PackedVector2Array &p_points, const Color &p_color, double p_width = -1.0,
			bool p_antialiased = false);
	// The reference points into this item, so it must not be kept beyond the item's life, and its
	// content changes as the item is redrawn.
	const std::vector<DrawnLines> &get_drawn_lines() const { return drawn_lines; }

	virtual void _draw();

	// Constructor and destructor are out of line because Material is just declared here, and
	// releasing the Ref needs the whole type.
	CanvasItem();
	~CanvasItem() override;
};

} // namespace godot
