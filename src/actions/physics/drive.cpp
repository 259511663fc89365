/*
 * Drives a vehicle from the player's input, one physics frame at a time. drive_on reads the
 * controls, then either works the engine, brake and steering of a VehicleBody3D or runs a simple
 * car model on a character body: find the speed, change it, turn, move, and take off what walls
 * cost. Both ways give a Ride, from which tell fills the variables and decides on a crash. What
 * has to last from one frame to the next is kept as metadata on the car and its wheels, not in the
 * action, so several functions depend on the same keys.
 */
#include "car_model.hpp"
#include "character_move.hpp"
#include "toolbox/input/input.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/motion/walking.hpp"

#include <godot_cpp/classes/vehicle_body3d.hpp>
#include <godot_cpp/classes/vehicle_wheel3d.hpp>

using namespace godot;

// Picks the warning in _warn_drive, so the two must stay in the same order.
enum { NO_NODE, NO_VEHICLE };

class TWDriveAction : public CharacterAction {
	TW_KIND(TWDriveAction, TWMachineAction,
			"Drive a car, a kart, a boat or a tank with the keys or a gamepad. It speeds up, slows down and reverses, and it steers, turning more the faster it goes and the right way round when reversing. On a VehicleBody3D, Godot's own car with wheels, it works the engine, the brake and the steering. On a CharacterBody2D or CharacterBody3D it drives the body the arcade way, as a top-down racer or a kart does, and turns the wheel models the car came with so it looks driven.")

	StringName accelerate_input = "Key: W";
	StringName reverse_input = "Key: S";
	StringName left_input = "Key: A";
	StringName right_input = "Key: D";
	double top_speed = 20.0;
	double acceleration = 10.0;
	double turn_speed = 120.0;
	double turn_at_top_speed = 1.0;
	double engine_force = 300.0;
	double steering_degrees = 30.0;
	StringName handbrake_input;
	double grip = 20.0;
	double handbrake_grip = 1.6;
	double brake_strength = 2.0;
	double sideways_scrub = 1.2;
	double handbrake_turn = 1.5;
	NodePath body_model_path;
	double lean_degrees = 6.0;
	StringName store_speed_in;
	StringName store_slide_in;
	double pull = 0.0;
	double crash_share = 0.25;
	StringName crash_event;
	StringName store_crash_in;

	String summary_default() const override { return vformat("Drive at up to %s", number(top_speed)); }

	TW_WARNING(_warn_drive, TWMachineBase *m, int32_t index, int32_t which, Node *body) {
		static constexpr Warning warnings[] = {
			"Drive on {machine}: there is no vehicle at Body to drive. Pick one, or leave it empty for Self.",
			"Drive on {machine}: {body} is a {class}, and Drive drives a VehicleBody3D, a CharacterBody2D or a CharacterBody3D, so it does not move. Pick one of those under Body.",
		};
		// Body is null for NO_NODE, so its class is only asked for when there is one.
		report_warning(
				warnings, which, m, index, { { "body", body }, { "class", body ? body->get_class() : String() } });
	}

	// The metadata in which a vehicle keeps its speed of a frame ago, and an arcade car its speed.
	TW_BOUND(static StringName, last_speed) { return TW_NAME("tarnwick_driving_last_speed"); }
	TW_BOUND(static StringName, speed) { return TW_NAME("tarnwick_driving_speed"); }
};

namespace {

// Throttle and steering are differences of two inputs, so opposite keys held together cancel out.
struct Controls {
	// Forward and right are 1, backward and left -1.
	double throttle;
	double steering;
	// From 0 for released. Anything above 0 counts as pulled, and the strength then scales the
	// brake or the extra turn.
	double handbrake;
};

// What came of a frame's driving.
struct Ride {
	// Below 0 in reverse.
	double speed = 0;
	// From 0 for straight ahead to 1 for sideways.
	double slide = 0;
	// The speed that was lost at once.
	double impact = 0;
};

} // namespace

static double strength_of(const StringName &input) {
	// An input left empty counts as not pressed, which is how a car goes without a handbrake.
	return is_empty(input) ? 0.0 : input_strength(input);
}

static Controls controls_of(const TWDriveAction &drive) {
	const double throttle = strength_of(drive.accelerate_input) - strength_of(drive.reverse_input);
	const double steering = strength_of(drive.right_input) - strength_of(drive.left_input);
	// The pull is added before the clamp. With a pull of 0.25, full right stays at 1 while full
	// left only reaches -0.75.
	return { throttle, finite_or_zero(CLAMP(drive.pull + steering, -1.0, 1.0)), strength_of(drive.handbrake_input) };
}

