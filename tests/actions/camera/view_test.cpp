/*
 * Exercises the actions that follow, shake, switch, zoom, bound and fade the view, and those that
 * translate between screen and world. Tests place cameras and start machines that act on them,
 * play a number of frames and compare against numbers worked out from the default window of 1152
 * by 648 and 60 frames a second. Since shakes and fades act on things that machines share, many
 * cases start a second machine before the first is done and end them in different orders. Some
 * tests also require that nothing was reported on the way.
 */
#include "stage.hpp"

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/color_rect.hpp>
#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/classes/tile_set.hpp>

using namespace godot;
using namespace test;

TEST("A camera jumps to what it follows once, then eases, turns with it and keeps it in sight") {
	Node3D *car = placed<Node3D>("Car", { { "position", Vector3(10, 0, 0) } });
	Camera3D *camera = placed<Camera3D>("Camera");
	// The variable is empty when the state starts, so the jump has to wait for something to follow
	// and not be used up on nothing.
	Node *follower = doing("TWCameraFollowAction", { { "follow_variable", "car" } }, { { "car", Variant() } }, camera);
	follower->call("set_value", "car", car);
	play();
	// The first frame goes straight to the car plus the default offset of (0, 4, 6). After the car
	// moves 10 away, a frame covers only a tenth of the way, from 10 to 9.
	CHECK_NEAR(camera->get_position(), Vector3(10, 4, 6));
	car->set_position(Vector3());
	play();
	CHECK_NEAR(camera->get_position(), Vector3(9, 4, 6));
	memdelete(follower);

	// Each call starts anew, so the camera jumps to its place without easing. The car stands at
	// the origin, so looking at it means that the camera's backward axis points along its own
	// position.
	const auto follows = [&](const Vector3 &offset) {
		Node *machine = doing("TWCameraFollowAction",
				{ { "follow_path", NodePath("/root/Car") }, { "offset", offset }, { "smoothing", 0 },
						{ "behind_it", true }, { "look_at_it", true }, { "keep_in_sight", true } },
				{}, camera);
		play(2);
		memdelete(machine);
		CHECK_NEAR(camera->get_basis().get_column(2), camera->get_position().normalized());
		return camera->get_position();
	};
	Reports reports;
	// Straight above, the view runs along the up direction, for which a plain look-at has no
	// answer. It still has to look down, and without a report.
	CHECK_NEAR(follows(Vector3(0, 9, 0)), Vector3(0, 9, 0));
	car->set_rotation_degrees(Vector3(0, 90, 0));
	// Behind it means the offset turns with the car: a quarter turn takes x to -z and z to x, so
	// (1, 2, 6) becomes (6, 2, -1).
	CHECK_NEAR(follows(Vector3(1, 2, 6)), Vector3(6, 2, -1));
	car->set_rotation(Vector3());
	// This wall belongs to the car, so it must not count as something in the way.
	solid_box("StaticBody3D", Vector3(0, 0, 1), Vector3(9, 9, 0.2), car);
	CHECK_NEAR(follows(Vector3(0, 0.5, 6)), Vector3(0, 0.5, 6));
	// A wall only 2 high can be looked over, so the camera rises and keeps its distance.
	solid_box("StaticBody3D", Vector3(0, 0, 3), Vector3(9, 2, 0.2));
	CHECK_NEAR(follows(Vector3(0, 0.5, 6)), Vector3(0, 2, 6));
	// This one is too tall for that. Its near face is at z = 2, and the camera comes in to 0.3
	// before it.
	solid_box("StaticBody3D", Vector3(0, 0, 2.1), Vector3(9, 99, 0.2));
	CHECK_NEAR(follows(Vector3(0, 0.5, 6)), Vector3(0, 0.5, 1.7));
	CHECK_EQ(reports.take(), String());
}

