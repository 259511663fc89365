/*
 * Swings a character round a point by steering its velocity each frame, without a physics joint.
 * On entering, catch_hold clears the memory and settles the rope's length; each update then goes
 * through go_on to swing, which reads the way held, cancels speed along the rope, restores the
 * speed the stored energy allows and moves the body. Length, tautness and energy carry from frame
 * to frame in Memory, and while the length is empty go_on does nothing. Once the point is gone,
 * the body falls as a plain character until the state is left.
 */
#include "character_move.hpp"

#include <godot_cpp/classes/line2d.hpp>

using namespace godot;

// These index the warnings in _warn_swing, so both must keep the same order.
enum { NO_CHARACTER, NO_POINT };

class TWSwingAction : public CharacterAction {
	TW_KIND(TWSwingAction, TWMachineAction,
			"Swing a character from a point as if on a rope, such as a grappling hook caught on a ring, a vine, or a chain in a dungeon. It falls round the point the way a pendulum does, faster at the bottom and slowing at the ends. Holding a way pumps the swing higher, and holding up or down climbs the rope. Leave the state and it lets go, flying on with the speed it had. Put it on a CharacterBody2D or a CharacterBody3D, on its own in the state it swings in. It moves the body itself, so no Move Character goes beside it. The point is any node with a place, such as a ring the character reached, picked in the scene or held in a variable. While it swings it holds the state up, so the state is left by an event, such as a key let go or a jump.")

	NodePath point_path;
	StringName point_variable;
	double rope_length = 0.0;
	StringName rope_length_variable;
	Variant direction = Vector2();
	StringName direction_variable;
	double pump = 6.0;
	double climb_speed = 0.0;
	double shortest = 0.5;
	double longest = 0.0;
	bool stiff = false;
	double top_speed = 0.0;
	double slows_down = 0.05;
	double gravity = 0.0;
	NodePath rope_line_path;

	// Lives from one catch_hold to the next, which resets all of it.
	struct Memory {
		// Of the rope. None when it has caught hold of nothing.
		std::optional<double> length;
		// Stays true once the point has been lost, so a point that turns up later in the variable
		// does not catch the body again in the same run.
		bool has_let_go = false;
		// The limit for letting the rope out when longest is 0.
		double first_length = 0;
		// The stored energy is only used after a frame that ended taut, because only the circle
		// keeps it.
		bool was_taut = false;
		// For a unit of mass: half the speed squared, plus gravity times height along the up
		// direction.
		double energy = 0;
	};

	String summary_default() const override {
		const String where =
				point_variable.is_empty() ? name_in_line(point_path, not_picked()) : vformat("[%s]", point_variable);
		const char *line = stiff ? "pole" : "rope";
		String rope = stiff ? " on a pole" : "";
		if (!rope_length_variable.is_empty()) {
			rope = vformat(" on a %s [%s] long", line, rope_length_variable);
		} else if (rope_length > 0) {
			rope = vformat(" on a %s %s long", line, number(rope_length));
		}
		return vformat("Swing from %s%s%s", where, rope, climb_speed > 0 ? ", climbing the rope" : "");
	}

	TW_WARNING(_warn_swing, TWMachineBase *m, int32_t index, int32_t which, Node *body, Node *point) {
		static constexpr Warning warnings[] = {
			"Swing on {machine}: {body} is not a character body, and only a CharacterBody2D or CharacterBody3D can swing.",
			"Swing on {machine}: {reason}, so there is nothing to swing from. Pick a node under Point, or hold one in its variable.",
		};
		const char *world = Object::cast_to<CharacterBody2D>(body) ? "2D" : "3D";
		const String reason = point ? vformat("%s is not a %s node with a place", point->get_name(), world)
									: String("there is no point");
		report_warning(warnings, which, m, index, { { "body", name_or_nothing(body) }, { "reason", reason } });
	}
};