static double speed_limit(const TWDriveAction &drive, const Controls &controls) {
	// With a top speed of 20, reverse is held to 10.
	return controls.throttle < 0 ? drive.top_speed / 2 : drive.top_speed;
}

// The engine's own car, which rolls on its wheels.

static void set_grip(const TWDriveAction &drive, const VehicleBody3D &car, bool is_handbrake_pulled) {
	const StringName &key = TW_NAME("tarnwick_driving_wheel_grip");
	for (int32_t i = 0, count = car.get_child_count(); i < count; i++) {
		VehicleWheel3D *wheel = Object::cast_to<VehicleWheel3D>(car.get_child(i));
		if (!wheel) {
			continue;
		}
		if (!wheel->has_meta(key)) {
			// The wheel's own grip is noted before it is first changed. Without the note, each
			// frame under the handbrake would scale a value that was already scaled, and letting
			// go couldn't bring the old one back.
			wheel->set_meta(key, wheel->get_friction_slip());
		}
		const double own = wheel->get_meta(key);
		// Forward is -z, so a wheel with z above 0 is at the back. Only those lose grip.
		const bool skids = is_handbrake_pulled && wheel->get_position().z > 0;
		// A wheel of grip 10 with a handbrake grip of 1.6 drops to 10 * 1.6 * 0.1 = 1.6, and never
		// below 0.05. Whenever it doesn't skid, its own grip is written back.
		wheel->set_friction_slip(float(skids ? MAX(finite_or_zero(own * drive.handbrake_grip * 0.1), 0.05) : own));
	}
}

static Ride drive_vehicle(const TWDriveAction &drive, VehicleBody3D &car, const Controls &controls, double delta) {
	// Slower than this it counts as standing.
	constexpr double a_crawl = 0.5;
	const Vector3 ahead = way_ahead_of(car);
	const Vector3 velocity = car.get_linear_velocity();
	// Signed: below 0 when the car rolls backward, whatever the throttle says.
	const double speed = velocity.dot(ahead);

	const double throttle = controls.throttle;
	// The reverse input brakes while the car still rolls forward faster than a crawl, and drives
	// it backward once it is slower.
	const bool is_braking = speed > a_crawl && throttle < 0;
	// Holds the car to its limit by cutting the engine, but only when the throttle pushes the way
	// it already goes. At full speed the opposite throttle still works.
	const bool is_flat_out = std::abs(speed) >= speed_limit(drive, controls) && SIGN(throttle) == SIGN(speed);
	const bool is_handbrake_pulled = controls.handbrake > 0;
	const double force = finite_or_zero(drive.engine_force);
	// With a force of 300 and a brake strength of 2 this is 600. The foot brake then gives up to 6
	// and the handbrake up to 15.
	const double brakes = finite_or_zero(force * MAX(drive.brake_strength, 0.0));
	const double foot_brake = is_braking ? brakes * 0.01 * -throttle : 0.0;
	// The engine's force is toward +z, which is backward.
	const double push = -force * (throttle > 0 ? throttle : throttle / 2);
	// Full throttle gives the whole force, and full reverse half of it the other way. Braking, the
	// limit and the handbrake each cut it to nothing.
	car.set_engine_force(is_braking || is_flat_out || is_handbrake_pulled ? 0 : float(push));
	// With both brakes on the stronger one counts. They don't add up.
	car.set_brake(float(is_handbrake_pulled ? MAX(foot_brake, brakes * 0.025 * controls.handbrake) : foot_brake));
	car.set_steering(float(steered(car.get_steering(), controls.steering, drive.steering_degrees, delta)));
	set_grip(drive, car, is_handbrake_pulled);

	const Vector3 travel = walked(velocity);
	const Vector3 heading = walked(ahead);
	const double ground_speed = travel.length();
	// Without a note from the last frame it falls back on the present speed, so the first frame
	// can't look like a crash.
	const double before = car.get_meta(TW_NAME("tarnwick_driving_last_speed"), ground_speed);
	// get_out removes this same key through last_speed(), so the two names have to stay alike.
	car.set_meta(TW_NAME("tarnwick_driving_last_speed"), ground_speed);
	const bool can_slide = ground_speed > a_crawl && heading.length() > 0.01;
	// The absolute value makes rolling straight back count as no slide, like going straight ahead.
	// Travel at 60 degrees to the heading gives 1 - 0.5 = 0.5. Near standstill the direction means
	// nothing, so it is 0.
	const double slide = can_slide ? 1.0 - std::abs(unit_along(travel).dot(unit_along(heading))) : 0.0;
	// The last value is below 0 while the car speeds up. tell only takes a loss above 0 for a
	// crash.
	return { speed, CLAMP(slide, 0.0, 1.0), before - ground_speed };
}

