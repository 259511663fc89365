/*
 * Walks a character body one step at a time. go_on finds the body and hands it to walk_on, which
 * turns the settings into a wanted velocity, eases the body's present velocity toward it, turns
 * the body if asked and lets the machine do the move with this step's gravity. Speed is carried
 * from step to step by the body itself, so a velocity set by another action is what the next step
 * starts from. The templates serve flat and solid bodies alike, with overloads where the axes
 * differ.
 */
#include "base/node_paths.hpp"
#include "character_move.hpp"
#include "toolbox/motion/arrival.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/motion/known_body.hpp"
#include "toolbox/motion/walking.hpp"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/viewport.hpp>

using namespace godot;

// Positions in the warnings array of _warn_move, so the two must stay in the same order.
enum { NO_CHARACTER, NO_NODE, NO_GOAL_PICKED, GOAL_IS_GONE };

// Holds the settings, their editor texts and the presets. The walking is done by the static
// functions below, which read the settings through Work, and what changes during a run goes into
// Memory.
class TWMoveCharacterAction : public CharacterAction {
	TW_KIND(TWMoveCharacterAction, TWMachineAction,
			"Walk a character about, such as a player driven by the keys, an enemy closing in or an NPC on its rounds. Put it on a CharacterBody2D or a CharacterBody3D and it does the whole job every physics step. It pushes it along, keeps it on the ground, slides it around walls and, if you ask, turns it to face where it is going. It is the action that actually moves the body, so anything else that sets a speed (Jump, Set Velocity) needs this in the same state to be seen. It never holds a state up. Put it beside whatever else the state does, or on a parent state so everything nested inside it keeps walking.")

	TW_ENUM(Heading, A_DIRECTION, TOWARD_A_NODE, TOWARD_A_PLACE, A_VELOCITY)
	TW_ENUM(Space, GLOBAL, LOCAL, CAMERA, SIDE_ON)
	TW_ENUM(Feel, CUSTOM, TIGHT, FLOATY, HEAVY, ARCADE)

	Heading heading = A_DIRECTION;
	// Two or three numbers. The type counts as well as the value, because is_solid picks the
	// reading by it.
	Variant direction = Vector2();
	StringName direction_variable;
	Space space = GLOBAL;
	NodePath camera_path;
	NodePath toward_path;
	StringName toward_variable;
	Variant toward_place = Vector3();
	double stop_within = 1.0;
	StringName arrived_event;
	double speed = 5.0;
	StringName speed_variable;
	Feel feel = CUSTOM;
	// 0 means no easing at all: walk_on then allows an infinite change of speed in one step.
	double acceleration = 0.0;
	bool turn_to_face = false;
	double turn_speed = 10.0;
	bool falls = true;
	// 0 stands for the project's gravity, so a computed strength of 0 must not be handed on as it
	// is; see gravity_now.
	double gravity = 0.0;
	double falls_faster_than_it_rises = 1.0;
	double floats_at_the_top = 1.0;
	double fastest_fall = 0.0;
	double slips_round_corners = 0.0;
	// 0 falls back on acceleration, and does not mean that there is no steering in the air.
	double acceleration_in_the_air = 0.0;

	// Kept between steps. has_arrived only goes from false to true here, so the event goes out
	// once for as long as this memory lasts, even if the goal moves off and is reached again.
	struct Memory {
		bool has_arrived = false;
		Arrival arrival;
	};

	String summary_default() const override {
		switch (heading) {
			case TOWARD_A_NODE: {
				// The variable wins over the picked node, in the same order as in node_to_go_to.
				const String toward =
						toward_variable.is_empty() ? name_in_line(toward_path, "") : String(toward_variable);
				return vformat("Walk toward %s", toward.is_empty() ? "nothing yet" : toward);
			}
			case TOWARD_A_PLACE:
				return vformat("Walk to %s",
						is_typed_in("toward_place") ? said(toward_place)
													: String(get_from_variables()["toward_place"]));
			// A_DIRECTION and A_VELOCITY both end up here. A velocity is shown without a speed
			// because walk_on does not read one for it.
			default: {
				const String way = name_or(direction_variable, said(direction));
				return heading == A_VELOCITY ? vformat("Walk at a velocity of %s", way)
											 : vformat("Walk %s at %s", way, number(speed));
			}
		}
	}

