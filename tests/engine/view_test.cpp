// Windows, cameras and scenes: what the player looks at.

#include "support/callables.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_saver.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/classes/window.hpp>

using namespace godot;

namespace {

// Needs a SceneTree running as the main loop; root() and in_tree() use the result without a check.
SceneTree *tree() {
	return Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
}

Window *root() {
	return tree()->get_root();
}

// The place is set before add_child, so the node is already there when it enters the tree. Types
// not derived from Node2D ignore p_place; the constexpr branch lets CanvasLayer, which has no
// set_position, compile. The root owns the node afterwards.
template <typename T>
T *in_tree(const Vector2 &p_place = Vector2()) {
	T *node = memnew(T);
	if constexpr (std::is_base_of_v<Node2D, T>) {
		node->set_position(p_place);
	}
	root()->add_child(node);
	return node;
}

} // namespace

TEST("The game sees its own size, however large the window is") {
	// The window is 1000 by 500 and the game 250 by 250, so the scales are 4 and 2. Keeping the
	// aspect uses the smaller: the picture is 500 wide with a margin of 250 on the left, and x =
	// 100 lands at 100 * 2 + 250 = 450. Expanding uses 2 as well but widens the view to 500
	// instead of leaving margins. Ignoring the aspect stretches by 4 and 2, giving (400, 200).
	static const struct {
		Window::ContentScaleMode mode;
		Window::ContentScaleAspect aspect;
		Vector2 seen;
		// Where the game's (100, 100) lies in the window.
		Vector2 place;
	} cases[] = {
		{ Window::CONTENT_SCALE_MODE_DISABLED, Window::CONTENT_SCALE_ASPECT_KEEP, { 1000, 500 }, { 100, 100 } },
		{ Window::CONTENT_SCALE_MODE_CANVAS_ITEMS, Window::CONTENT_SCALE_ASPECT_KEEP, { 250, 250 }, { 450, 200 } },
		{ Window::CONTENT_SCALE_MODE_CANVAS_ITEMS, Window::CONTENT_SCALE_ASPECT_EXPAND, { 500, 250 }, { 200, 200 } },
		{ Window::CONTENT_SCALE_MODE_VIEWPORT, Window::CONTENT_SCALE_ASPECT_IGNORE, { 250, 250 }, { 400, 200 } },
	};
	root()->set_size(Vector2i(1000, 500));
	root()->set_content_scale_size(Vector2i(250, 250));
	for (const auto &each : cases) {
		root()->set_content_scale_mode(each.mode);
		root()->set_content_scale_aspect(each.aspect);
		CHECK_EQ(root()->get_visible_rect().size, each.seen);
		CHECK(root()->get_final_transform().xform(Vector2(100, 100)).is_equal_approx(each.place));
	}
	DisplayServer *screen = DisplayServer::get_singleton();
	// The same request is made before and after set_up: at first the size must stay as it is,
	// afterwards it must become the screen's. Returning to windowed mode must bring back the size
	// from before.
	screen->window_set_mode(DisplayServer::WINDOW_MODE_FULLSCREEN);
	CHECK_EQ(root()->get_size(), Vector2i(1000, 500));
	screen->set_up("X11");
	screen->window_set_mode(DisplayServer::WINDOW_MODE_FULLSCREEN);
	CHECK_EQ(root()->get_size(), screen->screen_get_size());
	screen->window_set_mode(DisplayServer::WINDOW_MODE_WINDOWED);
	CHECK_EQ(root()->get_size(), Vector2i(1000, 500));
}

TEST("A control fills the window, but a mere place offers it no room") {
	Node *const parents[] = { root(), in_tree<Node2D>() };
	for (Node *parent : parents) {
		Control *cover = memnew(Control);
		cover->set_anchors_preset(Control::PRESET_FULL_RECT);
		parent->add_child(cover);
		// Full-rect anchors take their size from the parent's area, and a Node2D has none, so the
		// cover shrinks to zero. The root's size is read, not written as a number, so that it
		// holds under any content scale.
		CHECK_EQ(cover->get_size(), parent == root() ? root()->get_visible_rect().size : Vector2());
	}
}

