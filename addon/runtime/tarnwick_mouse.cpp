/*
 * Tells what the mouse points at, and what it does. The first half keeps no state: it turns a
 * point of the screen into a place or a node by way of canvas transforms, camera rays and physics
 * queries. For the second half a watcher node under the root carries this script and gathers
 * motion and wheel in one shared Mouse. At the start of each frame and each physics step the
 * watcher moves the sums into its own variables, where read() finds them. The first call to
 * moved(), wheel() or hold_for_looking() with a tree makes the watcher.
 */
#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/physics_point_query_parameters2d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

namespace {

constexpr const char *path = "res://addons/tarnwick/runtime/tarnwick_mouse.gd";
constexpr int64_t all_layers = UINT32_MAX;

// What lies under a point of the screen.

Vector2 in_2d(const Viewport *p_viewport, const Vector2 &p_point) {
	// The canvas transform leads from the world to the screen, so its inverse leads back. With the
	// canvas shifted by -100 in x, a point at 20 on the screen is at 120 in the world.
	return p_viewport->get_canvas_transform().affine_inverse().xform(p_point);
}

Vector2 pointer_of(const Node *p_node) {
	return p_node->get_viewport()->get_mouse_position();
}

// The node itself counts as its own part. Null is part of nothing.
bool is_part_of(const Node *p_part, const Node *p_whole) {
	return p_part && p_whole && (p_part == p_whole || p_whole->is_ancestor_of(const_cast<Node *>(p_part)));
}

// Null without a hit, or if the collider is gone.
Node *collider_of(const Dictionary &p_hit) {
	return Object::cast_to<Node>(p_hit.get("collider", Variant()).get_validated_object());
}

// The point is on the screen and goes through the item's own canvas, which on a CanvasLayer is
// another than the world's. Bodies count by default, areas because they are asked for.
Array things_at(const CanvasItem *p_item, const Vector2 &p_point, int64_t p_layers) {
	Ref<PhysicsPointQueryParameters2D> query;
	query.instantiate();
	query->set_position(p_item->get_canvas_transform().affine_inverse().xform(p_point));
	query->set_collision_mask(uint32_t(p_layers));
	query->set_collide_with_areas(true);
	return p_item->get_world_2d()->get_direct_space_state()->intersect_point(query);
}

// Empty without a hit. The ray goes through all that `passes`.
template <typename F>
Dictionary first_hit(const Camera3D *p_camera, const Vector2 &p_point, int64_t p_layers, bool p_areas, F p_passes) {
	const Vector3 from = p_camera->project_ray_origin(p_point);
	// Nothing beyond the far plane of the camera is hit.
	const Vector3 to = from + p_camera->project_ray_normal(p_point) * p_camera->get_far();
	const Ref<PhysicsRayQueryParameters3D> query = PhysicsRayQueryParameters3D::create(from, to, uint32_t(p_layers));
	query->set_collide_with_areas(p_areas);
	// set_exclude() runs between the rounds, so the next ray already leaves out what was just
	// passed. Each round leaves out one thing more, which is why the loop ends.
	for (TypedArray<RID> passed;; query->set_exclude(passed)) {
		const Dictionary hit = p_camera->get_world_3d()->get_direct_space_state()->intersect_ray(query);
		if (hit.is_empty() || !p_passes(collider_of(hit))) {
			return hit;
		}
		passed.push_back(hit["rid"]);
	}
}

// The pointer's place, unless a point is given.
Vector2 point_or_pointer(const Node *p_node, const Variant &p_point) {
	// Any other type than Vector2 means the pointer, also a Vector2i.
	return p_point.get_type() == Variant::VECTOR2 ? Vector2(p_point) : pointer_of(p_node);
}

Variant on_ground(const Camera3D *p_camera, double p_height, const Variant &p_point = Variant()) {
	if (!p_camera || !p_camera->is_inside_tree()) {
		return Variant();
	}
	const Vector2 point = point_or_pointer(p_camera, p_point);
	Vector3 place;
	// The ray misses if it runs level with the ground or away from it, as when the camera looks at
	// the sky. The result is nil then, not a zero vector.
	const bool meets =
			Plane(Vector3(0, 1, 0), real_t(p_height))
					.intersects_ray(p_camera->project_ray_origin(point), p_camera->project_ray_normal(point), &place);
	return meets ? Variant(place) : Variant();
}

// In its own space; without a size for a node that shows nothing.
Rect2 picture_of(const CanvasItem *p_item) {
	if (const Control *control = Object::cast_to<Control>(p_item)) {
		return Rect2(Vector2(), control->get_size());
	}
	if (const Sprite2D *sprite = Object::cast_to<Sprite2D>(p_item)) {
		return sprite->get_texture().is_valid() ? sprite->get_rect() : Rect2();
	}
	const AnimatedSprite2D *sprite = Object::cast_to<AnimatedSprite2D>(p_item);
	// Null for a node of any other class as well, so the check below returns before sprite is
	// used.
	const Ref<SpriteFrames> frames = sprite ? sprite->get_sprite_frames() : Ref<SpriteFrames>();
	if (frames.is_null() || !frames->has_animation(sprite->get_animation())) {
		return Rect2();
	}
	const Ref<Texture2D> texture = frames->get_frame_texture(sprite->get_animation(), sprite->get_frame());
	// Taken as centred on the node: a texture of 32 by 16 reaches from (-16, -8) to (16, 8).
	return texture.is_valid() ? Rect2(texture->get_size() / -2, texture->get_size()) : Rect2();
}

// Its own picture, or that of a node below it.
bool shows_at(const Node *p_node, const Vector2 &p_point) {
	// The node must be in the tree, as its viewport is asked for the camera.
	const CanvasItem *item = Object::cast_to<CanvasItem>(p_node);
	// A node scaled to nothing has a determinant of 0 and no inverse to take the point through.
	if (item && item->is_visible_in_tree() && item->get_global_transform().determinant() != 0 &&
			picture_of(item).has_point(item->get_global_transform_with_canvas().affine_inverse().xform(p_point))) {
		return true;
	}
	const MeshInstance3D *solid = Object::cast_to<MeshInstance3D>(p_node);
	const Camera3D *camera = p_node->get_viewport()->get_camera_3d();
	if (solid && camera && solid->is_visible_in_tree() && solid->get_mesh().is_valid()) {
		// The box lies along the axes of the world around the turned mesh, so a point a little
		// beside the mesh can count too.
		const AABB box = solid->get_global_transform().xform(solid->get_mesh()->get_aabb());
		if (box.intersects_ray(camera->project_ray_origin(p_point), camera->project_ray_normal(p_point))) {
			return true;
		}
	}
	// Children are tried even if this node shows nothing; each looks at its own visibility.
	for (int32_t i = 0; i < p_node->get_child_count(); i++) {
		if (shows_at(p_node->get_child(i), p_point)) {
			return true;
		}
	}
	return false;
}

bool has_a_shape_at(const Node *p_node, const Vector2 &p_point) {
	if (const CanvasItem *item = Object::cast_to<CanvasItem>(p_node)) {
		// All hits are looked through, so a shape that lies under another still counts.
		for (const Variant &hit : things_at(item, p_point, all_layers)) {
			if (is_part_of(collider_of(hit), p_node)) {
				return true;
			}
		}
		return false;
	}
	const Camera3D *camera = p_node->get_viewport()->get_camera_3d();
	// The ray goes through whatever is not part of the node, so a wall in front does not hide it.
	const auto is_another = [=](const Node *thing) { return !is_part_of(thing, p_node); };
	return camera && !first_hit(camera, p_point, all_layers, true, is_another).is_empty();
}

// What the mouse does.

// Frames and physics steps each get all of it once.
template <typename T>
struct Gathered {
	// Emptied by _process, and the other by _physics_process. With four frames to a step, each
	// frame gets its own motion and the step gets that of all four. A single sum would be gone
	// after the first reader.
	T for_the_frame{};
	T for_the_step{};

