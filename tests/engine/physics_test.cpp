/*
 * Plays small physics scenes in the running Godot engine and compares where bodies end, what they
 * touch and which signals they send with numbers worked out by hand. Most cases build a Stage,
 * which turns metres with y upwards into engine units, add bodies by class name, and call play()
 * to advance the engine frame by frame with a callback in each physics frame. in_both() runs one
 * case in 2D and then in 3D, each on a fresh Stage. The scene tree is shared by the tests, so a
 * Stage frees its nodes at its end, and whatever a case changes on the tree itself has to be put
 * back.
 */
#include "support/callables.hpp"
#include "support/designs.hpp"
#include "support/reports.hpp"
#include "support/test.hpp"

#include "engine/scene/frame_loop.hpp"
#include "engine/script/cpp_script.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/physics_direct_body_state2d.hpp>
#include <godot_cpp/classes/physics_direct_body_state3d.hpp>
#include <godot_cpp/classes/physics_point_query_parameters2d.hpp>
#include <godot_cpp/classes/physics_server2d.hpp>
#include <godot_cpp/classes/physics_server3d.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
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
	// Parent of everything that add() makes, so that freeing it clears the whole stage.
	Node *root = memnew(Node);

	// Completes a class name: "RigidBody" becomes "RigidBody2D" or "RigidBody3D". Names given to
	// add() must therefore come without the ending.
	String named(const char *p_class) const { return vformat("%s%dD", p_class, dimensions); }

public:
	const int dimensions;
	// Pixels, or metres.
	const double unit;

	// The root enters the tree here, so that nodes which add() hangs below it enter the tree at
	// once.
	explicit Stage(int p_dimensions) : dimensions(p_dimensions), unit(p_dimensions == 2 ? 100 : 1) {
		SceneTree::get_singleton()->get_root()->add_child(root);
	}
	// Frees at once and takes all children along. Node pointers that add() returned are dangling
	// after this.
	~Stage() { memdelete(root); }

	// Godot's 2D y axis points down, hence the minus sign. (1, 2) becomes (100, -200) in 2D and
	// (1, 2, 0) in 3D. Velocities, impulses and motions go through here as well as places.
	Variant vector(double p_x, double p_y) const {
		return dimensions == 2 ? Variant(Vector2(real_t(p_x), real_t(-p_y)) * real_t(unit))
							   : Variant(Vector3(real_t(p_x), real_t(p_y), 0));
	}
	// x() and y() undo vector(), the division by the unit included. A normal has no unit, so
	// callers multiply the result by `unit` again to get its real length.
	double x(const Variant &p_vector) const {
		return dimensions == 2 ? Vector2(p_vector).x / unit : Vector3(p_vector).x;
	}
	double y(const Variant &p_vector) const {
		return dimensions == 2 ? -Vector2(p_vector).y / unit : Vector3(p_vector).y;
	}

	// Static, as it needs no stage: sizes set on the result are in engine units, not in metres.
	static Ref<Resource> make(const char *p_class) {
		return Ref<Resource>(Object::cast_to<Resource>(ClassDB::instantiate(p_class)));
	}
	// Takes full sizes, not halves. In 3D the box is 8 deep around z = 0, from -4 to 4, which
	// leaves room for cases that also move along z.
	Ref<Resource> box(double p_width, double p_height) const {
		const Ref<Resource> shape = make(dimensions == 2 ? "RectangleShape2D" : "BoxShape3D");
		shape->set("size",
				dimensions == 2 ? Variant(Vector2(real_t(p_width), real_t(p_height)) * real_t(unit))
								: Variant(Vector3(real_t(p_width), real_t(p_height), 8)));
		return shape;
	}
	Ref<Resource> ball(double p_radius) const {
		const Ref<Resource> shape = make(dimensions == 2 ? "CircleShape2D" : "SphereShape3D");
		shape->set("radius", p_radius * unit);
		return shape;
	}

	// The height includes both round ends, so it has to be at least twice the radius: 0.5 and 2
	// leave a straight part of 1 metre.
	Ref<Resource> capsule(double p_radius, double p_height) const {
		const Ref<Resource> shape = make(dimensions == 2 ? "CapsuleShape2D" : "CapsuleShape3D");
		shape->set("height", p_height * unit);
		shape->set("radius", p_radius * unit);
		return shape;
	}

	// A collision object with one shape. Degrees count against the clock.
	Node *add(const char *p_class, double p_x, double p_y, const Ref<Resource> &p_shape, double p_degrees = 0) {
		// The collision shape becomes child 0 of the returned node; tests that switch it off or
		// shift it rely on that and fetch it with get_child(0).
		Node *node = Object::cast_to<Node>(ClassDB::instantiate(named(p_class)));
		Node *shape = Object::cast_to<Node>(ClassDB::instantiate(named("CollisionShape")));
		shape->set("shape", p_shape);
		node->add_child(shape);
		// Place and angle are set before the node enters the tree, so that the body starts there
		// instead of being moved there from the origin.
		node->set("position", vector(p_x, p_y));
		const real_t angle = real_t(p_degrees * Math::PI / 180);
		// With y pointing down a positive 2D angle turns clockwise, so the sign is flipped to make
		// 30 degrees lean the same way in both. In 3D the turn is about z, which keeps the scene
		// in the plane.
		node->set("rotation", dimensions == 2 ? Variant(-angle) : Variant(Vector3(0, 0, angle)));
		root->add_child(node);
		return node;
	}

	// The server's own view of a body, which may be ahead of the node's properties: right after an
	// impulse it has the new speed while the node still tells the old one. The cast gives both
	// branches one type.
	Object *state_of(Node *p_body) const {
		const RID rid = p_body->call("get_rid");
		return dimensions == 2 ? static_cast<Object *>(PhysicsServer2D::get_singleton()->body_get_direct_state(rid))
							   : PhysicsServer3D::get_singleton()->body_get_direct_state(rid);
	}

	// `p_do` comes when scripts would, in every physics frame.
	void play(int p_frames, const std::function<void()> &p_do = nullptr) {
		// Captures p_do by reference, which holds only because the callable is disconnected before
		// play() returns.
		const Callable each = test::callable([&](const Array &) {
			if (p_do) {
				p_do();
			}
			return Variant();
		});
		SceneTree::get_singleton()->connect("physics_frame", each);
		// Advances the whole tree, not just this stage: two stages alive at once would both move
		// on.
		for (int i = 0; i < p_frames; i++) {
			FrameLoop::get_singleton()->advance(FRAME);
		}
		// Without this the callback would run again in the next play(), with references to locals
		// that are gone.
		SceneTree::get_singleton()->disconnect("physics_frame", each);
	}
};

// The first stage is destroyed before the second is made, so no 2D body is left over in the 3D
// run. Whatever p_play keeps outside the stage is shared by both runs.
void in_both(const std::function<void(Stage &)> &p_play) {
	for (int dimensions : { 2, 3 }) {
		Stage stage(dimensions);
		p_play(stage);
	}
}

// The default of 3 millimetres is 0.3 pixels in 2D. A NaN on either side compares false and so
// counts as not near.
bool near(double p_a, double p_b, double p_by = 0.003) {
	return std::abs(p_a - p_b) < p_by;
}

// Takes the line as an argument because __LINE__ in here would be the same for every caller;
// CHECK_NEAR passes its own, along with the text of the checked expression.
void check_near(double p_is, double p_wanted, double p_by, const char *p_text, int p_line) {
	if (!near(p_is, p_wanted, p_by)) {
		test::fail(__FILE__, p_line, vformat("%s is %f, not %f", p_text, p_is, p_wanted));
	}
}
#define CHECK_NEAR(m_is, m_wanted, m_by) check_near(m_is, m_wanted, m_by, #m_is, __LINE__)

// x and y are the centre, so a floor of height 1 at y = -0.5 has its top at 0. Degrees count as in
// Stage::add().
struct Block {
	double x, y, width, height, degrees;
};

