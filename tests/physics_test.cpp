/*
 * Plays one table of walks with a character box among static blocks, once in 2D and once in 3D,
 * and compares where it ends and what it touches with worked-out numbers. Stage holds the nodes of
 * one case and turns metres into the types and units of its dimension and back, so the table needs
 * no second version. Every case gets a fresh Stage, adds its blocks and then the body, and drives
 * it from the physics_frame signal. A case that misses is reported, and the next one is played all
 * the same.
 */
#include "callables.hpp"
#include "test.hpp"

#include "engine/scene/frame_loop.hpp"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <cmath>
#include <cstring>
#include <functional>

using namespace godot;

namespace {

const double FRAME = 1.0 / 60;

// A stage measured in metres with y upwards, so that every case can be played in 2D and in 3D.
class Stage {
	Node *root = memnew(Node);

	// "CharacterBody" becomes "CharacterBody2D" or "CharacterBody3D".
	String named(const char *p_class) const { return vformat("%s%dD", p_class, dimensions); }

public:
	const int dimensions;
	// Pixels, or metres.
	const double unit;

	explicit Stage(int p_dimensions) : dimensions(p_dimensions), unit(p_dimensions == 2 ? 100 : 1) {
		SceneTree::get_singleton()->get_root()->add_child(root);
	}
	// Frees everything that was added with it, so no node from add() may be used after its stage.
	~Stage() { memdelete(root); }

	// Positions and velocities both go through here. In 2D, one metre up is (0, -100), as y points
	// down there; x() and y() undo this.
	Variant vector(double p_x, double p_y) const {
		return dimensions == 2 ? Variant(Vector2(real_t(p_x), real_t(-p_y)) * real_t(unit))
							   : Variant(Vector3(real_t(p_x), real_t(p_y), 0));
	}
	double x(const Variant &p_vector) const {
		return dimensions == 2 ? Vector2(p_vector).x / unit : Vector3(p_vector).x;
	}
	double y(const Variant &p_vector) const {
		return dimensions == 2 ? -Vector2(p_vector).y / unit : Vector3(p_vector).y;
	}

	static Ref<Resource> make(const char *p_class) {
		return Ref<Resource>(Object::cast_to<Resource>(ClassDB::instantiate(p_class)));
	}
	Ref<Resource> box(double p_width, double p_height) const {
		const Ref<Resource> shape = make(dimensions == 2 ? "RectangleShape2D" : "BoxShape3D");
		// Both sizes are whole lengths, not halves. The depth in 3D doesn't matter for the
		// expected numbers, as everything stays at z 0.
		shape->set("size", dimensions == 2 ? Variant(Vector2(real_t(p_width), real_t(p_height)) * real_t(unit))
										   : Variant(Vector3(real_t(p_width), real_t(p_height), 8)));
		return shape;
	}
	Ref<Resource> ball(double p_radius) const {
		const Ref<Resource> shape = make(dimensions == 2 ? "CircleShape2D" : "SphereShape3D");
		shape->set("radius", p_radius * unit);
		return shape;
	}

	// A collision object with one shape. Degrees count against the clock.
	Node *add(const char *p_class, double p_x, double p_y, const Ref<Resource> &p_shape, double p_degrees = 0) {
		Node *node = Object::cast_to<Node>(ClassDB::instantiate(named(p_class)));
		Node *shape = Object::cast_to<Node>(ClassDB::instantiate(named("CollisionShape")));
		shape->set("shape", p_shape);
		node->add_child(shape);
		node->set("position", vector(p_x, p_y));
		const real_t angle = real_t(p_degrees * Math_PI / 180);
		// With y pointing down, a positive angle turns clockwise on the screen, so 2D needs the
		// opposite sign to give the same slope.
		node->set("rotation", dimensions == 2 ? Variant(-angle) : Variant(Vector3(0, 0, angle)));
		root->add_child(node);
		return node;
	}

	// `p_do` comes when scripts would, in every physics frame.
	void play(int p_frames, const std::function<void()> &p_do = nullptr) {
		const Callable each = test::callable([&](const Array &) {
			if (p_do) {
				p_do();
			}
			return Variant();
		});
		// The same Callable has to serve for disconnecting, as two of them are equal only when
		// they share one Function. Left connected, it would refer to a p_do that is gone.
		SceneTree::get_singleton()->connect("physics_frame", each);
		for (int i = 0; i < p_frames; i++) {
			FrameLoop::get_singleton()->advance(FRAME);
		}
		SceneTree::get_singleton()->disconnect("physics_frame", each);
	}
};

void in_both(const std::function<void(Stage &)> &p_play) {
	for (int dimensions : { 2, 3 }) {
		Stage stage(dimensions);
		p_play(stage);
	}
}

// In metres, so 2D may be off by less than 0.3 pixels.
bool near(double p_a, double p_b, double p_by = 0.003) {
	return std::abs(p_a - p_b) < p_by;
}

// The position is the centre: the floor at y -0.5 with height 1 has its top at 0, and a box 2 high
// stands on it at y 1.
struct Block {
	double x, y, width, height, degrees;
};

struct Walk {
	const char *what;
	std::vector<Block> blocks;
	double x, y;
	// Set anew in every frame, as a walking action does; the speed upwards only at the start.
	double speed, rise;
	int frames;
	double end_x, end_y;
	// Words in the order floor, wall, ceiling, with one space between them; empty in the air.
	const char *touches;
};

} // namespace