TEST("A 2D camera scrolls the canvas, but no layer") {
	const Vector2 middle = root()->get_visible_rect().get_center();
	Node2D *thing = in_tree<Node2D>(Vector2(50, 60));
	CanvasLayer *layer = in_tree<CanvasLayer>();
	Node2D *label = memnew(Node2D);
	layer->add_child(label);
	label->set_position(Vector2(7, 7));

	Camera2D *camera = in_tree<Camera2D>(Vector2(50, 60));
	Camera2D *other = in_tree<Camera2D>();
	test::play();
	// The first camera to enter the tree stays current; the second doesn't push it aside.
	CHECK(root()->get_camera_2d() == camera);
	CHECK(thing->get_global_transform_with_canvas().get_origin().is_equal_approx(middle));
	CHECK(label->get_global_transform_with_canvas().get_origin() == Vector2(7, 7));
	camera->set_zoom(Vector2(2, 2));
	camera->set_position(Vector2(40, 60));
	test::play();
	// The camera now stands 10 units left of the thing, and a zoom of 2 makes that 20 pixels.
	CHECK(thing->get_global_transform_with_canvas().get_origin().is_equal_approx(middle + Vector2(20, 0)));
	camera->set_limit(SIDE_LEFT, 0);
	camera->set_limit(SIDE_TOP, 0);
	test::play();
	// Centred on (40, 60) the view would reach past the limits, so it is pushed back to start at
	// (0, 0). The thing at (50, 60) then shows at twice its position.
	CHECK(thing->get_global_transform_with_canvas().get_origin().is_equal_approx(Vector2(100, 120)));
	// Limits smaller than the view lie in its middle.
	camera->set_limit(SIDE_RIGHT, 400);
	camera->set_limit(SIDE_BOTTOM, 300);
	// Changed limits count at once, without play(), whereas the changed position further down
	// waits for a frame.
	CHECK_EQ(camera->get_screen_center_position(), Vector2(200, 150));
	camera->set_enabled(false);
	// Disabling the current camera hands over to the other one immediately.
	CHECK(root()->get_camera_2d() == other);
	other->set_position(Vector2(600, 0));
	CHECK_EQ(other->get_screen_center_position(), Vector2());
	test::play();
	CHECK_EQ(other->get_screen_center_position(), Vector2(600, 0));
	memdelete(other);
	// The first camera still exists but is disabled, so none is left to take over and the canvas
	// must return to its unscrolled state.
	CHECK(!root()->get_camera_2d() && root()->get_canvas_transform() == Transform2D());
}

TEST("A 3D camera leads from the screen into the world and back") {
	Camera3D *camera = in_tree<Camera3D>();
	camera->set_position(Vector3(0, 2, 0));
	camera->set_scale(Vector3(2, 2, 2));
	// A camera drops its scale; otherwise the distances checked below would come out wrong.
	CHECK(camera->get_global_basis() == Basis());
	const Vector2 middle = root()->get_visible_rect().get_center();
	CHECK(camera->unproject_position(Vector3(0, 2, -9)).is_equal_approx(middle));
	for (const Vector2 &place : { middle, Vector2(10, 20), Vector2(900, 600) }) {
		const Vector3 point = camera->project_position(place, 7);
		// The depth of 7 is measured along the camera's axis, not along the slanted ray, so z is
		// -7 for places off the middle too.
		CHECK(Math::is_equal_approx(point.z, real_t(-7)));
		CHECK(camera->unproject_position(point).is_equal_approx(place));
		const Vector3 way = (point - camera->project_ray_origin(place)).normalized();
		CHECK(way.is_equal_approx(camera->project_ray_normal(place)));
	}
	CHECK(camera->is_position_behind(Vector3(0, 0, 1)) && !camera->is_position_behind(Vector3(0, 0, -1)));
	CHECK(camera->is_position_in_frustum(Vector3(0, 2, -5)) && !camera->is_position_in_frustum(Vector3(20, 2, -5)));
	// Without perspective things are as large far away as they are near: here ten metres fill the height.
	camera->set_projection(Camera3D::PROJECTION_ORTHOGONAL);
	camera->set_size(10);
	for (const real_t away : { -1, -100 }) {
		// Ten metres centred on the camera's height of 2 reach from -3 to 7, so y = 7 is the top
		// edge of the screen at either distance. The checks at 6.9 and 7.1 lie just inside and
		// just outside it.
		CHECK_EQ(camera->unproject_position(Vector3(0, 7, away)).y, real_t(0));
		CHECK(camera->is_position_in_frustum(Vector3(0, 6.9, away)));
		CHECK(!camera->is_position_in_frustum(Vector3(0, 7.1, away)));
	}
	Camera3D *next = in_tree<Camera3D>();
	CHECK(root()->get_camera_3d() == camera);
	next->make_current();
	CHECK(root()->get_camera_3d() == next && !camera->is_current());
	memdelete(next);
	// Deleting the current camera gives the view back to the one still in the tree.
	CHECK(camera->is_current());
}