// The arcade car, a character body whose speed is kept here.

static Vector2 heading_of(const CharacterBody2D &car) {
	// An unturned 2D car points along +x, to the right.
	return turned_with(car, Vector2(1, 0));
}

static Vector3 heading_of(const CharacterBody3D &car) {
	return unit_along(walked(way_ahead_of(car)));
}

// A car that something else has stopped or knocked about drives on as it really moves.
template <class Car>
static double speed_now(Car &car) {
	const VectorOf<Car> moving = walked(car.get_velocity());
	const Variant left_moving = car.get_meta(TW_NAME("tarnwick_driving_left_moving"), moving);
	// Compares the velocity with the one drive_arcade left behind. If they match, nobody else has
	// touched the car and the kept speed is good. A car without that note is compared with itself,
	// so it also starts from the kept speed, 0 by default.
	if (walked(as_vector_of(car, left_moving)).is_equal_approx(moving)) {
		// One that nobody has moved since stands, and only its velocity doesn't know.
		return is_walked(car) ? double(car.get_meta(TW_NAME("tarnwick_driving_speed"), 0.0)) : 0.0;
	}
	// From here on the real velocity counts. Knocked back at 4 against its heading, the car goes
	// on at -4, as if reversing.
	const real_t way = moving.dot(heading_of(car)) < 0 ? -1 : 1;
	if (!is_flat<Car> && !moving.is_zero_approx()) {
		// Turned round when the car moves backward, because move_car multiplies the travel by a
		// speed that is then negative.
		car.set_meta(TW_NAME("tarnwick_driving_travel"), unit_along(moving) * way);
	}
	return finite_or_zero(moving.length() * way);
}

static double sped_up(const TWDriveAction &drive, const Controls &controls, double speed, double delta) {
	// The handbrake overrules the throttle, and the car slows toward 0 at the plain rate.
	const double wanted = controls.handbrake > 0 ? 0.0 : speed_limit(drive, controls) * controls.throttle;
	// Braking means that the throttle asks for the other way. With an acceleration of 10 and a
	// brake strength of 2, a tenth of a second takes a speed of 8 down to 6. Letting go only takes
	// it to 7.
	const bool brakes = !Math::is_zero_approx(wanted) && !Math::is_zero_approx(speed) && SIGN(wanted) != SIGN(speed);
	const double rate = brakes ? drive.acceleration * MAX(drive.brake_strength, 0.0) : drive.acceleration;
	return finite_or_zero(Math::move_toward(speed, wanted, rate * delta));
}

// Radians a second, to the right. Turning comes in over the first third of the top speed, and fades over the rest.
static double turn_rate(const TWDriveAction &drive, const Controls &controls, double speed) {
	// With a top speed of 20, turning grows up to a speed of 6, so at 3 the car turns half as
	// quickly. From there it fades: at 13 it is half way, and a turn_at_top_speed of 0.5 leaves
	// 0.75 of the turn. Standing still gives 0.
	const double slow = 0.3 * drive.top_speed;
	const double under_way = CLAMP(std::abs(speed) / MAX(slow, 0.001), 0.0, 1.0);
	const double fast = CLAMP((std::abs(speed) - slow) / MAX(0.7 * drive.top_speed, 0.001), 0.0, 1.0);
	const double left_at_speed = Math::lerp(1.0, CLAMP(drive.turn_at_top_speed, 0.0, 1.0), fast);
	// With the handbrake fully pulled and a handbrake_turn of 1.5, the car turns 2.5 times as
	// quickly.
	const double thrown = 1 + MAX(drive.handbrake_turn, 0.0) * controls.handbrake;
	return finite_or_zero(
			Math::deg_to_rad(drive.turn_speed) * controls.steering * SIGN(speed) * under_way * left_at_speed * thrown);
}

static Vector2 as_wall(const Vector2 &normal) {
	// Nothing is ground in 2D, so each surface counts as a wall.
	return normal;
}

