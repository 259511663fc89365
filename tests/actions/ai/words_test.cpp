// What the kinds of this folder read as, and what they say when they are set wrongly.

#include "stage.hpp"

using namespace godot;
using namespace test;

TEST("Each says in a line what it does") {
	// These paths lead to no node here, so the captions have to take the names A and B from the
	// paths themselves.
	const Array two = Array::make(NodePath("../A"), NodePath("../B"));
	// A row holds a kind, the settings that differ from its defaults, and its caption. Rows with
	// no settings therefore pin the defaults too, such as the band of 2 to 3.5: changing a default
	// changes a caption here. A name that is needed but empty reads as (pick one), and a group
	// variable wins over a group that is also set.
	expect_captions({
			{ "TWAlertAlliesAction", {}, "Tell the guards" },
			{ "TWChaseAction", {}, "Chase what it senses, stopping 1.5 short" },
			{ "TWChaseAction", { { "target_variable", "player" }, { "stop_within", 2 } },
					"Chase player, stopping 2 short" },
			{ "TWFleeAction", {}, "Run away until 15 clear" },
			{ "TWInteractionAction", { { "input_action", "" } },
					"Use the nearest usable in reach with (pick one), sending USED" },
			{ "TWInteractionAction", { { "usable_group", "" } }, "Pick what can be used" },
			{ "TWKeepApartAction", {}, "Keep 1.6 clear of the enemies" },
			{ "TWKeepDistanceAction", {}, "Keep 2 to 3.5 away" },
			{ "TWLookForTargetAction", {}, "Look for Player, Spotted when found" },
			{ "TWLookForTargetAction", { { "look_for", "" }, { "spotted_event", "" } }, "Look for something" },
			{ "TWMakeNoiseAction", {}, "Make a noise at Self that anyone within 15 hears, sending HEARD" },
			{ "TWMakeNoiseAction", { { "at", 1 }, { "only_group", "guards" }, { "heard_event", "" } },
					"Make a noise at a place that the guards within 15 hears, sending (pick one)" },
			{ "TWPatrolAction", {}, "No markers to patrol yet" },
			{ "TWPatrolAction", { { "route_group", "east" } }, "Patrol the east markers" },
			{ "TWPatrolAction", { { "route_group", "east" }, { "route_group_variable", "way" } },
					"Patrol the markers in [way]" },
			{ "TWPatrolAction", { { "points", two }, { "order", 1 } }, "Patrol A and B and back" },
			{ "TWPatrolAction", { { "points", Array::make(two[0], two[1], NodePath()) }, { "order", 2 } },
					"Patrol A, B and (pick one) once" },
			{ "TWSearchLastKnownAction", {}, "Search where it was last seen" },
			{ "TWStrafeAroundAction", {}, "Circle it at 2.5" },
			{ "TWStrafeAroundAction", { { "radius", 3 } }, "Circle it at 3 out" },
			{ "TWTakeCoverAction", {}, "Get behind the nearest cover" },
			{ "TWWanderAction", {}, "Wander within 8" },
	});
	// The reached event is given the name that a patrol of order 2 also sends at its end, so the
	// list must name it once and not twice. The second variable written is the progress variable's
	// name with _step added.
	const Ref<Resource> patrol = resource("TWPatrolAction", { { "order", 2 }, { "reached_event", "PatrolDone" } });
	CHECK_EQ(String(",").join(patrol->call("variables_written")), "patrol point,patrol point_step");
	CHECK_EQ(String(",").join(patrol->call("events_sent")), "PatrolDone");
}

TEST("Each says once what is wrong with it") {
	const char *body = "Node3D";
	// A row holds a kind, its settings and the words of its warning, then where needed the class
	// of the owner and the variables it starts with. Some texts break off at a comma, so a row
	// needn't hold the whole message. The rows come close to working on purpose: a variable that
	// holds 3 instead of a node, or a patrol whose progress of 7 lies past its two markers and
	// which still has to name marker 2.
	expect_warnings({
			{ "TWChaseAction", {}, "Chase on Machine: Owner has no Perception node to find anything with", body, {},
					false },
			// It is in the lane.
			{ "TWChaseAction", { { "target_variable", "prey" }, { "turn_to_face", false } },
					"Chase on Machine: there is no variable called prey,", body, {}, false },
			{ "TWFleeAction", { { "target_variable", "it" } }, "Flee on Machine: it holds an int, which is not a node",
					body, { { "it", 3 } } },
			{ "TWKeepDistanceAction", {}, "Keep Distance on Machine: Owner has no Perception", body },
			{ "TWStrafeAroundAction", {}, "Strafe Around on Machine: Owner has no Perception", body },
			{ "TWTakeCoverAction", {}, "Take Cover on Machine: Owner has no Perception", body },
			{ "TWAlertAlliesAction", { { "target_variable", "it" } }, "Alert Allies on Machine: there is no variable",
					body },
			{ "TWLookForTargetAction", {}, "Look For Target on Machine has no Perception node under the character." },
			{ "TWSearchLastKnownAction", {}, "Search Last Known on Machine has no Perception node" },
			{ "TWPatrolAction", { { "route_group", "nobody" } }, "Patrol on Machine has no round to walk.", body },
			{ "TWPatrolAction", { { "points", Array::make(NodePath(".."), NodePath("Gone")) } },
					"Patrol on Machine: marker 2 of its round is missing", body, { { "patrol point", 7 } } },
			{ "TWWanderAction", { { "home_path", "Gone" } }, "Wander on Machine: the node named in Home was not found,",
					body, {}, false },
			{ "TWWanderAction", { { "body_path", "Gone" } }, "Wander on Machine: there is no body to wander around," },
			{ "TWMakeNoiseAction", {}, "Make Noise on Machine: there is no node in the world" },
			{ "TWMakeNoiseAction", { { "max_distance", -1 } }, "Make Noise on Machine: Max Distance is -1,", body },
			{ "TWInteractionAction", {},
					"Interaction on Machine needs a 2D or 3D character to reach from, and Owner is neither.", "Node",
					{}, false },
			{ "TWInteractionAction", { { "usable_group", "" } }, "Interaction on Machine: nothing is picked", body, {},
					false },
			{ "TWInteractionAction", { { "prompt_path", ".." } }, "Interaction on Machine: there is no Label at Prompt",
					body, {}, false },
	});
}
