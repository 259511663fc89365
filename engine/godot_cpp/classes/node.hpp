/*
 * Builds the scene tree and gives each node its part in frames and input. A node keeps its
 * children in one ordered vector and by name, and separately knows its owner, the node it is saved
 * with. What it wants to take part in is a set of bits, and its places in the tree's rounds are
 * kept beside them. Entering and leaving a tree run through a whole branch by the propagate
 * methods. While children are being walked, busy is raised and the list must stay as it is.
 */
#pragma once

#include <scene/node_list.hpp>

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/variant/node_path.hpp>
#include <godot_cpp/variant/string.hpp>
#include <godot_cpp/variant/string_name.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <list>
#include <vector>

namespace godot {

class InputEvent;
class SceneTree;
class Tween;
class Viewport;
class Window;

class Node : public Object {
	GDCLASS(Node, Object)

	friend class SceneTree;
	friend class Viewport;

public:
	// Those from 2010 to 2017 equal MainLoop's numbers of the same names.
	enum {
		NOTIFICATION_ENTER_TREE = 10,
		NOTIFICATION_EXIT_TREE = 11,
		NOTIFICATION_MOVED_IN_PARENT = 12,
		NOTIFICATION_READY = 13,
		NOTIFICATION_PAUSED = 14,
		NOTIFICATION_UNPAUSED = 15,
		NOTIFICATION_PHYSICS_PROCESS = 16,
		NOTIFICATION_PROCESS = 17,
		NOTIFICATION_PARENTED = 18,
		NOTIFICATION_UNPARENTED = 19,
		NOTIFICATION_SCENE_INSTANTIATED = 20,
		NOTIFICATION_PATH_RENAMED = 23,
		NOTIFICATION_CHILD_ORDER_CHANGED = 24,
		NOTIFICATION_INTERNAL_PROCESS = 25,
		NOTIFICATION_INTERNAL_PHYSICS_PROCESS = 26,
		NOTIFICATION_POST_ENTER_TREE = 27,
		NOTIFICATION_DISABLED = 28,
		NOTIFICATION_ENABLED = 29,
		NOTIFICATION_WM_MOUSE_ENTER = 1002,
		NOTIFICATION_WM_MOUSE_EXIT = 1003,
		NOTIFICATION_WM_WINDOW_FOCUS_IN = 1004,
		NOTIFICATION_WM_WINDOW_FOCUS_OUT = 1005,
		NOTIFICATION_WM_CLOSE_REQUEST = 1006,
		NOTIFICATION_WM_SIZE_CHANGED = 1008,
		NOTIFICATION_RESET_PHYSICS_INTERPOLATION = 2001,
		NOTIFICATION_TRANSLATION_CHANGED = 2010,
		NOTIFICATION_APPLICATION_RESUMED = 2014,
		NOTIFICATION_APPLICATION_PAUSED = 2015,
		NOTIFICATION_APPLICATION_FOCUS_IN = 2016,
		NOTIFICATION_APPLICATION_FOCUS_OUT = 2017,
	};

	enum ProcessMode : int {
		PROCESS_MODE_INHERIT = 0,
		PROCESS_MODE_PAUSABLE = 1,
		PROCESS_MODE_WHEN_PAUSED = 2,
		PROCESS_MODE_ALWAYS = 3,
		PROCESS_MODE_DISABLED = 4,
	};

	enum PhysicsInterpolationMode : int {
		PHYSICS_INTERPOLATION_MODE_INHERIT = 0,
		PHYSICS_INTERPOLATION_MODE_ON = 1,
		PHYSICS_INTERPOLATION_MODE_OFF = 2,
	};

	// Bits that can be added up, unlike the plain choices in the enums above.
	enum DuplicateFlags : int {
		DUPLICATE_SIGNALS = 1,
		DUPLICATE_GROUPS = 2,
		DUPLICATE_SCRIPTS = 4,
		DUPLICATE_USE_INSTANTIATION = 8,
	};

	// Picks the stretch of the parent's children that a node goes into: front, middle or back.
	enum InternalMode : int {
		INTERNAL_MODE_DISABLED = 0,
		INTERNAL_MODE_FRONT = 1,
		INTERNAL_MODE_BACK = 2,
	};