// Zero for ground that can be driven on.
static Vector3 as_wall(const Vector3 &normal) {
	const Vector3 level = walked(normal);
	// A normal with y of 0.7 belongs to a slope of about 45 degrees. Anything steeper is a wall,
	// and its normal is laid level so that it only takes speed along the ground. A flat ceiling
	// has no level part and gives zero too.
	return normal.y >= 0.7f || level.is_zero_approx() ? Vector3() : level.normalized();
}

// What the walls that the car has just met take of the ride's speed. The answer is the velocity that they leave.
template <class Car>
static VectorOf<Car> hit_walls(Car &car, const VectorOf<Car> &travel, Ride &r_ride) {
	// Starts from the speed the car meant to have, since the move has already changed its real
	// velocity. The collisions read below are those of the last move, so this has to come after
	// move_character.
	VectorOf<Car> velocity = travel * real_t(r_ride.speed);
	bool has_hit = false;
	for (int32_t i = 0, count = car.get_slide_collision_count(); i < count; i++) {
		const VectorOf<Car> wall = as_wall(car.get_slide_collision(i)->get_normal());
		// Only walls that the car drives into take speed. Zero for ground never passes this test.
		if (velocity.dot(wall) < 0) {
			// Takes out the part that goes into the wall and leaves the part along it. A velocity
			// of (6, 8) against a wall with normal (-1, 0) becomes (0, 8): the speed falls from 10
			// to 8 and the impact is 2. Head on, all of it is lost.
			velocity -= wall * velocity.dot(wall);
			has_hit = true;
		}
	}
	if (has_hit && velocity.length() < std::abs(r_ride.speed)) {
		r_ride.impact = std::abs(r_ride.speed) - velocity.length();
		// The length has no sign, so the sign is put back for a car in reverse.
		r_ride.speed = SIGN(r_ride.speed) * velocity.length();
	}
	return velocity;
}

// In 2D it goes the way it points.
static Ride move_car(const Work<TWDriveAction> &work, CharacterBody2D &car, const Controls &, double speed, double yaw,
		double delta) {
	// Turned first, so that this frame's velocity already follows the new heading. A positive
	// angle is clockwise in 2D, which is to the right.
	car.set_rotation(real_t(car.get_rotation() + yaw));
	car.set_velocity(heading_of(car) * real_t(speed));
	work.machine->move_character(&car, false, 0.0, delta);
	Ride ride = { speed };
	(void)hit_walls(car, heading_of(car), ride);
	// The slide stays 0, because the velocity is always set along the heading.
	return ride;
}

// In 3D the way it goes follows the way it points as quickly as its grip allows, so it drifts.
static Ride move_car(const Work<TWDriveAction> &work, CharacterBody3D &car, const Controls &controls, double speed,
		double yaw, double delta) {
	const StringName &travel_key = TW_NAME("tarnwick_driving_travel");
	// The sign changes because a positive turn about the y axis is to the left, while yaw counts
	// to the right.
	car.rotate_y(-yaw);
	const Vector3 heading = heading_of(car);
	const Vector3 before = car.get_meta(travel_key, heading);
	const double grip = controls.handbrake > 0 ? work->handbrake_grip : work->grip;
	// Moves the old travel part of the way to the heading. At 60 frames a second a grip of 20
	// closes a third of the gap in each, and a grip of 1.6 under 3 percent, which lets the car
	// drift. The clamp keeps a long frame from overshooting.
	Vector3 travel =
			unit_along(before.is_zero_approx() ? heading : before.lerp(heading, real_t(CLAMP(grip * delta, 0.0, 1.0))));

	Ride ride;
	ride.slide = CLAMP(1.0 - travel.dot(heading), 0.0, 1.0);
	// At a speed of 20 with a slide of 0.5 and a scrub of 1.2, a sixtieth of a second costs 0.2.
	// move_toward stops at 0, so scrubbing can't turn the car back.
	const double scrubbed = std::abs(speed) * ride.slide * MAX(work->sideways_scrub, 0.0) * delta;
	ride.speed = finite_or_zero(Math::move_toward(speed, 0.0, scrubbed));
	// The vertical speed is carried over, or a falling car would begin its fall again in each
	// frame.
	car.set_velocity(travel * real_t(ride.speed) + Vector3(0, car.get_velocity().y, 0));
	work.machine->move_character(&car, true, 0.0, delta);

	const Vector3 left = hit_walls(car, walked(travel), ride);
	// After a hit the car goes on along the wall, not back into it. The sign keeps travel on the
	// side of the heading in reverse. When hardly anything is left there is no direction to take,
	// and the old one stays.
	if (ride.impact > 0 && left.length() > 0.1) {
		travel = unit_along(left) * real_t(SIGN(ride.speed));
	}
	car.set_meta(travel_key, travel);
	return ride;
}

