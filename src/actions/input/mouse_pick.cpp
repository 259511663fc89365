/*
 * Finds what is under the pointer, with a ray from a camera in 3D or a point query in 2D, and
 * stores the collider and the point. A run passes the check on the held input, chooses the kind of
 * world, asks the physics space and ends in note_hit or note_miss. The slot's memory keeps the id
 * of the last pick, so that resting on one node sends a single event. Leaving saves that id in a
 * list shared by the slots, and entering again within the same frame takes it back.
 */
#include "base/node_paths.hpp"
#include "kind/kind.hpp"
#include "toolbox/input/input.hpp"
#include "toolbox/input/pointer.hpp"
#include "toolbox/nodes/draw_order.hpp"
#include "toolbox/physics/casting.hpp"

#include <godot_cpp/classes/physics_point_query_parameters2d.hpp>

using namespace godot;

class TWMousePickAction : public TWMachineAction {
	TW_KIND(TWMousePickAction, TWMachineAction,
			"What is under the mouse. It casts a line from the camera through the cursor and stores what it hits. Point and click, hovering, picking things up.")

	NodePath camera_path;
	double distance = 100.0;
	// A bit mask: 1 is the first layer alone, and 5 would be the first and the third.
	uint32_t layers = 1;
	StringName store_node_in = "picked";
	StringName store_point_in;
	StringName hit_event;
	StringName only_while_held;

	struct Memory {
		// 0 for nothing.
		uint64_t picked = 0;
		// The frame of the press that it was under.
		int64_t press = -1;
		// Making a query costs more than asking it.
		Ref<PhysicsRayQueryParameters3D> ray;
		Ref<PhysicsPointQueryParameters2D> point;
	};

	TWMousePickAction() { set_run_mode(EVERY_FRAME); }

	String summary_default() const override { return vformat("%s = what is under the mouse", store_node_in); }
	bool wants_physics_default() const override { return physics_runs_apart(); }

	TW_PLAIN_WARNING_OF(_warn_pick, Node *named,
			"Mouse Pick on {machine}: Camera names {path}, which is {what}, so the game's own camera is looked through instead. Pick a Camera3D.",
			{ "path", path_in_words(camera_path) }, { "what", named ? "a " + named->get_class() : String("not there") })
};

namespace {

// What a state rested on that was left in this frame.
struct LeftResting {
	// Ids and not pointers, since the machine or the node may be freed before the entry is read.
	// They are compared and never followed.
	uint64_t machine;
	uint64_t action;
	uint64_t picked;
};
// Shared by every slot with this action, which is why an entry names both its machine and its
// action.
std::vector<LeftResting> left_resting;
uint64_t left_in_frame = 0;

} // namespace

static void leave(Work<TWMousePickAction> &work) {
	const uint64_t now = running::GameClock::frame();
	// The first leave in a new frame drops the entries of the older one. Two leaves in frame 40
	// keep two entries, and a leave in frame 41 clears both before adding its own, so the list
	// does not grow over time.
	if (std::exchange(left_in_frame, now) != now) {
		left_resting.clear();
	}
	left_resting.push_back({ work.machine->id(), work->get_instance_id(), work.own().picked });
}

// A state that lights up what is picked, and leads back here within the frame, has moved nothing.
static uint64_t picked_until_now(const Work<TWMousePickAction> &work) {
	uint64_t picked = 0;
	// The loop runs to the end so that the latest entry wins when the same state was left more
	// than once in the frame.
	for (const LeftResting &left : left_resting) {
		if (left.machine == work.machine->id() && left.action == work->get_instance_id()) {
			picked = left.picked;
		}
	}
	// The list is cleared by a leave and not by time, so it may still hold an earlier frame's
	// entries. Those count as nothing.
	return left_in_frame == running::GameClock::frame() ? picked : 0;
}

static void note_hit(const Work<TWMousePickAction> &work, const Variant &collider, const Variant &point) {
	const Node *node = as_node(collider);
	const uint64_t id = node ? node->get_instance_id() : 0;
	// The id is saved before anything is stored or sent, because that can lead out of the state,
	// and leave copies picked. Going from 0 to 7 is new, 7 to 7 is not, and 7 to 0 is not, but it
	// makes the next 7 new again.
	const bool is_new = std::exchange(work.own().picked, id) != id && id != 0;
	// Both stores come before the test of is_new, so the point keeps following the pointer over a
	// node that was already picked.
	if (!work.store(work->store_node_in, collider) || !work.store(work->store_point_in, point) || !is_new) {
		return;
	}
	if (!is_empty(work->only_while_held)) {
		use_hold(work.machine, work->only_while_held, work.machine->goes_on_by(work->hit_event));
	}
	work.send(work->hit_event);
}

// The point stays where the last hit was.
static void note_miss(const Work<TWMousePickAction> &work) {
	work.own().picked = 0;
	// Nothing is written when the variable is empty already, so a pointer over empty space does
	// not store again on each update.
	if (!holds_nothing(work.variable(work->store_node_in))) {
		work.store(work->store_node_in, Variant());
	}
}

template <typename Query>
static const Ref<Query> &query_for(const Work<TWMousePickAction> &work, Ref<Query> &kept) {
	// Made at the first use and then kept in the slot's memory. Godot's queries leave areas out by
	// default, so that is switched on once here.
	if (kept.is_null()) {
		kept.instantiate();
		kept->set_collide_with_areas(true);
	}
	// Set on every use, since the query outlives a change of the layers setting.
	kept->set_collision_mask(work->layers);
	return kept;
}

