#include "base/beside.hpp"
#include "base/physics_frame.hpp"
#include "kind/kind.hpp"
#include "toolbox/input/input.hpp"
#include "toolbox/input/pointer.hpp"
#include "toolbox/motion/arrival.hpp"
#include "toolbox/motion/navigation_map.hpp"
#include "toolbox/motion/walking.hpp"
#include "toolbox/nodes/cameras.hpp"
#include "toolbox/nodes/dimensions.hpp"
#include "toolbox/nodes/saved_notes.hpp"

#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/navigation_server3d.hpp>
#include <godot_cpp/classes/time.hpp>

using namespace godot;

class TWClickToMoveAction : public TWMachineAction {
	TW_KIND(TWClickToMoveAction, TWMachineAction,
			"Walk where the mouse is clicked, the way a game seen from above or at an angle is played with the mouse. Click the ground and the character walks there, hold the button and it follows the pointer, or click an enemy and it walks up to it and says when it is close enough to strike. It does not move anything itself. It fills in the direction to go, the same variable Get Input Vector fills in from the keys, and Move Character does the walking, at its speed and with its turning. So keys and clicks work side by side, and pressing a key makes it forget the click. Put it after Get Input Vector in the same state. Where there is a navigation mesh (Tarnwick > Bake Navigation Mesh), it finds the way round walls. Without it, it walks straight.")

	StringName button = "Mouse: Left Button";
	StringName store_in = "way";
	uint32_t targets = 4;
	StringName store_target_in = "target";
	double reach = 2.0;
	StringName in_reach_event = "IN_REACH";
	uint32_t uses = 0;
	StringName used_event = "USED";
	double stop_within = 0.3;
	StringName arrived_event;

	// Nil is none.
	struct Memory {
		// Where it is told to go: to a place on the ground, or up to a thing.
		Variant goal;
		std::optional<HeldNode> target;
		Arrival arrival;
		bool is_to_be_used = false;
		bool follows_pointer = false;
		// What it gave the variable last, and what that held as the state began.
		Variant wrote;
		Variant found;
		Variant was_at;
		KnownMap map;
	};

	TWClickToMoveAction() { set_run_mode(EVERY_FRAME); }

	String summary_default() const override {
		String more;
		if (targets != 0) {
			more += vformat(", clicking %s walks up to it (%s)", "something", in_reach_event);
		}
		if (uses != 0) {
			more += vformat(", clicking something to use walks up and uses it (%s)", used_event);
		}
		return vformat("%s = the way to where %s is clicked%s", store_in, button, more);
	}
	bool wants_physics_default() const override { return physics_runs_apart(); }
	TypedArray<StringName> optional_names_default() const override {
		return Array::make(
				TW_NAME("store_target_in"), TW_NAME("in_reach_event"), TW_NAME("arrived_event"), TW_NAME("used_event"));
	}

	TW_BOUND(static bool, _over_the_screen, TWMachineBase *m) { return m && is_pointer_over_ui(m->get_viewport()); }

	TW_PLAIN_WARNING_OF(_warn_click, Node *body,
			"Click To Move on {machine} needs a 2D or 3D character to walk, and {body} is neither.",
			{ "body", body ? Variant(body) : Variant("nothing") })
};

using Walk = Work<TWClickToMoveAction>;

static void aim_at_the_ground(Variant &goal, Node *body) {
	const Node3D *in_3d = Object::cast_to<Node3D>(body);
	const Variant place = in_3d ? pointer_in_3d(camera_showing(body), in_3d->get_global_position().y, UINT32_MAX)
								: pointer_in_2d(body->get_viewport());
	if (is_vector(place)) {
		goal = place;
	}
}

// Null for the ground. What the body stands in or on is part of that.
static Node *thing_clicked(Node *body, uint32_t layers) {
	if (layers == 0) {
		return nullptr;
	}
	const StringName &pick = Object::cast_to<Node2D>(body) ? TW_NAME("picked_2d") : TW_NAME("under");
	Node *thing = as_node(addon::mouse.call(pick, body, int64_t(layers)));
	return thing && thing != body && !thing->is_ancestor_of(body) ? thing : nullptr;
}

// False once that has ended the state.
static bool take_click(const Walk &work, Node *body) {
	Node *thing = thing_clicked(body, work->targets | work->uses);
	auto &own = work.own();
	own.follows_pointer = !thing;
	if (!thing) {
		own.target.reset();
		aim_at_the_ground(own.goal, body);
		return true;
	}
	const int64_t layers = whole_part(thing->get(TW_NAME("collision_layer")));
	own.is_to_be_used = (layers & work->uses) && !(layers & work->targets);
	own.goal = Variant();
	own.target = HeldNode(thing);
	return own.is_to_be_used || work.store(work->store_target_in, thing);
}

// A direction in the variable that this action didn't put there: the keys have taken over.
static bool is_steered_by_another(const Walk &work) {
	constexpr real_t least_push = 0.05;
	const Variant way = work.variable(work->store_in);
	return (way.get_type() == Variant::VECTOR2 || way.get_type() == Variant::VECTOR3) &&
			as_vector3(way).length() > least_push && way != work.own().wrote;
}

