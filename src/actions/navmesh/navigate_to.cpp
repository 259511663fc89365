/*
 * Walks a body toward a place or a node along a navigation agent's path, one step at each update
 * of the state. start aims the agent on entry, then walk works out the goal afresh each time, asks
 * the agent for the next point and moves the body through a Walker. Both share the map kept in
 * Underway, while Memory decides when the no-path event is due. Asking the agent and sending
 * events can run other code, so walk makes sure that the state, the body and the agent are still
 * there before it goes on.
 */
#include "toolbox/motion/gait.hpp"
#include "toolbox/motion/guidance.hpp"

using namespace godot;

// Each value is the position of its message in _warn's table, so both have to keep the same order.
enum { NO_BODY, WRONG_AGENT, NO_AGENT, NO_GOAL };

class TWNavigateToAction : public WalkingAction {
	TW_KIND(TWNavigateToAction, TWMachineAction,
			"Walk a character to a place or a node, finding its way round walls on the navigation mesh. The character needs a NavigationAgent2D or NavigationAgent3D under it, and the level a navigation region. Where there is no way, it goes as near as it can.")

	TWNavigateToAction() : WalkingAction(4) {}

	NodePath agent_path;
	Variant to = Vector3();
	StringName to_variable;
	NodePath to_node_path;
	StringName to_node_variable;
	bool finish_on_arrival = true;
	StringName arrived_event;
	StringName no_path_event;

	struct Memory {
		double seconds_unreachable = 0;
		bool has_told_of_no_path = false;
	};

	String summary_default() const override {
		return vformat("Find a way to %s",
				name_or(to_node_variable, to_node_path.is_empty() ? said(to) : name_in_line(to_node_path, "")));
	}
	// walk calls finish only with Finish On Arrival ticked. Without it the state needs another way
	// out, which this text suggests.
	String holds_its_state_default() const override {
		return finish_on_arrival ? "" : "Tick Finish On Arrival, move on with an event sent after a Delay";
	}

	void _warn(TWMachineBase *m, int32_t index, int32_t which, Node *body) const {
		static constexpr Warning warnings[] = {
			"Navigate To on {machine}: there is no body at Body to walk. Pick one, or leave it empty for Self.",
			"Navigate To on {machine}: Agent does not point at a NavigationAgent2D or NavigationAgent3D, so it cannot find a way. Pick the agent, or leave Agent empty to use the one under {body}.",
			"Navigate To on {machine}: {body} has no NavigationAgent2D or NavigationAgent3D under it to find the way, so it does not move. Add one under it, or pick one under Agent.",
			"Navigate To on {machine}: {setting} holds no node to go to (it may have been removed), so it stands still.",
		};
		report_warning(warnings, which, m, index,
				{ { "body", body },
						{ "setting",
								to_node_variable.is_empty() ? String("To Node")
															: vformat("To Node Variable %s", to_node_variable) } });
	}
};

// A script's node may stand for an agent by having its methods.
static Node *agent_for(const Work<TWNavigateToAction> &work, const Node *body) {
	if (work->agent_path.is_empty()) {
		return nav_agent_of(body);
	}
	Node *agent = work.node(work->agent_path);
	// A path that leads to something else gives null and does not fall back to the agent under the
	// body. walk tells the two failures apart by whether the path is empty.
	return agent && agent->has_method(TW_NAME("get_next_path_position")) ? agent : nullptr;
}

static bool goes_to_a_node(const Work<TWNavigateToAction> &work) {
	// Goes by which settings are filled in, not by what they hold. A variable whose node is gone
	// still means a node, so the body stops and does not set off for the place in `to`.
	return !is_empty(work->to_node_variable) || !work->to_node_path.is_empty();
}

static Node *goal_node(const Work<TWNavigateToAction> &work) {
	return goes_to_a_node(work) ? work.node(work->to_node_path, work->to_node_variable) : nullptr;
}

// Nil for a node that isn't there, or isn't in the scene.
static Variant goal_for(const Work<TWNavigateToAction> &work, const Node *body) {
	if (goes_to_a_node(work)) {
		const Node *node = goal_node(work);
		return node && node->is_inside_tree() ? position_of(node) : Variant();
	}
	return place_in_world_of(body, work.value(work->to, work->to_variable));
}

static bool is_a_place(const Variant &goal) {
	// Infinite or NaN numbers are no place either, and must not reach the agent. walk treats the
	// two differently: with nothing it warns and stands still, with such numbers it goes on with
	// an empty Guidance.
	return !holds_nothing(goal) && as_vector3(goal).is_finite();
}

// True once in a visit to the state. A goal may be out of reach for a moment, as a node is that jumps, but a walk that
// has ended short of it is not to pass for a success.
static bool is_time_to_tell(TWNavigateToAction::Memory &own, const Guidance &way, bool has_fallen_short, double delta) {
	// Until the map is ready, a goal that seems out of reach means nothing, so no time is counted.
	if (own.has_told_of_no_path || way.ground == MapState::NOT_YET) {
		return false;
	}
	constexpr double patience = 0.25;
	// One update in which the goal can be reached sets the count back to zero. With a delta of 0.1
	// it goes 0.1, 0.2, 0.3, and the third update in a row tells. A walk that has already ended
	// short does not wait.
	own.seconds_unreachable = way.is_reachable ? 0 : own.seconds_unreachable + delta;
	own.has_told_of_no_path = !way.is_reachable && (has_fallen_short || own.seconds_unreachable >= patience);
	return own.has_told_of_no_path;
}