TEST("a character box walks, falls, slides and stops where it should") {
	const Block floor = { 0, -0.5, 40, 1, 0 };
	const double slope = std::cos(Math_PI / 6);
	// Ends follow from the geometry. The wall at 3 begins at 2.5, so a box 1 wide stops at 2. Off
	// the edge, the box loses the floor at x 1.5 and falls for 14 frames: 9.8 / 3600 * 105 =
	// 0.286, which leaves 0.714. On the slope its uphill corner touches, half a metre from its
	// centre, hence the 0.25 beside the 0.5. Walking up, 2 m/s shrinks to 2 * cos² 30° = 1.5.
	const Walk walks[] = {
		{ "falls onto the floor", { floor }, 0, 3, 0, 0, 90, 0, 1, "floor" },
		{ "walks on the floor", { floor }, 0, 1, 3, 0, 60, 3, 1, "floor" },
		{ "stops at a wall", { floor, { 3, 2, 1, 4, 0 } }, 0, 1, 3, 0, 90, 2, 1, "floor wall" },
		{ "doesn't climb a step", { floor, { 3, 0, 1, 0.6, 0 } }, 0, 1, 3, 0, 90, 2, 1, "floor wall" },
		{ "bumps its head and falls back", { floor, { 0, 4, 4, 1, 0 } }, 0, 1, 0, 9, 12, 0, 2.5, "ceiling" },
		{ "is pushed out of a wall it starts in", { floor, { 1, 2, 1, 4, 0 } }, 0.2, 1, 0, 0, 2, 0, 1, "floor" },
		{ "starts in the floor", { floor }, 0, 0.7, 0, 0, 2, 0, 1, "floor" },
		{ "walks off an edge", { { 0, -0.5, 2, 1, 0 } }, 0, 1, 3, 0, 45, 2.25, 0.714, "" },
		{ "stands on a gentle slope", { { 0, 0, 20, 1, 30 } }, 0, 2, 0, 0, 90, 0, 1 + (0.5 + 0.25) / slope, "floor" },
		{ "walks up it and is slower for it", { { 0, 0, 20, 1, 30 } }, 0, 1 + 0.75 / slope, 2, 0, 60, 1.5,
				1 + 0.75 / slope + 1.5 * std::tan(Math_PI / 6), "floor" },
		{ "goes down it without leaving the ground", { { 0, 0, 20, 1, 30 } }, 0, 1 + 0.75 / slope, -2, 0, 12, -0.4,
				1 + 0.75 / slope - 0.4 * std::tan(Math_PI / 6), "floor" },
	};
	in_both([&](Stage &stage) {
		for (const Walk &walk : walks) {
			// The stage handed in stays empty and only tells the dimension. This one goes after
			// each walk, so no blocks are left for the next.
			Stage place(stage.dimensions);
			for (const Block &block : walk.blocks) {
				place.add("StaticBody", block.x, block.y, place.box(block.width, block.height), block.degrees);
			}
			Node *body = place.add("CharacterBody", walk.x, walk.y, place.box(1, 2));
			// Chosen by its text, so rewording that case takes the snapping away. 0.1 m is 10
			// pixels in 2D.
			if (strstr(walk.what, "without leaving")) {
				body->set("floor_snap_length", 0.1 * place.unit);
			}
			double speed = 0;
			double rise = walk.rise;
			const auto step = [&] {
				if (!body->call("is_on_floor")) {
					rise -= 9.8 * FRAME;
				}
				body->set("velocity", place.vector(speed, rise));
				body->call("move_and_slide");
				// Sliding changes the velocity: a ceiling takes the speed upwards, a floor the
				// fall. Without reading it back, the box would go on pressing against what it hit.
				rise = place.y(body->get("velocity"));
			};
			if (walk.speed != 0) {
				// Whoever walks has stood before.
				place.play(2, step);
				// The step refers to this variable, so it walks from the next frame on.
				speed = walk.speed;
			}
			place.play(walk.frames, step);
			String touches;
			for (const char *what : { "floor", "wall", "ceiling" }) {
				if (body->call(String("is_on_") + what)) {
					touches += (touches.is_empty() ? "" : " ") + String(what);
				}
			}
			const Variant end = body->get("position");
			if (!near(place.x(end), walk.end_x) || !near(place.y(end), walk.end_y) || touches != String(walk.touches)) {
				test::fail(__FILE__, __LINE__,
						vformat("%dD, %s: at (%f, %f) on \"%s\", not (%f, %f) on \"%s\"", place.dimensions, walk.what,
								place.x(end), place.y(end), touches, walk.end_x, walk.end_y, walk.touches));
			}
		}
	});
}