	void add(const T &p_more) {
		for_the_frame += p_more;
		for_the_step += p_more;
	}
};

struct Mouse {
	uint64_t watcher_id = 0;
	Gathered<Vector2> moved;
	Gathered<double> wheel;
	// The game wants the pointer captured. This stays true while Escape has set it free, so that a
	// click can capture it again.
	bool is_held = false;

	// It joins the root at the end of the frame, and has its turn before everybody else.
	Node *watcher(SceneTree *p_tree) {
		// Asked by id, so a watcher that was freed is noticed and made anew.
		Node *node = Object::cast_to<Node>(ObjectDB::get_instance(watcher_id));
		if (!node && p_tree) {
			node = memnew(Node);
			*this = Mouse();
			// Has to come after the reset above, which clears the id along with the sums and
			// is_held.
			watcher_id = node->get_instance_id();
			node->set_name("TarnwickMouse");
			node->set_process_mode(Node::PROCESS_MODE_ALWAYS);
			// The lowest number goes first, so other nodes already find this frame's values.
			node->set_process_priority(INT32_MIN);
			node->set_physics_process_priority(INT32_MIN);
			const Ref<Script> self = Scripts::load(path);
			node->set_script(self);
			self->set("_known", node);
			self->set("_freed_by_escape", false);
			p_tree->get_root()->call_deferred("add_child", node);
		}
		return node;
	}