// Scales the tolerances below to the world: a slack of metre / 64 is half a pixel in 2D and about
// 0.016 in 3D.
template <class Body>
static constexpr double metre = is_flat<Body> ? 32.0 : 1.0;
// Nearer to the point than this, or slower, there is no direction to speak of.
static constexpr real_t nothing = 0.001;

// An empty body path stands for Self, so a point that nobody picked is made null here, before any
// lookup.
static Node *point_of(const Work<TWSwingAction> &work) {
	const bool is_picked = !is_empty(work->point_variable) || !work->point_path.is_empty();
	return is_picked ? work.node(work->point_path, work->point_variable) : nullptr;
}

static Line2D *rope_line_of(const Work<TWSwingAction> &work) {
	return work->rope_line_path.is_empty() ? nullptr : work.node<Line2D>(work->rope_line_path);
}

// What the player asks for: a push along the ground, and to let the rope out.
template <class Vector>
struct Held {
	Vector push;
	real_t let_out;
};

// Sideways pumps and up or down climbs: (1, -1) gives a push of (1, 0) and a let_out of -1, which
// shortens the rope.
static Held<Vector2> held_for(const CharacterBody2D &, const Variant &direction) {
	const Vector2 way = as_vector2(direction);
	return { Vector2(way.x, 0), way.y };
}

// A 2D input lies on the ground, so its y becomes z: (0.5, -1) turns into (0.5, 0, -1). Whatever
// points along the up direction is then removed, and with let_out at 0 the rope is never climbed.
static Held<Vector3> held_for(const CharacterBody3D &body, const Variant &direction) {
	const Vector3 given = as_vector3(direction);
	const Vector3 way = direction.get_type() == Variant::VECTOR2 ? Vector3(given.x, 0, given.y) : given;
	return { way.slide(body.get_up_direction()), 0 };
}

// Expects let_out already multiplied by the frame's time. At a climb speed of 100 with up held for
// 0.02 seconds, let_out is -0.02 and a rope of 200 becomes 198. Lowering shortest to longest where
// needed keeps the clamp's range the right way round.
static double climbed(const Work<TWSwingAction> &work, double length, double let_out) {
	const double longest = work->longest > 0 ? work->longest : work.own().first_length;
	const double shortest = MIN(work->shortest, longest);
	return CLAMP(length + finite_or_zero(work->climb_speed * let_out), shortest, longest);
}

template <class Vector>
static Vector slowed(const Work<TWSwingAction> &work, const Vector &velocity, double delta) {
	// With slows_down at 0.05 and a step of 0.02 the factor is 0.999. The floor of 0 keeps a long
	// step from turning the velocity round.
	const Vector left = velocity * real_t(MAX(1 - MAX(work->slows_down, 0.0) * delta, 0.0));
	return work->top_speed > 0 ? left.limit_length(real_t(work->top_speed)) : left;
}

// The velocity that brings a body back onto the rope's circle, from the offset that its next step would end at.
template <class Vector>
static Vector pull_of_rope(const Work<TWSwingAction> &work, const Vector &ends_at, double length, double delta) {
	// With a length of 100, a step of 0.02 and an end at (0, 103), the body is 3 too far out, so
	// the pull is (0, -150). Inside its length a rope pulls nothing, while a pole pushes back out.
	const real_t distance = ends_at.length();
	if (distance <= nothing || (!work->stiff && distance <= length)) {
		return Vector();
	}
	const Vector pull = (ends_at / distance * real_t(length) - ends_at) / real_t(delta);
	return finite_or_zero(pull);
}

