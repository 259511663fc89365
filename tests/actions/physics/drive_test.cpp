/*
 * Drives character bodies and a VehicleBody3D through the same drive action, by holding inputs for
 * a number of frames. The action stores speed, slide and crash in variables of the machine, and
 * the tests compare these with the motion, the models or the engine. A Driver carries the action
 * and keeps its state between calls, so the checks of a test build on one another and their order
 * matters.
 */
#include "mover.hpp"

#include <godot_cpp/classes/node3d.hpp>

using namespace side_stage;
using test::play;

namespace {

// The names it stores under must be those that Driver declares as variables, or there would be
// nothing to read back.
Ref<Resource> drive(const test::Properties &p_settings = {}) {
	const Ref<Resource> action = test::resource("TWDriveAction",
			{ { "accelerate_input", "ui_up" }, { "reverse_input", "ui_down" }, { "left_input", "ui_left" },
					{ "right_input", "ui_right" }, { "handbrake_input", "ui_accept" }, { "store_speed_in", "speed" },
					{ "store_slide_in", "slide" }, { "store_crash_in", "crash" }, { "crash_event", "crashed" } });
	test::with(action.ptr(), p_settings);
	return action;
}

struct Driver : Mover {
	Driver(Node *p_car, const test::Properties &p_settings = {}) : Mover(p_car, { "speed", "slide", "crash" }) {
		does(drive(p_settings));
		// One frame lets the action start before the first input is held.
		play();
	}

	void holds(std::initializer_list<const char *> p_inputs, int p_frames) {
		for (const char *input : p_inputs) {
			hold(input);
		}
		// The inputs are released after the last frame, with no frame played in between, so the
		// checks that follow see the values of driving with them held.
		play(p_frames);
		for (const char *input : p_inputs) {
			hold(input, false);
		}
	}
};

Node3D *part(Node *p_of, const char *p_name, const Vector3 &p_at = Vector3(), const char *p_class = "Node3D") {
	return Object::cast_to<Node3D>(test::in_tree(test::node(p_class, p_name, { { "position", p_at } }), p_of));
}

} // namespace

TEST("An arcade car speeds up, brakes, reverses, and turns only while it moves") {
	for (const Variant &nothing : { Variant(Vector2()), Variant(Vector3()) }) {
		Node *car = test::in_tree(body_of(nothing));
		const auto turned_right = [&] {
			const Variant rotation = car->get("rotation");
			// A positive rotation turns right in 2D, where y points down, but left about the
			// upward axis in 3D.
			return Math::rad_to_deg(nothing.get_type() == Variant::VECTOR2 ? double(rotation) : -Vector3(rotation).y);
		};
		Driver driver(car, { { "sideways_scrub", 0.0 }, { "turn_at_top_speed", 0.5 } });
		driver.holds({ "ui_right" }, 10);
		// Standing still, the car mustn't turn at all, however long the steering is held.
		CHECK_NEAR(turned_right(), 0, 0);
		driver.holds({ "ui_up" }, 60);
		CHECK_NEAR(driver.value("speed"), 10, 0.01);
		driver.holds({ "ui_up" }, 70);
		driver.holds({ "ui_up", "ui_right" }, 30);
		CHECK_NEAR(driver.value("speed"), 20, 0.01);
		// Half a second at top speed turns it 30 degrees, with the steering cut to half there. No
		// sideways scrub means that the turn costs no speed.
		CHECK_NEAR(turned_right(), 30, 0.01);
		driver.holds({ "ui_down" }, 30);
		CHECK_NEAR(driver.value("speed"), 10, 0.01);
		driver.holds({ "ui_down" }, 100);
		// Braking takes 20 a second, so the first 30 frames stop it, and the rest bring it to its
		// top speed in reverse, 10.
		CHECK_NEAR(driver.value("speed"), -10, 0.01);
		driver.holds({ "ui_down", "ui_right" }, 10);
		// In reverse the same steering turns it the other way, back from 30 degrees.
		CHECK(turned_right() < 15);

		car->set("velocity", nothing);
		play();
		// A speed taken away from outside is accepted as it is, and isn't a crash.
		CHECK_NEAR(driver.value("speed"), 0, 0);
		CHECK_EQ(driver.events(), String());
	}
}

TEST("An arcade car drifts on the handbrake, and crashes into a wall but not along it") {
	Node *car = test::in_tree(body_of(Vector3()));
	{
		Driver driver(car);
		driver.holds({ "ui_up" }, 120);
		CHECK_NEAR(driver.value("slide"), 0, 0.001);
		driver.holds({ "ui_accept", "ui_right" }, 20);
		CHECK(driver.value("slide") > 0.5);
		CHECK(driver.value("speed") < 15.5);
	}
	in_both([](Stage &stage) {
		// In 2D the view is from above, so this floor would be an obstacle. Layer 0 there puts it
		// out of the way.
		stage.add("StaticBody", 0, -0.5, 40, 1)->set("collision_layer", stage.dimensions == 3);
		stage.add("StaticBody", 1.5, 0, 1, 40);
		// How far it heads off straight into the wall.
		for (const double degrees : { 0.0, 75.0 }) {
			Node *car = stage.add("CharacterBody", 0, 0.51, 0.4, 1);
			const double angle = Math::deg_to_rad(degrees);
			const bool is_flat = stage.dimensions == 2;
			// Both point the car at the wall for 0 degrees: a 2D car heads along x, while a 3D one
			// heads along -z and needs a quarter turn.
			car->set("rotation", is_flat ? Variant(angle) : Variant(Vector3(0, -Math::PI / 2 - angle, 0)));
			car->set("scale", is_flat ? Variant(Vector2(1, 1)) : Variant(Vector3(1, 1, 1) / 4));
			Driver driver(car, { { "top_speed", stage.length(4) }, { "acceleration", stage.length(20) } });
			driver.holds({ "ui_up" }, 50);
			CHECK_EQ(driver.events(), String(degrees == 0 ? "crashed" : ""));
			// Only the speed into the wall counts. Head-on that is the full 4, but at 75 degrees
			// it is 4 * cos(75), about 1, which is too little for a crash.
			CHECK_NEAR(driver.value("crash"), stage.length(degrees == 0 ? 4 : 0), stage.length(0.5));
			memdelete(car);
		}
	});
}