template <class Car>
static Ride drive_arcade(const Work<TWDriveAction> &work, Car &car, const Controls &controls, double delta) {
	// Has to come before move_car, which overwrites the velocity that this reads.
	const double before = speed_now(car);
	const double speed = sped_up(*work, controls, before, delta);
	const double turning = turn_rate(*work, controls, speed);
	const Ride ride = move_car(work, car, controls, speed, turning * delta, delta);
	car.set_meta(TW_NAME("tarnwick_driving_speed"), ride.speed);
	// Noted after the move, so it is what the move really left. speed_now compares against it in
	// the next frame, and anything written to the velocity in between shows up as a difference.
	car.set_meta(TW_NAME("tarnwick_driving_left_moving"), car.get_velocity());

	if constexpr (!is_flat<Car>) {
		turn_wheel_models(car, ride.speed, controls.steering, work->steering_degrees, delta);
		Node3D *model = work->body_model_path.is_empty() ? nullptr : work.node<Node3D>(work->body_model_path);
		// The change of speed is divided by delta next, so a frame without time leans nothing.
		// Turn rate times speed is the sideways acceleration: 2 radians a second at 10 gives 20.
		if (model && delta > 0) {
			lean_body_model(
					car, *model, (ride.speed - before) / delta, turning * ride.speed, work->lean_degrees, delta);
		}
	}
	return ride;
}

// Last of all: whoever hears of it may free the car.
static void tell(const Work<TWDriveAction> &work, const Ride &ride) {
	// With a top speed of 20 and a share of 0.25, a loss of 5 in one frame is a crash. The test
	// against 0 matters when the share is 0, where a frame without any loss would otherwise count.
	if (ride.impact > 0 && ride.impact >= std::abs(work->top_speed) * MAX(work->crash_share, 0.0)) {
		// Stored before the event is sent, so that whoever hears of it can already read how hard
		// the hit was.
		work.store(work->store_crash_in, ride.impact);
		work.send(work->crash_event);
	}
	work.store(work->store_speed_in, ride.speed);
	work.store(work->store_slide_in, ride.slide);
}

static void drive_on(Work<TWDriveAction> &work, double delta) {
	Node *node = work.node(work->body_path);
	VehicleBody3D *vehicle = Object::cast_to<VehicleBody3D>(node);
	if (!vehicle && !Object::cast_to<CharacterBody2D>(node) && !Object::cast_to<CharacterBody3D>(node)) {
		return TW_WARN(work, _warn_drive, node ? NO_VEHICLE : NO_NODE, node);
	}
	// Quietly waits, since a vehicle outside the tree is no mistake in the setup and gets no
	// warning.
	if (!node->is_inside_tree()) {
		return;
	}
	const Controls controls = controls_of(*work);
	Ride ride;
	if (vehicle) {
		TWMachineBase::core_smooth_moved_in_physics(vehicle);
		ride = drive_vehicle(*work, *vehicle, controls, delta);
	} else {
		// Calls drive_arcade with the body as its own type, which picks the 2D or the 3D move_car.
		with_character(node, [&](auto &car) { ride = drive_arcade(work, car, controls, delta); });
	}
	tell(work, ride);
}

// The next drive mustn't take what the vehicle loses meanwhile for a crash.
static void get_out(Work<TWDriveAction> &work) {
	if (Node *node = work.node(work->body_path)) {
		// A car left at 20 and taken up again at rest would otherwise show a loss of 20 in its
		// first frame.
		node->remove_meta(TWDriveAction::last_speed());
	}
}