	TW_WARNING(_warn_move, TWMachineBase *m, int32_t index, int32_t which, Node *body) {
		static constexpr Warning warnings[] = {
			"Move Character on {machine}: {body} is not a character body (CharacterBody2D or CharacterBody3D), so it cannot walk. Use a ready-made player, or Translate or Move To for anything else.",
			"Move Character on {machine}: there is no node at {path}, so nothing walks. Pick the character body under Body.",
			"Move Character on {machine}: it is set to head Toward A Node, but no node is picked, so it stands still. Pick the node under Toward, or read it from a variable.",
			"Move Character on {machine}: it is set to head toward {toward}, but there is no node there, so it stands still.",
		};
		report_warning(warnings, which, m, index,
				{ { "body", body }, { "path", name_in_line(body_path) }, { "toward", path_in_words(toward_path) } });
	}

	// A choice of Feel by its number: what it makes of Falls Faster Than It Rises and Floats At The Top, then, for each
	// unit of Speed, of Acceleration, Acceleration In The Air and Fastest Fall.
	TW_BOUND(static Dictionary, feels) {
		// take_feel reads these by position, so the order of the five numbers is fixed. CUSTOM has
		// no entry on purpose of the lookup there, which treats an empty Array as nothing to fill
		// in.
		Dictionary feels;
		feels[TIGHT] = Array::make(2.0, 0.5, 12.0, 8.0, 4.0);
		feels[FLOATY] = Array::make(1.2, 0.25, 6.0, 4.0, 2.5);
		feels[HEAVY] = Array::make(2.4, 0.9, 8.0, 2.0, 5.0);
		// The zeros are meaningful: full speed at once, the same in the air, and no limit to the
		// fall. The two ones make gravity_now hand on the plain gravity setting.
		feels[ARCADE] = Array::make(1.0, 1.0, 0.0, 0.0, 0.0);
		return feels;
	}
	// Gives the editor the same constant that gravity_now uses to decide what counts as the top.
	TW_BOUND(static double, the_top_lasts) { return top_of_a_jump; }

	// What else the editor puts back when it undoes a change.
	PackedStringArray _get_linked_undo_properties(const StringName &property, const Variant &) const {
		// These five are what take_feel writes over. Undoing Feel alone would leave the filled-in
		// numbers standing, so a number added to take_feel belongs in this list too.
		if (property != TW_NAME("feel")) {
			return PackedStringArray();
		}
		return { "falls_faster_than_it_rises", "floats_at_the_top", "acceleration", "acceleration_in_the_air",
			"fastest_fall" };
	}

	// Splits the headings in two: those with a goal, which have a distance left and can arrive,
	// and those that just follow a vector.
	bool heads_for_something() const { return heading == TOWARD_A_NODE || heading == TOWARD_A_PLACE; }

	void take_feel();
};

// The choice is used up at once: from then on the numbers are the game maker's.
void TWMoveCharacterAction::take_feel() {
	// Looked up before feel is reset, since the choice is the key.
	const Array numbers = feels().get(feel, Array());
	feel = CUSTOM;
	if (!numbers.is_empty()) {
		falls_faster_than_it_rises = numbers[0];
		floats_at_the_top = numbers[1];
		// With Speed 5, TIGHT gives 12 * 5 = 60 here, 8 * 5 = 40 in the air and a fastest fall of
		// 4 * 5 = 20. The products are stored, so changing Speed later does not scale them again.
		acceleration = double(numbers[2]) * speed;
		acceleration_in_the_air = double(numbers[3]) * speed;
		fastest_fall = double(numbers[4]) * speed;
	}
	// The inspector still shows the old numbers.
	notify_property_list_changed();
}

// Where it wants to go: a vector no longer than 1, or with A Velocity the velocity itself.

static bool is_solid(const Variant &vector) {
	// Goes by the type and not the contents: Vector3(1, 0, 0) is solid although it has no height.
	return vector.get_type() == Variant::VECTOR3 || vector.get_type() == Variant::VECTOR3I;
}