TEST("One scene makes way for the next between two frames") {
	Node *level = memnew(Node);
	level->set_name("Level");
	Ref<PackedScene> scene;
	scene.instantiate();
	REQUIRE(scene->pack(level) == OK);
	tree()->add_current_scene(level);
	// The id is kept because the node will be freed: looking it up then gives null, while a
	// pointer would dangle.
	const ObjectID old(level->get_instance_id());

	CHECK_EQ(int(tree()->change_scene_to_packed(scene)), int(OK));
	// The old scene stops being current at once but lives on until the next frame, so code running
	// inside it can finish.
	CHECK(!tree()->get_current_scene() && ObjectDB::get_instance(old));
	bool was_current = false;
	root()->connect("child_entered_tree", test::callable([&](const Array &arguments) {
		// Whoever hears of the new scene entering the tree must already find it as the current
		// one.
		was_current = arguments[0].get_validated_object() == tree()->get_current_scene();
		return Variant();
	}));
	test::play();
	CHECK(was_current && !ObjectDB::get_instance(old));
	CHECK_EQ(tree()->get_current_scene()->get_name(), StringName("Level"));
	tree()->unload_current_scene();
	CHECK(!tree()->get_current_scene());
}

TEST("A copy of an instanced scene is instanced again, with what was added to it") {
	Node *lamp = memnew(Node);
	lamp->set_name("Lamp");
	Node *bulb = memnew(Node);
	bulb->set_name("Bulb");
	lamp->add_child(bulb);
	// Packing stores only nodes owned by the packed root, and an owner must be an ancestor, so
	// this has to follow add_child.
	bulb->set_owner(lamp);
	Ref<PackedScene> scene;
	scene.instantiate();
	REQUIRE(scene->pack(lamp) == OK);
	REQUIRE(ResourceSaver::get_singleton()->save(scene, "user://lamp.tscn") == OK);
	memdelete(lamp);

	const Ref<PackedScene> loaded = ResourceLoader::get_singleton()->load("user://lamp.tscn");
	REQUIRE(loaded.is_valid());
	Node *room = in_tree<Node>();
	Node *placed = loaded->instantiate();
	room->add_child(placed);
	placed->set_owner(room);
	Node *fly = memnew(Node);
	fly->set_name("Fly");
	placed->get_node<Node>("Bulb")->add_child(fly);
	// Owned by the room, the fly is an addition to the instance and no part of the lamp's own
	// scene.
	fly->set_owner(room);
	placed->get_node<Node>("Bulb")->set_process_priority(4);

	// 7 is 15 without its highest bit; the copy must come out the same either way.
	for (const int flags : { 15, 7 }) {
		Node *copy = placed->duplicate(flags);
		CHECK_EQ(copy->get_scene_file_path(), String("user://lamp.tscn"));
		// The bulb comes with the scene, so copying it as a child as well would make two.
		CHECK_EQ(copy->get_child_count(), 1);
		CHECK(copy->get_node_or_null("Bulb/Fly"));
		CHECK_EQ(copy->get_node<Node>("Bulb")->get_process_priority(), 4);
		// The copy was not put into the tree, so nothing else would free it.
		memdelete(copy);
	}
}

TEST("The clock can follow the frames, and the date be chosen") {
	Time *time = Time::get_singleton();
	time->follow_frames(true);
	const uint64_t start = time->get_ticks_msec();
	Engine::get_singleton()->set_time_scale(0.1);
	test::play(60);
	// Sixty frames count as one second, and the time scale of 0.1 must not slow this clock.
	CHECK_EQ(time->get_ticks_msec() - start, uint64_t(1000));
	time->set_system_time(951868799, 60);
	CHECK_EQ(time->get_datetime_string_from_system(true), String("2000-02-29T23:59:59"));
	// The offset is in minutes, so local time is an hour ahead and already in March. 2000 is a
	// leap year, which puts the UTC date on 29 February.
	CHECK_EQ(time->get_datetime_string_from_system(false, true), String("2000-03-01 00:59:59"));
	test::play(60);
	CHECK_EQ(time->get_time_string_from_system(true), String("00:00:00"));
	// One more second took UTC past midnight as well, to 1 March 2000, a Wednesday; weekdays count
	// from Sunday as 0.
	CHECK_EQ(int(time->get_datetime_dict_from_system()["weekday"]), 3);
}
