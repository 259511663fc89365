// Ways over navigation meshes, asked for alike in 2D and 3D.

#include "support/callables.hpp"
#include "support/played_text.hpp"
#include "support/reports.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>
#include <godot_cpp/classes/navigation_region2d.hpp>
#include <godot_cpp/classes/navigation_region3d.hpp>
#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/navigation_server3d.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

#include <initializer_list>

using namespace godot;

namespace {

// A corridor round a corner, a hundred wide: along x, then along y (z in 3D). Beyond a gap lies an island, and on
// layer 2 a yard behind the corridor's end.
const char *flat_text = R"([gd_scene format=3]

[sub_resource type="NavigationPolygon" id="corridor"]
vertices = PackedVector2Array(0, 0, 300, 0, 400, 0, 400, 100, 300, 100, 0, 100, 400, 400, 300, 400)
polygons = Array[PackedInt32Array]([PackedInt32Array(0, 1, 4, 5), PackedInt32Array(1, 2, 3, 4), PackedInt32Array(4, 3, 6, 7)])

[sub_resource type="NavigationPolygon" id="square"]
vertices = PackedVector2Array(0, 0, 100, 0, 100, 100, 0, 100)
polygons = Array[PackedInt32Array]([PackedInt32Array(0, 1, 2, 3)])

[node name="Level" type="Node2D"]

[node name="Corridor" type="NavigationRegion2D" parent="."]
navigation_polygon = SubResource("corridor")

[node name="Yard" type="NavigationRegion2D" parent="."]
position = Vector2(300.5, 400.5)
navigation_polygon = SubResource("square")
navigation_layers = 2

[node name="Island" type="NavigationRegion2D" parent="."]
position = Vector2(0, 300)
navigation_polygon = SubResource("square")

[node name="Walker" type="Node2D" parent="."]
position = Vector2(10, 50)

[node name="Agent" type="NavigationAgent2D" parent="Walker"]
)";

// Rounds to whole units and joins the points with spaces, so a path can be compared as text
// without float noise. An empty path gives an empty string.
String told(const PackedVector2Array &p_path) {
	PackedStringArray points;
	for (const Vector2 &point : p_path) {
		points.push_back(vformat("%d,%d", Math::round(point.x), Math::round(point.y)));
	}
	return String(" ").join(points);
}

} // namespace

TEST("A way bends round corners, stays on its layers and ends as near as one gets") {
	Node *level = test::play_text(flat_text);
	const RID map = level->get_node<Node2D>("Walker")->get_world_2d()->get_navigation_map();
	NavigationServer2D *server = NavigationServer2D::get_singleton();
	test::Reports reports;
	// Asked before the map has been built, the server returns nothing and reports an error. Taking
	// that report here keeps it out of the check for silence after the loop.
	CHECK(server->map_get_path(map, Vector2(), Vector2(), true).is_empty());
	CHECK(reports.take().begins_with("NavigationServer navigation map query failed"));
	String frames;
	for (int i = 0; i < 5; i++) {
		const uint32_t id = server->map_get_iteration_id(map);
		// An id of 0 means the map has no iteration yet, and asking then would report an error, so
		// the query is skipped.
		const int64_t points = id ? server->map_get_path(map, Vector2(), Vector2(9, 9), true).size() : 0;
		frames += vformat("%d regions, id %d, %d points; ", server->map_get_regions(map).size(), id, points);
		test::play();
	}
	// Each entry is noted before its frame is played, so the first shows the state before any
	// frame. The regions are there after one frame, but a path comes only with id 2, after four.
	// This is why other tests play four frames before they ask.
	CHECK_EQ(frames,
			String("0 regions, id 0, 0 points; 3 regions, id 0, 0 points; 3 regions, id 1, 0 points; "
				   "3 regions, id 1, 0 points; 3 regions, id 2, 2 points; "));
	CHECK_EQ(reports.take(), String());

	const struct {
		Vector2 from;
		Vector2 to;
		// When true, the path is pulled tight round corners. When false, it passes the middle of
		// each shared edge: 300,50 between the first two polygons and 350,100 between the last
		// two.
		bool optimize;
		// A bit mask: 1 is the corridor and island, 3 adds the yard on the second bit, and 4
		// matches no region, so the path is empty.
		uint32_t layers;
		const char *path;
	} ways[] = {
		{ { 10, 50 }, { 200, 20 }, true, 1, "10,50 200,20" },
		{ { 10, 50 }, { 350, 390 }, true, 1, "10,50 300,100 350,390" },
		{ { 350, 390 }, { 10, 50 }, true, 1, "350,390 300,100 10,50" },
		{ { 10, 50 }, { 350, 390 }, false, 1, "10,50 300,50 350,100 350,390" },
		{ { 10, -50 }, { 200, 150 }, true, 1, "10,0 200,100" },
		// The yard counts only for those who may go there.
		{ { 350, 350 }, { 350, 480 }, true, 1, "350,350 350,400" },
		{ { 350, 350 }, { 350, 480 }, true, 3, "350,350 350,480" },
		{ { 10, 50 }, { 50, 350 }, true, 1, "10,50 50,100" },
		{ { 10, 50 }, { 50, 350 }, true, 4, "" },
	};
	// Ends off the mesh are moved to the nearest point on it, as 10,-50 to 10,0. The island can't
	// be reached, so that way stops at 50,100. The yard joins the corridor although its corner
	// lies half a unit off, at 300.5,400.5 against 300,400.
	for (const auto &way : ways) {
		CHECK_EQ(told(server->map_get_path(map, way.from, way.to, way.optimize, way.layers)), String(way.path));
	}
	CHECK_EQ(server->map_get_closest_point(map, Vector2(200, 150)), Vector2(200, 100));

	// The island comes alongside, and the corridor goes, each four frames later.
	level->get_node<Node2D>("Island")->set_position(Vector2(0, 100));
	// At y = 100 the island's upper edge lies on the corridor's lower one, so the way from 50,50
	// to 50,150 runs straight across.
	test::play(4);
	CHECK_EQ(told(server->map_get_path(map, Vector2(50, 50), Vector2(50, 150), true)), String("50,50 50,150"));
	memdelete(level->get_node<Node>("Corridor"));
	test::play(3);
	// Three frames after the deletion the map still answers with the corridor in it. One frame
	// more and both ends snap to the island: 50,50 to 50,100, and 350,50 to its corner at 100,100.
	CHECK_EQ(told(server->map_get_path(map, Vector2(50, 50), Vector2(200, 50), true)), String("50,50 200,50"));
	test::play();
	CHECK_EQ(told(server->map_get_path(map, Vector2(50, 50), Vector2(350, 50), true)), String("50,100 100,100"));
}