// The last way that each body was given here.
static SavedMemory ways_given("clicked way");

static bool give_way(const Walk &work, const Variant &way) {
	ways_given.of(work.target()) = way;
	work.own().wrote = way;
	return work.store(work->store_in, way);
}

// A visit that ended in mid-walk has left its way in the variable, where it looks like a key that is held. It is taken
// back at once, and what another left there by a click. A key that really is held has it back in the next frame.
static void take_back_way_found(const Walk &work, bool is_entering, bool is_clicked) {
	auto &own = work.own();
	const Variant way = work.variable(work->store_in);
	if (is_entering) {
		own.found = way;
	}
	const Variant *given = is_entering ? ways_given.find(work.target()) : nullptr;
	const bool is_stale = is_clicked && way == own.found;
	if (is_vector(way) && (is_stale || (given && *given == way))) {
		own.wrote = way;
	}
	if (is_clicked) {
		own.found = Variant();
	}
}

// How it gets there.

template <typename Vector>
static double walk_between(const Vector &from, const Vector &to) {
	return walked(to - from).length();
}

// How close it is, or was on the step that it has just made. A fast body would swing about a place that is smaller than
// its steps.
template <typename Vector>
static double passed_at(const Vector &before, const Vector &here, const Vector &place) {
	const Vector step = walked(here - before);
	const real_t part = walked(place - before).dot(step) / MAX(step.length_squared(), real_t(CMP_EPSILON));
	return walk_between(part > 0 && part < 1 ? before + (here - before) * part : here, place);
}

// Empty where there is no map to ask.
template <typename Server, typename Body>
static auto plan_path(Server &server, const Body &body, const VectorOf<Body> &goal, KnownMap &known) {
	const RID map = map_under(&body);
	const bool answers = state_of_map(map, is_flat<Body>, known) == MapState::ANSWERS;
	const VectorOf<Body> here = body.get_global_position();
	return answers ? server.map_get_path(map, here, goal, true)
				   : decltype(server.map_get_path(map, here, goal, true))();
}

template <typename Vector>
struct Plan {
	std::conditional_t<std::is_same_v<Vector, Vector2>, PackedVector2Array, PackedVector3Array> path;
	Vector goal;
	double made_at = 0;
	int64_t next = 1;
};

// It serves for a short while, unless the goal runs away from it.
template <typename Body>
static Plan<VectorOf<Body>> &plan_to_goal(const Walk &work, const Body &body, const VectorOf<Body> &goal) {
	constexpr double seconds_it_serves = 0.3;
	const double now = Time::get_singleton()->get_ticks_msec() / 1000.0;
	auto &plan = work.remembered<Plan<VectorOf<Body>>>();
	if (plan.path.size() < 2 || now - plan.made_at > seconds_it_serves ||
			walk_between(plan.goal, goal) > 2 * work->stop_within) {
		using Server = std::conditional_t<is_flat<Body>, NavigationServer2D, NavigationServer3D>;
		plan = { plan_path(*Server::get_singleton(), body, goal, work.own().map), goal, now };
	}
	return plan;
}

// The next corner, or the goal itself without a path. None at the end of a path that stops short of the goal.
template <typename Body>
static std::optional<VectorOf<Body>> aim_on_the_way(
		const Walk &work, const Body &body, const VectorOf<Body> &before, const VectorOf<Body> &goal) {
	const VectorOf<Body> here = body.get_global_position();
	auto &plan = plan_to_goal(work, body, goal);
	const auto &path = plan.path;
	const int64_t last = path.size() - 1;
	if (last < 1) {
		return goal;
	}
	// A body covers some ground in a frame, and would swing about a corner that it had to hit more closely, or hang at
	// the wall beside it.
	constexpr double least = is_flat<Body> ? 8 : 0.5;
	const double stop_within = work->stop_within;
	const double round_corners = MAX(stop_within, least);
	const double at_the_end = is_flat<Body> ? round_corners : stop_within;
	while (plan.next < last && passed_at(before, here, path[plan.next]) <= round_corners) {
		plan.next++;
	}
	if (plan.next == last && passed_at(before, here, path[last]) <= at_the_end &&
			walk_between(path[last], goal) > stop_within) {
		return std::nullopt;
	}
	return path[plan.next];
}

// An action that stands idle leaves the variable to the others. False once the state is left.
static bool stand_still(const Walk &work, const Variant &no_way) {
	const Variant wrote = std::exchange(work.own().wrote, no_way);
	const bool was_walking = wrote.get_type() != Variant::NIL && wrote != no_way;
	return !(was_walking || holds_nothing(work.variable(work->store_in))) || give_way(work, no_way);
}