// Of three numbers the sideways two count.
static Vector2 over_ground(const Variant &direction) {
	// The z of three numbers takes the place of the flat y: (1, 5, 2) becomes (1, 2).
	const Vector3 solid = as_vector3(direction);
	return is_solid(direction) ? Vector2(solid.x, solid.z) : as_vector2(direction);
}

// Drops the height and brings the rest back to length 1, so that a tilted camera does not slow the
// walk. An axis that is all but upright gives zero instead of a direction made out of rounding
// errors.
static Vector3 laid_flat(const Vector3 &axis) {
	constexpr real_t nothing = 0.001;
	const Vector3 flat(axis.x, 0, axis.z);
	return flat.length() > nothing ? flat.normalized() : Vector3();
}

// Turns a flat direction into one on the ground as the camera sees it. Column 0 is the camera's
// right and column 2 points back toward the viewer, because a Godot camera looks along its
// negative z. For a camera that is not turned, (0, -1) becomes (0, 0, -1), away from the viewer.
static Vector3 seen_from(const Basis &camera, const Vector2 &way) {
	const Vector3 right = laid_flat(camera.get_column(0));
	Vector3 back = laid_flat(camera.get_column(2));
	// Looking straight down, column 2 is upright and has nothing left on the ground, so the
	// camera's own up axis has to stand in.
	if (back == Vector3()) {
		// It looks straight down, with the far side of the ground at the top of the picture.
		back = -laid_flat(camera.get_column(1));
	}
	return right * way.x + back * way.y;
}

// In 2D only LOCAL makes a difference. The other spaces take the direction as it was told.
static Vector2 way_told(
		const Work<TWMoveCharacterAction> &work, const CharacterBody2D &body, const Variant &told, bool falls) {
	const Vector2 way = over_ground(told);
	return walked(work->space == TWMoveCharacterAction::LOCAL ? turned_with(body, way) : way, falls);
}

// A flat direction is laid on the ground with its y as z, while three numbers come in with their
// height. SIDE_ON returns early because it puts the numbers on other axes than the rest.
static Vector3 way_told(
		const Work<TWMoveCharacterAction> &work, const CharacterBody3D &body, const Variant &told, bool falls) {
	const Vector2 flat = over_ground(told);
	Vector3 way = is_solid(told) ? as_vector3(told) : Vector3(flat.x, 0, flat.y);
	switch (work->space) {
		case TWMoveCharacterAction::SIDE_ON: {
			// Up on the screen is up in the world.
			const real_t height = is_solid(told) ? way.y : -flat.y;
			// A flat y points down the screen, hence the minus above. A stick at (0.5, -1) gives
			// (0.5, 1, 0) for a body that does not fall, and (0.5, 0, 0) for one that does, whose
			// height is left to gravity.
			return Vector3(way.x, falls ? 0 : height, 0);
		}
		case TWMoveCharacterAction::LOCAL:
			way = turned_with(body, way);
			break;
		case TWMoveCharacterAction::CAMERA: {
			const Node *camera =
					work->camera_path.is_empty() ? body.get_viewport()->get_camera_3d() : work.node(work->camera_path);
			// Null when there is no camera or the node picked is not a Node3D. The direction is
			// then read as a global one, so the body still walks. Either way only the flat part is
			// used here.
			const Node3D *eye = Object::cast_to<Node3D>(camera);
			way = eye ? seen_from(eye->get_global_basis(), flat) : Vector3(flat.x, 0, flat.y);
			break;
		}
		default:
			break;
	}
	// Three numbers keep their height only for a body that does not fall. A flat direction has
	// none to give, so it counts as movement over the ground even then, also after a turn with a
	// tilted body.
	return falls || !is_solid(told) ? walked(way, true) : way;
}

