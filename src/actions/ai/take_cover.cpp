/*
 * On entry this goes through the cover group for the nearest marker that is within range, out of
 * the danger's sight and possible to reach, and remembers it. Each update then steers the
 * character to that marker and reports the moment it gets there. Steering carries on after that,
 * so a character pushed away comes back and reports again. If the way falls short before it has
 * ever arrived, reachability is tested anew and another marker may be chosen. With no marker at
 * all, the no-cover event is sent and the action finishes.
 */
#include "dealt_with.hpp"
#include "toolbox/motion/guidance.hpp"
#include "toolbox/nodes/groups.hpp"

using namespace godot;

class TWTakeCoverAction : public DealingAction {
	TW_KIND(TWTakeCoverAction, TWMachineAction,
			"Get behind something. It looks at the places you have marked as cover, picks the best one (near enough to reach, and with the thing it is hiding from actually out of sight from there) and goes to it. Marking cover takes no new node. Put any node where you want cover to be (an empty Node3D or Node2D beside a crate or a wall), keep them under one node, and pick them in Cover Group.")

	TWTakeCoverAction() : DealingAction(4.0) {}

	StringName cover_group = "cover";
	double within = 25.0;
	bool must_be_out_of_sight = true;
	int64_t blocked_by = 1;
	double eye_height = 1.6;
	double arrive_within = 0.8;
	StringName store_cover_in;
	StringName in_cover_event = "InCover";
	StringName no_cover_event = "NoCover";

	struct Memory {
		HeldNode spot;
		// What the step before found. go_to_cover() compares it with the present step to tell
		// arriving from merely staying.
		bool is_in_cover = false;
	};

	String summary_default() const override { return vformat("Get behind the nearest %s", cover_group); }

	// The danger can't see the spot, nor could it if the hider weren't in the way.
	TW_BOUND(bool, _hidden_at, Node *spot, Node *danger, Node *hider) const;
};

// Its own, and those of its children.
static TypedArray<RID> collision_rids_of(Node *hider) {
	TypedArray<RID> rids;
	const auto add = [&](Node *node) {
		with_2d_or_3d<CollisionObject2D, CollisionObject3D>(
				node, [&](auto &object) { rids.push_back(object.get_rid()); });
	};
	add(hider);
	// Only direct children are visited, so collision objects deeper down are not in the list. A
	// null hider has no children to go through.
	for (int32_t i = 0; hider && i < hider->get_child_count(); i++) {
		add(hider->get_child(i));
	}
	return rids;
}

bool TWTakeCoverAction::_hidden_at(Node *spot, Node *danger, Node *hider) const {
	// With either of them out of the world there is no line to test, and the spot counts as
	// hidden.
	if (!is_in_the_world(spot) || !is_in_the_world(danger)) {
		return true;
	}
	bool is_seen = false;
	with_2d_or_3d<Node2D, Node3D>(spot, [&](const auto &place) {
		// In 3D both ends of the line are lifted by the same amount: with the default and both
		// nodes at a height of 0, it runs at 1.6. Otherwise it would run along the ground, where a
		// low step could pass for cover. In 2D nothing is added.
		const auto raised = as_vector_of(place, is_2d(spot) ? Vector3() : Vector3(0, real_t(eye_height), 0));
		const Variant from = place.get_global_position() + raised;
		const Variant to = as_vector_of(place, position_of(danger)) + raised;
		is_seen = addon::senses
						  .call(TW_NAME("line_is_clear"), spot, from, to, danger, blocked_by, collision_rids_of(hider))
						  .booleanize();
	});
	return !is_seen;
}

// [action, spot, danger, hider]
static Variant take_cover_hidden_at(const Array &arguments) {
	// With fewer than four arguments there is no action, and the answer is that the spot is
	// hidden. The other three are only read after this test, so their indexes exist by then.
	Object *action = arguments.size() >= 4 ? object_in(arguments[0]) : nullptr;
	const auto node = [&](int64_t at) { return as_node(arguments[at]); };
	return !action || as_kind<TWTakeCoverAction>(action)->_hidden_at(node(1), node(2), node(3));
}
static const NativeHelperEntry hidden_at_entry("take_cover_hidden_at", &take_cover_hidden_at);

// Only an agent can tell that there is no way. Beside a wall there is no ground to walk on, so the nearest has to do.
static bool can_get_to(const Work<TWTakeCoverAction> &work, Node *body, const Node *spot) {
	// A map that can't answer yet rules nothing out. The marker passes for now, and go_to_cover()
	// asks again if the way turns out to end short.
	Node *agent = nav_agent_of(body);
	const RID map = agent ? RID(agent->call(TW_NAME("get_navigation_map"))) : RID();
	if (state_of_map(map, is_2d(body), work.remembered<Underway>().map) != MapState::ANSWERS) {
		return true;
	}
	// How much counts as no distance at all: one unit in 2D, where units are pixels, and a tenth
	// of a metre in 3D.
	const double next_to_nothing = is_2d(body) ? 1 : 0.1;
	const std::optional<EndOfWay> end = end_of_way(agent, position_of(spot));
	// Passes when no end could be worked out, when the way ends close enough to the marker, or
	// when it ends at the walkable ground nearest to it. With an arrive_within of 0.8, a way that
	// ends 1.5 from a marker inside a wall still passes if that end is 0.05 from the nearest
	// ground.
	return !end || end->from_place <= work->arrive_within || end->from_nearest_ground <= next_to_nothing;
}