TW_DESCRIBE(TWDriveAction) {
	// A share ends at 1, while a factor may be typed in beyond 10.
	const char *share = "0,1,0.01,hide_slider";
	const char *factor = "0,10,0.01,or_greater,hide_slider";

	kind.goes_on<drive_on>();
	kind.exit<get_out>();

	TW_SETTING(body_path, "The vehicle. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(accelerate_input,
			"Speeding up, from a key, a gamepad trigger or an input action. A trigger pulled half way is half the throttle.");
	TW_SETTING(reverse_input, "Braking, and reversing once it has stopped.");
	TW_SETTING(left_input, "Steering left.");
	TW_SETTING(right_input, "Steering right.");
	TW_SETTING(top_speed,
			"The fastest it goes forward, in metres per second in 3D or pixels per second in 2D. Reversing tops out at half. A VehicleBody3D is held to it too.")
			.metres();
	TW_SETTING(acceleration,
			"How quickly it gets up to speed, and slows when nothing is pressed, in speed gained per second. Braking is twice as quick. For a character body. A VehicleBody3D uses Engine Force instead.")
			.metres();
	TW_SETTING(turn_speed,
			"How quickly it turns at full lock, in degrees per second, for a character body. Standing still it does not turn at all.")
			.range("0,720,1,or_greater,suffix:°,hide_slider");
	TW_SETTING(turn_at_top_speed,
			"How much of Turn Speed is left at Top Speed, as a share, for a character body. 1 turns as sharply flat out as at a crawl, which no real car can. 0.5 halves it, so a fast corner needs the brakes, or the handbrake to throw the tail round. It eases in from a third of top speed.")
			.range(share);
	TW_SETTING(engine_force, "How hard the engine pulls, for a VehicleBody3D. Heavier vehicles need more.")
			.range("0,2000,1,or_greater,hide_slider")
			.shown_when(may_be_for_3d);
	TW_SETTING(steering_degrees,
			"How far the front wheels turn at full lock, in degrees. A VehicleBody3D steers by it, while an arcade car turns by Turn Speed and only shows it on its wheels.")
			.range("0,90,0.1,suffix:°,hide_slider")
			.shown_when(may_be_for_3d);
	TW_SETTING(handbrake_input,
			"Pulling the handbrake, with a key, a button or an input action. Empty means the car has no handbrake at all.");
	TW_SETTING(grip,
			"How quickly the car comes round to pointing where it is going, in turns a second, for a 3D arcade car. High keeps it on rails, and lower lets the back drift wide in a fast corner.")
			.range(factor)
			.shown_when(may_be_for_3d);
	TW_SETTING(handbrake_grip,
			"The same while the handbrake is pulled, for a 3D car. Small numbers let the back step right out, the way a rally car gets round a hairpin.")
			.range(factor)
			.shown_when(may_be_for_3d);
	TW_SETTING(brake_strength,
			"How much harder the brake is than the accelerator. 2 stops it twice as quickly as it gets going. Raise it for something light and grippy.")
			.range(factor);
	TW_SETTING(sideways_scrub,
			"How quickly going sideways scrubs speed off, for a 3D arcade car. This setting, not the handbrake, decides what a slide costs. Raise it and a drift kills your speed, but lower it and the car carries momentum through.")
			.range(factor)
			.shown_when(may_be_for_3d);
	TW_SETTING(handbrake_turn,
			"How much more the car turns while the handbrake is pulled, for an arcade car. 0 turns no faster than usual. Higher throws the tail round harder.")
			.range(factor);
	TW_SETTING(body_model_path,
			"The car's body model, which leans in corners and dips under braking on an arcade car, as a body does on its springs. Empty leans nothing. A VehicleBody3D leans by itself.")
			.shown_when(may_be_for_3d);
	TW_SETTING(lean_degrees,
			"How far the body model leans in a hard corner, in degrees, for an arcade car. It dips half as far under hard braking. 0 keeps it rigid.")
			.range("0,45,0.1,suffix:°,hide_slider")
			.shown_when(may_be_for_3d);
	TW_SETTING(store_speed_in,
			"Keep its speed in this variable, going forward positive and backward negative, for a speedometer. Empty keeps nothing.");
	TW_SETTING(store_slide_in,
			"Keep how far sideways it is sliding in this variable, 0 going straight and 1 fully sideways, for tyre smoke and marks. A 3D car only, because a 2D car goes the way it points. Empty keeps nothing.")
			.shown_when(may_be_for_3d);
	TW_SETTING(pull,
			"Steering the car does by itself, from -1 hard left to 1 hard right, on top of the driver's. Think of a puncture pulling to one side, a crosswind or a bent track rod. 0 runs straight. Press Var to read it from a variable, so damage can set it.")
			.range("-1,1,0.01,hide_slider");
	TW_SETTING(crash_share,
			"How much speed it has to lose in one hit for it to count as a crash, as a share of Top Speed, so 0.25 is a quarter of it. Brushing a wall or scraping along one is not a crash, but running into a tree is.")
			.range(share);
	TW_SETTING(crash_event,
			"Sent when it crashes, meaning it hits something hard enough to lose Crash Share of its top speed at once. Empty sends nothing.");
	TW_SETTING(store_crash_in,
			"Keep how much speed the last crash took off in this variable, in metres a second in 3D or pixels a second in 2D, for damage that grows with how hard it hit. Empty keeps nothing.");
}
