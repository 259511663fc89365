/*
 * Looks up one node by name or pattern when its state is entered, puts it in a variable and sends
 * one of two events. The name is trimmed in find, which leaves the looking to search and then
 * stores and sends whatever came back. The variable is written before the event goes out, so
 * whoever hears the event can already read the node.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/find_node.hpp"

using namespace godot;

class TWFindChildAction : public ActionWithoutUpdates {
	TW_KIND(TWFindChildAction, TWMachineAction,
			"Find a node by its name and put it in a variable, so other actions can work on it. It might be the player, the exit door or a boss that was spawned. A name with a * in it matches many, such as Enemy*, and the first found is taken.")

	TW_ENUM(Where, THE_WHOLE_SCENE, UNDER_SELF)

	String node_name;
	Where where = THE_WHOLE_SCENE;
	StringName store_in;
	StringName found_event;
	StringName not_found_event;

	String summary_default() const override {
		return vformat(
				"%s = the node called %s", store_in, node_name.strip_edges().is_empty() ? not_picked() : node_name);
	}

	TW_PLAIN_WARNING(_warn_find,
			"Find Child on {machine} has no name to look for, so nothing is found. Type the node's name under Node Name.")
};

// Gives back null when the machine has no tree or nothing fits. A node that is being removed is
// never given back.
static Node *search(const Work<TWFindChildAction> &work, const String &name) {
	const SceneTree *tree = work.tree();
	if (!tree) {
		return nullptr;
	}
	const bool everywhere = work->where == TWFindChildAction::THE_WHOLE_SCENE;
	Node *self = everywhere ? scene_or_root(tree) : work.target();
	// Without a scene or target to start from, the machine itself is the place to look under.
	Node *place = self ? self : work.machine;
	// find_child looks only at what is below the node it is called on, so the top of the scene has
	// to be matched by itself. Under Self leaves this out, because Self isn't under itself.
	if (everywhere && String(place->get_name()).match(name) && !is_being_removed(place)) {
		return place;
	}
	// The last argument, false, lets in nodes without an owner. Those added by code at run time
	// usually have none and would be missed otherwise.
	Node *first = place->find_child(name, true, false);
	if (!first || !is_being_removed(first)) {
		return first;
	}
	// Only then is it worth looking through the whole scene.
	for (const Variant &entry : Array(place->find_children(name, "", true, false))) {
		if (Node *node = as_node(entry); !is_being_removed(node)) {
			return node;
		}
	}
	return nullptr;
}

static void find(Work<TWFindChildAction> &work) {
	const String name = work->node_name.strip_edges();
	if (name.is_empty()) {
		// No return here: an empty name still empties the variable and sends the event for not
		// found.
		TW_WARN(work, _warn_find);
	}
	Node *found = name.is_empty() ? nullptr : search(work, name);
	work.store(work->store_in, found ? Variant(found) : Variant());
	work.send(found ? work->found_event : work->not_found_event);
}

TW_DESCRIBE(TWFindChildAction) {
	kind.script("find_node");
	kind.key("find_child");
	kind.does_once<find>();

	TW_SETTING(node_name, "The node's name, as it is shown in the Scene dock. A * stands for any letters.");
	TW_SETTING(where, "Where to look.");
	TW_SETTING(store_in, "The variable the node goes into.");
	TW_SETTING(found_event, "Sent when a node of that name was found.");
	TW_SETTING(not_found_event, "Sent when none was found. The variable is emptied.");
}