	// Names and the tree.
	void set_name(const StringName &p_name);
	StringName get_name() const { return name; }
	void add_child(Node *p_node, bool p_force_readable_name = false, InternalMode p_internal = INTERNAL_MODE_DISABLED);
	void remove_child(Node *p_node);
	// Virtual because a plain node has no transform to keep; Node2D and Node3D override it to
	// honour p_keep_global_transform.
	virtual void reparent(Node *p_new_parent, bool p_keep_global_transform = true);
	void replace_by(Node *p_node, bool p_keep_groups = false);
	void move_child(Node *p_child_node, int32_t p_to_index);
	Node *get_parent() const { return parent; }
	int32_t get_child_count(bool p_include_internal = false) const;
	TypedArray<Node> get_children(bool p_include_internal = false) const;
	// The number depends on p_include_internal, so an index from get_index fits here only if both
	// were given the same value.
	Node *get_child(int32_t p_idx, bool p_include_internal = false) const;
	int32_t get_index(bool p_include_internal = false) const;

	// Looking for nodes.
	bool has_node(const NodePath &p_path) const { return get_node_or_null(p_path) != nullptr; }
	// A node of another type gives nullptr, as cast_to does, so the result needs a check even when
	// the path is right.
	template <typename T = Node>
	T *get_node(const NodePath &p_path) const {
		return Object::cast_to<T>(get_node_internal(p_path));
	}
	Node *get_node_internal(const NodePath &p_path) const;
	Node *get_node_or_null(const NodePath &p_path) const;
	Node *find_child(const String &p_pattern, bool p_recursive = true, bool p_owned = true) const;
	TypedArray<Node> find_children(
			const String &p_pattern, const String &p_type = "", bool p_recursive = true, bool p_owned = true) const;
	bool is_ancestor_of(Node *p_node) const;
	bool is_greater_than(Node *p_node) const;
	NodePath get_path() const;
	NodePath get_path_to(Node *p_node, bool p_use_unique_path = false) const;

	// Groups.
	void add_to_group(const StringName &p_group, bool p_persistent = false);
	void remove_from_group(const StringName &p_group);
	bool is_in_group(const StringName &p_group) const { return find_group(p_group) != nullptr; }
	TypedArray<StringName> get_groups() const;
	// Only the persistent ones are saved with a scene.
	bool is_in_persistent_group(const StringName &p_group) const;

	// Scenes.
	void set_owner(Node *p_owner);
	Node *get_owner() const { return owner; }
	void set_unique_name_in_owner(bool p_enable);
	bool is_unique_name_in_owner() const { return unique_name_in_owner; }
	void set_scene_file_path(const String &p_path) { scene_file_path = p_path; }
	String get_scene_file_path() const { return scene_file_path; }
	// Whether the nodes that an instanced scene brings are kept with this one where they were changed.
	void set_editable_instance(Node *p_node, bool p_is_editable) { p_node->editable_instance = p_is_editable; }
	// The flag lies on p_node, so the node that is asked plays no part in the answer, and p_node
	// must not be null.
	bool is_editable_instance(Node *p_node) const { return p_node->editable_instance; }
	// 15 is all four DuplicateFlags: 1 + 2 + 4 + 8.
	Node *duplicate(int32_t p_flags = 15) const;
	// There is no edited scene here, so scripts that ask take the path meant for the running game.
	bool is_part_of_edited_scene() const { return false; }

	// The tree it is in.
	bool is_inside_tree() const { return tree != nullptr; }
	SceneTree *get_tree() const;
	String atr(const String &p_message, const StringName &p_context = StringName()) const;
	Viewport *get_viewport() const { return viewport; }
	Window *get_window() const;
	bool is_node_ready() const { return !ready_first; }
	// Calls nothing by itself; it makes is_node_ready false again, so that _ready can come once
	// more when the node next enters a tree.
	void request_ready() { ready_first = true; }
	void queue_free();
	Ref<Tween> create_tween();

