// What several of our kinds change on one node.

#include "stage.hpp"

using namespace godot;
using namespace test;

namespace {

// It begins with one action and ends with another, or as its state is left.
struct Change {
	// Names the pair in a failed check, as in "carried and off".
	const char *name;
	const char *kind;
	Properties begins;
	// Left empty by the two crouching changes, which are undone by freeing their machine alone.
	Properties ends = {};
};

// Puts all that the changes may touch into one line of text, so a single comparison covers it. The
// parent's name is included because a change may move the node, and the shape has to stay the
// first child.
String how(const Node *node) {
	String told = node->get_parent()->get_name();
	for (const char *property : { "collision_layer", "collision_mask", "disable_mode", "freeze", "process_mode",
				 "visible", "scale", "rotation" }) {
		told += vformat(" %s", node->get(property));
	}
	const Node *shape = node->get_child(0);
	return told + vformat(" %s %s", shape->get_indexed(NodePath("shape:size")), shape->get("position"));
}

} // namespace

TEST("Whatever two of these do to one node, in any order, it ends as it was") {
	// The paths start from a machine placed under the world.
	const NodePath thing("../Home/Thing"), home("../Home");
	const Change changes[] = {
		{ "carried", "TWCarryAction", { { "node_path", thing }, { "carried_by_path", NodePath("../Hand") } },
				{ { "node_path", thing }, { "change", 1 } } },
		{ "off", "TWEnableNodeAction", { { "node_path", thing } }, { { "node_path", thing }, { "what", 1 } } },
		{ "home off", "TWEnableNodeAction", { { "node_path", home } }, { { "node_path", home }, { "what", 1 } } },
		{ "crouching", "TWCrouchAction", { { "body_path", thing }, { "crouched_height", 20.0 } } },
		{ "crawling", "TWCrouchAction", { { "body_path", thing }, { "crouched_height", 10.0 } } },
		{ "frozen", "TWFreezeAction", { { "node_path", thing } }, { { "node_path", thing }, { "change", 1 } } },
		{ "on a layer", "TWSetCollisionAction", { { "node_path", thing }, { "change", 2 }, { "layers", 4 } },
				{ { "node_path", thing }, { "change", 3 }, { "layers", 4 } } },
		{ "hidden", "TWSetVisibleAction", { { "node_path", thing }, { "what", 1 } },
				{ { "node_path", thing }, { "what", 0 } } },
		{ "running on", "TWSetProcessModeAction", { { "node_path", thing } },
				{ { "node_path", thing }, { "process_mode", 0 } } },
	};
	// Nine changes in ordered pairs, ended in two orders, make 144 runs.
	for (const Change &one : changes) {
		for (const Change &other : changes) {
			// Nested means the later change ends first. Otherwise the earlier one ends while the
			// other still holds, and must not put back values the other relies on.
			for (const bool is_nested : { true, false }) {
				if (&one == &other) {
					continue;
				}
				Node *world = stage();
				Node *body = under(under(world, "Node", "Home"), "RigidBody2D", "Thing", { { "gravity_scale", 0.0 } });
				under(world, "Node2D", "Hand", { { "position", Vector2(100, 0) } });
				// The shape is new for each run, so a size left over from one pair can't reach the
				// next.
				under(body, "CollisionShape2D", "Shape",
						{ { "shape", resource("RectangleShape2D", { { "size", Vector2(10, 40) } }) } });
				const String before = how(body);
				Node *first = doing(one.kind, one.begins, {}, world);
				play(2);
				Node *second = doing(other.kind, other.begins, {}, world);
				play(2);
				// Without this, two actions that did nothing would pass as well restored.
				CHECK(how(body) != before);
				const auto end = [&](const Change &change, Node *machine) {
					// Leaving the state comes first, and the ending action then runs from a
					// machine of its own.
					memdelete(machine);
					if (change.ends.size() > 0) {
						once(world, change.kind, change.ends);
					}
					play(2);
				};
				is_nested ? end(other, second) : end(one, first);
				is_nested ? end(one, first) : end(other, second);
				check_equal(how(body), before, vformat("%s and %s", one.name, other.name).utf8().get_data(), __FILE__,
						__LINE__);
				memdelete(world);
			}
		}
	}
}