// Null when there is nothing to head for.
static Node *node_to_go_to(const Work<TWMoveCharacterAction> &work) {
	// A variable that holds no node gives null without a warning, unlike an empty or broken path:
	// a machine may have nobody to chase for a while.
	const bool is_held = !is_empty(work->toward_variable);
	if (!is_held && work->toward_path.is_empty()) {
		TW_WARN(work, _warn_move, NO_GOAL_PICKED, nullptr);
		return nullptr;
	}
	Node *node = is_held ? work.node_in(work->toward_variable) : work.node(work->toward_path);
	if (!node && !is_held) {
		TW_WARN(work, _warn_move, GOAL_IS_GONE, nullptr);
	}
	// A node that is neither a Node2D nor a Node3D, such as a plain Node, has no position to walk
	// to and counts as no goal.
	const bool has_place = Object::cast_to<Node2D>(node) || Object::cast_to<Node3D>(node);
	return has_place ? node : nullptr;
}

// `r_left` is how far it still has to go, for one that heads for something.
template <class Body>
static VectorOf<Body> way_to_go(
		const Work<TWMoveCharacterAction> &work, Body &body, bool falls, bool &r_arrived, double &r_left) {
	// Without a goal this returns zero and leaves r_arrived and r_left as the caller set them, so
	// the body slows to a stop, nothing arrives and no distance limits the speed.
	if (work->heads_for_something()) {
		const bool has_place = work->heading == TWMoveCharacterAction::TOWARD_A_PLACE;
		Node *goal = has_place ? nullptr : node_to_go_to(work);
		if (!(has_place ? says_where(work->toward_place) : goal != nullptr)) {
			return VectorOf<Body>();
		}
		const VectorOf<Body> there = as_vector_of(body, has_place ? work->toward_place : position_of(goal));
		const VectorOf<Body> offset = walked(there - body.get_global_position(), falls);
		// The distance to the goal itself, with stop_within not taken off. Arrival is judged with
		// stop_within just below, while walk_on uses this number only to keep from overshooting.
		r_left = offset.length();
		r_arrived = work.own().arrival.out_of_reach_by(&body, goal, r_left, work->stop_within) <= 0;
		// Length 1 however far the goal is, so the distance has no say in the speed.
		return r_arrived ? VectorOf<Body>() : offset.normalized();
	}
	const Variant told = work.value(work->direction, work->direction_variable);
	const VectorOf<Body> way = way_told(work, body, told, falls);
	// A stick pushed halfway walks at half the speed.
	return work->heading == TWMoveCharacterAction::A_VELOCITY ? way : way.limit_length(1);
}

// How it gets there.

static real_t approach(double now, double wanted, double change) {
	// Goes at most `change` closer and never past `wanted`. An infinite change lands on it at
	// once.
	return real_t(Math::move_toward(now, wanted, change));
}

// A falling body is steered in x only and keeps its y for gravity and jumps. With a change of 50,
// going from (0, 300) toward (200, 0) gives (50, 300). One that does not fall eases both axes
// together, in a straight line.
static Vector2 nearer_to(const Vector2 &wanted, const Vector2 &now, double change, bool falls) {
	return falls ? Vector2(approach(now.x, wanted.x, change), now.y) : now.move_toward(wanted, real_t(change));
}

// The ground part is eased as one vector, so that a change of direction does not favour an axis.
// The height is eased on its own, or kept as it is when gravity owns it.
static Vector3 nearer_to(const Vector3 &wanted, const Vector3 &now, double change, bool falls) {
	const Vector3 ground = walked(now, true).move_toward(walked(wanted, true), real_t(change));
	return Vector3(ground.x, falls ? now.y : approach(now.y, wanted.y, change), ground.z);
}

// Seen from above the body is turned by `weight`. Seen from the side it can only face left or
// right, and an x within 0.001 of zero leaves it as it is, so moving straight up or down does not
// flip it.
static void face(CharacterBody2D &body, const Vector2 &way, double weight, bool falls) {
	constexpr real_t sideways = 0.001;
	if (!falls && !is_side_on(&body)) {
		addon::move.call(TW_NAME("face_along"), &body, way, weight);
	} else if (std::abs(way.x) > sideways) {
		set_faces_left(&body, way.x < 0);
	}
}

// The last parameter is unused. It is there so that walk_on can call either overload in the same
// way.
static void face(CharacterBody3D &body, const Vector3 &way, double weight, bool) {
	turn_toward(&body, way, weight);
}