	// Frames.
	void set_process(bool p_enable) { set_wants(WANTS_PROCESS, p_enable); }
	bool is_processing() const { return wants & WANTS_PROCESS; }
	void set_physics_process(bool p_enable) { set_wants(WANTS_PHYSICS_PROCESS, p_enable); }
	bool is_physics_processing() const { return wants & WANTS_PHYSICS_PROCESS; }
	void set_process_internal(bool p_enable) { set_wants(WANTS_INTERNAL_PROCESS, p_enable); }
	void set_physics_process_internal(bool p_enable) { set_wants(WANTS_INTERNAL_PHYSICS_PROCESS, p_enable); }
	double get_process_delta_time() const;
	double get_physics_process_delta_time() const;
	void set_process_priority(int32_t p_priority);
	int32_t get_process_priority() const { return process_priority; }
	void set_physics_process_priority(int32_t p_priority);
	int32_t get_physics_process_priority() const { return physics_process_priority; }
	void set_process_mode(ProcessMode p_mode);
	ProcessMode get_process_mode() const { return process_mode; }
	bool can_process() const;

	void set_process_input(bool p_enable) { set_wants(WANTS_INPUT, p_enable); }
	bool is_processing_input() const { return wants & WANTS_INPUT; }
	void set_process_shortcut_input(bool p_enable) { set_wants(WANTS_SHORTCUT_INPUT, p_enable); }
	bool is_processing_shortcut_input() const { return wants & WANTS_SHORTCUT_INPUT; }
	void set_process_unhandled_input(bool p_enable) { set_wants(WANTS_UNHANDLED_INPUT, p_enable); }
	bool is_processing_unhandled_input() const { return wants & WANTS_UNHANDLED_INPUT; }
	void set_process_unhandled_key_input(bool p_enable) { set_wants(WANTS_UNHANDLED_KEY_INPUT, p_enable); }
	bool is_processing_unhandled_key_input() const { return wants & WANTS_UNHANDLED_KEY_INPUT; }

	// Drawing between two physics frames.
	void set_physics_interpolation_mode(PhysicsInterpolationMode p_mode);
	PhysicsInterpolationMode get_physics_interpolation_mode() const { return physics_interpolation_mode; }
	bool is_physics_interpolated() const;
	bool is_physics_interpolated_and_enabled() const;
	void reset_physics_interpolation();

	void propagate_notification(int32_t p_what);

	virtual void _process(double p_delta);
	virtual void _physics_process(double p_delta);
	virtual void _enter_tree();
	virtual void _exit_tree();
	virtual void _ready();
	virtual void _input(const Ref<InputEvent> &p_event);
	virtual void _shortcut_input(const Ref<InputEvent> &p_event);
	virtual void _unhandled_input(const Ref<InputEvent> &p_event);
	virtual void _unhandled_key_input(const Ref<InputEvent> &p_event);

	// T is the class being registered and B its base. Object's virtuals are bound first, then
	// those declared here; a new virtual that game classes may override needs its own line.
	template <typename T, typename B>
	static void register_virtuals() {
		Object::register_virtuals<T, B>();
		BIND_VIRTUAL_METHOD(T, B, _process);
		BIND_VIRTUAL_METHOD(T, B, _physics_process);
		BIND_VIRTUAL_METHOD(T, B, _enter_tree);
		BIND_VIRTUAL_METHOD(T, B, _exit_tree);
		BIND_VIRTUAL_METHOD(T, B, _ready);
		BIND_VIRTUAL_METHOD(T, B, _input);
		BIND_VIRTUAL_METHOD(T, B, _shortcut_input);
		BIND_VIRTUAL_METHOD(T, B, _unhandled_input);
		BIND_VIRTUAL_METHOD(T, B, _unhandled_key_input);
	}

protected:
	static void _bind_methods();
	void _notification(int p_what);
	String _to_string() const;

	// Told as children come and go; for engine classes that lay out or index theirs.
	virtual void child_added(Node *p_child) {}
	virtual void child_moved(Node *p_child) {}
	virtual void child_removed(Node *p_child) {}