TEST("Shakes leave the camera where it rests, in whatever way and order they end") {
	Camera2D *flat = placed<Camera2D>("Flat", { { "offset", Vector2(10, 0) } });
	Camera3D *solid = placed<Camera3D>("Solid", { { "h_offset", 10 } });
	Node *elsewhere = placed<Node>("Elsewhere");
	// Three ways for a shake to end: its state is left, its time runs out (30 frames outlast the
	// default 0.4 seconds), or its machine is deleted.
	const std::function<void(Node *)> endings[] = {
		cut,
		[](Node *) { play(30); },
		[](Node *machine) { memdelete(machine); },
	};
	for (Node *camera : { static_cast<Node *>(flat), static_cast<Node *>(solid) }) {
		const auto offset = [&] {
			return camera == flat ? flat->get_offset() : Vector2(solid->get_h_offset(), solid->get_v_offset());
		};
		const auto shake = [&](bool waits) {
			Node *machine = until_cut(
					"TWCameraShakeAction", { { "camera_path", camera->get_path() }, { "wait_for_end", waits } });
			play(3);
			// A shake goes up to 0.3 along each axis, so at most 0.3 × √2 = 0.424 away. The second
			// shake starts while the first still runs and meets the same bound, so two of them
			// must not add up.
			CHECK(offset() != Vector2(10, 0) && offset().distance_to(Vector2(10, 0)) < 0.43);
			CHECK_EQ(has_finished(machine), !waits);
			return machine;
		};
		// Three endings for the shake that ends first, three for the other, and two orders make
		// 18. For example, way 14 deletes (14 % 3 = 2) the shake that does not wait (14 / 9 = 1),
		// then lets time run out for the other (14 / 3 % 3 = 1).
		for (int way = 0; way < 18; way++) {
			Node *shakes[] = { shake(true), shake(false) };
			if (way % 4 == 0) {
				// Every fourth way also takes the camera out of the tree and back in elsewhere in
				// the middle of its shakes.
				camera->reparent(camera->get_parent() == elsewhere ? tree()->get_root() : elsewhere);
			}
			endings[way % 3](shakes[way / 9]);
			play();
			endings[way / 3 % 3](shakes[1 - way / 9]);
			play();
			// Compared exactly, as even a tiny remainder would add up over many shakes.
			CHECK_EQ(offset(), Vector2(10, 0));
			CHECK(camera->get_meta_list().is_empty());
		}
	}

	Node *machine = until_cut("TWCameraShakeAction", {}, flat);
	play(3);
	// The copy is made in mid shake, with the shaken offset and without a machine of its own, and
	// yet has to find its way back to rest.
	Camera2D *copy = in_tree(Object::cast_to<Camera2D>(flat->duplicate()));
	cut(machine);
	play(30);
	CHECK_EQ(copy->get_offset(), Vector2(10, 0));

	until_cut("TWCameraShakeAction", {}, flat);
	play(3);
	// Somebody moves the camera during the shake. That becomes its new place of rest, and the old
	// offset must not come back.
	flat->set_offset(Vector2(20, 0));
	play(30);
	CHECK_EQ(flat->get_offset(), Vector2(20, 0));
}

TEST("The player's setting scales every shake") {
	Camera3D *camera = placed<Camera3D>("Camera");
	const Ref<Resource> shake = resource("TWCameraShakeAction");
	const auto scale = [&] { return double(shake->call("setting_scale", "screen shake")); };
	// Without a global variable of that name, shakes keep their full strength.
	CHECK_EQ(scale(), 1.0);
	const Array options = Array::make(variable("screen shake", 0.5, { { "is_global", true } }));
	Node *menu = in_tree(machine(design(Array::make(state("Open")), { { "variables", options } })));
	CHECK_EQ(scale(), 0.5);
	// A value below zero counts as no shake at all, not as one the other way round.
	menu->call("set_value", "screen shake", -1.0);
	doing("TWCameraShakeAction", {});
	play(3);
	CHECK_EQ(camera->get_h_offset(), 0.f);
}