// Writes only on a real difference. A missing key counts as `when_absent`, so a body with plain
// settings gets no metadata, yet a key left at 0.5 is still put back to 1.
static void tell_body(Node &body, const StringName &key, double value, double when_absent) {
	if (!Math::is_equal_approx(double(body.get_meta(key, when_absent)), value)) {
		body.set_meta(key, value);
	}
}

// What other actions of the same body go by: a jump is sized for the gravity that it is walked with.
template <class Body>
static void tell_feel(const Work<TWMoveCharacterAction> &work, Body &body, bool falls) {
	// Slipping round corners needs a flat world or a side-on body. walk_on marks the body side-on
	// before it calls this, so the very first step already counts.
	const bool has_corners = is_flat<Body> || is_side_on(&body);
	const std::array<double, 3> feel = { has_corners && falls ? work->slips_round_corners : 0.0,
		work->floats_at_the_top, work->gravity };
	// Runs every step, so unchanged numbers end here before any metadata is looked up.
	if (!is_news(KnownBody::of(body).feel, feel)) {
		return;
	}
	if (has_corners) {
		tell_body(body, TW_NAME("tarnwick_corners"), feel[0], 0.0);
	}
	tell_body(body, TW_NAME("tarnwick_hangs_at_top"), feel[1], 1.0);
	tell_body(body, TW_NAME("tarnwick_walk_gravity"), feel[2], 0.0);
}

// The strength of gravity for this one step. When both shares are 1 the setting goes out
// untouched, including a 0 for the project's gravity.
template <class Body>
static double gravity_now(const Work<TWMoveCharacterAction> &work, const Body &body) {
	const double falling = work->falls_faster_than_it_rises;
	const double at_the_top = work->floats_at_the_top;
	if (Math::is_equal_approx(falling, 1.0) && Math::is_equal_approx(at_the_top, 1.0)) {
		return work->gravity;
	}
	const double rise = rising_speed(body);
	double share = rise > 0 ? 1.0 : falling;
	// A length of time multiplied by gravity is a speed: the one that gravity takes away in that
	// time. Below it, rising or falling, the body counts as being at the top.
	const double top_speed = top_of_a_jump * gravity_for(&body, work->gravity);
	// With no gravity at all it would go on rising: a jump is sized as if there were no float then.
	if (std::abs(rise) < top_speed && at_the_top > 0) {
		// With TIGHT, 2 and 0.5, the share is 1 on the way up, 0.5 while still rising near the
		// top, 2 * 0.5 = 1 just past it and 2 for the rest of the fall. A float of 0 is passed
		// over and changes nothing.
		share *= at_the_top;
	}
	// 0 would be the project's gravity.
	constexpr double next_to_none = 0.0001;
	// The default is resolved before multiplying, because 0 * share would stay 0 and be taken for
	// the project's full gravity.
	return share > 0 ? gravity_or_default(&body, work->gravity) * share : next_to_none;
}