// The nearest that will do. Sights and ways are dear, so they are only tried for one that would be the best so far.
static Node *find_cover(const Work<TWTakeCoverAction> &work, Node *body) {
	SceneTree *tree = work.tree();
	if (!body || !body->is_inside_tree() || !tree || is_empty(work->cover_group)) {
		return nullptr;
	}
	const Variant danger = dealt_with(work, body);
	Node *best = nullptr;
	double best_distance = Math::INF;
	each_in_play(tree, work->cover_group, [&](Node *spot) {
		const double distance = distance_between(body, spot);
		// The cheap comparisons stand first, and the short circuit spares the rest. With within at
		// 25 a marker 30 away is dropped, while 0 lets every distance through. Of two markers
		// equally far away the first one found stays, because the test is strictly less.
		if (distance < best_distance && !(work->within > 0 && distance > work->within) &&
				(!work->must_be_out_of_sight || work->_hidden_at(spot, as_node(danger), body)) &&
				can_get_to(work, body, spot)) {
			best = spot;
			best_distance = distance;
		}
	});
	return best;
}

// Runs on entry and again from go_to_cover() when the way is closed, so the choice can change in
// the middle of a walk.
static void start(Work<TWTakeCoverAction> &work) {
	Node *spot = find_cover(work, work.node(work->body_path));
	const Variant chosen = spot ? Variant(spot) : Variant();
	work.own().spot = HeldNode(spot);
	// The variable is written before the event goes out, so whoever reacts to the event finds the
	// new value. It is written without a marker too, as nil, and an older choice doesn't linger.
	if (work.store(work->store_cover_in, chosen) && !spot) {
		work.send(work->no_cover_event);
		work.finish();
	}
}

// It goes on after it has finished: whoever is pushed out of cover walks back.
static void go_to_cover(Work<TWTakeCoverAction> &work, double delta) {
	Node *body = work.node(work->body_path);
	Node *spot = work.own().spot.get();
	// The marker may be freed or taken out of the tree at any time during the walk, so it is
	// looked up anew each step.
	if (!body || !spot || !spot->is_inside_tree()) {
		return work.finish();
	}
	// A reference, because the exchange further down has to write to the memory itself.
	bool &is_in_cover = work.own().is_in_cover;
	const Walker walker(work, body, delta);
	const Vector3 place = Place::of(spot).at;
	const Walk walk = walker.steer_to(place, speed_of(work), walker.out_of_reach_by(place, work->arrive_within, spot));
	// Only before the first arrival. Somebody already in cover keeps the marker, even if the way
	// back now ends a little short.
	if (walk == Walk::ENDS_SHORT && !is_in_cover && !can_get_to(work, body, spot)) {
		// The way was closed, or the ground not yet there to tell.
		return start(work);
	}
	// Ending short counts as being there, since a marker set close to a wall may lie off the
	// walkable ground and can't be reached exactly.
	const bool is_there = walk == Walk::IS_THERE || walk == Walk::ENDS_SHORT;
	// The exchange stores the new answer and hands back the old one, so the event goes out only on
	// the change from away to there. Steps of away, there, there, away, there send it at the
	// second and the fifth.
	if (!std::exchange(is_in_cover, is_there) && is_there) {
		work.send(work->in_cover_event, spot);
		work.finish();
	}
}

TW_DESCRIBE(TWTakeCoverAction) {
	kind.enter<start>();
	kind.update<go_to_cover>();

	TW_SETTING(body_path, "The character taking cover. Leave empty for Self, the node this Machine works on.");
	declare_target(kind, "Hide from whatever is in this variable instead of what the Perception node found.");
	TW_SETTING(cover_group,
			"The places it can hide behind. Pick them in the scene, such as Everything under CoverPoints.");
	TW_SETTING(within, "Only consider cover this close. Zero considers all of it, however far.").metres();
	TW_SETTING(must_be_out_of_sight,
			"Only count a place as cover when the thing it is hiding from really cannot see it from there. Turn it off to use the markers as they are. That is quicker, and you decide by hand what counts.");
	TW_SETTING(blocked_by,
			"Which layers count as something to hide behind. World is walls, ground and anything you add yourself.")
			.hint(PROPERTY_HINT_LAYERS_3D_PHYSICS);
	TW_SETTING(eye_height, "How far above the ground to check from, so cover is judged at eye level. 3D only.")
			.metres()
			.only_in_3d();
	declare_speed(kind, "How fast it moves to cover.");
	TW_SETTING(arrive_within, "How close to the marker counts as being there.").metres();
	TW_SETTING(store_cover_in, "Store the marker it chose, so the rest of the template can use it.");
	TW_SETTING(in_cover_event, "Event sent once it is behind cover.");
	TW_SETTING(no_cover_event,
			"Event sent when there is nowhere to hide, so the template does not leave it standing in the open.");
	declare_turning_and_falling(kind, "Turn it to face the way it is going.");
}