TEST("The models of an arcade car roll, steer and lean") {
	Node *car = test::in_tree(body_of(Vector3()));
	Node3D *hull = part(car, "Hull");
	Node3D *all = part(car, "Wheels");
	Node3D *front = part(all, "FrontWheel", Vector3(0, 0, -1));
	part(front, "WheelMesh", Vector3(), "MeshInstance3D")->set("mesh", test::resource("BoxMesh"));
	Node3D *rear = part(all, "Tyre", Vector3(0, 0, 1));
	Node3D *flat = part(all, "FlatTire", Vector3(1, 0, 1), "MeshInstance3D");
	test::with(flat, { { "scale", Vector3(1, 0, 1) } });
	part(flat, "Rubber", Vector3(), "MeshInstance3D")->set("mesh", test::resource("BoxMesh"));
	part(all, "SpareWheel")->set_visible(false);
	const auto roll = [](Node *wheel) { return double(wheel->get_meta("tarnwick_driving_wheel_roll")); };
	const auto count = [&] { return Array(car->get_meta("tarnwick_driving_wheels")).size(); };

	Driver driver(
			car, { { "top_speed", 3.0 }, { "acceleration", 1000.0 }, { "body_model_path", NodePath("../Hull") } });
	driver.holds({ "ui_up" }, 6);
	// The hidden spare isn't counted, nor are the holder named Wheels and the mesh within a wheel,
	// although their names would fit.
	CHECK_EQ(count(), 3);
	// Six frames at 3 cover 0.3. The front wheel's box is 1 tall, so its radius of 0.5 gives 0.6
	// radians. The others have no height to measure, and their turn of 1 matches a radius of 0.3.
	CHECK_NEAR(roll(front), -0.6, 0.001);
	CHECK_NEAR(roll(rear), -1, 0.001);
	CHECK_NEAR(roll(flat), -1, 0.001);
	CHECK(hull->get_rotation().x > 0);
	// A wheel may be freed while the car drives, and it has to drop out of the list.
	memdelete(flat);
	driver.holds({ "ui_up", "ui_right" }, 20);
	CHECK_EQ(count(), 2);
	// The axles, which rolling leaves as they are.
	CHECK_NEAR(front->get_basis().get_column(0).z, 0.5, 0.001);
	CHECK_NEAR(rear->get_basis().get_column(0).z, 0, 0.001);
	CHECK(hull->get_rotation().z > 0.05);
}

TEST("A vehicle's engine, brake, steering and grip follow the controls") {
	Node *car = test::in_tree(test::node("VehicleBody3D", "Car", { { "gravity_scale", 0.0 } }));
	Node *front = part(car, "Front", Vector3(0, 0, -1), "VehicleWheel3D");
	Node *rear = part(car, "Rear", Vector3(0, 0, 1), "VehicleWheel3D");
	Driver driver(car, { { "crash_share", 5.0 } });
	// Forward is -z, so a negative force drives ahead. Above 20 forward or 10 in reverse the
	// engine gives nothing more. The reverse input brakes at 5 but already drives backward at 0.4.
	// The handbrake takes grip from the rear wheels only.
	const struct {
		double speed;
		const char *input;
		double force, brake, rear_grip;
	} moments[] = {
		{ 0, "ui_up", -300, 0, 10.5 },
		{ 21, "ui_up", 0, 0, 10.5 },
		{ -21, "ui_up", -300, 0, 10.5 },
		{ 5, "ui_accept", 0, 15, 1.68 },
		{ 5, "ui_down", 0, 6, 10.5 },
		{ 0.4, "ui_down", 150, 0, 10.5 },
		{ -11, "ui_down", 0, 0, 10.5 },
	};
	for (const auto &[speed, input, force, brake, rear_grip] : moments) {
		car->set("linear_velocity", Vector3(0, 0, -speed));
		driver.holds({ input }, 1);
		CHECK_NEAR(car->get("engine_force"), force, 0.001);
		CHECK_NEAR(car->get("brake"), brake, 0.001);
		CHECK_NEAR(rear->get("wheel_friction_slip"), rear_grip, 0.001);
		CHECK_NEAR(front->get("wheel_friction_slip"), 10.5, 0.001);
		CHECK_NEAR(driver.value("speed"), speed, 0.1);
	}
	driver.holds({ "ui_right" }, 15);
	CHECK_NEAR(car->get("steering"), -Math::PI / 6, 0.001);

	// What it loses while nobody drives is no crash.
	driver.stop();
	car->set("linear_velocity", Vector3(6, 0, 0));
	// Started again with the action's own crash share in place of the 5 used above, so the stop
	// that follows can count as a crash.
	driver.does(drive());
	play(3);
	CHECK_EQ(driver.events(), String());
	// The car faces along z and moves along x, so all of its motion is slide.
	CHECK_NEAR(driver.value("slide"), 1, 0.001);
	car->set("linear_velocity", Vector3());
	play(2);
	CHECK_EQ(driver.events(), String("crashed"));
	CHECK_NEAR(driver.value("crash"), 6, 0.1);
}