// True while it is where it was heading for.
template <class Body>
static bool walk_on(const Work<TWMoveCharacterAction> &work, Body &body, double delta) {
	using Vector = VectorOf<Body>;
	// Decided once for the step, so that steering, facing and gravity agree on who owns the
	// height.
	const bool falls = action_falls(work, &body);
	bool arrived = false;
	// Infinite unless way_to_go finds a goal, which keeps the overshoot check below from ever
	// applying without one.
	double left = Math::INF;
	Vector way = way_to_go(work, body, falls, arrived, left);
	const bool is_velocity = work->heading == TWMoveCharacterAction::A_VELOCITY;
	// For A_VELOCITY `way` is the velocity already, so it is multiplied by 1.
	const double speed = is_velocity ? 1.0 : work.number(work->speed, work->speed_variable);
	Vector wanted = way * real_t(speed);
	if (!wanted.is_finite()) {
		// From a variable that holds a broken number. The body would be nowhere, for good.
		way = wanted = Vector();
	}

	// The floor is the one found by the last move, as this step's move comes at the end.
	const bool in_the_air = work->acceleration_in_the_air > 0 && !body.is_on_floor();
	const double acceleration = in_the_air ? work->acceleration_in_the_air : work->acceleration;
	// Speed per second becomes speed for this step: 30 at 60 steps a second allows a change of
	// 0.5.
	const double change = acceleration > 0 ? acceleration * delta : INFINITY;
	Vector velocity = nearer_to(wanted, body.get_velocity(), change, falls);
	const Vector across = walked(velocity, falls);
	// The limit is the speed that covers exactly what is left in one step. With 0.05 left at 60
	// steps a second, 5 would carry it 0.083, so it is cut to 0.05 * 60 = 3. Only the walking part
	// is changed, not a fall. A delta of 0 fails the test, so nothing is divided by it.
	if (across.length() * delta > left) {
		// Or it would run to and fro about its goal.
		velocity += across.limit_length(real_t(left / delta)) - across;
	}
	// Has to be decided at compile time, since a flat velocity has no z.
	if constexpr (!is_flat<Body>) {
		// Clears any depth speed at once, without easing, so that a push from elsewhere cannot
		// carry the body out of its plane.
		if (work->space == TWMoveCharacterAction::SIDE_ON) {
			velocity.z = 0;
			mark_side_on(&body);
		}
	}
	body.set_velocity(velocity);
	// Faces the way it wants to go and not its velocity, so it turns at once while momentum still
	// carries it elsewhere. Standing still keeps the last facing. The weight is 10 / 60 = 0.17 a
	// step at the usual turn speed, and the clamp keeps a long step from turning too far.
	if (work->turn_to_face && way != Vector()) {
		face(body, way, CLAMP(work->turn_speed * delta, 0.0, 1.0), falls);
	}
	tell_feel(work, body, falls);
	work.machine->move_character(&body, falls, gravity_now(work, body), delta, falls ? work->fastest_fall : 0.0);
	return arrived;
}

static void go_on(Work<TWMoveCharacterAction> &work, double delta) {
	Node *node = work.node(work->body_path);
	// A body outside the tree is waited for quietly. A missing one goes on to the warning below.
	if (node && !node->is_inside_tree()) {
		return;
	}
	bool arrived = false;
	// The lambda runs only for a character body, with its real type. For anything else, or no
	// node, the result is false and the warning tells the two apart.
	if (!with_character(node, [&](auto &body) { arrived = walk_on(work, body, delta); })) {
		TW_WARN(work, _warn_move, node ? NO_CHARACTER : NO_NODE, node);
	} else if (arrived && !std::exchange(work.own().has_arrived, true)) {
		// Last of all: whoever hears it may free the body.
		work.send(work->arrived_event);
	}
}