TEST("The camera in use is the one that suits the target, and is switched and zoomed") {
	Camera3D *solid = placed<Camera3D>("Solid");
	Node2D *hero = placed<Node2D>("Hero");
	Node *asker = doing("TWGetCurrentCameraAction", { { "run_mode", 1 } }, { { "camera", Variant() } }, hero);
	// The hero is 2D, but the only camera is 3D, so that one is the answer until a 2D camera is in
	// use. This machine keeps asking, which is why its variable changes further down.
	CHECK(value_in(asker, "camera") == Variant(solid));
	placed<Camera2D>("First");
	Camera2D *flat = placed<Camera2D>("Flat", { { "enabled", false } });
	doing("TWSwitchCameraAction", {}, {}, flat);
	play();
	CHECK(value_in(asker, "camera") == Variant(flat));

	// This machine is not under a 2D node, so it zooms the 3D camera, even with a 2D one in use.
	// There the zoom is the field of view, which Godot limits to 179 degrees.
	doing("TWCameraZoomAction", { { "to_variable", "wide" }, { "duration", 0 } }, { { "wide", 200 } });
	CHECK_EQ(solid->get_fov(), 179.f);
	Node *zoomer = doing("TWCameraZoomAction", { { "to", 2 }, { "duration", 1 } }, {}, hero);
	play(15);
	// A quarter of the time has passed, and the eased share is 3 × 0.25² - 2 × 0.25³ = 0.15625 of
	// the way from 1 to 2.
	CHECK_NEAR(flat->get_zoom(), Vector2(1.15625, 1.15625));
	CHECK(!has_finished(zoomer));
	play(46);
	CHECK(has_finished(zoomer) && flat->get_zoom() == Vector2(2, 2));

	Dictionary read;
	read[StringName("show_height")] = StringName("height");
	zoomer = doing("TWCameraZoomAction", { { "from_variables", read } }, { { "height", 0.0 } }, hero);
	// The height goes from 0 to 180 while a timed zoom is under way. Showing a height takes no
	// time, so the action must finish within 2 frames.
	zoomer->call("set_value", "height", 180.0);
	play(2);
	CHECK(has_finished(zoomer));
	memdelete(zoomer);

	doing("TWCameraZoomAction", { { "show_height", 180 } }, {}, hero);
	// 648 / 180 is 3.6, cut down to whole steps so that pixels stay even. The action has finished
	// but the zoom still follows the window: 1000 / 180 gives 5, and 100 / 180 gives 1, as it
	// never drops to 0.
	CHECK_EQ(flat->get_zoom().x, 3.f);
	for (const auto &[height, zoom] : { std::pair(1000, 5.f), std::pair(100, 1.f) }) {
		tree()->get_root()->set_size(Vector2i(800, height));
		play();
		CHECK_EQ(flat->get_zoom().x, zoom);
	}
}

TEST("Limits are measured from boxes, solid things and tiles, however these are scaled") {
	const auto area_of = [](Node *of) { return resource("TWCameraLimitsAction")->call("area_of", of); };
	Node2D *level = placed<Node2D>("Level");
	TileMapLayer *tiles = placed<TileMapLayer>("Tiles", { { "tile_set", resource("TileSet") } }, level);
	// With no tile set yet there is nothing to measure, and the answer is null, not an empty
	// rectangle.
	CHECK_EQ(area_of(level), Variant());
	tiles->set_cell(Vector2i(0, 0), 0, Vector2i());
	// Cells (0, 0) to (9, 4) span 10 by 5 tiles of Godot's default 16 pixels, so 160 by 80. The
	// scale ends at 1 because the tiles are measured again below.
	tiles->set_cell(Vector2i(9, 4), 0, Vector2i());
	for (const real_t scale : { 4.f, 0.5f, 1.f }) {
		tiles->set_scale(Vector2(scale, scale));
		CHECK_EQ(area_of(tiles), Variant(Rect2(0, 0, 160 * scale, 80 * scale)));
	}
	// Only the body is solid. The Area2D stands at 900, so counting it by mistake would show in
	// the width.
	for (const char *kind : { "StaticBody2D", "Area2D" }) {
		Node *body = in_tree(node(kind, kind, { { "position", Vector2(kind[0] == 'S' ? 200 : 900, 0) } }), level);
		in_tree(node("CollisionShape2D", "Shape", { { "shape", resource("RectangleShape2D") } }), body);
		in_tree(node("CollisionPolygon2D", "Ramp",
						{ { "polygon", PackedVector2Array({ Vector2(), Vector2(5, 100), Vector2(0, 100) }) } }),
				body);
	}
	// The default rectangle is 20 by 20 around x = 200, so it reaches right to 210 and up to -10.
	// The ramp reaches down to 100, and the tiles begin at x = 0.
	CHECK_EQ(area_of(level), Variant(Rect2(0, -10, 210, 110)));

	Camera2D *camera = placed<Camera2D>("Camera");
	const auto limits = [&] {
		return Vector4i(camera->get_limit(SIDE_LEFT), camera->get_limit(SIDE_TOP), camera->get_limit(SIDE_RIGHT),
				camera->get_limit(SIDE_BOTTOM));
	};
	in_tree(node("ReferenceRect", "Room", { { "position", Vector2(10.4, -3.2) }, { "size", Vector2(100.2, 50) } }));
	doing("TWCameraLimitsAction", { { "area_path", NodePath("/root/Room") } });
	// Limits are whole numbers and are rounded outwards, so no strip of the room is cut off: 10.4
	// becomes 10, -3.2 becomes -4, 110.6 becomes 111 and 46.8 becomes 47.
	CHECK_EQ(limits(), Vector4i(10, -4, 111, 47));
	doing("TWCameraLimitsAction", { { "keep", 1 } });
	// These are the limits a Camera2D has by default.
	CHECK_EQ(limits(), Vector4i(-1, -1, 1, 1) * 10000000);
}

