#include "base/beside.hpp"
#include "kind/kind.hpp"
#include "toolbox/input/input.hpp"
#include "toolbox/input/pointer.hpp"
#include "toolbox/motion/navigation_map.hpp"
#include "toolbox/nodes/cameras.hpp"
#include "toolbox/nodes/dimensions.hpp"

#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/navigation_server3d.hpp>
#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

namespace godot {

class TWClickToMoveAction : public TWMachineAction {
	TW_KIND(TWClickToMoveAction, TWMachineAction)

public:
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

	TWClickToMoveAction() { set_run_mode(EVERY_FRAME); }

	String summary_default() const override;
	TypedArray<StringName> optional_names_default() const override {
		return Array::make("store_target_in", "in_reach_event", "arrived_event", "used_event");
	}

	static bool _over_the_screen(TWMachineBase *m) {
		return m && as_truth(tw_native_helper(TW_NAME("pointer_over_ui"), Array::make(m->get_viewport())));
	}

	void _warn_click(TWMachineBase *m, int32_t index, Node *body) const {
		static constexpr Warning no_body = {
			"Click To Move on {machine} needs a 2D or 3D character to walk, and {body} is neither."
		};
		report_warning(no_body, m, index, { { "body", body ? Variant(body) : Variant("nothing") } });
	}
};

using Walk = Work<TWClickToMoveAction>;

String TWClickToMoveAction::summary_default() const {
	String more;
	if (targets != 0) {
		more += vformat(", clicking %s walks up to it (%s)", "something", in_reach_event);
	}
	if (uses != 0) {
		more += vformat(", clicking something to use walks up and uses it (%s)", used_event);
	}
	return vformat("%s = the way to where %s is clicked%s", store_in, button, more);
}

// Where it is told to go: to a "goal" on the ground, or up to a "target".

static void aim_at_the_ground(Dictionary &memory, Node *body) {
	const Node3D *in_3d = Object::cast_to<Node3D>(body);
	const Variant place = in_3d ? pointer_in_3d(camera_showing(body), in_3d->get_global_position().y, UINT32_MAX)
								: pointer_in_2d(body->get_viewport());
	if (is_vector(place)) {
		memory[TW_NAME("goal")] = place;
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
static bool take_click(const Walk &work, Dictionary &memory, Node *body) {
	Node *thing = thing_clicked(body, work->targets | work->uses);
	memory[TW_NAME("follows_pointer")] = !thing;
	if (!thing) {
		memory.erase(TW_NAME("target"));
		aim_at_the_ground(memory, body);
		return true;
	}
	const int64_t layers = whole_part(thing->get(TW_NAME("collision_layer")));
	const bool is_to_be_used = (layers & work->uses) && !(layers & work->targets);
	memory.erase(TW_NAME("goal"));
	memory[TW_NAME("target")] = thing;
	memory[TW_NAME("use")] = is_to_be_used;
	return is_to_be_used || work.store(work->store_target_in, thing);
}

// A direction in the variable that this action didn't put there: the keys have taken over.
static bool is_steered_by_another(const Walk &work, const Dictionary &memory) {
	constexpr real_t least_push = 0.05;
	const Variant way = work.variable(work->store_in);
	return (way.get_type() == Variant::VECTOR2 || way.get_type() == Variant::VECTOR3) &&
			as_vector3(way).length() > least_push && way != memory.get(TW_NAME("wrote"), Variant());
}

// The last way that each machine was given here.
static Beside<Variant> ways_given;

static bool give_way(const Walk &work, Dictionary &memory, const Variant &way) {
	ways_given.of(work.machine) = way;
	memory[TW_NAME("wrote")] = way;
	return work.store(work->store_in, way);
}

// A visit that ended in mid-walk has left its way in the variable, where it looks like a key that is held. It is taken
// back at once, and what another left there by a click. A key that really is held has it back in the next frame.
static void take_back_way_found(const Walk &work, Dictionary &memory, bool is_entering, bool is_clicked) {
	const Variant way = work.variable(work->store_in);
	if (is_entering) {
		memory[TW_NAME("found")] = way;
	}
	const Variant *given = is_entering ? ways_given.find(work.machine) : nullptr;
	const bool is_stale = is_clicked && way == memory.get(TW_NAME("found"), Variant());
	if (is_vector(way) && (is_stale || (given && *given == way))) {
		memory[TW_NAME("wrote")] = way;
	}
	if (is_clicked) {
		memory.erase(TW_NAME("found"));
	}
}

// How it gets there. In 3D up and down don't count.

static Vector2 over_ground(const Vector2 &way) {
	return way;
}

static Vector3 over_ground(const Vector3 &way) {
	return Vector3(way.x, 0, way.z);
}

template <typename Vector>
static double walk_between(const Vector &from, const Vector &to) {
	return over_ground(to - from).length();
}

// How close it is, or was on the step that it has just made. A fast body would swing about a goal that is smaller than
// its steps.
template <typename Vector>
static double passed_at(const Vector &before, const Vector &here, const Vector &place) {
	const Vector step = over_ground(here - before);
	const real_t part = over_ground(place - before).dot(step) / MAX(step.length_squared(), real_t(CMP_EPSILON));
	return walk_between(part > 0 && part < 1 ? before + (here - before) * part : here, place);
}

// Empty where there is no map to ask.
static PackedVector2Array plan_path(const Node2D &body, const Vector2 &goal, const Dictionary &memory) {
	const RID map = map_under(&body);
	return state_of_map(map, true, memory) == MapState::ANSWERS
			? NavigationServer2D::get_singleton()->map_get_path(map, body.get_global_position(), goal, true)
			: PackedVector2Array();
}

static PackedVector3Array plan_path(const Node3D &body, const Vector3 &goal, const Dictionary &memory) {
	const RID map = map_under(&body);
	return state_of_map(map, false, memory) == MapState::ANSWERS
			? NavigationServer3D::get_singleton()->map_get_path(map, body.get_global_position(), goal, true)
			: PackedVector3Array();
}

// A path serves for a short while, unless the goal runs away from it.
template <typename Body>
static auto path_to_goal(const Body &body, const VectorOf<Body> &goal, double stop_within, Dictionary &memory) {
	constexpr double seconds_it_serves = 0.3;
	using Path = decltype(plan_path(body, goal, memory));
	const double now = Time::get_singleton()->get_ticks_msec() / 1000.0;
	Path path = memory.get(TW_NAME("path"), Variant());
	if (path.size() < 2 || now - double(memory[TW_NAME("path_at")]) > seconds_it_serves ||
			walk_between(as_vector_of(body, memory[TW_NAME("path_goal")]), goal) > 2 * stop_within) {
		path = plan_path(body, goal, memory);
		memory[TW_NAME("path")] = path;
		memory[TW_NAME("path_goal")] = goal;
		memory[TW_NAME("path_at")] = now;
		memory[TW_NAME("next")] = 1;
	}
	return path;
}

// The next corner, or the goal itself without a path. None at the end of a path that stops short of the goal.
template <typename Body>
static std::optional<VectorOf<Body>> aim_on_the_way(const Body &body, const VectorOf<Body> &here,
		const VectorOf<Body> &goal, double stop_within, Dictionary &memory) {
	const auto path = path_to_goal(body, goal, stop_within, memory);
	const int64_t last = path.size() - 1;
	if (last < 1) {
		return goal;
	}
	// A body covers some ground in a frame, and would swing about a corner that it had to hit more closely, or hang at
	// the wall beside it.
	constexpr double least = is_flat<Body> ? 8 : 0.5;
	const double round_corners = MAX(stop_within, least);
	const double at_the_end = is_flat<Body> ? round_corners : stop_within;
	Variant &corner = memory[TW_NAME("next")];
	int64_t next = CLAMP(int64_t(corner), int64_t(1), last);
	while (next < last && walk_between(here, path[next]) <= round_corners) {
		next++;
	}
	corner = next;
	if (next == last && walk_between(here, path[last]) <= at_the_end && walk_between(path[last], goal) > stop_within) {
		return std::nullopt;
	}
	return path[next];
}

// An action that stands idle leaves the variable to the others. False once the state is left.
static bool stand_still(const Walk &work, Dictionary &memory, const Variant &no_way) {
	const bool was_walking = memory.get(TW_NAME("wrote"), no_way) != no_way;
	memory[TW_NAME("wrote")] = no_way;
	return !(was_walking || holds_nothing(work.variable(work->store_in))) || give_way(work, memory, no_way);
}

static void use_thing(const Walk &work, Node *thing) {
	TWMachine *its_machine = thing ? TWMachine::machine_of_or_above(thing) : nullptr;
	const StringName event = work->used_event;
	if (its_machine && !is_empty(event)) {
		Node *body = work.target();
		TWMachineBase::note_sender(event, body);
		its_machine->send_event(event, body);
	}
}

// A target that the path doesn't come close enough to is given up without a word.
static void arrive(const Walk &work, Dictionary &memory, const Variant &no_way, bool is_there) {
	const Variant target = memory.get(TW_NAME("target"), Variant());
	memory.erase(TW_NAME("target"));
	memory.erase(TW_NAME("goal"));
	if (!stand_still(work, memory, no_way)) {
		return;
	}
	if (target.get_type() == Variant::NIL) {
		work.send(work->arrived_event);
	} else if (is_there && as_truth(memory[TW_NAME("use")])) {
		use_thing(work, as_node(target));
	} else if (is_there) {
		work.send(work->in_reach_event);
	}
}

template <typename Body>
static void walk_on(const Walk &work, Dictionary &memory, const Body &body) {
	using Vector = VectorOf<Body>;
	const Vector here = body.get_global_position();
	const Vector before = as_vector_of(body, memory.get(TW_NAME("was_at"), here));
	memory[TW_NAME("was_at")] = here;
	const Variant clicked = memory.get(TW_NAME("target"), Variant());
	const Node *target = as_node(clicked);
	if (clicked.get_type() != Variant::NIL && (!target || !target->is_inside_tree())) {
		target = nullptr;
		memory.erase(TW_NAME("target"));
	}
	const Variant place = target ? position_of(target) : memory.get(TW_NAME("goal"), Variant());
	if (place.get_type() == Variant::NIL) {
		stand_still(work, memory, Vector());
		return;
	}
	const Vector goal = as_vector_of(body, place);
	const bool is_there = passed_at(before, here, goal) <= (target ? work->reach : work->stop_within);
	const std::optional<Vector> aim =
			is_there ? std::nullopt : aim_on_the_way(body, here, goal, work->stop_within, memory);
	if (!aim) {
		return arrive(work, memory, Vector(), is_there);
	}
	const Vector ahead = over_ground(*aim - here);
	give_way(work, memory, unit_along(ahead));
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
	Dictionary &memory = work.memory();
	const bool is_held = input_held(work->button);
	const bool is_clicked = ((is_entering && is_held) || input_just_pressed(work.machine, work->button)) &&
			!TWClickToMoveAction::_over_the_screen(work.machine);
	if (is_entering || is_clicked) {
		take_back_way_found(work, memory, is_entering, is_clicked);
	}
	if (!is_held) {
		// The next press may be meant for a button on the screen.
		memory.erase(TW_NAME("follows_pointer"));
	}
	if (is_steered_by_another(work, memory)) {
		memory.erase(TW_NAME("goal"));
		memory.erase(TW_NAME("target"));
		memory.erase(TW_NAME("was_at"));
		memory.erase(TW_NAME("wrote"));
		return;
	}
	if (is_clicked) {
		if (!take_click(work, memory, body)) {
			return;
		}
		body = work.target();
	} else if (is_held && as_truth(memory.get(TW_NAME("follows_pointer"), false))) {
		aim_at_the_ground(memory, body);
	}
	with_2d_or_3d<Node2D, Node3D>(body, [&](const auto &walker) { walk_on(work, memory, walker); });
}

static void go_on(Walk &work) {
	steer(work, false);
}

static void start(Walk &work) {
	steer(work, true);
	if (!work.every_frame()) {
		work.finish();
	}
}

TW_DESCRIBE(TWClickToMoveAction) {
	kind.category("input");
	kind.help(
			"Walk where the mouse is clicked, the way a game seen from above or at an angle is played with the mouse. Click the ground and the character walks there, hold the button and it follows the pointer, or click an enemy and it walks up to it and says when it is close enough to strike. It does not move anything itself. It fills in the direction to go, the same variable Get Input Vector fills in from the keys, and Move Character does the walking, at its speed and with its turning. So keys and clicks work side by side, and pressing a key makes it forget the click. Put it after Get Input Vector in the same state. Where there is a navigation mesh (Tarnwick > Bake Navigation Mesh), it finds the way round walls. Without it, it walks straight.");
	kind.does<go_on>();
	kind.enter<start>();

	TW_SETTING(button).help("The button that is clicked, or held, to walk.");
	TW_SETTING(store_in).help(
			"The direction variable Move Character reads. It is the same one Get Input Vector fills in from the keys.");
	TW_SETTING(targets)
			.hint(PROPERTY_HINT_LAYERS_3D_PHYSICS)
			.help("What can be clicked on to walk up to, not the ground beneath it. Pick them by layer, such as Enemies.");
	TW_SETTING(store_target_in)
			.help("What was clicked on is kept in this variable, so the state that strikes it knows what to aim at. Empty keeps nothing.");
	TW_SETTING(reach).amount().in_2d(60.0).help(
			"How close to what was clicked on it walks before it stops and sends In Reach Event, such as the reach of a sword, in pixels in 2D and metres in 3D.");
	TW_SETTING(in_reach_event)
			.help("The event sent once when what was clicked on is within reach. Empty sends nothing.");
	TW_SETTING(uses)
			.hint(PROPERTY_HINT_LAYERS_3D_PHYSICS)
			.help("What can be clicked on to walk up to and use, not strike, such as a chest, a lever or a door. Pick them by layer, such as Pickups.");
	TW_SETTING(used_event)
			.shown_when([](const TWClickToMoveAction &click) { return click.uses != 0; })
			.help("The event sent to what was clicked on to be used, once it is within reach. A Chest opens on USED, for example.");
	TW_SETTING(stop_within)
			.amount()
			.in_2d(10.0)
			.help("How close to a spot on the ground counts as there, in pixels in 2D and metres in 3D.");
	TW_SETTING(arrived_event).help("The event sent when it gets to a spot on the ground. Empty sends nothing.");

	TW_METHOD(_over_the_screen, "m");
	TW_WARNING(_warn_click, "body");
}

} // namespace godot