	// Const although it changes the list, which is mutable: that lets getters such as get_child
	// tidy up before they count.
	void close_gaps() const;
	// None may come or go meanwhile, save one that is freed on the spot.
	template <typename Visit>
	void each_child(Visit p_visit) {
		const InUse in_use(this, "goes through its children");
		// Starts without gaps, so a null met below can only come from a child that was freed
		// during this walk.
		close_gaps();
		// A count rather than a flag, since walks can nest: an inner one goes from 1 to 2 and back
		// to 1, and the outer one still holds the list.
		busy++;
		for (size_t i = 0; i < children.size(); i++) {
			if (children[i]) {
				p_visit(children[i]);
			}
		}
		busy--;
	}
	template <typename Visit>
	void each_child_backwards(Visit p_visit) {
		const InUse in_use(this, "goes through its children");
		close_gaps();
		busy++;
		// The index is unsigned, so it is compared before it is lowered: three children give 2, 1,
		// 0, and an empty list ends at once.
		for (size_t i = children.size(); i-- > 0;) {
			if (children[i]) {
				p_visit(children[i]);
			}
		}
		busy--;
	}

private:
	// One bit each, so that one number holds them all: process and input together are 1 + 16 = 17,
	// and is_processing_input finds the 16 in it.
	enum Wants : uint16_t {
		WANTS_PROCESS = 1,
		WANTS_INTERNAL_PROCESS = 2,
		WANTS_PHYSICS_PROCESS = 4,
		WANTS_INTERNAL_PHYSICS_PROCESS = 8,
		WANTS_INPUT = 16,
		WANTS_SHORTCUT_INPUT = 32,
		WANTS_UNHANDLED_INPUT = 64,
		WANTS_UNHANDLED_KEY_INPUT = 128,
	};

	// The rounds that the tree makes among those who want to take part.
	enum Turn : int {
		// The values index places. There are six rounds for eight wants, as the two internal kinds
		// have no round of their own.
		TURN_PROCESS,
		TURN_PHYSICS_PROCESS,
		TURN_INPUT,
		TURN_SHORTCUT_INPUT,
		TURN_UNHANDLED_KEY_INPUT,
		TURN_UNHANDLED_INPUT,
		TURN_MAX,
	};

	// One group that the node is in. The place starts as NOWHERE, which stands for being in no
	// list.
	struct Membership {
		StringName group;
		bool persistent = false;
		uint32_t place = NodeList::NOWHERE;
	};

	// What every frame asks of every node stands together.
	SceneTree *tree = nullptr;
	// The nearest node upwards, itself included, whose mode isn't "inherit".
	Node *process_owner = nullptr;
	// With "inherit", process_owner is the ancestor that decides; with another mode it is the node
	// itself. A change of mode therefore has to be carried down to the children that inherit.
	ProcessMode process_mode = PROCESS_MODE_INHERIT;
	uint16_t wants = 0;

	StringName name;
	Viewport *viewport = nullptr;
	Node *parent = nullptr;
	Node *owner = nullptr;

	// Internal ones in front, then the others, then internal ones at the back. A child that leaves leaves a
	// gap, closed by the next who asks for children by number.
	mutable std::vector<Node *> children;
	mutable uint32_t gaps = 0;
	// How many internal children stand at either end. With 1 in front, 3 ordinary and 2 at the
	// back, the vector has 6 places and the ordinary ones are at 1 to 3.
	mutable uint32_t internal_front = 0;
	mutable uint32_t internal_back = 0;
	// Holds one node for each name, so siblings can't share a name; make_name_unique has to settle
	// it before a child is entered here.
	HashMap<StringName, Node *> child_names;
	// Has to follow every shift in the parent's vector, which is what renumber_children is for.
	mutable uint32_t index = 0;
	// Starts at -1, as a new node is in no tree yet.
	int32_t depth = -1;
	InternalMode internal_mode = INTERNAL_MODE_DISABLED;

	// The nodes that name this one as their owner.
	std::list<Node *> owned;
	// Points into the owner's list, so it means something only while owner is set. List iterators
	// stay valid as others come and go, which lets a node take itself out without a search.
	std::list<Node *>::iterator place_in_owned;
	// Kept on the owner, for the nodes below it that can be found by a unique name; one node for
	// each name.
	HashMap<StringName, Node *> unique_names;
	// A list, so that the pointer find_group returns stays good while other groups are added.
	std::list<Membership> groups;
	String scene_file_path;
	bool editable_instance = false;

