// The add-on's script for the mouse.

#include "support/pointer.hpp"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;

// Calls the mouse script's functions on the loaded script itself, without making an object of it,
// and checks the answers against simple scenes and made-up input. The first test places shapes and
// a camera so that each answer can be worked out by hand; the second feeds in events one by one,
// and its order matters because each check builds on the input before it.
static Ref<Resource> mouse() {
	return ResourceLoader::get_singleton()->load("res://addons/tarnwick/runtime/tarnwick_mouse.gd");
}

TEST("The mouse script finds what lies under the pointer") {
	Node *flat = test::in_tree(test::node("Area2D", "Coin", { { "position", Vector2(50, 50) } }));
	test::in_tree(test::node("CollisionShape2D", "Shape", { { "shape", test::resource("CircleShape2D") } }), flat);
	Node *walker = test::in_tree(test::node("Node2D", "Walker"));
	test::point_at(Vector2(55, 50));
	CHECK_EQ(mouse()->call("in_2d", test::tree()->get_root()), Variant(Vector2(55, 50)));
	CHECK_EQ(mouse()->call("picked_2d", walker, 1), Variant(flat));
	CHECK(mouse()->call("is_over", flat).booleanize());
	// A new circle shape has a radius of 10, so the pointer at 5 from the centre is over the coin
	// and a point 20 away isn't.
	CHECK(!mouse()->call("is_over", flat, Vector2(70, 50)).booleanize());

	Camera3D *camera = test::in_tree(memnew(Camera3D));
	test::with(camera, { { "position", Vector3(3, 10, 0) }, { "rotation_degrees", Vector3(-90, 0, 0) } });
	Node *crate = test::in_tree(test::node("StaticBody3D", "Crate", { { "position", Vector3(3, 4, 0) } }));
	test::in_tree(test::node("CollisionShape3D", "Shape", { { "shape", test::resource("BoxShape3D") } }), crate);
	test::point_at(test::tree()->get_root()->get_visible_rect().get_center());
	// The camera looks straight down from height 10, so the middle of the window falls on x 3, z
	// 0. The plain call meets the plane at height 1; the next one stops at the crate's top, 4 plus
	// half of its height of 1.
	CHECK(Vector3(mouse()->call("in_3d", camera, 1.0)).distance_to(Vector3(3, 1, 0)) < 0.01);
	CHECK(Vector3(mouse()->call("in_3d", camera, 1.0, 1)).distance_to(Vector3(3, 4.5, 0)) < 0.01);
	// A ground at height 20 lies behind a camera that looks down from 10, so there is no point to
	// give.
	CHECK_EQ(mouse()->call("on_ground", camera, 20.0), Variant());
	CHECK_EQ(mouse()->call("in_3d", Variant(), 0.0), Variant());
	CHECK_EQ(mouse()->call("under", camera, 1), Variant(crate));
	CHECK(mouse()->call("is_over", crate).booleanize());
	CHECK(mouse()->call("is_2d_game", flat).booleanize() && !mouse()->call("is_2d_game", crate).booleanize());
}

TEST("The mouse script tells a frame's motion and wheel, and gives a held mouse back on Esc") {
	mouse()->call("hold_for_looking", test::tree(), true);
	test::play();
	test::input("InputEventMouseMotion", { { "relative", Vector2(3, 4) } });
	CHECK_EQ(mouse()->call("moved", test::tree()), Variant(Vector2(3, 4)));
	test::input("InputEventMouseButton", { { "button_index", MOUSE_BUTTON_WHEEL_DOWN }, { "pressed", true } });
	// The motion read above must not be counted again once the wheel event has followed it.
	CHECK_EQ(mouse()->call("moved", test::tree()), Variant(Vector2()));
	CHECK_EQ(mouse()->call("wheel", test::tree()), Variant(-1.0));

	test::input("InputEventKey", { { "keycode", KEY_ESCAPE }, { "pressed", true } });
	CHECK(mouse()->get("_freed_by_escape").booleanize());
	test::input("InputEventMouseButton", { { "button_index", MOUSE_BUTTON_LEFT }, { "pressed", true } });
	CHECK(!mouse()->get("_freed_by_escape").booleanize());
}