	Variant read(SceneTree *p_tree, const String &p_what, const Variant &p_nothing) {
		const Node *node = watcher(p_tree);
		const bool in_step = Engine::get_singleton()->is_in_physics_frame();
		// "wheel" asked in a physics step reads _wheel_this_physics, and otherwise
		// _wheel_this_frame. Without a node the caller gets its own zero.
		return node ? node->get(vformat(in_step ? "_%s_this_physics" : "_%s_this_frame", p_what)) : p_nothing;
	}

	void hear(InputEvent *p_event) {
		if (const InputEventMouseMotion *motion = Object::cast_to<InputEventMouseMotion>(p_event)) {
			moved.add(motion->get_relative());
		} else if (const InputEventKey *key = Object::cast_to<InputEventKey>(p_event)) {
			// Escape matters just while the game holds the pointer; in a menu it changes nothing
			// here.
			if (is_held && key->is_pressed() && key->get_keycode() == KEY_ESCAPE) {
				set_free(true);
			}
		} else if (const InputEventMouseButton *button = Object::cast_to<InputEventMouseButton>(p_event)) {
			// A notch sends a press and a release, and counting both would double it.
			if (button->is_pressed() && is_wheel(button)) {
				// A wheel that can't tell how far it went says 0.
				const double notches = button->get_factor() > 0 ? button->get_factor() : 1;
				wheel.add(button->get_button_index() == MOUSE_BUTTON_WHEEL_UP ? notches : -notches);
			}
		}
	}

	// A click on a menu is not one in the game.
	void hear_unhandled(InputEvent *p_event) const {
		const InputEventMouseButton *button = Object::cast_to<InputEventMouseButton>(p_event);
		// Turning the wheel does not capture the pointer again, nor does a click unless Escape was
		// what set it free.
		if (is_held && button && button->is_pressed() && !is_wheel(button) &&
				Scripts::load(path)->get("_freed_by_escape").booleanize()) {
			set_free(false);
		}
	}

	static bool is_wheel(const InputEventMouseButton *p_button) {
		return p_button->get_button_index() == MOUSE_BUTTON_WHEEL_UP ||
				p_button->get_button_index() == MOUSE_BUTTON_WHEEL_DOWN;
	}

