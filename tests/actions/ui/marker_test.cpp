// A marker over something, at the screen's edge, and on the ring.

#include "ui.hpp"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/core/math.hpp>

using namespace godot;
using namespace test;

namespace {

// Checks where a marker stands and how it is turned while TWOffScreenIndicatorAction follows a
// thing, in 2D or as a camera sees it. The marker's middle is compared with a point worked out
// from the screen: 40 above the thing, 32 inside the edge, or 180 from the middle on the ring. Its
// own rotation of 0.5 shows whether the action has turned it and whether it puts that back.
Control *new_marker() {
	return Object::cast_to<Control>(
			in_tree(node("Control", "Marker", { { "size", Vector2(40, 20) }, { "rotation", 0.5 } })));
}

// The marker turns about its pivot and not its middle, so half the size has to go through the
// transform. The result is in the marker's own canvas.
Vector2 middle_of(const Control *p_marker) {
	return p_marker->get_global_transform().xform(p_marker->get_size() / 2);
}

} // namespace

TEST("The marker's middle goes over the thing, to the edge or on the ring") {
	const Vector2 size = tree()->get_root()->get_visible_rect().size;
	const Vector2 middle = size / 2;
	// Angles grow clockwise from the right, because y runs downwards: 0 is right, a negative
	// quarter turn is up.
	const double up = -Math::PI / 2;
	in_tree(node("Camera3D", "Camera"));
	const struct {
		Variant at;
		const char *with;
		Vector2 marked;
		double turn;
		bool shown = true;
	} cases[] = {
		{ Vector2(300, 200), "", Vector2(300, 160), 0.5 },
		{ Vector2(300, 200), "only_when_off_screen", Vector2(300, 160), 0.5, false },
		{ Vector2(32, middle.y + 40), "", Vector2(32, middle.y), 0.5 },
		{ Vector2(size.x - 32, middle.y + 40), "only_when_off_screen", Vector2(size.x - 32, middle.y), 0 },
		{ Vector2(-900, middle.y + 40), "", Vector2(32, middle.y), Math::PI },
		{ middle + Vector2(-2000, -1960), "", Vector2(middle.x - middle.y + 32, 32), -0.75 * Math::PI },
		{ Vector3(0, 0, -5), "", middle - Vector2(0, 40), 0.5 },
		{ Vector3(3, 0, 5), "", Vector2(middle.x, 32), up },
		{ middle, "around_the_middle", middle - Vector2(0, 180), up },
		{ Vector3(0, 9, 5), "around_the_middle", middle + Vector2(0, 180), -up },
		{ Vector3(5, 0, 0), "around_the_middle", middle + Vector2(180, 0), 0 },
	};
	// At x = 32 the marker still counts as on the screen and keeps 0.5, but at 32 from the right
	// edge it is already off and turns to 0. The thing far up and left lies 2000 each way once
	// raised by 40, so its line from the middle meets the top after middle.y - 32, and goes
	// equally far left.
	for (const auto &[at, with, marked, turn, shown] : cases) {
		Node *thing =
				in_tree(node(at.get_type() == Variant::VECTOR2 ? "Node2D" : "Node3D", "Thing", { { "position", at } }));
		Control *marker = new_marker();
		const Screen screen(
				marker, "TWOffScreenIndicatorAction", { { "target_path", thing->get_path() }, { with, true } });
		play();
		CHECK_EQ(middle_of(marker).round(), marked);
		CHECK(Math::abs(marker->get_rotation() - turn) < 0.001);
		CHECK_EQ(marker->is_visible(), shown);
		screen.send("leave");
		CHECK(!marker->is_visible() && marker->get_rotation() == 0.5);
		memdelete(thing);
		memdelete(marker);
	}
}

TEST("A marker on a canvas that is moved and scaled stands over the thing all the same") {
	Node *layer = in_tree(node("CanvasLayer", "Hud", { { "scale", Vector2(2, 2) }, { "offset", Vector2(7, 9) } }));
	Control *marker =
			Object::cast_to<Control>(in_tree(node("Control", "Marker", { { "size", Vector2(40, 20) } }), layer));
	Node *thing = in_tree(node("Node2D", "Thing", { { "position", Vector2(300, 200) } }));
	const Screen screen(marker, "TWOffScreenIndicatorAction", { { "target_path", thing->get_path() } });
	// The 40 are measured on the screen, not doubled by the layer. In the marker's canvas the
	// middle is ((300 - 7) / 2, (160 - 9) / 2), or (146.5, 75.5). No frame has been played, so it
	// is placed on entering.
	CHECK_EQ(marker->get_canvas_transform().xform(middle_of(marker)), Vector2(300, 160));
}

TEST("From above the ring points where the thing is on the screen") {
	const Vector2 middle = tree()->get_root()->get_visible_rect().size / 2;
	Node *camera = in_tree(node("Camera3D", "Camera", { { "position", Vector3(0, 20, 0) } }));
	Control *marker = new_marker();
	Node *thing = in_tree(node("Node3D", "Thing"));
	const Screen screen(marker, "TWOffScreenIndicatorAction",
			{ { "target_path", thing->get_path() }, { "around_the_middle", true } });
	const struct {
		double pitch;
		Vector3 at;
		Vector2 way;
	} cases[] = {
		{ -Math::PI / 2, Vector3(0, 0, 5), Vector2(0, 1) },
		{ -Math::PI / 2, Vector3(-5, 0, 0), Vector2(-1, 0) },
		// It looks at the ground 20 m ahead.
		{ -Math::PI / 4, Vector3(0, 0, -15), Vector2(0, 1) },
		{ -Math::PI / 4, Vector3(0, 0, -25), Vector2(0, -1) },
		{ 0, Vector3(0, 0, -15), Vector2(0, -1) },
	};
	// Tilted halfway down, the camera has the ground 20 ahead in its middle, so a thing at 15 is
	// below and one at 25 above. Held level, it has the thing far below its view, yet ahead still
	// points up.
	for (const auto &[pitch, at, way] : cases) {
		camera->set("rotation", Vector3(pitch, 0, 0));
		thing->set("position", at);
		play();
		CHECK_EQ(middle_of(marker).round(), (middle + way * 180).round());
	}
}

TEST("The marker is placed again before drawing, and hides without a word when its thing is gone") {
	Reports reports;
	Control *marker = new_marker();
	Node2D *thing = in_tree(memnew(Node2D));
	const Screen screen(marker, "TWOffScreenIndicatorAction", { { "target_path", thing->get_path() } });
	// This machine's turn comes after the marker's.
	doing("TWTweenPropertyAction", { { "to", Vector2(300, 200) }, { "duration", 0.1 } }, {}, thing);
	play(5);
	// The thing has moved since the marker's turn, so without this second placing the marker would
	// be a frame behind. The thing's present position is read because how far the tween has come
	// depends on the time played.
	RenderingServer::get_singleton()->emit_signal("frame_pre_draw");
	CHECK_EQ(middle_of(marker).round(), (thing->get_position() - Vector2(0, 40)).round());
	memdelete(thing);
	play();
	CHECK(!marker->is_visible());
	CHECK_EQ(reports.take(), "");
}
