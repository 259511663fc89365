/*
 * Answers whether a navigation agent could get to a place, or whether its present walk is over.
 * is_reachable finds the agent first, and the arrival question branches off there, before a place
 * is needed. For the other question it settles the place, makes sure the map can answer, and
 * compares where the way ends with where it should. Missing pieces are refused with a cause, while
 * a map that is not ready yet gives cannot_tell_yet.
 */
#include "kind/kind.hpp"
#include "toolbox/motion/body.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/motion/guidance.hpp"
#include "toolbox/motion/walking.hpp"

#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>

using namespace godot;

enum { NO_AGENT, NO_NODE, NO_PLACE };

class TWNavigationReachableCondition : public TWMachineCondition {
	TW_KIND(TWNavigationReachableCondition, TWMachineCondition,
			"Can it actually get there? True when a path across the navigation mesh exists to the place or the node asked about. Tick Invert for \"there is no way through\". A machine can then give up and do something else, and not walk into a wall for ever.")

	NodePath agent_path;
	Variant to = Vector3();
	StringName to_variable;
	NodePath to_node_path;
	StringName to_node_variable;
	bool it_has_arrived = false;

	String summary_default() const override { return it_has_arrived ? "It has arrived" : "There is a way there"; }

	TW_WARNING(_warn_navigation_reachable, TWMachineBase *m, int32_t which) {
		static constexpr Warning warnings[] = {
			"Navigation Reachable on {machine}: there is no NavigationAgent2D or NavigationAgent3D to ask, so the answer is no. Add one under {target}, or pick one under Agent.",
			"Navigation Reachable on {machine}: {setting} holds no node to ask about (it may have been removed), so the answer is no.",
			"Navigation Reachable on {machine} has nowhere to ask about. Fill in To, or point To Node at something.",
		};
		// The warning can be asked for with no machine, and then the text says Self.
		const Node *target = m ? worked_on_by(m) : nullptr;
		report_warning(warnings, which, m,
				{ { "target", target ? Variant(target) : Variant("Self") },
						{ "setting",
								to_node_variable.is_empty() ? String("To Node")
															: vformat("To Node Variable %s", to_node_variable) } });
	}
};

// Used both to choose where the place comes from and to tell NO_NODE from NO_PLACE, so the warning
// fits the source that was tried.
static bool asks_about_a_node(const Question<TWNavigationReachableCondition> &question) {
	return !question->to_node_variable.is_empty() || !question->to_node_path.is_empty();
}

// Nil when there is none.
static Variant place_asked_about(const Question<TWNavigationReachableCondition> &question) {
	if (asks_about_a_node(question)) {
		// When a node is asked about and is gone or outside the tree, the result is Nil. The
		// coordinates in To are not tried, so a removed target can't turn into a walk to some
		// other spot.
		const Node *node = question.node(question->to_node_path, question->to_node_variable);
		return node && node->is_inside_tree() ? position_of(node) : Variant();
	}
	if (!question->to_variable.is_empty()) {
		// A place from a variable skips the zero test below, which is there only to notice that To
		// was never filled in.
		return question.variable(question->to_variable, question->to);
	}
	// The vector form lets one test serve 2D and 3D: (0, 0) becomes Nil, while (0, 5) is handed on
	// unchanged.
	return as_vector3(question->to).is_zero_approx() ? Variant() : question->to;
}

static bool has_arrived(Node *agent) {
	if (agent->call(TW_NAME("is_navigation_finished")).booleanize()) {
		return true;
	}
	const Node *body = agent->get_parent();
	if (!body) {
		return false;
	}
	// The agent may not have called the walk finished, so the distance left is measured as well.
	// With a desired distance of 4 and 3 left to go, it has arrived. Properties are read by name
	// because the 2D and 3D agents share no class that has them.
	const Vector3 goal = as_vector3(agent->get(TW_NAME("target_position")));
	return way_to_walk(Place::of(body), goal, is_side_on(body)).length() <=
			double(agent->get(TW_NAME("target_desired_distance")));
}

static bool is_reachable(Question<TWNavigationReachableCondition> &question) {
	Node *agent = question.node(question->agent_path);
	// Only an empty path leads to a search for an agent. A picked node is taken as it is, and one
	// that is no agent ends as NO_AGENT.
	if (question->agent_path.is_empty()) {
		agent = nav_agent_of(agent);
	}
	const NavigationAgent2D *in_2d = Object::cast_to<NavigationAgent2D>(agent);
	const NavigationAgent3D *in_3d = Object::cast_to<NavigationAgent3D>(agent);
	const bool has_agent = in_2d || in_3d;
	// This has to come before the place is worked out, so that an arrival check needs neither To
	// nor To Node.
	if (has_agent && question->it_has_arrived) {
		return has_arrived(agent);
	}
	const Variant place = has_agent ? place_asked_about(question) : Variant();
	if (holds_nothing(place)) {
		const int32_t cause = !has_agent ? NO_AGENT : asks_about_a_node(question) ? NO_NODE : NO_PLACE;
		return TW_REFUSE(question, _warn_navigation_reachable, cause);
	}
	// One of the two casts has succeeded by now, because without an agent the place was Nil and
	// the refusal above has returned.
	const RID map = in_2d ? in_2d->get_navigation_map() : in_3d->get_navigation_map();
	const MapState state = state_of_map(map, in_2d, question.remembered<KnownMap>());
	if (state != MapState::ANSWERS) {
		return state == MapState::NOT_YET ? question->cannot_tell_yet() : false;
	}
	// A way that ends closer than this always counts.
	const double next_to_nothing = in_2d ? 1 : 0.1;
	// With no end there is no way at all. Otherwise the larger distance is the limit: a 3D agent
	// with 0.05 set is allowed 0.1, and one with 2 set accepts a way ending 1.5 short.
	const std::optional<EndOfWay> end = end_of_way(agent, place);
	return end && end->from_place <= MAX(double(agent->get(TW_NAME("target_desired_distance"))), next_to_nothing);
}

TW_DESCRIBE(TWNavigationReachableCondition) {
	kind.script("navmesh_reachable");
	kind.check<is_reachable>();

	TW_SETTING(agent_path, "The navigation agent to ask. Leave empty to look for one under Self.");
	TW_SETTING(to,
			"Where to ask about. Two numbers in a 2D game, three in a 3D one. Left at (0, 0, 0) it counts as no place picked. For the very middle of the level, put a Marker there and pick it below.")
			.declared(Variant::VECTOR3);
	TW_SETTING(to_variable, "Read the place from this variable instead.");
	TW_SETTING(to_node_path, "Ask about where this node is. It wins over the place above.");
	TW_SETTING(to_node_variable, "Ask about the node held in this variable instead.");
	TW_SETTING(it_has_arrived,
			"Answer whether it has arrived, not whether it could. Use it to leave a state when the walk is done.");
}