static void pick_in_3d(const Work<TWMousePickAction> &work, const Viewport *viewport, const Camera3D *camera) {
	PhysicsDirectSpaceState3D *space = camera ? space_in(camera->get_world_3d()) : nullptr;
	// Without a camera or a space there is no answer at all, which is not a miss, so the last pick
	// stays.
	if (!space) {
		return;
	}
	const Vector2 pointer = viewport->get_mouse_position();
	const Vector3 from = camera->project_ray_origin(pointer);
	// The normal has a length of 1, so distance is in metres. From (0, 2, 0) along (0, 0, -1) with
	// a distance of 100, the ray ends at (0, 2, -100).
	const Vector3 to = from + camera->project_ray_normal(pointer) * real_t(work->distance);
	// An end that is infinite or not a number cannot be cast to, and counts as a miss.
	if (!to.is_finite()) {
		return note_miss(work);
	}
	const Ref<PhysicsRayQueryParameters3D> &query = query_for(work, work.own().ray);
	query->set_from(from);
	query->set_to(to);
	const Dictionary hit = space->intersect_ray(query);
	if (hit.is_empty()) {
		return note_miss(work);
	}
	note_hit(work, hit.get(TW_NAME("collider"), Variant()), hit.get(TW_NAME("position"), Variant()));
}

static void pick_in_2d(const Work<TWMousePickAction> &work, Viewport *viewport) {
	PhysicsDirectSpaceState2D *space = space_in(viewport->get_world_2d());
	if (!space) {
		return;
	}
	const Vector2 point = as_vector2(pointer_in_2d(viewport));
	const Ref<PhysicsPointQueryParameters2D> &query = query_for(work, work.own().point);
	query->set_position(point);
	const Array hits = space->intersect_point(query);
	if (hits.is_empty()) {
		return note_miss(work);
	}
	// The hits are not sorted by what is drawn in front, so the loop keeps the foremost so far.
	// With C in front of A and A in front of B, the hits A, B, C give A, A, C. A first collider
	// that is no node gives way to any node.
	Variant topmost = Dictionary(hits[0]).get(TW_NAME("collider"), Variant());
	for (int64_t i = 1; i < hits.size(); i++) {
		const Variant collider = Dictionary(hits[i]).get(TW_NAME("collider"), Variant());
		Node *node = as_node(collider);
		Node *highest = as_node(topmost);
		if (node && (!highest || is_in_front_of(node, highest))) {
			topmost = collider;
		}
	}
	note_hit(work, topmost, point);
}

// Each press looks anew, also when it was so short that nothing is held any more.
static bool may_look(const Work<TWMousePickAction> &work) {
	const StringName &input = work->only_while_held;
	if (is_empty(input)) {
		return true;
	}
	const bool is_pressed = input_just_pressed(work.machine, input);
	// A press other than the remembered one clears the pick, so pressing twice on node 7 sends the
	// event twice, although the pointer never left it.
	if (const int64_t press = last_press(input); std::exchange(work.own().press, press) != press) {
		work.own().picked = 0;
	}
	return (is_pressed || is_press_now(work.machine, input) || input_held(input)) &&
			!has_hold_led_here(work.machine, input);
}

static void pick(Work<TWMousePickAction> &work) {
	Viewport *viewport = work.machine->get_viewport();
	if (!viewport || !may_look(work)) {
		return;
	}
	// A path to a Camera3D leads to the 3D pick even in a 2D game. Any other node, or none, warns
	// and falls through to the choice below.
	if (!work->camera_path.is_empty()) {
		Node *named = work.node(work->camera_path);
		if (const Camera3D *camera = Object::cast_to<Camera3D>(named)) {
			return pick_in_3d(work, viewport, camera);
		}
		TW_WARN(work, _warn_pick, named);
	}
	Node *target = work.target();
	if (is_2d_game(target ? target : work.machine)) {
		pick_in_2d(work, viewport);
	} else {
		pick_in_3d(work, viewport, viewport->get_camera_3d());
	}
}

static void start(Work<TWMousePickAction> &work) {
	work.machine->hear_player();
	// The press has to be noted before pick runs. Otherwise may_look would take it for a new one
	// and clear the pick that the next line brings back.
	work.own().press = last_press(work->only_while_held);
	work.own().picked = picked_until_now(work);
	pick(work);
}

TW_DESCRIBE(TWMousePickAction) {
	const auto casts_a_ray = [](const TWMousePickAction &action) { return !shown_on_2d(&action); };

	kind.does<pick>();
	// The first run of a visit goes through start, which restores the memory and then picks.
	kind.enter<Kind<self_type>::do_first<start>>();
	kind.exit<leave>();

	TW_SETTING(camera_path, "The camera to look through, in a 3D game. Empty uses the viewport's current camera.")
			.shown_when(casts_a_ray);
	TW_SETTING(distance, "How far to look, in metres, in a 3D game.").amount().shown_when(casts_a_ray);
	TW_SETTING(layers,
			"What can be picked, by layer. World is walls, ground and anything you add yourself. The ready-made player, enemies and pickups each have a layer of their own.")
			.hint(PROPERTY_HINT_LAYERS_3D_PHYSICS);
	TW_SETTING(store_node_in, "The variable the node under the cursor goes into.");
	TW_SETTING(store_point_in, "The variable the point under the cursor goes into.");
	TW_SETTING(hit_event,
			"Sent when something new comes under the cursor. The cursor resting on the same thing is not sent again, but moving off it and back sends it again.");
	TW_SETTING(only_while_held,
			"Only look while this is held, which can be a key, a mouse button, a gamepad input or an input action. Empty looks every update.");
}
