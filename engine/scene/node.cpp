/*
 * Turns notifications into the callbacks of a node's life and shows the class to scripts. Frame
 * and ready callbacks go to the script's method first and to the C++ virtual only when call_script
 * returns false. On deletion the node unties itself from its parent, its owner and the nodes it
 * owns, then deletes its children, in that order. queue_free() and create_tween() take the node's
 * own SceneTree and fall back on the singleton outside the tree.
 */
#include <godot_cpp/classes/node.hpp>

#include <godot_cpp/classes/input_event.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/translation_server.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/classes/window.hpp>

// What a node is and what its class shows. Its children, paths, frames and copies are in `engine/scene/`.

namespace godot {

// Empty, so that a subclass overrides only what it needs. _notification() calls _process,
// _physics_process and _ready when no script method has taken their place.
void Node::_process(double p_delta) {}
void Node::_physics_process(double p_delta) {}
void Node::_enter_tree() {}
void Node::_exit_tree() {}
void Node::_ready() {}
void Node::_input(const Ref<InputEvent> &p_event) {}
void Node::_shortcut_input(const Ref<InputEvent> &p_event) {}
void Node::_unhandled_input(const Ref<InputEvent> &p_event) {}
void Node::_unhandled_key_input(const Ref<InputEvent> &p_event) {}

String Node::_to_string() const {
	// A node called Player gives `Player:` and then what Object adds; without a name the colon is
	// left out too.
	return (name.is_empty() ? String() : name + String(":")) + Object::_to_string();
}

void Node::_notification(int p_what) {
	// What the callbacks return is of no use here, but call_script needs somewhere to put it.
	Variant ignored;
	switch (p_what) {
		case NOTIFICATION_PROCESS: {
			// A notification carries only its number, so the delta has to be asked for here.
			const double delta = get_process_delta_time();
			if (!call_script(SNAME("_process"), ignored, delta)) {
				_process(delta);
			}
		} break;

		case NOTIFICATION_PHYSICS_PROCESS: {
			const double delta = get_physics_process_delta_time();
			if (!call_script(SNAME("_physics_process"), ignored, delta)) {
				_physics_process(delta);
			}
		} break;

		case NOTIFICATION_READY: {
			// Comes before _ready, so what _ready switches on or off has the last word.
			want_what_is_overridden();
			if (!call_script(SNAME("_ready"), ignored)) {
				_ready();
			}
		} break;

		case NOTIFICATION_PREDELETE: {
			// Off the parent first, so that it doesn't keep a pointer to a node that is going
			// away.
			if (parent) {
				parent->detach_child(this);
			}
			if (owner) {
				forget_owner();
			}
			// Owned nodes may live on, so only their pointer back is cleared. It is set directly,
			// which leaves `owned` alone while it is walked. This comes before the children go,
			// since an owned child would otherwise call forget_owner() with its owner halfway
			// through deletion.
			for (Node *node : owned) {
				node->owner = nullptr;
			}
			owned.clear();
			// From the back, so that nobody has to move up.
			while (get_child_count(true) > 0) {
				// children.back() has to be a real child, so the gaps are closed on each round.
				// The deleted child gets its own NOTIFICATION_PREDELETE and calls detach_child()
				// on this node, which is what lets the loop end.
				close_gaps();
				memdelete(children.back());
			}
		} break;
	}
}

SceneTree *Node::get_tree() const {
	// An error is printed outside the tree, so ask is_inside_tree() first where that can happen.
	// queue_free() and create_tween() read the field instead and stay quiet.
	ERR_FAIL_NULL_V(tree, nullptr);
	return tree;
}

String Node::atr(const String &p_message, const StringName &) const {
	return TranslationServer::get_singleton()->translate(p_message);
}

Window *Node::get_window() const {
	// Begins at the viewport, not at the node, so a viewport that is a Window is itself the answer
	// and one inside a Window finds it further up. With no viewport the result is null, without an
	// error.
	for (Node *node = viewport; node; node = node->parent) {
		if (Window *window = Object::cast_to<Window>(node)) {
			return window;
		}
	}
	return nullptr;
}

void Node::queue_free() {
	// A node that was taken out or never added can be freed too, as long as a SceneTree exists.
	SceneTree *of = tree ? tree : SceneTree::get_singleton();
	ERR_FAIL_NULL_MSG(of, "Can't queue free a node when no SceneTree is available.");
	of->queue_delete(this);
}

Ref<Tween> Node::create_tween() {
	SceneTree *of = tree ? tree : SceneTree::get_singleton();
	ERR_FAIL_NULL_V_MSG(of, Ref<Tween>(), "No available SceneTree to create the Tween.");
	Ref<Tween> tween = of->create_tween();
	// Bound before it is handed out, so the caller gets a tween that already knows its node.
	tween->bind_node(this);
	return tween;
}

void Node::propagate_notification(int32_t p_what) {
	// The node hears it before its children: with A over B over C the order is A, B, C.
	notification(p_what);
	each_child([p_what](Node *child) { child->propagate_notification(p_what); });
}

// Makes a callback known by its name, arguments and virtual flag only. No C++ function is tied to
// it, as a script's method is called by name through call_script, so the names and arguments
// listed in _bind_methods() must match those used there.
template <typename... Arguments>
static void bind_virtual(const char *p_name, const Arguments &...p_arguments) {
	MethodInfo method(p_name, p_arguments...);
	method.flags = METHOD_FLAG_VIRTUAL;
	ClassDB::add_virtual_method(Node::get_class_static(), method);
}

void Node::_bind_methods() {
	for (const char *name : { "_process", "_physics_process" }) {
		bind_virtual(name, PropertyInfo(Variant::FLOAT, "delta"));
	}
	for (const char *name : { "_enter_tree", "_exit_tree", "_ready" }) {
		bind_virtual(name);
	}
	for (const char *name : { "_input", "_shortcut_input", "_unhandled_input", "_unhandled_key_input" }) {
		bind_virtual(name, PropertyInfo(Variant::OBJECT, "event", PROPERTY_HINT_RESOURCE_TYPE, "InputEvent"));
	}

	// DEFVAL fills the arguments from the end, so here only the node has to be given.
	ClassDB::bind_method(D_METHOD("add_child", "node", "force_readable_name", "internal"), &Node::add_child,
			DEFVAL(false), DEFVAL(INTERNAL_MODE_DISABLED));
	ClassDB::bind_method(D_METHOD("remove_child", "node"), &Node::remove_child);
	ClassDB::bind_method(D_METHOD("reparent", "new_parent", "keep_global_transform"), &Node::reparent, DEFVAL(true));
	ClassDB::bind_method(D_METHOD("replace_by", "node", "keep_groups"), &Node::replace_by, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("move_child", "child_node", "to_index"), &Node::move_child);
	ClassDB::bind_method(D_METHOD("get_parent"), &Node::get_parent);
	ClassDB::bind_method(D_METHOD("get_child_count", "include_internal"), &Node::get_child_count, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_children", "include_internal"), &Node::get_children, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_child", "idx", "include_internal"), &Node::get_child, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_index", "include_internal"), &Node::get_index, DEFVAL(false));

	ClassDB::bind_method(D_METHOD("has_node", "path"), &Node::has_node);
	// get_node in C++ is a template over the node's type, which can't be bound as such, so scripts
	// get the untyped get_node_internal().
	ClassDB::bind_method(D_METHOD("get_node", "path"), &Node::get_node_internal);
	ClassDB::bind_method(D_METHOD("get_node_or_null", "path"), &Node::get_node_or_null);
	ClassDB::bind_method(
			D_METHOD("find_child", "pattern", "recursive", "owned"), &Node::find_child, DEFVAL(true), DEFVAL(true));
	ClassDB::bind_method(D_METHOD("find_children", "pattern", "type", "recursive", "owned"), &Node::find_children,
			DEFVAL(""), DEFVAL(true), DEFVAL(true));
	ClassDB::bind_method(D_METHOD("is_ancestor_of", "node"), &Node::is_ancestor_of);
	ClassDB::bind_method(D_METHOD("is_greater_than", "node"), &Node::is_greater_than);
	ClassDB::bind_method(D_METHOD("get_path"), &Node::get_path);
	ClassDB::bind_method(D_METHOD("get_path_to", "node", "use_unique_path"), &Node::get_path_to, DEFVAL(false));

	ClassDB::bind_method(D_METHOD("add_to_group", "group", "persistent"), &Node::add_to_group, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("remove_from_group", "group"), &Node::remove_from_group);
	ClassDB::bind_method(D_METHOD("is_in_group", "group"), &Node::is_in_group);
	ClassDB::bind_method(D_METHOD("get_groups"), &Node::get_groups);

	// 15 is 1 + 2 + 4 + 8, the four duplicate flags that are bound further down.
	ClassDB::bind_method(D_METHOD("duplicate", "flags"), &Node::duplicate, DEFVAL(15));
	ClassDB::bind_method(D_METHOD("is_part_of_edited_scene"), &Node::is_part_of_edited_scene);

	ClassDB::bind_method(D_METHOD("is_inside_tree"), &Node::is_inside_tree);
	ClassDB::bind_method(D_METHOD("get_tree"), &Node::get_tree);
	ClassDB::bind_method(D_METHOD("get_viewport"), &Node::get_viewport);
	ClassDB::bind_method(D_METHOD("get_window"), &Node::get_window);
	ClassDB::bind_method(D_METHOD("is_node_ready"), &Node::is_node_ready);
	ClassDB::bind_method(D_METHOD("request_ready"), &Node::request_ready);
	ClassDB::bind_method(D_METHOD("queue_free"), &Node::queue_free);
	ClassDB::bind_method(D_METHOD("create_tween"), &Node::create_tween);

	ClassDB::bind_method(D_METHOD("set_process", "enable"), &Node::set_process);
	ClassDB::bind_method(D_METHOD("is_processing"), &Node::is_processing);
	ClassDB::bind_method(D_METHOD("set_physics_process", "enable"), &Node::set_physics_process);
	ClassDB::bind_method(D_METHOD("is_physics_processing"), &Node::is_physics_processing);
	ClassDB::bind_method(D_METHOD("get_process_delta_time"), &Node::get_process_delta_time);
	ClassDB::bind_method(D_METHOD("get_physics_process_delta_time"), &Node::get_physics_process_delta_time);
	ClassDB::bind_method(D_METHOD("can_process"), &Node::can_process);
	ClassDB::bind_method(D_METHOD("set_process_input", "enable"), &Node::set_process_input);
	ClassDB::bind_method(D_METHOD("is_processing_input"), &Node::is_processing_input);
	ClassDB::bind_method(D_METHOD("set_process_shortcut_input", "enable"), &Node::set_process_shortcut_input);
	ClassDB::bind_method(D_METHOD("is_processing_shortcut_input"), &Node::is_processing_shortcut_input);
	ClassDB::bind_method(D_METHOD("set_process_unhandled_input", "enable"), &Node::set_process_unhandled_input);
	ClassDB::bind_method(D_METHOD("is_processing_unhandled_input"), &Node::is_processing_unhandled_input);
	ClassDB::bind_method(D_METHOD("set_process_unhandled_key_input", "enable"), &Node::set_process_unhandled_key_input);
	ClassDB::bind_method(D_METHOD("is_processing_unhandled_key_input"), &Node::is_processing_unhandled_key_input);

	ClassDB::bind_method(D_METHOD("is_physics_interpolated"), &Node::is_physics_interpolated);
	ClassDB::bind_method(D_METHOD("is_physics_interpolated_and_enabled"), &Node::is_physics_interpolated_and_enabled);
	ClassDB::bind_method(D_METHOD("reset_physics_interpolation"), &Node::reset_physics_interpolation);
	ClassDB::bind_method(D_METHOD("propagate_notification", "what"), &Node::propagate_notification);

	ClassDB::bind_method(D_METHOD("set_name", "name"), &Node::set_name);
	ClassDB::bind_method(D_METHOD("get_name"), &Node::get_name);
	ClassDB::bind_method(D_METHOD("atr", "message", "context"), &Node::atr, DEFVAL(StringName()));
	ClassDB::bind_method(D_METHOD("set_owner", "owner"), &Node::set_owner);
	ClassDB::bind_method(D_METHOD("get_owner"), &Node::get_owner);
	ClassDB::bind_method(D_METHOD("set_unique_name_in_owner", "enable"), &Node::set_unique_name_in_owner);
	ClassDB::bind_method(D_METHOD("is_unique_name_in_owner"), &Node::is_unique_name_in_owner);
	ClassDB::bind_method(D_METHOD("set_scene_file_path", "scene_file_path"), &Node::set_scene_file_path);
	ClassDB::bind_method(D_METHOD("get_scene_file_path"), &Node::get_scene_file_path);
	ClassDB::bind_method(D_METHOD("set_process_mode", "mode"), &Node::set_process_mode);
	ClassDB::bind_method(D_METHOD("get_process_mode"), &Node::get_process_mode);
	ClassDB::bind_method(D_METHOD("set_process_priority", "priority"), &Node::set_process_priority);
	ClassDB::bind_method(D_METHOD("get_process_priority"), &Node::get_process_priority);
	ClassDB::bind_method(D_METHOD("set_physics_process_priority", "priority"), &Node::set_physics_process_priority);
	ClassDB::bind_method(D_METHOD("get_physics_process_priority"), &Node::get_physics_process_priority);
	ClassDB::bind_method(D_METHOD("set_physics_interpolation_mode", "mode"), &Node::set_physics_interpolation_mode);
	ClassDB::bind_method(D_METHOD("get_physics_interpolation_mode"), &Node::get_physics_interpolation_mode);

	// PROPERTY_USAGE_NONE keeps a property out of both the inspector and saved scenes, while
	// scripts can still reach it by name.
	ADD_PROPERTY(PropertyInfo(Variant::STRING_NAME, "name", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE), "set_name",
			"get_name");
	// This one is saved, but not shown in the inspector.
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "unique_name_in_owner", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR),
			"set_unique_name_in_owner", "is_unique_name_in_owner");
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "scene_file_path", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_scene_file_path", "get_scene_file_path");
	ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "owner", PROPERTY_HINT_RESOURCE_TYPE, "Node", PROPERTY_USAGE_NONE),
			"set_owner", "get_owner");
	// The names count from 0, so their order has to follow the enum: Pausable is 1 and Disabled 4.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "process_mode", PROPERTY_HINT_ENUM,
						 "Inherit,Pausable,When Paused,Always,Disabled"),
			"set_process_mode", "get_process_mode");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "process_priority"), "set_process_priority", "get_process_priority");
	// The property says process_physics where its methods say physics_process. Scenes and scripts
	// go by the property's name, so evening the two out would break those that use it.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "process_physics_priority"), "set_physics_process_priority",
			"get_physics_process_priority");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "physics_interpolation_mode", PROPERTY_HINT_ENUM, "Inherit,On,Off"),
			"set_physics_interpolation_mode", "get_physics_interpolation_mode");

	ADD_SIGNAL(MethodInfo("ready"));
	ADD_SIGNAL(MethodInfo("renamed"));
	ADD_SIGNAL(MethodInfo("tree_entered"));
	ADD_SIGNAL(MethodInfo("tree_exiting"));
	ADD_SIGNAL(MethodInfo("tree_exited"));
	// The class hint lets script editors know what kind of object a handler is given.
	ADD_SIGNAL(MethodInfo(
			"child_entered_tree", PropertyInfo(Variant::OBJECT, "node", PROPERTY_HINT_RESOURCE_TYPE, "Node")));
	ADD_SIGNAL(MethodInfo(
			"child_exiting_tree", PropertyInfo(Variant::OBJECT, "node", PROPERTY_HINT_RESOURCE_TYPE, "Node")));
	ADD_SIGNAL(MethodInfo("child_order_changed"));
	ADD_SIGNAL(MethodInfo("replacing_by", PropertyInfo(Variant::OBJECT, "node", PROPERTY_HINT_RESOURCE_TYPE, "Node")));

	// Bound as plain numbers, not as an enum, as _notification() takes an int.
	BIND_CONSTANT(NOTIFICATION_ENTER_TREE);
	BIND_CONSTANT(NOTIFICATION_EXIT_TREE);
	BIND_CONSTANT(NOTIFICATION_READY);
	BIND_CONSTANT(NOTIFICATION_PAUSED);
	BIND_CONSTANT(NOTIFICATION_UNPAUSED);
	BIND_CONSTANT(NOTIFICATION_DISABLED);
	BIND_CONSTANT(NOTIFICATION_ENABLED);
	BIND_CONSTANT(NOTIFICATION_WM_CLOSE_REQUEST);
	BIND_CONSTANT(NOTIFICATION_APPLICATION_FOCUS_IN);
	BIND_CONSTANT(NOTIFICATION_APPLICATION_FOCUS_OUT);

	// These keep the tie to their enum, so scripts see them as values of that type.
	BIND_ENUM_CONSTANT(PROCESS_MODE_INHERIT);
	BIND_ENUM_CONSTANT(PROCESS_MODE_PAUSABLE);
	BIND_ENUM_CONSTANT(PROCESS_MODE_WHEN_PAUSED);
	BIND_ENUM_CONSTANT(PROCESS_MODE_ALWAYS);
	BIND_ENUM_CONSTANT(PROCESS_MODE_DISABLED);
	BIND_ENUM_CONSTANT(PHYSICS_INTERPOLATION_MODE_INHERIT);
	BIND_ENUM_CONSTANT(PHYSICS_INTERPOLATION_MODE_ON);
	BIND_ENUM_CONSTANT(PHYSICS_INTERPOLATION_MODE_OFF);
	BIND_ENUM_CONSTANT(DUPLICATE_SIGNALS);
	BIND_ENUM_CONSTANT(DUPLICATE_GROUPS);
	BIND_ENUM_CONSTANT(DUPLICATE_SCRIPTS);
	BIND_ENUM_CONSTANT(DUPLICATE_USE_INSTANTIATION);
	BIND_ENUM_CONSTANT(INTERNAL_MODE_DISABLED);
	BIND_ENUM_CONSTANT(INTERNAL_MODE_FRONT);
	BIND_ENUM_CONSTANT(INTERNAL_MODE_BACK);
}

} // namespace godot