TEST("An agent leads along its way, and says when it is done or can't get there") {
	Node *level = test::play_text(flat_text);
	Node2D *walker = level->get_node<Node2D>("Walker");
	NavigationAgent2D *agent = walker->get_node<NavigationAgent2D>("Agent");
	String heard;
	for (const char *name : { "target_reached", "navigation_finished" }) {
		// heard is captured by reference and gathers both signals in the order they come; name is
		// copied, as it changes with each turn of the loop.
		agent->connect(name, test::callable([&heard, name](const Array &) {
			heard += String(name) + " ";
			return Variant();
		}));
	}
	// Steps at most 5 units a frame towards the next point. The agent moves on along its path only
	// when asked for that point, so it is asked every frame. The limit of 300 ends a walk that
	// never finishes; the longer one here, about 589 units round the corner, needs some 118
	// frames.
	const auto walk = [&](const Vector2 &to) {
		agent->set_target_position(to);
		for (int i = 0; i < 300 && !agent->is_navigation_finished(); i++) {
			const Vector2 next = agent->get_next_path_position();
			walker->set_position(walker->get_position().move_toward(next, 5));
			test::play();
		}
	};
	// Lets the map reach the iteration that gives paths. With no target set, the agent counts as
	// finished.
	test::play(4);
	CHECK(agent->is_navigation_finished());
	walk(Vector2(350, 390));
	// The agent is content once it is within its desired distance, 10 by default, so the walker
	// needn't stand on the target.
	CHECK(walker->get_position().distance_to(Vector2(350, 390)) <= 10);
	CHECK(agent->is_target_reachable());
	CHECK_EQ(heard, String("target_reached navigation_finished "));

	heard = "";
	walk(Vector2(50, 350));
	CHECK(!agent->is_target_reachable());
	// The way ends at the corridor's edge, 250 units short of the target. The walk is therefore
	// finished without the target being reached, and only one signal is heard.
	CHECK(walker->get_position().distance_to(Vector2(50, 100)) <= 20);
	CHECK_EQ(heard, String("navigation_finished "));
}