struct Walk {
	// More than a label: the test looks for "without leaving" in it to turn on floor snapping, so
	// rewording that case changes how it runs.
	const char *what;
	std::vector<Block> blocks;
	// Where the centre of the character starts, a box 1 wide and 2 high; on a floor with its top
	// at 0 it stands at y = 1.
	double x, y;
	// Set anew in every frame, as a walking action does; the speed upwards only at the start.
	double speed, rise;
	// Frames that count for the result. A case with a speed first gets two more, in which it only
	// stands.
	int frames;
	double end_x, end_y;
	const char *touches;
};

// Goes round in a circle, whatever pulls on it.
const ScriptFile circling("res://circling.gd", "", [](ScriptBuilder &script) {
	// The engine calls this method during a step with the body's state. Setting the velocity there
	// replaces what gravity added. Frames times FRAME is time in seconds, taken as an angle, so
	// the direction turns by one radian a second at a steady 100 pixels a second.
	script.extends("RigidBody2D")
			.method(D_METHOD("_integrate_forces", "state"), [](RigidBody2D *self, PhysicsDirectBodyState2D *state) {
				state->set_linear_velocity(
						Vector2(0, 100).rotated(real_t(Engine::get_singleton()->get_physics_frames() * FRAME)));
			});
});

} // namespace