template <class Body>
static void swing(const Work<TWSwingAction> &work, Body &body, const VectorOf<Body> &anchor, double delta) {
	using Vector = VectorOf<Body>;
	const Vector place = body.get_global_position();
	const Vector offset = place - anchor;
	const real_t distance = offset.length();
	// Without a distance there is no outward direction, and the division further down would be by
	// zero.
	if (distance <= nothing) {
		return;
	}
	const Held<Vector> held = held_for(body, work.value(work->direction, work->direction_variable));

	auto &own = work.own();
	// Safe to read because go_on returns early when there is no length.
	double length = *own.length;
	bool was_taut = own.was_taut;
	if (work->climb_speed > 0) {
		length = climbed(work, length, held.let_out * delta);
	}
	// For a 2D rope of 100 the margin is MAX(16, 25), so at a distance of 126 the rope becomes 126
	// long.
	if (was_taut && distance > length + MAX(metre<Body> / 2, length / 4)) {
		// Something holds the body back, or has carried it off. The rope gives, rather than fling it.
		length = distance;
		// The stored energy belongs to the old circle and must not set the speed in this frame.
		was_taut = false;
	}

	const Vector up = body.get_up_direction();
	const double gravity = work->gravity > 0 ? work->gravity : default_gravity(is_flat<Body>);
	const double energy_of_height = gravity * place.dot(up);
	const bool is_taut = work->stiff || distance >= length - metre<Body> / 64;
	// Gravity goes in before the speed along the rope is taken out, so just its part along the
	// circle drives the swing.
	Vector velocity = body.get_velocity() - up * real_t(gravity * delta);
	if (is_taut) {
		const Vector outward = offset / distance;
		const real_t outward_speed = velocity.dot(outward);
		// A rope stops outward speed alone, so a body moving inward can go slack; a pole stops
		// both. With outward (0, 1), a velocity of (3, 4) becomes (3, 0).
		if (outward_speed > 0 || work->stiff) {
			velocity -= outward * outward_speed;
		}
		// Each step round the circle would cost a little speed. It gets the speed that its energy is good for.
		constexpr double least_speed = metre<Body> / 32;
		// A body that started at rest and has sunk 10 pixels under a gravity of 980 has 9800 to
		// spend, which gives a speed of 140. Above the height its energy reaches, this is
		// negative, and the check below keeps it from the square root.
		const double speed_squared = 2 * (own.energy - energy_of_height);
		if (was_taut && velocity.length() > nothing && speed_squared > least_speed * least_speed) {
			velocity = unit_along(velocity) * real_t(std::sqrt(speed_squared));
		}
		// Only the part along the circle counts: a sideways push works fully at the bottom and
		// does nothing when the rope is level.
		velocity += (held.push - outward * held.push.dot(outward)) * real_t(work->pump * delta);
	}
	// Comes after the pump, so top_speed limits pumping too.
	velocity = slowed(work, velocity, delta);
	own.length = length;
	own.was_taut = is_taut;
	// Taken after pumping and slowing, so both last into the next frame.
	own.energy = finite_or_zero(velocity.length_squared() / 2 + energy_of_height);

	// The pull is there for this move only: a body that lets go flies on along the circle.
	const Vector pull = pull_of_rope(work, offset + velocity * real_t(delta), length, delta);
	body.set_velocity(velocity + pull);
	work.machine->move_character(&body, false, 0.0, delta);
	// Starts from the velocity the move left behind, so whatever the move changed in it is kept.
	body.set_velocity(body.get_velocity() - pull);

	// A Line2D takes 2D points, so this must not be compiled for a 3D body.
	if constexpr (is_flat<Body>) {
		if (Line2D *line = rope_line_of(work)) {
			PackedVector2Array ends;
			ends.push_back(line->to_local(body.get_global_position()));
			ends.push_back(line->to_local(anchor));
			line->set_points(ends);
		}
	}
}

static void clear_rope_line(Work<TWSwingAction> &work) {
	if (Line2D *line = rope_line_of(work)) {
		line->set_points(PackedVector2Array());
	}
}

static void catch_hold(Work<TWSwingAction> &work) {
	auto &own = work.own();
	// Cleared first, so a failed catch leaves no length and go_on stays idle.
	own = {};
	Node *node = work.node(work->body_path);
	Node *point = point_of(work);
	const bool is_character = with_character_in_scene(node, [&](auto &body) {
		// The point must live in the same world as the body, 2D with 2D or 3D with 3D.
		if (!has_a_place(point) || bool(Object::cast_to<Node2D>(point)) != is_2d(&body)) {
			return TW_WARN(work, _warn_swing, NO_POINT, node, point);
		}
		const double told = work.number(work->rope_length, work->rope_length_variable);
		const double distance = body.get_global_position().distance_to(as_vector_of(body, position_of(point)));
		// A told length beyond the distance starts slack: told 200 at a distance of 150, a 2D body
		// falls freely until it is 199.5 away.
		own.length = own.first_length = told > 0 ? told : distance;
	});
	if (!is_character) {
		TW_WARN(work, _warn_swing, NO_CHARACTER, node, point);
	}
}