TEST("In 3D a way follows the ground up a ramp") {
	Ref<NavigationMesh> mesh;
	mesh.instantiate();
	PackedVector3Array vertices;
	// Four points along x at z = 0, then the same four at z = 4, so the point across from i is i +
	// 4.
	for (const Vector3 &point : std::initializer_list<Vector3>{ { 0, 0, 0 }, { 10, 0, 0 }, { 20, 5, 0 }, { 30, 5, 0 },
				 { 0, 0, 4 }, { 10, 0, 4 }, { 20, 5, 4 }, { 30, 5, 4 } }) {
		vertices.push_back(point);
	}
	TypedArray<PackedInt32Array> polygons;
	for (int32_t i = 0; i < 3; i++) {
		PackedInt32Array corners;
		// Goes round one quad: for i = 1 it is 1, 2, 6, 5, the ramp that climbs from 0 to 5.
		for (const int32_t corner : { i, i + 1, i + 5, i + 4 }) {
			corners.push_back(corner);
		}
		polygons.push_back(corners);
	}
	mesh->set_vertices(vertices);
	mesh->set_polygons(polygons);
	NavigationRegion3D *region = memnew(NavigationRegion3D);
	region->set_mesh(mesh);
	// Raises the mesh by 1, so the heights in the answers are 1 and 6 rather than 0 and 5.
	region->set_position(Vector3(0, 1, 0));
	test::running_tree()->get_root()->add_child(region);
	test::play(4);

	const RID map = region->get_world_3d()->get_navigation_map();
	const PackedVector3Array path =
			NavigationServer3D::get_singleton()->map_get_path(map, Vector3(1, 1, 2), Vector3(29, 9, 2), true);
	PackedVector3Array wanted;
	// Seen from above the way is straight, yet it has points at x = 10 and 20, where the slope
	// changes. The end asked for at height 9 comes down to the ground at 6.
	for (const Vector3 &point : { Vector3(1, 1, 2), Vector3(10, 1, 2), Vector3(20, 6, 2), Vector3(29, 6, 2) }) {
		wanted.push_back(point);
	}
	CHECK_EQ(path, wanted);

	NavigationAgent3D *agent = memnew(NavigationAgent3D);
	// The agent takes its place from its parent, so it starts at the region's origin, 0,1,0.
	region->add_child(agent);
	agent->set("path_height_offset", 0.5);
	agent->set_target_position(Vector3(29, 6, 2));
	CHECK(agent->is_target_reachable());
	const Vector3 next = agent->get_next_path_position();
	// The height offset is taken off the path point: 1 - 0.5 = 0.5. z is left out of the
	// comparison.
	CHECK_EQ(Vector2(next.x, next.y), Vector2(10, 0.5));
}

namespace {

// A body that goes as fast as its agent says is safe.
struct Passer {
	Node2D *body = memnew(Node2D);
	NavigationAgent2D *agent = memnew(NavigationAgent2D);

	Passer(const Vector2 &p_from, const Vector2 &p_velocity) {
		body->set_position(p_from);
		body->add_child(agent);
		agent->set_avoidance_enabled(true);
		agent->set_velocity(p_velocity);
		// The callback keeps this, so a Passer must stay at its address, neither copied nor moved,
		// while frames are played.
		agent->connect("velocity_computed", test::callable([this](const Array &arguments) {
			// The velocity is per second, and a frame counts as a sixtieth of one: 60 becomes a
			// step of 1.
			body->set_position(body->get_position() + Vector2(arguments[0]) / 60);
			return Variant();
		}));
		test::running_tree()->get_root()->add_child(body);
	}
};

} // namespace

TEST("Agents that avoid each other pass without touching") {
	// Far from the others, this one shows the undisturbed pace: 240 frames of 1 unit each.
	Passer alone(Vector2(0, 1000), Vector2(60, 0));
	Passer right(Vector2(0, 0), Vector2(60, 0));
	Passer left(Vector2(200, 1), Vector2(-60, 0));
	Passer crossing(Vector2(100, -100), Vector2(0, 500));
	real_t least = INFINITY;
	for (int i = 0; i < 240; i++) {
		test::play();
		const Vector2 places[] = { right.body->get_position(), left.body->get_position(),
			crossing.body->get_position() };
		for (int k = 0; k < 3; k++) {
			// The remainder closes the ring, so the pairs are 0-1, 1-2 and 2-0, and least keeps
			// the closest approach over all frames.
			least = MIN(least, places[k].distance_to(places[(k + 1) % 3]));
		}
	}
	// With the default radius of 10, two agents touch at 20; one unit is allowed for.
	CHECK(least > 19);
	CHECK(alone.body->get_position().is_equal_approx(Vector2(240, 1000)));
	CHECK(right.body->get_position().x > 200);
	CHECK(left.body->get_position().x < 0);
	// No faster than it can.
	CHECK(crossing.body->get_position().y > 200 && crossing.body->get_position().y <= 300);
}