	// The flag and the mouse mode change together. is_held stays as it is.
	static void set_free(bool p_free) {
		Scripts::load(path)->set("_freed_by_escape", p_free);
		Input::get_singleton()->set_mouse_mode(p_free ? Input::MOUSE_MODE_VISIBLE : Input::MOUSE_MODE_CAPTURED);
	}
};

void add_where_it_points(ScriptBuilder &script) {
	script.static_method(D_METHOD("on_screen", "viewport"),
			[](Viewport *viewport) { return viewport ? viewport->get_mouse_position() : Vector2(); });
	script.static_method(D_METHOD("in_2d", "viewport"),
			[](Viewport *viewport) { return viewport ? in_2d(viewport, viewport->get_mouse_position()) : Vector2(); });
	script.static_method(D_METHOD("on_ground", "camera", "height"),
			[](Camera3D *camera, double height) { return on_ground(camera, height); });
	// Without layers only the flat ground counts.
	script.static_method(
			D_METHOD("in_3d", "camera", "height", "layers", "point"),
			[](Camera3D *camera, double height, int64_t layers, const Variant &point) {
				// Areas don't stop this ray, and the first body on the layers is taken. If there
				// is none, the flat ground at the given height answers, which may be nil.
				const Dictionary hit = camera && camera->is_inside_tree() && layers != 0
						? first_hit(
								  camera, point_or_pointer(camera, point), layers, false, [](Node *) { return false; })
						: Dictionary();
				return hit.is_empty() ? on_ground(camera, height, point) : hit["position"];
			},
			0, Variant());
	// The nearest 2D or 3D node decides, from the node itself upwards. If there is none, as in a
	// plain menu, it is 2D unless the viewport has a 3D camera.
	script.static_method(D_METHOD("is_2d_game", "node"), [](Node *node) {
		for (const Node *above = node; above; above = above->get_parent()) {
			if (Object::cast_to<Node2D>(above) || Object::cast_to<Node3D>(above)) {
				return Object::cast_to<Node2D>(above) != nullptr;
			}
		}
		return !node || !node->is_inside_tree() || !node->get_viewport()->get_camera_3d();
	});
	script.static_method(
			D_METHOD("is_over", "node", "point"),
			[](Node *node, const Variant &point) {
				if (!node || !node->is_inside_tree()) {
					return false;
				}
				// Pictures are tried first, then collision shapes, so a node with just one of the
				// two is found as well.
				const Vector2 at = point_or_pointer(node, point);
				return shows_at(node, at) || has_a_shape_at(node, at);
			},
			Variant());
	// Neither picks the body that asks.
	script.static_method(D_METHOD("picked_2d", "body", "layers"), [](Node2D *body, int64_t layers) -> Node * {
		if (body && body->is_inside_tree()) {
			// The first hit that is not the body or a part of it.
			for (const Variant &hit : things_at(body, pointer_of(body), layers)) {
				if (!is_part_of(collider_of(hit), body)) {
					return collider_of(hit);
				}
			}
		}
		return nullptr;
	});
	// The ray passes through the body's own parts, so what stands behind them is found. Areas
	// count here, unlike in in_3d.
	script.static_method(D_METHOD("under", "body", "layers"), [](Node3D *body, int64_t layers) -> Node * {
		const Camera3D *camera = body && body->is_inside_tree() ? body->get_viewport()->get_camera_3d() : nullptr;
		const auto is_its_own = [=](const Node *thing) { return is_part_of(thing, body); };
		return camera ? collider_of(first_hit(camera, pointer_of(camera), layers, true, is_its_own)) : nullptr;
	});
}

void add_what_it_does(ScriptBuilder &script) {
	const auto mouse = std::make_shared<Mouse>();

	script.static_variable("_known", static_cast<Object *>(nullptr)).static_variable("_freed_by_escape", false);
	script.static_method(
			D_METHOD("moved", "tree"), [mouse](SceneTree *tree) { return mouse->read(tree, "moved", Vector2()); });
	script.static_method(
			D_METHOD("wheel", "tree"), [mouse](SceneTree *tree) { return mouse->read(tree, "wheel", 0.0); });
	script.static_method(D_METHOD("hold_for_looking", "tree", "on"), [mouse](SceneTree *tree, bool on) {
		// Must come before is_held is set: making the watcher resets the whole Mouse, and the wish
		// would be lost.
		mouse->watcher(tree);
		mouse->is_held = on;
		Scripts::load(path)->set("_freed_by_escape", false);
	});

	// What read() looks up by name, so a new name here has to fit its pattern.
	script.variable("_moved_this_frame", Vector2())
			.variable("_moved_this_physics", Vector2())
			.variable("_wheel_this_frame", 0.0)
			.variable("_wheel_this_physics", 0.0);
	script.method(D_METHOD("_input", "event"), [mouse](Node *, InputEvent *event) { mouse->hear(event); });
	script.method(D_METHOD("_unhandled_input", "event"),
			[mouse](Node *, InputEvent *event) { mouse->hear_unhandled(event); });
	// Takes the sum and leaves zero. It runs in every frame, so a frame without motion puts the
	// old value back to zero.
	script.method(D_METHOD("_process", "delta"), [mouse](Node *self, double) {
		self->set("_moved_this_frame", std::exchange(mouse->moved.for_the_frame, Vector2()));
		self->set("_wheel_this_frame", std::exchange(mouse->wheel.for_the_frame, 0.0));
	});
	script.method(D_METHOD("_physics_process", "delta"), [mouse](Node *self, double) {
		self->set("_moved_this_physics", std::exchange(mouse->moved.for_the_step, Vector2()));
		self->set("_wheel_this_physics", std::exchange(mouse->wheel.for_the_step, 0.0));
	});
}

} // namespace

static const ScriptFile file(path, "", [](ScriptBuilder &script) {
	script.extends("Node");
	add_where_it_points(script);
	add_what_it_does(script);
});