	// Lower numbers take their turn first: -1 comes before 0.
	int32_t process_priority = 0;
	int32_t physics_process_priority = 0;
	// Indexed by Turn. Each entry is written out because those left out would be 0, not NOWHERE,
	// so a new turn needs one more here.
	uint32_t places[TURN_MAX] = { NodeList::NOWHERE, NodeList::NOWHERE, NodeList::NOWHERE, NodeList::NOWHERE,
		NodeList::NOWHERE, NodeList::NOWHERE };
	PhysicsInterpolationMode physics_interpolation_mode = PHYSICS_INTERPOLATION_MODE_INHERIT;

	// Above 0 while the children are walked, so that none may come or go.
	int32_t busy = 0;
	// True until the first _ready and again after request_ready; is_node_ready is its opposite.
	bool ready_first = true;
	bool ready_notified = false;
	bool unique_name_in_owner = false;
	bool move_untold = false;

	// These three give the order in which nodes take their turns. As sorting rules they must be
	// strict: a node never comes before itself.
	static bool before_in_process(const Node *p_a, const Node *p_b);
	static bool before_in_physics_process(const Node *p_a, const Node *p_b);
	// Asks the other way round: a comes before b if b is greater than a. The cast is there because
	// is_greater_than takes a pointer that isn't const.
	static bool before_in_tree(const Node *p_a, const Node *p_b) {
		return p_b->is_greater_than(const_cast<Node *>(p_a));
	}

	void renumber_children(uint32_t p_from) const;
	void make_name_unique(Node *p_child, bool p_readable);
	StringName readable_name_for(const Node *p_child) const;
	// An internal child goes into its stretch at the front or back, so the matching count has to
	// change along with the vector.
	void insert_child(Node *p_child, InternalMode p_internal);
	void detach_child(Node *p_child);
	void children_changed();

	// Entering reaches a parent before its children, while _ready reaches the children first, so
	// that a node can rely on them in its own _ready.
	void enter(SceneTree *p_tree);
	void propagate_enter();
	void propagate_ready();
	void propagate_exit();
	void propagate_exited();

	// Gives nullptr if the node isn't in the group, which is_in_group relies on. Whoever uses the
	// result otherwise has to check it.
	const Membership *find_group(const StringName &p_group) const;
	// The one way in for all the set_process methods above, so bits and turns can be kept in step
	// here.
	void set_wants(Wants p_what, bool p_enable);
	void want_what_is_overridden();
	void update_turns();
	void leave_turns();
	// Takes the pause state as an argument, so it can be asked about either state and not just the
	// present one.
	bool can_process_when(bool p_paused) const;
	bool is_enabled() const;
	// The two notices are handed down with the new owner, so that the whole branch is told of the
	// same change. A child with a mode of its own is its own process_owner and keeps it.
	void propagate_process_owner(Node *p_owner, int p_pause_notice, int p_enabled_notice);
	void propagate_pause(bool p_paused);

	void forget_owner();
	// Itself and all below it that belong to this owner.
	void collect_owned_by(const Node *p_owner, std::vector<Node *> &r_found);
	// A unique name is registered with the owner, so it has to be released before the name or the
	// owner changes and claimed again afterwards.
	void claim_unique_name();
	void release_unique_name();

	const Node *top() const;
	const Node *child_named(const StringName &p_name) const;
	Node *child_at(int32_t p_idx, bool p_include_internal) const;
	void collect_children(const String &p_pattern, const String &p_type, bool p_recursive, bool p_owned,
			TypedArray<Node> &r_found) const;

	// Where duplicate's work is split up: the nodes are made first, then their properties and
	// connections are carried over.
	Node *copy_branch(int32_t p_flags) const;
	bool comes_with(const Node *p_instance) const;
	bool copy_children_to(Node *p_copy, const Node *p_instance, int32_t p_flags) const;
	// Gets both roots, so that a reference to a node inside the branch can be turned into one to
	// its copy.
	void copy_properties_to(const Node *p_root, Node *p_copied_root, Node *p_copy, int32_t p_flags) const;
	// A connection needs both its ends, so the copied nodes have to exist by now.
	void copy_connections_to(const Node *p_root, Node *p_copied_root) const;
};

} // namespace godot

VARIANT_ENUM_CAST(Node::ProcessMode);
VARIANT_ENUM_CAST(Node::PhysicsInterpolationMode);
VARIANT_ENUM_CAST(Node::DuplicateFlags);
VARIANT_ENUM_CAST(Node::InternalMode);