static void go_on(Work<TWSwingAction> &work, double delta) {
	auto &own = work.own();
	// Written this way round to turn away a NaN as well as zero; pull_of_rope divides by delta.
	if (!(delta > 0) || !own.length) {
		return;
	}
	const Node *point = own.has_let_go ? nullptr : point_of(work);
	with_character_in_scene(work.node(work->body_path), [&](auto &body) {
		if (point && point->is_inside_tree()) {
			return swing(work, body, as_vector_of(body, position_of(point)), delta);
		}
		// What it hung from is gone, and nobody else moves it here.
		if (!std::exchange(own.has_let_go, true)) {
			clear_rope_line(work);
		}
		work.machine->move_character(&body, true, work->gravity, delta);
	});
}

TW_DESCRIBE(TWSwingAction) {
	kind.enter<catch_hold>();
	kind.update<go_on>();
	// Clears the drawing only; the body's velocity is left as the last swing set it.
	kind.exit<clear_rope_line>();

	TW_SETTING(body_path, "The character body that swings. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(point_path, "The point it swings from, which can be any node with a place in the world.");
	TW_SETTING(point_variable,
			"Swing from the node held in this variable instead, so one template swings from whichever point it reached.");
	TW_SETTING(rope_length,
			"How long the rope is, in metres in 3D or pixels in 2D. Zero takes however far it is from the point when it catches hold.")
			.amount();
	TW_SETTING(rope_length_variable, "Read the rope's length from this variable instead.");
	TW_SETTING(direction,
			"The way held, which pumps the swing and climbs the rope. The variable a Get Input Vector fills in drops straight in.")
			.declared(Variant::VECTOR2);
	TW_SETTING(direction_variable,
			"Read the way held from this variable instead, normally the one a Get Input Vector fills in.");
	TW_SETTING(pump,
			"How hard holding a way pushes the swing along, in metres a second each second in 3D or pixels in 2D. Zero swings only as gravity takes it.")
			.amount()
			.in_2d(300.0);
	TW_SETTING(climb_speed,
			"How fast holding up or down climbs the rope, shortening or lengthening it. Zero keeps the rope as it is. In 2D only, because in 3D every way held pumps the swing.")
			.amount();
	TW_SETTING(shortest, "The shortest the rope can be climbed to, in metres in 3D or pixels in 2D.")
			.amount()
			.in_2d(16.0);
	TW_SETTING(longest,
			"The longest it can be let out to, in metres in 3D or pixels in 2D. Zero lets it out no further than it started.")
			.amount();
	TW_SETTING(stiff,
			"A pole, not a rope. It holds the character at its length both ways, never going slack, so a hard enough swing goes all the way round. Off, a rope holds it out but lets it fall inside.");
	TW_SETTING(top_speed,
			"The fastest it can swing, in metres a second in 3D or pixels in 2D, however hard it is pumped. Zero sets no limit.")
			.amount();
	TW_SETTING(slows_down,
			"How much of its speed it loses each second, from 0 for a swing that never dies down to 1 for one that barely moves. A little keeps a swing from growing wild.")
			.range("0,1,0.001,hide_slider");
	TW_SETTING(gravity,
			"How strongly it is pulled down, in metres a second each second in 3D or pixels in 2D. Zero uses the project's gravity.")
			.amount();
	TW_SETTING(rope_line_path,
			"A Line2D drawn as the rope, from the character to the point, while it swings. Empty draws nothing.")
			.hint(PROPERTY_HINT_NODE_PATH_VALID_TYPES, "Line2D");
}