TEST("From the screen into the world and back is the same point") {
	const auto to_world = [](const Vector2 &point, int depth = 0) {
		return value_in(
				doing("TWScreenToWorldAction",
						{ { "run_mode", 0 }, { "screen_point", point }, { "depth", depth }, { "ground_height", -1 } },
						{ { "place", Variant() } }),
				"place");
	};
	const auto to_screen = [](const Variant &place, bool in_front = true, bool inside = true) {
		// The variables start with values that cannot pass for the answer: 7, and the opposite of
		// the expected inside. As front holds an int, the yes or no has to arrive as 1 or 0.
		Node *machine = doing("TWWorldToScreenAction",
				{ { "run_mode", 0 }, { "where", 1 }, { "place", place }, { "store_in_front_in", "front" },
						{ "store_inside_screen_in", "inside" } },
				{ { "point", Vector2() }, { "front", 7 }, { "inside", !inside } });
		CHECK_EQ(value_in(machine, "front"), Variant(int(in_front)));
		CHECK_EQ(value_in(machine, "inside"), Variant(inside));
		return Vector2(value_in(machine, "point"));
	};
	placed<Camera2D>("Flat", { { "position", Vector2(100, 100) }, { "zoom", Vector2(2, 2) } });
	// The middle of the window is (576, 324), where the camera's place is shown. 20 pixels to the
	// right of it are 10 units at zoom 2.
	CHECK_EQ(to_world(Vector2(596, 324)), Variant(Vector2(110, 100)));
	CHECK_EQ(to_screen(to_world(Vector2())), Vector2());
	// The window is 1152 wide, so its last column is 1151 and this point is just outside.
	CHECK_EQ(to_screen(to_world(Vector2(1152, 9)), true, false), Vector2(1152, 9));

	placed<Camera3D>("Solid", { { "position", Vector3(0, 0, 10) } });
	Reports reports;
	// With the default field of view of 75 degrees, one unit at a distance of 10 is 324 / tan
	// 37.5° / 10 = 42.22 pixels, added to the middle for x and taken off it for y.
	CHECK_NEAR(to_screen(Vector3(1, 1, 0)), Vector2(618.22, 281.78));
	// The same distance behind the camera gives the mirrored point. Its coordinates lie within the
	// window, but it must not count as inside.
	CHECK_NEAR(to_screen(Vector3(1, 1, 20), false, false), Vector2(533.78, 366.22));
	// Level with the camera the distance is 0, and the division has no result. The answer is (0,
	// 0), without a report.
	CHECK_EQ(to_screen(Vector3(1, 1, 10), false, false), Vector2());
	CHECK_NEAR(Vector3(to_world(Vector2(618.22, 281.78))), Vector3(1, 1, 0));
	const Vector2 low(600, 400);
	CHECK(Math::is_equal_approx(Vector3(to_world(low, 1)).y, -1.f));
	// An Area3D does not stop the line, so depth 2 finds nothing solid and falls back to the
	// ground. The body after it does, at its near face: 6.5 + 0.5 = 7.
	solid_box("Area3D", Vector3(0, 0, 8), Vector3(9, 9, 1));
	CHECK_EQ(to_world(low, 2), to_world(low, 1));
	solid_box("StaticBody3D", Vector3(0, 0, 6.5), Vector3(9, 9, 1));
	CHECK(Math::abs(Vector3(to_world(low, 2)).z - 7) < 0.001);
	for (const int depth : { 0, 1, 2 }) {
		CHECK_NEAR(to_screen(to_world(low, depth)), Vector2(low));
	}
	CHECK_EQ(reports.take(), String());
}

// Gives the overlay's colour, or one that no fade can have when the overlay is absent or hidden,
// so both of these compare equal to clear.
static Color on_the_screen() {
	const CanvasLayer *overlay =
			Object::cast_to<CanvasLayer>(tree()->get_root()->get_node_or_null("TarnwickScreenFade"));
	return overlay && overlay->is_visible() ? Object::cast_to<ColorRect>(overlay->get_child(0))->get_color()
											: Color(9, 9, 9, 0);
}