TW_DESCRIBE(TWMoveCharacterAction) {
	kind.goes_on<go_on>();

	// way_to_go returns before it reads a direction when there is a goal, so these settings would
	// do nothing then.
	const auto follows_direction = [](const self_type &walk) { return !walk.heads_for_something(); };
	TW_SETTING(body_path, "The character body to move. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(heading, "Whether it follows a direction or heads for something.");
	TW_SETTING(direction,
			"The direction to go. A flat direction, such as the one Get Input Vector stores, fits straight in. From three numbers the sideways two are used, because up and down are left to gravity and Jump.")
			.declared(Variant::VECTOR2)
			.shown_when(follows_direction);
	TW_SETTING(direction_variable,
			"Read the direction from this variable instead. This is normally the variable the Get Input Vector action fills in.")
			.shown_when(follows_direction);
	TW_SETTING(space, "Whose directions the one above means.").shown_when(follows_direction);
	TW_SETTING(camera_path,
			"The camera to read directions from, when the setting above says Camera. Empty uses the current one.")
			.shown_when(follows_direction);
	TW_SETTING(toward_path, "The node to head for, when the setting above says Toward A Node.")
			.shown_for<&self_type::heading, TOWARD_A_NODE>();
	TW_SETTING(toward_variable,
			"Head for the node held in this variable instead, so a machine can change who it is chasing.")
			.shown_for<&self_type::heading, TOWARD_A_NODE>();
	TW_SETTING(toward_place,
			"The place to walk to, when the setting above says Toward A Place. It takes two numbers in a 2D game and three in a 3D one. Press Var to read it from a variable, such as where the mouse was clicked.")
			.vector()
			.shown_for<&self_type::heading, TOWARD_A_PLACE>();
	TW_SETTING(stop_within,
			"Stop this far short of what it is heading for, so it does not push into it. In metres in 3D, pixels in 2D.")
			.metres()
			.shown_when(&self_type::heads_for_something);
	TW_SETTING(arrived_event, "Event sent the first time it gets that close. Empty sends nothing.")
			.shown_when(&self_type::heads_for_something);
	// Hidden for A Velocity together with its variable, because walk_on reads neither there.
	TW_SETTING(speed, "How fast it goes at full tilt, in metres per second in 3D or pixels per second in 2D.")
			.metres()
			.hidden_for<&self_type::heading, A_VELOCITY>();
	TW_SETTING(speed_variable,
			"Read the speed from this variable instead, so a machine can walk, run or limp with one action.")
			.hidden_for<&self_type::heading, A_VELOCITY>();
	TW_SETTING(feel,
			"Fill in the five numbers below for you. They set how quickly it gets going, how much it can steer in the air, and the shape of its fall. It works from the Speed above, so set that first. It goes back to Custom the moment it has, because from then on the numbers are yours. Picking another one writes over them again.",
			&self_type::take_feel);
	TW_SETTING(acceleration,
			"How quickly it gets up to speed and back down again, in speed gained per second. Zero starts and stops on the spot, which suits an arcade feel.")
			.amount();
	TW_SETTING(turn_to_face, "Turn the body to face the way it is going.");
	TW_SETTING(turn_speed,
			"How quickly it turns to face the way it goes. Higher is quicker. 10 has it round in about a fifth of a second, and 2 is a slow, heavy turn of about a second.")
			.range("0,30,0.1,or_greater,hide_slider");
	TW_SETTING(falls,
			"Pulled down by gravity while it is off the ground. Turn this off for a top-down game where nothing falls. A 2D body whose Motion Mode is Floating is seen from above and never falls, even with this ticked.");
	TW_SETTING(gravity, "How strongly it is pulled down. Zero, the usual choice, uses the project's gravity setting.")
			.amount()
			.shown_when(&self_type::falls);
	TW_SETTING(falls_faster_than_it_rises,
			"How much harder gravity pulls on the way down than on the way up. Above 1 a jump rises floatily and drops smartly. Most platformers are tuned this way. It reads as weight without feeling slow. 1 is a plain arc, the same going up as coming down.")
			.range("0,4,0.01,or_greater,hide_slider")
			.shown_when(&self_type::falls);
	TW_SETTING(floats_at_the_top,
			"How strongly gravity pulls around the top of a jump, as a share of its usual strength. Below 1 the body hangs there for a moment, giving the player time to see where they will land. 1 is a plain arc.")
			.range("0,2,0.01,or_greater,hide_slider")
			.shown_when(&self_type::falls);
	TW_SETTING(fastest_fall,
			"The fastest it will ever fall, in metres per second in 3D or pixels per second in 2D. Zero lets it keep speeding up, which on a long drop can get fast enough to pass through a thin floor in one step.")
			.amount()
			.shown_when(&self_type::falls);
	TW_SETTING(slips_round_corners,
			"Jumping into the corner of a ceiling it only just clips, slip this far sideways, in pixels in 2D or metres in 3D, and carry on up without bumping its head. This small give makes a jump past a ledge forgiving. Zero bumps, as a plain body does. Seen from the side only, so a 2D game or a 3D one with Space set to Side On.")
			.amount()
			.shown_when(&self_type::falls);
	TW_SETTING(acceleration_in_the_air,
			"How quickly it gets up to speed while off the ground, in speed gained per second. Zero uses the same figure as Acceleration. A smaller one makes a character commit to a jump, because it cannot turn on the spot in mid air.")
			.amount()
			.shown_when(&self_type::falls);

	TW_METHOD(_get_linked_undo_properties, "property", "value");
}
