/*
 * Makes one node from a class name, be it an engine class or a project's script class, puts it
 * under a parent and stores it in a variable. add runs the steps in order and warns at the first
 * that fails: type, parent, class, making. can_make is the one test of whether a class can be
 * added, shared by make and type_problem, and why_not words the reason for a refusal. Making a
 * script class runs its code, so add looks at the parent and the machine again before it uses the
 * new node.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/add_child.hpp"
#include "toolbox/nodes/node_classes.hpp"
#include "toolbox/nodes/saved_notes.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>

using namespace godot;

// Each value is the position of its message in _warn_add's table, so both have to keep the same
// order.
enum { NO_TYPE, NO_PARENT, NO_CLASS, CANNOT_MAKE };

class TWAddNodeAction : public ActionThatEnds {
	TW_KIND(TWAddNodeAction, TWMachineAction,
			"Add a new node of one of Godot's own kinds while the game runs. It might be a Timer to count down a fuse, an Area2D to notice what walks in, an OmniLight3D that lights up a room once a switch is thrown, or a Marker3D to remember a spot. It is added empty, as Godot makes it. Change its settings afterwards with Set Property or Call Method on the node kept in Store In. Instantiate adds a whole scene you have made, but this adds one plain node. A class from your project, one with a class_name, can be added the same way.")

	StringName type;
	NodePath parent_path;
	String node_name;
	StringName store_in;

	String summary_default() const override {
		if (String(type).strip_edges().is_empty()) {
			return vformat("Pick a kind of node to add under %s", name_in_line(parent_path));
		}
		String added = vformat("a new %s under %s", type, name_in_line(parent_path));
		if (const String name = node_name.strip_edges(); !name.is_empty()) {
			added += vformat(", called %s", name);
		}
		return store_in.is_empty() ? vformat("Add %s", added) : vformat("%s = %s", store_in, added);
	}
	TypedArray<StringName> optional_names_default() const override { return Array::make(StringName("store_in")); }

	// The namespace is needed, as the bare name would find this member and call itself.
	TW_BOUND(static StringName, class_named, const String &type) { return godot::class_named(type); }
	TW_BOUND(static bool, is_a_node, const StringName &kind) { return is_node_class(kind); }
	TW_BOUND(static bool, in_games, const StringName &kind);
	TW_BOUND(static bool, can_make, const StringName &kind);
	TW_BOUND(static String, why_not, const StringName &kind);
	// Empty when the kind can be added.
	TW_BOUND(static String, type_problem, const String &type);

	void _warn_add(TWMachineBase *m, int32_t index, int32_t which, const StringName &kind) const {
		static constexpr Warning warnings[] = {
			"Add Node on {machine} has no kind of node picked, so nothing is added. Pick one under Type, such as Timer.",
			"Add Node on {machine}: Parent points at nothing, so there is nowhere to add the {type}. Pick the node it goes under.",
			"Add Node on {machine}: there is no kind of node called {type}, so nothing is added. Pick one from the list beside Type.",
			"Add Node on {machine}: {type} cannot be added as a node of its own. {reason}",
		};
		// Any other value is treated as CANNOT_MAKE, which keeps the look-up inside the table. The
		// reason is worked out for that message alone, since the others do not use it.
		const bool is_plain = is_any_of(which, NO_TYPE, NO_PARENT, NO_CLASS);
		report_warning(warnings, is_plain ? which : CANNOT_MAKE, m, index,
				{ { "type", type }, { "reason", is_plain ? String() : why_not(kind) } });
	}
};

using AddNode = TWAddNodeAction;

static ClassDBSingleton *classes() {
	return ClassDBSingleton::get_singleton();
}

bool AddNode::in_games(const StringName &kind) {
	// A script class is not in ClassDB and gives false here. The editor's own classes are in it,
	// but under API types that an exported game lacks.
	return classes()->class_exists(kind) &&
			is_any_of(int(classes()->class_get_api_type(kind)), int(ClassDB::API_CORE), int(ClassDB::API_EXTENSION));
}

static bool game_can_make(const StringName &engine_class) {
	// Being in the game is not enough: CanvasItem is there, but it is abstract and cannot be
	// instantiated.
	return AddNode::in_games(engine_class) && classes()->can_instantiate(engine_class);
}

bool AddNode::can_make(const StringName &kind) {
	if (!is_node_class(kind)) {
		return false;
	}
	if (classes()->class_exists(kind)) {
		return game_can_make(kind);
	}
	// Only classes from the project get this far. In the editor the script's base is judged in its
	// place: a class that extends Timer passes if it is not abstract and a game can make a Timer.
	const Ref<Script> script = script_of_class(kind);
	if (script.is_null()) {
		return false;
	}
	// The editor makes only tools, which says nothing about the game.
	return Engine::get_singleton()->is_editor_hint()
			? !script->is_abstract() && game_can_make(script->get_instance_base_type())
			: script->can_instantiate();
}

static String example_of(const StringName &base) {
	// Takes the first heir that a game can make, so the advice never names another abstract or
	// editor class. With none to be found it names Node.
	for (const String &kind : classes()->get_inheriters_from_class(base)) {
		if (game_can_make(kind)) {
			return kind;
		}
	}
	return "Node";
}

String AddNode::why_not(const StringName &kind) {
	// Meant for a kind that can_make has refused. The tests narrow the cause down, and the last
	// answer is what is left over, so a kind that can be made would get it too.
	if (!is_node_class(kind)) {
		return "It is not a kind of node. Pick one from the list beside Type.";
	}
	if (classes()->class_exists(kind) && !in_games(kind)) {
		return "It is part of Godot's editor, which a game does not have.";
	}
	return vformat("It is only a base the other kinds are built on. Pick one of those, such as %s.", example_of(kind));
}

String AddNode::type_problem(const String &type) {
	const StringName kind = class_named(type);
	if (kind.is_empty()) {
		return vformat("there is no kind of node called %s", type.strip_edges());
	}
	if (can_make(kind)) {
		return String();
	}
	// Keeps the first sentence without its full stop and makes its first letter small, to follow a
	// colon. "It is not a kind of node. Pick one from the list beside Type." becomes "it is not a
	// kind of node".
	const String reason = why_not(kind).get_slice(".", 0);
	return vformat("%s cannot be added as a node of its own: %s", type.strip_edges(),
			reason.left(1).to_lower() + reason.substr(1));
}

static Node *make(const StringName &kind) {
	if (!AddNode::can_make(kind)) {
		return nullptr;
	}
	// An engine class comes from ClassDB, a project's class from its script's own new. Until it
	// has a parent the node belongs to the caller, who has to add it or free it.
	return Object::cast_to<Node>(
			object_in(classes()->class_exists(kind) ? classes()->instantiate(kind)
													: script_of_class(kind)->call(TW_NAME("new"))));
}

static void add(Work<AddNode> &work) {
	const String type = work->type;
	if (type.strip_edges().is_empty()) {
		return TW_WARN(work, _warn_add, NO_TYPE);
	}
	// Held and not kept as a bare pointer, since the new node's script may free the parent while
	// it is being made.
	const HeldNode parent(work.node(work->parent_path));
	if (!parent.get()) {
		return TW_WARN(work, _warn_add, NO_PARENT);
	}
	const StringName kind = class_named(type);
	if (kind.is_empty()) {
		return TW_WARN(work, _warn_add, NO_CLASS, kind);
	}
	Node *node = make(kind);
	if (!node) {
		return TW_WARN(work, _warn_add, CANNOT_MAKE, kind);
	}
	// A script has run by now.
	if (!parent.get() || !work.machine_exists()) {
		// The node has no parent yet, so nothing else would free it.
		return node->queue_free();
	}
	// Named before it joins, so that code run as it enters the tree already sees the right name.
	if (const String name = work->node_name.strip_edges(); !name.is_empty()) {
		node->set_name(name);
	}
	made_from.of(node) = Array::make(kind, ".");
	const HeldNode added(node);
	// The engine refuses add_child while a parent in the tree is busy setting up its children, so
	// the joining goes through join_safely there. A parent outside the tree can take the child at
	// once.
	if (parent.get()->is_inside_tree()) {
		join_safely(work.machine, parent.get(), node, "Add Node: add later", add_named_child);
	} else {
		add_named_child(parent.get(), node);
	}
	// Read back through the handle, because joining the tree runs the node's own code, which may
	// have freed it.
	work.store(work->store_in, added.get());
}

static const NativeHelperEntry make_entry("add_node_make", helper_of<&make>);
static const NativeHelperEntry can_make_entry("add_node_can_make", helper_of<&AddNode::can_make>);
static const NativeHelperEntry in_games_entry("add_node_in_games", helper_of<&AddNode::in_games>);

TW_DESCRIBE(TWAddNodeAction) {
	kind.does_once<add>();

	TW_SETTING(type,
			"The kind of node to add, picked from Godot's own, such as Timer, Area2D, OmniLight3D, AudioStreamPlayer and the rest. A class_name class from your project works too.");
	TW_SETTING(parent_path,
			"The node it goes under, as a child. Leave empty for Self, the node this Machine works on. A 2D or 3D node starts where its parent is.");
	TW_SETTING(node_name,
			"What the new node is called, so other actions can find it by name. Empty gives it its kind's name, such as Timer, with a number after it when that name is taken.");
	TW_SETTING(store_in,
			"The Node variable the new node goes into, so the actions after this one can change it. Empty keeps nothing.");

	// NO_TYPE and NO_PARENT are told before the class has been looked up, so the kind may be left
	// out.
	TW_METHOD(_warn_add, "m", "index", "which", "kind", DEFVAL(StringName()));
}
