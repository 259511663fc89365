/*
 * Tells whether something is within reach of the node the machine works on. With a path, that one
 * node is measured; without one, the group is searched for its nearest member in play. Both ways
 * end in `found`, which is the answer and also what gets stored.
 */
#include "distance.hpp"

#include "toolbox/motion/walking.hpp"
#include "toolbox/nodes/groups.hpp"

using namespace godot;

enum { NO_PLACE };

String TWDistanceCondition::summary_default() const {
	return vformat("%s within %s", name_in_line(to_node_path, group), number(distance));
}

void TWDistanceCondition::_warn_distance(TWMachineBase *m, int32_t which, Node *origin) const {
	if (origin) {
		report_warning(
				"Distance on {machine}: {origin} is a {class}, which has no place in the world, so nothing is ever near it. Put the Machine on a 2D or 3D node.",
				m, { { "origin", origin }, { "class", origin->get_class() } });
	}
}

static Node *nearest_in_group(const Question<TWDistanceCondition> &question, const Node *origin, const Place &here) {
	Node *nearest = nullptr;
	// Starting at the reach lets one pass both limit and search. With a reach of 5 and members at
	// 7, 4 and 3, the first is skipped, the second taken, and the third replaces it.
	real_t nearest_yet = real_t(question->distance);
	each_in_group(question.machine->tree_around(origin), question->group, [&](Node *member) {
		const real_t distance = measured(here, Place::of(member), question->ignore_height);
		// The origin may be in the group itself, and at no distance from itself it would win. A
		// member exactly at the limit counts, and of two equally near the later one is kept.
		if (member != origin && distance <= nearest_yet && is_in_play(member)) {
			nearest = member;
			nearest_yet = distance;
		}
	});
	return nearest;
}

static bool is_near(Question<TWDistanceCondition> &question) {
	Node *origin = question.target();
	const Place here = Place::of(origin);
	if (here.kind == Place::NOWHERE) {
		// No origin is a quiet no. One that exists but has no place, such as a plain Node, is
		// warned about.
		return origin && TW_REFUSE(question, _warn_distance, NO_PLACE, origin);
	}
	Node *found = nullptr;
	if (question->to_node_path.is_empty()) {
		found = nearest_in_group(question, origin, here);
	} else {
		Node *node = question.node(question->to_node_path);
		// One that was taken out of the scene, as a pool keeps them, is nowhere.
		const Place there = node && node->is_inside_tree() ? Place::of(node) : Place();
		// The setting is brought to the precision of the measurement. Where real_t is a float, 0.1
		// is slightly more than the double 0.1, and a node right at the limit would miss it.
		const bool is_in_reach = measured(here, there, question->ignore_height) <= real_t(question->distance);
		found = is_in_reach ? node : nullptr;
	}
	if (found) {
		question.store(question->store_in, found);
	}
	return found;
}

TW_DESCRIBE(TWDistanceCondition) {
	kind.check<is_near>();

	TW_SETTING(to_node_path, "Node to measure to. Empty uses the nearest member of the group below.");
	TW_SETTING(group,
			"What to measure to when no node is given. It measures to the nearest of what is picked here, such as the player.");
	TW_SETTING(distance, "How close counts, in metres in a 3D game or pixels in a 2D one.").metres();
	TW_SETTING(ignore_height,
			"Measure along the ground in a 3D game, so a floor above does not count as far away. A 2D game ignores this.");
	TW_SETTING(store_in,
			"Store the node found in this variable. When none is found it keeps the last one, so the last one near is still known. Empty stores nothing.");
}