static void say_it_is_no_character(Node *body) {
	// The mark sits on the body and not in Memory, so the warning is not repeated at each update
	// or when the state is entered again.
	if (!body->has_meta(TW_NAME("tarnwick_moved_by_position"))) {
		body->set_meta(TW_NAME("tarnwick_moved_by_position"), true);
		UtilityFunctions::push_warning(vformat(
				"%s is not a character body, so it is moved straight to where it is going and will not slide round walls or fall.",
				body->get_name()));
	}
}

static void start(Work<TWNavigateToAction> &work) {
	const Node *body = work.node(work->body_path);
	Node *agent = body ? agent_for(work, body) : nullptr;
	const Variant goal = agent ? goal_for(work, body) : Variant();
	// A missing body, agent or goal is passed over in silence here, since walk makes the same
	// checks and does the telling.
	if (is_a_place(goal)) {
		aim_agent(agent, goal, is_2d(body), work.remembered<Underway>().map, true);
	}
}

static void walk(Work<TWNavigateToAction> &work, double delta) {
	Node *body = work.node(work->body_path);
	Node *agent = body ? agent_for(work, body) : nullptr;
	if (!agent) {
		// The body is tested first, because without one the agent is null as well and would get
		// the blame.
		return TW_GIVE_UP(work, _warn, !body ? NO_BODY : work->agent_path.is_empty() ? NO_AGENT : WRONG_AGENT, body);
	}
	const Variant goal = goal_for(work, body);
	// This does not give up. The goal is looked for again at the next update, so the walk goes on
	// once the node is back.
	if (holds_nothing(goal)) {
		Walker(work, body, delta).stand_still();
		return TW_WARN(work, _warn, NO_GOAL, body);
	}

	auto &own = work.own();
	const HeldNode held(body);
	const HeldNode held_agent(agent);
	// Needed after each call that can run other code: asking the agent for its way, and each event
	// after which the body is still used.
	const auto can_go_on = [&] { return work.still_here() && held.get() && held_agent.get(); };
	const Guidance way =
			is_a_place(goal) ? ask_the_way(agent, goal, is_2d(body), work.remembered<Underway>().map) : Guidance();
	if (!can_go_on()) {
		return;
	}
	const Walker walker(work, body, delta);
	if (way.ground == MapState::ANSWERS && !walker.is_character()) {
		say_it_is_no_character(body);
	}
	const double speed = speed_of(work);
	const double out_of_reach_by = walker.out_of_reach_by(goal, way.near_enough, goal_node(work));
	const bool is_near = out_of_reach_by <= 0;
	// The agent's word that its path has ended is not enough while the goal can be reached and
	// there is still a next point. Then the body keeps walking.
	const bool has_ended = way.has_ended && (!way.is_reachable || holds_nothing(way.next));
	const bool has_fallen_short = has_ended && !way.is_reachable && !is_near;
	// is_time_to_tell has to be asked first and at every update, as it also keeps the count of
	// seconds. The event is sent only when it says so, and a send that fails or frees a node ends
	// this update.
	if (is_time_to_tell(own, way, has_fallen_short, delta) && !(work.send(work->no_path_event) && can_go_on())) {
		return;
	}

	// Ending short counts as arriving. Such a walk sends No Path Event and then Arrived Event, and
	// finishes if it is set to.
	const bool has_arrived = is_near || has_ended;
	// Zero stands in for the distance when the walk ended short, so that counts as having come
	// too.
	const bool has_just_arrived = walker.has_just_come(has_arrived ? 0 : out_of_reach_by, speed);
	if (has_arrived || holds_nothing(way.next)) {
		walker.stand_still();
	} else {
		walker.walk_toward(walker.clear_of_edges(agent, way.next, speed), speed, walker.distance_to(goal));
	}
	// On the update it arrives, the event has to go through before the action may finish. If it
	// had arrived before, no event is sent again.
	if (has_arrived && (!has_just_arrived || work.send(work->arrived_event)) && work->finish_on_arrival) {
		work.finish();
	}
}

TW_DESCRIBE(TWNavigateToAction) {
	kind.script("navmesh_move");
	kind.key("navigate_to");
	kind.enter<start>();
	kind.update<walk>();

	TW_SETTING(body_path, "The body that walks. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(agent_path, "The navigation agent that finds the way. Leave empty for the one under the body.");
	TW_SETTING(to, "The place to go to, with two numbers in a 2D game and three in a 3D one.").vector();
	TW_SETTING(to_variable, "Read the place from this variable instead.");
	TW_SETTING(to_node_path, "Go to this node, wherever it moves. It wins over the place above.");
	TW_SETTING(to_node_variable, "Go to the node held in this variable instead.");
	TW_SETTING(speed, "How far it walks in a second, in metres in 3D or pixels in 2D.").metres();
	TW_SETTING(speed_variable, "Read the speed from this variable instead.");
	TW_SETTING(turn_to_face, "Turn it to face the way it walks.");
	TW_SETTING(turn_speed, "How quickly it turns. Higher is snappier.").range("0,30,0.1,or_greater,hide_slider");
	TW_SETTING(falls, "Gravity pulls on it while it walks. Untick it for a 2D game seen from above.");
	TW_SETTING(finish_on_arrival,
			"Finish when it gets there. Off keeps it there, and it walks back when it is pushed away.");
	TW_SETTING(arrived_event, "Event sent when it gets there, or as near as it can.");
	TW_SETTING(no_path_event, "Event sent when the goal cannot be reached, once each time the state is entered.");

	TW_METHOD(_warn, "m", "index", "which", "body", DEFVAL(Variant()));
}