TEST("One fade at a time drives the overlay, in real seconds, whatever becomes of its machine") {
	const Color red(1, 0, 0), clear(9, 9, 9, 0);
	Node *first = doing("TWFadeScreenAction", { { "fade_seconds", 0.1 } });
	Node *second = doing("TWFadeScreenAction", { { "fade_colour", Color(red, 0.5) } });
	// The second fade takes over the overlay. The first has to finish there and then, or its state
	// would wait for good.
	CHECK(has_finished(first));
	// Half speed and a paused tree must not slow the fade: 30 frames are still half of its second.
	Engine::get_singleton()->set_time_scale(0.5);
	tree()->set_pause(true);
	play(30);
	CHECK(!has_finished(second) && Math::abs(on_the_screen().a - 0.5) < 0.05);
	play(32);
	tree()->set_pause(false);
	Engine::get_singleton()->set_time_scale(1);
	play();
	// The colour was given at half strength, but a finished fade out covers the screen completely.
	CHECK(has_finished(second) && on_the_screen() == red);

	// The machine is gone at once and the overlay carries on alone. It fades in from the red
	// already there, and after 15 frames, past its 12, it is hidden.
	memdelete(doing("TWFadeScreenAction", { { "fade", 1 }, { "fade_seconds", 0.2 } }));
	play(6);
	CHECK(on_the_screen().r == 1 && on_the_screen().a < 0.6);
	play(9);
	CHECK_EQ(on_the_screen(), clear);

	// The fade that is cut short leads its machine into another, which is the latest and so has the last word.
	const auto fading = [](const Properties &settings) {
		return Array::make(resource("TWFadeScreenAction", settings));
	};
	Node *dreamer =
			in_tree(machine(design(Array::make(state("Out", { { "FINISHED", "In" } }, { { "actions", fading({}) } }),
					state("In", { { "FINISHED", "Awake" } },
							{ { "actions", fading({ { "fade", 1 }, { "fade_seconds", 0.1 } }) } }),
					state("Awake")))));
	play(10);
	// Starting this fade finishes the dreamer's first one, which at once starts its fade in. Had
	// the intruder kept the overlay, the screen would be black after its 30 frames.
	Node *intruder = doing("TWFadeScreenAction", { { "fade_seconds", 0.5 } });
	play(40);
	CHECK(state_of(dreamer) == "Awake" && has_finished(intruder));
	CHECK_EQ(on_the_screen(), clear);

	Node *bereft = doing("TWFadeScreenAction", {});
	// With the overlay deleted from outside no fade can reach its end, and the action has to
	// finish all the same.
	tree()->get_root()->get_node_or_null("TarnwickScreenFade")->queue_free();
	play(3);
	CHECK(has_finished(bereft));
}

TEST("The background colour goes where it shows") {
	RenderingServer *server = RenderingServer::get_singleton();
	const Color red(1, 0, 0), blue(0, 0, 1);
	doing("TWSetBackgroundColorAction", { { "color", red } });
	CHECK_EQ(server->get_default_clear_color(), red);

	placed<Camera3D>("Camera");
	// Mode 1 is a plain colour, so now the colour shows through the environment and the clear
	// colour has to be left as it is.
	const Ref<Environment> environment = resource("Environment", { { "background_mode", 1 } });
	Node *world = in_tree(node("WorldEnvironment", "World", { { "environment", environment } }));
	Node *painter = until_cut("TWSetBackgroundColorAction", { { "color", blue }, { "over_seconds", 1 } });
	play(30);
	// Leaving the state stops the change where it is: the blue stays at a half, and the 40 frames
	// after it would show a change that went on.
	cut(painter);
	play(40);
	CHECK(Math::abs(environment->get_bg_color().b - 0.5) < 0.03 && server->get_default_clear_color() == red);

	Reports reports;
	// Behind a sky neither colour would show, so the action warns, finishes and changes nothing.
	environment->set_background(Environment::BG_SKY);
	CHECK(has_finished(doing("TWSetBackgroundColorAction", { { "color", blue } })));
	CHECK(reports.take().contains("shows a sky behind") && server->get_default_clear_color() == red);
	// Without the environment the colour goes to the clear colour again, although the 3D camera is
	// still there.
	memdelete(world);
	doing("TWSetBackgroundColorAction", { { "color", blue } });
	CHECK_EQ(server->get_default_clear_color(), blue);
}