// A target that the path doesn't come close enough to is given up without a word.
static void arrive(const Walk &work, const Variant &no_way, bool is_there) {
	auto &own = work.own();
	const std::optional<HeldNode> target = std::exchange(own.target, std::nullopt);
	own.goal = Variant();
	if (!stand_still(work, no_way)) {
		return;
	}
	if (!target) {
		work.send(work->arrived_event);
	} else if (is_there && own.is_to_be_used) {
		Node *user = work.target();
		work.send_to(TWMachine::machines_of_or_above(target->get()), work->used_event, user, user);
	} else if (is_there) {
		work.send(work->in_reach_event);
	}
}

template <typename Body>
static void walk_on(const Walk &work, Body &body) {
	using Vector = VectorOf<Body>;
	auto &own = work.own();
	const Vector here = body.get_global_position();
	const Variant was_at = std::exchange(own.was_at, here);
	const Vector before = was_at.get_type() == Variant::NIL ? here : as_vector_of(body, was_at);
	Node *target = own.target ? own.target->get() : nullptr;
	if (!target || !target->is_inside_tree()) {
		target = nullptr;
		own.target.reset();
	}
	const Variant place = target ? position_of(target) : own.goal;
	if (place.get_type() == Variant::NIL) {
		stand_still(work, Vector());
		return;
	}
	const Vector goal = as_vector_of(body, place);
	const double distance = passed_at(before, here, goal);
	const auto is_there = [&] {
		const double near_enough = target ? work->reach : work->stop_within;
		return own.arrival.out_of_reach_by(&body, target, distance, near_enough) <= 0;
	};
	const std::optional<Vector> aim = is_there() ? std::nullopt : aim_on_the_way(work, body, before, goal);
	if (!aim) {
		own.arrival.note_end_of_way();
		return arrive(work, Vector(), is_there());
	}
	give_way(work, unit_along(walked(*aim - here)));
}

// On entering, a button that is down already counts as a click.
static void steer(Walk &work, bool is_entering) {
	Node *body = work.target();
	if (!Object::cast_to<Node2D>(body) && !Object::cast_to<Node3D>(body)) {
		return TW_WARN(work, _warn_click, body);
	}
	if (!work.tree() || !body->is_inside_tree()) {
		return;
	}
	auto &own = work.own();
	const bool is_held = input_held(work->button);
	const bool is_clicked = ((is_entering && (is_held || is_press_now(work.machine, work->button))) ||
									input_just_pressed(work.machine, work->button)) &&
			!TWClickToMoveAction::_over_the_screen(work.machine);
	if (is_entering || is_clicked) {
		take_back_way_found(work, is_entering, is_clicked);
	}
	if (!is_held) {
		// The next press may be meant for a button on the screen.
		own.follows_pointer = false;
	}
	if (is_steered_by_another(work)) {
		own.target.reset();
		own.goal = own.was_at = own.wrote = Variant();
		return;
	}
	if (is_clicked) {
		if (!take_click(work, body)) {
			return;
		}
		body = work.target();
	} else if (is_held && own.follows_pointer) {
		aim_at_the_ground(own.goal, body);
	}
	with_2d_or_3d<Node2D, Node3D>(body, [&](auto &walker) { walk_on(work, walker); });
}

static void go_on(Walk &work) {
	steer(work, false);
}

static void start(Walk &work) {
	work.machine->hear_player();
	steer(work, true);
}

TW_DESCRIBE(TWClickToMoveAction) {
	kind.does<go_on>();
	kind.enter<Kind<self_type>::do_first<start>>();

	TW_SETTING(button, "The button that is clicked, or held, to walk.");
	TW_SETTING(store_in,
			"The direction variable Move Character reads. It is the same one Get Input Vector fills in from the keys.");
	TW_SETTING(targets,
			"What can be clicked on to walk up to, not the ground beneath it. Pick them by layer, such as Enemies.")
			.hint(PROPERTY_HINT_LAYERS_3D_PHYSICS);
	TW_SETTING(store_target_in,
			"What was clicked on is kept in this variable, so the state that strikes it knows what to aim at. Empty keeps nothing.");
	TW_SETTING(reach,
			"How close to what was clicked on it walks before it stops and sends In Reach Event, such as the reach of a sword, in pixels in 2D and metres in 3D.")
			.amount()
			.in_2d(60.0);
	TW_SETTING(in_reach_event, "The event sent once when what was clicked on is within reach. Empty sends nothing.");
	TW_SETTING(uses,
			"What can be clicked on to walk up to and use, not strike, such as a chest, a lever or a door. Pick them by layer, such as Pickups.")
			.hint(PROPERTY_HINT_LAYERS_3D_PHYSICS);
	TW_SETTING(used_event,
			"The event sent to what was clicked on to be used, once it is within reach. A Chest opens on USED, for example.")
			.shown_when([](const TWClickToMoveAction &click) { return click.uses != 0; });
	TW_SETTING(stop_within, "How close to a spot on the ground counts as there, in pixels in 2D and metres in 3D.")
			.amount()
			.in_2d(10.0);
	TW_SETTING(arrived_event, "The event sent when it gets to a spot on the ground. Empty sends nothing.");
}