TEST("a character box walks, falls, slides and stops where it should") {
	const Block floor = { 0, -0.5, 40, 1, 0 };
	// A slab 1 thick and tilted by 30 degrees has its surface 0.5 / cos = 0.577 above its centre.
	// The box touches it with its uphill corner, half a metre to the side, where the surface is
	// 0.5 * tan = 0.289 higher. Together that is 0.75 / cos = 0.866, so the character's centre
	// stands at 1.866.
	const double slope = std::cos(Math::PI / 6);
	// Ends follow from the numbers in each row. A wall at x = 3, 1 wide, has its face at 2.5 and
	// stops a centre at 2. Off the edge, 45 frames at 3 metres a second give 2.25; support ends at
	// 1.5, and 14 growing falls of 9.8 * FRAME * FRAME times 1 to 14 add up to 0.286, which leaves
	// 0.714. Uphill, 2 metres shrink to 2 * cos² = 1.5, while downhill the sideways speed is kept:
	// 12 frames give 0.4.
	const Walk walks[] = {
		{ "falls onto the floor", { floor }, 0, 3, 0, 0, 90, 0, 1, "floor" },
		{ "walks on the floor", { floor }, 0, 1, 3, 0, 60, 3, 1, "floor" },
		{ "stops at a wall", { floor, { 3, 2, 1, 4, 0 } }, 0, 1, 3, 0, 90, 2, 1, "floor wall" },
		{ "doesn't climb a step", { floor, { 3, 0, 1, 0.6, 0 } }, 0, 1, 3, 0, 90, 2, 1, "floor wall" },
		{ "bumps its head and falls back", { floor, { 0, 4, 4, 1, 0 } }, 0, 1, 0, 9, 12, 0, 2.5, "ceiling" },
		{ "is pushed out of a corner it starts in", { floor, { 1, 2, 1, 4, 0 } }, 0.2, 0.8, 0, 0, 2, 0, 1, "floor" },
		{ "starts deep in the floor", { floor }, 0, 0.7, 0, 0, 2, 0, 1, "floor" },
		{ "walks off an edge", { { 0, -0.5, 2, 1, 0 } }, 0, 1, 3, 0, 45, 2.25, 0.714, "" },
		{ "slides down a steep slope", { { 0, 0, 20, 1, 60 } }, 0, 2 + std::sqrt(0.75), 0, 0, 30, -0.548, 1.917,
				"wall" },
		{ "stands on a gentle slope", { { 0, 0, 20, 1, 30 } }, 0, 2, 0, 0, 90, 0, 1 + (0.5 + 0.25) / slope, "floor" },
		{ "walks up it and is slower for it", { { 0, 0, 20, 1, 30 } }, 0, 1 + 0.75 / slope, 2, 0, 60, 1.5,
				1 + 0.75 / slope + 1.5 * std::tan(Math::PI / 6), "floor" },
		{ "walks up to a wall on it", { { 0, 0, 20, 1, 30 }, { 3, 4, 1, 9, 0 } }, 0, 1 + 0.75 / slope, 2, 0, 120, 2,
				1 + 0.75 / slope + 2 * std::tan(Math::PI / 6), "floor wall" },
		{ "goes down it without leaving the ground", { { 0, 0, 20, 1, 30 } }, 0, 1 + 0.75 / slope, -2, 0, 12, -0.4,
				1 + 0.75 / slope - 0.4 * std::tan(Math::PI / 6), "floor" },
	};
	in_both([&](Stage &stage) {
		for (const Walk &walk : walks) {
			// Every walk gets a stage of its own, so the blocks of one don't stand in the way of
			// another. The outer stage only supplies the number of dimensions.
			Stage place(stage.dimensions);
			for (const Block &block : walk.blocks) {
				place.add("StaticBody", block.x, block.y, place.box(block.width, block.height), block.degrees);
			}
			Node *body = place.add("CharacterBody", walk.x, walk.y, place.box(1, 2));
			if (strstr(walk.what, "without leaving")) {
				// Downhill the ground drops by 2 * FRAME * tan 30° = 0.019 metres a frame, well
				// within the 0.1 that snapping bridges.
				body->set("floor_snap_length", 0.1 * place.unit);
			}
			double speed = 0;
			double rise = walk.rise;
			// One frame of a simple walking script. It holds `speed` and `rise` by reference, so
			// setting `speed` after the two standing frames starts the walk without a new
			// callback. is_on_floor() answers for the previous move, so the first frame counts as
			// falling.
			const auto step = [&] {
				if (!body->call("is_on_floor")) {
					rise -= 9.8 * FRAME;
				}
				body->set("velocity", place.vector(speed, rise));
				body->call("move_and_slide");
				// Read back because move_and_slide() alters the velocity on contact: a landing
				// ends the fall, and a ceiling ends the jump. Kept as it was, the fall would grow
				// on while the character stands.
				rise = place.y(body->get("velocity"));
			};
			if (walk.speed != 0) {
				// Whoever walks has stood before.
				place.play(2, step);
				speed = walk.speed;
			}
			place.play(walk.frames, step);
			String touches;
			// The order here fixes how `touches` must be written in the table: "floor wall", not
			// "wall floor".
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

TEST("a rounded character gets over seams and low steps, and never loses the floor to what stops it") {
	const Block floor = { 0, -0.5, 40, 1, 0 };
	std::vector<Block> tiles;
	// 17 tiles, each half a metre wide with its top at 0, cover x from -1.25 to 7.25 without gaps.
	// The walk from 0 to 6 crosses a seam every half metre.
	for (int i = -2; i < 15; i++) {
		tiles.push_back({ 0.5 * i, -0.25, 0.5, 0.5, 0 });
	}
	// Steeper than the 45 degrees that Godot takes as a floor by default, so the slope must act as
	// a wall. The block's own angle of 50 in the table has to match.
	const double steep = 50 * Math::PI / 180;
	// 120 frames at 3 metres a second reach x = 6. The steps begin at x = 2. The low one is 0.1
	// high and costs one frame, 0.05. The higher one has its edge at 0.3, which is 0.2 below the
	// centre of the round foot, so the foot stops sqrt(0.25 - 0.04) = 0.458 before it. A circle
	// touching both floor and slope stands 0.5 * tan 25° = 0.233 before the line where they meet.
	const struct {
		const char *what;
		std::vector<Block> blocks;
		double end_x, end_y;
	} walks[] = {
		{ "over tiles", tiles, 6, 1 },
		{ "up a step that its foot meets from above", { floor, { 12, 0, 20, 0.2, 0 } }, 5.95, 1.1 },
		{ "against a higher one", { floor, { 12, 0, 20, 0.6, 0 } }, 2 - std::sqrt(0.25 - 0.04), 1 },
		{ "against a steep slope", { floor, { 2, -0.5 / std::cos(steep), 30, 1, 50 } }, 2 - 0.5 * std::tan(steep / 2),
				1 },
	};
	for (const auto &walk : walks) {
		in_both([&](Stage &stage) {
			for (const Block &block : walk.blocks) {
				stage.add("StaticBody", block.x, block.y, stage.box(block.width, block.height), block.degrees);
			}
			Node *body = stage.add("CharacterBody", 0, 1, stage.capsule(0.5, 2));
			body->set("floor_snap_length", 0.1 * stage.unit);
			int frames_in_air = 0;
			// The slight push downwards is only there while no floor is felt, as in the first
			// frame. Counting comes after the move, so even that first frame has to find the
			// floor.
			stage.play(120, [&] {
				body->set("velocity", stage.vector(3, body->call("is_on_floor") ? 0 : -0.1));
				body->call("move_and_slide");
				frames_in_air += !body->call("is_on_floor");
			});
			const Variant end = body->get("position");
			if (!near(stage.x(end), walk.end_x, 0.01) || !near(stage.y(end), walk.end_y) || frames_in_air > 0) {
				test::fail(__FILE__, __LINE__,
						vformat("%s it comes to %s, %d frames in the air", walk.what, end, frames_in_air));
			}
		});
	}
}

TEST("a character that walks into a corner comes to rest there") {
	// The angle between the two walls, seen from above.
	for (const double degrees : { 30, 90, 120 }) {
		Stage stage(3);
		stage.add("StaticBody", 0, -0.5, stage.box(40, 1));
		// Two walls whose faces meet at x = 4.
		const real_t half = real_t(degrees * Math::PI / 360);
		// Each slab is turned by half the angle about y and then shifted outwards by half its
		// thickness of 1, along its own normal (sin, 0, ±cos). That puts its inner face, not its
		// middle, through x = 4, z = 0.
		for (const real_t side : { -1, 1 }) {
			const Ref<Resource> slab = stage.make("BoxShape3D");
			slab->set("size", Vector3(20, 6, 1));
			Node *wall = stage.add("StaticBody", 0, 0, slab);
			wall->set("rotation", Vector3(0, side * half, 0));
			wall->set("position", Vector3(4, 2, 0) + Vector3(std::sin(half), 0, side * std::cos(half)) * 0.5);
		}
		Node *body = stage.add("CharacterBody", 0, 1, stage.capsule(0.5, 2));
		const auto walk = [&] {
			// The sideways 0.7 makes it meet one wall before the other, so it has to slide into
			// the corner instead of hitting both at once.
			body->set("velocity", Vector3(3, body->call("is_on_floor") ? 0 : -1, 0.7f));
			body->call("move_and_slide");
		};
		stage.play(120, walk);
		// Looks at four frames in a row, since a character that trembles between the walls could
		// be in the right place in just one of them.
		for (int i = 0; i < 4; i++) {
			stage.play(1, walk);
			// A circle of radius 0.5 that touches both faces has its centre 0.5 / sin(half) from
			// the corner: 0.707 for 90 degrees, so x = 3.293, and 1.932 for 30 degrees.
			CHECK_NEAR(Vector3(body->get("position")).distance_to(Vector3(4 - 0.5f / std::sin(half), 1, 0)), 0, 0.003);
			CHECK(body->call("is_on_floor") && body->call("is_on_wall"));
		}
	}
}

TEST("a character is carried by what it stands on, and lets one-way floors pass from below") {
	in_both([](Stage &stage) {
		stage.add("StaticBody", 8, -0.5, stage.box(4, 1));
		Node *lift = stage.add("AnimatableBody", 0, -0.5, stage.box(4, 1));
		Node *rider = stage.add("CharacterBody", 0.5, 1, stage.box(1, 2));
		double x = 0;
		const auto ride = [&](double speed) {
			// `speed` is a parameter of the outer lambda and gone when the callback runs, so it is
			// copied; the rest lives in the test and is taken by reference.
			return [&, speed] {
				x += speed * FRAME;
				lift->set("position", stage.vector(x, -0.5));
				rider->set("velocity", stage.vector(0, rider->call("is_on_floor") ? 0 : -1));
				rider->call("move_and_slide");
			};
		};
		// A few frames at rest let the rider find its floor before the lift starts. After 60
		// frames at 2 metres a second the lift is at x = 2.
		stage.play(3, ride(0));
		stage.play(60, ride(2));
		// One frame behind, as the lift's speed is known once it has moved.
		CHECK_NEAR(stage.x(rider->get("position")), 0.5 + 2 - 2 * FRAME, 0.003);
		CHECK_NEAR(stage.x(rider->call("get_platform_velocity")), 2, 0.003);
		CHECK(bool(rider->call("is_on_floor")));

		// Off it goes, with the speed it had.
		rider->set("velocity", stage.vector(0, 5));
		rider->call("move_and_slide");
		// The velocity set for the jump had no sideways part, so the 2 comes from the lift being
		// left.
		CHECK_NEAR(stage.x(rider->get("velocity")), 2, 0.01);
	});

	// Up and down, on a lift that is gone in the end.
	in_both([](Stage &stage) {
		Node *lift = stage.add("AnimatableBody", 0, -0.5, stage.box(4, 1));
		Node *rider = stage.add("CharacterBody", 1, 1, stage.box(1, 2));
		Node *crate = stage.add("RigidBody", -1, 0.5, stage.box(1, 1));
		double y = 0;
		int frames_in_air = 0;
		// Rest, up by 2 metres, down by 2, rest. `y` runs on from one part to the next and is the
		// height of the lift's top.
		for (const double speed : { 0, 2, -2, 0 }) {
			stage.play(60, [&] {
				y += speed * FRAME;
				lift->set("position", stage.vector(0, y - 0.5));
				const bool in_air = !rider->call("is_on_floor");
				frames_in_air += in_air;
				rider->set("velocity", stage.vector(0, in_air ? -1 : 0));
				rider->call("move_and_slide");
			});
			// The rider is one frame behind, 0.033 metres at this speed, while the crate, moved by
			// the step itself, is checked against the lift's present height.
			CHECK_NEAR(stage.y(rider->get("position")), 1 + y - speed * FRAME, 0.003);
			CHECK_NEAR(stage.y(crate->get("position")), 0.5 + y, 0.01);
		}
		// The one frame allowed is the very first, when is_on_floor() is asked before any move.
		CHECK(frames_in_air <= 1);
		stage.play(60);
		CHECK(bool(crate->get("sleeping")));
		// Moving the floor away has to wake the crate that sleeps on it; asleep, it would hang at
		// its old height.
		lift->set("position", stage.vector(50, 0));
		stage.play(30);
		CHECK(stage.y(crate->get("position")) < 0);
	});

	Stage stage(2);
	Node *ledge = stage.add("StaticBody", 0, 0, stage.box(4, 0.2));
	// The property belongs to the collision shape, not to the body.
	ledge->get_child(0)->set("one_way_collision", true);
	Node *body = stage.add("CharacterBody", 0, -2, stage.box(1, 1));
	// 9 metres a second carry it about 4.1 metres up, from -2 to about 2.1 and so clear of the
	// ledge. It comes down within the two seconds and rests on the top at 0.1 with half its height
	// above, at 0.6.
	double rise = 9;
	stage.play(120, [&] {
		rise -= 9.8 * FRAME;
		body->set("velocity", stage.vector(0, rise));
		body->call("move_and_slide");
		rise = stage.y(body->get("velocity"));
	});
	CHECK_NEAR(stage.y(body->get("position")), 0.6, 0.003);
	CHECK(bool(body->call("is_on_floor")));

	Node *ball = stage.add("RigidBody", 1, -2, stage.ball(0.25));
	ball->set("linear_velocity", stage.vector(0, 9));
	stage.play(40);
	CHECK(stage.y(ball->get("position")) > 0.5);
	stage.play(120);
	CHECK_NEAR(stage.y(ball->get("position")), 0.35, 0.01);

	// In a paused tree a body stays exactly where it is put. The pause belongs to the shared tree,
	// so it must be lifted again before the test ends, or later tests would stand still.
	SceneTree::get_singleton()->set_pause(true);
	ball->set("position", stage.vector(1, 3));
	stage.play(30);
	CHECK_EQ(ball->get("position"), stage.vector(1, 3));
	SceneTree::get_singleton()->set_pause(false);
	stage.play(30);
	CHECK(stage.y(ball->get("position")) < 2.9);
}

TEST("a floating character slides along everything and has no floor") {
	in_both([](Stage &stage) {
		stage.add("StaticBody", 0, -0.5, stage.box(40, 1));
		Node *body = stage.add("CharacterBody", 0, 0.5, stage.box(1, 1));
		// 1 is MOTION_MODE_FLOATING, in which no surface counts as a floor.
		body->set("motion_mode", 1);
		// (3, -3) is 4.243 long. A floating character spends that whole length along the floor, so
		// one second takes it 3 * sqrt(2) metres and not 3.
		stage.play(60, [&] {
			body->set("velocity", stage.vector(3, -3));
			body->call("move_and_slide");
		});
		// Sliding costs it no speed.
		CHECK_NEAR(stage.x(body->get("position")), 3 * std::sqrt(2), 0.03);
		CHECK_NEAR(stage.y(body->get("position")), 0.5, 0.003);
		CHECK(!body->call("is_on_floor"));
		// The ground under it is reported as a wall, with a normal that points up.
		CHECK(bool(body->call("is_on_wall")));
		CHECK_NEAR(stage.y(body->get("velocity")), -3, 0.003);
		CHECK_NEAR(stage.y(body->call("get_wall_normal")) * stage.unit, 1, 0.003);
	});
}

TEST("on the ground a character keeps going along a wall it meets at an angle") {
	Stage stage(3);
	stage.add("StaticBody", 0, -0.5, stage.box(40, 1));
	stage.add("StaticBody", 3, 2, stage.box(1, 4));
	Node *body = stage.add("CharacterBody", 0, 1, stage.box(1, 2));
	// Returns a callback that outlives the call, hence the copies of x and z.
	const auto walk = [&](double x, double z) {
		return [&, x, z] {
			const double fall = body->call("is_on_floor") ? 0 : -1;
			body->set("velocity", Vector3(real_t(x), real_t(fall), real_t(z)));
			body->call("move_and_slide");
		};
	};
	stage.play(2, walk(0, 0));
	// (3, 1.5) meets the wall 26.6 degrees off its normal, beyond the 15 degrees of Godot's
	// default wall_min_slide_angle, so it slides and keeps its 1.5 along z. The later (3, 0.1) is
	// only 1.9 degrees off.
	stage.play(60, walk(3, 1.5));
	CHECK_NEAR(Vector3(body->get("position")).x, 2, 0.003);
	CHECK_NEAR(Vector3(body->get("position")).z, 1.5, 0.01);
	CHECK_NEAR(Vector3(body->get("velocity")).x, 0, 0.001);
	CHECK_NEAR(Vector3(body->get("velocity")).z, 1.5, 0.001);
	// Head on it stays.
	stage.play(30, walk(3, 0.1));
	// Thirty frames at 0.1 would have added 0.05, five times the tolerance.
	CHECK_NEAR(Vector3(body->get("position")).z, 1.5, 0.01);
}

TEST("a motion is tried without moving anything") {
	in_both([](Stage &stage) {
		// The wall's face is at 2.5 and the ball's radius 0.5, so there are exactly 2 metres of
		// free way: 1.9 is free and 2.1 is not.
		Node *wall = stage.add("StaticBody", 3, 0, stage.box(1, 4));
		Node *body = stage.add("CharacterBody", 0, 0, stage.ball(0.5));
		const Variant here = body->get("global_transform");
		CHECK(!body->call("test_move", here, stage.vector(1.9, 0)));
		CHECK(bool(body->call("test_move", here, stage.vector(2.1, 0))));

		// The second argument asks for a test only; the body's position is compared at the end to
		// prove it.
		const Ref<RefCounted> hit = body->call("move_and_collide", stage.vector(4, 0), true);
		REQUIRE(hit.is_valid());
		// It is known to a 256th of the motion.
		CHECK_NEAR(stage.x(hit->call("get_travel")), 1.984, 0.003);
		// 4 / 256 is 0.016, so the way is cut at 1.984 instead of 2, and travel and remainder
		// still add up to 4.
		CHECK_NEAR(stage.x(hit->call("get_remainder")), 2.016, 0.003);
		CHECK_NEAR(stage.x(hit->call("get_position")), 2.5, 0.003);
		CHECK_NEAR(stage.x(hit->call("get_normal")) * stage.unit, -1, 0.003);
		CHECK_EQ(hit->call("get_collider"), Variant(wall));
		CHECK_EQ(body->get("position"), stage.vector(0, 0));

		// In 3D what it starts in bars no way out or along, and counts only for who asks about being pushed out.
		const Variant inside = stage.dimensions == 2 ? Variant(Transform2D(0, stage.vector(2.2, 0)))
													 : Variant(Transform3D(Basis(), stage.vector(2.2, 0)));
		// At 2.2 the ball reaches 2.7 and so is 0.2 deep in the wall. Going further in is a hit in
		// both dimensions.
		CHECK(bool(body->call("test_move", inside, stage.vector(1, 0))));
		// The last argument makes being pushed out count as a hit, which is why no motion at all
		// is enough here.
		CHECK(bool(body->call("test_move", inside, stage.vector(0, 0), Variant(), 0.001 * stage.unit, true)));
		const bool is_stuck = stage.dimensions == 2;
		CHECK_EQ(bool(body->call("test_move", inside, stage.vector(0, 1))), is_stuck);
		CHECK_EQ(bool(body->call("test_move", inside, stage.vector(-1, 0), hit)), is_stuck);
		// `hit` is filled anew by the call before. In 2D the travel is only the push out of 0.2;
		// in 3D the full metre of motion comes on top.
		CHECK_NEAR(stage.x(hit->call("get_travel")), is_stuck ? -0.2 : -1.2, 0.003);
		CHECK(bool(body->call("test_move", wall->get("global_transform"), stage.vector(0, 0))));

		// Whom it doesn't mind: on other layers, excepted, switched off or gone.
		const auto is_free = [&] { return !body->call("test_move", here, stage.vector(4, 0)); };
		// The wall is on layer 1 by default, so a mask of 2 misses it until the wall moves to
		// layer 2 as well.
		body->set("collision_mask", 2);
		CHECK(is_free());
		wall->set("collision_layer", 2);
		CHECK(!is_free());
		// Set on the wall, yet it also holds for the motion of the other body.
		wall->call("add_collision_exception_with", body);
		CHECK(is_free());
		wall->call("remove_collision_exception_with", body);
		CHECK(!is_free());
		wall->get_child(0)->set("disabled", true);
		CHECK(is_free());
		// A shape that is switched on again or moved away is found from the next step on.
		wall->get_child(0)->set("disabled", false);
		CHECK(is_free());
		stage.play(1);
		CHECK(!is_free());
		wall->get_child(0)->set("position", stage.vector(0, 5));
		stage.play(1);
		CHECK(is_free());
		// Back in the way at once as a property, but the space still has the shape 5 metres up
		// until the step.
		wall->get_child(0)->set("position", stage.vector(0, 0));
		CHECK(is_free());
		stage.play(1);
		// Switching the whole body off or on takes effect without a step, unlike changes to its
		// shape.
		wall->set_process_mode(Node::PROCESS_MODE_DISABLED);
		CHECK(is_free());
		wall->set_process_mode(Node::PROCESS_MODE_INHERIT);
		CHECK(!is_free());
		memdelete(wall);
		CHECK(is_free());
	});
}

TEST("rigid bodies fall, bounce, rest, sleep and do what forces tell them") {
	in_both([](Stage &stage) {
		Node *ball = stage.add("RigidBody", 0, 20, stage.ball(0.5));
		// After a second, with a tenth of the speed lost to the air in each.
		stage.play(60);
		double speed = 0;
		double fallen = 0;
		// Repeats the engine's step in its order: damping, then gravity, then the move with the
		// new speed. The first round gives a speed of 0.163 and a fall of 0.0027. Another order
		// would miss the narrow tolerance on the position.
		for (int i = 0; i < 60; i++) {
			speed = speed * (1 - 0.1 * FRAME) + 9.8 * FRAME;
			fallen += speed * FRAME;
		}
		// The node hears of the last step in the next frame.
		stage.play(1);
		CHECK_NEAR(stage.y(ball->get("linear_velocity")), -speed, 0.01);
		CHECK_NEAR(stage.y(ball->get("position")), 20 - fallen, 0.0002);

		stage.add("StaticBody", 0, -0.5, stage.box(40, 1));
		Node *crate = stage.add("RigidBody", 10, 0.6, stage.box(1, 1));
		stage.play(180);
		CHECK_NEAR(stage.y(crate->get("position")), 0.5, 0.02);
		CHECK(bool(crate->get("sleeping")));
		crate->call("apply_central_impulse", stage.vector(-3, 0));
		// The node still tells the old speed while the server has the new one. With the default
		// mass of 1 an impulse of 3 gives 3 metres a second.
		CHECK_NEAR(stage.x(crate->get("linear_velocity")), 0, 0.003);
		CHECK_NEAR(stage.x(stage.state_of(crate)->get("linear_velocity")), -3, 0.003);
		// An impulse has to wake the body as well, or it would not move.
		CHECK(!crate->get("sleeping"));
		crate->set("freeze", true);
		const Variant frozen = crate->get("position");
		stage.play(10);
		CHECK_EQ(crate->get("position"), frozen);
	});
}

TEST("areas and rigid bodies tell who comes and who goes") {
	in_both([](Stage &stage) {
		PackedStringArray heard;
		// The callable lives on after hear() returns, so it copies the `signal` pointer and refers
		// to `heard`, which lasts as long as the test's body.
		const auto hear = [&](Node *by, const char *signal) {
			by->connect(signal, test::callable([&heard, signal](const Array &arguments) {
				heard.push_back(String(signal) + " " + Object::cast_to<Node>(arguments[0])->get_name());
				return Variant();
			}));
		};
		// Empties the list as it reads it, so that each check sees only what came since the last
		// one.
		const auto take = [&] {
			const String taken = String(", ").join(heard);
			heard.clear();
			return taken;
		};
		Node *area = stage.add("Area", 0, 0, stage.box(2, 2));
		Node *other = stage.add("Area", 5, 0, stage.box(2, 2));
		Node *body = stage.add("CharacterBody", -5, 0, stage.box(1, 1));
		other->set_name("other");
		body->set_name("body");
		for (const char *signal : { "body_entered", "body_exited", "area_entered", "area_exited" }) {
			hear(area, signal);
		}
		stage.play(2);
		CHECK_EQ(take(), String());

		body->set("position", stage.vector(0, 0));
		other->set("position", stage.vector(1, 0));
		// Entering takes time: nothing after one frame, the area after two, the body after three.
		// The checks hold this order fixed.
		stage.play(1);
		CHECK(!area->call("overlaps_area", other));
		stage.play(1);
		CHECK_EQ(take(), String("area_entered other"));
		stage.play(1);
		CHECK_EQ(take(), String("body_entered body"));
		CHECK_EQ(area->call("get_overlapping_bodies"), Variant(Array::make(body)));
		CHECK_EQ(area->call("get_overlapping_areas"), Variant(Array::make(other)));
		stage.play(5);
		CHECK_EQ(take(), String());

		other->set("monitorable", false);
		stage.play(2);
		CHECK_EQ(take(), String("area_exited other"));
		// Told while it still is what it was.
		memdelete(body);
		// No frame is played in between: freeing the body sends the signal at once, while its name
		// can still be read.
		CHECK_EQ(take(), String("body_exited body"));
		CHECK(!area->call("has_overlapping_bodies"));

		Node *floor = stage.add("StaticBody", 20, -0.5, stage.box(4, 1));
		floor->set_name("floor");
		Node *crate = stage.add("RigidBody", 20, 0.7, stage.box(1, 1));
		hear(crate, "body_entered");
		hear(crate, "body_exited");
		stage.play(60);
		CHECK_EQ(take(), String());
		// Both settings are needed: by default no contacts are reported, which is why the landing
		// before was silent.
		crate->set("contact_monitor", true);
		crate->set("max_contacts_reported", 4);
		// It has come to rest in the meantime, so it is woken for the next step to deal with its
		// contacts.
		crate->set("sleeping", false);
		stage.play(2);
		CHECK_EQ(take(), String("body_entered floor"));
		CHECK_EQ(crate->call("get_colliding_bodies"), Variant(Array::make(floor)));
		// Dropped from half a metre it comes with three metres a second.
		CHECK_NEAR(stage.y(crate->get("global_position")), 0.5, 0.02);
		crate->set("position", stage.vector(20, 1));
		crate->set("linear_velocity", stage.vector(0, 0));
		// 1 replaces the space's damping by the body's own, which is 0, so the fall follows the
		// plain formula sqrt(2 * 9.8 * 0.5) = 3.13.
		crate->set("linear_damp_mode", 1);
		Object *state = nullptr;
		// Stops in the first frame with a contact, as the speed of the impact can be read only
		// then. The fall takes about 20 frames; 40 is the limit in case none comes.
		for (int i = 0; i < 40 && !(state && int(state->call("get_contact_count")) > 0); i++) {
			stage.play(1);
			state = stage.state_of(crate);
		}
		CHECK_NEAR(stage.y(state->call("get_contact_local_normal", 0)) * stage.unit, 1, 0.001);
		CHECK_NEAR(stage.y(state->call("get_contact_local_position", 0)), 0, 0.06);
		CHECK_NEAR(stage.y(state->call("get_contact_local_velocity_at_position", 0)), -std::sqrt(2 * 9.8 * 0.5), 0.2);
		CHECK_EQ(state->call("get_contact_collider_object", 0), Variant(floor));
		// Lets the crate settle and drops what was heard on the way, so that only the leap is left
		// to report.
		stage.play(60);
		take();
		crate->set("linear_velocity", stage.vector(0, 4));
		stage.play(10);
		CHECK_EQ(take(), String("body_exited floor"));
	});
}

TEST("questions to a space find the nearest, the touching and the way that is free") {
	in_both([](Stage &stage) {
		// Along the x axis the gate covers 0.5 to 1.5, the wall 2.5 to 3.5, and the ball begins at
		// 5. The questions below peel them off one after the other.
		Node *wall = stage.add("StaticBody", 3, 0, stage.box(1, 4), 0);
		Node *gate = stage.add("Area", 1, 0, stage.box(1, 4));
		stage.add("StaticBody", 6, 0, stage.ball(1));
		Object *space = Object::cast_to<Object>(
				wall->call(stage.dimensions == 2 ? "get_world_2d" : "get_world_3d").call("get_direct_space_state"));
		// Puts the class name together, so "Ray" gives PhysicsRayQueryParameters2D or 3D, and sets
		// the properties by name in the order given.
		const auto ask = [&](const char *what, std::initializer_list<std::pair<const char *, Variant>> settings) {
			const Ref<RefCounted> query(Object::cast_to<RefCounted>(
					ClassDB::instantiate(vformat("Physics%sQueryParameters%dD", what, stage.dimensions))));
			for (const auto &[name, value] : settings) {
				query->set(name, value);
			}
			return query;
		};

		// Areas are left out by default, so the ray passes the gate and finds the wall.
		const Ref<RefCounted> ray = ask("Ray", { { "from", stage.vector(0, 0) }, { "to", stage.vector(9, 0) } });
		Dictionary hit = space->call("intersect_ray", ray);
		CHECK_EQ(hit["collider"], Variant(wall));
		CHECK_EQ(hit["rid"], wall->call("get_rid"));
		CHECK_EQ(hit["position"], stage.vector(2.5, 0));
		CHECK_EQ(hit["normal"], Variant(stage.dimensions == 2 ? Variant(Vector2(-1, 0)) : Variant(Vector3(-1, 0, 0))));
		ray->set("exclude", Array::make(wall->call("get_rid")));
		hit = space->call("intersect_ray", ray);
		CHECK_NEAR(stage.x(hit["position"]), 5, 1e-5);
		ray->set("collide_with_areas", true);
		hit = space->call("intersect_ray", ray);
		CHECK_EQ(hit["collider"], Variant(gate));
		// Starting inside the gate the ray doesn't report it, and with the wall still excluded it
		// goes on to the ball.
		ray->set("from", stage.vector(1, 0));
		hit = space->call("intersect_ray", ray);
		CHECK_NEAR(stage.x(hit["position"]), 5, 1e-5);
		ray->set("collision_mask", 2);
		CHECK_EQ(space->call("intersect_ray", ray), Variant(Dictionary()));

		const auto place = [&](double x) {
			return stage.dimensions == 2 ? Variant(Transform2D(0, stage.vector(x, 0)))
										 : Variant(Transform3D(Basis(), stage.vector(x, 0)));
		};
		const Ref<RefCounted> shape = ask(
				"Shape", { { "shape", stage.box(1, 1) }, { "transform", place(0) }, { "motion", stage.vector(8, 0) } });
		// The box's front starts at 0.5 and meets the wall at 2.5, after 2 of 8 metres: a share of
		// 0.25, or 64/256. The first number is the last free share, one 256th less; the second is
		// the first that touches.
		const PackedFloat32Array shares = space->call("cast_motion", shape);
		CHECK_NEAR(shares[0], 63.0 / 256, 1e-4);
		CHECK_NEAR(shares[1], 0.25, 1e-4);
		// Only a flat shape is swept along its motion when it is asked what it touches.
		CHECK_EQ(Dictionary(space->call("get_rest_info", shape)).is_empty(), stage.dimensions == 3);
		shape->set("motion", stage.vector(0, 0));
		CHECK_EQ(space->call("get_rest_info", shape), Variant(Dictionary()));
		// Puts the box at 8 * 0.25 = 2, where it just touches the wall.
		shape->set("transform", place(8 * shares[1]));
		hit = space->call("get_rest_info", shape);
		CHECK_EQ(hit["collider_id"], Variant(int64_t(wall->get_instance_id())));
		CHECK_NEAR(stage.x(hit["point"]), 2.5, 0.003);

		// Side by side isn't touching, but for a margin it is.
		shape->set("transform", place(1.995));
		CHECK_EQ(Array(space->call("intersect_shape", shape)).size(), 0);
		// The gap is 5 millimetres, and a margin of 10 closes it.
		shape->set("margin", 0.01 * stage.unit);
		CHECK_EQ(Array(space->call("intersect_shape", shape)).size(), 1);

		const Ref<RefCounted> point = ask("Point", { { "position", stage.vector(5.1, 0) } });
		CHECK_EQ(Array(space->call("intersect_point", point)).size(), 1);
		// 1.27 metres from the ball's centre: inside its bounding square but outside the circle.
		point->set("position", stage.vector(5.1, 0.9));
		CHECK_EQ(Array(space->call("intersect_point", point)).size(), 0);
	});
}

TEST("areas, materials and shapes decide how a rigid body moves") {
	in_both([](Stage &stage) {
		// The index is the value of the engine's override setting, so the order of both arrays
		// matters. `pulls` holds the acceleration expected in metres: the space's alone, the sum,
		// and twice the area's alone.
		const char *overrides[] = { "Disabled", "Combine", "Combine-Replace", "Replace" };
		const double pulls[] = { -9.8, -9.8 + 2, 2, 2 };
		for (int mode = 0; mode < 4; mode++) {
			Node *area = stage.add("Area", 20 * mode, 0, stage.box(6, 6));
			area->set("gravity_space_override", mode);
			area->set("gravity", 2 * stage.unit);
			// Divided by the unit first, so that the direction has length 1 in 2D as well.
			area->set("gravity_direction", stage.vector(0, 1 / stage.unit));
			// 3 replaces the space's damping by none, which keeps the speed at plain acceleration
			// times time.
			area->set("linear_damp_space_override", 3);
			area->set("linear_damp", 0);
			Node *ball = stage.add("RigidBody", 20 * mode, 0, stage.ball(0.5));
			// The first step finds out that the ball is inside.
			stage.play(1);
			ball->set("linear_velocity", stage.vector(0, 0));
			stage.play(16);
			// 16 frames show 15 steps, as the node is one step behind: -9.8 * 15 / 60 = -2.45 with
			// the override disabled.
			if (!near(stage.y(ball->get("linear_velocity")), pulls[mode] * 15 * FRAME, 0.01)) {
				test::fail(__FILE__, __LINE__,
						vformat("%dD, %s: %f", stage.dimensions, overrides[mode],
								stage.y(ball->get("linear_velocity"))));
			}
			memdelete(area);
			memdelete(ball);
		}

		// A rubber ball comes back with the speed it had.
		const Ref<Resource> rubber = stage.make("PhysicsMaterial");
		rubber->set("bounce", 1);
		Node *floor = stage.add("StaticBody", 0, -0.5, stage.box(4, 1));
		floor->set("physics_material_override", rubber);
		Node *ball = stage.add("RigidBody", 0, 2, stage.ball(0.5));
		// Without gravity and damping only the bounce can change the speed, so 3 down must come
		// back as 3 up.
		ball->set("gravity_scale", 0);
		ball->set("linear_damp_mode", 1);
		ball->set("linear_velocity", stage.vector(0, -3));
		stage.play(60);
		CHECK_NEAR(stage.y(ball->get("linear_velocity")), 3, 0.05);

		// The turn that an impulse gives is known once the body has been weighed.
		Node *wheel = stage.add("RigidBody", 0, 9, stage.ball(0.5));
		wheel->set("gravity_scale", 0);
		wheel->set("angular_damp_mode", 1);
		// Torque goes with the square of length, so the same spin takes 100 * 100 times the number
		// in 2D.
		const double square = stage.unit * stage.unit;
		const Variant push = stage.dimensions == 2 ? Variant(square) : Variant(Vector3(0, 0, 1));
		wheel->call("apply_torque_impulse", push);
		CHECK_EQ(stage.state_of(wheel)->get("angular_velocity"),
				stage.dimensions == 2 ? Variant(0.0) : Variant(Vector3()));
		stage.play(1);
		wheel->call("apply_torque_impulse", push);
		const Variant spin = stage.state_of(wheel)->get("angular_velocity");
		// Spin is impulse over inertia, with mass 1 and radius 0.5: a disc has 0.5 * 0.25 and
		// turns at 8 radians a second, a sphere 0.4 * 0.25 and turns at 10.
		CHECK_NEAR(stage.dimensions == 2 ? double(spin) : Vector3(spin).z,
				stage.dimensions == 2 ? 1 / (0.5 * 0.25) : 1 / (0.4 * 0.25), 0.01);
	});

	// A script may have the last word.
	Stage stage(2);
	Node *top = stage.add("RigidBody", 50, 0, stage.ball(0.5));
	top->set_script(ResourceLoader::get_singleton()->load("res://circling.gd"));
	stage.play(60);
	// Falling freely for this second would give over 900 pixels a second, far outside the
	// tolerance.
	CHECK_NEAR(Vector2(top->get("linear_velocity")).length(), 100, 20);

	// A valley: what falls into it lies at the bottom, which a hull around it all would have filled.
	Node *valley = stage.add("StaticBody", 0, 0, Ref<Resource>());
	Node *polygon = Object::cast_to<Node>(ClassDB::instantiate("CollisionPolygon2D"));
	PackedVector2Array points;
	for (const Vector2 &point : { Vector2(-3, 2), Vector2(-2, 2), Vector2(-1, 0), Vector2(1, 0), Vector2(2, 2),
				 Vector2(3, 2), Vector2(3, -1), Vector2(-3, -1) }) {
		points.push_back(stage.vector(point.x, point.y));
	}
	polygon->set("polygon", points);
	valley->add_child(polygon);
	Node *ball = stage.add("RigidBody", 0.5, 3, stage.ball(0.25));
	stage.play(240);
	// The ball's radius above the bottom at 0. On a hull it would lie at 2.25.
	CHECK_NEAR(stage.y(ball->get("position")), 0.25, 0.02);
}

TEST("a character at rest feels the floor and not the wall beside it, and the wall once it jumps along it") {
	in_both([](Stage &stage) {
		stage.add("StaticBody", 0, -0.5, stage.box(40, 1));
		stage.add("StaticBody", 1.5, 2, stage.box(1, 4));
		Node *body = stage.add("CharacterBody", 0, 0.5, stage.box(1, 1));
		// Returns whether floor and wall were felt in the last of the frames. The inner lambda may
		// refer to the parameters, as play() has finished with it before go() returns.
		const auto go = [&](int frames, double x, double y) {
			stage.play(frames, [&] {
				body->set("velocity", stage.vector(x, y));
				body->call("move_and_slide");
			});
			return Array::make(body->call("is_on_floor"), body->call("is_on_wall"));
		};
		CHECK_EQ(go(20, 3, -1), Array::make(true, true));
		// It still stands right at the wall, but without motion towards it only the floor counts,
		// with a single collision.
		CHECK_EQ(go(3, 0, 0), Array::make(true, false));
		CHECK_EQ(body->call("get_slide_collision_count"), Variant(1));
		CHECK_EQ(go(3, 0, 4), Array::make(false, true));

		// Squeezed between floor and roof it goes nowhere.
		stage.add("StaticBody", -9, 1.4, stage.box(4, 1));
		body->set("position", stage.vector(-9, 0.5));
		CHECK(bool(body->call("test_move", body->get("global_transform"), stage.vector(0, 0))));
	});
}

TEST("while an area tells who came, shapes and monitoring can't be changed") {
	in_both([](Stage &stage) {
		Node *area = stage.add("Area", 0, 0, stage.box(2, 2));
		Node *crate = stage.add("RigidBody", 0, 0, stage.box(1, 1));
		test::Reports reports;
		// Runs while the physics is sending its signals, when the engine refuses such changes and
		// reports an error instead.
		area->connect("body_entered", test::callable([&](const Array &) {
			area->get_child(0)->set("disabled", true);
			area->set("monitoring", false);
			area->set("monitorable", false);
			crate->set("freeze", true);
			return Variant();
		}));
		stage.play(10);
		// In 2D all four changes are refused. In 3D the freeze goes through, which leaves three
		// reports.
		CHECK_EQ(int(reports.take().split("\n").size()), stage.dimensions == 2 ? 4 : 3);
		// The shape's property reads as changed in spite of the report, while both settings of the
		// area keep their old value.
		CHECK(area->get_child(0)->get("disabled") && area->get("monitoring") && area->get("monitorable"));
		CHECK(bool(area->call("overlaps_body", crate)));
		// Tells the two apart by the fall: the crate drops on in 2D, while in 3D it is frozen soon
		// after it starts.
		CHECK_EQ(stage.y(crate->get("position")) < -0.05, stage.dimensions == 2);
	});
}

TEST("an area keeps a body that only changes its layer or its parent, and finds it anew after a pause") {
	in_both([](Stage &stage) {
		Node *area = stage.add("Area", 0, 0, stage.box(4, 4));
		Node *post = stage.add("StaticBody", 1, 0, stage.box(1, 1));
		Node *body = stage.add("CharacterBody", -1, 0, stage.box(1, 1));
		String heard;
		for (const char *signal : { "body_entered", "body_exited" }) {
			area->connect(signal, test::callable([&, signal](const Array &arguments) {
				// Also notes whether the body is in the area's list at that moment; it still is
				// while its leaving is being told.
				heard += vformat("%s %s;", signal, area->call("overlaps_body", arguments[0]));
				return Variant();
			}));
		}
		stage.play(3);
		heard = "";
		// A new parent means leaving the tree and entering it again, so both signals come at once,
		// without a step.
		body->reparent(post);
		CHECK_EQ(heard, String("body_exited true;body_entered true;"));

		area->set("monitoring", false);
		area->set("monitoring", true);
		CHECK(!area->call("has_overlapping_bodies"));
		stage.play(2);
		// The area's mask is still 1, so neither body would be found now; the pairs already known
		// stay until something makes the engine look again.
		post->set("collision_layer", 2);
		body->set("collision_layer", 2);
		stage.play(3);
		CHECK_EQ(Array(area->call("get_overlapping_bodies")).size(), 2);
		// Still well inside the area, so it is the layer that loses it once the move has the pair
		// looked at anew. The post has not moved and stays.
		body->set("global_position", stage.vector(-1, 0.5));
		stage.play(4);
		CHECK_EQ(area->call("get_overlapping_bodies"), Variant(Array::make(post)));
		// While there is still somebody to hear of it.
		memdelete(area);
	});
}

TEST("a rigid body is weighed by its first step, sleeps on without its floor, and thaws with the speed it was given") {
	in_both([](Stage &stage) {
		Node *floor = stage.add("StaticBody", 0, -0.5, stage.box(40, 1));
		Node *crate = stage.add("RigidBody", 0, 0.5, stage.box(1, 1));
		Node *ball = stage.add("RigidBody", 10, 50, stage.ball(0.5));
		ball->set("mass", 10);
		ball->call("apply_central_impulse", stage.vector(10, 0));
		stage.play(2);
		// An impulse of 10 on a mass of 10 would give 1. It gives 10, as the new mass only counts
		// from the first step on and the impulse came before.
		CHECK_NEAR(stage.x(ball->get("linear_velocity")), 10, 0.05);

		// In 2D it doesn't hear of a new place, as nobody has asked for the old one.
		ball->set("position", stage.vector(-10, 50));
		stage.play(2);
		CHECK_EQ(stage.x(ball->get("position")) > 0, stage.dimensions == 2);

		ball->set("freeze", true);
		// Frozen, it still tells its last speed; the value set next is kept through the freeze and
		// used on thawing.
		CHECK_NEAR(stage.x(ball->get("linear_velocity")), 10, 0.1);
		ball->set("linear_velocity", stage.vector(3, 0));
		stage.play(2);
		ball->set("freeze", false);
		stage.play(2);
		CHECK_NEAR(stage.x(ball->get("linear_velocity")), 3, 0.05);

		stage.play(90);
		// Freeing the floor doesn't wake the crate, and neither does a new gravity scale. The
		// changed mask does, and then it falls.
		memdelete(floor);
		crate->set("gravity_scale", 2);
		stage.play(10);
		CHECK(bool(crate->get("sleeping")));
		crate->set("collision_mask", 3);
		stage.play(10);
		CHECK(stage.y(crate->get("position")) < 0.4);
	});
}

TEST("a vehicle goes, turns right and brakes") {
	Stage stage(3);
	const Ref<Resource> slab = stage.make("BoxShape3D");
	slab->set("size", Vector3(400, 1, 400));
	stage.add("StaticBody", 0, -0.5, slab);
	Node *car = stage.add("VehicleBody", 0, 0.6, stage.ball(0.4));
	// Given by hand, so that it doesn't follow from the ball, which would resist turning equally
	// about every axis.
	car->set("inertia", Vector3(30, 40, 15));
	for (int i = 0; i < 4; i++) {
		Node *wheel = Object::cast_to<Node>(ClassDB::instantiate("VehicleWheel3D"));
		// Bit 0 of `i` picks the side and bit 1 the axle: 0 is (-1, 0, -1.5) and 3 is (1, 0, 1.5).
		// The wheels at z = -1.5 steer, and the car drives towards -z, so they are the front ones.
		wheel->set("position", Vector3(i & 1 ? 1 : -1, 0, i & 2 ? 1.5 : -1.5));
		wheel->set("suspension_stiffness", 50);
		wheel->set("use_as_traction", true);
		wheel->set("use_as_steering", !(i & 2));
		car->add_child(wheel);
	}
	// Two seconds for the suspension to settle before the speed is measured.
	stage.play(120);
	car->set("engine_force", -40);
	stage.play(61);
	CHECK_NEAR(Vector3(car->get("linear_velocity")).z, -3.74, 0.1);
	car->set("steering", -0.1);
	stage.play(60);
	// Heading for -z, the right-hand side is +x.
	CHECK(Vector3(car->get("linear_velocity")).x > 1);
	car->set("engine_force", 0);
	car->set("brake", 1);
	stage.play(180);
	CHECK(Vector3(car->get("linear_velocity")).length() < 0.2);
}

TEST("the same scene gives the same numbers, to the last digit") {
	for (int dimensions : { 2, 3 }) {
		String first;
		for (int run = 0; run < 2; run++) {
			Stage stage(dimensions);
			// Tilted by 3 degrees, so that the heap keeps rolling and sliding and small
			// differences have a chance to grow.
			stage.add("StaticBody", 0, -0.5, stage.box(40, 1), 3);
			std::vector<Node *> bodies;
			for (int i = 0; i < 12; i++) {
				// Balls and boxes in turn, at different angles and offsets, dropped onto each
				// other to bring about many contacts at a time.
				bodies.push_back(stage.add(
						"RigidBody", 0.3 * (i % 3), 1 + i, i % 2 ? stage.ball(0.5) : stage.box(1, 1), 10 * i));
			}
			// Has to be added last: the callback finds the character with back().
			bodies.push_back(stage.add("CharacterBody", -4, 2, stage.ball(0.5)));
			stage.play(120, [&] {
				bodies.back()->set("velocity", stage.vector(3, -4));
				bodies.back()->call("move_and_slide");
			});
			String numbers;
			for (Node *body : bodies) {
				numbers += vformat("%s ", body->get("global_transform"));
			}
			if (run == 0) {
				first = numbers;
			}
			// The first run compares with itself; the second is the one that counts. The text of
			// the transforms is compared, without any tolerance.
			CHECK_EQ(numbers, first);
		}
	}
}

TEST("shapes know their bounds") {
	// Applies the settings in the order written, which matters for shapes that adjust one value to
	// fit another, such as the capsule.
	const auto make = [](const char *shape, std::initializer_list<std::pair<const char *, Variant>> settings) {
		const Ref<Resource> made = Stage::make(shape);
		for (const auto &[name, value] : settings) {
			made->set(name, value);
		}
		return made;
	};
	const struct {
		Ref<Resource> shape;
		Vector2 size;
	} flat[] = {
		{ make("RectangleShape2D", { { "size", Vector2(30, 40) } }), Vector2(30, 40) },
		{ make("CircleShape2D", { { "radius", 5 } }), Vector2(10, 10) },
		// The height takes in both caps, so a low one makes it narrow.
		{ make("CapsuleShape2D", { { "radius", 20 }, { "height", 30 } }), Vector2(30, 30) },
		{ make("SegmentShape2D", { { "a", Vector2(1, 2) }, { "b", Vector2(4, 9) } }), Vector2(3, 7) },
	};
	for (const auto &entry : flat) {
		CHECK_EQ(Rect2(entry.shape->call("get_rect")).size, entry.size);
	}
	PackedVector3Array corners;
	for (const Vector3 &corner : { Vector3(), Vector3(1, 0, 0), Vector3(0, 2, 0), Vector3(0, 0, 3) }) {
		corners.push_back(corner);
	}
	const struct {
		Ref<Resource> shape;
		Vector3 size;
	} solid[] = {
		{ make("BoxShape3D", { { "size", Vector3(1, 2, 3) } }), Vector3(1, 2, 3) },
		{ make("SphereShape3D", { { "radius", 2 } }), Vector3(4, 4, 4) },
		{ make("CapsuleShape3D", { { "radius", 0.5 }, { "height", 3 } }), Vector3(1, 3, 1) },
		{ make("CylinderShape3D", { { "radius", 2 }, { "height", 1 } }), Vector3(4, 1, 4) },
		{ make("ConvexPolygonShape3D", { { "points", corners } }), Vector3(1, 2, 3) },
	};
	for (const auto &entry : solid) {
		// 3D shapes have no get_rect(), so the bounds are taken from the mesh drawn for debugging,
		// and compared approximately.
		const AABB bounds = Ref<RefCounted>(entry.shape->call("get_debug_mesh"))->call("get_aabb");
		CHECK(bounds.size.is_equal_approx(entry.size));
	}
}

TEST("a moved character is seen where it was until the step, unless the server is told otherwise") {
	Stage stage(2);
	Node *body = stage.add("CharacterBody", 0, 0, stage.box(1, 1));
	stage.play(2);
	PhysicsServer2D *server = PhysicsServer2D::get_singleton();
	const RID rid = body->call("get_rid");
	Object *space = Object::cast_to<Object>(body->call("get_world_2d").call("get_direct_space_state"));
	// Asks the space, not the node, whether anything covers the point. The body is 1 metre wide,
	// so it can't cover two of the asked places at once.
	const auto seen_at = [&](double x) {
		const Ref<PhysicsPointQueryParameters2D> query(memnew(PhysicsPointQueryParameters2D));
		query->set_position(stage.vector(x, 0));
		return Array(space->call("intersect_point", query)).size() > 0;
	};
	body->set("position", stage.vector(5, 0));
	// Hands the new place to the server right away, yet the space goes on finding the body at the
	// old one.
	body->call("force_update_transform");
	CHECK(seen_at(0));
	CHECK(!seen_at(5));
	// After a change to static and back the server takes the next transform at once, and as a new
	// start instead of a motion, so the velocity stays zero. The transform has to come after both
	// changes of mode.
	server->body_set_mode(rid, PhysicsServer2D::BODY_MODE_STATIC);
	server->body_set_mode(rid, PhysicsServer2D::BODY_MODE_KINEMATIC);
	server->body_set_state(rid, PhysicsServer2D::BODY_STATE_TRANSFORM, body->get("global_transform"));
	CHECK(seen_at(5));
	CHECK_EQ(server->body_get_direct_state(rid)->get_linear_velocity(), Vector2());

	body->set("position", stage.vector(9, 0));
	stage.play(1);
	CHECK(seen_at(9));
	// By contrast, a move that waits for the step counts as motion from 5 to 9 and gives a speed.
	CHECK(server->body_get_direct_state(rid)->get_linear_velocity().x > 0);
	CHECK(!server->body_get_direct_state(RID()));
}

TEST("the pointer finds bodies and areas that may be picked") {
	Stage stage(2);
	// The negative y becomes a positive one in pixels, (200, 200), as a pointer's position needs.
	// Area and body lie on the same spot, so only `input_pickable` decides who hears of it.
	Node *area = stage.add("Area", 2, -2, stage.box(1, 1));
	Node *body = stage.add("StaticBody", 2, -2, stage.box(1, 1));
	PackedStringArray heard;
	for (Node *node : { area, body }) {
		for (const char *signal : { "mouse_entered", "mouse_exited", "input_event" }) {
			node->connect(signal, test::callable([&heard, signal, node](const Array &) {
				heard.push_back(String(node->get_class()) + " " + signal);
				return Variant();
			}));
		}
	}
	// The event is only queued for picking, so a frame has to be played before the signals arrive.
	const auto point_at = [&](double x, double y) {
		Ref<InputEventMouseMotion> event;
		event.instantiate();
		event->set_position(stage.vector(x, y));
		SceneTree::get_singleton()->get_root()->push_input(event);
		stage.play(1);
		const String taken = String(", ").join(heard);
		heard.clear();
		return taken;
	};
	CHECK_EQ(point_at(2, -2), String("Area2D mouse_entered, Area2D input_event"));
	body->set("input_pickable", true);
	area->set("input_pickable", false);
	// The area is told that the pointer left although the pointer is still over it, because it may
	// no longer be picked.
	CHECK_EQ(point_at(2.1, -2), String("StaticBody2D mouse_entered, StaticBody2D input_event, Area2D mouse_exited"));
	CHECK_EQ(point_at(5, -5), String("StaticBody2D mouse_exited"));
}

TEST("Physics goes on when many areas are nowhere") {
	Node *world = test::in_tree(test::node("Node", "World"));
	for (int i = 0; i < 100; i++) {
		// Even ones lie at NaN and odd ones at infinity. Such places can't be sorted or compared
		// like others, so the test is that both frames come to an end.
		test::in_tree(test::node("Area3D", "Lost", { { "position", Vector3(i % 2 ? INFINITY : NAN, i, 0) } }), world);
	}
	test::play(2);
	memdelete(world);
}
