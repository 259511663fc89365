/*
 * The main loop that runs a tree of nodes. Nodes wait in ordered lists, one for each kind of turn
 * and one for each group, while timers and tweens are kept beside them. Work is split between the
 * frame and the physics step by a p_physics flag. Deletions, news of moves and the change of scene
 * are noted first and carried out later, so that they don't disturb nodes in the middle of their
 * turn. Nodes that may vanish meanwhile are remembered by id.
 */
#pragma once

#include <scene/node_list.hpp>

#include <godot_cpp/classes/main_loop.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <map>
#include <vector>

namespace godot {

// Declarations are enough here, even for the Ref members below, since a Ref counts without knowing
// its type. Code that makes such an object needs the full class.
class PackedScene;
class Tween;
class Window;

class SceneTree : public MainLoop {
	GDCLASS(SceneTree, MainLoop)

	friend class Node;

	Window *root = nullptr;
	// An id and not a pointer, so that a scene freed elsewhere can't leave a dangling address
	// behind.
	ObjectID current_scene;
	bool paused = false;
	bool physics_interpolation = false;
	bool quitting = false;
	bool quits_on_close = true;
	int32_t node_count = 0;
	int32_t exit_code = 0;
	int64_t frame = 0;
	double process_time = 0.0;
	double physics_process_time = 0.0;

	// Indexed by Node::Turn, so the entries have to follow the order of that enum: the first two
	// lists sort by process and physics order, the other four by place in the tree. A new turn
	// needs its own entry here.
	NodeList turns[Node::TURN_MAX] = { NodeList(&Node::before_in_process), NodeList(&Node::before_in_physics_process),
		NodeList(&Node::before_in_tree), NodeList(&Node::before_in_tree), NodeList(&Node::before_in_tree),
		NodeList(&Node::before_in_tree) };
	// A std::map leaves its lists where they are when other groups are added, so a reference from
	// group_list stays good.
	std::map<StringName, NodeList> groups;
	// Each entry counts as a reference: a listed timer lives on even when whoever asked for it has
	// dropped theirs.
	std::vector<Ref<SceneTreeTimer>> timers;
	std::vector<Ref<Tween>> tweens;
	// Ids, since an object may be gone by other means before its turn comes.
	std::vector<ObjectID> delete_queue;
	// Nodes that asked to hear of their new place: told together, and each once.
	std::vector<ObjectID> moved;

	// The scene that replaces the current one when the frame is over.
	ObjectID next_scene;

	void process_nodes(bool p_physics);
	void process_timers(double p_delta, bool p_physics);
	void process_tweens(double p_delta, bool p_physics);
	void tell_moved_nodes();
	void delete_queued();
	void change_to_next_scene();
	void main_window_closed();

	NodeList &group_list(const StringName &p_group);
	void node_entered(Node *p_node);
	void node_left(Node *p_node);
	void tree_changed();
	void order_changed();

	// Only declared here, so it can be used just in the source file that defines it.
	template <typename Do>
	void each_in_group(const StringName &p_group, bool p_backwards, Do p_do);
	Variant call_group_bound(const Variant **p_args, GDExtensionInt p_arg_count, GDExtensionCallError &r_error);
	void call_group_internal(uint32_t p_flags, const StringName &p_group, const StringName &p_method,
			const Variant **p_args, int p_arg_count);

protected:
	static void _bind_methods();
	void _notification(int p_what);

public:
	// Bits that may be combined: 1 | 2 = 3 asks for reversed order and a deferred call.
	enum GroupCallFlags : int {
		GROUP_CALL_DEFAULT = 0,
		GROUP_CALL_REVERSE = 1,
		GROUP_CALL_DEFERRED = 2,
	};

	Window *get_root() const { return root; }
	void set_current_scene(Node *p_child_node);
	Node *get_current_scene() const;
	Error change_scene_to_file(const String &p_path);
	Error change_scene_to_packed(const Ref<PackedScene> &p_packed_scene);
	Error reload_current_scene();
	void unload_current_scene();

	void set_pause(bool p_enable);
	bool is_paused() const { return paused; }
	void set_physics_interpolation_enabled(bool p_enabled) { physics_interpolation = p_enabled; }
	bool is_physics_interpolation_enabled() const { return physics_interpolation; }

	Ref<SceneTreeTimer> create_timer(double p_time_sec, bool p_process_always = true, bool p_process_in_physics = false,
			bool p_ignore_time_scale = false);
	Ref<Tween> create_tween();
	TypedArray<Tween> get_processed_tweens();

	int32_t get_node_count() const { return node_count; }
	int64_t get_frame() const { return frame; }
	void quit(int32_t p_exit_code = 0);
	void queue_delete(Object *p_obj);

	bool has_group(const StringName &p_name) const;
	TypedArray<Node> get_nodes_in_group(const StringName &p_group);
	Node *get_first_node_in_group(const StringName &p_group);
	int32_t get_node_count_in_group(const StringName &p_group) const;
	template <typename... Args>
	void call_group(const StringName &p_group, const StringName &p_method, const Args &...p_args) {
		call_group_flags(GROUP_CALL_DEFAULT, p_group, p_method, p_args...);
	}
	template <typename... Args>
	void call_group_flags(
			int64_t p_flags, const StringName &p_group, const StringName &p_method, const Args &...p_args) {
		// These arguments die when this function returns, so a call that is put off can't keep the
		// pointers and needs copies of the values.
		VariantArguments<Args...> args(p_args...);
		call_group_internal(uint32_t(p_flags), p_group, p_method, args.ptr(), args.count());
	}
	void notify_group(const StringName &p_group, int32_t p_notification);
	void set_group(const StringName &p_group, const String &p_property, const Variant &p_value);

	void _initialize() override;
	bool _physics_process(double p_delta) override;
	bool _process(double p_delta) override;
	void _finalize() override;

	// For the engine's own nodes and the player.
	// All enter before the first gets ready, and the root gets ready last: until then it takes no other child.
	void start_game(const std::vector<Node *> &p_autoloads, Node *p_scene);
	// The scene is the current one already while its nodes get ready.
	void add_current_scene(Node *p_scene);
	int32_t get_exit_code() const { return exit_code; }
	double get_process_time() const { return process_time; }
	double get_physics_process_time() const { return physics_process_time; }
	void offer_input(Node::Turn p_turn, const Ref<InputEvent> &p_event, const Viewport *p_viewport);
	void tell_when_moved(Node *p_node);
	void tell_if_moved(Node *p_node);
	static SceneTree *get_singleton();

	SceneTree();
	~SceneTree() override;
};

} // namespace godot

VARIANT_ENUM_CAST(SceneTree::GroupCallFlags);
